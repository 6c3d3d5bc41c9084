// The system's side of an open file: a descriptor, or for the standard streams and most of block
// mode a stream of the C library. Its operations report the system's failures; a result that is not
// a count is 0 or LFI_FAILED.
#pragma once

#include <cstdio>
#include <optional>

#include "base/bytes.h"
#include "base/owned_memory.h"
#include "file/step.h"
#include "platform/system/file_system.h"

namespace tessel::file {

inline constexpr uint32_t kPermissionBits = 0777;

// The three words and the block size of lfifini().
struct Options {
  uint16_t open_type = 0;
  uint16_t access = 0;
  uint16_t format = 0;
  uint64_t block_size = 0;

  // Whether any of these bits is set.
  bool has(uint16_t open_type_bits) const { return (open_type & open_type_bits) != 0; }
  bool has_format(uint16_t bits) const { return (format & bits) != 0; }

  bool is_random() const { return (access & LFIOPTY_RANDOM) != 0; }
  bool writes() const { return has(LFIOPTY_OUTPUT | LFIOPTY_APPEND); }
  // The LFIOPTY_* bits of input, output and append.
  uint16_t direction() const {
    return open_type & (LFIOPTY_INPUT | LFIOPTY_OUTPUT | LFIOPTY_APPEND);
  }
};

// Checks that the directory of a file is in canonical form; an empty one is the current.
sword check_real_path(const Step& step, std::string_view directory);

// Checks that a name is no symbolic link, and not one of several of its file.
sword check_no_link(const Step& step, const char* path);

// As open(), which a signal does not end while a FIFO waits for its other end.
int open_descriptor(const char* path, int flags, uint32_t permissions);

sword remove_file(const Step& step, const char* path);

class Channel {
 public:
  enum class Opened { kYes, kNameTaken, kFailed };

  Channel() = default;
  explicit Channel(FILE* standard_stream) : stream_(standard_stream) {}

  // Output without LFIOPTY_OVERWRITE creates the file or finds its name taken, which is not
  // reported. The umask applies to `permissions`.
  Opened open(const Step& step, const char* path, const Options& options, uint32_t permissions);
  sword close(const Step& step);

  // For a file that is to replace this one: nobody else may read or write it. Where the system
  // keeps the group from it, another group has no more rights than all have.
  void take_rights_of(const platform::FileStatus& replaced);

  // Whether bytes that were meant for the file may be missing from it.
  bool has_lost_data() const { return lost_data_; }
  void note_lost_data() { lost_data_ = true; }

  // Descriptors. One read gives a count, 0 at the end, or -1 with nothing reported.
  int64_t read_some(MutableByteSpan buffer);
  int64_t write_some(const Step& step, ByteSpan bytes);
  // Takes what it has written off `bytes`, also when it fails.
  sword write_all(const Step& step, ByteSpan& bytes);
  sword seek_record(const Step& step, uint64_t record, uint64_t record_size);

  // Streams. Reading gives LFI_END_OF_FILE at the end; read_byte() does not report a failure.
  int64_t read_stream(const Step& step, MutableByteSpan buffer);
  int read_byte();
  sword write_stream(const Step& step, ByteSpan bytes, const char* routine);
  sword seek_stream(const Step& step, int origin, uint64_t distance, bool forward);
  sword tell_stream(const Step& step, uint64_t& position);

  // Does nothing for a descriptor.
  sword flush(const Step& step);

 private:
  sword prepare(const Step& step, const Options& options);
  int64_t read_through_window(MutableByteSpan buffer);
  bool move_position(int origin, int64_t offset);
  // To be called before the C library would do so itself. What it cannot write, it drops.
  bool write_out();

  int descriptor_ = -1;
  // Of a regular file that is read or has random access: one that a fork does not share.
  std::optional<int64_t> position_;
  FILE* stream_ = nullptr;
  // Block input from a regular file has these in place of a stream, whose offset a forked process
  // would move, even by its exit.
  Owned<uint8_t> window_;
  size_t window_size_ = 0;
  ByteSpan unread_;  // of the window; they end at `position_`
  bool lost_data_ = false;
};

}  // namespace tessel::file
