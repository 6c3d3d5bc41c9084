// What a sort adds to case conversion: its base letters, and the special cases of its language.
#include <tesselcore/locale_tables.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>

#include "sorts/draft.h"

namespace tessel::datagen {
namespace {

using locale::kSortPageSize;

// All that have letters of two cases.
constexpr uint8_t kLetterPages[] = {0x00, 0x01, 0x02, 0x03, 0x04, 0x05, 0x10, 0x13, 0x1C, 0x1E,
                                    0x1F, 0x21, 0x24, 0x2C, 0x2D, 0xA6, 0xA7, 0xAB, 0xFF};

lxspecial special_row(char16_t code, std::u16string_view result) {
  lxspecial row{.code = code,
                .kind = LX_SPECIAL_IN_ANY_CONTEXT,
                .result_length = static_cast<uint8_t>(result.size())};
  // The copy is unchecked, so `result` must fit in row.result; BaseLetters::of() turns down longer
  // ones.
  std::ranges::copy(result, row.result);
  return row;
}

// `longest` is the field that tells callers how much a text may grow.
void add_rows(const std::vector<lxspecial>& rows, locale::SortItem item, locale::SortFlag flag,
              uint16_t& longest, SortDraft& draft) {
  for (const lxspecial& row : rows) {
    draft.items[item].add_record(row, &lxspecial::code, &lxspecial::context, &lxspecial::result);
    draft.fixed.flags |= flag;
    longest = std::max<uint16_t>(longest, row.result_length);
  }
  draft.fixed.counts[item] = rows.size();
}

// Finds the plainest letter for each primary weight. The constructor takes the small letters with
// just one primary weight and keeps the one with the fewest elements, then the lowest secondary
// and tertiary weights, so that a wins over à. of() then spells a character with the letters of
// its primary weights.
class BaseLetters {
 public:
  explicit BaseLetters(const Table& table) : table_(table) {
    std::map<Weight, std::tuple<size_t, Weight, Weight>> plainest;
    for (const uint8_t page : kLetterPages) {
      for (char32_t c = page << 8; c >> 8 == page; ++c) {
        const Elements elements = table.elements_of({&c, 1});
        // With one primary weight there is at least one element, so elements[0] below exists.
        if (!u_islower(static_cast<UChar32>(c)) || primaries_of(elements).size() != 1) continue;
        const std::tuple marks(elements.size(), elements[0].secondary, elements[0].tertiary);
        const auto [known, added] = plainest.emplace(elements[0].primary, marks);
        // A tie keeps the earlier letter, which has the lower code, as kLetterPages ascends.
        if (!added && known->second <= marks) continue;
        known->second = marks;
        letters_[elements[0].primary] = static_cast<char16_t>(c);
      }
    }
  }

  std::u16string of(char32_t c) const {
    const std::u16string lower = {static_cast<char16_t>(u_tolower(static_cast<UChar32>(c)))};
    std::u16string letters;
    // If the table weighs Æ as a and then e, this gives ae. One weight without a letter makes the
    // whole character fall back to its simple lower case, as does failing the conditions below.
    for (const Weight primary : primaries_of(table_.elements_of({&c, 1}))) {
      if (!letters_.contains(primary)) return lower;
      letters += letters_.at(primary);
    }
    const bool usable = u_isalpha(static_cast<UChar32>(c)) && !letters.empty() &&
                        letters.size() <= std::size(lxspecial{}.result);
    // The Western sets have the micro sign, but not the Greek letter that it weighs as.
    return usable && c != U'µ' ? letters : lower;
  }

 private:
  static std::vector<Weight> primaries_of(const Elements& elements) {
    std::vector<Weight> primaries;
    // Elements without a primary weight, such as those of accents, do not count as letters.
    for (const Element& element : elements) {
      if (element.primary != 0) primaries.push_back(element.primary);
    }
    return primaries;
  }

  const Table& table_;
  std::map<Weight, char16_t> letters_;
};

}  // namespace

void add_base_letters(const Table& table, SortDraft& draft) {
  const BaseLetters base_letters(table);
  std::map<uint8_t, std::array<uint16_t, kSortPageSize>> pages;
  std::vector<lxspecial> rows;
  for (const uint8_t page : kLetterPages) {
    for (char32_t c = page << 8; c >> 8 == page; ++c) {
      const std::u16string letters = base_letters.of(c);
      // A page has room for one unit, so a character with several base letters gets its simple
      // lower case here and a row of its own: for Æ, æ in the page and ae in the row.
      pages[page][c & 0xFF] = letters.size() == 1 ? letters[0] : u_tolower(static_cast<UChar32>(c));
      if (letters.size() > 1) rows.push_back(special_row(static_cast<char16_t>(c), letters));
    }
  }
  add_pages(pages, locale::kSortBaseLetterPagesItem, draft);
  Image& item = draft.items[locale::kSortBaseLetterPagesItem];
  // Fills the item up to a fixed size for each page; what add_pages() has written, directory
  // included, counts towards it and must not exceed it.
  item.add_zeros(pages.size() * locale::kSortBaseLetterPageBytes - item.size());
  add_rows(rows, locale::kSortSpecialBaseLettersItem, locale::kSortSpecialBaseLetters,
           draft.fixed.info_107, draft);
}

void add_special_case(const std::string& language, SortDraft& draft) {
  std::vector<lxspecial> upper;
  std::vector<lxspecial> lower;
  if (language == "german") {
    upper = {special_row(u'ß', u"SS")};
  } else if (language == "turkish") {
    const lxspecial with_dot_above = {u'I', 0x0307, {u'i'}, LX_SPECIAL_TAKES_CONTEXT, 1};
    upper = {special_row(u'i', u"İ"), special_row(u'ı', u"I")};
    lower = {with_dot_above, special_row(u'I', u"ı"), special_row(u'İ', u"i")};
  } else {
    fail("there are no special cases for " + language);
  }
  add_rows(upper, locale::kSortSpecialUpperCaseItem, locale::kSortSpecialUpperCase,
           draft.fixed.info_104, draft);
  // For German `lower` is empty, so its flag and length stay as they are and only the count of 0
  // is written.
  add_rows(lower, locale::kSortSpecialLowerCaseItem, locale::kSortSpecialLowerCase,
           draft.fixed.info_105, draft);
}

}  // namespace tessel::datagen
