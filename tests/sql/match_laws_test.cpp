// What holds of every match, under every shipped sort and strength and in each kind of set.
#include <tesselcore/collation_match.h>

#include <sstream>

#include "functions.h"

namespace tessel::test {
namespace {

// A bar stands where no sort has a contraction and no accent follows. `others` are further patterns
// for the text: its words in other spellings, and parts that end inside a character.
struct Sample {
  // The parts between the bars, with the bars taken out, are the text. "john| |s|mith|  " gives
  // the five parts "john", " ", "s", "mith" and "  ", and the text "john smith  ".
  const char* marked;
  std::vector<std::string> others;
};
const Sample kSamples[] = {
    {"john| |s|mith|  ", {"S", "JOHNSMITH", "n-s", "john smith"}},
    {"Lehrer|(|in|)", {"lehrer(in", "-", "rin"}},
    {"die |Ma|ß|e", {"mas", "se", "SS", "s", "MASSE", "die Masse"}},
    {"é|\x01|e| |x", {"É", "e", "éex"}},
    {"tấm| |tằm", {"TAM", "tâ", "ta\u0302\u0301m"}},
    {"한|국|, |구", {"한구", "하", "\u1100"}},
    {"ก|ุง| |ที่| |เกม", {"ที", "เ", "กม"}},
    {"Я|щик|-|1", {"я", "щИК1"}},
    {"ドア|、|漢|字", {"と", "ト", "ア漢"}},
    {"⑴| |ﬃ|x", {"1", "(1)", "f", "fi", "FFI"}},
    {"हिन्दी| |भाषा", {"हिन्दी", "भाष", "हि"}},
    {"مُعلِّم| |لغة", {"معلم", "ل", "لغة"}},
    {"a|\u2764\uFE0F|b|#\uFE0F\u20E3", {"#\uFE0F\u20E3", "#", "a\u2764\uFE0F"}},
};

// getline drops the bars and keeps an empty part between two adjacent ones, but a bar at the very
// end adds no part.
std::vector<std::string> parts_of(const Sample& sample) {
  std::vector<std::string> parts;
  std::istringstream marked(sample.marked);
  for (std::string part; std::getline(marked, part, '|');) parts.push_back(part);
  return parts;
}

// The range is half open, so the part before the first and the part after the last both come out
// as an empty string.
std::string joined(const std::vector<std::string>& parts, size_t start, size_t end) {
  std::string text;
  for (size_t at = start; at < end; ++at) text += parts[at];
  return text;
}

// The parameter is the name of the character set under test. The helpers read the collation from
// sql_, so it has to be set before they are called; for_every_case does that for the laws that go
// through it.
class MatchLaws : public testing::TestWithParam<const char*> {
 protected:
  static constexpr lxcollid kFirstMultilingual = 68;
  static constexpr lxcollid kFirstUca = 100;
  static constexpr lxcollid kFirstCoded = 200;
  static constexpr lxcollid kFirstLaterUca = 300;  // those of newer versions of Unicode

  // Sorts 200 to 299 are the coded ones. Those from 300 on count as UCA sorts again, which is why
  // a plain lower bound would not do.
  static bool is_coded(lxcollid id) { return id >= kFirstCoded && id < kFirstLaterUca; }

  // Calls `check` with each sample that the set can spell, under each collation.
  template <typename Check>
  void for_every_case(Check check) {
    std::vector<const Sample*> samples;
    for (const Sample& sample : kSamples) {
      // A sample is left out as a whole if one of its characters is missing from the set, since
      // its parts are of no use without the rest.
      if (spells(replaced(sample.marked, "|", ""))) samples.push_back(&sample);
    }
    for (const lxcollid id : collations()) {
      // The collation stays set while the check runs, and equal, found_by and the SQL functions
      // all take it from here.
      sql_.collation = id;
      for (const Sample* sample : samples) {
        SCOPED_TRACE(testing::Message() << sample->marked << " under " << (id & LX_COLL_SORT_MASK)
                                        << " with " << std::hex << (id & ~LX_COLL_SORT_MASK));
        check(parts_of(*sample), patterns_of(*sample));
        // One failing case ends the run, as the same failure could otherwise be reported again for
        // hundreds of collations.
        if (HasFailure()) return;
      }
    }
  }

