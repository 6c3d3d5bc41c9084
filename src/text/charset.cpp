/*
 * Answers what class, width, case, other form and Unicode value a character has in one set. The
 * constructor settles the kind of encoding, and find_tables() then puts other tables in place
 * where the object has none to use. From there on class and case are read from tables_, while
 * Unicode conversion picks its codec by object_. Little-endian characters pass through
 * in_table_order() before a table lookup, and results that come from a table pass through it again
 * on the way out.
 */
#include "text/charset.h"

#include "locale/format/escape_charset.h"
#include "locale/format/gb18030_ranges.h"
#include "text/codec.h"
#include "text/unit_columns.h"

namespace tessel::text {
namespace {

// The byte maps lead each byte to itself, so a change of case gives back the same byte. The class
// table keeps its zeros, so no byte has a class.
constexpr lxdcs make_tableless_charset() {
  lxdcs set{};
  set.lxdcsfl = locale::kCharsetAsciiBased | locale::kCharsetEscapeSwitched;
  set.lxdcsmx = 1;
  set.lxdcspad = ' ';
  for (unsigned byte = 0; byte < locale::kByteValues; ++byte) {
    set.lxdcsbyte.lxdcsusu[byte] = byte;
    set.lxdcsbyte.lxdcsusl[byte] = byte;
    set.lxdcsusw[byte] = byte;
  }
  return set;
}

// The order of the tests matters. Little-endian sets are picked by id before the flag for 16-bit
// units could make them big-endian, and escape-switched sets leave before the shift flag is looked
// at.
EncodingKind encoding_kind(locale::CharsetView set) {
  if (set.id() == LX_CHARSET_UTF16 || set.id() == LX_CHARSET_AL16UTF16LE) {
    return EncodingKind::kLittleUtf16;
  }
  if (set.has(locale::kCharsetEscapeSwitched)) return EncodingKind::kTable;
  if (set.is_single_byte()) return EncodingKind::kSingleByte;
  if (set.has(locale::kCharsetUtf8Family)) return EncodingKind::kUtf8;
  if (set.has(locale::kCharsetUnits)) return EncodingKind::kBigUtf16;
  if (set.id() == LX_CHARSET_GB18030) return EncodingKind::kGb18030;
  return set.has(locale::kCharsetShiftSensitive) ? EncodingKind::kShift : EncodingKind::kTable;
}

}  // namespace

// Initialized at compile time, so it can be used while other static objects are still being
// constructed.
constinit const lxdcs kTablelessCharset = make_tableless_charset();

// The shift bytes are read only once kind_ is known to be kShift; for other kinds shifts_ keeps
// its default.
Charset::Charset(const lxdcs* object, lxglo* glo)
    : object_(object), tables_(object), kind_(encoding_kind(object)) {
  if (is_shift_sensitive()) shifts_ = shift_bytes_of(object);
  if (lacks_tables(object)) find_tables(glo);
}

// A null object is replaced for good, which keeps object() from being null. Borrowing takes an
// area to load through; without one, or when the load gives null, the tableless set serves
// instead.
void Charset::find_tables(lxglo* glo) {
  if (object_ == nullptr) object_ = &kTablelessCharset;
  const bool borrows = kind_ == EncodingKind::kLittleUtf16 && glo != nullptr;
  tables_ = borrows ? lxhci2h(LX_CHARSET_AL16UTF16, glo) : nullptr;
  if (tables_ == nullptr) tables_ = &kTablelessCharset;
}

// The tables are big-endian. Swapping is its own inverse, so this also leads back.
Character Charset::in_table_order(ByteSpan character) const {
  if (kind_ != EncodingKind::kLittleUtf16) return Character(character);
  return Character::written_by([&](uint8_t* out) {
    // Flipping the lowest bit of the index swaps neighbours, 0 with 1 and 2 with 3, so 41 00
    // becomes 00 41. The size must be even, or the last byte would land beyond the returned
    // length.
    for (size_t at = 0; at < character.size(); ++at) out[at ^ 1] = character[at];
    return character.size();
  });
}

Character Charset::pad_character() const {
  // Encodes the space with the set's own codec, which gives the right byte order whichever tables
  // were found.
  if (kind_ == EncodingKind::kLittleUtf16) return from_unicode(' ');
  return Character::from_code(tables().blank_code(), in_units());
}

uint16_t Charset::class_of_multibyte(ByteSpan character) const {
  if (character.empty()) return 0;
  // Four-byte characters are looked up by their linear index and not by their bytes.
  if (kind_ == EncodingKind::kGb18030 && character.size() == 4) {
    return tables().class_of_four_bytes(locale::gb18030_index_of(character.data()));
  }
  if (kind_ == EncodingKind::kLittleUtf16) {
    // The reordered copy is a temporary that lives until the end of this statement, so its data()
    // is good for the call but must not be kept.
    return tables().class_of(in_table_order(character).data(), character.size());
  }
  return tables().class_of(character.data(), character.size());
}

unsigned Charset::stored_columns(ByteSpan character) const {
  if (character.size() < 2) return 1;
  const locale::CharsetView set = tables();
  if (set.has(locale::kCharsetUnits)) {
    const locale::UnicodeDatabase database(tables_);
    // The tables are flagged for 16-bit units in either byte order, so kind_ has to choose the
    // decoder.
    const uint32_t value = kind_ == EncodingKind::kLittleUtf16 ? LittleUtf16Codec::decode(character)
                                                               : BigUtf16Codec::decode(character);
    // Only a lone unit that is no surrogate may use the lookup by unit. A packed pair is above
    // 0xFFFF and takes the general one.
    const bool is_unit = value <= 0xFFFF && !is_surrogate(value);
    return columns_of_property(is_unit ? database.unit_property(value) : database.property(value));
  }
  if (!set.has_item(locale::kClassTrieItem)) return 1;
  const auto columns_of = [](uint16_t char_class) {
    return (char_class & LX_CLASS_WIDE) != 0 ? 2U : 1U;
  };
  if (kind_ == EncodingKind::kGb18030 && character.size() == 4) {
    return columns_of(class_of(character));
  }
  const locale::ByteTrie trie = set.class_trie();
  if (const auto* leaf = trie.leaf_of(character.data(), character.size())) {
    // The leaf covers the characters that share all bytes but the last, and the last byte picks
    // the entry.
    return columns_of(trie.leaf_value(*leaf, character.back()));
  }
  // The first surrogate has the columns of the pair, so no count of columns ends between the two.
  return is_low_surrogate(to_unicode(character)) ? 0 : 2;
}

// Works on the code in table order. In little-endian UTF-16, 61 00 is turned into 00 61 and looked
// up as 0x61; if the table gives 0x41, that becomes 00 41 and is stored as 41 00. Codes below 256
// in a set of units have a direct table, and the others need their class as well.
Character Charset::change_multibyte_case(LetterCase to, ByteSpan character) const {
  const locale::CharsetView set = tables();
  const bool units = set.has(locale::kCharsetUnits);
  const uint32_t code = code_of(in_table_order(character));
  const uint32_t changed = units && code < locale::kByteValues
                               ? set.unit_case_table(to)[code]
                               : set.change_case(to, code, class_of(character));
  if (changed == code) return Character(character);
  return in_table_order(Character::from_code(changed, units));
}

bool Charset::equal_ignoring_case(ByteSpan a, ByteSpan b) const {
  if (a.size() == 1 && b.size() == 1) {
    return tables().lower_of_byte(a[0]) == tables().lower_of_byte(b[0]);
  }
  // An empty character equals nothing, not even another empty one.
  return !a.empty() && !b.empty() && caseless_key(a) == caseless_key(b);
}

Character Charset::multibyte_form(uint8_t basic_code) const {
  const uint32_t code = tables().multibyte_form(basic_code);
  // A code of 0 marks a basic character without a multibyte form.
  if (code == 0) return {};
  return in_table_order(Character::from_code(code, in_units()));
}

uint8_t Charset::basic_code_of(ByteSpan multibyte_character) const {
  const auto codes = tables().item<uint32_t>(locale::kBasicCodesItem);
  const uint32_t code = code_of(in_table_order(multibyte_character));
  // Entries without a form hold 0 as well, so a zero code would match one of them.
  if (code == 0) return 0;
  // lxdcs2u is the last basic code and belongs to the range, hence the 1 added. The size of the
  // item caps it, and an empty item leaves the loop nothing to do.
  const size_t end = std::min<size_t>(codes.size(), tables_->lxdcs2u + 1);
  for (size_t basic_code = tables_->lxdcs2l; basic_code < end; ++basic_code) {
    if (codes[basic_code] == code) return basic_code;
  }
  return 0;
}

Character Charset::change_form(ByteSpan character, bool to_multibyte, bool to_single_byte) const {
  // The other form would need an escape sequence before it, and the byte may be part of one.
  if (locale::is_switched_by_escapes(object())) return Character(character);
  // With both directions asked for, the length decides: one byte is widened and a longer character
  // is narrowed.
  if (character.size() == 1 && to_multibyte && !is_single_byte()) {
    if (const Character form = multibyte_form(character[0]); !form.empty()) return form;
  } else if (character.size() > 1 && to_single_byte) {
    const uint8_t code = basic_code_of(character);
    // A lone byte would put 16-bit text out of step.
    if (code != 0) return in_units() ? from_unicode(code) : Character(code);
  }
  return Character(character);
}

uint32_t Charset::to_unicode(ByteSpan character) const {
  return decode_character(object_, character);
}

Character Charset::from_unicode(uint32_t value) const {
  return Character::written_by([&](uint8_t* out) {
    // A codec that cannot encode the value returns 0, which makes the Character empty.
    return with_codec(object_, [&](auto codec) { return codec.encode(value, out); });
  });
}

Character Charset::from_unicode(uint32_t value, unsigned replacement, lxglo& glo) const {
  const Spelling spelling = encode_character(object_, value, replacement);
  // A spelling that is not marked as replaced leaves the area alone.
  if (spelling.replaced) locale::note_replacement(glo);
  return spelling.bytes;
}

}  // namespace tessel::text
