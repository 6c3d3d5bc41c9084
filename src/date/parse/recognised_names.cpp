#include "date/parse/recognised_names.h"

#include <algorithm>

#include "date/parse/element_reader.h"
#include "locale/loader/shortage.h"
#include "text/reader.h"
#include "text/switched_runs.h"

namespace tessel::date {
namespace {

size_t count_letters(ByteSpan text, const Alphabet& alphabet) {
  const uint16_t* classes = alphabet.charset().tables().class_table();
  return std::ranges::count_if(
      text, [classes](uint8_t byte) { return (classes[byte] & LX_CLASS_LETTER) != 0; });
}

// Whether `longer` begins with `text` and goes on, in small letters or in capitals.
bool extends(ByteSpan longer, ByteSpan text, const Alphabet& alphabet) {
  const text::Charset& charset = alphabet.charset();
  text::Reader whole(charset.encoding(), longer);
  text::Reader part(charset.encoding(), text);
  for (;;) {
    const ByteSpan a = whole.next();
    const ByteSpan b = part.next();
    if (a.empty() || b.empty()) return !a.empty();
    const auto is_same_in = [&](text::LetterCase letters) {
      return code_of(charset.change_case(letters, a)) == code_of(charset.change_case(letters, b));
    };
    if (!is_same_in(text::LetterCase::kLower) && !is_same_in(text::LetterCase::kUpper))
      return false;
  }
}

// Whether the group's search reads all of the spelling as the name, whatever room comes after it.
bool is_read_as(NameGroup group, int index, ByteSpan spelling, const Alphabet& alphabet) {
  constexpr size_t kMostBytes = 100;  // of a name
  uint8_t text[2 * kMostBytes];
  if (spelling.size() > kMostBytes) return false;
  std::ranges::fill(text, alphabet.native(' '));
  copy_bytes(text, spelling);
  for (const size_t length : {spelling.size(), sizeof text}) {
    TextInput input(alphabet, {text, length});
    if (ElementReader(input, nullptr).search_item(group.first, group.size) != index) return false;
    if (input.rest().size() != length - spelling.size()) return false;
  }
  return true;
}

}  // namespace

// The search finds the longest name that matches. It does not look beyond a name's length, so what
// it finds in the spelling it finds in every text that begins with it, unless a longer name matches
// there.
RecognisedNames::Spelling RecognisedNames::examine(NameGroup group, int index, ByteSpan spelling,
                                                   const Alphabet& alphabet) const {
  const ByteSpan own_name = names_->spelling(index, 0);
  if (spelling.empty() || own_name.size() > spelling.size()) return {};
  const size_t letters = count_letters(spelling, alphabet);
  size_t letters_for_other = kNoOther;
  size_t reach = 0;
  for (int other = 0; other < group.size; ++other) {
    const ByteSpan name = names_->spelling(other, 0);
    if (extends(name, spelling, alphabet)) return {};
    // A sort may ignore all else, but as many letters there must be.
    const bool is_longer = name.size() > spelling.size();
    if (!alphabet.charset().is_single_byte() || !is_longer) continue;
    const size_t its_letters = count_letters(name, alphabet);
    if (its_letters < letters) continue;
    letters_for_other = std::min(letters_for_other, its_letters - letters);
    reach = std::max(reach, name.size() - spelling.size());
  }
  if (letters_for_other == 0 || !is_read_as(group, index, spelling, alphabet)) return {};
  return {spelling[0], static_cast<uint8_t>(letters_for_other), static_cast<uint8_t>(reach)};
}

const RecognisedNames* RecognisedNames::make(NameGroup group, const Alphabet& alphabet) {
  lxglo& glo = alphabet.glo();
  const WrittenNames* written = WrittenNames::of(group, alphabet.handle(), glo);
  if (written == nullptr || !locale::keeps_more(glo)) return nullptr;
  RecognisedNames names(*written, group.size);
  const locale::ShortageWatch watch;
  const bool has_runs = text::SwitchedRuns(alphabet.charset()).occur();
  for (int index = 0; index < group.size && !has_runs; ++index) {
    for (int i = 0; i < WrittenNames::kSpellings; ++i) {
      names.spellings_[index][i] =
          names.examine(group, index, written->spelling(index, i), alphabet);
    }
  }
  if (watch.status() != LX_STATUS_OK) return nullptr;
  return static_cast<const RecognisedNames*>(
      locale::keep(glo, kept_key(locale::KeptKind::kRecognisedNames, group, alphabet.handle()),
                   byte_span(&names, sizeof names)));
}

std::optional<RecognisedNames::Match> RecognisedNames::find(ByteSpan text,
                                                            const Alphabet& alphabet) const {
  for (int index = 0; index < size_ && !text.empty(); ++index) {
    for (int i = 0; i < WrittenNames::kSpellings; ++i) {
      const Spelling& known = spellings_[index][i];
      if (known.first_byte != text[0] || known.letters_for_other == 0) continue;
      const ByteSpan spelling = names_->spelling(index, i);
      if (!same_bytes(text::prefix(text, spelling.size()), spelling)) continue;
      const ByteSpan next = text::prefix(text.subspan(spelling.size()), known.reach);
      if (count_letters(next, alphabet) >= known.letters_for_other) return std::nullopt;
      return Match{index, spelling.size()};
    }
  }
  return std::nullopt;
}

}  // namespace tessel::date
