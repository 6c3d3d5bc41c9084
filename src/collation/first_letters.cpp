#include "collation/first_letters.h"

#include "collation/monolingual/stream.h"
#include "collation/multilingual/values.h"
#include "collation/slots.h"
#include "collation/tabled.h"
#include "collation/uca/walker.h"
#include "locale/format/folding.h"

namespace tessel::collation {
namespace {

using namespace locale;

// In place of a unit or of a weight: the text has ended; it takes an engine to go on.
constexpr uint32_t kEnd = 0xFFFFFFFE;
constexpr uint32_t kUnusual = 0xFFFFFFFF;

struct Bytes {
  CharsetView set;

  uint32_t take(ByteSpan& text) const {
    if (text.empty()) return kEnd;
    const uint8_t byte = text[0];
    text = text.subspan(1);
    return set.unicode_of_byte(byte);
  }
  bool has(uint32_t unit) const {
    uint8_t byte;
    return text::SingleByteCodec(set).encode(unit, &byte) != 0;
  }
  static size_t boundary_at(ByteSpan /*text*/, size_t offset) { return offset; }
  static size_t boundary_before(ByteSpan /*text*/, size_t boundary) { return boundary - 1; }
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
  static bool has(uint32_t /*unit*/) { return true; }
  static size_t boundary_at(ByteSpan text, size_t offset) {
    return utf8_boundary(text.first(offset));
  }
  static size_t boundary_before(ByteSpan text, size_t boundary) {
    return boundary_at(text, boundary - 1);
  }
};

// Of AL16UTF16.
struct BigUnits {
  static uint32_t take(ByteSpan& text) {
    if (text.empty()) return kEnd;
    const uint32_t unit =
        text.size() >= 2 ? load_big<uint16_t>(text.data()) : kReplacementCharacter;
    if (unit >= kReplacementCharacter || is_surrogate(unit)) return kUnusual;
    text = text.subspan(2);
    return unit;
  }
  static bool has(uint32_t /*unit*/) { return true; }
  static size_t boundary_at(ByteSpan /*text*/, size_t offset) { return offset & ~size_t{1}; }
  static size_t boundary_before(ByteSpan /*text*/, size_t boundary) { return boundary - 2; }
};

struct Tabled {
  TabledCharset set;

  uint32_t take(ByteSpan& text) const {
    if (text.empty()) return kEnd;
    const ByteSpan character = set.first_character(text);
    const uint32_t unit = character.empty() ? kReplacementCharacter : set.decode(character);
    if (unit >= kReplacementCharacter) return kUnusual;
    text = text.subspan(character.size());
    return unit;
  }
  size_t boundary_at(ByteSpan text, size_t offset) const { return set.boundary_at(text, offset); }
  // To find the last one might take as long as to read the text from its start.
  static size_t boundary_before(ByteSpan /*text*/, size_t /*boundary*/) { return 0; }
};

// These two fold a letter as Folder does. One that becomes several takes an engine.
struct FoldByObject {
  const void* object;

  uint32_t operator()(uint32_t unit, ByteSpan /*character*/ = {}) const {
    if (unit < 0x80) return ascii::to_lower(unit);
    const Folded folded = FoldingView(object).fold(unit);
    if (folded.unchanged()) return unit;
    return folded.is_sequence() ? kUnusual : folded[0];
  }
};

struct FoldToBaseLetter {
  const lxsortobj* sort;
  std::span<const SortPage> letters;

  uint32_t operator()(uint32_t unit) const {
    if (lxligsbl(sort, unit, 0) != nullptr) return kUnusual;
    const auto letter = value_in<uint16_t>(letters, unit);
    return letter != 0 ? letter : unit;
  }
};

// A form whose letters are folded as they are taken, unless the set lacks what they would become.
template <typename Form, typename Fold>
struct FoldedForm : Form {
  Fold fold;

