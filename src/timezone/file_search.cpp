// Which zone file to use. Files are judged by the first 16 bytes of their headers.
#include <tesselcore/directory.h>
#include <tesselcore/packed_file.h>
#include <tesselcore/timezone_file.h>

#include <algorithm>
#include <cstdio>

#include "base/byte_order.h"
#include "base/bytes.h"
#include "platform/environment/setting.h"
#include "platform/files/path.h"
#include "timezone/format.h"
#include "timezone/input_file.h"

namespace tessel::timezone {
namespace {

// Finds the zone file for a version and kind, and reports its path, size, version and kind.
// find_file() is the centre: with packed files it takes the one file on offer and checks it
// afterwards, otherwise it tries a named file or the expected name and falls back on scanning a
// directory. Each candidate passes through FoundFile::inspect(), and so through sldigsz(), before
// it is accepted. Several functions return a status and a size in one number, which works because
// failures lie below LDI_FILE_OK and accepted sizes do not.
constexpr ub4 kLongestPath = LDI_ZONE_PATH_SIZE - 1;
// Two ub4 and four ub2 fields come before transition_count: 2 * 4 + 4 * 2 = 16 bytes.
constexpr ub4 kCheckedHeaderSize = offsetof(ImageHeader, transition_count);
constexpr ub2 kKindBits = 0x0F;
// Neither part of the flags is shifted: 0x23 gives kind 0x03 and selector 0x20, so the directory
// constants must have their bits in the upper half.
constexpr ub2 kSelectorBits = 0xF0;

using PathSetting = platform::Setting<kLongestPath>;
constexpr auto join = platform::join_path<LDI_ZONE_PATH_SIZE>;

// An empty path means that nothing has been found. The zero size and version let the first
// suitable candidate win a comparison.
struct FoundFile {
  char path[LDI_ZONE_PATH_SIZE] = "";
  ub4 size = 0;
  ub2 version = 0;
  ub2 kind = 0;

  // Reads the header of the file at `path`. Returns an LDI_FILE_ status.
  ub4 inspect() {
    size = sLdiTZGetFileInfo(path, &kind, &version);
    // Turns any accepted size into LDI_FILE_OK and lets a failure, which is smaller, through
    // unchanged.
    return std::min<ub4>(size, LDI_FILE_OK);
  }

