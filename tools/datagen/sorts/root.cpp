// The two root orders, read from files in the format of Unicode's allkeys.txt.
#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include "locale/format/uca_sort.h"
#include "sorts/table.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

constexpr bool is_capital(uint32_t tertiary) {
  return (tertiary >= 0x08 && tertiary <= 0x0C) || tertiary == 0x1D;
}

// "[.2075.0020.0002][*0100.0020.0002]"; a star marks a variable element.
Elements parse_elements(std::string_view text, Root& root) {
  Elements elements;
  for (const std::string_view field : split(text, '[')) {
    // Split at the bracket, a field is ".2075.0020.0002]": the mark at 0, then four hexadecimal
    // digits each at 1, 6 and 11.
    const uint32_t primary = parse_number(field.substr(1, 4), 16);
    const uint32_t secondary = parse_number(field.substr(6, 4), 16);
    const uint32_t tertiary = parse_number(field.substr(11, 4), 16);
    // The limit is exclusive, hence the 1 added: a starred 0100 moves it to the weight of 0101,
    // and 0100 itself compares as less.
    if (field[0] == '*') root.variable_top = std::max(root.variable_top, root_weight(primary + 1));
    // A primary without a secondary continues the element before it and fills the lower half of
    // that primary, so two fields become one element. A field of zeros adds nothing, which leaves
    // an ignored character with no elements.
    if (primary != 0 && secondary == 0) {
      elements.back().primary |= root_weight(primary) >> 16;
    } else if (secondary != 0 || tertiary != 0) {
      elements.push_back({root_weight(primary), root_weight(secondary), root_weight(tertiary),
                          is_capital(tertiary) ? Case::kUpper : Case::kLower});
    }
  }
  return elements;
}

// The scripts begin with Latin. What lies between two letters of a script goes with them.
void find_landmarks(Root& root) {
  // Throws if "a" has no mapping. Lower primaries, such as those of punctuation and digits, belong
  // to no script here.
  const Weight first_letter = root.mappings.at(U"a").front().primary;
  std::map<Weight, int> scripts;
  for (const auto& [text, elements] : root.mappings) {
    if (elements.size() != 1) continue;
    const Element& element = elements.front();
    if (element.primary == 0) root.last_accent = std::max(root.last_accent, element.secondary);
    if (element.primary < first_letter ||
        whole_part(element.primary) >= locale::kFirstImplicitPrimary)
      continue;
    root.last_regular = std::max(root.last_regular, element.primary);
    UErrorCode status = U_ZERO_ERROR;
    const UScriptCode script = uscript_getScript(static_cast<UChar32>(text[0]), &status);
    // The comparison leaves out the common and inherited scripts. Hiragana counts as Katakana,
    // because the two share primaries and would otherwise split into many short groups.
    if (script > USCRIPT_INHERITED)
      scripts.emplace(element.primary, script == USCRIPT_HIRAGANA ? USCRIPT_KATAKANA : script);
  }
  // Keeps just the start of each run of one script: primaries 10 and 11 in Latin and 12 in Greek
  // give 10 for Latin and 12 for Greek.
  for (const auto& [primary, script] : scripts) {
    if (root.scripts.empty() || root.scripts.rbegin()->second != script)
      root.scripts[primary] = script;
  }
  // Ideographs that a tailoring orders go here.
  root.last_regular += root_weight(1);
  // One step above the greatest regular weight, so this group follows the others found here.
  root.scripts[root.last_regular] = USCRIPT_HAN;
}

// Reads the file line by line, and looks for the landmarks once the mappings are complete. The
// version goes into the source text as it is, and without its dots into version_digits, to be
// compared with the names of sorts.
Root read_root(const std::string& path, const std::string& name) {
  constexpr std::string_view kVersion = "@version ";
  Root root;
  const std::string content = read_file(path);
  for (const std::string_view line : split(content, '\n')) {
    if (line.starts_with(kVersion)) {
      root.source = name + " " + std::string(line.substr(kVersion.size()));
      for (const std::string_view part : split(line.substr(kVersion.size()), '.'))
        root.version_digits += part;
    }
    if (line.starts_with('#') || line.starts_with('@')) continue;
    const std::vector<std::string_view> fields = split(line.substr(0, line.find('#')), ';');
    std::u32string text;
    for (const std::string_view number : split(fields.at(0), ' ')) text += parse_number(number, 16);
    const Elements elements = parse_elements(fields.at(1), root);
    // A composed character gets no mapping of its own, as its decomposed form has one. Its
    // elements are still parsed, so they count for variable_top.
    if (decomposed(text) == text) root.mappings[text] = elements;
  }
  find_landmarks(root);
  return root;
}

}  // namespace

// The file is read at the first call. Sorts are built on several threads, and the initialization
// of a local static lets one of them read while the others wait; after that the root is constant
// and shared.
const Root& Root::cldr() {
  static const Root root = read_root(std::string(kCldrFolder) + "uca/allkeys_CLDR.txt",
                                     cldr_files_version() + " root collation, UCA");
  return root;
}

const Root& Root::ducet() {
  static const Root root = read_root(std::string(kUnicodeFolder) + "allkeys.txt", "DUCET, UCA");
  return root;
}

}  // namespace tessel::datagen
