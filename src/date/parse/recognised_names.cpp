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
};
static_assert(sizeof(Verdict) == sizeof(WrittenNames::Note));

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
  bool sorts_like_start_of(ByteSpan name, ByteSpan spelling) const;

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

  Verdict verdict = {Verdict::kEverywhere, static_cast<uint8_t>(found.index.value_or(-1) + 1)};
  for (int other = 0; other < group_.size; ++other) {
    const Verdict::Range range = range_beside(name(other), spelling, alphabet_);
    if (range == Verdict::kEverywhere && sorts_like_start_of(name(other), spelling)) return doubt;
    verdict.holds = std::min(verdict.holds, range);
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

// A sort may take letters with different accents for the same. Then a text that begins with the
// spelling may go on as the longer name does.
bool Group::sorts_like_start_of(ByteSpan name, ByteSpan spelling) const {
  return alphabet_.charset().is_single_byte() && name.size() > spelling.size() &&
         locale::is_word_by_sort(spelling.data(), name.data(), spelling.size(), alphabet_.handle(),
                                 alphabet_.glo());
}

// Whether the verdict on the spelling of that length holds in the text, which begins with it.
bool Group::holds(Verdict verdict, const TextInput& input, size_t length) const {
  if (verdict.holds != Verdict::kBeforeBreak) return verdict.holds == Verdict::kEverywhere;
  TextInput next = input;
  next.advance(length);
  return !next.at_alphanumeric();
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
