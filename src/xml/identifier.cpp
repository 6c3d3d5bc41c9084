// SQL identifiers to XML names and back. A character that a name cannot hold is written "_x", four
// or eight hexadecimal digits, "_".
#include <optional>

#include "base/ascii.h"
#include "text/numeral/digits.h"
#include "text/outcome.h"
#include "text/reader.h"
#include "xml/rewriter.h"

namespace tessel::xml {
namespace {

// "_x00E9_" has two characters in front, four digits and one behind; the long form below has eight
// digits.
constexpr size_t kShortEscape = 7;  // characters
constexpr size_t kLongEscape = 11;

// The context and the charset are held by reference and must outlive the converter. One run does
// the whole conversion, after which text() tells how much was read and written, also if the run
// failed.
class NameConverter {
 public:
  // A null `out` measures.
  NameConverter(const lxuctx& context, const Charset& charset, ByteSpan input, void* out,
                size_t size)
      : context_(context),
        charset_(charset),
        text_(charset, input, out, size, /*will_close=*/true),
        width_(charset.nul_width()),
        measuring_(out == nullptr) {}

  const Rewriter& text() const { return text_; }

  // Returns the status.
  ub4 run(ub4 flags) {
    // Encoding wins if both directions are asked for.
    const bool encoding = (flags & LX_XML_ENCODE) != 0;
    if (encoding) encode((flags & LX_XML_FULL_ESCAPING) != 0);
    const bool sound = encoding || decode();
    text_.close();
    // A bad escape is reported in preference to a full output.
    if (!sound) return LX_XML_STATUS_BAD_ESCAPE;
    return text_.full() ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK;
  }

  // Any mixture of cases counts, such as "XmL". In double-byte mode the letters would be something
  // else, so nothing matches there.
  bool at_reserved_word() const {
    const ByteSpan rest = text_.rest();
    const auto has_letter = [&](size_t index, char letter) {
      return has_at(charset_, rest, index, letter) ||
             has_at(charset_, rest, index, ascii::to_upper(letter));
    };
    return !text_.shifted() && has_letter(0, 'x') && has_letter(1, 'm') && has_letter(2, 'l');
  }

 private:
  // What stands before a leading "xml", which XML reserves.
  std::string_view marker() const {
    // decode compares with this same spelling, so a marker that encode has written is recognised
    // again in the same set.
    return charset_.id() == LX_CHARSET_IBM930 ? "_xffff_" : "_xFFFF_";
  }

  // The name is always given whole, so a high surrogate at its end has nothing to wait for.
  ByteSpan peek() { return text_.peek(/*nothing_follows=*/true); }

  void encode(bool full_escaping) {
    bool first = true;
    if (full_escaping && !peek().empty() && at_reserved_word()) {
      const ByteSpan word = text_.rest().first(3 * width_);
      // "xmlType" becomes "_xFFFF_xmlType". Marker and word go out in one replacement, so that the
      // marker cannot end up without its word; together they are 10 characters, and Markup holds
      // 11.
      Markup marked(charset_, marker());
      marked.append(word);
      text_.replace(word.size(), marked);
      // With the marker in front, what follows the word is no longer at the start of the name.
      first = false;
    }
    for (ByteSpan character; !(character = peek()).empty(); first = false) {
      const uint32_t value = unpack_code_point(charset_.to_unicode(character));
      if (stays(value, first, full_escaping)) {
        text_.copy(character);
      } else {
        text_.replace(character.size(), Markup::name_escape(charset_, value));
      }
    }
  }

  bool stays(uint32_t value, bool first, bool full_escaping) const {
    // An underscore before "x" would read as the start of an escape when decoded, so "a_xb" is
    // written "a_x005F_xb".
    if (value == '_') return text_.shifted() || !has_at(charset_, text_.rest(), 1, 'x');
    if (value == ':' && full_escaping) return false;
    // The first character must pass the stricter class: "1a" becomes "_x0031_a", while "a1" stays
    // as it is.
    return lxu4TstClass(&context_, value, first ? LXU_CLASS_XML_LETTER : LXU_CLASS_XML_NAME) != 0;
  }

