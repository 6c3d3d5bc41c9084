#include "params/read/input.h"

#include <tesselcore/locale.h>
#include <tesselcore/text.h>

#include "platform/files/stream.h"
#include "text/utf16_adapter.h"

namespace tessel::params {
namespace {

constexpr size_t kChunkSize = 131072;
constexpr size_t kLeastChunkSize = 4096;  // a FIFO, for one, has the size 0
// The next chunk is read when fewer bytes than this are left, so no character is ever split.
constexpr size_t kLongestCharacter = LX_MAX_CHARACTER_BYTES;
constexpr size_t kLongestByteOrderMark = 4;

}  // namespace

Input::Input(lrmread& read) : read_(read), alphabet_(context_of(read)) {
  if (std::exchange(read.started, 1) == 0) start();
}

void Input::start() {
  switch (read_.source) {
    case LRM_FROM_STRING: return open_text(read_.text);
    case LRM_FROM_ARGUMENTS:
      return open_text(read_.argument_count != 0 ? read_.arguments[0] : nullptr);
    case LRM_FROM_FILE: return open_file();
    default: read_.end_state = LRM_INPUT_UNKNOWN_SOURCE;
  }
}

void Input::open_text(const char* text) {
  read_.text = text;
  read_.length = bytes_of(context_of(read_), text).size();
  read_.position = 0;
  read_.shifted = 0;
}

// Even, so that only the end of a file can cut a UTF-16 unit; and more than a small file has, so
// that the first chunk finds the end.
size_t Input::chunk_size() const {
  return std::clamp<ub8>(read_.file_size + 2 - read_.file_size % 2, kLeastChunkSize, kChunkSize);
}

void Input::open_file() {
  const lrmctx& context = context_of(read_);
  auto copier = read_copier(read_);
  const size_t units = chunk_size() / sizeof(lxuchar);
  if (context.utf16 != 0) read_.units = copier.zeroed<lxuchar>(units);
  // A unit becomes at most three bytes.
  const size_t room = context.utf16 != 0 ? 3 * units : chunk_size();
  read_.buffer = copier.zeroed<ub1>(kLongestCharacter + room);
  if (copier.failed()) return note_lack_of_memory(read_);
  read_.text = reinterpret_cast<const char*>(read_.buffer);
  read_chunk();
  ub2 set = 0;
  const size_t length = std::min(read_.length, kLongestByteOrderMark);
  const size_t mark = lxBomDetect(read_.text, length, &set, context.glo);
  // In a single-byte set the shorter marks may be letters.
  const bool may_be_letters = locale::text_traits(*context.language).compares_bytes();
  if (!may_be_letters || set == LX_CHARSET_AL32UTF8) read_.position = mark;
}

// Returns the bytes read, which fill `room` unless the file has ended or failed.
size_t Input::read_file(MutableByteSpan room) {
  size_t total = 0;
  while (total < room.size()) {
    const MutableByteSpan rest = room.subspan(total);
    const sb8 count = read_.owns_file != 0
                          ? platform::read_at(read_.file, rest, read_.file_position)
                          : SlfFread(read_.file, rest.data(), rest.size(), nullptr);
    if (count <= 0) {
      read_.file_ended = 1;
      if (read_.owns_file != 0) close_file(std::exchange(read_.file, nullptr));
      if (count != SLF_END_OF_FILE) note_unreported_failure(read_, LRM_ERROR_FILE);
      break;
    }
    total += count;
  }
  return total;
}

void Input::read_chunk() {
  const size_t unread = rest().size();
  copy_bytes(read_.buffer, rest());
  read_.position = 0;
  read_.length = unread;
  ub1* free = read_.buffer + unread;
  ub1* target = read_.units != nullptr ? reinterpret_cast<ub1*>(read_.units) : free;
  const size_t count = read_file({target, chunk_size()});
  const size_t units = count / sizeof(lxuchar);
  read_.length += read_.units != nullptr
                      ? text::units_to_utf8({read_.units, units}, {free, 3 * units}).length
                      : count;
}

// Leaves the position at a character that is all there, unless the source ends first.
void Input::pass_shifts() {
  const text::ShiftBytes shifts = alphabet_.charset().shift_bytes();
  for (;;) {
    if (read_.source == LRM_FROM_FILE && read_.file_ended == 0 &&
        rest().size() < kLongestCharacter) {
      read_chunk();
    } else if (!rest().empty() && shifts.contains(rest()[0])) {
      read_.shifted = rest()[0] == shifts.out;
      ++read_.position;
    } else {
      return;
    }
  }
}

void Input::find_next() {
  is_known_ = true;
  next_ = {};
  if (read_.end_state != LRM_INPUT_OPEN) return;
  if (read_.error == 0) pass_shifts();
  if (read_.error != 0 || (rest().empty() && !has_more_arguments())) {
    read_.end_state = LRM_INPUT_ENDED;
    return;
  }
  if (rest().empty()) {
    next_ = {alphabet_.native(' '), ' ', LX_CLASS_SPACE};
    return;
  }

  const size_t width = alphabet_.charset().encoding(read_.shifted != 0).width(rest());
  if (width != 0) {
    const ByteSpan character = rest().first(width);
    next_ = {text::Character(character), alphabet_.basic(character),
             alphabet_.charset().class_of(character)};
  } else {
    next_ = {text::Character(rest()), Alphabet::kOther, 0};  // cut by the end of the source
  }
  if (read_.source == LRM_FROM_FILE && !alphabet_.is_writable(next_.character, next_.classes)) {
    read_.bad_character = code_of(next_.character);
    read_.line = read_.ended_lines + 1;
    note_unreported_failure(read_, LRM_ERROR_BAD_CHARACTER);
    read_.end_state = LRM_INPUT_ENDED;
    next_ = {};
  }
}

Symbol Input::take() {
  if (peek().is_end()) return next_;
  is_known_ = false;
  if (rest().empty()) {
    open_text(read_.arguments[++read_.argument_index]);
  } else {
    read_.position += next_.character.size();
    if (next_.basic == '\n') ++read_.ended_lines;
  }
  return next_;
}

}  // namespace tessel::params

using namespace tessel::params;

lxwchar lrmpgcm(lrmread* read, boolean take) {
  Input input(*read);
  const Symbol symbol = take != 0 ? input.take() : input.peek();
  if (read->error != 0) end_read(*read);
  return tessel::code_of(symbol.character);
}

lxwchar lrmpgcs(lrmread* read, boolean take) { return lrmpgcm(read, take); }