  // By the comparison of this set; but a sort in code matches as the binary one does, and a
  // monolingual sort that has no weights for the set has lost its strength only in comparisons.
  bool equal(std::string a, std::string b) const {
    const lxcollid strength = sql_.collation & LX_COLL_STRENGTH_MASK;
    // A coded sort keeps its strength but is compared as binary: sort 200 without regard to case
    // becomes binary without regard to case, and so takes the folding below as well.
    const lxcollid id = is_coded(sort()) ? LX_COLL_BINARY | strength : sql_.collation;
    if (id == (LX_COLL_BINARY | LX_COLL_CASE_INSENSITIVE)) {  // it matches by case folding
      // Both copies are spelled out, so "die Maße" becomes "die Masse" before the comparison. The
      // arguments are taken by value for this.
      for (std::string* text : {&a, &b}) *text = replaced(replaced(*text, "ß", "ss"), "ﬃ", "ffi");
    }
    // A sort below 68 in a multibyte set whose name lacks "UTF" is compared in UTF-8 instead. The
    // id is handed over explicitly, so the collation held by utf8_ plays no part.
    const bool has_weights = sort() >= kFirstMultilingual || sql_.single_byte() || is_unicode();
    const Sql& in = has_weights ? sql_ : utf8_;
    const ExactBuffer first(in.encode(a));
    const ExactBuffer second(in.encode(b));
    return lxsCmpStr2(first.data(), first.size(), second.data(), second.size(), 0, in.handle(), id,
                      in.glo()) == 0;
  }

  // Whether a letter of the text has several base letters, which the sort cannot use in this set.
  bool loses_base_letters(const std::string& text) const {
    const bool has_them = sql_.single_byte() || is_unicode();
    // All four conditions must hold: a multibyte set that is not Unicode, a monolingual sort,
    // accent-insensitive strength, and a ß or ﬃ in the text. Laws that would fail for this reason
    // alone are waived when it returns true.
    return !has_them && sort() < kFirstMultilingual &&
           (sql_.collation & LX_COLL_STRENGTH_MASK) == LX_COLL_ACCENT_INSENSITIVE &&
           (text.find("ß") != std::string::npos || text.find("ﬃ") != std::string::npos);
  }

  // The stretch that is found, in UTF-8; empty for none.
  std::string found_by(decltype(lxpLinMatch) matcher, const std::string& text,
                       const std::string& pattern, ub4 flags) const {
    const std::string bytes = sql_.encode(text);
    const ExactBuffer in(bytes);
    const ExactBuffer wanted(sql_.encode(pattern));
    ub4 offset = 0;
    ub4 length = 0;
    if (!matcher(in.data(), in.size(), wanted.data(), wanted.size(), &offset, &length, flags,
                 sql_.handle(),
                 lxpGetInternalCollationID(sql_.handle(), sql_.collation, sql_.glo()),
                 sql_.glo())) {
      return "";
    }
    // The matcher does not count a shift-out byte that opens the text. For a text that begins with
    // 0E, a reported offset of 0 therefore means byte 1 of the encoded string.
    offset += sql_.shift_sensitive() && bytes[0] == sql_.handle()->shift_out;
    // Both prefixes are decoded from the start of the text, because a stretch cut out of a
    // double-byte run would lack the shift byte that tells how to read it. The match is what the
    // longer prefix has beyond the shorter.
    const std::string before = sql_.decode(bytes.substr(0, offset));
    const std::string through = sql_.decode(bytes.substr(0, offset + length));
    // A match that starts or ends inside a character decodes to something that is no prefix of the
    // text, and fails here.
    EXPECT_TRUE(text.starts_with(through) && through.starts_with(before)) << pattern;
    return through.substr(before.size());
  }

