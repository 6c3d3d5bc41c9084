// Case of code points and of UTF-16 texts.
#include <tesselcore/locale_names.h>
#include <tesselcore/locale_tables.h>

#include <algorithm>

#include "locale/format/folding.h"
#include "locale/format/sort.h"
#include "text/case/runs.h"
#include "unicode/character_data.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {

using locale::LetterCase;

uint32_t CharacterData::change_case(uint32_t code_point, ub4 flags) const {
  if (!has_database()) return scalar_of(code_point);
  // Upper and lower case of the lowest values come straight from a table indexed by the value.
  // Title case and folding have no such table here and go on to look_up_case.
  if (code_point < locale::kByteValues) {
    const locale::CharsetView set = database().charset();
    if ((flags & LXU_CASE_UPPER) != 0) return set.unit_case_table(LetterCase::kUpper)[code_point];
    if ((flags & LXU_CASE_LOWER) != 0) return set.unit_case_table(LetterCase::kLower)[code_point];
  }
  const uint32_t changed = scalar_of(look_up_case(code_point, flags));
  return (flags & LXU_CASE_FOLD) != 0 ? without_accents(changed) : changed;
}

// The first operation that is asked for picks the table; any of them can make a letter eligible.
uint32_t CharacterData::look_up_case(uint32_t code_point, ub4 flags) const {
  const bool upper = (flags & LXU_CASE_UPPER) != 0;
  const bool lower = (flags & (LXU_CASE_LOWER | LXU_CASE_FOLD)) != 0;
  const bool title = (flags & LXU_CASE_TITLE) != 0;
  const unsigned kind = category(code_point);
  // With upper and lower both set, small letters and capitals are both eligible, yet both are
  // looked up in the upper-case table. Title case takes anything that is not in title case
  // already.
  const bool eligible = (upper && kind == LXU_CATEGORY_LL) || (lower && kind == LXU_CATEGORY_LU) ||
                        (title && kind != LXU_CATEGORY_LT);
  if (!eligible) return code_point;

  locale::CharsetItem table = locale::kTitleCaseItem;
  if (upper || lower) table = upper ? locale::kUpperCaseItem : locale::kLowerCaseItem;
  const auto* pair = locale::find_by_key(database().case_pairs(table), key_of(code_point));
  // A code point without a pair stays as it is. Callers pass the result through scalar_of, as a
  // value from the table need not be a scalar yet.
  return pair == nullptr ? code_point : pair->value;
}

// Keeps the first code point of the canonical decomposition: U+00E9 becomes "e" followed by
// U+0301, and "e" is returned. Two units are enough to read it, however long the decomposition is.
uint32_t CharacterData::without_accents(uint32_t scalar) const {
  lxuchar units[3];
  const ub4 length = lxu4Decomposition(context_, units, 3, scalar, LX_DECOMPOSE_CANONICAL);
  // For a surrogate the returned length is a special value and no count, so it must be ruled out
  // before the units are read.
  if (scalar > kLastCodePoint || length == LXU_DECOMPOSITION_OF_SURROGATE) return scalar;
  return first_code_point({units, std::min<size_t>(length, 2)}).value;
}

namespace {

// Texts repeat their few dozen letters, so a long one remembers what it has looked up.
class CaseMemo {
 public:
  // Setting up a memo clears 1024 entries of four bytes, which a shorter text would hardly earn
  // back.
  static constexpr size_t kWorthwhileLength = 24;

  CaseMemo(const CharacterData& data, ub4 flags) : data_(data), flags_(flags) {}

  uint32_t change(uint32_t code_point) {
    // Each code point has one possible slot, and a later one with the same remainder replaces the
    // earlier: U+0041 and U+0441 share slot 65. Comparing the whole code point with `from` tells
    // them apart, and a supplementary one never matches.
    Entry& entry = entries_[code_point % std::size(entries_)];
    if (entry.from == code_point) [[likely]]
      return entry.to;
    const uint32_t changed = data_.change_case(code_point, flags_);
    // Both values must fit into 16 bits, or the entry would hold a truncated one. What does not
    // fit is looked up again each time.
    if ((code_point | changed) < kFirstSupplementary) {
      entry = {static_cast<uint16_t>(code_point), static_cast<uint16_t>(changed)};
    }
    return changed;
  }

