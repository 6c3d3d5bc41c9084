// Random patterns and subjects, against PCRE2.
//
// The engines differ only about passes of a loop that match nothing. Here such a pass ends an
// interval even below its lower bound, and a group is not opened twice at one position; so with a
// loop whose body can be empty the spans may differ, and only the verdicts are compared. An anchor
// or a back-reference in such a body could change the verdict too, so none is put there.
#include <gtest/gtest.h>

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <memory>
#include <random>

#include "support/patterns.h"

namespace tessel::test {
namespace {

struct Piece {
  std::string text;
  bool can_be_empty = false;
  bool has_empty_loop = false;
  bool has_condition = false;  // an anchor or a back-reference
};

class Generator {
 public:
  Piece pattern() {
    groups_ = 0;
    closed_.clear();
    return alternation(2);
  }

  // The fewer different characters it has, the more ways lead through it.
  std::string subject(size_t most_characters) {
    constexpr const char* kCharacters[] = {"a", "a", "b", "c", "A", "é", "1"};
    const size_t variety = 1 + below(std::size(kCharacters));
    std::string text;
    for (size_t left = below(most_characters + 1); left > 0; --left)
      text += kCharacters[below(variety)];
    return text;
  }

  size_t below(size_t limit) { return random_() % limit; }

 private:
  std::string pick(std::initializer_list<const char*> choices) {
    return choices.begin()[below(choices.size())];
  }

  static void join(Piece& whole, const Piece& part) {
    whole.text += part.text;
    whole.has_empty_loop |= part.has_empty_loop;
    whole.has_condition |= part.has_condition;
  }

  Piece alternation(int depth) {
    Piece whole = sequence(depth);
    while (below(4) == 0) {
      const Piece next = sequence(depth);
      whole.text += '|';
      join(whole, next);
      whole.can_be_empty |= next.can_be_empty;
    }
    return whole;
  }

  Piece sequence(int depth) {
    Piece whole{"", true};
    for (size_t left = 1 + below(3); left > 0; --left) {
      const Piece next = quantified(atom(depth));
      join(whole, next);
      whole.can_be_empty &= next.can_be_empty;
    }
    return whole;
  }

  Piece atom(int depth) {
    const size_t kind = below(20);
    if (kind < 5 && depth > 0 && groups_ < 9) {
      const int number = ++groups_;
      Piece group = alternation(depth - 1);
      group.text = "(" + group.text + ")";
      if (!group.has_empty_loop) closed_.push_back({number, group.can_be_empty});
      return group;
    }
    if (kind == 5) return {pick({"^", "$", "\\A", "\\z"}), true, false, true};
    if (kind == 6 && !closed_.empty()) {
      const auto& [number, can_be_empty] = closed_[below(closed_.size())];
      return {"\\" + std::to_string(number), can_be_empty, false, true};
    }
    return {pick({"a", "a", "b", "c", "é", ".", "[ab]", "[^a]", "[b-é]", "\\d", "\\w"})};
  }

  Piece quantified(Piece piece) {
    if (below(2) == 0 || (piece.can_be_empty && piece.has_condition)) return piece;
    const std::string quantifier = pick({"*", "+", "?", "{2}", "{0,2}", "{1,2}", "{2,}", "{2,3}"});
    piece.text += quantifier + (below(4) == 0 ? "?" : "");
    piece.has_empty_loop |= piece.can_be_empty;
    piece.can_be_empty |= quantifier == "*" || quantifier == "?" || quantifier == "{0,2}";
    return piece;
  }

  std::mt19937 random_{15};
  int groups_ = 0;
  // The groups that may be referred to, and whether each can be empty.
  std::vector<std::pair<int, bool>> closed_;
};

class Reference {
 public:
  Reference(const std::string& pattern, bool ignore_case) {
    int error = 0;
    PCRE2_SIZE offset = 0;
    code_.reset(pcre2_compile(reinterpret_cast<PCRE2_SPTR>(pattern.data()), pattern.size(),
                              PCRE2_UTF | PCRE2_UCP | (ignore_case ? PCRE2_CASELESS : 0), &error,
                              &offset, nullptr));
    pcre2_set_match_limit(limits_.get(), 100'000);
  }

  // In the form of Pattern::find(), or "error" if it takes long.
  std::string find(const std::string& subject) const {
    const int count = pcre2_match(code_.get(), reinterpret_cast<PCRE2_SPTR>(subject.data()),
                                  subject.size(), 0, 0, data_.get(), limits_.get());
    if (count < 0) return count == PCRE2_ERROR_NOMATCH ? "none" : "error";
    const PCRE2_SIZE* ends = pcre2_get_ovector_pointer(data_.get());
    const auto text = [&](int group) {
      return subject.substr(ends[2 * group], ends[2 * group + 1] - ends[2 * group]);
    };
    std::string shown = subject.substr(0, ends[0]) + "<" + text(0) + ">" + subject.substr(ends[1]);
    for (int group = 1; group < count; ++group) {
      if (ends[2 * group] != PCRE2_UNSET) shown += " " + std::to_string(group) + "=" + text(group);
    }
    return shown;
  }

 private:
  std::unique_ptr<pcre2_code, decltype(&pcre2_code_free)> code_{nullptr, pcre2_code_free};
  std::unique_ptr<pcre2_match_data, decltype(&pcre2_match_data_free)> data_{
      pcre2_match_data_create(10, nullptr), pcre2_match_data_free};
  std::unique_ptr<pcre2_match_context, decltype(&pcre2_match_context_free)> limits_{
      pcre2_match_context_create(nullptr), pcre2_match_context_free};
};

TEST(Reference, AgreesOnRandomPatterns) {
  const Locale locale(".AL32UTF8");
  Generator generator;
  for (int round = 0; round < 20000; ++round) {
    const Piece piece = generator.pattern();
    const bool ignore_case = generator.below(4) == 0;
    Pattern ours(locale, piece.text, ignore_case ? "i" : "");
    if (ours.code() == LXREG_ERROR_TOO_COMPLEX) continue;
    ours.get()->interrupt = [](void*) -> sword { return 1; };
    const Reference reference(piece.text, ignore_case);
    for (int left = 8; left > 0; --left) {
      // In a long one, a search comes to remember which steps have failed.
      const std::string subject = generator.subject(left == 1 ? 200 : 8);
      const std::string expected = reference.find(subject);
      if (expected == "error") continue;
      const std::string found = ours.find(subject);
      if (found == std::to_string(LXREG_FAILED)) continue;  // it takes long
      if (piece.has_empty_loop && found != "none" && expected != "none") continue;
      ASSERT_EQ(found, expected) << piece.text << (ignore_case ? " (i) on " : " on ") << subject;
    }
  }
}

}  // namespace
}  // namespace tessel::test
