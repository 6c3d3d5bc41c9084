/*
 * Keeps the lists of threads that hold or await an object, and the registry of the objects
 * themselves. enrol makes an object usable and registers it; withdraw reverses both, and must
 * succeed before the object is destroyed.
 */
#include "platform/checked/registry.h"

#include "platform/threads/context.h"
#include "platform/threads/guards.h"

namespace tessel::platform {

ThreadList::~ThreadList() {
  for (Member& member : members_) destroy(&member);
}

bool ThreadList::add(ThreadNumber thread) {
  Member* member = create<Member>(ListLinks<Member>{}, thread);
  if (member != nullptr) members_.push_back(*member);
  return member != nullptr;
}

// The entry moves to a local list, whose destructor frees it. A thread that is not listed changes
// nothing.
void ThreadList::remove(ThreadNumber thread) {
  ThreadList removed;
  move_to(removed, thread);
}

void ThreadList::move_to(ThreadList& other, ThreadNumber thread) {
  Member* member = find(thread);
  if (member == nullptr) return;
  members_.remove(*member);
  other.members_.push_back(*member);
}

int ThreadList::size() const {
  int count = 0;
  for (auto member = begin(); member != end(); ++member) ++count;
  return count;
}

ThreadList::Member* ThreadList::find(ThreadNumber thread) const {
  for (Member& member : members_) {
    if (member.thread == thread) return &member;
  }
  return nullptr;
}

void CheckedRegistry::add(CheckedObject& object) {
  LockGuard lock(mutex_);
  lists_[object.kind].push_back(object);
  object.registry = this;
  ++size_;
}

void CheckedRegistry::remove(CheckedObject& object) {
  LockGuard lock(mutex_);
  lists_[object.kind].remove(object);
  object.registry = nullptr;
  --size_;
}

// Must be called without mutex_, since remove takes it for each object.
void CheckedRegistry::abandon_objects() {
  for_each([this](CheckedObject& object) { remove(object); });
}

// The calling thread keeps the registry's mutex and every guard until thaw, so it must not call
// add or remove in between.
void CheckedRegistry::freeze() {
  acquire(mutex_);
  for_each([](CheckedObject& object) { acquire(object.guard); });
}

void CheckedRegistry::thaw() {
  // The guards go first, because the walk over the lists still needs mutex_.
  for_each([](CheckedObject& object) { release(object.guard); });
  release(mutex_);
}

int check_usable(const CheckedObject* object) {
  if (object == nullptr) return SLTS_FAILED;
  return object->initialised ? 0 : SLTS_NOT_INITIALISED;
}

int enrol(sltsctx* context, CheckedObject* object, uint32_t kind, const void* handle) {
  if (context == nullptr) return SLTS_FAILED;
  if (object == nullptr) return SLTS_NO_MEMORY;
  object->kind = kind;
  object->handle = handle;
  // Set before the object is added, since a report can find it from then on.
  object->initialised = true;
  context->registry.add(*object);
  return 0;
}

int withdraw(CheckedObject* object) {
  if (const int problem = check_usable(object)) return problem;
  {
    LockGuard lock(object->guard);
    if (!object->owners.empty()) return SLTS_HELD;
    if (!object->waiters.empty()) return SLTS_HAS_WAITERS;
    // Cleared under the guard, which is then released before the registry's mutex is taken.
    // Holding both in that order could deadlock with freeze, which takes them the other way round.
    object->initialised = false;
  }
  if (object->registry != nullptr) object->registry->remove(*object);
  return 0;
}

}  // namespace tessel::platform
