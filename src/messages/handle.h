// The state of a message handle: its two files, its status and its locks.
#pragma once

#include <atomic>

#include "messages/format.h"

namespace tessel::messages {

// Lookups that share the read lock all write these fields, and callers read them without any.
template <typename T>
void publish(T& field, std::type_identity_t<T> value) {
  std::atomic_ref(field).store(value, std::memory_order_relaxed);
}

template <typename T>
T observe(T& field) {
  return std::atomic_ref(field).load(std::memory_order_relaxed);
}

inline ub1& state_of(lmshnd& handle, Part part) {
  return part == kMessages ? handle.message_state : handle.class_state;
}

// Every kind that does not name the messages stands for the classes.
constexpr Part part_of_kind(uint32_t kind) {
  return kind == LMS_KIND_MESSAGE ? kMessages : kClasses;
}

// One of a handle's two files.
class MessageFile {
 public:
  static MessageFile primary(lmshnd& handle) { return {handle, false}; }
  static MessageFile fallback(lmshnd& handle) { return {handle, true}; }
  static MessageFile current(lmshnd& handle) { return {handle, observe(handle.in_fallback) != 0}; }

  lmshnd& handle() const { return handle_; }
  bool is_fallback() const { return is_fallback_; }
  bool is_open() const { return file().marker != 0; }
  bool is_wide() const {
    return messages::is_wide(is_fallback_ ? handle_.fallback_format : handle_.format);
  }
  uint16_t charset() const {
    return is_fallback_ ? handle_.fallback_charset : handle_.text_charset;
  }
  // Null when blocks of this file are not cached.
  lmscbuf* cache() const { return is_fallback_ ? nullptr : handle_.cache; }
  Layout layout() const;

  // A file that is there but is rejected sets the status.
  bool open(const char* path) const;
  void close() const;

  // The start of a block. A failure sets the status.
  bool read(uint16_t block, MutableByteSpan bytes) const;

 private:
  MessageFile(lmshnd& handle, bool is_fallback) : handle_(handle), is_fallback_(is_fallback) {}

  slmsfile& file() const { return is_fallback_ ? handle_.fallback : handle_.primary; }
  bool read_header() const;
  void record_header(const lmsheader& header, uint16_t charset) const;

  lmshnd& handle_;
  bool is_fallback_;
};

// Holds one of a handle's recursive locks, if it has locks.
class [[nodiscard]] HandleLock {
 public:
  HandleLock(const lmshnd& handle, lmslock& lock) : threads_(handle.threads), lock_(lock) {
    acquire();
  }
  HandleLock(const HandleLock&) = delete;
  HandleLock& operator=(const HandleLock&) = delete;
  ~HandleLock() { release(); }

  void acquire() {
    if (threads_ != nullptr) lmsamtsmxlk(threads_, &lock_);
  }
  void release() {
    if (threads_ != nullptr) lmsamtsmxunlk(threads_, &lock_);
  }

 private:
  sltsctx* threads_;
  lmslock& lock_;
};

}  // namespace tessel::messages
