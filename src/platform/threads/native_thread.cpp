#include "platform/threads/native_thread.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <iterator>
#include <new>

#include "base/intrusive_list.h"
#include "platform/threads/guards.h"

namespace tessel::platform {
namespace {

// Entries stand in for the system's own record of a thread and, like that, take system memory: a
// host's allocator may itself ask which thread is calling.
struct Entry {
  ListLinks<Entry> links;
  ThreadNumber number = kNoThread;
  pthread_t native = {};
  int priority = 0;
  bool awaits_join = false;  // then the entry outlives the thread
  bool ended = false;
  LastWords last_words = nullptr;  // set when it is condemned
  SltsStart start = nullptr;
  void* argument = nullptr;
  sigset_t creators_mask = {};
};

using Bucket = IntrusiveList<Entry, &Entry::links>;

constinit pthread_mutex_t table_mutex = PTHREAD_MUTEX_INITIALIZER;
constinit Bucket buckets[64];
constinit std::atomic<ThreadNumber> last_number = kNoThread;
constinit thread_local ThreadNumber own_number = kNoThread;

// A signal handler may end its thread, which takes the table's mutex; so none runs while it is
// held.
struct TableLock {
  BlockedSignals blocked{all_signals()};
  LockGuard<pthread_mutex_t> lock{table_mutex};
};

Bucket& bucket_of(ThreadNumber number) { return buckets[number % std::size(buckets)]; }

Entry* find(ThreadNumber number) {
  for (Entry& entry : bucket_of(number)) {
    if (entry.number == number) return &entry;
  }
  return nullptr;
}

ThreadNumber next_number() {
  const ThreadNumber number = ++last_number;
  return number != kNoThread ? number : ++last_number;
}

Entry* add_entry(ThreadNumber number) {
  void* memory = std::malloc(sizeof(Entry));
  if (memory == nullptr) return nullptr;
  auto* entry = new (memory) Entry{.number = number};
  bucket_of(number).push_front(*entry);
  return entry;
}

void remove_entry(Entry& entry) {
  bucket_of(entry.number).remove(entry);
  std::free(&entry);
}

// Returns the thread's last words, if it is condemned.
LastWords mark_ended(Entry& entry) {
  TableLock lock;
  const LastWords last_words = entry.last_words;
  entry.ended = true;
  if (!entry.awaits_join) remove_entry(entry);
  return last_words;
}

void note_thread_end(void* value) {
  // For good: the signal of a condemned thread may be on its way, and the handler about to go.
  const sigset_t termination = only_signal(SIGTERM);
  pthread_sigmask(SIG_BLOCK, &termination, nullptr);
  if (const LastWords last_words = mark_ended(*static_cast<Entry*>(value))) last_words();
}

// Has note_thread_end() called when the calling thread ends. The table must be locked.
bool watch_own_end(Entry& entry) {
  static constinit pthread_key_t key = {};
  static constinit bool has_key = false;
  if (!has_key) has_key = pthread_key_create(&key, note_thread_end) == 0;
  return has_key && pthread_setspecific(key, &entry) == 0;
}

// Numbers a thread that was not started here. Without memory it still has its number, but others
// cannot reach it.
[[gnu::noinline]] ThreadNumber adopt_calling_thread() {
  TableLock lock;
  if (own_number != kNoThread) return own_number;  // a signal handler came first
  own_number = next_number();
  if (Entry* entry = add_entry(own_number)) {
    entry->native = pthread_self();
    if (!watch_own_end(*entry)) remove_entry(*entry);
  }
  return own_number;
}

// A new thread begins with every signal blocked, so that no handler sees it without its number.
void* run_thread(void* value) {
  Entry& entry = *static_cast<Entry*>(value);
  own_number = entry.number;
  acquire(table_mutex);
  watch_own_end(entry);
  release(table_mutex);
  pthread_sigmask(SIG_SETMASK, &entry.creators_mask, nullptr);
  return entry.start(entry.argument);
}

int create_native_thread(Entry& entry, ThreadOptions options) {
  pthread_attr_t attributes;
  int failure = pthread_attr_init(&attributes);
  if (failure != 0) return failure;
  if (options.detached) pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
  if (options.stack_size != 0) {
    const size_t size = std::max<size_t>(options.stack_size, PTHREAD_STACK_MIN);
    failure = pthread_attr_setstacksize(&attributes, size);
  }
  if (failure == 0) failure = pthread_create(&entry.native, &attributes, run_thread, &entry);
  pthread_attr_destroy(&attributes);
  return failure;
}

// Applies `action` to a thread that has not ended, which cannot end meanwhile.
template <typename Action>
int with_live_thread(ThreadNumber number, Action action) {
  TableLock lock;
  Entry* entry = find(number);
  return entry == nullptr || entry->ended ? ESRCH : action(*entry);
}

}  // namespace

ThreadNumber current_thread() {
  return own_number != kNoThread ? own_number : adopt_calling_thread();
}

int start_thread(SltsStart start, void* argument, ThreadOptions options, ThreadNumber& number) {
  TableLock lock;
  Entry* entry = add_entry(next_number());
  if (entry == nullptr) return ENOMEM;
  entry->awaits_join = !options.detached;
  entry->start = start;
  entry->argument = argument;
  entry->creators_mask = lock.blocked.former_mask();
  number = entry->number;
  const int failure = create_native_thread(*entry, options);
  if (failure != 0) remove_entry(*entry);
  return failure;
}

int join_thread(ThreadNumber number) {
  pthread_t native;
  {
    TableLock lock;
    const Entry* entry = find(number);
    if (entry == nullptr) return ESRCH;
    const bool started_detached = entry->start != nullptr && !entry->awaits_join;
    if (started_detached) return EINVAL;
    native = entry->native;
  }
  if (const int failure = pthread_join(native, nullptr)) return failure;
  TableLock lock;
  if (Entry* entry = find(number)) remove_entry(*entry);
  return 0;
}

int signal_thread(ThreadNumber number, int signal) {
  return with_live_thread(number, [&](Entry& entry) { return pthread_kill(entry.native, signal); });
}

int condemn_thread(ThreadNumber number, LastWords last_words) {
  return with_live_thread(number, [&](Entry& entry) {
    if (entry.last_words != nullptr) return EALREADY;
    if (const int failure = pthread_kill(entry.native, SIGTERM)) return failure;
    entry.last_words = last_words;
    return 0;
  });
}

bool own_thread_is_condemned() {
  TableLock lock;
  const Entry* entry = find(own_number);
  return entry != nullptr && entry->last_words != nullptr;
}

int get_thread_priority(ThreadNumber number, int& priority) {
  return with_live_thread(number, [&](Entry& entry) {
    priority = entry.priority;
    return 0;
  });
}

int set_thread_priority(ThreadNumber number, int priority) {
  return with_live_thread(number, [&](Entry& entry) {
    entry.priority = priority;
    return 0;
  });
}

}  // namespace tessel::platform
