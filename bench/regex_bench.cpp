// Counting matches in real UTF-8 text, and testing short values, against PCRE2 without its JIT.
#include <algorithm>
#include <memory>
#include <stdexcept>

#include "support/growth.h"
#include "support/patterns.h"
#include "support/peer_pattern.h"
#include "support/real_text.h"

namespace tessel::bench {
namespace {

constexpr size_t kTextBytes = 32 * 1024;
constexpr size_t kValues = 1000;

// The defaults let most rows name just a language and a pattern. The settings reach only our side;
// the peer is given the pattern and the case flag.
struct Workload {
  const char* language;
  const char* pattern;
  bool ignore_case = false;
  const char* settings = ".AL32UTF8";  // of ours
};

// One pattern, compiled by both.
class Engines {
 public:
  // Members are initialised in the order of their declaration, and the pattern is compiled with
  // the locale, so locale_ must stay declared before ours_.
  explicit Engines(const Workload& workload)
      : locale_(workload.settings),
        ours_(locale_, workload.pattern, workload.ignore_case ? "i" : ""),
        peer_(workload.pattern, workload.ignore_case) {}

  size_t count(const std::string& text) {
    return lxkRegexpCount(ours_.get(), text.data(), text.size(), 1, locale_.handle(),
                          locale_.glo());
  }
  bool like(const std::string& text) {
    return lxkRegexpLike(ours_.get(), text.data(), text.size(), locale_.handle(), locale_.glo());
  }

  // Gives back only the length, and the caller takes 0 to mean no match. That holds while the
  // patterns used with it need at least one character.
  size_t substring_length(const std::string& text) {
    ub1* out = nullptr;
    return lxkRegexpSubstrNSub(ours_.get(), &out, 0, text.data(), text.size(), 1, 1, 0,
                               locale_.handle(), locale_.glo());
  }
  std::string encode(const std::string& text) const { return locale_.encode(text); }

  // For patterns that never match nothing.
  size_t peer_count(const std::string& text) {
    size_t matches = 0;
    // Each search starts where the last match ended. In "arrow arrow" the matches end at 5 and 11
    // and the third search fails, giving 2. An empty match would end where it began and the loop
    // would never finish.
    for (size_t at = 0; peer_.finds(text, at); at = peer_.match_end()) ++matches;
    return matches;
  }
  bool peer_like(const std::string& text) const { return peer_.finds(text); }

