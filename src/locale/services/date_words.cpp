// Recognising the words of the date language: day and month names, yes and no, AM and PM, AD and
// BC. A candidate is converted into the handle's set, or taken from a lookup table, and compared
// there.
#include <tesselcore/collation.h>
#include <tesselcore/locale.h>
#include <tesselcore/text_character.h>
#include <tesselcore/text_cursor.h>
#include <tesselcore/wide_character.h>

#include <algorithm>

#include "base/ascii.h"
#include "locale/collation_id.h"
#include "locale/format/charset.h"
#include "locale/format/sort.h"
#include "locale/handle/item_text.h"
#include "locale/handle/texts.h"
#include "locale/shortfall.h"

namespace tessel::locale {
namespace {

constexpr size_t kWordSize = 100;
constexpr ub4 kCompareFlags = LX_TEXT_NUL_ENDED | LX_COMPARE_IGNORE_CASE;

// Where each group of items ends; the next begins there.
constexpr ub4 kGroupEnds[] = {LX_ITEM_DAY_ABBREVIATION,
                              LX_ITEM_MONTH,
                              LX_ITEM_MONTH_ABBREVIATION,
                              LX_ITEM_YES,
                              LX_ITEM_AM,
                              LX_ITEM_AD,
                              LX_ITEM_BC + 1};

constexpr bool is_yes_or_no(ub4 item) { return item == LX_ITEM_YES || item == LX_ITEM_NO; }

// A word in the handle's set. Zero bytes fill the rest of its field.
struct [[gnu::packed]] Word {
  uint8_t text[kWordSize];
  ub2 length;
};

// It lies in the caller's buffer, at any alignment.
struct [[gnu::packed]] LookupTable {
  ub2 ready;
  ub2 charset_slot;
  ub2 date_language_slot;
  ub2 calendar;
  Word words[LX_ITEM_BC + 1 - 2];  // by item, without yes and no

  static size_t index_of(ub4 item) { return item < LX_ITEM_YES ? item : item - 2; }
};
static_assert(sizeof(LookupTable) == LX_DATE_LOOKUP_TABLE_SIZE);

const LookupTable* table_for(const lxhnd& handle, const void* buffer) {
  const auto* table = static_cast<const LookupTable*>(buffer);
  const bool serves =
      table != nullptr && table->ready != 0 && table->charset_slot == handle.charset_slot &&
      table->date_language_slot == handle.date_language_slot && table->calendar == handle.calendar;
  return serves ? table : nullptr;
}

Word convert_word(ub4 item, const lxhnd& handle, lxglo& glo) {
  Word word = {};
  const MutableByteSpan room(word.text, kWordSize - terminator_width(handle));
  word.length = static_cast<ub2>(
      convert_units(room, charset_of(handle, glo), date_word(handle, item, glo), glo));
  return word;
}

bool same_first_letter(const lxmcur& in, const Word& word, lxglo& glo) {
  lxmcur letter;
  lxmcpen(word.text, word.length, &letter, in.handle, &glo);
  if (in.single_byte != 0) return lxm2wlx(&in, &glo) == lxm2wlx(&letter, &glo);
  return lxwcicx(lxmc2wx(&in, &glo), lxmc2wx(&letter, &glo), in.handle, &glo) == 0;
}

// The caller may have counted a terminator.
bool has_length_of(ByteSpan text, const Word& word, const lxhnd& handle) {
  return text.size() >= word.length && text.size() - word.length <= terminator_width(handle);
}

bool is_word_by_letters(ByteSpan text, const Word& word, const lxhnd& handle, lxglo& glo) {
  return lxsCmpStr(text.data(), text.size(), word.text, text.size(),
                   kCompareFlags | LX_COMPARE_BINARY, &handle, &glo) == 0;
}

bool is_whole_word_by_sort(ByteSpan text, const Word& word, const lxhnd& handle, lxglo& glo) {
  if (text_traits(handle).compares_bytes()) {
    return is_word_by_sort(text.data(), word.text, text.size(), handle, glo);
  }
  return lxsCmpStr(text.data(), text.size(), word.text, text.size(),
                   kCompareFlags | order_of_names(handle, glo), &handle, &glo) == 0;
}

bool at_terminator(const lxmcur& cursor) {
  const size_t width = terminator_width(*cursor.handle);
  return LXMCUR_REMAINING(&cursor) < width ||
         (cursor.position[0] == 0 && cursor.position[width - 1] == 0);
}

// Finds the word that the text at a cursor begins with.
class Matcher {
 public:
  Matcher(lxmcur& in, size_t available, const LookupTable* table, lxglo& glo)
      : in_(in), handle_(*in.handle), available_(available), table_(table), glo_(glo) {
    // Under a linguistic sort, two different letters may compare equal.
    const bool by_case_alone =
        in.single_byte == 0 ||
        (handle_.sort_slot == 0 && (handle_.options & LX_COLL_STRENGTH_MASK) == 0);
    const bool ascii_bytes = text_traits(handle_).is_ascii_based() && in.shifted == 0;
    if (by_case_alone && ascii_bytes && ascii::is_letter(*in.position))
      initial_ = ascii::to_lower(*in.position);
  }

