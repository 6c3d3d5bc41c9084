// Appending to a repository's current file, and rotating it.
#pragma once

#include <tesselcore/diaglog_system.h>

#include "base/bytes.h"

namespace tessel::diaglog {

// Where some bytes end. A file is not rotated inside a message.
enum class Boundary : bool { kAfterMessage, kInsideMessage };

// Takes what it has written off `bytes`, also when it fails. Returns a ZIR_ result.
ub4 append_to_log(sldmrepository& repository, ByteSpan& bytes, Boundary end);

}  // namespace tessel::diaglog
