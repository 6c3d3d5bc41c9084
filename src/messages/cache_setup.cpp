// Dividing a cache buffer into slots when it is attached. The messages and the classes each have a
// region, which takes the best of these forms that it has room for:
//
//   every data block, when asked to prime     no read at all
//   every index block, then data slots        at most one read a lookup
//   the master indexes, then index slots      at most two
//   data slots alone
#include <algorithm>

#include "base/integers.h"
#include "messages/cache.h"

namespace tessel::messages {
namespace {

constexpr size_t kAlignment = 8;

constexpr size_t aligned(size_t size) { return round_up(size, kAlignment); }

class RegionSetup {
 public:
  RegionSetup(lmshnd& handle, Part part, MutableByteSpan room)
      : file_(MessageFile::primary(handle)),
        layout_(file_.layout()),
        cache_(*handle.cache),
        part_(part),
        room_(room) {}

  // False after a failed read, which leaves the region without slots.
  bool run(bool prime) {
    clear();
    if (build(prime)) return true;
    clear();
    return false;
  }

 private:
  const Section& section(Half half) const { return layout_.section(half, part_); }
  size_t index_blocks() const {
    return section(kLower).blocks.index + section(kUpper).blocks.index;
  }
  size_t data_blocks() const { return section(kLower).blocks.data + section(kUpper).blocks.data; }

  void clear() {
    region_of(cache_, part_) = {};
    cache_.all_blocks[part_] = nullptr;
    lists_of(file_.handle(), part_) = {};
    cache_.flags &= ~complete_index_flag(part_);
  }

  // Takes bytes from the front of the room, as far as there are any.
  uint8_t* take(size_t size) {
    uint8_t* start = room_.data();
    room_ = room_.subspan(std::min(size, room_.size()));
    return start;
  }
  lmsslot& take_slot(size_t size) { return *reinterpret_cast<lmsslot*>(take(size)); }

  void carve(SlotList slots, size_t slot_size) {
    while (room_.size() >= slot_size) slots.add(take_slot(slot_size));
  }

  bool build(bool prime) {
    const uint8_t whole_blocks = whole_blocks_flag(part_);
    if (prime) cache_.flags |= whole_blocks;
    if (!prime || room_.size() < data_blocks() * sizeof(lmsslot)) {
      const size_t masters_size = index_blocks() * sizeof(uint16_t);
      if (room_.size() >= masters_size && !set_up_index()) return false;
    }
    if (room_.size() < sizeof(lmsslot)) cache_.flags &= ~whole_blocks;
    const bool holds_blocks = (cache_.flags & whole_blocks) != 0;
    carve(SlotList::data(file_.handle(), part_),
          holds_blocks ? sizeof(lmsslot) : kSingleEntrySlotSize);
    return !prime || !holds_blocks || load_data();
  }

  bool set_up_index() {
    Block masters[2];
    size_t complete_size = 0;
    for (const Half half : {kLower, kUpper}) {
      if (!section(half).exists()) continue;
      if (!file_.read(section(half).master_block, masters[half])) return false;
      const uint32_t last = section(half).blocks.index - 1;
      complete_size += last * sizeof(lmsslot) + index_slot_size(half, last);
    }
    if (room_.size() < complete_size) {
      keep_masters(masters);
      carve(SlotList::index(file_.handle(), part_), sizeof(lmsslot));
      return true;
    }
    if (!load_index(kLower, masters[kLower]) || !load_index(kUpper, masters[kUpper])) return false;
    cache_.flags |= complete_index_flag(part_);
    take(sizeof(lmsslot));  // the data slots leave this much of the region unused
    return true;
  }

  // A slot of a complete index is never reused, so it needs room for its own entries only.
  size_t index_slot_size(Half half, uint32_t index) const {
    return aligned(kSlotHeaderSize + section(half).entries_of_index(index) * sizeof(uint16_t));
  }

  void keep_masters(const Block (&masters)[2]) {
    uint8_t* copy = take(aligned(index_blocks() * sizeof(uint16_t)));
    for (const Half half : {kLower, kUpper}) {
      const size_t size = section(half).blocks.index * sizeof(uint16_t);
      region_of(cache_, part_).master[half] = copy;
      copy = std::copy_n(masters[half].data(), size, copy);
    }
  }

