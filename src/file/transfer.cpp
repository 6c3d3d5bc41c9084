// Reading, writing, flushing and positioning: the checks that all modes share.
#include "file/file_object.h"

namespace tessel::file {
namespace {

// The following need the file's mutex.

bool has_buffer(const Step& step, lfifile& file) {
  // The buffer is made at the first read, write or flush, not at opening. After a failure the
  // pointer stays null, so the next call tries again.
  if (!file.buffer) file.buffer = make_buffer(step, file.channel, file.options);
  return static_cast<bool>(file.buffer);
}

// Tells a closed file from one opened in another mode, and asks for the open state first. The
// routine name goes into the error, so callers pass their own.
sword require_block_mode(const Step& step, const lfifile& file, const char* routine) {
  if (!file.open) return step.fail(kErrorNotOpen, routine);
  return file.options.has_format(LFIRF_BLOCK) ? 0 : step.fail(kErrorNeedsBlockMode, routine);
}

// The following take it.

sword flush_file(const Step& step, lfifile& file) {
  // Bytes go down in two stages, from the buffer to the channel and from there on by the channel's
  // own flush. If the first stage fails, the second is not tried.
  const auto flush = [&] {
    if (!file.open) return step.fail(kErrorWrongState, "lfiflu()", "closed");
    if (!file.options.writes()) {
      return step.fail(kErrorWrongState, "lfiflu()", "not opened for writing");
    }
    if (!has_buffer(step, file) || file.buffer->flush(step) != 0) return LFI_FAILED;
    return file.channel.flush(step);
  };
  // The mutex is taken in here, so a caller must not hold it already.
  return with_locks(flush, file.mutex);
}

// Standard output and standard error are flushed before this file's mutex is taken, so their locks
// are not nested in it. If either flush fails, the read fails and no input is consumed.
int64_t read_file(const Step& step, lfifile& file, MutableByteSpan out) {
  const lfisvc& service = *step.context->service;
  // A prompt is to be seen before its answer is awaited.
  if (&file == service.standard_input && (flush_file(step, *service.standard_output) != 0 ||
                                          flush_file(step, *service.standard_error) != 0)) {
    return LFI_FAILED;
  }
  // The return type is written out because the branches yield different integer types.
  const auto read = [&]() -> int64_t {
    if (!file.open) return step.fail(kErrorNotOpen, "lfird()");
    if (!file.options.has(LFIOPTY_INPUT)) return step.fail(kErrorNotReadable);
    if (!has_buffer(step, file)) return LFI_FAILED;
    // A length of 0 is answered only after the checks, so a closed or unreadable file still fails.
    // The buffer is not asked: TextInput would refuse a waiting line with kErrorLineCut.
    return out.empty() ? 0 : file.buffer->read(step, out);
  };
  return with_locks(read, file.mutex);
}

int64_t write_file(const Step& step, lfifile& file, ByteSpan bytes) {
  const auto write = [&]() -> int64_t {
    if (!file.open) return step.fail(kErrorNotOpen, "lfiwr()");
    if (!file.options.writes()) return step.fail(kErrorNotWritable);
    // Unlike a read, an empty write does reach the buffer: in text mode it is an empty line, of
    // which the terminator must still be written.
    return has_buffer(step, file) ? file.buffer->write(step, bytes) : LFI_FAILED;
  };
  return with_locks(write, file.mutex);
}

}  // namespace
}  // namespace tessel::file

using namespace tessel;
using namespace tessel::file;

sb8 lfird(lfictx* context, lfifile* file, void* buffer, sb8 length) {
  const Operation step(context);
  // The buffer must not be null even when length is 0. The reference to the file is formed only
  // after this check.
  if (!step.accepts(file != nullptr && buffer != nullptr && length >= 0, "lfird()")) {
    return LFI_FAILED;
  }
  return read_file(step, *file, mutable_byte_span(buffer, length));
}

sb8 lfiwr(lfictx* context, lfifile* file, const void* data, sb8 length) {
  const Operation step(context);
  if (!step.accepts(file != nullptr && data != nullptr && length >= 0, "lfiwr()")) {
    return LFI_FAILED;
  }
  return write_file(step, *file, byte_span(data, length));
}

sb8 lfioldrd_OBSOLETE(lfictx* context, lfifile* file, void* buffer, sb8 length) {
  // The result passes through sb4, so just counts up to 2147483647 come back unchanged.
  return static_cast<sb4>(lfird(context, file, buffer, length));
}

sb8 lfioldwr_OBSOLETE(lfictx* context, lfifile* file, const void* data, sb8 length) {
  return static_cast<sb4>(lfiwr(context, file, data, length));
}

sword lfiflu(lfictx* context, lfifile* file) {
  const Operation step(context);
  return step.accepts(file != nullptr, "lfiflu()") ? flush_file(step, *file) : LFI_FAILED;
}

sword lfiskbn(lfictx* context, lfifile* file, ub4 origin, ub8 distance, sb1 direction) {
  const Operation step(context);
  // The origin is unsigned and needs no lower bound. The distance is unsigned too, so its sign
  // comes from direction, and going backward from the start is refused as it would end before the
  // file.
  const bool is_possible =
      origin <= LFI_FROM_END &&
      (direction == LFI_FORWARD || (direction == LFI_BACKWARD && origin != LFI_FROM_START));
  if (!step.accepts(file != nullptr && is_possible, "lfiskb().")) return LFI_FAILED;
  const auto seek = [&] {
    if (require_block_mode(step, *file, "lfiskb()") != 0) return LFI_FAILED;
    if (!file->options.is_random()) return step.fail(kErrorNotRandom);
    // An end of file met earlier no longer holds once the position moves. It is forgotten before
    // the seek, so also when the seek then fails.
    file->buffer->forget_end();
    const sword result = file->channel.seek_stream(step, static_cast<int>(origin), distance,
                                                   direction == LFI_FORWARD);
    return result == 0 ? 0 : step.fail(kErrorPositioning);
  };
  return with_locks(seek, file->mutex);
}

sword lfiskb(lfictx* context, lfifile* file, ub4 origin, ub8 distance, sb1 direction) {
  return lfiskbn(context, file, origin, distance, direction);
}

sword lfitelln(lfictx* context, lfifile* file, ub8* position) {
  const Operation step(context);
  if (!step.accepts(file != nullptr && position != nullptr, "lfitell().")) return LFI_FAILED;
  const LockGuard lock(file->mutex);
  // Random access is not asked for here, as it is in lfiskbn: telling the position moves nothing.
  if (require_block_mode(step, *file, "lfitell()") != 0) return LFI_FAILED;
  if (file->channel.tell_stream(step, *position) == 0) return 0;
  return step.fail(kErrorCallFailed, "lfitell()");
}

sword lfitell(lfictx* context, lfifile* file, ub8* position) {
  return lfitelln(context, file, position);
}

sword lfilsek(lfictx* context, lfifile* file, ub8 record) {
  const Operation step(context);
  if (!step.accepts(file != nullptr, "lfilsek()")) return LFI_FAILED;
  const auto seek = [&] {
    // Block mode is not required here; the record number is handed to the buffer, whose
    // seek_record has to make sense of it.
    if (!file->open) return step.fail(kErrorNotOpen, "lfilsek()");
    if (!file->options.is_random()) return step.fail(kErrorNotRandom);
    return file->buffer->seek_record(step, record) == 0 ? 0 : step.fail(kErrorPositioning);
  };
  return with_locks(seek, file->mutex);
}
