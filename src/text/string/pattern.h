// Finds a pattern in a text, at the start of a character.
//
// Exact search in a set without shift bytes is a byte search and a check that the place found is a
// character boundary. The other searches, and one that keeps finding its bytes inside characters,
// go by characters with the two-way algorithm. Time is linear in the text read and in the pattern.
#pragma once

#include <optional>

#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

struct Match {
  size_t start = 0;
  size_t end = 0;  // after the shift bytes that follow, if any
};

// What a high surrogate is that the next unit does not complete.
enum class Unpaired : bool {
  kTakesNext,   // one character with that unit, as a cursor has it
  kStandsAlone  // a character by itself, which hides nothing
};

class Pattern {
 public:
  // `pattern` begins in the mode `shifted`, and is one or more whole characters.
  Pattern(const Charset& charset, ByteSpan pattern, bool shifted, bool ignore_case,
          Unpaired unpaired = Unpaired::kTakesNext)
      : charset_(charset),
        pattern_(pattern),
        shifted_(shifted),
        ignore_case_(ignore_case),
        halves_stand_alone_(charset.in_units() && unpaired == Unpaired::kStandsAlone) {}

  // The first match in a text that begins in the mode `shifted`. It may be missed if the characters
  // before it take more than `room` bytes. Nothing far beyond the match or that room is looked at.
  std::optional<Match> find(ByteSpan text, bool shifted, Ending ending = Ending::kLength,
                            size_t room = kUnbounded) const;

 private:
  bool is_found_by_bytes() const;
  size_t boundary_at(ByteSpan text, size_t known, size_t place) const;
  std::optional<Match> find_in_all(ByteSpan text, bool shifted) const;
  std::optional<Match> find_bytes(ByteSpan text) const;
  std::optional<Match> find_characters(ByteSpan text, bool shifted) const;

  const Charset& charset_;
  ByteSpan pattern_;
  bool shifted_;
  bool ignore_case_;
  bool halves_stand_alone_;
};

// Moves a reader on to the first character that starts at or after `offset`.
void advance_to(const Charset& charset, AnyReader& reader, size_t offset);

}  // namespace tessel::text
