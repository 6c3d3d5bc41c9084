// A value that any number of threads read without a lock, while one may replace it. A reader that
// meets a change is told so, and goes by the lock that the writers hold.
//
//   constinit Snapshot<Settings> settings;
//   settings.publish(made);
//   Settings copy;
//   if (!settings.read(copy)) ...
#pragma once

#include <atomic>
#include <cstdint>
#include <type_traits>

#include "base/byte_order.h"

namespace tessel {

template <typename Value>
class Snapshot {
  static_assert(std::is_trivially_copyable_v<Value> && sizeof(Value) % sizeof(uint64_t) == 0);

 public:
  // For one thread at a time.
  void publish(const Value& value) {
    withdraw();
    const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
    for (std::atomic<uint64_t>& word : words_) {
      word.store(load<uint64_t>(bytes), std::memory_order_release);
      bytes += sizeof word;
    }
    ++version_;
  }
  void withdraw() { version_ |= kNothing; }

  // False when there is nothing to read, or it was just changing.
  bool read(Value& copy) const {
    const uint32_t version = version_;
    if ((version & kNothing) != 0) return false;
    auto* bytes = reinterpret_cast<uint8_t*>(&copy);
    for (const std::atomic<uint64_t>& word : words_) {
      store<uint64_t>(bytes, word.load(std::memory_order_acquire));
      bytes += sizeof word;
    }
    return version_ == version;
  }

 private:
  static constexpr uint32_t kNothing = 1;

  std::atomic<uint32_t> version_ = kNothing;  // changes with each value
  std::atomic<uint64_t> words_[sizeof(Value) / sizeof(uint64_t)] = {};
};

}  // namespace tessel