 private:
  struct Entry {
    uint16_t from;
    uint16_t to;
  };

  const CharacterData& data_;
  ub4 flags_;
  Entry entries_[1024] = {};  // U+0000 has no other case
};

// One call: its input, and the place of the next unit of output.
class CaseConversion {
 public:
  // An object serves for one conversion, because finish() ends the output and counts from start_.
  // No size is known for `out`: the caller must provide room for the whole result and its
  // terminator.
  CaseConversion(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length)
      : context_(*context), data_(context), rest_(in, length), start_(out), out_(out) {}

  ub4 simple(ub4 flags) {
    // Folding is not done here: no text is converted, and at most a terminator is written.
    if ((flags & LXU_CASE_FOLD) != 0) return finish();
    constexpr ub4 kOperations = LXU_CASE_UPPER | LXU_CASE_LOWER | LXU_CASE_TITLE;
    if (data_.has_database()) {
      // Exactly one operation can take the faster path. Title case and combinations need the
      // choice of table that change_case makes.
      if ((flags & kOperations) == LXU_CASE_UPPER) return in_case(LetterCase::kUpper);
      if ((flags & kOperations) == LXU_CASE_LOWER) return in_case(LetterCase::kLower);
    }
    // Looks at no more than 24 units, enough to choose between the two ways without measuring a
    // long text.
    const Units start = text_of(rest_.data(), std::min(rest_.size(), CaseMemo::kWorthwhileLength));
    if (start.size() < CaseMemo::kWorthwhileLength) {
      return map([&](uint32_t value) { return data_.change_case(value, flags); });
    }
    CaseMemo memo(data_, flags);
    return map([&](uint32_t value) { return memo.change(value); });
  }

  ub4 caseless(ub4 flags) {
    const void* object = lxhti2h(LX_NAMED_CASE_FOLDING, context_.glo);
    return object == nullptr ? simple(flags) : fold(locale::FoldingView(object));
  }

  ub4 linguistic(ub4 flags) {
    const lxsortobj* sort = locale::sort_of(context_, *context_.glo);
    // The rules of the sort come first. What they do not cover falls back in a fixed order: simple
    // casing, folding by the accent-insensitive table, title case without a sort, and last a plain
    // copy.
    if (sort != nullptr && has_rules(*sort, flags)) {
      if ((flags & LXU_CASE_TITLE) != 0) return title(sort);
      return each([&](uint32_t value) { put_by_rules(sort, value, flags); });
    }
    if ((flags & (LXU_CASE_LOWER | LXU_CASE_UPPER)) != 0) return simple(flags);
    if ((flags & LXU_CASE_FOLD) != 0) {
      const void* object = lxhti2h(LX_NAMED_BINARY_AI, context_.glo);
      return object == nullptr ? finish() : fold(locale::FoldingView(object));
    }
    if ((flags & LXU_CASE_TITLE) != 0) return title(nullptr);
    return map([](uint32_t value) { return value; });  // no sort, so no base letters
  }

 private:
  // As CharacterData::change_case(), for many.
  ub4 in_case(LetterCase to) {
    const locale::UnicodeDatabase database = data_.database();
    const uint16_t* const common_cases = database.charset().unit_case_table(to);
    const unsigned wanted = to == LetterCase::kUpper ? LXU_CATEGORY_LL : LXU_CATEGORY_LU;
    const uint16_t cased = LX_CLASS_UPPER | LX_CLASS_LOWER;
    text::CasePartners partners(database.charset(), to);
    return map([&](uint32_t value) -> uint32_t {
      if (value < locale::kByteValues) return common_cases[value];
      const uint32_t key = key_of(value);
      // Only the opposite case is changed, as in look_up_case. A title-case letter therefore stays
      // as it is in both directions.
      if (LXU_CATEGORY(database.property(key)) != wanted) return value;
      return scalar_of(partners.of(key, cased));
    });
  }

