/*
 * Finds a calendar's file below the folder that the home variable names, reads its head on
 * opening, and then reads single eras by index. The constructor opens it through slxefop() and
 * clears the head unless that is whole and bears the expected magic, so a missing or foreign file
 * counts no eras. Later reads go through read(), which notes when fewer bytes came than were asked
 * for.
 */
#include "locale/calendar/file.h"

#include <tesselcore/calendar.h>

#include <algorithm>

#include "base/byte_writer.h"
#include "platform/environment/setting.h"

namespace tessel::calendar {

CalendarFile::CalendarFile(const char* code) : file_(slxefop(code, "r", ".nlb")) {
  if (!read(&head_, sizeof head_) || head_.magic != locale::kCalendarFileMagic) head_ = {};
}

bool CalendarFile::read(void* record, size_t size) {
  // Having no file is not a short read, so fell_short_ stays as it is.
  if (file_ == nullptr) return false;
  const bool whole = slxcfrtlfv(record, 1, size, file_) == static_cast<sb8>(size);
  fell_short_ |= !whole;
  return whole;
}

bool CalendarFile::read_era(size_t index, locale::CalendarFileEra& era) {
  if (index >= head_.era_count) return false;
  const auto offset = static_cast<sb8>(sizeof head_ + index * sizeof era);
  if (slxcfstlfv(file_, offset, 0) < 0 || !read(&era, sizeof era)) return false;
  for (size_t form = 0; form < era.kForms; ++form) {
    era.lengths[form] = std::min<uint8_t>(era.lengths[form], era.kLongestText);
    era.texts[form][era.lengths[form]] = 0;
  }
  return true;
}

}  // namespace tessel::calendar

slxcf* slxefop(const char* code, const char* mode, const char* extension) {
  constexpr size_t kPathSize = 512;
  constexpr size_t kReserved = 22;  // for the folder, the file's stem and its extension
  char path[kPathSize];
  const sb4 root_length = slxldgnv(tessel::platform::kHomeVariable.data(), path, sizeof path - 1);
  // With 22 bytes reserved, a root of 400 admits a code of 89 bytes, since 400 + 22 + 90 reaches
  // 512.
  if (root_length < 1 || root_length + kReserved + std::strlen(code) >= kPathSize) return nullptr;
  tessel::ByteWriter rest(path + root_length, sizeof path - root_length);
  rest.append("nls/lxecal");
  rest.append(code);
  rest.terminate();
  return slxcfot(nullptr, path, extension, mode);
}

size_t lxelgsz(const char* code) {
  const tessel::calendar::CalendarFile file(code);
  return file.is_empty() ? 0 : file.head().file_size();
}
