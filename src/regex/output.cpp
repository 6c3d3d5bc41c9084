/*
 * Builds a result piece by piece, either in a bounded buffer or through the write callback of a
 * large object. Text goes through write(), which copy() feeds with stretches of the subject; once
 * cut_ or failed_ is set, write() drops what follows. finish() has to come last, because it closes
 * the writer and turns the two flags into a status. ResultBuffer supplies the memory before that
 * and afterwards moves the result into an allocated block if the caller brought no buffer.
 */
#include "regex/output.h"

#include "text/string/copy.h"
#include "text/switched_runs.h"

namespace tessel::regex {
namespace {

// The whole characters that fit in `room`. What escape sequences switch counts as one.
ByteSpan whole_characters(const Charset& charset, ByteSpan text, size_t room) {
  const text::SwitchedRuns runs(charset);
  if (!runs.occur()) return text.first(text::measure(charset.encoding(), text.first(room)).bytes);
  text::AnyReader reader(charset.encoding(), text);
  for (;;) {
    const ByteSpan run = runs.at(reader);
    const ByteSpan character = run.empty() ? reader.peek() : run;
    // The subtraction cannot wrap, since each character passed so far was checked to fit. With
    // room for 5 bytes and characters of 2, the third is refused at offset 4 and 4 bytes are
    // returned.
    if (character.empty() || character.size() > room - reader.offset()) return reader.passed();
    reader.advance(character);
  }
}

}  // namespace

Output::Output(MutableByteSpan buffer, const Charset& charset)
    : charset_(charset), writer_(buffer.data(), buffer.size(), charset.shift_bytes()) {
  writer_.keep_room_to_close();
}

Output::Output(const lxreglob& lob, const Charset& charset)
    : charset_(charset), writer_(text::TextWriter::measuring()), lob_(&lob) {}

void Output::write(ByteSpan text, bool shifted) {
  if (cut_ || failed_) return;
  if (lob_ != nullptr) return write_to_lob(text);
  if (charset_.is_shift_sensitive()) return write_characters(text, shifted);
  if (writer_.append(text)) return;
  // The text does not fit as a whole, so its leading characters go in. Setting cut_ keeps a later,
  // shorter text from landing behind the gap.
  writer_.append(whole_characters(charset_, text, writer_.room()));
  cut_ = true;
}

void Output::write_characters(ByteSpan text, bool shifted) {
  text::AnyReader reader(charset_.encoding(shifted), text);
  text::copy_characters(reader, writer_);
  cut_ = !reader.peek().empty();
}

void Output::write_to_lob(ByteSpan text) {
  while (!text.empty() && !failed_) {
    ub8 amount = text.size();
    // The callback shares its type with the one that reads; it does not write to the buffer.
    void* buffer = const_cast<uint8_t*>(text.data());
    // The bytes written so far are the offset in the large object. Success with an amount of 0
    // counts as failure, or the loop would never end.
    failed_ =
        lob_->write(writer_.size(), &amount, buffer, text.size(), lob_->write_context, 0) != 0 ||
        amount == 0;
    // The callback may take less than it was offered, and the next round offers the rest. If it
    // reports more, the minimum keeps subspan() within the text.
    const size_t written = failed_ ? 0 : std::min(amount, text.size());
    writer_.advance(written);
    text = text.subspan(written);
  }
}

void Output::copy(Subject& subject, Stretch stretch) {
  const size_t most = subject.lob() != nullptr ? subject.lob()->transfer_size : SIZE_MAX;
  for (size_t at = stretch.start.offset; at < stretch.end && !failed_;) {
    const ByteSpan piece = text::prefix(subject.at(at, 1), std::min(stretch.end - at, most));
    if (piece.empty()) break;
    write(piece, stretch.start.shifted);
    at += piece.size();
  }
  // A failed read can end the loop above just like an empty piece, so the subject is asked. An
  // earlier write failure is kept.
  failed_ |= subject.failed();
}

void Output::copy_rest(Subject& subject, Place from) {
  // Without a length callback the end is found by reading, which must happen before length() is
  // used below.
  if (lob_ != nullptr && lob_->length == nullptr) subject.extend_to_first_failure();
  copy(subject, {from, subject.length()});
  if (charset_.is_shift_sensitive() && lob_ == nullptr) keep_cut_character(subject, from);
}

// Half a character at the subject's end stays as it is. A shift byte after it would complete it.
void Output::keep_cut_character(Subject& subject, Place from) {
  if (cut_ || failed_) return;
  const ByteSpan text = subject.at(from.offset, 0);
  text::AnyReader reader(charset_.encoding(from.shifted), text);
  reader.pass();
  if (reader.at_end()) return;
  const size_t shift_bytes = reader.shifted() != writer_.shifted() ? 1 : 0;
  // The shift byte and the half character go in together or not at all: 1 + 1 bytes with room for
  // 1 sets cut_.
  cut_ = shift_bytes + reader.rest().size() > writer_.room();
  if (cut_) return;
  writer_.shift_to(reader.shifted());
  writer_.append(reader.rest());
  ends_in_cut_character_ = true;
}

size_t Output::finish(lxglo& glo) {
  if (!ends_in_cut_character_) writer_.close();
  locale::set_status(glo, failed_ ? LX_STATUS_MATCH_FAILED
                          : cut_  ? LX_STATUS_OUTPUT_TOO_SMALL
                                  : LX_STATUS_OK);
  return writer_.size();
}

ResultBuffer::ResultBuffer(ub1** out, size_t size) : out_(out) {
  // A pointer with size 0 counts as no buffer, and hand_over() then replaces it.
  if (*out != nullptr && size != 0) {
    bytes_ = text::output_span(*out, size);
  } else if ((own_ = allocate_array<uint8_t>(LXREG_MAX_ALLOCATED_RESULT))) {
    bytes_ = {own_.get(), LXREG_MAX_ALLOCATED_RESULT};
  }
}

size_t ResultBuffer::hand_over(size_t length, size_t least, lxregalloc allocate, void* context,
                               const lxregex& regex, lxglo& glo) {
  if (is_callers()) return length;
  if (allocate == nullptr) {
    allocate = regex.memory.allocate;
    context = regex.memory.allocate_context;
  }
  const size_t size = std::max(length, least);
  const ub4 status = locale::status(glo);  // the allocator may use the same area
  *out_ = static_cast<ub1*>(allocate(context, size));
  locale::set_status(glo, status);
  // A null block is an error only if bytes were asked for.
  if (*out_ == nullptr && size != 0) return locale::fail(glo, LX_STATUS_OUT_OF_MEMORY);
  copy_bytes(*out_, bytes_.first(length));
  return length;
}

}  // namespace tessel::regex
