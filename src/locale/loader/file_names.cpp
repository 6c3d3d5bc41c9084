#include "locale/loader/file_names.h"

#include "base/ascii.h"
#include "base/byte_writer.h"

namespace tessel::locale {
namespace {

constexpr std::string_view kPrefix = "lx";
constexpr size_t kIdDigits = 4;

// Of the digits that `text` begins with, which it drops.
ub4 take_number(std::string_view& text, int radix) {
  ub4 value = 0;
  for (; !text.empty(); text.remove_prefix(1)) {
    const int digit = ascii::hex_value(text.front());
    if (digit < 0 || digit >= radix) break;
    value = value * radix + digit;
  }
  return value;
}

ub4 hex_number(std::string_view digits) { return take_number(digits, 16); }

}  // namespace

size_t write_object_file_name(std::span<char> out, const ObjectFileName& name) {
  ByteWriter text(out);
  text.append(kPrefix);
  text.append_hex(name.type, 1, ascii::kLowerHexDigits);
  text.append_hex(name.id, kIdDigits, ascii::kLowerHexDigits);
  if (name.variant != 0) text.append_hex(name.variant, 1, ascii::kLowerHexDigits);
  text.terminate();
  return text.size();
}

std::optional<ObjectFileName> parse_object_file_name(std::string_view name) {
  constexpr std::string_view kTypesWithFiles = "01234568";
  if (name.size() <= kPrefix.size()) return std::nullopt;
  const char type = name[kPrefix.size()];
  if (kTypesWithFiles.find(type) == std::string_view::npos) return std::nullopt;
  const std::string_view digits = name.substr(kPrefix.size() + 1);
  ObjectFileName parsed = {static_cast<unsigned>(type - '0'),
                           hex_number(digits.substr(0, kIdDigits))};
  if (parsed.type == LX_OBJECT_TERRITORY && digits.size() > kIdDigits) {
    parsed.variant = hex_number(digits.substr(kIdDigits, 1));
  }
  return parsed;
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

size_t lxfgnb(ub4 number, char* out, size_t size) {
  char room[2 * LX_FILE_NAME_SIZE];
  ByteWriter name(room);
  name.append(kPrefix);
  name.append_decimal(number);
  name.append("boot");
  return copy_terminated({out, size}, name.text());
}

size_t lxfgno(ub4 type, ub2 id, char* out) {
  return write_object_file_name({out, LX_FILE_NAME_SIZE}, {type, id});
}

ub4 lxfbver(ub4* version, const char* text) {
  constexpr unsigned kShifts[] = {24, 20, 12, 8, 0};
  constexpr size_t kShortForm = 3;
  std::string_view rest = text;
  ub4 packed = 0;
  for (size_t field = 0; field < std::size(kShifts); ++field) {
    if (field != 0 && !rest.starts_with('.')) {
      if (field == kShortForm) break;
      return LX_STATUS_BUILT_IN_DATA;
    }
    if (field != 0) rest.remove_prefix(1);
    packed += take_number(rest, 10) << kShifts[field];
  }
  *version = packed;
  return LX_STATUS_OK;
}
