/*
 * Turns the collation rules in CLDR's XML files into changes to a Table. read_rules() picks one
 * rule text, and RuleReader goes through it from left to right, removing from rest_ what it has
 * read. A reset puts position_ at a place in the order; each relation then moves it a step and in
 * general maps a text there, so the rules must be applied in the order they are written. An import
 * applies another rule text to the same table before the reader goes on.
 */
#include "sorts/rules.h"

#include <libxml/parser.h>
#include <libxml/xpath.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <mutex>
#include <span>
#include <utility>

#include "support/failure.h"
#include "support/files.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

// Where there is a short variant it is taken: the long ones have more ideographs than there are
// weights.
std::u32string read_rules(const std::string& locale, std::span<const std::string_view> types) {
  // Sorts are built on several threads, and libxml2 wants its global state set up once before they
  // parse.
  static std::once_flag started;
  std::call_once(started, xmlInitParser);
  const std::string path = std::string(kCldrFolder) + "collation/" + locale + ".xml";
  // The document must outlive the context and the results below; as it is declared first, it is
  // freed last. XML_PARSE_NONET keeps the parser from fetching anything over the network.
  const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> document(
      xmlReadFile(path.c_str(), nullptr, XML_PARSE_NONET), xmlFreeDoc);
  if (!document) fail("cannot read " + path);
  const std::unique_ptr<xmlXPathContext, decltype(&xmlXPathFreeContext)> context(
      xmlXPathNewContext(document.get()), xmlXPathFreeContext);
  // The types are alternatives in order of preference: the first with any rules wins, and the
  // others are not read.
  for (const std::string_view type : types) {
    for (const char* variant : {"@alt='short'", "not(@alt)"}) {
      // string() gives the text of the first node found, or an empty text if there is none, so a
      // missing variant needs no case of its own.
      const std::string query =
          "string(//collation[@type='" + std::string(type) + "' and " + variant + "]/cr)";
      const std::unique_ptr<xmlXPathObject, decltype(&xmlXPathFreeObject)> found(
          xmlXPathEval(BAD_CAST query.c_str(), context.get()), xmlXPathFreeObject);
      const std::string_view rules = reinterpret_cast<const char*>(found->stringval);
      if (!rules.empty()) return code_points(to_utf16(rules));
    }
  }
  fail(path + " has no rules of the type " + std::string(types.front()));
}

// "ac-e" is "acde".
std::u32string expand_ranges(std::u32string_view list) {
  std::u32string all;
  for (size_t at = 0; at < list.size(); ++at) {
    // A hyphen at the start or the end has no range to span and stands for itself.
    if (list[at] != '-' || all.empty() || at + 1 == list.size()) {
      all += list[at];
      continue;
    }
    // Starts from the character already added: for "c-e", `all` ends in c, and d and e are
    // appended.
    for (++at; all.back() < list[at];) all += all.back() + 1;
  }
  return all;
}

// CLDR's root has the ideographs by radical and stroke, which allkeys_CLDR.txt cannot express. Its
// other file lists them as "[radical 1=⼀一:一丁-丆]". Those of the basic plane fit in the weights.
void order_by_radicals(Table& table) {
  // One position runs through all lines, so each ideograph is one primary step above the one
  // before it, across radicals too.
  Elements position = {{table.root().last_regular, kCommonSecondary, kCommonTertiary}};
  const std::string content = read_file(std::string(kCldrFolder) + "uca/FractionalUCA_SHORT.txt");
  for (std::string_view line : split(content, '\n')) {
    if (!line.starts_with("[radical ") || line.find(':') == std::string_view::npos) continue;
    // Both searches see the whole line. Cutting off the end first leaves the place of the colon as
    // it was.
    line = line.substr(0, line.rfind(']')).substr(line.rfind(':') + 1);
    for (const char32_t ideograph : expand_ranges(code_points(to_utf16(line)))) {
      // Skipped before the step, so that it uses up no weight.
      if (ideograph > 0xFFFF) continue;
      table.step_after(position, kPrimaryStrength);
      table.map({&ideograph, 1}, position);
    }
  }
}

