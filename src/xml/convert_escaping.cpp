// Converting between character sets and escaping for XML in one pass.
#include "text/outcome.h"
#include "xml/markup.h"

namespace tessel::xml {
namespace {

using locale::CharsetView;

// Null sets are dealt with apart.
bool can_read(const lxdcs* set) {
  // GB18030 is supported by the escapers but refused here, on either side of a conversion, since
  // can_write asks this too.
  return set == nullptr || (is_supported(set) && set->lxdcsid != LX_CHARSET_GB18030);
}

bool can_write(const lxdcs* set) {
  // AL16UTF16 is admitted before the fixed-width test; any other set must be readable and must not
  // carry the fixed-width flag.
  return set == nullptr || set->lxdcsid == LX_CHARSET_AL16UTF16 ||
         (can_read(set) && !CharsetView(set).has(locale::kCharsetFixedWidth));
}

class EscapingConverter {
 public:
  EscapingConverter(const lxdcs* to, const lxdcs* from, ub4 flags, lxglo& glo)
      : to_(to), from_(from), entities_(from_, flags), flags_(flags), glo_(glo) {}

  // Returns the bytes written, and leaves the counts, the status and the modes in the area.
  size_t run(void* out, size_t size, ByteSpan input) {
    lxgst& state = glo_.lxgloloc.lxlocnst;
    text::AnyEncoding source = from_.encoding(state.lxgstsss != 0);
    // Both modes go on from where the previous piece stopped, so the pieces of a text have to come
    // in order and with the same area.
    text::TextWriter writer(out, size, to_.shift_bytes(), state.lxgstdss != 0);
    const bool last_piece = (flags_ & LX_XML_LAST_PIECE) != 0;
    // Room is set aside for the closing shift byte before anything is written; otherwise
    // characters could fill the buffer and leave the text open in double-byte mode.
    if (last_piece) writer.keep_room_to_close();

    bool fits = true;
    ByteSpan rest = input;
    while (fits) {
      rest = rest.subspan(source.pass_shifts(rest));
      const ByteSpan character = first_character(from_, source.shifted(), rest, last_piece);
      // Empty at the end of the input and also for a character cut off by it. The cut bytes stay
      // in `rest`, are not reported as read, and have to come again at the front of the next
      // piece.
      if (character.empty()) break;
      fits = put(character, source.shifted(), writer);
      // The input moves on only once the output has taken the character, so one that did not fit
      // is read again by the next call.
      if (fits) rest = rest.subspan(character.size());
    }
    if ((flags_ & (LX_XML_LAST_PIECE | LX_XML_CLOSE_IF_ROOM)) != 0) fits &= writer.close();

    if (!fits) text::set_status(glo_, LX_STATUS_OUTPUT_TOO_SMALL);
    const bool ends_text = last_piece && fits;
    // The source mode is dropped only when the whole text has been converted. If the output was
    // too small, the next call needs the mode in which the unread rest begins.
    if (from_.is_shift_sensitive()) state.lxgstsss = source.shifted() && !ends_text;
    if (to_.is_shift_sensitive()) state.lxgstdss = writer.shifted();
    text::note_bytes_read(glo_, input.size() - rest.size());
    text::results(glo_).lxloccwr = characters_;
    return writer.size();
  }

 private:
  bool put(ByteSpan character, bool shifted, text::TextWriter& writer) {
    const std::string_view entity =
        shifted ? std::string_view() : entities_.for_character(character);
    if (!entity.empty()) {
      if (!Markup(to_, entity).write(writer)) return false;
      // An entity counts by its length, so "&amp;" adds 5, whereas a numeric reference written
      // below counts as the one character it stands for.
      characters_ += entity.size();
      return true;
    }
    // In double-byte mode a byte by itself is half of a damaged character.
    const bool is_half = shifted && character.size() == 1;
    const uint32_t value = is_half ? kReplacementCharacter : from_.to_unicode(character);
    // Empty when the target set has no such character. It is then written as a numeric reference,
    // U+20AC for instance as "&#x20ac;", and a replacement is noted.
    if (const text::Character converted = to_.from_unicode(value); !converted.empty()) {
      if (!writer.put(converted)) return false;
    } else {
      if (!Markup::reference(to_, value).write(writer)) return false;
      locale::note_replacement(glo_);
    }
    ++characters_;
    return true;
  }

