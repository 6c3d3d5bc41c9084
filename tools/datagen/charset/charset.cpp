/*
 * Builds the object of one character set from its catalogue line. build_charset has a CharsetDraft
 * pass through a series of steps that fill its fixed record and its variable items, and assemble
 * then joins both into one image. describe has to come first: it sets the flags and the maximum
 * width by which the later steps choose their tables. Sets from the source "escape" branch off
 * before a draft is made. What a set cannot satisfy, such as a missing character that the record
 * requires, ends in fail.
 */
#include "charset/charset.h"

#include <algorithm>
#include <bitset>
#include <map>
#include <set>

#include "charset/draft.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

constexpr uint8_t kShiftOut = 0x0E;
constexpr uint8_t kShiftIn = 0x0F;
constexpr char32_t kFullWidthQuestionMark = 0xFF1F;
constexpr uint32_t kEbcdicCapitalA = 0xC1;
constexpr uint16_t kCommonReplacementCode = 1984;

uint32_t required_code(const CodePage& page, char32_t c) {
  const uint32_t code = page.code_of(c);
  if (code == CodePage::kNoCode) fail("it lacks U+" + ascii_upper(hex(c, 4)));
  return code;
}

// The library has code of its own for the sets from some sources, and knows them by their ids.
void check_source(const CharsetEntry& entry) {
  const std::map<std::string_view, std::set<uint16_t>> sets_in_code = {
      {"unicode", {LX_CHARSET_UTF8, LX_CHARSET_UTFE, LX_CHARSET_AL32UTF8, LX_CHARSET_AL16UTF16}},
      {"jis", {LX_CHARSET_JAPANESE_ESCAPED_1, LX_CHARSET_JAPANESE_ESCAPED_2}},
      {"escape",
       {LX_CHARSET_HZ, LX_CHARSET_ISO_2022_KR, LX_CHARSET_ISO_2022_CN, LX_CHARSET_ISO_2022_JP}}};
  // Kinds that are not in the map, such as "charmap" and "icu", pass with any id.
  const auto known = sets_in_code.find(entry.source_kind);
  if (known != sets_in_code.end() && !known->second.contains(entry.id)) {
    fail("the library has no code for another set from \"" + entry.source_kind + "\"");
  }
}

// Both directions must agree for all 128 codes. A set that reads 0x5C as a yen sign fails here,
// though its "A" may still earn it kCharsetAsciiBased.
bool is_ascii_compatible(const CodePage& page) {
  for (uint32_t code = 0; code < 0x80; ++code) {
    if (page.code_point_of(code) != code || page.code_of(code) != code) return false;
  }
  return true;
}

// Tells whether no byte of a longer code is also a character by itself. With 0x41 as a character,
// the code 0x8341 gives false, because its last byte is 0x41. The single-byte codes must come
// first in by_code, since a longer code is checked only against those seen so far.
bool is_byte_unique(const CodePage& page) {
  std::bitset<locale::kByteValues> characters;
  for (const Mapping& mapping : page.by_code) {
    if (mapping.code < locale::kByteValues) {
      characters.set(mapping.code);
      continue;
    }
    for (uint32_t rest = mapping.code; rest != 0; rest >>= 8) {
      if (characters[rest & 0xFF]) return false;
    }
  }
  return true;
}

uint32_t flags_of(const CharsetEntry& entry, const CodePage& page) {
  // This set is made of 16-bit units, so none of the flags about bytes below apply to it.
  if (entry.id == LX_CHARSET_AL16UTF16) return locale::kCharsetUnits | locale::kCharsetFixedWidth;
  uint32_t flags = 0;
  if (page.code_of('A') == 'A') flags |= locale::kCharsetAsciiBased;
  if (page.code_of('A') == kEbcdicCapitalA) flags |= locale::kCharsetEbcdicBased;
  if (is_byte_unique(page)) flags |= locale::kCharsetByteUnique;
  if (entry.option("shift")) flags |= locale::kCharsetShiftSensitive;
  if (entry.source_kind != "jis" && is_ascii_compatible(page)) {
    flags |= locale::kCharsetAsciiCompatible;
  }
  if (entry.id == LX_CHARSET_UTF8 || entry.id == LX_CHARSET_AL32UTF8) {
    flags |= locale::kCharsetUtf8Family | locale::kCharsetUtf8Bytes;
  }
  return flags;
}

