// Reading, writing and moving in streams.
#include <tesselcore/os_file.h>
#include <tesselcore/packed_file.h>
#include <tesselcore/scan.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "platform/files/failure.h"
#include "platform/files/path.h"
#include "platform/files/stream.h"
#include "platform/system/descriptor.h"

using namespace tessel::platform;

namespace {

bool is_packed(const SlfStream* stream) {
  return stream != nullptr && (stream->kind & SLF_KIND_PACKED) != 0;
}

// The C library's stream behind a handle, with errno cleared; or null, with errno EBADF.
FILE* file_of(const SlfStream* stream) {
  const bool usable = stream != nullptr && !is_packed(stream) && stream->stream != nullptr;
  errno = usable ? 0 : EBADF;
  return usable ? static_cast<FILE*>(stream->stream) : nullptr;
}

// The same for reading. What is buffered is written out first, as the C library would take a
// failure to do so for the end of a file that has been read to its end.
FILE* readable_file_of(const SlfStream* stream) {
  FILE* file = file_of(stream);
  return file != nullptr && begin_reading(file) ? file : nullptr;
}

// The same for writing, which may follow a read.
FILE* writable_file_of(const SlfStream* stream) {
  FILE* file = file_of(stream);
  if (file != nullptr) begin_writing(file);
  return file;
}

int end_or_failure(FILE* file, SlosError* error, const char* call, const char* location) {
  if (file != nullptr && std::feof(file)) return SLF_END_OF_FILE;
  return report_errno(error, kHandleErrors, call, location);
}

int print(SlfStream* stream, const char* format, va_list arguments, SlosError* error,
          const char* call, const char* location) {
  FILE* file = writable_file_of(stream);
  const int written = file == nullptr ? -1 : std::vfprintf(file, format, arguments);
  return written >= 0 ? written : report_errno(error, kHandleErrors, call, location);
}

}  // namespace

sb8 tessel::platform::read_at(SlfStream* stream, MutableByteSpan buffer, sb8& position) {
  if (FILE* file = file_of(stream)) {
    const ssize_t count = read_some_at(fileno(file), buffer, position);
    if (count >= 0) return count != 0 ? count : sb8{SLF_END_OF_FILE};
    if (position != 0 || errno != ESPIPE) return -1;
  }
  return SlfFread(stream, buffer.data(), buffer.size(), nullptr);
}

int SlfFflush(SlfStream* stream, SlosError* error) {
  FILE* file = file_of(stream);
  if (file != nullptr && std::fflush(file) == 0) return 0;
  return report_errno(error, kNoClasses, "fflush failed", "SlfFflush1");
}

int SlfFgtc(SlfStream* stream, SlosError* error) {
  FILE* file = readable_file_of(stream);
  const int character = file == nullptr ? EOF : read_stream_byte(file);
  return character != EOF ? character : end_or_failure(file, error, "fgetc failed", "SlfFgetc1");
}

int SlfUngtc(SlfStream* stream, ub4 character, SlosError* error) {
  if (static_cast<int>(character) == EOF) return SLF_END_OF_FILE;
  FILE* file = readable_file_of(stream);
  const int pushed = file == nullptr ? EOF : push_back(file, static_cast<int>(character));
  return pushed != EOF ? pushed : report_errno(error, kHandleErrors, "ungetc failed", "SlfUngetc");
}

int SlfFgts(SlfStream* stream, char* buffer, ub4 size, SlosError* error) {
  FILE* file = readable_file_of(stream);
  if (file != nullptr && read_stream_line(file, {buffer, size})) return 0;
  return end_or_failure(file, error, "fgets failed", "SlfFgets1");
}

int SlfFptc(SlfStream* stream, ub4 character, SlosError* error) {
  FILE* file = writable_file_of(stream);
  if (file != nullptr && std::fputc(static_cast<ub1>(character), file) != EOF) return 0;
  return report_errno(error, kHandleErrors, "fputc failed", "SlfFptc1");
}

