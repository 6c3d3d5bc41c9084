// Telling a file that is absent from one that cannot be opened just now. What is concluded from an
// absence may be kept; a shortage passes.
#pragma once

#include <cerrno>

namespace tessel::platform {

// Whether an open that failed with this error number says nothing about the file.
inline bool is_shortage(int error_number) {
  return error_number == EMFILE || error_number == ENFILE || error_number == ENOMEM;
}

}  // namespace tessel::platform
