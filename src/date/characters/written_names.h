// The names of months, weekdays and indicators in a character set, as a sort capitalises them.
// Each takes several conversions to work out, so that is done once for an object list.
//
//   const WrittenNames* months = WrittenNames::of(NameGroup::of(LX_ITEM_MONTH), handle, glo);
//   if (months != nullptr) output.append(months->spelling(6, LDX_MODIFIER_CAPITALS));   // JULY
#pragma once

#include <tesselcore/date_format.h>

#include "date/characters/alphabet.h"
#include "date/characters/names.h"
#include "locale/collation_id.h"
#include "locale/handle/bare_handle.h"
#include "locale/list/kept.h"

namespace tessel::date {

// The items of names that belong together: all full names of the months, say.
struct NameGroup {
  ub4 first;
  int size;

  // Yes and no are in none.
  static constexpr NameGroup of(ub4 item) {
    if (item < LX_ITEM_MONTH) return {item - item % 7, 7};
    if (item < LX_ITEM_YES) return {item - (item - LX_ITEM_MONTH) % 12, 12};
    return {item < LX_ITEM_AD ? LX_ITEM_AM : LX_ITEM_AD, 2};
  }
  // The abbreviated months for the full ones, and back; any other group for itself.
  constexpr NameGroup in_other_form() const {
    if (size != 12) return *this;
    return {first == LX_ITEM_MONTH ? LX_ITEM_MONTH_ABBREVIATION : LX_ITEM_MONTH, size};
  }
};

// All that written names follow from. The language itself tells how wide some characters are.
struct NamesOrigin {
  NamesOrigin(NameGroup its_group, const lxhnd& handle)
      : group(its_group),
        objects{.charset_slot = handle.charset_slot,
                .language_slot = handle.language_slot,
                .date_language_slot = handle.date_language_slot,
                .collation = locale::own_collation(handle)} {}

  locale::KeptKey key() const {
    const uint64_t languages = uint64_t{objects.date_language_slot} << 16 | objects.language_slot;
    return {locale::KeptKind::kWrittenNames,
            uint64_t{group.first} << 48 | languages << 16 | objects.charset_slot,
            objects.collation};
  }

  NameGroup group;
  locale::HandleObjects objects;
};

class WrittenNames {
 public:
  static constexpr int kSpellings = 3;

  // Null where the names have to be worked out each time, or cannot be had now.
  static const WrittenNames* of(NameGroup group, const lxhnd& handle, lxglo& glo) {
    const NamesOrigin origin(group, handle);
    const void* kept = locale::find_kept(glo, origin.key());
    return kept != nullptr ? static_cast<const WrittenNames*>(kept) : make(origin, glo);
  }

  // By LDX_MODIFIER_ bits.
  static constexpr int spelling_for(uint8_t style) {
    return style & LDX_MODIFIER_INITIAL_CAPITAL ? 2 : style & LDX_MODIFIER_CAPITALS ? 1 : 0;
  }
  ByteSpan spelling(int index, int spelling) const {
    const Place place = places_[index][spelling];
    return {texts_ + place.start, place.length};
  }
  // Of the name as the language has it, which is what the fill of an element goes by.
  size_t columns(int index) const { return columns_[index]; }

  static constexpr size_t kMostBytes = 256;  // of a name

  // Whoever reads names may keep something about a spelling here, for the search among these names
  // (0) and for that among those in the other form (1). It is 0 at first, and may change under way.
  // It must follow from the names' origin too.
  using Note = uint16_t;
  Note& note(int index, int spelling, int search) const { return notes_[search][index][spelling]; }

 private:
  struct Place {
    uint16_t start;
    uint16_t length;
  };

  static const WrittenNames* make(const NamesOrigin& origin, lxglo& glo);

  Place places_[12][kSpellings];
  uint16_t columns_[12];
  mutable Note notes_[2][12][kSpellings];
  uint8_t texts_[12 * kSpellings * kMostBytes];  // as much of it as is used
};

}  // namespace tessel::date
