// The class and case tables of the multibyte sets, which the builder packs in several forms.
#include <gtest/gtest.h>
#include <tesselcore/convert.h>

#include "locale/format/charset.h"
#include "locale/format/gb18030_ranges.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

using locale::CharsetView;
using locale::LetterCase;

// The bits that say what a character is, whatever its set.
constexpr uint16_t kKindBits = 0xFFFF & ~(LX_CLASS_TRAIL_BYTES | LX_CLASS_WIDE);

// Every check starts from a UTF-16 unit, with the UTF-16 set as the reference for the set under
// test. The views are declared after the locale because their initializers take the charset
// objects from it.
class CharacterDataTest : public testing::TestWithParam<const char*> {
 protected:
  // Without shift bytes; empty when the set lacks the character.
  std::basic_string<uint8_t> bytes_of(uint16_t unit) const {
    uint8_t in[2];
    store_big<uint16_t>(in, unit);
    uint8_t out[8];
    // Eight bytes hold the longest case, a multibyte character between two shift bytes. A replaced
    // character does not convert back to the same unit, which is how a lacking one is noticed.
    const size_t size = lxgcnv(out, set_.object(), 8, in, unicode_.object(), 2, locale_.glo());
    uint8_t back[2] = {};
    lxgcnv(back, unicode_.object(), 2, out, set_.object(), size, locale_.glo());
    if (load_big<uint16_t>(back) != unit) return {};
    // A shifted character such as 0E 44 81 0F has size 4, so the result starts at offset 1 and has
    // length 2. A single byte carries no shifts.
    const size_t shift = set_.has(locale::kCharsetShiftSensitive) && size > 1 ? 1 : 0;
    return {out + shift, size - 2 * shift};
  }

  uint16_t class_of(const std::basic_string<uint8_t>& bytes) const {
    if (set_.id() != LX_CHARSET_GB18030 || bytes.size() != 4) {
      return set_.class_of(bytes.data(), bytes.size());
    }
    // The factors are the numbers of values that the following byte can take: 10 for 30 to 39 and
    // 126 for 81 to FE. So 81 30 82 30 comes directly after 81 30 81 39: minus 9 for the last
    // byte, plus 10 for the third.
    const uint32_t linear = ((bytes[0] * 10 + bytes[1]) * 126 + bytes[2]) * 10 + bytes[3];
    return set_.class_of_four_bytes(linear - locale::kGb18030LinearBase);
  }

  static uint32_t code_of(const std::basic_string<uint8_t>& bytes) {
    uint32_t code = 0;
    for (const uint8_t byte : bytes) code = code << 8 | byte;
    return code;
  }

  Locale locale_;
  CharsetView set_{locale_.charset(GetParam())};
  CharsetView unicode_{locale_.charset(LX_CHARSET_AL16UTF16)};
};

TEST_P(CharacterDataTest, AMultibyteCharacterHasTheClassAndCaseThatItHasInUtf16) {
  for (uint32_t unit = 0x80; unit < 0xFFFD; ++unit) {
    const auto bytes = is_surrogate(unit) ? std::basic_string<uint8_t>() : bytes_of(unit);
    // Lacking characters and single-byte ones are left out here.
    if (bytes.size() < 2) continue;
    const uint16_t expected = unicode_.class_trie().find_unicode(unit);
    ASSERT_EQ(class_of(bytes) & kKindBits, expected & kKindBits) << unit;
    for (const LetterCase to : {LetterCase::kUpper, LetterCase::kLower}) {
      // Where the set lacks the other case, the character must stay as it is.
      const auto partner = bytes_of(unicode_.change_case(to, unit, expected));
      ASSERT_EQ(set_.change_case(to, code_of(bytes), class_of(bytes)),
                code_of(partner.empty() ? bytes : partner))
          << unit;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Shipped, CharacterDataTest,
                         testing::Values("AL32UTF8", "UTF8", "UTFE", "GB18030", "GBK", "EUC-JP",
                                         "EUC-TW", "BIG5-HKSCS", "IBM930"));

// The levels and leaves of a trie overlap; no byte may lead into a neighbour's.
TEST(ClassTrieTest, MalformedUtf8HasNoClass) {
  const Locale locale;
  const locale::ByteTrie trie = CharsetView(locale.charset(LX_CHARSET_AL32UTF8)).class_trie();
  for (const std::string_view character : {"é", "あ", "\U00010400", "\U00020000"}) {
    for (size_t position = 1; position < character.size(); ++position) {
      // A fresh copy for each position, since the inner loop leaves its last value behind.
      std::vector<uint8_t> bytes(character.begin(), character.end());
      ASSERT_NE(trie.find(bytes.data()), 0);
      for (int byte = 0; byte < 256; ++byte) {
        bytes[position] = byte;
        // Continuation bytes are 80 to BF; any other value in a trailing position must end the
        // lookup with class 0.
        if ((byte & 0xC0) != 0x80) {
          ASSERT_EQ(trie.find(bytes.data()), 0) << character << ' ' << byte;
        }
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
