#include <tesselcore/stream.h>
#include <tesselcore/system_memory.h>

#include <new>
#include <utility>

#include "url/held_stream.h"
#include "url/named_arguments.h"

namespace tessel::url {

struct Provider {
  VlmStreamOpenFn open;
  VlmStreamCloseFn close;
  VlmStreamReadFn read;
  VlmStreamWriteFn write;
  VlmStreamReadFn read_char;
  VlmStreamWriteFn write_char;
};

}  // namespace tessel::url

struct VlmStream {
  ub4 magic;
  void* context;
  void* sid;
  VlmMem* memory;  // null: the library's allocator
  alignas(void*) ub1 state[VLM_STREAM_STATE_SIZE];
  ub4 is_open;
  tessel::url::Provider provider;
  bool is_held;  // by a connection
};

namespace tessel::url {
namespace {

constexpr ub4 kLive = 0x56535452;  // "RTSV" in memory
constexpr ub4 kEnded = 0xDEADBEEF;

enum Setting : ub4 { kMemory, kOpen, kClose, kRead, kWrite, kReadChar, kWriteChar };

constexpr VlmProp vlmstream_properties[] = {
    {"vlmmem_context", kMemory, VLM_PROP_POINTER}, {"open", kOpen, VLM_PROP_POINTER},
    {"close", kClose, VLM_PROP_POINTER},           {"read", kRead, VLM_PROP_POINTER},
    {"write", kWrite, VLM_PROP_POINTER},           {"read_char", kReadChar, VLM_PROP_POINTER},
    {"write_char", kWriteChar, VLM_PROP_POINTER},  {},
};

ub4 apply(const NamedArgument& setting, VlmStream& stream) {
  Provider& provider = stream.provider;
  switch (static_cast<Setting>(setting.id)) {
    case kMemory: stream.memory = static_cast<VlmMem*>(setting.pointer); break;
    case kOpen: provider.open = setting.function<VlmStreamOpenFn>(); break;
    case kClose: provider.close = setting.function<VlmStreamCloseFn>(); break;
    case kRead: provider.read = setting.function<VlmStreamReadFn>(); break;
    case kWrite: provider.write = setting.function<VlmStreamWriteFn>(); break;
    case kReadChar: provider.read_char = setting.function<VlmStreamReadFn>(); break;
    case kWriteChar: provider.write_char = setting.function<VlmStreamWriteFn>(); break;
  }
  return VLM_STREAM_OK;
}

// The byte callbacks decide the direction; the character callbacks only when there are none.
sb4 check_direction(const Provider& provider) {
  const bool has_bytes = provider.read != nullptr || provider.write != nullptr;
  const bool reads = (has_bytes ? provider.read : provider.read_char) != nullptr;
  const bool writes = (has_bytes ? provider.write : provider.write_char) != nullptr;
  if (reads != writes) return VLM_STREAM_OK;
  return reads ? VLM_STREAM_BOTH_DIRECTIONS : VLM_STREAM_NO_DIRECTION;
}

VlmStream* allocate(const VlmStream& model, sb4* error) {
  void* block =
      model.memory != nullptr ? VlmMemAlloc(model.memory, sizeof model) : ssMemMalloc(sizeof model);
  if (block != nullptr) return new (block) VlmStream(model);
  *error = VLM_STREAM_NO_MEMORY;
  return nullptr;
}

template <typename Callback, typename... Arguments>
sb4 transfer(VlmStream* stream, Callback Provider::*own_kind, Callback Provider::*other_kind,
             Arguments... arguments) {
  if (!is_valid(stream)) return VLM_STREAM_INVALID;
  if (stream->is_open == 0) return VLM_STREAM_NOT_OPEN;
  if (const Callback callback = stream->provider.*own_kind) {
    return callback(stream->context, stream->sid, stream->state, arguments...);
  }
  return stream->provider.*other_kind != nullptr ? VLM_STREAM_WRONG_KIND
                                                 : VLM_STREAM_WRONG_DIRECTION;
}

}  // namespace

bool is_valid(const VlmStream* stream) { return stream != nullptr && stream->magic == kLive; }

bool hold(VlmStream& stream, void* sid) {
  if (std::exchange(stream.is_held, true)) return false;
  stream.sid = sid;
  return true;
}

void release(VlmStream& stream) {
  stream.is_held = false;
  void* sid = std::exchange(stream.sid, nullptr);
  if (std::exchange(stream.is_open, 0) != 0 && stream.provider.close != nullptr) {
    stream.provider.close(stream.context, sid, stream.state);
  }
}

}  // namespace tessel::url

using namespace tessel::url;

