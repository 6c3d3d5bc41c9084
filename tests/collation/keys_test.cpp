// Keys are stored, so these pin their bytes.
#include <tesselcore/collation_wide.h>

#include "sorting.h"
#include "support/host_allocator.h"
#include "support/sort_versions.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// The key is written in hex, with blanks between its parts for reading only; both sides are turned
// into bytes before they are compared.
struct KeyCase {
  const char* sort;
  const char* charset;
  const char* text;
  const char* key;
  ub4 level = LX_KEY_FULL;
};

// In the root order of version 16.0 the letter a is 2380, and the blank 0209.
std::string with_built_weights(std::string key) {
  if (with_built_versions("UCA1400") == "UCA1400") return key;
  // The search resumes at the place just replaced and still ends, since 2380 does not match again:
  // "20752075" becomes "23802380". Rows of other sorts pass through unchanged because none holds
  // these digits.
  for (size_t at = 0; (at = key.find("2075")) != key.npos;) key.replace(at, 4, "2380");
  if (key.ends_with("FFFF0108")) key.replace(key.size() - 4, 4, "0209");
  return key;
}

TEST(SortKey, HasTheBytesOfItsFormat) {
  const KeyCase cases[] = {
      {"BINARY", "AL32UTF8", "Aé", "41C3A9 00"},
      {"BINARY", "ISO-8859-1", "AÉ", "61E9 00", LX_KEY_SECONDARY},
      {"BINARY_AI", "AL32UTF8", "Éß", "657373 00"},
      {"GERMAN_CI", "SHIFT-JIS", "Aあ", "4182A0 00"},
      // The ten digits come first, so "a" is 0B.
      {"GERMAN", "ISO-8859-1", "a.0", "0B01 00 01 002E 01 00"},
      {"GERMAN", "ISO-8859-1", "", "00 00"},
      {"GERMAN", "AL32UTF8", "", "00"},
      {"MULTILINGUAL", "AL32UTF8", "一", "FFFF4E00 0000 00"},
      {"MULTILINGUAL_AI", "AL32UTF8", "", "00"},
      // From allkeys_CLDR.txt: a is 2075, the acute accent 0024, the blank 0108.
      {"UCA1400_ROOT_S3", "AL32UTF8", "Á", "2075 0000 00200024 0000 0802"},
      {"UCA1400_ROOT", "AL32UTF8", "a \u0301", "2075 0000 0020 0000 02 00 FFFF0108"},
      {"UCA1400_ROOT", "AL32UTF8", "á", "2075 0000 00200024", LX_KEY_SECONDARY},
      {"UCA1400_ROOT_S2_BY", "AL32UTF8", "áa", "20752075 0000 002000240020"},
      {"UCA1400_ROOT_AI", "AL32UTF8", "一㐀\U000E0080", "FB40CE00 FB80B400 FBDC8080"},
      {"UCA1400_ROOT_AI", "AL32UTF8", "-", "00"},
      {"UCA1400_ROOT", "AL32UTF8", "", ""},
      {"CODED_THAI", "TIS-620", "เก่ง", "A1E0A700 00E80000"},
      {"CODED_THAI_2", "IBM-THAI", "กิ่", "A1D400 E800"},
      {"CODED_THAI", "AL32UTF8", "", "0000"},
      {"CODED_CANADIAN_FRENCH", "AL32UTF8", "É-ça", "656361 0F1912 0A0707 0224"},
      {"CODED_JAPANESE", "SHIFT-JIS", "がーｯA", "6A65760B 00 40 D0 6F 40"},
      {"CODED_JAPANESE", "EUC-JP", "ｶﾞ", "6A 00 40 80 C0 00"},
      {"CODE_POINT", "GB18030", "aあ\U00010400", "0061 3042 FFFF00010400"},
      {"CODE_POINT", "IBM930", "AあB", "0041 3042 0042"}};
  for (const KeyCase& test : cases) {
    const Sorting sorting(test.sort, test.charset);
    EXPECT_EQ(to_hex(sorting.key(test.text, test.level)),
              to_hex(bytes_of_hex(with_built_weights(test.key))))
        << test.sort << " " << test.text;
    EXPECT_EQ(sorting.status(), LX_STATUS_OK) << test.sort << " " << test.text;
  }
}

