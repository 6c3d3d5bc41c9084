// The text of an item, as it lies in the language data or in the handle.
#pragma once

#include "base/bytes.h"
#include "locale/format/unit_items.h"
#include "locale/objects.h"

namespace tessel::locale {

// The word `item` (at most LX_ITEM_BC) of the date language, yes and no included.
UnitSpan date_word(const lxhnd& handle, ub4 item, lxglo& glo);

// The abbreviation of a month (from 0) that is read but not printed, if it has one in a date and
// another one that stands alone.
UnitSpan other_month_abbreviation(const lxhnd& handle, size_t month, lxglo& glo);

// The LX_COMPARE_ flag with which names are held against a text: that of the handle's sort, or
// LX_COMPARE_BINARY for a sort in code, which takes all letters that it does not know for equal.
ub4 order_of_names(const lxhnd& handle, lxglo& glo);

// Whether `length` bytes of a text in the handle's single-byte set are the word, by the handle's
// sort and in either case.
bool is_word_by_sort(const void* text, const void* word, size_t length, const lxhnd& handle,
                     lxglo& glo);

// `index` is a TerritoryItem.
UnitSpan territory_text(const lxhnd& handle, size_t index, lxglo& glo);

// Whether `out` can take a text of the handle at all. If not, it has been given the empty text as
// far as it can hold one, and the status is set where there is one for the case.
bool can_take_text(MutableByteSpan out, const lxhnd* handle, lxglo& glo);

// What follows the name of a sort: "_CI", "_AI" or nothing, by LX_OPTION_* bits.
std::string_view insensitivity_suffix(ub4 options);

// All the UCA parameters of `options`, written to `out`.
std::string_view parameter_suffix(std::span<char> out, ub4 options);

}  // namespace tessel::locale
