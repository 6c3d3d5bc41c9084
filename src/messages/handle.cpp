#include "messages/handle.h"

#include <algorithm>

#include "locale/loader/shortage.h"
#include "platform/threads/ownership.h"

namespace tessel::messages {

Layout MessageFile::layout() const {
  if (is_fallback_) return Layout(handle_.fallback_blocks);
  return Layout({{handle_.lower_messages, handle_.lower_classes},
                 {handle_.upper_messages, handle_.upper_classes}});
}

bool MessageFile::open(const char* path) const {
  slmserr error;
  slmsfile opened;
  slmsop(&error, &opened, path);
  if (error.code != 0) {
    locale::note_failed_open(path, error.os_error);
    return false;
  }
  file() = opened;
  if (read_header()) return true;
  handle_.status = LMS_STATUS_BAD_FILE;
  close();
  return false;
}

void MessageFile::close() const {
  if (!is_open()) return;
  slmserr error;
  slmscl(&error, &file());
  file() = {};  // the system has given the descriptor up even if it reports a failure
}

bool MessageFile::read(uint16_t block, MutableByteSpan bytes) const {
  std::fill(bytes.begin(), bytes.end(), 0);
  slmserr error;
  slmsrd(&error, &file(), offset_of_block(block), bytes.data(), nullptr, bytes.size());
  if (error.code != 0) publish(handle_.status, LMS_STATUS_BAD_FILE);
  return error.code == 0;
}

bool MessageFile::read_header() const {
  lmsheader header;
  if (!read(1, mutable_byte_span(&header, sizeof header)) || !is_valid(header)) return false;
  const std::optional<std::string_view> name = unpack_name(header.charset);
  const lxdcs* charset = name ? lxhchtoid(name->data(), name->size(), handle_.glo) : nullptr;
  if (charset == nullptr) return false;
  record_header(header, lxhh2ci(charset, handle_.glo));
  return true;
}

void MessageFile::record_header(const lmsheader& header, uint16_t charset) const {
  const Layout layout(header);
  if (is_fallback_) {
    handle_.fallback_charset = charset;
    handle_.fallback_format = header.format;
    for (const Half half : {kLower, kUpper}) {
      handle_.fallback_blocks[half][kMessages] = layout.section(half, kMessages).blocks;
      handle_.fallback_blocks[half][kClasses] = layout.section(half, kClasses).blocks;
    }
    return;
  }
  handle_.text_charset = charset;
  handle_.format = header.format;
  handle_.lower_messages = layout.section(kLower, kMessages).blocks;
  handle_.lower_classes = layout.section(kLower, kClasses).blocks;
  handle_.upper_messages = layout.section(kUpper, kMessages).blocks;
  handle_.upper_classes = layout.section(kUpper, kClasses).blocks;
}

}  // namespace tessel::messages

using namespace tessel;

boolean lmsamtsini(lmshnd* handle) {
  handle->cache_lock = handle->text_lock = {};
  handle->lookup_lock = nullptr;
  sltspin();
  sltsctx* threads = handle->threads = sltsini();
  if (threads == nullptr) return false;
  const auto make = [&](lmslock& lock) {
    return sltsmxi(threads, &lock.mutex) == 0 && sltstidinit(threads, &lock.owner) == 0;
  };
  if (make(handle->cache_lock) && make(handle->text_lock) &&
      SltsPrInit(threads, &handle->lookup_lock) == 0) {
    return true;
  }
  lmsamtster(handle);
  return false;
}

void lmsamtster(lmshnd* handle) {
  sltsctx* threads = handle->threads;
  if (threads == nullptr) return;
  for (lmslock* lock : {&handle->cache_lock, &handle->text_lock}) {
    sltsmxd(threads, &lock->mutex);
    if (lock->owner != nullptr) sltstiddestroy(threads, &lock->owner);
  }
  SltsPrDestroy(threads, &handle->lookup_lock);
  sltster(threads);
  handle->threads = nullptr;
}

void lmsamtsmxlk(sltsctx* threads, lmslock* lock) {
  if (threads == nullptr) return;
  if (platform::acquire_unless_owner(lock->mutex, lock->owner->number)) lock->owner->valid = 1;
  ++lock->depth;
}

void lmsamtsmxunlk(sltsctx* threads, lmslock* lock) {
  if (threads == nullptr || --lock->depth != 0) return;
  lock->owner->valid = 0;
  platform::release_as_owner(lock->mutex, lock->owner->number);
}
