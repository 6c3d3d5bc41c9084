/*
 * Checks how the parser of XML declarations finds the character set, the length, the version and
 * the flags, and which code it returns for each fault. The helpers build documents as raw bytes,
 * in ASCII, marked or unmarked UTF-16 and EBCDIC, because the parser has to work out the encoding
 * from the bytes before it can read the declared name. The tests run tables of such documents
 * through parse and then inspect the lxXmlPrologue it filled in.
 */
#include <gmock/gmock.h>
#include <tesselcore/xml.h>

#include "support/exact_buffer.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// The locale and the copied text end with this call, while the tests read prologue afterwards.
sword parse(const std::string& document, ub4 flags, lxXmlPrologue& prologue) {
  const Locale locale;
  const ExactBuffer text(document);
  return lxXmlPrologueParser(text.data(), text.size(), flags, &prologue, locale.glo());
}

std::string declaring(const std::string& encoding) {
  return "<?xml version='1.0' encoding='" + encoding + "'?>";
}

// Puts a zero byte after each character, so < becomes 3C 00. This is right for ASCII only, and no
// byte order mark is added; a caller that wants one puts FF FE in front.
std::string little_endian(const std::string& ascii) {
  std::string bytes;
  for (const char each : ascii) bytes += {each, '\0'};
  return bytes;
}

TEST(Prologue, FindsTheCharacterSet) {
  const std::string plain = "<?xml version=\"1.0\"?>";
  // For the UTF-8 sets the encoding stays empty unless LX_PROLOGUE_FILL_ENCODING is given. With
  // it, a declared name keeps its spelling, as utf8 does, and a missing one is supplied. Other
  // sets report their declared name without the flag. The row in IBM037 declares IBM1026 and gets
  // it, as the bytes only have to be readable enough to find the name.
  const struct {
    std::string declaration;
    ub4 flags;
    sb2 id;
    const char* encoding;
  } kCases[] = {
      {plain, 0, LX_CHARSET_AL32UTF8, ""},
      {"\xEF\xBB\xBF" + plain, LX_PROLOGUE_FILL_ENCODING, LX_CHARSET_AL32UTF8, "UTF-8"},
      {declaring("utf-8"), 0, LX_CHARSET_AL32UTF8, ""},
      {declaring("utf8"), LX_PROLOGUE_FILL_ENCODING, LX_CHARSET_AL32UTF8, "utf8"},
      {"\xEF\xBB\xBF" + declaring("UTF8"), 0, LX_CHARSET_AL32UTF8, ""},
      {declaring("CESU-8"), 0, LX_CHARSET_UTF8, ""},
      {declaring("Shift_JIS"), 0, LX_CHARSET_SHIFT_JIS, "Shift_JIS"},
      {"\xFF\xFE" + little_endian(declaring("UTF-16")), 0, LX_CHARSET_AL16UTF16LE, "UTF-16"},
      {Locale(".AL16UTF16").encode(plain), LX_PROLOGUE_UNMARKED_UTF16 | LX_PROLOGUE_FILL_ENCODING,
       LX_CHARSET_AL16UTF16, "UTF-16"},
      {Locale(".IBM037").encode(declaring("IBM1026")), 0, LX_CHARSET_IBM1026, "IBM1026"},
      {Locale(".IBM930").encode(declaring("IBM930")), 0, LX_CHARSET_IBM930, "IBM930"},
  };
  for (const auto& each : kCases) {
    lxXmlPrologue prologue;
    // The 300 bytes that follow must not count. The length covers just the declaration and, where
    // there is one, the byte order mark before it.
    ASSERT_EQ(parse(each.declaration + std::string(300, '@'), each.flags, prologue), 0) << each.id;
    EXPECT_EQ(prologue.charset_id, each.id);
    EXPECT_EQ(prologue.length, each.declaration.size());
    EXPECT_STREQ(prologue.encoding, each.encoding);
    EXPECT_STREQ(prologue.version, "1.0");
  }
}

TEST(Prologue, RecordsWhatIsDeclared) {
  lxXmlPrologue prologue;
  // Tabs and line feeds separate as well as spaces do, and spaces may surround the equals sign.
  ASSERT_EQ(parse("<?xml\tversion = '1.1'\nstandalone='yes' ?>", 0, prologue), LX_PROLOGUE_OK);
  // The flags are compared as a whole, so a bit set without cause fails too.
  EXPECT_EQ(prologue.flags, LX_PROLOGUE_COMPLETE | LX_PROLOGUE_HAS_STANDALONE |
                                LX_PROLOGUE_STANDALONE_YES | LX_PROLOGUE_VERSION_1_1);
}

TEST(Prologue, NamesEachFault) {
  // UTF-16 without its mark is not recognised when no flag allows it, so it counts as no
  // declaration at all. A value must close with the quote that opened it, an encoding name must
  // start with a letter, and 51 letters are too many. A name that is known still fails if the
  // bytes contradict it, such as IBM037 declared in ASCII or UTF-16 after a UTF-8 mark.
  const std::pair<std::string, sword> kCases[] = {
      {"<?xml version='1.0'?", LX_PROLOGUE_BAD_ARGUMENT},
      {"<?xmlversion='1.0' ?>", LX_PROLOGUE_SYNTAX_ERROR},
      {"<?xml version='1.0'standalone='no'?>", LX_PROLOGUE_SYNTAX_ERROR},
      {"<?xml version='1.0' encod", LX_PROLOGUE_CUT},
      {Locale(".IBM037").encode("<?xml" + std::string(300, ' ') + ">"), LX_PROLOGUE_CUT},
      {declaring("no-such-set"), LX_PROLOGUE_UNKNOWN_ENCODING},
      {little_endian(declaring("UTF-16")), LX_PROLOGUE_NO_DECLARATION},
      {"<?xml encoding='UTF-8'?>", LX_PROLOGUE_NO_VERSION},
      {"<?xml version='1.000000000000000'?>", LX_PROLOGUE_BAD_VERSION},
      {"<?xml version='1.0\"?>", LX_PROLOGUE_UNCLOSED_VALUE},
      {declaring("8859"), LX_PROLOGUE_ENCODING_WITHOUT_LETTER},
      {declaring(std::string(51, 'a')), LX_PROLOGUE_BAD_ENCODING},
      {"<?xml version='1.0' standalone='maybe'?>", LX_PROLOGUE_BAD_STANDALONE},
      {declaring("IBM037"), LX_PROLOGUE_ENCODING_CONTRADICTED},
      {"\xEF\xBB\xBF" + declaring("UTF-16"), LX_PROLOGUE_ENCODING_CONTRADICTED},
  };
  for (const auto& [document, code] : kCases) {
    lxXmlPrologue prologue;
    EXPECT_EQ(parse(document, 0, prologue), code) << document;
    // No fault may leave a usable character set behind, even when the declared name was a known
    // one.
    EXPECT_EQ(prologue.charset_id, -1);
  }
}

}  // namespace
}  // namespace tessel::test
