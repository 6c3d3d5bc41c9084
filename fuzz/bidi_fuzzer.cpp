// Layout, shaping and ligatures on any bytes, for every kind of display. What was stored comes back
// from the display, unless a replacement is reported.
#include <tesselcore/bidi.h>
#include <tesselcore/convert.h>

#include <algorithm>
#include <cstring>

#include "support/fuzz_input.h"
#include "support/locale.h"

using namespace tessel::test;

namespace {

// Neutral characters may be mirrored, and numbers need not return to their places.
std::string sorted_letters(std::string text, const std::string& letters) {
  // Equal results mean the same letters in the same numbers, in any order: with A and b among the
  // letters, "b-A" and "A b" both become "Ab".
  std::erase_if(text, [&](char byte) { return letters.find(byte) == letters.npos; });
  std::ranges::sort(text);
  return text;
}

void check_round_trip(std::string_view text, const Locale& locale, const lxhnd& display) {
  // The caller's set has one byte for each of these characters, which lets single bytes be looked
  // up here.
  static const std::string letters = locale.encode("ABab12ءآأؤئابةتثجحخدذرزسشصضطظعغفقكلمنهوىي");
  const auto convert = [&](decltype(lxgs2d) function, const std::string& source, size_t room) {
    const ExactBuffer out(room);
    return out.text(function(out.data(), room, ExactBuffer(source).data(), source.size(), &display,
                             locale.glo()));
  };
  // Only the part before the first NUL is used; without one, find returns npos and the whole text
  // stays.
  const std::string stored(text.substr(0, text.find('\0')));
  const std::string shown = convert(lxgs2d, stored, stored.size());
  // A replaced character cannot be recovered, so such a text proves nothing about the way back.
  if (shown.empty() || locale.results().lxlocwarn == LX_WARNING_REPLACED) return;
  const std::string back = convert(lxgd2s, shown, stored.size());
  FUZZ_CHECK(back.size() == stored.size() && locale.results().lxlocwarn == 0);
  FUZZ_CHECK(sorted_letters(back, letters) == sorted_letters(stored, letters));
  // The first six bytes are "ABab12", so substr(6) leaves the Arabic letters, and the digits are
  // not added again. Only texts of letters and spaces must return byte for byte.
  const bool only_words = stored.find_first_not_of(letters.substr(6) + "ABab ") == stored.npos;
  FUZZ_CHECK(!only_words || back == stored);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale locale(".ISO-8859-6");
  static constexpr ub2 kSets[] = {72, LX_CHARSET_AR8EBCDICX, 36, LX_CHARSET_AL32UTF8};
  FuzzInput input(data, size);
  lxglo* glo = locale.glo();
  // A copy, so the changes below do not reach the static locale and the next input.
  lxhnd display = *locale.handle();
  ub4 unlisted = 0;
  display.display_charset_slot =
      lxpe2i(input.pick(kSets), *glo->lxgloshr.lxshrobl, LX_OBJECT_CHARSET, &unlisted, 0);
  if (input.flag()) display.flags |= LX_HANDLE_RIGHT_TO_LEFT;
  if (input.flag()) std::strcpy(display.display_language, "AR-XBASIC");
  // One byte sets the room, so outputs of no bytes and outputs too small for the text occur as
  // well.
  const ExactBuffer out(input.byte());
  const std::string_view text = input.rest();

  for (const auto reorder : {lxxlayout, lxxrlayout}) {
    // The call takes a single length, so the output gets exactly as many bytes as the text.
    const ExactBuffer line(text.size());
    FUZZ_CHECK(reorder(line.data(), ExactBuffer(text).data(), text.size(), &display, glo));
  }
  lxxshape(ExactBuffer(text).data(), text.size(), out.data(), out.size(), &display, glo);
  FUZZ_CHECK(lxxligc(ExactBuffer(text).data(), text.size(), &display, glo) <= text.size());
  for (const auto convert : {lxgs2d, lxgd2s}) {
    FUZZ_CHECK(convert(out.data(), out.size(), ExactBuffer(text).data(), text.size(), &display,
                       glo) <= out.size());
  }
  // The calls above may have left a warning, which the round trip would take for its own.
  glo->lxgloloc.lxlocwarn = 0;
  check_round_trip(text, locale, display);
  return 0;
}
