// Any bytes as a description, in several character sets. A keyword that starts with "i" includes
// the same bytes as a file, whatever its value names.
#include <tesselcore/description.h>
#include <tesselcore/os_calls.h>

#include "support/fuzz_input.h"
#include "support/locale.h"

using namespace tessel::test;

namespace {

// Feeds the whole input to lcddrv as one description and answers its callbacks. When on_item asks
// for an inclusion, ssOswFopen hands back a stream over the same bytes. The two share text and
// inclusions, so text is set before lcddrv runs and inclusions goes back to zero after it.
constexpr const char* kLocales[] = {".US7ASCII", ".AL32UTF8", ".SHIFT-JIS", ".GB18030", ".IBM930"};

const ExactBuffer* text;
size_t inclusions;

sword on_open(lcdhandle*, void*, void*, sb8, ub4, ub4*, void*) { return 0; }

sword on_item(lcdhandle*, boolean, const char* keyword, size_t keyword_length, const char* value,
              size_t value_length, ub4*, void*) {
  const std::string key(std::string_view(keyword, keyword_length));
  FUZZ_CHECK(key.size() + std::string(std::string_view(value, value_length)).size() <=
             text->size());
  // The description includes itself, so without a bound the inclusions could nest without end: the
  // first seven keywords in "i" return LCD_INCLUDE, the eighth returns 0.
  return key.starts_with('i') && ++inclusions < 8 ? LCD_INCLUDE : 0;
}

sword on_missing(lcdhandle*, ub4*, char**, size_t*, ub4*, void*) { return 0; }
void on_report(sword, sword, ...) {}
void on_print(const char*, ...) {}

}  // namespace

// No file is ever opened.
FILE* ssOswFopen(const char* path, const char* mode) {
  return inclusions != 0 ? fmemopen(text->data(), text->size(), "r") : ss_osw_wfopen(path, mode);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale keeps_the_data_loaded;
  FuzzInput input(data, size);
  setenv("NLS_LANG", input.pick(kLocales), 1);
  lxhclrsave();
  const ExactBuffer bytes(input.rest());
  // last points at the final byte and not past it, so an empty text cannot be described to lcddrv.
  if (bytes.size() == 0) return 0;
  text = &bytes;

  const lcdcallbacks callbacks = {on_open, on_item, on_missing};
  const lcdmessages messages = {on_report, on_print};
  const char* last = bytes.chars() + bytes.size() - 1;
  const char* position = nullptr;
  lcddrv(&callbacks, bytes.chars(), last, nullptr, nullptr, 0, nullptr, &position, 0, nullptr,
         nullptr, &messages, &lcddmy);
  inclusions = 0;
  FUZZ_CHECK(position == nullptr || (position >= bytes.chars() && position <= last));
  return 0;
}
