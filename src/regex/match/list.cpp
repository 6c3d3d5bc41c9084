// The test of a list against one unit of the subject, and the tables that spare most such tests.
#include <tesselcore/text_case.h>

#include "collation/element_length.h"
#include "collation/identity.h"
#include "locale/collation_id.h"
#include "locale/format/sort.h"
#include "regex/folded_order.h"
#include "regex/match/comparer.h"
#include "text/reader.h"

namespace tessel::regex {
namespace {

// The bytes that are members of a list, and the lead bytes of its longer members.
class MemberBytes {
 public:
  // In a single-byte set no byte counts as the start of a longer character, so store() goes by the
  // kMember mark alone.
  explicit MemberBytes(const Charset& charset)
      : classes_(charset.tables().class_table()),
        lead_bits_(charset.is_single_byte() ? 0 : LX_CLASS_TRAIL_BYTES) {}

  // A class may have members among the longer characters behind any lead byte, so all bytes get
  // kLead; store() ignores that mark on bytes that are characters themselves. admit() has to give
  // 0 or 1 here, as 1 is kMember.
  void add_class(ClassMasks masks) {
    for (size_t byte = 0; byte < 256; ++byte) marks_[byte] |= kLead | masks.admit(classes_[byte]);
  }

  void add_range(const BinaryRange& range) {
    if (const auto bytes = range.single_bytes()) mark(*bytes, kMember);
    if (const auto bytes = range.lead_bytes()) mark(*bytes, kLead);
  }

  // Written without branches, so that it is done 16 bytes at a time.
  void store(bool negated, Verdicts& verdicts) const {
    const uint8_t member_bit = negated ? kMember : 0;
    const auto unmarked_lead =
        static_cast<uint8_t>(negated ? Verdict::kOneCharacter : Verdict::kMiss);
    uint8_t result[256];
    for (size_t byte = 0; byte < 256; ++byte) {
      const uint8_t as_lead =
          (marks_[byte] & kLead) != 0 ? static_cast<uint8_t>(Verdict::kDepends) : unmarked_lead;
      // Negation flips the member bit, and the result is a verdict as it stands. In a negated list
      // with `a`, that byte gives 1 ^ 1 = 0, kMiss, while `b` gives 0 ^ 1 = 1, kOneUnit.
      const uint8_t alone = (marks_[byte] & kMember) ^ member_bit;
      result[byte] = (classes_[byte] & lead_bits_) != 0 ? as_lead : alone;
    }
    static_assert(Verdict{0} == Verdict::kMiss && Verdict{kMember} == Verdict::kOneUnit);
    std::memcpy(verdicts.data(), result, sizeof result);
  }

 private:
  static constexpr uint8_t kMember = 1;  // if the byte is a character
  static constexpr uint8_t kLead = 2;    // if it begins longer ones

  void mark(BinaryRange::Bytes bytes, uint8_t bit) {
    // The index is wider than a byte, so a range that ends at 255 still ends the loop.
    for (size_t byte = bytes.first; byte <= bytes.last; ++byte) marks_[byte] |= bit;
  }

