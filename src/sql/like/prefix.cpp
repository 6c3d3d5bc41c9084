// The fixed prefix of a LIKE pattern, from which an engine makes the bounds of an index range.
#include <tesselcore/sql_like.h>

#include "sql/conventions.h"
#include "sql/like/pattern.h"

using namespace tessel;
using namespace tessel::sql;
using text::Character;

namespace {

// Splits a pattern into wildcards and literal characters. `copy_prefix` and `classify` both read
// through `take`, so the two passes agree on what counts as escaped.
class PrefixSyntax {
 public:
  PrefixSyntax(const Charset& charset, ByteSpan escape)
      : escape_(charset.is_shift_sensitive() ? text::prefix(escape, 1) : escape) {
    const Wildcards codes = wildcards_of(charset);
    percent_ = character_of(charset, codes.percent);
    underscore_ = character_of(charset, codes.underscore);
  }

  // Takes a character off the pattern, with its escape if it has one; nothing if that is misused.
  std::optional<Element> take(const Units& units, Slice& pattern) const {
    const ByteSpan character = units.take_even_if_cut(pattern);
    // A character other than the escape stands for itself or is a wildcard. One that follows an
    // escape comes out as a run, so that with the escape `!` the pattern `!%` yields a literal
    // percent sign.
    if (!same_unit(character, escape_)) return Element{kind_of(character), {character}};
    const ByteSpan escaped = units.take(pattern);
    // Only a wildcard or the escape itself may be escaped. With the escape `!`, `!a` is refused,
    // and so is a `!` that ends the pattern.
    if (kind_of(escaped) == Element::kRun && !same_unit(escaped, escape_)) return std::nullopt;
    return Element{Element::kRun, {escaped}};
  }

 private:
  static Character character_of(const Charset& charset, uint8_t code) {
    return charset.in_units() ? charset.from_unicode(code) : Character(code);
  }

  Element::Kind kind_of(ByteSpan character) const {
    if (same_unit(character, percent_)) return Element::kPercent;
    return same_unit(character, underscore_) ? Element::kUnderscore : Element::kRun;
  }

  ByteSpan escape_;
  Character percent_;
  Character underscore_;
};

struct Prefix {
  Extent extent;
  Element::Kind ended_by = Element::kRun;  // kRun: by the end of the pattern
  lxkstatus failure = LXK_STATUS_OK;
};

// Moves the pattern past the prefix and the wildcard that ends it.
Prefix copy_prefix(const PrefixSyntax& syntax, const Units& units, Slice& pattern,
                   text::TextWriter writer) {
  // In a set with shifts, bytes may be left that hold no whole character. They are refused here,
  // before `take` would accept a cut one.
  const bool has_shifts = units.has_shifts();
  Prefix prefix;
  while (!pattern.empty()) {
    if (has_shifts && units.width(pattern) == 0) return {.failure = LXK_STATUS_BAD_PATTERN};
    const std::optional<Element> element = syntax.take(units, pattern);
    if (!element) {
      const bool by_bytes = has_shifts || units.unit() == Unit::kByte;
      return {.failure = by_bytes ? LXK_STATUS_BAD_ESCAPE : LXK_STATUS_BAD_PATTERN};
    }
    // Set for every element, so that a pattern without an unescaped wildcard leaves the loop with
    // `kRun`.
    prefix.ended_by = element->kind;
    if (element->kind != Element::kRun) break;
    put_unit(writer, units, element->literal.bytes());
    ++prefix.extent.characters;
  }
  // The closing shift-in byte counts only for an exact pattern, whose prefix is a whole text.
  // Before a wildcard the byte is still written, but the reported length leaves it out.
  const size_t before_closing = writer.size();
  writer.close();
  prefix.extent.bytes = prefix.ended_by == Element::kRun ? writer.size() : before_closing;
  return prefix;
}

// An LXK_PATTERN_* value; nothing when an escape is misused in the `rest` after the prefix.
std::optional<ub1> classify(const PrefixSyntax& syntax, const Units& units, const Prefix& prefix,
                            Slice rest) {
  // The loop in `copy_prefix` then ran to the end of the pattern, so there is nothing left to
  // check.
  if (prefix.ended_by == Element::kRun) return LXK_PATTERN_EXACT;
  const bool has_more = !rest.empty();
  bool only_wildcards = true;
  // Reads on to the end even when the kind is already settled, because a misused escape further on
  // must still be found.
  while (!rest.empty()) {
    const std::optional<Element> element = syntax.take(units, rest);
    if (!element) return std::nullopt;
    if (element->kind == Element::kRun) only_wildcards = false;
  }
  // Without a prefix, `%_` has only wildcards and `%a` has no prefix. With one, `ab%` and `ab_`
  // are told apart by their wildcard, while `ab%c` and `ab%%` both have more.
  if (prefix.extent.characters == 0) {
    return only_wildcards ? LXK_PATTERN_ONLY_WILDCARDS : LXK_PATTERN_NO_PREFIX;
  }
  if (has_more) return LXK_PATTERN_PREFIX_AND_MORE;
  return prefix.ended_by == Element::kPercent ? LXK_PATTERN_PREFIX_PERCENT
                                              : LXK_PATTERN_PREFIX_UNDERSCORE;
}

// An empty escape counts no character and is refused. In UTF-16 the size test also refuses a
// surrogate pair, which takes four bytes.
bool is_one_character(const Units& units, ByteSpan escape) {
  return units.count(units.open(escape)) == 1 && (!units.in_utf16() || escape.size() == 2);
}

ub8 refuse(lxkstatus* status, lxkstatus reason) {
  report(status, reason);
  return 0;
}

}  // namespace

ub8 lxkLikPatPref(const void* pattern, size_t pattern_length, const void* escape,
                  size_t escape_length, void* prefix, size_t, size_t* prefix_bytes,
                  size_t* prefix_characters, ub1* kind, lxkstatus* status, const lxhnd* handle,
                  lxglo* glo) {
  if (prefix == nullptr) return refuse(status, LXK_STATUS_BAD_ESCAPE);
  *prefix_bytes = 0;
  *prefix_characters = 0;
  *kind = 0;
  const Charset charset(*handle, *glo);
  const Units units(charset, whole_unit(charset), *glo);
  const ByteSpan escape_text = byte_span(escape, escape == nullptr ? 0 : escape_length);
  if (escape != nullptr && !is_one_character(units, escape_text)) {
    return refuse(status, LXK_STATUS_BAD_ESCAPE);
  }

  const PrefixSyntax syntax(charset, escape_text);
  Slice rest = units.open(byte_span(pattern, pattern_length));
  // Only a closing shift-in byte that the pattern lacks can make the prefix longer than it.
  const Prefix found =
      copy_prefix(syntax, units, rest, {prefix, pattern_length + 1, charset.shift_bytes()});
  // From here on the lengths are reported, even if `classify` then refuses the rest of the
  // pattern. The kind stays 0 in that case.
  if (found.failure != LXK_STATUS_OK) return refuse(status, found.failure);
  *prefix_bytes = found.extent.bytes;
  *prefix_characters = found.extent.characters;

  const std::optional<ub1> found_kind = classify(syntax, units, found, rest);
  if (!found_kind) {
    return refuse(status,
                  charset.is_single_byte() ? LXK_STATUS_BAD_ESCAPE : LXK_STATUS_BAD_PATTERN);
  }
  *kind = *found_kind;
  // True for the two kinds where the prefix alone decides a match: the value equals it, or begins
  // with it.
  return *kind == LXK_PATTERN_EXACT || *kind == LXK_PATTERN_PREFIX_PERCENT;
}