  void deliver(char* out_path, ub4* out_size, ub2* out_version, ub2* out_kind) const {
    // The output needs room for the whole path and its NUL. LdiTZGetPathAndSize() measures before
    // it calls, while sLdiReadDir() relies on its caller's buffer.
    std::strcpy(out_path, path);
    if (out_size != nullptr) *out_size = size;
    if (out_version != nullptr) *out_version = version;
    if (out_kind != nullptr) *out_kind = kind;
  }
};

bool is_packed() { return lfvIsVfsMode("zazevuv", LFV_BY_COMPONENT, LFV_USE_DEFAULT); }

const char* subdirectory_of(ub2 selector) {
  switch (selector) {
    case LDI_ZONE_DIRECTORY: return "zazevuv/zoneinfo";
    case LDI_ZONE_DIRECTORY_BIG: return "zazevuv/zoneinfo/big";
    case LDI_ZONE_DIRECTORY_LITTLE: return "zazevuv/zoneinfo/little";
    default: return nullptr;
  }
}

struct Wanted {
  ub1 mode;  // LDI_SCAN_ bits
  ub2 version;
  ub2 kind;
};

// `best` must arrive empty, since candidates are compared with it and its path decides the result.
// Files with an unacceptable header are passed over, but a path that does not fit ends the search.
ub4 pick_entry(SldirHandle*& listing, const char* directory, Wanted wanted, FoundFile& best) {
  SldirEntry entry;
  SlosError error;
  while (SldirRead(&listing, &entry, 1, &error) > 0) {
    if (!std::string_view(entry.name).ends_with(".dat")) continue;
    FoundFile file;
    if (!join(file.path, directory, entry.name)) return LDI_FILE_BAD_PATH;
    if (file.inspect() != LDI_FILE_OK) continue;
    const bool right_kind = file.kind == wanted.kind;
    const bool exact =
        (wanted.mode & LDI_SCAN_EXACT) && right_kind && file.version == wanted.version;
    // Only a strictly higher version replaces the best: for versions 30, 32 and 31 in that order,
    // 32 stays. Of equal ones the first listed is kept.
    const bool newer = (wanted.mode & LDI_SCAN_NEWEST) && right_kind && file.version > best.version;
    // Kind is ignored here, as this mode looks for the space that any of the files could need.
    const bool larger = (wanted.mode & LDI_SCAN_LARGEST) && file.size > best.size;
    if (exact || newer || larger) best = file;
    // Nothing later may replace an exact match, so the listing ends here.
    if (exact) break;
  }
  return best.path[0] != '\0' ? LDI_FILE_OK : LDI_FILE_NOT_FOUND;
}

ub4 scan(const char* directory, Wanted wanted, FoundFile& found) {
  // find_version() comes here with the path of a file it has just rejected. Left in place, that
  // path would make an empty scan look like a success.
  found = {};
  SldirHandle* listing = nullptr;
  SlosError error;
  if (SldirOpen(directory, &listing, &error) != 0) return LDI_FILE_NOT_FOUND;
  const ub4 status = pick_entry(listing, directory, wanted, found);
  // A listing that cannot be closed properly voids the result, even if a file was picked.
  if (SldirClose(&listing, &error) == 0) return status;
  SldirClose(&listing, &error);  // frees the handle
  return LDI_FILE_NOT_FOUND;
}

ub4 scan_selected(ub2 selector, Wanted wanted, FoundFile& found) {
  char directory[LDI_ZONE_PATH_SIZE];
  const ub4 status = sLdiGetFullPath(nullptr, directory, selector);
  return status == LDI_FILE_OK ? scan(directory, wanted, found) : status;
}

ub4 find_packed(ub2 kind, ub4 name_size, FoundFile& found) {
  ub4 status = sLdiPickOTZF(found.path);
  // This status means that no file was named in the environment. Other failures concern a file
  // that was named, and are returned without trying another.
  if (status == LDI_FILE_NOT_OPENED) {
    char name[LDI_ZONE_PATH_SIZE] = "";
    if (lfvTZFileName(name, std::min<size_t>(name_size, sizeof name), kind) != 0) {
      return LDI_FILE_NOT_SET;
    }
    status = sLdiGetFullPath(name, found.path, LDI_ZONE_DIRECTORY);
  }
  return status == LDI_FILE_OK ? found.inspect() : status;
}

ub4 find_default(ub2 kind, ub2 selector, FoundFile& found) {
  const ub4 status = sLdiPickOTZF(found.path);
  // As in find_packed(), nothing was named, so the newest file of this kind is looked for.
  if (status == LDI_FILE_NOT_OPENED) {
    return scan_selected(selector, {LDI_SCAN_NEWEST, 0, kind}, found);
  }
  if (status != LDI_FILE_OK) return status;
  // A named file that is not acceptable is an error and is not replaced by a scan. Its kind is not
  // compared with the one wanted.
  return found.inspect() == LDI_FILE_OK ? LDI_FILE_OK : LDI_FILE_NOT_OPENED;
}

ub4 find_version(ub2 version, ub2 kind, ub2 selector, FoundFile& found) {
  if (kind != LTZ_KIND_SMALL && kind != LTZ_KIND_LARGE) return LDI_FILE_NOT_SET;
  char name[32];
  // Version 32 gives timezone_32.dat or timezlrg_32.dat. The longest result, for 65535, has 18
  // characters.
  std::snprintf(name, sizeof name, "%s_%u.dat", kind == LTZ_KIND_SMALL ? "timezone" : "timezlrg",
                unsigned{version});
  const ub4 status = sLdiGetFullPath(name, found.path, selector);
  if (status != LDI_FILE_OK || found.inspect() == LDI_FILE_OK) return status;
  // Reached when the expected name leads to no acceptable file. The scan goes by headers, so it
  // can find the version under another name.
  return scan_selected(selector, {LDI_SCAN_EXACT, version, kind}, found);
}

ub4 find_file(ub2 version, ub2 flags, ub4 path_size, FoundFile& found) {
  const ub2 kind = flags & kKindBits;
  const ub2 selector = flags & kSelectorBits;
  if (!is_packed()) {
    return version == 0 ? find_default(kind, selector, found)
                        : find_version(version, kind, selector, found);
  }
  const ub4 status = find_packed(kind, path_size, found);
  // A packed search cannot choose by version, so its result is compared afterwards. For version 0
  // any kind will do.
  const bool is_wanted = version == 0 || (found.version == version && found.kind == kind);
  return status != LDI_FILE_OK || is_wanted ? status : ub4{LDI_FILE_WRONG_HEADER};
}

}  // namespace
}  // namespace tessel::timezone