// In IBM930 0E opens a double-byte run and 0F closes it. Empty runs, a run split between two
// characters, a repeated 0E and a trailing 0E must all vanish from the key, or equal texts would
// get different stored keys.
TEST(SortKey, HasOneDoubleByteRunHoweverTheTextIsWritten) {
  const Sorting sorting("BINARY", "IBM930");
  const std::string expected = bytes_of_hex("C1 0E43814382 0F C2 00");
  for (const char* text : {"C1 0E43814382 0F C2", "C1 0E4381 0F0E4382 0F C2",
                           "0E0F C1 0E0F0E4381 "
                           "0E4382 0F0E0F C2 0E"}) {
    EXPECT_EQ(to_hex(sorting.key_of_bytes(bytes_of_hex(text), 40)), to_hex(expected)) << text;
    EXPECT_EQ(sorting.status(), LX_STATUS_OK) << text;
  }
}

TEST(SortKey, IsTheSameInAnyRoomThatHoldsItAndElseSaysSo) {
  for (const char* sort :
       {"BINARY", "GERMAN", "CZECH_CI", "MULTILINGUAL", "MULTILINGUAL_FRENCH_CI", "MULTILINGUAL_AI",
        "UCA1400_ROOT", "UCA1400_CFRENCH_S3", "UCA1400_ROOT_CI", "UCA1400_ROOT_AI"}) {
    const Sorting sorting(sort);
    for (const std::string text : {"Chloë's Maße", "a-.-.-.-.-.-", "ậậậậ", "一丁七万丈"}) {
      const std::string whole = sorting.key(text);
      // Starts at no room at all and goes well past the key's length, so that the end of the
      // output falls once at each byte of each section.
      for (size_t room = 0; room < 4 * whole.size(); ++room) {
        const std::string key = sorting.key_of_bytes(text, room);
        if (sorting.status() == LX_STATUS_OK && room >= whole.size()) {
          EXPECT_EQ(key, whole) << sort << " " << text << " " << room;
          EXPECT_EQ(sorting.results().lxlocbrd, text.size());
        } else if (room != text.size()) {  // a binary key may do without its terminator
          // Room for the whole key isn't always enough, as the sections share the output while
          // they are built. Failing is allowed then, but it must be reported, and it must stop
          // before the room reaches three times the key.
          EXPECT_EQ(sorting.status(), LX_STATUS_OUTPUT_TOO_SMALL)
              << sort << " " << text << " " << room;
          EXPECT_LT(room, 3 * whole.size()) << sort << " " << text;
        }
      }
    }
  }
}

TEST(SortKey, IsAllThatIsWrittenToAnOutputWithoutASize) {
  for (const char* sort :
       {"BINARY", "GERMAN", "CZECH_CI", "MULTILINGUAL", "MULTILINGUAL_FRENCH_CI", "MULTILINGUAL_AI",
        "UCA1400_ROOT", "UCA1400_CFRENCH_S3", "UCA1400_ROOT_AI", "CODED_THAI", "CODED_JAPANESE"}) {
    const Sorting sorting(sort);
    for (const std::string text : {"", "-", "ก่a", "Chloë's Maße", "a-.-.-", "ậậ", "一丁,七"}) {
      const std::string key = sorting.key(text);
      // Without a size the function can't know where the output ends, so it may not use anything
      // beyond the key as working space; the buffer has just the key's length.
      const ExactBuffer out(key.size());
      const size_t length = lxsStrCol(out.data(), LX_UNBOUNDED, text.data(), text.size(), 0,
                                      sorting.handle(), sorting.glo());
      EXPECT_EQ(out.text(length), key) << sort << " " << text;
    }
  }
}

