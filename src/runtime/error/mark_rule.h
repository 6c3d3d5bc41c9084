// A public operation leaves at most one mark on the error stack, on the first record that it
// caused, so that its caller can drop all of them with one drop to the mark. Each operation keeps
// a flag, `marked`, for that. Nothing here has a destructor: callees may leave by a long jump.
#pragma once

#include <tesselcore/error_environment.h>

#include <cstdarg>

namespace tessel::runtime {

void drop_records_above(lwemenv* environment, uint32_t depth);

// The calling thread's error depth, noted in order to see whether what follows adds records.
class ErrorWatch {
 public:
  explicit ErrorWatch(lwemenv* environment)
      : environment_(environment), depth_(lwemged(environment)) {}

  bool grew() const { return lwemged(environment_) > depth_; }

  // Takes over the records of a callee, which marked its own first: that mark becomes ours, or is
  // cleared when we have one already.
  template <typename Flag>
  void adopt(Flag* marked) const {
    if (marked == nullptr || !grew()) return;
    if (*marked != 0) lwemcmk(environment_);
    *marked = 1;
  }

  // Drops what has been added, and no more: a callee need not have marked its records.
  void drop() const { drop_records_above(environment_, depth_); }

  // Ends an operation on a handle that does not want errors recorded.
  void drop_unless_active(const lpmctx& handle) const {
    if (handle.active == 0) drop();
  }

 private:
  lwemenv* environment_;
  uint32_t depth_;
};

// What a record says, apart from its arguments.
struct ErrorReport {
  lemfacility* facility;
  uint32_t number;
  uint32_t internal_code = 0;
  const SlosPayload* payload = nullptr;
  uint32_t severity = LEM_SEVERITY_ERROR;
};

enum class Recorded { kYes, kNo, kUnusableArguments };

// Adds a record whose texts are read in the language of `binding`. The library's own texts are
// bytes in every language: they go with a null binding, which needs no language data.
Recorded record_error(lwemenv* environment, const ErrorReport& report, const lwsfdbinding* binding,
                      va_list arguments);

// Records one of the library's own errors, and marks it if it is the operation's first. A null
// `marked` sets no mark.
template <typename Flag>
void record_failure(lwemenv* environment, const ErrorReport& report, Flag* marked,
                    va_list arguments) {
  if (record_error(environment, report, nullptr, arguments) != Recorded::kYes) return;
  if (marked == nullptr || *marked != 0) return;
  lwemmrk(environment);
  *marked = 1;
}

}  // namespace tessel::runtime
