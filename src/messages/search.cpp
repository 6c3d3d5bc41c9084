#include "messages/search.h"

namespace tessel::messages {

std::optional<Entry> Search::entry() {
  if (file_.cache() != nullptr) {
    if (file_.cache()->all_blocks[part_] != nullptr) return entry_of_all();
    SlotList slots = SlotList::data(file_.handle(), part_);
    if (lmsslot* slot = slots.find(key_)) {
      const std::optional<Entry> found = find_in(slot->data);
      if (found) slots.move_to_front(*slot);
      return found;
    }
    if (state_of(file_.handle(), part_) == LMS_PART_CACHED) return std::nullopt;
  }
  return read_entry();
}

// With every block at hand, it takes no list, whose length would count.
std::optional<Entry> Search::entry_of_all() {
  const Layout layout = file_.layout();
  const uint32_t before = key_.half == kLower ? 0 : layout.section(kLower, part_).blocks.data;
  const lmsslot* first = file_.cache()->all_blocks[part_] - before;
  const uint32_t count = layout.section(key_.half, part_).blocks.data;
  const auto range = [&](uint32_t at) { return range_of(first[-ptrdiff_t{at}], key_.half); };
  // The first block may cover no key; no other does.
  const uint32_t at = first_not_below(0, count, [&](uint32_t block) {
    return range(block).count == 0 || range(block).last < key_.value;
  });
  const bool is_covered = at < count && range(at).first <= key_.value;
  return is_covered ? find_in(first[-ptrdiff_t{at}].data) : std::nullopt;
}

uint32_t Search::index_position() { return master_index(section(), block_).find(key_.value); }

uint32_t Search::data_block() {
  const Section blocks = section();
  const uint32_t position = data_position(blocks);
  return position == LMS_NONE ? LMS_NONE : blocks.data_block(position);
}

// Empty when it cannot be read.
IndexView Search::master_index(const Section& section, Block& room) {
  lmscbuf* cache = file_.cache();
  const uint8_t* copy = cache != nullptr ? region_of(*cache, part_).master[key_.half] : nullptr;
  const bool at_hand =
      section.exists() && (copy != nullptr || file_.read(section.master_block, room));
  return {copy != nullptr ? copy : room.data(), at_hand ? section.blocks.index : 0, key_.half,
          part_};
}

// Which of the section's data blocks.
uint32_t Search::data_position(const Section& section) {
  if (file_.cache() == nullptr) return read_index(section, nullptr);
  SlotList slots = SlotList::index(file_.handle(), part_);
  lmsslot* slot = slots.find(key_);
  if (slot == nullptr) {
    return has_cache_flag(complete_index_flag(part_)) ? LMS_NONE
                                                      : read_index(section, slots.choose());
  }
  slots.move_to_front(*slot);
  const lmsrange& range = range_of(*slot, key_.half);
  const uint32_t position = IndexView(slot->data, range.count, key_.half, part_).find(key_.value);
  return position == LMS_NONE ? LMS_NONE : (range.ordinal - 1) * kEntriesPerIndex + position;
}

// The same from the file, through `slot` unless that is null.
uint32_t Search::read_index(const Section& section, lmsslot* slot) {
  Block master_block;
  const IndexView master = master_index(section, master_block);
  const uint32_t index = master.find(key_.value);
  if (index == LMS_NONE) return LMS_NONE;

  const MutableByteSpan bytes = slot != nullptr ? MutableByteSpan(slot->data) : block_;
  if (!file_.read(section.index_block(index), bytes)) {
    if (slot != nullptr) SlotList::index(file_.handle(), part_).release(*slot);
    return LMS_NONE;
  }
  const uint32_t position =
      IndexView(bytes.data(), section.entries_of_index(index), key_.half, part_).find(key_.value);
  if (slot != nullptr) {
    describe_index(*slot, key_.half, section, master, index);
    if (position != LMS_NONE) SlotList::index(file_.handle(), part_).insert(*slot);
  }
  return position == LMS_NONE ? LMS_NONE : index * kEntriesPerIndex + position;
}

std::optional<Entry> Search::read_entry() {
  const Section blocks = section();
  const uint32_t position = data_position(blocks);
  if (position == LMS_NONE) return std::nullopt;
  const uint32_t block = blocks.data_block(position);

  lmsslot* slot =
      file_.cache() != nullptr ? SlotList::data(file_.handle(), part_).choose() : nullptr;
  const bool into_slot = slot != nullptr && has_cache_flag(whole_blocks_flag(part_));
  const MutableByteSpan bytes = into_slot ? MutableByteSpan(slot->data) : block_;
  if (!file_.read(block, bytes)) {
    if (into_slot) SlotList::data(file_.handle(), part_).release(*slot);
    return std::nullopt;
  }
  const std::optional<Entry> found = find_in(bytes.data());

  const bool keeps_entry =
      slot != nullptr && found && (into_slot || found->text.size() <= kMaxSingleEntryText);
  if (keeps_entry && !into_slot) write_single_entry(slot->data, *found, file_.is_wide());
  // A slot that was overwritten may still be listed, so it is described even without a find.
  if (keeps_entry || into_slot) {
    describe_data(*slot, position + 1, key_.half, file_.is_wide(), part_);
  }
  if (keeps_entry) SlotList::data(file_.handle(), part_).insert(*slot);
  return found;
}

}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

boolean lmsaprb(lmshnd* handle, ub2 block, void* buffer) {
  const HandleLock lock(*handle, handle->cache_lock);
  return MessageFile::current(*handle).read(block, mutable_byte_span(buffer, LMS_BLOCK_SIZE));
}

ub4 lmsapmn(lmshnd* handle, ub4 number, ub4 kind) {
  const HandleLock lock(*handle, handle->cache_lock);
  return Search(MessageFile::current(*handle), part_of_kind(kind), number).index_position();
}

ub4 lmsapbn(lmshnd* handle, ub4 number) {
  const HandleLock lock(*handle, handle->cache_lock);
  return Search(MessageFile::current(*handle), kMessages, number).data_block();
}

ub4 lmsapcb(lmshnd* handle, ub4 number) {
  const HandleLock lock(*handle, handle->cache_lock);
  return Search(MessageFile::current(*handle), kClasses, number).data_block();
}

ub4 lmsapni(lmshnd* handle, lmsslot* slot, const ub2* entries, ub4 count, ub4 number, ub4 kind) {
  if (entries == nullptr && slot == nullptr) return LMS_NONE;
  const HandleLock lock(*handle, handle->cache_lock);
  const Key key = key_of(number);
  const Part part = part_of_kind(kind);
  const void* bytes = entries != nullptr ? static_cast<const void*>(entries) : slot->data;
  if (slot != nullptr && MessageFile::current(*handle).cache() != nullptr) {
    SlotList::index(*handle, part).move_to_front(*slot);
  }
  return IndexView(bytes, count, key.half, part).find(key.value);
}

ub4 lmsapnm(const void* block, ub4 number, ub2 format) {
  return DataView(block, is_wide(format), kMessages).position_of(key_of(number).value);
}

ub4 lmsapnc(const void* block, ub4 number, ub2 format) {
  return DataView(block, is_wide(format), kClasses).position_of(key_of(number).value);
}
