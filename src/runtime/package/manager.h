// The records of the package manager.
//
// Locks are taken in this order: the program mutex, then the package mutex. A program context's
// mutex, and those of the registry, the call stack and the components, are taken alone.
#pragma once

#include <setjmp.h>
#include <tesselcore/package_steps.h>

#include "base/intrusive_list.h"
#include "base/owned_text.h"
#include "runtime/error/mark_rule.h"
#include "runtime/owner_lock.h"

struct lpmpackage {
  tessel::ListLinks<lpmpackage> links;
  tessel::OwnedText name;
  int32_t uses = 0;          // by loads and by running calls
  lpmentry entry = nullptr;  // null until it is located
  lpmlibrary library{};

  // Guarded by the mutex of the program context that loads it.
  tessel::Owned<lpmfunctions> functions;
  bool needs_unload = false;
  bool initialised = false;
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
  pthread_mutex_t load_mutex = PTHREAD_MUTEX_INITIALIZER;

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
  if (watch.grew()) lpmpce(handle);
  return result;
}

// Makes sure that the package's entry is known. The caller holds the package mutex.
inline bool locate_entry(lpmctx* handle, lpmpackage& package) {
  const std::string_view name = package.name.view();
  return package.entry != nullptr ||
         slpmloc(handle, &package.library, name.data(), name.size(), &package.entry) == 0;
}

}  // namespace tessel::runtime
