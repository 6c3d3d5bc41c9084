/*
 * Walks text and counts it in characters, UTF-16 units, code points, or base characters with what
 * attaches to them. The measuring functions work on bytes and return an extent: a quick run covers
 * what it can, and the encoding then settles the places where the run stopped. The passing
 * functions move a reader instead. They peek, decide whether the unit still fits, and only then
 * advance, so the reader is left in front of the first unit not passed and a later pass can
 * continue from there.
 */
#include "text/string/units.h"

#include "base/hangul.h"
#include "text/double_byte_runs.h"
#include "text/unicode_codecs.h"
#include "text/utf8_runs.h"

namespace tessel::text {
namespace {

// Three-byte surrogates are seen as such in AL32UTF8 too.
Decoded decode(const Charset& charset, ByteSpan character) {
  if (charset.kind() != EncodingKind::kUtf8 || character.size() >= 4)
    return charset.decode(character);
  // An empty character gets width 0 here, which the loops below take for the end.
  return {Cesu8Codec::decode(character), static_cast<uint32_t>(character.size())};
}

Decoded peek_code_point(const Charset& charset, const AnyReader& reader) {
  const Decoded first = decode(charset, reader.peek());
  if (!is_high_surrogate(first.value)) return first;
  // The second half is looked up through a copy, so the caller's reader stays in front of the
  // first until it is advanced by the returned width.
  AnyReader ahead = reader;
  ahead.advance(first.width);
  return join_halves(first, decode(charset, ahead.peek()), LastHalf::kCut);
}

// Passes code points for as long as `wanted` holds for their value.
template <typename Predicate>
void pass_while(const Charset& charset, AnyReader& reader, Predicate wanted) {
  // The width is tested first, so `wanted` is not asked about a value at the end of the text.
  for (Decoded next; (next = peek_code_point(charset, reader)).width != 0 && wanted(next.value);) {
    reader.advance(next.width);
  }
}

// A few characters of UTF-8, without those of four bytes. Steps of a known size let the processor
// run ahead.
Extent short_utf8_run(ByteSpan text, size_t most) {
  Extent run;
  for (; run.characters < most && run.bytes < text.size(); ++run.characters) {
    const uint8_t lead = text[run.bytes];
    if (lead < 0x80) {
      ++run.bytes;
      continue;
    }
    const size_t left = text.size() - run.bytes;
    if ((lead & 0xF0) == 0xE0 && left >= 3) {
      run.bytes += 3;
    } else if (lead >= 0xC2 && lead < 0xE0 && left >= 2) {
      run.bytes += 2;
    } else {
      // Stops at a four-byte lead, a byte that cannot lead, or a character cut short, and leaves
      // it to the caller's encoding. In 41 C3 A9 F0 it stops after three bytes and two characters.
      break;
    }
  }
  return run;
}

// `find_run(text, most)` measures a prefix of whole characters quickly, and `units_of` tells what
// counts for a character of a width.
template <Encoding E, typename FindRun, typename UnitsOf>
Extent measure_by_runs(const E& encoding, ByteSpan text, Ending ending, size_t most, size_t stride,
                       FindRun find_run, UnitsOf units_of) {
  constexpr size_t kLongestCharacter = 4;
  // Dividing avoids the overflow that multiplying SIZE_MAX would bring. With `most` 10, a text of
  // 100 bytes is cut to 40, and the search for the NUL then stays within those.
  if (most < text.size() / kLongestCharacter) text = text.first(most * kLongestCharacter);
  if (ending == Ending::kNul) text = before_nul(text, 1);
  Extent done;
  while (true) {
    const Extent run = find_run(text.subspan(done.bytes), most - done.characters);
    done.bytes += run.bytes;
    done.characters += run.characters;
    if (done.characters == most || done.bytes == text.size()) return done;
    // Goes one character at a time for at least `stride` bytes before another run is tried, so
    // that ill-shaped text does not start a run at every character.
    for (const size_t retry = done.bytes + stride; done.bytes < retry;) {
      const size_t width = encoding.width(text.subspan(done.bytes));
      const size_t units = units_of(width);
      // The result may fall short of `most`: with one unit left, a character that counts for two
      // is not taken.
      if (width == 0 || units > most - done.characters) return done;
      done.bytes += width;
      done.characters += units;
    }
  }
}

}  // namespace

Extent measure_utf8(const Charset& charset, ByteSpan text, Ending ending, bool utf16_units,
                    size_t most) {
  constexpr size_t kFew = 16;
  const size_t extra_for_four = utf16_units ? 1 : 0;
  const auto find_run = [&](ByteSpan rest, size_t left) {
    if (std::min(left, rest.size()) < kFew) return short_utf8_run(rest, left);
    // No run of this many bytes holds more than what is left to count.
    const Utf8Run run = well_shaped_run(charset, prefix(rest, left));
    // Four characters of four bytes make 4 + 4 = 8 UTF-16 units, or 4 when characters are counted.
    return Extent{run.bytes, run.characters + extra_for_four * run.four_byte_characters};
  };
  const auto units_of = [&](size_t width) { return width == 4 ? 1 + extra_for_four : 1; };
  const Utf8Encoding encoding(charset.tables().class_table());
  return measure_by_runs(encoding, text, ending, most, kUtf8RunStride, find_run, units_of);
}

Extent measure_characters(const Charset& charset, ByteSpan text, Ending ending, size_t most,
                          bool shifted) {
  const AnyEncoding encoding = charset.encoding(shifted);
  return with_encoding(encoding, [&]<typename E>(E policy) {
    if constexpr (std::same_as<E, Utf8Encoding>) {
      return measure_utf8(charset, text, ending, /*utf16_units=*/false, most);
    } else if constexpr (std::same_as<E, TableEncoding> || std::same_as<E, Gb18030Encoding>) {
      // Without a length, the text may end with the last character that is wanted.
      if (!is_unbounded(text.size())) {
        const auto find_run = [&](ByteSpan rest, size_t left) {
          return double_byte_run(charset, rest, left);
        };
        const auto units_of = [](size_t) { return size_t{1}; };
        return measure_by_runs(policy, text, ending, most, kDoubleByteRunStride, find_run,
                               units_of);
      }
    }
    return measure(policy, text, ending, most);
  });
}

size_t pass_utf16_units(const Charset& charset, AnyReader& reader, size_t most) {
  const bool by_width = charset.kind() == EncodingKind::kUtf8;
  size_t count = 0;
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    const bool pair =
        by_width ? character.size() == 4 : is_packed_pair(charset.to_unicode(character));
    const size_t units = pair ? 2 : 1;
    // `count` never exceeds `most`, so the subtraction cannot wrap. With `most` 3, the second of
    // two supplementary characters is left unread and 2 is returned.
    if (units > most - count) break;
    count += units;
  }
  return count;
}

