// Loading packages for their functions, and releasing them. Others wait for both, which open files
// and call the host, so a thread is not cancelled in either.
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

// Counts a use of a package that is loaded. Null for any other, which takes the longer way.
lpmfunctions* share_loaded(lpmmanager& manager, std::string_view name) {
  const OwnerLock program_lock(manager.program_mutex);
  lpmprogram* program = find_loaded(manager, name);
  if (program == nullptr || !program->package->initialised) return nullptr;
  ++program->loads;
  ++program->package->uses;
  return program->package->functions.get();
}

// Counts a use of the package's program context, which is made for the first; end_loading() is to
// follow. Null for a failure.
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
  if (locate_entry(step.handle, *program->package)) {
    ++program->loads_beginning;
    return program;
  }
  step.fail(LPM_ERROR_PACKAGE_NOT_FOUND, name);
  lpmpfin(step.handle, &manager, program, step.marked);
  return nullptr;
}

enum class Outcome { kLoaded, kRefused, kFailed };

// Of several threads that load a package at once, one calls its entry and the others wait here.
Outcome initialise(const Step& step, lpmprogram& program) {
  const OwnerLock lock(program.load_mutex);
  lpmpackage& package = *program.package;
  if (!lock.is_outermost()) {  // its own entry asks for it
    step.fail(LPM_ERROR_NO_FUNCTIONS, package.name.c_str());
    return Outcome::kFailed;
  }
  if (package.initialised) return Outcome::kLoaded;
  const uint32_t depth = lwemged(step.handle->error_environment);
  const sword result =
      package.entry(&program.handle, program.private_block.get(), LPM_MODE_LOAD, 0, nullptr);
  lpmpchex(step.handle, depth, step.marked);
  if (result != 0) return Outcome::kRefused;

  package.needs_unload = static_cast<bool>(program.private_block);
  package.initialised = program.private_block && package.functions;
  if (package.initialised) return Outcome::kLoaded;
  step.fail(program.private_block ? LPM_ERROR_NO_FUNCTIONS : LPM_ERROR_NO_PRIVATE_BLOCK,
            package.name.c_str());
  return Outcome::kFailed;
}

// Picks a use to drop. Null when there is none but those that are being dropped already, and those
// of loads that are under way.
lpmprogram* pick_use(lpmmanager& manager, std::string_view name) {
  const OwnerLock lock(manager.program_mutex);
  lpmprogram* program = find_loaded(manager, name);
  if (program == nullptr) return nullptr;
  if (program->loads_beginning + program->loads_ending >= program->loads) return nullptr;
  ++program->loads_ending;
  return program;
}

// Keeps others from sharing what is about to be unloaded. False when someone does already.
bool close_last_use(lpmprogram& program) {
  const OwnerLock lock(program.manager->program_mutex);
  if (program.loads != 1) return false;
  program.package->initialised = false;
  return true;
}

// Drops a use that was picked. The last one is kept while the entry is called, without the program
// mutex; a thread that loads the package meanwhile waits for the load mutex, and loads it anew.
sword drop_use(const Step& step, lpmprogram& program) {
  lpmmanager& manager = *program.manager;
  for (;;) {
    if (const OwnerLock lock(manager.program_mutex);
        program.loads > 1 || !program.package->needs_unload) {
      --program.loads_ending;
      return lpmpfin(step.handle, &manager, &program, step.marked);
    }
    const OwnerLock lock(program.load_mutex);
    if (close_last_use(program)) unload(step, *program.package, program);
  }
}

// Drops the use if it is not to be kept.
void end_loading(const Step& step, lpmprogram& program, bool keeps_use) {
  {
    const OwnerLock lock(program.manager->program_mutex);
    --program.loads_beginning;
    if (!keeps_use) ++program.loads_ending;
  }
  if (!keeps_use) drop_use(step, program);
}

enum class AfterRefusal { kKeepUse, kDropUse };

lpmfunctions* load(const Step& step, const char* name, AfterRefusal after_refusal) {
  const platform::NoCancellation no_cancellation;
  if (lpmfunctions* shared = share_loaded(manager_of(step.handle), name)) return shared;
  lpmprogram* program = count_use(step, manager_of(step.handle), name);
  if (program == nullptr) return nullptr;
  const Outcome outcome = initialise(step, *program);
  const bool is_loaded = outcome == Outcome::kLoaded;
  lpmfunctions* functions = is_loaded ? program->package->functions.get() : nullptr;
  const bool is_kept_refusal =
      outcome == Outcome::kRefused && after_refusal == AfterRefusal::kKeepUse;
  end_loading(step, *program, is_loaded || is_kept_refusal);
  return functions;
}

sword release(const Step& step, const char* name) {
  const platform::NoCancellation no_cancellation;
  lpmprogram* program = pick_use(manager_of(step.handle), name);
  if (program == nullptr) return step.fail(LPM_ERROR_NOT_LOADED, name);
  return drop_use(step, *program) == 0 ? 0 : step.fail(LPM_ERROR_CONTEXT_NOT_ENDED);
}

void report_no_memory(lpmctx* handle, const char* text) {
  run_operation(handle, [&](const Step& step) { return step.out_of_memory(text); });
}

}  // namespace

lpmfunctions* tessel::runtime::load_or_leave(lpmctx* handle, const char* name) {
  return run_operation(handle,
                       [&](const Step& step) { return load(step, name, AfterRefusal::kDropUse); });
}

lpmfunctions* lpmloadpkg(lpmctx* handle, const char* name) {
  if (handle == nullptr || name == nullptr) return nullptr;
  return run_operation(handle,
                       [&](const Step& step) { return load(step, name, AfterRefusal::kKeepUse); });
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
