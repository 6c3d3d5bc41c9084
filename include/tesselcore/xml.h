/* XML escaping in any character set. */
#ifndef TESSELCORE_XML_H
#define TESSELCORE_XML_H

#include <tesselcore/convert_xml.h>

/* Flags of lxXmlCnvIntToNumStr(). */
enum { LX_XML_DECIMAL = 0x4, LX_XML_HEXADECIMAL = 0x8, LX_XML_UPPER_CASE = 0x2000 };

TESSEL_BEGIN_DECLS

/* Writes the digits of `value` in `set` (ASCII or EBCDIC bytes, or units for AL16UTF16) and returns
 * the bytes written; the characters written count them. A `width` other than 0 is the exact size in
 * bytes, filled with leading zeros. Returns 0 with status 6 when `size` or `width` is too small,
 * and with status 26 when the flags name no base. */
size_t lxXmlCnvIntToNumStr(void* destination, size_t size, ub4 value, size_t width, ub4 flags,
                           const lxcsobj* set, lxglo* glo);

TESSEL_END_DECLS

#endif
