// Appending to a repository's current file, and rotating it.
#pragma once

#include <sys/types.h>
#include <tesselcore/diaglog_system.h>

#include "base/bytes.h"

namespace tessel::diaglog {

// Where a turn has left a file.
struct FileEnd {
  dev_t device;
  ino_t file;
  int64_t size;
  bool operator==(const FileEnd&) const = default;
};

// What a writer keeps from one turn to the next.
struct TurnMemory {
  // Where the last one ended. The file needs no look while it ends there.
  FileEnd last_end;
  // What may pass has been waited out in vain, and nothing has been written since.
  bool has_given_up;
};

// What a message begins and ends with. Both are empty for bytes of no known form.
struct MessageMarks {
  ByteSpan opening;
  ByteSpan closing;
};

// One turn at the current file, whose bytes get there together, or not at all. No other writer has
// the file until finish().
class Appender {
 public:
  // The file is one that has room for `length` bytes, and does not end inside a message.
  Appender(sldmrepository& repository, size_t length, MessageMarks marks, TurnMemory& memory);

  // Does nothing after a failure.
  void write(ByteSpan bytes);

  // Returns a ZIR_ result.
  ub4 finish();

 private:
  ub4 open(size_t length, MessageMarks marks);

  sldmrepository& repository_;
  TurnMemory& memory_;
  FileEnd start_{};  // before this turn
  int64_t written_ = 0;
  ub4 result_;
};

// Ends a turn that a caller's allocator has left by a jump, if there is one.
void end_abandoned_turn(sldmrepository& repository);

// A turn of one piece.
ub4 append_to_log(sldmrepository& repository, ByteSpan bytes, MessageMarks marks,
                  TurnMemory& memory);

}  // namespace tessel::diaglog
