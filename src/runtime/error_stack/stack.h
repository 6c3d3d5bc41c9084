// The records behind <tesselcore/error_stacks.h>. One implementation serves both families: a
// single-thread context skips the mutex and files every record under the same thread.
#pragma once

#include <tesselcore/error_stacks.h>

#include "runtime/error/thread_records.h"
#include "runtime/language_data.h"
#include "runtime/owner_lock.h"

// Defines the leks* name of an operation as another name of its lekt* twin.
#define TESSEL_SINGLE_THREAD_TWIN(name, twin) decltype(twin) name __attribute__((alias(#twin)))

struct lekfacility {
  void* owner;
  tessel::runtime::FacilityNames names;
  tessel::OwnedText internal_code;
  tessel::OwnedText fatal_code;
};

struct lekargument {
  lekargument* next = nullptr;
  uint32_t type = LEK_INTEGER;
  int32_t integer = 0;
  tessel::OwnedText text;
};

struct lekrecord {
  tessel::ListLinks<lekrecord> links;
  tessel::platform::ThreadNumber thread = 0;
  bool is_left_behind = false;
  tessel::runtime::FacilityNames names;
  uint32_t kind = LEM_KIND_MESSAGE;
  uint32_t severity = 0;
  tessel::OwnedText code;
  lekargument* arguments = nullptr;
  uint32_t argument_count = 0;
  SlosError os_error{};
  bool marked = false;
  uint32_t barriers = 0;  // how many are set on it

  ~lekrecord() { lekpdrm(arguments); }
};

struct lekframes {
  lekfacility* default_facility = nullptr;
};

struct lekstate {
  using Records = tessel::runtime::ThreadRecords<lekrecord>;

  void* owner;
  bool shared;
  tessel::OwnedText locale;

  tessel::runtime::OwnerMutex mutex;  // guards all that follows
  lekframes frames;
  Records records;
  tessel::runtime::LanguageData data;
  bool has_language = false;
  lxhnd language;

  tessel::runtime::OwnerLock lock() { return tessel::runtime::OwnerLock(mutex, shared); }
  tessel::platform::ThreadNumber caller() const {
    return shared ? tessel::platform::current_thread() : tessel::platform::kNoThread;
  }
  Records::Walk own_records() const { return records.of(caller()); }
};

namespace tessel::runtime {

inline lekstate* state_of(const lekctx* context) {
  return context == nullptr ? nullptr : context->state;
}

// Records one of the module's own errors under the default facility, if there is one.
void report_stack_error(lekctx* context, ub4* marked, const char* code, const char* first,
                        const char* second);

inline constexpr const char* kMissingArgumentCode = "30";
inline constexpr const char* kNoLanguageCode = "31";

}  // namespace tessel::runtime