int SlfFpts(SlfStream* stream, const char* text, SlosError* error) {
  FILE* file = writable_file_of(stream);
  const int result = file == nullptr ? EOF : std::fputs(text, file);
  return result != EOF ? result : report_errno(error, kWriteErrors, "fputs failed", "SlfFpts1");
}

int SlfFprintf(SlfStream* stream, SlosError* error, ub4, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int result = print(stream, format, arguments, error, "fprintf failed", "SlfFprintf1");
  va_end(arguments);
  return result;
}

int SlfVfprintf(SlfStream* stream, const char* format, va_list arguments, SlosError* error) {
  return print(stream, format, arguments, error, "vfprintf failed", "SlVfprintf ");
}

int SlfFscanf(SlfStream* stream, SlosError* error, ub4, const char* format, ...) {
  FILE* file = readable_file_of(stream);
  va_list arguments;
  va_start(arguments, format);
  const int assigned = file == nullptr ? -1 : slmxdoscan(file, format, arguments);
  va_end(arguments);
  if (assigned >= 0) return assigned;
  const int code = errno == EBADF ? SLOS_BAD_HANDLE : SLOS_SCAN_FAILED;
  slosFillErr(error, code, errno, "failed while scanning", "SlfFscanf");
  return -1;
}

sb8 SlfFread(SlfStream* stream, void* buffer, size_t count, SlosError* error) {
  if (count == 0) return 0;
  if (is_packed(stream)) {
    static_assert(int{LFV_END_OF_FILE} == int{SLF_END_OF_FILE});
    const auto limited = static_cast<ub4>(std::min<size_t>(count, UINT32_MAX));
    return lfvread(static_cast<LfvFile*>(stream->stream), buffer, limited);
  }
  FILE* file = file_of(stream);
  const size_t read =
      file == nullptr ? 0 : read_stream(file, tessel::mutable_byte_span(buffer, count));
  if (read != 0) return static_cast<sb8>(read);
  return end_or_failure(file, error, "fread failed", "SlfFread1");
}

sb8 SlfFwrite(SlfStream* stream, const void* buffer, size_t count, SlosError* error) {
  FILE* file = file_of(stream);
  const size_t written =
      file == nullptr || count == 0 ? 0 : write_stream(file, tessel::byte_span(buffer, count));
  if (written != 0 || errno == 0) return static_cast<sb8>(written);
  return report_errno(error, kWriteErrors, "write failed", "SlfFwrite");
}

int SlfFseek(SlfStream* stream, ub4 whence, sb8 offset, ub1 negate, SlosError* error) {
  FILE* file = file_of(stream);
  if (file != nullptr && fseeko(file, seek_offset(offset, negate), static_cast<int>(whence)) == 0) {
    return 0;
  }
  return report_errno(error, kHandleErrors, "fseek failed", "SlfFseek1");
}

int SlfFseekn(SlfStream* stream, ub4 whence, sb8 offset, ub1 negate, SlosError* error) {
  return SlfFseek(stream, whence, offset, negate, error);
}

sb8 SlfFtell(SlfStream* stream, SlosError* error) {
  FILE* file = file_of(stream);
  const sb8 position = file == nullptr ? -1 : ftello(file);
  return position >= 0 ? position : report_errno(error, kHandleErrors, "ftell failed", "SlfFtell1");
}

sb8 SlfFtelln(SlfStream* stream, SlosError* error) { return SlfFtell(stream, error); }

int SlfSetbuf(SlfStream* stream, char* buffer) {
  if (FILE* file = file_of(stream)) std::setbuf(file, buffer);
  return 0;
}

int SlfSetvbuf(SlfStream* stream, char* buffer, ub4 mode, size_t size, SlosError* error) {
  FILE* file = file_of(stream);
  if (file != nullptr && std::setvbuf(file, buffer, static_cast<int>(mode), size) == 0) return 0;
  return report_errno(error, kNoClasses, "setvbuf failed", "SlfSetvbuf");
}
