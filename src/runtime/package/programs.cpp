// Making and ending program contexts, and the packages that they share.
#include <tesselcore/errors.h>
#include <tesselcore/file_service.h>
#include <tesselcore/heap.h>

#include "runtime/package/manager.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

sword start_services(const Step& step, lpmprogram& program, size_t block_size) {
  lpmctx* process = program.manager->process;
  lpmctx* handle = &program.handle;
  if (!step.succeeds([&] { return lmmcis(process, &program.memory, handle, block_size); })) {
    return step.fail(LPM_ERROR_MEMORY_CONTEXT);
  }
  if (lficis(process, &program.files, handle) != 0) return step.fail(LPM_ERROR_FILE_CONTEXT);
  if (lemcis(process, &program.errors, handle) != 0) return step.fail(LPM_ERROR_ERROR_CONTEXT);
  return 0;
}

// Ends as much of a program context as was made. It is not on the manager's list.
sword discard(const Step& step, lpmprogram* program) {
  lpmctx* process = program->manager->process;
  lpmctx* handle = &program->handle;
  sword result = 0;
  if (slpmfin(step.handle, &program->node, step.marked) != 0) {
    result = step.fail(LPM_ERROR_STEP_FAILED, "lpmpfin() - slpmfin().");
  }
  if (program->errors != nullptr && lemcit(process, program->errors, handle) != 0) {
    result = step.fail(LPM_ERROR_STEP_FAILED, "lpmpfin() - lemcit().");
  }
  if (program->files != nullptr && lficit(process, program->files, handle) != 0) {
    result = step.fail(LPM_ERROR_STEP_FAILED, "lpmpfin() - lficit().");
  }
  if (program->memory != nullptr &&
      !step.succeeds([&] { return lmmcit(process, program->memory, handle); })) {
    result = step.fail(LPM_ERROR_STEP_FAILED, "lpmpfin() - lmmcit().");
  }
  destroy(program);
  return result;
}

sword attach_package(const Step& step, lpmprogram& program, std::string_view name) {
  lpmmanager& manager = *program.manager;
  const OwnerLock lock(manager.package_mutex);
  for (lpmpackage& package : manager.packages) {
    if (package.name.view() == name) program.package = &package;
  }
  if (program.package == nullptr && lpmpapb(step.handle, &manager, &program.package, name.data(),
                                            name.size(), step.marked) != 0) {
    return step.fail(LPM_ERROR_STEP_FAILED, "llpmpali().");
  }
  manager.programs.push_back(program);
  return 0;
}

}  // namespace

void tessel::runtime::unload(const Step& step, lpmpackage& package, lpmprogram& program) {
  if (std::exchange(package.needs_unload, false)) {
    const uint32_t depth = lwemged(step.handle->error_environment);
    package.entry(&program.handle, program.private_block.get(), LPM_MODE_UNLOAD, 0, nullptr);
    lpmpchex(step.handle, depth, step.marked);
    program.private_block = {};
  }
  package.initialised = false;
  package.functions = {};
}

sword lpmpali(lpmctx* handle, lpmmanager* manager, lpmprogram** program, lpmpackage** package,
              const char* name, size_t name_length, ub1* marked, boolean is_private,
              size_t block_size) {
  const Step step{handle, marked};
  if (program == nullptr) return step.fail(LPM_ERROR_BAD_ARGUMENT, "lpmpali().");
  *program = nullptr;
  auto* made = create<lpmprogram>();
  if (made == nullptr) return step.fail(LPM_ERROR_OUT_OF_MEMORY, "lpmpali()");
  made->manager = manager;
  made->slot.context = made;
  made->handle = *manager->process;
  made->handle.program = &made->slot;
  made->handle.program_again = &made->slot;
  made->handle.active = 0;
  if (is_private != 0) made->private_process = handle;
  slpmali(handle, &made->node, made, marked);

  if (start_services(step, *made, block_size) != 0 ||
      (package != nullptr && attach_package(step, *made, {name, name_length}) != 0)) {
    discard(step, made);
    return -1;
  }
  if (package != nullptr) *package = made->package;
  *program = made;
  return 0;
}

sword lpmpfin(lpmctx* handle, lpmmanager* manager, lpmprogram* program, ub1* marked) {
  const Step step{handle, marked};
  if (program == nullptr) return step.fail(LPM_ERROR_BAD_ARGUMENT, "lpmpfin().");
  sword result = 0;
  // Counted down first, so that a package which is being unloaded is not found as loaded.
  const bool was_loaded = program->loads != 0;
  const bool still_loaded = was_loaded && --program->loads != 0;
  if (program->package != nullptr) {
    const OwnerLock lock(manager->package_mutex);
    // A running call may keep the package, but its private block and heap end with this context.
    if (was_loaded && !still_loaded && program->package->uses > 1) {
      unload(step, *program->package, *program);
    }
    ub4 remaining = 0;
    if (lpmpfpb(handle, manager, program->package, program, &remaining, marked) != 0) {
      result = step.fail(LPM_ERROR_STEP_FAILED, "lpmpfin() - lpmpfpb().");
    }
    if (!still_loaded) manager->programs.remove(*program);
  }
  return still_loaded || discard(step, program) == 0 ? result : -1;
}

sword lpmpapb(lpmctx* handle, lpmmanager* manager, lpmpackage** package, const char* name,
              size_t name_length, ub1* marked) {
  const Step step{handle, marked};
  if (package == nullptr || name == nullptr) return step.fail(LPM_ERROR_BAD_ARGUMENT, "lpmpapb().");
  Owned<lpmpackage> made = make_owned<lpmpackage>();
  if (!made || !made->name.assign({name, name_length})) return step.out_of_memory("lpmpapb()");
  slpmapb(handle, &made->library, marked);
  made->library.name = made->name.c_str();
  manager->packages.push_back(*made);
  *package = made.release();
  return 0;
}

sword lpmpfpb(lpmctx* handle, lpmmanager* manager, lpmpackage* package, lpmprogram* program,
              ub4* remaining, ub1* marked) {
  const Step step{handle, marked};
  if (package == nullptr || remaining == nullptr)
    return step.fail(LPM_ERROR_BAD_ARGUMENT, "lpmpfpb().");
  *remaining = std::max(--package->uses, 0);
  if (*remaining != 0) return 0;

  manager->packages.remove(*package);
  unload(step, *package, *program);
  const bool closed = slpmfpb(handle, &package->library, marked) == 0;
  destroy(package);
  return closed ? 0 : step.fail(LPM_ERROR_STEP_FAILED, "lpmpfpb() - slpmfpb().");
}

sword lpmpglpc(lpmctx*, lpmmanager*, lpmprogram* program, void** private_block, ub1*) {
  if (program == nullptr || private_block == nullptr) return -1;
  *private_block = program->private_block.get();
  return 0;
}
