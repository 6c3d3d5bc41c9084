#include "base/owned_memory.h"
#include "file/file_object.h"

namespace tessel::file {

lfifile* make_standard_file(StandardStream which) {
  constexpr uint64_t kBlockSize = 32768;
  auto* file = create<lfifile>();
  if (file == nullptr) return nullptr;
  file->open = true;
  file->standard = true;
  file->access = kAccessSequential;
  file->block_size = kBlockSize;
  file->caller_value = 1;
  if (which == StandardStream::kInput) {
    file->stream = stdin;
    file->open_type = kOpenInput;
    file->record_format = kFormatStandardStream;
  } else {
    file->stream = which == StandardStream::kOutput ? stdout : stderr;
    file->open_type = kOpenOutput;
    file->record_format = kFormatStandardStream | kFormatWriteAsIs;
  }
  return file;
}

sword free_standard_file(const Step&, lfifile* file) {
  destroy(file);
  return 0;
}

}  // namespace tessel::file
