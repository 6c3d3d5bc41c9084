#include "diaglog/write_buffer.h"

#include <optional>

#include "diaglog/context.h"
#include "diaglog/log_file.h"
#include "diaglog/xml_writer.h"

namespace tessel::diaglog {
namespace {

MessageMarks marks_of(ldmctx& context) {
  const auto& tags = context.vocabulary.tags[kMessage];
  return {tags.opening.bytes(), tags.closing.bytes(), &context.last_end};
}

// Moves the messages in the context's buffer to the repository's file: all of them, or none.
ub4 drain(ldmctx& context, sldmrepository& repository) {
  Buffer& buffer = context.buffer;
  const ub4 result = append_to_log(repository, {buffer.bytes, buffer.fill}, marks_of(context));
  if (result == ZIR_OK) buffer.fill = 0;
  return result;
}

// The bytes of the previous owner are written out or, failing that, dropped.
ub4 take_over_buffer(sldmrepository& repository) {
  ldmctx& context = *repository.context;
  context.repository = &repository;
  sldmrepository* previous = context.system.buffer_owner;
  context.system.buffer_owner = &repository;
  if (previous != nullptr) end_abandoned_turn(*previous);
  if (previous == nullptr || previous == &repository) return ZIR_OK;

  const ub4 result = drain(context, *previous);
  context.buffer.fill = 0;
  return context.record(result);
}

// Takes one message into the write buffer, which grows as needed; without memory for that, the
// message goes to the file in pieces. `draft` is a copy of the context's buffer record, which
// counts the message only once it is whole: an allocator that leaves by a jump leaves no half of
// it.
class LogOutput final : public Output {
 public:
  LogOutput(sldmrepository& repository, Buffer& draft)
      : Output(draft), context_(*repository.context), repository_(repository) {}

  void finish() {
    if (appender_) {
      appender_->write({buffer_.bytes, buffer_.fill});
      context_.record(appender_->finish());
    } else if (!is_lost_) {
      context_.buffer.fill = buffer_.fill;
    }
  }

 private:
  void overflow(ByteSpan piece) override {
    if (is_lost_) return;
    ByteSpan buffered(buffer_.bytes, buffer_.fill);
    if (!appender_) {
      if (grow(buffer_.fill + piece.size())) return put(piece);
      context_.record(ZIR_OUT_OF_MEMORY);
      buffered = buffered.subspan(context_.buffer.fill);
      is_lost_ = context_.record(drain(context_, repository_)) != ZIR_OK;
      if (is_lost_) return;
      appender_.emplace(repository_, buffered.size() + piece.size(), marks_of(context_));
    }
    appender_->write(buffered);
    appender_->write(piece);
    buffer_.fill = 0;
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
    context_.buffer.bytes = buffer_.bytes = bytes;
    context_.buffer.size = buffer_.size = size;
    repository_.flush_threshold = threshold;
    return true;
  }

  ldmctx& context_;
  sldmrepository& repository_;
  std::optional<Appender> appender_;
  bool is_lost_ = false;
};

}  // namespace

void log_message(sldmrepository& repository, ldmmsg& message, bool flush) {
  take_over_buffer(repository);
  Buffer draft = repository.context->buffer;
  LogOutput output(repository, draft);
  write_xml(*repository.context, message, output);
  output.finish();
  if (flush || ++repository.waiting_messages > repository.flush_threshold) write_out(repository);
}

ub4 write_out(sldmrepository& repository) {
  ldmctx& context = *repository.context;
  if (const ub4 error = take_over_buffer(repository)) return error;
  const ub4 result = drain(context, repository);
  if (result == ZIR_OK) repository.waiting_messages = 0;
  return context.record(result);
}

}  // namespace tessel::diaglog
