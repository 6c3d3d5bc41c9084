// The escapers, the identifier conversion and the prologue parser, in every kind of set. The
// escapers must keep the laws of escaping_laws.h, and an encoded name must decode to its source.
#include <tesselcore/xml.h>

#include "support/escaping_laws.h"
#include "support/fuzz_input.h"

using namespace tessel::test;

namespace {

std::string convert_name(const Locale& locale, std::string_view name, ub4 flags) {
  const ExactBuffer in(name);
  const auto convert = [&](void* out, size_t size) {
    return lxXmlIdConv(out, size, in.data(), in.size(), flags, locale.handle(), locale.glo());
  };
  // A call without a buffer returns the size needed. The second call gets exactly that much, so a
  // size measured too small shows as a write past the end or as a different result.
  const ExactBuffer out(convert(nullptr, 0));
  FUZZ_CHECK(convert(out.data(), out.size()) == out.size());
  return out.text();
}

void check_name(const Locale& locale, std::string_view identifier, ub4 flags) {
  const std::string name = convert_name(locale, identifier, LX_XML_ENCODE | flags);
  if (locale.status() != LX_STATUS_OK) return;
  const ub2 set = lxhh2ci(locale.charset(), locale.glo());
  FUZZ_CHECK(!holds_raw_markup(Escaping::kEntities, read_closed(set, name)));
  const std::u16string source = read_text(set, identifier);
  // Only sound text has to come back; the markup check above applies to any identifier that could
  // be encoded. The comparison is of UTF-16 text, so two spellings in bytes of the same text count
  // as equal.
  if (!is_plainly_sound(source) || source.starts_with(u'\uFFFF')) return;  // that is the marker
  FUZZ_CHECK(read_text(set, convert_name(locale, name, LX_XML_DECODE)) == source);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale kLocales[] = {
      Locale(".AL32UTF8"),  Locale(".UTF8"),        Locale(".UTFE"),
      Locale(".AL16UTF16"), Locale(".IBM930"),      Locale(".GB18030"),
      Locale(".IBM037"),    Locale(".SHIFT-JIS"),   Locale(".US7ASCII"),
      Locale(".EUC-JP"),    Locale(".EUC-TW"),      Locale(".BIG5-HKSCS"),
      Locale(".IBM1026"),   Locale(".ISO-2022-JP"), Locale(".X-JIS-FULLWIDTH-KANA")};
  FuzzInput input(data, size);
  // 0 to 7 call one function each, 8 checks names, and 9 to 12 check the escaping laws.
  const uint8_t entry = input.byte() % 13;
  const Locale& locale = input.pick(kLocales);
  const lxdcs* other_set = input.pick(kLocales).charset();
  const ExactBuffer out(input.byte());
  const ub4 flags = input.value<ub4>();
  const ExactBuffer text(input.rest());

  if (entry == 8) {
    check_name(locale, text.text(), flags & LX_XML_FULL_ESCAPING);
    return 0;
  }
  if (entry > 8) {
    // The low four bits give a number from 1 to 16 and the fifth is a separate switch: 0x1F means
    // 16 and true.
    check_escaping_laws(static_cast<Escaping>(entry % kEscapings), locale,
                        lxhh2ci(other_set, locale.glo()), text.text(),
                        {flags % 16 + 1, out.size(), {}}, (flags & 16) != 0);
    return 0;
  }

  const lxhnd* handle = locale.handle();
  lxglo* glo = locale.glo();
  const ub1* in = text.data();
  // The escapers move `in` and `left` through their addresses; the calls for entries 5 to 7 cannot
  // change them.
  size_t left = text.size();
  // The locale outlives this input, so these parts of its global area are set anew, or the outcome
  // could depend on earlier inputs.
  lxgcvp_init(glo);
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
      // This function counts in units: sizes are halved, 7 bytes making 3 units, and the result is
      // doubled back to bytes.
      written = 2 * lxuXmlIdConv(lxuCvtToCtx(locale.handle(), glo), out.as<lxuchar>(),
                                 out.size() / 2, text.as<lxuchar>(), left / 2, flags);
      break;
    default:
      if (lxXmlPrologueParser(in, left, flags & 3, &prologue, glo) == LX_PROLOGUE_OK) {
        FUZZ_CHECK(prologue.length <= left);
      }
  }
  // When the room passed on is 0, these two return the size needed, which may exceed that of
  // `out`.
  const bool measured = (entry == 5 && out.size() == 0) || (entry == 6 && out.size() < 2);
  FUZZ_CHECK(measured || written <= static_cast<sb8>(out.size()));
  // What was consumed must be taken off `left`: after 4 of 10 bytes, `in` has moved by 4 and
  // `left` is 6.
  FUZZ_CHECK(in + left == text.data() + text.size());
  return 0;
}
