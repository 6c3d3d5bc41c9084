// A host may keep UTF16 text at any address. The converters say that they refuse an odd one; what
// only uses them must not.
#include <gtest/gtest.h>
#include <tesselcore/interval_text.h>
#include <tesselcore/text_numeral.h>
#include <tesselcore/wide_integer.h>

#include "support/exact_buffer.h"
#include "support/text_sets.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

// A handle for UTF16, and buffers for it at an even or an odd address.
class Host : public SetLocale {
 public:
  explicit Host(size_t offset) : SetLocale("UTF16"), offset_(offset) {}

  // What `read` returns for the address and the bytes of a text.
  template <typename Read>
  auto reads(std::string_view utf8, Read read) const {
    const std::string text = encode(utf8);
    const ExactBuffer buffer(std::string(offset_, '.') + text);
    return read(buffer.chars() + offset_, static_cast<ub4>(text.size()));
  }

  // The text that `write` leaves in a buffer of the size it needs. It returns the text's bytes.
  template <typename Write>
  std::string writes(size_t size, Write write) const {
    const ExactBuffer buffer(offset_ + size);
    const size_t length = write(buffer.chars() + offset_, static_cast<ub4>(size));
    return decode(buffer.text(offset_ + length).substr(offset_));
  }

 private:
  size_t offset_;
};

std::string spelled(const Host& host) {
  return host.writes(20, [&](char* out, ub4 size) {
    return lxspln(host.handle(), 21, out, size, 0, host.glo()) - reinterpret_cast<ub1*>(out);
  });
}

std::string interval(const Host& host) {
  LdiInter value = {};
  host.reads("1 12:30:15.5", [&](const char* text, ub4 length) {
    return LdiInterFromString(host.handle(), host.glo(), text, length, 0, LDI_DAY_TO_SECOND,
                              &value);
  });
  return host.writes(30, [&](char* out, ub4 size) {
    ub4 length = 0;
    LdiInterToString(host.handle(), host.glo(), &value, 2, 1, out, size, &length);
    return length;
  });
}

std::string zone(const Host& host) {
  LdiTZInter value = {};
  host.reads("-03:30", [&](const char* text, ub4 length) {
    return LdiInterFromTZ(host.handle(), host.glo(), text, length, &value, installed_zones());
  });
  return host.writes(14, [&](char* out, ub4 size) {
    return LdiInterToTZ(host.handle(), host.glo(), &value, out, size) == 0 ? size - 2 : 0;
  });
}

std::string literal(const Host& host) {
  LdiDate value = {};
  const ub4 status = host.reads("2024-02-29 13:05:09", [&](const char* text, ub4 length) {
    return LdiDateFromLiteral(host.handle(), host.glo(), 0, text, length, LDI_TIMESTAMP, &value,
                              installed_zones());
  });
  return outcome(status, value);
}

// Into a set that lacks the second character, and back.
std::string converted(const Host& host) {
  const Locale other(".SHIFT-JIS");
  char bytes[10];
  const size_t length = host.reads("яé漢", [&](const char* text, ub4 size) {
    return Sls8UtfConv(host.handle(), text, size, other.handle(), bytes, sizeof bytes);
  });
  return host.writes(10, [&](char* out, ub4 size) {
    return Sls8UtfConv(other.handle(), bytes, length, host.handle(), out, size);
  });
}

TEST(OddAddresses, LoseNoUtf16Text) {
  const struct {
    std::string (*result)(const Host& host);
    const char* expected;
  } cases[] = {{spelled, "twenty-one"},
               {interval, "+01 12:30:15.5"},
               {zone, "-03:30"},
               {literal, "TS 2024-02-29 13:05:09"},
               {converted, "я?漢"}};
  for (const size_t offset : {0, 1}) {
    for (const auto& each : cases) EXPECT_EQ(each.result(Host(offset)), each.expected) << offset;
  }
}

}  // namespace
}  // namespace tessel::test
