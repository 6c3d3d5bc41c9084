// Compiles a format model from the input, then prints, measures and parses by it.
#include <tesselcore/calendar.h>

#include <memory>

#include "support/dates.h"
#include "support/fuzz_input.h"

namespace tessel::test {
namespace {

struct Setting {
  const char* locale;
  const char* calendar;
};

// subject_for turns the address of an entry into its index, so an entry must be passed on by
// reference; the address of a copy would give a meaningless index.
constexpr Setting kSettings[] = {{"AMERICAN_AMERICA.US7ASCII", ""},
                                 {"AMERICAN_AMERICA.AL32UTF8", ""},
                                 {"CZECH_GERMANY.ISO-8859-2", ""},
                                 {"GERMAN_GERMANY.IBM273", "Persian"},
                                 {"JAPANESE_JAPAN.IBM930", ""},
                                 {"JAPANESE_JAPAN.IBM930", "Japanese Imperial"},
                                 {"JAPANESE_JAPAN.SHIFT-JIS", "ROC Official"},
                                 {"AMERICAN_AMERICA.GB18030", "Ethiopian"},
                                 {"THAI_THAILAND.UTFE", "Thai Buddha"},
                                 {"FRENCH_FRANCE.AL16UTF16", ""},
                                 {"AMERICAN_AMERICA.AL16UTF16", "Arabic Hijrah"},
                                 {"TURKISH_TURKEY.AL32UTF8", "English Hijrah"},
                                 {"RUSSIAN_RUSSIA.IBM930", ""},
                                 {"GREEK_GREECE.GB18030", "Thai Buddha"}};

// The order of the members matters: names is built from dates.context(), so dates must be declared
// first. The destructor's body ends names before the members are destroyed, while the context
// still exists.
struct Subject {
  explicit Subject(const Setting& setting)
      : dates(setting.locale, setting.calendar), names(ldxx_parse_context_init(dates.context())) {}
  ~Subject() { ldxx_parse_context_term(&names); }