size_t pass_code_points(const Charset& charset, AnyReader& reader, size_t most) {
  size_t count = 0;
  for (size_t width; count < most && (width = peek_code_point(charset, reader).width) != 0;
       ++count) {
    reader.advance(width);
  }
  return count;
}

// What attaches to the last base is passed even once `most` is reached: for 1, "e", U+0301, "x"
// leaves the reader at "x". Any code point can be the base, so a mark that begins the text counts
// as one. Jamo go before marks, hence a jamo after a mark starts a new character.
size_t CompleteCharacters::pass(AnyReader& reader, size_t most) const {
  size_t count = 0;
  for (Decoded base; count < most && (base = peek_code_point(charset_, reader)).width != 0;
       ++count) {
    reader.advance(base.width);
    pass_jamo_after(base.value, reader);
    pass_marks(reader);
  }
  return count;
}

void CompleteCharacters::pass_marks(AnyReader& reader) const {
  pass_while(charset_, reader,
             [&](uint32_t value) { return database_.combining_class(value) != 0; });
}

void CompleteCharacters::pass_jamo_after(uint32_t base, AnyReader& reader) const {
  if (hangul::is_leading(base)) {
    if (repeated_jamo_) pass_while(charset_, reader, hangul::is_leading);
    // Vowels and trailing consonants are taken in any mix here, whatever `repeated_jamo_` says:
    // U+1112, U+1161, U+11AB is one character.
    pass_while(charset_, reader, [](uint32_t value) {
      return hangul::is_vowel(value) || hangul::is_trailing(value);
    });
  } else if (hangul::is_vowel(base) || hangul::is_trailing(base)) {
    if (repeated_jamo_ && hangul::is_vowel(base)) pass_while(charset_, reader, hangul::is_vowel);
    pass_while(charset_, reader, hangul::is_trailing);
  }
}

}  // namespace tessel::text