  ub4 match(ub4 first, ub4 last, bool longest) {
    ub4 found = LX_ITEM_NONE;
    size_t found_length = 0;
    for (ub4 item = first; item <= last; ++item) {
      if (item > LX_ITEM_BC) return finish(LX_ITEM_NONE, 0);
      if (has_other_initial(item)) continue;
      const Word word = word_of(item);
      if (!fits(word)) continue;
      const bool by_letter = is_yes_or_no(item) && (!longest || found == LX_ITEM_NONE) &&
                             same_first_letter(in_, word, glo_);
      const size_t length = by_letter ? 1 : matched_characters(word);
      if (length == 0 || length < found_length) continue;
      if (length == found_length && !is_better(word, word_of(found))) continue;
      found = item;
      found_length = length;
      if (!longest && (by_letter || in_.single_byte == 0 || length == available_)) break;
    }
    return finish(found, found_length);
  }

 private:
  // Most candidates are told from the input by their first letter, without being converted.
  bool has_other_initial(ub4 item) const {
    if (initial_ == 0) return false;
    const UnitSpan units = date_word(handle_, item, glo_);
    return !units.empty() && ascii::is_letter(units[0]) && ascii::to_lower(units[0]) != initial_;
  }

  Word word_of(ub4 item) const {
    return table_ != nullptr && !is_yes_or_no(item) ? table_->words[LookupTable::index_of(item)]
                                                    : convert_word(item, handle_, glo_);
  }

  // A sort may take two words for equal, as it does with two Slovak days when it ignores accents.
  bool is_better(const Word& word, const Word& found) const {
    const ByteSpan text(in_.position, word.length);
    return in_.single_byte != 0 && is_word_by_letters(text, word, handle_, glo_) &&
           !is_word_by_letters(text, found, handle_, glo_);
  }

  bool fits(const Word& word) const {
    const size_t shift = in_.shift_sensitive != 0 && word.text[0] == handle_.shift_out ? 1 : 0;
    return word.length != 0 && word.length < kWordSize && word.length - shift <= available_;
  }

  size_t matched_characters(const Word& word) const {
    if (in_.single_byte != 0) {
      return is_word_by_sort(in_.position, word.text, word.length, handle_, glo_) ? word.length : 0;
    }
    lxmcur name;
    lxmcpen(word.text, word.length, &name, &handle_, &glo_);
    return lxipfx(&in_, &name, nullptr, &glo_);
  }

  ub4 finish(ub4 item, size_t characters) {
    const ub1* start = in_.position;
    if (in_.single_byte != 0) {
      in_.position += characters;
    } else {
      for (size_t i = 0; i < characters; ++i) lxmfwdx(&in_, &glo_);
    }
    results(glo_).lxlocbrd = static_cast<size_t>(in_.position - start);
    return item;
  }

