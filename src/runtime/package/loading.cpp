// Loading packages for their functions, and releasing them.
#include "runtime/package/manager.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

// The caller holds the program mutex.
lpmprogram* find_loaded(const lpmmanager& manager, std::string_view name) {
  for (lpmprogram& program : manager.programs) {
    if (program.loads != 0 && program.package->name.view() == name) return &program;
  }
  return nullptr;
}

// Counts a use of the package's program context, which is made for the first. Null for a failure.
lpmprogram* count_use(const Step& step, lpmmanager& manager, const char* name) {
  const OwnerLock program_lock(manager.program_mutex);
  lpmprogram* program = find_loaded(manager, name);
  lpmpackage* package = nullptr;
  if (program == nullptr && lpmpali(step.handle, &manager, &program, &package, name,
                                    std::strlen(name), step.marked, 0, 0) != 0) {
    step.fail(LPM_ERROR_LOAD_CONTEXT);
    return nullptr;
  }
  const OwnerLock package_lock(manager.package_mutex);
  ++program->loads;
  ++program->package->uses;
  if (locate_entry(step.handle, *program->package)) return program;
  step.fail(LPM_ERROR_PACKAGE_NOT_FOUND, name);
  lpmpfin(step.handle, &manager, program, step.marked);
  return nullptr;
}

// Of several threads that load a package at once, one calls its entry and the others wait here.
bool initialise(const Step& step, lpmprogram& program) {
  const platform::LockGuard lock(program.load_mutex);
  lpmpackage& package = *program.package;
  if (package.initialised) return true;
  const uint32_t depth = lwemged(step.handle->error_environment);
  const sword result =
      package.entry(&program.handle, program.private_block.get(), LPM_MODE_LOAD, 0, nullptr);
  lpmpchex(step.handle, depth, step.marked);
  if (result != 0) return false;

  package.needs_unload = static_cast<bool>(program.private_block);
  package.initialised = program.private_block && package.functions;
  if (package.initialised) return true;
  step.fail(program.private_block ? LPM_ERROR_NO_FUNCTIONS : LPM_ERROR_NO_PRIVATE_BLOCK,
            package.name.c_str());
  return false;
}

lpmfunctions* load(const Step& step, const char* name) {
  lpmmanager& manager = manager_of(step.handle);
  lpmprogram* program = count_use(step, manager, name);
  if (program == nullptr) return nullptr;
  if (initialise(step, *program)) return program->package->functions.get();
  const OwnerLock lock(manager.program_mutex);
  lpmpfin(step.handle, &manager, program, step.marked);
  return nullptr;
}

sword release(const Step& step, const char* name) {
  lpmmanager& manager = manager_of(step.handle);
  const OwnerLock lock(manager.program_mutex);
  lpmprogram* program = find_loaded(manager, name);
  if (program == nullptr) return step.fail(LPM_ERROR_NOT_LOADED, name);
  if (lpmpfin(step.handle, &manager, program, step.marked) == 0) return 0;
  return step.fail(LPM_ERROR_CONTEXT_NOT_ENDED);
}

void report_no_memory(lpmctx* handle, const char* text) {
  run_operation(handle, [&](const Step& step) { return step.out_of_memory(text); });
}

}  // namespace

lpmfunctions* lpmloadpkg(lpmctx* handle, const char* name) {
  if (handle == nullptr || name == nullptr) return nullptr;
  return run_operation(handle, [&](const Step& step) { return load(step, name); });
}

sword lpmdelete(lpmctx* handle, const char* name) {
  if (handle == nullptr || name == nullptr) return -1;
  return run_operation(handle, [&](const Step& step) { return release(step, name); });
}

void* lpmmkpri(lpmctx* handle, size_t size) {
  if (handle == nullptr || program_of(handle).private_block) return nullptr;
  Owned<uint8_t>& block = program_of(handle).private_block;
  block = allocate_array<uint8_t>(size);
  if (!block) report_no_memory(handle, "lpmmkpri(): Out of Memory.");
  return block.get();
}

lpmfunctions* lpmarrfuncs(lpmctx* handle, void* value, sb4 count, const lpmfunction* functions) {
  lpmpackage* package = handle == nullptr ? nullptr : program_of(handle).package;
  if (package == nullptr) return nullptr;
  if (package->functions) return package->functions.get();
  if (count < 0) return nullptr;
  void* block = ssMemMalloc(sizeof(lpmfunctions) + count * sizeof(lpmfunction));
  if (block == nullptr) {
    report_no_memory(handle, "lpmarrfuncs(): Out of Memory.");
    return nullptr;
  }
  auto* array = new (block) lpmfunctions{value, static_cast<ub4>(count)};
  copy_bytes(array + 1, byte_span(functions, count * sizeof(lpmfunction)));
  package->functions = Owned<lpmfunctions>(array);
  return array;
}
