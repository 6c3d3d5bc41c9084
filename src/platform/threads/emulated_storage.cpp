// Emulated thread-local variables. Each is given a place in one of an area's blocks once, under the
// area's mutex; each thread gets its copy of a block when it first touches it. The copies take
// system memory, since a host's allocator may keep its own state here.
#include <tesselcore/process.h>
#include <tesselcore/thread_storage.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>

#include "base/integers.h"
#include "platform/threads/guards.h"

namespace tessel::platform {
namespace {

constexpr ub8 kLeastCapacity = 16384;
constexpr size_t kBlockAlignment = 4096;

struct ThreadCopies {
  bool initialised[SLTS_TLS_MOST_VARIABLES];
  char* blocks[SLTS_TLS_BLOCKS];
  pthread_key_t key;
};

bool set_up(SltsTlsArea& area) {
  if (area.context != nullptr) return true;
  area.context = sltsini();
  return area.context != nullptr && pthread_key_create(&area.key, slts_tls_destructor) == 0;
}

// Returns the variable's block, counted from 1, or 0 when there is no room.
ub8 give_place(SltsTlsArea& area, const SltsTlsLayout& layout, SltsTlsVariable& variable) {
  LockGuard lock(area.mutex);
  if (variable.block != 0) return variable.block;
  if (!set_up(area) || area.variable_count == SLTS_TLS_MOST_VARIABLES) return 0;
  const ub8 alignment = std::max<ub8>(layout.alignment, 1);
  for (size_t index = 0; index < SLTS_TLS_BLOCKS; ++index) {
    auto& block = area.blocks[index];
    if (block.capacity == 0) block.capacity = std::max(layout.size, kLeastCapacity);
    const ub8 offset = round_up(block.used, alignment);
    if (offset > block.capacity || layout.size > block.capacity - offset) continue;
    block.used = offset + layout.size;
    variable.offset = offset;
    variable.number = area.variable_count++;
    // Last, for whoever sees the block goes on without the mutex.
    std::atomic_ref(variable.block).store(index + 1, std::memory_order_release);
    return index + 1;
  }
  return 0;
}

ThreadCopies& own_copies(pthread_key_t key) {
  auto* copies = static_cast<ThreadCopies*>(pthread_getspecific(key));
  if (copies != nullptr) return *copies;
  copies = static_cast<ThreadCopies*>(std::calloc(1, sizeof(ThreadCopies)));
  if (copies == nullptr || pthread_setspecific(key, copies) != 0) slzabort();
  copies->key = key;
  return *copies;
}

char* make_block(size_t capacity) {
  void* block;
  if (posix_memalign(&block, kBlockAlignment, capacity) != 0) slzabort();
  return static_cast<char*>(std::memset(block, 0, capacity));
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

void* slts_tls_getaddr(SltsTlsArea* area, const SltsTlsLayout* layout, SltsTlsVariable* variable) {
  ub8 block_number = std::atomic_ref(variable->block).load(std::memory_order_acquire);
  if (block_number == 0) block_number = give_place(*area, *layout, *variable);
  if (block_number == 0) slzabort();

  ThreadCopies& copies = own_copies(area->key);
  char*& block = copies.blocks[block_number - 1];
  if (block == nullptr) block = make_block(area->blocks[block_number - 1].capacity);
  char* address = block + variable->offset;
  if (!copies.initialised[variable->number]) {
    copies.initialised[variable->number] = true;
    if (layout->image != nullptr) std::memcpy(address, layout->image, layout->size);
  }
  return address;
}

void slts_tls_destructor(void* value) {
  auto* copies = static_cast<ThreadCopies*>(value);
  // The system has cleared the key, but the destructors below may still want their variables.
  pthread_setspecific(copies->key, copies);
  sltsqKeyCleanup();
  pthread_setspecific(copies->key, nullptr);
  for (char* block : copies->blocks) std::free(block);
  std::free(copies);
}
