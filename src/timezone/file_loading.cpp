// Reading and mapping zone files. This is where a damaged file is stopped.
#include <tesselcore/packed_file.h>
#include <tesselcore/timezone_file.h>

#include "timezone/input_file.h"
#include "timezone/soundness.h"

namespace tessel::timezone {
namespace {

// Copies zone files into a caller's buffer or maps them, and hands out only those that pass the
// checks on header and content. Functions that search or open files start the data libraries
// first, except those with an s prefix, which leave that to their caller. The read functions take
// the buffer's room in `size` and return the stored length there. A mapping belongs to the caller
// until it goes back through ldiutzd().
constexpr ub4 result_of(bool succeeded) { return succeeded ? 0 : LDI_ERROR_ZONE_DATA; }

bool start_data_libraries() {
  // ldimtzd() gets here twice, once itself and once through LdiTZMapFile(), so a repeated start
  // has to succeed as well.
  return lfvini2(LFV_MODE_LIBRARY, "zazevuv", "kxtfull", nullptr, "kxtlang", LFV_USE_DEFAULT) == 0;
}

// No query looks into a file of the other byte order, so it needs no check.
bool is_safe_to_query(ByteSpan file) {
  // check_image() turns such a file away by its magic, which reads as 0x5A546C56 here.
  return load<ub4>(file.data()) == byte_swapped(kMagic) || is_sound(file);
}

// 0 for a file whose header is not accepted.
ub4 stored_size_of(const char* path) {
  // One number carries either a status or a size: anything below LDI_FILE_OK is a failure.
  const ub4 size = sLdiTZGetFileInfo(path, nullptr, nullptr);
  return size >= LDI_FILE_OK ? size : 0;
}

bool read_whole(const char* path, void* buffer, ub4 size) {
  InputFile file(path, SLF_PACKED);
  // The check needs the bytes in place, so a refused file has already overwritten the buffer.
  return file.stream() != nullptr && file.read_exactly(buffer, size) &&
         is_safe_to_query(byte_span(buffer, size));
}

bool is_whole_image(ByteSpan file) {
  const auto size = static_cast<ub4>(file.size());
  // `size` may have lost high bits of the length, but it is not used until the full length has
  // passed the limit. The header must then state exactly the mapped length, so a truncated or
  // extended file fails.
  return file.size() >= LDI_FILE_OK && file.size() <= LDI_MAX_ZONE_FILE_SIZE &&
         sldigsz(file.data(), size, nullptr, nullptr) == size && is_safe_to_query(file);
}

}  // namespace
}  // namespace tessel::timezone

using namespace tessel;
using namespace tessel::timezone;

ub4 LdiTZGetFileSize(const char* path, ub4* size) {
  *size = start_data_libraries() ? stored_size_of(path) : 0;
  return result_of(*size != 0);
}

ub4 ldigtzd(ub4* size) {
  if (!start_data_libraries()) {
    *size = 0;
    return LDI_ERROR_ZONE_DATA;
  }
  char path[LDI_ZONE_PATH_SIZE];
  const ub4 found = sldigpts(path);
  if (found < LDI_FILE_OK) return LDI_ERROR_ZONE_DATA;
  *size = found;
  return 0;
}

ub4 sLdiTZReadFile(const char* path, void* buffer, ub4* size) {
  const ub4 stored_size = stored_size_of(path);
  // With room for 1000 bytes and a file of 1200, nothing is read, `size` becomes 0 and the call
  // fails.
  const bool read =
      stored_size != 0 && stored_size <= *size && read_whole(path, buffer, stored_size);
  *size = read ? stored_size : 0;
  return result_of(read);
}

ub4 LdiTZReadFile(const char* path, void* buffer, ub4* size) {
  return start_data_libraries() ? sLdiTZReadFile(path, buffer, size) : ub4{LDI_ERROR_ZONE_DATA};
}

ub4 sldirtzd(void* buffer, ub4* size) {
  char path[LDI_ZONE_PATH_SIZE];
  if (sldigpt(path) != LDI_FILE_OK) return LDI_ERROR_ZONE_DATA;
  return sLdiTZReadFile(path, buffer, size);
}

ub4 ldirtzd(void* buffer, ub4* size) {
  return start_data_libraries() ? sldirtzd(buffer, size) : ub4{LDI_ERROR_ZONE_DATA};
}

ub4 LdiTZMapFile(const char* path, const void** image, ub4* size, SlfMapping** mapping) {
  *image = nullptr;
  *size = 0;
  *mapping = nullptr;
  void* address;
  size_t length;
  SlfMapping* mapped;
  SlosError error;
  if (!start_data_libraries() || SlfMmap(path, nullptr, SLF_MAP_ACCESS_READ, SLF_MAP_READ_ONLY,
                                         &address, &length, &mapped, 0, &error, SLF_PACKED) != 0) {
    return LDI_ERROR_ZONE_DATA;
  }
  if (!is_whole_image(byte_span(address, length))) {
    // The caller has not been given the handle yet, so a refused mapping must be released here.
    ldiutzd(mapped);
    return LDI_ERROR_ZONE_DATA;
  }
  *image = address;
  *size = static_cast<ub4>(length);
  *mapping = mapped;
  return 0;
}

ub4 ldimtzd(const void** image, ub4* size, SlfMapping** mapping) {
  char path[LDI_ZONE_PATH_SIZE];
  if (!start_data_libraries() || sldigpt(path) != LDI_FILE_OK) return LDI_ERROR_ZONE_DATA;
  return LdiTZMapFile(path, image, size, mapping);
}

ub4 ldiutzd(SlfMapping* mapping) {
  SlosError error;
  // A null mapping is reported as a failure and not passed on.
  return result_of(mapping != nullptr && SlfMunmap(mapping, &error) == 0);
}

ub4 lditzfid(const ltzfile* zones, ub2* kind) {
  return result_of(ltzGetFileID(zones, kind) == LTZ_OK);
}

ub4 lditzver(const ltzfile* zones, ub2* layout_version, ub2* content_version, ub2* kind) {
  const auto fill = [&](auto query, ub2* out) {
    // A null output means that the caller does not want this value, which counts as success.
    return out == nullptr || query(zones, out) == LTZ_OK;
  };
  // Stops at the first query that fails, leaving the later outputs as they were.
  return result_of(fill(ltzGetFileVersion, layout_version) &&
                   fill(ltzGetFileContentVer, content_version) && fill(ltzGetFileID, kind));
}
