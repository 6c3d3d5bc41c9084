// The object of an escape-switched character set (kCharsetEscapeSwitched): an encoding in the
// manner of ISO 2022 that mixes up to seven members. Each member's characters have an intermediate
// form, laid out as in EUC, in an ordinary character set. Only the id and the flags lie where
// lxdcs has them.
#pragma once

#include "locale/format/charset.h"

namespace tessel::locale {

struct EscapeMember {
  uint8_t designation[6];
  uint8_t shift[2];
  uint16_t designation_length;  // 0: none
  uint16_t shift_length;        // 0: none
  uint16_t set_id;              // the set that holds the intermediate form; 0 in an unused entry
  uint8_t reserved1[10];
  uint8_t prefix[2];  // what precedes the character's two bytes in the intermediate form
  uint8_t reserved2[2];
  uint32_t single_shift;       // not 0: the shift holds for one character
  uint8_t intermediate_width;  // 1 for a member whose bytes are copied, else 2 to 4
  uint8_t reserved3[3];
};
static_assert(sizeof(EscapeMember) == 36);
static_assert(offsetof(EscapeMember, prefix) == 24 && offsetof(EscapeMember, single_shift) == 28);

struct EscapeCharset {
  static constexpr size_t kMembers = 7;

  lxdoh header;
  uint16_t id;
  uint16_t related_id;
  uint32_t flags;     // with kCharsetShiftSensitive, members are invoked by their shifts
  uint8_t max_width;  // bytes a character, with the sequences that may come with it
  uint8_t reserved1;
  uint8_t single_member;  // not 0: the set of members[0] holds every member
  uint8_t reserved2;
  EscapeMember members[kMembers];  // a text starts in members[0]
};
static_assert(sizeof(EscapeCharset) == 356);
static_assert(offsetof(EscapeCharset, max_width) == 100 && offsetof(EscapeCharset, members) == 104);

// Whether only the converter can read the set's text. Besides the sets of this file there are two
// whose sequences are fixed in code, and whose objects look like those of plain sets.
inline bool is_switched_by_escapes(CharsetView set) {
  return set.has(kCharsetEscapeSwitched) || set.id() == LX_CHARSET_JAPANESE_ESCAPED_1 ||
         set.id() == LX_CHARSET_JAPANESE_ESCAPED_2;
}

inline const EscapeCharset& as_escape_charset(const lxdcs* object) {
  return *record_at<EscapeCharset>(object, 0);
}

}  // namespace tessel::locale
