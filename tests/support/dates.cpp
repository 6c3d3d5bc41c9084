/*
 * Turns dates into text and back, and runs the library's date functions so that a raised error
 * becomes a value. An error jumps through recovery_ back into error_of(), which skips destructors.
 * The methods therefore build their buffers and models first and pass error_of() just the bare
 * library call. Models that do not compile throw, while errors in printing or parsing come back as
 * text.
 */
#include "support/dates.h"

#include <tesselcore/calendar.h>

#include <cstdio>
#include <stdexcept>

namespace tessel::test {

ldxdate date_of(std::string_view text) {
  ldxdate date{};
  // Fields that are not matched stay 0, so "2024-03-01" gets the time 00:00:00. In "-44-03-15" the
  // first minus belongs to the year.
  std::sscanf(std::string(text).c_str(), "%hd-%hhd-%hhd %hhd:%hhd:%hhd", &date.year, &date.month,
              &date.day, &date.hour, &date.minute, &date.second);
  return date;
}

std::string date_text(const ldxdate& date) {
  char text[64];
  const int length =
      std::snprintf(text, sizeof text, "%d-%02d-%02d", date.year, date.month, date.day);
  if (date.hour != 0 || date.minute != 0 || date.second != 0) {
    // Continues over the terminator: after "2024-01-31" the length is 10, and the time starts
    // there.
    std::snprintf(text + length, sizeof text - length, " %02d:%02d:%02d", date.hour, date.minute,
                  date.second);
  }
  return text;
}

std::string error_text(int error) { return "error " + std::to_string(error); }

std::vector<std::string> all_names(ub4 group) {
  const Locale locale;
  std::vector<std::string> names;
  for (ub2 id = 1; id <= LX_CHARSET_AL16UTF16; ++id) {
    const char* name = lxhid2name(group, id, locale.glo());
    // The name is copied, since the locale it came from is gone on return.
    if (name != nullptr && id != LX_CHARSET_UTF16) names.emplace_back(name);
  }
  // A nearly empty list would let a test that loops over it pass without testing much.
  if (names.size() < 40) throw std::runtime_error("the language data is incomplete");
  return names;
}

DateContext::DateContext(std::string_view locale, std::string_view calendar, ObjectList list)
    : Locale(locale, list) {
  if (!calendar.empty()) set(LX_ITEM_CALENDAR, calendar);
  const int error = error_of(
      [&] { ldxnbeg(&context_, handle(), lxecerr, &recovery_, *glo()->lxgloshr.lxshrobl, glo()); });
  // Throwing here skips ~DateContext(), so ldxend() does not run on a context that failed to open;
  // the Locale base is still destroyed.
  if (error != 0) throw std::runtime_error(std::string(locale) + ": " + error_text(error));
}

Model DateContext::compile(decltype(ldxsti) compiler, std::string_view model) {
  const ExactBuffer text(encode(model));
  ldxfmt compiled[255];
  ub4 size = 0;
  const int error = error_of([&] {
    // The length goes in as a ub1, so an encoded model may have at most 255 bytes.
    size =
        compiler(&context_, text.chars(), static_cast<ub1>(text.size()), compiled, sizeof compiled);
  });
  if (error != 0) throw std::runtime_error(std::string(model) + ": " + error_text(error));
  return {compiled, compiled + size};
}

std::string DateContext::print(const ldxdate& date, std::string_view model, size_t size) {
  // Even an empty model is compiled, but the call below then gets null in its place.
  const Model compiled = for_printing(model);
  const ExactBuffer text(size);
  ub4 length = 0;
  const int error = error_of([&] {
    length = ldxdts(&context_, text.chars(), static_cast<ub2>(size), &date,
                    model.empty() ? nullptr : compiled.data());
  });
  return error != 0 ? error_text(error) : decode(text.text(length));
}

std::string DateContext::parse(std::string_view text, std::string_view model) {
  const Model compiled = for_parsing(model);
  const ExactBuffer input(encode(text));
  return date_from([&](ldxdate* date) {
    ldxstd(&context_, date, &reference, input.chars(), input.size(),
           model.empty() ? nullptr : compiled.data());
  });
}

}  // namespace tessel::test
