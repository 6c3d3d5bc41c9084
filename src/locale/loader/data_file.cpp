/*
 * Opens, reads and closes the locale's data files, which lie either in the file system or inside a
 * packed file. slxcfot makes the handle and chooses how it is opened; from then on `packed` tells
 * the two kinds apart, and reads of both come together in read_bytes. A file to be written is
 * created through a descriptor, under a temporary name if its own is taken, and in that case gets
 * its own name in slxcfct. The handle belongs to the caller until slxcfct takes it back.
 */
#include "locale/loader/data_file.h"

#include <fcntl.h>
#include <tesselcore/os_calls.h>
#include <tesselcore/packed_file.h>

#include <algorithm>

#include "base/byte_writer.h"
#include "base/owned_memory.h"
#include "locale/loader/shortage.h"
#include "platform/environment/setting.h"
#include "platform/files/path.h"
#include "platform/memory/pages.h"
#include "platform/system/file_system.h"

// A file is open either by its descriptor or as a packed file.
struct slxcf {
  tessel::Owned<char> path;
  tessel::Owned<char> temporary_path;  // set while a new file is written to replace `path`
  int descriptor = -1;
  LfvFile* packed = nullptr;
};

namespace tessel::locale {
namespace {

constexpr const char* kPackedArea = "nls";
constexpr const char* kFullPackage = "kxtfull";
constexpr std::string_view kSmallPackage = "kxtlang";
constexpr size_t kDirectorySize = 512;
constexpr ub4 kNewFilePermissions = 0644;

bool in_packed_mode() { return lfvIsVfsMode(kPackedArea, LFV_BY_COMPONENT, LFV_USE_DEFAULT) != 0; }

struct Path {
  std::string_view directory;
  std::string_view subdirectory;
  std::string_view name;
  std::string_view extension;

  // With the separators and the NUL.
  size_t longest() const {
    return directory.size() + subdirectory.size() + name.size() + extension.size() + 3;
  }

  void write(char* out) const {
    ByteWriter path(out, longest());
    platform::append_folder(path, directory);
    platform::append_folder(path, subdirectory);
    path.append(name);
    path.append(extension);
    path.terminate();
  }

