// Copying, comparing, cutting and checking UTF-16 texts.
#include <algorithm>
#include <cstring>

#include "base/hangul.h"
#include "unicode/character_data.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {
namespace {

// The units of the complete character that a terminated text begins with, of the basic plane; 0 if
// it begins in the middle of one.
size_t complete_character(const CharacterData& data, const lxuchar* text) {
  // A combining mark belongs to the character before it, so a text cannot begin with one here.
  if (data.combining_class(text[0]) != 0) return 0;
  if (hangul::is_vowel(text[0]) || hangul::is_trailing(text[0])) return 0;
  // A leading consonant needs a vowel: with one it gives 2 units, with a trailing consonant as
  // well 3, alone 0. Looking ahead stays inside the text, as the terminator is neither vowel nor
  // trailing consonant and ends the tests.
  if (hangul::is_leading(text[0])) {
    if (!hangul::is_vowel(text[1])) return 0;
    return hangul::is_trailing(text[2]) ? 3 : 2;
  }
  // The terminator has combining class 0 and so ends the loop. An 'e' followed by 0x0301 and
  // 0x0323 gives 3.
  size_t length = 1;
  while (data.combining_class(text[length]) != 0) ++length;
  return length;
}

// Orders by unit, not by code point: a pair starting with 0xD83D sorts before 0xFF21. The result
// is the difference itself, -32 for 'A' against 'a', and a shared terminator gives 0.
sb4 compare_units(const lxuchar* first, const lxuchar* second, ub4 limit) {
  for (ub4 at = 0; at < limit; ++at) {
    if (first[at] != second[at] || first[at] == 0) return first[at] - second[at];
  }
  return 0;
}

sb4 compare_in_lower_case(const CharacterData& data, const lxuchar* first, const lxuchar* second,
                          ub4 limit) {
  for (ub4 at = 0; at < limit;) {
    if (first[at] == 0 || second[at] == 0) return first[at] - second[at];
    // Offers at most two units, and just one at the limit, so a pair is never read past it.
    const size_t readable = std::min<size_t>(limit - at, 2);
    CodePoint a = first_code_point({first + at, readable});
    CodePoint b = first_code_point({second + at, readable});
    // A pair against a single unit is compared by first units alone, which keeps one index valid
    // for both texts.
    if (a.units != b.units) {
      a = {first[at], 1};
      b = {second[at], 1};
    }
    const bool raw = is_surrogate(a.value) || is_surrogate(b.value);
    // The unsigned subtraction wraps and the cast restores the sign: 0x61 less 0x62 comes out as
    // -1.
    const auto difference = static_cast<sb4>(
        raw ? a.value - b.value : data.lower_case(a.value) - data.lower_case(b.value));
    if (difference != 0) return difference;
    at += a.units;
  }
  return 0;
}

// Moves a text with its terminator.
void move_text(lxuchar* target, Units text) {
  // Source and target overlap, which rules out memcpy. The extra unit is the terminator, which
  // must directly follow `text` in memory.
  std::memmove(target, text.data(), text.size_bytes() + sizeof(lxuchar));
}

bool is_identifier(const CharacterData& data, Units text) {
  // The first character is taken off here and must be a letter; the signs count only after it.
  // "A_1" passes, "_A" does not.
  if (text.empty() || !data.is(take_first(text), LXU_CLASS_LETTER)) return false;
  while (!text.empty()) {
    const uint32_t value = take_first(text);
    const bool sign = value == '_' || value == '$' || value == '#';
    if (!sign && !data.is(value, LXU_CLASS_LETTER) && !data.is(value, LXU_CLASS_DIGIT)) {
      return false;
    }
  }
  return true;
}

const lxuchar* first_invalid_unit(const CharacterData& data, Units text) {
  // An empty text is reported like one that starts with a combining mark, by its own start; null
  // means that nothing invalid was found.
  if (text.empty() || data.combining_class(first_code_point(text).value) != 0) return text.data();
  while (!text.empty()) {
    const lxuchar* place = text.data();
    const uint32_t value = take_first(text);
    // take_first joins a proper pair, so a surrogate value here is an unpaired half.
    if (is_surrogate(value) || value == 0xFFFE || value == 0xFFFF) return place;
  }
  return nullptr;
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

ub4 lxuStrLen(const lxuctx*, const lxuchar* text) { return static_cast<ub4>(text_of(text).size()); }

ub4 lxuCpStr(const lxuctx*, lxuchar* out, const lxuchar* in, ub4 limit) {
  // When the limit falls inside a pair, its first half is dropped too, so the result can be one
  // unit shorter than the limit.
  const Units kept = without_cut_pair(text_of(in, limit));
  std::copy(kept.begin(), kept.end(), out);
  // The terminator is written only if there is room: four units copied with a limit of 4 end
  // without one.
  if (kept.size() < limit) out[kept.size()] = 0;
  return static_cast<ub4>(kept.size());
}

ub4 lxuCpChar(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 mode) {
  if (in[0] == 0) {
    out[0] = 0;
    return 0;
  }
  // The first unit is not zero, so a second one, at least the terminator, can be read.
  const CodePoint first = first_code_point({in, 2});
  if (is_surrogate(first.value)) return 0;
  // A pair is copied without any marks that follow, since complete_character handles only the
  // basic plane. If that returns 0, nothing is copied.
  const bool alone = first.units == 2 || mode == LXU_CODE_POINTS;
  const size_t length = alone ? first.units : complete_character(CharacterData(context), in);
  std::copy_n(in, length, out);
  return static_cast<ub4>(length);
}

ub4 lxuCpCplrStr(const lxuctx*, lxuchar* out, const char* literal, ub4 capacity) {
  ub4 written = 0;
  while (written < capacity) {
    // The cast stops sign extension: byte 0xE9 must become 0x00E9, not 0xFFE9. The count returned
    // includes the terminator if it was reached, so "ab" gives 3.
    out[written] = static_cast<ub1>(literal[written]);
    if (out[written++] == 0) break;
  }
  return written;
}

sb4 lxuCmpCplrStrBin(const lxuctx*, const lxuchar* text, const char* literal, ub4 limit) {
  for (ub4 at = 0; at < limit; ++at) {
    const auto byte = static_cast<ub1>(literal[at]);
    if (text[at] != byte) return text[at] > byte ? 1 : -1;
    if (byte == 0) break;
  }
  return 0;
}

sb4 lxuCmpBinStr(const lxuctx* context, const lxuchar* first, const lxuchar* second, ub4 limit,
                 ub4 flags) {
  // Only this exact value ignores case; combined with another flag it still compares units.
  if (flags != LXU_IGNORE_CASE) return compare_units(first, second, limit);
  return compare_in_lower_case(CharacterData(context), first, second, limit);
}

ub4 lxuRmFromStr(const lxuctx*, lxuchar* text, ub4 count) {
  // A pair is never split: a count of 1 at the start of a pair removes nothing.
  const size_t removed = without_cut_pair(text_of(text, count)).size();
  move_text(text, text_of(text + removed));
  return static_cast<ub4>(removed);
}

ub4 lxuAddToStr(const lxuctx*, lxuchar* text, const lxuchar* addition, ub4 limit, ub4 flags) {
  const Units added = without_cut_pair(text_of(addition, limit));
  if (added.empty()) return 0;
  const Units old = text_of(text);
  if ((flags & LXU_AT_END) != 0) {
    *std::copy(added.begin(), added.end(), text + old.size()) = 0;
  } else {
    // The old text must move first, as the addition is then written over its former place. The
    // buffer needs room for both texts and the terminator.
    move_text(text + added.size(), old);
    std::copy(added.begin(), added.end(), text);
  }
  return static_cast<ub4>(added.size());
}

ub4 lxuTrimStr(const lxuctx* context, lxuchar* text, ub4 flags) {
  const CharacterData data(context);
  const auto is_separator = [&](CodePoint each) {
    return data.is(each.value, LXU_CLASS_SEPARATOR);
  };
  Units kept = text_of(text);
  if ((flags & LXU_AT_END) != 0) {
    while (!kept.empty() && is_separator(last_code_point(kept))) take_last(kept);
    text[kept.size()] = 0;
  } else {
    while (!kept.empty() && is_separator(first_code_point(kept))) take_first(kept);
    move_text(text, kept);
  }
  // The length that remains, whereas lxuRmFromStr returns the number of units removed.
  return static_cast<ub4>(kept.size());
}

boolean lxuVlmIdentifier(const lxuctx* context, const lxuchar* text, ub4 length) {
  return is_identifier(CharacterData(context), text_of(text, length));
}

lxuchar* lxuVldStr(const lxuctx* context, const lxuchar* text, ub4 length) {
  return found_at(first_invalid_unit(CharacterData(context), text_of(text, length)));
}
