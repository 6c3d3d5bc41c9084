// The test whether a text would convert without loss. It walks the text once and asks the codecs
// that the conversions use, so that the sizes are those of a real conversion.
#include <tesselcore/convert.h>
#include <tesselcore/sql_conversion.h>
#include <tesselcore/text_validation.h>

#include "locale/format/escape_charset.h"
#include "sql/damage.h"
#include "text/charset.h"
#include "text/codec.h"
#include "text/reader.h"
#include "text/validation/undefined_bytes.h"
#include "text/validation/unicode_forms.h"

using namespace tessel;
using namespace tessel::text;
using sql::malformed_character;

namespace {

// The order of the values matters: `worsen` keeps the greatest, so one lost character marks the
// whole text as lost.
enum class Effect : uint8_t { kUnchanged, kChanged, kLost };  // from best to worst

// What would become of one character.
struct Fate {
  // The size is that in the target, without shift bytes, which `shift_to` counts.
  Effect effect;
  size_t bytes;
};

unsigned replacement_for_width(size_t source_width) {
  return std::min<size_t>(source_width, LX_REPLACE_MULTIBYTE);
}

bool is_utf8(const Charset& set) { return set.kind() == EncodingKind::kUtf8; }
bool is_national(uint16_t id) { return id == LX_CHARSET_UTF8 || id == LX_CHARSET_AL16UTF16; }

// Adds up the size, the character count and the worst effect as it walks. These totals are not
// reset, so each text needs a new `Tester`.
class Tester {
 public:
  // With `validates`, what is ill formed in a Unicode source is lost even if it has a value.
  Tester(const lxdcs* target, const lxdcs* source, bool validates, lxglo& glo)
      : target_(target),
        source_(source),
        glo_(glo),
        undefined_row_(lxcsGetIdxOfInvalidCodeVector(source->lxdcsid)),
        same_set_(target == source),
        validates_(validates) {}

  // `blank` is empty unless trailing blanks are to be left out.
  sb4 test(ByteSpan text, ByteSpan blank) {
    AnyReader reader(source_.encoding(), text);
    Extent blanks;
    size_t walked = 0;
    for (ByteSpan character; !(character = next_character(reader)).empty();) {
      const uint32_t value = source_.to_unicode(character);
      // A character without a value may be ill formed, and then `malformed_character` decides how
      // many bytes go together as one. Within one set nothing is converted, and the character
      // stays as it was read.
      if (value == kReplacementCharacter && !same_set_)
        character = malformed_character(source_, reader);
      // Blanks are counted in full and taken off at the end, since only then is it known which
      // were trailing. In `a  b ` the `b` clears the first two, and one is left out. An empty
      // `blank` equals no character, so nothing is left out.
      const Extent added = add(fate_of(character, value));
      if (!same_bytes(character, blank)) {
        blanks = {};
      } else {
        blanks = {blanks.bytes + added.bytes, blanks.characters + added.characters};
      }
      walked += character.size();
      reader.advance(character);
    }
    // Bytes remain that make no whole character. They stand after any blanks seen so far, which
    // are therefore not trailing.
    if (!reader.at_end()) {
      locale::set_status(glo_, LX_STATUS_CUT_CHARACTER);
      blanks = {};
    }
    // The reader steps over shift bytes, which belong to no character. If its offset exceeds the
    // sum of the characters, the source had some, and a target without them cannot come out the
    // same.
    const bool had_shift_bytes = walked != reader.offset();
    if (had_shift_bytes && !target_.is_shift_sensitive()) worsen(Effect::kChanged);
    // Counts the closing shift-in byte if the target ended in double-byte mode. This must come
    // before the total is read below.
    shift_to(false);

    lxloc& results = locale::results(glo_);
    // Added rather than assigned, because `lxkCSConvTest` has already counted the leading ASCII
    // and the blanks that it cut off.
    results.lxlocbrd += reader.offset();
    results.lxloccwr += total_.characters - blanks.characters;
    if (source_.is_shift_sensitive()) results.lxlocnst.lxgstsss = reader.shifted();
    const auto bytes = static_cast<sb4>(std::min<size_t>(total_.bytes - blanks.bytes, INT32_MAX));
    // The sign carries the effect: 0 is unchanged, a positive size is changed and a negative one
    // is lost.
    if (effect_ == Effect::kUnchanged) return 0;
    return effect_ == Effect::kChanged ? bytes : -bytes;
  }

