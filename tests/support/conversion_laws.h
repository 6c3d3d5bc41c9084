// What holds for every conversion, stated once for the tests and the fuzzer. All buffers are exact.
#pragma once

#include <stdexcept>

#include "support/conversion.h"

namespace tessel::test {

// The ways to convert a text in several calls.
enum class Way {
  kPieces,              // lxgcvp
  kCountedPieces,       // lxgcvpc
  kStream,              // lxgstm
  kStreamOfCharacters,  // the same, in its other mode
  kXmlPieces,           // lxgXmlPcnv
  kXmlFixedPieces,      // the same, ending in LXG_PIECE_LAST_FIXED
  kResumed,             // lxgcnv, again on what it left
  kCountedResumed,      // lxgcnvc
  kXmlResumed,          // lxgXmlConv
};
inline constexpr int kWays = 9;

// Whether the headers offer that way between two of convertible_sets().
bool is_offered(Way way, ub2 from, ub2 to);

// The first half of a surrogate pair, in a set that spells the halves apart; else nothing.
std::string_view high_surrogate(ub2 set);
// Whether that half, at the end of a text, is written as well as it can be; else it is dropped.
bool writes_half(Way way, ub2 from, ub2 to);

// The longest character with all that may surround it: a reference in UTF-16.
inline constexpr size_t kSufficientRoom = 20;

struct Cutting {
  size_t piece;
  size_t room;
  Conversion::Limits limits;
};

inline void require(bool law_holds, const char* otherwise) {
  if (!law_holds) throw std::logic_error(otherwise);
}

// The characters of a text. A cut last one is left out.
std::u16string read_text(ub2 set, std::string_view text);
// The same; throws unless the text ends in the set's initial mode.
std::u16string read_closed(ub2 set, const std::string& text);

// Converts `text`, which may end inside a surrogate pair only if writes_half(), in one call and as
// `cutting` says, and returns the first. Throws unless
//   - both give the same characters, and end in the initial mode;
//   - each call makes progress, or asks for more room and then does;
//   - every character arrives, or a status or the replacement flag says otherwise;
//   - no character changes how the letters, digits and markup around it are read.
Converted check_conversion_laws(Way way, ub2 from, ub2 to, std::string_view text, Cutting cutting);

// Reads a text of bytes one character at a time. Throws unless damage costs no ASCII character: one
// without a value is flagged, and only a mapped one has ASCII bytes after its first.
void check_damage_stays(ub2 from, std::string_view text);

// Whether the ASCII letters, digits and markup of `source` are all in `result`, in their order.
bool keeps_plain_characters(std::u16string_view source, std::u16string_view result);

}  // namespace tessel::test
