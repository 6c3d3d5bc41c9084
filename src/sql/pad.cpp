// LPAD and RPAD. Widths are display columns.
#include <tesselcore/sql_string.h>

#include "base/padding.h"
#include "sql/conventions.h"
#include "sql/units.h"
#include "text/string/columns.h"

using namespace tessel;
using namespace tessel::sql;
using text::TextWriter;

namespace {

Extent measure(const Charset& charset, ByteSpan text) {
  return text::measure_columns(charset, text, LX_TEXT_RAW, SIZE_MAX,
                               text::NulColumns::kAsAnyCharacter);
}

class Padder {
 public:
  // `pad` is made of whole characters, which take `pad_columns`.
  Padder(const Charset& charset, MutableByteSpan out, ByteSpan pad, size_t pad_columns, lxglo& glo)
      : charset_(charset),
        glo_(glo),
        units_(charset, unsplit_unit(charset), glo),
        out_(out),
        writer_(out.data(), out.size(), charset.shift_bytes()),
        pad_(pad),
        pad_columns_(pad_columns) {}

  // Nothing when the closing shift-in byte does not fit.
  std::optional<size_t> pad(ByteSpan text, size_t width, bool left) {
    // A cut last character takes one column.
    const Extent whole = measure(charset_, text);
    const size_t columns = whole.characters + (whole.bytes < text.size() ? 1 : 0);
    const size_t missing = width - std::min(width, columns);
    // But the odd byte of a cut unit would put the padding after it out of step.
    if (units_.in_utf16() && !left && missing != 0 && whole.bytes < text.size()) {
      text = text.first(whole.bytes);
      locale::set_status(glo_, LX_STATUS_CUT_CHARACTER);
    }
    // A text that is cut for want of room is not padded.
    const size_t reserved = left && missing != 0 ? size_alone(text) : 0;
    bool is_cut = reserved > out_.size();
    joins_text_ = left && units_.open(text).shifted();
    if (left && !is_cut) put_padding(missing, reserved);
    is_cut |= !put_text(text, whole, width);
    if (!left && !is_cut) put_padding(missing, 0);
    if (!writer_.close()) return std::nullopt;
    if (columns_ < width && pad_columns_ != 0 && !is_cut) {
      add_blanks(units_.unit() == Unit::kRun ? width - columns_ : 1, left);
    }
    return writer_.size();
  }

 private:
  enum class EndedBy : uint8_t { kText, kColumns, kRoom };

  // A switched run takes a column for each byte.
  size_t columns_of(ByteSpan unit) const {
    return units_.unit() == Unit::kRun ? unit.size() : charset_.columns(unit);
  }

  // Writes the text, cut to `width`. Returns whether there was room for that.
  bool put_text(ByteSpan text, Extent whole, size_t width) {
    const bool in_one = !units_.has_shifts() && units_.unit() != Unit::kRun &&
                        whole.bytes == text.size() && whole.characters <= width;
    if (!in_one || !writer_.append(text)) return put_columns(text, width, 0) != EndedBy::kRoom;
    columns_ += whole.characters;
    return true;
  }

  // Writes the first characters of a text, within `most` columns and leaving `reserved` bytes for
  // what follows.
  EndedBy put_columns(ByteSpan text, size_t most, size_t reserved) {
    Slice rest = units_.open(text);
    for (ByteSpan character; !(character = units_.take(rest)).empty();) {
      const size_t columns = columns_of(character);
      if (columns > most) return EndedBy::kColumns;
      if (!leaves_room(character, reserved) || !put_unit(writer_, units_, character)) {
        return EndedBy::kRoom;
      }
      most -= columns;
      columns_ += columns;
    }
    if (rest.empty()) return EndedBy::kText;
    if (most == 0) return EndedBy::kColumns;
    if (!put_cut_bytes(writer_, rest)) return EndedBy::kRoom;
    ++columns_;
    return EndedBy::kText;
  }

  // With the shift bytes that its characters need.
  size_t size_alone(ByteSpan text) const {
    if (!units_.has_shifts()) return text.size();
    TextWriter writer = TextWriter::measuring(charset_.shift_bytes());
    Slice rest = units_.open(text);
    for (ByteSpan character; !(character = units_.take(rest)).empty();) writer.put(character);
    put_cut_bytes(writer, rest);
    writer.close();
    return writer.size();
  }

  bool leaves_room(ByteSpan character, size_t reserved) const {
    if (reserved == 0) return true;
    TextWriter trial = writer_.rehearsal();
    if (!put_unit(trial, units_, character)) return false;
    if (trial.shifted() && joins_text_) return trial.room() + 1 >= reserved;
    return trial.close() && trial.room() >= reserved;
  }

  void put_padding(size_t columns, size_t reserved) {
    const size_t step = std::max<size_t>(pad_columns_, 1);
    if (columns == 0 || units_.width(units_.open(pad_)) == 0) return;
    if (units_.has_shifts()) {
      for (; columns >= step; columns -= step) {
        if (put_columns(pad_, step, reserved) != EndedBy::kText) return;
      }
    } else {
      const size_t copies = std::min(columns / step, (writer_.room() - reserved) / pad_.size());
      fill_with_copies({writer_.position(), copies * pad_.size()}, pad_);
      writer_.advance(copies * pad_.size());
      columns_ += copies * pad_columns_;
      columns -= copies * step;
    }
    if (columns != 0) put_columns(pad_, columns, reserved);
  }

  void add_blanks(size_t count, bool left) {
    const text::Character blank = charset_.pad_character();
    const ByteSpan before = writer_.written();
    count = std::min(count, writer_.room() / blank.size());
    writer_.repeat(blank, count);
    if (!left) return;
    copy_bytes(out_.data() + count * blank.size(), before);
    fill_with_copies(out_.first(count * blank.size()), blank);
  }

  const Charset& charset_;
  lxglo& glo_;
  const Units units_;
  MutableByteSpan out_;
  TextWriter writer_;
  ByteSpan pad_;
  size_t pad_columns_;
  size_t columns_ = 0;       // written so far
  bool joins_text_ = false;  // padding in double-byte mode needs no shift bytes before the text
};

}  // namespace

size_t lxkPad(void* out, size_t capacity, const void* text, size_t length, const void* pad,
              size_t pad_length, ub8 width, sb4 flags, lxkstatus* status, const lxhnd* handle,
              lxglo* glo) {
  if (out == nullptr || capacity == 0 || width == 0) return 0;
  const Charset charset(*handle, *glo);
  const text::Character blank = charset.pad_character();
  const ByteSpan padding = pad_length == 0 ? ByteSpan(blank) : byte_span(pad, pad_length);
  const ByteSpan input = byte_span(text, length);
  const bool left = (flags & LXK_PAD_LEFT) != 0;
  if (charset.is_single_byte()) {
    const size_t size = std::min<ub8>(capacity, width);
    pad_bytes(mutable_byte_span(out, size), input, padding, left);
    return size;
  }
  const Extent whole = pad_length == 0 ? Extent{blank.size(), 1} : measure(charset, padding);
  Padder padder(charset, text::output_span(out, capacity), padding.first(whole.bytes),
                whole.characters, *glo);
  const std::optional<size_t> written = padder.pad(input, width, left);
  if (!written) report_cut(*glo, status);
  return written.value_or(0);
}
