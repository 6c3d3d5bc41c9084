#include "messages/compiler/section_writer.h"

#include <cstdio>

namespace tessel::messages {

const WriteFailures& write_failures(Part part) {
  static constexpr WriteFailures kFailures[] = {
      {"Unable to write master index block\n", "Unable to write message index block\n",
       "Unable to write message block\n"},
      {"Unable to write master class index block\n", "Unable to write class index block\n",
       "Unable to write class data block\n"}};
  return kFailures[part];
}

bool succeeded(const slmserr& error) {
  char text[512];
  if (error.code != 0) slmspe(&error, text, sizeof text);
  return error.code == 0;
}

bool write_block(slmsfile& file, uint32_t block, const void* bytes, const char* failure) {
  if (lmsgfwm(&file, block, bytes)) return true;
  std::fputs(failure, stderr);
  return false;
}

void report_too_many_messages() { std::fputs("Message file contains to many messages\n", stderr); }

bool SectionWriter::add(const Record& record, const char* text) {
  const size_t records = count_ + 2;  // with the new one and the end record
  const size_t needed =
      DataView::kCountSize + records * Record::size(wide_) + text_size_ + record.length;
  if (needed > LMS_BLOCK_SIZE) {
    if (!close_data_block()) return false;
    if (file_ != nullptr && data_blocks_ % kEntriesPerIndex == 0) {
      if (!close_index_block()) return false;
      if (index_blocks_ == kEntriesPerIndex) {
        report_too_many_messages();
        return false;
      }
    }
  }
  record.write(records_end(), wide_);
  copy_bytes(&texts_[text_size_], byte_span(text, record.length));
  ++count_;
  text_size_ += record.length;
  last_key_ = record.key;
  return true;
}

bool SectionWriter::finish() {
  if (!close_data_block()) return false;
  return file_ == nullptr || (close_index_block() && write_block(*file_, section_.master_block,
                                                                 master_.data(), failures_.master));
}

bool SectionWriter::close_data_block() {
  if (file_ != nullptr) {
    lmsgcmt(block_.data(), count_, DataView::kCountSize, records_end(),
            &block_[DataView::kCountSize], texts_.data(), text_size_, wide_);
    if (!write_block(*file_, section_.data_block(data_blocks_), block_.data(), failures_.data)) {
      return false;
    }
  }
  index_[data_blocks_++ % kEntriesPerIndex] = last_key_;
  block_ = {};
  count_ = 0;
  text_size_ = 0;
  return true;
}

bool SectionWriter::close_index_block() {
  if (!write_block(*file_, section_.index_block(index_blocks_), index_.data(), failures_.index)) {
    return false;
  }
  master_[index_blocks_++] = last_key_;
  index_ = {};
  return true;
}

}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

void lmsgcmh(ub1** entry, const void* record, ub1** staged, const void* text, boolean wide) {
  const size_t length = Record::read(record, wide).length;
  copy_bytes(*entry, byte_span(record, Record::size(wide)));
  copy_bytes(*staged, byte_span(text, length));
  *entry += Record::size(wide);
  *staged += length;
}

void lmsgcch(ub1** entry, const void* record, ub1** staged, const void* text, boolean wide) {
  lmsgcmh(entry, record, staged, text, wide);
}

void lmsgcmt(ub1* block, ub2 count, size_t count_size, ub1* entries_end, ub1* entries,
             const void* staged, size_t staged_size, boolean wide) {
  const size_t record_size = Record::size(wide);
  store<uint16_t>(block, count);
  copy_bytes(entries_end + record_size, byte_span(staged, staged_size));
  auto offset = static_cast<uint16_t>(count_size + record_size * (count + 1));
  for (ub1* entry = entries; entry < entries_end; entry += record_size) {
    Record record = Record::read(entry, wide);
    const uint16_t length = record.length;
    record.length = offset;
    record.write(entry, wide);
    offset += length;
  }
  Record{.length = offset}.write(entries_end, wide);
}

void lmsgcct(ub1* block, ub2 count, size_t count_size, ub1* entries_end, ub1* entries,
             const void* staged, size_t staged_size, boolean wide) {
  lmsgcmt(block, count, count_size, entries_end, entries, staged, staged_size, wide);
}

boolean lmsgfwm(slmsfile* file, ub2 block, const void* bytes) {
  slmserr error;
  slmscw(&error, file, offset_of_block(block), bytes, LMS_BLOCK_SIZE);
  return succeeded(error);
}
