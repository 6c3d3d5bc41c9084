// The providers of the default streams. Their context is the connection, whose transfer buffer they
// read into, and their sid is its parts.
#pragma once

#include <tesselcore/stream.h>

namespace tessel::url {

struct Reader {
  VlmStreamOpenFn open;
  VlmStreamReadFn read;
  VlmStreamCloseFn close;
};

extern const Reader kFileReader;
extern const Reader kHttpReader;
extern const Reader kFtpReader;

// Null without memory.
inline VlmStream* make_stream(const Reader& reader, void* context, VlmMem* memory) {
  sb4 error = 0;
  return VlmStreamInit(context, nullptr, &error, "vlmmem_context", memory, "open", reader.open,
                       "read", reader.read, "close", reader.close, nullptr);
}

}  // namespace tessel::url
