// The escapers that stay within one character set, and the unescaper.
#include <algorithm>

#include "base/ascii.h"
#include "locale/shortfall.h"
#include "text/outcome.h"
#include "text/unicode_codecs.h"
#include "xml/plain_text.h"
#include "xml/rewriter.h"

namespace tessel::xml {
namespace {

// Surrogates are refused before the class is looked up, so the answer for them does not depend on
// the class table.
bool is_forbidden(uint32_t code_point) {
  return is_surrogate(code_point) || !lxu4TstClass(nullptr, code_point, LXU_CLASS_XML_CHARACTER);
}

// Finds the ">" of a "]]>", whatever shift bytes and ends of pieces lie between the three.
class SectionEndFinder {
 public:
  // `saved` is from save(), or 0 at the start of a text.
  SectionEndFinder(const Charset& charset, uint8_t saved)
      : charset_(charset), brackets_(saved & kBracketsMask), doubt_(saved / kDoubt) {}

  // Brackets take the low two bits and doubt the bits above: 2 brackets with a doubt of 1 are
  // saved as 6, which the constructor splits into 6 & 3 = 2 and 6 / 4 = 1.
  uint8_t save() const { return brackets_ + doubt_ * kDoubt; }
  bool follows_brackets() const { return brackets_ >= 2; }
  void forget_brackets() { brackets_ = 0; }
  // Whether a sound character other than a bracket changes nothing.
  bool is_idle() const { return brackets_ == 0 && doubt_ == 0; }

  // After a malformed character converters may differ about where the next ones begin. Until they
  // agree again, a bracket's byte counts wherever it stands.
  void pass(ByteSpan character) {
    const size_t width = charset_.nul_width();
    if (!charset_.is_shift_sensitive() && is_malformed(charset_, character)) {
      doubt_ = kMostDoubt;
    } else if (doubt_ != 0) {
      // A character that does not lessen the doubt puts it back to 2, so two harmless ones must
      // follow each other. After a malformed character "ab" brings it to 1 and 0, but "a7" to 1
      // and 2.
      doubt_ = lessens_doubt(character) ? doubt_ - 1 : kMostDoubt;
    }
    // Without doubt a character wider than one unit cannot be a bracket, so its bytes are not
    // looked at and the run of brackets ends.
    if (character.size() != width && doubt_ == 0) return forget_brackets();
    for (size_t index = 0; index < character.size() / width; ++index) {
      // The count stops at 2, so that in "]]]>" the last two brackets still count. Any other byte
      // or unit sets it back to 0.
      brackets_ = has_at(charset_, character, index, ']') ? std::min(brackets_ + 1, 2) : 0;
    }
  }

 private:
  static constexpr uint8_t kBracketsMask = 3;
  static constexpr uint8_t kDoubt = 4;
  static constexpr uint8_t kMostDoubt = 2;

  // Alone or as a trail byte, it ends a character for every converter; but in GB18030 a digit may
  // be the second of four bytes, and then it takes two more.
  static bool lessens_doubt(ByteSpan character) {
    return character.size() == 1 && character[0] < 0x80 && !ascii::is_digit(character[0]);
  }

  const Charset& charset_;
  uint8_t brackets_;  // directly before the next character, up to two
  uint8_t doubt_;
};

// One call of an escaper: the conventions that they share.
class Piece {
 public:
  // The output is capped at INT32_MAX bytes because finish returns the number written as sb4.
  Piece(const lxdcs* set, void* out, size_t size, ByteSpan input, ub4 flags, lxglo& glo)
      : charset_(set),
        last_((flags & LX_XML_LAST_PIECE) != 0),
        text_(charset_, input, out, std::min<size_t>(size, INT32_MAX), last_,
              glo.lxgloloc.lxlocnst.lxgstsss != 0),
        glo_(glo) {}

