#include <gtest/gtest.h>
#include <tesselcore/url.h>

#include <string>
#include <utility>

#include "support/exact_buffer.h"

namespace tessel::test {
namespace {

using TextPair = std::pair<const char*, const char*>;

struct Parsed {
  explicit Parsed(std::string url) : text(std::move(url)) {
    valid = lpuparse(text.c_str(), work.chars(), &parts) != 0;
  }

  std::string text;
  ExactBuffer work{LPU_TEXT_SIZE};
  lpuparts parts{};
  bool valid;
};

std::string describe(const lpuparts& parts) {
  std::string text = std::to_string(parts.scheme_number) + (parts.rooted != 0 ? " rooted" : "");
  const TextPair fields[] = {{"user", parts.user},      {"password", parts.password},
                             {"host", parts.host},      {"directory", parts.directory},
                             {"file", parts.file_name}, {"parameters", parts.parameters},
                             {"query", parts.query},    {"fragment", parts.fragment}};
  for (const auto& [name, value] : fields) {
    if (value != nullptr) text += " " + std::string(name) + "=" + value;
  }
  return parts.port == 0 ? text : text + " port=" + std::to_string(parts.port);
}

std::string compose(const lpuparts& parts) {
  const ExactBuffer output(LPU_TEXT_SIZE);
  return lpucompose(&parts, output.chars()) ? output.chars() : "too long";
}

std::string resolve(const std::string& base, const std::string& reference) {
  const Parsed from(base);
  const Parsed relative(reference);
  const ExactBuffer path(LPU_TEXT_SIZE);
  lpuparts result;
  return lpuresolve(&from.parts, &relative.parts, &result, path.chars()) ? compose(result)
                                                                         : "fails";
}

TEST(UrlParts, AreSplitAndComposedAgain) {
  const TextPair cases[] = {
      {"http://u:p:q@h:8080/a/b/c.html;p?q=1#f?",
       "3 rooted user=u password=p:q host=h directory=a/b file=c.html parameters=p query=q=1 "
       "fragment=f? port=8080"},
      {"ftp://[::1]:65535/x", "4 rooted host=::1 file=x port=65535"},
      {"https://h:", "8 rooted host=h"},
      {"http://[::1]", "3 rooted host=::1"},
      {"HTTP://h/d/", "1 rooted host=h directory=d"},
      {"http://127.0.0.1:80;@h/x;p",
       "3 rooted user=127.0.0.1 password=80; host=h file=x parameters=p"},
      {"a;b:c", "0 file=a parameters=b:c"},
      {"file:///x", "2 rooted host= file=x"},
      {"file:/x", "2 rooted file=x"},
      {"C:\\temp\\a b.txt", "2 file=C:\\temp\\a b.txt"},
      {"/vlmdb/a b/{c}", "6 rooted directory=vlmdb/a b file={c}"},
      {"xvlmdb/a", "0 directory=xvlmdb file=a"},
      {"vlmdb", "0 file=vlmdb"},
      {"a/b:c", "0 directory=a file=b:c"},
      {"", "0"},
  };
  for (const auto& [text, description] : cases) {
    const Parsed url(text);
    ASSERT_TRUE(url.valid) << text;
    char texts[100];
    lpuparts copy;
    ASSERT_TRUE(lpucopy(&copy, texts, &url.parts));
    std::fill_n(url.work.data(), url.work.size(), 0);
    EXPECT_EQ(describe(copy), description);
    EXPECT_EQ(compose(copy), text);
  }
  EXPECT_EQ(describe(Parsed("URL:url:gopher://h/a/..").parts), "5 rooted host=h directory=a/..");
}

TEST(UrlParts, MustBeWellFormed) {
  for (const char* text : {"http://[1234]/", "http://[::1/", "http://[::1]h/", "http://a@b@h/",
                           "http://h:80;/", "http://@h/", "http:///x", "http://h:8a/",
                           "http://h:65616/", "http://h:99999999999999999999/", "a b", "http://h/{",
                           "/\xC3\xA4", "http://h/vlmdb/a\r\nb"}) {
    EXPECT_FALSE(Parsed(text).valid) << text;
  }
  Parsed iri("http://h/a b/\xC3\xA4");
  EXPECT_TRUE(lpuparseiri(iri.text.c_str(), iri.work.chars(), &iri.parts));
}

TEST(UrlParts, HaveTheirLimits) {
  EXPECT_EQ(compose(Parsed(std::string(2046, 'a')).parts), std::string(2046, 'a'));
  EXPECT_TRUE(Parsed(std::string(2047, 'a')).valid);
  EXPECT_EQ(compose(Parsed(std::string(2047, 'a')).parts), "too long");
  EXPECT_FALSE(Parsed(std::string(2048, 'a')).valid);
  EXPECT_TRUE(Parsed("c:" + std::string(2046, 'a')).valid);
  const std::string directory = std::string(1500, 'd') + "/";
  EXPECT_EQ(resolve("http://h/" + directory, directory), "fails");
}

// RFC 3986, 5.4, without the base's parameters and query, which are inherited here.
TEST(UrlResolving, FollowsTheStandardsExamples) {
  const TextPair cases[] = {
      {"gopher:h", "gopher:h"},     {"g", "http://a/b/c/g"},
      {"./g", "http://a/b/c/g"},    {"g/", "http://a/b/c/g/"},
      {"/g", "http://a/g"},         {"//g", "http://g"},
      {"g?y", "http://a/b/c/g?y"},  {"#s", "http://a/b/c/d#s"},
      {"g#s", "http://a/b/c/g#s"},  {"g;x?y#s", "http://a/b/c/g;x?y#s"},
      {".", "http://a/b/c/"},       {"./", "http://a/b/c/"},
      {"..", "http://a/b/"},        {"../", "http://a/b/"},
      {"../g", "http://a/b/g"},     {"../../g", "http://a/g"},
      {"/./g", "http://a/g"},       {"g.", "http://a/b/c/g."},
      {"..g", "http://a/b/c/..g"},  {"./../g", "http://a/b/g"},
      {"./g/.", "http://a/b/c/g/"}, {"g/./h", "http://a/b/c/g/h"},
      {"g/../h", "http://a/b/c/h"}, {"g?y/../x", "http://a/b/c/g?y/../x"},
      {"http:g", "http://a/b/c/g"}, {"g#s/./x", "http://a/b/c/g#s/./x"},
  };
  for (const auto& [reference, expected] : cases) {
    EXPECT_EQ(resolve("http://a/b/c/d", reference), expected) << reference;
  }
}

TEST(UrlResolving, InheritsCredentialsOnlyWithTheHost) {
  const std::string base = "http://u:p@h:81/a/b.html?x";
  EXPECT_EQ(resolve(base, "c.html"), "http://u:p@h:81/a/c.html?x");
  EXPECT_EQ(resolve(base, "../../c"), "http://u:p@h:81/../c?x");
  EXPECT_EQ(resolve(base, "//other/c?y"), "http://other/c?y");
  EXPECT_EQ(resolve(base, "http://v@other/c?y"), "http://v@other/c?y");
  EXPECT_EQ(resolve("http://h:81/a/secret;p?x", "//other#f"), "http://other#f");
  EXPECT_EQ(resolve("http://h:81/a/secret;p?x", "//h/c"), "http://h/c");
  EXPECT_EQ(resolve("http://h:81/a/b;p?x", "//H:81/c"), "http://H:81/c;p?x");
  EXPECT_EQ(resolve(base, "vlmdb/t"), "vlmdb/t");
}

TEST(UrlSimplifying, NamesTheSameResource) {
  const TextPair cases[] = {
      {"/a/./b//c/../d", "/a/b/d"},
      {"/a/b/..", "/a/"},
      {"/a/.", "/a/"},
      {"/a/../../../b", "/../../b"},
      {"//a//b", "//a/b"},
      {"a/../b", "a/../b"},
      {"/a/b/../c?x/../y;z", "/a/c?x/../y;z"},
      {"/a/../b?c:/d/./e", "/b?c:/d/./e"},
      {"http://U@H:80/A/B/../C?Q#F", "http://U@h/A/C?Q#F"},
      {"http://H/a/./b?u=http://X:80/./y", "http://h/a/b?u=http://X:80/./y"},
      {"http://H?Q/./R", "http://h?Q/./R"},
      {"ftp://h:/x", "ftp://h/x"},
      {"ftp://h:80/x", "ftp://h:80/x"},
      {"https://[::A]:443", "https://[::a]"},
      {"http://h/a/../b", "http://h/a/../b"},
      {"file:/a/b/../c", "file:/a/c"},
      {"http://h/news:Today?Key=AbC", "http://h/news:Today?Key=AbC"},
      {"file:/news:A/./B", "file:/news:A/B"},
      {"news:Id/../X@HOST", "news:Id/../X@host"},
  };
  for (const auto& [text, expected] : cases) {
    const ExactBuffer buffer(std::string(text) + '\0');
    lpusimplify(buffer.chars());
    EXPECT_STREQ(buffer.chars(), expected);
  }
}

TEST(UrlEncoding, EscapesAndUnescapes) {
  char escaped[] = "%41%2f[%41]%4F%g1%4";
  EXPECT_STREQ(lpudecode(escaped), "A/[%41]O%g1%4");
  EXPECT_STREQ(lpudecode(nullptr), "");
  const ExactBuffer output(12);
  EXPECT_STREQ(lpuencode("a %|\xE4", output.chars(), 12), "a%20%%7C%E4");
  EXPECT_EQ(lpuencode("a %|\xE4", output.chars(), 11), nullptr);
  for (const char* unchanged : {"", "a/b?c", "c:\\a b"}) {
    EXPECT_EQ(lpuencode(unchanged, nullptr, 0), unchanged);
  }
}

// RFC 4648, 10.
TEST(UrlEncoding, WritesBase64) {
  const std::pair<std::string, std::string> cases[] = {
      {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foobar", "Zm9vYmFy"}, {"\xFB\xFF\xBF", "+/+/"}};
  for (const auto& [plain, encoded] : cases) {
    const ExactBuffer text(encoded.size() + 1);
    EXPECT_EQ(lpu64encode(text.chars(), plain.c_str()),
              std::count(encoded.begin(), encoded.end(), '='));
    EXPECT_EQ(text.chars(), encoded);
  }
  const ExactBuffer output(4);
  ub4 size = 3;
  EXPECT_EQ(lpubase64encode(output.chars(), &size, "\0\0", 2), 0U);
  size = 4;
  EXPECT_EQ(output.text(lpubase64encode(output.chars(), &size, "\0\0", 2)), "AAA=");
}

TEST(UrlPath, IsWrittenInEachStyle) {
  const struct {
    const char* url;
    ub4 style;
    const char* path;
  } cases[] = {
      {"file:/etc/a%20b", LPU_PATH_DEFAULT, "/etc/a b"},
      {"cache://LOCALHOST/x", LPU_PATH_SYSTEM, "/x"},
      {"a/b", LPU_PATH_SYSTEM, "a/b"},
      {"/dka0/users/data/a.txt", LPU_PATH_DEVICE, "DKA0:[USERS.DATA]A.TXT"},
      {"/dka0/a.txt", LPU_PATH_DEVICE, "DKA0:A.TXT"},
      {"a/b/c", LPU_PATH_DEVICE, "[.A.B]C"},
      {"file:/c:/x/y.txt", LPU_PATH_DRIVE, "c:\\x\\y.txt"},
      {"/x/y.txt", LPU_PATH_DRIVE, "\\x\\y.txt"},
      {"/y.txt", LPU_PATH_DRIVE, "\\y.txt"},
      {"/x", 4, nullptr},
      {"file:///etc/x", LPU_PATH_SYSTEM, nullptr},
      {"http://localhost/x", LPU_PATH_SYSTEM, nullptr},
      {"a.key%00.txt", LPU_PATH_SYSTEM, nullptr},
  };
  for (const auto& [url, style, path] : cases) {
    EXPECT_STREQ(lpupath(url, ExactBuffer(LPU_TEXT_SIZE).chars(), style), path) << url;
  }
}

}  // namespace
}  // namespace tessel::test
