// A search finds the longest name that matches. It does not look beyond a name's length, so what it
// finds in a spelling it finds in every text that begins with it, unless a longer name matches
// there.
#include "date/parse/recognised_names.h"

#include <algorithm>
#include <bit>

#include "date/characters/written_names.h"
#include "date/parse/element_reader.h"
#include "locale/handle/item_text.h"
#include "locale/loader/shortage.h"
#include "text/reader.h"
#include "text/switched_runs.h"

namespace tessel::date {
namespace {

// What a search among a group's names finds in every text that begins with a spelling.
struct Verdict {
  enum Range : uint8_t {
    kNotExamined,
    kNowhere,      // it cannot be told
    kBeforeBreak,  // unless a letter or digit follows
    kEverywhere
  };
  Range holds;
  uint8_t name_number;  // from 1; 0: no name
  // A sort may ignore all but letters. So a longer name may match where at least so many are among
  // the next bytes.
  uint8_t letters_for_longer;
  uint8_t reach;
};
static_assert(sizeof(Verdict) == sizeof(WrittenNames::Note));

size_t count_letters(ByteSpan text, const Alphabet& alphabet) {
  const uint16_t* classes = alphabet.charset().tables().class_table();
  return std::ranges::count_if(
      text, [classes](uint8_t byte) { return (classes[byte] & LX_CLASS_LETTER) != 0; });
}

// How far a verdict on `spelling` holds beside `name`, which goes on where the spelling ends, be it
// in small letters or in capitals.
Verdict::Range range_beside(ByteSpan name, ByteSpan spelling, const Alphabet& alphabet) {
  const text::Charset& charset = alphabet.charset();
  text::Reader in_name(charset.encoding(), name);
  text::Reader in_spelling(charset.encoding(), spelling);
  for (;;) {
    const ByteSpan a = in_name.next();
    const ByteSpan b = in_spelling.next();
    if (a.empty()) return Verdict::kEverywhere;
    if (b.empty()) {
      const bool breaks = (charset.class_of(a) & LX_CLASS_ALPHANUMERIC) == 0;
      return breaks ? Verdict::kNowhere : Verdict::kBeforeBreak;
    }
    const auto is_same_in = [&](text::LetterCase letters) {
      return code_of(charset.change_case(letters, a)) == code_of(charset.change_case(letters, b));
    };
    if (!is_same_in(text::LetterCase::kLower) && !is_same_in(text::LetterCase::kUpper)) {
      return Verdict::kEverywhere;
    }
  }
}

class Group {
 public:
  Group(NameGroup group, const WrittenNames& names, const Alphabet& alphabet)
      : group_(group), names_(names), alphabet_(alphabet) {}

  // The `note` holds it once it has been reached.
  Verdict verdict_on(ByteSpan spelling, WrittenNames::Note& note) const;
  bool holds(Verdict verdict, const TextInput& input, size_t length) const;

 private:
  ByteSpan name(int index) const { return names_.spelling(index, 0); }
  RecognisedName search(ByteSpan text) const;
  Verdict examine(ByteSpan spelling) const;
  bool sorts_like_longer_name(ByteSpan text, size_t length) const;

