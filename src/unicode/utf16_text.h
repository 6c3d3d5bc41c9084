// Texts of UTF-16 units, and steps over their code points. A lone surrogate is a code point.
#pragma once

#include <tesselcore/unicode_text.h>

#include <span>

#include "base/terminator.h"
#include "base/utf16.h"

namespace tessel::unicode {

using Units = std::span<const lxuchar>;

// The units before the zero unit, at most `limit` of them.
inline Units text_of(const lxuchar* text, size_t limit = LXU_TERMINATED) {
  return before_zero(text, limit);
}

// Whether nothing is left of a text that was not measured first, so that a zero unit may end it
// before its span does. A call that takes one step must not pay for measuring all the rest.
inline bool at_end(Units rest) { return rest.empty() || rest[0] == 0; }

// Without a last unit that is the first half of a pair.
inline Units without_cut_pair(Units text) {
  return !text.empty() && is_high_surrogate(text.back()) ? text.first(text.size() - 1) : text;
}

struct CodePoint {
  uint32_t value;  // a scalar value, or a lone surrogate
  uint32_t units;
};

// Of a text that is not empty.
inline CodePoint first_code_point(Units text) {
  if (is_high_surrogate(text[0]) && text.size() > 1 && is_low_surrogate(text[1])) {
    return {combine_surrogates(text[0], text[1]), 2};
  }
  return {text[0], 1};
}

inline CodePoint last_code_point(Units text) {
  const CodePoint pair = first_code_point(text.last(text.size() > 1 ? 2 : 1));
  return pair.units == 2 ? pair : CodePoint{text.back(), 1};
}

inline uint32_t take_first(Units& text) {
  const CodePoint first = first_code_point(text);
  text = text.subspan(first.units);
  return first.value;
}

inline uint32_t take_last(Units& text) {
  const CodePoint last = last_code_point(text);
  text = text.first(text.size() - last.units);
  return last.value;
}

// Writes one or two units and returns the place after them.
inline lxuchar* put_code_point(lxuchar* out, uint32_t scalar) {
  if (scalar >= kFirstSupplementary) {
    *out++ = high_surrogate(scalar);
    scalar = low_surrogate(scalar);
  }
  *out++ = static_cast<lxuchar>(scalar);
  return out;
}

// A place in the caller's text, handed back as strchr does.
inline lxuchar* found_at(const lxuchar* place) { return const_cast<lxuchar*>(place); }

}  // namespace tessel::unicode
