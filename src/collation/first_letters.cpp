#include "collation/first_letters.h"

#include "collation/monolingual/stream.h"
#include "collation/uca/walker.h"

namespace tessel::collation {
namespace {

using namespace locale;

// In place of a unit or of a weight: the text has ended; it takes an engine to go on.
constexpr uint32_t kEnd = 0xFFFFFFFE;
constexpr uint32_t kUnusual = 0xFFFFFFFF;

struct Bytes {
  const uint16_t* units;

  uint32_t take(ByteSpan& text) const {
    if (text.empty()) return kEnd;
    const uint8_t byte = text[0];
    text = text.subspan(1);
    return units[byte];
  }
  static size_t boundary_at(ByteSpan /*text*/, size_t offset) { return offset; }
};

// What its two kinds have in common: the characters of the basic plane.
struct Utf8 {
  static uint32_t take(ByteSpan& text) {
    if (text.empty()) return kEnd;
    const text::Decoded next = text::read_short_utf8(text);
    if (next.width == 0 || is_surrogate(next.value)) return kUnusual;
    text = text.subspan(next.width);
    return next.value;
  }
  static size_t boundary_at(ByteSpan text, size_t offset) {
    return utf8_boundary(text.first(offset));
  }
};

template <typename Form>
uint32_t unit_at(Form form, ByteSpan text, size_t offset) {
  text = text.subspan(offset);
  return form.take(text);
}

class MonolingualLetters {
 public:
  explicit MonolingualLetters(const lxsortobj* sort) : weights_(sort) {}

  template <typename Form>
  bool can_start(Form form, ByteSpan text1, ByteSpan /*text2*/, size_t offset) const {
    if (!weights_.has_contractions()) return true;
    const uint32_t last = unit_at(form, text1.first(offset), form.boundary_at(text1, offset - 1));
    return last < kEnd && (weights_.rows_of(last) & kHintMayContract) == 0;
  }

  template <typename Form>
  uint32_t next(Form form, ByteSpan& text) const {
    while (true) {
      const uint32_t unit = form.take(text);
      if (unit >= kEnd) return unit;
      if (weights_.rows_of(unit) != 0) return kUnusual;
      if (const uint8_t major = weights_.major_of(unit)) return major;
    }
  }

  static sb4 order(uint32_t a, uint32_t b) { return static_cast<sb4>(a - b); }
  // The result when only the second text runs out of letters.
  template <typename Form>
  sb4 order_of_longer(Form /*form*/, ByteSpan text2, size_t common) const {
    return common == text2.size() ? 1 : 0;
  }
  // The result when the letters agree, by the first two units that may not.
  sb4 order_of_equals(uint32_t a, uint32_t b) const {
    if (a >= kEnd || b >= kEnd || (weights_.major_of(a) | weights_.major_of(b)) != 0 ||
        !weights_.has_minor_level())
      return 0;
    const sb4 difference = a >> 8 != b >> 8 ? order(a >> 8, b >> 8) : order(a, b);
    return difference == 1 ? 2 : difference;
  }

 private:
  monolingual::Weights weights_;
};

class UcaLetters {
 public:
  UcaLetters(const lxsortobj* sort, lxcollid collation)
      : sort_(sort), variables_(sort_, collation) {}

  template <typename Form>
  bool can_start(Form form, ByteSpan text1, ByteSpan text2, size_t offset) const {
    return opens(unit_at(form, text1, offset)) && opens(unit_at(form, text2, offset));
  }