using namespace tessel;
using namespace tessel::timezone;

ub4 sldigsz(const void* bytes, ub4 length, ub2* version, ub2* kind) {
  if (length < kCheckedHeaderSize) return LDI_FILE_TOO_SHORT;
  ImageHeader header;
  // Fills just the first 16 bytes. The remaining fields of `header` stay unset and must not be
  // read here.
  std::memcpy(&header, bytes, kCheckedHeaderSize);
  // A file of the other byte order is accepted too. If the magic is wrong in both orders, the next
  // test fails.
  const bool swapped = header.magic != kMagic;
  const auto native = [&](auto field) { return swapped ? byte_swapped(field) : field; };
  if (native(header.magic) != kMagic || native(header.layout_version) != kLayoutVersion) {
    return LDI_FILE_WRONG_HEADER;
  }
  if (native(header.size) > LDI_MAX_ZONE_FILE_SIZE) return LDI_FILE_TOO_LARGE;
  // The outputs are written only once all the tests have passed.
  if (version != nullptr) *version = native(header.content_version);
  if (kind != nullptr) *kind = native(header.kind);
  return native(header.size);
}

ub4 sLdiTZGetFileInfo(const char* path, ub2* kind, ub2* version) {
  InputFile file(path, SLF_PACKED);
  if (file.stream() == nullptr) return LDI_FILE_NOT_OPENED;
  ub1 header[kCheckedHeaderSize];
  if (!file.read_exactly(header, sizeof header)) return LDI_FILE_TOO_SHORT;
  // The two functions take version and kind in opposite orders. Both are ub2 pointers, so the
  // compiler would not notice a mix-up.
  return sldigsz(header, sizeof header, version, kind);
}

ub4 sLdiGetFullPath(const char* name, char* path, ub2 selector) {
  const PathSetting home(tessel::platform::kHomeVariable);
  if (!home.is_set()) return LDI_FILE_NOT_SET;
  const char* subdirectory = subdirectory_of(selector);
  char directory[LDI_ZONE_PATH_SIZE];
  // An unknown selector has no subdirectory and is reported in the same way as a path that is too
  // long.
  if (subdirectory == nullptr || !join(directory, home.c_str(), subdirectory)) {
    path[0] = '\0';
    return LDI_FILE_BAD_PATH;
  }
  // Without a name the directory itself is the result, which is what a scan needs.
  if (name != nullptr) return join(path, directory, name) ? LDI_FILE_OK : LDI_FILE_BAD_PATH;
  std::strcpy(path, directory);
  return LDI_FILE_OK;
}

