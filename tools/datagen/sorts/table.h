// A collation table: a root order and its tailoring, from which every kind of sort is derived.
//
// A weight here is a fixed-point number whose whole part is the root's weight, so that a tailoring
// can always put another between two. Each builder numbers those that it finds in use.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace tessel::datagen {

using Weight = uint64_t;

inline constexpr unsigned kFractionBits = 40;
constexpr Weight root_weight(uint64_t number) { return number << kFractionBits; }
constexpr uint16_t whole_part(Weight weight) { return weight >> kFractionBits; }

inline constexpr Weight kCommonSecondary = root_weight(0x20);
inline constexpr Weight kCommonTertiary = root_weight(0x2);

enum class Case : uint8_t { kUpper, kMixed, kLower };

// The two halves of an implicit weight are one element, with the second in its fraction.
struct Element {
  Weight primary = 0;
  Weight secondary = 0;
  Weight tertiary = 0;
  Case letter_case = Case::kLower;

  bool is_implicit() const { return whole_part(primary) >> 8 == 0xFB; }
  uint16_t implicit_trail() const { return (primary >> (kFractionBits - 16)) & 0xFFFF; }
  char32_t implicit_code_point() const {
    return (whole_part(primary) & 0x3FU) << 15 | (implicit_trail() & 0x7FFFU);
  }
  bool operator==(const Element&) const = default;
};

using Elements = std::vector<Element>;
using Mappings = std::map<std::u32string, Elements>;  // by decomposed text

std::u32string decomposed(std::u32string_view text);
std::u32string composed(std::u32string_view text);
Element implicit_element(char32_t code_point);

struct Root {
  static const Root& cldr();
  static const Root& ducet();

  Mappings mappings;
  std::string source;
  std::string version_digits;  // "1400"
  Weight variable_top = 0;     // exclusive
  Weight last_regular = 0;
  Weight last_accent = 0;
  std::map<Weight, int> scripts;  // the first primary of each run of one UScriptCode
};

enum Strength : uint8_t { kPrimaryStrength = 1, kSecondaryStrength, kTertiaryStrength, kIdentical };

class Table {
 public:
  explicit Table(const Root& root) : root_(root) {}

  const Root& root() const { return root_; }
  const Mappings& tailored() const { return tailored_; }
  // By the mark, and then by the character before it. Both are composed.
  using Contexts = std::map<char32_t, std::map<char32_t, Elements>>;
  const Contexts& contexts() const { return contexts_; }
  Mappings all_mappings() const;

  // By the Unicode Collation Algorithm, without regard to contexts.
  Elements elements_of(std::u32string_view text) const;

  // What primaries are sorted by, with the scripts in their order. Those of a negative group have
  // not moved.
  std::pair<int, Weight> place_of(Weight primary) const;
  // What the tertiaries of one primary and secondary are sorted by.
  std::pair<Case, Weight> tertiary_place_of(const Element& element) const {
    return {upper_first ? element.letter_case : Case::kLower, element.tertiary};
  }

  // Gives each Hangul syllable one element instead of those of its jamo.
  void weigh_syllables_whole();

  // These change the last element that counts at `strength`: to one just before it, from which to
  // go on; and to a new one just after it.
  void step_before(Elements& position, Strength strength);
  void step_after(Elements& position, Strength strength);

  void map(std::u32string_view text, Elements elements);
  void map_in_context(char32_t before, char32_t mark, Elements elements);

  std::vector<int> script_order;
  bool backwards = false;
  bool upper_first = false;

 private:
  std::u32string spelling_of(std::u32string_view text) const;
  const Elements* find(const std::u32string& text) const;
  std::pair<Weight&, std::set<Weight>&> weight_at(Elements& position, Strength strength);

  const Root& root_;
  Mappings tailored_;
  Contexts contexts_;
  size_t longest_ = 3;  // the root's longest contraction
  bool whole_syllables_ = false;
  // The weights that have been added, by the higher weights of their element.
  std::map<std::tuple<Strength, Weight, Weight>, std::set<Weight>> added_;
};

// The weights that a sort uses, in order.
struct Census {
  explicit Census(const Table& its_table) : table(its_table) {}
  void add(const Elements& elements);

  const Table& table;
  std::set<std::pair<int, Weight>> primaries;      // by place_of(), without the implicit ones
  std::map<Weight, std::set<Weight>> secondaries;  // by primary; under 0 are the accents
  std::map<std::pair<Weight, Weight>, std::set<std::pair<Case, Weight>>> tertiaries;
};

}  // namespace tessel::datagen
