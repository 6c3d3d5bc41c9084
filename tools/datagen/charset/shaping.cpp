// The joining classes, contextual forms and ligatures of a set for Arabic in visual order. They
// follow from Unicode's presentation forms: each decomposes to its letters and says which form it
// is.
#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include "charset/draft.h"
#include "support/icu.h"

namespace tessel::datagen {
namespace {

using locale::kByteValues;

constexpr char16_t kTatweel = 0x0640;

struct Shaping {
  std::array<uint16_t, kByteValues> classes{};
  locale::FormTables tables{};
  std::vector<locale::Ligature> ligatures;
};

std::optional<locale::LetterForm> form_of(char32_t c) {
  switch (u_getIntPropertyValue(c, UCHAR_DECOMPOSITION_TYPE)) {
    case U_DT_INITIAL: return locale::kInitialForm;
    case U_DT_MEDIAL: return locale::kMedialForm;
    case U_DT_FINAL: return locale::kFinalForm;
    case U_DT_ISOLATED: return locale::kIsolatedForm;
    default: return std::nullopt;
  }
}

// The letters of a presentation form. A mark's form is written over a blank or a tatweel.
std::u16string letters_of(char32_t form) {
  std::u16string letters =
      icu_text(unorm2_getRawDecomposition, icu_call(unorm2_getNFKCInstance), form);
  if (letters.starts_with(u' ') || letters.starts_with(kTatweel)) letters.erase(0, 1);
  return letters;
}

uint16_t joining_class(char32_t c) {
  switch (u_getIntPropertyValue(c, UCHAR_JOINING_TYPE)) {
    case U_JT_DUAL_JOINING:
    case U_JT_JOIN_CAUSING: return locale::kShapingLetter | locale::kShapingJoinsNext;
    case U_JT_RIGHT_JOINING: return locale::kShapingLetter;
    case U_JT_TRANSPARENT:
      return u_charType(c) == U_NON_SPACING_MARK ? locale::kShapingTransparent : 0;
    default: return 0;
  }
}

void add_forms(const CodePage& page, Shaping& shaping) {
  auto& forms = shaping.tables.forms;
  for (unsigned byte = 0; byte < kByteValues; ++byte) {
    for (auto& table : forms) table[byte] = byte;
    const char32_t c = page.code_point_of(byte);
    const uint32_t mirror = page.code_of(u_charMirror(c));
    if (mirror != CodePage::kNoCode) forms[locale::kInitialForm][byte] = mirror;
    shaping.classes[byte] = joining_class(c);
  }
  for (const Mapping& mapping : page.by_code) {
    const auto form = form_of(mapping.code_point);
    if (!form) continue;
    const std::u16string letters = letters_of(mapping.code_point);
    const uint32_t letter = letters.size() == 1 ? page.code_of(letters[0]) : CodePage::kNoCode;
    if (letter != CodePage::kNoCode) forms[*form][letter] = mapping.code;
  }
  // A set with few forms lets one stand for another: the initial for the medial, or, of a letter
  // that never joins the next, the final.
  for (unsigned byte = 0; byte < kByteValues; ++byte) {
    const uint16_t joining = shaping.classes[byte];
    if ((joining & locale::kShapingLetter) == 0 || forms[locale::kMedialForm][byte] != byte)
      continue;
    const bool joins_next = (joining & locale::kShapingJoinsNext) != 0;
    forms[locale::kMedialForm][byte] =
        forms[joins_next ? locale::kInitialForm : locale::kFinalForm][byte];
  }
}

// Ligatures are composed after shaping, so their components are contextual forms.
void add_ligatures(const CodePage& page, Shaping& shaping) {
  const auto& forms = shaping.tables.forms;
  for (const Mapping& mapping : page.by_code) {
    const auto form = form_of(mapping.code_point);
    const std::u16string letters = form ? letters_of(mapping.code_point) : u"";
    if (letters.size() != 2) continue;
    const std::string bytes = page.encode(std::u32string(letters.begin(), letters.end()));
    const auto first_form = form == locale::kFinalForm ? locale::kMedialForm : locale::kInitialForm;
    const locale::Ligature ligature{static_cast<uint8_t>(mapping.code),
                                    forms[first_form][static_cast<uint8_t>(bytes[0])],
                                    forms[locale::kFinalForm][static_cast<uint8_t>(bytes[1])]};
    shaping.ligatures.push_back(ligature);
    shaping.classes[ligature.ligature] |= locale::kShapingLigature;
    shaping.classes[ligature.first] |= locale::kShapingLigatureComponent;
    shaping.classes[ligature.second] |= locale::kShapingLigatureComponent;
  }
}

}  // namespace

void add_shaping(CharsetDraft& draft) {
  Shaping shaping;
  if (draft.entry.option("shaping")) {
    add_forms(draft.page, shaping);
    add_ligatures(draft.page, shaping);
    draft.fixed.lxdcsfl |= locale::kCharsetFormTables | locale::kCharsetLigatures;
    draft.items[locale::kFormTablesItem].add_record(shaping.tables);
    draft.set_count(locale::kLigaturesItem, shaping.ligatures.size());
    for (const locale::Ligature& ligature : shaping.ligatures) {
      draft.items[locale::kLigaturesItem].add_record(ligature);
    }
  }
  // A handle points at the classes of its display set, whether that shapes or not.
  draft.fixed.lxdcsfl |= locale::kCharsetDisplay;
  draft.items[locale::kShapingClassItem].add_all(shaping.classes);
}

}  // namespace tessel::datagen
