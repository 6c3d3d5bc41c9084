// Finds who serves a path, and reads the files that it hands out.
#include <algorithm>

#include "base/ascii.h"
#include "base/bytes.h"
#include "base/owned_memory.h"
#include "platform/files/failure.h"
#include "platform/packed/layer.h"

namespace tessel::platform {
namespace {

// A path below the home, in lower case: "nls/data/x.nlb", of the component "nls".
class PackedPath {
 public:
  // False for a path that is not inside a component.
  bool parse(const PackedLayer& layer, std::string_view path) {
    if (!layer.home_is_set) return false;
    const std::string_view home = layer.home;
    if (!path.starts_with(home)) return false;
    path.remove_prefix(home.size());
    if (!home.ends_with('/') && !path.starts_with('/')) return false;
    while (path.starts_with('/')) path.remove_prefix(1);

    const size_t length = copy_terminated(relative_, path);
    std::transform(relative_, relative_ + length, relative_, ascii::to_lower<char>);
    was_cut_ = length < path.size();
    const size_t slash = std::string_view(relative_).find('/');
    if (slash == std::string_view::npos) return false;
    copy_terminated(component_, {relative_, slash});
    return true;
  }

  const char* component() const { return component_; }
  const char* relative() const { return relative_; }
  bool was_cut() const { return was_cut_; }

 private:
  char component_[LFV_NAME_SIZE];
  char relative_[LFV_NAME_SIZE];
  bool was_cut_ = false;
};

bool default_answers(const PackedLayer& layer, ub4 flags) {
  return (flags & LFV_USE_DEFAULT) != 0 && layer.has_default;
}

const LfvRecord* find_component(const PackedLayer& layer, const char* name, ub4 kind, ub4 flags) {
  if (default_answers(layer, flags)) return layer.default_component;
  if (name == nullptr) return nullptr;
  if (kind == LFV_BY_COMPONENT || kind == LFV_BY_PRODUCT)
    return find_record(layer.components, name);
  PackedPath path;
  if (kind != LFV_BY_PATH || !path.parse(layer, name)) return nullptr;
  return find_record(layer.components, path.component());
}

// Null for a component that is not served from memory.
LfvLookup lookup_of(const LfvRecord* component) {
  return component == nullptr ? nullptr : component->lookup;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

int lfvtyp(const char* name, ub4 kind, ub4 flags) {
  const PackedLayer& layer = packed_layer();
  if (layer.switched_off) return LFV_MODE_FILE_SYSTEM;
  const LfvRecord* component = find_component(layer, name, kind, flags);
  return component == nullptr ? int{LFV_MODE_UNKNOWN} : component->mode;
}

boolean lfvIsVfsMode(const char* name, ub4 kind, ub4 flags) {
  const int mode = lfvtyp(name, kind, flags);
  return mode == LFV_MODE_LIBRARY || mode == LFV_MODE_CALLER;
}

int lfvtype() {
  const int mode = lfvtyp("zazevuv", LFV_BY_COMPONENT, 0);
  return mode == LFV_MODE_LIBRARY ? mode : 0;
}

int lfvpkgname(const char* component, char* buffer, size_t size) {
  const LfvRecord* record = find_component(packed_layer(), component, LFV_BY_COMPONENT, 0);
  copy_terminated({buffer, size}, record == nullptr ? "" : record->package_name);
  return 0;
}

int lfvTZFileName(char* buffer, size_t size, ub2 which) {
  const PackedLayer& layer = packed_layer();
  const LfvRecord* component = layer.default_component;
  if (component == nullptr) component = find_record(layer.components, "zazevuv");
  const LfvLookup lookup = lookup_of(component);
  if (lookup == nullptr || (which != LFV_ZONE_FILE_SMALL && which != LFV_ZONE_FILE_LARGE))
    return -1;
  ub4 request = 1;
  const auto* names = static_cast<const char* const*>(lookup(nullptr, &request));
  const char* name = names == nullptr ? nullptr : names[which - LFV_ZONE_FILE_SMALL];
  if (name == nullptr) return -1;
  copy_terminated({buffer, size}, name);
  return 0;
}

LfvFile* lfvopen(const char* full_path, SlosError* error, ub4 flags) {
  const PackedLayer& layer = packed_layer();
  PackedPath path;
  if (layer.switched_off || full_path == nullptr || !path.parse(layer, full_path)) return nullptr;
  if (std::strcmp(path.component(), "dbkern") == 0) flags |= LFV_USE_DEFAULT;
  const LfvLookup lookup =
      lookup_of(find_component(layer, path.component(), LFV_BY_COMPONENT, flags));
  if (lookup == nullptr) return nullptr;

  // What is left of a path that was cut might name another file.
  ub4 size = 0;
  const void* data = path.was_cut() ? nullptr : lookup(path.relative(), &size);
  if (data == nullptr) {
    slosFillErr(error, SLOS_NO_SUCH_FILE, 0, "could not find file", "lfvopen");
    return nullptr;
  }
  LfvFile* file = create<LfvFile>(size, ub4{0}, static_cast<const ub1*>(data));
  if (file == nullptr) {
    slosFillErr(error, SLOS_OTHER, 0, "could not allocate file handle", "lfvopen");
  }
  return file;
}

sb4 lfvread(LfvFile* file, void* buffer, ub4 count) {
  count = std::min({count, file->size - file->position, ub4{INT32_MAX}});
  if (count == 0) return LFV_END_OF_FILE;
  std::memcpy(buffer, file->data + file->position, count);
  file->position += count;
  return static_cast<sb4>(count);
}

int lfvseek(LfvFile* file, SlosError* error, ub4 offset, ub1 whence) {
  if (whence == LFV_SEEK_FROM_START) {
    if (offset >= file->size) {
      return report_refusal(error, "offset exceeds size for SEEK_SET", "lfvseek");
    }
    file->position = offset;
  } else if (whence == LFV_SEEK_FROM_POSITION) {
    if (offset >= file->size - file->position) {
      return report_refusal(error, "offset + curr pos exceeds size for SEEK_CUR", "lfvseek");
    }
    file->position += offset;
  }
  return 0;
}

ub4 lfvpos(const LfvFile* file) { return file->position; }

int lfvclose(LfvFile* file) {
  destroy(file);
  return 0;
}
