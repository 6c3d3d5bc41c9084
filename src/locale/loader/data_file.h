// Reading a language-data file, whether it lies in a directory or in a packed library.
//
//   const DataFile file(open_data_file(Directory::kStandard, "lx1boot"));
//   if (!file.read(header)) return nullptr;
#pragma once

#include <tesselcore/locale_loader.h>

#include <string_view>

#include "base/bytes.h"

namespace tessel::locale {

inline constexpr const char* kDataFileExtension = ".nlb";

// Tells the packed-file layer where the language data may be packed. The first call starts the
// core runtime, which has locks of its own, so it is not made under the global lock.
// False when it lacked a descriptor or memory, so that a later try may find a data library.
bool register_packed_data();

// The value of an environment variable, unterminated; empty if it is not set or does not fit.
std::string_view read_variable(std::string_view name, std::span<char> buffer);

enum class Directory { kStandard, kOldFormat, kProfile };

slxcf* open_data_file(Directory directory, const char* name);

// Whether there are `size` more bytes to read. Ask before making room for a size that a file
// claims.
bool holds(const slxcf* file, size_t size);

// Owns an open file, or null.
class DataFile {
 public:
  explicit DataFile(slxcf* file) : file_(file) {}
  ~DataFile() { slxcfct(file_); }
  DataFile(const DataFile&) = delete;
  DataFile& operator=(const DataFile&) = delete;

  bool holds(size_t size) const { return locale::holds(file_, size); }

  // Whether the file held enough to fill the whole buffer.
  bool read(MutableByteSpan buffer) const;

 private:
  slxcf* file_;
};

}  // namespace tessel::locale
