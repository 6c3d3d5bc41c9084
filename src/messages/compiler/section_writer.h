// Packs ascending entries into the data blocks of one section, and writes those with their index
// and master index. It holds one block of each level. Without a file it only counts, by the same
// rule, so that the count describes what a second run writes.
#pragma once

#include "messages/format.h"

namespace tessel::messages {

// The diagnostics for a block of a part that cannot be written.
struct WriteFailures {
  const char* master;
  const char* index;
  const char* data;
};

const WriteFailures& write_failures(Part part);

// Prints the text of a record that holds a failure.
bool succeeded(const slmserr& error);

// Prints the system's reason and `failure` when it cannot.
bool write_block(slmsfile& file, uint32_t block, const void* bytes, const char* failure);

void report_too_many_messages();

class SectionWriter {
 public:
  SectionWriter(slmsfile* file, const Section& section, Part part, bool wide)
      : file_(file), section_(section), failures_(write_failures(part)), wide_(wide) {}

  // These print why they fail. A finished section has at least one data block.
  bool add(const Record& record, const char* text);
  bool finish();

  uint32_t data_blocks() const { return data_blocks_; }

 private:
  using Index = std::array<uint16_t, kEntriesPerIndex>;

  uint8_t* records_end() { return &block_[DataView::kCountSize + count_ * Record::size(wide_)]; }
  bool close_data_block();
  bool close_index_block();

  slmsfile* file_;
  Section section_;
  const WriteFailures& failures_;
  bool wide_;

  Block block_ = {};
  Block texts_ = {};
  uint16_t count_ = 0;
  size_t text_size_ = 0;
  uint16_t last_key_ = kNoKey;

  Index index_ = {};
  Index master_ = {};
  uint32_t data_blocks_ = 0;
  uint32_t index_blocks_ = 0;
};

}  // namespace tessel::messages
