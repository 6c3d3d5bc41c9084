// Compares the texts of a program with the subject, under the case options and the collation.
//
// Each test is given the subject from the matcher's position on, with the shift state there, and
// tells how far it matched: under folding or a linguistic sort that need not be the text's length.
#pragma once

#include <array>

#include "base/utf8.h"
#include "regex/match/folder.h"
#include "regex/program.h"
#include "text/switched_runs.h"

namespace tessel::regex {

// How far a test moves the matcher, over the shift bytes around its characters too.
struct Advance {
  static constexpr size_t kMiss = SIZE_MAX;
  static constexpr size_t kBadProgram = SIZE_MAX - 1;

  size_t length = kMiss;
  bool shifted = false;

  explicit operator bool() const { return length < kBadProgram; }
};

// What is known about a test from how the subject begins.
enum class Verdict : uint8_t {
  kMiss,
  kOneUnit,       // the byte, or in UTF-16 the unit, is a character, which matches
  kOneCharacter,  // every character that begins so matches
  kOneIfSound,    // in UTF-8, every well-formed one does
  kDepends,
  kNotYetKnown,
  kTwoCharacters  // both together match; no table says so
};

// What kOneIfSound says of a text that begins so.
inline Verdict settle(Verdict verdict, ByteSpan text) {
  if (verdict != Verdict::kOneIfSound) return verdict;
  const bool is_sound = text.size() > 1 && utf8::is_continuation(text[1]);
  return is_sound ? Verdict::kOneCharacter : Verdict::kDepends;
}

// By how a text begins, which one of the types below turns into a place.
using Verdicts = std::array<Verdict, 256>;

// Of 64 Unicode characters from a multiple of 64 on, as bits from U+0000 to U+07FF. Such a group
// shares a place.
using Groups = uint32_t;

// The first byte. In UTF-8 it tells a character's group.
struct BytePlaces {
  static constexpr uint8_t kFirstGroup = 0xC0;
  static constexpr size_t unit(bool = false) { return 1; }
  static uint8_t of(ByteSpan text, bool = false) { return text[0]; }
};

// ASCII characters have a place each, and the groups up to U+1FFF; all others share one.
template <typename Utf16>
struct Utf16Places {
  static constexpr uint8_t kShared = 0x80;
  static constexpr uint8_t kFirstGroup = kShared;
  static constexpr size_t unit(bool = false) { return 2; }
  static uint8_t of(ByteSpan text, bool = false) {
    if (text.size() < unit()) return kShared;
    const unsigned unit = Utf16::unit_at(text.data());
    if (unit < 0x80) return unit;
    return unit < 0x2000 ? kShared | unit >> 6 : kShared;
  }
};

// The byte of a character in single-byte mode, and in the other one the low bits of its first. What
// shift bytes surround, and is passed with them, shares a place with the control characters.
struct ShiftPlaces {
  static constexpr uint8_t kFirstGroup = 0;
  static constexpr uint8_t kDoubles = 0x40;  // as many places, from 0
  static constexpr uint8_t kShared = 0xFF;
  size_t unit(bool shifted = false) const { return shifted ? shifts.width : 1; }
  uint8_t of(ByteSpan text, bool shifted = false) const {
    const size_t width = unit(shifted);
    const bool is_alone =
        text.size() > width && !shifts.contains(text[0]) && !shifts.contains(text[width]);
    if (!is_alone) return kShared;
    if (shifted) return text[0] % kDoubles;
    return text[0] < kDoubles ? kShared : text[0];
  }

  text::ShiftBytes shifts;
};

// Calls `use` with the right one of these types.
template <typename Use>
[[gnu::always_inline]] inline auto with_places(const text::AnyEncoding& encoding, Use use) {
  switch (encoding.kind()) {
    case text::EncodingKind::kBigUtf16: return use(Utf16Places<text::BigUtf16Encoding>());
    case text::EncodingKind::kLittleUtf16: return use(Utf16Places<text::LittleUtf16Encoding>());
    case text::EncodingKind::kShift: return use(ShiftPlaces{encoding.shift_bytes()});
    default: return use(BytePlaces());
  }
}

// Those that occur in a text, in the sets where they have a place.
Groups groups_in(const text::AnyEncoding& encoding, ByteSpan text);

class Comparer {
 public:
  Comparer(ub4 options, const lxhnd& handle, lxcollid collation, lxglo& glo);
  Comparer(const Comparer&) = delete;
  Comparer& operator=(const Comparer&) = delete;

  const Charset& charset() const { return charset_; }
  const text::AnyEncoding& encoding() const { return encoding_; }
  lxcollid collation() const { return collation_; }
  lxglo& glo() const { return glo_; }

  // Only equal bytes are equal.
  bool is_exact() const { return exact_; }
  bool is_linguistic() const { return sort_ != nullptr; }
  // Whether no collation element has more than two characters.
  bool has_short_elements() const { return has_short_elements_; }
  // Whether a character's shift bytes matter: a sort in code compares them too.
  bool compares_shift_bytes() const { return is_coded_ && charset_.is_shift_sensitive(); }
  // Whether there can be Verdicts.
  bool can_tabulate() const { return !has_switched_runs(); }
  template <typename Use>
  [[gnu::always_inline]] auto with_places(Use use) const {
    return regex::with_places(encoding_, use);
  }
  // Whether some characters are runs that escape sequences switch. No match may divide one.
  bool has_switched_runs() const { return switched_runs_.occur(); }
  // What folds the literals; null when they are compared as they are.
  const Folder* folder() const { return folder_ ? &*folder_ : nullptr; }