 private:
  const test::Locale locale_;
  test::Pattern ours_;
  const PeerPattern peer_;
};

std::string name_of(const char* operation, const Workload& workload) {
  return std::string(operation) + " " + workload.pattern +
         (workload.ignore_case ? " (i), " : ", ") + workload.language;
}

void compare_counts(const Workload& workload) {
  // Both closures share the one pair of compiled patterns, so compiling is not part of the times.
  const auto engines = std::make_shared<Engines>(workload);
  const std::string text = test::real_text(workload.language, kTextBytes);
  // Checked once before timing: a difference throws, so no row compares engines that give
  // different answers.
  if (engines->count(text) != engines->peer_count(text)) {
    throw std::logic_error(name_of("the engines differ on", workload));
  }
  compare(
      name_of("count", workload), "PCRE2", 1.0, [=] { return engines->count(text); },
      [=] { return engines->peer_count(text); });
}

void compare_likes_of(const std::string& name, const std::shared_ptr<Engines>& engines,
                      const std::vector<std::string>& values) {
  // Checked value by value, as equal totals could hide two differences that cancel out.
  for (const std::string& value : values) {
    if (engines->like(value) != engines->peer_like(value)) {
      throw std::logic_error("the engines differ on " + name);
    }
  }
  compare(
      name, "PCRE2", 1.0,
      [=] {
        // The count is returned, so each answer contributes to the result of the run.
        return std::ranges::count_if(values, [&](auto& value) { return engines->like(value); });
      },
      [=] {
        return std::ranges::count_if(values,
                                     [&](auto& value) { return engines->peer_like(value); });
      });
}

// On phrases as they come, of which few match, and on only those that do.
void compare_likes(const Workload& workload) {
  const auto engines = std::make_shared<Engines>(workload);
  std::vector<std::string> values = test::real_phrases(workload.language);
  const std::string name = name_of("like", workload);
  // Takes the first 1000 phrases, so the language must have at least that many.
  compare_likes_of(name, engines, {values.begin(), values.begin() + kValues});
  // Filters the whole list, not only the 1000 above, to find as many matching values as it can.
  // The peer decides, and the call below then checks that our side agrees.
  std::erase_if(values, [&](const std::string& value) { return !engines->peer_like(value); });
  // The smaller size is used because a plain resize to 1000 would pad a short list with empty
  // strings.
  values.resize(std::min(values.size(), kValues));
  compare_likes_of(name + ", values that match", engines, values);
}

// What a query does with each value of a column, under the settings that users bring.
void compare_settings(const Workload& workload, double like_target, double substring_target) {
  // Our side searches the values encoded for the settings, while the peer searches the same values
  // as UTF-8. Encoding is done beforehand and is not timed.
  const auto engines = std::make_shared<Engines>(workload);
  std::vector<std::string> values = test::real_phrases(workload.language);
  values.resize(kValues);
  std::vector<std::string> encoded;
  for (std::string& value : values) {
    // Appends the length in bytes, taken before the change, so "Haus" becomes "Haus 4". This gives
    // [0-9]+ something to find in each value, while the space keeps ^[A-Z]{2}[0-9]{6}$ from
    // matching any.
    value += " " + std::to_string(value.size());
    encoded.push_back(engines->encode(value));
  }
  // The peer does the plain test for both operations, so the target for substr also has to cover
  // the work of extracting the text.
  const auto compare_on_all = [&](const char* operation, double target, auto ours) {
    compare(
        name_of(operation, workload) + ", " + workload.settings, "PCRE2", target,
        [=] { return std::ranges::count_if(encoded, ours); },
        [=] {
          return std::ranges::count_if(values,
                                       [&](auto& value) { return engines->peer_like(value); });
        });
  };
  compare_on_all("like", like_target, [=](auto& value) { return engines->like(value); });
  compare_on_all("substr", substring_target,
                 [=](auto& value) { return engines->substring_length(value) != 0; });
}

// With an expression that is compiled for one text, which lacks what it needs.
void compare_first_searches() {
  const auto locale = std::make_shared<test::Locale>(".AL32UTF8");
  const std::string text = test::real_text("en", 1000);
  for (const char* pattern : {"(\\w+).*\\1;", "(\\w+ )+;"}) {
    compare(
        std::string("compile, and like ") + pattern, "PCRE2", 10.0,
        [=] {
          // Compiled inside the closure, and likewise for the peer, so each run pays for the
          // compilation as well as the one search.
          test::Pattern ours(*locale, pattern);
          return lxkRegexpLike(ours.get(), text.data(), text.size(), locale->handle(),
                               locale->glo());
        },
        [=] { return PeerPattern(pattern).finds(text); });
  }
}

// Patterns that have a great many ways through a text, and no match in it.
void compare_hostile_growths() {
  // Each pattern is paired with the unit that is repeated to make its subject. The units feed the
  // repeated groups, and what the pattern needs at its end is missing.
  constexpr std::pair<const char*, const char*> kCases[] = {
      {"^(\\w+ ?)+$", "a"},        {"^([a-z0-9]+[._-]?)+[@!][a-z]+$", "a"},
      {"(.*)(.*)(.*)[xy]", "a"},   {"a*a*a*a*[xy]", "a"},
      {"^((a|b){1,3}c?)+$", "ab"}, {"^((\\w+ ?){1,50};?){1,50}$", "ab "}};
  const auto locale = std::make_shared<test::Locale>(".AL32UTF8");
  for (const auto& [text, unit] : kCases) {
    const auto pattern = std::make_shared<test::Pattern>(*locale, text);
    compare_growth(std::string("count ") + text + " in 32,000 bytes", 8000, [=](size_t size) {
      // Built before the inner closure is returned, so its cost stays out of the search. Whole
      // units are added, so the size can be passed slightly: "ab " for 8000 gives 8001 bytes.
      std::string subject;
      while (subject.size() < size) subject += unit;
      // The final "!" is what defeats the patterns anchored at the end. Even the one that accepts
      // "!" wants letters after it.
      return [=, subject = subject + "!"] {
        return lxkRegexpCount(pattern->get(), subject.data(), subject.size(), 1, locale->handle(),
                              locale->glo());
      };
    });
  }
}

}  // namespace

void add_comparisons() {
  // Each pattern here must match at least one character, because peer_count() cannot step past an
  // empty match.
  constexpr Workload kTexts[] = {{"en", "arrow"},
                                 {"ru", "стрелка"},
                                 {"en", "arrow", true},
                                 {"ru", "стрелка", true},
                                 {"en", "[a-z]+ing"},
                                 {"ru", "[а-я]+ая"},
                                 {"fr", "\\w+"},
                                 {"ja", "[0-9]{1,3}"},
                                 {"en", "face|hand|heart|arrow|sign"},
                                 {"fr", "(flèche|main|signe) (de|vers)"},
                                 {"en", "(\\w+) (\\w+)"},
                                 {"en", "([a-z]{3,}) \\1"},
                                 {"de", "[A-Z][^ ]*ung"}};
  for (const Workload& workload : kTexts) compare_counts(workload);
  // These are only tested for a match, not counted, so the anchors apply to a whole phrase.
  constexpr Workload kShortValues[] = {
      {"en", "face"},       {"en", "^[a-z]+ [a-z]+$"}, {"fr", "(main|signe).*e$"},
      {"en", "face", true}, {"en", "^\\w{3,8}$"},      {"ru", "^[а-я]+ [а-я]+$"},
      {"ru", "лицо", true}};
  for (const Workload& workload : kShortValues) compare_likes(workload);
  for (const char* pattern : {"[0-9]+", "^[A-Z]{2}[0-9]{6}$", "\\w+@\\w+"}) {
    // The first three rows keep one character set and vary the language. The next three change the
    // set, so our side reads other bytes than the peer, and their targets are looser.
    compare_settings({"de", pattern, false, "GERMAN_GERMANY.AL32UTF8"}, 1.5, 2.5);
    compare_settings({"cs", pattern, false, "CZECH_CZECH REPUBLIC.AL32UTF8"}, 1.5, 2.5);
    compare_settings({"hu", pattern, false, "HUNGARIAN_HUNGARY.AL32UTF8"}, 1.5, 2.5);
    compare_settings({"en", pattern, false, "AMERICAN_AMERICA.AL16UTF16"}, 4, 4);
    compare_settings({"en", pattern, false, "AMERICAN_AMERICA.IBM930"}, 4, 4);
    compare_settings({"ja", pattern, false, "JAPANESE_JAPAN.IBM930"}, 4, 4);
  }
  // A literal in Japanese characters, where the patterns in the loop are written in ASCII alone.
  compare_settings({"ja", "矢印", false, "JAPANESE_JAPAN.IBM930"}, 4, 4);
  compare_first_searches();
  compare_hostile_growths();
}

}  // namespace tessel::bench
