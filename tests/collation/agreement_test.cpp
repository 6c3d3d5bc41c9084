// Order is one thing: under every shipped collation, named by its id, in each kind of set.
#include <tesselcore/collation_wide.h>

#include "sorting.h"
#include "support/key_order.h"
#include "support/private_data.h"
#include "support/real_text.h"
#include "support/sort_versions.h"

namespace tessel::test {
namespace {

using namespace std::string_view_literals;
using Texts = std::vector<std::string>;
using Entry = KeyOrder::Entry;

// Near neighbours, which differ in one way each.
const Texts& words() {
  // Built on first use and then shared, since the tests walk through the list under every
  // collation.
  static const Texts texts = [] {
    Texts all = {"a",
                 "A",
                 "A           ",
                 "a b",
                 "a-b",
                 "ab",
                 "ab.",
                 "Ab",
                 "-",
                 "..",
                 "9 a",
                 "ch",
                 "cz",
                 "aa",
                 "Straße",
                 "strasse",
                 "STRASSE",
                 "Straßen",
                 "außen",
                 "Auswirkung",
                 "Æsop",
                 "aesop",
                 "ÿ",
                 "cote",
                 "côte",
                 "coté",
                 "Côté",
                 "co\u0302te",
                 "ñu",
                 "n\u0303u",
                 "nu",
                 "İp",
                 "ip",
                 "ıp",
                 "tấm",
                 "tằm",
                 "tậm",
                 "tẩm",
                 "tâm",
                 "tâ\u0323m",
                 "tâ\u0301m",
                 "ta\u0323m",
                 "Tấm lòng",
                 "a-\u0301",
                 "a\u0301-",
                 "Ёж",
                 "ёж",
                 "еж",
                 "Я",
                 "ω",
                 "Ω",
                 "한국",
                 "한구",
                 "한국 어",
                 "\u1112\u1161\u11AB",
                 "한",
                 "ก",
                 "ก่",
                 "กา",
                 "เก",
                 "เก่ง",
                 "เก้ง",
                 "ก ก",
                 "か",
                 "が",
                 "カ",
                 "ｶ",
                 "かー",
                 "かあ",
                 "ん",
                 "あいうえお",
                 "ーあいう",
                 "ａ",
                 "一",
                 "一丁",
                 "翿",
                 "一,丁",
                 "一丁!",
                 "一丁,",
                 "日本、語",
                 "日本語。",
                 "丂",
                 "\uFFFD",
                 "#\uFE0F\u20E3",
                 "👩🏽\u200D🚀",
                 "🇩🇪",
                 "𠄌",
                 "a𠄌"};
    // Takes `count` neighbours from the middle of the sorted phrases, where texts are likely to
    // share their beginnings. Duplicates go first, so the neighbours differ. The upper half must
    // hold `count` phrases: for 6, a language needs at least 11 distinct ones.
    const auto add = [&](const char* language, size_t count) {
      Texts phrases = real_phrases(language);
      std::ranges::sort(phrases);
      phrases.erase(std::unique(phrases.begin(), phrases.end()), phrases.end());
      const auto middle = phrases.begin() + phrases.size() / 2;
      all.insert(all.end(), middle, middle + count);
    };
    for (const char* language : {"vi", "ko", "th", "de"}) add(language, 6);
    for (const char* language :
         {"am", "ar", "bg", "bn", "chr", "cs", "el", "en", "es", "fa", "fr", "gu", "he",
          "hi", "hu", "hy", "is", "ja",  "ka", "km", "kn", "lo", "lt", "lv", "ml", "mr",
          "my", "ne", "pa", "pl", "ru",  "si", "sr", "ta", "te", "tr", "uk", "ur", "zh"})
      add(language, 2);
    return all;
  }();
  return texts;
}

// None of them joins a letter before it.
const Texts kEndings = {" zz", "w", "龠", "𠄌"};

Texts collation_names(const Locale& locale) {
  Texts sorts = {"BINARY"};
  for (lxcollid id = 1; id < 512; ++id) {
    // A UCA sort has an id only with parameters, and one of them needs this one.
    for (const lxcollid parameters : {0U, LX_COLL_UPPER_FIRST}) {
      char name[64];
      // A result of 0 means that no collation has this id, so gaps in the numbering are passed
      // over.
      if (lxGetCollationName(id | parameters, 0, name, sizeof name, locale.glo()) == 0) continue;
      const std::string sort = name;
      // Parameters are cut off a UCA name. "UCA1400_" has 8 characters, so the search from there
      // finds the underscore after ROOT and leaves "UCA1400_ROOT"; without a further underscore
      // the name stays whole.
      sorts.push_back(sort.substr(0, sort.starts_with("UCA") ? sort.find('_', 8) : sort.size()));
    }
  }
  // Guards the tests built on this list, which would otherwise pass over missing sorts in silence.
  EXPECT_GE(sorts.size(), 67U);
  Texts names = {"UCA1400_ROOT_S3", "UCA1400_ROOT_VN", "UCA1400_ROOT_S4_VB", "UCA1400_ROOT_S2_BY"};
  for (const std::string& sort : sorts)
    names.insert(names.end(), {sort, sort + "_CI", sort + "_AI"});
  return names;
}

// Those that the set has.
Texts in_set(const Locale& locale, Texts texts) {
  // A text belongs to the set if it survives encoding and decoding unchanged.
  std::erase_if(texts,
                [&](const auto& text) { return locale.decode(locale.encode(text)) != text; });
  return texts;
}

// In the locale's set: the texts as they are, with their last character cut, and with a stray byte,
// or half a surrogate pair, in front and behind.
Texts encoded_and_damaged(const SetLocale& locale, const Texts& texts) {
  const std::string start = locale.encode("a");
  // D8D8 is a high surrogate in either byte order, so one literal serves both UTF-16 sets.
  const std::string stray = locale.nul_width() == 2 ? "\xD8\xD8" : "\xE9";
  Texts all;
  for (const std::string& text : texts) {
    const std::string bytes = locale.encode(text);
    // One byte is cut, not one character, which leaves an incomplete character where the last one
    // has several bytes. The leading "a" keeps the damage away from the start of the text. For
    // "ab" in ISO-8859-1 the four are "ab", "aa", "aéab" and "aabé".
    all.insert(all.end(), {bytes, start + bytes.substr(0, bytes.size() - 1), start + stray + bytes,
                           start + bytes + stray});
  }
  return all;
}

// Of `texts`, those that the collation promises to order alike in every set.
Texts portable(const KeyOrder& order, Texts texts) {
  // The CODED sorts are held to the texts of one set each, and the monolingual _CI sorts merely
  // lose "İp". Other collations keep the whole list.
  const std::string& name = order.name();
  if (name.starts_with("CODED_THAI")) return in_set(Locale(".TIS-620"), texts);
  if (name.starts_with("CODED_JAPANESE")) return in_set(Locale(".EUC-JP"), texts);
  if (name.starts_with("CODED_CANADIAN")) return in_set(Locale(".ISO-8859-1"), texts);
  if (order.kind() == KeyOrder::Kind::kMonolingual && name.ends_with("_CI"))
    std::erase(texts, "İp");
  return texts;
}

class Agreement : public testing::TestWithParam<const char*> {
 protected:
  const SetLocale locale{GetParam()};
};

TEST_P(Agreement, TextsCompareAsTheirKeys) {
  const Texts texts = encoded_and_damaged(locale, in_set(locale, words()));
  for (const std::string& name : collation_names(locale)) {
    const KeyOrder order(locale, name);
    std::vector<Entry> entries;
    for (const std::string& text : texts) entries.push_back(order.entry(text));
    // In key order, texts that are close under the collation stand side by side, and those are the
    // pairs on which a comparison is most likely to disagree with the keys.
    std::ranges::sort(entries, {}, &Entry::place);
    for (size_t at = 0; at < entries.size(); ++at) {
      const Entry& a = entries[at];
      // Compares with the next two entries, the previous one and a distant one, which keeps the
      // work linear in the number of texts. Adding the size before subtracting 1 avoids an
      // unsigned wrap at 0. With 10 entries, entry 3 meets 4, 5, 2 and 1.
      for (const size_t other : {at + 1, at + 2, entries.size() + at - 1, 7 * at}) {
        const Entry& b = entries[other % entries.size()];
        ASSERT_EQ(order.compare(a.text, b.text), KeyOrder::by_keys(a, b))
            << name << ": " << locale.decode(a.text) << " | " << locale.decode(b.text);
      }
    }
  }
}

TEST_P(Agreement, TheNextKeyBoundsEveryLongerText) {
  const Texts endings = in_set(locale, kEndings);
  const Texts texts = in_set(locale, words());
  size_t turn = 0;
  for (const std::string& name : collation_names(locale)) {
    const KeyOrder order(locale, name);
    for (const std::string& text : texts) {
      // The endings take turns, so one pass under a collation tries them all without testing each
      // text with each ending.
      const std::string longer = text + endings[turn++ % endings.size()];
      const std::optional key = order.key_of(locale.encode(text));
      const std::optional longer_key = order.key_of(locale.encode(longer));
      // A missing key is accepted in one case alone: a Japanese coded sort and a text that starts
      // with the prolonged sound mark.
      if (!key || !longer_key) {
        ASSERT_TRUE(name.starts_with("CODED_JAPANESE") && text.starts_with("ー"))
            << name << ": " << longer;
      } else if (const std::string next = order.next_key(*key); next.empty()) {
        // An empty next key means that there is no upper bound to give. That is allowed for a key
        // without primary weight or one that starts with FF 00. The sv suffix keeps the NUL, at
        // which a C string would end and let any key starting with FF through.
        ASSERT_TRUE(!order.has_primary_weight(*key) || key->starts_with("\xFF\0"sv))
            << name << ": " << text;
      } else {
        // The text's own key has to lie below the bound too, not just that of the longer text.
        ASSERT_LT(std::max(*key, *longer_key), next) << name << ": " << longer;
      }
    }
    // Shifts the pairing between collations. Otherwise, if the number of texts were a multiple of
    // the number of endings, a text would meet the same ending under every collation.
    ++turn;
  }
}

// Binary ones are made of the set's codes.
TEST_P(Agreement, KeysAreThoseOfTheReferenceSet) {
  const SetLocale utf8("AL32UTF8");
  const SetLocale utf16("AL16UTF16");
  const Texts texts = in_set(locale, words());
  for (const std::string& name : collation_names(locale)) {
    const KeyOrder order(locale, name);
    const bool binary = order.kind() == KeyOrder::Kind::kBinary;
    // In a set with a one-byte NUL there is nothing to compare a binary key with. The UTF-16 sets
    // are held against AL16UTF16, so the little-endian one must give the keys of the big-endian
    // one.
    if (binary && locale.nul_width() == 1) continue;
    const SetLocale& known = binary ? utf16 : utf8;
    const KeyOrder reference(known, name);
    for (const std::string& text : portable(order, texts)) {
      // Both sides are optional, so a text without a key agrees if the reference has none either.
      ASSERT_EQ(order.key_of(locale.encode(text)), reference.key_of(known.encode(text)))
          << name << ": " << text;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(InEachSet, Agreement,
                         testing::Values("ISO-8859-1", "ISO-8859-9", "IBM037", "WINDOWS-1258",
                                         "TIS-620", "SHIFT-JIS", "EUC-KR", "GB18030", "IBM930",
                                         "UTF8", "UTFE", "AL32UTF8", "AL16UTF16", "AL16UTF16LE"),
                         [](const auto& info) {
                           // GoogleTest allows letters, digits and underscores in these names, so
                           // "ISO-8859-1" becomes "ISO88591".
                           std::string name = info.param;
                           std::erase(name, '-');
                           return name;
                         });

TEST(Utf16Agreement, TextsCompareAsTheirKeys) {
  for (const char* sort : {"BINARY", "BINARY_CI", "BINARY_AI", "CZECH_CI", "GERMAN_AI",
                           "MULTILINGUAL", "MULTILINGUAL_FRENCH", "UCA1400_ROOT_CI"}) {
    const Sorting sorting(sort);
    const lxuctx* context = lxuCvtToCtx(sorting.handle(), sorting.glo());
    // The lxu functions take 16-bit units in the machine's own byte order, so the words are
    // encoded as little-endian. Text lengths are passed in units, half the bytes, while the key
    // buffer is sized in bytes.
    const SetLocale machine("AL16UTF16LE");
    std::vector<std::pair<ExactBuffer, std::string>> entries;
    for (const std::string& word : words()) {
      ExactBuffer text(machine.encode(word));
      const ExactBuffer out(32 * text.size());
      const sb8 length =
          lxuStrCol(context, out.data(), out.size(), text.as<lxuchar>(), text.size() / 2, 0);
      // `text` is moved away here, so its key had to be made before.
      entries.emplace_back(std::move(text), out.text(length));
    }
    for (const auto& [a, key_a] : entries) {
      for (const auto& [b, key_b] : entries) {
        // Just the signs are compared, as the size of either result carries no meaning. The loops
        // take each pair in both orders and each word with itself.
        ASSERT_EQ(sign(lxuCmpStr(context, a.as<lxuchar>(), a.size() / 2, b.as<lxuchar>(),
                                 b.size() / 2, 0)),
                  sign(key_a.compare(key_b)))
            << sort << ": " << machine.decode(a.text()) << " | " << machine.decode(b.text());
      }
    }
  }
}

// The handle's own sort would give the other order.
TEST(ExplicitCollation, IsTakenByEveryFormAndRefusedIfUnknown) {
  // In binary order "a" (61) comes after "B" (42), while the linguistic sorts put it before. The
  // sign of a result therefore tells whether the explicit id or the handle's sort was used.
  const Sorting sorting("BINARY", "ISO-8859-1");
  lxhnd* const handle = sorting.handle();
  lxglo* const glo = sorting.glo();
  const ExactBuffer a("a");
  const ExactBuffer b("B");
  const lxwchar wide[] = {'a', 'B'};
  lxmcur cursors[2];
  lxmcpen(a.data(), 1, &cursors[0], handle, glo);
  lxmcpen(b.data(), 1, &cursors[1], handle, glo);
  // Passes the same two texts to five forms of comparison: bytes, two cursors, a cursor and bytes,
  // flagged bytes, and wide characters.
  const auto orders = [&](lxcollid id) {
    constexpr ub4 kFlags = LX_COMPARE_LINGUISTIC;
    return std::vector{lxsCmpStr2(a.data(), 1, b.data(), 1, 0, handle, id, glo),
                       lxoCmpStr2(&cursors[0], 1, &cursors[1], 1, 0, id, glo),
                       lxoCmpNStr2(&cursors[0], 1, b.data(), 1, 0, id, glo),
                       lxCmpStr2(a.data(), b.data(), 1, 1, kFlags, handle, id, glo),
                       lxwCmpStr2(&wide[0], 1, &wide[1], 1, kFlags, handle, id, glo)};
  };
  for (const char* sort : {"GERMAN", "MULTILINGUAL_CI", "UCA1400_ROOT"}) {
    const std::string name = with_built_versions(sort);
    const lxcollid id = lxGetCollationID(name.data(), name.size(), glo);
    for (const sb4 order : orders(id)) EXPECT_LT(order, 0) << name;
    const SetLocale locale("ISO-8859-1");
    EXPECT_EQ(KeyOrder(locale, name).key_of("B"), Sorting(name).key("B"));
  }
  for (const sb4 order : orders(LX_COLL_USING_NLS_SORT)) EXPECT_GT(order, 0);

  constexpr lxcollid kUnknown = 256 + 2;  // GERMAN, were only its low byte read
  // An unknown id must not fall back to the handle's sort: comparisons return a special value, and
  // the key functions write nothing, reported as length 0.
  for (const sb4 order : orders(kUnknown)) EXPECT_EQ(order, LX_COMPARE_UNUSABLE);
  const ExactBuffer out(8);
  EXPECT_EQ(lxsStrCol2(out.data(), 8, a.data(), 1, 0, handle, kUnknown, glo), 0U);
  EXPECT_EQ(lxsNextCol2(out.data(), 8, a.data(), 1, handle, kUnknown, glo), 0U);
  EXPECT_EQ(sorting.status(), LX_STATUS_UNKNOWN_COLLATION);
}

// In the second area each sort has the slot that its neighbour has in the first.
TEST(ExplicitCollation, MeansTheSameSortInAreasWithOtherSlots) {
  const Texts sorts = collation_names(Locale());
  const DataFolder folder;
  PrivateArea first;
  // The order of these lines matters: `first` is made before the territory is added and `second`
  // after it, which is what moves the slots.
  folder.add(LX_OBJECT_TERRITORY, 900, "SHIFTS ALL SORTS", "");
  PrivateArea second;
  const auto orders = [](PrivateArea& area, const std::string& sort) {
    const lxhnd* handle = area.build(".AL32UTF8");
    // The id is looked up by name in the area that will use it. Comparing all words with "d" gives
    // a row of results that serves as the fingerprint of the sort.
    const lxcollid id = lxGetCollationID(sort.data(), sort.size(), area.glo());
    std::vector<sb4> results;
    for (const std::string& word : words()) {
      results.push_back(lxsCmpStr2(word.data(), word.size(), "d", 1, 0, handle, id, area.glo()));
    }
    return results;
  };
  std::vector<std::vector<sb4>> expected;
  // The first area goes through all sorts before the second one is used, so these results cannot
  // be influenced by it.
  for (const std::string& sort : sorts)
    expected.push_back(orders(first, with_built_versions(sort)));
  for (size_t at = 0; at < sorts.size(); ++at) {
    const std::string sort = with_built_versions(sorts[at]);
    EXPECT_EQ(orders(second, sort), expected[at]) << sort;
    // Asked again right after the other area has used the same sort, to show that neither one
    // takes over what the other has loaded.
    EXPECT_EQ(orders(first, sort), expected[at]) << sort;
  }
}

}  // namespace
}  // namespace tessel::test