  lxmcur& in_;
  const lxhnd& handle_;
  size_t available_;
  const LookupTable* table_;
  lxglo& glo_;
  uint8_t initial_ = 0;  // the input's first letter in lower case, if that can rule words out
};

}  // namespace

ub4 order_of_names(const lxhnd& handle, lxglo& glo) {
  const lxsortobj* sort = sort_of(handle, glo);
  const bool is_in_code = sort != nullptr && (sort->flags & kSortFunctions) != 0;
  return is_in_code ? LX_COMPARE_BINARY : LX_COMPARE_LINGUISTIC;
}

// Where the sort ignores blanks and punctuation, the text may have others than the word, but as
// many letters. A word without any, as in a set that lacks them, is made of question marks alone.
bool is_word_by_sort(const void* text, const void* word, size_t length, const lxhnd& handle,
                     lxglo& glo) {
  // Case is ignored in any event, but TURKISH_CI would take no dotted capital I for a small one.
  lxcollid collation = own_collation(handle);
  if ((collation & LX_COLL_STRENGTH_MASK) == LX_COLL_CASE_INSENSITIVE)
    collation = with_strength(collation, LX_COLL_TERTIARY);
  const auto is_same = [&](ub4 order) {
    return lxpCmpStr(text, word, length, length, kCompareFlags | order, &handle, collation, &glo) ==
           0;
  };
  if (!is_same(order_of_names(handle, glo))) return false;
  const ub2* classes = charset_of(handle, glo)->lxdcssc;
  const auto count_letters = [&](const void* bytes) {
    return std::ranges::count_if(byte_span(bytes, length), [classes](uint8_t c) {
      return (classes[c] & LX_CLASS_LETTER) != 0;
    });
  };
  const auto letters = count_letters(word);
  return count_letters(text) == letters && (letters != 0 || is_same(LX_COMPARE_BINARY));
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

ub4 lxhlfind(const lxhnd* handle, const void* text, size_t length, ub4 first, ub4 last,
             lxglo* glo) {
  const auto* group_end = std::ranges::upper_bound(kGroupEnds, first);
  if (handle == nullptr || length == 0 || group_end == std::end(kGroupEnds) || last >= *group_end) {
    return LX_ITEM_NONE;
  }
  const ShortfallWatch watch(*glo);
  lxmcur in;
  lxmcpen(text, length, &in, handle, glo);
  const ByteSpan whole = byte_span(text, length);
  ub4 similar = LX_ITEM_NONE;
  for (ub4 item = first; item <= last; ++item) {
    const Word word = convert_word(item, *handle, *glo);
    const bool is_as_long = has_length_of(whole, word, *handle);
    if (is_as_long && is_word_by_letters(whole, word, *handle, *glo)) return item;
    if (similar != LX_ITEM_NONE) continue;
    if ((is_as_long && is_whole_word_by_sort(whole, word, *handle, *glo)) ||
        (is_yes_or_no(item) && in.single_byte != 0 && same_first_letter(in, word, *glo))) {
      similar = item;
    }
  }
  watch.report();
  return similar;
}

size_t lxipfx(const lxmcur* in, lxmcur* name, const ub2* /*classes*/, lxglo* glo) {
  lxmcur input = *in;
  size_t characters = 0;
  for (; !at_terminator(*name); ++characters) {
    if (at_terminator(input) || lxm2wlx(&input, glo) != lxm2wlx(name, glo)) return 0;
    if (lxmfwdx(&input, glo) == 0) return 0;
    lxmfwdx(name, glo);
  }
  return characters;
}

ub4 lxlMatchWithLookupTable(lxmcur* in, sb4 available, ub4 first, ub4 last, ub2 mode,
                            const void* table, lxglo* glo) {
  // A negative count sets no limit.
  const size_t bytes = std::min(static_cast<size_t>(available), LXMCUR_REMAINING(in));
  if (in->handle == nullptr || bytes == 0) {
    results(*glo).lxlocbrd = 0;
    return LX_ITEM_NONE;
  }
  const ShortfallWatch watch(*glo);
  const ub4 found = Matcher(*in, bytes, table_for(*in->handle, table), *glo)
                        .match(first, last, mode != LX_MATCH_FIRST);
  watch.report();
  return found;
}

ub4 lxlMatch(lxmcur* in, sb4 available, ub4 first, ub4 last, ub2 mode, lxglo* glo) {
  return lxlMatchWithLookupTable(in, available, first, last, mode, nullptr, glo);
}

size_t lxlDateItemLookupTableSize() { return sizeof(LookupTable); }

boolean lxlCreateDateItemLookupTable(void* buffer, size_t size, const lxhnd* handle, lxglo* glo) {
  if (buffer == nullptr || size != sizeof(LookupTable)) return false;
  const ShortfallWatch watch(*glo);
  LookupTable& table = *static_cast<LookupTable*>(buffer);
  table.charset_slot = handle->charset_slot;
  table.date_language_slot = handle->date_language_slot;
  table.calendar = handle->calendar;
  for (ub4 item = 0; item <= LX_ITEM_BC; ++item) {
    if (!is_yes_or_no(item))
      table.words[LookupTable::index_of(item)] = convert_word(item, *handle, *glo);
  }
  table.ready = watch.report() ? 0 : 1;
  return table.ready;
}

ub1* lxlGetDateLookupItem(const lxhnd* handle, ub4 item, void* out, size_t size, const void* buffer,
                          lxglo* glo) {
  const MutableByteSpan text = mutable_byte_span(out, size);
  if (!can_take_text(text, handle, *glo)) return text.data();
  const LookupTable* table = table_for(*handle, buffer);
  if (table == nullptr || item > LX_ITEM_BC || is_yes_or_no(item))
    return lxhlinfo(handle, item, out, size, glo);

  set_status(*glo, LX_STATUS_OK);
  const Word& word = table->words[LookupTable::index_of(item)];
  const size_t terminator = terminator_width(*handle);
  const ByteSpan stored(word.text, std::min<size_t>(word.length, kWordSize));
  const size_t length = copy_characters(text.first(size - terminator), stored, *handle, *glo);
  text[length] = text[length + terminator - 1] = 0;
  return text.data();
}
