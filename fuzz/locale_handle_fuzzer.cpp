// Everything that makes or changes a handle from outside bytes, and the services that take texts.
// Whatever handle comes out must be sound: it can be read, and survives its own byte form.
#include <tesselcore/locale_settings.h>
#include <tesselcore/locale_text.h>
#include <tesselcore/text_cursor.h>

#include <cstring>
#include <ctime>

#include "support/fuzz_input.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// Makes a locale handle, lets one function of kEntries work on it with outside bytes, and then has
// check_handle judge the result. Some entries pass the input on as texts, item values or keywords;
// others write a byte form, damage it and read it back. An entry may consume the input to its end,
// so the locale and the room for check_handle are read before it runs.
constexpr const char* kLocales[] = {
    "",         "GERMAN.AL32UTF8",    "JAPANESE.IBM930", ".AL16UTF16",  ".IBM037",
    ".GB18030", "JAPANESE.SHIFT-JIS", ".UTFE",           ".ISO-2022-JP"};

// The form of something real, with the bytes that the input lists changed.
void damage(const ExactBuffer& form, FuzzInput& input) {
  // Each change takes three bytes, two for the place and one for the new value, and a later change
  // may fall on an earlier one.
  while (!input.empty()) {
    const size_t place = input.value<uint16_t>() % form.size();
    form.data()[place] = input.byte();
  }
}

void use_settings(const lxitm& settings, size_t room, lxhnd& handle, lxglo* glo) {
  const ExactBuffer line(room);
  lxhi2s(line.data(), line.size(), &settings, &handle, glo);
  // lxhlod is handed glo as well, so the count is read from it before that call.
  FUZZ_CHECK(glo->lxgloloc.lxlocbrd <= room);
  lxhlod(&handle, &settings, glo);
}

void build_from_text(FuzzInput& input, lxhnd& handle, lxglo* glo) {
  const ExactBuffer text(input.counted());
  FUZZ_CHECK(lxhLaToId(text.data(), text.size(), &handle, LX_LOCALE_LENIENT, glo) != nullptr);
  const ExactBuffer display(input.rest());
  lxhdisp(display.data(), display.size(), &handle, glo);
}

void change_items(FuzzInput& input, lxhnd& handle, lxglo* glo) {
  while (!input.empty()) {
    const ub4 item = input.byte();
    // Bit 0 picks the function, and bits 1 and 2 become its last two flags: 5 calls lxhlcmod with
    // 0 and 4.
    const uint8_t how = input.byte();
    const ExactBuffer value(input.counted());
    ((how & 1) != 0 ? lxhlcmod : lxhlmod)(&handle, value.data(), value.size(), item, how & 2,
                                          how & 4, glo);
  }
}

void parse_keywords(FuzzInput& input, lxhnd& handle, lxglo* glo) {
  const size_t room = input.byte();
  const ExactBuffer line(input.rest());
  // Holds nothing defined until lxhcnv succeeds, so it may be used only behind that test.
  lxitm settings;
  if (lxhcnv(&handle, line.data(), line.size(), LX_KEYWORD_ALL, &settings, glo))
    use_settings(settings, room, handle, glo);
}

void read_handle_form(FuzzInput& input, lxhnd& handle, lxglo* glo) {
  const ExactBuffer form(LX_SERIAL_HANDLE_SIZE);
  lxSerLxhnd(form.data(), &handle);
  damage(form, input);
  // A separate handle, so that a refused form leaves the caller's as it was for check_handle.
  lxhnd read;
  ub4 status = 0;
  if (lxDesLxhnd(&read, form.data(), glo, &status) != 0) handle = read;
}

void read_settings_form(FuzzInput& input, lxhnd& handle, lxglo* glo) {
  const ExactBuffer form(LX_SERIAL_SETTINGS_SIZE);
  lxitm settings = {.valid = 1};
  lxSerLxitm(form.data(), &settings, &handle);
  damage(form, input);
  ub4 status = 0;
  if (lxDesLxitm(&settings, form.data(), &handle, &status) != 0)
    use_settings(settings, 600, handle, glo);
}

