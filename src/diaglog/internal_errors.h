// The messages by which the log reports its own misuse. They are built with the context, so that
// logging one needs no memory.
#pragma once

#include <tesselcore/diaglog.h>

namespace tessel::diaglog {

// Returns a ZIR_ result.
ub4 prepare_internal_errors(ldmctx& context);

// Logs ZIR_NULL_POINTER to ZIR_NOT_OPEN at once, in the context's current repository or, without
// either, in the default context's. Returns `error`.
ub4 log_internal_error(ldmctx* context, ub4 error);

}  // namespace tessel::diaglog
