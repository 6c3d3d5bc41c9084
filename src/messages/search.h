// Finding an entry in one file: from the cache, or by way of the master index, an index block and
// a data block, which are cached on the way. At most three blocks are read. Needs the cache lock.
#pragma once

#include "messages/cache.h"

namespace tessel::messages {

class Search {
 public:
  Search(MessageFile file, Part part, uint32_t number)
      : file_(file), part_(part), key_(key_of(number)) {}

  // Its text lies in the cache or in this object.
  std::optional<Entry> entry();

  // These give LMS_NONE when the key cannot be in the file, or a read fails.
  uint32_t index_position();
  uint32_t data_block();

 private:
  Section section() const { return file_.layout().section(key_.half, part_); }
  bool has_cache_flag(uint8_t flag) const { return (file_.cache()->flags & flag) != 0; }
  std::optional<Entry> find_in(const uint8_t* block) const {
    return DataView(block, file_.is_wide(), part_).find(key_.value);
  }

  std::optional<Entry> entry_of_all();
  IndexView master_index(const Section& section, Block& room);
  uint32_t data_position(const Section& section);
  uint32_t read_index(const Section& section, lmsslot* slot);
  std::optional<Entry> read_entry();

  const MessageFile file_;
  const Part part_;
  const Key key_;
  Block block_;  // for what is not read into a slot
};

}  // namespace tessel::messages
