// What conversion writes for a character that a set lacks but can come close to.
#include <unicode/unorm2.h>

#include <algorithm>

#include "charset/draft.h"
#include "support/icu.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using Pairs = std::vector<locale::CodePair>;

// The first of a line that the set has, for each that it lacks.
void add_signs(const Row& line, const CodePage& page, Pairs& pairs) {
  std::vector<char32_t> variants;
  for (const std::string& sign : line.list(0)) variants.push_back(parse_number(sign, 16));
  const auto has = [&](char32_t sign) { return page.code_of(sign) != CodePage::kNoCode; };
  const auto first = std::ranges::find_if(variants, has);
  if (first == variants.end()) return;
  for (const char32_t sign : variants) {
    if (!has(sign)) pairs.push_back({sign, page.code_of(*first)});
  }
}

std::u16string normalised(const UNormalizer2* form, std::u16string_view text) {
  return icu_text(unorm2_normalize, form, text.data(), static_cast<int32_t>(text.size()));
}

// A letter and a combining mark that together are the same as `letter`, as two bytes; or 0.
uint32_t code_with_mark(char32_t letter, const CodePage& page) {
  const UNormalizer2* composer = icu_call(unorm2_getNFCInstance);
  const std::u16string whole = to_utf16(letter);
  const std::u16string parts = normalised(icu_call(unorm2_getNFDInstance), whole);
  for (size_t mark = parts.size(); mark-- > 1;) {
    const std::u16string base =
        normalised(composer, parts.substr(0, mark) + parts.substr(mark + 1));
    if (base.size() != 1 || page.code_of(base[0]) == CodePage::kNoCode ||
        page.code_of(parts[mark]) == CodePage::kNoCode) {
      continue;
    }
    if (normalised(composer, base + parts[mark]) != normalised(composer, whole)) continue;
    return page.code_of(base[0]) << 8 | page.code_of(parts[mark]);
  }
  return 0;
}

void add_letters(const CodePage& page, Pairs& pairs) {
  for (const char32_t c : assigned_code_points()) {
    if (c >= kFirstSupplementary) break;
    if (page.code_of(c) != CodePage::kNoCode) continue;
    if (const uint32_t code = code_with_mark(c, page); code != 0) pairs.push_back({c, code});
  }
}

}  // namespace

void add_substitutes(CharsetDraft& draft, const Catalogue& catalogue) {
  // These have every character.
  if (draft.is_unicode() || draft.entry.id == LX_CHARSET_GB18030) return;
  Pairs pairs;
  if (draft.page.max_width() == 1) {
    add_letters(draft.page, pairs);
  } else {
    for (const Row& line : catalogue.rows("sign_variants.txt")) {
      add_signs(line, draft.page, pairs);
    }
  }
  draft.set_pairs(locale::kSubstitutesItem, pairs);
}

}  // namespace tessel::datagen
