#include "file/lines.h"

#include <tesselcore/convert.h>

#include "file/service.h"
#include "locale/handle/texts.h"
#include "text/charset.h"

namespace tessel::file {
namespace {

using text::EncodingKind;

// Finds a one-byte character in a set without a shift state. It leaps to each such byte, and walks
// only from the last place before it that no character can reach across.
template <text::Encoding E>
bool leap_to_byte(const E& encoding, size_t max_width, uint8_t byte, ByteSpan text, size_t& at) {
  const auto may_be_inside = [&](size_t position) {
    for (size_t back = std::min(position - at, max_width - 1); back != 0; --back) {
      if (encoding.announced_width(text.subspan(position - back)) > back) return true;
    }
    return false;
  };
  for (;;) {
    const size_t candidate = std::min(as_text(text).find(static_cast<char>(byte), at), text.size());
    size_t boundary = candidate;
    while (may_be_inside(boundary)) --boundary;
    for (at = boundary; at < candidate;) {
      const size_t width = encoding.width(text.subspan(at));
      if (width == 0) return false;
      at += width;
    }
    if (at == candidate) return at != text.size();
  }
}

}  // namespace

std::optional<LineScanner> LineScanner::of_service(const Step& step) {
  NameLanguage language;
  if (!language.bind(step)) return std::nullopt;
  lxglo* area = language.area();
  alignas(lxuchar) uint8_t newline[LX_MAX_CHARACTER_BYTES];
  const size_t size = locale::from_ascii(newline, "\n", *language.handle(), *area);
  if (size == 0 || locale::status(*area) != LX_STATUS_OK) {
    step.fail(kErrorLanguage, "lfilic()'s lxgcnv() for tslfirsl_lfipli");
    return std::nullopt;
  }
  return LineScanner(text::Charset(*language.handle(), *area).encoding(),
                     text::Character(ByteSpan(newline, size)), language.handle()->max_width);
}

bool LineScanner::find_terminator(ByteSpan text, size_t& at) {
  const auto leap = [&](const auto& encoding) {
    return leap_to_byte(encoding, max_width_, *terminator_.data(), text, at);
  };
  if (terminator_.size() == 1) {
    switch (encoding_.kind()) {
      case EncodingKind::kSingleByte: return leap(text::SingleByteEncoding());
      case EncodingKind::kTable:
      case EncodingKind::kUtf8: return leap(text::TableEncoding(encoding_.classes()));
      case EncodingKind::kGb18030: return leap(text::Gb18030Encoding(encoding_.classes()));
      default: break;
    }
  }
  for (;;) {
    at += encoding_.pass_shifts(text.subspan(at));
    const size_t width = encoding_.width(text.subspan(at));
    if (width == 0) return false;
    if (same_bytes(text.subspan(at, width), terminator_)) return true;
    at += width;
  }
}

size_t LineScanner::write_ending(uint8_t* place) const {
  size_t size = 0;
  if (encoding_.shifted()) place[size++] = encoding_.shift_bytes().in;
  return size + text::copy_character(place + size, terminator_);
}

sword LineReader::next(ByteSpan& line) {
  for (;;) {
    if (scanner_.find_terminator({area_, fill_}, scanned_)) {
      scanned_ += terminator_size();
      if (!std::exchange(skipping_, false)) return take_line(scanned_, line);
      start_ = scanned_;
      continue;
    }
    if (!skipping_ && fill_ - start_ > block_size_) {
      skipping_ = true;
      return fail(kErrorLineTooLong);
    }
    if (skipping_) start_ = scanned_;
    const int64_t count = read_more();
    if (count < 0) return fail(kErrorCallFailed);
    if (count == 0) return take_last_line(line);
  }
}

// What is held is at most a block, or a cut character, so there is always room.
int64_t LineReader::read_more() {
  copy_bytes(area_, {area_ + start_, fill_ - start_});
  scanned_ -= start_;
  fill_ -= std::exchange(start_, 0);
  const int64_t count = channel_.read_some({area_ + fill_, block_size_ + kReadAhead - fill_});
  if (count > 0) fill_ += count;
  return count;
}

sword LineReader::take_line(size_t end, ByteSpan& line) {
  line = {area_ + start_, end - start_};
  start_ = scanned_ = std::min(end, fill_);
  return line.size() <= block_size_ ? 0 : fail(kErrorLineTooLong);
}

sword LineReader::take_last_line(ByteSpan& line) {
  if (skipping_ || start_ == fill_) return LFI_END_OF_FILE;
  const text::AnyEncoding& encoding = scanner_.encoding();
  if (scanned_ != fill_ || (encoding.shifted() && area_[fill_ - 1] == encoding.shift_bytes().out)) {
    start_ = scanned_ = fill_;
    return fail(kErrorLineCut);
  }
  return take_line(fill_ + scanner_.write_ending(area_ + fill_), line);
}

}  // namespace tessel::file