uint8_t max_width_of(const CharsetEntry& entry, const CodePage& page) {
  if (entry.id == LX_CHARSET_AL16UTF16) return 2;  // a surrogate pair counts as two characters
  if (entry.id == LX_CHARSET_GB18030) return 4;
  // Buffers are sized by this width, so it counts the sequences before and after a character.
  if (entry.source_kind == "jis") return 3 + 2 + 3;
  const size_t width = page.max_width();
  // Fails in both directions: for a low id with a width of 2 and for a higher id with a width of
  // 1. The sets that returned above are not checked.
  if ((entry.id < LX_CHARSET_COMMON_CODES) != (width == 1)) {
    fail("the ids below 799 are for single-byte sets, and only for them");
  }
  return width;
}

// Compares the trail byte count of each lead byte with the codes of the page. The two-byte code
// 0x8140 needs trail_bytes[0x81] to be 1, and a single-byte code needs 0 for its byte.
void check_lead_bytes(const CharsetDraft& draft) {
  if (draft.is_unicode() || draft.entry.source_kind == "jis") return;
  for (const Mapping& mapping : draft.page.by_code) {
    const size_t length = code_width(mapping.code);
    // In these sets the shift state decides how a byte is read, so one byte can be a character and
    // also begin a longer code.
    if (length == 1 && draft.has(locale::kCharsetShiftSensitive)) continue;
    if (draft.page.trail_bytes[first_byte(mapping.code)] + 1U != length) {
      fail("its option \"leads\" does not fit the code " + hex(mapping.code, 2));
    }
  }
}

void describe(CharsetDraft& draft, const Catalogue& catalogue) {
  const CharsetEntry& entry = draft.entry;
  const CodePage& page = draft.page;
  lxdcs& fixed = draft.fixed;
  fixed.lxdcsid = entry.id;
  // A set without the option "related" refers to itself; a related name that is in no catalogue
  // fails.
  fixed.lxdcsis = find_entry(catalogue.charsets, entry.option("related").value_or(entry.name)).id;
  // The has() calls further down depend on these flags, so they are set first.
  fixed.lxdcsfl = flags_of(entry, page);
  fixed.lxdcsmx = max_width_of(entry, page);
  fixed.lxdcspad = required_code(page, ' ');
  fixed.lxdcsuns = required_code(page, '_');
  fixed.lxdcsper = required_code(page, '%');
  if (!draft.has(locale::kCharsetUnits)) fixed.lxdcsds = required_code(page, '?');
  if (page.max_width() > 1) {
    fixed.lxdcsdm =
        required_code(page, draft.is_unicode() ? kReplacementCharacter : kFullWidthQuestionMark);
  }
  if (draft.has(locale::kCharsetShiftSensitive)) {
    fixed.lxdcssi = kShiftIn;
    fixed.lxdcsso = kShiftOut;
  }
}

uint16_t common_code_of(uint16_t unit, const std::vector<uint16_t>& characters) {
  using locale::CommonCodeCharset;
  // The codes that are still free read as U+FFFD too, but they may be given out.
  if (unit == kReplacementCharacter) return kCommonReplacementCode;
  // The position in the list is the code. A character that is not there yields characters.size(),
  // which becomes kUnknownCode provided that the list has at least kReadableCodes elements.
  const size_t code = std::find(characters.begin(), characters.end(), unit) - characters.begin();
  return code < CommonCodeCharset::kReadableCodes ? code : CommonCodeCharset::kUnknownCode;
}

void add_common_codes(CharsetDraft& draft, const std::vector<uint16_t>& characters) {
  for (unsigned byte = 0; byte < locale::kByteValues; ++byte) {
    draft.fixed.lxdcsusb[byte] = common_code_of(draft.fixed.lxdcsusw[byte], characters);
  }
}

