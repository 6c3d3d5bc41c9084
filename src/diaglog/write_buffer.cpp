#include "diaglog/write_buffer.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "diaglog/context.h"
#include "diaglog/internal_errors.h"
#include "diaglog/log_file.h"
#include "diaglog/xml_writer.h"

namespace tessel::diaglog {
namespace {

constexpr size_t kReportSize = 8192;  // more than the host's names and the tags need in any set

MessageMarks marks_of(ldmctx& context) {
  const auto& tags = context.vocabulary.tags[kMessage];
  return {tags.opening.bytes(), tags.closing.bytes()};
}

uint64_t segment_size(const sldmrepository& repository) { return repository.segment_kib * 1024UL; }

// Removes so many bytes of whole messages from the front of the buffer. Returns their number.
ub4 remove_oldest(ldmctx& context, ub4 bytes) {
  Buffer& buffer = context.buffer;
  buffer.fill -= bytes;
  std::memmove(buffer.bytes, buffer.bytes + bytes, buffer.fill);
  return context.backlog.remove(bytes);
}

// Where messages have been dropped, the log says how many.
ub4 report_missing(ldmctx& context, sldmrepository& repository) {
  if (repository.missing_messages == 0) return ZIR_OK;
  uint8_t room[kReportSize];
  const ByteSpan report = print_missing(context, repository.missing_messages, room);
  const ub4 result = append_to_log(repository, report, marks_of(context), context.turn_memory);
  if (result == ZIR_OK && !report.empty()) repository.missing_messages = 0;
  return result;
}

// Moves the messages in the context's buffer to the repository's file: all of them, or none, unless
// they need several segments.
ub4 drain(ldmctx& context, sldmrepository& repository) {
  const Buffer& buffer = context.buffer;
  ub4 result = report_missing(context, repository);
  while (result == ZIR_OK && buffer.fill != 0) {
    const ub4 length = context.backlog.oldest_within(segment_size(repository));
    result =
        append_to_log(repository, {buffer.bytes, length}, marks_of(context), context.turn_memory);
    if (result == ZIR_OK) remove_oldest(context, length);
  }
  return result;
}

// The bytes of the previous owner are written out or, failing that, dropped.
ub4 take_over_buffer(sldmrepository& repository) {
  ldmctx& context = *repository.context;
  context.repository = &repository;
  sldmrepository* previous = context.system.buffer_owner;
  context.system.buffer_owner = &repository;
  if (previous != nullptr) end_abandoned_turn(*previous);
  if (previous == &repository) return ZIR_OK;

  ub4 result = ZIR_OK;
  bool& has_given_up = context.turn_memory.has_given_up;
  if (previous != nullptr) {
    if (context.buffer.fill != 0) result = drain(context, *previous);
    previous->missing_messages += remove_oldest(context, context.buffer.fill);
    previous->has_given_up = has_given_up;
  }
  // What another could write does not end this one's outage.
  has_given_up |= std::exchange(repository.has_given_up, 0) != 0;
  return context.record(result);
}

bool is_backlog_too_long(const ldmctx& context) {
  const size_t stretches = context.backlog.stretches();
  return stretches == Backlog::kMostStretches ||
         (stretches > 1 && context.buffer.fill > context.backlog_limit);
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
      is_lost_ = context_.record(appender_->finish()) != ZIR_OK;
    } else if (!is_lost_) {
      const uint64_t stretch_limit = context_.backlog_limit / Backlog::kMostStretches;
      context_.backlog.add(buffer_.fill - context_.buffer.fill,
                           std::min(stretch_limit, segment_size(repository_)));
      context_.buffer.fill = buffer_.fill;
    }
    if (is_lost_) ++repository_.missing_messages;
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
      appender_.emplace(repository_, buffered.size() + piece.size(), marks_of(context_),
                        context_.turn_memory);
    }
    appender_->write(buffered);
    appender_->write(piece);
    buffer_.fill = 0;
  }

  // Each doubling halves the number of messages that may wait, for these are long ones, unless it
  // is an outage that has made them many.
  bool grow(uint64_t needed) {
    uint64_t size = buffer_.size;
    ub4 threshold = repository_.flush_threshold;
    const bool are_many = repository_.waiting_messages > threshold;
    for (; size < needed; size *= 2) {
      if (threshold > 1 && !are_many) threshold /= 2;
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
  ldmctx& context = *repository.context;
  take_over_buffer(repository);
  Buffer draft = context.buffer;
  LogOutput output(repository, draft);
  write_xml(context, message, output);
  output.finish();
  const bool is_due = ++repository.waiting_messages > repository.flush_threshold;
  if (flush || is_due || is_backlog_too_long(context)) write_out(repository);
  while (is_backlog_too_long(context)) {
    repository.missing_messages += remove_oldest(context, context.backlog.oldest_within(0));
  }
}

ub4 write_out(sldmrepository& repository) {
  ldmctx& context = *repository.context;
  if (const ub4 error = take_over_buffer(repository)) return error;
  const ub4 result = drain(context, repository);
  if (result == ZIR_OK) repository.waiting_messages = 0;
  return context.record(result);
}

}  // namespace tessel::diaglog