  uint32_t take(ByteSpan& text) const {
    const uint32_t unit = Form::take(text);
    if (unit >= kEnd) return unit;
    const uint32_t letter = fold(unit);
    return letter == unit || letter == kUnusual || Form::has(letter) ? letter : unit;
  }
};

template <typename Form>
uint32_t unit_at(Form form, ByteSpan text, size_t offset) {
  text = text.subspan(offset);
  return form.take(text);
}

// The last character of a text. After damaged UTF-8 boundary_at() may find one before it, and that
// is damaged too.
template <typename Form>
uint32_t last_unit(Form form, ByteSpan text) {
  const uint32_t unit = unit_at(form, text, form.boundary_at(text, text.size() - 1));
  return unit == kReplacementCharacter ? kUnusual : unit;
}

// Each kind of sort is a class that answers these:
//   can_start()        whether both texts weigh from an offset on as if they began there
//   next()             passes the next letter and gives its weight, kEnd or kUnusual
//   order()            the result for two weights that differ
//   order_of_longer()  the result when only the second text runs out of letters
//   order_of_equals()  the result when the letters agree, by the first two units that may not
//   may_differ()       for two units that differ: false if that is of no account

// Binary order of UTF-8, in which a letter weighs as a number that orders as its folded bytes do.
template <typename Fold>
class BinaryLetters {
 public:
  explicit BinaryLetters(Fold fold) : fold_(fold) {}

  static bool can_start(Utf8 /*form*/, ByteSpan /*text1*/, ByteSpan /*text2*/, size_t /*offset*/) {
    return true;
  }

  uint32_t next(Utf8 /*form*/, ByteSpan& text) const {
    const uint8_t* const start = text.data();
    const uint32_t unit = Utf8::take(text);
    if (unit < 0x80) return ascii::to_lower(unit);
    if (unit >= kEnd) return unit;
    // Malformed bytes all read as this character, but they are compared as they are.
    return unit == kReplacementCharacter ? kUnusual : fold_(unit, {start, text.data()});
  }

  static sb4 order(uint32_t a, uint32_t b) {
    return (a | b) < 0x80 ? static_cast<sb4>(a - b) : order_of(a, b);
  }
  static sb4 order_of_longer(Utf8 /*form*/, ByteSpan /*text2*/, size_t /*common*/) { return 1; }
  static sb4 order_of_equals(uint32_t /*a*/, uint32_t /*b*/) { return 0; }
  static bool may_differ(uint32_t /*a*/, uint32_t /*b*/) { return true; }

 private:
  Fold fold_;
};

struct LowerCase {
  CharsetView set;

  uint32_t operator()(uint16_t /*unit*/, ByteSpan character) const {
    return set.change_case(LetterCase::kLower, code_of(character),
                           set.class_of(character.data(), character.size()));
  }
};

// Binary order of a tabled set, in which a letter weighs as its code in lower case.
struct LowerCodes {
  static bool can_start(const Tabled& /*form*/, ByteSpan /*text1*/, ByteSpan /*text2*/,
                        size_t /*offset*/) {
    return true;
  }

  static uint32_t next(const Tabled& form, ByteSpan& text) {
    const ByteSpan character = form.set.first_character(text);
    if (character.empty()) return kEnd;
    if (character.size() == 4) return kUnusual;
    text = text.subspan(character.size());
    return form.set.lower_code(character);
  }

  // Shorter characters come first.
  static sb4 order(uint32_t a, uint32_t b) {
    return (a | b) < 0x100 ? static_cast<sb4>(a - b) : order_of(a, b);
  }
  static sb4 order_of_longer(const Tabled& /*form*/, ByteSpan /*text2*/, size_t /*common*/) {
    return 1;
  }
  static sb4 order_of_equals(uint32_t /*a*/, uint32_t /*b*/) { return 0; }
  static bool may_differ(uint32_t /*a*/, uint32_t /*b*/) { return true; }
};

class MonolingualLetters {
 public:
  explicit MonolingualLetters(const lxsortobj* sort) : weights_(sort) {}

  template <typename Form>
  bool can_start(Form form, ByteSpan text1, ByteSpan text2, size_t offset) const {
    if (!weights_.has_contractions()) return true;
    const uint32_t last = last_unit(form, text1.first(offset));
    if (last >= kEnd) return false;
    if ((weights_.hints_of(last) & kHintMayContract) == 0) return true;
    const auto joins = [&](ByteSpan text) {
      const uint32_t following = unit_at(form, text, offset);
      return following == kUnusual || contraction_of(last, following) != nullptr;
    };
    return !joins(text1) && !joins(text2);
  }

  template <typename Form>
  uint32_t next(Form form, ByteSpan& text) const {
    while (true) {
      const uint32_t unit = form.take(text);
      if (unit >= kEnd) return unit;
      const unsigned hints = weights_.hints_of(unit);
      if ((hints & kHintMayExpand) != 0) {
        if (const lxexpansion* row = weights_.expansion_of(unit)) return weight_of(*row);
      }
      if ((hints & kHintMayContract) != 0) {
        const uint32_t following = unit_at(form, text, 0);
        if (following == kUnusual) return kUnusual;
        if (const lxcontraction* row = contraction_of(unit, following)) {
          form.take(text);
          return row->weights.major != 0 ? row->weights.major : kUnusual;
        }
      }
      if (const uint8_t major = weights_.major_of(unit)) return major;
    }
  }

