#include <tesselcore/error_environment.h>
#include <tesselcore/thread_services.h>

#include "base/owned_memory.h"
#include "platform/threads/guards.h"

namespace tessel::runtime {
namespace {

int destroy_object(sltsctx* threads, ltsmx& object) { return sltsmxd(threads, &object.mutex); }
int destroy_object(sltsctx* threads, ltstid& object) { return sltstiddestroy(threads, &object.id); }

// The objects of one kind, by slot. Freed slots are used again only once the table has filled up,
// and it doubles when there is none.
template <typename Object, size_t kFirstCapacity>
class Registry {
 public:
  bool add(Object& object) {
    if (slots_.size() == slots_.capacity() && !free_slots_.empty()) {
      object.slot = free_slots_.back();
      free_slots_.pop_back();
      slots_[object.slot] = &object;
      return true;
    }
    object.slot = slots_.size();
    // Room for the slot's number is made now, so that removing cannot run out of memory.
    return free_slots_.reserve(slots_.size() + 1) && slots_.push_back(&object);
  }

  bool remove(sltsctx* threads, Object& object) {
    if (object.slot >= slots_.size() || slots_[object.slot] != &object) return false;
    if (destroy_object(threads, object) != 0) return false;
    slots_[object.slot] = nullptr;
    return free_slots_.push_back(object.slot);
  }

  bool remove_all(sltsctx* threads) {
    bool all = true;
    for (Object* object : slots_) {
      if (object != nullptr && !remove(threads, *object)) all = false;
    }
    return all;
  }

 private:
  SmallVector<Object*, kFirstCapacity> slots_;
  SmallVector<uint32_t, kFirstCapacity> free_slots_;
};

}  // namespace
}  // namespace tessel::runtime

using namespace tessel;
using platform::LockGuard;

struct ltsctx {
  sltsctx* threads = nullptr;
  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
  runtime::Registry<ltsmx, 64> mutexes;
  runtime::Registry<ltstid, 32> ids;
};

ltsctx* ltsini() {
  Owned<ltsctx> context = make_owned<ltsctx>();
  if (!context) return nullptr;
  context->threads = sltsini();
  return context->threads == nullptr ? nullptr : context.release();
}

sword ltster(ltsctx* context) {
  if (context == nullptr) return 0;
  const bool mutexes_destroyed = context->mutexes.remove_all(context->threads);
  const bool ids_destroyed = context->ids.remove_all(context->threads);
  sltster(context->threads);
  destroy(context);
  return mutexes_destroyed && ids_destroyed ? 0 : LTS_FAILED;
}

sword ltsmxi(ltsctx* context, ltsmx* mutex) { return ltsmdi(context, mutex, nullptr, nullptr); }

sword ltsmdi(ltsctx* context, ltsmx* mutex, SltsMutexCallback callback, void* argument) {
  if (sltsmdi(context->threads, &mutex->mutex, callback, argument) != 0) return LTS_NO_MUTEX;
  const LockGuard lock(context->mutex);
  if (context->mutexes.add(*mutex)) return 0;
  sltsmxd(context->threads, &mutex->mutex);
  return LTS_NO_MUTEX;
}

sword ltsmxd(ltsctx* context, ltsmx* mutex) {
  const LockGuard lock(context->mutex);
  return context->mutexes.remove(context->threads, *mutex) ? 0 : LTS_FAILED;
}

sword ltstidi(ltsctx* context, ltstid* id) {
  if (sltstidinit(context->threads, &id->id) != 0) return LTS_NO_THREAD_ID;
  const LockGuard lock(context->mutex);
  if (context->ids.add(*id)) return 0;
  sltstiddestroy(context->threads, &id->id);
  return LTS_NO_THREAD_ID;
}

sword ltstidd(ltsctx* context, ltstid* id) {
  const LockGuard lock(context->mutex);
  return context->ids.remove(context->threads, *id) ? 0 : LTS_FAILED;
}

sword ltstmi(ltsctx* context, ltstm* mutex) {
  if (sltsmxi(context->threads, &mutex->mutex) != 0) return LTS_NO_MUTEX;
  if (sltstidinit(context->threads, &mutex->owner) == 0) return 0;
  sltsmxd(context->threads, &mutex->mutex);
  return LTS_NO_THREAD_ID;
}

sword ltstmd(ltsctx* context, ltstm* mutex) {
  if (sltsmxd(context->threads, &mutex->mutex) != 0) return LTS_FAILED;
  return sltstiddestroy(context->threads, &mutex->owner) == 0 ? 0 : LTS_FAILED;
}

sword ltstma(ltsctx* context, ltstm* mutex) {
  return lwemmxa(context->threads, &mutex->mutex, &mutex->owner) == 1 ? 0 : LTS_ALREADY_HELD;
}

sword ltstmr(ltsctx* context, ltstm* mutex) {
  lwemmxr(context->threads, &mutex->mutex, &mutex->owner, 1);
  return 0;
}