TEST(SortKey, ByCodePointTakesWhatItNeedsOfAnUnboundedOutput) {
  for (const char* set : {"BIG5-HKSCS", "AL32UTF8"}) {
    const Sorting sorting("CODE_POINT", set);
    const ExactBuffer text(sorting.encode("𠄌"));
    // U+2010C takes FFFF and four more bytes, six in all, which is more than the character itself
    // takes in either set.
    const ExactBuffer out(6);
    const size_t length = lxsStrCol(out.data(), LX_UNBOUNDED, text.data(), text.size(), 0,
                                    sorting.handle(), sorting.glo());
    EXPECT_EQ(out.text(length), bytes_of_hex("FFFF 0002010C")) << set;
  }
}

TEST(SortKey, BorrowsTheRoomThatOtherLevelsLeave) {
  const Sorting german("GERMAN", "ISO-8859-1");
  // The dots have no primary weight, so the first section is empty and its room goes to the
  // second: 1 + 4 * 2 + 1 = 10 bytes, within 12.
  EXPECT_EQ(german.key_of_bytes("....", 12), bytes_of_hex("00 002E002E002E002E 00"));
  // Each letter costs one byte in both sections, and there are two zeros. Two letters make 6 bytes
  // and three would make 8, so with 7 the key stops after two, and lxlocbrd says that 2 bytes were
  // read.
  EXPECT_EQ(german.key_of_bytes("aaaa", 7), bytes_of_hex("0B0B 00 0101 00"));
  EXPECT_EQ(german.results().lxlocbrd, 2U);
  const Sorting uca("UCA1400_ROOT_S3");
  EXPECT_EQ(uca.key_of_bytes("ậậ", uca.key("ậậ").size() + 1), uca.key("ậậ"));
}

TEST(SortKey, IsTheSameWhenADoubleByteRunIsLeftOpen) {
  for (const char* sort : {"BINARY", "BINARY_CI", "GERMAN", "MULTILINGUAL"}) {
    const Sorting sorting(sort, "IBM930");
    const std::string closed = sorting.encode("aあア");
    // The last byte cut off is the 0F that closes the run around あア.
    EXPECT_EQ(sorting.key_of_bytes(closed.substr(0, closed.size() - 1), 40), sorting.key("aあア"))
        << sort;
    EXPECT_EQ(sorting.status(), LX_STATUS_OK) << sort;
  }
}

// Whose letters push the later sections up again and again.
TEST(SortKey, OfALongTextIsTheSameInTightRoom) {
  const std::string text = repeated("漢字 かé, ", 2000);
  for (const char* sort : {"MULTILINGUAL", "MULTILINGUAL_CI", "MULTILINGUAL_FRENCH"}) {
    const Sorting sorting(sort);
    const std::string whole = sorting.key(text);
    // Eight spare bytes leave almost no gap between the sections, so a growing one has to move
    // those behind it.
    EXPECT_EQ(sorting.key_of_bytes(text, whole.size() + 8), whole) << sort;
  }
}

TEST(SortKey, OfTheJapaneseSortInCodeReportsWhatItCannotExpress) {
  const Sorting sorting("CODED_JAPANESE", "EUC-JP");
  EXPECT_EQ(sorting.key("゛あ"), "");
  EXPECT_EQ(sorting.status(), 20U);
  // In EUC-JP A4 is the first byte of a pair, and here nothing follows it. A key of six bytes is
  // still written, but the status reports the trouble.
  EXPECT_EQ(sorting.key_of_bytes("a\xA4", 16).size(), 6U);
  EXPECT_EQ(sorting.status(), 20U);
  // The kanji leave no trace wherever they stand: か gives 6A, a gives 0B, and all four texts share
  // one key.
  for (const char* text : {"亜かa", "か院a", "かa漢", "か丂a丂"}) {
    EXPECT_EQ(sorting.key(text), bytes_of_hex("6A0B 00 00 80 70 00")) << text;
    EXPECT_EQ(sorting.status(), LX_STATUS_OK) << text;
  }
  // Puts the deciding last letter behind 256 equal ones. The first letter still outranks it: the
  // text starting with c comes last although it ends in a.
  const std::string start(256, 'a');
  sorting.expect_chain("あ < ア < か < が < き");
  sorting.expect_chain("b" + start + "a < b" + start + "b < c" + start + "a");
}

