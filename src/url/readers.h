// The providers of the default streams. Their context is the connection, whose transfer buffer they
// read into, and their sid is its parts.
#pragma once

#include <tesselcore/stream.h>

#include <cerrno>

namespace tessel::url {

struct Reader {
  VlmStreamOpenFn open;
  VlmStreamReadFn read;
  VlmStreamCloseFn close;
};

extern const Reader kFileReader;
extern const Reader kHttpReader;
extern const Reader kFtpReader;

// Whether the read of a socket that has just failed was more than a time-out or a signal. The
// system reports a reset only once, and after that what looks like an orderly end, so readers
// remember it.
inline bool has_socket_broken() { return errno != EAGAIN && errno != EINTR; }

// Null without memory.
inline VlmStream* make_stream(const Reader& reader, void* context, VlmMem* memory) {
  sb4 error = 0;
  return VlmStreamInit(context, nullptr, &error, "vlmmem_context", memory, "open", reader.open,
                       "read", reader.read, "close", reader.close, nullptr);
}

}  // namespace tessel::url