Image assemble(CharsetDraft& draft, size_t size_unit) {
  lxdcs& fixed = draft.fixed;
  // The header is made from the joined items, and both must be settled before add_record takes
  // over the fixed record below.
  const Image variable =
      join_items(fixed, fixed.lxdcsmap, draft.items, draft.entry.name, size_unit);
  fixed.lxdcsoh = make_header(LX_OBJECT_CHARSET, sizeof fixed, variable,
                              draft.page.source + ", " + unicode_version());
  Image image;
  image.add_record(fixed, &lxdcs::lxdcsoh, &lxdcs::lxdcsid, &lxdcs::lxdcsis, &lxdcs::lxdcsfl,
                   &lxdcs::lxdcsps, &lxdcs::lxdcsdm, &lxdcs::lxdcspad, &lxdcs::lxdcsuns,
                   &lxdcs::lxdcsper, &lxdcs::lxdcssc, &lxdcs::lxdcsusw, &lxdcs::lxdcsusb,
                   &lxdcs::lxdcsnm, &lxdcs::lxdcsmap);
  if (draft.has(locale::kCharsetUnits)) {
    // The fields from lxdcsupr on hold 16-bit numbers only in a set of units, so they are marked
    // with that element size here and not in the list above.
    image.mark_numbers(offsetof(lxdcs, lxdcsupr), sizeof fixed.lxdcsupr, sizeof(uint16_t));
  }
  image.add_image(variable);
  return image;
}

}  // namespace

// Takes the pairs by value, so sorting leaves the caller's order alone. Keys should be distinct,
// as the order of equal ones is unspecified. More than 32767 pairs do not fit the count.
void CharsetDraft::set_pairs(locale::CharsetItem item, std::vector<locale::CodePair> pairs) {
  // Readers search with signed 16-bit indexes.
  set_count(item, fit<int16_t>(pairs.size(), "the size of a sorted table"));
  std::sort(pairs.begin(), pairs.end(), [](const auto& a, const auto& b) { return a.key < b.key; });
  for (const locale::CodePair& pair : pairs) {
    items[item].add_record(pair, &locale::CodePair::key, &locale::CodePair::value);
  }
}

// The count of a trie item is the size of its head, not the number of its entries. Unlike
// set_pairs, this replaces what the item held.
void CharsetDraft::set_trie(locale::CharsetItem item, const TrieBuilder& builder) {
  const Trie trie = builder.finish();
  set_count(item, trie.head_size);
  items[item] = trie.image;
}

Object build_charset(const Catalogue& catalogue, const CharsetEntry& entry, size_t size_unit) {
  check_source(entry);
  if (entry.source_kind == "escape") return build_escape_charset(catalogue, entry);
  CharsetDraft draft(entry, code_page_of(entry));
  describe(draft, catalogue);
  // A wrong option is caught here before add_classes copies the trail byte counts into lxdcssc.
  check_lead_bytes(draft);
  // This may add kCharsetCaseDifferences to the flags, which describe would overwrite if it ran
  // later.
  add_classes_and_case(draft);
  if (draft.has(locale::kCharsetUnits)) {
    add_unicode_database(draft);
  } else {
    add_conversion_tables(draft);
  }
  add_substitutes(draft, catalogue);
  if (draft.is_unicode()) add_character_values(draft);
  // Common codes are derived from the characters in lxdcsusw, so that table must be filled by now.
  // They have one entry per byte and thus suit only sets whose characters are single bytes.
  if (draft.fixed.lxdcsmx == 1) add_common_codes(draft, common_codes(catalogue));
  if (entry.source_kind == "jis") add_preferred_codes(draft);
  if (entry.option("display") || entry.option("shaping")) add_shaping(draft);
  return {LX_OBJECT_CHARSET, entry.id, entry.name, assemble(draft, size_unit)};
}

}  // namespace tessel::datagen