  // False at an invalid escape.
  bool decode() {
    while (!at_framed_escape() && text_.copy_shift_byte()) continue;
    // The marker names no character, so it is dropped: "_xFFFF_xmlType" gives "xmlType". Left in
    // place, it would be decoded as an ordinary escape.
    if (!text_.shifted() && begins_with(text_.rest(), marker())) text_.skip(kShortEscape * width_);
    for (;;) {
      if (at_framed_escape()) {
        // The escape itself is read from behind the shift-in byte, but 9 bytes are replaced: its 7
        // and the two shift bytes around it.
        if (!unescape(text_.rest().subspan(1), kShortEscape, kShortEscape + 2)) return false;
        // A replacement that does not fit leaves the escape in the input, and without this return
        // the loop would find it again for ever.
        if (text_.full()) return true;
        continue;
      }
      if (text_.copy_shift_byte()) continue;
      const ByteSpan character = peek();
      const ByteSpan rest = text_.rest();
      if (character.empty()) return true;
      if (character.size() != width_ || !begins_with(rest, "_x")) {
        text_.copy(character);
        continue;
      }
      const bool may_be_long = !charset_.is_single_byte() && !charset_.is_shift_sensitive();
      // The seventh character decides: it is "_" in "_x00E9_" but "F" in "_x0001F600_".
      const bool is_long = may_be_long && !has_at(charset_, rest, kShortEscape - 1, '_');
      const size_t characters = is_long ? kLongEscape : kShortEscape;
      // An escape cut off by the end of the input is no error. Decoding stops there, and the bytes
      // stay unread.
      if (rest.size() < characters * width_) return true;
      if (!unescape(rest, characters, characters * width_)) return false;
    }
  }

  bool begins_with(ByteSpan text, std::string_view ascii) const {
    for (size_t i = 0; i < ascii.size(); ++i) {
      if (!has_at(charset_, text, i, ascii[i])) return false;
    }
    return true;
  }

  // An escape that the encoder has put between shift bytes inside a double-byte run.
  bool at_framed_escape() const {
    const ByteSpan rest = text_.rest();
    const text::ShiftBytes shifts = charset_.shift_bytes();
    return text_.shifted() && rest.size() > kShortEscape + 2 && rest[0] == shifts.in &&
           begins_with(rest.subspan(1), "_x") && has_at(charset_, rest, kShortEscape, '_') &&
           rest[kShortEscape + 1] == shifts.out;
  }

  // Replaces `bytes` of input by what the escape of that many characters names.
  bool unescape(ByteSpan escape, size_t characters, size_t bytes) {
    if (!has_at(charset_, escape, characters - 1, '_')) return false;
    std::optional<uint32_t> value = value_of(escape, characters);
    if (!value && measuring_ && (charset_.is_single_byte() || charset_.is_shift_sensitive())) {
      value = text_.shifted() ? U'\u3000' : U' ';  // these sets measure any digits as one character
    }
    if (!value) return false;
    // Whether the replacement fitted is not looked at here; callers learn it from text_.full().
    text_.replace(
        bytes, charset_.from_unicode(pack_code_point(*value), LX_REPLACE_BY_VALUE, *context_.glo));
    return true;
  }

  std::optional<uint32_t> value_of(ByteSpan escape, size_t characters) const {
    // The digits lie between "_x" and the last "_": 7 - 3 = 4 in the short form, 11 - 3 = 8 in the
    // long one.
    const std::optional<uint32_t> value =
        text::read_hex_field(charset_, escape.subspan(2 * width_, (characters - 3) * width_));
    // An empty optional compares less than any number, so a field that could not be read makes
    // this false. The long form is kept for supplementary characters: "_x000000E9_" is refused.
    const bool supplementary = value >= kFirstSupplementary && value <= kLastCodePoint;
    return characters == kLongEscape && !supplementary ? std::nullopt : value;
  }

  const lxuctx& context_;
  const Charset& charset_;
  Rewriter text_;
  size_t width_;
  bool measuring_;
};

bool has_direction(ub4 flags) { return (flags & (LX_XML_ENCODE | LX_XML_DECODE)) != 0; }

}  // namespace
}  // namespace tessel::xml

