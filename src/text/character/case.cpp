// The case of one character, by its bytes and by its code.
#include "text/charset.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// Builds the result in a Character of its own before anything goes to out, and returns the new
// length, which can differ from the old one.
ub2 store_case(LetterCase to, const lxdcs* set, void* out, const void* character, ub2 length) {
  const Charset charset(set);
  const ByteSpan bytes = byte_span(character, length);
  // More than four bytes do not fit a 32-bit code, and an odd length in a set of 16-bit units
  // would cut a unit. Such input is copied as it is.
  const bool sound = length <= 4 && length % charset.nul_width() == 0;
  if (!sound) {
    copy_bytes(out, bytes);
    return length;
  }
  const Character changed = charset.change_case(to, bytes);
  copy_bytes(out, changed);
  return changed.size();
}

lxwchar case_of_code(LetterCase to, const lxdcs* set, lxwchar code) {
  const Charset charset(set);
  // A small code in a set of 16-bit units still takes a whole unit, so from_code() must be told of
  // them.
  return code_of(charset.change_case(to, Character::from_code(code, charset.in_units())));
}

}  // namespace

ub2 lxcsmlo(const lxdcs* set, void* out, const void* character, ub2 length) {
  return store_case(LetterCase::kLower, set, out, character, length);
}

ub2 lxcsmup(const lxdcs* set, void* out, const void* character, ub2 length) {
  return store_case(LetterCase::kUpper, set, out, character, length);
}

ub2 lxpmmlo(const lxdcs* set, void* out, const void* character, ub2 length) {
  return lxcsmlo(set, out, character, length);
}

ub2 lxpmmup(const lxdcs* set, void* out, const void* character, ub2 length) {
  return lxcsmup(set, out, character, length);
}

lxwchar lxcswlo(const lxdcs* set, lxwchar code) {
  return case_of_code(LetterCase::kLower, set, code);
}

lxwchar lxcswup(const lxdcs* set, lxwchar code) {
  return case_of_code(LetterCase::kUpper, set, code);
}
