/*
 * Sorts the members by length and then by bytes, drops repeats and finds one by binary search.
 * Members point into the text of the set, so their addresses tell the order in which they came.
 */
#include "sql/members.h"

#include <functional>

#include "locale/shortfall.h"

namespace tessel::sql {
namespace {

const uint8_t* place_of(const Member& member) { return member.character.bytes().data(); }

int compare(ByteSpan a, ByteSpan b) {
  if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
  return std::memcmp(a.data(), b.data(), a.size());
}

bool come_in_order(const Member& a, const Member& b) {
  const int order = compare(a.character.bytes(), b.character.bytes());
  // Equal characters go by address, so the first in the set leads its repeats and is the one that
  // `std::unique` keeps, with its counterpart.
  return order != 0 ? order < 0 : std::less()(place_of(a), place_of(b));
}

bool are_same(const Member& a, const Member& b) {
  return same_unit(a.character.bytes(), b.character.bytes());
}

}  // namespace

void Members::run_short(lxglo& glo) { locale::fall_short(glo, LX_STATUS_OUT_OF_MEMORY); }

void Members::sort() {
  std::sort(members_.begin(), members_.end(), come_in_order);
  members_.truncate(std::unique(members_.begin(), members_.end(), are_same) - members_.begin());
  is_sorted_ = true;
}

const Member* Members::find_sorted(ByteSpan character) const {
  const auto comes_before = [](const Member& member, ByteSpan wanted) {
    return compare(member.character.bytes(), wanted) < 0;
  };
  const Member* place = std::lower_bound(begin(), end(), character, comes_before);
  return place != end() && same_unit(place->character.bytes(), character) ? place : nullptr;
}

void Members::restore_order() {
  // Clearing the flag sends `find` back to its linear search, which the order of the set requires.
  if (!std::exchange(is_sorted_, false)) return;
  std::sort(members_.begin(), members_.end(),
            [](const Member& a, const Member& b) { return std::less()(place_of(a), place_of(b)); });
}

}  // namespace tessel::sql
