/*
 * Decodes source text into UTF-16 units up to a limit, the end of the input or the first character
 * that is not ordinary, which stays unread. decode_batch() picks the way by the source's form.
 * Forms of fixed width are converted as a whole, or used in place, and then cut by
 * ordinary_prefix(). Forms of varying width go through decode_characters(), which tests each
 * character as it comes. Batch::read covers just the source bytes of the units returned, so the
 * caller can go on from there.
 */
#include <bit>

#include "convert/bulk/batch.h"
#include "convert/bulk/utf8_blocks.h"
#include "text/codec.h"

namespace tessel::convert {
namespace {

constexpr size_t kBlock = 16;

// All ones in the lanes of units that are not ordinary.
__m128i exceptional_lanes(__m128i units) {
  // The top five bits tell all surrogates at once: 0xDC00 and 0xDFFF both become 0xD800, while
  // 0xE000 stays as it is. This must agree with is_ordinary(), or whole blocks would pass with
  // units that the single steps refuse.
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
    // Surrogates and U+FFFD all have the top bit set, so 32 units without it need no closer test.
    // 0xAAAA keeps the mask bits of the high bytes.
    const __m128i any = _mm_or_si128(_mm_or_si128(first, second), _mm_or_si128(third, fourth));
    if ((_mm_movemask_epi8(any) & 0xAAAA) == 0) continue;  // all below U+8000
    const __m128i found =
        _mm_or_si128(_mm_or_si128(exceptional_lanes(first), exceptional_lanes(second)),
                     _mm_or_si128(exceptional_lanes(third), exceptional_lanes(fourth)));
    // `count` still stands before these 32 units; the loop below walks to the exact place.
    if (_mm_movemask_epi8(found) != 0) break;
  }
  while (count < units.size() && is_ordinary(units[count])) ++count;
  return count;
}

// `width` is the number of source bytes per unit: 5 ordinary units have used up 10 bytes of
// UTF-16, but 5 of a single-byte set.
Batch ordinary_batch(Units units, size_t width) {
  const size_t count = ordinary_prefix(units);
  return {{units.at(0), count}, count * width};
}

Batch decode_big_units(Units in, uint8_t* buffer) {
  size_t at = 0;
  for (; at + 8 <= in.size(); at += 8) {
    store<__m128i>(buffer + at * kUnitSize, swap_bytes(in.block(at)));
  }
  // The bytes 30 41 are loaded as 0x4130; stored with the high byte first, they become 41 30,
  // which the machine reads as U+3041.
  for (; at < in.size(); ++at) store_big<uint16_t>(buffer + at * kUnitSize, in[at]);
  return ordinary_batch({buffer, in.size()}, kUnitSize);
}

Batch decode_bytes(CharsetView set, ByteSpan in, uint8_t* buffer) {
  const uint16_t* table = set.unicode_table();
  const bool ascii = set.has(locale::kCharsetAsciiCompatible);
  size_t at = 0;
  for (; at + kBlock <= in.size(); at += kBlock) {
    const auto bytes = load<__m128i>(&in[at]);
    // No top bit is set, so the sixteen bytes are ASCII and need no table.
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

// `quick` knows a form's most frequent characters by their first three bytes, with widths that are
// constants, so that the loop does not wait for a table to find the next one. All else goes to the
// form's codec. With `ascii`, the bytes below 0x80 stand for themselves.
template <typename Encoding, typename Codec, typename Quick>
Batch decode_characters(Encoding encoding, Codec codec, Quick quick, bool ascii, ByteSpan in,
                        uint8_t* __restrict buffer, size_t limit, Progress done = {}) {
  // With 0 the test below holds for every byte, so none is taken for ASCII.
  const unsigned end_of_ascii = ascii ? 0x80 : 0;
  size_t at = done.bytes;
  size_t count = done.units;
  while (count < limit && at < in.size()) {
    const ByteSpan rest = in.subspan(at);
    Decoded next{rest[0], 1};
    if (rest[0] >= end_of_ascii) {
      // `quick` reads three bytes, so with fewer left the codec decides alone.
      next = rest.size() >= 3 ? quick(rest.data()) : kUndecided;
      if (!is_ordinary(next.value)) [[unlikely]] {
        const size_t width = encoding.width(rest);
        // If the width is 0, `next` stays undecided and the loop ends with `at` still before this
        // character.
        if (width != 0) next = {codec.decode(rest.first(width)), static_cast<uint32_t>(width)};
        if (!is_ordinary(next.value)) break;
      }
    } else if (rest.size() >= kBlock && limit - count >= kBlock && rest[1] < 0x80) {
      // Sixteen characters are at least sixteen bytes, even where `in` has no known end.
      const auto bytes = load<__m128i>(rest.data());
      // Stores all sixteen units, though only those before the first byte above 0x7F count. The
      // room was tested for sixteen, and what follows overwrites the surplus.
      store_widened(buffer + count * kUnitSize, bytes);
      // Bit 16 stops the count if all are ASCII: a mask of 0x0008 gives 3 characters, a mask of 0
      // gives 16.
      const size_t length = std::countr_zero(_mm_movemask_epi8(bytes) | 1U << kBlock);
      at += length;
      count += length;
      continue;
    }
    store<uint16_t>(buffer + count++ * kUnitSize, next.value);
    at += next.width;
  }
  return {{buffer, count}, at};
}

Decoded nothing_quick(const uint8_t* /*bytes*/) { return kUndecided; }

// AL32UTF8 and UTF8 differ only in characters that are not ordinary.
Batch decode_utf8(CharsetView set, ByteSpan in, uint8_t* buffer, size_t limit) {
  const auto quick = [](const uint8_t* bytes) { return text::read_short_utf8({bytes, 3}); };
  return decode_characters(text::TableEncoding(set.class_table()), text::Cesu8Codec(), quick, true,
                           in, buffer, limit, decode_utf8_blocks(in, buffer, limit));
}

// In GB18030 a digit is no trail byte of the table, so a four-byte character is left undecided.
template <typename Encoding, typename Codec>
Batch decode_by_table(CharsetView set, ByteSpan in, uint8_t* buffer, size_t limit) {
  // Each `quick` has a type of its own, so each call below makes a separate loop with its lookup
  // built in.
  const auto decode_with = [&](auto quick) {
    return decode_characters(Encoding(set.class_table()), Codec(set), quick,
                             set.has(locale::kCharsetAsciiCompatible), in, buffer, limit);
  };
  // Tested first, so that a set with this flag gets no two-byte lookup, whatever its other flags
  // are.
  if (set.has(locale::kCharsetTabledUtf8)) return decode_with(nothing_quick);
  if (set.has(locale::kCharsetDecodeTrie | locale::kCharsetWideTables)) {
    return decode_with([set](const uint8_t* bytes) {
      return set.lead_length(bytes[0]) == 2 ? Decoded{set.decode_by_trie(bytes, 2), 2} : kUndecided;
    });
  }
  return decode_with([set](const uint8_t* bytes) {
    if (set.lead_length(bytes[0]) != 2) return kUndecided;
    return Decoded{set.decode_by_array(bytes[0], bytes[1]), 2};
  });
}

}  // namespace

Batch decode_batch(Side from, ByteSpan in, uint8_t* buffer, size_t limit) {
  const CharsetView set = from.set();
  // Only whole units: 7 bytes hold 3, and the odd byte stays unread.
  const Units units(in.data(), std::min(in.size() / kUnitSize, limit));
  switch (from.form()) {
    case Form::kSingleByte: return decode_bytes(set, text::prefix(in, limit), buffer);
    // Nothing is copied: these units point into `in` and last no longer than the source does.
    case Form::kLittleUtf16: return ordinary_batch(units, kUnitSize);
    case Form::kBigUtf16: return decode_big_units(units, buffer);
    case Form::kUtf8:
    case Form::kUtf8Halves: return decode_utf8(set, in, buffer, limit);
    case Form::kUtfe:
      return decode_characters(text::TableEncoding(set.class_table()), text::UtfeCodec(),
                               nothing_quick, false, in, buffer, limit);
    case Form::kTable:
      return decode_by_table<text::TableEncoding, text::TableCodec>(set, in, buffer, limit);
    case Form::kGb18030:
      return decode_by_table<text::Gb18030Encoding, text::Gb18030Codec>(set, in, buffer, limit);
    default: return {{buffer, 0}, 0};
  }
}

}  // namespace tessel::convert
