/*
 * Delimits characters and spells XML's own markup in the bytes of a given character set. Entities
 * turns a caller's flags into a table from byte to entity once, so that each character then costs
 * one lookup. Markup assembles a reference, an entity or a name escape in a small fixed buffer and
 * hands it to a writer whole or not at all. Its bytes are meant for single-byte mode, so the
 * writer is closed before they are appended.
 */
#include "xml/markup.h"

#include "base/ascii.h"
#include "convert/loop/decoder.h"
#include "convert/reference.h"
#include "locale/format/escape_charset.h"

namespace tessel::xml {

bool is_supported(const lxdcs* set) {
  return set != nullptr && set->lxdcsid != LX_CHARSET_UTF16 &&
         set->lxdcsid != LX_CHARSET_AL16UTF16LE && set->lxdcsid != LX_CHARSET_COMMON_CODES &&
         !locale::is_switched_by_escapes(set);
}

ByteSpan first_character(const Charset& charset, bool shifted, ByteSpan text,
                         bool nothing_follows) {
  if (text.empty() || charset.is_single_byte()) return text::prefix(text, 1);
  const auto pairs = nothing_follows ? convert::Pairs::kJoin : convert::Pairs::kAwait;
  return text.first(convert::character_width(charset.object().object(), {shifted}, text, pairs));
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
  // U+00E9 takes four digits and U+1F600 eight, "0001F600".
  const size_t count = code_point < kFirstSupplementary ? 4 : 8;
  ascii::fill_hex({digits, count}, code_point);
  markup.append(charset, {digits, count});
  markup.append(charset, "_");
  return markup;
}

void Markup::append(ByteSpan characters) {
  // There is no check of the room: callers must keep the total within eleven units.
  copy_bytes(bytes_ + size_, characters);
  size_ += characters.size();
}

void Markup::append(const Charset& charset, std::string_view ascii) {
  if (!charset.in_units() && charset.object().has(locale::kCharsetAsciiCompatible)) {
    return append(byte_span(ascii));
  }
  for (const char each : ascii) {
    const text::Character character = charset.from_unicode(each);
    // A character that the set lacks, or writes in another width than its unit, becomes the
    // replacement byte.
    const bool held = character.size() == charset.nul_width();
    append(held ? character : text::Character(charset.object().replacement_byte()));
  }
}

bool Markup::write(text::TextWriter& writer) const {
  // The shift-in byte is counted before anything is written, so a refusal leaves the writer as it
  // was.
  if (size_ + (writer.shifted() ? 1 : 0) > writer.room()) return false;
  return writer.close() && writer.append(bytes());
}

Entities::Entities(const Charset& charset, ub4 flags) : width_(charset.nul_width()) {
  size_t row = LX_XML_ROW_ASCII;
  if (charset.object().has(locale::kCharsetEbcdicBased)) {
    row = charset.id() == LX_CHARSET_IBM1026 ? LX_XML_ROW_EBCDIC_TURKISH : LX_XML_ROW_EBCDIC;
  }
  // Index 0 is the empty entry, which in the table means that a byte stays.
  for (size_t index = 1; index < std::size(kEntities); ++index) {
    const Entity& entity = kEntities[index];
    if ((entity.flag & ~flags) == 0) by_byte_[entity.bytes[row]] = static_cast<uint8_t>(index);
  }

  // EBCDIC has two line ends, and in most of its sets the other one is Unicode's line feed.
  if (row != LX_XML_ROW_ASCII && charset.tables().unicode_of_byte(kEbcdicLineFeed) == '\n') {
    // This copies what the loop has stored, so it must come after it; the second line end is
    // escaped only if the first one is.
    by_byte_[kEbcdicLineFeed] = by_byte_[ebcdic::kNewLine];
  }
}

}  // namespace tessel::xml
