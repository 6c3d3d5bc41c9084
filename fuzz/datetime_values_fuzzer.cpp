// Reads date-time values and intervals from any stored bytes, and computes with those that pass the
// checks.
#include <tesselcore/datetime.h>
#include <tesselcore/datetime_model.h>
#include <tesselcore/datetime_storage.h>
#include <tesselcore/interval.h>

#include <optional>

#include "support/dates.h"
#include "support/fuzz_numbers.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

// Bytes in the stored form, indexed by LdiDateType. run also uses the number of entries as the
// modulus for the type, so the table must have an entry for each type it is to draw.
constexpr ub4 kDateSizes[] = {0, 4, 7, 11, 9, 13, 7, 11, 0};
// The same for LdiInterType; take_interval draws its type by the length of this table.
constexpr ub4 kIntervalSizes[] = {0, 4, 4, 4, 4, 4, 8, 5, 5, 6, 11, 5, 10, 9, 0};

// Fills up with bytes of 1 when the input runs short, so the readers get a full record: with 4
// bytes left and a size of 11, seven are added.
ExactBuffer take_bytes(FuzzInput& input, ub4 size) {
  std::string bytes(input.bytes(size));
  bytes.resize(size, '\1');
  return ExactBuffer(bytes);
}

// The zones are looked up once and returned by copy, so a caller may hand out the address of its
// own.
LdiTZInter take_zone(FuzzInput& input) {
  static const LdiTZInter zones[] = {zone_of("+00:00"),           zone_of("-03:30"),
                                     zone_of("America/New_York"), zone_of("Atlantic/Azores"),
                                     zone_of("Pacific/Apia"),     zone_of("#8000")};
  return input.pick(zones);
}

std::optional<LdiDate> take_value(FuzzInput& input, LdiDateType type) {
  const LdiTZInter zone = take_zone(input);
  const ExactBuffer bytes = take_bytes(input, kDateSizes[type]);
  LdiDate value;
  // An extra reader for this type alone. It takes one more input byte, and its result is replaced
  // by LdiDateFromArray below.
  if (type == LDI_TIMESTAMP_TZ) {
    LdiDateFromLocalArray(bytes.data(), &value, bytes.size(), input.byte(), installed_zones());
  }
  // The temporary buffer of 7 bytes lives until the end of the statement, long enough for the call
  // to write to it.
  LdiFixTSLTZ(bytes.data(), bytes.size(), ExactBuffer(7).data());
  const ub4 status = LdiDateFromArray(bytes.data(), type, 9, &zone, &value, installed_zones());
  // Both have to accept the bytes. LdiDateCheck stands first so that it also runs on those the
  // reader refused.
  if (LdiDateCheck(bytes.data(), LDI_FORM_STORED_DATE, type) != 0 || status != 0) return {};
  return value;
}

std::optional<LdiInter> take_interval(FuzzInput& input) {
  const LdiInterType type = input.byte() % std::size(kIntervalSizes);
  const ExactBuffer bytes = take_bytes(input, kIntervalSizes[type]);
  LdiInter value;
  const ub4 status = LdiInterFromArray(bytes.data(), type, input.byte(), input.byte(), &value);
  if (LdiInterCheck(bytes.data(), LDI_FORM_STORED_INTERVAL, type) != 0 || status != 0) return {};
  // An interval that passed has to be storable again. The output goes over the bytes it was read
  // from, which are no longer needed.
  FUZZ_CHECK(LdiInterToArray(&value, bytes.data(), bytes.size(), 9, 9) == 0);
  return value;
}