  void escape_entities(ub4 flags) {
    const Entities entities(charset_, flags);
    // Each turn copies a run of ordinary characters in one block and then looks closely at the one
    // that ended it.
    for (ByteSpan character; !(character = next_after_plain(entities)).empty();) {
      const std::string_view reference = entity_for(character, entities);
      if (!reference.empty()) {
        replace(character.size(), {charset_, reference});
      } else {
        // A run can also end at a character without an entity, which is copied unchanged.
        copy(character);
      }
    }
  }

  void unescape(const lxhnd& handle) {
    // Without flags the table holds only "&" and "<", so runs stop at few places; a "<" is then
    // simply copied.
    const Entities entities(charset_, 0);
    for (ByteSpan character; !(character = next_after_plain(entities)).empty();) {
      size_t length = 0;
      // Comparing the entity, not the byte, finds the ampersand in ASCII, EBCDIC and two-byte sets
      // alike.
      const bool ampersand = entity_for(character, entities) == "&amp;";
      const ub4 value = ampersand ? match_reference(handle, length) : LX_XML_NO_REFERENCE;
      // Any value beyond the last code point means that there is no reference to decode. Only the
      // ampersand is copied, and what follows it is read as ordinary text.
      if (value > kLastCodePoint) {
        copy(character);
        continue;
      }
      const auto decoded = charset_.from_unicode(pack_code_point(value), LX_REPLACE_BY_VALUE, glo_);
      // In the remaining multibyte sets a decoded character is left out of the reported count.
      const bool counted = charset_.is_single_byte() || charset_.in_units();
      if (text_.replace(length, decoded) && counted) characters_ += weight(decoded);
    }
  }

  void escape_section_ends() {
    // The finder's state lies in the area between calls, so that "]]" at the end of one piece and
    // ">" at the start of the next are still recognised.
    ub1& saved = glo_.lxgloloc.lxloccds;
    SectionEndFinder finder(charset_, saved);
    const size_t width = charset_.nul_width();
    // Closing brackets at the end are left unread for the next piece, except when this one has
    // fewer than three units. Such a short piece might otherwise never get on, so its brackets are
    // copied and remembered by the finder.
    const bool holds_back = !last_ && text_.rest().size() >= 3 * width;
    const auto stops = [](PlainCharacter next) { return next.value == ']' || next.value == '>'; };
    // Whole runs may be skipped only while the finder is idle; otherwise it has to see each
    // character, or it would miss where brackets or doubt end.
    const auto next = [&] { return finder.is_idle() ? next_after_plain(stops) : text_.peek(); };
    for (ByteSpan character; !(character = next()).empty();) {
      const auto has = [&](size_t index, char wanted) {
        return !text_.shifted() && character.size() == width &&
               has_at(charset_, text_.rest(), index, wanted);
      };
      const size_t brackets = !has(0, ']') ? 0 : has(1, ']') ? 2 : 1;
      // For "ab]]" in a single-byte set 2 + 1 exceeds the 2 bytes left, so "]]" stays unread. If
      // ">" follows in the next piece, the three are then replaced together.
      if (holds_back && brackets * width + width > text_.rest().size()) break;
      // In "]]]>" the first bracket fails this test and is copied, and the next turn finds the
      // whole "]]>".
      if (brackets == 2 && has(2, '>')) {
        // The brackets are forgotten only if the replacement has fitted. Otherwise the finder's
        // state has to be saved for the call that tries again.
        if (replace(3 * width, {charset_, "]]&gt;"})) finder.forget_brackets();
      } else if (finder.follows_brackets() && has(0, '>')) {
        // The brackets were copied earlier, perhaps by the previous call, so only the ">" is left
        // to change.
        if (replace(width, {charset_, "&gt;"})) finder.forget_brackets();
      } else if (copy(character)) {
        finder.pass(character);
      }
    }
    saved = last_ && !text_.full() ? 0 : finder.save();
  }

