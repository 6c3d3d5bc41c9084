// Reading and setting variables.
#include <sys/auxv.h>
#include <tesselcore/environment.h>

#include <algorithm>
#include <cstdlib>

#include "base/byte_writer.h"
#include "platform/environment/env_file.h"
#include "platform/environment/settings_file.h"

namespace tessel::platform {
namespace {

constexpr int kLongestChain = 255;

int fail(ub4& error, ub4 code) {
  error = code;
  return code == SLZ_ERROR_NOT_FOUND ? SLZ_NOT_FOUND : SLZ_FAILED;
}

// Wraps std::getenv in a function of the same type as place_variable(), so that a Lookup can hold
// either.
const char* plain_variable(const char* name) { return std::getenv(name); }

// The one that suits what a setting says.
using Lookup = decltype(&plain_variable);

Lookup lookup_for(std::string_view name) {
  constexpr std::string_view kPlaces[] = {kHomeVariable, "VELMAR_BASE",       "PXR_ADMIN",
                                          "VLM_NLS10",   "VLM_NLS_PROFILE33", "VLM_TZFILE"};
  const bool names_place =
      std::find(std::begin(kPlaces), std::end(kPlaces), name) != std::end(kPlaces);
  return names_place ? place_variable : plain_variable;
}

// The value that names no further variable; null when there is none, as in a circle.
const char* end_of_chain(const char* value, Lookup look_up) {
  // With A=B, B=C and no C, a look-up of A starts here with "B" and returns "C". A circle such as
  // A=B, B=A never meets an unset name, so it ends as null after 255 steps.
  for (int steps = 1; steps <= kLongestChain; ++steps) {
    const char* next = look_up(value);
    if (next == nullptr) return value;
    value = next;
  }
  return nullptr;
}

// sizeof "=" is 2, for the sign and the terminator: a name of 3 bytes and a value of 5 need 10.
size_t assignment_size(size_t name_length, const char* value, size_t value_length) {
  return name_length + (value == nullptr ? 0 : value_length) + sizeof "=";
}

int read_variable(ub4& error, std::string_view name, std::span<char> value, Lookup look_up,
                  bool follows_chain) {
  if (name.size() > kLongestSettingName) return fail(error, SLZ_ERROR_TOO_LONG);
  char key[kLongestSettingName + 1];
  copy_terminated(key, name);

  const char* variable = look_up(key);
  // The env file counts only for a variable that is not set. One that is set to nothing hides the
  // file's value and ends as not found below.
  if (variable == nullptr) {
    return deliver_file_value(env_file_value(key), error, value.data(), value.size());
  }
  if (follows_chain) variable = end_of_chain(variable, look_up);
  if (variable == nullptr) return fail(error, SLZ_ERROR_BAD_ARGUMENT);

  const std::string_view text = variable;
  if (text.empty()) return fail(error, SLZ_ERROR_NOT_FOUND);
  // Copied before the check, so a caller whose buffer is too small still gets the beginning of the
  // value along with the failure.
  text.copy(value.data(), value.size());
  // A value may fill the buffer exactly, since no terminator follows, but 4096 bytes is the limit
  // however large the buffer is.
  if (text.size() > value.size() || text.size() > kLongestVariable) {
    return fail(error, SLZ_ERROR_TOO_LONG);
  }
  error = 0;
  return static_cast<int>(text.size());
}

}  // namespace

// The system puts the environment of a new process above its random bytes, at the end of the stack.
// Whatever the process sets itself lies below.
const char* place_variable(const char* name) {
  const char* value = std::getenv(name);
  // An unset variable gives address 0, which is not above the random bytes, so null is returned as
  // it is.
  const bool is_from_caller = reinterpret_cast<uintptr_t>(value) > getauxval(AT_RANDOM);
  return is_from_caller && getauxval(AT_SECURE) != 0 ? nullptr : value;
}

int read_place(std::string_view name, std::span<char> value) {
  ub4 error = 0;
  // Treats each name as that of a place, not only those that lookup_for() lists, and follows no
  // chain. An empty name, as from "${}", fails.
  return name.empty() ? SLZ_FAILED : read_variable(error, name, value, place_variable, false);
}

}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

int slzgetevar(ub4* error, const char* name, size_t name_length, char* value, size_t size,
               ub4 flags) {
  if (error == nullptr) return SLZ_FAILED;
  if (name == nullptr || name_length == 0 || *name == '\0' || value == nullptr || size == 0) {
    return fail(*error, SLZ_ERROR_BAD_ARGUMENT);
  }
  const Lookup look_up = lookup_for(bounded_text(name, name_length));
  return read_variable(*error, {name, name_length}, {value, size}, look_up,
                       (flags & SLZ_CHAIN) != 0);
}

boolean slzubsetevar(ub4* error, const char* name, size_t name_length, const char* value,
                     size_t value_length, char* buffer, size_t size) {
  if (error == nullptr) return false;
  *error = SLZ_ERROR_BAD_ARGUMENT;
  if (name == nullptr || name_length == 0 || buffer == nullptr) return false;
  // Checked first: the buffer may be in the environment from an earlier call.
  if (size < assignment_size(name_length, value, value_length)) return false;
  ByteWriter assignment(buffer, size);
  assignment.append(bounded_text(name, name_length));
  assignment.put('=');
  // A null value leaves "NAME=", which sets the variable to nothing and does not remove it.
  if (value != nullptr) assignment.append(bounded_text(value, value_length));
  // putenv() keeps the pointer and makes no copy, so after success the buffer is part of the
  // environment and must stay alive and unchanged.
  if (!assignment.terminate() || putenv(buffer) != 0) return false;
  *error = 0;
  return true;
}

boolean slzsetevar(ub4* error, const char* name, size_t name_length, const char* value,
                   size_t value_length) {
  if (error == nullptr) return false;
  // The environment keeps the text, so it must outlive any allocator of the host's.
  const size_t size = assignment_size(name_length, value, value_length);
  auto* buffer = static_cast<char*>(std::malloc(size));
  if (buffer == nullptr) {
    *error = SLZ_ERROR_NO_MEMORY;
    return false;
  }
  if (slzubsetevar(error, name, name_length, value, value_length, buffer, size)) return true;
  // The assignment did not enter the environment, so nothing else points to the buffer. After a
  // success it must not be freed.
  std::free(buffer);
  return false;
}