  NameGroup group_;
  const WrittenNames& names_;
  const Alphabet& alphabet_;
};

RecognisedName Group::search(ByteSpan text) const {
  TextInput input(alphabet_, text);
  const std::optional<int> index =
      ElementReader(input, nullptr).search_item(group_.first, group_.size);
  return {index, text.size() - input.rest().size()};
}

Verdict Group::examine(ByteSpan spelling) const {
  const Verdict doubt = {Verdict::kNowhere};
  // With the shortest and the longest rest that can matter.
  uint8_t text[2 * WrittenNames::kMostBytes];
  std::ranges::fill(text, alphabet_.native(' '));
  copy_bytes(text, spelling);
  const RecognisedName found = search({text, spelling.size()});
  const RecognisedName with_rest = search(text);
  if (found.index != with_rest.index || found.length != with_rest.length) return doubt;
  const bool is_whole = found.length == spelling.size();
  if (found.index && (!is_whole || name(*found.index).size() > found.length)) return doubt;

  Verdict verdict = {Verdict::kEverywhere, static_cast<uint8_t>(found.index.value_or(-1) + 1),
                     UINT8_MAX};
  const size_t letters = count_letters(spelling, alphabet_);
  for (int other = 0; other < group_.size; ++other) {
    verdict.holds = std::min(verdict.holds, range_beside(name(other), spelling, alphabet_));
    const size_t its_letters = count_letters(name(other), alphabet_);
    if (name(other).size() <= spelling.size() || its_letters < letters) continue;
    verdict.letters_for_longer =
        std::min(verdict.letters_for_longer, static_cast<uint8_t>(its_letters - letters));
    verdict.reach =
        std::max(verdict.reach, static_cast<uint8_t>(name(other).size() - spelling.size()));
  }
  return verdict;
}

Verdict Group::verdict_on(ByteSpan spelling, WrittenNames::Note& note) const {
  const auto known = std::bit_cast<Verdict>(__atomic_load_n(&note, __ATOMIC_RELAXED));
  if (known.holds != Verdict::kNotExamined) return known;
  const locale::ShortageWatch watch;
  lxhnd bare;
  lxglo& glo = alphabet_.glo();
  const NamesOrigin origin(group_, alphabet_.handle());
  if (!locale::make_bare_handle(origin.objects, bare, glo)) return {Verdict::kNowhere};
  const Verdict verdict = Group(group_, names_, Alphabet(bare, glo)).examine(spelling);
  if (watch.status() != LX_STATUS_OK) return {Verdict::kNowhere};
  __atomic_store_n(&note, std::bit_cast<WrittenNames::Note>(verdict), __ATOMIC_RELAXED);
  return verdict;
}

bool Group::sorts_like_longer_name(ByteSpan text, size_t length) const {
  for (int other = 0; other < group_.size; ++other) {
    const size_t its_length = name(other).size();
    if (its_length <= length || its_length > text.size()) continue;
    if (count_letters(text.first(its_length), alphabet_) != count_letters(name(other), alphabet_))
      continue;
    if (locale::is_word_by_sort(text.data(), name(other).data(), its_length, alphabet_.handle(),
                                alphabet_.glo())) {
      return true;
    }
  }
  return false;
}

// Whether the verdict on the spelling of that length holds in the text, which begins with it.
bool Group::holds(Verdict verdict, const TextInput& input, size_t length) const {
  if (verdict.holds == Verdict::kNowhere) return false;
  if (verdict.holds == Verdict::kBeforeBreak) {
    TextInput next = input;
    next.advance(length);
    if (next.at_alphanumeric()) return false;
  }
  if (!alphabet_.charset().is_single_byte()) return true;
  const ByteSpan rest = text::prefix(input.rest().subspan(length), verdict.reach);
  return count_letters(rest, alphabet_) < verdict.letters_for_longer ||
         !sorts_like_longer_name(input.rest(), length);
}

}  // namespace

std::optional<RecognisedName> recognise_name(ub4 first, int count, const TextInput& input) {
  const Alphabet& alphabet = input.alphabet();
  const NameGroup searched = NameGroup::of(first);
  const bool has_modes =
      alphabet.charset().is_shift_sensitive() || text::SwitchedRuns(alphabet.charset()).occur();
  if (first != searched.first || count != searched.size || has_modes) return std::nullopt;
  const WrittenNames* names = WrittenNames::of(searched, alphabet.handle(), alphabet.glo());
  if (names == nullptr) return std::nullopt;
  const Group group(searched, *names, alphabet);

  // Months are looked for in either form, so most texts that have none in this one have the other.
  const ByteSpan text = input.rest();
  for (const NameGroup spelt : {searched, searched.in_other_form()}) {
    const WrittenNames* written = WrittenNames::of(spelt, alphabet.handle(), alphabet.glo());
    const int searched_form = spelt.first == searched.first ? 0 : 1;
    for (int index = 0; written != nullptr && index < spelt.size; ++index) {
      for (int i = 0; i < WrittenNames::kSpellings; ++i) {
        const ByteSpan spelling = written->spelling(index, i);
        const bool begins_text = !spelling.empty() && !text.empty() && spelling[0] == text[0] &&
                                 same_bytes(text::prefix(text, spelling.size()), spelling);
        if (!begins_text) continue;
        const Verdict verdict = group.verdict_on(spelling, written->note(index, i, searched_form));
        if (!group.holds(verdict, input, spelling.size())) continue;
        if (verdict.name_number == 0) return RecognisedName{};
        return RecognisedName{verdict.name_number - 1, spelling.size()};
      }
    }
    if (spelt.first == searched.in_other_form().first) break;
  }
  return std::nullopt;
}

}  // namespace tessel::date
