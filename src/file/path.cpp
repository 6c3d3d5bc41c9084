/*
 * Turns texts into lists of directories for the search, and lengthens and frees them. A text
 * passes through parse_path(), which makes it native, splits it if its kind is a list and appends
 * each directory with a closing slash. The path is private until then, so a failure just drops it;
 * hand_out() puts a finished one on the service's list, and free_path() takes it off before
 * anything is freed. Paths already handed out are changed under their mutex.
 */
#include "file/path.h"

#include "file/native_text.h"
#include "platform/environment/setting.h"

lfipath::~lfipath() {
  while (head != nullptr) tessel::destroy(std::exchange(head, head->next));
}

namespace tessel::file {
namespace {

constexpr size_t kMaxSettingSize = 512;

using DirectoryText = SmallVector<char, 256>;

// Links in a whole chain, which must not be empty. The tail is read only if there is a head.
void append(lfipath& path, Directory* first, Directory* last) {
  (path.head == nullptr ? path.head : path.tail->next) = first;
  path.tail = last;
}

// The text is filled in before the directory is linked, so a lack of memory leaves the path as it
// was.
bool append(lfipath& path, std::string_view text) {
  Owned<Directory> directory = make_owned<Directory>();
  if (!directory || !directory->text.assign(text)) return false;
  Directory* added = directory.release();
  append(path, added, added);
  return true;
}

// Appends a name, and a slash unless it ends in one.
bool append_folder(DirectoryText& text, std::string_view name, const NativeText& rules) {
  // The rules tell a real slash from the last byte of a longer character. usr becomes usr/, usr/
  // stays, and an empty name becomes /.
  const bool has_slash = !name.empty() && rules.find_last(name, '/') == name.size() - 1;
  return text.append(name) && (has_slash || text.push_back('/'));
}

bool append_directory(lfipath& path, std::string_view name, const NativeText& rules) {
  DirectoryText text;
  return append_folder(text, name, rules) && append(path, {text.data(), text.size()});
}

bool append_list(lfipath& path, std::string_view list, const NativeText& rules) {
  for (;;) {
    const std::string_view name = list.substr(0, rules.find(list, ':'));
    // In a bytewise language an empty name ends the list: a::b gives only a/. Elsewhere it is a
    // directory like the rest, and the list gives a/, / and b/.
    if (name.empty() && rules.is_bytewise()) return true;
    if (!append_directory(path, name, rules)) return false;
    if (name.size() == list.size()) return true;
    list.remove_prefix(name.size() + 1);
  }
}

sword fill_path(const Step& step, lfipath& path, const void* text, ub4 kind) {
  if (kind < LFI_PATH_DIRECTORY || kind > LFI_PATH_VARIABLE) {
    return step.fail_internal(kBadSelector, "slfimp");
  }
  NativeText native;
  if (!native.take(step, "slfimp", text)) return LFI_FAILED;
  std::string_view directories = native.view();
  char value[kMaxSettingSize];
  if (kind == LFI_PATH_VARIABLE) {
    const int length = platform::read_place(directories, value);
    if (length < 0) return step.fail_internal(kUnreadableSetting);
    directories = {value, static_cast<size_t>(length)};
  }
  const bool appended = kind == LFI_PATH_DIRECTORY ? append_directory(path, directories, native)
                                                   : append_list(path, directories, native);
  if (!appended) return step.fail(kErrorOutOfMemory, "slfimp");
  // A bytewise list that is empty or starts with a colon brings no directory. It is refused, so a
  // parsed path has a head, on which lfipthad() relies.
  return path.head != nullptr ? 0 : step.fail(kErrorSystemStep, "slfimp");
}

sword add_subdirectory(const Step& step, Directory& directory, const void* name, size_t length) {
  NativeText native;
  if (!native.take(step, "slfipa", name, length)) return LFI_FAILED;
  if (native.view().empty()) return step.fail_internal(kMissing, "slfipa");
  DirectoryText text;
  // Joined in a text of its own, which replaces the old one only when complete: /a/ and b give
  // /a/b/.
  const bool joined = text.append(directory.text.view()) &&
                      append_folder(text, native.view(), native) &&
                      directory.text.assign(std::string_view(text.data(), text.size()));
  return joined ? 0 : step.fail(kErrorOutOfMemory, "slfipa");
}

}  // namespace

Owned<lfipath> path_of(std::string_view directory) {
  Owned<lfipath> path = make_owned<lfipath>();
  if (!path || !append(*path, directory)) return {};
  return path;
}

Owned<lfipath> parse_path(const Step& step, const void* text, ub4 kind) {
  Owned<lfipath> path = make_owned<lfipath>();
  if (!path) step.fail(kErrorOutOfMemory, "slfimp");
  if (!path || fill_path(step, *path, text, kind & ~LFI_PATH_NO_COPY) != 0) return {};
  return path;
}

lfipath* hand_out(const Step& step, Owned<lfipath> path) {
  step.state().paths.add(path->link);
  return path.release();
}

sword free_path(const Step& step, lfipath* path) {
  if (step.state().paths.remove(step, path->link) != 0) {
    return step.fail(kErrorCallFailed, "lfifpo()");
  }
  // Declared before the lock, so that the mutex is released before the hold is given up.
  const HeldPath lists_hold(path);
  const LockGuard lock(path->mutex);
  return destroy_cache(step, *path);
}

}  // namespace tessel::file

using namespace tessel;
using namespace tessel::file;

lfipath* lfimkpth(lfictx* context, lfipath* existing, const void* text, ub4 kind) {
  const Operation step(context);
  if (!step.accepts(text != nullptr, "lfimkpth()")) return nullptr;
  Owned<lfipath> path = parse_path(step, text, kind);
  if (!path) return nullptr;
  path->no_copy = (kind & LFI_PATH_NO_COPY) != 0;
  if (existing == nullptr) return hand_out(step, std::move(path));
  const LockGuard lock(existing->mutex);
  // Only the directories move over. The emptied new path is destroyed on return and takes none of
  // them along.
  append(*existing, std::exchange(path->head, nullptr), path->tail);
  existing->no_copy |= path->no_copy;
  return existing;
}

sword lfipthad(lfictx* context, lfipath* path, const void* subdirectory, size_t length) {
  const Operation step(context);
  if (!step.accepts(path != nullptr && subdirectory != nullptr && length != 0, "lfipthad()")) {
    return LFI_FAILED;
  }
  const LockGuard lock(path->mutex);
  if (path->head != path->tail) return step.fail(kErrorSeveralDirectories);
  if (add_subdirectory(step, *path->head, subdirectory, length) == 0) return 0;
  return step.fail(kErrorSubdirectory);
}

sword lfifpo(lfictx* context, lfipath* path) {
  const Operation step(context);
  return step.accepts(path != nullptr, "lfifpo()") ? free_path(step, path) : LFI_FAILED;
}
