/*
 * Replaces the library's ssMem functions. Requests for memory go through serve(), which counts
 * them and can refuse one, answer it with a lent block or run an action first. All of this rests
 * on one Ledger behind one mutex, which a new HostAllocator clears and its methods set or read.
 * for_each_allocation_failure() makes a fresh HostAllocator for each round and refuses a later
 * request each time.
 */
#include "support/host_allocator.h"

#include <tesselcore/system_memory.h>

#include <atomic>
#include <mutex>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <utility>

namespace tessel::test {
namespace {

struct Ledger {
  size_t requests = 0;
  std::optional<size_t> refused_request;
  std::set<void*> live;
  void* lent_block = nullptr;
  bool lends_next = false;
  std::function<void()> next_action;
};

// Read before the mutex is taken, so that requests pass without a lock while no HostAllocator
// lives.
std::atomic<bool> watching = false;
std::mutex mutex;
Ledger ledger;

template <typename Allocate>
void* serve(Allocate allocate, void* replaced = nullptr) {
  if (!watching) return allocate();
  std::unique_lock lock(mutex);
  // The action is taken out before it runs, so that its own requests do not start it again. The
  // lock is released for it, since those requests would otherwise wait for this thread forever.
  if (const auto action = std::exchange(ledger.next_action, nullptr)) {
    lock.unlock();
    action();
    lock.lock();
  }
  // A refused request counts too. After 3 requests, refuse_request(1) stores 4: the next one,
  // number 3, is served and the one after it is refused. An empty `refused_request` equals no
  // number.
  if (ledger.requests++ == ledger.refused_request) return nullptr;
  if (std::exchange(ledger.lends_next, false)) return ledger.lent_block;
  // Erased before the insertion below, because a block resized in place comes back at the same
  // address and must stay in the set.
  ledger.live.erase(replaced);
  void* block = allocate();
  if (block != nullptr) ledger.live.insert(block);
  return block;
}

}  // namespace

HostAllocator::HostAllocator() {
  const std::lock_guard lock(mutex);
  ledger = {};
  watching = true;
}

HostAllocator::~HostAllocator() { watching = false; }

void HostAllocator::refuse_request(size_t after) {
  const std::lock_guard lock(mutex);
  ledger.refused_request = ledger.requests + after;
}

bool HostAllocator::has_refused() const {
  const std::lock_guard lock(mutex);
  // Numbers start at 0, so the refused request has been made once the count is above its number.
  return ledger.refused_request && *ledger.refused_request < ledger.requests;
}

size_t HostAllocator::requests() const {
  const std::lock_guard lock(mutex);
  return ledger.requests;
}

size_t HostAllocator::live_blocks() const {
  const std::lock_guard lock(mutex);
  return ledger.live.size();
}

void HostAllocator::serve_next_from(void* block) {
  const std::lock_guard lock(mutex);
  ledger.lent_block = block;
  ledger.lends_next = true;
}

void HostAllocator::act_in_next_request(std::function<void()> action) {
  const std::lock_guard lock(mutex);
  ledger.next_action = std::move(action);
}

void for_each_allocation_failure(const std::function<bool()>& operation) {
  // An operation with 3 requests takes four rounds: 0, 1 and 2 each lose one request, and round 3
  // loses none and must succeed. Leaks are looked for in every round, also when the operation
  // failed.
  for (size_t index = 0;; ++index) {
    HostAllocator allocator;
    allocator.refuse_request(index);
    const bool succeeded = operation();
    if (allocator.live_blocks() != 0) {
      throw std::runtime_error("a leak when request " + std::to_string(index) + " is refused");
    }
    if (allocator.has_refused()) continue;
    if (!succeeded) throw std::runtime_error("a failure with no request refused");
    if (index == 0) throw std::runtime_error("no request to refuse");
    return;
  }
}

}  // namespace tessel::test

using namespace tessel::test;

void* ssMemMalloc(size_t size) {
  return serve([=] { return ss_mem_walc(size); });
}

void* ssMemCalloc(size_t count, size_t size) {
  return serve([=] { return ss_mem_wcalloc(count, size); });
}

void* ssMemRealloc(void* block, size_t size) {
  return serve([=] { return ss_mem_wrealloc(block, size); }, block);
}

char* ssMemStrdup(const char* text) {
  return static_cast<char*>(serve([=] { return ss_mem_wstrdup(text); }));
}

void ssMemFree(void* block) {
  if (watching) {
    const std::lock_guard lock(mutex);
    // A lent block belongs to the test and must not reach the real allocator.
    if (block == ledger.lent_block) return;
    ledger.live.erase(block);
  }
  ss_mem_wfre(block);
}
