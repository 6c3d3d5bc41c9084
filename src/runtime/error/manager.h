// The records behind <tesselcore/errors.h>, and the frame of the manager's own operations.
#pragma once

#include <tesselcore/errors.h>
#include <tesselcore/formatter.h>
#include <tesselcore/packages.h>

#include "runtime/error/environment.h"
#include "runtime/error/mark_rule.h"
#include "runtime/error/message_files.h"

// What all error contexts of one runtime share.
struct lemshared {
  lpmctx* process;
  lemfacility* facility = nullptr;  // LEM

  tessel::runtime::OwnerMutex mutex;  // guards what follows; taken before a context's
  lpmfunctions* formatter_package = nullptr;
  tessel::runtime::MessageFiles message_files;
};

struct lemstate {
  lpmctx* handle;
  void* user;
  lwemenv* environment = nullptr;
  bool owns_environment = false;
  tessel::Owned<lemshared> own_shared;  // of the runtime's first context
  lemhooks own_hooks{};
  lemframes frames{};

  tessel::runtime::OwnerMutex mutex;  // guards what follows
  tessel::runtime::LanguageData data;
  lxhnd* language = nullptr;  // the handle's, or the own one; null until it is needed
  lxhnd own_language;
  lsfctx* formatter = nullptr;
  size_t message_cache_size = 0;
  bool prime_message_cache = false;
};

namespace tessel::runtime {

inline bool is_started(const lemctx* context) {
  return context != nullptr && context->state != nullptr;
}

inline lwemenv* environment_of(const lemctx* context) {
  return is_started(context) ? context->state->environment : nullptr;
}

// Records one of the manager's errors with its two texts; under LEM unless a facility is given.
void report_manager_error(lemctx& context, ub4* marked, uint32_t number, const char* first,
                          const char* second, lemfacility* facility = nullptr);

// An operation that holds both mutexes and leaves one mark on what it records, or no records at all
// when the handle is not active. It must have ended before anything is thrown.
class ManagerOperation {
 public:
  explicit ManagerOperation(lemctx& context, ub4* marked = nullptr)
      : context_(context),
        watch_(context.state->environment),
        shared_lock_(context.shared->mutex),
        own_lock_(context.state->mutex),
        marked_(marked != nullptr ? marked : &own_marked_) {}
  ~ManagerOperation() { watch_.drop_unless_active(*state().handle); }

  lemctx& context() const { return context_; }
  lemstate& state() const { return *context_.state; }

  void report(uint32_t number, const char* first, const char* second) const {
    report_manager_error(context_, marked_, number, first, second);
  }

  // These report their own failures. The first also reports that of `caller`, if one is given.
  bool ensure_language(const char* caller = nullptr) const;
  bool ensure_formatter() const;

 private:
  lemctx& context_;
  ErrorWatch watch_;
  OwnerLock shared_lock_;
  OwnerLock own_lock_;
  ub4 own_marked_ = 0;
  ub4* marked_;
};

// Records a caller's error, whose texts are in the context's language.
Recorded record_in_context(lemctx& context, const ErrorReport& report, va_list arguments);

}  // namespace tessel::runtime
