// The character sets that have no file: the escape-switched ones, and those without tables.
#include <algorithm>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "charset/charset.h"
#include "charset/draft.h"
#include "locale/format/escape_charset.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using locale::CommonCodeCharset;
using locale::EscapeCharset;
using locale::EscapeMember;

// The first `size` bytes of a set's fixed part. They are never written for another byte order.
template <typename FixedPart>
Image cut_object(const FixedPart& fixed, size_t size, size_t object_size,
                 std::string_view sources) {
  // The header comes from make_header(), so the one inside `fixed` is skipped. `size` is what is
  // written here and must be at least sizeof(lxdoh); `object_size` is what the header states, and
  // is larger when the caller appends a table.
  struct Start {
    lxdoh header;
  };
  Image image;
  image.add_record(Start{make_header(LX_OBJECT_CHARSET, object_size, {}, sources)}, &Start::header);
  image.add_bytes(locale::record_at<uint8_t>(&fixed, sizeof(lxdoh)), size - sizeof(lxdoh));
  return image;
}

// Fields that are not named here are zero until a builder fills them in.
lxdcs basic_fields(uint16_t id, uint32_t flags, uint8_t max_width) {
  return {.lxdcsid = id,
          .lxdcsis = id,
          .lxdcsfl = flags,
          .lxdcs2l = 1,
          .lxdcsmx = max_width,
          .lxdcspad = ' ',
          .lxdcsuns = '_',
          .lxdcsper = '%'};
}

// Bytes written in hexadecimal and separated by blanks. Returns their number.
template <size_t kRoom>
uint16_t set_bytes(uint8_t (&field)[kRoom], std::string_view text) {
  // "1B 24 42" sets three bytes and returns 3. The rest of the field keeps its contents, which
  // parse_member() has zeroed.
  const auto bytes = split(text, ' ');
  if (bytes.size() > kRoom) fail("a sequence is too long: " + std::string(text));
  for (size_t i = 0; i < bytes.size(); ++i) {
    field[i] = fit<uint8_t>(parse_number(bytes[i], 16), "a byte");
  }
  return bytes.size();
}

EscapeMember parse_member(const Catalogue& catalogue, const Row& row) {
  EscapeMember member{};
  member.set_id = find_entry(catalogue.charsets, row.text(1)).id;
  member.designation_length = set_bytes(member.designation, row.text(2));
  member.shift_length = set_bytes(member.shift, row.text(3));
  member.single_shift = member.shift_length == 2 ? 1 : 0;  // the locking shifts are SI and SO
  set_bytes(member.prefix, row.text(4));
  member.intermediate_width = fit<uint8_t>(parse_number(row.text(5)), "a width");
  return member;
}

size_t sequence_bytes(const EscapeMember& member) {
  return member.designation_length + member.shift_length;
}

}  // namespace

Object build_escape_charset(const Catalogue& catalogue, const CharsetEntry& entry) {
  EscapeCharset set{.id = entry.id,
                    .related_id = entry.id,
                    .flags = locale::kCharsetAsciiBased | locale::kCharsetEscapeSwitched,
                    .single_member = 1};
  size_t count = 0;
  for (const Row& row : catalogue.rows("escape_members.txt")) {
    if (row.text(0) != entry.name) continue;
    if (count == EscapeCharset::kMembers) fail("it has too many members");
    const EscapeMember& member = set.members[count++] = parse_member(catalogue, row);
    if (member.shift_length != 0) set.flags |= locale::kCharsetShiftSensitive;
    // Stays 1 as long as the members name the same set as the first one.
    if (member.set_id != set.members[0].set_id) set.single_member = 0;
    // Room for the switch to this member, a character of two bytes, and the switch back to the
    // member listed first, so the order of the rows counts. With a three-byte designation on
    // either side and no shifts, that is 3 + 2 + 3 = 8. On the first row members[0] is this
    // member, already filled in.
    const size_t width = sequence_bytes(member) + 2 + sequence_bytes(set.members[0]);
    set.max_width = std::max<size_t>(set.max_width, width);
  }
  if (count == 0) fail("it has no members");
  return {LX_OBJECT_CHARSET, entry.id, entry.name,
          cut_object(set, sizeof set, sizeof set, "RFC 1468, 1557, 1843 and 1922"), true};
}

