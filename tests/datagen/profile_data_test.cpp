// The string-preparation profiles, against ICU's. The builder reads libidn's tables.
#include <gtest/gtest.h>
#include <unicode/usprep.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "base/utf16.h"
#include "locale/format/profile.h"
#include "support/install_root.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// The binary search needs ranges that are sorted and do not overlap. It finds the first range that
// ends at or after the value, and the value is inside only if that range has also begun. With
// ranges 10-20 and 30-40, 25 finds the second and fails on its lower end. An empty list gives
// false.
bool lies_in(std::span<const locale::ValueRange> ranges, uint32_t value) {
  const auto next = std::partition_point(ranges.begin(), ranges.end(),
                                         [&](const auto& range) { return range.highest < value; });
  return next != ranges.end() && next->lowest <= value;
}

struct Prepared {
  UErrorCode status = U_ZERO_ERROR;
  std::u16string text;
};

// A packed pair carries its high surrogate in the upper 16 bits, so U+10400 is 0xD801DC00 and
// becomes the units D801 and DC00. After a failure, which includes a result longer than 64 units,
// the text stays empty and only the status tells why.
Prepared prepare(UStringPrepProfile* profile, const std::vector<uint32_t>& values) {
  std::u16string input;
  for (const uint32_t value : values) {
    if (is_packed_pair(value)) input += static_cast<char16_t>(value >> 16);
    input += static_cast<char16_t>(value);
  }
  Prepared result;
  UChar output[64];
  const int32_t length = usprep_prepare(profile, input.data(), input.size(), output, 64,
                                        USPREP_DEFAULT, nullptr, &result.status);
  if (U_SUCCESS(result.status)) result.text.assign(output, length);
  return result;
}

void compare_profile(const std::string& file, UStringPrepProfileType type) {
  const std::string image = read_file(install_root() + "/nls/data/" + file);
  const locale::ProfileView ours(image.data());
  UErrorCode status = U_ZERO_ERROR;
  UStringPrepProfile* theirs = usprep_openByType(type, &status);
  const std::span<const uint32_t> mapped = ours.mapped_values();
  for (size_t i = 0; i < mapped.size(); ++i) {
    const std::span<const uint32_t> replacement = ours.replacement(i);
    // Both sides go through ICU because its result is also normalised, which the stored
    // replacement need not be.
    EXPECT_EQ(prepare(theirs, {mapped[i]}).text,
              prepare(theirs, {replacement.begin(), replacement.end()}).text)
        << mapped[i];
  }
  // Everything below 0x20000 is tried, and above it every 97th code point, which keeps the run
  // short.
  for (char32_t c = 0; c <= kLastCodePoint; c += c < 0x20000 ? 1 : 97) {
    const uint32_t value = pack_code_point(c);
    // Mapped values were compared above. The search relies on their ascending order.
    if (std::binary_search(mapped.begin(), mapped.end(), value)) continue;
    const Prepared prepared = prepare(theirs, {value});
    ASSERT_EQ(lies_in(ours.ranges(locale::kUnassignedSection), value),
              prepared.status == U_STRINGPREP_UNASSIGNED_ERROR)
        << value;
    // What is prohibited is judged after normalisation.
    if (prepared.text.size() == U16_LENGTH(c) && prepared.text.back() == (value & 0xFFFF)) {
      // A character that comes through unchanged was allowed, so our table must not list it. A
      // failed call has empty text and cannot get here, and the size is tested first so that
      // back() never sees an empty string.
      ASSERT_FALSE(lies_in(ours.ranges(locale::kProhibitedSection), value)) << value;
    } else if (prepared.status == U_STRINGPREP_PROHIBITED_ERROR) {
      // A character that normalisation changed without an error reaches neither check, as the
      // result says nothing about the character itself.
      ASSERT_TRUE(lies_in(ours.ranges(locale::kProhibitedSection), value)) << value;
    }
  }
  usprep_close(theirs);
}

TEST(ProfileDataTest, Nameprep) { compare_profile("lx80001.nlb", USPREP_RFC3491_NAMEPREP); }
TEST(ProfileDataTest, SaslPrep) { compare_profile("lx80002.nlb", USPREP_RFC4013_SASLPREP); }

}  // namespace
}  // namespace tessel::test
