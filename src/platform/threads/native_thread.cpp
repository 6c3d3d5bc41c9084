#include "platform/threads/native_thread.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <iterator>
#include <new>

#include "base/intrusive_list.h"
#include "platform/system/c_library.h"
#include "platform/threads/guards.h"

namespace tessel::platform {
namespace {

// Entries stand in for the system's own record of a thread and, like that, take system memory: a
// host's allocator may itself ask which thread is calling.
struct Entry {
  ListLinks<Entry> links;
  ThreadNumber number = kNoThread;
  pthread_t native = {};  // once it runs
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
constinit std::atomic<bool> has_unlisted_threads = false;  // for want of memory

// A signal handler may take the table's mutex, if only because it ends its thread. So none runs
// while it is held; and no memory is taken or freed then, as the handler may have interrupted the
// allocator.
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

Entry* make_entry(ThreadNumber number) {
  void* memory = std::malloc(sizeof(Entry));
  return memory == nullptr ? nullptr : new (memory) Entry{.number = number};
}

void add_entry(Entry& entry) {
  TableLock lock;
  bucket_of(entry.number).push_front(entry);
}

void remove_entry(ThreadNumber number) {
  Entry* entry;
  {
    TableLock lock;
    entry = find(number);
    if (entry != nullptr) bucket_of(number).remove(*entry);
  }
  std::free(entry);
}

void note_thread_end(void* value) {
  // For good if the thread is condemned: its signal may be on its way, and the handler about to go.
  const sigset_t termination = only_signal(SIGTERM);
  sigset_t former;
  pthread_sigmask(SIG_BLOCK, &termination, &former);
  auto& entry = *static_cast<Entry*>(value);
  // In the child of a fork, a new thread can find the entry of a parent's thread that was ending.
  if (entry.number != own_number) return;
  LastWords last_words;
  {
    TableLock lock;
    entry.ended = true;
    last_words = entry.last_words;
  }
  if (!entry.awaits_join) remove_entry(entry.number);
  if (last_words != nullptr) return last_words();
  // One for the process may have been passed on to this thread meanwhile.
  pthread_sigmask(SIG_SETMASK, &former, nullptr);
}

constinit pthread_once_t table_prepared = PTHREAD_ONCE_INIT;
constinit pthread_key_t end_key = {};
constinit std::atomic<bool> has_end_key = false;
constinit thread_local sigset_t forking_threads_mask = {};

// The mutex stays free: the fork goes on to wait for the allocator, which a handler that needs the
// mutex may have interrupted.
void begin_fork() {
  const sigset_t signals = all_signals();
  pthread_sigmask(SIG_BLOCK, &signals, &forking_threads_mask);
}

void end_fork() { pthread_sigmask(SIG_SETMASK, &forking_threads_mask, nullptr); }

// The child has only the thread that forked, and the system may give the names of the others to new
// ones. Their entries are not freed: the fork may have interrupted the allocator. Nor are they
// looked at, as another thread may have been changing the table. If the one thread is condemned,
// that is the parent's affair, as is the signal that may be on its way.
void end_fork_in_child() {
  table_mutex = PTHREAD_MUTEX_INITIALIZER;
  for (Bucket& bucket : buckets) bucket = {};
  auto* own = has_end_key ? static_cast<Entry*>(pthread_getspecific(end_key)) : nullptr;
  if (own != nullptr && own->number == own_number) {
    own->links = {};
    own->last_words = nullptr;
    bucket_of(own->number).push_front(*own);
  }
  end_fork();
}

// Any thread may end while another forks, and must not leave the child with the mutex held.
void prepare_table() {
  has_end_key = pthread_key_create(&end_key, note_thread_end) == 0;
  pthread_atfork(begin_fork, end_fork, end_fork_in_child);
}

// Has note_thread_end() called when the calling thread ends.
bool watch_own_end(Entry& entry) {
  return has_end_key && pthread_setspecific(end_key, &entry) == 0;
}

// Numbers a thread that was not started here. Without memory it still has its number, but others
// cannot reach it.
[[gnu::noinline]] ThreadNumber adopt_calling_thread() {
  pthread_once(&table_prepared, prepare_table);
  const BlockedSignals blocked(all_signals());
  if (own_number != kNoThread) return own_number;  // a signal handler came first
  own_number = next_number();
  Entry* entry = make_entry(own_number);
  if (entry != nullptr) {
    entry->native = pthread_self();
    add_entry(*entry);
    if (watch_own_end(*entry)) return own_number;
  }
  has_unlisted_threads = true;
  remove_entry(own_number);
  return own_number;
}

// A new thread begins with every signal blocked, so that no handler sees it without its number.
void* run_thread(void* value) {
  Entry& entry = *static_cast<Entry*>(value);
  own_number = entry.number;
  {
    LockGuard lock(table_mutex);
    entry.native = pthread_self();
  }
  watch_own_end(entry);
  pthread_sigmask(SIG_SETMASK, &entry.creators_mask, nullptr);
  return entry.start(entry.argument);
}

int create_native_thread(Entry& entry, ThreadOptions options, pthread_t& native) {
  pthread_attr_t attributes;
  int failure = pthread_attr_init(&attributes);
  if (failure != 0) return failure;
  if (options.detached) pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
  if (options.stack_size != 0) {
    const size_t size = std::max<size_t>(options.stack_size, PTHREAD_STACK_MIN);
    failure = pthread_attr_setstacksize(&attributes, size);
  }
  if (failure == 0) failure = pthread_create(&native, &attributes, run_thread, &entry);
  pthread_attr_destroy(&attributes);
  return failure;
}

// Applies `action` to a thread that has not ended, which cannot end meanwhile.
template <typename Action>
int with_live_thread(ThreadNumber number, Action action) {
  TableLock lock;
  Entry* entry = find(number);
  const bool lives = entry != nullptr && entry->native != pthread_t{} && !entry->ended;
  return lives ? action(*entry) : ESRCH;
}

}  // namespace

ThreadNumber current_thread() {
  return own_number != kNoThread ? own_number : adopt_calling_thread();
}

// The first use of a thread-local variable in a thread may take memory, so it is not touched before
// the thread is known to have used it. A thread that is ending has no value under the key any more.
ThreadNumber known_thread() {
  if (has_end_key && pthread_getspecific(end_key) != nullptr) return own_number;
  TableLock lock;
  for (const Bucket& bucket : buckets) {
    for (const Entry& entry : bucket) {
      if (!entry.ended && pthread_equal(entry.native, pthread_self()) != 0) return entry.number;
    }
  }
  return kNoThread;
}

bool has_ended(ThreadNumber number) {
  if (number == kNoThread || has_unlisted_threads) return false;
  TableLock lock;
  const Entry* entry = find(number);
  return entry == nullptr || entry->ended;
}

int start_thread(SltsStart start, void* argument, ThreadOptions options, ThreadNumber& number) {
  pthread_once(&table_prepared, prepare_table);
  const BlockedSignals blocked(all_signals());
  Entry* entry = make_entry(next_number());
  if (entry == nullptr) return ENOMEM;
  entry->awaits_join = !options.detached;
  entry->start = start;
  entry->argument = argument;
  entry->creators_mask = blocked.former_mask();
  number = entry->number;
  add_entry(*entry);
  pthread_t native;
  const int failure = create_native_thread(*entry, options, native);
  if (failure != 0) {
    remove_entry(number);
    return failure;
  }
  TableLock lock;
  // The thread does this too, but may not have come to it when it is joined. Or it is gone already.
  if (Entry* started = find(number)) started->native = native;
  return 0;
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
  remove_entry(number);
  return 0;
}

int signal_thread(ThreadNumber number, int signal) {
  return with_live_thread(number, [&](Entry& entry) { return pthread_kill(entry.native, signal); });
}

int signal_thread(ThreadNumber number, int signal, sigval value) {
  return with_live_thread(
      number, [&](Entry& entry) { return pthread_sigqueue(entry.native, signal, value); });
}

void prepare_early_ends() {
  void* no_frames;
  trace_calls(&no_frames, 0);  // it shares the C library's unwinder with pthread_exit()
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
  const ThreadNumber self = known_thread();
  TableLock lock;
  const Entry* entry = find(self);
  return entry != nullptr && entry->last_words != nullptr;
}

void end_own_thread() {
  const ThreadNumber self = known_thread();
  {
    // This may have interrupted the destructor of a host's key, or come just before that of the
    // library's, whose value is then gone. The C library begins again with the keys, but only if
    // one has been set meanwhile.
    TableLock lock;
    if (Entry* entry = find(self)) watch_own_end(*entry);
  }
  pthread_exit(nullptr);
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
