// The records behind <tesselcore/timers.h>. A pool hands out timers from blocks, and keeps the
// armed ones by expiry. Nothing here knows of the alarm signal.
#pragma once

#include <pthread.h>
#include <tesselcore/timers.h>

#include <atomic>
#include <span>

#include "base/intrusive_list.h"
#include "platform/system/host.h"
#include "timer/armed_timers.h"

namespace tessel::timer {

enum class State : uint8_t { kFree, kIdle, kArmed };

// A header, followed by its pool's `block_size` timers.
struct Block {
  ltmpool* pool;
  ListLinks<Block> links;
  uint32_t in_use;

  std::span<ltmtimer> timers();
};

// Counts what is under way. The child of a fork begins anew, as it has none of the other threads.
class Ongoing {
 public:
  bool any() const { return count_ != 0 && process_ == platform::own_process_id(); }
  void begin() {
    if (!any()) count_ = 0;
    process_ = platform::own_process_id();
    ++count_;
  }
  void end() {
    if (any()) --count_;
  }

 private:
  uint32_t count_ = 0;
  uint32_t process_ = 0;
};

}  // namespace tessel::timer

struct ltmtimer {
  int64_t expiry;  // on a clock that all threads share, and that does not wrap
  uint64_t place;  // among those that expire then
  uint32_t group;
  tessel::timer::State state;
  tessel::timer::Block* block;
  tessel::timer::HeapLinks links;
  ltmcallback callback;
  void* argument;

  ltmpool& pool() const { return *block->pool; }
};

struct ltmpool {
  uint32_t block_size;
  mutable pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;  // of the lists, and all that follows
  sltmbinding* binding = nullptr;                             // null: polled
  bool is_ending = false;                                     // then no further callback begins
  uint32_t free_timers = 0;
  // Runs that have found a timer due, and not yet come to one that is not.
  tessel::timer::Ongoing busy_runs;
  // Counts the changes for which the alarm has been set anew.
  std::atomic<uint32_t> alarm_changes = 0;
  // The process that last set it. The child of a fork has the timers, but not the alarm.
  std::atomic<uint32_t> alarm_process = 0;
  tessel::ListLinks<ltmpool> links;
  tessel::timer::ArmedTimers armed;
  uint64_t first_place = UINT64_MAX;  // of the timers that were started last
  tessel::IntrusiveList<tessel::timer::Block, &tessel::timer::Block::links> blocks;

  ~ltmpool();

  // Takes the first free timer; null when there is none.
  ltmtimer* take(ltmcallback callback, void* argument, uint32_t group);
  void free(ltmtimer& timer);
  // A block to add, or null when memory runs out.
  tessel::timer::Block* make_block();
  void add(tessel::timer::Block& block);

  void arm(ltmtimer& timer, int64_t expiry, uint64_t place);
  // Returns whether it was armed.
  bool disarm(ltmtimer& timer);
};

struct ltmmanager {
  tessel::IntrusiveList<ltmpool, &ltmpool::links> pools;  // never empty
  std::atomic<uint32_t> last_group = 0;
  tessel::ListLinks<ltmmanager> links;
};
