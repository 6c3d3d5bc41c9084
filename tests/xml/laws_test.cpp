// The laws of support/escaping_laws.h, over every set.
#include <gtest/gtest.h>
#include <tesselcore/xml.h>
#include <unicode/ucnv.h>

#include "support/escaping_laws.h"
#include "support/numbers.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

constexpr ub2 kUtf8 = LX_CHARSET_AL32UTF8;
// These keep a text in its own character set, unlike Escaping::kConverting, which needs a target.
constexpr Escaping kInOneSet[] = {Escaping::kEntities, Escaping::kSectionEnd, Escaping::kForbidden};
// Each entry begins with the piece size and the output room. The last offers a text whole, and
// check returns the outcome of the last entry it ran, so this one must stay at the end.
constexpr Cutting kCuttings[] = {{1, 1, {}}, {2, 30, {}}, {3, 4, {}}, {7, 9, {}}, {999, 7, {}}};

// Two sets get their names here; the others are looked up by id.
std::string name_of(ub2 set) {
  if (set == LX_CHARSET_UTF16) return "UTF16";
  if (set == LX_CHARSET_AL16UTF16LE) return "AL16UTF16LE";
  const Locale locale;
  return lxhid2name(LX_ITEM_CHARSET, set, locale.glo());
}

// Tells which sets the escapers are expected to turn down: those with escape sequences and two
// forms of UTF-16.
bool is_refused(ub2 set) {
  return has_escapes(set) || set == LX_CHARSET_UTF16 || set == LX_CHARSET_AL16UTF16LE;
}

// Gives the outcome of the text in one piece.
Converted check(Escaping escaping, const Locale& locale, ub2 to, const std::string& text) {
  Converted converted;
  for (const Cutting& cutting : kCuttings) {
    try {
      converted = check_escaping_laws(escaping, locale, to, text, cutting, cutting.piece != 7);
    } catch (const std::exception& broken) {
      // A broken law arrives as an exception. It is recorded with the text in hexadecimal and the
      // cutting, and the remaining cuttings are skipped, so the caller then gets the outcome of
      // the cutting before, or an empty one.
      ADD_FAILURE() << broken.what() << ": escaper " << static_cast<int>(escaping) << ", "
                    << locale.item(LX_ITEM_CHARSET) << " to " << to << ", " << to_hex(text) << ", "
                    << cutting.piece << " into " << cutting.room;
      break;
    }
  }
  return converted;
}

TEST(Laws, EverySetIsEscapedHoweverItIsCutOrIsRefused) {
  const std::string sample = "]]>a<é\"Ж'&\x01実αゾ]>]]]>😀]] 日本";
  const Locale utf8(".AL32UTF8");
  for (const ub2 set : convertible_sets()) {
    SCOPED_TRACE(set);
    const SetLocale locale(name_of(set));
    const std::string text = convert_text(kUtf8, set, sample);
    for (const Escaping escaping : kInOneSet) {
      EXPECT_EQ(check(escaping, locale, set, text).status,
                is_refused(set) ? LX_STATUS_BAD_CHARSET : LX_STATUS_OK);
    }
    // GB18030 can be escaped within itself but not converted, so it passes the loop above and is
    // expected to be refused from here on.
    const bool converts = !is_refused(set) && set != LX_CHARSET_GB18030;
    const ub4 status = converts ? LX_STATUS_OK : LX_STATUS_COPIED_UNCONVERTED;
    // The set is tried as target, as source and as both at once. A refusal is expected whichever
    // side it is on.
    EXPECT_EQ(check(Escaping::kConverting, utf8, set, sample).status, status);
    EXPECT_EQ(check(Escaping::kConverting, locale, kUtf8, text).status, status);
    EXPECT_EQ(check(Escaping::kConverting, locale, set, text).status, status);
    // Without room for output this call only measures, but it still sets the status.
    lxXmlIdConv(nullptr, 0, text.data(), text.size(), LX_XML_ENCODE, locale.handle(), locale.glo());
    EXPECT_EQ(locale.status(), status);
  }
}

TEST(Laws, ShiftBytesHideNothingAndAreClosed) {
  const Locale locale(".IBM930");
  for (const char* hex : {"80 80 0E 0F 6E", "80 0F 80 6E", "0E 45 41", "C1 80 80"}) {
    for (int escaping = 0; escaping < kEscapings; ++escaping) {
      const std::string text = from_hex(hex);
      // Every byte must be read, even when a text breaks off in double-byte mode as 0E 45 41 does.
      // Nothing may stay held back after the last piece.
      EXPECT_EQ(check(static_cast<Escaping>(escaping), locale, LX_CHARSET_IBM930, text).read,
                text.size());
    }
  }
}

// Converters differ in where a malformed character ends: ICU reads on after its first byte.
TEST(Laws, AMalformedCharacterHidesNoMarkupFromAnyConverter) {
  // Each start is the beginning of a character that lacks its remaining bytes, or a sequence that
  // is malformed as a whole. Markup is put right behind it, so a reader that takes too many bytes
  // would swallow the < or a bracket.
  const struct {
    const char* set;
    const char* icu_name;
    std::vector<const char*> starts;
  } kSets[] = {
      {"AL32UTF8", "UTF-8", {"C3", "E0", "F0", "F0 90"}},
      {"UTF8", "CESU-8", {"E0", "ED A0 80", "ED A0 80 ED"}},
      {"SHIFT-JIS", "Shift_JIS", {"81", "85", "E0"}},
      {"EUC-JP", "EUC-JP", {"A1", "8E", "8F"}},
      {"EUC-KR", "EUC-KR", {"B0"}},
      {"EUC-TW", "EUC-TW", {"8E", "8E A2"}},
      {"BIG5", "Big5", {"81", "A4"}},
      {"GBK", "GBK", {"81"}},
      {"GB18030", "GB18030", {"81", "89 30", "89 30 81", "89 30 3C 98", "89 30 41 81 81"}},
      {"AL16UTF16", "UTF-16BE", {"D8 00"}},
      {"IBM930", "ibm-930", {"0E 45 0F"}},
  };
  for (const auto& each : kSets) {
    const Locale locale(std::string(".") + each.set);
    UErrorCode error = U_ZERO_ERROR;
    const icu::LocalUConverterPointer icu(ucnv_open(each.icu_name, &error));
    for (const char* start : each.starts) {
      // The spaces give a converter that reads on past the markup something to consume before the
      // text ends.
      for (const char* markup : {"<b>    ", "]]>    ", "]]]>    ", "\x01\x01    "}) {
        const std::string text = from_hex(start) + locale.encode(markup);
        for (const Escaping escaping : kInOneSet) {
          const std::string bytes = check(escaping, locale, 0, text).bytes;
          std::u16string units(2 * bytes.size(), u'\0');
          // ICU resets the converter for each such call, so one converter serves all texts. ICU
          // functions do nothing once the error code holds a failure, so the single check after
          // the loops also covers opening the converter.
          units.resize(ucnv_toUChars(icu.getAlias(), units.data(), units.size(), bytes.data(),
                                     bytes.size(), &error));
          // U+001A is itself forbidden in XML and would look like a character that the escaper had
          // missed.
          std::erase(units, u'\x1A');  // ICU's own substitute
          EXPECT_FALSE(holds_raw_markup(escaping, units)) << each.set << ": " << to_hex(bytes);
        }
      }
    }
    EXPECT_TRUE(U_SUCCESS(error)) << each.set;
  }
}

}  // namespace
}  // namespace tessel::test
