// The cheapest comparison: two texts that are the same; or of UTF-8, that part at ASCII characters
// and differ in a letter before they leave ASCII again. It is part of the entry points, and calls
// nothing. Under a monolingual sort it serves the single-byte sets too, with all their characters.
// What it cannot decide goes on to first_letters.h.
#pragma once

#include "base/ascii.h"
#include "collation/collator.h"
#include "collation/first_letters.h"
#include "collation/monolingual/stream.h"
#include "collation/multilingual/values.h"
#include "collation/slots.h"
#include "collation/uca/walker.h"

namespace tessel::collation {

// The weights of ASCII characters, for each kind of sort that has them here: 0 for one that is
// passed over, kComplex for one that cannot be weighed by itself.
inline constexpr uint32_t kComplex = 0x10000;

struct AsciiInLowerCase {
  static uint32_t weight_of(uint8_t code) { return ascii::to_lower(code) + 1; }
  static sb4 order(uint32_t a, uint32_t b, ByteSpan /*rest1*/, ByteSpan /*rest2*/) {
    return static_cast<sb4>(a - b);
  }
};

struct MonolingualAscii {
  monolingual::Weights weights;
  const uint16_t* units;  // by byte

  uint32_t weight_of(uint8_t code) const {
    return weights.hints_of(units[code]) != 0 ? kComplex : weights.major_of(units[code]);
  }
  static sb4 order(uint32_t a, uint32_t b, ByteSpan /*rest1*/, ByteSpan /*rest2*/) {
    return static_cast<sb4>(a - b);
  }
};

struct MultilingualAscii {
  locale::MultilingualView sort;

  uint32_t weight_of(uint8_t code) const {
    const uint32_t value = sort.value_of(code);
    const bool plain = value != 0 && locale::tag_of(value) < locale::kTagIgnored;
    return plain ? multilingual::primary_of(value) : kComplex;
  }
  // An accent might be composed with the letter before it, and Latin-1 has none.
  static sb4 order(uint32_t a, uint32_t b, ByteSpan rest1, ByteSpan rest2) {
    constexpr uint8_t kLastLatin1Lead = 0xC3;
    const auto may_be_accent = [](ByteSpan rest) {
      return !rest.empty() && rest[0] > kLastLatin1Lead;
    };
    if (may_be_accent(rest1) || may_be_accent(rest2)) return kUndecided;
    return a > b ? 2 : -1;
  }
};

struct UcaAscii {
  locale::UcaView sort;
  uca::Variables variables;

