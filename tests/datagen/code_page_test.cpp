// Every character of every table-driven set, both ways, against a converter that the builder did
// not read: ICU for the sets that come from the C library's charmaps, and iconv for the others.
#include <gtest/gtest.h>
#include <iconv.h>
#include <tesselcore/convert.h>
#include <unicode/ucnv.h>

#include <algorithm>
#include <map>
#include <memory>

#include "base/utf16.h"
#include "locale/format/charset.h"
#include "shipped.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// A default Peer means that the first outside name serves and that no differences are expected.
struct Peer {
  // Where the peer knows the set by another name than its first outside name.
  std::string name;
  // The characters on which the two disagree, as ours.
  std::u32string differences;
  // How many characters only the peer has: its vendor's extensions, for the most part.
  size_t extensions = 0;
};

// Keyed by our name for the set. The test compares for equality, so an entry that no longer
// applies fails just as a new difference does. The characters stand in ascending order without
// repeats, because the test sorts its findings before it compares them.
const std::map<std::string, Peer> kPeers = {
    {"TIS-620", {.extensions = 10}},
    {"IBM-THAI", {"IBM1160", U"\u0E4C"}},
    {"AR8EBCDICX", {.extensions = 1}},
    {"IBM420", {.extensions = 1}},
    {"IBM1026", {"", U"\u00AF\u00B8\u20BA"}},
    {"IBM437", {"", U"\u00B5"}},
    {"IBM852", {"", U"\u00AC"}},
    {"IBM860", {"", U"\u00B5"}},
    {"IBM861", {"", U"\u00B5"}},
    {"IBM862", {"", U"\u00B5"}},
    {"IBM863", {"", U"\u00B5"}},
    {"IBM865", {"", U"\u00B5"}},
    {"IBM869", {"", U"\u00B7\u0384"}},
    {"MACINTOSH", {"", U"\u2206"}},
    {"X-MAC-CYRILLIC", {"", U"\u00A4"}},
    {"HP-ROMAN8", {"", U"\u00A0\u00AF\u00B0\u00B5\u02CB\u2014\u20A4"}},
    {"WINDOWS-1253", {.extensions = 1}},
    {"IBM278", {"", U"\\\u00C9"}},
    {"IBM285", {"", U"\u00AF"}},
    {"IBM424", {"", U"\u00B1\u2017\u2022\u203E"}},
    {"IBM870", {"", U"\u02D9"}},
    {"IBM871", {"", U"\u00DE\u00FE"}},
    {"IBM01140", {"IBM1140"}},
    {"IBM01141", {"IBM1141"}},
    {"IBM01148", {"IBM1148"}},
    // ICU has its vendors' variants of these.
    {"EUC-JP", {"", U"\u00A2\u00A3\u00AC\u2016\u2212\u301C", 481}},
    {"SHIFT-JIS", {"", U"\u00A2\u00A3\u00AC\u2016\u2212\u301C", 845}},
    {"EUC-KR", {"", U"\u00AE\u20AC\u327E"}},
    {"GB2312", {"", U"\uFF07", 29}},
    // Later editions give these two-byte codes that are for private use in ours.
    {"GB18030",
     {"",
      U"\u1E3F\u9FB4\u9FB5\u9FB6\u9FB7\u9FB8\u9FB9\u9FBA\u9FBB"
      U"\uFE10\uFE11\uFE12\uFE13\uFE14\uFE15\uFE16\uFE17\uFE18\uFE19"}},
    // We leave out the supplementary ideographs.
    {"EUC-TW",
     {"",
      U"\u2013\u2016\u2032\u2035\u2609\u2641\u30FB\u488C\u4D56\u5344\u5759\u5B90"
      U"\u5CD5\u5E71\u6E7C\u7193\u79CC\u80BB\u98E4\uFE31\uFE32\uFE65\uFE66\uFF5C",
      31294}},
    // ICU has other variants of some symbols, and keeps strokes and late ideographs in private use.
    {"BIG5-HKSCS",
     {"",
      U"\u00A2\u00A3\u00A5\u2022\u203E\u223C\u23DA\u23DB\u2609\u2641\u31C0\u31C1"
      U"\u31C2\u31C3\u31C4\u31C5\u31C6\u31C7\u31C8\u31C9\u31CA\u31CB\u31CC\u31CD"
      U"\u31CE\u31CF\u9F96\u9F97\u9FA6\u9FA7\u9FA8\u9FA9\u9FAA\u9FAB\u9FAC\u9FAD"
      U"\u9FAE\u9FAF\u9FB0\u9FB1\u9FB2\u9FB3\uFF0F\uFF3C\uFF64",
      8}},
};

