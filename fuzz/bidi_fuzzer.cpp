// Layout, shaping and ligatures on any bytes, for every kind of display.
#include <tesselcore/bidi.h>
#include <tesselcore/convert.h>

#include <cstring>

#include "support/fuzz_input.h"
#include "support/locale.h"

using namespace tessel::test;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale locale(".ISO-8859-6");
  static constexpr ub2 kSets[] = {72, LX_CHARSET_AR8EBCDICX, 36, LX_CHARSET_AL32UTF8};
  FuzzInput input(data, size);
  lxglo* glo = locale.glo();
  lxhnd display = *locale.handle();
  ub4 unlisted = 0;
  display.display_charset_slot =
      lxpe2i(input.pick(kSets), *glo->lxgloshr.lxshrobl, LX_OBJECT_CHARSET, &unlisted, 0);
  if (input.flag()) display.flags |= LX_HANDLE_RIGHT_TO_LEFT;
  if (input.flag()) std::strcpy(display.display_language, "AR-XBASIC");
  const ExactBuffer out(input.byte());
  const std::string_view text = input.rest();

  for (const auto reorder : {lxxlayout, lxxrlayout}) {
    const ExactBuffer line(text.size());
    FUZZ_CHECK(reorder(line.data(), ExactBuffer(text).data(), text.size(), &display, glo));
  }
  lxxshape(ExactBuffer(text).data(), text.size(), out.data(), out.size(), &display, glo);
  FUZZ_CHECK(lxxligc(ExactBuffer(text).data(), text.size(), &display, glo) <= text.size());
  for (const auto convert : {lxgs2d, lxgd2s}) {
    FUZZ_CHECK(convert(out.data(), out.size(), ExactBuffer(text).data(), text.size(), &display,
                       glo) <= out.size());
  }
  return 0;
}
