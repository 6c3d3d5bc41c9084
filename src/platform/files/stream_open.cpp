// Opening and closing streams.
#include <fcntl.h>
#include <tesselcore/os_calls.h>
#include <tesselcore/packed_file.h>

#include "base/owned_memory.h"
#include "platform/files/failure.h"
#include "platform/files/path.h"
#include "platform/files/stream.h"

namespace tessel::platform {
namespace {

int close_unless_standard(FILE* file) {
  return file == stdin || file == stdout || file == stderr ? 0 : ssOswFclose(file);
}

FILE* standard_stream(sb4 which) {
  if (which == SLF_STANDARD_INPUT) return stdin;
  return which == SLF_STANDARD_OUTPUT ? stdout : stderr;
}

SlfStream* wrap_packed_file(LfvFile* file, SlosError* error) {
  SlfStream* stream = create<SlfStream>(file, ub4{SLF_KIND_PACKED});
  if (stream == nullptr) {
    lfvclose(file);
    report_no_memory(error, "SlfFopen3");
  }
  return stream;
}

}  // namespace

StreamMode stream_mode(ub4 mode, ub4 mode_flags) {
  const bool update = (mode_flags & SLF_UPDATE) != 0;
  if (mode == SLF_READ) {
    return update ? StreamMode{"r+e", O_RDWR | O_CLOEXEC} : StreamMode{"re", O_RDONLY | O_CLOEXEC};
  }
  const bool also_reads = update || mode != SLF_WRITE;
  const int flags = O_CREAT | O_CLOEXEC | (also_reads ? O_RDWR : O_WRONLY);
  if ((mode_flags & SLF_APPEND) != 0) return {also_reads ? "a+e" : "ae", flags | O_APPEND};
  return {also_reads ? "w+e" : "we", flags | O_TRUNC};
}

int open_path(const char* path, int flags, ub4 permissions) {
  for (;;) {
    const int descriptor = ssOswOpen(path, flags, permissions);
    if (descriptor >= 0 || errno != EINTR) return descriptor;
  }
}

SlfStream* wrap_stream(FILE* file, SlosError* error, const char* location) {
  SlfStream* stream = create<SlfStream>(file);
  if (stream == nullptr) {
    close_unless_standard(file);
    report_no_memory(error, location);
  }
  return stream;
}

ub4 packed_lookup_flags(ub4 packed_flags) {
  return (packed_flags & SLF_PACKED_DEFAULT) != 0 ? LFV_USE_DEFAULT : 0;
}

}  // namespace tessel::platform

using namespace tessel::platform;

SlfStream* SlfFopen(const char* name, const char* directory, ub4 mode, ub4 mode_flags, sb4 which,
                    SlosError* error, ub4 packed_flags) {
  if (is_standard_stream(which)) return wrap_stream(standard_stream(which), error, "SlfFopen2");
  FullName path;
  if (!path.build(name, directory, error, "SlfFopen")) return nullptr;

  const ub4 lookup_flags = packed_lookup_flags(packed_flags);
  if ((packed_flags & SLF_PACKED) != 0 && mode == SLF_READ &&
      lfvIsVfsMode(path.c_str(), LFV_BY_PATH, lookup_flags)) {
    // A file that the data library lacks may still be on the disk, so that is no failure yet.
    LfvFile* packed = lfvopen(path.c_str(), nullptr, lookup_flags);
    if (packed != nullptr) return wrap_packed_file(packed, error);
  }

  do {  // a FIFO waits for its other end
    errno = 0;
    FILE* file = ssOswFopen(path.c_str(), stream_mode(mode, mode_flags).letters);
    if (file != nullptr) return wrap_stream(file, error, "SlfFopen2");
  } while (errno == EINTR);
  report_errno(error, kOpenErrors, "open failed", "SlfFopen1");
  return nullptr;
}

int SlfFclose(SlfStream* stream, SlosError* error, ub4) {
  if (stream == nullptr) {
    errno = EBADF;
    return report_errno(error, kHandleErrors, "fclose failed", "SlfFclose1");
  }
  // The system releases a stream even when closing it fails.
  void* file = std::exchange(stream->stream, nullptr);
  if ((stream->kind & SLF_KIND_PACKED) != 0) {
    lfvclose(static_cast<LfvFile*>(file));
  } else if (file != nullptr && close_unless_standard(static_cast<FILE*>(file)) != 0) {
    return report_errno(error, kHandleErrors, "fclose failed", "SlfFclose1");
  }
  tessel::destroy(stream);
  return 0;
}