// The result is empty where a converter has no mapping.
class Converter {
 public:
  // The test owns its peer through a pointer to this base, so the destructor has to be virtual.
  virtual ~Converter() = default;
  // Both directions exchange UTF-16 as big-endian bytes and are given one character at a time.
  virtual std::string to_utf16(const std::string& bytes) = 0;
  virtual std::string from_utf16(const std::string& units) = 0;
};

class Ours : public Converter {
 public:
  explicit Ours(const std::string& name) : set_(locale_.charset(name)) {}

  locale::CharsetView set() const { return set_; }
  std::string to_utf16(const std::string& bytes) override {
    const std::string units = convert(bytes, set_, utf16_);
    // A replacement character, FF FD, at the start means that our set has no mapping.
    return units.find("\xFF\xFD") == 0 ? "" : units;
  }
  std::string from_utf16(const std::string& units) override {
    const std::string bytes = convert(units, utf16_, set_);
    // The warning belongs to the latest conversion, so it is read directly after it. Any warning
    // makes the result count as no mapping.
    return locale_.results().lxlocwarn == 0 ? bytes : "";
  }

 private:
  std::string convert(const std::string& text, const lxdcs* from, const lxdcs* to) {
    char out[16];
    return {out, lxgcnv(out, to, sizeof out, text.data(), from, text.size(), locale_.glo())};
  }

  Locale locale_;
  const lxdcs* set_;
  const lxdcs* utf16_ = locale_.charset(LX_CHARSET_AL16UTF16);
};

class Icu : public Converter {
 public:
  // Members are initialized in the order of their declaration, and ICU does nothing when it is
  // handed a failed status. So status_ has to stand before converter_ in the class, to be zero
  // when ucnv_open receives it.
  explicit Icu(const std::string& name) : converter_(ucnv_open(name.c_str(), &status_)) {
    // ICU substitutes what it cannot map by default. Stopping turns such a character into an
    // error, which convert() reports as an empty string.
    ucnv_setToUCallBack(converter_, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status_);
    ucnv_setFromUCallBack(converter_, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr,
                          &status_);
  }
  ~Icu() override { ucnv_close(converter_); }

  // False when ICU does not know the name; open_peer() asks this before it lets the converter be
  // used.
  bool exists() const { return converter_ != nullptr; }
  std::string to_utf16(const std::string& bytes) override {
    return convert(bytes, [&](auto... rest) {
      return ucnv_toAlgorithmic(UCNV_UTF16_BigEndian, converter_, rest...);
    });
  }
  std::string from_utf16(const std::string& units) override {
    return convert(units, [&](auto... rest) {
      return ucnv_fromAlgorithmic(converter_, UCNV_UTF16_BigEndian, rest...);
    });
  }

 private:
  // Adds the buffer, the text and the status to whichever ICU call the lambda makes, so both
  // directions share one treatment of errors.
  template <typename Call>
  std::string convert(const std::string& text, Call call) {
    char out[16];
    // A failure from the character before would otherwise make this call return at once, and each
    // later one too.
    status_ = U_ZERO_ERROR;
    const int32_t length = call(out, 16, text.data(), static_cast<int32_t>(text.size()), &status_);
    // U_SUCCESS also accepts warnings, such as the one for an output without a terminator. The
    // length is given explicitly, so that does no harm.
    return U_SUCCESS(status_) ? std::string(out, length) : "";
  }

  UErrorCode status_ = U_ZERO_ERROR;
  UConverter* converter_;
};

class Iconv : public Converter {
 public:
  // The first argument of iconv_open is the target and the second the source, so the reader
  // produces UTF-16 and the writer consumes it.
  explicit Iconv(const std::string& name)
      : reader_(iconv_open("UTF-16BE", name.c_str())),
        writer_(iconv_open(name.c_str(), "UTF-16BE")) {
    if (reader_ == reinterpret_cast<iconv_t>(-1)) throw std::runtime_error("iconv lacks " + name);
  }
  ~Iconv() override {
    iconv_close(reader_);
    iconv_close(writer_);
  }

