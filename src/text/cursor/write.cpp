// Writing one character at a cursor: from another cursor, converted or not, or from its code.
#include "locale/shortfall.h"
#include "text/cursor.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

constexpr ub4 kFormFlags = LX_FORM_SINGLE_BYTE | LX_FORM_MULTIBYTE;
constexpr ub4 kConvertingFlags = kFormFlags | LX_CASE_LOWER | LX_CASE_UPPER;

TextWriter writer_for(const lxmcur& out, size_t room, ub4 flags) {
  // Without the check the cursor's buffer is ignored as well as `room`.
  return (flags & LX_TEXT_NO_ROOM_CHECK) != 0 ? unchecked_writer_at(out) : writer_at(out, room);
}

Character converted(const Charset& charset, ByteSpan character, ub4 flags) {
  // A change of form goes before a change of case, and widening wins if both form flags are set.
  if ((flags & kFormFlags) != 0) {
    const bool widens = (flags & LX_FORM_MULTIBYTE) != 0;
    return charset.change_form(character, widens, !widens);
  }
  if ((flags & LX_COPY_KEEP_INPUT) != 0 || (flags & kConvertingFlags) == 0) {
    return Character(character);
  }
  const bool upper = (flags & LX_CASE_UPPER) != 0;
  return charset.change_case(upper ? LetterCase::kUpper : LetterCase::kLower, character);
}

}  // namespace

size_t lxoCvChar(lxmcur* out, size_t room, lxmcur* in, size_t limit, ub4 flags, lxglo* glo) {
  // Made before the conversion and asked only after clear_status(), so that its report is not
  // wiped out.
  const locale::ShortfallWatch watch(*glo);
  const Charset charset(*in->handle, *glo);
  const ByteSpan character = character_at(*in, charset);
  // Nothing written with a status of OK means the end, a cut character or one longer than `limit`;
  // for plain copies lxoCpChar() gives the last two a status of their own.
  if (character.empty() || character.size() > limit) return give_up(*glo, LX_STATUS_OK);

  const bool changes_form = (flags & kFormFlags) != 0;
  // This drops LX_COPY_KEEP_INPUT and LX_TEXT_NO_ROOM_CHECK too: a change of form moves the input
  // and checks the room.
  if (changes_form) flags &= kFormFlags;
  TextWriter writer = writer_for(*out, room, flags);
  const Character result = converted(charset, character, flags);
  // A change of case needs room for the old width as well: two bytes that become one fail when one
  // byte is left.
  if (!(changes_form || writer.fits(character.size())) || !writer.fits(result.size())) {
    return give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  }
  // The input moves first: the output may be the same text, and then changes its widths.
  const bool stays = (flags & LX_COPY_KEEP_INPUT) != 0;
  note_bytes_read(*glo, stays ? 0 : step(*in, charset.encoding(in->shifted != 0)));
  clear_status(*glo);
  if ((flags & kConvertingFlags) != 0) watch.report();
  writer.put(result);
  return catch_up(*out, writer);
}

size_t lxoCpChar(lxmcur* out, size_t room, lxmcur* in, size_t limit, ub4 flags, lxglo* glo) {
  const size_t written = lxoCvChar(out, room, in, limit, flags, glo);
  if ((flags & kConvertingFlags) != 0) return written;
  if (written != 0) {
    // Replaces the count from lxoCvChar(), which takes in shift bytes passed after the character,
    // or is 0 for an input that stays.
    if (out->shift_sensitive == 0) note_bytes_read(*glo, written);
  } else if (locale::status(*glo) == LX_STATUS_OK && limit != 0 && !LXMCUR_AT_END(in)) {
    set_status(*glo, LX_STATUS_CUT_CHARACTER);
  }
  return written;
}

size_t lxoWriChar(lxmcur* out, ub1 byte) {
  TextWriter writer = unchecked_writer_at(*out);
  writer.put(byte);
  return catch_up(*out, writer);
}

size_t lxoWriWChar(lxmcur* out, lxwchar code, ub4 flags, lxglo* glo) {
  // A single-byte set keeps the low byte alone: 0x1241 is written as 0x41.
  if (out->single_byte != 0) code &= 0xFF;
  const bool in_units = encoding_at(*out, nullptr).nul_width() == 2;
  TextWriter writer = writer_for(*out, kUnbounded, flags);
  const bool fitted = writer.put(Character::from_code(code, in_units));
  set_status(*glo, fitted ? LX_STATUS_OK : LX_STATUS_OUTPUT_TOO_SMALL);
  return catch_up(*out, writer);
}