using namespace tessel;
using namespace tessel::xml;

size_t lxXmlIdConv(void* out, size_t size, const void* in, size_t length, ub4 flags,
                   const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  text::clear_status(*glo);
  if (!is_supported(charset.object().object()) || charset.id() == LX_CHARSET_GB18030) {
    return text::give_up(*glo, LX_XML_STATUS_CHARSET_REFUSED);
  }
  const size_t width = charset.nul_width();
  const size_t terminator = (flags & LX_TEXT_NUL_ENDED) != 0 ? width : 0;
  if (length == 0 && terminator == 0) return text::give_up(*glo, LX_STATUS_OK);
  // A size of zero asks for measuring and is no error, unlike a buffer smaller than one unit.
  if (size != 0 && size < width) return text::give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  if (length != 0 && length < width) return text::give_up(*glo, LX_STATUS_OK);

  // Bytes beyond the last whole unit are ignored: of 7 bytes in units of 2, 6 are taken.
  const ByteSpan given = text::input_span(in, length - length % width);
  const ByteSpan input = terminator != 0 ? text::before_nul(given, width) : given;
  lxuctx context = *handle;
  if (length != 0) {
    if (!has_direction(flags)) return text::give_up(*glo, LX_XML_STATUS_NO_DIRECTION);
    // The character classes are looked up through a context, so the copy of the handle is turned
    // into one, and the caller's handle is left alone.
    if (lxuCvtToCtx(&context, glo) == nullptr) {
      return text::give_up(*glo, LX_XML_STATUS_CHARSET_REFUSED);
    }
  }
  const bool measuring = size == 0;
  // Room for the terminator is taken off beforehand: 9 bytes with units of 2 leave 9 - 1 - 2 = 6
  // for the name.
  NameConverter converter(context, charset, input, measuring ? nullptr : out,
                          measuring ? text::kUnbounded : size - size % width - terminator);
  text::set_status(*glo, converter.run(flags));

  const size_t read = converter.text().bytes_read();
  const size_t written = converter.text().bytes_written();
  if (!measuring) std::fill_n(static_cast<ub1*>(out) + written, terminator, 0);
  // A zero that ended the input counts as read, but only if everything before it was: for "ab" and
  // a zero in a single-byte set, 3 is reported.
  text::note_bytes_read(*glo, read == input.size() && read < given.size() ? read + width : read);
  return written + terminator;
}

ub4 lxuXmlIdConv(const lxuctx* context, lxuchar* out, ub4 capacity, const lxuchar* in, ub4 length,
                 ub4 flags) {
  lxglo& glo = *context->glo;
  const Charset charset(lxhci2h(LX_CHARSET_UTF16, &glo));
  // `length` is in units and is an upper limit, as a zero unit ends the name earlier.
  const ByteSpan input = text::before_nul(byte_span(in, size_t{length} * sizeof *in), sizeof *in);
  if (!input.empty() && !has_direction(flags)) {
    text::results(glo).lxloccrd = 0;
    return locale::fail<ub4>(glo, LX_XML_STATUS_NO_DIRECTION);
  }
  const bool measuring = capacity == 0;
  NameConverter converter(*context, charset, input, measuring ? nullptr : out,
                          measuring ? text::kUnbounded : size_t{capacity} * sizeof *out);
  text::set_status(glo, converter.run(flags));

  size_t read = converter.text().bytes_read() / sizeof *in;
  if (converter.text().rest().empty() && read < length) ++read;  // the zero unit
  if (read == 0 && converter.text().full() && (flags & LX_XML_ENCODE) != 0) {
    // What the start of the name would have taken is reported as read.
    read = (flags & LX_XML_FULL_ESCAPING) != 0 && converter.at_reserved_word() ? 3 : 1;
  }
  text::results(glo).lxloccrd = static_cast<ub2>(read);

  const auto written = static_cast<ub4>(converter.text().bytes_written() / sizeof *out);
  // A name that fills the buffer gets no zero. With a capacity of 8, 8 units are returned as 8
  // without one, and 7 units also as 8, with the zero counted.
  if (!measuring && written == capacity) return written;
  if (!measuring) out[written] = 0;
  return written + 1;
}
