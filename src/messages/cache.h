// The slots of a handle's cache. Each is on the handle's list of its kind, most recently used
// first, or on the buffer's free list of that kind. All of this needs a cache and the cache lock.
//
//   SlotList slots = SlotList::data(handle, kMessages);
//   if (lmsslot* hit = slots.find(key)) {
//     slots.move_to_front(*hit);
//   } else if (lmsslot* slot = slots.choose()) {
//     ...fill it...
//     slots.insert(*slot);
//   }
#pragma once

#include "messages/handle.h"

namespace tessel::messages {

inline constexpr size_t kSlotHeaderSize = offsetof(lmsslot, data);
inline constexpr size_t kSingleEntrySlotSize = 304;
inline constexpr size_t kMaxSingleEntryText = 256;

inline lmsregion& region_of(lmscbuf& cache, Part part) {
  return part == kMessages ? cache.messages : cache.classes;
}

constexpr uint8_t whole_blocks_flag(Part part) {
  return part == kMessages ? LMS_CACHE_MESSAGE_BLOCKS : LMS_CACHE_CLASS_BLOCKS;
}

constexpr uint8_t complete_index_flag(Part part) {
  return part == kMessages ? LMS_CACHE_MESSAGE_INDEX_COMPLETE : LMS_CACHE_CLASS_INDEX_COMPLETE;
}

inline lmslists& lists_of(lmshnd& handle, Part part) {
  return part == kMessages ? handle.cached_messages : handle.cached_classes;
}

inline const lmsrange& range_of(const lmsslot& slot, Half half) {
  return half == kLower ? slot.lower : slot.upper;
}

// Set a slot's ranges: for the data block that it holds; for an index block of a section.
void describe_data(lmsslot& slot, uint32_t ordinal, Half half, bool wide, Part part);
void describe_index(lmsslot& slot, Half half, const Section& section, const IndexView& master,
                    uint32_t index);

class SlotList {
 public:
  static SlotList data(lmshnd& handle, Part part) {
    return {lists_of(handle, part).data, region_of(*handle.cache, part).data};
  }
  static SlotList index(lmshnd& handle, Part part) {
    return {lists_of(handle, part).index, region_of(*handle.cache, part).index};
  }

  // The first slot that covers the key. Leaves the mark that the next two rely on.
  lmsslot* find(Key key);
  // After a hit.
  void move_to_front(lmsslot& slot);
  // After a miss: a free slot, or the least recently used one, or null. It stays where it is.
  lmsslot* choose() const;

  // Move a slot from either list to the head of the handle's, or of the free one.
  void insert(lmsslot& slot);
  void release(lmsslot& slot);
  void release_all();

  // Adds a new slot to the free list.
  void add(lmsslot& slot);

 private:
  SlotList(lmsslot*& head, lmspool& pool) : head_(head), pool_(pool) {}

  void unlink(lmsslot& slot);

  lmsslot*& head_;
  lmspool& pool_;
};

}  // namespace tessel::messages
