// Boundaries of code points, characters, words, sentences and lines.
#include "unicode/break_machine.h"

namespace tessel::unicode {
namespace {

// Equal to what find_backwards returns when it fails, so that its result can be passed on
// unchanged.
constexpr size_t kNone = SIZE_MAX;

// Only a text that is searched backwards has been measured.
template <typename Rules>
size_t find_boundary(const CharacterData& data, Units text, ub4 count, bool backwards) {
  if (count == 0) return backwards ? text.size() : 0;
  const BreakMachine<Rules> machine(data);
  if (backwards) return machine.find_backwards(text, count);
  // Forwards, the end of the text is not counted as a boundary, so a count beyond the breaks
  // inside the text gives kNone.
  const Breaks breaks = machine.read(Utf16Text(text), count);
  return breaks.count == count ? breaks.last : kNone;
}

// The directions differ at the edge. In a text of three one-unit code points, 3 steps back give 0,
// but 3 steps forward reach the end and give kNone, while 2 give 2.
size_t find_code_point(Units text, ub4 count, bool backwards) {
  if (at_end(text)) return kNone;
  Units rest = text;
  for (; count > 0; --count) {
    if (at_end(rest)) return kNone;
    if (backwards) {
      take_last(rest);
    } else if (take_first(rest); at_end(rest)) {
      return kNone;
    }
  }
  return backwards ? rest.size() : text.size() - rest.size();
}

// Forwards, a zero unit that ends the text before its length does is a place for a break, too.
size_t find_line_break(const CharacterData& data, Units text, ub4 count, bool backwards,
                       bool has_length) {
  const size_t found = find_boundary<LineRules>(data, text, count, backwards);
  // Without a length, the size of the span is not that of the text, and comparing the end with it
  // below would mean nothing.
  if (found != kNone || backwards || !has_length || at_end(text)) return found;
  const Breaks all = BreakMachine<LineRules>(data).read(Utf16Text(text), count);
  // If a zero unit at 6 ends a text of length 10 after two breaks, a count of 3 gives 6 and a
  // count of 4 gives kNone.
  return all.count + 1 == count && all.end < text.size() ? all.end : kNone;
}

size_t find_boundary(const CharacterData& data, Units text, ub4 count, ub4 flags, bool has_length) {
  const bool backwards = (flags & LXU_BACKWARDS) != 0;
  // If several kinds are asked for, the first one tested here wins; with none of them, code points
  // are counted.
  if ((flags & LXU_CHARACTERS) != 0) {
    return find_boundary<CharacterRules>(data, text, count, backwards);
  }
  if ((flags & LXU_WORDS) != 0) return find_boundary<WordRules>(data, text, count, backwards);
  if ((flags & LXU_SENTENCES) != 0) {
    return find_boundary<SentenceRules>(data, text, count, backwards);
  }
  if ((flags & LXU_LINE_BREAKS) != 0) {
    return find_line_break(data, text, count, backwards, has_length);
  }
  return find_code_point(text, count, backwards);
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel::unicode;

lxuchar* lxuSchBoundary(const lxuctx* context, const lxuchar* text, ub4 length, ub4 count,
                        ub4 flags) {
  if (text == nullptr) return nullptr;
  const Units units = (flags & LXU_BACKWARDS) != 0 ? text_of(text, length) : Units(text, length);
  const size_t found =
      find_boundary(CharacterData(context), units, count, flags, length != LXU_TERMINATED);
  return found == kNone ? nullptr : found_at(text + found);
}
