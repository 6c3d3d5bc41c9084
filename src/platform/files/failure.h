// Reports a failed system call: each family of calls sorts error numbers into classes its own way.
#pragma once

#include <tesselcore/os_error.h>

#include <cerrno>
#include <span>

namespace tessel::platform {

struct ErrorClass {
  int error_number;
  int code;
};

// A number that is not listed is SLOS_OTHER.
using ErrorClasses = std::span<const ErrorClass>;

inline constexpr ErrorClasses kNoClasses;
inline constexpr ErrorClass kHandleErrors[] = {{EBADF, SLOS_BAD_HANDLE}};
inline constexpr ErrorClass kWriteErrors[] = {{EBADF, SLOS_BAD_HANDLE}, {ENOSPC, SLOS_NO_SPACE}};
inline constexpr ErrorClass kAccessErrors[] = {{ENOENT, SLOS_NO_SUCH_FILE},
                                               {EACCES, SLOS_PERMISSION_DENIED}};
inline constexpr ErrorClass kOpenErrors[] = {
    {ENOENT, SLOS_NO_SUCH_FILE}, {EACCES, SLOS_PERMISSION_DENIED}, {ENOSPC, SLOS_NO_SPACE}};

inline int class_of(int error_number, ErrorClasses classes) {
  for (const ErrorClass& known : classes) {
    if (known.error_number == error_number) return known.code;
  }
  return SLOS_OTHER;
}

// These fill the record, the first from errno, and return -1.
inline int report_errno(SlosError* error, ErrorClasses classes, const char* call,
                        const char* location) {
  slosFillErr(error, class_of(errno, classes), errno, call, location);
  return -1;
}

inline int report_refusal(SlosError* error, const char* reason, const char* location) {
  slosFillErr(error, SLOS_REFUSED, 0, reason, location);
  return -1;
}

inline int report_no_memory(SlosError* error, const char* location) {
  slosFillErr(error, SLOS_OTHER, ENOMEM, "memory allocation failed", location);
  return -1;
}

}  // namespace tessel::platform