void compute_with_interval(FuzzInput& input, const LdiInter& value) {
  const std::string factor = take_number(input);
  LdiInter out;
  for (const auto scale : {LdiInterMultiply, LdiInterDivide}) {
    // A refusal, such as for a result out of range or a division by zero, is accepted; a result
    // has to pass the check for its own type.
    if (scale(&value, bytes_of(factor), factor.size(), &out) != 0) continue;
    FUZZ_CHECK(LdiInterCheck(&out, LDI_FORM_INTERVAL, out.type) == 0);
  }
  LdiInterInterConvert(&value, &out, input.byte());
  const ExactBuffer number(22);
  LdiInterToNumber(&value, number.data(), nullptr, input.byte());
  if (LdiInterFromNumber(bytes_of(factor), factor.size(), &out, input.byte() % 8) != 0) return;
  LdiInter sum;
  sb4 order;
  if (LdiInterInterAdd(&value, &out, &sum) != 0) return;
  // The sum is operand and result at once, so the subtraction has to work in place. Adding and
  // then taking away the same interval must give back the first one.
  if (LdiInterInterSubtract(&sum, &out, &sum) != 0) return;
  FUZZ_CHECK(LdiInterCompare(&sum, &value, &order) == 0 && order == 0);
}

// Of a timestamp of either kind whose offset is the one in force.
sb8 seconds_of_instant(const LdiDate& value) {
  ldxdays fields;
  LdiDateToJulian(&value, &fields);
  // Hour and minute both carry the sign: -3 and -30 give -10800 - 1800 = -12600 seconds.
  const sb4 offset = value.zone_hour * 3600 + value.zone_minute * 60;
  // A local timestamp holds wall-clock fields, so its offset is taken off to reach the instant;
  // the other kind needs no correction. The product is formed in sb8, since five million days of
  // 86400 seconds exceed 32 bits. The fraction is left out.
  return sb8{fields.day} * 86400 + fields.seconds - (value.type == LDI_TIMESTAMP_LTZ ? offset : 0);
}

void expect_rounding_within_its_unit(const LdiDate& value) {
  const bool is_instant = value.type == LDI_TIMESTAMP_TZ || value.type == LDI_TIMESTAMP_LTZ;
  if (!is_instant || value.nanoseconds > 999'999'999) return;
  // The farthest each unit may move the whole seconds. Rounding 10.6 seconds to 11 moves them by
  // 1, truncating to the minute drops up to 59, and truncating 10:59:59 to the hour drops 59 * 60
  // + 59 = 3599.
  constexpr std::pair<ub1, sb8> kMostSeconds[] = {
      {LDI_ELEMENT_SS, 1}, {LDI_ELEMENT_MI, 59}, {LDI_ELEMENT_HH24, 3599}};
  for (const auto& [unit, most] : kMostSeconds) {
    for (const auto operation : {LdiRound, LdiTruncate}) {
      LdiDate out;
      if (operation(nullptr, nullptr, &value, unit, &out, 0, installed_zones()) != 0) continue;
      FUZZ_CHECK(std::abs(seconds_of_instant(out) - seconds_of_instant(value)) <= most);
    }
  }
}

void expect_the_same_instant_in(LdiTZInter session, const LdiDate& value) {
  if (value.type != LDI_TIMESTAMP_TZ && value.type != LDI_TIMESTAMP_LTZ) return;
  // Converts to both kinds, including the value's own. The fields may change with the session
  // zone, but the instant may not.
  for (const LdiDateType type : {LDI_TIMESTAMP_TZ, LDI_TIMESTAMP_LTZ}) {
    LdiDate out;
    if (LdiDateDateConvert(&value, &out, type, nullptr, &session, 9, 0, installed_zones()) != 0) {
      continue;
    }
    FUZZ_CHECK(seconds_of_instant(out) == seconds_of_instant(value));
  }
}

