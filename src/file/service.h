// What every operation of the file layer stands on: the service's state, its lists of objects, its
// language, and the way in which errors are reported.
//
// Locks are taken in this order: a file's, a name's, a path's, and last a list's or the service's.
#pragma once

#include <tesselcore/file_service.h>

#include "platform/threads/guards.h"
#include "runtime/error/mark_rule.h"
#include "runtime/language_data.h"

namespace tessel::file {

// The messages of the facility LFI that the service itself records.
enum : uint32_t {
  kErrorOutOfMemory = 2,
  kErrorInternal = 3,
  kErrorCallFailed = 4,
  kErrorBadArgument = 6,
  kErrorMutex = 8,
};

// A step of a public operation, with what it needs to report. Every report returns LFI_FAILED.
struct Step {
  lfictx* context;
  ub1* marked;

  lfisvst& state() const { return *context->service->state; }

  // With pairs of a type code and a value.
  template <typename... Arguments>
  sword fail(uint32_t number, Arguments... arguments) const {
    lfirec(context, marked, number, 0, arguments..., LSFEND);
    return LFI_FAILED;
  }
  sword fail_internal(uint32_t secondary_code, const char* text) const {
    lfirec(context, marked, kErrorInternal, secondary_code, LSFTXTP, text, LSFEND);
    return LFI_FAILED;
  }
};

// Every file, name and path object begins with one.
struct Link {
  Link* next = nullptr;
  Link* previous = nullptr;
};

// The objects of one kind, newest first. Each operation holds the list's mutex.
class ObjectList {
 public:
  ObjectList();
  ObjectList(const ObjectList&) = delete;
  ObjectList& operator=(const ObjectList&) = delete;

  void add(Link& object);
  sword remove(const Step& step, Link& object);
  bool contains(const Link& object);
  // The object after `current`, or for null the first; null at the end.
  Link* next(Link* current);

 private:
  struct {
    Link head;
    Link tail;
  } ends_;
  pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
};

// The language of file names for one operation, with a global area whose status is its own.
class NameLanguage {
 public:
  // False when there is no language data.
  [[nodiscard]] bool bind(lfisvst& state);

  const lxhnd* handle() const { return handle_; }
  lxglo* area() const { return data_.area(); }

 private:
  runtime::LanguageData data_;
  const lxhnd* handle_ = nullptr;
  lxhnd own_handle_;
};

}  // namespace tessel::file

struct lfisvst {
  lemfacility* facility = nullptr;
  tessel::file::ObjectList names;
  tessel::file::ObjectList paths;  // but for those that a name owns
  tessel::file::ObjectList files;  // but for the standard streams

  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;  // guards the binding of `data`
  tessel::runtime::LanguageData data;
  const lxhnd* language = nullptr;  // null: each operation reads the environment
  lxhnd own_language;
};