TEST(SortsInCode, FallBackOnTheBytesWithoutMemory) {
  for (const char* sort : {"CODED_THAI", "CODED_JAPANESE", "CODED_CANADIAN_FRENCH"}) {
    const Sorting sorting(sort);
    const std::string text(600, 'a');
    // Must come before the loop, or the failures would strike the loading instead of the
    // comparison.
    sorting.order("a", "b");  // loads the sort's own character set
    for_each_allocation_failure([&] {
      // Even when memory runs out the order must hold; it then rests on the last bytes, a before
      // b. The lambda returns true once a comparison got through without that status.
      EXPECT_LT(sorting.compare_bytes(text + "a", text + "b", LX_COMPARE_IGNORE_CASE), 0);
      return sorting.status() != LX_STATUS_OUT_OF_MEMORY;
    });
  }
}

TEST(SortsInCode, CompareTextsThatStartInADoubleByteRun) {
  Sorting("CODED_JAPANESE", "IBM930").expect_chain("あ < ア < か < が < き");
}

TEST(SortsInCode, WeighUtf16AtOddAddresses) {
  for (const char* sort : {"CODED_THAI", "CODED_JAPANESE", "CODED_CANADIAN_FRENCH"}) {
    const Sorting sorting(sort, "UTF16");
    // The one-byte "-" in front shifts each 16-bit unit to an odd offset, so the units can't be
    // read as aligned numbers. The key must equal that of the same text without the shift.
    const ExactBuffer text("-" + sorting.encode("ab"));
    uint8_t key[32];
    const size_t length = lxsStrCol(key, sizeof key, text.data() + 1, text.size() - 1, LX_KEY_FULL,
                                    sorting.handle(), sorting.glo());
    EXPECT_EQ(std::string(key, key + length), sorting.key("ab")) << sort;
  }
}

// The last primary weight goes up by one. A byte weight of FF can't, so it is dropped and the one
// before is raised: 61FF becomes 62, and 0BFF becomes 0C. Two-byte weights carry within
// themselves, 01FF to 0200, while an implicit pair carries into its first half, FB40 FFFF to FB41
// 0000. Later sections restart at their lowest value in the last place, so 0505 becomes 0501. With
// no primary weight, or none that can be raised, the result is empty.
TEST(NextKey, RaisesTheLastPrimaryWeight) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"BINARY", "616200", "616300"},
      {"BINARY", "61FF00", "6200"},
      {"BINARY", "FFFF00", ""},
      {"BINARY", "61", "62"},
      {"BINARY", "00", ""},
      {"GERMAN", "0B0C 00 0505 00", "0B0D 00 0501 00"},
      {"GERMAN", "0BFF 00 0505 00", "0C 00 0501 00"},
      {"GERMAN", "FF 00 05 00", ""},
      {"GERMAN", "00 002E 00", ""},
      {"GERMAN", "0B0C 00", "0B0D 00"},  // these two were cut at their separators
      {"MULTILINGUAL", "01FF 00", "0200 00"},
      {"MULTILINGUAL", "01FF 0000 0205 00 07", "0200 0000 0201 00 01"},
      {"MULTILINGUAL", "0000 00 30", ""},
      {"MULTILINGUAL", "FFFF FFFF 0000 00", ""},
      {"UCA1400_ROOT_AI", "2075 20FF", "2075 2100"},
      {"UCA1400_ROOT_AI", "FB40 FFFF", "FB41 0000"},
      {"CODE_POINT", "4E00", "4E01"},
      {"CODED_CANADIAN_FRENCH", "61 0F 07", "62"},
      {"CODED_CANADIAN_FRENCH", "0124", ""}};
  for (const auto& [sort, key, expected] : cases) {
    const Sorting sorting(sort);
    const ExactBuffer in(bytes_of_hex(key));
    const ExactBuffer out(in.size());
    const size_t length =
        lxsNextCol(out.data(), out.size(), in.data(), in.size(), sorting.handle(), sorting.glo());
    EXPECT_EQ(to_hex(out.text(length)), to_hex(bytes_of_hex(expected))) << sort << " " << key;
    // An empty result is how failure shows, and it comes with LX_STATUS_OUTPUT_TOO_SMALL even
    // though the output is as large as the input.
    EXPECT_EQ(sorting.status(), length == 0 ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
  }
}

