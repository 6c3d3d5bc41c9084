// The entry points that format, in bytes and in UTF-16.
#include <tesselcore/convert.h>
#include <tesselcore/unicode_text.h>

#include <algorithm>

#include "base/owned_memory.h"
#include "runtime/arguments/entries.h"
#include "runtime/format/engine.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

// The most bytes that a UTF-16 unit takes in the character set of the work.
constexpr size_t kBytesPerUnit = 3;
// The converters count in 32 bits.
constexpr size_t kMostWorkBytes = INT32_MAX;

// A negative size stands for no limit.
size_t room_of(int64_t size) { return size < 0 ? INT64_MAX : size; }

int64_t print_bytes(lsfctx& context, void* buffer, int64_t size, const void* format,
                    Arguments arguments) {
  lxmcur cursor = output_cursor(buffer, context.language);
  Output out(context.alphabet, cursor, room_of(size), context.data.area());
  Fault fault;
  const int status = format_into(context, out, format, arguments, fault);
  // The terminator is written only where room is left, and is not counted: abc with a size of 4
  // gets one, with a size of 3 it gets none, and both return 3. The cursor stays put, so
  // out.size() holds for the report too.
  if (status != LSF_OUTPUT_FULL && out.room() != 0) {
    cursor.position[0] = 0;
    if (context.alphabet.unit_size() == 2 && out.room() >= 2) cursor.position[1] = 0;
  }
  if (status == 0) return static_cast<int64_t>(out.size());
  report_fault(context, status, fault, format, arguments, out.size());
  return status;
}

// Formats into `work`, which grows as far as a text of `room` units can need.
int format_work(lsfctx& context, SmallVector<uint8_t, 512>& work, size_t room, const char* format,
                Arguments arguments) {
  // One more, for a last character that is cut short: it takes bytes here, but makes no unit.
  const size_t most = std::min(room + 1, kMostWorkBytes / kBytesPerUnit) * kBytesPerUnit;
  // Each round formats again from the start. With a capacity of 512 and a room of 1000 units, most
  // is 3003 and the rounds get 512, 2048 and 3003 bytes; in the last, size is 8192, which is not
  // below most and so ends the loop.
  for (size_t size = work.capacity();; size *= 4) {
    if (!work.resize(std::min(size, most))) {
      report_no_memory(context);
      return LSF_FAILED;
    }
    lxmcur cursor = output_cursor(work.data(), context.language);
    Output out(context.alphabet, cursor, work.size(), context.data.area());
    Fault fault;
    const int status = format_into(context, out, format, arguments, fault);
    work.truncate(out.size());
    if (status == LSF_OUTPUT_FULL && size < most) continue;
    if (status != 0) report_fault(context, status, fault, format, arguments, out.size());
    return status;
  }
}

int64_t print_utf16(lsfctx& context, void* buffer, int64_t size, const void* format,
                    Arguments arguments) {
  char* converted = nullptr;
  size_t length = 0;
  // From here the work is done in bytes: the format is converted, the output gathers in work, and
  // only the end result becomes UTF-16.
  if (lsfu16to8(&context, static_cast<const lxuchar*>(format), &converted, &length) != 0)
    return LSF_FAILED;
  const Owned<char> work_format(converted);
  SmallVector<uint8_t, 512> work;
  const int status = format_work(context, work, room_of(size), converted, arguments);
  if (status != 0 || work.empty()) return status;

  lxglo* area = context.data.area();
  // Called with no buffer, this only counts the units, so that a result too long for the buffer is
  // refused before any of it is written.
  const uint32_t units = lxgt2u(nullptr, 0, work.data(), context.utf8, work.size(), 0, area);
  if (units > room_of(size)) {
    report_fault(context, LSF_OUTPUT_FULL, {}, converted, arguments, units);
    return LSF_OUTPUT_FULL;
  }
  return lxgt2u(static_cast<lxuchar*>(buffer), units, work.data(), context.utf8, work.size(), 0,
                area);
}

// Measures the texts, and says whether the arguments can be used where they are: the output must
// not run into one of them.
bool prepare_in_place(const lsfctx& context, std::span<lsfarg> entries, const void* buffer,
                      int64_t size) {
  const auto start = reinterpret_cast<uintptr_t>(buffer);
  for (lsfarg& entry : entries) {
    if (!holds_data(entry)) continue;
    if (entry.type == LSFTXTDP) return false;  // its end is not known
    if (entry.type == LSFTXTP) {
      // The 1 counts the terminator, which convert_text() takes off again.
      entry.length =
          text_length(entry.value.pointer, SIZE_MAX, has_wide_units(&context.language)) + 1;
    }
    const uintptr_t data = entry.value.bits;
    // Data at or after the start must lie beyond the room, and data before it must end by the
    // start. With the start at 1000 and a size of 100, data at 1050 is refused and at 1100
    // accepted; data at 990 may have 10 bytes but not 11.
    if (data >= start ? data - start < room_of(size) : start - data < entry.length) return false;
  }
  return true;
}

