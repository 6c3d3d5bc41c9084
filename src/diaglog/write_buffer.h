// The way from a message to the disk. A context has one write buffer, which its repositories take
// over from each other. Both calls take an open repository and make it the context's current one;
// failures become the context's last error.
#pragma once

#include <tesselcore/diaglog.h>

namespace tessel::diaglog {

// Appends a message, and writes the buffer out if asked to or if enough messages wait in it.
void log_message(sldmrepository& repository, ldmmsg& message, bool flush);

// What could not be written stays in the buffer. Returns a ZIR_ result.
ub4 write_out(sldmrepository& repository);

}  // namespace tessel::diaglog
