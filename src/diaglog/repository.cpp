// Opening and closing repositories, and the entry points that write.
#include <algorithm>

#include "diaglog/context.h"
#include "diaglog/internal_errors.h"
#include "diaglog/log_directory.h"
#include "diaglog/message.h"
#include "diaglog/write_buffer.h"
#include "diaglog/xml_writer.h"

using namespace tessel;
using namespace tessel::diaglog;

namespace {

// What a message is taken to need, in working out how many may wait in the buffer.
constexpr ub4 kBytesPerMessage = 512;

// A closed repository can still be asked: its record stays in the pool.
bool is_open(const sldmrepository* repository) {
  return repository != nullptr && repository->is_open != 0;
}

// Without a directory and a name, the default directory is looked up; if just one is null, both go
// to sldmOpen() as they are. The sizes are checked first, so bad limits open nothing.
ub4 open(ldmctx& context, sldmrepository& repository, const char* directory, const char* name,
         ub4 segment_kib, ub4 bus_stop_kib) {
  Path default_directory;
  if (directory == nullptr && name == nullptr) {
    if (!find_default_directory(default_directory)) return context.record(ZIR_NO_REPOSITORY);
    directory = default_directory;
  }
  if (const ub4 error = zirSetMaxSizes(&repository, segment_kib, bus_stop_kib)) return error;
  if (const ub4 error = sldmOpen(&repository, directory, name)) return context.record(error);

  // Counted in messages, not bytes. A segment of 1024 KiB and a buffer of 65536 bytes give 65536 /
  // 512 = 128.
  repository.flush_threshold =
      std::min(repository.segment_kib * 1024, context.buffer.size) / kBytesPerMessage;
  repository.context = &context;
  context.repository = &repository;
  return ZIR_OK;
}

// The array ends with a null pointer. The result is the context's last error, not one for each
// message.
ub4 write(sldmrepository& repository, ldmmsg* const* messages, bool flush) {
  ldmctx* context = repository.context;
  if (context == nullptr) return ZIR_NULL_POINTER;

  context->repository = &repository;
  for (; *messages != nullptr; ++messages) {
    ldmmsg& message = **messages;
    if (message.texts[kMessageText].data == nullptr && message.arguments == nullptr) {
      // The lack is reported, but the message is still logged.
      log_internal_error(context, ZIR_MISSING_TEXT);
    }
    log_message(repository, message, flush);
  }
  return context->last_error;
}

ub4 write_to_default(ldmmsg* const* messages, bool flush) {
  // Held until the return, so it covers making the default context, finding its repository and the
  // writing itself.
  const DefaultLogLock lock;
  if (zirCreateDefCtx() == nullptr) return ZIR_WRITE_FAILED;
  sldmrepository* repository = default_repository();
  return repository != nullptr ? write(*repository, messages, flush)
                               : log_internal_error(nullptr, ZIR_NOT_OPEN);
}

// Leaves out the pieces that do not fit.
class FixedOutput final : public Output {
 public:
  FixedOutput(ldmctx& context, Buffer& buffer) : Output(buffer), context_(context) {}

 private:
  // The fill stays as it was, so a later, shorter piece can still go in: with 10 bytes left, a
  // piece of 12 is dropped and a following one of 4 is kept.
  void overflow(ByteSpan) override { context_.record(ZIR_BUFFER_TOO_SMALL); }

  ldmctx& context_;
};

}  // namespace

// The caller's pointer is null after every failure, since it is cleared first and again when the
// opening fails and the record is freed.
ub4 zirOpen(ldmctx* context, sldmrepository** repository, const char* directory, const char* name,
            ub4 segment_kib, ub4 bus_stop_kib) {
  if (repository == nullptr) return ZIR_NULL_POINTER;
  *repository = nullptr;
  if (context == nullptr) return ZIR_NULL_POINTER;
  *repository = context->pool->make<sldmrepository>();
  if (*repository == nullptr) {
    context->record(ZIR_NO_REPOSITORY);
    return ZIR_OUT_OF_MEMORY;
  }
  const ub4 result = open(*context, **repository, directory, name, segment_kib, bus_stop_kib);
  if (result != ZIR_OK) {
    context->pool->free(*repository);
    *repository = nullptr;
  }
  return result;
}

ub4 zirClose(sldmrepository* repository) {
  if (repository == nullptr) return ZIR_OK;
  if (repository->context == nullptr) return ZIR_NULL_POINTER;
  if (!is_open(repository)) return log_internal_error(nullptr, ZIR_NOT_OPEN);

  ldmctx& context = *repository->context;
  // Must come before the buffer is emptied, as it writes what still waits there. A failure does
  // not stop the closing; it is returned at the end.
  const ub4 result = write_out(*repository);
  // The buffer belongs to the context and outlives this repository. Emptying it keeps bytes that
  // could not be written from reaching the next one opened.
  context.buffer.fill = 0;
  context.backlog = {};
  context.system.buffer_owner = nullptr;
  context.repository = nullptr;
  sldmClose(repository);
  // The fields ahead of directory stay readable until the record is reused, so that a closed
  // repository can be recognised.
  context.pool->free(repository, offsetof(sldmrepository, directory));
  return result;
}

ub4 zirSetMaxSizes(sldmrepository* repository, ub4 segment_kib, ub4 bus_stop_kib) {
  if (repository == nullptr) return ZIR_NULL_POINTER;
  if (segment_kib == 0) segment_kib = ZIR_DEFAULT_SEGMENT_KIB;
  if (bus_stop_kib == 0) bus_stop_kib = ZIR_DEFAULT_BUS_STOP_KIB;
  // Compared after the defaults are filled in, so a single given size is checked against the
  // default of the other. Refused sizes leave the old ones unchanged.
  if (bus_stop_kib < segment_kib) return ZIR_BAD_LIMITS;
  repository->segment_kib = segment_kib;
  repository->bus_stop_kib = bus_stop_kib;
  return ZIR_OK;
}

ub4 zirGetMaxSegmentSize(const sldmrepository* repository) {
  return repository == nullptr ? 0 : repository->segment_kib;
}

ub4 zirGetMaxBusStopSize(const sldmrepository* repository) {
  return repository == nullptr ? 0 : repository->bus_stop_kib;
}

ub4 zirWrite(sldmrepository* repository, ldmmsg* const* messages, boolean flush) {
  if (messages == nullptr) return ZIR_NULL_POINTER;
  // A null or closed repository is no error here: the messages go to the default log.
  return is_open(repository) ? write(*repository, messages, flush != 0)
                             : write_to_default(messages, flush != 0);
}

ub4 zirFlush(sldmrepository* repository) {
  // With no open repository there is nothing to write out, which counts as success.
  if (!is_open(repository)) return ZIR_OK;
  return repository->context == nullptr ? ub4{ZIR_NULL_POINTER} : write_out(*repository);
}

ub4 zirWriteBuffer(ldmctx* context, ldmmsg* const* messages, void* buffer, ub4 size, ub4* used) {
  if (context == nullptr || messages == nullptr || used == nullptr) return ZIR_NULL_POINTER;
  // A null buffer counts as size 0, so no piece fits and the used size is 0.
  Buffer room{static_cast<uint8_t*>(buffer), buffer == nullptr ? 0 : size};
  FixedOutput output(*context, room);
  for (; *messages != nullptr; ++messages) write_xml(*context, **messages, output);
  *used = room.fill;
  return context->last_error;
}
