// Real text against ICU and iconv, which also takes the bulk loops through their long stretches.
#include <iconv.h>
#include <unicode/ucnv.h>

#include "cases.h"
#include "support/fresh_process.h"
#include "support/real_text.h"

namespace tessel::test {
namespace {

// Takes the source name first, whereas ucnv_convert wants the target name first. The extra 16
// bytes leave room even when the text is empty, and the string is then cut to the length ICU
// returns. A failure shows up as an expectation with ICU's error name, not as a return value.
std::string icu_convert(const char* from, const char* to, const std::string& text) {
  std::string out(8 * text.size() + 16, '\0');
  UErrorCode error = U_ZERO_ERROR;
  out.resize(ucnv_convert(to, from, out.data(), out.size(), text.data(), text.size(), &error));
  EXPECT_TRUE(U_SUCCESS(error)) << u_errorName(error);
  return out;
}

// What iconv reads in `text`, as UTF-8, up to its first complaint.
std::string iconv_read(const char* from, std::string text) {
  // A two-byte character becomes at most three bytes of UTF-8 and an ASCII byte stays one, so
  // three bytes for each one read is ample.
  std::string out(3 * text.size(), '\0');
  char* in = text.data();
  char* end = out.data();
  size_t left = text.size();
  size_t room = out.size();
  iconv_t converter = iconv_open("UTF-8", from);
  // The return value is not looked at. iconv moves `end` past what it wrote, so a complaint shows
  // as a short result, which then differs from the text the caller expects.
  iconv(converter, &in, &left, &end, &room);
  iconv_close(converter);
  return {out.data(), end};
}

// One set under two names: `id` is ours, and `icu_name` is what ICU, and in the test with escapes
// iconv too, calls it. `language` picks the phrases.
struct Sample {
  const char* language;
  ub2 id;
  const char* icu_name;
};

// The lines that both we and ICU can write in the set. Its tables and the charmaps disagree about
// the full-width tilde and comma.
std::string common_text(const Sample& sample) {
  std::string text;
  size_t lines = 0;
  size_t ours = 0;
  Conversion conversion(kUtf8, sample.id);
  for (const std::string& phrase : real_phrases(sample.language)) {
    // Checked before a phrase is added, so the text may pass 40000 bytes by part of a phrase.
    if (text.size() > 40000) break;
    // ICU puts a substitute where the set lacks a character, so only a phrase that ICU can write
    // in full survives the way there and back.
    if (icu_convert(sample.icu_name, "UTF-8", icu_convert("UTF-8", sample.icu_name, phrase)) !=
        phrase)
      continue;
    if (phrase.find("～") != phrase.npos || phrase.find("，") != phrase.npos) continue;
    ++lines;
    if (conversion.whole(phrase).replaced) continue;
    ++ours;
    text += phrase + '\n';
  }
  // At least as a guard on the sample itself: of 1000 lines that ICU can write we must write more
  // than 950. With no lines at all the check is 0 > 0 and fails, so an empty sample cannot pass
  // unnoticed.
  EXPECT_GT(ours, lines * 95 / 100) << sample.icu_name;
  return text;
}

void compare_bytes_with_icu() {
  const Sample samples[] = {
      {"fr", kBig, "UTF-16BE"},   {"ru", kNative, "UTF-16LE"},     {"ja", kLittle, "UTF-16LE"},
      {"hi", kCesu, "CESU-8"},    {"fr", kCp1252, "windows-1252"}, {"ru", kCp1251, "windows-1251"},
      {"de", kEbcdic, "ibm-37"},  {"ja", kShiftJis, "Shift_JIS"},  {"ja", kEucJp, "EUC-JP"},
      {"ja", kIbm930, "ibm-930"}, {"ko", kEucKr, "EUC-KR"},        {"zh", kGb18030, "GB18030"},
      {"ko", kGb18030, "GB18030"}};
  for (const Sample& sample : samples) {
    const std::string text = common_text(sample);
    const std::string expected = icu_convert("UTF-8", sample.icu_name, text);
    Conversion there(kUtf8, sample.id);
    Conversion back(sample.id, kUtf8);
    // The room is exactly the size of the expected result, so the conversion must also get the
    // last characters right when nothing is left over.
    EXPECT_TRUE(there.whole(text, expected.size()).bytes == expected) << sample.icu_name;
    EXPECT_TRUE(back.whole(expected, text.size()).bytes == text) << sample.icu_name;
    EXPECT_TRUE(there.in_pieces(Conversion::kPlain, text, 1000, 700) == expected)
        << sample.icu_name;
    // An odd 1001 bytes cannot hold a whole number of two-byte units, so a piece can end inside
    // one and the rest must be carried to the next.
    EXPECT_TRUE(back.in_pieces(Conversion::kPlain, expected, 1001, 701) == text) << sample.icu_name;
  }
}

TEST(RealText, GivesTheSameBytesAsIcu) { compare_bytes_with_icu(); }

TEST_IN_FRESH_PROCESS(RealText, GivesTheSameBytesOnABaselineProcessor) {
  // setenv changes the whole process, so a process of its own keeps this from the other tests. It
  // has to come before the first conversion here.
  setenv("DISABLE_LARCH_FEATURES", "ssse3,popcnt", 1);
  compare_bytes_with_icu();
}

TEST(RealText, ReadsAndIsReadByOthersInTheSetsWithEscapes) {
  const Sample samples[] = {{"ja", kIsoJp, "ISO-2022-JP"},      {"ja", kJisFull, "ISO-2022-JP"},
                            {"ko", kIsoKr, "ISO-2022-KR"},      {"zh", kIsoCn, "ISO-2022-CN"},
                            {"zh_Hant", kIsoCn, "ISO-2022-CN"}, {"zh", kHz, "HZ"}};
  for (const Sample& sample : samples) {
    const std::string text = common_text(sample);
    // Two writers may place their escapes differently, so the bytes are not compared. Instead
    // others read our bytes back, and further down we read ICU's.
    const std::string ours = convert_text(kUtf8, sample.id, text);
    EXPECT_TRUE(icu_convert(sample.icu_name, "UTF-8", ours) == text)
        << sample.language << sample.id;
    if (sample.id != kHz) {  // which iconv lacks
      EXPECT_TRUE(iconv_read(sample.icu_name, ours) == text) << sample.language << sample.id;
    }
    const std::string theirs = icu_convert("UTF-8", sample.icu_name, text);
    EXPECT_TRUE(convert_text(sample.id, kUtf8, theirs) == text) << sample.language << sample.id;
  }
}

// The vector loops must notice a fault wherever it lies in a block or between two.
TEST(RealText, FaultsAreFoundAtEveryPosition) {
  const std::string tail = "日本語ascii и кириллица, long enough for several blocks 日本語";
  const std::string tail_units = icu_convert("UTF-8", "UTF-16BE", tail);
  Conversion conversion(kUtf8, kBig);
  // Each of these must give exactly one replacement. The tail begins with the lead byte E6, so a
  // cut sequence such as E3 81 cannot take anything from it. EF BF BD is well formed but is itself
  // the replacement character, and counts as replaced too.
  for (const char* fault : {"80", "C0", "C3", "E0", "E3 81", "F0 9F 98", "EF BF BD", "F5"}) {
    // The head grows through 0, 2, 3, 4, 5, 7 bytes and so on, with a two-byte character after
    // each multiple of five, so the fault follows both ASCII and longer sequences.
    for (std::string head; head.size() < 70; head += head.size() % 5 == 0 ? "é" : "a") {
      const Converted converted = conversion.whole(head + from_hex(fault) + tail);
      ASSERT_EQ(converted.bytes, icu_convert("UTF-8", "UTF-16BE", head) + "\xFF\xFD" + tail_units)
          << fault << " at " << head.size();
      ASSERT_TRUE(converted.replaced);
    }
  }
}

}  // namespace
}  // namespace tessel::test