  Charset to_;
  Charset from_;
  // Built from from_ and therefore declared after it: members are initialised in the order of
  // declaration.
  Entities entities_;
  ub4 flags_;
  lxglo& glo_;
  size_t characters_ = 0;
};

// An empty piece has only to bring the output back to single-byte mode.
size_t close_output(void* out, size_t size, const lxdcs* to, const lxdcs* from, bool ends_text,
                    lxglo& glo) {
  lxgst& state = glo.lxgloloc.lxlocnst;
  text::TextWriter writer(out, size, Charset(to).shift_bytes(), state.lxgstdss != 0);
  // This returns before either mode is cleared, so the call can be repeated with more room.
  if (!writer.close()) return locale::fail<size_t>(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  const bool source_shifts = from != nullptr && Charset(from).is_shift_sensitive();
  // The source mode is cleared only at the end of the text, whereas the output mode below is
  // cleared whenever a shift byte was written.
  if (ends_text && (writer.size() > 0 || source_shifts)) state.lxgstsss = 0;
  if (writer.size() > 0) state.lxgstdss = 0;
  return writer.size();
}

// Nothing is escaped here either: the bytes go out as they are, each counts as a character, and
// the status tells the caller so.
size_t copy_unconverted(void* out, ByteSpan bytes, lxglo& glo) {
  copy_bytes(out, bytes);
  text::set_status(glo, LX_STATUS_COPIED_UNCONVERTED);
  text::results(glo).lxloccwr = bytes.size();
  return text::note_bytes_read(glo, bytes.size());
}

// One null set is enough for a plain copy, which is cut to the smaller of the input and the
// buffer.
size_t convert(void* out, size_t size, ByteSpan input, ub4 flags, const lxdcs* to,
               const lxdcs* from, lxglo& glo) {
  return to == nullptr || from == nullptr
             ? copy_unconverted(out, text::prefix(input, size), glo)
             : EscapingConverter(to, from, flags, glo).run(out, size, input);
}

}  // namespace
}  // namespace tessel::xml

using namespace tessel;
using namespace tessel::xml;

sb8 lxXmlCvEsc0(void* out, const lxcsobj* to, size_t size, const ub1** in, const lxcsobj* from,
                size_t* length, ub4 flags, lxglo* glo) {
  text::clear_status(*glo);
  locale::clear_warning(*glo);
  // The counts are zeroed first because several of the returns below leave without setting them.
  text::note_bytes_read(*glo, 0);
  text::results(*glo).lxloccwr = 0;
  const bool converts = can_read(from) && can_write(to);
  if (converts && to == from && to != nullptr) {
    // Equal sets need only escaping. LX_XML_DECODE has to go, because lxXmlGEntEscImpl would
    // otherwise turn to the unescaper, which dereferences the handle, and that is null here.
    return lxXmlGEntEscImpl(out, size, in, length, flags & ~LX_XML_DECODE, to, nullptr, glo);
  }
  // This comes before the refusal of unsuitable sets, so an empty piece can close the output
  // whatever the source set is.
  if (*length == 0 && to != nullptr) {
    if ((flags & (LX_XML_LAST_PIECE | LX_XML_CLOSE_IF_ROOM)) == 0) return 0;
    const bool ends_text = (flags & LX_XML_LAST_PIECE) != 0;
    return static_cast<sb8>(close_output(out, size, to, from, ends_text, *glo));
  }
  if (!converts) return locale::fail(*glo, LX_STATUS_COPIED_UNCONVERTED);
  if (*length == 0) return 0;
  if (size == 0) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);

  // The number of bytes read comes back through the area, and the caller's pointer and length are
  // moved by it.
  const size_t written = convert(out, size, byte_span(*in, *length), flags, to, from, *glo);
  *in += text::results(*glo).lxlocbrd;
  *length -= text::results(*glo).lxlocbrd;
  return static_cast<sb8>(written);
}

sb8 lxXmlCvEsc(void* out, const lxcsobj* to, size_t size, const ub1** in, const lxcsobj* from,
               size_t* length, ub4 flags, lxglo* glo) {
  return lxXmlCvEsc0(out, to, size, in, from, length, flags | LX_XML_ESCAPE_ALL_SIGNS, glo);
}

// The input pointer and length are not moved here, so the caller finds the number of bytes read
// only in the area. Equal sets are not handed to the escaper but go through the converter as well.
size_t lxXmlCvEscSingle(void* out, size_t size, const void* in, size_t length, ub4 flags,
                        const lxcsobj* to, const lxcsobj* from, lxglo* glo) {
  if (!can_read(from) || !can_write(to)) return text::give_up(*glo, LX_STATUS_COPIED_UNCONVERTED);
  return convert(out, size, byte_span(in, length), flags, to, from, *glo);
}
