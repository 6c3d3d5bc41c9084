// A zone file that is open for reading.
#pragma once

#include <tesselcore/os_file.h>

#include <utility>

namespace tessel::timezone {

class InputFile {
 public:
  // With SLF_PACKED a data library may serve the file, which can then not be positioned.
  InputFile(const char* path, ub4 packed_flags)
      : stream_(SlfFopen(path, nullptr, SLF_READ, 0, SLF_NAMED_FILE, &error_, packed_flags)) {}
  InputFile(const InputFile&) = delete;
  InputFile& operator=(const InputFile&) = delete;
  ~InputFile() { close(); }

  // Null when it could not be opened.
  SlfStream* stream() const { return stream_; }

  bool read_exactly(void* buffer, ub4 size) {
    return SlfFread(stream_, buffer, size, &error_) == size;
  }

  bool close() {
    SlfStream* stream = std::exchange(stream_, nullptr);
    if (stream == nullptr || SlfFclose(stream, &error_, 0) == 0) return true;
    SlfFclose(stream, &error_, 0);  // frees the handle
    return false;
  }

 private:
  SlosError error_;
  SlfStream* stream_;
};

}  // namespace tessel::timezone
