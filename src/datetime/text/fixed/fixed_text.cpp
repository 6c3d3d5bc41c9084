/*
 * Appends fractions and offsets to the writer's own ASCII area, where running out of room is only
 * noted, and has deliver() check for that once before it converts the text into the target.
 */
#include "datetime/text/fixed/fixed_text.h"

#include "datetime/offset.h"

namespace tessel::datetime {

void FixedWriter::append_fraction(int64_t nanoseconds, unsigned precision) {
  if (precision == 0) return;
  put('.');
  // The division cuts and does not round: 259,999,999 at precision 2 gives 25.
  append_digits(nanoseconds / fraction_unit(precision), precision);
}

void FixedWriter::append_offset(int hours, int minutes) {
  put(offset_sign(hours, minutes));
  append_digits(hours, 2);
  put(':');
  append_digits(minutes, 2);
}

Status FixedWriter::deliver(const lxhnd& handle, lxglo& glo, MutableByteSpan target,
                            ub4& length) const {
  // An equal size is refused too, since the terminator needs a byte.
  if (overflowed() || target.size() <= size()) return LDI_ERROR_TOO_SMALL;
  if (locale::has_16bit_units(handle)) {
    return convert_whole(lxhci2h(LX_CHARSET_UTF8, &glo), written(), locale::charset_of(handle, glo),
                         target, length, glo);
  }
  const date::Alphabet alphabet(handle, glo);
  for (size_t at = 0; at < size(); ++at) target[at] = alphabet.native(text()[at]);
  target[size()] = 0;
  length = static_cast<ub4>(size());
  return 0;
}

}  // namespace tessel::datetime