  uint32_t weight_of(uint8_t code) const {
    constexpr uint8_t kPlain = locale::kHintAlone | locale::kHintOpens;
    const uint16_t primary = uca::primary_of(sort.value_of(code));
    if ((sort.hints_of(code) & kPlain) != kPlain || primary >= locale::kFirstImplicitPrimary) {
      return kComplex;
    }
    return variables.contains(primary) ? 0 : primary;
  }
  static sb4 order(uint32_t a, uint32_t b, ByteSpan /*rest1*/, ByteSpan /*rest2*/) {
    return a > b ? 2 : -1;
  }
};

// `bytes` are characters by themselves: those below it.
template <typename Weights>
[[gnu::always_inline]] inline sb4 order_by_ascii(const Weights& weights, ByteSpan text1,
                                                 ByteSpan text2, unsigned bytes = 0x80) {
  while (!text1.empty() && !text2.empty() && (text1[0] | text2[0]) < bytes) {
    const uint32_t a = weights.weight_of(text1[0]);
    const uint32_t b = weights.weight_of(text2[0]);
    if ((a | b) >= kComplex) break;
    if (a != b && a != 0 && b != 0) return weights.order(a, b, text1.subspan(1), text2.subspan(1));
    text1 = text1.subspan(a == b || a == 0 ? 1 : 0);
    text2 = text2.subspan(a == b || b == 0 ? 1 : 0);
  }
  return kUndecided;
}

// Whether the byte at `offset` is ASCII and, as utf8_boundary() has it, a character. Near the start
// a byte is read twice, which is harmless and spares branches that no processor could predict.
inline bool starts_ascii(ByteSpan text, size_t offset) {
  const auto before = [&](size_t distance) { return text[offset - std::min(offset, distance)]; };
  return text[offset] < 0x80 && before(1) < 0xC0 && before(2) < 0xE0 && before(3) < 0xF0;
}

// Where texts part after `common` bytes, under a monolingual sort.
[[gnu::noinline]] inline sb4 order_under_language(ByteSpan text1, ByteSpan text2, size_t common,
                                                  ub4 flags, const lxhnd& handle,
                                                  const lxsortobj* sort, const lxglo& glo) {
  const auto* charset =
      static_cast<const lxdcs*>(locale::loaded_object(handle.charset_slot, LX_OBJECT_CHARSET, glo));
  if (charset == nullptr || (flags & kFoldingFlags) != 0) return kUndecided;
  const MonolingualAscii letters{monolingual::Weights(sort), charset->lxdcsusw};
  const unsigned bytes = text::encoding_kind(handle) == text::EncodingKind::kUtf8 ? 0x80 : 0x100;
  // A contraction might begin before the texts part.
  const uint8_t last_common = common != 0 ? text1[common - 1] : 0;
  if (letters.weights.has_contractions() &&
      (last_common >= bytes || letters.weight_of(last_common) == kComplex)) {
    return kUndecided;
  }
  return order_by_ascii(letters, text1.subspan(common), text2.subspan(common), bytes);
}

// As order_of_first_letters(), but `flags` are the caller's own.
[[gnu::always_inline]] inline sb4 order_of_ascii_letters(ByteSpan text1, ByteSpan text2, ub4 flags,
                                                         const lxhnd& handle, lxcollid collation,
                                                         const lxglo& glo) {
  if ((flags & kFlagsForEngines) != 0) return kUndecided;
  const size_t common = parting_of(text1, text2);
  if (common == text1.size() || common == text2.size())
    return text1.size() == text2.size() ? 0 : kUndecided;
  const text::EncodingKind encoding = text::encoding_kind(handle);
  const bool is_utf8 = encoding == text::EncodingKind::kUtf8;
  if (is_utf8 ? text2[common] >= 0x80 || !starts_ascii(text1, common)
              : encoding != text::EncodingKind::kSingleByte) {
    return kUndecided;
  }

  const ub2 slot = collation & LX_COLL_SORT_MASK;
  const auto* sort =
      static_cast<const lxsortobj*>(locale::loaded_object(slot, LX_OBJECT_SORT, glo));
  const SortKind kind = kind_of(sort);
  if (kind == SortKind::kMonolingual) {
    flags |= flags_of_strength(collation);
    return order_under_language(text1, text2, common, flags, handle, sort, glo);
  }
  if (!is_utf8) return kUndecided;
  text1 = text1.subspan(common);
  text2 = text2.subspan(common);
  if (slot == 0) {
    flags |= flags_of_strength(collation);
    const bool lowers = (flags & LX_COMPARE_IGNORE_ACCENTS) != 0
                            ? known_slot<LX_OBJECT_NAMED>(LX_NAMED_BINARY_AI, glo) != 0
                            : (flags & LX_COMPARE_IGNORE_CASE) != 0;
    return lowers ? order_by_ascii(AsciiInLowerCase(), text1, text2) : kUndecided;
  }
  if (kind == SortKind::kUca) {
    const locale::UcaView view(sort);
    return order_by_ascii(UcaAscii{view, {view, collation}}, text1, text2);
  }
  if (kind != SortKind::kMultilingual || (sort->kind & locale::kMultilingualContractions) != 0) {
    return kUndecided;
  }
  return order_by_ascii(MultilingualAscii{locale::MultilingualView(sort)}, text1, text2);
}

}  // namespace tessel::collation
