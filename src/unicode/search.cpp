// Searching UTF-16 text for a code point, a pattern or a member of a set.
#include <algorithm>

#include "unicode/character_data.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {
namespace {

class Search {
 public:
  Search(const lxuctx* context, ub4 flags)
      : data_(context),
        ignore_case_((flags & LXU_IGNORE_CASE) != 0),
        backwards_((flags & LXU_BACKWARDS) != 0) {}

  const lxuchar* find_pattern(Units text, Units pattern, ub4 occurrence) const {
    if (occurrence == 0 || pattern.empty() || pattern.size() > text.size()) return nullptr;
    const size_t last = text.size() - pattern.size();
    for (size_t step = 0; step <= last; ++step) {
      const Units candidate = text.subspan(backwards_ ? last - step : step, pattern.size());
      if (same_text(candidate, pattern) && --occurrence == 0) return candidate.data();
    }
    return nullptr;
  }

  const lxuchar* find_member(Units text, Units set) const {
    while (!text.empty()) {
      const lxuchar* front = text.data();
      const uint32_t value = backwards_ ? take_last(text) : take_first(text);
      if (is_member(value, set)) return backwards_ ? text.data() + text.size() : front;
    }
    return nullptr;
  }

 private:
  bool same(uint32_t a, uint32_t b) const {
    return a == b || (ignore_case_ && data_.lower_case(a) == data_.lower_case(b));
  }

  // Of texts of one length.
  bool same_text(Units a, Units b) const {
    if (!ignore_case_) return a[0] == b[0] && std::equal(a.begin(), a.end(), b.begin());
    while (!a.empty()) {
      if (!same(take_first(a), take_first(b)) || a.size() != b.size()) return false;
    }
    return true;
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
};

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

lxuchar* lxu4SchChar(const lxuctx* context, const lxuchar* text, ub4 code_point, ub4 occurrence,
                     ub4 flags) {
  const uint32_t scalar = scalar_of(code_point);
  if (text == nullptr || scalar > kLastCodePoint) return nullptr;
  lxuchar units[2];
  const Units pattern(units, put_code_point(units, scalar));
  return found_at(Search(context, flags).find_pattern(text_of(text), pattern, occurrence));
}

lxuchar* lxuSchPattern(const lxuctx* context, const lxuchar* text, ub4 length,
                       const lxuchar* pattern, ub4 pattern_length, ub4 occurrence, ub4 flags) {
  if (text == nullptr || pattern == nullptr) return nullptr;
  const Units sought = text_of(pattern, pattern_length);
  // Backwards the pattern is read from its stated end, and a zero unit on the way matches nothing.
  const bool has_zero_unit = pattern_length != LXU_TERMINATED && sought.size() < pattern_length;
  if ((flags & LXU_BACKWARDS) != 0 && has_zero_unit) return nullptr;
  return found_at(Search(context, flags).find_pattern(text_of(text, length), sought, occurrence));
}

lxuchar* lxuSchSet(const lxuctx* context, const lxuchar* text, ub4 length, const lxuchar* set,
                   ub4 set_length, ub4 flags) {
  if (text == nullptr || set == nullptr) return nullptr;
  const Search search(context, flags);
  return found_at(search.find_member(text_of(text, length), text_of(set, set_length)));
}
