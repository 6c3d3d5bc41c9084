#include "xml/markup.h"

#include "base/ascii.h"
#include "convert/reference.h"

namespace tessel::xml {
namespace {

// Whether a byte after the first of a character can only be a character of its own.
bool is_never_trail(const Charset& charset, uint8_t byte) {
  constexpr uint8_t kFirstTrailByte = 0x40;  // of every ASCII-based set, GB18030's digits apart
  if (charset.is_unicode_in_bytes()) return charset.tables().unicode_of_byte(byte) < 0x80;
  return charset.object().has(locale::kCharsetAsciiBased) && byte < kFirstTrailByte &&
         !(charset.id() == LX_CHARSET_GB18030 && ascii::is_digit(byte));
}

// The width of one character as the set delimits them, a surrogate being one; 0 if it is cut.
size_t unit_width(const Charset& charset, bool shifted, ByteSpan text) {
  if (text.empty()) return 0;
  const size_t width = charset.in_units() ? 2 : charset.encoding(shifted).announced_width(text);
  if (!charset.in_units() && !shifted) {
    for (const uint8_t byte : text::prefix(text, width).subspan(1)) {
      if (is_never_trail(charset, byte)) return 1;
    }
  }
  return width <= text.size() ? width : 0;
}

}  // namespace

bool is_supported(const lxdcs* set) {
  return set != nullptr && set->lxdcsid != LX_CHARSET_UTF16 &&
         set->lxdcsid != LX_CHARSET_AL16UTF16LE && set->lxdcsid != LX_CHARSET_COMMON_CODES &&
         !locale::CharsetView(set).has(locale::kCharsetEscapeSwitched);
}

ByteSpan first_character(const Charset& charset, bool shifted, ByteSpan text,
                         bool nothing_follows) {
  const ByteSpan first = text.first(unit_width(charset, shifted, text));
  if (first.size() < 2 || !charset.is_unicode()) return first;
  const text::Decoded high = charset.decode(first);
  if (!is_high_surrogate(high.value)) return first;
  const ByteSpan rest = text.subspan(first.size());
  const text::Decoded next = charset.decode(rest.first(unit_width(charset, shifted, rest)));
  const auto last_half = nothing_follows ? text::LastHalf::kLone : text::LastHalf::kCut;
  return text.first(join_halves(high, next, last_half).width);
}

Markup Markup::reference(const Charset& charset, uint32_t value) {
  Markup markup;
  static_assert(sizeof markup.bytes_ >= convert::kLongestReference);
  markup.size_ = convert::write_reference(charset.object(), value, markup.bytes_);
  return markup;
}

Markup Markup::name_escape(const Charset& charset, uint32_t code_point) {
  Markup markup(charset, "_x");
  char digits[8];
  const size_t count = code_point < kFirstSupplementary ? 4 : 8;
  ascii::fill_hex({digits, count}, code_point);
  markup.append(charset, {digits, count});
  markup.append(charset, "_");
  return markup;
}

void Markup::append(ByteSpan characters) {
  copy_bytes(bytes_ + size_, characters);
  size_ += characters.size();
}

void Markup::append(const Charset& charset, std::string_view ascii) {
  if (!charset.in_units() && charset.object().has(locale::kCharsetAsciiCompatible)) {
    return append(byte_span(ascii));
  }
  for (const char each : ascii) {
    const text::Character character = charset.from_unicode(each);
    const bool held = character.size() == charset.nul_width();
    append(held ? character : text::Character(charset.object().replacement_byte()));
  }
}

bool Markup::write(text::TextWriter& writer) const {
  if (size_ + (writer.shifted() ? 1 : 0) > writer.room()) return false;
  return writer.close() && writer.append(bytes());
}

Entities::Entities(const Charset& charset, ub4 flags) : width_(charset.nul_width()) {
  size_t row = LX_XML_ROW_ASCII;
  if (charset.object().has(locale::kCharsetEbcdicBased)) {
    row = charset.id() == LX_CHARSET_IBM1026 ? LX_XML_ROW_EBCDIC_TURKISH : LX_XML_ROW_EBCDIC;
  }
  for (size_t index = 1; index < std::size(kEntities); ++index) {
    const Entity& entity = kEntities[index];
    if ((entity.flag & ~flags) == 0) by_byte_[entity.bytes[row]] = static_cast<uint8_t>(index);
  }

  // EBCDIC has two line ends, and in most of its sets the other one is Unicode's line feed.
  if (row != LX_XML_ROW_ASCII && charset.tables().unicode_of_byte(kEbcdicLineFeed) == '\n') {
    by_byte_[kEbcdicLineFeed] = by_byte_[ebcdic::kNewLine];
  }
}

}  // namespace tessel::xml