  static sb4 order(uint32_t a, uint32_t b) {
    const sb4 difference = first_major(a) - first_major(b);
    return difference != 0 ? difference : kUndecided;
  }
  template <typename Form>
  sb4 order_of_longer(Form /*form*/, ByteSpan text2, size_t common) const {
    return common == text2.size() ? 1 : kUndecided;
  }
  sb4 order_of_equals(uint32_t a, uint32_t b) const {
    // One text is the start of the other.
    if (a == kEnd || b == kEnd) return a == kEnd ? -1 : 1;
    if ((weights_.rows_of(a) | weights_.rows_of(b)) != 0 ||
        (weights_.major_of(a) | weights_.major_of(b)) != 0 || !weights_.has_minor_level())
      return kUndecided;
    const auto difference = static_cast<sb4>(a >> 8 != b >> 8 ? (a >> 8) - (b >> 8) : a - b);
    if (difference == 0) return kUndecided;
    return difference == 1 ? 2 : difference;
  }
  static bool may_differ(uint32_t /*a*/, uint32_t /*b*/) { return true; }

 private:
  // A letter that expands has two major weights. The second stands above the first, and only tells
  // whether two such letters agree.
  static uint32_t weight_of(const lxexpansion& row) {
    const bool are_letters = row.first.major != 0 && row.second.major != 0;
    return are_letters ? row.second.major << 8 | row.first.major : kUnusual;
  }
  static sb4 first_major(uint32_t weight) { return static_cast<sb4>(weight & 0xFF); }

  const lxcontraction* contraction_of(uint16_t unit, uint32_t following) const {
    return following != kEnd ? lxligcs(weights_.sort(), unit, following) : nullptr;
  }

  monolingual::Weights weights_;
};

class MultilingualLetters {
 public:
  MultilingualLetters(const lxsortobj* sort, ub4 flags)
      : sort_(sort), ignores_case_((flags & kFoldingFlags) != 0) {}

  // A Thai or Lao letter may change places with the vowel before it.
  template <typename Form>
  bool can_start(Form form, ByteSpan text1, ByteSpan text2, size_t offset) const {
    const auto starts = [&](uint32_t unit) {
      return unit < kSortPageSize || (!multilingual::is_thai_or_lao(unit) && opens(unit));
    };
    return !sort_.has(kMultilingualContractions | kMultilingualJamo) &&
           starts(unit_at(form, text1, offset)) && starts(unit_at(form, text2, offset));
  }

  // The primary weight in the upper half; below it, the second one of an unmapped character.
  template <typename Form>
  uint32_t next(Form form, ByteSpan& text) const {
    while (true) {
      const uint32_t unit = form.take(text);
      if (unit >= kEnd) return unit;
      if (multilingual::is_prevowel(unit) || !opens(unit_at(form, text, 0))) return kUnusual;
      uint32_t value = sort_.value_of(unit);
      if (value == 0) {
        const bool plain =
            unit != 0 && unit < kReplacementCharacter && !sort_.has(kMultilingualJamo);
        return plain ? LXUC_UNMAPPED | unit : kUnusual;
      }
      if (tag_of(value) >= kTagIgnored) value = only_letter_of(sort_, value);
      if (value == kUnusual) return kUnusual;
      if (multilingual::is_letter(value)) return tagged(multilingual::primary_of(value), 0);
    }
  }

  static sb4 order(uint32_t a, uint32_t b) { return a > b ? 2 : -1; }
  // A leading match, if the first text begins with all of the second and no element spans its end.
  template <typename Form>
  static sb4 order_of_longer(Form form, ByteSpan text2, size_t common) {
    if (common != text2.size()) return kUndecided;
    const uint32_t last = last_unit(form, text2);
    return last < kEnd && !multilingual::is_prevowel(last) ? 1 : kUndecided;
  }
  static sb4 order_of_equals(uint32_t /*a*/, uint32_t /*b*/) { return kUndecided; }
  bool may_differ(uint32_t a, uint32_t b) const {
    const uint32_t first = sort_.value_of(a);
    const uint32_t second = sort_.value_of(b);
    const bool are_letters = tag_of(first) < kTagIgnored && multilingual::is_letter(first);
    return !ignores_case_ || !are_letters || first >> 8 != second >> 8;
  }

