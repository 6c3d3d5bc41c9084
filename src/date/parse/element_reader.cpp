#include "date/parse/element_reader.h"

#include <tesselcore/calendar.h>
#include <tesselcore/collation.h>
#include <tesselcore/text_numeral.h>

#include <utility>

#include "date/context.h"
#include "date/parse/recognised_names.h"
#include "locale/handle/item_text.h"
#include "locale/handle/texts.h"
#include "text/item_text.h"
#include "text/switched_runs.h"

namespace tessel::date {
namespace {

// Whether two runs that escape sequences switch are the same text in capitals. Only a converter can
// tell their letters.
bool same_capitals(ByteSpan a, ByteSpan b, const Alphabet& alphabet) {
  if (a.size() != b.size() || same_bytes(a, b)) return a.size() == b.size();
  lxglo& glo = alphabet.glo();
  const lxdcs* plain_set = lxhci2h(LX_CHARSET_AL32UTF8, &glo);
  if (plain_set == nullptr) return false;
  const text::Charset plain(plain_set);
  uint8_t buffers[2][300];  // the longer of the two is a name of at most 100 bytes
  const auto convert = [&](ByteSpan run, MutableByteSpan buffer) {
    const lxdcs* set = alphabet.charset().object().object();
    return buffer.first(locale::convert_bytes(buffer, plain_set, run, set, glo));
  };
  text::AnyReader in_a(plain.encoding(), convert(a, buffers[0]));
  text::AnyReader in_b(plain.encoding(), convert(b, buffers[1]));
  const auto next_capital = [&](text::AnyReader& reader) {
    const ByteSpan character = reader.next();
    return character.empty() ? 0 : code_of(plain.change_case(text::LetterCase::kUpper, character));
  };
  for (;;) {
    const uint32_t capital = next_capital(in_a);
    if (capital != next_capital(in_b)) return false;
    if (capital == 0) return true;
  }
}

ByteSpan switched_run_at(const TextInput& input) {
  const text::Charset& charset = input.alphabet().charset();
  return text::SwitchedRuns(charset).at({charset.encoding(input.shifted()), input.rest()});
}

// Names have the apostrophe of ASCII, where texts may have a better one or a Hebrew geresh.
bool at_other_apostrophe(const TextInput& text) {
  const ByteSpan character = text.peek();
  if (character.empty()) return false;
  const uint32_t code = text.alphabet().charset().to_unicode(character);
  return code == 0x2019 || code == 0x2BC || code == 0x5F3;
}

// Passes the next character of both if it is the same in capitals, or the next run that escape
// sequences switch. `a` is the name.
bool pass_same_capital(TextInput& a, TextInput& b) {
  const Alphabet& alphabet = a.alphabet();
  const ByteSpan run = switched_run_at(a);
  if (!run.empty()) {
    if (!same_capitals(run, switched_run_at(b), alphabet)) return false;
    a.advance(run.size());
    b.advance(run.size());
    return true;
  }
  const auto capital_at = [&](const TextInput& at) {
    return at.peek().empty()
               ? 0
               : code_of(alphabet.charset().change_case(text::LetterCase::kUpper, at.peek()));
  };
  const bool is_same =
      capital_at(a) == capital_at(b) || (a.basic() == '\'' && at_other_apostrophe(b));
  if (!is_same) return false;
  a.step();
  b.step();
  return true;
}

// Whether a text may have the name there, with no letter after it. Plain letters tell quickly.
bool may_have_name(TextInput text, locale::UnitSpan name) {
  for (const uint16_t unit : name) {
    const char basic = text.basic();
    if (basic == 0 || unit >= 0x80) return true;
    if (basic != ascii::to_upper(static_cast<char>(unit))) return false;
    text.step();
  }
  return !text.has_class(LX_CLASS_LETTER);
}

}  // namespace

// A group has three digits: what follows the separator in "569.5" is the next number.
ByteSpan ElementReader::without_partial_group(ByteSpan run) const {
  const size_t at = as_text(run).find(handle_.numeric_characters[1]);
  if (at == std::string_view::npos) return run;
  const DigitRun group = leading_digits(run.subspan(at + 1), input_.alphabet().native('0'));
  return group.count == 3 ? run : run.first(at);
}

std::optional<Number> ElementReader::any_number(size_t width, bool grouped) {
  const char first = input_.basic();
  ByteSpan run = input_.unshifted_run(width + (first == '-' || first == '+' ? 1 : 0));
  if (grouped) run = without_partial_group(run);
  if (run.empty()) return std::nullopt;
  const ub4 notation =
      LX_NUMERAL_DECIMAL | LX_NUMERAL_RANGE_SB4 | (grouped ? LX_NUMERAL_GROUPED : 0);
  const sb4 value = lxsCnvNumStrToInt(run.data(), run.size(), notation, &handle_, &glo_);
  const size_t length = locale::results(glo_).lxlocbrd;
  if (locale::status(glo_) != LX_STATUS_OK || length == 0) return std::nullopt;
  input_.advance(length);
  return Number{value, length};
}

// 令和元年 is 2019.
bool ElementReader::take_first_year() {
  constexpr uint32_t kOrigin = 0x5143;
  const bool is_first = handle_.calendar != LX_CALENDAR_GREGORIAN && !input_.peek().empty() &&
                        input_.alphabet().charset().to_unicode(input_.peek()) == kOrigin;
  if (is_first) input_.step();
  return is_first;
}

// By characters, not bytes: in a shift-sensitive set the text's shift bytes are not the literal's.
bool ElementReader::literal(TextInput expected) {
  const TextInput start = input_;
  const size_t characters = TextInput(expected).skip(SIZE_MAX);
  if (input_.skip(characters) < characters) return false;
  const ByteSpan text = start.rest().first(start.rest().size() - input_.rest().size());
  if (start.shifted() == expected.shifted() && same_bytes(text, expected.rest())) return true;
  lxmcur in_text = start.cursor();
  lxmcur in_literal = expected.cursor();
  return lxoCmpStr(&in_text, text.size(), &in_literal, expected.rest().size(),
                   LX_TEXT_NUL_ENDED | LX_COMPARE_IGNORE_CASE, &glo_) == 0;
}

std::optional<int> ElementReader::roman_month() {
  const ByteSpan run = input_.unshifted_run(16);
  const sb4 value = lxsCnvNumStrToInt(run.data(), run.size(), LX_NUMERAL_ROMAN | LX_NUMERAL_MONTH,
                                      &handle_, &glo_);
  if (locale::status(glo_) != LX_STATUS_OK || value < 1 || value > 12) return std::nullopt;
  TextInput after = input_;
  after.advance(locale::results(glo_).lxlocbrd);
  const bool is_thirteen = value == 12 && after.basic() == 'I';  // of which XII was read
  if (is_thirteen && handle_.calendar != LX_CALENDAR_ETHIOPIAN) return std::nullopt;
  input_ = is_thirteen ? after.next() : after;
  return is_thirteen ? 13 : value;
}

// Whether another month, weekday or indicator has the same name, in full or abbreviated. Where
// names are matched by the handle's sort, it says what is the same.
bool ElementReader::has_double(ub4 item) const {
  struct Group {
    ub4 first;
    ub4 size;
    ub4 distinct;
  };
  const Group group = item < LX_ITEM_MONTH ? Group{LX_ITEM_DAY, 14, 7}
                      : item < LX_ITEM_AM  ? Group{LX_ITEM_MONTH, 24, 12}
                      : item < LX_ITEM_AD  ? Group{LX_ITEM_AM, 2, 2}
                                           : Group{LX_ITEM_AD, 2, 2};
  uint8_t buffers[2][100];
  const ByteSpan name = text::item_text(handle_, item, buffers[0], glo_);
  const bool by_sort = input_.alphabet().charset().is_single_byte();
  for (ub4 other = group.first; other < group.first + group.size; ++other) {
    if ((other - group.first) % group.distinct == (item - group.first) % group.distinct) continue;
    const ByteSpan its_name = text::item_text(handle_, other, buffers[1], glo_);
    if (same_bytes(name, its_name)) return true;
    if (by_sort && name.size() == its_name.size() &&
        locale::is_word_by_sort(its_name.data(), name.data(), name.size(), handle_, glo_)) {
      return true;
    }
  }
  return false;
}

std::optional<int> ElementReader::take(const RecognisedName& name) {
  locale::set_status(glo_, LX_STATUS_OK);
  input_.advance(name.length);
  return name.index;
}

std::optional<int> ElementReader::language_item(ub4 first, int count, bool dotted) {
  const bool may_be_known = cache_ == nullptr && !(dotted && has_dotted_names(handle_));
  const auto known = may_be_known ? recognise_name(first, count, input_) : std::nullopt;
  return known ? take(*known) : search_item(first, count, dotted);
}

bool ElementReader::may_lack_letters(ByteSpan name) const {
  const char signs[] = {static_cast<char>(input_.alphabet().native('?')), '\x1B'};
  return as_text(name).find_first_of({signs, 2}) != std::string_view::npos;
}

// In a set without the language's letters, names are rows of question marks, which some sets write
// between escape sequences. Those that look alike must not be taken for each other.
std::optional<int> ElementReader::search_item(ub4 first, int count, bool dotted) {
  const TextInput start = input_;
  const std::optional<int> index = closest_item(first, count, dotted);
  if (!index) return std::nullopt;
  const size_t length = start.rest().size() - input_.rest().size();
  if (!may_lack_letters(start.rest().first(length)) || !has_double(first + *index)) return index;
  input_ = start;
  return std::nullopt;
}

std::optional<int> ElementReader::closest_item(ub4 first, int count, bool dotted) {
  const bool is_american = has_dotted_names(handle_);
  // The search by small letters would take the bytes of a run for letters.
  if (!is_american && text::SwitchedRuns(input_.alphabet().charset()).occur()) {
    return item_by_capitals(first, count);
  }
  const TextInput start = input_;
  const std::optional<int> index = item_by_small_letters(first, count, dotted);
  if (index) {
    const bool by_sort =
        !is_american && cache_ == nullptr && input_.alphabet().charset().is_single_byte();
    return by_sort ? break_tie(*index, start, first, count) : index;
  }
  if (is_american) {
    // Only a sort can give these names other capitals than the cache has: the Turkish dotted I.
    if (dotted || handle_.sort_slot == 0) return std::nullopt;
    if (const auto uncached = cache_ != nullptr ? item_without_cache(first, count) : std::nullopt) {
      return uncached;
    }
  }
  return item_by_capitals(first, count);
}

// A sort may take two names for equal, as it does with two Slovak days when it ignores accents. Of
// those as long as `index`, just read from `start`, the one with the text's very letters is meant.
std::optional<int> ElementReader::break_tie(int index, const TextInput& start, ub4 first,
                                            int count) {
  const TextInput end = std::exchange(input_, start);
  const std::optional<int> exact =
      item_by_capitals(first + index, 1) ? index : item_by_capitals(first, count);
  const bool is_as_long = exact && input_.rest().size() == end.rest().size();
  if (is_as_long || has_double(first + index)) return exact;
  input_ = end;
  return index;
}

// A name that was printed in capitals does not always have the same small letters again: the Greek
// final sigma and the Turkish dotless i are lost on the way.
std::optional<int> ElementReader::item_by_capitals(ub4 first, int count) {
  return longer_by_capitals(input_, count, [&](int index, MutableByteSpan buffer) {
    return text::item_text(handle_, first + index, buffer, glo_);
  });
}

// The longest name at `start` that goes beyond what has been read.
template <typename NameOf>
std::optional<int> ElementReader::longer_by_capitals(const TextInput& start, int count,
                                                     NameOf name_of) {
  std::optional<int> longest;
  TextInput after_longest = input_;
  for (int index = 0; index < count; ++index) {
    uint8_t buffer[100];
    const ByteSpan text = name_of(index, buffer);
    if (text.empty()) continue;
    TextInput name(input_.alphabet(), text);
    TextInput after = start;
    while (!name.at_end() && pass_same_capital(name, after)) {
    }
    if (!name.at_end() || after.rest().size() >= after_longest.rest().size()) continue;
    longest = index;
    after_longest = after;
  }
  input_ = after_longest;
  return longest;
}

std::optional<int> ElementReader::item_by_small_letters(ub4 first, int count, bool dotted) {
  if (cache_ != nullptr) {
    const auto match = cache_->find(input_.rest(), first, count, dotted, handle_, glo_);
    if (!match) return std::nullopt;
    input_.advance(match->length);
    return match->index;
  }
  if (dotted && has_dotted_names(handle_)) return dotted_indicator();
  return item_without_cache(first, count);
}

std::optional<int> ElementReader::item_without_cache(ub4 first, int count) {
  lxmcur cursor = input_.cursor();
  const auto available = static_cast<sb4>(std::min<size_t>(input_.rest().size(), INT32_MAX));
  const ub4 item = lxlMatch(&cursor, available, first, first + count - 1, LX_MATCH_LONGEST, &glo_);
  if (item == LX_ITEM_NONE) return std::nullopt;
  input_.move_to(cursor);
  return item - first;
}

// Any of the four names is taken for either kind of indicator.
std::optional<int> ElementReader::dotted_indicator() {
  char word[kDottedNames[0].size()];
  TextInput after = input_;
  for (size_t index = 0; index < sizeof word; ++index) {  // GCC 12 warns of a loop over references
    word[index] = ascii::to_lower(after.basic());
    after.step();
  }
  for (size_t index = 0; index < std::size(kDottedNames); ++index) {
    if (kDottedNames[index] != std::string_view(word, sizeof word)) continue;
    input_ = after;
    return index % 2;
  }
  return std::nullopt;
}

std::optional<int> ElementReader::calendar_item(ub4 item) {
  lxmcur cursor = input_.cursor();
  const auto available = static_cast<ub2>(std::min<size_t>(input_.rest().size(), UINT16_MAX));
  lxereq request = {available, &glo_, {.cursor = &cursor}, {}};
  if (!lxeifnd(&handle_, &request, item)) return std::nullopt;
  input_.move_to(cursor);
  return request.out.value;
}

// The abbreviation that is not printed, if it goes beyond what has been read.
std::optional<int> ElementReader::other_month_abbreviation(const TextInput& start) {
  const lxdcs* charset = locale::charset_of(handle_, glo_);
  return longer_by_capitals(start, 12, [&](int month, MutableByteSpan buffer) {
    const locale::UnitSpan units = locale::other_month_abbreviation(handle_, month, glo_);
    if (units.empty() || !may_have_name(start, units)) return ByteSpan();
    const ByteSpan name = buffer.first(locale::convert_units(buffer, charset, units, glo_));
    return may_lack_letters(name) ? ByteSpan() : name;
  });
}

bool ElementReader::at_text_after_month() {
  const TextInput start = input_;
  const bool found = !text_after_month_.empty() && literal({input_.alphabet(), text_after_month_});
  input_ = start;
  return found;
}

// Many languages have one abbreviation in a date and another one that stands alone. People write
// both. The full search comes last, for it takes the longest.
std::optional<int> ElementReader::month_abbreviation() {
  constexpr ub4 kFirst = LX_ITEM_MONTH_ABBREVIATION;
  const ByteSpan text = input_.rest();
  const bool shifted = input_.shifted();
  const auto known = cache_ == nullptr ? recognise_name(kFirst, 12, input_) : std::nullopt;
  const bool is_searched = known || cache_ != nullptr || !text_after_month_.empty();
  std::optional<int> index;
  if (is_searched) index = known ? take(*known) : search_item(kFirst, 12);
  if (index && (!input_.has_class(LX_CLASS_LETTER) || at_text_after_month())) return index;

  const TextInput after = input_;
  const auto other = other_month_abbreviation({input_.alphabet(), text, shifted});
  if (other && !input_.has_class(LX_CLASS_LETTER)) return other;
  input_ = after;
  return is_searched ? index : search_item(kFirst, 12);
}

std::optional<int> ElementReader::month(NameForm form) {
  if (handle_.calendar != LX_CALENDAR_GREGORIAN) {
    return calendar_item(form == NameForm::kFull ? LX_CALENDAR_MATCH_MONTH_NAME
                                                 : LX_CALENDAR_MATCH_MONTH_ABBREVIATION);
  }
  const std::optional<int> index =
      form == NameForm::kFull ? language_item(LX_ITEM_MONTH, 12) : month_abbreviation();
  return index ? std::optional(*index + 1) : std::nullopt;
}

std::optional<int> ElementReader::weekday_among(ub4 first, int count) {
  const std::optional<int> index = language_item(first, count);
  if (!index) return std::nullopt;
  return weekday_after_sunday(*index % 7, first_day_of_week(&handle_, glo_));
}

std::optional<int> ElementReader::indicator(ub4 item, bool dotted) {
  return language_item(item, 2, dotted);
}

std::optional<int> ElementReader::era(NameForm form) {
  return calendar_item(form == NameForm::kFull ? LX_CALENDAR_MATCH_ERA_NAME
                                               : LX_CALENDAR_MATCH_ERA_ABBREVIATION);
}

}  // namespace tessel::date
