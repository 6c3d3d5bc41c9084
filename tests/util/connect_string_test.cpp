#include <gmock/gmock.h>
#include <tesselcore/connect_string.h>

#include "support/exact_buffer.h"
#include "support/host_allocator.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// Parses a text, given in UTF-8, in a locale's character set. Returns "user|password|service|
// edition|role", or "error N", where 0 is a failure without a code.
std::string parse(const Locale& locale, std::string_view utf8, size_t size = 400) {
  const size_t unit = locale.encode("a").size();
  const ExactBuffer text(locale.encode(utf8) + std::string(unit, '\0'));
  const ExactBuffer user(size), password(size), service(size), edition(size);
  ub4 role = 99;
  ub4 error = 0;
  if (!lmxconpar2(text.data(), locale.handle(), locale.glo(), user.data(), size, password.data(),
                  size, service.data(), size, edition.data(), size, &role, 0, &error)) {
    return "error " + std::to_string(error);
  }
  std::string pieces;
  for (const ExactBuffer* piece : {&user, &password, &service, &edition}) {
    size_t length = 0;
    while (length < size && piece->text().substr(length, unit) != std::string(unit, '\0')) {
      length += unit;
    }
    pieces += locale.decode(piece->text(length)) + "|";
  }
  return pieces + std::to_string(role);
}

TEST(ConnectString, ReadsAlikeInEveryKindOfCharacterSet) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"U/P@S as admfull edition=E", "U|P|S|E|1"},
      {" U / P @ S\tAS  AdmNodes edition = E ", "U|P|S|E|8"},
      {"U[J]/P@S", "U[J]|P|S||0"},
      {"\"u[/\" [ J ]/p[1]", "\"u[/\"[J]|p[1]|||0"},
      {"(u[1] =)/P", "(u[1] =)|P|||0"},
      {"[J]@S", "[J]|[]|S||0"},
      {"[J]/@S", "[J]|[]|S||0"},
      {"/ as admcipher", "/||||7"},
      {"/@S", "/||S||0"},
      {"U@S/P", "U|P|S||0"},
      {"U/P=1@H:1/S@x=y", "U|P=1|H:1/S@x=y||0"},
      {"edition/edition@edition", "edition|edition|edition||0"},
      {"U/\"p @w\"@\"a \\\"b\\\"\"", "U|\"p @w\"|a \"b\"||0"},
      {"U@'a/b'", "U||a/b||0"},
      {"'a/b'", "'a|b'|||0"},
      {"U@[S]", "U||[S]||0"},
      {"U@@", "U||@||0"},
      {"U@a\\ b", "U||a\\ b||0"},
      {"U@as", "U||as||0"},
      {"U@(A=(B = 1)(C=/))/P", "U|P|(A=(B = 1)(C=/))||0"},
      {"", "error 2"},
      {"U V", "error 3"},
      {"U[J][", "error 3"},
      {"][J]", "error 3"},
      {"as admfull U", "error 3"},
      {"U as nobody", "error 3"},
      {"U/\"P", "error 3"},
      {"/P", "error 4"},
      {"U as admrun as admrun", "error 5"},
      {"@S", "error 6"},
      {"U/@S", "error 6"},
      {"U@S @T", "error 6"},
      {"U/P as admfull/X", "error 7"},
      {"U@/P", "error 7"},
      {"U )", "error 8"},
      {"U edition=)", "error 8"},
      {"U@(A=(B)", "error 9"},
      {"U/P@", "error 10"},
      {"U as", "error 11"},
      {"U edition=E edition=F", "error 12"},
      {"edition=E U", "error 13"},
      {"U as edition=E", "error 13"},
      {"U edition=E as admsave", "error 13"},
      {"[J]/P@S", "error 0"},
      {"U[J K]", "error 0"},
      {"U[J", "error 0"},
      {"U[J/", "error 0"},
      {"U edition=", "error 0"},
  };
  for (const char* set : {".US7ASCII", ".IBM037", ".AL32UTF8", ".UTFE", ".GB18030", ".AL16UTF16"}) {
    const Locale locale(set);
    for (const auto& [text, expected] : cases) {
      EXPECT_EQ(parse(locale, text), expected) << text << " in " << set;
    }
  }
}

TEST(ConnectString, NeverTakesPartOfACharacterForADelimiter) {
  // In Shift-JIS the second bytes of these four are "@", "[", "]" and "\".
  for (const char* set : {".SHIFT-JIS", ".IBM930", ".AL16UTF16"}) {
    const Locale locale(set);
    EXPECT_EQ(parse(locale, "ァー[ゾ]/／@表　as admrun"), "ァー[ゾ]|／|表||2") << set;
  }
}

TEST(ConnectString, OnlySingleByteSetsKnowEditionInCapitals) {
  EXPECT_EQ(parse(Locale(), "U EDITION=E"), "U|||E|0");
  EXPECT_EQ(parse(Locale(".AL32UTF8"), "U EDITION=E"), "error 3");
}

TEST(ConnectString, CutsOutputsAtWholeCharacters) {
  EXPECT_EQ(parse(Locale(), "[J]@host", 2), "[|[|h||0");
  EXPECT_EQ(parse(Locale(), "[J]@host", 0), "||||0");
  EXPECT_EQ(parse(Locale(".AL32UTF8"), "aé/日本", 6), "aé|日|||0");
  EXPECT_EQ(parse(Locale(".IBM930"), "日本/A日", 6), "日|A日|||0");
  EXPECT_EQ(parse(Locale(".IBM930"), "日本/A日", 5), "日|A|||0");
  EXPECT_EQ(parse(Locale(".AL16UTF16"), "abc", 5), "a||||0");
}

TEST(ConnectString, ShortFormsHoldTheWholeTextOfLittleEndianUnits) {
  const Locale locale;
  ASSERT_TRUE(lxhnmod(locale.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, false, locale.glo()));
  const char16_t name[] = u"s\u2F00\u4000[p]";  // the bytes of "/" and "@", the other way round
  const ExactBuffer text(std::string_view(reinterpret_cast<const char*>(name), sizeof name));
  const ExactBuffer user(text.size()), password(text.size()), service(text.size());
  ub4 role, error;
  EXPECT_TRUE(lmxconpar(text.data(), locale.handle(), locale.glo(), user.data(), password.data(),
                        service.data(), &role, 0, &error));
  EXPECT_EQ(user.text(), text.text());
}

TEST(ConnectString, ReportsLackOfMemory) {
  const Locale locale;
  const std::string name(300, 'n');
  const std::string text = name + "@'" + name + "'";
  ASSERT_EQ(parse(locale, text), name + "||" + name + "||0");
  for_each_allocation_failure([&] {
    const std::string result = parse(locale, text);
    EXPECT_THAT(result, testing::AnyOf("error 1", name + "||" + name + "||0"));
    return result != "error 1";
  });
}

}  // namespace
}  // namespace tessel::test