VlmStream* VlmStreamInit(void* context, void* sid, sb4* error, ...) {
  va_list settings;
  va_start(settings, error);
  VlmStream* stream = VlmStreamInitVA(context, sid, error, settings);
  va_end(settings);
  return stream;
}

VlmStream* VlmStreamInitVA(void* context, void* sid, sb4* error, va_list settings) {
  VlmStream model = {.magic = kLive, .context = context, .sid = sid};
  auto result = static_cast<sb4>(
      read_named_arguments(vlmstream_properties, settings, VLM_STREAM_UNKNOWN_SETTING,
                           [&](const NamedArgument& setting) { return apply(setting, model); }));
  if (result == VLM_STREAM_OK) result = check_direction(model.provider);
  if (result == VLM_STREAM_OK) return allocate(model, error);
  *error = result;
  return nullptr;
}

VlmStream* VlmStreamClone(VlmMem* memory, void* sid, const VlmStream* source, sb4* error) {
  if (!is_valid(source)) {
    *error = source == nullptr ? VLM_STREAM_NO_SOURCE : VLM_STREAM_INVALID;
    return nullptr;
  }
  *error = VLM_STREAM_OK;
  return allocate({.magic = kLive,
                   .context = source->context,
                   .sid = sid,
                   .memory = memory,
                   .provider = source->provider},
                  error);
}

sb4 VlmStreamTerm(VlmStream* stream) {
  if (!is_valid(stream)) return VLM_STREAM_INVALID;
  stream->magic = kEnded;
  if (stream->memory != nullptr) {
    VlmMemFree(stream->memory, stream);
  } else {
    ssMemFree(stream);
  }
  return VLM_STREAM_OK;
}

sb4 VlmStreamSid(VlmStream* stream, void* sid, void** old_sid) {
  if (!is_valid(stream)) return VLM_STREAM_INVALID;
  if (old_sid != nullptr) *old_sid = stream->sid;
  stream->sid = sid;
  return VLM_STREAM_OK;
}

void* VlmStreamHandle(VlmStream* stream) { return stream == nullptr ? nullptr : stream->state; }

sb4 VlmStreamOpen(VlmStream* stream, ub8* error) {
  if (!is_valid(stream)) return VLM_STREAM_INVALID;
  if (stream->is_open == 0 && stream->provider.open != nullptr) {
    ub8 unwanted = 0;
    const sb4 result = stream->provider.open(stream->context, stream->sid, stream->state,
                                             error != nullptr ? error : &unwanted);
    if (result != VLM_STREAM_OK) return result;
  }
  stream->is_open = 1;
  return VLM_STREAM_OK;
}

sb4 VlmStreamClose(VlmStream* stream) {
  if (!is_valid(stream)) return VLM_STREAM_INVALID;
  if (stream->is_open != 0 && stream->provider.close != nullptr) {
    const sb4 result = stream->provider.close(stream->context, stream->sid, stream->state);
    if (result != VLM_STREAM_OK) return result;
  }
  stream->is_open = 0;
  return VLM_STREAM_OK;
}

sb4 VlmStreamRead(VlmStream* stream, ub1* buffer, size_t size, ub1** data, size_t* length,
                  ub1* at_end) {
  return transfer(stream, &Provider::read, &Provider::read_char, buffer, size, data, length,
                  at_end);
}

sb4 VlmStreamReadChar(VlmStream* stream, ub1* buffer, size_t size, ub1** data, size_t* length,
                      ub1* at_end) {
  return transfer(stream, &Provider::read_char, &Provider::read, buffer, size, data, length,
                  at_end);
}

sb4 VlmStreamWrite(VlmStream* stream, const ub1* data, size_t length, size_t* written) {
  size_t unwanted = 0;
  return transfer(stream, &Provider::write, &Provider::write_char, data, length,
                  written != nullptr ? written : &unwanted);
}

sb4 VlmStreamWriteChar(VlmStream* stream, const ub1* data, size_t length, size_t* written) {
  size_t unwanted = 0;
  return transfer(stream, &Provider::write_char, &Provider::write, data, length,
                  written != nullptr ? written : &unwanted);
}

boolean VlmStreamIsOpen(const VlmStream* stream) {
  return is_valid(stream) && stream->is_open != 0;
}

boolean VlmStreamReadable(const VlmStream* stream) {
  return is_valid(stream) &&
         (stream->provider.read != nullptr || stream->provider.read_char != nullptr);
}

boolean VlmStreamWritable(const VlmStream* stream) {
  return is_valid(stream) &&
         (stream->provider.write != nullptr || stream->provider.write_char != nullptr);
}

boolean VlmStreamWriteable(const VlmStream* stream) { return VlmStreamWritable(stream); }