  const uint16_t* const classes_;
  const uint16_t lead_bits_;
  uint8_t marks_[256] = {};
};

}  // namespace

Advance Comparer::match_list(ByteSpan entries, bool negated, ByteSpan subject, bool shifted) {
  if (const ByteSpan run = switched_run_at(subject); !run.empty()) {
    return negated ? Advance{run.size()} : Advance{};  // the members are single bytes
  }
  const Unit unit = unit_at(subject, shifted);
  // At the end of the subject a negated list misses as well, since there is no unit for it to
  // take.
  if (unit.text.empty()) return {};
  for (const ListEntry& entry : ListEntries(entries)) {
    const Advance advance = match_entry(entry, unit, subject, shifted);
    // The first entry that does not miss decides. A result that is no miss but converts to false
    // is passed on unchanged, even from a negated list.
    if (advance.length != Advance::kMiss) return negated && advance ? Advance{} : advance;
  }
  return negated ? unit.past : Advance{};
}

Comparer::Unit Comparer::unit_at(ByteSpan subject, bool shifted) const {
  if (charset_.is_shift_sensitive()) {
    text::AnyReader reader(charset_.encoding(shifted), subject);
    // Has to be read before next(): afterwards the reader's state is that of the place behind the
    // character, which goes into `past`.
    const bool double_byte = reader.shifted();
    const ByteSpan character = reader.next();
    return {character, character, double_byte, {reader.offset(), reader.shifted()}};
  }
  const ByteSpan character = subject.first(encoding_.width(subject));
  // Where elements can be contractions, the unit may be longer than its first character. If the
  // sort reads `ch` as one element, the unit at the start of `chat` is 2 bytes long and its first
  // character is `c`.
  const size_t length = may_contract_
                            ? collation::length_of_element(charset_, handle_, sort_, subject, glo_)
                            : character.size();
  return {subject.first(length), character, false, {length}};
}

Advance Comparer::match_entry(const ListEntry& entry, const Unit& unit, ByteSpan subject,
                              bool shifted) {
  const auto unit_if = [&](bool matches) { return matches ? unit.past : Advance{}; };
  if (entry.is_class()) {
    // The class is that of the first character, but a match takes the whole unit, contraction
    // included.
    return unit_if(ClassMasks::of(entry.kind).admit(charset_.class_of(unit.first_character)));
  }
  if (entry.is_range()) return unit_if(is_in_range(entry, unit));
  const bool is_equivalence = entry.kind == LXREG_ENTRY_EQUIVALENCE;
  if (!is_equivalence && entry.kind != LXREG_ENTRY_CHARACTER) return {Advance::kBadProgram};

  // This and the two folding cases compare with the rest of the subject instead of the unit, so
  // how far they advance is their own result and not `unit.past`.
  if (charset_.is_shift_sensitive()) return match_text(entry.first(), false, subject, shifted);
  if (is_equivalence) return fold_and_match(entry.first(), subject, base_letters());
  if (folder_) return fold_and_match(entry.first(), subject, *folder_);
  // Equal bytes settle it without asking the sort, which has a say only where the comparison is
  // not exact.
  return unit_if(same_bytes(entry.first(), unit.text) ||
                 (!exact_ && order(entry.first(), false, unit.text, false, plain_) == 0));
}

// Made on the first call and kept. Loading its data, and any shortfall that this reports, thus
// happens during matching or judging.
const Folder& Comparer::base_letters() {
  if (!base_letters_) {
    base_letters_.emplace(LX_CASE_BASE_LETTERS, charset_, handle_, collation_, glo_);
  }
  return *base_letters_;
}

// When case is ignored, this tries the unit as it stands, then its lower and upper case, and last
// the folded order. One success is enough, and the first two steps compare at full strength.
bool Comparer::is_in_range(const ListEntry& range, const Unit& unit) {
  if (!ignores_case_) return is_between(range, unit.text, unit.shifted, plain_);

  if (is_between(range, unit.text, unit.shifted, full_strength_)) return true;
  // Changing case works on one character, so a contraction goes straight on to the tests below.
  if (unit.text.size() == unit.first_character.size()) {
    for (const auto to : {text::LetterCase::kLower, text::LetterCase::kUpper}) {
      const Character other = charset_.change_case(to, unit.text);
      if (is_between(range, other, other.size() > 1, full_strength_)) return true;
    }
  }
  // Folding ends of different case would turn the range inside out.
  const auto is_upper = [&](ByteSpan end) {
    return (charset_.class_of(text::AnyReader(encoding_, end).peek()) & LX_CLASS_UPPER) != 0;
  };
  // In ASCII, the ends of `Z` to `a` are 0x5A and 0x61, but folded they would be 0x7A and 0x61,
  // and the range would be empty. Such a range has had its chance with the unit and its two cases
  // above.
  if (is_upper(range.first()) != is_upper(range.second())) return false;
  if (is_linguistic() || charset_.is_shift_sensitive()) {
    return is_between(range, unit.text, unit.shifted, plain_);
  }
  const bool ignores_accents = (collation_ & LX_COLL_STRENGTH_MASK) == LX_COLL_ACCENT_INSENSITIVE;
  const Folder* folder = ignores_accents ? &base_letters() : nullptr;
  return are_in_folded_order(charset_, folder, range.first(), unit.text) &&
         are_in_folded_order(charset_, folder, unit.text, range.second());
}

bool Comparer::is_between(const ListEntry& range, ByteSpan text, bool shifted, Rule rule) const {
  // Ranks of bytes may stand in for order() only if the rule asks for raw text, the sort is not
  // linguistic and the collation leaves no difference out.
  const bool binary = rule.flags == LX_TEXT_RAW && !is_linguistic() &&
                      (exact_ || rule.collation == full_strength_.collation);
  if (binary && !charset_.is_shift_sensitive()) {
    return BinaryRange(charset_, range.first(), range.second())
        .contains(binary_rank(charset_, text));
  }
  const ByteSpan low = range.first();
  const ByteSpan high = range.second();
  if (binary && low.size() == 1 && high.size() == 1) {  // a double-byte character comes after both
    return text.size() == 1 && low[0] <= text[0] && text[0] <= high[0];
  }
  const sb4 from_low = order(range.first(), false, text, shifted, rule);
  // order() is negative when the end comes before the text. A text equal to the low end is in the
  // range whatever the high end is; otherwise the high end must not come before it.
  return from_low == 0 || (from_low < 0 && order(range.second(), false, text, shifted, rule) >= 0);
}

void Comparer::tabulate_any(bool even_line_feed, Verdicts& verdicts) const {
  if (charset_.in_units() || charset_.is_shift_sensitive()) {
    verdicts.fill(Verdict::kOneUnit);
    verdicts[with_places([](auto places) { return places.of({}); })] = Verdict::kDepends;
  } else {
    // With no members marked, the negated table has kOneUnit for bytes that are characters and
    // kOneCharacter for bytes that begin longer ones.
    MemberBytes(charset_).store(/*negated=*/true, verdicts);
  }
  if (!even_line_feed && !charset_.is_shift_sensitive()) verdicts[line_feed()] = Verdict::kMiss;
}

// Fills the table from the entries alone, without matching anything. Where bytes can't tell who is
// a member, the whole table becomes kNotYetKnown, which is what judge_places() looks for; it
// leaves other verdicts on single characters as they are.
void Comparer::tabulate_list(ByteSpan entries, bool negated, Verdicts& verdicts) const {
  if (!exact_ || charset_.in_units()) return verdicts.fill(Verdict::kNotYetKnown);
  MemberBytes members(charset_);
  for (const ListEntry& entry : ListEntries(entries)) {
    if (entry.is_class()) {
      members.add_class(ClassMasks::of(entry.kind));
      continue;
    }
    // One entry of another sort spoils the table for all, as a byte not marked so far might still
    // match through it.
    if (!entry.is_simple_range(encoding_)) return verdicts.fill(Verdict::kNotYetKnown);
    members.add_range({charset_, entry.first(), entry.last()});
  }
  members.store(negated, verdicts);
}

// Calls `visit` with each place that one character has to itself, and the character.
template <typename Visit>
void Comparer::for_each_place(Visit visit) const {
  const size_t width = charset_.nul_width();
  const bool is_big = charset_.kind() == text::EncodingKind::kBigUtf16;
  const bool shifts = charset_.is_shift_sensitive();
  // With two-byte units only the places below 0x80 belong to one character. Place 0x41 then stands
  // for the bytes 00 41 in big-endian order and 41 00 in little-endian order.
  const unsigned end = width != 1 ? 0x80 : shifts ? ShiftPlaces::kShared : 0x100;
  for (unsigned place = shifts ? ShiftPlaces::kDoubles : 0; place < end; ++place) {
    uint8_t bytes[2] = {};
    bytes[is_big ? 1 : 0] = place;
    const ByteSpan character(bytes, width);
    // Bytes that begin wider characters, and shift bytes, are not visited, so their places keep
    // whatever verdict the caller gave them before.
    const bool is_character =
        encoding_.width(character) == width && !charset_.shift_bytes().contains(place);
    if (is_character) visit(place, character);
  }
}

void Comparer::judge_places(ByteSpan entries, bool negated, Groups groups, Verdicts& verdicts) {
  for_each_place([&](uint8_t place, ByteSpan character) {
    Verdict& verdict = verdicts[place];
    if (verdict != Verdict::kNotYetKnown) return;
    // What follows such a character may make it part of a contraction, so judging it alone proves
    // nothing. The place can be a miss only if the contractions miss too.
    if (!may_go_on(character)) {
      verdict = judge_list(entries, negated, character);
    } else {
      const bool misses = misses_elements(entries, negated, character);
      verdict = misses ? Verdict::kMiss : Verdict::kDepends;
    }
  });
  // Places from 0x80 on stand for characters outside ASCII here, and none of those can be a
  // member. This settles them without judging their groups.
  if (exact_ && charset_.in_units() && has_only_ascii(entries)) {
    std::fill(verdicts.begin() + 0x80, verdicts.end(),
              negated ? Verdict::kOneCharacter : Verdict::kMiss);
  }
  if (has_own_double_bytes()) judge_double_bytes(entries, negated, verdicts);
  // A sort in code may tell malformed characters apart.
  if (is_coded_) return;
  // Takes the set bits from the lowest up, clearing one in each round. A value of binary 1100 has
  // groups 2 and 3 judged, which are the characters 0x80 to 0xBF and 0xC0 to 0xFF.
  for (; groups != 0; groups &= groups - 1) {
    const unsigned group = std::countr_zero(groups);
    Verdict& verdict =
        verdicts[group + with_places([](auto places) { return places.kFirstGroup; })];
    if (verdict >= Verdict::kDepends) verdict = judge_group(entries, negated, group);
  }
}

// What all characters of a group have in common. In UTF-8 there are also malformed ones that begin
// like them: a sort reads them all alike, but without one their bytes have a place in a range.
Verdict Comparer::judge_group(ByteSpan entries, bool negated, unsigned group) {
  // Runs the list against all 64 characters of the group, and gives up at the first that differs,
  // is lacking in the set or may begin a contraction. After the loop `common` therefore has a
  // value.
  std::optional<Verdict> common;
  for (unsigned value = 64 * group; value < 64 * (group + 1); ++value) {
    const Character character = charset_.from_unicode(value);
    if (character.empty() || may_go_on(character)) return Verdict::kDepends;
    const Verdict verdict = judge_list(entries, negated, character);
    if (common && *common != verdict) return Verdict::kDepends;
    common = verdict;
  }
  // One malformed sample is enough if a sort reads them alike; otherwise all 256 second bytes are
  // tried. Those that make a sound character just confirm the verdict.
  const unsigned trail_bytes = charset_.in_units() ? 0 : is_linguistic() ? 1 : 0x100;
  for (unsigned trail = 0; trail < trail_bytes; ++trail) {
    const uint8_t bytes[] = {static_cast<uint8_t>(BytePlaces::kFirstGroup + group),
                             static_cast<uint8_t>(trail)};
    if (judge_list(entries, negated, bytes) == *common) continue;
    // If the sound characters match but a malformed one does not, the verdict still holds for
    // sound text, which kOneIfSound records. Other disagreements have to be tested in place.
    return *common == Verdict::kOneCharacter ? Verdict::kOneIfSound : Verdict::kDepends;
  }
  return *common;
}

// Whether a list has neither this character nor a contraction that begins with it.
bool Comparer::misses_elements(ByteSpan entries, bool negated, ByteSpan first_character) {
  const std::span contractions = collation::contractions_of(sort_);
  // Without rows there is nothing to go through, so a miss can't be proved and the caller settles
  // for kDepends.
  if (contractions.empty()) return false;
  const auto is_missed = [&](ByteSpan element) {
    return judge_list(entries, negated, element) == Verdict::kMiss;
  };
  return is_missed(first_character) &&
         std::ranges::all_of(contractions, [&](const lxcontraction& row) {
           // Rows that begin with another character have no bearing on this one. With a row for
           // `ch`, the character `c` is missed only if the list takes neither `c` nor `ch`.
           if (row.code != charset_.to_unicode(first_character)) return true;
           const Character next = charset_.from_unicode(row.next_code);
           uint8_t element[2 * LX_MAX_CHARACTER_BYTES];
           copy_bytes(element, first_character);
           copy_bytes(element + first_character.size(), next);
           return is_missed({element, first_character.size() + next.size()});
         });
}

// Whether there are double-byte characters, in the order of their bytes after all others.
bool Comparer::has_own_double_bytes() const {
  return charset_.is_shift_sensitive() && !is_linguistic() && !ignores_case_ &&
         plain_.collation == full_strength_.collation;
}

// By their first bytes.
void Comparer::judge_double_bytes(ByteSpan entries, bool negated, Verdicts& verdicts) const {
  // One bit for each place of double-byte characters, so kDoubles must not exceed 64. Lead bytes
  // that are equal modulo kDoubles share a place, which then stays possible if either of them is.
  uint64_t possible = 0;
  for (const ListEntry& entry : ListEntries(entries)) {
    if (entry.is_class()) return;
    const ByteSpan low = text::AnyReader(encoding_, entry.first()).next();
    const ByteSpan high = text::AnyReader(encoding_, entry.last()).next();
    if (low.size() == 1 && high.size() == 1) continue;
    // A range from a single-byte to a double-byte character leaves the table as it was, like a
    // class above. Verdicts are changed only once all entries have been understood.
    if (low.size() < 2 || high.size() < 2) return;
    for (unsigned lead = low[0]; lead <= high[0]; ++lead) {
      possible |= uint64_t{1} << lead % ShiftPlaces::kDoubles;
    }
  }
  const Verdict of_others = negated ? Verdict::kOneUnit : Verdict::kMiss;
  for (size_t place = 0; place < ShiftPlaces::kDoubles; ++place) {
    if ((possible >> place & 1) == 0) verdicts[place] = of_others;
  }
}

bool Comparer::takes_one_element(ByteSpan entries) const {
  if (!charset_.is_shift_sensitive()) return true;
  for (const ListEntry& entry : ListEntries(entries)) {
    // In these sets match_text() compares an entry as a whole, so one of several characters would
    // make the list take more than one.
    if (!entry.is_class() && text::measure(encoding_, entry.first()).characters != 1) return false;
  }
  return true;
}

bool Comparer::has_only_ascii(ByteSpan entries) const {
  for (const ListEntry& entry : ListEntries(entries)) {
    if (entry.is_class() || !entry.is_simple_range(encoding_)) return false;
    // Looking at the upper end is enough, since the rest of a simple range lies below it.
    if (text::ascii_of(charset_, entry.last()) == kNotAscii) return false;
  }
  return true;
}

Groups groups_in(const text::AnyEncoding& encoding, ByteSpan text) {
  // Other encodings have no groups, and 0 makes judge_places() skip that step.
  if (encoding.kind() != text::EncodingKind::kUtf8 && !text::is_in_units(encoding.kind())) return 0;
  return with_places(encoding, [&](auto places) {
    constexpr Groups kAscii = 3;
    Groups groups = 0;
    for (size_t at = 0; at + places.unit() <= text.size(); at += places.unit()) {
      const unsigned group = places.of(text.subspan(at)) - places.kFirstGroup;
      // The subtraction wraps to a huge number for places before the first group, so this test
      // drops them along with places past the last one.
      if (group < 32) groups |= Groups{1} << group;
    }
    // Groups 0 and 1 would be the characters 0 to 127, which have places of their own.
    return groups & ~kAscii;
  });
}

void Comparer::judge_literal(ByteSpan literal, Verdicts& verdicts) {
  // One character can rule a literal out but not confirm it, so this function leaves nothing but
  // kDepends and kMiss. Returning early is harmless: the table then spares no tests.
  verdicts.fill(Verdict::kDepends);
  text::AnyReader reader(encoding_, literal);
  const ByteSpan opener = reader.next();
  const ByteSpan first = reader.passed();  // with shift bytes
  const bool shifts = charset_.is_shift_sensitive();
  // Of the subject, a literal is compared with as many bytes or, with shift bytes, characters.
  const bool takes_one = shifts ? reader.at_end() : literal.size() == charset_.nul_width();
  const bool is_sorted = is_linguistic() || locale::is_insensitive(plain_.collation);
  if (first.empty() || (shifts && is_sorted && !takes_one)) return;
  if (has_own_double_bytes()) {
    std::fill_n(verdicts.begin(), ShiftPlaces::kDoubles, Verdict::kMiss);
    // A double-byte character can match only if its lead byte shares the place of the literal's
    // first one.
    if (opener.size() > 1) verdicts[opener[0] % ShiftPlaces::kDoubles] = Verdict::kDepends;
  }
  // Has to come before the loop, so that places it does not visit, such as those of lead bytes,
  // are misses too.
  if (takes_one && !folder_ && is_in_plain_bytes(charset_.kind())) verdicts.fill(Verdict::kMiss);
  for_each_place([&](uint8_t place, ByteSpan character) {
    bool may_match = false;
    if (folder_) {
      Folder::Buffer buffer;
      may_match = match_letters(literal, false, folder_->fold(character, buffer)).has_value();
    } else if (shifts || takes_one) {
      may_match = static_cast<bool>(match_text(first, false, character, false));
    } else {
      may_match = collation::may_begin_equals(charset_, sort_, first, character);
    }
    verdicts[place] = may_match ? Verdict::kDepends : Verdict::kMiss;
  });
}

// Rules out the characters that can't be the later part of a contraction. What is not ruled out
// stays kDepends.
void Comparer::judge_seconds(Verdicts& verdicts) const {
  verdicts.fill(Verdict::kDepends);
  for_each_place([&](uint8_t place, ByteSpan character) {
    if (!collation::may_follow(charset_, sort_, character)) verdicts[place] = Verdict::kMiss;
  });
  if (charset_.kind() != text::EncodingKind::kUtf8 || !has_short_elements_) return;
  // Characters of several bytes are not visited above. As the contractions are listed here, all
  // their places become misses first, and then those where some second character begins are opened
  // again.
  std::fill(verdicts.begin() + BytePlaces::kFirstGroup, verdicts.end(), Verdict::kMiss);
  for (const lxcontraction& row : collation::contractions_of(sort_)) {
    verdicts[BytePlaces::of(charset_.from_unicode(row.next_code))] = Verdict::kDepends;
  }
}

bool Comparer::may_go_on(ByteSpan character) const {
  return may_contract_ && collation::may_go_on(charset_, sort_, character);
}

bool Comparer::is_unit(ByteSpan character, ByteSpan subject) const {
  // The length of the element is worked out only if the character could begin a longer one.
  return !may_go_on(character) || unit_at(subject, false).text.size() == character.size();
}

Verdict Comparer::judge_list(ByteSpan entries, bool negated, ByteSpan characters) {
  // Cleared first, or a value left by an earlier match would turn this verdict into kDepends.
  ran_out_of_subject_ = false;
  const bool shifted = charset_.is_shift_sensitive() && characters.size() > 1;
  const size_t length = match_list(entries, negated, characters, shifted).length;
  if (ran_out_of_subject_) return Verdict::kDepends;
  if (length == Advance::kMiss) return Verdict::kMiss;
  // In UTF-8, `a` takes 1 byte, the width of a unit, and gives kOneUnit; a letter of 2 bytes gives
  // kOneCharacter. If `ch` is taken as one element, the length is 2 but the first character has 1
  // byte, so the next test gives kTwoCharacters.
  if (length == (shifted ? characters.size() : encoding_.width(characters))) {
    return length == charset_.nul_width() ? Verdict::kOneUnit : Verdict::kOneCharacter;
  }
  return length == characters.size() ? Verdict::kTwoCharacters : Verdict::kDepends;
}

}  // namespace tessel::regex
