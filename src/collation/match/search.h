// Finding a pattern in a text by equality under a collation. collation_match.h has the rules.
#pragma once

#include <optional>

#include "collation/collator.h"
#include "collation/match/initial.h"

namespace tessel::collation {

// In bytes from the start of the text; never empty.
struct Match {
  size_t offset;
  size_t length;
};

inline boolean report(std::optional<Match> match, ub4* offset, ub4* length) {
  if (match) *offset = static_cast<ub4>(match->offset);
  *length = match ? static_cast<ub4>(match->length) : 0;
  return match.has_value();
}

// The kind of sort that matching goes by: binary where the collator's own has no weights to offer.
inline SortKind matching_kind(const Collator& collator) {
  const SortKind kind = collator.kind();
  const bool weighs = kind == SortKind::kMonolingual ? collator.has_monolingual_weights()
                                                     : kind != SortKind::kCoded;
  return weighs ? kind : SortKind::kBinary;
}

// As lxpLinMatch, with its flags.
std::optional<Match> find(const Collator& collator, const Source& text, const Source& pattern,
                          ub4 flags);

// The bytes of the ignorable characters that a text begins with.
size_t ignorable_start(const Collator& collator, const Source& text);

// Whether a text surely has too many weights to lie within a match of a pattern of so many bytes.
// It reads only as far as it must.
bool outweighs(const Collator& collator, const Source& text, size_t pattern_size);

// No pattern equals more letters than this for each of its bytes: U+FDFA stands for 18.
inline constexpr size_t kMostLettersPerByte = 10;

// As lxpLinDirMatch; but a suffix may be followed by ignorable characters only if that is asked,
// and a sort in code folds a prefix too.
enum class Padding : bool { kCounts, kJoinsSuffix };
std::optional<Match> find_prefix(const Collator& collator, const Source& text,
                                 const Source& pattern);
std::optional<Match> find_suffix(const Collator& collator, const Source& text,
                                 const Source& pattern, Padding padding = Padding::kCounts);

// For finding one of many characters at an end of a text: most are not worth a test.
//
//   const EdgeInitials edge = initials_at_start(collator, text);
//   for (const Member& member : members) {
//     if (edge.allow(member.initial) && find_prefix(collator, text, member.character)) ...
//   }
class EdgeInitials {
 public:
  // One is tested at so many places before the end, or a few more in malformed text.
  static constexpr size_t kPlaces = 5;

  void add(Initial initial) {
    if (count_ == std::size(initials_)) initial = initials_[--count_] = kUnknownInitial;
    initials_[count_++] = initial;
  }
  bool allow(Initial wanted) const {
    if (wanted == kUnknownInitial) return true;
    for (size_t i = 0; i < count_; ++i) {
      if (initials_[i] == wanted || initials_[i] == kUnknownInitial) return true;
    }
    return false;
  }

 private:
  Initial initials_[2 * kPlaces];
  size_t count_ = 0;
};

Initial first_initial(const Collator& collator, const Source& text);
EdgeInitials initials_at_start(const Collator& collator, const Source& text);
EdgeInitials initials_at_end(const Collator& collator, const Source& text);
// Unknown for a character without a weight.
Initial initial_of_pattern(const Collator& collator, const Source& character);

}  // namespace tessel::collation