 private:
  // The halves of a surrogate pair go together. Empty at the end, and for a cut character.
  ByteSpan next_character(const AnyReader& reader) const {
    const ByteSpan character = reader.peek();
    if (character.empty()) return malformed_character(source_, reader);
    // These two sets write a supplementary character as two surrogates, each encoded by itself. In
    // UTF8 that is 3 + 3 bytes.
    const bool has_halves = source_.id() == LX_CHARSET_UTF8 || source_.id() == LX_CHARSET_UTFE;
    if (!has_halves || character.size() < 3 || !is_high_surrogate(source_.to_unicode(character))) {
      return character;
    }
    const ByteSpan pair = prefix(reader.rest(), 2 * character.size());
    // Too few bytes are left for a second half. The empty result ends the walk in `test`, which
    // then reports a cut character.
    if (pair.size() < 2 * character.size()) return {};
    return is_low_surrogate(source_.to_unicode(pair.last(character.size()))) ? pair : character;
  }

  bool is_well_formed(ByteSpan character) const {
    // Only asked when `validates_` is set. In the set UTF8 the surrogates are checked in pairs of
    // three bytes, as CESU-8 has them, and in the other byte forms as plain UTF-8.
    if (source_.in_units()) return check_big_utf16(character, character.size()).width != 0;
    const size_t width = source_.encoding().width(character);
    const auto check = source_.id() == LX_CHARSET_UTF8 ? check_cesu8 : check_utf8;
    return check(character, width).width != 0;
  }

  Fate fate_of(ByteSpan character, uint32_t value) const {
    static constexpr uint8_t kUtf8Replacement[] = {0xEF, 0xBF, 0xBD};
    // The source holds a real U+FFFD here, not a character that merely failed to decode to a
    // value.
    if (value == kReplacementCharacter && is_utf8(source_) &&
        same_bytes(character, kUtf8Replacement)) {
      locale::note_replacement(glo_);
    }
    const size_t width = character.size();
    const bool has_value = value != kReplacementCharacter;
    // A conversion passes it on all the same.
    const bool undefined = width == 1 && is_undefined_byte(undefined_row_, character[0]);
    const bool sound = !undefined && (!validates_ || is_well_formed(character));
    // Within one set the size cannot change, so the answer is unchanged or lost. A single byte
    // without a value is lost, but a wider character without one passes if it is sound.
    if (same_set_) {
      return {sound && (has_value || width > 1) ? Effect::kUnchanged : Effect::kLost, width};
    }
    return with_codec(target_.object(), [&](auto codec) -> Fate {
      uint8_t bytes[LX_MAX_CHARACTER_BYTES];
      // An undefined byte with a value is encoded too, so that the size is right, though `lost` is
      // set for it below. A lone surrogate is never encoded.
      const bool encodes = (sound || undefined) && has_value && !is_surrogate(value);
      size_t length = encodes ? codec.encode(value, bytes) : 0;
      if (length == 0 && encodes) {
        // The codec has no code for the value, but the target may have a substitute. Its size
        // counts, and the character is still lost.
        const Character substitute = substitute_for(target_.object(), value, width);
        if (!substitute.empty()) return {Effect::kLost, substitute.size()};
      }
      // A well-formed U+FFFD in UTF-8 is a character like any other.
      const bool lost = undefined || (length == 0 && !(validates_ && sound && is_utf8(source_)));
      // The replacement is written even for a lost character, since its length is part of the size
      // returned.
      if (length == 0) length = codec.replace(value, replacement_for_width(width), bytes);
      // Two characters may share a code, as the yen sign and the backslash do in Shift JIS.
      const bool returns = !encodes || codec.decode({bytes, length}) == value;
      if (lost || !returns) return {Effect::kLost, length};
      return {same_bytes(character, {bytes, length}) ? Effect::kUnchanged : Effect::kChanged,
              length};
    });
  }

  // Returns what the character itself adds, without shift bytes.
  Extent add(Fate fate) {
    worsen(fate.effect);
    // Must follow the size of this character alone: more than one byte needs double-byte mode, and
    // a single byte ends it.
    shift_to(fate.bytes > 1);
    // A surrogate pair counts as two characters in the national sets: 4 bytes in AL16UTF16, 6 in
    // UTF8. Two bytes in a single-byte target are two characters as well.
    const bool is_pair = fate.bytes == (target_.in_units() ? 4 : 6) && is_national(target_.id());
    const bool has_mark = fate.bytes == 2 && target_.is_single_byte();
    const Extent added{fate.bytes, is_pair || has_mark ? 2U : 1U};
    total_.bytes += added.bytes;
    total_.characters += added.characters;
    return added;
  }

  void shift_to(bool shifted) {
    // Only a change of mode costs a byte. A single-byte, a double-byte and another single-byte
    // character take 1 + 2 + 1 bytes and two shifts, so 6.
    if (!target_.is_shift_sensitive() || shifted == target_shifted_) return;
    target_shifted_ = shifted;
    ++total_.bytes;
    // The source had no shift bytes, so the ones added here make the result differ from it.
    if (!source_.is_shift_sensitive()) worsen(Effect::kChanged);
  }

