/*
 * Serves a large object from one buffer, allocated at the first read and filled by the object's
 * own callback. A request goes from through_window() to held(), which answers from the buffer if
 * it can and otherwise has refill() move it. The two C functions at the end share none of this
 * state: their callers pass in the buffer and its bounds.
 */
#include "regex/match/subject.h"

#include "regex/characters.h"

namespace tessel::regex {

// Without a length function the length stays 0, so nothing can be read until
// extend_to_first_failure() lifts it.
Subject::Subject(const lxreglob& lob) : lob_(&lob) {
  ub8 bytes = 0;
  ub8 characters = 0;
  if (lob.length != nullptr) lob.length(lob.read_context, &bytes, &characters);
  length_ = std::min(bytes, text::kUnbounded);
  characters_ = characters;
}

void Subject::extend_to_first_failure() {
  open_ended_ = true;
  length_ = text::kUnbounded;
}

ByteSpan Subject::through_window(size_t position, size_t need) {
  const ByteSpan text = held(position, need);
  if (charset_ == nullptr || text.empty()) return text;
  const text::SwitchedRuns runs(*charset_);
  // A run that fills all the bytes held may go on beyond them, so the largest need is then asked
  // for.
  const bool may_be_cut = runs.at({charset_->encoding(), text}).size() == text.size();
  return may_be_cut ? held(position, kLeastWindow) : text;
}

ByteSpan Subject::held(size_t position, size_t need) {
  if (failed_ || position >= length_) return {};
  need = std::clamp<size_t>(need, 1, std::min(length_ - position, kLeastWindow));
  const bool is_held = position >= window_start_ && position + need <= window_end_;
  if (!is_held && !refill(position, need)) {
    // In an open-ended object a failed read is just the end, but a missing window is a failure
    // there too.
    failed_ = !open_ended_ || !window_;
    return {};
  }
  return {window_.get() + (position - window_start_), window_end_ - position};
}

// Moves the window's start to `position`, keeping what it holds from there on.
bool Subject::refill(size_t position, size_t need) {
  if (!window_) {
    capacity_ = std::min(length_, std::max(lob_->transfer_size, kLeastWindow));
    window_ = allocate_array<uint8_t>(capacity_);
    if (!window_) return false;
  }
  // With a capacity of 16384 and a need of 64, going back to 100000 starts the window at 91840,
  // 8160 bytes earlier, which still leaves room for the need.
  size_t start = position;
  if (position >= window_start_ && position < window_end_) {
    std::memmove(window_.get(), window_.get() + (position - window_start_), window_end_ - position);
  } else {
    // A matcher that has gone back before the window is likely to go on, a character at a time.
    if (position < window_start_) start -= std::min(position, (capacity_ - need) / 2);
    window_end_ = start;
  }
  window_start_ = start;

  while (window_end_ < position + need) {
    const size_t held = window_end_ - start;
    const ub8 wanted = std::min({lob_->transfer_size, capacity_ - held, length_ - window_end_});
    if (wanted == 0) return false;
    ub8 amount = wanted;
    const ub2 result =
        lob_->read(window_end_, &amount, window_.get() + held, wanted, lob_->read_context, 0);
    if (result != 0 || amount == 0) return false;
    window_end_ += std::min(amount, wanted);
  }
  return true;
}

}  // namespace tessel::regex

ub1* lxregmatgpt(ub1* buffer, ub8 size, ub8 position, ub8* window_start, ub8* window_end, ub8 limit,
                 ub8 need, const lxreglob* lob) {
  if (position > limit) return nullptr;
  const ub8 offset = position - *window_start;
  if (lob == nullptr) return buffer + offset;
  // With a size of 100 and a window from 1000, position 1050 is served in place for a need of 49,
  // while a need of 50 reads afresh from 1050.
  if (position > *window_start && offset < size && *window_start != *window_end &&
      need < size - offset) {
    return position > *window_end ? nullptr : buffer + offset;
  }
  ub8 amount = size;
  if (lob->read(position, &amount, buffer, size, lob->read_context, 0) != 0) return nullptr;
  *window_start = position;
  *window_end = position + std::min(amount, size);
  return buffer;
}

size_t lxregmatchknl(const void* text, size_t length, ub4 in_units) {
  using tessel::text::EncodingKind;
  const EncodingKind kind = in_units != 0 ? EncodingKind::kBigUtf16 : EncodingKind::kSingleByte;
  return tessel::regex::line_feed_length(kind, tessel::text::input_span(text, length));
}