  std::string to_utf16(const std::string& bytes) override { return convert(reader_, bytes); }
  std::string from_utf16(const std::string& units) override { return convert(writer_, units); }

 private:
  // Takes the text by value because iconv wants a pointer to characters that are not const.
  static std::string convert(iconv_t converter, std::string text) {
    char buffer[16];
    char* in = text.data();
    char* out = buffer;
    size_t left = text.size();
    size_t room = sizeof buffer;
    iconv(converter, &in, &left, &out, &room);
    // A call without input writes what the converter still holds back, such as a letter that might
    // be followed by a tone mark, or the return from a shift. It also resets the state, so an
    // invalid sequence cannot affect the next character.
    iconv(converter, nullptr, nullptr, &out, &room);
    // Input left over means that iconv stopped at something it could not convert. Otherwise iconv
    // has moved the out pointer to the end of the result.
    return left == 0 ? std::string(buffer, out) : "";
  }

  iconv_t reader_;
  iconv_t writer_;
};

// The packed value holds a surrogate pair in its four bytes, or one unit in the lower two. U+1F600
// gives D8 3D DE 00, while "A" gives 00 00 00 41 and loses the first two bytes.
std::string utf16_of(char32_t c) {
  const uint32_t value = pack_code_point(c);
  const std::string bytes = {static_cast<char>(value >> 24), static_cast<char>(value >> 16),
                             static_cast<char>(value >> 8), static_cast<char>(value)};
  return bytes.substr(is_packed_pair(value) ? 0 : 2);
}

// The string must hold at least one unit, and two when the first is a high surrogate. The callers
// pass only results that are not empty.
char32_t first_character(const std::string& units) {
  const uint16_t first = load_big<uint16_t>(units.data());
  return is_high_surrogate(first) ? combine_surrogates(first, load_big<uint16_t>(&units[2]))
                                  : first;
}

// All byte sequences that could be a character.
std::vector<std::string> candidates(locale::CharsetView set) {
  std::vector<std::string> all;
  const bool shifted = set.has(locale::kCharsetShiftSensitive);
  for (int lead = 0; lead < 256; ++lead) {
    const size_t length = set.lead_length(lead);
    // In a shifting set a byte can be a character of its own and also lead a longer one, depending
    // on the state, so it is listed both ways.
    if (length == 1 || shifted) all.emplace_back(1, lead);
    // The longer characters are those of EUC, whose further bytes are A1 to FE.
    std::vector<std::string> started = {std::string(1, lead)};
    // Each round extends every sequence by one byte. A lead with one further byte gives 191
    // candidates, 40 to FE, and one with two further bytes gives 94 times 94, or 8836.
    for (size_t i = 1; i < length; ++i) {
      std::vector<std::string> longer;
      // The second of four bytes goes no further than B0, which leaves 16 values for it and 141376
      // sequences in all.
      const int last = length == 4 && i == 1 ? 0xB0 : 0xFE;
      for (const std::string& start : started) {
        for (int byte = length == 2 ? 0x40 : 0xA1; byte <= last; ++byte) {
          longer.push_back(start + static_cast<char>(byte));
        }
      }
      started = std::move(longer);
    }
    if (length == 1) continue;
    // The sequences of a shifting set go between shift bytes, so that each is a complete text in
    // itself.
    for (const std::string& bytes : started)
      all.push_back(shifted ? "\x0E" + bytes + "\x0F" : bytes);
  }
  return all;
}

// What vendors fill the gaps of a standard with.
bool is_filler(char32_t c) { return (c >= 0x80 && c <= 0x9F) || (c >= 0xE000 && c <= 0xF8FF); }

// The parameter is a row of the catalogue: field 1 is the name, field 2 the source of the table
// and field 3 the outside names, separated by commas, or "-" for none.
class CodePageTest : public testing::TestWithParam<std::vector<std::string>> {
 protected:
  const std::string& name() const { return GetParam()[1]; }
  Peer known() const { return kPeers.contains(name()) ? kPeers.at(name()) : Peer{}; }

