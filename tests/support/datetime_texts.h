// The text forms of date-time values on a locale, with errors as results.
//
//   DateTimeTexts german("GERMAN_GERMANY.IBM273");
//   german.print(stored(LDI_TIMESTAMP, "2024-03-01 08:15:00"), "fmDD. Month");   // "1. März"
//   german.parse("31.4.2024", "DD.MM.YYYY", LDI_DATE);                           // "error 1839"
//
// Texts and models are given and returned in UTF-8, whatever the handle's set is.
#pragma once

#include <tesselcore/interval_text.h>

#include <optional>

#include "support/dates.h"
#include "support/zones.h"

namespace tessel::test {

// datetime_of() and text_of() with the type apart: "2024-07-01 07:30:00.5 +02:00 Europe/Paris".
LdiDate stored(LdiDateType type, std::string_view fields);
std::string stored_fields(LdiDate value);

class DateTimeTexts : public Locale {
 public:
  // An empty `calendar` is the Gregorian one. Throws when the default formats do not compile.
  explicit DateTimeTexts(std::string_view locale = "AMERICAN_AMERICA.US7ASCII",
                         std::string_view calendar = {});
  ~DateTimeTexts() { LdiParseContextTerm(&context_); }

  // A model of its exact size; throws when it does not compile.
  Model for_printing(std::string_view model) const;

  // In these an empty `model` is the default one. They take any model that prints.
  std::string print(const LdiDate& value, std::string_view model, size_t size = 1000);
  std::string parse(std::string_view text, std::string_view model, LdiDateType type);
  // By LdiDateFromString1(), which sets `route`.
  std::string parse_fast(std::string_view text, std::string_view model, LdiDateType type);

  std::string to_literal(const LdiDate& value, size_t size = 1000) const;
  // The result has the type code before it: "3: 2024-01-31 10:00:00".
  std::string from_literal(std::string_view text, LdiDateType type) const;

  // Made when it is first asked for.
  LdiParseContext* context();

  LdiDefFmts defaults;
  ub1 precision = 3;
  bool refuses_ambiguous = false;
  LdiTZInter session = zone_of("+00:00");
  std::optional<LdiDate> reference = stored(LDI_DATE, "2031-06-17");
  ub1 route = 0;

 private:
  LdiParseContext* context_ = nullptr;
};

}  // namespace tessel::test