ub4 sLdiPickOTZF(char* path) {
  const PathSetting named("VLM_TZFILE");
  std::strcpy(path, named.c_str());
  // Tells callers that the variable is not set, so that they go on to a search of their own.
  if (!named.is_set()) return LDI_FILE_NOT_OPENED;
  if (!is_packed()) return LDI_FILE_OK;
  // A data library serves only paths under the home, so a bare name is taken to lie there.
  char name[LDI_ZONE_PATH_SIZE];
  char directory[LDI_ZONE_PATH_SIZE];
  char extension[LDI_ZONE_PATH_SIZE];
  char version[LDI_ZONE_PATH_SIZE];
  if (Slfpfn(name, directory, extension, version, path, nullptr) != 0) return LDI_FILE_BAD_PATH;
  // With a directory in it, the path stays exactly as it was named.
  if (directory[0] != '\0') return LDI_FILE_OK;
  // Two parts of up to LDI_ZONE_PATH_SIZE - 1 characters, the dot and the NUL fit exactly.
  char file[2 * LDI_ZONE_PATH_SIZE];
  // The parts come without the dot, so it is put back: "my" and "dat" become my.dat. An empty
  // extension adds nothing.
  std::snprintf(file, sizeof file, extension[0] != '\0' ? "%s.%s" : "%s%s", name, extension);
  return sLdiGetFullPath(file, path, LDI_ZONE_DIRECTORY);
}

ub4 sLdiReadDir(const char* directory, ub2 version, ub2 kind, char* path, ub4* size,
                ub2* found_version, ub2* found_kind, ub1 mode) {
  FoundFile found;
  const ub4 status = scan(directory, {mode, version, kind}, found);
  // On failure the path is empty and the other outputs are untouched.
  path[0] = '\0';
  if (status == LDI_FILE_OK) found.deliver(path, size, found_version, found_kind);
  return status;
}

ub4 LdiTZGetPathAndSize(ub2 version, ub2 flags, char* path, ub4 path_size, ub4* size,
                        ub2* found_version, ub2* found_kind) {
  if (path_size > 0) path[0] = '\0';
  FoundFile found;
  const ub4 status = find_file(version, flags, path_size, found);
  if (status != LDI_FILE_OK) return status;
  // The NUL needs a place as well: a path_size of 10 admits 9 characters.
  if (std::strlen(found.path) >= path_size) return LDI_FILE_PATH_TOO_LONG;
  found.deliver(path, size, found_version, found_kind);
  return LDI_FILE_OK;
}

ub4 sldigpt(char* path) {
  return LdiTZGetPathAndSize(0, LTZ_KIND_LARGE, path, kLongestPath, nullptr, nullptr, nullptr);
}

ub4 sldigpts(char* path) {
  ub4 size;
  const ub4 status =
      LdiTZGetPathAndSize(0, LTZ_KIND_LARGE, path, kLongestPath, &size, nullptr, nullptr);
  // The two cannot be confused, since a file is accepted only with a size of at least LDI_FILE_OK.
  return status == LDI_FILE_OK ? size : status;
}

ub4 LdiTZGetMaxFileSize(ub4* size) {
  const bool packed = is_packed();
  FoundFile largest;
  ub4 status = packed ? find_packed(LTZ_KIND_LARGE, kLongestPath, largest)
                      : scan_selected(LDI_ZONE_DIRECTORY, {LDI_SCAN_LARGEST, 0, 0}, largest);
  if (status != LDI_FILE_OK) return status;
  *size = largest.size;
  // find_packed() has already taken a file named in the environment into account.
  if (packed) return LDI_FILE_OK;

  FoundFile named;
  // The named file may lie outside the scanned directory, so it is measured separately. With
  // 700000 bytes there and 900000 here, the answer is 900000.
  status = sLdiPickOTZF(named.path);
  if (status == LDI_FILE_NOT_OPENED) return LDI_FILE_OK;
  if (status != LDI_FILE_OK) return status;
  if (named.inspect() != LDI_FILE_OK) return LDI_FILE_NOT_OPENED;
  *size = std::max(largest.size, named.size);
  return LDI_FILE_OK;
}
