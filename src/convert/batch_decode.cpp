/*
 * Decodes the head of a text into UTF-16 units for as long as its characters are ordinary, that
 * is, take one unit and are not U+FFFD. decode_batch() chooses by the form of the charset: UTF-16
 * and single bytes are brought into units as a whole, where they are not so already, and then cut
 * by ordinary_prefix(), while the multibyte forms stop at the character itself. The batch tells
 * how many bytes its units stand for, so the caller can go on from there. It may be empty.
 */
#include <bit>

#include "convert/batch.h"
#include "convert/utf8_blocks.h"
#include "text/codec.h"

namespace tessel::convert {
namespace {

constexpr size_t kBlock = 16;

bool is_ordinary(uint32_t value) {
  return value < 0xD800 || (value > 0xDFFF && value <= 0xFFFF && value != kReplacementCharacter);
}

// All ones in the lanes of units that are not ordinary.
__m128i exceptional_lanes(__m128i units) {
  // The mask keeps the five bits that all surrogates share: 0xDC00 and 0xDFFF both become 0xD800.
  const __m128i block = _mm_and_si128(units, _mm_set1_epi16(static_cast<int16_t>(0xF800)));
  return _mm_or_si128(_mm_cmpeq_epi16(block, _mm_set1_epi16(static_cast<int16_t>(0xD800))),
                      _mm_cmpeq_epi16(units, _mm_set1_epi16(static_cast<int16_t>(0xFFFD))));
}

size_t ordinary_prefix(Units units) {
  size_t count = 0;
  for (; count + 2 * kBlock <= units.size(); count += 2 * kBlock) {
    const __m128i first = units.block(count);
    const __m128i second = units.block(count + 8);
    const __m128i third = units.block(count + 16);
    const __m128i fourth = units.block(count + 24);
    const __m128i any = _mm_or_si128(_mm_or_si128(first, second), _mm_or_si128(third, fourth));
    // 0xAAAA picks the top bit of each unit and passes over that of its low byte, so 0x00E9 does
    // not count. No exceptional unit lies below U+8000.
    if ((_mm_movemask_epi8(any) & 0xAAAA) == 0) continue;  // all below U+8000
    const __m128i found =
        _mm_or_si128(_mm_or_si128(exceptional_lanes(first), exceptional_lanes(second)),
                     _mm_or_si128(exceptional_lanes(third), exceptional_lanes(fourth)));
    // The block is only known to hold an exceptional unit. The loop below finds which one, and
    // also handles a tail of fewer than 32 units.
    if (_mm_movemask_epi8(found) != 0) break;
  }
  while (count < units.size() && is_ordinary(units[count])) ++count;
  return count;
}

Batch ordinary_batch(Units units, size_t width) {
  const size_t count = ordinary_prefix(units);
  // The bytes follow from the units: 5 units are 10 bytes of UTF-16 but 5 of a single-byte text.
  // The batch points at the units where they lie.
  return {{units.at(0), count}, count * width};
}

Batch decode_big_units(Units in, uint8_t* buffer) {
  size_t at = 0;
  for (; at + 8 <= in.size(); at += 8) {
    store<__m128i>(buffer + at * kUnitSize, swap_bytes(in.block(at)));
  }
  for (; at < in.size(); ++at) store_big<uint16_t>(buffer + at * kUnitSize, in[at]);
  return ordinary_batch({buffer, in.size()}, kUnitSize);
}

Batch decode_bytes(CharsetView set, ByteSpan in, uint8_t* buffer) {
  const uint16_t* table = set.unicode_table();
  const bool ascii = set.has(locale::kCharsetAsciiCompatible);
  size_t at = 0;
  for (; at + kBlock <= in.size(); at += kBlock) {
    const auto bytes = load<__m128i>(&in[at]);
    if (ascii && _mm_movemask_epi8(bytes) == 0) {
      store_widened(buffer + at * kUnitSize, bytes);
      continue;
    }
#pragma GCC unroll 16
    for (size_t i = 0; i < kBlock; ++i) {
      store<uint16_t>(buffer + (at + i) * kUnitSize, table[in[at + i]]);
    }
  }
  for (; at < in.size(); ++at) store<uint16_t>(buffer + at * kUnitSize, table[in[at]]);
  return ordinary_batch({buffer, in.size()}, 1);
}

// Goes on from `done`. With `ascii`, the bytes below 0x80 stand for themselves.
template <typename Encoding, typename Codec>
Batch decode_characters(Encoding encoding, Codec codec, bool ascii, ByteSpan in, uint8_t* buffer,
                        size_t limit, Progress done = {}) {
  while (done.units < limit && done.bytes < in.size()) {
    const ByteSpan rest = in.subspan(done.bytes);
    uint8_t* const out = buffer + done.units * kUnitSize;
    // Sixteen characters are at least sixteen bytes, even where `in` has no known end.
    if (ascii && rest[0] < 0x80 && rest.size() >= kBlock && limit - done.units >= kBlock) {
      const auto bytes = load<__m128i>(rest.data());
      store_widened(out, bytes);
      // The bit set at place 16 ends the count when all sixteen bytes are below 0x80; with the
      // first high byte at place 5 the count is 5. Units stored past it are overwritten later or
      // left out of the batch.
      const size_t count = std::countr_zero(_mm_movemask_epi8(bytes) | 1U << kBlock);
      done = {done.bytes + count, done.units + count};
      continue;
    }
    const size_t width = encoding.width(rest);
    // Two bytes are by far the most frequent, and a constant width keeps the loop from waiting for
    // the class table.
    if (width == 2) {
      const uint32_t value = codec.decode(rest.first(2));
      if (!is_ordinary(value)) break;
      store<uint16_t>(out, value);
      done = {done.bytes + 2, done.units + 1};
      continue;
    }
    // A width of 0 becomes U+FFFD, which is not ordinary, so the loop ends with `done` still
    // before that character.
    const uint32_t value = width != 0 ? codec.decode(rest.first(width)) : kReplacementCharacter;
    if (!is_ordinary(value)) break;
    store<uint16_t>(out, value);
    done = {done.bytes + width, done.units + 1};
  }
  return {{buffer, done.units}, done.bytes};
}

}  // namespace

Batch decode_batch(Side from, ByteSpan in, uint8_t* buffer, size_t limit) {
  const CharsetView set = from.set();
  // An odd last byte stays out: seven bytes make three units.
  const Units units(in.data(), std::min(in.size() / kUnitSize, limit));
  const bool ascii = set.has(locale::kCharsetAsciiCompatible);
  const text::TableEncoding table(set.class_table());
  switch (from.form()) {
    case Form::kSingleByte: return decode_bytes(set, text::prefix(in, limit), buffer);
    case Form::kLittleUtf16: return ordinary_batch(units, kUnitSize);
    case Form::kBigUtf16: return decode_big_units(units, buffer);
    case Form::kUtf8:
    case Form::kUtf8Halves:
      // The two differ only in characters that are not ordinary.
      return decode_characters(table, text::Cesu8Codec(), true, in, buffer, limit,
                               decode_utf8_blocks(in, buffer, limit));
    // Passes false whatever the charset's flag says, so that bytes below 0x80 go through the codec
    // too.
    case Form::kUtfe: return decode_characters(table, text::UtfeCodec(), false, in, buffer, limit);
    case Form::kTable:
      return decode_characters(table, text::TableCodec(set), ascii, in, buffer, limit);
    case Form::kGb18030:
      return decode_characters(text::Gb18030Encoding(set.class_table()), text::Gb18030Codec(set),
                               ascii, in, buffer, limit);
    default: return {{buffer, 0}, 0};
  }
}

}  // namespace tessel::convert
