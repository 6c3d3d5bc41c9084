// A stack of plain values that grows by chunks, so that it copies nothing when a search goes deep.
// The first chunk is in place; later ones come from the expression's allocator, and are kept for
// as long as the stack lives.
#pragma once

#include <tesselcore/regex.h>

#include <cstddef>
#include <new>
#include <type_traits>

namespace tessel::regex {

template <typename T>
class Stack {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  explicit Stack(const lxregmem& memory)
      : memory_(memory) {}  // leaves the first chunk's room as it is
  Stack(const Stack&) = delete;
  Stack& operator=(const Stack&) = delete;
  ~Stack() {
    for (Chunk* chunk = first_.next; chunk != nullptr;) {
      Chunk* next = chunk->next;
      memory_.free(memory_.free_context, chunk);
      chunk = next;
    }
  }

  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  const T& back() const { return top_[-1]; }

  // False when memory runs out.
  [[nodiscard]] bool push_back(const T& value) {
    if (top_ == chunk_->end && !open_next_chunk()) [[unlikely]]
      return false;
    *top_++ = value;
    ++size_;
    return true;
  }

  void pop_back() {
    --size_;
    --top_;
    if (top_ == chunk_->begin && chunk_ != &first_) [[unlikely]] {
      chunk_ = chunk_->previous;
      top_ = chunk_->end;
    }
  }

  void clear() {
    chunk_ = &first_;
    top_ = first_.begin;
    size_ = 0;
  }

  // The latest value that `has_end` accepts, looking back from the top; or null.
  template <typename Test>
  const T* find_last(Test has_end) const {
    const T* top = top_;
    for (const Chunk* chunk = chunk_; chunk != nullptr; chunk = chunk->previous) {
      for (; top != chunk->begin; --top) {
        if (has_end(top[-1])) return top - 1;
      }
      if (chunk->previous != nullptr) top = chunk->previous->end;
    }
    return nullptr;
  }

 private:
  static constexpr size_t kValuesInPlace = 256;

  struct Chunk {
    T* begin;
    T* end;
    Chunk* previous = nullptr;
    Chunk* next = nullptr;
  };
  static_assert(alignof(T) <= alignof(Chunk));

  // As large as all before it. For many small blocks, the C library's allocator would fetch each
  // page from the system again in every search.
  [[gnu::noinline]] bool open_next_chunk() {
    if (chunk_->next == nullptr) {
      void* block = memory_.allocate(memory_.allocate_context, sizeof(Chunk) + size_ * sizeof(T));
      if (block == nullptr) return false;
      T* begin = reinterpret_cast<T*>(static_cast<Chunk*>(block) + 1);
      chunk_->next = new (block) Chunk{begin, begin + size_, chunk_};
    }
    chunk_ = chunk_->next;
    top_ = chunk_->begin;
    return true;
  }

  const lxregmem& memory_;
  alignas(T) unsigned char room_[kValuesInPlace * sizeof(T)];
  Chunk first_ = {reinterpret_cast<T*>(room_), reinterpret_cast<T*>(room_) + kValuesInPlace};
  Chunk* chunk_ = &first_;
  T* top_ = first_.begin;
  size_t size_ = 0;
};

}  // namespace tessel::regex
