// Starting and ending a runtime: the process record, the four services, the main program context.
#include <tesselcore/errors.h>
#include <tesselcore/file_service.h>
#include <tesselcore/heap.h>
#include <tesselcore/memory_handle.h>
#include <tesselcore/meta_stash.h>

#include <algorithm>
#include <atomic>

#include "platform/threads/start_up_lock.h"
#include "runtime/package/manager.h"

using namespace tessel;
using namespace tessel::runtime;

const lpmservice lpmiftfs[LPM_SERVICE_COUNT + 1] = {lmmrist, lpmrist, lfirist, lemrist, nullptr};

namespace {

static_assert(offsetof(lpmctx, meta_block) == offsetof(SlslRecordHead, meta_block));

constexpr const char* kErrorLocale = "AMERICAN_AMERICA.US7ASCII";
constexpr sword kNotStarted = -2;

struct Settings {
  VlmMem* memory_handle = nullptr;
  size_t block_size = 0;
  lxhnd* language = nullptr;
  lxglo* global_area = nullptr;
  uint8_t own_language = 0;
  bool is_private = false;
};

// Whether the process's runtime is complete, so that it may be looked up without the lock.
constinit std::atomic<bool> is_open_to_all = false;

lpmctx* published_process() { return static_cast<lpmctx*>(slslgetmeta()); }

lpmservices standard_services(const lpmctx& process) {
  lpmservices services;
  lpmpgif(static_cast<SlslMetaBlock*>(process.meta_block)->handle, &services);
  return services;
}

// Stops the first `count` services, the last first.
bool stop_services(lpmctx& process, const lpmservices& services, uint32_t count,
                   bool despite_failure) {
  bool stopped = true;
  while (count != 0 && (stopped || despite_failure)) {
    if (services.entries[--count](&process, services.meta_block_handle, LPM_SERVICE_STOP) != 0) {
      stopped = false;
    }
  }
  return stopped;
}

// Frees what the process record holds, apart from the services.
void empty_record(lpmctx& process) {
  if (process.owns_memory_handle != 0 && process.memory_handle != nullptr) {
    lmlterm(process.memory_handle);
  }
  lwemdst(process.error_environment);
}

// Fills a process record that is linked to its meta block, and starts the services: all or nothing.
bool fill_record(lpmctx& process, const Settings& settings, const lpmservices& services) {
  process.kind = LPM_HANDLE_KIND;
  process.language = settings.language;
  process.global_area = settings.global_area;
  process.own_language = settings.own_language;
  process.owns_memory_handle = settings.memory_handle == nullptr;
  process.memory_handle =
      process.owns_memory_handle != 0 ? lmlinit(nullptr, nullptr, nullptr) : settings.memory_handle;
  process.error_environment = lwemist(kErrorLocale, settings.global_area, settings.own_language);
  if (process.memory_handle != nullptr && process.error_environment != nullptr) {
    uint32_t started = 0;
    while (started < services.count &&
           services.entries[started](&process, services.meta_block_handle, LPM_SERVICE_START) ==
               0) {
      ++started;
    }
    if (started == services.count) return true;
    stop_services(process, services, started, /*despite_failure=*/true);
  }
  empty_record(process);
  return false;
}

bool start_main_program(lpmctx& process, const Settings& settings) {
  if (!settings.is_private) lpmpistoremeta(&process);
  lpmmanager& manager = manager_of(&process);
  ub1 marked = 0;
  if (lpmpali(&process, &manager, &manager.main_program, nullptr, nullptr, 0, &marked,
              settings.is_private, settings.block_size) != 0) {
    return false;
  }
  process.active = 1;
  return true;
}

// Runs the newest termination handler, and takes it off. Returns whether there was one.
bool run_handler(lpmctx& process) {
  lpmmanager& manager = manager_of(&process);
  if (manager.handler_count == 0) return false;
  const TerminationHandler handler = manager.handlers[--manager.handler_count];
  handler.function(handler.argument);
  return true;
}

void end_main_program(lpmctx& process) {
  while (run_handler(process)) {
  }
  lpmmanager& manager = manager_of(&process);
  process.active = 0;
  ub1 marked = 0;
  if (manager.main_program != nullptr) {
    lpmpfin(&process, &manager, std::exchange(manager.main_program, nullptr), &marked);
  }
  if (published_process() == &process) lpmpistoremeta(nullptr);
}

sword end_runtime(lpmctx& process) {
  end_main_program(process);
  const lpmservices services = standard_services(process);
  if (!stop_services(process, services, services.count, /*despite_failure=*/false)) return -1;
  empty_record(process);
  slslfmeta(&process, nullptr);
  return 0;
}

lpmctx* main_handle(const lpmctx& process) {
  lpmprogram* program = manager_of(&process).main_program;
  return program == nullptr ? nullptr : &program->handle;
}

lpmctx* start_runtime(const Settings& settings) {
  void* record = nullptr;
  SlslMetaBlock** meta_block = nullptr;
  if (lxzinit() != 0 || slslameta(sizeof(lpmctx), &record, &meta_block) != 0) return nullptr;
  lpmctx& process = *static_cast<lpmctx*>(record);
  slslini(meta_block, &process);
  if (!fill_record(process, settings, standard_services(process))) {
    slslfmeta(record, meta_block);
    return nullptr;
  }
  // Taking language data looks for packed files, which starts a runtime. No other thread has seen
  // that one: they are waiting for the lock.
  if (!settings.is_private) lpmshut();
  if (start_main_program(process, settings)) return main_handle(process);
  end_runtime(process);
  return nullptr;
}

lpmctx* find_or_start_runtime(const Settings& settings) {
  const lpmctx* running = published_process();
  return running != nullptr ? main_handle(*running) : start_runtime(settings);
}

lpmctx* published_runtime(const Settings& settings) {
  if (slts_runmode == SLTS_RUN_PER_THREAD || is_open_to_all) return find_or_start_runtime(settings);
  const platform::StartUpLock lock;
  static constinit int starts_in_progress = 0;
  ++starts_in_progress;
  lpmctx* handle = find_or_start_runtime(settings);
  if (--starts_in_progress == 0) is_open_to_all = handle != nullptr;
  return handle;
}

sword run_main_program(lpmctx& process, uint32_t count, char** arguments) {
  if (!start_main_program(process, {})) return kNotStarted;
  const sword result = lpmcall(&process, arguments[0], LPM_MODE_RUN, count - 1, arguments + 1);
  lemctx* errors = process.errors->context;
  if (lemchk(errors, LEM_CORE_PRODUCT, "LPM", LPM_ERROR_PROGRAM_NOT_FOUND, 1) < 0) return result;
  lemdtm(errors);
  return kNotStarted;
}

// Also undoes a start that failed half-way.
sword stop_manager(lpmctx& process) {
  lpmmanager* manager = &manager_of(&process);
  const sword result = slpmini(&process, &manager->registry, process.program, LPM_SERVICE_STOP);
  if (manager->call_stack.mutex.mutex != nullptr) lpmcste(&process, &manager->call_stack, nullptr);
  for (Component& component : manager->components) destroy(&component);
  lwemfaf(process.error_environment, manager->facility);
  destroy(manager);
  process.program = nullptr;
  process.program_again = nullptr;
  return result;
}

sword start_manager(lpmctx& process) {
  auto* manager = create<lpmmanager>(&process);
  if (manager == nullptr) return -1;
  manager->root.manager = manager;
  manager->root.slot.context = &manager->root;
  process.program = &manager->root.slot;
  process.program_again = process.program;
  manager->facility = lwemfaa(process.error_environment, nullptr, LEM_CORE_PRODUCT, "LPM",
                              LPM_ERROR_INTERNAL, LPM_ERROR_STEP_FAILED);
  if (manager->facility != nullptr && lpmcsin(&process, &manager->call_stack, nullptr) == 0 &&
      slpmini(&process, &manager->registry, process.program, LPM_SERVICE_START) == 0) {
    return 0;
  }
  stop_manager(process);
  return -1;
}

}  // namespace