Image build_native_utf16() {
  lxdcs fixed = basic_fields(LX_CHARSET_UTF16, locale::kCharsetFixedWidth, 2);
  fixed.lxdcsdm = kReplacementCharacter;
  // The object stops just before lxdcssc, so its size is that field's offset and not
  // sizeof(lxdcs).
  constexpr size_t kSize = offsetof(lxdcs, lxdcssc);
  return cut_object(fixed, kSize, kSize, unicode_version());
}

Image build_little_endian_utf16() {
  lxdcs fixed = basic_fields(LX_CHARSET_AL16UTF16LE, locale::kCharsetFixedWidth, 2);
  fixed.lxdcsdm = kReplacementCharacter;
  // Puts these characters in the byte order of the set: the blank 0020 becomes 2000, and FFFD
  // becomes FDFF.
  for (uint32_t* code : {&fixed.lxdcsdm, &fixed.lxdcspad, &fixed.lxdcsuns, &fixed.lxdcsper}) {
    *code = byte_swapped<uint16_t>(*code);
  }
  // The first byte of a unit says nothing about its class, nor whether it is a surrogate.
  std::fill(std::begin(fixed.lxdcssc), std::end(fixed.lxdcssc), 1);
  constexpr size_t kSize = offsetof(lxdcs, lxdcsupr);
  return cut_object(fixed, kSize, kSize, unicode_version());
}

Image build_common_code_charset(const Catalogue& catalogue) {
  lxdcs fixed = basic_fields(LX_CHARSET_COMMON_CODES, locale::kCharsetFixedWidth, 2);
  fixed.lxdcsds = '?';
  // Just the head is written here, while the header already states the size of the whole object;
  // the table added below has to make up the difference.
  Image image = cut_object(fixed, sizeof(CommonCodeCharset::head), sizeof(CommonCodeCharset),
                           "common_codes.txt");
  image.add_all(common_codes(catalogue));
  return image;
}

Image build_utf8_without_items() {
  lxdcs fixed = basic_fields(LX_CHARSET_AL32UTF8,
                             locale::kCharsetAsciiBased | locale::kCharsetByteUnique |
                                 locale::kCharsetUtf8Family | locale::kCharsetUtf8Bytes |
                                 locale::kCharsetAsciiCompatible,
                             4);
  fixed.lxdcsds = '?';
  // U+FFFD as this set's own code: its UTF-8 bytes EF BF BD read as one number.
  fixed.lxdcsdm = 0xEFBFBD;
  for (unsigned byte = 0; byte < locale::kByteValues; ++byte) {
    const bool is_ascii = byte < 0x80;
    // 80 to BF continue a character, C0 and C1 could begin nothing but overlong forms, and no
    // character begins above F4, so these get 0. C3 gives 1, E3 gives 2 and F0 gives 3.
    const uint16_t trails = byte < 0xC2 || byte > 0xF4 ? 0 : byte < 0xE0 ? 1 : byte < 0xF0 ? 2 : 3;
    fixed.lxdcssc[byte] = is_ascii ? class_of(byte) : trails;
    // A byte from 80 up is no character by itself.
    fixed.lxdcsusw[byte] = is_ascii ? byte : kReplacementCharacter;
    fixed.lxdcsbyte.lxdcsusu[byte] = ascii::to_upper(byte);
    fixed.lxdcsbyte.lxdcsusl[byte] = ascii::to_lower(byte);
  }
  return cut_object(fixed, sizeof fixed, sizeof fixed, unicode_version());
}

const std::vector<uint16_t>& common_codes(const Catalogue& catalogue) {
  // Built on the first call; the catalogue passed to a later call has no effect.
  static const std::vector<uint16_t> characters = concerning("common_codes.txt", [&] {
    std::vector<uint16_t> table(CommonCodeCharset::kCodes, kReplacementCharacter);
    for (const Row& row : catalogue.rows("common_codes.txt")) {
      size_t code = parse_number(row.text(0));
      for (const std::string_view character : split(row.text(1), ' ')) {
        // A row names its first code, and its characters take that code and the ones after it: two
        // characters from code 10 on fill 10 and 11. Codes that no row names keep U+FFFD, and at()
        // throws beyond the end of the table.
        table.at(code++) = fit<uint16_t>(parse_number(character, 16), "a character");
      }
    }
    return table;
  });
  return characters;
}

}  // namespace tessel::datagen