class RuleReader {
 public:
  RuleReader(std::u32string_view rules, Table& table) : rest_(rules), table_(table) {}

  void read() {
    // Blanks and comments go first, so that a text that ends in them ends the loop and is not
    // taken for a relation.
    while (skip_blanks(), !rest_.empty()) {
      if (rest_[0] == '[') {
        read_setting(read_bracket());
      } else if (take('&')) {
        read_reset();
      } else {
        read_relation();
      }
    }
  }

 private:
  void skip_blanks() {
    while (!rest_.empty() && (rest_[0] == '#' || is_blank(rest_[0]))) {
      // A comment goes up to its line break, which the next round removes as a blank; without one,
      // the rest of the text goes.
      rest_.remove_prefix(rest_[0] == '#' ? std::min(rest_.find('\n'), rest_.size()) : 1);
    }
  }
  static bool is_blank(char32_t c) {
    return u_hasBinaryProperty(static_cast<UChar32>(c), UCHAR_PATTERN_WHITE_SPACE);
  }

  // Blanks before the sign are gone even if the answer is false.
  bool take(char32_t wanted) {
    skip_blanks();
    if (!rest_.starts_with(wanted)) return false;
    rest_.remove_prefix(1);
    return true;
  }

  char32_t take_character() {
    const size_t digits = rest_.starts_with(U"\\u") ? 4 : rest_.starts_with(U"\\U") ? 8 : 0;
    const std::u32string_view taken = rest_.substr(0, rest_[0] == '\\' ? 2 + digits : 1);
    rest_.remove_prefix(taken.size());
    return digits == 0 ? taken.back()
                       : parse_number(std::string(taken.begin() + 2, taken.end()), 16);
  }

  std::u32string read_text() {
    skip_blanks();
    std::u32string text;
    for (bool quoted = false; !rest_.empty();) {
      // A single quote opens or closes a quotation, in which blanks and signs of the syntax are
      // plain text. Two in a row are an apostrophe, within a quotation or outside: one is dropped
      // below, and the other is taken as a character.
      if (rest_[0] == '\'' && !rest_.starts_with(U"''")) {
        quoted = !quoted;
        rest_.remove_prefix(1);
        continue;
      }
      if (!quoted && (is_blank(rest_[0]) ||
                      std::u32string_view(U"&<=|/[#").find(rest_[0]) != std::u32string_view::npos))
        break;
      if (rest_[0] == '\'') rest_.remove_prefix(1);
      text += take_character();
    }
    if (text.empty()) fail("a rule lacks its text");
    return text;
  }

  // What is within brackets. Only the ASCII of it is ever needed.
  std::string read_bracket() {
    // The opening bracket is read as part of the text, so that the depth starts at 1, and is cut
    // off at the end. Inner brackets stay. The caller has made sure that a bracket comes next.
    std::string text;
    for (int depth = 0; !rest_.empty();) {
      const char32_t c = take_character();
      depth += (c == '[') - (c == ']');
      if (depth == 0) return text.substr(1);
      text += c < 0x80 ? static_cast<char>(c) : '?';
    }
    fail("a bracket is not closed");
  }

