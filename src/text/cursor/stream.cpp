// Characters from and to byte streams that the caller's callbacks serve.
#include "text/cursor.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// The callbacks may use the area: it gets the status and the counts after them.
class InputStream {
 public:
  InputStream(lxmgetf get, void* context, ub4& ended, ub1& shifted)
      : get_(get), context_(context), ended_(ended), shifted_(shifted) {}

  size_t bytes_read() const { return bytes_read_; }
  ub4 status() const { return status_; }

  // The next character; empty when the stream ends first.
  Character read(const Charset& charset) {
    const ShiftBytes shifts = charset.shift_bytes();
    uint8_t bytes[4] = {};
    if (!read_byte(bytes[0])) return {};
    while (shifts.contains(bytes[0])) {
      shifted_ = bytes[0] == shifts.out;
      if (read_byte(bytes[0])) continue;
      if (shifted_ != 0) status_ = LX_STATUS_ENDS_SHIFTED;
      return {};
    }
    // The width is asked again after each byte: GB18030 and UTF-16 tell it only with the second.
    const AnyEncoding encoding = charset.encoding(shifted_ != 0);
    size_t size = 1;
    for (; size < sizeof bytes && size < encoding.announced_width({bytes, size}); ++size) {
      if (read_byte(bytes[size])) continue;
      status_ = LX_STATUS_ENDS_SHIFTED;
      return {};
    }
    return Character(ByteSpan(bytes, size));
  }

 private:
  bool read_byte(uint8_t& byte) {
    const ub2 value = get_(context_);
    ended_ = value == LX_END_OF_STREAM;
    if (ended_ != 0) return false;
    byte = static_cast<uint8_t>(value);
    ++bytes_read_;
    return true;
  }

  lxmgetf get_;
  void* context_;
  ub4& ended_;
  ub1& shifted_;
  size_t bytes_read_ = 0;
  ub4 status_ = LX_STATUS_OK;
};

// Sends a character, or with none only the closing shift-in byte.
size_t send(ByteSpan character, lxmputf put, void* context, const lxhnd& handle, lxglo& glo) {
  uint8_t bytes[1 + LX_MAX_CHARACTER_BYTES];
  const ShiftBytes shifts = shift_bytes_of(handle);
  ub1& shifted = results(glo).lxlocnps;
  TextWriter writer(bytes, sizeof bytes, shifts, shifted != 0);
  if (character.empty()) {
    writer.close();
  } else {
    writer.put(character);
  }
  if (shifts.used) shifted = writer.shifted();
  const size_t accepted = writer.size() == 0 ? 0 : put(context, bytes, writer.size());
  set_status(glo, accepted == writer.size() ? LX_STATUS_OK : LX_STATUS_SHORT_WRITE);
  return accepted;
}

}  // namespace

lxwchar lxmnsg(lxmgetf get, void* context, lxmcur* out, size_t room, lxglo* glo, ub4* ended) {
  *ended = 0;
  clear_status(*glo);
  note_bytes_read(*glo, 0);
  note_bytes_written(*glo, 0);
  const Charset charset(*out->handle, *glo);
  TextWriter writer = writer_at(*out, room);
  // What has been read cannot be put back, so there must be room for anything, a pair included.
  const size_t longest = charset.in_units() ? 2 * sizeof(lxuchar) : out->handle->max_width;
  if (writer.room() < longest + out->shift_sensitive) {
    return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  }

  InputStream stream(get, context, *ended, results(*glo).lxlocnss);
  const Character character = stream.read(charset);
  note_bytes_read(*glo, stream.bytes_read());
  set_status(*glo, stream.status());
  if (character.empty()) {
    const bool after_shift_in = stream.bytes_read() != 0 && stream.status() == LX_STATUS_OK;
    if (after_shift_in) writer.close();
  } else if (!writer.put(character)) {
    return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);  // damage, longer than any character
  }
  note_bytes_written(*glo, catch_up(*out, writer));
  return code_of(character);
}

size_t lxmnsp(lxwchar code, lxmputf put, void* context, const lxhnd* handle, lxglo* glo) {
  const Character character = Character::from_code(code, Charset(*handle, *glo).in_units());
  const size_t accepted = send(character, put, context, *handle, *glo);
  note_bytes_read(*glo, character.size());
  return accepted;
}

size_t lxmnspt(lxmputf put, void* context, const lxhnd* handle, lxglo* glo) {
  return send({}, put, context, *handle, *glo);
}
