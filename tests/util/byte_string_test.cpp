#include <gmock/gmock.h>
#include <iconv.h>
#include <tesselcore/byte_string.h>
#include <tesselcore/obsolete.h>

#include <cstring>
#include <map>
#include <random>

#include "support/exact_buffer.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

using namespace std::literals;

TEST(ByteString, ComparisonsTellWhereAndHowTextsPart) {
  const struct {
    std::string_view a, b;
    int blank_padded, zero_padded, position, difference;
  } cases[] = {
      {"", "", 0, 0, 0, 0},
      {"abc", "abd", -3, -3, -3, -1},
      {"ab", "ab  ", 0, -3, -3, -2},
      {"ab", "ab c", -4, -3, -3, -2},
      {"ab", "ab\0\0"sv, 3, 0, -3, -2},
      {"0123456789\xFF", "0123456789\x01", 11, 11, 11, 254},
      {"0123456X89abcdef", "0123456789abcdef", 8, 8, 8, 'X' - '7'},
  };
  for (const auto& c : cases) {
    for (const int sign : {1, -1}) {
      const ExactBuffer a(sign == 1 ? c.a : c.b);
      const ExactBuffer b(sign == 1 ? c.b : c.a);
      SCOPED_TRACE(a.text() + " against " + b.text());
      EXPECT_EQ(lstcpad(a.data(), a.size(), b.data(), b.size()), sign * c.blank_padded);
      EXPECT_EQ(lstczpad(a.data(), a.size(), b.data(), b.size()), sign * c.zero_padded);
      EXPECT_EQ(lmebucp(a.data(), a.size(), b.data(), b.size()), sign * c.position);
      EXPECT_EQ(lmebco(a.data(), a.size(), b.data(), b.size()), sign * c.difference);
    }
  }
  EXPECT_EQ(lstcppad("a", 1, "a\xE9", 2, '\xE9'), 0);
  // The result keeps its sign for any length.
  for (const size_t length : {size_t{1} << 31, size_t{1} << 32}) {
    EXPECT_GT(lmebco("", length, "", 0), 0);
    EXPECT_LT(lmebco("", 0, "", length), 0);
  }
}

TEST(ByteString, IgnoresAndChangesCase) {
  EXPECT_EQ(lstclo("Abc", "aBC"), 0);
  EXPECT_EQ(lstclo("aZ", "a_"), 'z' - '_');
  EXPECT_EQ(lstclo("a", "A\xE9"), -0xE9);
  EXPECT_EQ(lstmclo("a\0B", "A\0c", 3), -1);

  char text[32];
  EXPECT_STREQ(lstlo(text, "MiXed 1"), "mixed 1");
  EXPECT_STREQ(lstup(text, text), "MIXED 1");
  EXPECT_STREQ(lstcap(text, "hello wORLD 9x"), "Hello WORLD 9X");
  std::strcpy(text, "abcdef");
  lstmup(text + 2, text, 4);
  EXPECT_STREQ(text, "abABCD");
  lstmlo(text, text + 2, 4);
  EXPECT_STREQ(text, "abcdCD");
}

TEST(ByteString, PadsAndJustifiesInPlace) {
  char text[16] = "ab";
  EXPECT_STREQ(lstrj(text, text, 4, '*'), "**ab");
  EXPECT_STREQ(lstpad(text, text + 1, 5, '.'), "*ab..");
  EXPECT_STREQ(lstpad(text, "abc", 2, '*'), "abc");
  EXPECT_STREQ(lstrj(text, "abcdef", 3, '*'), "abc");
}

TEST(ByteString, TurnsBlanksIntoTabsAndBack) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"        x", "\tx"},
      {"abcdefg x", "abcdefg x"},
      {"a       ", "a"},
      {"   ", ""},
      {"abcdef    x", "abcdef\t  x"},
      {"abc\nab      x", "abc\nab\tx"},
      {"a  b            c", "a  b\t\tc"}};
  for (const auto& [spaced, tabbed] : cases) {
    const ExactBuffer output(spaced.size());
    EXPECT_EQ(output.text(lstcprs(spaced.data(), output.data(), spaced.size())), tabbed);
  }
  const ExactBuffer output(17);
  EXPECT_EQ(output.text(lstrtb(output.data(), "ab\tc\n\td", 7)), "ab      c\n      d");
}

