// Temporary files.
#include <fcntl.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "platform/files/failure.h"
#include "platform/files/stream.h"

using namespace tessel::platform;

SlfStream* SlfTmpfile2(char* name, SlosError* error) {
  constexpr char kPattern[] = "/var/tmp//vlm_tfilXXXXXX";
  static_assert(sizeof kPattern == SLF_TEMPORARY_NAME_SIZE);
  std::memcpy(name, kPattern, sizeof kPattern);
  const int descriptor = mkostemp(name, O_CLOEXEC);
  if (descriptor < 0) {
    report_errno(error, kNoClasses, "mkstemp failed", "SlfTmpfile2");
    return nullptr;
  }

  SlfStream* stream = nullptr;
  if (FILE* file = ssOswFdopen(descriptor, "w+")) {
    stream = wrap_stream(file, error, "SlfTmpfile2");
  } else {
    report_errno(error, kNoClasses, "fdopen failed", "SlfTmpfile2");
    ssOswClose(descriptor);
  }
  if (stream == nullptr) unlink(name);
  return stream;
}

int SlfTmpnam(char* name, SlosError* error, ub4) {
  SlfStream* stream = SlfTmpfile2(name, error);
  if (stream == nullptr) return -1;
  const int result = SlfFclose(stream, nullptr, 0);
  if (result != 0) {
    report_errno(error, kNoClasses, "SlfFclose failed", "SlfTmpnam");
    SlfFclose(stream, nullptr, 0);  // frees the handle
  }
  unlink(name);
  return result;
}

SlfStream* SlfTmpfile(SlosError* error) {
  if (FILE* file = std::tmpfile()) {
    fcntl(fileno(file), F_SETFD, FD_CLOEXEC);
    return wrap_stream(file, error, "SlfTmpfile");
  }
  report_errno(error, kNoClasses, "tmpfile failed", "SlfTmpfile");
  return nullptr;
}