  void escape_forbidden_characters() {
    // Tabs and line ends stop the run as well, but is_forbidden lets them through and they are
    // copied.
    const auto stops = [](PlainCharacter next) {
      return next.value < ' ' || next.value > kReplacementCharacter;
    };
    for (ByteSpan character; !(character = next_after_plain(stops, last_)).empty();) {
      const uint32_t value = unpack_code_point(charset_.to_unicode(character));
      if (is_forbidden(value)) {
        replace(character.size(), Markup::reference(charset_, value));
      } else if (text_.copy(character)) {
        // One for each character, a surrogate pair included, unlike copy(), which goes by
        // weight().
        ++characters_;
      }
    }
    // Input left over counts as lack of room here, even if it is only a cut character at the end
    // of a piece.
    if (!text_.rest().empty()) text::set_status(glo_, LX_STATUS_OUTPUT_TOO_SMALL);
  }

  sb4 finish(const ub1** in, size_t* length) {
    // A caller that comes back for the rest needs the mode in which that rest begins.
    if (last_ && !text_.full()) text_.close();
    // This has to follow the close above; before it, a finished text would hand its double-byte
    // mode to the next one.
    if (charset_.is_shift_sensitive()) glo_.lxgloloc.lxlocnst.lxgstsss = text_.shifted();
    if (text_.full()) text::set_status(glo_, LX_STATUS_OUTPUT_TOO_SMALL);
    text::results(glo_).lxloccwr = characters_;
    *in += text::note_bytes_read(glo_, text_.bytes_read());
    *length -= text_.bytes_read();
    return static_cast<sb4>(text_.bytes_written());
  }

 private:
  // A surrogate pair counts as two, except in AL32UTF8, which has none.
  size_t weight(ByteSpan character) const {
    // A pair has 4 bytes in a set of two-byte units and 6 where each half is encoded in three. A
    // character of 4 bytes in AL32UTF8 counts as one.
    return character.size() > (charset_.in_units() ? 2U : 4U) ? 2 : 1;
  }

  // These three return whether it has fitted.
  bool copy(ByteSpan character) {
    if (!text_.copy(character)) return false;
    characters_ += weight(character);
    return true;
  }

  bool replace(size_t bytes, const Markup& markup) {
    if (!text_.replace(bytes, markup)) return false;
    // In two-byte units "&amp;" is 10 bytes long and counts as 5 characters.
    characters_ += markup.bytes().size() / charset_.nul_width();
    return true;
  }

  // In double-byte mode a byte by itself is half of a damaged character.
  std::string_view entity_for(ByteSpan character, const Entities& entities) const {
    return text_.shifted() ? std::string_view() : entities.for_character(character);
  }

  // Copies in one block the characters that need no second look, and gives the next one.
  template <typename Stops>
  ByteSpan next_after_plain(Stops stops, bool nothing_follows = false) {
    // The text is first cut to what the output can take, which is why the results of the copies
    // below are not looked at.
    const ByteSpan text = text::prefix(text_.rest(), text_.room_to_copy());
    const PlainText plain = plain_text(charset_, text_.shifted(), text, stops);
    characters_ += plain.characters;
    size_t copied = 0;
    if (plain.shift_bytes != 0) {  // the last tells the mode
      // With the last shift byte at offset 5, bytes 0 to 4 go as a block, byte 5 goes through
      // copy_shift_byte so that text_ changes its mode, and the rest follows from 6.
      text_.copy(text.first(plain.last_shift));
      text_.copy_shift_byte();
      copied = plain.last_shift + 1;
    }
    text_.copy(text.first(plain.bytes).subspan(copied));
    return text_.peek(nothing_follows);
  }
  ByteSpan next_after_plain(const Entities& entities) {
    // A negative code is no index into the table of bytes, so it is ruled out before the lookup.
    return next_after_plain(
        [&](PlainCharacter next) { return next.code >= 0 && entities.escapes(next.code); });
  }