  void worsen(Effect effect) { effect_ = std::max(effect_, effect); }

  const Charset target_;
  const Charset source_;
  lxglo& glo_;
  const int undefined_row_;
  const bool same_set_;
  const bool validates_;
  Extent total_;
  Effect effect_ = Effect::kUnchanged;
  bool target_shifted_ = false;
};

ByteSpan blank_if(ub1 blank_padded, const void* blank, size_t length) {
  return byte_span(blank, blank_padded == 1 ? length : 0);
}

// Sets switched by escape sequences qualify too, but then the caller must use
// `leading_plain_ascii`, which stops at the escape byte and at the tilde.
bool holds_ascii_as_it_is(locale::CharsetView set) {
  return locale::is_switched_by_escapes(set) ||
         (set.has(locale::kCharsetAsciiCompatible) && !set.has(locale::kCharsetShiftSensitive));
}

// The ASCII that escape sequences have no use for.
size_t leading_plain_ascii(ByteSpan text) {
  const auto is_plain = [](uint8_t byte) {
    return (byte >= ' ' && byte < '~') || byte == '\t' || byte == '\n' || byte == '\r';
  };
  return std::find_if_not(text.begin(), text.end(), is_plain) - text.begin();
}

// Takes eight bytes at a time while none has its high bit set, then finds the exact end byte by
// byte. If the first other byte is at 11, one word passes and the second loop goes from 8 to 11.
size_t leading_ascii(ByteSpan text) {
  constexpr uint64_t kHighBits = 0x8080808080808080;
  size_t end = 0;
  while (text.size() - end >= 8 && (load<uint64_t>(&text[end]) & kHighBits) == 0) end += 8;
  while (end < text.size() && text[end] < 0x80) ++end;
  return end;
}

// Positive if the codec has the value. Otherwise it is the negated size of the replacement, which
// depends on the width in the source.
template <typename Codec>
sb4 size_in(const Codec& codec, lxu4char value, ub1 source_width) {
  uint8_t bytes[LX_MAX_CHARACTER_BYTES];
  if (const size_t length = codec.encode(value, bytes)) return static_cast<sb4>(length);
  return -static_cast<sb4>(codec.replace(value, replacement_for_width(source_width), bytes));
}

// A Unicode form holds U+FFFD, though its codec takes that for a value that it lacks.
template <typename Codec>
sb4 size_in_form(lxu4char value) {
  // For U+FFFD `size_in` returns the replacement's size as a loss, such as -3 in UTF-8. Turning
  // the sign makes it the size of a character that is present.
  const sb4 size = size_in(Codec(), value, 0);
  return value == kReplacementCharacter ? -size : size;
}

}  // namespace

sb4 lxkCSConvTest(const lxcsobj* target, const void* text, const lxcsobj* source, size_t length,
                  ub1 blank_padded, lxglo* glo) {
  lxloc& results = locale::results(*glo);
  locale::set_status(*glo, LX_STATUS_OK);
  locale::clear_warning(*glo);
  results.lxlocbrd = 0;
  results.lxloccwr = 0;
  // Comes before the sets are looked at, so an empty text gives 0 even if one of them is null.
  if (length == 0) return 0;
  for (const lxcsobj* set : {target, source}) {
    if (set == nullptr || set->lxdcsid == LX_CHARSET_COMMON_CODES) {
      return locale::fail(*glo, LXG_STATUS_NO_ROUTE);
    }
  }

  ByteSpan rest = byte_span(text, length);
  const bool switched =
      locale::is_switched_by_escapes(target) || locale::is_switched_by_escapes(source);
  size_t ascii = 0;
  // Where both sets keep ASCII, the leading part converts to itself, one byte and one character
  // each. Many texts end here without any codec.
  if (holds_ascii_as_it_is(target) && holds_ascii_as_it_is(source)) {
    ascii = switched ? leading_plain_ascii(rest) : leading_ascii(rest);
  }
  results.lxlocbrd = ascii;
  results.lxloccwr = ascii;
  rest = rest.subspan(ascii);
  if (rest.empty()) return 0;
  if (switched) return locale::fail(*glo, LXG_STATUS_NO_ROUTE);  // only a converter could tell

  const Charset charset(source, glo);
  const Character blank = charset.pad_character();
  // Blanks cut off here count as read but not as written. One byte is kept, so the tester never
  // gets an empty text, and if that is a blank the tester leaves it out. For a two-byte `é ` in a
  // single-byte set, the loop counts 1 and the tester 1, so 2 are read.
  if (blank_padded == 1 && charset.is_single_byte()) {
    for (; rest.size() > 1 && same_bytes(rest.last(1), blank); ++results.lxlocbrd) {
      rest = rest.first(rest.size() - 1);
    }
  }
  // The testers differ only in whether they validate a Unicode source.
  auto tester = lxkCSGenConvTest;
  if (target->lxdcsid == LX_CHARSET_AL32UTF8) tester = lxkCSCharConvTestToAL32UTF8;
  if (is_national(target->lxdcsid) && is_national(source->lxdcsid)) tester = lxkCSNCharConvTest;
  const sb8 result = tester(target, rest.data(), source, rest.size(), blank_padded, blank.data(),
                            blank.size(), glo);
  // The leading ASCII is unchanged by itself, so 0 holds for the whole text. Otherwise its size is
  // added and the sign kept: `Caf` before an `é` that grows to two bytes gives 3 + 2 = 5.
  if (result == 0) return 0;
  const auto bytes = static_cast<sb4>(std::min<size_t>(std::abs(result) + ascii, INT32_MAX));
  return result > 0 ? bytes : -bytes;
}

