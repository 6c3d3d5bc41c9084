// UTF-16 units for callers that weigh text themselves: from a cursor, from wide characters, and
// with Hangul composed or decomposed.
#include <tesselcore/collation_multilingual.h>
#include <tesselcore/collation_wide.h>

#include "base/hangul.h"
#include "collation/folder.h"
#include "text/cursor.h"
#include "unicode/wide_character.h"

namespace tessel::collation {
namespace {

// The second range runs on to U+D7FF, past the last composed syllable at U+D7A3, so the old jamo
// from U+D7B0 count as Hangul too.
constexpr bool is_hangul(uint16_t unit) {
  return unit >> 8 == 0x11 || (unit >= 0xAC00 && unit <= 0xD7FF);
}

// The first flag that is set wins: base letters, then case folding, then lower case. The
// lower-case table serves only characters of one byte; a wider one stays as it is under
// LX_CASE_LOWER.
Folder::Kind folding_of(ub4 flags, Decoded character) {
  if ((flags & LX_CASE_BASE_LETTERS) != 0) return Folder::Kind::kBaseLetters;
  if ((flags & LX_CASE_FOLD) != 0) return Folder::Kind::kCase;
  const bool lowers = (flags & LX_CASE_LOWER) != 0 && character.width == 1;
  return lowers ? Folder::Kind::kLowerCaseTable : Folder::Kind::kNone;
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

size_t lxucom2u(lxuchar* out, size_t room, lxmcur* cursor, size_t* consumed, size_t characters,
                ub4 flags, lxcollid collation, lxglo* glo) {
  const Collator collator(*cursor->handle, collation, *glo);
  const text::Ending ending = text::nul_if_flagged(flags, text::rest_of(*cursor));
  text::AnyReader reader = text::reader_at(*cursor, collator.charset, text::kUnbounded, ending);
  size_t written = 0;
  for (ByteSpan bytes; characters != 0 && !(bytes = reader.peek()).empty(); --characters) {
    const Source source(collator.charset, bytes, reader.shifted());
    const Decoded character = collator.charset.decode(bytes);
    uint16_t units[Folder::kRoom];
    const size_t count =
        Folder(collator, folding_of(flags, character)).units_of(source, character, units);
    // Leaves the loop before advance(), so a character whose units do not all fit stays unread.
    // `written` never exceeds `room`, so the subtraction cannot wrap.
    if (count > room - written) break;
    std::copy_n(units, count, out + written);
    written += count;
    reader.advance(bytes);
  }
  *consumed = text::catch_up(*cursor, reader);
  return written;
}

size_t lxub2GetNextUC(const lxuctx* /*context*/, lxuchar* out, size_t size, const lxuchar* in,
                      size_t* remaining, size_t count, ub4 flags) {
  // Holds one unit of `size` back, and the inner min() keeps a size of 0 from wrapping around.
  // With a size of 10, 15 units remaining and a count of 20, at most 9 are copied.
  const size_t most = std::min({count, *remaining, size - std::min<size_t>(size, 1)});
  size_t copied = 0;
  for (; copied < most && (in[copied] != 0 || (flags & LX_TEXT_NUL_ENDED) == 0); ++copied) {
    out[copied] = in[copied];
  }
  *remaining -= copied;
  return copied;
}

size_t lxucwm2u(lxuchar* out, size_t size, const lxwchar* in, const size_t* remaining, size_t count,
                ub4 flags, const lxhnd* handle, lxglo* glo) {
  const text::Charset charset(*handle, *glo);
  size_t written = 0;
  size_t read = 0;
  for (; read < std::min(count, *remaining); ++read) {
    text::Character bytes = unicode::bytes_of(charset, in[read]);
    if (!bytes.empty() && (flags & LX_COMPARE_IGNORE_CASE) != 0) {
      bytes = charset.change_case(text::LetterCase::kLower, bytes);
    }
    const uint32_t value = bytes.empty() ? kReplacementCharacter : charset.to_unicode(bytes);
    if (units_in(value) > size - written) break;
    const size_t units = store_units(value, out + written);
    // The ending zero is stored in `out` but counted neither as written nor as read, as the loop
    // ends before both counts move.
    if (value == 0 && (flags & LX_TEXT_NUL_ENDED) != 0) break;
    written += units;
  }
  locale::set_status(*glo, LX_STATUS_OK);
  locale::results(*glo).lxloccrd = read;
  return written;
}

size_t lxujmc(lxuchar* out, size_t* count, const lxuchar* in, size_t* last, size_t* index,
              size_t end) {
  const size_t first_written = *count;
  for (; *index < end && is_hangul(in[*index]); ++*index) {
    const lxuchar unit = in[*index];
    // Only a unit written by this call may be composed with, hence `first_written`. A syllable
    // takes the place of the unit before, so the next unit is tried against it and not against the
    // jamo that it came from.
    const uint32_t syllable = *count > first_written ? hangul::compose(out[*count - 1], unit) : 0;
    if (syllable != 0) {
      out[*count - 1] = syllable;
    } else {
      out[(*count)++] = unit;
    }
    *last = *index;
  }
  return *count;
}

sb4 lxujmd(lxuchar* out, size_t* count, size_t room, const lxuchar* in, size_t* index, size_t end) {
  for (; *index < end && hangul::is_syllable(in[*index]); ++*index) {
    uint16_t jamo[3];
    const size_t length = hangul::decompose(in[*index], jamo);
    // Refuses a syllable before any of its jamo is written, and leaves `index` on it. With 4 units
    // in `out` and room for 6, three jamo would make 7, and the result is -1.
    if (*count + length > room) return -1;
    std::copy_n(jamo, length, out + *count);
    *count += length;
  }
  return 0;
}
