/*
 * Checks the UTF-16 functions by calling them in several ways that must agree, or by comparing
 * them with a plain search. Texts are copied into vectors of their own size, with a zero unit
 * added where a terminator is wanted, so a step past the end leaves the allocation. Found pointers
 * become offsets, because the copies lie at different addresses. Nothing is kept between checks,
 * but check_decomposition_in_pieces resets and reads the status in the caller's context.
 */
#include "support/unicode_laws.h"

#include <algorithm>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/utf16.h"

namespace tessel::test {
namespace {

// Made at its final size, and so an exact block.
using Units = std::vector<lxuchar>;

// Units of room for each unit of text in the one-call run: 3 units get 60. It is also the capacity
// from which on a refusal is a breach.
constexpr size_t kLongestDecomposition = 20;

void require(bool holds, const char* breach) {
  if (!holds) throw std::logic_error(breach);
}

std::u16string_view before_zero(std::u16string_view text) {
  return text.substr(0, text.find(u'\0'));
}

Units exact(std::u16string_view text, size_t zeros = 0) {
  Units units(text.size() + zeros);
  std::ranges::copy(text, units.begin());
  return units;
}

ptrdiff_t place(const Units& text, const lxuchar* found) {
  return found == nullptr ? -1 : found - text.data();
}

Units decomposed(const lxuctx* context, const Units& text, ub1 mode, ub4 capacity, sb4& position) {
  Units out(capacity);
  out.resize(
      lxuDecomposition(context, out.data(), capacity, text.data(), text.size(), &position, mode));
  return out;
}

// What the functions that take a length make of a text.
std::vector<ptrdiff_t> results(const lxuctx* context, const Units& text, ub4 length,
                               const Units& other, ub4 flags, ub4 count) {
  const lxuchar* start = text.data();
  sb8 number = 0;
  std::vector<ptrdiff_t> all = {
      // The zero unit is itself a place for a line break.
      place(text, lxuSchBoundary(context, start, length, count, flags & ~LXU_LINE_BREAKS)),
      place(text, lxuSchSet(context, start, length, other.data(), other.size(), flags)),
      place(text, lxuSchPattern(context, start, length, other.data(), other.size(), count, flags)),
      place(text, lxuVldStr(context, start, length)),
      lxuVlmIdentifier(context, start, length),
      lxuCntElementGivenCodepoint(context, start, length,
                                  flags & (LXU_CODE_POINTS | LXU_CHARACTERS)),
      lxuCnvNumStrToLong(context, &number, start, length, LXU_NUMBER_DECIMAL)};
  require(
      place(text, lxuSchBoundary(context, start, length, count,
                                 LXU_LINE_BREAKS | (flags & LXU_BACKWARDS))) <= std::ssize(text),
      "a line break lies beyond the text");

  // The first conversion has room to spare and yields the size; the second gets a buffer of
  // exactly that size.
  Units converted(3 * text.size());
  Units out(lxuCnvCase(context, converted.data(), start, length, flags));
  lxuCnvCase(context, out.data(), start, length, flags);
  // Cut at the first zero unit, so a terminator in the output makes no difference between the ways
  // of ending the text.
  all.insert(all.end(), out.begin(), std::ranges::find(out, 0));
  return all;
}

// Of texts of one length.
bool same_text(const lxuctx* context, std::u16string_view a, std::u16string_view b, ub4 flags) {
  if ((flags & LXU_IGNORE_CASE) == 0) return a == b;
  const auto lowered = [&](std::u16string_view text) {
    Units units = exact(text);
    lxuCnvCaseSimple(context, units.data(), units.data(), units.size(), LXU_CASE_LOWER);
    return units;
  };
  return lowered(a) == lowered(b);
}

}  // namespace

void check_decomposition_in_pieces(const lxuctx* context, std::u16string_view text, ub1 mode,
                                   ub4 capacity) {
  const Units in = exact(text);
  ub4& status = context->glo->lxgloloc.lxlocerr;
  sb4 position = 0;
  Units whole = decomposed(context, in, mode, kLongestDecomposition * in.size(), position);
  require(position == LX_DECOMPOSE_DONE, "lxuDecomposition did not finish in ample room");

  Units joined;
  for (position = 0; position != LX_DECOMPOSE_DONE;) {
    const sb4 before = position;
    // Otherwise a status left by an earlier call would pass for a refusal.
    status = LX_STATUS_OK;
    const Units piece = decomposed(context, in, mode, capacity, position);
    if (status != LX_STATUS_OK) {
      // A refusal ends the check without comparing. With a capacity of 2 the position may stay,
      // with 3 to 19 it must have moved, and with 20 a refusal is a breach.
      require(capacity < kLongestDecomposition, "lxuDecomposition refused enough room");
      require(position != before || capacity < 3, "lxuDecomposition stands still");
      return;
    }
    // Such a call would also keep the loop running for ever.
    require(position != before, "lxuDecomposition stands still without a status");
    joined.insert(joined.end(), piece.begin(), piece.end());
  }
  // Ordering the marks anew mends what a piece's end did to them.
  lxcsco(context, joined.data(), joined.size(), 0);
  lxcsco(context, whole.data(), whole.size(), 0);
  require(joined == whole, "lxuDecomposition gave another text in pieces");
}

void check_unit_bounds(const lxuctx* context, std::u16string_view text, std::u16string_view other,
                       ub4 flags, ub4 count) {
  // A zero unit inside would end the terminated runs earlier than the counted one.
  text = before_zero(text);
  if (text.empty()) return;
  const Units sought = exact(other);
  const auto expected = results(context, exact(text), text.size(), sought, flags, count);
  // The second length claims 40 units more than the text has, so the zero unit has to end it.
  for (const ub4 length : {LXU_TERMINATED, static_cast<ub4>(text.size() + 40)}) {
    require(results(context, exact(text, 1), length, sought, flags, count) == expected,
            "a result depends on how the text ends");
  }

  const Units ended = exact(text, 1);
  const ub4 mode = flags & (LXU_CODE_POINTS | LXU_CHARACTERS);
  require(lxuCntCodepointGivenElement(context, ended.data(), count, mode) <= text.size(),
          "lxuCntCodepointGivenElement passed the terminator");
  // A place equal to the size would be the terminator itself.
  require(
      place(ended, lxu4SchChar(context, ended.data(), text[0], count, flags)) < std::ssize(text),
      "lxu4SchChar passed the terminator");

  const Units pad = exact(other, 1);
  Units roomy = exact(text, 1 + (count + 1) * pad.size());
  lxuPadStr(context, roomy.data(), pad.data(), count, flags);
  // The zeros make room for the padded length and one terminator: 3 units padded to 5 need 1 + 5 -
  // 3 = 3 more, 6 in all.
  Units padded = exact(text, 1 + lxuStrLen(context, roomy.data()) - text.size());
  lxuPadStr(context, padded.data(), pad.data(), count, flags);
  lxuTrimStr(context, padded.data(), flags);
}

void check_boundaries(const lxuctx* context, std::u16string_view text, ub4 kind) {
  const Units units = exact(before_zero(text));
  const auto size = static_cast<ub4>(units.size());
  const auto search = [&](ub4 from, ub4 length, ub4 count, ub4 flags) {
    // The part is a copy of its own, so units outside it cannot sway the search. A place of 2 in a
    // part that starts at 3 is 5 in the text.
    const Units part(units.begin() + from, units.begin() + from + length);
    const ptrdiff_t found =
        place(part, lxuSchBoundary(context, part.data(), length, count, kind | flags));
    return found < 0 ? found : found + from;
  };
  std::vector<ptrdiff_t> forwards;
  for (ptrdiff_t at = 0; (at = search(at, size - at, 1, 0)) >= 0;) forwards.push_back(at);
  std::vector<ptrdiff_t> backwards;
  for (ptrdiff_t at = size; at > 0 && (at = search(0, at, 1, LXU_BACKWARDS)) >= 0;) {
    backwards.insert(backwards.begin(), at);
  }
  // Going backwards ends at 0, which going forwards starts from and does not report.
  if (size > 0) forwards.insert(forwards.begin(), 0);
  require(forwards == backwards, "lxuSchBoundary finds other boundaries going backwards");
  // With boundaries 0, 2 and 5, the one at 2 is the first going forwards and the second going
  // backwards.
  for (size_t index = 0; index < forwards.size(); ++index) {
    require((index == 0 || search(0, size, index, 0) == forwards[index]) &&
                search(0, size, forwards.size() - index, LXU_BACKWARDS) == forwards[index],
            "lxuSchBoundary finds another boundary in one call than step by step");
  }
  if ((kind & LXU_CHARACTERS) == 0) return;
  // A lone high surrogate at the end is not counted.
  const bool cut = !units.empty() && is_high_surrogate(units.back());
  const Units ended = exact(before_zero(text), 1);
  require(lxuCntElementGivenCodepoint(context, ended.data(), size, LXU_CHARACTERS) ==
              forwards.size() - (cut ? 1 : 0),
          "lxuCntElementGivenCodepoint counts other characters");
}

void check_pattern_search(const lxuctx* context, std::u16string_view text,
                          std::u16string_view pattern, ub4 occurrence, ub4 flags) {
  text = before_zero(text);
  pattern = before_zero(pattern);
  std::vector<ptrdiff_t> places;
  // Places may overlap: "aa" is in "aaa" at 0 and 1. An empty pattern is expected nowhere. The sum
  // avoids a subtraction that would wrap when the pattern is the longer.
  for (size_t at = 0; !pattern.empty() && at + pattern.size() <= text.size(); ++at) {
    if (same_text(context, text.substr(at, pattern.size()), pattern, flags)) places.push_back(at);
  }
  if ((flags & LXU_BACKWARDS) != 0) std::ranges::reverse(places);
  const Units haystack = exact(text);
  const Units needle = exact(pattern);
  const lxuchar* found = lxuSchPattern(context, haystack.data(), haystack.size(), needle.data(),
                                       needle.size(), occurrence, flags);
  // An occurrence of 0 wraps to the largest number here, so it is expected to find nothing.
  require(place(haystack, found) == (occurrence - 1 < places.size() ? places[occurrence - 1] : -1),
          "lxuSchPattern disagrees with comparing at each place");
}

}  // namespace tessel::test
