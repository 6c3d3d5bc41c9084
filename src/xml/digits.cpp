// The digits of a character reference.
#include <tesselcore/xml.h>

#include "convert/reference.h"
#include "locale/area.h"

using namespace tessel;

size_t lxXmlCnvIntToNumStr(void* destination, size_t size, ub4 value, size_t width, ub4 flags,
                           const lxcsobj* set, lxglo* glo) {
  lxloc& results = locale::results(*glo);
  results.lxloccrd = results.lxloccwr = 0;
  // One of the two bases must be asked for; if both are, hexadecimal wins below.
  if ((flags & (LX_XML_DECIMAL | LX_XML_HEXADECIMAL)) == 0) {
    return locale::fail(*glo, LX_STATUS_NOT_FOUND);
  }
  const convert::Digits digits(set, (flags & LX_XML_HEXADECIMAL) != 0 ? 16 : 10,
                               (flags & LX_XML_UPPER_CASE) != 0);
  const size_t needed = digits.size_of(value);
  // Widths are in bytes, and zero asks for the shortest form.
  if (width == 0) width = needed;
  if (width < needed || size < width) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);

  // A width that ends inside a unit is rounded down: 7 bytes in units of 2 give 3 digits and a
  // length of 6.
  results.lxloccwr = width / digits.unit_size();
  const size_t length = results.lxloccwr * digits.unit_size();
  digits.write(value, mutable_byte_span(destination, length));
  locale::set_status(*glo, LX_STATUS_OK);
  return length;
}
