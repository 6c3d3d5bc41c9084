/*
 * Keeps one reference-counted context for the whole process. sltsini() makes it on first use and
 * adds a reference; sltster() takes one back and destroys the context with the last. Both work
 * under the global lock. The context also holds a mutex, which the functions at the end take, try
 * and release. These read the context pointer without the global lock, so their caller must hold a
 * reference.
 */
#include "platform/threads/context.h"

#include <tesselcore/checked_locks.h>
#include <tesselcore/system_memory.h>

#include <cstdlib>
#include <new>

#include "platform/threads/deferral.h"
#include "platform/threads/guards.h"

ub4 slts_runmode = SLTS_RUN_PER_PROCESS;

namespace tessel::platform {
namespace {

// Has an effect only while slts_runmode is SLTS_RUN_PER_THREAD.
constinit thread_local ub4 run_status = SLTS_STATUS_RUNNING;

constinit pthread_mutex_t global_lock = PTHREAD_MUTEX_INITIALIZER;
// Written under the global lock. Whoever holds a reference may read it without.
constinit sltsctx* process_context = nullptr;

// What the lock guards is whole at every moment, so the child of a fork only needs a new lock.
void guard_lock_over_forks() {
  static constinit pthread_once_t once = PTHREAD_ONCE_INIT;
  // pthread_atfork() adds a handler at each call, hence the once. The thread that held the lock at
  // the fork does not exist in the child and could never release it there.
  pthread_once(&once, [] {
    pthread_atfork(nullptr, nullptr, [] { global_lock = PTHREAD_MUTEX_INITIALIZER; });
  });
}

bool thread_is_ending() {
  return slts_runmode == SLTS_RUN_PER_THREAD && run_status == SLTS_STATUS_ENDING;
}

// The memory came from malloc() and placement new, so destructor and free() are separate steps.
// The registry is a member and must be dealt with before the destructor runs.
void free_context(sltsctx* context) {
  context->registry.abandon_objects();
  context->~sltsctx();
  std::free(context);
}

sltsctx* make_context() {
  void* memory = std::malloc(sizeof(sltsctx));
  if (memory == nullptr) return nullptr;
  auto* context = new (memory) sltsctx{};
  enrol(context, &context->process_mutex, SLTSK_MUTEX, &context->process_lock);
  // Points into the context itself, which therefore must not be copied or moved to another
  // address.
  context->process_lock.mutex = &context->process_mutex.plain_face;
  return context;
}

// Works on the process's context, whatever context the caller passed to the public function.
int on_process_lock(int (*operation)(sltsctx*, sltsmx*)) {
  if (process_context == nullptr) return SLTS_FAILED;
  return operation(process_context, &process_context->process_lock);
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

ub4 slts_get_running_status() { return run_status; }
void slts_set_running_status(ub4 status) { run_status = status; }

void sltspin() {
  guard_lock_over_forks();
  // Declared before the guard and so destroyed after it: the deferral covers the whole time the
  // lock is held. The same order matters below.
  DeferredSignals deferred;
  LockGuard lock(global_lock);
}

sltsctx* sltsini() {
  if (thread_is_ending()) return nullptr;
  guard_lock_over_forks();
  DeferredSignals deferred;
  LockGuard lock(global_lock);
  // If memory runs out the pointer stays null, and the next call tries again.
  if (process_context == nullptr) process_context = make_context();
  if (process_context != nullptr) ++process_context->references;
  return process_context;
}

int sltster(sltsctx* context) {
  // An ending thread reports success but leaves the count as it is, just as sltsini() gives it no
  // reference.
  if (thread_is_ending()) return 0;
  DeferredSignals deferred;
  LockGuard lock(global_lock);
  // An outdated pointer is only compared here, not followed.
  if (context == nullptr || context != process_context) return SLTS_FAILED;
  if (--context->references == 0) {
    // Cleared before the memory goes, so that the next sltsini() makes a new context.
    process_context = nullptr;
    free_context(context);
  }
  return 0;
}

void* slwmmgetmem(sltsctx* context, const size_t* size, ub4) {
  return context == nullptr ? nullptr : ssMemMalloc(*size);
}

int slwmmputmem(sltsctx* context, void* block, ub4) {
  if (context == nullptr) return SLTS_FAILED;
  ssMemFree(block);
  return 0;
}

int sltspla(sltsctx*) { return on_process_lock(sltsmna); }
int sltsplr(sltsctx*) { return on_process_lock(sltsmnr); }
int sltsplt(sltsctx*) { return on_process_lock(sltsmnt); }
int sltsrsa(sltsctx* context) { return sltspla(context); }
int sltsrsr(sltsctx* context) { return sltsplr(context); }
int sltsrst(sltsctx* context) { return sltsplt(context); }

// Without a process context this returns having locked nothing, and the caller is not told.
void sltskla(sltsctx* context) {
  if (process_context != nullptr) sltskmacq(context, &process_context->process_lock);
}

void sltsklr(sltsctx* context) {
  if (process_context != nullptr) sltskmrel(context, &process_context->process_lock);
}

int sltsklt(sltsctx*) { return on_process_lock(sltskmtacq); }
