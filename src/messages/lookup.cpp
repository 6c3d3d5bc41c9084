// A lookup from start to end: the primary file, the fallback file, and the text for a miss.
//
// It holds the cache lock throughout. That lock so also guards the position of packed files, the
// handle's global area, and the status between a failed read and the text that reports it.
#include <charconv>

#include "base/byte_writer.h"
#include "locale/objects.h"
#include "messages/delivery.h"
#include "messages/search.h"

namespace tessel::messages {
namespace {

struct Request {
  Part part;
  uint32_t number;
  Output output;
  // Each of these may be null.
  ub2* name_count;
  ub4* auxiliary_number;
  ub4* status;
};

template <typename T>
void report(T* place, std::type_identity_t<T> value) {
  if (place != nullptr) *place = value;
}

void set_status(lmshnd& handle, const Request& request, ub4 status) {
  publish(handle.status, status);
  report(request.status, status);
}

void set_auxiliary_number(lmshnd& handle, const Request& request, ub4 number) {
  publish(handle.auxiliary_number, number);
  report(request.auxiliary_number, number);
}

void* deliver(MessageFile file, const Entry& entry, const Request& request) {
  lmshnd& handle = file.handle();
  if (request.part == kClasses) {
    report(request.name_count, entry.value);
    deliver_class(handle, entry.text, file.charset(), request.output);
    return request.output.data;
  }
  set_status(handle, request, file.is_fallback() ? LMS_STATUS_FOUND_IN_FALLBACK : LMS_STATUS_FOUND);
  set_auxiliary_number(handle, request, entry.value);
  return deliver_text(handle, entry.text, file.charset(), request.output);
}

bool deliver_from(MessageFile file, const Request& request) {
  if (request.number > LMS_MAX_NUMBER || state_of(file.handle(), request.part) < LMS_PART_OPEN) {
    return false;
  }
  Search search(file, request.part, request.number);
  const std::optional<Entry> entry = search.entry();
  if (entry) deliver(file, *entry, request);
  return entry.has_value();
}

// %1 is the product, %2 the facility and %3 the number.
std::string_view pattern_for_miss(const lmshnd& handle, bool after_read_error) {
  switch (handle.message_state) {
    case LMS_PART_NO_FILE:
      return "Message %3 not found; No message file for product=%1, facility=%2";
    case LMS_PART_OPEN:
      if (after_read_error) {
        return "Message %3 not found; Error in reading message file for product=%1, facility=%2\n";
      }
      [[fallthrough]];
    case LMS_PART_CACHED: return "Message %3 not found;  product=%1; facility=%2\n";
    default: return "message %3 not found; message handle not initialized\n";
  }
}

using TextRoom = char[LMS_TEXT_BUFFER_SIZE];

std::string_view placeholder_text(lmshnd& handle, char placeholder, uint32_t number,
                                  TextRoom& room) {
  if (placeholder == '3') {
    return {room, std::to_chars(room, std::end(room), static_cast<int32_t>(number)).ptr};
  }
  const void* name = placeholder == '1' ? handle.product : handle.facility;
  if (name == nullptr) return {};
  if (handle.language == nullptr) return static_cast<const char*>(name);
  return lxumsu2t(room, locale::ascii_charset(*handle.glo), sizeof room,
                  static_cast<const lxuchar*>(name), handle.glo);
}

[[gnu::cold]] void deliver_miss(lmshnd& handle, const Request& request) {
  const bool read_error =
      request.output.face == Face::kBytes && observe(handle.status) == LMS_STATUS_BAD_FILE;
  set_status(handle, request, read_error ? LMS_STATUS_BAD_FILE : LMS_STATUS_NOT_FOUND);
  set_auxiliary_number(handle, request, 0);

  const std::string_view pattern = pattern_for_miss(handle, read_error);
  TextRoom sentence;
  ByteWriter writer(sentence, sizeof sentence - 1);
  for (size_t at = 0; at < pattern.size(); ++at) {
    TextRoom room;
    const std::string_view piece =
        pattern[at] == '%' ? placeholder_text(handle, pattern[++at], request.number, room)
                           : pattern.substr(at, 1);
    writer.append(piece.substr(0, writer.room()));
  }
  deliver_text(handle, writer.written(), handle.ascii_charset, request.output);
}

// A class is sought in the fallback file only when its message was found there.
bool can_fall_back(lmshnd& handle, Part part) {
  return handle.no_fallback == 0 && MessageFile::fallback(handle).is_open() &&
         observe(handle.in_fallback) == 0 &&
         (part == kMessages || observe(handle.status) == LMS_STATUS_FOUND_IN_FALLBACK);
}

// Every search consults the flag, so no other lookup may run while it is set.
void turn_to_fallback(lmshnd& handle, const Request& request, HandleLock& cache_lock) {
  if (handle.threads != nullptr) {
    cache_lock.release();
    SltsPrUnlock(handle.threads, &handle.lookup_lock);
    SltsPrWrite(handle.threads, &handle.lookup_lock);
    cache_lock.acquire();
  }
  set_status(handle, request, LMS_STATUS_FOUND_IN_FALLBACK);
  publish(handle.in_fallback, 1);
}

void* look_up(lmshnd& handle, const Request& request) {
  HandleLock lock(handle, handle.cache_lock);
  if (request.part == kMessages) {
    set_status(handle, request, LMS_STATUS_FOUND);
    publish(handle.in_fallback, 0);
  }
  bool found = deliver_from(MessageFile::current(handle), request);
  if (!found && can_fall_back(handle, request.part)) {
    turn_to_fallback(handle, request, lock);
    found = deliver_from(MessageFile::fallback(handle), request);
  }
  publish(handle.in_fallback, 0);

  if (request.part == kClasses) {
    if (!found) report(request.name_count, 0);
    return found ? request.output.data : nullptr;
  }
  if (!found) deliver_miss(handle, request);
  return request.output.data != nullptr ? request.output.data : handle.text;
}

// The message, and its class if that has an output, under the handle's read-write lock. That is
// for the turn to the fallback file, so a handle without one does not need it.
void* look_up_both(lmshnd& handle, const Request& message, const Output& class_output) {
  const bool may_turn = handle.threads != nullptr && MessageFile::fallback(handle).is_open();
  if (may_turn) SltsPrRead(handle.threads, &handle.lookup_lock);
  void* text = look_up(handle, message);
  if (class_output.data != nullptr) {
    // Only the holder of the write lock can see this status.
    if (observe(handle.status) == LMS_STATUS_FOUND_IN_FALLBACK) publish(handle.in_fallback, 1);
    look_up(handle, {kClasses, message.number, class_output, message.name_count});
  }
  if (may_turn) SltsPrUnlock(handle.threads, &handle.lookup_lock);
  return text;
}

void* deliver_from_block(lmshnd& handle, lmsslot* slot, const void* block, const Request& request) {
  if (block == nullptr && slot == nullptr) return nullptr;
  const HandleLock lock(handle, handle.cache_lock);
  const MessageFile file = MessageFile::current(handle);
  const DataView view(block != nullptr ? block : slot->data, file.is_wide(), request.part);
  const std::optional<Entry> entry = view.find(key_of(request.number).value);
  if (!entry) return nullptr;
  if (slot != nullptr && handle.cache != nullptr) {
    SlotList::data(handle, request.part).move_to_front(*slot);
  }
  return deliver(file, *entry, request);
}

Output bytes(char* out, size_t size) { return {Face::kBytes, out, size}; }
Output units(lxuchar* out, size_t size) { return {Face::kUtf16, out, size}; }

}  // namespace
}  // namespace tessel::messages

