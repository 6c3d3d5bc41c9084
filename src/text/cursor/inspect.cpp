// Questions about the character under a cursor.
#include "text/cursor.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// The character under a cursor, with its set.
struct Current {
  Current(const lxmcur* cursor, lxglo* glo)
      : charset(*cursor->handle, *glo), character(character_at(*cursor, charset)) {}

  // Declared before the character because members are initialised in this order and character_at()
  // needs the finished charset.
  Charset charset;
  // A view of the cursor's own text, not a copy, so it is good only while that text stays. Empty
  // at the end of the text and on a cut character.
  ByteSpan character;
};

ub4 class_at(const lxmcur* cursor, lxglo* glo) {
  const Current current(cursor, glo);
  return current.charset.class_of(current.character);
}

lxwchar case_at(LetterCase to, const lxmcur* cursor, lxglo* glo) {
  const Current current(cursor, glo);
  return code_of(current.charset.change_case(to, current.character));
}

// In 16-bit text every character is multibyte, the ASCII ones too.
uint8_t basic_code_at(const Current& current) {
  if (current.charset.in_units() && !current.character.empty()) {
    // The bytes 00 41 of big-endian UTF-16 give 0x41, which is returned at once; values from 0x80
    // up go on to basic_code_of().
    const uint32_t value = current.charset.to_unicode(current.character);
    if (value < 0x80) return value;
  }
  return current.charset.basic_code_of(current.character);
}

}  // namespace

// The masked bits are returned as they are, here and in the tests below that mask a class, so
// compare the result with zero and not with 1.
ub4 lxmalnx(const lxmcur* cursor, lxglo* glo) {
  return class_at(cursor, glo) & LX_CLASS_ALPHANUMERIC;
}
ub4 lxmalpx(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_LETTER; }
ub4 lxmcntx(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_CONTROL; }
ub4 lxmdigx(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_DIGIT; }
ub4 lxmgrax(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_GRAPHIC; }
ub4 lxmlowx(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_LOWER; }
ub4 lxmprix(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_PRINTABLE; }
ub4 lxmpunx(const lxmcur* cursor, lxglo* glo) {
  return class_at(cursor, glo) & LX_CLASS_PUNCTUATION;
}
ub4 lxmspax(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_SPACE; }
ub4 lxmuppx(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_UPPER; }
ub4 lxmxdix(const lxmcur* cursor, lxglo* glo) { return class_at(cursor, glo) & LX_CLASS_HEX_DIGIT; }

ub4 lxmblax(const lxmcur* cursor, lxglo* glo) { return is_blank_class(class_at(cursor, glo)); }

ub4 lxmdspx(const lxmcur* cursor, lxglo* glo) {
  const Current current(cursor, glo);
  return current.charset.columns(current.character);
}

ub4 lxmdssln(const lxmcur* cursor, lxglo* glo) {
  const Current current(cursor, glo);
  lxmcur ahead = *cursor;
  // step() also passes shift bytes, so a two-byte character with a shift-in byte behind it gives 3
  // > 2 and one more column. Several shift bytes in a row still add only one. At the end both
  // sides are 0.
  const bool shift_follows =
      step(ahead, current.charset.encoding(cursor->shifted != 0)) > current.character.size();
  return current.charset.columns(current.character) + (shift_follows ? 1 : 0);
}

lxwchar lxmc2wx(const lxmcur* cursor, lxglo* glo) {
  return code_of(Current(cursor, glo).character);
}
lxwchar lxm2wlx(const lxmcur* cursor, lxglo* glo) {
  return case_at(LetterCase::kLower, cursor, glo);
}
lxwchar lxm2wux(const lxmcur* cursor, lxglo* glo) {
  return case_at(LetterCase::kUpper, cursor, glo);
}

// `which` has to be exactly one of the two values; both together give 0.
lxwchar lxoCnvCh2Wide(const lxmcur* cursor, ub4 which, lxglo* glo) {
  if (which == LX_CASE_UPPER) return lxm2wux(cursor, glo);
  return which == LX_CASE_LOWER ? lxm2wlx(cursor, glo) : 0;
}

ub1 lxmtos(const lxmcur* cursor, lxglo* glo) {
  clear_status(*glo);
  const Current current(cursor, glo);
  note_bytes_read(*glo, current.character.size());
  return current.character.size() == 1 ? current.character[0] : basic_code_at(current);
}

boolean lxmctex(const lxmcur* cursor, ub1 basic_code, lxglo* glo) {
  const Current current(cursor, glo);
  if (current.character.empty()) return 0;
  if (current.charset.in_units()) return basic_code != 0 && basic_code_at(current) == basic_code;
  return same_bytes(current.character, current.charset.multibyte_form(basic_code));
}

// Works without the global area: each handle tells its own encoding, but one class table serves
// both, so both texts have to suit it. Two cursors at their ends are not equal.
boolean lxmbteqx(const lxmcur* a, const lxmcur* b, const ub2* class_table) {
  const ByteSpan first = first_character(encoding_at(*a, class_table), rest_of(*a));
  const ByteSpan second = first_character(encoding_at(*b, class_table), rest_of(*b));
  return !first.empty() && same_bytes(first, second);
}

boolean lxmbeqn(const lxmcur* a, const lxmcur* b, lxglo* glo) {
  // The set of `a` reads both characters, so `b` must be in the same set.
  const Charset charset(*a->handle, *glo);
  return charset.equal_ignoring_case(character_at(*a, charset), character_at(*b, charset));
}

boolean lxmbteqn(const lxmcur* a, const lxmcur* b, const ub2*, lxglo* glo) {
  return lxmbeqn(a, b, glo);
}

boolean lxmnceq(const lxmcur* cursor, sb4 ahead, ub1 byte, lxglo* glo) {
  clear_status(*glo);
  const Charset charset(*cursor->handle, *glo);
  lxmcur probe = *cursor;
  for (; ahead > 0 && !LXMCUR_AT_END(&probe) && *probe.position != 0; --ahead) {
    // The encoding is made anew for each character because step() records a changed shift mode in
    // the probe alone.
    step(probe, charset.encoding(probe.shifted != 0));
  }
  // A walk that stops early counts one byte beyond what it passed: with `ahead` 3 and two one-byte
  // characters left, 2 + 1 = 3 is noted and the answer is 0.
  note_bytes_read(*glo, probe.position - cursor->position + (ahead > 0 ? 1 : 0));
  if (ahead > 0) return 0;
  const ByteSpan character = character_at(probe, charset);
  return character.size() == 1 && character[0] == byte;
}

size_t lxmcpbx(const lxmcur* out, const lxmcur* in, lxglo* glo) {
  clear_status(*glo);
  const ByteSpan text = rest_of(*in);
  if (text.empty()) return 0;
  const size_t width = Charset(*in->handle, *glo).encoding(in->shifted != 0).announced_width(text);
  // A two-byte character read in double-byte mode needs 3 bytes in a shift-sensitive output that
  // is still in single-byte mode, as the shift byte has to come first.
  const bool shifts = out->shift_sensitive != 0 && (out->shifted != 0) != (in->shifted != 0);
  return width + (shifts ? 1 : 0);
}
