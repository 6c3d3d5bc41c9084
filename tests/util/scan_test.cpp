/*
 * Runs formats through two scanners, scan_stream on a stdio stream and slstscanf on a string, and
 * requires the same result and the same stored bytes from both. scan() opens the stream, fills one
 * Scan per engine and returns the one read from text; the tests then hold it against std::sscanf,
 * or against fixed results where the engines go their own way. What is left in the stream tells
 * how far the input was consumed.
 */
#include <gmock/gmock.h>
#include <tesselcore/scan.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <cwchar>

#include "support/host_locale.h"
#include "support/scanning.h"

namespace tessel::test {
namespace {

// Room for three values of any kind; what is not stored stays recognisable.
struct Scan {
  using Slot = std::array<char, 32>;

  template <typename Engine>
  explicit Scan(Engine engine) {
    for (Slot& slot : slots) slot.fill('#');
    // Three pointers are passed whatever the format; those beyond its conversions go unused.
    result = engine(&slots[0], &slots[1], &slots[2]);
  }

  int integer(size_t index) const { return *reinterpret_cast<const int*>(&slots[index]); }

  alignas(16) std::array<Slot, 3> slots;
  int result;
};

// Runs both engines, which must agree. `rest` is what the stream has left.
Scan scan(std::string text, const char* format, std::string* rest = nullptr) {
  // fmemopen may refuse a size of zero, so empty input comes from /dev/null instead.
  FILE* stream =
      text.empty() ? std::fopen("/dev/null", "r") : fmemopen(text.data(), text.size(), "r");
  const Scan from_stream([&](auto... slots) { return scan_stream(stream, format, slots...); });
  for (int c; rest != nullptr && (c = std::getc(stream)) != EOF;) *rest += static_cast<char>(c);
  std::fclose(stream);
  const Scan from_text([&](auto... slots) { return slstscanf(text.c_str(), format, slots...); });
  EXPECT_EQ(from_stream.result, from_text.result);
  EXPECT_EQ(from_stream.slots, from_text.slots);
  return from_text;
}

TEST(Scan, AgreesWithTheCLibrary) {
  const std::pair<const char*, const char*> cases[] = {
      {"12x", "%d%n"},
      {"0x1A 017 -17", "%i %i %i"},
      {"12345", "%3d%hd%n"},
      {"-5 -5", "%1d"},
      {"-12 +7", "%2d%d%u"},
      {"ff 0XFF 778", "%x%lX%o"},
      {"0x7ffc00001234", "%p"},
      {"99999999999999999999 -1", "%ld %lu"},
      {"1.5 -.25e+2 3.", "%f%lg%E"},
      {"1.2345", "%4lf%d"},
      {". 1", "%f"},
      {"  two words", "%s%3s%s"},
      {" abcd", "%c%2c%n"},
      {"ab,cd", "%[^,],%[a-c]%n"},
      {"]x]y", "%[]x]%n"},
      {"a-z]", "%[^]]%n"},
      {"a-zb", "%[z-a]%n"},
      {"-a-b", "%[a-]%n"},
      {"\xE9\xFF!", "%[\x80-\xFF]"},
      {"1 2 3", "%*d %d%*s%hn"},
      {"50% off", "%d%% %s"},
      {"a:1", "a;%d"},
      {"7", "%d %d"},
      {"", "%d"},
      {"  ", "%s"},
      {"", "%c"},
      {"a", "ab"},
      {"x", "%d"},
      {"-", "%d"},
  };
  for (const auto& [text, format] : cases) {
    SCOPED_TRACE(std::string(format) + " on " + text);
    const Scan ours = scan(text, format);
    const Scan theirs(
        [t = text, f = format](auto... slots) { return std::sscanf(t, f, slots...); });
    EXPECT_EQ(ours.result, theirs.result);
    EXPECT_EQ(ours.slots, theirs.slots);
  }
}

TEST(Scan, StopsInItsOwnWays) {
  // Characters read on the way to a failure are not all put back: 1e+x fails at the x with 1e+
  // already gone, whereas a completed %d leaves the space after 12 in the stream.
  const struct {
    const char *text, *format;
    int result;
    const char* rest;
  } cases[] = {{"12", "%lld", 0, "12"},  {"", "%lld", -1, ""},   {"1e+x", "%f", 0, "x"},
               {"1e", "%f", 0, ""},      {"abc", "ax", 0, "c"},  {"abc", "%[b]", 0, "bc"},
               {"abc", "%[ab", 0, "bc"}, {"12", "%0d", 0, "12"}, {"ab", "%5c", 1, ""},
               {" %", "%%", 0, "%"},     {"1", "%*d %d", 0, ""}, {"", " ", -1, ""},
               {"1", "%", 0, "1"},       {"12 3", "%d", 1, " 3"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.format) + " on " + c.text);
    std::string rest;
    EXPECT_EQ(scan(c.text, c.format, &rest).result, c.result);
    EXPECT_EQ(rest, c.rest);
  }
  // On an empty format the two engines differ, -1 against 0, so scan() with its demand for
  // agreement cannot be used.
  EXPECT_EQ(slstscanf("x", ""), -1);
  EXPECT_EQ(scan_stream(stdin, ""), 0);
}

// Such a stream gives no bytes, and no error number either.
TEST(Scan, AStreamOfWideCharactersEndsAScan) {
  FILE* stream = std::fopen("/dev/null", "r");
  std::fwide(stream, 1);
  // A stale EINTR is planted, since a scanner that trusted it could take the failed read for an
  // interrupted one and try again without end.
  errno = EINTR;
  EXPECT_EQ(scan_stream(stream, "%*d"), -1);
  std::fclose(stream);
}

TEST(Scan, ReadsBinaryLongDoublesAndAtMost512Digits) {
  // Binary digits stop at the 2, so 101 with its sign gives -5.
  EXPECT_EQ(scan("-1012", "%b").integer(0), -5);
  // The width is capped at 512: 511 zeros and the 4 make the first number, and the 2 is left for
  // the second.
  const Scan limited = scan(std::string(511, '0') + "42", "%99999999999d%d");
  EXPECT_EQ(limited.integer(0), 4);
  EXPECT_EQ(limited.integer(1), 2);
  long double value;
  EXPECT_EQ(slstscanf("0.1", "%Lf", &value), 1);
  // The literal is a double, so where long double is wider, equality needs a scanned value rounded
  // to double as well.
  EXPECT_EQ(value, 0.1);
}

TEST(Scan, APeriodIsTheDecimalPointInEveryLocale) {
  // This locale writes decimals with a comma, so a conversion that followed it would stop after
  // the 2.
  const HostLocale german("de_DE");
  double value = 0;
  EXPECT_EQ(slstscanf("2.5", "%lf", &value), 1);
  EXPECT_EQ(value, 2.5);
}

}  // namespace
}  // namespace tessel::test