void use_text_services(FuzzInput& input, lxhnd& handle, lxglo* glo) {
  const size_t number = input.byte();
  const ExactBuffer terminated(std::string(input.counted()) + std::string(3, '\0'));
  const ExactBuffer text(input.counted());
  // Raw bytes fill the fields, so months, days and hours may lie far outside their calendar
  // ranges.
  const auto time = input.value<tm>();
  const ExactBuffer out(number);
  FUZZ_CHECK(lxhsftime(out.data(), out.size(), terminated.data(), &time, &handle, glo) <= number);
  lxdchn(text.data(), text.size(), terminated.data(), number, nullptr, &handle, glo);
  lxhlfind(&handle, text.data(), text.size(), number % 44, number % 44 + 1, glo);
  lxhmnorm(out.as<ub2>(), out.size(), text.data(), text.size(), lxhdtchid(&handle, glo), glo);
  lxhnlsdata(out.data(), out.size(), LX_ITEM_LANGUAGE_TERRITORIES + number % 20, text.data(),
             text.size(), nullptr, &handle, glo);
  lxhnmap(terminated.chars(), ExactBuffer(LX_MAPPED_LOCALE_SIZE).chars(), number % 10, glo);

  // Each column may take a whole pad, whose other characters have no width.
  const ExactBuffer padded(2 * text.size() + (number % 8 + 1) * (2 * terminated.size() + 1));
  // The low three bits give the columns and the next one the flag: 13 means 5 columns and flag 1,
  // for which padded has twice the text plus 6 * (2 * terminated.size() + 1) bytes.
  lxdprl(text.data(), text.size(), padded.data(), number % 8, terminated.data(), number / 8 % 2,
         &handle, glo);

  lxmcur in;
  lxmcpen(text.data(), text.size(), &in, &handle, glo);
  lxlMatch(&in, -1, 0, LX_ITEM_BC, number % 2, glo);
  FUZZ_CHECK(LXMCUR_OFFSET(&in) <= text.size());
}

void check_handle(lxhnd& handle, size_t room, lxglo* glo) {
  const ExactBuffer out(room);
  for (ub4 item = LX_ITEM_LANGUAGE_NAME; item <= LX_ITEM_MONTHS_IN_YEAR; ++item) {
    lxhlinfo(&handle, item, out.data(), room, glo);
    // With room for even one byte, a NUL must stand inside it; with no room there is nothing to
    // look at.
    FUZZ_CHECK(room == 0 || std::memchr(out.data(), 0, room) != nullptr);
    lxhninfo(&handle, item, glo);
  }
  const ExactBuffer form(LX_SERIAL_HANDLE_SIZE);
  lxSerLxhnd(form.data(), &handle);
  lxhnd copy;
  ub4 status = 0;
  // This form is undamaged, so a refusal means that the entry left a handle which does not survive
  // its own byte form.
  FUZZ_CHECK(lxDesLxhnd(&copy, form.data(), glo, &status) != 0);
  FUZZ_CHECK(copy.flags == handle.flags && copy.options == handle.options);
}

// The input selects by position, so moving an entry changes what stored inputs exercise.
constexpr void (*kEntries[])(FuzzInput&, lxhnd&, lxglo*) = {build_from_text,    change_items,
                                                            parse_keywords,     read_handle_form,
                                                            read_settings_form, use_text_services};

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  // The locale made below ends with each input; this one lives as long as the process.
  static const Locale keeps_the_data_loaded;
  FuzzInput input(data, size);
  const auto entry = input.pick(kEntries);
  const Locale locale(input.pick(kLocales));
  const size_t room = input.byte();
  entry(input, *locale.handle(), locale.glo());
  check_handle(*locale.handle(), room, locale.glo());
  return 0;
}
