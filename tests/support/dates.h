// A DATE context on a locale, whose raised errors come back as results.
//
//   DateContext german("GERMAN_GERMANY.IBM273");
//   german.print(date_of("2024-03-01"), "fmDD. Month");    // "1. März"
//   german.parse("31.4.2024", "DD.MM.YYYY");               // "error 1839"
//
// Texts and models are given and returned in UTF-8, whatever the handle's set is.
#pragma once

#include <tesselcore/date_format.h>

#include <csetjmp>
#include <string>
#include <string_view>
#include <vector>

#include "support/exact_buffer.h"
#include "support/locale.h"

namespace tessel::test {

// "-44-03-15" or "2024-01-31 23:59:59", and back; a time of 00:00:00 is left out.
ldxdate date_of(std::string_view text);
std::string date_text(const ldxdate& date);

// "error 1839".
std::string error_text(int error);

// Every shipped language (LX_ITEM_LANGUAGE_NAME), territory (LX_ITEM_TERRITORY) or character set
// (LX_ITEM_CHARSET), but for the built-in sets and those with escape sequences.
std::vector<std::string> all_names(ub4 group);

using Model = std::vector<ldxfmt>;

class DateContext : public Locale {
 public:
  // An empty `calendar` is the Gregorian one. Throws when the context cannot be opened.
  explicit DateContext(std::string_view locale = "AMERICAN_AMERICA.US7ASCII",
                       std::string_view calendar = {}, ObjectList list = ObjectList::kShared);
  ~DateContext() { ldxend(&context_); }

  ldxctx* context() { return &context_; }
  // The callback data that lxecerr() needs for error_of() to work on another context.
  void* recovery() { return &recovery_; }

  // The error that `call` raises, or 0. It must hold no object with a destructor when it does.
  template <typename Call>
  int error_of(Call call) {
    if (const int error = setjmp(recovery_)) return error;
    call();
    return 0;
  }

  // What `call(&result)` computes, as text, or its error.
  template <typename Call>
  std::string date_from(Call call) {
    ldxdate result{};
    const int error = error_of([&] { call(&result); });
    return error != 0 ? error_text(error) : date_text(result);
  }

  // A model of its exact size; throws when it does not compile.
  Model for_printing(std::string_view model) { return compile(ldxsto, model); }
  Model for_parsing(std::string_view model) { return compile(ldxsti, model); }

  // An empty `model` is the default one.
  std::string print(const ldxdate& date, std::string_view model, size_t size = 1000);
  std::string parse(std::string_view text, std::string_view model);

  ldxdate reference = {2031, 6, 17};

 private:
  Model compile(decltype(ldxsti) compiler, std::string_view model);

  ldxctx context_;
  std::jmp_buf recovery_;
};

}  // namespace tessel::test
