#include "file/lines.h"

#include <tesselcore/convert.h>

#include <algorithm>

#include "file/service.h"
#include "locale/handle/texts.h"
#include "text/charset.h"

namespace tessel::file {

std::optional<LineEnds> LineEnds::of_service(const Step& step) {
  NameLanguage language;
  if (!language.bind(step)) return std::nullopt;
  lxglo* area = language.area();
  alignas(lxuchar) uint8_t newline[LX_MAX_CHARACTER_BYTES];
  const size_t size = locale::from_ascii(newline, "\n", *language.handle(), *area);
  if (size == 0 || locale::status(*area) != LX_STATUS_OK) {
    step.fail(kErrorLanguage, "lfilic()'s lxgcnv() for tslfirsl_lfipli");
    return std::nullopt;
  }
  return LineEnds(text::Charset(*language.handle(), *area).encoding(),
                  text::Character(ByteSpan(newline, size)));
}

bool LineEnds::find(ByteSpan text, size_t& at) const {
  for (;;) {
    const size_t found = as_text(text).find(as_text(terminator_), at);
    if (found == std::string_view::npos) {
      at = text.size() - (text.size() - at) % terminator_.size();
      return false;
    }
    const bool is_across_units = (found - at) % terminator_.size() != 0;
    at = is_across_units ? found + 1 : found;
    if (!is_across_units) return true;
  }
}

bool LineEnds::end(ByteSpan text) const {
  return text.size() % terminator_.size() == 0 && as_text(text).ends_with(as_text(terminator_));
}

size_t LineEnds::write(ByteSpan line, uint8_t* place) const {
  const text::ShiftBytes shifts = encoding_.shift_bytes();
  const auto last_shift =
      std::find_if(line.rbegin(), line.rend(), [&](uint8_t byte) { return shifts.contains(byte); });
  size_t size = 0;
  if (last_shift != line.rend() && *last_shift == shifts.out) place[size++] = shifts.in;
  return size + text::copy_character(place + size, terminator_);
}

sword LineReader::next(ByteSpan& line) {
  for (;;) {
    if (ends_.find({area_, fill_}, scanned_)) {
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

// What is held is at most a block, so there is always room.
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
  const ByteSpan line_so_far(area_ + start_, fill_ - start_);
  return take_line(fill_ + ends_.write(line_so_far, area_ + fill_), line);
}

}  // namespace tessel::file
