/*
 * Checks that lxTransliteration gives the same output however its input and output are divided,
 * and that it reports why it stopped. make_object() lays out rules and a range of shifted
 * characters as one flat array of words, and kObject is the table that the tests share.
 * transliterated() carries the state and the unconsumed bytes from call to call until the text is
 * used up. The last test makes single calls instead, so that it can look at the reason for a stop.
 */
#include <gmock/gmock.h>
#include <tesselcore/transliteration.h>

#include <optional>

#include "support/exact_buffer.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

struct Rule {
  std::u32string keys, targets;
  // In kObject this is the zero-based index of the last rule with the same first key, or 0 for a
  // rule that shares it with no other: S, SH and SHCH are rules 2 to 4 and carry 4.
  ub4 group = 0;
  std::optional<ub4> kind;
};

std::vector<ub4> make_object(const std::vector<Rule>& rules, lxtrnrange range) {
  std::vector<ub4> nodes, keys, targets, kinds;
  const auto add_node = [&](ub4 group) {
    nodes.insert(nodes.end(), {ub4(keys.size()), ub4(targets.size()), ub4(kinds.size()), group});
  };
  for (const Rule& rule : rules) {
    add_node(rule.group);
    keys.insert(keys.end(), rule.keys.begin(), rule.keys.end());
    targets.insert(targets.end(), rule.targets.begin(), rule.targets.end());
    if (rule.kind) kinds.push_back(*rule.kind);
  }
  // The closing node holds the final sizes, so that a rule's lengths are the differences to the
  // next node: SH starts at key 3 and SHCH at key 5, which gives SH two keys.
  add_node(0);
  std::vector<ub4> object = {
      sizeof range, 0, sizeof range, range.first, range.last, range.offset, ub4(rules.size())};
  // Offsets count bytes, while size() counts words. The loops below must go through the parts in
  // the same order, or the offsets point into the wrong part.
  ub4 offset = sizeof(lxtrntree);
  for (const auto* part : {&nodes, &keys, &targets, &kinds}) {
    object.push_back(std::exchange(offset, offset + part->size() * sizeof(ub4)));
  }
  for (const auto* part : {&nodes, &keys, &targets, &kinds}) {
    object.insert(object.end(), part->begin(), part->end());
  }
  return object;
}

// Capitals for small Cyrillic letters, and a few rules.
const std::vector<ub4> kObject = make_object({{U"-", U"ｰ", 0, LX_TRN_KIND_AFTER_HALF_WIDTH_KANA},
                                              {U"K", U"ｶ"},
                                              {U"S", U"С", 4},
                                              {U"SH", U"Ш", 4},
                                              {U"SHCH", U"Щ", 4},
                                              {U"Y", U"¥", 6, LX_TRN_KIND_UNICODE_ONLY},
                                              {U"YY", U"YEN", 6},
                                              {U"😀", U":)"}},
                                             {U'а', U'я', static_cast<ub4>(U'А' - U'а')});

// Offers `step` more bytes and `room` bytes of output at each call.
std::string transliterated(const Locale& locale, const std::string& text, size_t step,
                           size_t room) {
  lxtrnstate state{};
  std::string result;
  for (size_t done = 0, offered = 0;;) {
    // This grows even if the last call consumed nothing, so that a held-back "S" is offered again
    // with more text behind it. Counting from `done` would offer the same single byte for ever at
    // a step of 1.
    offered = std::min(offered + step, text.size());
    const ExactBuffer piece(text.substr(done, offered - done));
    const ExactBuffer out(room);
    const ub1* in = piece.data();
    sb8 left = piece.size();
    const bool last = offered == text.size();
    result += out.text(lxTransliteration(out.data(), room, &in, &left, locale.handle(),
                                         kObject.data(), &state, last, locale.glo()));
    done = offered - left;
    if (last && locale.results().lxlocwarn != LX_TRN_OUTPUT_FULL) return result;
  }
}

TEST(Transliteration, AppliesTheLongestRuleHoweverTheTextIsCut) {
  for (const std::string set : {".AL32UTF8", ".UTF8", ".AL16UTF16", ".SHIFT-JIS", ".IBM930"}) {
    const Locale locale(set);
    const std::string text = locale.encode("SHCH SHC 一да- K-Y 😀SH");
    const bool unicode = set.find("UTF") != set.npos;
    const std::string expected =
        locale.encode(std::string("Щ ШC 一ДА- ｶｶｰ") + (unicode ? "¥ :)" : "YEN 😀") + "Ш");
    for (const size_t step : {1, 2, 3, 100}) {
      for (const size_t room : {6, 7, 100}) {
        EXPECT_EQ(transliterated(locale, text, step, room), expected) << set << step << room;
      }
    }
  }
}

TEST(Transliteration, ALoneSurrogateHidesNoRule) {
  using namespace std::string_literals;
  // The lone D83D is also the first half of 😀, which has a rule. It is copied, and the S behind it
  // still becomes U+0421. The suffix s keeps the zero byte in the text.
  EXPECT_EQ(transliterated(Locale(".AL16UTF16"), "\xD8\x3D\0S"s, 4, 4), "\xD8\x3D\x04\x21");
}

TEST(Transliteration, RefusesTheSetsThatEscapeSequencesSwitch) {
  for (const char* set : {".X-JIS-FULLWIDTH-KANA", ".X-JIS-HALFWIDTH-KANA", ".ISO-2022-JP"}) {
    const Locale locale(set);
    EXPECT_EQ(transliterated(locale, "SH", 2, 8), "");
    EXPECT_EQ(locale.status(), LX_STATUS_BAD_CHARSET);
  }
}

TEST(Transliteration, ReportsWhyItStopped) {
  const Locale utf8(".AL32UTF8");
  // Each case converts the "a" and stops at the rest: SH may still grow into SHCH, D0 lacks its
  // second byte, and 一 needs three bytes where two are left.
  const std::pair<std::string_view, ub2> kCases[] = {{"aSH", LX_TRN_NEEDS_MORE_INPUT},
                                                     {"a\xD0", LX_TRN_CUT_CHARACTER},
                                                     {"a一", LX_TRN_OUTPUT_FULL}};
  for (const auto& [text, reason] : kCases) {
    char out[3];
    lxtrnstate state{};
    const auto* in = reinterpret_cast<const ub1*>(text.data());
    sb8 left = text.size();
    EXPECT_EQ(
        lxTransliteration(out, 3, &in, &left, utf8.handle(), kObject.data(), &state, 0, utf8.glo()),
        1U);
    EXPECT_EQ(utf8.results().lxlocwarn, reason);
    EXPECT_EQ(left, text.size() - 1);
  }
  EXPECT_EQ(lxTrnNameToID(61, "any", utf8.glo()), 0);
  EXPECT_EQ(utf8.status(), LX_STATUS_INVALID_ARGUMENT);
}

}  // namespace
}  // namespace tessel::test
