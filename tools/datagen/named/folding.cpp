// BINARY_AI and CASE_FOLDING (see locale/format/folding.h).
#include "locale/format/folding.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <array>
#include <map>

#include "base/utf16.h"
#include "charset/code_page.h"
#include "named/named.h"
#include "support/icu.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

constexpr size_t kPageSize = 256;
constexpr size_t kPairBlockSize = 1024;

// Collects foldings in 32-bit entries, two levels deep by UTF-16 unit. An entry holds the one unit
// that replaces its own, a flagged index into sequences_ or, for a high surrogate, a flagged index
// into pairs_. An entry of 0 was not added, as the unit folds to itself.
class FoldingWriter {
 public:
  void add(char32_t c, const std::u32string& replacement) {
    if (c >= kFirstSupplementary) {
      if (replacement.size() != 1) fail("a supplementary character folds to a sequence");
      add_pair(c, replacement[0]);
    } else if (replacement.size() == 1) {
      entry(c) = fit<uint16_t>(uint32_t{replacement[0]}, "the folding of a unit");
    } else {
      if (replacement.size() > locale::kLongestFolding) fail("a folding is too long");
      entry(c) = locale::kFoldToSequence | fit<uint16_t>(sequences_.size(), "a sequence's index");
      // The index points at the length, and the units follow it. If ß comes first, its folding to
      // ss adds 2, s, s at index 0, and the next sequence gets index 3.
      sequences_.push_back(replacement.size());
      for (const uint32_t part : replacement) sequences_.push_back(fit<uint16_t>(part, "a unit"));
    }
  }

  NamedContent finish(size_t page_area) const {
    NamedContent content{.sources = unicode_version()};
    content.items[locale::kFoldingHeadItem].add_all(
        std::array<uint32_t, locale::kFoldingHeadWords>{});
    Image& index = content.items[locale::kFoldingIndexItem];
    index.add_all(first_level_);
    // The pages begin at byte page_area. The subtraction is unsigned, so page_area must not be
    // less than the 1024 bytes of the first level.
    index.add_zeros(page_area - index.size());
    index.add_all(pages_);
    content.items[locale::kFoldingSequenceItem].add_all(sequences_);
    content.items[locale::kFoldingPairItem].add_all(pairs_);
    return content;
  }

 private:
  // Returns a unit's entry and makes its page on first use. Offsets count bytes from the start of
  // pages_: the first page is at 4, after the dummy word, and the second at 4 + 1024 = 1028. The
  // reference lasts only until another call adds a page.
  uint32_t& entry(uint16_t unit) {
    uint32_t& page = first_level_[unit >> 8];
    if (page == 0) {
      page = pages_.size() * sizeof(uint32_t);
      pages_.resize(pages_.size() + kPageSize);
    }
    return pages_[page / sizeof(uint32_t) + (unit & 0xFF)];
  }

  void add_pair(char32_t c, char32_t replacement) {
    uint32_t& block = entry(high_surrogate(c));
    if (block == 0) {
      // The flag also keeps the first block, whose index is 0, from looking like an absent one. As
      // the index has 16 bits, at most 64 blocks fit.
      block = locale::kFoldByPair | fit<uint16_t>(pairs_.size(), "the index of a block of pairs");
      pairs_.resize(pairs_.size() + kPairBlockSize);
    }
    // 0x10000 is a multiple of 1024, so the remainder is the low surrogate's place: U+10400 has 0,
    // as its low surrogate 0xDC00 is the first.
    pairs_[(block & 0xFFFF) + c % kPairBlockSize] = pack_code_point(replacement);
  }

  std::array<uint32_t, kPageSize> first_level_{};
  std::vector<uint32_t> pages_ = {0};  // no page can start at offset 0, which means none
  std::vector<uint32_t> sequences_;
  std::vector<uint32_t> pairs_;
};

template <typename Fold>
NamedContent build_folding(size_t page_area, Fold fold) {
  FoldingWriter writer;
  for (const char32_t c : assigned_code_points()) {
    const std::u32string replacement = fold(c);
    if (replacement.size() != 1 || replacement[0] != c) writer.add(c, replacement);
  }
  return writer.finish(page_area);
}

// Not the vowel signs and viramas of the Indic scripts, without which a letter is another letter.
bool is_accent(char32_t c) {
  constexpr uint8_t kViramaClass = 9;
  const uint8_t combining_class = u_getCombiningClass(c);
  return combining_class != 0 && combining_class != kViramaClass &&
         u_hasBinaryProperty(c, UCHAR_DIACRITIC);
}

// Cuts a letter down to the first part of its full decomposition, provided that each later part is
// an accent: ǖ becomes u. A Hangul syllable stays whole, since its later jamo have combining class
// 0.
char32_t without_accents(char32_t c) {
  static const UNormalizer2* const decomposer = icu_call(unorm2_getNFDInstance);
  if (!u_isalpha(c)) return c;
  const std::u32string parts = code_points(icu_text(unorm2_getDecomposition, decomposer, c));
  if (parts.size() < 2) return c;
  for (const char32_t mark : parts.substr(1)) {
    if (!is_accent(mark)) return c;
  }
  return parts[0];
}

std::u32string base_letters_of(char32_t c) {
  // The small letters that Unicode does not decompose, though readers see others in them.
  static const std::map<char32_t, std::u32string> kFused = {
      {U'ß', U"ss"}, {U'æ', U"ae"}, {U'ð', U"d"},  {U'ø', U"o"}, {U'đ', U"d"},
      {U'ħ', U"h"},  {U'ı', U"i"},  {U'ĳ', U"ij"}, {U'ŀ', U"l"}, {U'ł', U"l"},
      {U'œ', U"oe"}, {U'ŧ', U"t"},  {U'ſ', U"s"},  {U'ς', U"σ"}};
  // Accents go first, then case, then fused letters, since the map's keys are small and bare: Ǽ
  // becomes Æ, æ and then ae.
  const char32_t base = u_tolower(without_accents(c));
  const auto fused = kFused.find(base);
  return fused == kFused.end() ? std::u32string(1, base) : fused->second;
}

std::u32string full_case_folding(char32_t c) {
  // This also returns U+0000 before the call below, where a length of -1 makes the text end at the
  // first zero unit.
  if (!u_hasBinaryProperty(c, UCHAR_CASED)) return {c};
  const std::u16string units = to_utf16(c);
  return code_points(icu_text([&](UChar* out, int32_t room, UErrorCode* status) {
    return u_strFoldCase(out, room, units.c_str(), -1, U_FOLD_CASE_DEFAULT, status);
  }));
}

}  // namespace

NamedContent base_letters(const NamedRequest& /*request*/) {
  return build_folding(locale::kBaseLettersPageArea, base_letters_of);
}

NamedContent case_folding(const NamedRequest& /*request*/) {
  return build_folding(locale::kCaseFoldingPageArea, full_case_folding);
}

}  // namespace tessel::datagen
