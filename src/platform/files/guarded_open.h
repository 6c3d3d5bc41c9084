// Opens a file in a folder that others may write. Between a look at the file and its open they can
// put a link, a pipe or another file in its place, or another folder in the place of one above it.
// So the folder is held open, the file is looked at and opened there, and it is emptied only after
// the open file has passed the same checks.
#pragma once

#include <sys/types.h>

#include <cstdint>

namespace tessel::platform {

enum class FolderLinks : uint8_t { kFollow, kRefuse };

enum class Refusal : uint8_t {
  kNone,
  kFolder,
  kStatus,
  kSoftLink,
  kHardLinks,
  kDirectory,
  kPipe,
  kOpen,
  kAltered,  // another file than the one that was looked at
  kEmptying
};

struct GuardedFile {
  int descriptor = -1;
  Refusal refusal = Refusal::kNone;
  bool was_open = false;  // when it was refused
};

// Opens `path` with the flags of open(). A file that does not exist yet is created exclusively. The
// call waits for nobody, and refuses a link, a file with a second name, a directory and a pipe. A
// refusal leaves errno.
GuardedFile open_guarded(const char* path, int flags, mode_t permissions, FolderLinks links);

// The file's folder alone is guarded: nobody can put a link in its way.
int open_in_real_folder(const char* path, int flags, mode_t permissions);

}  // namespace tessel::platform