sb4 lxkCSCharConvTestToAL32UTF8(const lxcsobj* target, const void* text, const lxcsobj* source,
                                size_t length, ub1 blank_padded, const void* blank,
                                size_t blank_length, lxglo* glo) {
  // Other sources have no Unicode form to check, so validation is on for the UTF-8 family alone.
  const bool validates = locale::CharsetView(source).has(locale::kCharsetUtf8Family);
  return Tester(target, source, validates, *glo)
      .test(byte_span(text, length), blank_if(blank_padded, blank, blank_length));
}

sb4 lxkCSNCharConvTest(const lxcsobj* target, const void* text, const lxcsobj* source,
                       size_t length, ub1 blank_padded, const void* blank, size_t blank_length,
                       lxglo* glo) {
  return Tester(target, source, is_national(source->lxdcsid), *glo)
      .test(byte_span(text, length), blank_if(blank_padded, blank, blank_length));
}

sb4 lxkCSGenConvTest(const lxcsobj* target, const void* text, const lxcsobj* source, size_t length,
                     ub1 blank_padded, const void* blank, size_t blank_length, lxglo* glo) {
  return Tester(target, source, /*validates=*/false, *glo)
      .test(byte_span(text, length), blank_if(blank_padded, blank, blank_length));
}

sb4 lxkCSU2AL32UTF8W(const lxcsobj*, lxu4char value, ub1) { return size_in_form<Utf8Codec>(value); }

sb4 lxkCSU2UTF8W(const lxcsobj*, lxu4char value, ub1) {
  const sb4 size = size_in_form<Cesu8Codec>(value);
  return is_surrogate(value) ? -size : size;
}

sb4 lxkCSU2AL16UTF16W(const lxcsobj*, lxu4char value, ub1) {
  return size_in_form<BigUtf16Codec>(value);
}

sb4 lxkCSU2AL16UTF16LEW(const lxcsobj*, lxu4char value, ub1) {
  return size_in_form<LittleUtf16Codec>(value);
}

sb4 lxkCSU2UTFEW(const lxcsobj*, lxu4char value, ub1) { return size_in_form<UtfeCodec>(value); }

// A value that the set lacks gives the negated size of the replacement, and `source_width` has a
// say in which one that is.
sb4 lxkCSU2GB18030W(const lxcsobj* target, lxu4char value, ub1 source_width) {
  return size_in(Gb18030Codec(target), value, source_width);
}

sb4 lxkCSU2UTF32W(const lxcsobj* target, lxu4char value, ub1 source_width) {
  return size_in(TableCodec(target), value, source_width);
}

sb4 lxkCSU2MXW(const lxcsobj* target, lxu4char value, ub1 source_width) {
  return size_in(TableCodec(target), value, source_width);
}

// The size of the replacement is positive here, unlike in `size_in`, as no value is being tested.
sb4 lxkCSUReplaceW(const lxcsobj* target, lxu4char value, ub1 source_width) {
  uint8_t bytes[LX_MAX_CHARACTER_BYTES];
  return static_cast<sb4>(
      store_replacement(target, value, replacement_for_width(source_width), bytes));
}

// Asks the table alone and tries no replacement, so the result carries no sign for a loss.
sb4 lxkCSU22MW(const void* block_table, lxuchar value) {
  uint8_t bytes[LX_MAX_CHARACTER_BYTES];
  return static_cast<sb4>(locale::EncodeTable(block_table).encode(value, bytes));
}
