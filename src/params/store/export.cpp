// The whole store as arrays. Each is zeroed before it is filled, so that half of one can be freed.
#include <tesselcore/system_memory.h>

#include "params/store/store.h"

namespace tessel::params {
namespace {

// Turns the linked store into arrays that belong to the caller, and frees them again. lrmgakv
// counts the keys, and an Exporter fills one element per key and per value with heap copies, or
// with UTF-16 conversions of names and strings when the context asks for them. A failure is
// remembered, stops the filling and makes lrmgakv release the partial result through lrmfkv.
// Finished arrays go back to lrmfkv with the count they came with.
template <typename Link>
ub4 count_links(Link* first) {
  ub4 count = 0;
  for_each_link(first, [&](Link&) { ++count; });
  return count;
}

class Exporter {
 public:
  explicit Exporter(lrmhandle& handle)
      : handle_(handle), context_(*handle.context), copier_(context_, ssMemMalloc) {}

  bool failed() const { return copier_.failed() || conversion_failed_; }

  lrmexportedkey* export_keys(ub4 count) {
    // An empty store still gets one zeroed element, so that success gives a non-null array, which
    // lrmfkv insists on.
    auto* keys = copier_.zeroed<lrmexportedkey>(count == 0 ? 1 : count);
    lrmexportedkey* next = keys;
    for_each_link(context_.keys, [&](const lrmkeynode& node) {
      if (!failed()) export_key(*node.key, *next++);
    });
    return keys;
  }

 private:
  void export_key(const lrmkey& key, lrmexportedkey& out) {
    size_t length = 0;
    out.key = context_.utf16 != 0 ? as_utf16(key.name, out.utf16_block, length)
                                  : copier_.copy_text(key.name);
    out.kind = key.values->kind;
    const ub4 count = count_links(key.values);
    out.values = copier_.zeroed<lrmexportedvalue>(count);
    for_each_link(key.values, [&](const lrmvalue& value) {
      // The count grows as elements are begun, so it covers just what may hold memory. If the
      // second of three values fails, it ends at 2.
      if (!failed()) export_value(value, out.values[out.count++]);
    });
  }

  void export_value(const lrmvalue& value, lrmexportedvalue& out) {
    out.qualifier = copier_.copy_text(value.qualifier);
    // Of the values, just LRM_STRING is converted; other texts keep the store's own character set
    // even in UTF-16 mode.
    if (context_.utf16 != 0 && value.kind == LRM_STRING) {
      out.value = as_utf16(static_cast<const char*>(value.value), out.utf16_block, out.length);
    } else if (is_known_kind(value.kind)) {
      const Shape shape = shape_of(context_, value.kind, value.value);
      out.value = copier_.copy(shape);
      // Kinds of fixed size report length 0, as the kind itself tells the size.
      out.length = is_text(value.kind) ? shape.bytes.size() : 0;
    }
  }

  void* as_utf16(const char* text, void*& block, size_t& length) {
    lxuchar* units = nullptr;
    conversion_failed_ |= lrmpu8to16(&handle_, text, &block, &units, &length) != 0;
    return units;
  }

  lrmhandle& handle_;
  const lrmctx& context_;
  Copier<void* (*)(size_t)> copier_;
  bool conversion_failed_ = false;
};

// The block tells where a text came from: a converted one goes back through its block and must not
// be freed by itself.
void free_text(lrmhandle* handle, void* text, void* utf16_block) {
  if (utf16_block != nullptr) {
    lrmpufree(handle, utf16_block);
  } else {
    ssMemFree(text);
  }
}

}  // namespace
}  // namespace tessel::params

using namespace tessel::params;

sword lrmgakv(lrmhandle* handle, lrmexportedkey** keys, ub4* count) {
  if (context_of(handle) == nullptr || keys == nullptr || count == nullptr) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  Exporter exporter(*handle);
  *count = count_links(handle->context->keys);
  *keys = exporter.export_keys(*count);
  if (!exporter.failed()) return 0;
  // Needs the count, so it comes before the reset. If the key array itself is null, lrmfkv just
  // refuses it.
  lrmfkv(handle, *keys, *count);
  *keys = nullptr;
  *count = 0;
  return LRM_ERROR_OUT_OF_MEMORY;
}

sword lrmfkv(lrmhandle* handle, lrmexportedkey* keys, ub4 count) {
  if (context_of(handle) == nullptr || keys == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  for (const lrmexportedkey& key : std::span(keys, count)) {
    free_text(handle, key.key, key.utf16_block);
    for (const lrmexportedvalue& value : std::span(key.values, key.count)) {
      ssMemFree(value.qualifier);
      free_text(handle, value.value, value.utf16_block);
    }
    ssMemFree(key.values);
  }
  ssMemFree(keys);
  return 0;
}