void compute_with_values(FuzzInput& input, const Locale& locale, const LdiDate& a,
                         const LdiDate& b) {
  const ltzfile* zones = installed_zones();
  LdiTZInter session = take_zone(input);
  expect_the_same_instant_in(session, a);
  // Serves as the target of the calls that follow, whose results are not examined; it is read only
  // after the addition at the end has succeeded.
  LdiDate out{};
  LdiRound(locale.handle(), locale.glo(), &a, input.byte(), &out, input.flag(), zones);
  LdiTruncate(locale.handle(), locale.glo(), &a, input.byte(), &out, input.flag(), zones);
  LdiDateDateConvert(&a, &out, input.byte() % 9, &b, &session, input.byte(), input.flag(), zones);
  LdiTimeZoneShift(&a, input.flag(), &session, &out, zones);
  const ExactBuffer text(input.byte() % 40);
  ub4 length = text.size();
  // The remainder is taken before the shift, so exactly one bit from 0 to 12 is set: a byte of 15
  // gives 1 << 2 = 4. The length holds the room of text when the call begins.
  LdiDateExtract(locale.handle(), locale.glo(), &a, 1u << input.byte() % 13, ExactBuffer(21).data(),
                 &length, text.data(), &session, zones);
  LdiDateToArray(&a, text.data(), text.size(), &session, input.byte(), &length, zones);
  LdiDateToLocalArray(&a, text.data(), text.size(), input.byte(), &length, zones);

  LdiInter span;
  LdiDateDateSubtract(locale.handle(), locale.glo(), &a, &b, &span, LDI_YEAR_TO_MONTH, zones);
  sb4 order;
  sb4 reverse;
  // Values that cannot be compared end the test. Otherwise swapping the two must succeed as well
  // and give the opposite sign.
  if (LdiDateCompare(&a, &b, &order, zones) != 0) return;
  FUZZ_CHECK(LdiDateCompare(&b, &a, &reverse, zones) == 0 && reverse == -order);
  // The check lets any fraction pass, and local timestamps add on the wall clock.
  if (a.nanoseconds > 999'999'999 || a.type == LDI_TIMESTAMP_LTZ) return;
  // Values that could be compared must also have a difference.
  FUZZ_CHECK(LdiDateDateSubtract(nullptr, nullptr, &a, &b, &span, LDI_DAY_TO_SECOND, zones) == 0);
  // The fraction of b is tested only now, so the subtraction above also meets fractions out of
  // range. Adding the difference to b may be refused, but if it succeeds it must lead back to a.
  if (b.nanoseconds > 999'999'999 || LdiDateInterAddTZISO(&b, &span, &out, zones) != 0) return;
  FUZZ_CHECK(LdiDateCompare(&out, &a, &order, zones) == 0 && order == 0);
}

void run(FuzzInput input) {
  // All four are built on the first input and shared by the later ones.
  static const DateContext locales[] = {DateContext("AMERICAN_AMERICA.US7ASCII"),
                                        DateContext("GERMAN_GERMANY.IBM273", "Persian"),
                                        DateContext("AMERICAN_AMERICA.AL16UTF16", "Arabic Hijrah"),
                                        DateContext("AMERICAN_AMERICA.AL32UTF8", "Ethiopian")};
  const Locale& locale = input.pick(locales);
  // Both values get the same type, which the comparison and the subtraction between them rely on.
  const LdiDateType type = input.byte() % std::size(kDateSizes);
  // The values and the interval are read in separate statements before any is used, so the bytes
  // each one gets do not depend on whether an earlier one was rejected.
  const std::optional<LdiDate> a = take_value(input, type);
  const std::optional<LdiDate> b = take_value(input, type);
  const std::optional<LdiInter> interval = take_interval(input);
  if (a) expect_rounding_within_its_unit(*a);
  if (a && b) compute_with_values(input, locale, *a, *b);
  if (interval) compute_with_interval(input, *interval);
  // Needs just the first value, so it also runs when the second was rejected. The outcome is not
  // examined.
  if (a && interval) {
    LdiDate out;
    LdiDateInterSubtractTZ(locale.handle(), locale.glo(), &*a, &*interval, &out, installed_zones());
  }
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::run({data, size});
  return 0;
}
