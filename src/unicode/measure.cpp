// Lengths of UTF-16 text in code points, complete characters and columns, and padding to them.
#include <algorithm>
#include <cstring>

#include "unicode/break_machine.h"

namespace tessel::unicode {
namespace {

// A start of a text, measured both ways.
struct Stretch {
  size_t units = 0;
  size_t elements = 0;
};

// A last unit that is the first half of a pair is not counted.
bool has_code_point(Units rest) {
  return !at_end(rest) && !(is_high_surrogate(rest[0]) && at_end(rest.subspan(1)));
}

Stretch measure_characters(const CharacterData& data, Units text, size_t most) {
  if (most == 0) return {};
  const Breaks breaks = BreakMachine<CharacterRules>(data).read(Utf16Text(text), most);
  if (breaks.count == most) return {breaks.last, most};
  const Units taken = text.first(breaks.end);
  const bool ends_in_character = !taken.empty() && !is_high_surrogate(taken.back());
  return {taken.size(), breaks.count + (ends_in_character ? 1 : 0)};
}

// The longest start of `text` that holds at most `most` elements of `mode`. A zero unit ends it.
Stretch measure(const CharacterData& data, Units text, ub4 mode, size_t most = SIZE_MAX) {
  if (mode == LXU_CHARACTERS) return measure_characters(data, text, most);
  Units rest = text;
  size_t elements = 0;
  if (mode == LXU_CODE_POINTS) {
    for (; elements < most && has_code_point(rest); ++elements) take_first(rest);
  } else {
    while (elements < most && has_code_point(rest)) {
      const unsigned columns = data.columns(first_code_point(rest).value);
      if (columns > most - elements) break;
      elements += columns;
      take_first(rest);
    }
  }
  const Units taken = text.first(static_cast<size_t>(rest.data() - text.data()));
  return {without_cut_pair(taken).size(), elements};
}

// The part of `pad` that fills `missing` units or columns as far as whole characters allow.
Stretch partial_pad(const CharacterData& data, Units pad, size_t missing, bool in_columns) {
  if (in_columns) return measure(data, pad, LXU_COLUMNS, missing);
  const size_t characters = measure(data, pad.first(missing), LXU_CHARACTERS).elements;
  const size_t units = std::min(missing, measure(data, pad, LXU_CHARACTERS, characters).units);
  const size_t whole = without_cut_pair(pad.first(units)).size();
  return {whole, whole};
}

size_t pad_text(const CharacterData& data, lxuchar* buffer, Units pad, size_t target, ub4 flags) {
  const bool in_columns = (flags & LXU_COLUMNS) != 0;
  const auto length_of = [&](Units text) {
    return in_columns ? measure(data, text, LXU_COLUMNS).elements : text.size();
  };
  const Units text = text_of(buffer);
  const size_t length = length_of(text);
  const size_t pad_length = length_of(pad);
  if (length >= target || pad_length == 0) return length;

  const size_t copies = (target - length) / pad_length;
  const Stretch partial = partial_pad(data, pad, (target - length) % pad_length, in_columns);
  const size_t added = copies * pad.size() + partial.units;
  lxuchar* out = buffer;
  if ((flags & LXU_AT_END) != 0) {
    out += text.size();
  } else {
    std::memmove(buffer + added, buffer, text.size_bytes());
  }
  for (size_t copy = 0; copy < copies; ++copy) out = std::copy(pad.begin(), pad.end(), out);
  std::copy_n(pad.begin(), partial.units, out);
  buffer[text.size() + added] = 0;
  return length + copies * pad_length + partial.elements;
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel::unicode;

ub4 lxuCntCodepointGivenElement(const lxuctx* context, const lxuchar* text, ub4 elements,
                                ub4 mode) {
  if (text == nullptr) return 0;
  return static_cast<ub4>(
      measure(CharacterData(context), {text, LXU_TERMINATED}, mode, elements).units);
}

ub4 lxuCntElementGivenCodepoint(const lxuctx* context, const lxuchar* text, ub4 length, ub4 mode) {
  if (text == nullptr) return 0;
  return static_cast<ub4>(measure(CharacterData(context), {text, length}, mode).elements);
}

ub4 lxuPadStr(const lxuctx* context, lxuchar* text, const lxuchar* pad, ub4 target, ub4 flags) {
  return static_cast<ub4>(pad_text(CharacterData(context), text, text_of(pad), target, flags));
}
