// The messages by which the log reports its own misuse. They are built with the context, so that
// logging one needs no memory.
#pragma once

#include <tesselcore/diaglog.h>

#include "base/bytes.h"

namespace tessel::diaglog {

// Returns a ZIR_ result.
ub4 prepare_internal_errors(ldmctx& context);

// Logs ZIR_NULL_POINTER to ZIR_NOT_OPEN at once, in the context's current repository or, without
// either, in the default context's. Returns `error`.
ub4 log_internal_error(ldmctx* context, ub4 error);

// Puts the XML of a message into `room` that says how many others are missing. Empty when memory
// runs out.
ByteSpan print_missing(ldmctx& context, ub4 count, MutableByteSpan room);

}  // namespace tessel::diaglog
