// Telling a file that is absent from one that cannot be opened just now. What is concluded from an
// absence may be kept; a shortage passes.
#pragma once

#include <fcntl.h>
#include <tesselcore/os_calls.h>

#include <cerrno>

namespace tessel::platform {

// Whether an open that failed with this error number says nothing about the file.
inline bool is_shortage(int error_number) {
  return error_number == EMFILE || error_number == ENFILE || error_number == ENOMEM;
}

// For those whose failures do not say why.
inline bool descriptors_are_short() {
  const int descriptor = ssOswOpen("/", O_PATH | O_CLOEXEC, 0);
  if (descriptor < 0) return is_shortage(errno);
  ssOswClose(descriptor);
  return false;
}

}  // namespace tessel::platform