using namespace tessel::messages;

char* lmsagbf(lmshnd* handle, ub4 number, char* out, size_t size) {
  return static_cast<char*>(look_up_both(*handle, {kMessages, number, bytes(out, size)}, {}));
}

char* lmsagbcmt(lmshnd* handle, ub4 number, char* out, size_t size, ub2* name_count,
                char* class_out, size_t class_size, ub4* auxiliary_number, ub4* status) {
  const Request request = {kMessages,  number,           bytes(out, size),
                           name_count, auxiliary_number, status};
  return static_cast<char*>(look_up_both(*handle, request, bytes(class_out, class_size)));
}

lxuchar* lxumsgbcmt(lmshnd* handle, ub4 number, lxuchar* out, size_t size, ub2* name_count,
                    lxuchar* class_out, size_t class_size, ub4* auxiliary_number, ub4* status) {
  const Request request = {kMessages,  number,           units(out, size),
                           name_count, auxiliary_number, status};
  return static_cast<lxuchar*>(look_up_both(*handle, request, units(class_out, class_size)));
}

char* lmsagb1(lmshnd* handle, ub4 kind, ub4 number, char* out, size_t size, ub2* name_count,
              ub4* auxiliary_number, ub4* status) {
  return static_cast<char*>(look_up(*handle, {part_of_kind(kind), number, bytes(out, size),
                                              name_count, auxiliary_number, status}));
}

lxuchar* lxumsgb1(lmshnd* handle, ub4 kind, ub4 number, lxuchar* out, size_t size, ub2* name_count,
                  ub4* auxiliary_number, ub4* status) {
  return static_cast<lxuchar*>(look_up(*handle, {part_of_kind(kind), number, units(out, size),
                                                 name_count, auxiliary_number, status}));
}

char* lmsapsb(lmshnd* handle, ub4 number, lmsslot* slot, const void* block, char* out, size_t size,
              ub4 kind, ub2* name_count, ub4* auxiliary_number, ub4* status) {
  return static_cast<char*>(deliver_from_block(
      *handle, slot, block,
      {part_of_kind(kind), number, bytes(out, size), name_count, auxiliary_number, status}));
}

lxuchar* lxumspsb(lmshnd* handle, ub4 number, lmsslot* slot, const void* block, lxuchar* out,
                  size_t size, ub4 kind, ub2* name_count, ub4* auxiliary_number, ub4* status) {
  return static_cast<lxuchar*>(deliver_from_block(
      *handle, slot, block,
      {part_of_kind(kind), number, units(out, size), name_count, auxiliary_number, status}));
}
