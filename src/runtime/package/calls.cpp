// Running packages as programs.
#include <tesselcore/process.h>

#include <algorithm>

#include "runtime/package/manager.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

constexpr uint32_t kMisuseExitStatus = 1;

void free_call(lpmcallrecord* call) {
  sltstiddestroy(nullptr, &call->thread);
  destroy(call);
}

sword push_call(const Step& step, lpmprogram& program) {
  Owned<lpmcallrecord> call = make_owned<lpmcallrecord>();
  if (!call) return step.out_of_memory("lpmcall(): Out of Memory.");
  if (sltstidinit(nullptr, &call->thread) != 0) {
    return step.fail(LPM_ERROR_THREAD_OBJECT, "lpmcall(): failure to initialize Thread ID");
  }
  call->caller = program.caller;
  return lpmcspu(step.handle, &program.manager->call_stack, call.release(), step.marked);
}

// Calls the entry, which may come back by lpmexitprog(). Either way the call is off the stack.
[[gnu::noinline]] sword enter(const Step& step, lpmprogram& program, uint32_t mode, uint32_t count,
                              char** arguments) {
  if (setjmp(program.exit_jump) != 0) return static_cast<sword>(program.exit_status);
  program.running = true;
  const sword result =
      program.package->entry(&program.handle, program.private_block.get(), mode, count, arguments);
  lpmcallrecord* call = nullptr;
  if (lpmcspo(step.handle, &program.manager->call_stack, &call, 1, step.marked) != 0) {
    return step.fail_internal(11, "Invalid call stack structure pointer.");
  }
  free_call(call);
  return result;
}

sword run(const Step& step, lpmprogram& program, uint32_t mode, uint32_t count, char** arguments) {
  char** all = allocate_array<char*>(size_t{count} + 2).release();
  if (all == nullptr) return step.out_of_memory("lpmcall(): Out of Memory.");
  all[0] = program.package->name.c_str();
  *std::copy_n(arguments, count, all + 1) = nullptr;
  program.caller = &program_of(step.handle);
  sword result = push_call(step, program);
  if (result == 0) {
    const uint32_t depth = lwemged(step.handle->error_environment);
    result = enter(step, program, mode, count + 1, all);
    program.running = false;
    lpmpchex(step.handle, depth, step.marked);
  }
  ssMemFree(all);
  return result;
}

// A fresh program context of the package, with its entry located; or null.
lpmprogram* prepare(const Step& step, lpmmanager& manager, const char* name) {
  const platform::NoCancellation no_cancellation;  // it may open a library, under the locks
  const OwnerLock program_lock(manager.program_mutex);
  lpmprogram* program = nullptr;
  lpmpackage* package = nullptr;
  if (lpmpali(step.handle, &manager, &program, &package, name, std::strlen(name), step.marked, 0,
              0) != 0) {
    step.fail(LPM_ERROR_CALL_CONTEXT);
    return nullptr;
  }
  const OwnerLock package_lock(manager.package_mutex);
  ++package->uses;
  if (locate_entry(step.handle, *package)) return program;
  step.fail(LPM_ERROR_PROGRAM_NOT_FOUND, name);
  lpmpfin(step.handle, &manager, program, step.marked);
  return nullptr;
}

}  // namespace

sword lpmcall(lpmctx* handle, const char* name, ub4 mode, ub4 count, char** arguments) {
  if (handle == nullptr || name == nullptr) return -1;
  return run_operation(handle, [&](const Step& step) {
    lpmmanager& manager = manager_of(handle);
    lpmprogram* program = prepare(step, manager, name);
    if (program == nullptr) return -1;
    const sword result = run(step, *program, mode, count, arguments);
    const platform::NoCancellation no_cancellation;
    const OwnerLock lock(manager.program_mutex);
    if (lpmpfin(handle, &manager, program, step.marked) == 0) return result;
    return step.fail(LPM_ERROR_CONTEXT_NOT_ENDED);
  });
}

void lpmexitprog(lpmctx* handle, ub4 status) {
  ub1 marked = 0;
  const Step step{handle, &marked};
  lpmprogram& program = program_of(handle);
  lpmcallrecord* call = nullptr;
  if (lpmcspo(handle, &program.manager->call_stack, &call, 1, &marked) != 0) {
    step.fail(LPM_ERROR_NO_RUNNING_CALL);
    slzexit(kMisuseExitStatus);
  }
  const bool is_own_call = program.running && call->caller == program.caller;
  free_call(call);
  if (!is_own_call) {
    step.fail(LPM_ERROR_EXIT_OUTSIDE_CALL);
    slzexit(kMisuseExitStatus);
  }
  program.exit_status = status;
  longjmp(program.exit_jump, 1);
}