  void read_setting(const std::string& setting) {
    const std::vector<std::string_view> words = split(setting, ' ');
    if (words.at(0) == "import") {
      constexpr std::string_view kType = "-u-co-";
      // "de-u-co-phonebk" is split into "de" and "phonebk"; without the mark, the whole word is
      // the locale and the type is "standard".
      const size_t mark = words.at(1).find(kType);
      const std::string locale(words[1].substr(0, mark));
      const std::string type(mark == std::string_view::npos ? "standard"
                                                            : words[1].substr(mark + kType.size()));
      if (type == "private-unihan")
        return order_by_radicals(table_);  // its own rules are index marks
      // A reader of its own handles the import, so position_ here is unchanged, while later rules
      // build on what was imported.
      apply_rules(locale + ":" + type, table_);
    } else if (words[0] == "reorder") {
      // A later order replaces an earlier one, such as one that came with an import.
      table_.script_order.clear();
      for (const std::string_view script : std::span(words).subspan(1)) {
        table_.script_order.push_back(
            u_getPropertyValueEnum(UCHAR_SCRIPT, std::string(script).c_str()));
      }
    } else if (setting == "backwards 2") {
      table_.backwards = true;
    } else if (setting == "caseFirst upper") {
      table_.upper_first = true;
    } else if (words[0] != "optimize" && words[0] != "normalization" && words[0] != "strength" &&
               words[0] != "alternate") {
      // The four words named above are accepted without effect. Anything else stops the work, so
      // that no setting is lost unnoticed.
      fail("an unknown setting: " + setting);
    }
  }

  void read_reset() {
    skip_blanks();
    const std::string option = rest_.starts_with('[') ? read_bracket() : "";
    if (option == "last regular") {
      position_ = {{table_.root().last_regular, kCommonSecondary, kCommonTertiary}};
    } else if (option == "last primary ignorable") {
      // A primary of 0 with the greatest accent of the root: what follows is sorted as further
      // accents.
      position_ = {{0, table_.root().last_accent, kCommonTertiary}};
    } else {
      position_ = table_.elements_of(read_text());
      if (option.empty()) return;
      if (!option.starts_with("before ")) fail("an unknown position: " + option);
      // "[before 1]" asks for a place ahead of the text that differs at the first level, so the
      // number serves as the strength.
      table_.step_before(position_, static_cast<Strength>(parse_number(split(option, ' ').at(1))));
    }
  }

  // A fourth-level difference is left to the parameter for hiragana.
  void read_relation() {
    // "<", "<<" and "<<<" give the strengths 1 to 3; "=" and "<<<<" both count as identical.
    unsigned signs = 0;
    while (take('<')) ++signs;
    if (signs == 0 && !take('=')) fail("a rule is not understood");
    const Strength strength =
        signs == 0 || signs > kTertiaryStrength ? kIdentical : static_cast<Strength>(signs);
    if (take('*')) {
      // "<*abc" does the same as "<a<b<c": each character has its own step.
      for (const char32_t c : expand_ranges(read_text())) {
        table_.step_after(position_, strength);
        table_.map({&c, 1}, position_);
      }
      return;
    }
    std::u32string text = read_text();
    // In "a|b" the text read first turns out to be what comes before, so it is moved out as the
    // second is read in its place.
    const std::u32string before = take('|') ? composed(std::exchange(text, read_text())) : U"";
    table_.step_after(position_, strength);
    // The expansion after "/" is added to a copy. The next relation goes on from position_ without
    // it.
    Elements elements = position_;
    if (take('/')) std::ranges::copy(table_.elements_of(read_text()), std::back_inserter(elements));
    // What begins with this noncharacter is a heading for indexes, and no text.
    if (text.starts_with(U'\uFDD0')) return;
    if (before.empty()) return table_.map(text, elements);
    // The library looks at one character before one mark.
    if (before.size() == 1 && composed(text).size() == 1)
      table_.map_in_context(before[0], composed(text)[0], elements);
  }

  // A view: the rules must outlive the reader.
  std::u32string_view rest_;
  Table& table_;
  // The elements of the last reset or relation, from which the next step is taken.
  Elements position_;
};

}  // namespace

void apply_rules(const std::string& name, Table& table) {
  // The first part is the locale, and those after it are types to be tried in turn. The parts are
  // views into `name`.
  std::vector<std::string_view> parts = split(name, ':');
  if (parts.size() == 1) parts.emplace_back("standard");
  const std::u32string rules = read_rules(std::string(parts.at(0)), std::span(parts).subspan(1));
  concerning(name, [&] { RuleReader(rules, table).read(); });
}

}  // namespace tessel::datagen
