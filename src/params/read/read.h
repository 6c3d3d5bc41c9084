// What the steps of one read share. Its workers only note a failure; the exported step that the
// parse driver has called throws it, when no object with a destructor is left.
#pragma once

#include <utility>

#include "params/store/store.h"

namespace tessel::params {

constexpr bool is_special(char c) {
  return std::string_view("\"#'(),-=").find(c) != std::string_view::npos;
}

inline lrmctx& context_of(const lrmread& read) { return *read.handle->context; }

inline auto read_copier(const lrmread& read) {
  return Copier(context_of(read), [&read](size_t size) {
    return lmmmalloc(read.memory, read.heap, size, 0, nullptr, 0);
  });
}

// The first failure counts.
inline void note_failure(lrmread& read, sword number) {
  if (read.error == 0) read.error = number;
}

// The error function may jump, so these are reported only when the read ends.
inline void note_unreported_failure(lrmread& read, sword number) {
  if (read.error == 0) read.error_awaits_report = 1;
  note_failure(read, number);
}

inline void note_lack_of_memory(lrmread& read) {
  note_unreported_failure(read, LRM_ERROR_OUT_OF_MEMORY);
}

inline void report_failure(const lrmread& read) {
  lrmctx& context = context_of(read);
  switch (read.error) {
    case LRM_ERROR_FILE: report_file(context, LRM_ERROR_FILE, read.file_name); break;
    case LRM_ERROR_BAD_CHARACTER: report_character(context, read.bad_character); break;
    default: report(context, static_cast<sword>(read.error));
  }
}

// Throws the read's error, which is 0 after a request for help. It returns only without a frame.
inline void end_read(lrmread& read) {
  if (std::exchange(read.error_awaits_report, 0) != 0) report_failure(read);
  if (read.frames.top == nullptr) return;
  lemsec(&read.errors, context_of(read).facility, read.error, LEM_SEVERITY_INTERNAL, LSFEND);
  lempop(&read.errors, nullptr, read.error);  // the error could not be recorded
}

inline sword end_read_on_failure(lrmread& read, sword status) {
  if (status == 0) return 0;
  note_failure(read, status);
  end_read(read);
  return status;
}

// As lrmavla() for two lists that begin with nodes of lrmavlc(), without the walk to the end.
lrmnode* join(lrmnode* first, lrmnode* rest);

// lrmckv() for the read's definitions.
sword find_definition(lrmread& read, const char* key, const lrmdefinition*& definition);

// Reads the parameter file that a value names, and reports its failure.
sword read_nested_file(lrmread& read, const char* name);

// Frees the stream also when the close fails, and says whether it succeeded.
inline bool close_file(SlfStream* file) {
  if (SlfFclose(file, nullptr, 0) == 0) return true;
  SlfFclose(file, nullptr, 0);
  return false;
}

}  // namespace tessel::params
