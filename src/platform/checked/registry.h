// What all checked objects have in common, and the registry through which a report finds them.
// The registry's mutex is taken before any object's guard.
#pragma once

#include <tesselcore/checked_locks.h>

#include "base/intrusive_list.h"
#include "base/owned_memory.h"
#include "platform/threads/condition_wait.h"
#include "platform/threads/native_thread.h"

namespace tessel::platform {

// Threads in the order of their arrival.
class ThreadList {
 public:
  struct Member {
    ListLinks<Member> links;
    ThreadNumber thread;
  };

  ThreadList() = default;
  ThreadList(const ThreadList&) = delete;
  ThreadList& operator=(const ThreadList&) = delete;
  ~ThreadList();

  // False when memory runs out.
  [[nodiscard]] bool add(ThreadNumber thread);
  void remove(ThreadNumber thread);
  // Cannot fail, as the member itself moves.
  void move_to(ThreadList& other, ThreadNumber thread);

  bool contains(ThreadNumber thread) const { return find(thread) != nullptr; }
  bool empty() const { return members_.empty(); }
  int size() const;
  auto begin() const { return members_.begin(); }
  auto end() const { return members_.end(); }

 private:
  Member* find(ThreadNumber thread) const;

  IntrusiveList<Member, &Member::links> members_;
};

class CheckedRegistry;

struct CheckedObject {
  // First in the block, so that the plain mutex calls work on a checked mutex's handle.
  pthread_mutex_t plain_face = PTHREAD_MUTEX_INITIALIZER;
  pthread_mutex_t guard = kLocksMutex;  // over the lists and the object's own state
  bool initialised = false;
  uint32_t kind = 0;
  const void* handle = nullptr;  // its name in reports
  ThreadList owners;
  ThreadList waiters;
  CheckedRegistry* registry = nullptr;  // null once the context has gone
  ListLinks<CheckedObject> links;
};

class CheckedRegistry {
 public:
  static constexpr size_t kKinds = SLTSK_READ_WRITE_LOCK + 1;

  void add(CheckedObject& object);
  void remove(CheckedObject& object);
  // For the end of the context: objects that remain can still be used and destroyed.
  void abandon_objects();

  // Between these two, no object changes and none comes or goes.
  void freeze();
  void thaw();

  size_t size() const { return size_; }

  // Kind by kind, oldest first.
  template <typename Visit>
  void for_each(Visit visit) {
    for (List& list : lists_) {
      for (CheckedObject& object : list) visit(object);
    }
  }

 private:
  using List = IntrusiveList<CheckedObject, &CheckedObject::links>;

  pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
  List lists_[kKinds];
  size_t size_ = 0;
};

// These return 0 or a result of the thread layer.
int check_usable(const CheckedObject* object);
int enrol(sltsctx* context, CheckedObject* object, uint32_t kind, const void* handle);
// Takes an object out of the registry, unless it is held or awaited.
int withdraw(CheckedObject* object);

// Makes an object for a one-word handle.
template <typename Object>
int make_checked(sltsctx* context, Object** handle, uint32_t kind) {
  Owned<Object> object = make_owned<Object>();
  const int result = enrol(context, object.get(), kind, handle);
  *handle = result == 0 ? object.release() : nullptr;
  return result;
}

template <typename Object>
int destroy_checked(Object** handle) {
  const int result = withdraw(*handle);
  if (result == 0) destroy(std::exchange(*handle, nullptr));
  return result;
}

}  // namespace tessel::platform
