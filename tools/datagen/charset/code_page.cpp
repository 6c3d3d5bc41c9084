/*
 * Builds, for a catalogue entry, two sorted lists of code and character pairs: one for reading
 * codes, the other for writing characters. read_code_page() first notes lead bytes and
 * corrections, then lets the source kind choose a reader: a charmap, an ICU converter, the
 * assigned code points of a Unicode form, or a regrouped EUC charmap. The lists may hold
 * duplicates until sort_mappings() orders them, and the bisecting lookups of CodePage depend on
 * that order. code_page_of() keeps finished pages for the rest of the run.
 */
#include "charset/code_page.h"

#include <tesselcore/charset.h>
#include <unicode/uchar.h>
#include <unicode/ucnv.h>

#include <algorithm>
#include <map>

#include "base/scope_guard.h"
#include "base/utf16.h"
#include "locale/format/gb18030_ranges.h"
#include "support/files.h"
#include "support/icu.h"
#include "support/sources.h"
#include "support/strings.h"
#include "text/unicode_codecs.h"

namespace tessel::datagen {
namespace {

constexpr char kShiftOut = 0x0E;
constexpr char kShiftIn = 0x0F;

void add_both_ways(CodePage& page, Mapping mapping) {
  page.by_code.push_back(mapping);
  page.by_code_point.push_back(mapping);
}

// Where a key is there twice, the mapping that was added first holds.
template <typename Key>
void sort_by(std::vector<Mapping>& mappings, Key Mapping::*key) {
  // std::unique keeps the first of equal neighbours, so equal keys must stay in the order they
  // were added; hence the stable sort. If a correction 5C:005C comes ahead of a source line that
  // gives 5C as U+00A5, by_code keeps U+005C for 5C, while by_code_point keeps both characters,
  // since their keys differ.
  const auto less = [key](const Mapping& a, const Mapping& b) { return a.*key < b.*key; };
  const auto same = [key](const Mapping& a, const Mapping& b) { return a.*key == b.*key; };
  if (!std::is_sorted(mappings.begin(), mappings.end(), less)) {
    std::stable_sort(mappings.begin(), mappings.end(), less);
  }
  mappings.erase(std::unique(mappings.begin(), mappings.end(), same), mappings.end());
}

void sort_mappings(CodePage& page) {
  sort_by(page.by_code, &Mapping::code);
  sort_by(page.by_code_point, &Mapping::code_point);
  // max_width() reads by_code.back(), which needs at least one mapping.
  if (page.by_code.empty()) fail("its source has no characters");
}

// Bisects, so `mappings` must be in ascending order of the same key. The result points into the
// vector and is null where the key is absent.
template <typename Key>
const Mapping* find_mapping(const std::vector<Mapping>& mappings, Key Mapping::*key, Key wanted) {
  const auto found = std::partition_point(mappings.begin(), mappings.end(),
                                          [&](const Mapping& m) { return m.*key < wanted; });
  return found != mappings.end() && (*found).*key == wanted ? &*found : nullptr;
}

// A line of a charmap: "<U3042> /xa4/xa2 HIRAGANA LETTER A".
Mapping parse_charmap_line(std::string_view line) {
  const size_t name_end = line.find('>');
  Mapping mapping{0, parse_number(line.substr(2, name_end - 2), 16)};
  std::string_view bytes = trim(line.substr(name_end + 1));
  if (!bytes.starts_with("/x")) fail("cannot read the charmap line " + std::string(line));
  // A byte takes four characters, such as "/xa4", and moves the earlier ones up by eight bits: A4,
  // then A4A2. The blank before the name ends the loop.
  for (; bytes.starts_with("/x"); bytes.remove_prefix(4)) {
    mapping.code = mapping.code << 8 | parse_number(bytes.substr(2, 2), 16);
  }
  return mapping;
}

void read_charmap(const std::string& name, CodePage& page) {
  constexpr std::string_view kReadOnly = "%IRREVERSIBLE%";
  const std::string content = read_file(kCharmapFolder + name + ".gz");
  for (const std::string_view line : split(content, '\n')) {
    if (line == "END CHARMAP") break;
    if (line.starts_with(kReadOnly)) {
      // A one-way line: the code is read as this character, but the character is not written as
      // this code.
      page.by_code.push_back(parse_charmap_line(line.substr(kReadOnly.size())));
    } else if (line.starts_with("<U")) {
      add_both_ways(page, parse_charmap_line(line));
    }
  }
  page.source = charmap_version();
}

// Adds `code` if `bytes` are one character to the converter.
void probe(UConverter* converter, uint32_t code, const std::string& bytes, CodePage& page) {
  UErrorCode status = U_ZERO_ERROR;
  UChar units[8];
  const auto size = static_cast<int32_t>(bytes.size());
  // Just one UTF-16 unit is accepted, so a character beyond the basic plane, which takes two, is
  // left out.
  if (ucnv_toUChars(converter, units, 8, bytes.data(), size, &status) != 1 || U_FAILURE(status)) {
    return;
  }
  page.by_code.push_back({code, units[0]});
  char written[16];
  const int32_t length = ucnv_fromUChars(converter, written, 16, units, 1, &status);
  // Two codes may read as the same character. The converter writes one of them, and the round trip
  // lets just that one into by_code_point.
  if (U_SUCCESS(status) && std::string_view(written, length) == bytes) {
    page.by_code_point.push_back({code, units[0]});
  }
}

// The one- and two-byte characters of an ICU converter.
void read_converter(const CharsetEntry& entry, CodePage& page) {
  UConverter* converter = icu_call(ucnv_open, entry.source.c_str());
  ScopeGuard close_converter([&] { ucnv_close(converter); });
  IcuStatus status;
  // By default an ICU converter replaces what it cannot convert, and probe() would take the
  // substitute for a real character. With these callbacks the conversion fails instead.
  ucnv_setToUCallBack(converter, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, status);
  ucnv_setFromUCallBack(converter, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, status);
  status.check();
  const bool shifted = entry.option("shift").has_value();
  for (uint32_t code = 0; code < 0x100; ++code) {
    probe(converter, code, {static_cast<char>(code)}, page);
  }
  for (uint32_t code = 0x100; code < 0x10000; ++code) {
    // Needs the lead bytes from read_lead_bytes(): a first byte without trail bytes begins no pair
    // here.
    if (page.trail_bytes[code >> 8] == 0 || (code & 0xFF) < 0x40) continue;
    const std::string pair = {static_cast<char>(code >> 8), static_cast<char>(code)};
    // For a shifted converter 4142 is probed as 0E 41 42 0F, and the round trip compares all four
    // bytes. The stored code leaves the shifts out.
    probe(converter, code, shifted ? kShiftOut + pair + kShiftIn : pair, page);
  }
  page.source = icu_version();
}

// "81-9F:2 8F:3": lead bytes, and the length of the characters that they begin.
void read_lead_bytes(std::string_view ranges, CodePage& page) {
  for (const std::string_view range : split(ranges, ' ')) {
    const size_t colon = range.find(':');
    const auto ends = split(range.substr(0, colon), '-');
    const uint32_t length = parse_number(range.substr(colon + 1));
    // "8F" has one end, which at(0) and back() both return. A later range overwrites an earlier
    // one: in the example 8F first gets 1 trail byte, then 2.
    for (uint32_t lead = parse_number(ends.at(0), 16); lead <= parse_number(ends.back(), 16);
         ++lead) {
      page.trail_bytes.at(lead) = length - 1;
    }
  }
}

// "5C:005C": codes whose characters differ from the source's.
void add_corrections(std::string_view corrections, CodePage& page) {
  for (const std::string_view correction : split(corrections, ' ')) {
    const auto sides = split(correction, ':');
    add_both_ways(page, {parse_number(sides.at(0), 16), parse_number(sides.at(1), 16)});
  }
}

template <typename Codec>
uint32_t code_in(char32_t code_point) {
  return code_of(text::Character::written_by(
      [&](uint8_t* out) { return Codec::encode_or_replace(pack_code_point(code_point), out); }));
}

void list_unicode_form(uint16_t id, CodePage& page) {
  const bool supplementary = id == LX_CHARSET_AL32UTF8 || id == LX_CHARSET_AL16UTF16;
  const auto encode = id == LX_CHARSET_AL16UTF16 ? code_in<text::BigUtf16Codec>
                      : id == LX_CHARSET_UTFE    ? code_in<text::UtfeCodec>
                                                 : code_in<text::Utf8Codec>;
  for (const char32_t code_point : assigned_code_points()) {
    if (code_point >= kFirstSupplementary && !supplementary) break;
    const uint32_t code = encode(code_point);
    add_both_ways(page, {code, code_point});
    // U+00E9 has the UTF-8 code C3A9, so C3 gets one trail byte. In UTF-16 the first byte of a
    // unit does not tell its length, and the table stays zero.
    if (id != LX_CHARSET_AL16UTF16) page.trail_bytes[first_byte(code)] = code_width(code) - 1;
  }
  // Some of these lead only to planes that have no characters yet.
  if (id == LX_CHARSET_AL32UTF8) read_lead_bytes("F0-F4:4", page);
  page.source = icu_version();
}

// The two-byte characters of JIS X 0208, as seven-bit codes, beside ASCII. Those of JIS X 0212 are
// only read, and are told apart by the high bit of their first byte.
void list_jis(const std::string& euc_charmap, CodePage& page) {
  CodePage euc;
  read_charmap(euc_charmap, euc);
  for (const Mapping& mapping : euc.by_code_point) {
    if (mapping.code < 0x80 || (mapping.code >= 0xA1A1 && mapping.code <= 0xFEFE)) {
      // Clearing the high bits turns A4A2 into 2422. Two-byte codes that begin with 8E match
      // neither branch and are dropped.
      add_both_ways(page, {mapping.code & 0x7F7F, mapping.code_point});
    } else if (mapping.code >= 0x8FA1A1) {
      // The mask drops the leading 8F, and the high bit of the last byte alone: 8FB0A1 becomes
      // B021.
      page.by_code.push_back({mapping.code & 0xFF7F, mapping.code_point});
    }
  }
  page.source = euc.source;
}

// In the edition of GB18030 that we follow, whatever a later one says.
bool takes_four_bytes(const Mapping& mapping) {
  return std::ranges::any_of(locale::lxcgbMaping, [&](const locale::Gb18030Range& range) {
    return mapping.code_point >= range.first_code_point &&
           mapping.code_point <= range.last_code_point;
  });
}

CodePage read_code_page(const CharsetEntry& entry) {
  CodePage page;
  // Both options come before the source: read_converter() looks at trail_bytes, and a correction
  // must be added ahead of the source's mapping to win in sort_by().
  read_lead_bytes(entry.option("leads").value_or(""), page);
  add_corrections(entry.option("map").value_or(""), page);
  if (entry.source_kind == "charmap") {
    read_charmap(entry.source, page);
  } else if (entry.source_kind == "icu") {
    read_converter(entry, page);
  } else if (entry.source_kind == "unicode") {
    list_unicode_form(entry.id, page);
  } else if (entry.source_kind == "jis") {
    list_jis(entry.source, page);
  } else {
    fail("there are no mappings in a source of the kind " + entry.source_kind);
  }
  // by_code keeps its codes for these characters, so they can still be read.
  if (entry.id == LX_CHARSET_GB18030) std::erase_if(page.by_code_point, takes_four_bytes);
  if (entry.option("basic-plane")) {
    const auto beyond = [](const Mapping& m) { return m.code_point >= kFirstSupplementary; };
    std::erase_if(page.by_code, beyond);
    std::erase_if(page.by_code_point, beyond);
  }
  sort_mappings(page);
  return page;
}

}  // namespace

uint32_t CodePage::code_of(char32_t code_point) const {
  const Mapping* mapping = find_mapping(by_code_point, &Mapping::code_point, code_point);
  return mapping == nullptr ? kNoCode : mapping->code;
}

char32_t CodePage::code_point_of(uint32_t code) const {
  const Mapping* mapping = find_mapping(by_code, &Mapping::code, code);
  return mapping == nullptr ? kReplacementCharacter : mapping->code_point;
}

std::string CodePage::encode(std::u32string_view text) const {
  std::string bytes;
  for (const char32_t code_point : text) {
    const uint32_t code = code_of(code_point);
    if (code == kNoCode) fail("the character set lacks U+" + ascii_upper(hex(code_point, 4)));
    for (size_t left = code_width(code); left-- > 0;)
      bytes += static_cast<char>(code >> (8 * left));
  }
  return bytes;
}

const CodePage& code_page_of(const CharsetEntry& entry) {
  // Pages are keyed by id alone. A std::map does not move its elements, so references handed out
  // stay valid while more pages are added.
  static std::map<uint16_t, CodePage> pages;
  if (entry.id == LX_CHARSET_AL16UTF16) return utf16_code_page();
  if (!pages.contains(entry.id)) pages[entry.id] = read_code_page(entry);
  return pages[entry.id];
}

const CodePage& utf16_code_page() {
  static const CodePage page = [] {
    CodePage units;
    // Needs no sort: code points arrive in ascending order, and a packed pair such as D800DC00 for
    // U+10000 is above any single unit.
    list_unicode_form(LX_CHARSET_AL16UTF16, units);
    return units;
  }();
  return page;
}

const std::vector<char32_t>& assigned_code_points() {
  static const std::vector<char32_t> assigned = [] {
    std::vector<char32_t> all;
    for (char32_t c = 0; c <= kLastCodePoint; ++c) {
      if (!is_surrogate(c) && u_charType(static_cast<UChar32>(c)) != U_UNASSIGNED) all.push_back(c);
    }
    return all;
  }();
  return assigned;
}

}  // namespace tessel::datagen
