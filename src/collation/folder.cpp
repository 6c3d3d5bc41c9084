/*
 * Turns single characters into the form in which they are compared, as bytes of the collator's set
 * or as Unicode units. For case and base letters the constructor looks the data up once, and what
 * it finds steers the later folds. fold() goes from the cheapest means to the dearest: a
 * lower-case table, ASCII, the sort's own rows, and last the case converter. units_of() picks its
 * way by the form of the source; if that has a character set, it uses fold() and decodes the
 * result.
 */
#include "collation/folder.h"

#include <tesselcore/locale_names.h>
#include <tesselcore/locale_tables.h>
#include <tesselcore/text_case.h>
#include <tesselcore/unicode_text.h>

#include "locale/shortfall.h"
#include "text/writer.h"
#include "unicode/wide_character.h"

namespace tessel::collation {

using text::LetterCase;

bool Folder::uses_letters_of_sort() const {
  return kind_ == Kind::kBaseLetters && locale::has_base_letters(collator_.sort);
}

// Once: were a later try to succeed, some characters would be folded and others not.
void Folder::find_data() {
  const ub2 object = kind_ == Kind::kCase ? LX_NAMED_CASE_FOLDING : LX_NAMED_BINARY_AI;
  // The letters of the sort need no named object, so `object_` stays null and nothing can be
  // lacking.
  if (!uses_letters_of_sort()) {
    object_ = lxhti2h(object, &collator_.glo);
    lacks_data_ = object_ == nullptr;
  }
  // False without data, so that ASCII reaches the failure in fold() like other characters.
  folds_ascii_ = !lacks_data_ && collator_.charset.object().has(locale::kCharsetAsciiCompatible);
}

// 0 if it takes the converter.
uint16_t Folder::folded_ascii(uint8_t code) const {
  if (!uses_letters_of_sort()) return ascii::to_lower(code);
  // A code with a row may fold to several letters or none, which one return value could not tell.
  return lxligsbl(collator_.sort, code, 0) == nullptr ? lxligbl(collator_.sort, code) : 0;
}

// In UTF-16 the case converter gives a character one base letter, but "ß" is "ss" in every set.
const lxspecial* Folder::row_of_unit(ByteSpan character) const {
  if (!collator_.charset.in_units() || character.size() != 2 || !uses_letters_of_sort())
    return nullptr;
  return lxligsbl(collator_.sort, collator_.charset.to_unicode(character), 0);
}

ByteSpan Folder::fold(ByteSpan character, Bytes& room) const {
  if (!folds()) return character;
  if (kind_ == Kind::kLowerCaseTable) {
    const text::Character lower = collator_.charset.change_case(LetterCase::kLower, character);
    return {room, text::copy_character(room, lower)};
  }
  if (folds_ascii_ && character.size() == 1 && character[0] < 0x80) {
    const uint16_t folded = folded_ascii(character[0]);
    room[0] = folded;
    // When folding case, 0x41 becomes 0x61 and is done. From 0x80 on the result is a Unicode
    // value, not yet bytes of the set, so the converter has to write `room` anew.
    if (folded != 0 && folded < 0x80) return {room, 1};
  }
  if (lacks_data_) return locale::fall_short<ByteSpan>(collator_.glo, LX_STATUS_NOT_FOUND);
  if (const lxspecial* row = row_of_unit(character)) {
    size_t size = 0;
    for (const uint16_t unit : locale::result_of(*row)) {
      size += text::copy_character(room + size, collator_.charset.from_unicode(unit));
    }
    return {room, size};
  }
  // The converter starts in single-byte mode.
  uint8_t alone[LX_MAX_CHARACTER_BYTES + 2];
  text::TextWriter writer(alone, sizeof alone, collator_.charset.shift_bytes());
  writer.put(character);
  writer.close();
  const ub4 operation = kind_ == Kind::kCase ? LX_CASE_FOLD : LX_CASE_BASE_LETTERS;
  // A sort has base letters only for the basic plane.
  const bool is_supplementary =
      character.size() == 4 && is_packed_pair(collator_.charset.to_unicode(character));
  // `room` is a reference to an array, so sizeof gives its 20 bytes and not the size of a pointer.
  return {room, lxpsCnvCase(room, sizeof room, alone, writer.size(), operation | LX_TEXT_RAW,
                            &collator_.handle, is_supplementary ? 0 : collator_.collation,
                            &collator_.glo)};
}

size_t Folder::fold_to_units(ByteSpan character, uint16_t* out) const {
  Bytes room;
  Source folded(collator_.charset, fold(character, room));
  size_t count = 0;  // no set has more units than bytes
  for (Decoded next; (next = folded.peek()).width != 0; folded.advance(next)) {
    count += store_units(next.value, out + count);
  }
  return count;
}

// Longer characters are only lowered, and the longest not at all.
size_t Folder::fold_wide(lxwchar character, uint16_t* out) const {
  const text::Charset& charset = collator_.charset;
  const text::Character bytes = unicode::bytes_of(charset, character);
  if (bytes.size() == 1) return fold_to_units(bytes, out);
  // On 0 units_of() stores the character unfolded.
  if (bytes.empty() || bytes.size() == 4) return 0;
  return store_units(charset.to_unicode(charset.change_case(LetterCase::kLower, bytes)), out);
}

size_t Folder::units_of(const Source& source, Decoded character, uint16_t* out) const {
  size_t count = 0;
  if (!folds()) return store_units(character.value, out);
  if (source.form() == Source::Form::kWide) {
    // A character that is not exactly one lxwchar wide is a pair of them, and stays unfolded.
    const bool is_pair = character.width != sizeof(lxwchar);
    count = is_pair ? 0 : fold_wide(load<lxwchar>(source.rest().data()), out);
  } else if (source.has_charset()) {
    count = fold_to_units(source.rest().first(character.width), out);
  } else if (!is_packed_pair(character.value)) {
    const auto unit = static_cast<lxuchar>(character.value);
    const ub4 operation = kind_ == Kind::kCase ? LXU_CASE_CASELESS : LXU_CASE_FOLD;
    count = lxuCnvCase(&collator_.handle, out, &unit, 1, operation);
  }
  // Where fold() may return nothing, here the character then stands for itself, so that it still
  // counts in a comparison.
  return count != 0 ? count : store_units(character.value, out);
}

}  // namespace tessel::collation