// The result, the key and the bytes read.
std::tuple<sb8, std::string, size_t> utf16_key(const Sorting& sorting, std::u16string_view text,
                                               size_t room, ub4 flags = 0) {
  const ExactBuffer out(room);
  const sb8 length = lxuStrCol(lxuCvtToCtx(sorting.handle(), sorting.glo()), out.data(), room,
                               reinterpret_cast<const lxuchar*>(text.data()), text.size(), flags);
  // The length is -1 on failure; raising it to 0 yields an empty key instead of a huge unsigned
  // length.
  return {length, out.text(std::max<sb8>(length, 0)), sorting.results().lxlocbrd};
}

TEST(Utf16Key, IsThatOfTheSameTextInBytes) {
  for (const char* sort : {"CZECH", "GERMAN_AI", "MULTILINGUAL_FRENCH", "MULTILINGUAL_CI",
                           "MULTILINGUAL_THAI_AI", "UCA1400_ROOT"}) {
    const Sorting sorting(sort);
    const std::string key = sorting.key("Chloë, Maße เก");
    // The text has 14 UTF-16 units, so 28 bytes are read, while the key is the one made from the
    // byte text.
    EXPECT_EQ(utf16_key(sorting, u"Chloë, Maße เก", 200),
              std::tuple(sb8(key.size()), key, size_t{28}))
        << sort;
    EXPECT_EQ(std::get<0>(utf16_key(sorting, u"Chloë, Maße เก", 12)), -1) << sort;
    // Each of these letters weighs as two or three.
    EXPECT_EQ(std::get<1>(utf16_key(sorting, u"ßß½½", 200)), sorting.key("ßß½½")) << sort;
  }
  // Even an empty text has a key with separators, which 3 bytes can't hold. CODE_POINT gives 0
  // here, not -1.
  EXPECT_EQ(std::get<0>(utf16_key(Sorting("MULTILINGUAL_CI"), u"", 3)), -1);
  EXPECT_EQ(std::get<0>(utf16_key(Sorting("CODE_POINT"), u"a", 8)), 0);
}

TEST(Utf16Key, IsSoundForALoneSurrogateAndForBothFlags) {
  const Sorting sorting("MULTILINGUAL_AI");
  const std::u16string text = {0xD801, u'A'};
  // The unpaired D801 is weighed like a character without a weight of its own, FFFF and then its
  // code. The flag asks to ignore case on top of a sort that already ignores accents and case, and
  // A must still weigh as a.
  EXPECT_EQ(std::get<1>(utf16_key(sorting, text, 16, LXU_COLLATE_IGNORE_CASE)),
            bytes_of_hex("FFFF D801") + sorting.key("a"));
}

TEST(Utf16Key, IsCutBetweenCharactersWhenBinary) {
  const Sorting sorting("BINARY");
  // Characters and terminator take two bytes each. With room for 5 the terminator is left out
  // whole and the status stays LX_STATUS_OK. What is read counts in units here: 2 for "AB".
  EXPECT_EQ(utf16_key(sorting, u"AB", 6), std::tuple(sb8{6}, "\0A\0B\0\0"s, size_t{2}));
  EXPECT_EQ(utf16_key(sorting, u"AB", 5), std::tuple(sb8{4}, "\0A\0B"s, size_t{2}));
  EXPECT_EQ(sorting.status(), LX_STATUS_OK);
  // É folds to e in 2 bytes, and ß would need 4 more for ss. Only 2 are left, so ß is not split
  // and one unit counts as read.
  EXPECT_EQ(utf16_key(sorting, u"Éß", 4, LXU_COLLATE_IGNORE_ACCENTS),
            std::tuple(sb8{2}, "\0e"s, size_t{1}));
  EXPECT_EQ(sorting.status(), LX_STATUS_OUTPUT_TOO_SMALL);
}

}  // namespace
}  // namespace tessel::test
