// What the search needs of each kind of sort. A text is given from its start, and lengths are
// bytes.
//
//   initial(character, next)   a cheap stand-in for the first weight of a text that begins so
//   ignorable_start(text, enough)
//                              the length of the characters at its start that have no weight, and
//                              without which the rest has the same; once those have `enough` bytes,
//                              it need not look for more; left out if every character counts
//   is_punctuation(text)       whether that is why its first character has none; left out likewise
//   match(text, pattern)       the length of the whole characters at its start that have just the
//                              pattern's weights, up to the last that has one; else 0
#pragma once

#include <functional>
#include <optional>

#include "base/hangul.h"
#include "collation/match/initial.h"
#include "collation/monolingual/monolingual.h"
#include "collation/multilingual/multilingual.h"
#include "collation/uca/uca.h"
#include "collation/uca/walker.h"
#include "locale/format/folding.h"

namespace tessel::collation {

// What a character folds to, by the data of a folder alone: the character itself is not converted.
class FoldingTable {
 public:
  FoldingTable(const Collator& collator, const Folder& folder);

  // The first Unicode value of it, as far as that can be told without a call.
  Initial initial_of(uint32_t value) const {
    if (!table_) return folds_ ? kUnknownInitial : value;
    const locale::Folded folded = table_->fold(value);
    if (folded.unchanged()) return value;
    if (folded.size() == 0) return kNoLetter;
    return has_every_letter_ || value < 0x80 ? folded[0] : kUnknownInitial;
  }
  // The same for what initial_of() cannot tell. A set that lacks a letter keeps the character as it
  // is.
  Initial initial_in_set(uint32_t value) const;

 private:
  std::optional<locale::FoldingView> table_;
  bool folds_;
  bool has_every_letter_;
  const text::Charset& charset_;
  const lxsortobj* letters_ = nullptr;  // the sort, if it brings its own base letters
};

// Byte for byte, once both are folded.
class FoldingMatcher {
 public:
  FoldingMatcher(const Collator& collator, ub4 flags)
      : charset_(collator.charset),
        folder_(collator, Folder::kind_for(flags)),
        table_(collator, folder_) {}

  Initial initial(Decoded character, Decoded /*next*/) const {
    return table_.initial_of(character.value);
  }
  size_t match(Source text, Source pattern) const;

 private:
  size_t match_folded(const Source& text, const Source& pattern) const;

  const text::Charset& charset_;
  Folder folder_;
  FoldingTable table_;
};

class MonolingualMatcher {
 public:
  MonolingualMatcher(const Collator& collator, ub4 flags)
      : weights_(collator.sort),
        folder_(collator, Folder::kind_for(flags)),
        table_(collator, folder_) {}

  Initial initial(Decoded character, Decoded next) const {
    Initial unit = table_.initial_of(character.value);
    if (unit == kUnknownInitial) unit = table_.initial_in_set(character.value);
    if (unit == kNoLetter || is_packed_pair(unit)) return kUnknownInitial;
    const unsigned rows = weights_.rows_of(unit);
    if (rows != 0) return initial_by_rows(unit, rows, next);
    const monolingual::Key key = weights_.key_of(unit);
    return locale::tagged(key.major, key.minor);
  }
  size_t match(const Source& text, const Source& pattern) const {
    const monolingual::Stream wanted(weights_, folder_, pattern);
    return monolingual::match_start({weights_, folder_, text}, wanted).value_or(0);
  }

 private:
  Initial initial_by_rows(uint16_t unit, unsigned rows, Decoded next) const;

  monolingual::Weights weights_;
  Folder folder_;
  FoldingTable table_;
};

class MultilingualMatcher {
 public:
  MultilingualMatcher(const Collator& collator, ub4 flags) : rules_(collator, flags) {}

  Initial initial(Decoded character, Decoded next) const;
  size_t ignorable_start(const Source& text, size_t enough) const;
  size_t match(const Source& text, const Source& pattern) const;
  bool is_punctuation(const Source& text) const {
    return multilingual::is_punctuation(multilingual::first_value(rules_.sort, text.peek().value));
  }

 private:
  ub4 weight_of(ub4 value) const;

  multilingual::Rules rules_;
};

// A stretch of a text without a weight, for it follows a blank that takes those of its marks.
struct Shadow {
  bool contains(const uint8_t* place) const {
    return !std::less()(place, start) && std::less()(place, end);
  }

  const uint8_t* start = nullptr;
  const uint8_t* end = nullptr;
  bool ends_shifted = false;
};

// Where a test of a place went on after its first shadow, and the weights that had matched by then.
struct Lead {
  bool operator==(const Lead&) const = default;

  const uint8_t* place = nullptr;
  size_t matched = 0;
};

class UcaMatcher {
 public:
  UcaMatcher(const Collator& collator, ub4 flags)
      : rules_(collator, flags),
        sort_(rules_.sort),
        variables_(sort_, rules_.parameters),
        keeps_variables_((rules_.parameters & (LX_COLL_VARIABLE_MASK | LX_COLL_STRENGTH_MASK)) ==
                         (LX_COLL_VARIABLE_SHIFTED | LX_COLL_QUATERNARY)) {}

  Initial initial(Decoded character, Decoded next) const {
    uint32_t value = character.value;
    if (hangul::is_syllable(value) && !sort_.has(locale::kUcaKeepsHangul)) {
      uint16_t jamo[3];
      hangul::decompose(value, jamo);
      value = jamo[0];
      next = {jamo[1], 1};
    }
    const uint8_t hints = sort_.hints_of(value);
    const bool is_tabled = (hints & locale::kHintAlone) != 0 ||
                           ((hints & locale::kHintTabled) != 0 && uca::opens(sort_, next));
    if (!is_tabled) return kUnknownInitial;
    const ub4 entry = sort_.value_of(value);
    return locale::is_uca_element(entry) ? initial_of(entry) : initial_of_several(entry, value);
  }
  size_t ignorable_start(const Source& text, size_t enough) const;
  size_t match(const Source& text, const Source& pattern) const;
  size_t shadow_end(const Source& text, size_t start) const {
    return uca::shadow_end(rules_, text, start);
  }
  bool is_punctuation(const Source& text) const;

 private:
  Initial initial_of(ub4 element) const {
    const uint16_t primary = uca::primary_of(element);
    const bool counts = keeps_variables_ || !variables_.contains(primary);
    return counts ? locale::tagged(primary, 0) : kNoLetter;
  }
  Initial initial_of_several(ub4 entry, uint32_t character) const;
  bool starts_ignorable(const Source& text) const;
  size_t match_within_run(const Source& text, const Source& pattern, uca::Stretch run) const;

  uca::Rules rules_;
  locale::UcaView sort_;
  uca::Variables variables_;
  bool keeps_variables_;  // as weights of the fourth level
  // The search tests each mark of a shadow as a place too. So the first shadow of the last test is
  // kept, and need not be passed again; and a lead from which a test went on, but failed.
  mutable Shadow shadow_;
  // A row of accents in which no match can begin, since the pattern begins with a letter.
  mutable Shadow accents_;
  // A run of marks without a weight, whichever of them is the first.
  mutable Shadow ignorable_;
  mutable Lead dead_end_;
};

}  // namespace tessel::collation