int32_t narrowed(int64_t result) {
  // A length that 32 bits cannot hold becomes LSF_FAILED, although the text is already in the
  // buffer.
  return result > INT32_MAX ? LSF_FAILED : static_cast<int32_t>(result);
}

}  // namespace

sb8 lsfpd(lsfctx* context, void* out, sb8 size, const void* format, const lsfdlist* arguments) {
  if (context == nullptr || format == nullptr) return LSF_UNUSABLE_TYPE;
  const OwnerLock lock = context->lock();
  const lwsfdlist* list = arguments != nullptr ? arguments->list : nullptr;
  const Arguments given{list != nullptr ? list->entries : nullptr, lwsfdcnt(list, nullptr)};
  return (context->is_utf16() ? print_utf16 : print_bytes)(*context, out, size, format, given);
}

[[gnu::flatten]] sb8 lsfpv(lsfctx* context, void* out, sb8 size, const void* format,
                           va_list arguments) {
  if (context == nullptr || format == nullptr) return LSF_UNUSABLE_TYPE;
  // lsfdlv(), lsfpd() and lsfdrm() lock the context again below, so OwnerLock has to nest within a
  // thread.
  const OwnerLock lock = context->lock();
  lsfarg entries[LSF_MAX_ARGUMENTS + 1];
  uint32_t count = 0;
  // The short way: entries on the stack, used where they are. A UTF-16 context, arguments that
  // cannot be read, or one that the output may run into go through a list instead.
  if (!context->is_utf16() && ArgumentReader(arguments).read_all(entries, count) == LWSFD_OK &&
      prepare_in_place(*context, {entries, count}, out, size)) {
    return print_bytes(*context, out, size, format, {entries, count});
  }
  lsfdlist* list = lsfdlv(context, arguments);
  if (list == nullptr) return LSF_NO_LIST;
  const sb8 result = lsfpd(context, out, size, format, list);
  lsfdrm(context, list);
  return result;
}

sb8 lsfp(lsfctx* context, void* out, sb8 size, const void* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const sb8 result = lsfpv(context, out, size, format, arguments);
  va_end(arguments);
  return result;
}

sb4 lsf3old(lsfctx* context, void* out, sb8 size, const void* format, const lsfdlist* arguments) {
  return arguments == nullptr ? LSF_NO_LIST
                              : narrowed(lsfpd(context, out, size, format, arguments));
}

sb4 lsf3olv(lsfctx* context, void* out, sb8 size, const void* format, va_list arguments) {
  return narrowed(lsfpv(context, out, size, format, arguments));
}

sb4 lsf3olp(lsfctx* context, void* out, sb8 size, const void* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const sb4 result = lsf3olv(context, out, size, format, arguments);
  va_end(arguments);
  return result;
}

sword lsfu16to8(lsfctx* context, const lxuchar* text, char** converted, size_t* length) {
  if (context == nullptr || context->utf8 == nullptr || text == nullptr) return -1;
  const size_t units = lxuStrLen(nullptr, text);
  const size_t room = units * kBytesPerUnit;
  // A second zero byte, because this becomes a list's own copy of the text.
  Owned<char> block = room <= kMostWorkBytes ? allocate_array<char>(room + 2) : Owned<char>();
  // A text that is too long arrives here too, with an empty block, and is reported as a lack of
  // memory.
  if (!block) {
    report_no_memory(*context);
    return -1;
  }
  const OwnerLock lock = context->lock();
  *length = lxgu2t(block.get(), context->utf8, room, text, units, 0, context->data.area());
  // The block is two bytes larger than room, so these fit even after a full conversion: 4 units
  // give a room of 12 in a block of 14.
  std::memset(block.get() + *length, 0, 2);
  *converted = block.release();
  return 0;
}

sword lsfu8to16(lsfctx* context, const char* text, void** block, lxuchar** converted,
                size_t* length) {
  if (context == nullptr || context->utf8 == nullptr || text == nullptr) return -1;
  const size_t bytes = std::strlen(text);
  // A caller's own block is used as it is, so it must hold one unit more than the text has bytes,
  // and a byte to spare if its address is odd.
  if (*block == nullptr && bytes <= kMostWorkBytes)
    *block = allocate_array<lxuchar>(bytes + 1).release();
  if (*block == nullptr) {
    report_no_memory(*context);
    return -1;
  }
  // An odd address moves up by one byte, say from 1001 to 1002, so the block and not the converted
  // text is what has to be freed.
  auto* start = static_cast<uint8_t*>(*block);
  *converted =
      reinterpret_cast<lxuchar*>(start + reinterpret_cast<uintptr_t>(start) % alignof(lxuchar));
  const OwnerLock lock = context->lock();
  *length = lxgt2u(*converted, bytes, text, context->utf8, bytes, 0, context->data.area());
  (*converted)[*length] = 0;
  return 0;
}
