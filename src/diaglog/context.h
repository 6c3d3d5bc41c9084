// The context record, which lives in its own pool.
#pragma once

#include <tesselcore/diaglog_system.h>
#include <tesselcore/unicode.h>

#include "diaglog/backlog.h"
#include "diaglog/escaper.h"
#include "diaglog/log_file.h"
#include "diaglog/pool.h"
#include "diaglog/timestamp.h"
#include "platform/threads/guards.h"

struct ldmctx {
  // Returns `result`, which becomes the last error unless it is ZIR_OK.
  ub4 record(ub4 result) {
    if (result != ZIR_OK) last_error = result;
    return result;
  }

  sldmctx system;
  tessel::diaglog::Pool* pool;
  sldmrepository* repository;  // where writes go: open, or null
  tessel::diaglog::Buffer buffer;
  tessel::diaglog::Backlog backlog;  // what is in the buffer
  ub4 backlog_limit;                 // bytes that an outage may leave there
  tessel::diaglog::TurnMemory turn_memory;
  ub4 last_error;

  // The output set.
  lxglo* glo;       // the caller's, or own_glo
  lxhnd* handle;    // the caller's, or own_handle
  lxuctx* unicode;  // only for UTF-16 in the machine's order, whose handle cannot print dates
  size_t nul_width;
  bool is_escape_switched;
  const tessel::diaglog::Escaper* escaper;
  tessel::diaglog::Vocabulary vocabulary;

  const ltzfile* zones;
  tessel::diaglog::TimestampPrinter timestamps;
  ldmmsg* internal_errors[ZIR_NOT_OPEN + 1];  // by result, from ZIR_NULL_POINTER
  const void* instance_id;

  lxglo own_glo;
  lxhnd own_handle;
};

namespace tessel::diaglog {

// The repository of the default context, which must have been asked for; it may have none.
sldmrepository* default_repository();

// For the use of the default context. Threads come to share it unawares: a log that could not be
// opened, or a mistake, is enough. A thread that holds the lock may take it again.
class [[nodiscard]] DefaultLogLock {
 public:
  DefaultLogLock();
  DefaultLogLock(const DefaultLogLock&) = delete;
  DefaultLogLock& operator=(const DefaultLogLock&) = delete;
  ~DefaultLogLock();

 private:
  platform::NoCancellation no_cancellation_;
  bool taken_;
};

}  // namespace tessel::diaglog