  // Each operation asked for needs its own rows in the sort, except that title case is content
  // with either kind. A call with no operation and no folding passes with any sort, and
  // put_by_rules then writes base letters.
  static bool has_rules(const lxsortobj& sort, ub4 flags) {
    const bool upper_rows = (sort.flags & locale::kSortSpecialUpperCase) != 0;
    const bool lower_rows = (sort.flags & locale::kSortSpecialLowerCase) != 0;
    if ((flags & LXU_CASE_UPPER) != 0 && !upper_rows) return false;
    if ((flags & LXU_CASE_LOWER) != 0 && !lower_rows) return false;
    if ((flags & LXU_CASE_TITLE) != 0) return upper_rows || lower_rows;
    if ((flags & LXU_CASE_FOLD) == 0) return true;
    return (sort.flags & locale::kSortSpecialBaseLetters) != 0 ||
           ((flags & LXU_CASE_LINGUISTIC) != 0 && locale::has_base_letters(&sort));
  }

  // The end is found first: in place, a result that grows could overwrite the terminator.
  template <typename Convert>
  ub4 each(Convert convert) {
    // `beyond` starts at the terminator, or is empty if the length is used up first. For a length
    // of 5 with a zero unit at 2, two units are converted and three remain, which tells finish()
    // to write a terminator.
    const Units beyond = rest_.subspan(text_of(rest_.data(), rest_.size()).size());
    rest_ = Units(rest_.data(), beyond.data());
    while (!rest_.empty()) convert(take_first(rest_));
    rest_ = beyond;
    return finish();
  }

  // One code point for each. The places are kept in locals, which the stores cannot alias.
  template <typename Change>
  ub4 map(Change change) {
    // `change` must not touch rest_ or out_, which are stale until the loop is over. A conversion
    // that reads ahead or writes several code points has to use each() instead.
    lxuchar* out = out_;
    Units rest = rest_;
    while (!rest.empty() && rest[0] != 0) out = put_code_point(out, change(take_first(rest)));
    rest_ = rest;
    out_ = out;
    return finish();
  }

  // With the terminator, if the length is not used up.
  ub4 finish() {
    // The terminator counts in the result: two letters give 3 if a zero unit follows within the
    // length, and 2 if the length ends with them.
    if (!rest_.empty()) put(0);
    return static_cast<ub4>(out_ - start_);
  }

  ub4 fold(const locale::FoldingView& table) {
    return each([&](uint32_t value) {
      const locale::Folded folded = table.fold(pack_code_point(value));
      // Without a usable folding the code point is written as it was. Otherwise one may become
      // several, which is why this goes through each() and not map().
      if (folded.unchanged() || folded.size() > locale::kLongestFolding) return put(value);
      for (size_t i = 0; i < folded.size(); ++i) put(unpack_code_point(folded[i]));
    });
  }

  // The first letter or digit of each word in title case, the others in lower case. Marks, soft
  // hyphens and joiners are part of what they follow, and so are the letters without a case that
  // stand among those with one.
  ub4 title(const lxsortobj* sort) {
    using enum locale::WordClass;
    bool in_word = false;
    return each([&](uint32_t value) {
      // The case depends on what came before, so in_word is updated afterwards. In "ab cd" the "a"
      // gets title case and sets it, "b" gets lower case, the space clears it, and "c" gets title
      // case again.
      put_by_rules(sort, value, in_word ? LXU_CASE_LOWER : LXU_CASE_TITLE);
      const locale::WordClass kind = data_.text_break_classes(value).word;
      if (kind == kMark || kind == kJoiner) return;
      const unsigned category = data_.category(value);
      const bool has_case = category != LXU_CATEGORY_LM && category != LXU_CATEGORY_LO;
      // Here has_case is also true of spaces and punctuation, so they do decide whether a word
      // goes on. Letters without a case that count as within a word leave the state alone.
      if (has_case || !text::is_within_word(value)) in_word = data_.is(value, LXU_CLASS_IDENTIFIER);
    });
  }

