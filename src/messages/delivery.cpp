#include "messages/delivery.h"

#include <tesselcore/convert.h>

#include <algorithm>

#include "base/utf16.h"
#include "locale/format/charset.h"
#include "locale/handle/texts.h"
#include "locale/objects.h"

namespace tessel::messages {
namespace {

constexpr size_t kUnitSize = sizeof(lxuchar);

// Null on a cleared handle, which has no language data: its one text is ASCII.
const lxdcs* charset_with_id(const lmshnd& handle, uint16_t id) {
  if (handle.glo == nullptr || id == 0) return nullptr;
  return id == LX_CHARSET_US7ASCII ? locale::ascii_charset(*handle.glo) : lxhci2h(id, handle.glo);
}

bool is_in_units(const lxdcs* charset) {
  if (charset == nullptr) return false;
  const uint16_t id = locale::CharsetView(charset).id();
  return id == LX_CHARSET_AL16UTF16 || id == LX_CHARSET_AL16UTF16LE || id == LX_CHARSET_UTF16;
}

// Ends a text of `length` bytes with `width` zero bytes, which if need be take the place of its
// end. A buffer that is too small even for them is left alone.
void terminate(void* buffer, size_t size, size_t length, size_t width) {
  if (size < width) return;
  const size_t last = (size - width) & ~(width - 1);
  uint8_t* end = static_cast<uint8_t*>(buffer) + std::min(length, last);
  end[0] = end[width - 1] = 0;
}

// These two return the bytes written. What does not fit is cut off between two characters.
size_t convert(lmshnd& handle, ByteSpan text, const lxdcs* source, const lxdcs* target, void* out,
               size_t room) {
  const bool has_sets = source != nullptr && target != nullptr;
  if (has_sets && (source != target || text.size() > room)) {
    return locale::convert_bytes(mutable_byte_span(out, room), target, text, source, *handle.glo);
  }
  const ByteSpan kept = text.first(std::min(text.size(), room));
  copy_bytes(out, kept);
  return kept.size();
}

size_t convert_to_units(lmshnd& handle, ByteSpan text, const lxdcs* source, void* out,
                        size_t room) {
  auto* units = static_cast<lxuchar*>(out);
  const ub4 capacity = std::min<size_t>(room / kUnitSize, UINT32_MAX);
  if (source == nullptr) {
    const size_t count = std::min<size_t>(text.size(), capacity);
    std::copy_n(text.begin(), count, units);
    return count * kUnitSize;
  }
  if (capacity == 0) return 0;  // which would ask for a measurement
  size_t count = lxgt2u(units, capacity, text.data(), source, text.size(), 0, handle.glo);
  // To some sets the halves of a surrogate pair are two characters.
  if (count == capacity && is_high_surrogate(units[count - 1])) --count;
  return count * kUnitSize;
}

}  // namespace

void* deliver_text(lmshnd& handle, ByteSpan text, uint16_t charset, const Output& output) {
  const lxdcs* source = charset_with_id(handle, charset);
  if (output.face == Face::kUtf16) {
    return lxumspts(&handle, text.data(), text.size(), source, nullptr,
                    static_cast<lxuchar*>(output.data), output.size);
  }
  const lxdcs* target =
      handle.target_charset == charset ? source : charset_with_id(handle, handle.target_charset);
  return lmsapts(&handle, text.data(), text.size(), source, target, static_cast<char*>(output.data),
                 output.size);
}

void deliver_class(lmshnd& handle, ByteSpan names, uint16_t charset, const Output& output) {
  if (output.data == nullptr) return;
  if (output.face == Face::kBytes) {
    copy_bytes(output.data, names.first(std::min(names.size(), output.size)));
    return;
  }
  const size_t length =
      convert_to_units(handle, names, charset_with_id(handle, charset), output.data, output.size);
  if (output.size - length >= kUnitSize) terminate(output.data, output.size, length, kUnitSize);
}

}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

char* lmsapts(lmshnd* handle, const void* text, size_t length, const lxcsobj* source,
              const lxcsobj* target, char* out, size_t size) {
  const HandleLock lock(*handle, handle->text_lock);
  const ByteSpan bytes = byte_span(text, length);
  const size_t width = is_in_units(target) ? kUnitSize : 1;
  char* own = handle->text;
  terminate(own, LMS_TEXT_BUFFER_SIZE, 0, width);
  if (out != nullptr && size == 0) return own;

  const bool converts = source != target && source != nullptr && target != nullptr;
  const size_t growth = converts ? lxgratio(target, source, handle->glo) : 1;
  if (out != nullptr && growth * length >= LMS_TEXT_BUFFER_SIZE) {
    if (size >= width) {
      terminate(out, size, convert(*handle, bytes, source, target, out, size - width), width);
    }
    return out;
  }
  const size_t written = convert(*handle, bytes, source, target, own, LMS_TEXT_BUFFER_SIZE - 1);
  terminate(own, LMS_TEXT_BUFFER_SIZE, written, width);
  if (out != nullptr && size >= width) {
    const ByteSpan text_here = byte_span(own, written);
    terminate(out, size, convert(*handle, text_here, target, target, out, size - width), width);
  }
  return own;
}

lxuchar* lxumspts(lmshnd* handle, const void* text, size_t length, const lxcsobj* source,
                  const lxcsobj*, lxuchar* out, size_t size) {
  const HandleLock lock(*handle, handle->text_lock);
  const ByteSpan bytes = byte_span(text, length);
  auto* own = reinterpret_cast<lxuchar*>(handle->text);
  own[0] = 0;

  const size_t expected_size = is_in_units(source) ? length : length * kUnitSize;
  if (out != nullptr && expected_size >= LMS_TEXT_BUFFER_SIZE) {
    const size_t room = size - std::min(size, kUnitSize);
    terminate(out, size, convert_to_units(*handle, bytes, source, out, room), kUnitSize);
    return out;
  }
  const size_t written =
      convert_to_units(*handle, bytes, source, own, LMS_TEXT_BUFFER_SIZE - kUnitSize);
  terminate(own, LMS_TEXT_BUFFER_SIZE, written, kUnitSize);
  if (out != nullptr && size >= kUnitSize) {
    size_t units = std::min(written, size - kUnitSize) / kUnitSize;
    if (units * kUnitSize < written && units != 0 && is_high_surrogate(own[units - 1])) --units;
    copy_bytes(out, byte_span(own, units * kUnitSize));
    terminate(out, size, units * kUnitSize, kUnitSize);
  }
  return own;
}
