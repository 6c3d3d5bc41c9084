// The versions of an image, and the names and ids of its zones.
#include <tesselcore/byte_string.h>
#include <tesselcore/sort.h>

#include <cstring>
#include <span>

#include "base/ascii.h"
#include "base/common_prefix.h"
#include "date/characters/alphabet.h"
#include "timezone/image.h"

namespace tessel::timezone {
namespace {

// Without a handle or globals the text counts as ASCII, and both conversions leave it alone.
bool is_ebcdic(const lxhnd* handle, lxglo* glo) {
  return handle != nullptr && glo != nullptr && lxhebc(handle, glo);
}

ub4 get_header_field(const ltzfile* zones, ub2 ImageHeader::*field, ub2* out) {
  // The image is checked before `out`, so a bad image is reported even when both are wrong.
  if (const ub4 status = check_image(zones)) return status;
  if (out == nullptr) return LTZ_MISSING;
  *out = Image(zones).header().*field;
  return LTZ_OK;
}

// Neighbours share long beginnings, which are passed a block at a time. A block may reach beyond
// the stored name, but not beyond the image.
int compare_with_entry(void* zones, const void* key, const void* entry) {
  const Image image(zones);
  const std::string_view name = *static_cast<const std::string_view*>(key);
  const ub4 position = load<NameEntry>(entry).name;
  // The key holds no terminator, so the match cannot run past the end of the stored name. For
  // "Europe/Paris" against "Europe/Prague" the first 8 bytes agree, and compare_names() sees only
  // "aris" and "rague".
  const size_t same = common_prefix(byte_span(name), {image.at(position), image.size() - position});
  return compare_names(name.data() + same, image.text(position) + same);
}

}  // namespace

ub4 copy_text(const lxhnd* handle, lxglo* glo, const char* text, char* out, ub4 size) {
  const size_t length = std::strlen(text);
  // The terminator needs room too: a size of 4 takes "CET" but refuses "CEST", and then nothing is
  // written.
  if (length >= size) return LTZ_TOO_SMALL;
  std::memcpy(out, text, length + 1);
  // The conversion works on the copy, so the image keeps its ASCII text. The terminator is left
  // out of it.
  ltzAscEbcConvert(handle, glo, out, length);
  return LTZ_OK;
}

}  // namespace tessel::timezone

using namespace tessel;
using namespace tessel::timezone;

ub4 ltzGetFileVersion(const ltzfile* zones, ub2* version) {
  return get_header_field(zones, &ImageHeader::layout_version, version);
}

ub4 ltzGetFileContentVer(const ltzfile* zones, ub2* version) {
  return get_header_field(zones, &ImageHeader::content_version, version);
}

ub4 ltzGetFileID(const ltzfile* zones, ub2* kind) {
  return get_header_field(zones, &ImageHeader::kind, kind);
}

sword ltzCmp(const char* first, const char* second) { return compare_names(first, second); }

ub4 ltzID(const lxhnd* handle, lxglo* glo, const ltzfile* zones, char* name, ub2* id) {
  if (const ub4 status = check_image(zones)) return status;
  if (name == nullptr || id == nullptr) return LTZ_MISSING;
  // The view is taken before the conversion, which changes bytes in place but not their number, so
  // it then shows the ASCII form. The caller's buffer keeps that form as well.
  const std::string_view key = name;
  ltzAscEbcConvertR(handle, glo, name, key.size());
  const Image image(zones);
  const ImageHeader header = image.header();
  // The binary search relies on the table of names being sorted by compare_names().
  const void* entry = lsrbsx(&key, image.at(header.names), header.name_count, sizeof(NameEntry),
                             compare_with_entry, const_cast<ltzfile*>(zones));
  if (entry == nullptr) return LTZ_NOT_FOUND;
  *id = load<NameEntry>(entry).id;
  return LTZ_OK;
}

ub4 ltzName(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id, char* name, ub4 size) {
  if (const ub4 status = check_image(zones)) return status;
  if (name == nullptr) return LTZ_MISSING;
  if (!is_zone_id(id)) return LTZ_BAD_ID;
  const Image image(zones);
  const ub4 position = image.zone(id).name;
  // Position 0 is the start of the image, where no name can lie, so it marks an id without a name.
  if (position == 0 || *image.text(position) == '\0') return LTZ_NOT_FOUND;
  return copy_text(handle, glo, image.text(position), name, size);
}

ub2 ltzPriZonesFromSyn(ub2 id) { return primary_id(id); }

// An id that is no synonym comes back unchanged.
ub2 ltzPriFromSynUpg(ub2 id) {
  const Synonym* synonym = find_synonym(id);
  return synonym != nullptr ? synonym->upgraded_id : id;
}

ub4 ltzCheckZoneExists(const LdiDate* value, const ltzfile* first, const ltzfile* second) {
  const ub2 id = value->region;
  if (!is_zone_id(id)) return LTZ_BAD_ID;
  // A synonym passes without a look at either image; other ids need at least one transition in
  // both.
  if (find_synonym(id) != nullptr) return LTZ_OK;
  const bool in_both = Image(first).zone(id).count != 0 && Image(second).zone(id).count != 0;
  return in_both ? LTZ_OK : LTZ_NOT_FOUND;
}

void ltzAscEbcConvert(const lxhnd* handle, lxglo* glo, char* text, size_t length) {
  if (!is_ebcdic(handle, glo)) return;
  const date::Alphabet alphabet(*handle, *glo);
  for (char& c : std::span(text, length)) {
    // Some Japanese EBCDIC sets have their lower-case letters in other places than the common set,
    // so these go through the alphabet of the handle. The test must come before `c` is
    // overwritten, while it is still ASCII.
    if (ascii::is_lower(c)) {
      c = static_cast<char>(alphabet.native(c));
    } else {
      slsta2e(&c, &c, 1);
    }
  }
}

void ltzAscEbcConvertR(const lxhnd* handle, lxglo* glo, char* text, size_t length) {
  if (!is_ebcdic(handle, glo)) return;
  const date::Alphabet alphabet(*handle, *glo);
  for (char& c : std::span(text, length)) {
    const char letter = alphabet.to_ascii(static_cast<uint8_t>(c));
    char common = c;
    // The common conversion works on a copy, because `c` must survive for the case in which
    // neither branch below applies.
    slste2a(&common, &common, 1);
    // In a letter's common place this set may have a katakana, which stays.
    if (ascii::is_letter(letter)) {
      c = letter;
    } else if (!ascii::is_letter(common)) {
      c = common;
    }
  }
}