TEST(ByteString, AppendsWithinItsBound) {
  const ExactBuffer buffer(4);
  char* const end = buffer.chars() + 4;
  char* cursor = buffer.chars();
  lstap(&cursor, end, "a", "", "b", nullptr);
  EXPECT_EQ(cursor, buffer.chars() + 2);
  lcsap(&cursor, end, "cde", "f", nullptr);
  EXPECT_EQ(buffer.text(), "abc\0"sv);
  EXPECT_EQ(cursor, end - 1);

  cursor = buffer.chars() + 1;
  lstap(&cursor, cursor, "x", nullptr);
  EXPECT_EQ(buffer.text(), "abc\0"sv);
  EXPECT_EQ(cursor, buffer.chars() + 1);

  EXPECT_EQ(lcscpn(buffer.chars(), "x", "yz", nullptr), end - 1);
  EXPECT_STREQ(buffer.chars(), "xyz");
}

TEST(ByteString, SplitsTokens) {
  char text[] = ",a,;bc,";
  char* save = nullptr;
  EXPECT_EQ(lsttokr(nullptr, ",", &save), nullptr);
  EXPECT_STREQ(lsttokr(text, ",;", &save), "a");
  EXPECT_STREQ(lsttokr(nullptr, ",;", &save), "bc");
  EXPECT_EQ(lsttokr(nullptr, ",;", &save), nullptr);
  EXPECT_EQ(save, text + 7);
}

TEST(ByteString, ReplacesAsFarAsThereIsRoom) {
  const struct {
    std::string_view pattern, replacement;
    size_t room;
    std::string_view copied;
    size_t left;
    std::string_view in_place;
    int stop;
  } cases[] = {{"X", "YY", 6, "aYYbYY", 0, "aYYbYY", -1}, {"X", "YY", 5, "aYYb", 1, "aYYbX", 4},
               {"X", "XX", 9, "aXXbXX", 0, "aXXbXX", -1}, {"X", "", 4, "ab", 0, "ab", -1},
               {"a", "123", 4, "123X", 2, "aXbX", 0},     {"Xc", "!", 4, "aXbX", 0, "aXbX", -1},
               {"", "!", 4, "aXbX", 0, "aXbX", -1}};
  const ExactBuffer source("aXbX");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.copied);
    const ExactBuffer buffer(c.room);
    size_t left;
    size_t length = lstcpyr(buffer.data(), c.room, source.data(), 4, c.pattern.data(),
                            c.pattern.size(), c.replacement.data(), c.replacement.size(), &left);
    EXPECT_EQ(buffer.text(length), c.copied);
    EXPECT_EQ(left, c.left);

    std::memcpy(buffer.data(), source.data(), 4);
    ub1* stop;
    length = lstrep(buffer.data(), 4, c.room, c.pattern.data(), c.pattern.size(),
                    c.replacement.data(), c.replacement.size(), &stop);
    EXPECT_EQ(buffer.text(length), c.in_place);
    EXPECT_EQ(stop, c.stop < 0 ? nullptr : buffer.data() + c.stop);
  }
}

// What lstrep() gives, and the offset of its `stop`, or npos.
std::pair<std::string, size_t> replaced(std::string text, size_t capacity, std::string_view pattern,
                                        std::string_view replacement) {
  size_t at = text.find(pattern);
  while (at != std::string::npos && text.size() - pattern.size() + replacement.size() <= capacity) {
    text.replace(at, pattern.size(), replacement);
    at = text.find(pattern, at + replacement.size());
  }
  return {text, at};
}