  Owned<char> text() const {
    Owned<char> out = allocate_array<char>(longest());
    if (out) write(out.get());
    return out;
  }
};

// The small package keeps its files in a folder of its own name.
std::string_view package_folder() {
  char package[LFV_NAME_SIZE];
  lfvpkgname(kPackedArea, package, sizeof package);
  // The view must be of the constant, as `package` ends with this function.
  return package == kSmallPackage ? kSmallPackage : "";
}

bool lacks_memory() {
  ShortageWatch::note(LX_STATUS_OUT_OF_MEMORY);
  return false;
}

bool open_for_reading(slxcf& file, Path path) {
  const bool packed = in_packed_mode();
  if (packed) path.subdirectory = package_folder();
  file.path = path.text();
  if (!file.path) return lacks_memory();
  if (packed) {
    SlosError error = {};
    file.packed = lfvopen(file.path.get(), &error, 0);
    return error.code == SLOS_OTHER ? lacks_memory() : file.packed != nullptr;
  }
  file.descriptor = ssOswOpen(file.path.get(), O_RDONLY | O_CLOEXEC, 0);
  if (file.descriptor < 0) note_failed_open(file.path.get(), errno);
  return file.descriptor >= 0;
}

// A new file, so that nothing is written through a link that bears its name.
bool create_file(slxcf& file, const char* path) {
  file.descriptor = ssOswOpen(path, O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, kNewFilePermissions);
  return file.descriptor >= 0;
}

bool open_for_writing(slxcf& file, Path path) {
  file.path = path.text();
  if (!file.path) return false;
  if (create_file(file, file.path.get())) return true;
  if (errno != EEXIST) return false;
  // The extension is replaced, not added to: "abc.nlb" is written as "abc.tmp" in the same folder,
  // to be renamed onto the old file later. A leftover must be removed first because create_file
  // refuses a name that exists.
  path.extension = ".tmp";
  file.temporary_path = path.text();
  if (!file.temporary_path) return false;
  platform::remove_file(file.temporary_path.get());  // what an earlier writer may have left
  return create_file(file, file.temporary_path.get());
}

size_t read_bytes(slxcf& file, MutableByteSpan buffer) {
  if (file.packed == nullptr) return platform::read_fully(file.descriptor, buffer);
  // One packed read is limited to INT32_MAX bytes, and an error in it looks like the end of the
  // file.
  const auto wanted = static_cast<ub4>(std::min<size_t>(buffer.size(), INT32_MAX));
  const auto count = lfvread(file.packed, buffer.data(), wanted);
  return count < 0 ? 0 : static_cast<size_t>(count);
}

bool name_directory(std::span<char> out, const char* variable, std::string_view below) {
  // Keeps room for `below`, which is then written over the NUL. With 512 bytes and "nls/data", 504
  // are left for the variable; "/opt/vlm" becomes "/opt/vlm/" with length 9, and then
  // "/opt/vlm/nls/data".
  const sb4 length = slxldgnv(variable, out.data(), out.size() - below.size());
  if (length < 1) return false;
  copy_terminated(out.subspan(length), below);
  return true;
}

bool find_directory(std::span<char> out, Directory directory) {
  switch (directory) {
    case Directory::kProfile: return name_directory(out, "VLM_NLS_PROFILE33", "");
    case Directory::kOldFormat:
      return name_directory(out, platform::kHomeVariable.data(), "nls/data/9idata");
    case Directory::kStandard: break;
  }
  // In packed mode VLM_NLS10 is ignored. Otherwise it goes first, and the folder below the home
  // directory serves if it is unset or too long.
  return (!in_packed_mode() && name_directory(out, "VLM_NLS10", "")) ||
         name_directory(out, platform::kHomeVariable.data(), "nls/data");
}

}  // namespace

bool register_packed_data() {
  // Only a lack of memory counts as failure; any other result is let through.
  return lfvini2(LFV_MODE_LIBRARY, kPackedArea, kFullPackage, nullptr, nullptr, LFV_USE_DEFAULT) !=
         LFV_ERROR_NO_MEMORY;
}

std::string_view read_variable(std::string_view name, std::span<char> buffer) {
  const int length = platform::read_setting(name, buffer);
  // The view is into `buffer`, which must outlive it; it is empty if nothing was read.
  return {buffer.data(), length < 1 ? 0 : static_cast<size_t>(length)};
}

slxcf* open_data_file(Directory directory, const char* name) {
  char folder[kDirectorySize];
  return find_directory(folder, directory) ? slxcfot(folder, name, kDataFileExtension, "r")
                                           : nullptr;
}

bool holds(const slxcf* file, size_t size) {
  if (file == nullptr) return false;
  const LfvFile* packed = file->packed;
  return size <= (packed != nullptr ? packed->size - packed->position
                                    : platform::bytes_left(file->descriptor));
}

bool DataFile::read(MutableByteSpan buffer) const {
  if (file_ == nullptr) return false;
  platform::expect_writing(buffer);
  return read_bytes(*file_, buffer) == buffer.size();
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

slxcf* slxcfot(const char* directory, const char* name, const char* extension, const char* mode) {
  if (name == nullptr || extension == nullptr) return nullptr;
  Owned<slxcf> file = make_owned<slxcf>();
  if (!file) {
    lacks_memory();
    return nullptr;
  }
  const Path path = {directory == nullptr ? "" : directory, "", name, extension};
  // Only the mode "r" reads. Any other, a null one included, creates a file.
  const bool reading = mode != nullptr && std::string_view(mode) == "r";
  const bool opened = reading ? open_for_reading(*file, path) : open_for_writing(*file, path);
  return opened ? file.release() : nullptr;
}

sword slxcfct(slxcf* file) {
  const Owned<slxcf> owned(file);
  if (file == nullptr) return 0;
  if (file->packed != nullptr) return lfvclose(file->packed);
  // A failed close returns before the renaming, so an older file stays in place. The handle is
  // freed on this path as on the others.
  if (ssOswClose(file->descriptor) != 0) return -1;
  if (!file->temporary_path) return 0;
  return platform::rename_path(file->temporary_path.get(), file->path.get()) ? 0 : -1;
}

void slxcfna(char* out, const char* directory, const char* name, const char* extension) {
  if (name == nullptr || extension == nullptr) return;
  // `out` comes without a size, so it must have room for longest() bytes: the lengths of the parts
  // and 3 more.
  Path{directory == nullptr ? "" : directory, "", name, extension}.write(out);
}

sb8 slxcfrtlfv(void* buffer, size_t size, size_t count, slxcf* file) {
  if (size == 0 || count == 0) return 0;
  // The result is in bytes, not records: if 10 records of 4 bytes are asked for and 22 bytes are
  // read, it is 22. Nothing read gives -1, whether at the end or after an error.
  const size_t length = read_bytes(*file, mutable_byte_span(buffer, size * count));
  return length == 0 ? -1 : static_cast<sb8>(length);
}

sb8 slxcfstlfv(slxcf* file, sb8 offset, sword origin) {
  if (file->packed == nullptr) return platform::seek(file->descriptor, offset, origin);
  SlosError error;
  if (lfvseek(file->packed, &error, static_cast<ub4>(offset), static_cast<ub1>(origin)) != 0)
    return -1;
  return lfvpos(file->packed);
}

sword slxcfgclfv(slxcf* file) {
  uint8_t byte = 0;
  return read_bytes(*file, {&byte, 1}) == 1 ? byte : -1;
}

sb8 slxcrl(char* buffer, size_t size, slxcf* file) {
  if (size == 0) return -1;
  size_t length = 0;
  sword byte = -1;
  // One place is kept for the NUL. With `size` 4, the line "abcdef" comes as "abc", then "def",
  // then an empty line for the newline, which is read but not stored.
  while (length + 1 < size) {
    byte = slxcfgclfv(file);
    if (byte < 0 || byte == '\n') break;
    buffer[length++] = static_cast<char>(byte);
  }
  buffer[length] = '\0';
  // An empty line gives 0 and the end of the file -1, while a last line without a newline is still
  // returned.
  return length == 0 && byte < 0 ? -1 : static_cast<sb8>(length);
}

sb4 slxldgnv(const char* variable, char* buffer, size_t size) {
  const int found = tessel::platform::read_setting(variable, {buffer, size});
  if (found < 1) return found;
  auto length = static_cast<size_t>(found);
  // A value of 8 characters without a slash needs 10 bytes: the slash makes it 9, and the NUL
  // comes after. With a buffer of 9 the result is -1.
  if (buffer[length - 1] != '/' && length < size) buffer[length++] = '/';
  if (length >= size) return -1;
  buffer[length] = '\0';
  return static_cast<sb4>(length);
}
