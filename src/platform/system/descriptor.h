// Plain calls on descriptors and paths, for modules that keep no error record.
#pragma once

#include <stdio_ext.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cwchar>

#include "base/bytes.h"
#include "platform/threads/jump_watch.h"

namespace tessel::platform {

// One call, repeated when a signal interrupts it: the bytes moved, or -1.
inline ssize_t read_some(int descriptor, MutableByteSpan buffer) {
  for (;;) {
    const ssize_t count = ::read(descriptor, buffer.data(), buffer.size());
    if (count >= 0 || errno != EINTR) return count;
  }
}

inline ssize_t write_some(int descriptor, ByteSpan bytes) {
  for (;;) {
    const ssize_t count = ::write(descriptor, bytes.data(), bytes.size());
    if (count >= 0 || errno != EINTR) return count;
  }
}

// The same at `position`, which they advance. The offset of the open file, which a forked process
// shares, is neither used nor moved.
inline ssize_t read_some_at(int descriptor, MutableByteSpan buffer, int64_t& position) {
  for (;;) {
    const ssize_t count = ::pread(descriptor, buffer.data(), buffer.size(), position);
    if (count > 0) position += count;
    if (count >= 0 || errno != EINTR) return count;
  }
}

inline ssize_t write_some_at(int descriptor, ByteSpan bytes, int64_t& position) {
  for (;;) {
    const ssize_t count = ::pwrite(descriptor, bytes.data(), bytes.size(), position);
    if (count > 0) position += count;
    if (count >= 0 || errno != EINTR) return count;
  }
}

// The bytes read: fewer than asked for only at the end of the file or after a failure.
inline size_t read_fully(int descriptor, MutableByteSpan buffer) {
  size_t done = 0;
  while (done < buffer.size()) {
    const ssize_t count = read_some(descriptor, buffer.subspan(done));
    if (count <= 0) break;
    done += static_cast<size_t>(count);
  }
  return done;
}

// Writes out what is buffered in a stream that is now to be read. Otherwise the C library would
// read a large piece from the wrong place, and drop what a stream that only writes has buffered:
// that one fails, with errno EBADF. A failure is no end of the file.
inline bool begin_reading(FILE* stream) {
  if (__freadable(stream) == 0) {
    errno = EBADF;
    return false;
  }
  if (__fwriting(stream) == 0) return true;
  std::clearerr(stream);
  return std::fflush(stream) == 0;
}

// As ungetc(), after begin_reading(). If the C library holds the stream to be writing still, it
// gives a wrong byte and later frees its buffer twice. Where there is no position to seek to, the
// attempt helps as well. And while the stream is neither of bytes nor of wide characters, as before
// its first read, a later fseeko() would not see the byte and go to a wrong place.
inline int push_back(FILE* stream, int byte) {
  std::fwide(stream, -1);
  if (__fwriting(stream) != 0) fseeko(stream, 0, SEEK_CUR);
  errno = 0;
  return std::ungetc(byte, stream);
}

// As fread(), which a signal does not cut short, and which may follow a write.
inline size_t read_stream(FILE* stream, MutableByteSpan buffer) {
  if (!begin_reading(stream)) return 0;
  for (size_t done = 0;; std::clearerr(stream)) {
    errno = 0;
    done += std::fread(buffer.data() + done, 1, buffer.size() - done, stream);
    if (done == buffer.size() || errno != EINTR) return done;
  }
}

// The same for getc(), which may fail without a word in errno.
inline int read_stream_byte(FILE* stream) {
  for (;; std::clearerr(stream)) {
    errno = 0;
    const int byte = std::getc(stream);
    if (byte != EOF || std::feof(stream) || errno != EINTR) return byte;
  }
}

// The same for fgets(), which would drop the start of the line. True where that gives `line`. A
// thread that is ended as it waits for the line leaves the stream to others.
inline bool read_stream_line(FILE* stream, std::span<char> line) {
  if (line.empty()) return false;
  const auto read = [&] {
    size_t length = 0;
    int byte = 0;
    while (length + 1 < line.size() && byte != '\n' && (byte = read_stream_byte(stream)) != EOF) {
      line[length++] = static_cast<char>(byte);
    }
    const bool has_line = byte != EOF || (length != 0 && (std::feof(stream) || errno == EAGAIN));
    if (has_line) line[length] = '\0';
    return has_line;
  };
  ::flockfile(stream);
  const bool has_line = watch_for_jumps(read, [&] { ::funlockfile(stream); });
  ::funlockfile(stream);
  return has_line;
}

// To be called before a stream is written, which may follow a read. The C library would crash if a
// byte had been pushed back at the start.
inline void begin_writing(FILE* stream) {
  if (__freading(stream) != 0 && __fwritable(stream) != 0) fseeko(stream, 0, SEEK_CUR);
}

// As fwrite(), which counts bytes as written although they were dropped with all that the stream
// had buffered. That gives 0, and only a stream without a buffer takes a part of the bytes.
inline size_t write_stream(FILE* stream, ByteSpan bytes) {
  begin_writing(stream);
  errno = 0;
  const size_t count = std::fwrite(bytes.data(), 1, bytes.size(), stream);
  if (errno == 0 || std::ferror(stream) == 0) return count;
  const bool has_buffer = __fbufsize(stream) > 1;
  return has_buffer || count == bytes.size() ? 0 : count;
}

// Takes what it has written off `bytes`, also when it fails.
inline bool write_rest(int descriptor, ByteSpan& bytes) {
  while (!bytes.empty()) {
    const ssize_t count = write_some(descriptor, bytes);
    if (count == 0) errno = ENOSPC;
    if (count <= 0) return false;
    bytes = bytes.subspan(count);
  }
  return true;
}

inline bool write_fully(int descriptor, ByteSpan bytes) { return write_rest(descriptor, bytes); }

// The new position, or -1.
inline int64_t seek(int descriptor, int64_t offset, int origin) {
  return ::lseek(descriptor, offset, origin);
}

// From the offset to the end of the file; 0 for a file that cannot tell.
inline size_t bytes_left(int descriptor) {
  struct stat status;
  const int64_t position = seek(descriptor, 0, SEEK_CUR);
  const bool known = position >= 0 && ::fstat(descriptor, &status) == 0;
  return known && status.st_size > position ? static_cast<size_t>(status.st_size - position) : 0;
}

inline bool path_exists(const char* path) { return ::access(path, F_OK) == 0; }

inline bool rename_path(const char* from, const char* to) { return std::rename(from, to) == 0; }

}  // namespace tessel::platform
