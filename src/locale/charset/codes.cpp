// A character by its code, and the member of an escape-switched set by its sequences.
#include <tesselcore/charset.h>
#include <tesselcore/locale_text.h>
#include <tesselcore/text_cursor.h>

#include <algorithm>

#include "base/character_code.h"
#include "locale/format/escape_charset.h"
#include "locale/objects.h"

namespace tessel::locale {
namespace {

bool is_character(CharsetView charset, ub4 code) {
  if (code == 0 || charset.has(kCharsetEscapeSwitched)) return false;
  uint8_t bytes[4];
  const size_t length =
      store_code(bytes, code, code_width(code, charset.id() == LX_CHARSET_AL16UTF16));
  const bool gb18030 = charset.id() == LX_CHARSET_GB18030;
  if (charset.has(kCharsetShiftSensitive)) {
    if (length > 2 || code == charset.shift_in() || code == charset.shift_out()) return false;
  } else if (length != (gb18030 ? lxcgbgwt2(charset.object(), bytes, length)
                                : charset.lead_length(bytes[0]))) {
    return false;
  }
  const ub2 char_class = gb18030 && length > 1
                             ? lxcgbgmt(charset.object(), bytes, static_cast<ub2>(length))
                             : charset.class_of(bytes, length);
  return char_class > LX_CLASS_TRAIL_BYTES;
}

ub4 replacement_for(CharsetView charset, ub4 code) {
  if (charset.has(kCharsetEscapeSwitched)) return '?';
  const bool single_byte =
      code <= UINT8_MAX ? charset.replacement_byte() != 0 : charset.replacement_code() == 0;
  return single_byte ? charset.replacement_byte() : charset.replacement_code();
}

// Turns a code of little-endian UTF-16 into that of AL16UTF16, and back.
ub4 with_swapped_units(ub4 code) {
  constexpr ub4 kLowBytes = 0x00FF00FF;
  return (code & kLowBytes) << 8 | (code >> 8 & kLowBytes);
}

// Whether the text is the sequence, or as much of it as the text is long.
bool begins(ByteSpan text, const uint8_t* sequence, size_t length) {
  length = std::min(length, text.size());
  return length != 0 && same_bytes(text.first(length), {sequence, length});
}

template <typename Test>
const EscapeMember* find_member(const EscapeCharset& charset, Test test) {
  const EscapeMember* member = std::ranges::find_if(charset.members, test);
  return member == std::end(charset.members) ? nullptr : member;
}

// The intermediate form is laid out as EUC: a member of three or four bytes has one or two of
// prefix, and the member of two takes the other bytes of the upper half.
const EscapeMember* member_of_lead(const EscapeCharset& charset, ByteSpan text) {
  if (text[0] < 0x80) return charset.members;
  const EscapeMember* prefixed = find_member(charset, [&](const EscapeMember& member) {
    if (member.intermediate_width == 2) return text[0] < 0xA0 && text[0] == member.prefix[0];
    return member.intermediate_width > 2 &&
           begins(text, member.prefix, member.intermediate_width - 2);
  });
  if (prefixed != nullptr) return prefixed;
  return find_member(charset,
                     [](const EscapeMember& member) { return member.intermediate_width == 2; });
}

const EscapeMember* select_member(const EscapeCharset& charset, ByteSpan text, ub1 what) {
  if (text.empty()) return nullptr;
  if (what == LX_FIND_LEAD_BYTE) return member_of_lead(charset, text);
  return find_member(charset, [&](const EscapeMember& member) {
    if (what == LX_FIND_DESIGNATION)
      return begins(text, member.designation, member.designation_length);
    return what == LX_FIND_SHIFT && begins(text, member.shift, member.shift_length);
  });
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

size_t lxdn2m(ub4 code, lxmcur* out, lxglo* glo) {
  clear_warning(*glo);
  // The two sets without a slot have no tables of their own.
  const bool little_endian = has_built_in_charset(*out->handle);
  const lxdcs* charset =
      little_endian ? lxhci2h(LX_CHARSET_AL16UTF16, glo) : charset_of(*out->handle, *glo);
  if (charset == nullptr) return 0;
  if (little_endian) code = with_swapped_units(code);
  if (!is_character(charset, code)) {
    code = replacement_for(charset, code);
    note_replacement(*glo);
  }
  if (little_endian) code = with_swapped_units(code);
  return lxoWriWChar(out, code, LX_TEXT_NO_ROOM_CHECK, glo);
}

boolean lx2seq(const lxdcs* switched, const void* bytes, ub1* member, ub1 what, size_t available) {
  const EscapeCharset& charset = as_escape_charset(switched);
  const ByteSpan text = byte_span(bytes, std::min(available, sizeof(EscapeMember::designation)));
  const EscapeMember* found = select_member(charset, text, what);
  if (found != nullptr) *member = static_cast<ub1>(found - charset.members);
  return found != nullptr;
}

boolean lxmatch(const lxdcs* charset, const lxdcs* switched, ub2* id) {
  const EscapeCharset& escapes = as_escape_charset(switched);
  if (escapes.single_member == 0 && escapes.members[0].set_id != charset->lxdcsid) return false;
  *id = escapes.members[0].set_id;
  return true;
}
