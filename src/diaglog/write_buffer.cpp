#include "diaglog/write_buffer.h"

#include <algorithm>

#include "diaglog/context.h"
#include "diaglog/log_file.h"
#include "diaglog/xml_writer.h"

namespace tessel::diaglog {
namespace {

// Moves the buffer's bytes to the repository's file, as far as they go.
ub4 drain(Buffer& buffer, sldmrepository& repository, Boundary end) {
  ByteSpan rest(buffer.bytes, buffer.fill);
  const ub4 result = append_to_log(repository, rest, end);
  copy_bytes(buffer.bytes, rest);
  buffer.fill = rest.size();
  return result;
}

// The bytes of the previous owner are written out or, failing that, dropped.
ub4 take_over_buffer(sldmrepository& repository) {
  ldmctx& context = *repository.context;
  context.repository = &repository;
  sldmrepository* previous = context.system.buffer_owner;
  context.system.buffer_owner = &repository;
  if (previous == nullptr || previous == &repository) return ZIR_OK;

  const ub4 result = drain(context.buffer, *previous, Boundary::kAfterMessage);
  context.buffer.fill = 0;
  return context.record(result);
}

// Takes one message into the write buffer, which grows as needed.
class LogOutput final : public Output {
 public:
  explicit LogOutput(sldmrepository& repository)
      : Output(repository.context->buffer),
        context_(*repository.context),
        repository_(repository),
        earlier_bytes_(buffer_.fill) {}

  // A message that lost a piece would spoil the XML: takes back what has not been written of it.
  void finish() {
    if (has_lost_piece_) buffer_.fill = earlier_bytes_;
  }

 private:
  void overflow(ByteSpan piece) override {
    if (has_lost_piece_) return;
    if (grow(buffer_.fill + piece.size())) return put(piece);
    const ub4 result = write_unbuffered(piece);
    has_lost_piece_ = result != ZIR_OK;
    context_.record(has_lost_piece_ ? result : ub4{ZIR_OUT_OF_MEMORY});
  }

  // Each doubling halves the number of messages that may wait, for these are long ones.
  bool grow(uint64_t needed) {
    uint64_t size = buffer_.size;
    ub4 threshold = repository_.flush_threshold;
    for (; size < needed; size *= 2) {
      if (threshold > 1) threshold /= 2;
    }
    if (size > UINT32_MAX) return false;
    auto* bytes = static_cast<uint8_t*>(context_.pool->allocate(size));
    if (bytes == nullptr) return false;

    std::memcpy(bytes, buffer_.bytes, buffer_.fill);
    context_.pool->free(buffer_.bytes);
    buffer_.bytes = bytes;
    buffer_.size = size;
    repository_.flush_threshold = threshold;
    return true;
  }

  ub4 write_unbuffered(ByteSpan piece) {
    const uint32_t fill = buffer_.fill;
    const ub4 result = drain(buffer_, repository_, Boundary::kInsideMessage);
    earlier_bytes_ -= std::min(earlier_bytes_, fill - buffer_.fill);
    if (result != ZIR_OK) return result;
    const bool is_last = piece.data() == context_.vocabulary.tags[kMessage].closing.data;
    return append_to_log(repository_, piece,
                         is_last ? Boundary::kAfterMessage : Boundary::kInsideMessage);
  }

  ldmctx& context_;
  sldmrepository& repository_;
  uint32_t earlier_bytes_;  // of other messages, still in the buffer
  bool has_lost_piece_ = false;
};

}  // namespace

void log_message(sldmrepository& repository, ldmmsg& message, bool flush) {
  take_over_buffer(repository);
  LogOutput output(repository);
  write_xml(*repository.context, message, output);
  output.finish();
  if (flush || ++repository.waiting_messages > repository.flush_threshold) write_out(repository);
}

ub4 write_out(sldmrepository& repository) {
  ldmctx& context = *repository.context;
  if (const ub4 error = take_over_buffer(repository)) return error;
  const ub4 result = drain(context.buffer, repository, Boundary::kAfterMessage);
  if (result == ZIR_OK) repository.waiting_messages = 0;
  return context.record(result);
}

}  // namespace tessel::diaglog
