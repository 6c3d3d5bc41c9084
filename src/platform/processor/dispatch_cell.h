// A dispatch cell is an exported function pointer. It first points at an initialiser, which stores
// the variant that suits the processor and calls it. Threads that race there store the same value.
#pragma once

#include <atomic>

namespace tessel::platform {

template <typename Function>
Function* variant_in(Function*& cell) {
  return std::atomic_ref(cell).load(std::memory_order_relaxed);
}

// Returns `variant`.
template <typename Function>
Function* choose_variant(Function*& cell, Function* variant) {
  std::atomic_ref(cell).store(variant, std::memory_order_relaxed);
  return variant;
}

}  // namespace tessel::platform
