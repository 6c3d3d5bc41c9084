// The syntax of a LIKE pattern: wildcards, escapes, and the runs of ordinary characters between.
#pragma once

#include "sql/units.h"

namespace tessel::sql {

struct Wildcards {
  uint8_t percent;
  uint8_t underscore;
};
inline constexpr Wildcards kAsciiWildcards{'%', '_'};

// The set's own; in 16-bit text, units.
inline Wildcards wildcards_of(const Charset& charset) {
  const text::Character percent = text::syntax_character(charset, '%');
  const text::Character underscore = text::syntax_character(charset, '_');
  if (charset.in_units() || percent.size() != 1 || underscore.size() != 1) return kAsciiWildcards;
  return {*percent.data(), *underscore.data()};
}

struct Element {
  enum Kind : uint8_t {
    kPercent,
    kUnderscore,
    kRun,      // of ordinary characters, the first of which may have been escaped
    kEscaped,  // one escaped character
  };

  Kind kind;
  Slice literal;  // of the last two kinds, without the escape
};

// Whether an escaped character is an element by itself, or begins a run.
enum class Escaped : bool { kAlone, kBeginsRun };

class PatternSyntax {
 public:
  // A unit with the bytes of `escape` is the escape; if that is empty, none is.
  PatternSyntax(const Units& units, Wildcards wildcards, ByteSpan escape)
      : units_(units), escape_(escape), wildcards_(wildcards) {}

  const Units& units() const { return units_; }

  // Whether every escape is followed by a wildcard or an escape.
  bool has_valid_escapes(Slice pattern) const;

  // These take an element off a pattern that is not empty; the second needs units that step back,
  // and begins a run with an escaped character. An escape that ends the pattern is an ordinary
  // character.
  Element take_first(Slice& pattern, Escaped escaped) const;
  Element take_last(Slice& pattern) const;

 private:
  bool is_escape(ByteSpan unit) const { return same_unit(unit, escape_); }
  // kRun for any other unit. In UTF-16 a wildcard may have combining marks.
  Element::Kind wildcard_kind(ByteSpan unit) const {
    if (units_.in_utf16() ? unit.size() < 2 : unit.size() != 1) return Element::kRun;
    const unsigned code = units_.in_utf16() ? units_.utf16_unit(unit.data()) : unit[0];
    if (code == wildcards_.percent) return Element::kPercent;
    return code == wildcards_.underscore ? Element::kUnderscore : Element::kRun;
  }
  bool is_special(ByteSpan unit) const {
    return wildcard_kind(unit) != Element::kRun || is_escape(unit);
  }
  bool ends_in_escaping(ByteSpan pattern) const;

  const Units& units_;
  ByteSpan escape_;
  Wildcards wildcards_;
};

}  // namespace tessel::sql
