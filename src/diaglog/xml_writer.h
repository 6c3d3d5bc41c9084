// The format of the log: one MESSAGE element for each message.
#pragma once

#include <tesselcore/diaglog.h>

#include "diaglog/output.h"

namespace tessel::diaglog {

// Stores the lengths of the texts that it measures in the message and in its arguments.
void write_xml(ldmctx& context, ldmmsg& message, Output& output);

}  // namespace tessel::diaglog