  // What the SQL functions make of a text and a pattern.
  static std::string results(Sql& sql, const std::string& text, const std::string& pattern) {
    std::string all;
    // The last pattern needs at least one character after the match, so it tells a match at the
    // very end from one further forward.
    for (const std::string& like : {pattern + "%", "%" + pattern, "%" + pattern + "_%"}) {
      all += sql.like(text, like) ? "like " : "unlike ";
    }
    // Everything is decoded to UTF-8 so that results from two sets can be compared as strings.
    // TRANSLATE turns the first character of the pattern into 1 and the second into 2, and drops
    // further ones.
    return all + std::to_string(sql.instr(text, pattern)) + " " +
           std::to_string(sql.instr(text, pattern, -1)) + " " +
           sql.decode(sql.translate(text, pattern, "12")) + "/" +
           sql.decode(sql.trim(text, pattern, LXK_TRIM_LEADING | LXK_TRIM_TRAILING));
  }

  // A character that the set lacks does not survive the way there and back.
  bool spells(const std::string& text) const { return sql_.decode(sql_.encode(text)) == text; }

  std::vector<lxcollid> collations() const {
    std::vector<lxcollid> ids = {LX_COLL_BINARY | LX_COLL_CASE_INSENSITIVE,
                                 LX_COLL_BINARY | LX_COLL_ACCENT_INSENSITIVE};
    for (lxcollid sort = 1; sort < 0x200; ++sort) {
      // Numbers without a usable sort in this set are passed over, so the list differs from set to
      // set.
      if (lxpGetInternalCollationID(sql_.handle(), sort, sql_.glo()) == LX_COLL_UNUSABLE) continue;
      ids.insert(ids.end(),
                 {sort, sort | LX_COLL_CASE_INSENSITIVE, sort | LX_COLL_ACCENT_INSENSITIVE});
      // The two further strengths are tried for UCA sorts alone, that is from 100 to 199 and from
      // 300 up.
      if (sort < kFirstUca || is_coded(sort)) continue;
      ids.insert(ids.end(), {sort | LX_COLL_QUATERNARY, sort | LX_COLL_VARIABLE_NON_IGNORABLE});
    }
    // Without this floor the laws would hold trivially if nearly every sort were reported
    // unusable.
    EXPECT_GT(ids.size(), 200U);
    return ids;
  }

  Sql sql_{GetParam()};
  Sql utf8_{"AL32UTF8"};

 private:
  lxcollid sort() const { return sql_.collation & LX_COLL_SORT_MASK; }
  static bool is_unicode() { return std::strstr(GetParam(), "UTF") != nullptr; }

