// Memory from the library's allocator, with an owner. Every allocation may fail and says so.
//
//   Owned<Node> node = make_owned<Node>();
//   if (!node) return kOutOfMemory;
//
//   SmallVector<uint16_t, 256> units;       // allocates only beyond 256 units
//   if (!units.resize(count)) return kOutOfMemory;
#pragma once

#include <tesselcore/system_memory.h>

#include <cstdint>
#include <cstring>
#include <new>
#include <span>
#include <type_traits>
#include <utility>

namespace tessel {

// A value-initialised object, or null. Its owner ends it with destroy().
template <typename T, typename... Arguments>
T* create(Arguments&&... arguments) {
  void* block = ssMemMalloc(sizeof(T));
  return block == nullptr ? nullptr : new (block) T{std::forward<Arguments>(arguments)...};
}

template <typename T>
void destroy(T* object) {
  if (object == nullptr) return;
  object->~T();
  ssMemFree(object);
}

// The sole owner of an object from create(), or of a block of plain values from ssMemMalloc().
template <typename T>
class Owned {
 public:
  Owned() = default;
  explicit Owned(T* object) : object_(object) {}
  Owned(Owned&& other) noexcept : object_(other.release()) {}
  Owned& operator=(Owned&& other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Owned() { destroy(object_); }

  explicit operator bool() const { return object_ != nullptr; }
  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  T* release() { return std::exchange(object_, nullptr); }

 private:
  T* object_ = nullptr;
};

template <typename T, typename... Arguments>
Owned<T> make_owned(Arguments&&... arguments) {
  return Owned<T>(create<T>(std::forward<Arguments>(arguments)...));
}

// Room for `count` plain values, not initialised; empty when memory runs out.
template <typename T>
Owned<T> allocate_array(size_t count) {
  static_assert(std::is_trivially_copyable_v<T>);
  if (count > PTRDIFF_MAX / sizeof(T)) return {};
  return Owned<T>(static_cast<T*>(ssMemMalloc(count == 0 ? 1 : count * sizeof(T))));
}

// A growing array of plain values whose first `kInline` live in the object itself.
template <typename T, size_t kInline>
class SmallVector {
 public:
  SmallVector() {}  // not defaulted: value-initialisation would clear the inline room
  SmallVector(const SmallVector&) = delete;
  SmallVector& operator=(const SmallVector&) = delete;

  T* data() { return data_; }
  const T* data() const { return data_; }
  size_t size() const { return size_; }
  size_t capacity() const { return capacity_; }
  bool empty() const { return size_ == 0; }
  T* begin() { return data_; }
  T* end() { return data_ + size_; }
  const T* begin() const { return data_; }
  const T* end() const { return data_ + size_; }
  T& operator[](size_t index) { return data_[index]; }
  const T& operator[](size_t index) const { return data_[index]; }
  T& back() { return data_[size_ - 1]; }

  void clear() { size_ = 0; }
  void pop_back() { --size_; }
  // Keeps the first `size` values, of which there must be that many.
  void truncate(size_t size) { size_ = size; }

  // These return false, and change nothing, when memory runs out.
  [[nodiscard]] bool reserve(size_t capacity) { return capacity <= capacity_ || grow(capacity); }
  // New values are not initialised.
  [[nodiscard]] bool resize(size_t size) {
    if (!reserve(size)) return false;
    size_ = size;
    return true;
  }
  [[nodiscard]] bool push_back(T value) {
    if (!reserve(size_ + 1)) return false;
    data_[size_++] = value;
    return true;
  }
  // `values` must not lie in this vector.
  [[nodiscard]] bool append(std::span<const T> values) {
    if (!reserve(size_ + values.size())) return false;
    if (!values.empty()) std::memcpy(end(), values.data(), values.size_bytes());
    size_ += values.size();
    return true;
  }

 private:
  [[gnu::noinline]] bool grow(size_t needed) {
    const size_t capacity = needed > 2 * capacity_ ? needed : 2 * capacity_;
    Owned<T> block = allocate_array<T>(capacity);
    if (!block) return false;
    std::memcpy(block.get(), data_, size_ * sizeof(T));
    block_ = std::move(block);
    data_ = block_.get();
    capacity_ = capacity;
    return true;
  }

  alignas(T) unsigned char room_[kInline * sizeof(T)];
  Owned<T> block_;
  T* data_ = reinterpret_cast<T*>(room_);
  size_t size_ = 0;
  size_t capacity_ = kInline;
};

}  // namespace tessel
