#include "platform/threads/deferral.h"

#include <tesselcore/threads.h>

#include <atomic>
#include <csignal>

__thread ub4 sslss_async_call_cnt_ = 0;
__thread ub4 sslss_sig_pending_ = 0;

namespace tessel::platform {
namespace {

constexpr int kHighestDeferredSignal = 31;

void raise_pending_signals() {
  for (int signal = 1; signal <= kHighestDeferredSignal; ++signal) {
    const ub4 bit = ub4{1} << signal;
    if ((sslss_sig_pending_ & bit) == 0) continue;
    sslss_sig_pending_ &= ~bit;
    std::raise(signal);
  }
}

}  // namespace

DeferredSignals::DeferredSignals() {
  ++sslss_async_call_cnt_;
  std::atomic_signal_fence(std::memory_order_seq_cst);
}

DeferredSignals::~DeferredSignals() {
  if (sslss_async_call_cnt_ > 0) --sslss_async_call_cnt_;
  // A handler may add to the mask up to the moment when the count falls.
  std::atomic_signal_fence(std::memory_order_seq_cst);
  if (sslss_async_call_cnt_ == 0 && sslss_sig_pending_ != 0) raise_pending_signals();
}

}  // namespace tessel::platform
