// What holds for every XML escaper, stated once for the tests and the fuzzer. All buffers are
// exact.
#pragma once

#include "support/conversion_laws.h"
#include "support/locale.h"

namespace tessel::test {

enum class Escaping {
  kEntities,    // lxXmlGEntEsc
  kSectionEnd,  // lxXmlCDataEsc
  kForbidden,   // lxXmlCharRefEsc
  kConverting,  // lxXmlCvEsc, the only one that has a destination set of its own
};
inline constexpr int kEscapings = 4;

// Whether a text that was read is sure to be free of malformed characters and halves of pairs.
bool is_plainly_sound(std::u16string_view text);

// Whether `text` holds something that the escaper is there to keep out.
bool holds_raw_markup(Escaping escaping, std::u16string_view text);

// Escapes `text`, in the set of `locale`, in one call and as `cutting` says, with an empty last
// piece if `empty_last_piece`. Returns the first. Throws unless
//   - both give the same characters, without raw markup, and end in the initial mode;
//   - each call makes progress, or asks for more room and then does;
//   - nothing else has changed, or a status or the replacement flag says so.
Converted check_escaping_laws(Escaping escaping, const Locale& locale, ub2 to,
                              std::string_view text, Cutting cutting, bool empty_last_piece);

}  // namespace tessel::test
