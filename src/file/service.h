// What every operation of the file layer stands on: the service's state, its lists of objects and
// its language.
//
// Locks are taken in this order: a file's, a name's, a path's, and last a list's or the service's.
#pragma once

#include <sys/single_threaded.h>

#include "base/owned_memory.h"
#include "base/owned_text.h"
#include "file/step.h"
#include "platform/threads/guards.h"
#include "platform/threads/jump_watch.h"
#include "runtime/language_data.h"

namespace tessel::file {

using platform::LockGuard;

// Runs `work` with these mutexes held, in their order. It may wait for a terminal or a pipe, where
// a thread can be cancelled, or left by a jump out of a signal handler. The mutexes are free then.
template <typename Work, typename... Mutexes>
auto with_locks(Work work, Mutexes&... mutexes) {
  pthread_testcancel();  // rather here than in the middle
  // One thread needs no mutex. It is mostly such a client whose handlers jump, and now and then
  // that would be just after a mutex is taken, or before it is released.
  if (__libc_single_threaded != 0) return work();
  const auto release = [&] { (platform::release(mutexes), ...); };
  (platform::acquire(mutexes), ...);
  const auto result = platform::watch_for_jumps(work, release);
  release();
  return result;
}

// Every file, name and path object begins with one.
struct Link {
  Link* next = nullptr;
  Link* previous = nullptr;
  Link* next_in_bucket = nullptr;
};

// The objects of one kind, newest first. Each operation holds the list's mutex. A caller may ask
// for an object that has been freed, so whether one is here is told by its address alone: a hash
// table of them takes the same time however many there are.
class ObjectList {
 public:
  ObjectList();
  ObjectList(const ObjectList&) = delete;
  ObjectList& operator=(const ObjectList&) = delete;

  void add(Link& object);
  sword remove(const Step& step, Link& object);
  bool contains(const Link& object);
  // The object after `current`, or for null the first; null at the end.
  Link* next(Link* current);

 private:
  // What points at the object in its bucket, or at the null where that ends.
  Link** place_of(const Link& object);
  void add_buckets();

  struct {
    Link head;
    Link tail;
  } ends_;
  SmallVector<Link*, 16> buckets_;
  size_t count_ = 0;
  pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
};

// The language of file names for one operation, with a global area whose status is its own.
class NameLanguage {
 public:
  // False, and reported, when there is no language data.
  [[nodiscard]] bool bind(const Step& step);

  const lxhnd* handle() const { return handle_; }
  lxglo* area() const { return data_.area(); }

 private:
  bool bind_data(lfisvst& state);

  runtime::LanguageData data_;
  const lxhnd* handle_ = nullptr;
  lxhnd own_handle_;
};

}  // namespace tessel::file

struct lfisvst {
  lemfacility* facility = nullptr;
  tessel::file::ObjectList names;
  tessel::file::ObjectList paths;  // but for those that a name owns
  tessel::file::ObjectList files;  // but for the standard streams

  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;  // guards the binding of `data`
  tessel::runtime::LanguageData data;
  const lxhnd* language = nullptr;  // null: each operation reads the environment
  lxhnd own_language;

  bool stopping = false;  // the program contexts are gone
};