  ub4 match_reference(const lxhnd& handle, size_t& length) {
    const ByteSpan rest = text_.rest();
    if (charset_.in_units()) {
      return lxXmlMatchRefUTF16(rest.data(), rest.size(), &length, &handle, &glo_);
    }
    auto* match = charset_.is_single_byte() ? lxXmlMatchRefSingle : lxXmlMatchRef;
    // This overrides the choice above and so has to come after it.
    if (charset_.is_shift_sensitive()) match = lxXmlMatchRefShift;
    const bool ebcdic = charset_.object().has(locale::kCharsetEbcdicBased);
    return match(rest.data(), rest.size(), &length, ebcdic ? LX_XML_ROW_EBCDIC : LX_XML_ROW_ASCII,
                 &handle, &glo_);
  }

  Charset charset_;
  bool last_;
  Rewriter text_;
  lxglo& glo_;
  size_t characters_ = 0;
};

template <typename Work>
sb4 rewrite_piece(const lxdcs* set, void* out, size_t size, const ub1** in, size_t* length,
                  ub4 flags, lxglo& glo, Work work) {
  text::clear_status(glo);
  locale::clear_warning(glo);
  text::results(glo).lxloccwr = 0;
  text::note_bytes_read(glo, 0);
  // A null set is accepted with empty input and gives 0 below. An unsupported set is refused even
  // when there is nothing to do.
  if (!is_supported(set) && (set != nullptr || *length != 0)) {
    text::set_status(glo, LX_STATUS_BAD_CHARSET);
    return -1;
  }
  if (set == nullptr) return 0;
  // A null output is treated as a buffer without room, whatever `size` says.
  Piece piece(set, out, out == nullptr ? 0 : size, byte_span(*in, *length), flags, glo);
  work(piece);
  return piece.finish(in, length);
}

}  // namespace
}  // namespace tessel::xml

using namespace tessel;
using namespace tessel::xml;

sb4 lxXmlGEntEscImpl(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                     const lxcsobj* charset, const lxhnd* handle, lxglo* glo) {
  // The unescaper takes its set from the handle, not from `charset`. An unsupported `charset`
  // skips this branch, so that rewrite_piece refuses it with -1.
  if ((flags & LX_XML_DECODE) != 0 && (charset == nullptr || is_supported(charset))) {
    return lxXmlGEntUnEsc(out, size, in, length, flags, handle, glo);
  }
  return rewrite_piece(charset, out, size, in, length, flags, *glo,
                       [&](Piece& piece) { piece.escape_entities(flags); });
}

sb4 lxXmlGEntEsc2(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                  const lxcsobj* charset, const lxhnd* handle, lxglo* glo) {
  return lxXmlGEntEscImpl(out, size, in, length, flags | LX_XML_ESCAPE_ALL_SIGNS, charset, handle,
                          glo);
}

sb4 lxXmlGEntEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                 const lxhnd* handle, lxglo* glo) {
  return lxXmlGEntEsc2(out, size, in, length, flags, lxhdtchid(handle, glo), handle, glo);
}

sb4 lxXmlGEntUnEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                   const lxhnd* handle, lxglo* glo) {
  // The watch has to be set up before the rewriting and to report after it, when finish has
  // already set the status.
  const locale::ShortfallWatch watch(*glo);
  const sb4 written = rewrite_piece(lxhdtchid(handle, glo), out, size, in, length, flags, *glo,
                                    [&](Piece& piece) { piece.unescape(*handle); });
  watch.report();
  return written;
}

// The final call must carry LX_XML_LAST_PIECE. Without it brackets at the end are held back, and
// the state kept in the area would run on into the next text.
sb4 lxXmlCDataEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                  const lxhnd* handle, lxglo* glo) {
  return rewrite_piece(lxhdtchid(handle, glo), out, size, in, length, flags, *glo,
                       [](Piece& piece) { piece.escape_section_ends(); });
}

sb4 lxXmlCharRefEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                    const lxcsobj* charset, lxglo* glo) {
  return rewrite_piece(charset, out, size, in, length, flags, *glo,
                       [](Piece& piece) { piece.escape_forbidden_characters(); });
}
