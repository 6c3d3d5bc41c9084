// The escapers, the identifier conversion and the prologue parser, in every kind of set.
#include <tesselcore/xml.h>

#include "support/fuzz_input.h"
#include "support/locale.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  static const Locale kLocales[] = {
      Locale(".AL32UTF8"),  Locale(".UTF8"),      Locale(".UTFE"),
      Locale(".AL16UTF16"), Locale(".IBM930"),    Locale(".GB18030"),
      Locale(".IBM037"),    Locale(".SHIFT-JIS"), Locale(".US7ASCII")};
  FuzzInput input(data, size);
  const uint8_t entry = input.byte() % 8;
  const Locale& locale = input.pick(kLocales);
  const lxdcs* other_set = input.pick(kLocales).charset();
  const ExactBuffer out(input.byte());
  const ub4 flags = input.value<ub4>();
  const ExactBuffer text(input.rest());

  const lxhnd* handle = locale.handle();
  lxglo* glo = locale.glo();
  const ub1* in = text.data();
  size_t left = text.size();
  glo->lxgloloc.lxlocnst.lxgstsss = (flags >> 8) & 1;
  glo->lxgloloc.lxlocnst.lxgstdss = (flags >> 9) & 1;
  sb8 written = 0;
  lxXmlPrologue prologue;
  switch (entry) {
    case 0:
      written = lxXmlGEntEscImpl(out.data(), out.size(), &in, &left, flags, locale.charset(),
                                 handle, glo);
      break;
    case 1: written = lxXmlGEntUnEsc(out.data(), out.size(), &in, &left, flags, handle, glo); break;
    case 2: written = lxXmlCDataEsc(out.data(), out.size(), &in, &left, flags, handle, glo); break;
    case 3:
      written = lxXmlCharRefEsc(out.data(), out.size(), &in, &left, flags, locale.charset(), glo);
      break;
    case 4:
      written =
          lxXmlCvEsc0(out.data(), other_set, out.size(), &in, locale.charset(), &left, flags, glo);
      break;
    case 5: written = lxXmlIdConv(out.data(), out.size(), in, left, flags, handle, glo); break;
    case 6:
      written = 2 * lxuXmlIdConv(lxuCvtToCtx(locale.handle(), glo), out.as<lxuchar>(),
                                 out.size() / 2, text.as<lxuchar>(), left / 2, flags);
      break;
    default:
      if (lxXmlPrologueParser(in, left, flags & 3, &prologue, glo) == LX_PROLOGUE_OK) {
        FUZZ_CHECK(prologue.length <= left);
      }
  }
  const bool measured = (entry == 5 && out.size() == 0) || (entry == 6 && out.size() < 2);
  FUZZ_CHECK(measured || written <= static_cast<sb8>(out.size()));
  FUZZ_CHECK(in + left == text.data() + text.size());
  return 0;
}
