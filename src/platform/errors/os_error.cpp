// The OS error record, and the texts of the system's error numbers.
#include <tesselcore/os_error.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/bytes.h"

namespace tessel::platform {
namespace {

constexpr const char* kPlatformName = "Tervane-AMD64";
constexpr size_t kDescribedValues = 3;

// Reads no more of `text` than the field can hold.
void set_text(std::span<char> field, const char* text) {
  if (text == nullptr) text = "";
  copy_terminated(field, bounded_text(text, field.size() - 1));
}

// Callers may look for the terminator in the last byte as well as after the text.
void copy_out(std::span<char> buffer, const char* text) {
  if (buffer.empty()) return;
  copy_terminated(buffer, text);
  buffer.back() = '\0';
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

void slosFillErr(SlosError* error, sb4 code, sb4 os_error, const char* call, const char* location) {
  if (error == nullptr) return;
  error->code = code;
  error->os_error = os_error;
  set_text(error->call, call);
  set_text(error->location, location);
}

void slosFillInt(SlosError* error, const char* location) {
  if (error == nullptr) return;
  error->code = SLOS_INTERNAL;
  error->os_error = 0;
  set_text(error->location, location);
}

void slosOtherInfo(SlosError* error, const char* text) {
  if (error != nullptr) set_text(error->other_info, text);
}

void slosDep2String(sb4 os_error, char* buffer, size_t size) {
  char digits[sizeof "-2147483648"];
  std::snprintf(digits, sizeof digits, "%d", os_error);
  copy_out({buffer, size}, digits);
}

char* slzerrstr(ub4 os_error, char* buffer, sb8 size) {
  // Asked first because "Unknown error" is translated in other locales.
  const int number = static_cast<int>(os_error);
  if (size <= 0 || strerrordesc_np(number) == nullptr) return nullptr;
  char room[256];
  copy_out({buffer, static_cast<size_t>(size)}, strerror_r(number, room, sizeof room));
  return buffer;
}

boolean slosDep2Mesg(ub4 os_error, char* buffer, size_t size) {
  return slzerrstr(os_error, buffer, static_cast<sb8>(size)) != nullptr;
}

size_t slcgems(const SlosPayload* payload, char* buffer, size_t size) {
  if (payload == nullptr || size == 0) return 0;
  char text[512];  // a header and a message of under 300 bytes, and three lines of at most 45
  size_t length = 0;
  if (payload->os_error > 0) {
    char room[256];
    const char* message = slzerrstr(payload->os_error, room, sizeof room);
    length = std::snprintf(text, sizeof text, "%s Error: %d: %s\n", kPlatformName,
                           payload->os_error, message ? message : "Unknown system error");
  }
  for (const ub8 value : std::span(payload->values, kDescribedValues)) {
    if (value == 0) continue;
    length += std::snprintf(text + length, sizeof text - length, "Additional information: %lld\n",
                            static_cast<long long>(value));
  }
  const size_t without_line_feed = length == 0 ? 0 : length - 1;
  return tessel::copy_terminated({buffer, size}, {text, without_line_feed});
}