  // The primary weight in the upper half; below it, the second one of an implicit weight.
  template <typename Form>
  uint32_t next(Form form, ByteSpan& text) const {
    while (true) {
      const uint32_t unit = form.take(text);
      if (unit >= kEnd) return unit;
      const uint8_t hints = sort_.hints_of(unit);
      if ((hints & kHintAlone) == 0 &&
          ((hints & kHintTabled) == 0 || !opens(unit_at(form, text, 0))))
        return kUnusual;
      uint32_t element = sort_.value_of(unit);
      if (element == kUcaUnmapped) return tagged(implicit_lead(unit), implicit_trail(unit));
      if (tag_of(element) >= kFirstImplicitPrimary) element = only_letter_of(sort_, element);
      if (element == kUnusual) return kUnusual;
      const uint16_t primary = uca::primary_of(element);
      if (primary != 0 && !variables_.contains(primary)) return tagged(primary, 0);
    }
  }

  static sb4 order(uint32_t a, uint32_t b) { return a > b ? 2 : -1; }
  template <typename Form>
  sb4 order_of_longer(Form form, ByteSpan text2, size_t /*common*/) const {
    return next(form, text2) < kEnd ? 1 : 0;
  }
  static sb4 order_of_equals(uint32_t /*a*/, uint32_t /*b*/) { return 0; }

 private:
  bool opens(uint32_t unit) const {
    return unit == kEnd || (sort_.hints_of(unit) & kHintOpens) != 0;
  }

  // The first element of a letter with or without an accent.
  [[gnu::noinline]] static uint32_t only_letter_of(UcaView sort, uint32_t value) {
    ub4 elements[kLongestUcaExpansion];
    const size_t count = uca::elements_of(sort, value, 0, elements);
    const bool one_letter = count == 1 || (count == 2 && uca::primary_of(elements[1]) == 0);
    return one_letter && tag_of(elements[0]) < kFirstImplicitPrimary ? elements[0] : kUnusual;
  }

  UcaView sort_;
  uca::Variables variables_;
};

template <typename Form, typename Letters>
[[gnu::flatten]] sb4 compare(Form form, Letters letters, ByteSpan text1, ByteSpan text2) {
  size_t start = form.boundary_at(text1, common_prefix(text1, text2));
  while (start != 0 && !letters.can_start(form, text1, text2, start))
    start = form.boundary_at(text1, start - 1);
  ByteSpan rest1 = text1.subspan(start);
  ByteSpan rest2 = text2.subspan(start);
  while (true) {
    const uint32_t a = letters.next(form, rest1);
    const uint32_t b = letters.next(form, rest2);
    if (a < kEnd && b < kEnd) {
      if (a != b) return letters.order(a, b);
    } else if (a == kUnusual || b == kUnusual) {
      return 0;
    } else if (a == b) {
      return letters.order_of_equals(unit_at(form, text1, start), unit_at(form, text2, start));
    } else {
      return a == kEnd ? -1 : letters.order_of_longer(form, text2, start);
    }
  }
}

template <typename Form>
sb4 compare_in(Form form, ByteSpan text1, ByteSpan text2, ub4 flags, lxcollid collation,
               lxglo& glo) {
  const lxsortobj* sort = sort_of(collation, glo);
  const SortKind kind = kind_of(sort);
  if (kind == SortKind::kUca) return compare(form, UcaLetters(sort, collation), text1, text2);
  if (kind != SortKind::kMonolingual || (flags & kFoldingFlags) != 0) return 0;
  return compare(form, MonolingualLetters(sort), text1, text2);
}

}  // namespace

sb4 order_of_first_letters(ByteSpan text1, ByteSpan text2, ub4 flags, const lxhnd& handle,
                           lxcollid collation, lxglo& glo) {
  if ((flags & (LX_COMPARE_BINARY | LX_TEXT_NUL_ENDED)) != 0) return 0;
  const text::EncodingKind kind = text::encoding_kind(handle);
  if (kind == text::EncodingKind::kUtf8)
    return compare_in(Utf8(), text1, text2, flags, collation, glo);
  const lxdcs* charset =
      kind == text::EncodingKind::kSingleByte ? charset_of(handle, glo) : nullptr;
  return charset != nullptr
             ? compare_in(Bytes{charset->lxdcsusw}, text1, text2, flags, collation, glo)
             : 0;
}

}  // namespace tessel::collation
