// The records of the package manager.
//
// The runtime's locks are taken in this order:
//   1. the load mutex of a host's package, under which its entry is called and may do anything;
//   2. the error manager's shared mutex, then an error context's;
//   3. the mutex of a formatter, a file, a hash table or an error stack;
//   4. the start-up lock, which a first lxlinit() or lpminit() takes;
//   5. the load mutex of the formatter or a data library, whose entries need none of the above;
//   6. the program mutex, then the package mutex;
//   7. the error environment's mutex, then the lock of the language data;
//   8. the mutexes of the registry, the call stack, the components and the heaps.
// So no entry is called under 6. A shared library's initialisers do run there, and may only add
// descriptors.
#pragma once

#include <setjmp.h>
#include <tesselcore/package_steps.h>

#include <atomic>

#include "base/intrusive_list.h"
#include "base/owned_text.h"
#include "runtime/error/mark_rule.h"
#include "runtime/owner_lock.h"

struct lpmpackage {
  tessel::ListLinks<lpmpackage> links;
  tessel::OwnedText name;
  int32_t uses = 0;          // by loads and by running calls; guarded by the program mutex
  lpmentry entry = nullptr;  // null until it is located
  lpmlibrary library{};

  // Guarded by the mutex of the program context that loads it.
  tessel::Owned<lpmfunctions> functions;
  bool needs_unload = false;
  std::atomic<bool> initialised = false;  // cleared under the program mutex too
};

struct lpmprogram {
  tessel::ListLinks<lpmprogram> links;  // if it has a package
  lpmmanager* manager = nullptr;
  lpmpackage* package = nullptr;
  lpmslot slot{};
  lpmnode node{};

  lpmctx handle{};
  lpmctx* private_process = nullptr;  // follows the handle of a private runtime
  lmmctx* memory = nullptr;
  lfictx* files = nullptr;
  lemctx* errors = nullptr;
  tessel::Owned<uint8_t> private_block;

  // Of a loaded package.
  uint32_t loads = 0;
  uint32_t loads_beginning = 0;  // those of them whose load is under way
  uint32_t loads_ending = 0;     // and those that are being dropped
  tessel::runtime::OwnerMutex load_mutex;

  // Of a program call.
  lpmprogram* caller = nullptr;
  bool running = false;
  uint32_t exit_status = 0;
  jmp_buf exit_jump;
};

struct lpmregistry {
  struct Descriptor {
    tessel::OwnedText name;
    tessel::OwnedText path;
    tessel::OwnedText symbol;
    lpmentry entry;
    uint16_t flags;
  };

  lpmctx* process = nullptr;
  lpmlist programs{};  // its mutex also guards the descriptors
  uint32_t count = 0;
  Descriptor descriptors[LPM_MAX_DESCRIPTORS] = {};
};

namespace tessel::runtime {

struct Component {
  ListLinks<Component> links;
  void* value;
  char name[LPM_MAX_COMPONENT_NAME + 1];
};

struct TerminationHandler {
  void (*function)(void*);
  void* argument;
};

}  // namespace tessel::runtime

struct lpmmanager {
  lpmctx* process = nullptr;
  lemfacility* facility = nullptr;
  lpmprogram root;  // behind the process record; it has no contexts of its own
  lpmprogram* main_program = nullptr;
  lpmregistry registry;
  lpmlist call_stack{};

  tessel::runtime::OwnerMutex program_mutex;
  tessel::IntrusiveList<lpmprogram, &lpmprogram::links> programs;

  tessel::runtime::OwnerMutex package_mutex;
  tessel::IntrusiveList<lpmpackage, &lpmpackage::links> packages;

  pthread_mutex_t component_mutex = PTHREAD_MUTEX_INITIALIZER;
  tessel::IntrusiveList<tessel::runtime::Component, &tessel::runtime::Component::links> components;

  tessel::runtime::TerminationHandler handlers[LPM_MAX_TERMINATION_HANDLERS] = {};
  uint32_t handler_count = 0;
  bool ends_with_main_program = false;  // and not by lpmshut()
};

namespace tessel::runtime {

inline lpmprogram& program_of(const lpmctx* handle) { return *handle->program->context; }
inline lpmmanager& manager_of(const lpmctx* handle) { return *program_of(handle).manager; }

// A step of a public operation, with what it needs to report. Every report returns -1.
struct Step {
  lpmctx* handle;
  ub1* marked;

  sword fail(uint32_t number, const char* text = nullptr) const;
  sword fail_internal(uint32_t code, const char* text) const;
  sword out_of_memory(const char* text) const;

  // Calls another service, or a package, whose errors become this step's.
  template <typename Call>
  bool succeeds(Call call) const {
    const ErrorWatch watch(handle->error_environment);
    const bool succeeded = call() == 0;
    watch.adopt(marked);
    return succeeded;
  }
};

// Runs a public operation, and drops what it recorded unless the handle is active.
template <typename Operation>
auto run_operation(lpmctx* handle, Operation operation) {
  ub1 marked = 0;
  const ErrorWatch watch(handle->error_environment);
  const auto result = operation(Step{handle, &marked});
  watch.drop_unless_active(*handle);
  return result;
}

// Undoes the load that was made in `program`.
void unload(const Step& step, lpmpackage& package, lpmprogram& program);

// lpmloadpkg(), but a package that refuses to load leaves no use to drop.
lpmfunctions* load_or_leave(lpmctx* handle, const char* name);

// Makes sure that the package's entry is known. The caller holds the package mutex.
inline bool locate_entry(lpmctx* handle, lpmpackage& package) {
  const std::string_view name = package.name.view();
  return package.entry != nullptr ||
         slpmloc(handle, &package.library, name.data(), name.size(), &package.entry) == 0;
}

}  // namespace tessel::runtime
