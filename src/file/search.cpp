// Building a name's full name, and seeking its file along the path.
#include "base/byte_writer.h"
#include "file/name.h"
#include "locale/objects.h"
#include "platform/system/file_system.h"

namespace tessel::file {
namespace {

// Only a language that is handled byte by byte can use the last byte without a dot, and only it has
// a message for the limit. The language so matters for names at the limit alone.
bool fits_at_limit(const Step& step, const lfiname& name, bool overflowed) {
  NameLanguage language;
  if (!language.bind(step)) return false;
  if (!locale::text_traits(*language.handle()).compares_bytes()) {
    return !overflowed && name.extension;
  }
  if (overflowed) step.fail(kErrorNameTooLong);
  return !overflowed;
}

// A name that accepts a device loses its extension for good when that finds one.
bool finds_device(lfiname& name) {
  const std::string_view full = name.full_name.view();
  OwnedText bare;
  platform::FileStatus status;
  if (!bare.assign(full.substr(0, full.size() - name.extension.view().size() - 1)) ||
      !platform::get_status(bare.c_str(), status) || !S_ISCHR(status.st_mode)) {
    return false;
  }
  name.full_name = std::move(bare);
  name.extension = {};
  name.extension_code = LFI_EXTENSION_NONE;
  return true;
}

sword test_file(lfiname& name) {
  platform::FileStatus status;
  const bool exists =
      platform::get_status(name.full_name.c_str(), status) ||
      (errno != EACCES && name.accepts_device && name.extension && finds_device(name));
  return exists ? LFI_FOUND : LFI_NOT_FOUND;
}

sword try_directory(const Step& step, lfiname& name, std::string_view directory) {
  return place_in(step, name, directory) == 0 ? test_file(name) : LFI_FAILED;
}

sword try_cache(const Step& step, lfiname& name) {
  if (place_in(step, name, {}) != 0) return LFI_FAILED;
  const Directory* directory = cached_directory(*name.path, name.full_name.c_str());
  return directory != nullptr ? try_directory(step, name, directory->text.view()) : LFI_NOT_FOUND;
}

}  // namespace

sword place_in(const Step& step, lfiname& name, std::string_view directory) {
  char room[LFI_MAX_FULL_NAME];
  ByteWriter text(room);
  text.append(directory);
  text.append(name.base.view());
  if (name.extension) {
    text.put('.');
    text.append(name.extension.view());
  }
  const bool at_limit = text.overflowed() || text.room() == 0;
  if ((at_limit && !fits_at_limit(step, name, text.overflowed())) ||
      !name.full_name.assign(text.text())) {
    return step.fail(kErrorSystemStep, "slfign");
  }
  name.directory_size = directory.size();
  return 0;
}

sword find_file(const Step& step, lfiname& name) {
  if (name.bound) return test_file(name);
  if (name.path == nullptr) return try_directory(step, name, {});
  const LockGuard lock(name.path->mutex);
  sword result = name.path->cache != nullptr ? try_cache(step, name) : LFI_NOT_FOUND;
  for (const Directory* directory = name.path->head;
       directory != nullptr && result == LFI_NOT_FOUND; directory = directory->next) {
    result = try_directory(step, name, directory->text.view());
  }
  return result;
}

sword place_new_file(const Step& step, lfiname& name) {
  if (name.bound) return 0;
  if (name.path == nullptr) return place_in(step, name, {});
  const LockGuard lock(name.path->mutex);
  return place_in(step, name, name.path->head->text.view());
}

void bind(lfiname& name) {
  if (std::exchange(name.bound, true) || name.path == nullptr) return;
  HeldPath path = std::move(name.path);
  const LockGuard lock(path->mutex);
  if (path->no_copy) name.path = std::move(path);
}

}  // namespace tessel::file

using namespace tessel::file;

sword lfiff(lfictx* context, lfiname* name, ub1* marked) {
  const Operation step(context, marked);
  if (!step.accepts(name != nullptr, "lfiff()")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  return find_file(step, *name);
}

sword lfifex(lfictx* context, lfiname* name) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfifex().")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  const sword found = find_file(step, *name);
  if (found == LFI_FAILED) return step.fail(kErrorCallFailed, "lfifex()");
  return found == LFI_FOUND ? 0 : LFI_NOT_FOUND;
}
