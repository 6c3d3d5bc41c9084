// What the conversion tests share: short names for the sets, and outcomes written in hexadecimal.
#pragma once

#include <gtest/gtest.h>

#include "support/conversion.h"
#include "support/numbers.h"

namespace tessel::test {

// Set numbers stay integers because the outcomes and failure messages print them, and some tests
// compare them by order.
inline constexpr ub2 kNoSet = 0;
inline constexpr ub2 kAscii = 1;
inline constexpr ub2 kEbcdic = 5;  // IBM037
inline constexpr ub2 kLatin1 = 31;
inline constexpr ub2 kCp1251 = 171;
inline constexpr ub2 kCp1252 = 178;
inline constexpr ub2 kCommon = 799;
inline constexpr ub2 kEucJp = 830;
inline constexpr ub2 kShiftJis = 832;
inline constexpr ub2 kIbm930 = 835;
inline constexpr ub2 kEucKr = 840;
inline constexpr ub2 kGb18030 = 854;
inline constexpr ub2 kEucTw = 860;
inline constexpr ub2 kCesu = 871;
inline constexpr ub2 kUtfe = 872;
inline constexpr ub2 kUtf8 = 873;
inline constexpr ub2 kNative = 1000;
inline constexpr ub2 kBig = 2000;
inline constexpr ub2 kLittle = 2002;
inline constexpr ub2 kJisFull = 9994;
inline constexpr ub2 kJisKana = 9995;
inline constexpr ub2 kHz = 9996;
inline constexpr ub2 kIsoKr = 9997;
inline constexpr ub2 kIsoCn = 9998;
inline constexpr ub2 kIsoJp = 9999;

// Names the last field of an expected Outcome, so that a row which ends in it stands out from one
// that leaves it false.
inline constexpr bool kReplaced = true;

// Fields left out of a braced row are zero or false: {"", 6} expects no bytes, status 6, and
// nothing read, counted or replaced.
struct Outcome {
  std::string hex;
  ub4 status = 0;
  size_t read = 0;
  size_t characters = 0;
  bool replaced = false;

  // Compares all five fields, with `hex` as text, so a row must use the same spacing and letter
  // case as to_hex.
  bool operator==(const Outcome&) const = default;

  friend std::ostream& operator<<(std::ostream& out, const Outcome& outcome) {
    return out << "[" << outcome.hex << "] status " << outcome.status << ", read " << outcome.read
               << ", " << outcome.characters << " characters"
               << (outcome.replaced ? ", replaced" : "");
  }
};

// A failed conversion shows the word "failed" in place of its bytes, while its status and counts
// are still compared.
inline Outcome outcome_of(const Converted& converted) {
  return {converted.failed ? "failed" : to_hex(converted.bytes), converted.status, converted.read,
          converted.characters, converted.replaced};
}

// The source is written in hexadecimal too, and the room is the limit on the output that the call
// is given.
struct Case {
  ub2 from;
  ub2 to;
  std::string source;
  size_t room;
  Outcome expected;
};

// `convert` is given a new Conversion, the source and the room.
template <typename Convert>
void check_cases(std::initializer_list<Case> cases, Convert convert) {
  for (const Case& test : cases) {
    // A new one for each row, so that no shift state or kept bytes pass from one row to the next.
    Conversion conversion(test.from, test.to);
    // The decoded source is a temporary that lives until this statement ends, so `convert` must
    // not keep a reference to it.
    const Converted converted = std::invoke(convert, conversion, from_hex(test.source), test.room);
    EXPECT_EQ(outcome_of(converted), test.expected)
        << test.from << " to " << test.to << ": " << test.source << " into " << test.room;
  }
}

inline void check_whole(std::initializer_list<Case> cases) {
  check_cases(cases, [](Conversion& conversion, const std::string& text, size_t room) {
    return conversion.whole(text, room);
  });
}

}  // namespace tessel::test
