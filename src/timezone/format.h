// The layout of a time-zone file, shared by the library and the builder.
//
//   ImageHeader
//   ZoneEntry for each id from 0 to 8192
//   then, in any order and at any alignment:
//     NameEntry for each name, sorted by compare_names()
//     for each transition: its UTC instant (an LdiDate), its row's index (ub2), its flag (ub1),
//       in three parallel tables
//     OffsetRow for each row
//     the texts, each ended by a NUL
//
// Everything is in the machine's byte order, and positions count bytes from the start. A zone is a
// run of transitions in ascending order, of which the first also stands for all earlier time.
#pragma once

#include <tesselcore/datetime_value.h>

#include <array>

#include "base/ascii.h"

namespace tessel::timezone {

inline constexpr ub4 kMagic = 0x566C545A;
inline constexpr ub2 kLayoutVersion = 3;

struct ImageHeader {
  ub4 magic;
  ub4 size;  // of the whole image
  ub2 layout_version;
  ub2 content_version;
  ub2 kind;  // LTZ_KIND_
  ub2 name_count;
  ub4 transition_count;
  ub4 row_count;
  ub4 names;  // this and the rest: positions of the tables
  ub4 times;
  ub4 rows;
  ub4 row_indexes;
  ub4 flags;
};
static_assert(sizeof(ImageHeader) == 44);

struct ZoneEntry {
  ub4 count;  // of transitions; 0: there is no such zone
  ub4 first;
  ub4 name;       // 0: it has none
  ub2 reference;  // its own id or, for a link, that of the zone whose run it shares
  ub2 reserved;
};
static_assert(sizeof(ZoneEntry) == 16);

struct NameEntry {
  ub4 name;
  ub2 id;
  ub2 reserved;
};
static_assert(sizeof(NameEntry) == 8);

struct OffsetRow {
  sb4 offset;  // seconds east of UTC
  ub4 abbreviation;
};
static_assert(sizeof(OffsetRow) == 8);

// The header and the directory: the part of an image whose size is fixed.
inline constexpr ub4 kDirectoryEnd = sizeof(ImageHeader) + (LDI_MAX_REGION + 2) * sizeof(ZoneEntry);
static_assert(kDirectoryEnd == 131132);

constexpr bool is_zone_id(ub4 id) { return id >= 1 && id <= LDI_MAX_REGION; }

// Ids that early files gave to second names of a zone. Stored values may still hold them.
struct Synonym {
  ub2 id;
  ub2 upgraded_id;

  constexpr ub2 primary_id() const { return id & 0x1FF; }
};
inline constexpr Synonym kSynonyms[] = {{1124, 214}, {1125, 215}, {1127, 217}, {1474, 213},
                                        {1636, 211}, {2150, 216}, {2662, 212}};

constexpr const Synonym* find_synonym(ub2 id) {
  if (id < kSynonyms[0].id) return nullptr;
  for (const Synonym& synonym : kSynonyms) {
    if (synonym.id == id) return &synonym;
  }
  return nullptr;
}

inline constexpr auto kFoldedNameBytes = [] {
  std::array<ub1, 256> folded{};
  for (size_t byte = 0; byte < folded.size(); ++byte) {
    folded[byte] = byte == '-' ? '_' : ascii::to_lower(static_cast<ub1>(byte));
  }
  return folded;
}();

constexpr int compare_names(const char* first, const char* second) {
  for (;; ++first, ++second) {
    // Most names are spelled as they are stored.
    for (; *first == *second; ++first, ++second) {
      if (*first == '\0') return 0;
    }
    if (*first == '\0') return -1;
    if (*second == '\0') return 1;
    const int difference =
        kFoldedNameBytes[static_cast<ub1>(*first)] - kFoldedNameBytes[static_cast<ub1>(*second)];
    if (difference != 0) return difference;
  }
}

}  // namespace tessel::timezone
