// The readers: each sets up a read of its source, runs it, and completes the parameters.
#include <tesselcore/environment.h>

#include "params/read/calls.h"
#include "params/read/read.h"
#include "params/texts.h"
#include "platform/environment/setting.h"

namespace tessel::params {
namespace {

constexpr ub4 kMostNestedFiles = 32;
// A few files that name each other several times would be read a number of times that doubles, or
// worse, with each level.
constexpr ub4 kMostNamedFiles = 1000;
constexpr size_t kLongestSettingName = 31;
constexpr size_t kLongestSetting = 4096;

// The arguments that every reader takes.
struct Request {
  lrmhandle* handle;
  const lrmdescriptor* descriptor;
  const lrmdefinition* table;

  lrmctx& context() const { return *handle->context; }

  bool is_complete() const {
    return owner_of(handle) != nullptr && descriptor != nullptr &&
           (table != nullptr || context().callbacks != nullptr);
  }
};

// All but the heap.
void prepare(lrmread& read, const Request& request) {
  const lrmctx& context = request.context();
  read = {.handle = request.handle,
          .descriptor = request.descriptor,
          .table = request.table,
          .memory = context.memory,
          .errors = *context.errors};
  read.errors.frames = &read.frames;
  lemfri(&read.errors, &read.frames);
}

// The parse's result; 0 when it was ended by a throw, whose error records are cleared.
sb1 parse_and_catch(lrmread& read, const pzcallbacks7& callbacks) {
  lemframe frame;
  if (setjmp(frame.jump) != 0) {
    lempres2(&read.errors);
    return 0;
  }
  lemptfs(&read.frames, &frame);
  const sb1 result = lrmpzpparse(&read, &callbacks, 0, 0);
  lemptfr(&read.frames, &frame);
  return result;
}

// `describe(read)` fills in the source, and returns 0 or a failure.
template <typename Describe>
sword parse(const Request& request, lrmread& read, Describe describe) {
  pzcallbacks7 callbacks;
  if (lrmpgpi(request.handle, &read, &callbacks, request.descriptor, request.table) != 0) {
    read.heap = nullptr;
    return report(request.context(), LRM_ERROR_OUT_OF_MEMORY);
  }
  if (const sword status = describe(read)) return status;
  const sb1 result = parse_and_catch(read, callbacks);
  if (result != 0) note_failure(read, result < 0 ? LRM_ERROR_PARSE_FAILED : LRM_ERROR_SYNTAX);
  return static_cast<sword>(read.error);
}

sword complete(const Request& request) {
  lrmctx& context = request.context();
  if (context.callbacks == nullptr)
    return lrmsmv(request.handle, request.descriptor, request.table);
  return run_completing(context, [&] {
    return call_back(context, context.callbacks->complete, is_unreported_failure);
  });
}

// Runs parse_source(the call's record), and completes unless that is another's to do.
template <typename ParseSource>
sword read_and_complete(const Request& request, ParseSource parse_source) {
  bool stopped = false;
  const sword status = run_call(request.context(), [&](lrmcall& call) {
    const sword result = parse_source(call);
    stopped = call.read.stopped != 0;
    return result;
  });
  return status != 0 || stopped || request.context().loading != 0 ? status : complete(request);
}

const char* translated(const lrmdescriptor& descriptor, const char* name, std::span<char> room) {
  if (descriptor.translate_file_name == nullptr) return name;
  alignas(ub8) ub4 status[LRM_TRANSLATION_STATUS_SIZE / sizeof(ub4)] = {};
  size_t length = 0;
  descriptor.translate_file_name(status, name, std::strlen(name), room.data(), room.size(),
                                 &length);
  if (status[0] != 0) return name;
  room[std::min(length, room.size() - 1)] = '\0';
  return room.data();
}

// A read keeps its own copy of a name or a text: the caller's may be a stored value, which the read
// itself can replace.

sword open_file(lrmread& read, const char* name) {
  read.source = LRM_FROM_FILE;
  read.file_name = read_copier(read).copy_text(bytes_of_name(name));
  if (read.file_name == nullptr) return report(context_of(read), LRM_ERROR_OUT_OF_MEMORY);
  read.owns_file = 1;
  read.file = SlfFopen(name, nullptr, SLF_READ, 0, SLF_NAMED_FILE, nullptr, 0);
  if (read.file != nullptr &&
      SlfStat(name, nullptr, &read.file_size, SLF_QUERY_SIZE, nullptr, 0) == 0) {
    return 0;
  }
  return report_file(context_of(read), LRM_ERROR_FILE, name);
}

sword open_text(lrmread& read, const void* text) {
  const ByteText bytes(context_of(read), text);
  read.source = LRM_FROM_STRING;
  read.text = read_copier(read).copy_text(bytes.chars());
  return read.text != nullptr ? 0 : LRM_ERROR_OUT_OF_MEMORY;
}

sword open_arguments(lrmread& read, std::span<const char* const> arguments) {
  auto copier = read_copier(read);
  auto* copies = copier.zeroed<const char*>(arguments.size());
  for (size_t index = 0; index < arguments.size() && !copier.failed(); ++index) {
    copies[index] = copier.copy_text(arguments[index]);
  }
  read.source = LRM_FROM_ARGUMENTS;
  read.arguments = copies;
  read.argument_count = arguments.size();
  return copier.failed() ? report(context_of(read), LRM_ERROR_OUT_OF_MEMORY) : 0;
}

sword parse_file(const Request& request, lrmcall& call, const char* given_name) {
  const char* name = translated(*request.descriptor, given_name, call.translated_name);
  return parse(request, call.read, [&](lrmread& read) { return open_file(read, name); });
}

sword read_setting(lrmread& read, const lrmdefinition& definition) {
  const ShownName name(context_of(read), definition);
  const size_t name_length = std::strlen(name.chars());
  if (name_length == 0 || name_length > kLongestSettingName) return 0;
  // Zeros end the value under any language.
  char value[kLongestSetting + 2 * sizeof(lxuchar)] = {};
  const auto read_value =
      definition.kind == LRM_FILE_NAME ? platform::read_place : platform::read_setting;
  const int length = read_value({name.chars(), name_length}, {value, kLongestSetting});
  if (length < 0) return length == SLZ_NOT_FOUND ? 0 : LRM_ERROR_INTERNAL;
  const lrmnode node = {.text = value};
  return lrmaivv(&read, nullptr, &node, &definition, 0, 0);
}

sword read_sources(const Request& request, const lrmsources& sources) {
  const auto [handle, descriptor, table] = request;
  size_t counts[LRM_THE_CALLBACK + 1] = {};
  for (const ub1* code = sources.order; code != nullptr && *code != 0; ++code) {
    const size_t earlier = *code < std::size(counts) ? counts[*code]++ : 0;
    switch (*code) {
      case LRM_NEXT_STRING:
        if (lrmpst(handle, descriptor, table, sources.strings[earlier]) == 0) break;
        return LRM_ERROR_IN_STRING;
      case LRM_NEXT_FILE:
        if (lrmpfi(handle, descriptor, table, sources.files[earlier]) == 0) break;
        return LRM_ERROR_IN_FILE;
      case LRM_THE_ARGUMENTS:
        if (earlier != 0) return LRM_ERROR_IN_ARGUMENTS;
        if (lrmpaa(handle, descriptor, table, sources.arguments, sources.argument_count) == 0)
          break;
        return LRM_ERROR_IN_ARGUMENTS;
      case LRM_THE_ENVIRONMENT:
        if (earlier == 0 && lrmpev(handle, descriptor, table) == 0) break;
        return LRM_ERROR_IN_ENVIRONMENT;
      case LRM_THE_CALLBACK:
        if (sources.callback(sources.callback_argument, handle, descriptor, table, earlier + 1) ==
            0)
          break;
        return LRM_ERROR_IN_CALLBACK;
      default: break;
    }
  }
  return 0;
}

}  // namespace

sword read_nested_file(lrmread& read, const char* name) {
  lrmctx& context = context_of(read);
  const sword status = run_call(context, [&](lrmcall& call) -> sword {
    if (context.nested_files++ == kMostNestedFiles) return LRM_ERROR_IN_FILE;
    if (context.named_files++ == kMostNamedFiles) return LRM_ERROR_IN_FILE;
    context.loading = 1;
    return parse_file({read.handle, read.descriptor, read.table}, call, name);
  });
  if (status != 0) report(context, LRM_ERROR_IN_FILE, name);
  return status;
}

}  // namespace tessel::params

