// Recognising a numeric or named reference at an ampersand.
#include <tesselcore/locale_items.h>
#include <tesselcore/text_numeral.h>

#include "base/ebcdic.h"
#include "locale/shortfall.h"
#include "text/numeral/digits.h"
#include "text/outcome.h"
#include "text/reader.h"
#include "xml/markup.h"

namespace tessel::xml {
namespace {

constexpr size_t kShortestReference = 4;  // characters
constexpr size_t kLongestName = 8;

// Walks from the ampersand to the semicolon with `at_`, a position in bytes, and collects the name
// or the digits between them. peek() shows the next character, accept() passes an expected sign,
// and number() or entity() turns what was collected into a character code.
class ReferenceMatcher {
 public:
  ReferenceMatcher(ByteSpan text, ub4 row, const lxhnd& handle, lxglo& glo)
      : text_(text), row_(row), handle_(handle), charset_(handle, glo), glo_(glo) {}

  // `width`: the bytes of each character of a reference. `longest`: of a name or a number.
  ub4 match(size_t width, size_t longest, size_t& length) {
    if (text_.size() < kShortestReference * width) return LX_XML_NO_REFERENCE;
    length = 0;
    // Starts behind the ampersand, which the caller has found and which is not compared here.
    width_ = at_ = width;
    const bool numeric = accept('#');
    const bool hex = numeric && accept('x');

    alignas(lxuchar) uint8_t name[kLongestName * sizeof(lxuchar)];
    size_t size = 0;
    // The test of `size` comes first so that the name has at least one character: number() and
    // entity() do not get an empty text.
    while (size == 0 || !accept(';')) {
      const ByteSpan character = peek();
      // Gives up when `longest` characters are not followed by a semicolon. With 7, `&#1234567;`
      // is still read, but an eighth digit ends the match. This also keeps the copy within `name`,
      // so `longest` must not exceed kLongestName.
      if (character.empty() || size == longest * width) return LX_XML_NO_REFERENCE;
      size += text::copy_character(name + size, character);
      at_ += width;
    }
    // Set before the value is known, so a length can come with LX_XML_NO_REFERENCE; the return
    // value has to be looked at first.
    length = at_;
    return numeric ? number({name, size}, hex) : entity({name, size});
  }

 private:
  // Empty at the end and for a longer character.
  ByteSpan peek() {
    text::AnyEncoding encoding = charset_.encoding();
    // Shift bytes are passed for good, even if the character after them is not the wanted one, and
    // so count in the length of the match.
    at_ += encoding.pass_shifts(text_.subspan(at_));
    const ByteSpan rest = text_.subspan(at_);
    if (rest.size() < width_ || (width_ == 1 && encoding.width(rest) != 1)) return {};
    return rest.first(width_);
  }

  // The national EBCDIC sets move some of the signs: theirs count too.
  bool accept(char wanted) {
    const ByteSpan character = peek();
    if (character.empty()) return false;
    const uint32_t code = code_of(character);
    const bool found = row_ == LX_XML_ROW_ASCII ? code == static_cast<uint32_t>(wanted)
                                                : code == ebcdic::from_ascii(wanted) ||
                                                      has_at(charset_, character, 0, wanted);
    if (found) at_ += width_;
    return found;
  }

  ub4 number(ByteSpan digits, bool hex) {
    const sb4 value = lxsCnvNumStrToInt(digits.data(), digits.size(),
                                        hex ? LX_NUMERAL_HEX : LX_NUMERAL_DECIMAL, &handle_, &glo_);
    // The conversion must have used up all the bytes, so `12z` is not taken for 12.
    const bool whole = locale::status(glo_) == LX_STATUS_OK && value >= 0 &&
                       text::results(glo_).lxlocbrd == digits.size();
    return whole && are_plain(digits) ? static_cast<ub4>(value) : LX_XML_NO_REFERENCE;
  }

  // Numbers elsewhere may have a sign and, in UTF-16, the digits of any script.
  bool are_plain(ByteSpan digits) const {
    const text::Digits plain(charset_);
    for (; !digits.empty(); digits = digits.subspan(width_)) {
      if (plain.value_of(code_of(digits.first(width_))) == text::Digits::kNone) return false;
    }
    return true;
  }

  ub4 entity(ByteSpan name) {
    // A failed lookup may change the status, so the earlier one is kept and put back, unless the
    // watch reports a shortfall.
    const ub4 status = locale::status(glo_);
    const locale::ShortfallWatch watch(glo_);
    alignas(lxuchar) uint8_t bytes[32];
    const sb4 size = lxhnlsdata(bytes, sizeof bytes, LX_ITEM_CHARACTER_ENTITY, name.data(),
                                name.size(), nullptr, &handle_, &glo_);
    if (!watch.report()) text::set_status(glo_, status);  // an unknown name is only text
    if (size <= 0) return LX_XML_NO_REFERENCE;
    // If the data gives several characters for a name, the first one counts.
    const ByteSpan character = text::AnyReader(charset_.encoding(), byte_span(bytes, size)).peek();
    if (character.empty()) return LX_XML_NO_REFERENCE;
    return charset_.to_unicode(character.first(width_ == 2 ? 2 : character.size())) & 0xFFFF;
  }

  ByteSpan text_;
  ub4 row_;
  const lxhnd& handle_;
  Charset charset_;
  lxglo& glo_;
  size_t width_ = 1;
  size_t at_ = 0;
};

}  // namespace
}  // namespace tessel::xml

using namespace tessel;
using namespace tessel::xml;

ub4 lxXmlMatchRefSingle(const void* ampersand, size_t available, size_t* length, ub4 row,
                        const lxhnd* handle, lxglo* glo) {
  return ReferenceMatcher(byte_span(ampersand, available), row, *handle, *glo)
      .match(1, kLongestName - 1, *length);
}

ub4 lxXmlMatchRef(const void* ampersand, size_t available, size_t* length, ub4 row,
                  const lxhnd* handle, lxglo* glo) {
  return ReferenceMatcher(byte_span(ampersand, available), row, *handle, *glo)
      .match(1, kLongestName, *length);
}

ub4 lxXmlMatchRefShift(const void* ampersand, size_t available, size_t* length, ub4 row,
                       const lxhnd* handle, lxglo* glo) {
  // peek() passes shift bytes already, so nothing more is needed here.
  return lxXmlMatchRef(ampersand, available, length, row, handle, glo);
}

// `available` and `length` are in bytes here too. The ASCII row applies because the units of these
// signs equal their ASCII codes.
ub4 lxXmlMatchRefUTF16(const void* ampersand, size_t available, size_t* length, const lxhnd* handle,
                       lxglo* glo) {
  return ReferenceMatcher(byte_span(ampersand, available), LX_XML_ROW_ASCII, *handle, *glo)
      .match(sizeof(lxuchar), kLongestName - 1, *length);
}