  // The length of the first character, in a set without shift bytes.
  size_t width(ByteSpan subject) const {
    const size_t run = switched_run_at(subject).size();
    return run != 0 ? run : encoding_.width(subject);
  }

  size_t line_feed_length(ByteSpan subject, bool shifted) const {
    if (shifted || subject.empty()) return 0;
    return regex::line_feed_length(charset_.kind(), subject, line_feed());
  }
  uint8_t line_feed() const {
    if (!line_feed_) line_feed_ = line_feed_of(charset_);
    return *line_feed_;
  }

  // A literal, which folder() has folded if there is one. Then `exact` says that it
  // equals_only_itself().
  Advance match_literal(ByteSpan literal, bool exact, ByteSpan subject, bool shifted);
  // A text that is never folded, such as a capture, and that begins in the mode `text_shifted`.
  Advance match_text(ByteSpan text, bool text_shifted, ByteSpan subject, bool shifted);
  Advance match_any(ByteSpan subject, bool shifted, bool even_line_feed) const;
  Advance match_list(ByteSpan entries, bool negated, ByteSpan subject, bool shifted);

  // Whether a list goes by one collation element. With shift bytes, a longer entry is compared with
  // as many characters.
  bool takes_one_element(ByteSpan entries) const;
  // These need can_tabulate(). The second may leave places as not yet known.
  void tabulate_any(bool even_line_feed, Verdicts& verdicts) const;
  void tabulate_list(ByteSpan entries, bool negated, Verdicts& verdicts) const;
  // These take longer. The first fills them, but for those that longer characters share: of these
  // only the `groups`. The second tells which characters a literal, folded if there is a folder(),
  // may begin with.
  void judge_places(ByteSpan entries, bool negated, Groups groups, Verdicts& verdicts);
  void judge_literal(ByteSpan literal, Verdicts& verdicts);
  // Which characters may be in a collation element that another begins.
  void judge_seconds(Verdicts& verdicts) const;

  // What a list says of one or two characters, whatever comes after them, where that can be told.
  Verdict judge_list(ByteSpan entries, bool negated, ByteSpan characters);
  // Whether a collation element may begin with this character and go on after it.
  bool may_go_on(ByteSpan character) const;
  // Whether a list is tested against just this character, with which the subject begins.
  bool is_unit(ByteSpan character, ByteSpan subject) const;
  // The bytes of a literal that each match has in a row, if any are certain. Shift bytes may divide
  // its characters.
  ByteSpan needed_bytes(ByteSpan literal) const;
  // Whether a literal, folded if there is a folder(), is equal to no other text.
  bool equals_only_itself(ByteSpan literal) const;
  // Whether besides that no other text is folded to it.
  bool matches_only_bytes(ByteSpan literal) const;

 private:
  // The options of one comparison.
  struct Rule {
    ub4 flags;
    lxcollid collation;
  };

  // What a list is tested against: a character, or the characters of a collation element.
  struct Unit {
    ByteSpan text;
    ByteSpan first_character;
    bool shifted;
    Advance past;
  };

  sb4 order(ByteSpan text, bool text_shifted, ByteSpan subject, bool shifted, Rule rule) const;
  std::optional<size_t> match_letters(ByteSpan folded, bool exact, ByteSpan letters) const;
  bool is_only_image_of_itself(ByteSpan folded) const;
  Advance match_folded(ByteSpan folded, bool exact, ByteSpan subject, const Folder& folder);
  Advance fold_and_match(ByteSpan text, ByteSpan subject, const Folder& folder);

  ByteSpan switched_run_at(ByteSpan subject) const {
    if (!has_switched_runs()) return {};
    return switched_runs_.at(text::AnyReader(encoding_, subject));
  }
  Unit unit_at(ByteSpan subject, bool shifted) const;
  Advance match_entry(const ListEntry& entry, const Unit& unit, ByteSpan subject, bool shifted);
  bool is_in_range(const ListEntry& range, const Unit& unit);
  bool is_between(const ListEntry& range, ByteSpan text, bool shifted, Rule rule) const;
  const Folder& base_letters();
  template <typename Visit>
  void for_each_place(Visit visit) const;
  Verdict judge_group(ByteSpan entries, bool negated, unsigned group);
  bool has_own_double_bytes() const;
  void judge_double_bytes(ByteSpan entries, bool negated, Verdicts& verdicts) const;
  bool has_only_ascii(ByteSpan entries) const;
  bool misses_elements(ByteSpan entries, bool negated, ByteSpan first_character);

  const Charset charset_;
  const text::AnyEncoding encoding_;
  const text::SwitchedRuns switched_runs_;
  mutable std::optional<uint8_t> line_feed_;  // looked up when first needed
  const lxhnd& handle_;
  lxglo& glo_;
  const lxcollid collation_;
  const lxsortobj* const sort_;
  const bool is_coded_;
  const bool may_contract_;  // a collation element may be several characters
  const bool has_short_elements_;
  Rule plain_;
  Rule full_strength_;
  bool ignores_case_;
  bool exact_;
  bool folds_only_case_ = false;
  std::optional<Folder> folder_;
  std::optional<Folder> base_letters_;  // made when first needed
  bool ran_out_of_subject_ = false;     // a folded comparison would have gone on
};

}  // namespace tessel::regex
