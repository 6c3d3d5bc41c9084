// The store's values: their shapes, their copies, and how they get in.
#pragma once

#include <optional>

#include "params/context.h"

namespace tessel::params {

// What a copy is made of: these bytes, and zeros up to the size.
struct Shape {
  ByteSpan bytes;
  size_t size;
};

constexpr bool is_text(ub1 kind) { return kind == LRM_STRING || kind == LRM_FILE_NAME; }
constexpr bool is_known_kind(ub1 kind) { return kind >= LRM_BOOLEAN && kind <= LRM_UNSIGNED64; }

inline Shape text_shape(const lrmctx& context, ByteSpan text) {
  return {text, text.size() + context.terminator_width};
}

// Of a value of a known kind.
Shape shape_of(const lrmctx& context, ub1 kind, const void* value);

inline void write_shape(void* target, const Shape& shape) {
  copy_bytes(target, shape.bytes);
  std::memset(static_cast<char*>(target) + shape.bytes.size(), 0, shape.size - shape.bytes.size());
}

// Makes copies in memory from `allocate(size)`, and remembers whether one has failed.
template <typename Allocate>
class Copier {
 public:
  Copier(const lrmctx& context, Allocate allocate) : context_(context), allocate_(allocate) {}

  bool failed() const { return failed_; }

  void* copy(const Shape& shape) {
    void* block = failed_ ? nullptr : allocate_(shape.size);
    failed_ = block == nullptr;
    if (!failed_) write_shape(block, shape);
    return block;
  }

  // An absent text stays absent.
  char* copy_text(ByteSpan text) {
    return text.data() == nullptr ? nullptr : static_cast<char*>(copy(text_shape(context_, text)));
  }
  char* copy_text(const char* text) { return copy_text(bytes_of(context_, text)); }

  template <typename T>
  T* zeroed(size_t count = 1) {
    return static_cast<T*>(copy({{}, count * sizeof(T)}));
  }

 private:
  const lrmctx& context_;
  Allocate allocate_;
  bool failed_ = false;
};

// The store outlives a change of language. With these zeros behind it, a text also ends when it is
// read as 16-bit units.
inline constexpr size_t kSpareZeros = sizeof(lxuchar);

inline auto heap_copier(const lrmctx& context) {
  return Copier(context, [&context](size_t size) -> void* {
    return allocate_zeroed<ub1>(context, size + kSpareZeros);
  });
}

// A value with all that is said about it, but for the value itself.
struct Arrival {
  const lrmdefinition& definition;
  const lrmdescriptor& descriptor;
  ub1 source;
  ByteSpan source_name = {};
  const char* qualifier = nullptr;
  const char* comment = nullptr;
  bool append = false;
  boolean* gave_way = nullptr;  // set when the value is dropped because an earlier one wins
};

// Both return what lrmppin() does, but report nothing. The first frees the block if the store does
// not take it.
sword store_block(lrmctx& context, const Arrival& arrival, void* block);
sword store_copy(lrmctx& context, const Arrival& arrival, const Shape& value);

// Passes on their status. It is called once no block is held, for the report may jump.
sword report_if_repeated(lrmctx& context, const lrmdefinition& definition, sword status);

// Byte for byte; null if absent.
lrmkey* find_key(const lrmctx& context, const lrmtable& table, const char* name);
sword add_key(const lrmctx& context, lrmtable& table, const char* name, lrmkey* key);

// The chains of values and of entries.

template <typename Link>
void chain_append(Link*& first, Link& link) {
  link.next = nullptr;
  link.previous = first != nullptr ? first->previous : &link;
  (first != nullptr ? link.previous->next : first) = &link;
  first->previous = &link;
}

template <typename Link>
void chain_remove(Link*& first, Link& link) {
  (link.next != nullptr ? link.next : first)->previous = link.previous;
  (&link != first ? link.previous->next : first) = link.next;
}

// `visit` may free the link that it is given.
template <typename Link, typename Visit>
void for_each_link(Link* link, Visit visit) {
  while (link != nullptr) {
    Link* next = link->next;
    visit(*link);
    link = next;
  }
}

// `release` is also given null.
template <typename Release>
void release_value(lrmvalue& value, Release release) {
  release(value.qualifier);
  release(value.source_name);
  release(value.comment);
  release(value.value);
  release(&value);
}

template <typename Release>
void release_key(lrmkey& key, Release release) {
  release(key.name);
  for_each_link(key.values, [&](lrmvalue& value) { release_value(value, release); });
  release(&key);
}

}  // namespace tessel::params
