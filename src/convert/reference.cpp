/*
 * Writes a character as a hexadecimal XML reference, laying its digits between the opening markers
 * and the semicolon in the bytes of the target set. write_reference picks the markers from the
 * set, while the exported functions take them from the caller or use the UTF-16 ones, and also
 * record a status and counts in the area. The two that are given an encoder try it first and write
 * a reference only if it had to replace the character. Digits fills its output from the right, so
 * the length has to be computed before the digits are written.
 */
#include "convert/reference.h"

#include "locale/area.h"
#include "text/codec.h"

const ub1 lxgxml_esc_fmt_ascii[4] = {'&', '#', 'x', ';'};
const ub1 lxgxml_esc_fmt_utf16[8] = {0, '&', 0, '#', 0, 'x', 0, ';'};
const lxu4char lxgxml_number_ucs4 = '#';
const ub1 lxgxml_ampersand_ebcdic = 0x50;
const ub1 lxgxml_x_ebcdic = 0xA7;
const ub1 lxgxml_x_ebcdic_spec = 0xB7;
const ub1 lxgxml_semicolon_ebcdic = 0x5E;

namespace tessel::convert {
namespace {

bool is_utf16(CharsetView set) { return set.id() == LX_CHARSET_AL16UTF16; }

// Of a value that is no well-formed pair, only the upper half is used.
uint32_t code_point_of(lxu4char value) {
  if (!is_packed_pair(value)) return value;
  // A packed pair has one surrogate in each half, so 0xD83DDE00 becomes 0x1F600.
  return is_surrogate_pair(value) ? unpack_code_point(value) : value >> 16;
}

// `markers` is the four characters "&#x;".
size_t write_marked(ByteSpan markers, const Digits& digits, lxu4char value, uint8_t* out) {
  // Three of the four markers open the reference: 3 bytes of 4, or 6 of 8 in UTF-16. The remaining
  // quarter is the semicolon.
  const ByteSpan opening = markers.first(markers.size() / 4 * 3);
  const uint32_t code_point = code_point_of(value);
  // U+1F600 has five digits, which makes 9 bytes with one-byte markers and 18 in UTF-16.
  const size_t size = digits.size_of(code_point);
  copy_bytes(out, opening);
  digits.write(code_point, {out + opening.size(), size});
  copy_bytes(out + opening.size() + size, markers.subspan(opening.size()));
  return markers.size() + size;
}

// The exported writers leave in the area what the digit writer would.
ub2 write_and_report(ByteSpan markers, CharsetView set, lxu4char value, uint8_t* out, lxglo& glo) {
  const Digits digits(set, 16);
  const size_t size = write_marked(markers, digits, value, out);
  locale::set_status(glo, LX_STATUS_OK);
  locale::results(glo).lxloccrd = 0;
  // Only the digits are counted, not the markers: (18 - 8) / 2 = 5 for U+1F600 in UTF-16.
  locale::results(glo).lxloccwr = (size - markers.size()) / digits.unit_size();
  return size;
}

ub2 encode_or_refer(lxcsu2mf encode, ByteSpan markers, const lxdcs* set, uint8_t* out,
                    lxu4char value, ub1 width, lxglo& glo) {
  // The warning has to be cleared so that one found after the call is the encoder's own. The
  // earlier one is put back when the encoder had the character.
  const ub2 earlier_warning = locale::results(glo).lxlocwarn;
  locale::clear_warning(glo);
  const ub2 size = encode(set, out, value, width, &glo);
  // The reference starts at `out` again, over anything that the encoder put there.
  if (locale::replaced(glo)) return write_and_report(markers, set, value, out, glo);
  locale::results(glo).lxlocwarn = earlier_warning;
  return size;
}

}  // namespace

Digits::Digits(CharsetView set, unsigned base, bool upper_case)
    : symbols_(set.id(), is_utf16(set) || set.has(locale::kCharsetAsciiBased)),
      upper_case_(upper_case),
      base_(base),
      unit_size_(is_utf16(set) ? 2 : 1) {}

size_t Digits::size_of(uint32_t number) const {
  size_t count = 1;
  // Counting starts at 1 so that zero still gets a digit.
  for (; number >= base_; number /= base_) ++count;
  return count * unit_size_;
}

void Digits::write(uint32_t number, MutableByteSpan out) const {
  // The loop runs over the whole of `out`, so it yields zeros once the number is used up. A size
  // that is not a multiple of the unit would carry `end` past zero.
  for (size_t end = out.size(); end != 0; end -= unit_size_, number /= base_) {
    // In a two-byte unit this is the high byte. In a one-byte unit it is the same byte as the
    // digit's, so the digit must be stored second.
    out[end - unit_size_] = 0;
    out[end - 1] = symbols_.byte_of(number % base_, upper_case_);
  }
}

size_t write_reference(CharsetView set, lxu4char value, uint8_t* out) {
  const Digits digits(set, 16);
  if (is_utf16(set)) return write_marked(lxgxml_esc_fmt_utf16, digits, value, out);
  if (set.has(locale::kCharsetAsciiBased)) {
    return write_marked(lxgxml_esc_fmt_ascii, digits, value, out);
  }
  // The number sign is looked up in the set itself, and the x depends on which set it is.
  const uint8_t markers[] = {
      lxgxml_ampersand_ebcdic,
      *text::encode_character(set.object(), lxgxml_number_ucs4, 1).bytes.data(),
      set.id() == LX_CHARSET_IBM930 ? lxgxml_x_ebcdic_spec : lxgxml_x_ebcdic,
      lxgxml_semicolon_ebcdic};
  return write_marked(markers, digits, value, out);
}

}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

// `markers` must point to four one-byte characters. A UTF-16 set belongs in the function below,
// since its digits would come out two bytes wide.
ub2 lxgXmlEscChar(const ub1* markers, ub1* output, lxu4char value, const lxcsobj* set, lxglo* glo) {
  return write_and_report({markers, sizeof lxgxml_esc_fmt_ascii}, set, value, output, *glo);
}

ub2 lxgXmlEscChar_utf16(ub1* output, lxu4char value, const lxcsobj* set, lxglo* glo) {
  return write_and_report(lxgxml_esc_fmt_utf16, set, value, output, *glo);
}

ub2 lxgXmlcsu2m(lxcsu2mf encode, const ub1* markers, const lxcsobj* set, ub1* output,
                lxu4char value, ub1 width, lxglo* glo) {
  const ByteSpan four(markers, sizeof lxgxml_esc_fmt_ascii);
  return encode_or_refer(encode, four, set, output, value, width, *glo);
}

ub2 lxgXmlcsu2m_utf16(lxcsu2mf encode, const lxcsobj* set, ub1* output, lxu4char value, ub1 width,
                      lxglo* glo) {
  return encode_or_refer(encode, lxgxml_esc_fmt_utf16, set, output, value, width, *glo);
}