  void put_by_rules(const lxsortobj* sort, uint32_t value, ub4 flags) {
    ub4 operation = flags & (LXU_CASE_UPPER | LXU_CASE_LOWER | LXU_CASE_TITLE);
    // Folding alone means lower case plus base letters. With no operation at all, base letters are
    // wanted but change_case leaves the case as it is.
    const bool base_letters = operation == 0 || (flags & LXU_CASE_FOLD) != 0;
    if (operation == 0 && (flags & LXU_CASE_FOLD) != 0) operation = LXU_CASE_LOWER;
    const uint32_t changed = data_.change_case(value, operation);
    // The rows of a sort are looked up by 16-bit values, so supplementary code points and
    // surrogates get the plain change.
    if (sort == nullptr || value >= kFirstSupplementary || is_surrogate(value)) return put(changed);

    // The next unit is compared in the case it would be given itself. Since each() has cut off the
    // terminator, an empty rest means that nothing follows, and 0 stands for that.
    const auto following =
        static_cast<ub2>(rest_.empty() ? 0 : data_.change_case(rest_[0], operation));
    // Title case shares the upper-case rows, and base letters override either choice.
    auto* find_row = operation == LXU_CASE_LOWER ? lxligsl : lxligsu;
    if (base_letters) find_row = lxligsbl;
    const lxspecial* row = find_row(sort, static_cast<ub2>(value), following);
    if (row == nullptr) {
      return put(base_letters ? lxligbl(sort, static_cast<ub2>(changed)) : changed);
    }
    out_ = std::ranges::copy(locale::result_of(*row), out_).out;
    // The row's result already accounts for the following code point. Taking it from rest_, which
    // the loop in each() reads too, keeps it from being converted a second time.
    if (row->kind == LX_SPECIAL_TAKES_CONTEXT && !rest_.empty()) take_first(rest_);
  }

  void put(uint32_t scalar) { out_ = put_code_point(out_, scalar); }

  const lxuctx& context_;
  CharacterData data_;
  Units rest_;  // a zero unit may end it sooner, and nothing behind that may be read
  lxuchar* start_;
  lxuchar* out_;
};

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

ub4 lxu4CnvCase(const lxuctx* context, ub4 code_point, ub4 flags) {
  return CharacterData(context).change_case(code_point, flags);
}

ub4 lxuCnvCaseSimple(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length,
                     ub4 flags) {
  return CaseConversion(context, out, in, length).simple(flags);
}

ub4 lxuCnvCaseless(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length, ub4 flags) {
  return CaseConversion(context, out, in, length).caseless(flags);
}

ub4 lxuCnvCase(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length, ub4 flags) {
  CaseConversion conversion(context, out, in, length);
  // Caseless conversion outranks the other flags. Folding or a linguistic request then needs
  // linguistic(), as simple() neither folds nor consults a sort.
  if ((flags & LXU_CASE_CASELESS) != 0) return conversion.caseless(flags);
  if ((flags & (LXU_CASE_FOLD | LXU_CASE_LINGUISTIC)) == 0) return conversion.simple(flags);
  return conversion.linguistic(flags);
}

boolean lxUseSimpleCasing(const lxhnd* handle, lxcollid collation, lxglo* glo) {
  if (!locale::text_traits(*handle).is_single_byte()) return 0;
  // These two collations stand for settings of the handle, so its own traits answer and no
  // collation is resolved.
  if (collation == LX_COLL_USING_NLS_SORT || collation == LX_COLL_USING_NLS_COMP) {
    return locale::text_traits(*handle).compares_bytes();
  }
  if (collation == LX_COLL_BINARY) return 1;
  const lxcollid resolved = lxpGetInternalCollationID(handle, collation, glo);
  if (resolved == LX_COLL_UNUSABLE) return 0;
  const lxsortobj* sort = locale::sort_in_slot(resolved & LX_COLL_SORT_MASK, *glo);
  // Simple casing will do if the slot holds no sort, or one without special handling. A collation
  // that could not be resolved has already been answered with 0.
  return sort == nullptr || (sort->flags & locale::kSortSpecialHandling) == 0;
}
