#include <tesselcore/version.h>

#include <algorithm>
#include <cstdio>

#include "base/byte_writer.h"

using namespace tessel;

namespace {

constexpr size_t kLongestName = 30;
constexpr size_t kLongestTag = 5;
constexpr ub1 kHighestRelease = 99;
constexpr std::string_view kStatusWords[] = {
    "Alpha", "Beta", "Production", "Development", "Limited Production", "Developer's Release"};

constexpr ub4 kSerialMajor = 1;
constexpr ub4 kSerialMinor = 1;

void append_field(ByteWriter& banner, const char* text, size_t longest) {
  banner.append(bounded_text(text, longest));
  banner.put('\t');
}

}  // namespace

int lvfgenver(char* buffer, const char* name, ub1 release1, ub1 release2, ub1 release3,
              ub1 release4, ub1 release5, ub1 letter, const char* tag, int status) {
  ByteWriter banner(buffer, LVF_BANNER_SIZE);
  append_field(banner, name, kLongestName);
  std::string_view separator;
  for (const ub1 number : {release1, release2, release3, release4, release5}) {
    banner.append(separator);
    banner.append_decimal(std::min(number, kHighestRelease));
    separator = ".";
  }
  if (letter != 0) banner.put(letter);
  if (status != LVF_NO_STATUS) {
    banner.put('\t');
    if (tag != nullptr) append_field(banner, tag, kLongestTag);
    if (static_cast<size_t>(status) < std::size(kStatusWords)) banner.append(kStatusWords[status]);
  }
  banner.terminate();
  return 0;
}

size_t lmxver(char* buffer) {
  lvfgenver(buffer, "CORE", 19, 0, 0, 0, 0, 0, nullptr, LVF_PRODUCTION);
  return std::strlen(buffer);
}

boolean lmx_get_ser_version(ub4* major, ub4* minor) {
  *major = kSerialMajor;
  *minor = kSerialMinor;
  return true;
}

boolean lmx_check_ser_version_compat(ub4 major, ub4 minor, char* message, size_t size) {
  if (major == kSerialMajor && minor == kSerialMinor) return true;
  if (message != nullptr && size != 0) {
    std::snprintf(message, size,
                  "CORE serialization versions are incompatible (%u,%u) != (%u, %u))", kSerialMajor,
                  kSerialMinor, major, minor);
    message[size - 1] = '\0';
  }
  return false;
}
