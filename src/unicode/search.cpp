// Searching UTF-16 text for a code point, a pattern or a member of a set.
#include "text/string/two_way.h"
#include "unicode/character_data.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {
namespace {

// The units of a text from either end, those of each code point's lower case if there is `data`.
class UnitSymbols {
 public:
  UnitSymbols(Units text, bool backwards, const CharacterData* data)
      : text_(text), data_(data), backwards_(backwards) {}

  text::Symbol next() {
    if (passed_ == text_.size()) return text::kNoSymbol;
    const size_t at = backwards_ ? text_.size() - 1 - passed_ : passed_;
    if (text_[at] == 0) return text::kNoSymbol;
    ++passed_;
    return data_ == nullptr ? text_[at] : lowered(at);
  }
  const lxuchar* place() const {
    return text_.data() + (backwards_ ? text_.size() - passed_ : passed_);
  }

 private:
  // The two cases of a supplementary letter have the same first unit.
  uint32_t lowered(size_t at) const {
    const CodePoint last = last_code_point(text_.first(at + 1));
    const uint32_t lower = data_->lower_case(last.value);
    return last.units == 2 ? low_surrogate(lower) : lower;
  }

  Units text_;
  size_t passed_ = 0;
  const CharacterData* data_;
  bool backwards_;
};

class Search {
 public:
  Search(const lxuctx* context, const lxuchar* text, ub4 length, ub4 flags)
      : data_(context),
        ignore_case_((flags & LXU_IGNORE_CASE) != 0),
        backwards_((flags & LXU_BACKWARDS) != 0),
        text_(backwards_ ? text_of(text, length) : Units(text, length)) {}

  const lxuchar* find_pattern(Units pattern, ub4 occurrence) const {
    if (occurrence == 0 || pattern.empty() || at_end(text_)) return nullptr;
    // A second half that begins the pattern is compared as it is, also with that of a letter.
    const size_t head = is_low_surrogate(pattern[0]) && pattern.size() > 1 ? 1 : 0;
    const bool lone_half = pattern.size() == 1 && is_surrogate(pattern[0]);
    const CharacterData* lowering = ignore_case_ && !lone_half ? &data_ : nullptr;

    const lxuchar* match = nullptr;
    const auto is_wanted = [&](const UnitSymbols& start, const UnitSymbols& end) {
      match = (backwards_ ? end : start).place();
      if (head != 0 && (match == text_.data() || *--match != pattern[0])) return false;
      return --occurrence == 0;
    };
    const text::TwoWaySearch search(UnitSymbols(pattern.subspan(head), backwards_, lowering));
    return search.find({text_, backwards_, lowering}, is_wanted) ? match : nullptr;
  }

  const lxuchar* find_member(Units set) const {
    for (Units rest = text_; !at_end(rest);) {
      const lxuchar* front = rest.data();
      const uint32_t value = backwards_ ? take_last(rest) : take_first(rest);
      if (is_member(value, set)) return backwards_ ? rest.data() + rest.size() : front;
    }
    return nullptr;
  }

 private:
  bool same(uint32_t a, uint32_t b) const {
    return a == b || (ignore_case_ && data_.lower_case(a) == data_.lower_case(b));
  }

  bool is_member(uint32_t value, Units set) const {
    while (!set.empty()) {
      if (same(value, take_first(set))) return true;
    }
    return false;
  }

  CharacterData data_;
  bool ignore_case_;
  bool backwards_;
  Units text_;  // measured only for going backwards
};

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

lxuchar* lxu4SchChar(const lxuctx* context, const lxuchar* text, ub4 code_point, ub4 occurrence,
                     ub4 flags) {
  const uint32_t scalar = scalar_of(code_point);
  if (text == nullptr || scalar == 0 || scalar > kLastCodePoint) return nullptr;
  lxuchar units[2];
  const Units pattern(units, put_code_point(units, scalar));
  return found_at(Search(context, text, LXU_TERMINATED, flags).find_pattern(pattern, occurrence));
}

lxuchar* lxuSchPattern(const lxuctx* context, const lxuchar* text, ub4 length,
                       const lxuchar* pattern, ub4 pattern_length, ub4 occurrence, ub4 flags) {
  if (text == nullptr || pattern == nullptr) return nullptr;
  const Units sought = text_of(pattern, pattern_length);
  // Backwards the pattern is read from its stated end, and a zero unit on the way matches nothing.
  const bool has_zero_unit = pattern_length != LXU_TERMINATED && sought.size() < pattern_length;
  if ((flags & LXU_BACKWARDS) != 0 && has_zero_unit) return nullptr;
  return found_at(Search(context, text, length, flags).find_pattern(sought, occurrence));
}

lxuchar* lxuSchSet(const lxuctx* context, const lxuchar* text, ub4 length, const lxuchar* set,
                   ub4 set_length, ub4 flags) {
  if (text == nullptr || set == nullptr) return nullptr;
  return found_at(Search(context, text, length, flags).find_member(text_of(set, set_length)));
}