  // The name comes from kPeers first, then from the first outside name, then from our own. A set
  // built from a charmap is compared with ICU, or with iconv if ICU lacks it. A set built from ICU
  // goes straight to iconv, since ICU would only confirm itself.
  std::unique_ptr<Converter> open_peer() const {
    std::string peer = known().name;
    if (peer.empty())
      peer = GetParam()[3] == "-" ? name() : GetParam()[3].substr(0, GetParam()[3].find(','));
    if (GetParam()[2].starts_with("charmap:")) {
      auto icu = std::make_unique<Icu>(peer);
      if (icu->exists()) return icu;
    }
    return std::make_unique<Iconv>(peer);
  }
};

TEST_P(CodePageTest, AgreesWithAnotherConverter) {
  Ours ours(name());
  const std::unique_ptr<Converter> theirs = open_peer();
  std::u32string disputed;
  size_t lacking = 0;
  // First pass, from bytes to characters. A code that only the peer reads is counted as an
  // extension, unless it yields a filler. A code that only we read is disputed just when we would
  // also write it.
  for (const std::string& bytes : candidates(ours.set())) {
    const std::string units = ours.to_utf16(bytes);
    const std::string expected = theirs->to_utf16(bytes);
    if (units.empty()) {
      lacking += !expected.empty() && !is_filler(first_character(expected));
    } else if (units != expected && (!expected.empty() || ours.from_utf16(units) == bytes)) {
      disputed += first_character(units);  // unless it is a second code, which only we read
    }
  }
  // Second pass, from characters to bytes. Single-byte sets are searched in the basic plane; the
  // others also in the next two, which include supplementary ideographs.
  for (char32_t c = 0; c < (ours.set().max_width() == 1 ? 0x10000 : 0x30000); ++c) {
    const std::string bytes = is_surrogate(c) ? "" : ours.from_utf16(utf16_of(c));
    // Of two codes for one character the peer may prefer the other.
    if (bytes.empty() || bytes == theirs->from_utf16(utf16_of(c))) continue;
    // If the peer reads our bytes as the same character, it merely prefers another code when
    // writing. The character is disputed only when it reads them differently or not at all.
    if (ours.to_utf16(bytes) == utf16_of(c) && theirs->to_utf16(bytes) != utf16_of(c)) {
      disputed += c;
    }
  }
  // IBM's PC pages rotate three controls.
  std::erase_if(disputed,
                [](char32_t c) { return is_filler(c) || c == 0x1A || c == 0x1C || c == 0x7F; });
  // Both passes can report the same character. Sorting brings the repeats together for unique and
  // gives the order in which kPeers lists them.
  std::sort(disputed.begin(), disputed.end());
  disputed.erase(std::unique(disputed.begin(), disputed.end()), disputed.end());
  EXPECT_EQ(disputed, known().differences);
  EXPECT_EQ(lacking, known().extensions);
}

// The set has the base letters and separate tone marks, so each of these letters must come out as
// two bytes. U+1EA0, for instance, is written as A followed by the dot below.
TEST(VietnameseTest, ALetterThatIsLackingIsWrittenWithItsToneMark) {
  Ours ours("WINDOWS-1258");
  Iconv theirs("CP1258");
  for (char32_t c = 0x1EA0; c <= 0x1EF9; ++c) {
    const std::string bytes = ours.from_utf16(utf16_of(c));
    EXPECT_EQ(bytes.size(), 2U) << uint32_t{c};
    EXPECT_EQ(bytes, theirs.from_utf16(utf16_of(c))) << uint32_t{c};
  }
}

// Rows with other sources, such as "escape", have no table to compare.
std::vector<std::vector<std::string>> table_driven_sets() {
  auto rows = read_catalogue("charsets.txt");
  std::erase_if(rows, [](const auto& row) {
    return !row[2].starts_with("charmap:") && !row[2].starts_with("icu:");
  });
  return rows;
}

// The tests are named by id because names of parameterized tests may hold only letters, digits and
// underscores, and many set names contain hyphens.
INSTANTIATE_TEST_SUITE_P(Shipped, CodePageTest, testing::ValuesIn(table_driven_sets()),
                         [](const auto& set) { return "Set" + set.param[0]; });

}  // namespace
}  // namespace tessel::test