  bool load_index(Half half, const Block& master_block) {
    const Section& blocks = section(half);
    const IndexView master(master_block.data(), blocks.blocks.index, half, part_);
    SlotList slots = SlotList::index(file_.handle(), part_);
    for (uint32_t index = 0; index < blocks.blocks.index; ++index) {
      lmsslot& slot = take_slot(index_slot_size(half, index));
      slots.add(slot);
      if (master.empty()) continue;
      const size_t size = blocks.entries_of_index(index) * sizeof(uint16_t);
      if (!file_.read(blocks.index_block(index), {slot.data, size})) return false;
      describe_index(slot, half, blocks, master, index);
      slots.insert(slot);
    }
    return true;
  }

  bool load_data() {
    SlotList slots = SlotList::data(file_.handle(), part_);
    const lmsslot* first = region_of(cache_, part_).data.free;
    bool in_order = true;
    for (const Half half : {kLower, kUpper}) {
      uint32_t next_key = 0;
      const Section& blocks = section(half);
      for (uint32_t index = 0; index < blocks.blocks.data; ++index) {
        lmsslot* slot = region_of(cache_, part_).data.free;
        if (slot == nullptr) return true;
        if (!file_.read(blocks.data_block(index), slot->data)) return false;
        describe_data(*slot, index + 1, half, file_.is_wide(), part_);
        // A class before the first message, in a block to itself, is not that of message 65535.
        if (index == 0 && blocks.blocks.data > 1 && slot->lower.first == kNoKey) slot->lower = {};
        const lmsrange& range = range_of(*slot, half);
        in_order = in_order && range.first >= next_key && range.last >= range.first;
        if (range.count != 0) next_key = range.last + 1;
        slots.insert(*slot);
      }
    }
    if (in_order) cache_.all_blocks[part_] = first;
    state_of(file_.handle(), part_) = LMS_PART_CACHED;
    return true;
  }

  const MessageFile file_;
  const Layout layout_;
  lmscbuf& cache_;
  const Part part_;
  MutableByteSpan room_;
};

void mark_unusable(void* cache) { store<uint8_t>(cache, LMS_CACHE_UNUSABLE); }

// The buffer's header, if the handle can take it.
lmscbuf* attachable(const lmshnd& handle, void* cache) {
  if (handle.message_state != LMS_PART_OPEN || cache == nullptr) return nullptr;
  return load<uint8_t>(cache) == LMS_CACHE_UNUSABLE ? nullptr : static_cast<lmscbuf*>(cache);
}

MutableByteSpan regions_of(lmscbuf& cache) {
  return mutable_byte_span(&cache, cache.size).subspan(sizeof cache);
}

void attach(lmshnd& handle, lmscbuf& cache, MutableByteSpan messages, bool prime_messages,
            MutableByteSpan classes, bool prime_classes) {
  handle.cache = &cache;
  if (!RegionSetup(handle, kMessages, messages).run(prime_messages)) {
    handle.cache = nullptr;
    return;
  }
  RegionSetup(handle, kClasses, classes).run(prime_classes);
  if (handle.message_state == LMS_PART_CACHED && handle.class_state == LMS_PART_CACHED) {
    MessageFile::primary(handle).close();
  }
}

}  // namespace
}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

void lmsacin(void* cache, size_t size, ub4 mode) { lmsaci1(cache, size, 0, mode); }

void lmsaci1(void* cache, size_t size, size_t reserve, ub4 mode) {
  if (cache == nullptr || size == 0) return;
  if (reserve > size || size - reserve < sizeof(lmscbuf)) return mark_unusable(cache);
  std::memset(cache, 0, size);
  auto* header = static_cast<lmscbuf*>(cache);
  header->size = size;
  header->reserve = reserve;
  if (mode != LMS_CACHE_SINGLE_ENTRIES) {
    header->flags = LMS_CACHE_MESSAGE_BLOCKS | LMS_CACHE_CLASS_BLOCKS;
  }
}

void lmsacbn(lmshnd* handle, void* cache, ub4 prime) {
  lmscbuf* header = attachable(*handle, cache);
  if (header != nullptr) attach(*handle, *header, regions_of(*header), prime != 0, {}, false);
}

void lmsacb(lmshnd* handle, void* cache, ub4 prime_messages, ub4 prime_classes, size_t class_size) {
  lmscbuf* header = attachable(*handle, cache);
  if (header == nullptr) return;
  const MutableByteSpan room = regions_of(*header);
  if (room.size() < class_size) return mark_unusable(cache);
  const size_t message_size = (room.size() - class_size) / kAlignment * kAlignment;
  attach(*handle, *header, room.first(message_size), prime_messages != 0,
         room.subspan(message_size, class_size), prime_classes != 0);
}