using namespace tessel::params;

sword lrmpgpi(lrmhandle* handle, lrmread* read, pzcallbacks7* callbacks,
              const lrmdescriptor* descriptor, const lrmdefinition* table) {
  prepare(*read, {handle, descriptor, table});
  *callbacks = {{.source = lrmplex, .on_error = lrmppeh, .is_keyword = lrmpkey}};
  return lmmhpinit(read->memory, &read->heap, lmmtophp(read->memory), LMM_UNSHARED, 0, nullptr, 0,
                   lmmgetfsmfp());
}

sword lrmpst(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const void* text) {
  const Request request = {handle, descriptor, table};
  if (!request.is_complete() || text == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  return read_and_complete(request, [&](lrmcall& call) {
    return parse(request, call.read, [&](lrmread& read) { return open_text(read, text); });
  });
}

sword lrmpfi(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const char* file_name) {
  const Request request = {handle, descriptor, table};
  if (!request.is_complete() || file_name == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  return read_and_complete(request,
                           [&](lrmcall& call) { return parse_file(request, call, file_name); });
}

sword lrmpaa(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const char* const* arguments, ub4 count) {
  const Request request = {handle, descriptor, table};
  if (!request.is_complete() || (arguments == nullptr && count != 0)) return LRM_ERROR_BAD_ARGUMENT;
  const auto describe = [&](lrmread& read) { return open_arguments(read, {arguments, count}); };
  return read_and_complete(
      request, [&](lrmcall& call) { return count != 0 ? parse(request, call.read, describe) : 0; });
}

sword lrmpev(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table) {
  const Request request = {handle, descriptor, table};
  if (!request.is_complete() || table == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  lrmread read;
  prepare(read, request);
  for (const lrmdefinition& definition : definitions_in(table)) {
    if (const sword status = read_setting(read, definition)) return status;
  }
  return 0;
}

sword lrmpas(lrmhandle* handle, const lrmdescriptor* descriptor, const lrmdefinition* table,
             const lrmsources* sources) {
  const Request request = {handle, descriptor, table};
  if (!request.is_complete() || sources == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  return run_completing(request.context(), [&] {
    const sword status = read_sources(request, *sources);
    return status != 0 ? status : complete(request);
  });
}
