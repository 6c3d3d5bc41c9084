// The cheapest comparison under a multilingual or a UCA sort: of texts in UTF-8 that part at ASCII
// characters and differ in a letter before they leave ASCII again. It is part of the entry points,
// and calls nothing. What it cannot decide goes on to first_letters.h.
#pragma once

#include "collation/collator.h"
#include "collation/first_letters.h"
#include "collation/multilingual/values.h"
#include "collation/uca/walker.h"

namespace tessel::collation {

// The weights of ASCII characters, for each kind of sort that has them here: 0 for one that is
// passed over, kComplex for one that cannot be weighed by itself.
inline constexpr uint32_t kComplex = 0x10000;

struct MultilingualAscii {
  locale::MultilingualView sort;

  uint32_t weight_of(uint8_t code) const {
    const uint32_t value = sort.value_of(code);
    const bool plain = value != 0 && locale::tag_of(value) < locale::kTagIgnored;
    return plain ? multilingual::primary_of(value) : kComplex;
  }
  // An accent might be composed with the letter before it, and Latin-1 has none.
  static bool may_be_accent(ByteSpan rest) {
    constexpr uint8_t kLastLatin1Lead = 0xC3;
    return !rest.empty() && rest[0] > kLastLatin1Lead;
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
  static bool may_be_accent(ByteSpan /*rest*/) { return false; }
};

template <typename Weights>
[[gnu::always_inline]] inline sb4 order_by_ascii(const Weights& weights, ByteSpan text1,
                                                 ByteSpan text2) {
  while (!text1.empty() && !text2.empty() && (text1[0] | text2[0]) < 0x80) {
    const uint32_t a = weights.weight_of(text1[0]);
    const uint32_t b = weights.weight_of(text2[0]);
    if ((a | b) >= kComplex) break;
    if (a != b && a != 0 && b != 0) {
      const bool may_compose =
          weights.may_be_accent(text1.subspan(1)) || weights.may_be_accent(text2.subspan(1));
      if (may_compose) break;
      return a > b ? 2 : -1;
    }
    text1 = text1.subspan(a == b || a == 0 ? 1 : 0);
    text2 = text2.subspan(a == b || b == 0 ? 1 : 0);
  }
  return kUndecided;
}

// Whether the byte at `offset` is ASCII and, as utf8_boundary() has it, a character.
inline bool starts_ascii(ByteSpan text, size_t offset) {
  const auto before = [&](size_t distance) { return text[offset - std::min(offset, distance)]; };
  return text[offset] < 0x80 && before(1) < 0xC0 && before(2) < 0xE0 && before(3) < 0xF0;
}

// As order_of_first_letters(), but `flags` are the caller's own.
[[gnu::always_inline]] inline sb4 order_of_ascii_letters(ByteSpan text1, ByteSpan text2, ub4 flags,
                                                         const lxhnd& handle, lxcollid collation,
                                                         const lxglo& glo) {
  const ub2 slot = collation & LX_COLL_SORT_MASK;
  if (slot == 0 || (flags & kFlagsForEngines) != 0 ||
      text::encoding_kind(handle) != text::EncodingKind::kUtf8) {
    return kUndecided;
  }
  const auto* sort =
      static_cast<const lxsortobj*>(locale::loaded_object(slot, LX_OBJECT_SORT, glo));
  const SortKind kind = kind_of(sort);
  if (kind != SortKind::kUca && kind != SortKind::kMultilingual) return kUndecided;
  const size_t common = parting_of(text1, text2);
  if (common == text1.size() || common == text2.size())
    return text1.size() == text2.size() ? 0 : kUndecided;
  if (text2[common] >= 0x80 || !starts_ascii(text1, common)) return kUndecided;

  text1 = text1.subspan(common);
  text2 = text2.subspan(common);
  if (kind == SortKind::kUca) {
    const locale::UcaView view(sort);
    return order_by_ascii(UcaAscii{view, {view, collation}}, text1, text2);
  }
  return (sort->kind & locale::kMultilingualContractions) == 0
             ? order_by_ascii(MultilingualAscii{locale::MultilingualView(sort)}, text1, text2)
             : kUndecided;
}

}  // namespace tessel::collation