TEST(ByteString, SearchesAgreeWithTheStandardLibrary) {
  std::mt19937 random(1);
  const auto random_text = [&](size_t longest) {
    std::string text(random() % (longest + 1), 'a');
    for (char& c : text) c = "aab\xFF"[random() % 4];
    return text;
  };
  HostAllocator allocator;
  for (int round = 0; round < 3000; ++round) {
    const std::string text = random_text(40);
    const std::string pattern = random_text(6);
    const ExactBuffer bytes(text);
    ASSERT_EQ(lstss(bytes.data(), text.size(), pattern.data(), pattern.size()),
              std::min(text.find(pattern), text.size()));

    if (round % 10 == 0) allocator.refuse_request(0);
    ub4 bad[LST_BYTE_VALUES];
    std::vector<ub4> good(pattern.size() + 1);
    lstpmpbm(pattern.data(), pattern.size(), bad, good.data());
    size_t expected = text.find(pattern);
    for (ub4 wanted = 1;; ++wanted, expected = text.find(pattern, expected + 1)) {
      ub4 count = wanted;
      ub4 position;
      const bool found = lstpmbm(bytes.data(), text.size(), pattern.data(), pattern.size(), &count,
                                 &position, bad, good.data());
      ASSERT_EQ(found, expected != std::string::npos) << pattern << " in " << text;
      ASSERT_EQ(position, found ? expected : 0);
      ASSERT_EQ(count, found ? 0 : wanted - 1);
      if (!found) break;
    }

    if (pattern.empty()) continue;
    const std::string replacement = random_text(8);
    const ExactBuffer buffer(text.size() + random() % 20);
    std::copy(text.begin(), text.end(), buffer.chars());
    ub1* stop;
    const size_t length = lstrep(buffer.data(), text.size(), buffer.size(), pattern.data(),
                                 pattern.size(), replacement.data(), replacement.size(), &stop);
    const size_t stopped_at = stop == nullptr ? std::string::npos : stop - buffer.data();
    ASSERT_EQ(std::pair(buffer.text(length), stopped_at),
              replaced(text, buffer.size(), pattern, replacement));
  }
}

void expect_table(const char* to, const char* from, void* (*translate)(void*, const void*, size_t),
                  const std::map<int, int>& departures) {
  iconv_t converter = iconv_open(to, from);
  for (int byte = 0; byte < 256; ++byte) {
    char source = static_cast<char>(byte);
    ub1 expected;
    char* in = &source;
    char* out = reinterpret_cast<char*>(&expected);
    size_t in_left = 1;
    size_t out_left = 1;
    ASSERT_EQ(iconv(converter, &in, &in_left, &out, &out_left), 0u);
    ub1 result;
    translate(&result, &source, 1);
    EXPECT_EQ(result, departures.contains(byte) ? departures.at(byte) : expected) << byte;
  }
  iconv_close(converter);
}

TEST(ByteString, EbcdicIsCodePage1047ButForTenEntries) {
  expect_table("IBM1047", "ISO-8859-1", slsta2e,
               {{0x0A, 0x15}, {0x81, 0x36}, {0x8D, 0x38}, {0x96, 0x09}, {0x98, 0x21}});
  expect_table("ISO-8859-1", "IBM1047", slste2a,
               {{0x15, 0x0A}, {0x09, 0x96}, {0x21, 0x98}, {0x36, 0x81}, {0x38, 0x8D}});
  EXPECT_EQ(slstgeatbl()[slstgaetbl()['A']], 'A');
}

TEST(ByteString, SwapsRangesOfEveryLength) {
  const std::string_view digits = "01234567890123456789";
  const std::string_view letters = "abcdefghijklmnopqrst";
  for (size_t length = 0; length <= digits.size(); ++length) {
    const ExactBuffer a(digits.substr(0, length));
    const ExactBuffer b(letters.substr(0, length));
    slmeswap(a.data(), b.data(), length);
    EXPECT_EQ(a.text(), letters.substr(0, length));
    EXPECT_EQ(b.text(), digits.substr(0, length));
  }
}

}  // namespace
}  // namespace tessel::test
