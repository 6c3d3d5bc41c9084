/*
 * Checks how names of UCA sorts are taken apart, and how their parameters are merged, validated
 * and written back as a suffix. In the parameters read from a name, the low half marks which
 * groups the name gives and the high half holds their values. Merging uses these marks to choose
 * between given values and defaults, and its result carries no marks.
 */
#include <gtest/gtest.h>
#include <tesselcore/locale.h>

#include <optional>
#include <string>

#include "support/exact_buffer.h"

namespace tessel::test {
namespace {

struct Parsed {
  std::string base_name;
  std::string type;
  ub4 parameters;
  bool is_root;
  bool operator==(const Parsed&) const = default;
};

// On input length covers the whole name, and on return only the part before the suffixes, so the
// base name keeps its version and its case.
std::optional<Parsed> parse(std::string_view text) {
  const ExactBuffer name(text);
  const ExactBuffer type(LX_UCA_TYPE_SIZE);
  size_t length = name.size();
  const char* version = nullptr;
  const char* tailoring = nullptr;
  size_t tailoring_length = 0;
  size_t type_length = 0;
  // Starting at 1 shows that a refused name really resets the parameters to 0.
  ub4 parameters = 1;
  boolean is_root = 0;
  if (!lxucaParseCollationName(name.chars(), &length, &version, &tailoring, &tailoring_length,
                               type.chars(), &type_length, &parameters, &is_root)) {
    EXPECT_EQ(parameters, 0u) << text;
    return std::nullopt;
  }
  EXPECT_EQ(version, name.chars() + 3);
  // The tailoring begins after "UCA", four digits and an underscore, 8 characters in all.
  EXPECT_EQ(std::string(tailoring, tailoring_length), name.text(length).substr(8));
  EXPECT_EQ(type.chars()[type_length], '\0');
  return Parsed{name.text(length), type.text(type_length), parameters, is_root != 0};
}

TEST(UcaNames, SplitsANameIntoItsSortAndParameters) {
  // UCA9999 is accepted, so the version need not be one that exists. In the last row nine suffixes
  // set nine marks, 0x2FF.
  const std::pair<const char*, Parsed> cases[] = {
      {"UCA0700_VLMROOT", {"UCA0700_VLMROOT", "", 0, true}},
      {"UCA9999_vlmducet", {"UCA9999_vlmducet", "ducet", 0, false}},
      {"UCA0700_TSPANISH_AI", {"UCA0700_TSPANISH", "traditional", 0x10001, false}},
      {"uca0700_danish_fu", {"uca0700_danish", "standard", 0x2000020, false}},
      {"UCA0700_SCHINESE1_S4_VB", {"UCA0700_SCHINESE1", "radical", 0x230003, false}},
      {"UCA0700_X_S2_VN_BY_NN_EN_FN_HY_DN_MN", {"UCA0700_X", "standard", 0x8CA02FF, false}},
  };
  for (const auto& [name, expected] : cases) EXPECT_EQ(parse(name), expected) << name;
}

TEST(UcaNames, RefusesMalformedNames) {
  // Case first depends on the tailoring: _FU is refused for ROOT but accepted for danish above,
  // and _FN is refused for DANISH but accepted for X.
  for (const char* name : {"UCA0700_", "UCA0700-ROOT", "UCA0700_ROOT_", "UCA0700_ROOT_AI_",
                           "UCA0700_ROOT_AI_CI", "UCA0700_ROOT_S4_VN", "UCA0700_ROOT_FU",
                           "UCA0700_DANISH_FN", "UCA0700_ROOT_EY", "UCA0700_ROOT_S5"}) {
    EXPECT_EQ(parse(name), std::nullopt) << name;
  }
  // The longest name has 8 + 52 = 60 characters.
  EXPECT_NE(parse("UCA0700_" + std::string(52, 'X')), std::nullopt);
  EXPECT_EQ(parse("UCA0700_" + std::string(53, 'X')), std::nullopt);
}

TEST(UcaNames, MergesGivenGroupsOverTheDefaults) {
  EXPECT_EQ(lxucaMergeCollationParameters(0, 0x4A0000), 0x4A0000u);
  EXPECT_EQ(lxucaMergeCollationParameters(0x2, 0xA0000), 0x30000u);  // _VS implies four levels
  EXPECT_EQ(lxucaMergeCollationParameters(0x10001, 0x30000), 0x10000u);
  // 0x26D lacks the mark 0x2, so the default's 0x80000 stays, while the given 0x800000 replaces
  // 0x400000.
  EXPECT_EQ(lxucaMergeCollationParameters(0x80026D, 0xFF480000), 0x880000u);
}

TEST(UcaNames, ChecksCaseFirstOnlyWhenAsked) {
  EXPECT_TRUE(lxucaValidateParameter(LX_COLL_UPPER_FIRST, 0, "ROOT", 4));
  EXPECT_FALSE(lxucaValidateParameter(LX_COLL_UPPER_FIRST, 1, "ROOT", 4));
  // These single bits are refused even though the check of case first is off.
  for (const ub4 invalid : {0x40000u, 0x100000u, 0x1000000u, 0x10000000u, 0x80000000u}) {
    EXPECT_FALSE(lxucaValidateParameter(invalid, 0, "ROOT", 4)) << invalid;
  }
}

TEST(UcaNames, WritesTheSuffix) {
  // Nine suffixes of three characters and the final zero need 28 bytes, so 27 are too few and
  // nothing is returned. If all is false, only differences from the base are written, and _VS
  // alone stands for four levels too.
  const struct {
    ub4 parameters, base;
    bool all;
    size_t size;
    std::string text;
    ub4 status;
  } cases[] = {
      {0x2430000, 0, true, 28, "_S4_VS_BY_NY_EN_FU_HN_DN_MN", LX_STATUS_OK},
      {0x2430000, 0, true, 27, "", LX_STATUS_OUTPUT_TOO_SMALL},
      {0x20000, 0x20000, false, 0, "", LX_STATUS_OK},
      {0x30000, 0x80000, false, 4, "_VS", LX_STATUS_OK},
      {0x230000, 0x1000000, false, 28, "_S4_VB_EN", LX_STATUS_OK},
      {0x180000, 0, false, 28, "", LX_STATUS_UNKNOWN_COLLATION},
  };
  for (const auto& c : cases) {
    const ExactBuffer out(c.size);
    ub4 status = 99;
    const size_t length =
        lxucaToParameterString(out.chars(), c.size, c.parameters, c.base, c.all, &status);
    EXPECT_EQ(out.text(length), c.text);
    EXPECT_EQ(status, c.status) << c.text;
  }
}

}  // namespace
}  // namespace tessel::test