lpmctx* lpminit() { return published_runtime({}); }

lpmctx* lpminitm(VlmMem* memory_handle, size_t block_size, lxhnd* language, lxglo* global_area,
                 ub1 own_language) {
  return published_runtime({memory_handle, block_size, language, global_area, own_language});
}

lpmctx* lpmprinit() { return start_runtime({.own_language = 1, .is_private = true}); }

lpmctx* lpmprinitm(VlmMem* memory_handle, size_t, lxhnd* language, lxglo* global_area,
                   ub1 own_language) {
  return start_runtime(
      {memory_handle, 0, language, global_area, own_language, /*is_private=*/true});
}

sword lpmshut() {
  lpmctx* process = published_process();
  if (process == nullptr || manager_of(process).ends_with_main_program) return 0;
  // A handler may end the runtime itself.
  while (process != nullptr && run_handler(*process)) process = published_process();
  return process == nullptr ? 0 : end_runtime(*process);
}

sword lpmterm(lpmctx*) {
  return slts_runmode == SLTS_RUN_HOSTED || slts_runmode == SLTS_RUN_PER_THREAD ? 0 : lpmshut();
}

sword lpmprterm(lpmctx* handle) {
  lpmctx* process = handle == nullptr ? nullptr : program_of(handle).private_process;
  return process == nullptr ? -1 : end_runtime(*process);
}

sword lpmpmai(void* meta_block_handle, const lpmservices* services, ub4 count, char** arguments) {
  if (meta_block_handle == nullptr || services == nullptr || count == 0) return kNotStarted;
  if (lxzinit() != 0) return kNotStarted;
  lpmctx process{.size = sizeof(lpmctx)};
  slslini(static_cast<SlslMetaBlock**>(meta_block_handle), &process);
  if (!fill_record(process, {}, *services)) return kNotStarted;
  manager_of(&process).ends_with_main_program = true;
  const sword result = run_main_program(process, count, arguments);
  end_main_program(process);
  const bool stopped = stop_services(process, *services, services->count, /*despite_failure=*/true);
  empty_record(process);
  return stopped ? result : -1;
}

sword lpmrist(lpmctx* process, void*, ub4 mode) {
  if (process == nullptr) return -1;
  if (mode == LPM_SERVICE_START) return start_manager(*process);
  return mode == LPM_SERVICE_STOP && process->program != nullptr ? stop_manager(*process) : -1;
}

void lpmpgif(void* meta_block_handle, lpmservices* services) {
  services->meta_block_handle = meta_block_handle;
  services->count = LPM_SERVICE_COUNT;
  std::copy_n(lpmiftfs, LPM_SERVICE_COUNT, services->entries);
}

void lpmpistoremeta(lpmctx* process) {
  is_open_to_all = false;
  const lpmctx* holder = process != nullptr ? process : published_process();
  if (holder != nullptr) slpmstor(&manager_of(holder).registry, process);
}

void lpmstoremeta() {}
void lpmdone() {}
