/*
 * Keeps cached blocks of messages and classes findable by key, in linked lists of slots with the
 * most recently inserted in front. Each slot records the range of keys that its block covers, and
 * a search compares the key with those ranges. A search also leaves a mark in the pool, which
 * moving a slot to the front and choosing one to reuse both depend on, so they must follow the
 * search directly. A slot is chosen, filled, described and then inserted. The entry points that
 * search or insert hold the handle's cache lock, since even a search changes the pool.
 */
#include "messages/cache.h"

#include <algorithm>

namespace tessel::messages {
namespace {

// A slot describes one half at a time. The other half gets a count of 0, so that a reused slot
// cannot match on its old range.
void set_range(lmsslot& slot, Half half, lmsrange range) {
  slot.lower = half == kLower ? range : lmsrange{};
  slot.upper = half == kUpper ? range : lmsrange{};
}

std::optional<SlotList> list_of_kind(lmshnd& handle, uint32_t kind) {
  if (handle.cache == nullptr) return std::nullopt;
  switch (kind) {
    case LMS_KIND_MESSAGE_INDEX: return SlotList::index(handle, kMessages);
    case LMS_KIND_MESSAGE: return SlotList::data(handle, kMessages);
    case LMS_KIND_CLASS_INDEX: return SlotList::index(handle, kClasses);
    case LMS_KIND_CLASS: return SlotList::data(handle, kClasses);
    default: return std::nullopt;
  }
}

}  // namespace

void describe_data(lmsslot& slot, uint32_t ordinal, Half half, bool wide, Part part) {
  const DataView block(slot.data, wide, part);
  lmsrange range = {.count = static_cast<ub2>(block.count()), .ordinal = static_cast<ub2>(ordinal)};
  // An empty block keeps a count of 0, which find never matches, and its keys are not read.
  if (range.count != 0) {
    range.first = std::min(block.first_key(), kHalfSize - 1);
    range.last = std::min(block.last_key(), kHalfSize - 1);
  }
  set_range(slot, half, range);
}

void describe_index(lmsslot& slot, Half half, const Section& section, const IndexView& master,
                    uint32_t index) {
  set_range(slot, half,
            {master.first_key(index), master.last_key(index),
             static_cast<ub2>(section.entries_of_index(index)), static_cast<ub2>(index + 1)});
}

lmsslot* SlotList::find(Key key) {
  if (head_ == nullptr) return nullptr;
  lmsslot* previous = nullptr;
  lmsslot* slot = head_;
  for (; slot != nullptr; slot = slot->next) {
    const lmsrange& range = range_of(*slot, key.half);
    // One branch, not three: the comparisons by themselves cannot be predicted.
    if ((key.value >= range.first) & (key.value <= range.last) & (range.count != 0)) break;
    previous = slot;
  }
  // With slots A, B and C, finding C marks B, finding A marks nothing, and a miss marks C, the
  // last. An empty list returns earlier and leaves the mark alone.
  pool_.mark = previous;
  return slot;
}

void SlotList::move_to_front(lmsslot& slot) {
  // Without the mark on the slot's predecessor there is nothing to relink from, so the order stays
  // as it is. That is also the case for a slot already in front.
  if (pool_.mark == nullptr || pool_.mark->next != &slot) return;
  pool_.mark->next = slot.next;
  slot.next = head_;
  head_ = &slot;
}

lmsslot* SlotList::choose() const {
  if (pool_.free != nullptr) return pool_.free;
  // After a miss the mark is the last slot, the one longest without being moved forward. The slot
  // stays in its list until insert or release unlinks it.
  return head_ != nullptr ? pool_.mark : nullptr;
}

void SlotList::insert(lmsslot& slot) {
  // The slot may come from the free list, from this list or from neither; linking it twice would
  // make a loop.
  unlink(slot);
  slot.next = head_;
  head_ = &slot;
}

void SlotList::release(lmsslot& slot) {
  unlink(slot);
  add(slot);
}

void SlotList::release_all() {
  while (head_ != nullptr) release(*head_);
}

// The slot must already be out of both lists. Clearing the ranges makes it match no key.
void SlotList::add(lmsslot& slot) {
  slot.lower = slot.upper = {};
  slot.next = pool_.free;
  pool_.free = &slot;
}

void SlotList::unlink(lmsslot& slot) {
  // A mark on a slot that leaves the list would send the next move or choice to the wrong place.
  if (pool_.mark == &slot) pool_.mark = nullptr;
  // Only the front of the free list is looked at, so free slots have to be taken from there, as
  // choose does.
  if (pool_.free == &slot) {
    pool_.free = slot.next;
  } else if (head_ == &slot) {
    head_ = slot.next;
  } else {
    lmsslot* previous = head_;
    while (previous != nullptr && previous->next != &slot) previous = previous->next;
    if (previous != nullptr) previous->next = slot.next;
  }
}

}  // namespace tessel::messages

using namespace tessel::messages;

lmsslot* lmsapsc(lmshnd* handle, ub4 number, ub4 kind) {
  // Held during the search, but released before the caller uses the slot.
  const HandleLock lock(*handle, handle->cache_lock);
  std::optional<SlotList> slots = list_of_kind(*handle, kind);
  return slots ? slots->find(key_of(number)) : nullptr;
}

void lmsapic(lmshnd* handle, lmsslot* slot, ub4 kind) {
  const HandleLock lock(*handle, handle->cache_lock);
  // With no cache, or a kind that has no list, the slot is left as it was.
  if (std::optional<SlotList> slots = list_of_kind(*handle, kind)) slots->insert(*slot);
}

void lmsapfc(lmsslot* slot, ub2 ordinal, ub1 upper, ub2 format) {
  describe_data(*slot, ordinal, upper != 0 ? kUpper : kLower, is_wide(format), kMessages);
}

void lmsapcc(lmsslot* slot, ub2 ordinal, ub1 upper, ub2 format) {
  describe_data(*slot, ordinal, upper != 0 ? kUpper : kLower, is_wide(format), kClasses);
}