 private:
  // Whether it is no accent, which might be composed with the character before it.
  bool opens(uint32_t unit) const {
    if (unit < kSortPageSize || unit == kEnd) return true;
    if (unit == kUnusual) return false;
    const uint32_t value = sort_.value_of(unit);
    const bool is_tagged = tag_of(value) >= kTagIgnored;
    return !multilingual::is_accent(is_tagged ? multilingual::first_value(sort_, unit) : value);
  }

  // The first value of a letter with or without an accent.
  static uint32_t only_letter_of(MultilingualView sort, uint32_t entry) {
    if (tag_of(entry) != kTagExpansion || !sort.has(kMultilingualExpansions)) return kUnusual;
    const std::span values = sort.expansion(entry);
    const bool one_letter =
        values.size() == 1 || (values.size() == 2 && multilingual::is_accent(values[1]));
    return one_letter && tag_of(values[0]) < kTagIgnored ? values[0] : kUnusual;
  }

  MultilingualView sort_;
  bool ignores_case_;
};

class UcaLetters {
 public:
  UcaLetters(const lxsortobj* sort, lxcollid collation, ub4 flags)
      : sort_(sort),
        variables_(sort_, collation),
        ignores_case_((flags & LX_COMPARE_IGNORE_CASE) != 0 || flags_of_strength(collation) != 0) {}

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
    return next(form, text2) < kEnd ? 1 : kUndecided;
  }
  static sb4 order_of_equals(uint32_t /*a*/, uint32_t /*b*/) { return kUndecided; }
  bool may_differ(uint32_t a, uint32_t b) const {
    const uint32_t first = sort_.value_of(a);
    const uint32_t second = sort_.value_of(b);
    const bool is_letter = tag_of(first) < kFirstImplicitPrimary && uca::primary_of(first) != 0;
    return !ignores_case_ || !is_letter || uca::primary_of(first) != uca::primary_of(second) ||
           uca::secondary_of(first) != uca::secondary_of(second);
  }

 private:
  bool opens(uint32_t unit) const {
    return unit == kEnd || (sort_.hints_of(unit) & kHintOpens) != 0;
  }

  // The first element of a letter with or without an accent.
  static uint32_t only_letter_of(UcaView sort, uint32_t value) {
    const std::span elements = uca::listed_elements(sort, value);
    const size_t count = elements.size();
    const bool one_letter = count == 1 || (count == 2 && uca::primary_of(elements[1]) == 0);
    return one_letter && tag_of(elements[0]) < kFirstImplicitPrimary ? elements[0] : kUnusual;
  }

