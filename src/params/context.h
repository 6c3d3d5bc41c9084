// What every step needs of a parameter context: its memory, the extent of its texts, its reports.
#pragma once

#include <tesselcore/parameter_steps.h>

#include "base/bytes.h"

namespace tessel::params {

// Null for no handle.
inline lrmctx* context_of(const lrmhandle* handle) {
  return handle != nullptr ? handle->context : nullptr;
}

// Null also for a copy, which has neither memory nor a language.
inline lrmctx* owner_of(const lrmhandle* handle) {
  lrmctx* context = context_of(handle);
  return context != nullptr && context->is_owner != 0 ? context : nullptr;
}

// Frees all of a context, and its handle, but for the reference on the language data if that is to
// be kept. Returns 0 or LRM_ERROR_NOT_RELEASED.
sword end_context(lrmhandle& handle, bool keep_language_data);

template <typename Record>
bool has_flag(const Record& record, ub4 flag) {
  return (record.flags & flag) != 0;
}

inline std::span<const lrmdefinition> definitions_in(const lrmdefinition* table) {
  size_t count = 0;
  while (table[count].name != nullptr) ++count;
  return {table, count};
}

// The top heap.

inline void* allocate(const lrmctx& context, size_t size) {
  return lmmmalloc(context.memory, lmmtophp(context.memory), size, 0, nullptr, 0);
}

template <typename T>
T* allocate_zeroed(const lrmctx& context, size_t count = 1) {
  return static_cast<T*>(lmmcalloc(context.memory, lmmtophp(context.memory), count, sizeof(T), 0));
}

// False when the heap refuses.
inline bool deallocate(const lrmctx& context, void* block) {
  return block == nullptr ||
         lmmfree(context.memory, lmmtophp(context.memory), block, LMM_NO_ERROR) == 0;
}

// The bytes before the terminator: of a text in the context's language, and of a file's name. Null
// gives no data.
ByteSpan bytes_of(const lrmctx& context, const void* text);
inline ByteSpan bytes_of_name(const char* name) {
  return name != nullptr ? byte_span(name) : ByteSpan();
}

inline const char* chars_of(ByteSpan text) { return as_text(text).data(); }

// Reports. Each returns the number, and takes terminated texts. The error function may jump, so no
// object that owns memory may be live across one.

// The formatter counts a precision modulo 256, and no message has room for more.
inline constexpr size_t kLongestArgument = 254;

sword report(lrmctx& context, sword number, const char* first = nullptr,
             const char* second = nullptr, const sb4* bounds = nullptr);
sword report_file(lrmctx& context, sword number, const char* name);
sword report_character(lrmctx& context, ub4 code);

// Calls one of the caller's callbacks, with any further arguments, and returns its result. Its
// message goes to the error function, unless `is_failure(result)` denies that there is one.
template <typename Callback, typename IsFailure, typename... Arguments>
sword call_back(lrmctx& context, Callback callback, IsFailure is_failure, Arguments... arguments) {
  char message[LRM_MESSAGE_SIZE + 2] = {};  // terminated, whatever is written
  ub4 unused = 0;
  const sword result =
      callback(context.callback_argument, message, LRM_MESSAGE_SIZE, &unused, arguments...);
  if (is_failure(result) && context.on_error != nullptr) {
    context.on_error(context.error_argument, message);
  }
  return result;
}

inline bool is_unreported_failure(sword result) { return result != 0 && result != LRM_FAILED; }

}  // namespace tessel::params
