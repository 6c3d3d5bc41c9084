#pragma once

namespace tessel::platform {

// Marks the scope in which a thread holds one of the layer's own locks. A host's signal handler,
// which might need that lock, sees the mark and leaves its signal to be raised when the outermost
// such scope ends.
class [[nodiscard]] DeferredSignals {
 public:
  DeferredSignals();
  DeferredSignals(const DeferredSignals&) = delete;
  DeferredSignals& operator=(const DeferredSignals&) = delete;
  ~DeferredSignals();
};

}  // namespace tessel::platform
