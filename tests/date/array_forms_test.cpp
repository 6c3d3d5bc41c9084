// The array forms that give each element to their single form. Those that share an operand among
// the elements, or stop at one, are also tested beside their single forms.
#include <gtest/gtest.h>

#include <array>

#include "support/dates.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

// Two values, and the pointers to them that an array form takes.
template <typename T>
struct Pair {
  // Only `at` is given values on construction; `pointers` fills itself with addresses inside this
  // same object. A copy would still point into the original, so pass a Pair by reference.
  T at[2] = {};
  T* const pointers[2] = {&at[0], &at[1]};
};

class ArrayForms : public testing::Test, public DateContext {
 protected:
  std::string results() const { return date_text(out_.at[0]) + ", " + date_text(out_.at[1]); }

  const Pair<const ldxdate> dates_{{date_of("2000-01-01 12:00:00"), date_of("2024-02-10")}};
  Pair<ldxdate> out_;
  NumberResult first_;
  NumberResult second_;
  // Has to follow first_ and second_, because members are initialised in the order of their
  // declaration and these addresses come from them.
  ub1* const numbers_[2] = {first_.data(), second_.data()};
  size_t lengths_[2] = {};
  ub4 done_ = 0;
};

TEST_F(ArrayForms, GoThroughTheStorageForm) {
  Pair<ldxedate> stored;
  EXPECT_EQ(ldxitearr(context(), dates_.pointers, 2, stored.pointers), 0U);
  // The bytes are century and year of the century, each plus 100, then month and day, then hour,
  // minute and second, each plus one: 2024 gives 0x78 (120) and 0x7C (124), and midnight gives 01
  // 01 01.
  EXPECT_EQ(to_hex({reinterpret_cast<char*>(&stored.at[1]), 7}), "78 7C 02 0A 01 01 01");
  EXPECT_EQ(ldxetiarr(context(), stored.pointers, 2, out_.pointers), 0U);
  EXPECT_EQ(results(), "2000-01-01 12:00:00, 2024-02-10");
}

TEST_F(ArrayForms, GoThroughDayCounts) {
  Pair<ldxdays> days;
  EXPECT_EQ(ldxdtdarr(context(), dates_.pointers, 2, days.pointers), 0U);
  EXPECT_EQ(ldxdyfarr(context(), days.pointers, numbers_, lengths_, 2), 0U);
  EXPECT_EQ(number_text(first_.buffer.text(lengths_[0])), "2451545.5");
  EXPECT_EQ(number_text(second_.buffer.text(lengths_[1])), "2460351");
  Pair<ldxdays> back;
  EXPECT_EQ(ldxftdarr(context(), numbers_, lengths_, 2, back.pointers), 0U);
  EXPECT_EQ(ldxdfdarr(context(), back.pointers, 2, out_.pointers, &done_), 0U);
  EXPECT_EQ(results(), "2000-01-01 12:00:00, 2024-02-10");
}

TEST_F(ArrayForms, MoveDates) {
  // Days and seconds: {1, 60} moves noon on 1 January to 12:01 the next day, and {20, 0} moves 10
  // February past the leap day to 1 March.
  const Pair<const ldxdays> intervals{{{1, 60}, {20, 0}}};
  ldxadsarr(context(), out_.pointers, dates_.pointers, 2, intervals.pointers, 0, &done_);
  EXPECT_EQ(results(), "2000-01-02 12:01:00, 2024-03-01");
  // The first interval now serves both dates, so the second also moves by one day and 60 seconds.
  ldxadsarr(context(), out_.pointers, dates_.pointers, 2, intervals.pointers, LDX_ARRAY_ONE_OPERAND,
            &done_);
  EXPECT_EQ(results(), "2000-01-02 12:01:00, 2024-02-11 00:01:00");
  ldxlddarr(context(), out_.pointers, dates_.pointers, 2);
  EXPECT_EQ(results(), "2000-01-31 12:00:00, 2024-02-29");

  const sb4 to[] = {ldxgtz(context(), "EST", 3), ldxgtz(context(), "PST", 3)};
  // The second date starts from EST: midnight there is 21:00 PST on the day before.
  const sb4 from[] = {ldxgtz(context(), "GMT", 3), to[0]};
  ldxatzarr(context(), out_.pointers, to, dates_.pointers, from, 2, &done_);
  EXPECT_EQ(results(), "2000-01-01 07:00:00, 2024-02-09 21:00:00");
  EXPECT_EQ(done_, 2U);
}

TEST_F(ArrayForms, CountMonths) {
  const Pair<const ldxdate> from{{date_of("1999-10-01"), date_of("2024-03-10")}};
  EXPECT_EQ(ldxsbmarr(context(), numbers_, lengths_, 2, dates_.pointers, from.pointers, 0), 0U);
  EXPECT_EQ(number_text(first_.buffer.text(lengths_[0])), "3");
  EXPECT_EQ(number_text(second_.buffer.text(lengths_[1])), "-1");
}

TEST_F(ArrayForms, NameUnitsUpToTheFirstThatIsNone) {
  const char* const texts[] = {"Q", "IW", "SS"};
  const size_t lengths[] = {1, 2, 2};
  std::array<ub4, 3> units = {};
  // SS names no unit, so the call raises at the third element. done_ counts the two finished
  // before it, and their results stay.
  EXPECT_EQ(error_of([&] { ldxgpcarr(context(), texts, lengths, 3, units.data(), &done_); }), 1899);
  EXPECT_EQ(done_, 2U);
  EXPECT_EQ(std::pair(units[0], units[1]), std::pair(ub4{LDX_ELEMENT_Q}, ub4{LDX_ELEMENT_IW}));
}

}  // namespace
}  // namespace tessel::test