  std::vector<std::string> patterns_of(const Sample& sample) const {
    std::vector<std::string> patterns = sample.others;
    // Patterns are dropped one by one, so a sample still runs with those that the set can spell.
    std::erase_if(patterns, [&](const std::string& pattern) { return !spells(pattern); });
    return patterns;
  }
};

TEST_P(MatchLaws, AMatchIsWholeCharactersThatEqualThePattern) {
  for_every_case([&](const auto& parts, const auto& patterns) {
    const std::string text = joined(parts, 0, parts.size());
    for (const std::string& pattern : patterns) {
      for (const std::string& found :
           {found_by(lxpLinMatch, text, pattern, 0),
            found_by(lxpLinMatch, text, pattern, LX_MATCH_MAY_START_IGNORABLE),
            found_by(lxpLinDirMatch, text, pattern, LX_MATCH_PREFIX),
            found_by(lxpLinDirMatch, text, pattern, LX_MATCH_SUFFIX)}) {
        // Finding nothing is allowed here. The law is about what is found, and the next test
        // demands that parts are found.
        EXPECT_TRUE(found.empty() || equal(found, pattern)) << found << " for " << pattern;
      }
      // None of the patterns has a wildcard, so LIKE has to agree with a comparison of the whole
      // strings, both when they are equal and when they are not.
      EXPECT_TRUE(sql_.like(text, pattern) == equal(text, pattern) || loses_base_letters(text))
          << pattern;
    }
  });
}

TEST_P(MatchLaws, WhatMatchesInBinaryMatchesUnderAnyCollation) {
  for_every_case([&](const auto& parts, const auto& /*patterns*/) {
    const std::string text = joined(parts, 0, parts.size());
    for (size_t at = 0; at < parts.size(); ++at) {
      const std::string before = joined(parts, 0, at);
      const std::string after = joined(parts, at + 1, parts.size());
      std::string any;
      // Bytes of the form 10xxxxxx continue a UTF-8 character, so this adds one underscore for
      // each code point: three bytes of "한" give "_", and "john" gives "____".
      for (const char byte : parts[at]) any += (byte & 0xC0) != 0x80 ? "_" : "";
      for (const std::string& pattern :
           {before + any + after, "%" + before + any + after + "%", "%" + any + after,
            before + parts[at] + "%", "%" + parts[at] + after}) {
        EXPECT_TRUE(sql_.like(text, pattern)) << pattern;
      }
      EXPECT_NE(found_by(lxpLinMatch, text, parts[at], 0), "") << parts[at];
    }
  });
}

TEST_P(MatchLaws, TheSameCharactersMatchAlikeInEverySet) {
  for_every_case([&](const auto& parts, const auto& patterns) {
    const std::string text = joined(parts, 0, parts.size());
    // This leaves the lambda only; the remaining samples and collations are still checked.
    if (loses_base_letters(text)) return;
    // utf8_ has a collation of its own, which must follow the one under test or the two results
    // would not be comparable.
    utf8_.collation = sql_.collation;
    for (const std::string& pattern : patterns) {
      EXPECT_EQ(results(sql_, text, pattern), results(utf8_, text, pattern)) << pattern;
    }
  });
}

// Many collations ignore signs, and so take each for any other.
TEST_P(MatchLaws, ASignIsSoughtAsInBinary) {
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"-1,234.5 % #(a),b- ", {"-", ",", ".", " ", "%", "("}},
      {"co\u00ADop, a-b", {"\u00AD", ",", "-"}},
      {"、漢\u3000、a", {"\u3000", "、"}},
      {"e\u0301 e\u0300", {"\u0301", "\u0300"}}};
  // For "-" in the first text, binary gives "+" in both places, a trim that takes the first sign
  // only because a blank ends the text, and the positions 1 and 18.
  const auto results = [&](const std::string& text, const std::string& sign) {
    return sql_.decode(sql_.replace(text, sign, "+")) + "/" +
           sql_.decode(sql_.translate(text, sign, "+")) + "/" +
           sql_.decode(sql_.trim(text, sign, LXK_TRIM_LEADING | LXK_TRIM_TRAILING)) + "/" +
           std::to_string(sql_.instr(text, sign)) + " " +
           std::to_string(sql_.instr(text, sign, -1));
  };
  const std::vector<lxcollid> all = collations();
  for (const auto& [text, signs] : cases) {
    if (!spells(text)) continue;
    for (const std::string& sign : signs) {
      // The loop below leaves the last collation set, so binary has to be restored for each sign
      // before the expected value is taken.
      sql_.collation = LX_COLL_BINARY;
      const std::string expected = results(text, sign);
      for (const lxcollid id : all) {
        sql_.collation = id;
        EXPECT_EQ(results(text, sign), expected) << sign << " under " << std::hex << id;
        if (HasFailure()) return;
      }
    }
  }
}

std::vector<const char*> set_names() {
  std::vector<const char*> names;
  for (const SetKind& kind : kSetKinds) names.push_back(kind.name);
  return names;
}

// Test names may hold letters, digits and underscores only, so a set called ISO-8859-1 would run
// as ISO_8859_1.
INSTANTIATE_TEST_SUITE_P(Sets, MatchLaws, testing::ValuesIn(set_names()),
                         [](const auto& set) { return replaced(set.param, "-", "_"); });

}  // namespace
}  // namespace tessel::test
