#include <fcntl.h>
#include <tesselcore/environment.h>
#include <tesselcore/message_io.h>
#include <tesselcore/os_calls.h>
#include <tesselcore/packed_file.h>

#include <algorithm>
#include <climits>
#include <initializer_list>
#include <utility>

#include "base/ascii.h"
#include "base/byte_writer.h"
#include "platform/environment/setting.h"
#include "platform/system/descriptor.h"
#include "platform/threads/guards.h"

namespace tessel::messages {
namespace {

constexpr ub4 kOpenMarker = 0x4D534201;
constexpr ub4 kPackedBit = 0x2;

bool is_open(const slmsfile& file) { return (file.marker & ~kPackedBit) == kOpenMarker; }
bool is_packed(const slmsfile& file) { return (file.marker & kPackedBit) != 0; }

void report(slmserr& error, ub4 code, int os_error = 0) {
  error.code = code;
  error.os_error = os_error;
}

void report_no_path(slmserr& error) { error.values[0] = error.code = SLMS_NO_PATH; }

// Joins the pieces in lower case; empty when they are too long for a path.
std::string_view join_folded(char (&room)[SLMS_PATH_SIZE],
                             std::initializer_list<std::string_view> pieces) {
  ByteWriter writer(room);
  for (const std::string_view piece : pieces) writer.append(piece);
  if (!writer.terminate()) return {};
  std::transform(room, room + writer.size(), room, ascii::to_lower<char>);
  return writer.text();
}

void read_packed(slmserr& error, LfvFile* file, ub4 offset, MutableByteSpan buffer) {
  SlosError failure = {};
  if (lfvseek(file, &failure, offset, LFV_SEEK_FROM_START) != 0) {
    return report(error, SLMS_READ_SEEK_FAILED, failure.os_error);
  }
  const sb4 count = lfvread(file, buffer.data(), std::min<size_t>(buffer.size(), INT_MAX));
  if (std::cmp_not_equal(std::max(count, 0), buffer.size())) report(error, SLMS_READ_FAILED);
}

void read_plain(slmserr& error, int descriptor, ub4 offset, MutableByteSpan buffer) {
  int64_t position = offset;
  while (!buffer.empty()) {
    const ssize_t count = platform::read_some_at(descriptor, buffer, position);
    if (count < 0 && errno == ESPIPE) return report(error, SLMS_READ_SEEK_FAILED, errno);
    if (count <= 0) return report(error, SLMS_READ_FAILED, count < 0 ? errno : 0);
    buffer = buffer.subspan(count);
  }
}

}  // namespace
}  // namespace tessel::messages

using namespace tessel;
using namespace tessel::messages;

void slmsbfn(slmserr* error, char* out, size_t size, const char* product, const char* facility,
             const char* language) {
  *error = {};
  const char* folder = std::string_view(product) == "ve2" ? "panelkit/ve2" : product;
  char room[SLMS_PATH_SIZE];
  const std::string_view rest =
      join_folded(room, {"/", folder, "/mesg/", facility, language, ".msb"});
  if (rest.empty() || rest.size() >= size) return report_no_path(*error);
  const int length = platform::read_setting(platform::kHomeVariable, {out, size - rest.size() - 1});
  if (length < 0) return report_no_path(*error);
  copy_terminated({out + length, rest.size() + 1}, rest);
}

void slmsbdf(slmserr* error, char* out, size_t size, const char* directory, const char* facility,
             const char* language) {
  *error = {};
  char room[SLMS_PATH_SIZE];
  const std::string_view name = join_folded(room, {facility, language, ".msb"});
  ByteWriter path(out, size);
  if (*directory != '\0') {
    path.append(directory);
    path.put('/');
  }
  path.append(name);
  if (name.empty() || !path.terminate()) report_no_path(*error);
}

void slmsop(slmserr* error, slmsfile* file, const char* path) {
  const platform::NoCancellation no_cancellation;
  *error = {};
  *file = {};
  if (lfvIsVfsMode(path, LFV_BY_PATH, 0)) {
    SlosError failure = {};
    file->source.packed = lfvopen(path, &failure, 0);
    if (file->source.packed == nullptr) return report(*error, SLMS_OPEN_FAILED, failure.os_error);
    file->marker = kOpenMarker | kPackedBit;
    return;
  }
  const int descriptor = ssOswOpen(path, O_RDONLY | O_CLOEXEC, 0);
  if (descriptor < 0) return report(*error, SLMS_OPEN_FAILED, errno);
  *file = {kOpenMarker, {descriptor}};
}

void slmsrd(slmserr* error, slmsfile* file, ub4 offset, void* buffer, void** data, size_t length) {
  const platform::NoCancellation no_cancellation;
  *error = {};
  if (!is_open(*file)) return report(*error, SLMS_READ_NOT_OPEN);
  if (is_packed(*file)) {
    read_packed(*error, file->source.packed, offset, mutable_byte_span(buffer, length));
  } else {
    read_plain(*error, file->source.descriptor, offset, mutable_byte_span(buffer, length));
  }
  if (error->code == 0 && data != nullptr) *data = buffer;
}

void slmscl(slmserr* error, slmsfile* file) {
  const platform::NoCancellation no_cancellation;
  *error = {};
  if (!is_open(*file)) return report(*error, SLMS_CLOSE_NOT_OPEN);
  const int result =
      is_packed(*file) ? lfvclose(file->source.packed) : ssOswClose(file->source.descriptor);
  if (result != 0) return report(*error, SLMS_CLOSE_FAILED, errno);
  *file = {};
}

void slmscr(slmserr* error, slmsfile* file, const char* path) {
  *error = {};
  *file = {};
  file->source.stream = ssOswFopen(path, "w+e");
  if (file->source.stream == nullptr) return report(*error, SLMS_CREATE_FAILED);
  file->marker = kOpenMarker;
}

void slmscw(slmserr* error, slmsfile* file, ub4 offset, const void* buffer, size_t length) {
  *error = {};
  if (file->marker != kOpenMarker) return report(*error, SLMS_WRITE_NOT_OPEN);
  if (std::fseek(file->source.stream, offset, SEEK_SET) != 0) {
    return report(*error, SLMS_WRITE_SEEK_FAILED);
  }
  if (std::fwrite(buffer, length, 1, file->source.stream) != 1) report(*error, SLMS_WRITE_FAILED);
}

void slmscc(slmserr* error, slmsfile* file) {
  *error = {};
  if (file->marker != kOpenMarker) return report(*error, SLMS_FINISH_NOT_OPEN);
  if (ssOswFclose(file->source.stream) != 0) report(*error, SLMS_FINISH_FAILED);
  *file = {};
}

void slmstr(slmserr* error, const char* text, char* out, size_t size) {
  *error = {};
  if (std::strlen(text) >= size) return report(*error, SLMS_TEXT_TOO_LONG);
  copy_terminated({out, size}, text);
}

void slmspe(const slmserr* error, char* buffer, size_t size) {
  const size_t length = slcgems(error, buffer, size);
  std::fprintf(stderr, "%.*s\n", static_cast<int>(length), length != 0 ? buffer : "");
}