  DateContext dates;
  ldxx_parse_context* names;
};

// Builds a Subject the first time its setting is drawn and keeps it for the life of the process.
// Whatever an input changes in it, such as dates.reference, is still there for later inputs with
// that setting.
Subject& subject_for(const Setting& setting) {
  static std::unique_ptr<Subject> subjects[std::size(kSettings)];
  std::unique_ptr<Subject>& subject = subjects[&setting - kSettings];
  if (!subject) subject = std::make_unique<Subject>(setting);
  return *subject;
}

bool is_valid(const ldxdate& date) { return ldxchk(nullptr, &date, LDX_FORM_INTERNAL) == 0; }

// Writes the date and the model through the byte forms and the ...u forms into buffers of the
// requested size, which may be 0. An error is an accepted outcome within error_of; otherwise the
// reported length must fit.
void write_texts(DateContext& dates, const ldxdate& date, const ldxfmt* model, size_t size) {
  ldxctx* context = dates.context();
  const ExactBuffer out(size);
  // The ...u forms take their room in two-byte units, so the same number needs twice the bytes.
  const ExactBuffer units(2 * size);
  // Loses nothing, as the size comes from a single input byte.
  const auto room = static_cast<ub2>(size);
  dates.error_of([&] { FUZZ_CHECK(ldxdts(context, out.chars(), room, &date, model) <= size); });
  dates.error_of([&] { FUZZ_CHECK(ldxifs(context, model, out.chars(), size) <= size); });
  dates.error_of(
      [&] { FUZZ_CHECK(ldxdtsu(context, units.as<lxuchar>(), room, &date, model) <= size); });
  dates.error_of([&] { FUZZ_CHECK(ldxifsu(context, model, units.as<lxuchar>(), size) <= size); });
  FUZZ_CHECK(ldxinv(context, out.chars(), size, model) <= size);
}

void expect_promised_size(DateContext& dates, const ldxdate& date, const ldxfmt* model) {
  // Large enough that the room does not cut the text short, so the length can be held against the
  // maximum that ldxmxsz gives for the model alone.
  const ExactBuffer out(UINT16_MAX);
  dates.error_of([&] {
    const ub4 length = ldxdts(dates.context(), out.chars(), UINT16_MAX, &date, model);
    FUZZ_CHECK(length <= ldxmxsz(dates.context(), model));
  });
}

void expect_round_trip(DateContext& dates, const ldxdate& date, FuzzInput& input) {
  ldxdate local;
  sb4 era;
  // The limits on the year below apply to the locale's own calendar, so the date is converted
  // first. When that fails there is nothing to compare.
  if (!lxeg2u(dates.handle(), &local, &date, &era, dates.glo())) return;
  // The one exception: these Persian and Thai years are printed, but no such year is read.
  if (local.year < -4712 || local.year == 0 || local.year > 9999) return;
  // Each of these settles both day and month, and the suffix adds year and time, so that the text
  // determines the date. The hour is on the twelve-hour clock and needs the half-day marker: 13
  // prints as 01, like 1 in the morning.
  const char* const days[] = {"DD/MM", "DD/RM", "Dy/DD/MONTH", "fmDAY/DD/Mon", "DDD/MM"};
  const std::string model = std::string(input.pick(days)) + "/SYYYY/HH/MI/SS/AM";
  const std::string text = dates.print(date, model);
  dates.reference = date;  // for the era
  FUZZ_CHECK(dates.parse(text, model) == date_text(date));

  // The model has no literal but "/", so that in a set based on ASCII it serves the ...u forms too.
  if (!(dates.handle()->flags & LX_HANDLE_ASCII_BASED)) return;
  const Model compiled = dates.for_parsing(model);
  // Prints into units and reads back exactly the units written. The date itself serves as the
  // reference again, as it does for the byte form.
  FUZZ_CHECK(dates.date_from([&](ldxdate* result) {
    lxuchar units[255];
    const ub4 length = ldxdtsu(dates.context(), units, std::size(units), &date, compiled.data());
    ldxstdu(dates.context(), result, &date, units, length, compiled.data());
  }) == date_text(date));
}

// Gives the same bytes to four readers. ldxstd and ldxstd1 must deliver a valid date whenever they
// raise no error; the results of ldxstdu and ldxsdd are not examined.
void parse_text(Subject& subject, const ldxdate& reference, const ldxfmt* model,
                std::string_view bytes) {
  DateContext& dates = subject.dates;
  ldxctx* context = dates.context();
  const ExactBuffer text(bytes);
  ldxdate date;
  ub1 path;
  // date is looked at only after a call without error, since a refused text need not have filled
  // it.
  if (!dates.error_of(
          [&] { ldxstd(context, &date, &reference, text.chars(), text.size(), model); })) {
    FUZZ_CHECK(is_valid(date));
  }
  if (!dates.error_of([&] {
        ldxstd1(context, subject.names, &date, &reference, text.chars(), text.size(), model, &path);
      })) {
    FUZZ_CHECK(is_valid(date));
  }
  // Takes the bytes in pairs, so an odd last byte is left out.
  dates.error_of(
      [&] { ldxstdu(context, &date, &reference, text.as<lxuchar>(), text.size() / 2, model); });
  dates.error_of([&] { ldxsdd(context, text.chars(), static_cast<sb4>(text.size()), model); });
}

void compute(DateContext& dates, const ldxdate& date, sb4 amount) {
  ldxctx* context = dates.context();
  // One amount fills both fields: 1000 gives {3, 1000}. Division rounds toward zero, so -1000
  // gives {-3, -1000} and the signs agree.
  const ldxdays interval = {amount / 256, amount};
  // Each operation may refuse its arguments, but a result given without an error has to be a valid
  // date.
  const auto check = [&](auto operation) {
    ldxdate result;
    if (!dates.error_of([&] { operation(&result); })) FUZZ_CHECK(is_valid(result));
  };
  check([&](ldxdate* result) { ldxadm(context, result, &date, amount); });
  check([&](ldxdate* result) { ldxads(context, result, &date, &interval); });
  check([&](ldxdate* result) { ldxldd(context, result, &date); });
  // The cast keeps the low eight bits, so an amount of 300 arrives as 44.
  check([&](ldxdate* result) { ldxnxd(context, result, &date, static_cast<sb1>(amount)); });
  check([&](ldxdate* result) { ldxrnd(context, result, &date, amount); });
  check([&](ldxdate* result) { ldxtrn(context, result, &date, amount); });
}

void run(FuzzInput input) {
  Subject& subject = subject_for(input.pick(kSettings));
  DateContext& dates = subject.dates;
  // Bit 1 compiles the model for parsing, 2 encodes the model text in the locale's set, 4 does so
  // for the text to parse, and 8 asks for the round trip.
  const uint8_t choices = input.byte();
  const bool for_parsing = choices & 1;
  // Random bytes seldom spell an element in EBCDIC or UTF-16, so they may be taken for UTF-8.
  const auto in_set = [&](std::string_view bytes, bool encode) {
    return encode ? dates.encode(bytes) : std::string(bytes);
  };
  // The day lies between 1 and 5373484. The second field stays below 65536, less than the 86400
  // seconds of a day. The braces fix the order in which the two values are read.
  const ldxdays days = {static_cast<sb4>(input.value<uint32_t>() % 5373484 + 1),
                        input.value<uint16_t>()};
  ldxdate date;
  ldxdfd(nullptr, &days, &date);
  // The later steps take a valid date for granted, so any other ends the run here.
  if (!is_valid(date)) return;
  compute(dates, date, input.value<sb4>());

  // The round trip takes a byte or more from the shared input through pick, so this bit also
  // shifts what the later reads receive.
  if (choices & 8) expect_round_trip(dates, date, input);

  const size_t text_size = input.byte();
  const ExactBuffer compiled(input.byte());
  // Cut to 255 bytes because the length is passed on as ub1; a text of 256 would otherwise count
  // as empty.
  const ExactBuffer model_text(in_set(input.counted(), choices & 2).substr(0, 255));
  ub4 size = 0;
  if (dates.error_of([&] {
        // The two compilers take the same arguments, which lets one call serve both. An error
        // means there is no model to go on with.
        size = (for_parsing ? ldxsti : ldxsto)(dates.context(), model_text.chars(),
                                               static_cast<ub1>(model_text.size()), compiled.data(),
                                               static_cast<ub1>(compiled.size()));
      })) {
    return;
  }
  // Holds just the size bytes that were compiled, without the unused rest of the first buffer
  // behind them.
  const ExactBuffer model(compiled.text(size));
  write_texts(dates, date, model.data(), text_size);
  expect_promised_size(dates, date, model.data());
  // A model compiled for output is printed and measured but not parsed by.
  if (for_parsing) parse_text(subject, date, model.data(), in_set(input.rest(), choices & 4));
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::run({data, size});
  return 0;
}