  UcaView sort_;
  uca::Variables variables_;
  bool ignores_case_;
};

// For two texts whose letters agree.
template <typename Form, typename Letters>
[[gnu::noinline]] bool may_differ(Form form, Letters letters, ByteSpan text1, ByteSpan text2) {
  while (true) {
    const uint32_t a = form.take(text1);
    const uint32_t b = form.take(text2);
    if (a >= kEnd || b >= kEnd) return a != kEnd || b != kEnd;
    if (a != b && letters.may_differ(a, b)) return true;
  }
}

template <typename Form, typename Letters>
[[gnu::flatten]] sb4 compare(Form form, Letters letters, ByteSpan text1, ByteSpan text2) {
  const size_t common = parting_of(text1, text2);
  if (common == text1.size() && common == text2.size()) return 0;
  size_t start = form.boundary_at(text1, common);
  while (start != 0 && !letters.can_start(form, text1, text2, start))
    start = form.boundary_before(text1, start);
  ByteSpan rest1 = text1.subspan(start);
  ByteSpan rest2 = text2.subspan(start);
  while (true) {
    const uint32_t a = letters.next(form, rest1);
    const uint32_t b = letters.next(form, rest2);
    if (a < kEnd && b < kEnd) {
      if (a != b) return letters.order(a, b);
    } else if (a == kUnusual || b == kUnusual) {
      return kUndecided;
    } else if (a == b) {
      const sb4 order =
          letters.order_of_equals(unit_at(form, text1, start), unit_at(form, text2, start));
      return order == kUndecided &&
                     !may_differ(form, letters, text1.subspan(start), text2.subspan(start))
                 ? 0
                 : order;
    } else {
      return a == kEnd ? -1 : letters.order_of_longer(form, text2, start);
    }
  }
}

// Null until an engine has loaded it.
const void* folding_object(ub4 flags, const lxglo& glo) {
  const bool by_letters = (flags & LX_COMPARE_IGNORE_ACCENTS) != 0;
  const ub2 id = by_letters ? LX_NAMED_BINARY_AI : LX_NAMED_CASE_FOLDING;
  return loaded_object(slot_of<LX_OBJECT_NAMED>(id, glo), LX_OBJECT_NAMED, glo);
}

[[gnu::always_inline]] inline sb4 compare_folded(ByteSpan text1, ByteSpan text2, ub4 flags,
                                                 const lxhnd& handle, lxglo& glo) {
  if ((flags & LX_COMPARE_IGNORE_ACCENTS) != 0) {
    const void* letters = folding_object(flags, glo);
    if (letters == nullptr) return kUndecided;
    return compare(Utf8(), BinaryLetters(FoldByObject{letters}), text1, text2);
  }
  const lxdcs* charset = charset_of(handle, glo);
  if (charset == nullptr || (flags & LX_COMPARE_IGNORE_CASE) == 0) return kUndecided;
  return compare(Utf8(), BinaryLetters(LowerCase{charset}), text1, text2);
}

// Under a monolingual sort.
template <typename Form>
[[gnu::flatten, gnu::noinline]] sb4 compare_folded_in(Form form, ByteSpan text1, ByteSpan text2,
                                                      ub4 flags, const lxsortobj* sort,
                                                      const lxglo& glo) {
  if (same_bytes(text1, text2)) return 0;
  const MonolingualLetters letters(sort);
  if ((flags & LX_COMPARE_IGNORE_ACCENTS) != 0 && has_base_letters(sort)) {
    const FoldToBaseLetter fold{sort, rows_of<SortPage>(sort, kSortBaseLetterPagesItem)};
    return compare(FoldedForm<Form, FoldToBaseLetter>{form, fold}, letters, text1, text2);
  }
  const void* object = folding_object(flags, glo);
  if (object == nullptr) return kUndecided;
  return compare(FoldedForm<Form, FoldByObject>{form, {object}}, letters, text1, text2);
}

template <typename Form>
[[gnu::flatten, gnu::noinline]] sb4 compare_in(Form form, ByteSpan text1, ByteSpan text2, ub4 flags,
                                               lxcollid collation, lxglo& glo) {
  const lxsortobj* sort = sort_of(collation, glo);
  const SortKind kind = kind_of(sort);
  if (kind == SortKind::kUca)
    return compare(form, UcaLetters(sort, collation, flags), text1, text2);
  if (kind == SortKind::kMultilingual)
    return compare(form, MultilingualLetters(sort, flags), text1, text2);
  const ub4 folding = flags & kFoldingFlags;
  if constexpr (std::is_same_v<Form, Tabled>) {
    const bool lowers = kind == SortKind::kBinary && folding == LX_COMPARE_IGNORE_CASE;
    return lowers ? compare(form, LowerCodes(), text1, text2) : kUndecided;
  } else {
    if (kind != SortKind::kMonolingual) return kUndecided;
    return folding == 0 ? compare(form, MonolingualLetters(sort), text1, text2)
                        : compare_folded_in(form, text1, text2, folding, sort, glo);
  }
}

}  // namespace

sb4 order_of_first_letters(ByteSpan text1, ByteSpan text2, ub4 flags, const lxhnd& handle,
                           lxcollid collation, lxglo& glo) {
  if ((flags & kFlagsForEngines) != 0) return kUndecided;
  const text::EncodingKind kind = text::encoding_kind(handle);
  if (kind == text::EncodingKind::kUtf8) {
    return (collation & LX_COLL_SORT_MASK) == 0
               ? compare_folded(text1, text2, flags, handle, glo)
               : compare_in(Utf8(), text1, text2, flags, collation, glo);
  }
  if (kind == text::EncodingKind::kBigUtf16)
    return compare_in(BigUnits(), text1, text2, flags, collation, glo);
  const lxdcs* set = charset_of(handle, glo);
  if (set == nullptr) return kUndecided;
  if (kind == text::EncodingKind::kSingleByte)
    return compare_in(Bytes{set}, text1, text2, flags, collation, glo);
  return is_tabled(set)
             ? compare_in(Tabled{TabledCharset(set)}, text1, text2, flags, collation, glo)
             : kUndecided;
}

}  // namespace tessel::collation
