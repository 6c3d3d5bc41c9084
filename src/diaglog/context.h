// The context record, which lives in its own pool.
#pragma once

#include <tesselcore/diaglog_system.h>
#include <tesselcore/unicode.h>

#include "diaglog/escaper.h"
#include "diaglog/log_file.h"
#include "diaglog/pool.h"
#include "diaglog/timestamp.h"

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
  tessel::diaglog::FileEnd last_end;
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

}  // namespace tessel::diaglog
