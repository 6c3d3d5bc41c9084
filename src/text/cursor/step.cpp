// Opening, moving and closing a cursor.
#include "text/cursor.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// Changes only the text, position and length; mode, handle and `writing` stay, which lxmral()
// relies on. The caller keeps `offset` within `length`.
void aim(lxmcur& cursor, const void* text, size_t length, size_t offset) {
  // One record serves readers and writers; only a writing cursor stores through the pointer.
  cursor.start = static_cast<ub1*>(const_cast<void*>(text));
  cursor.position = cursor.start + offset;
  cursor.length = length;
}

void open(lxmcur& cursor, const void* text, size_t length, const lxhnd& handle, ub4 writing) {
  const EncodingKind kind = encoding_kind(handle);
  // Fields not named here become zero, `shifted` among them, so a mode that is to last has to be
  // saved before this.
  cursor = {.single_byte = kind == EncodingKind::kSingleByte,
            .shift_sensitive = kind == EncodingKind::kShift,
            .handle = &handle,
            .writing = writing};
  aim(cursor, text, length, 0);
}

ShiftEncoding shift_encoding_at(const lxmcur& cursor) {
  return ShiftEncoding(shift_bytes_of(*cursor.handle), cursor.shifted != 0);
}

}  // namespace

bool tessel::text::take_back_shift(lxmcur& cursor) {
  const ShiftBytes shifts = shift_bytes_of(*cursor.handle);
  const size_t offset = LXMCUR_OFFSET(&cursor);
  if (!shifts.used || offset == 0 || offset > cursor.length) return false;
  if (!shifts.contains(cursor.position[-1])) return false;
  --cursor.position;
  // The mode before the byte was the opposite of the one it sets: double-byte before a shift-in,
  // single-byte before a shift-out.
  cursor.shifted = *cursor.position == shifts.in;
  return true;
}

size_t lxmopen(const void* text, size_t length, lxmcur* cursor, const lxhnd* handle, lxglo* glo,
               ub4 writing) {
  open(*cursor, text, length, *handle, writing);
  const bool skips = cursor->shift_sensitive != 0 && writing == 0 && text != nullptr;
  return skips ? lxmskps(cursor, glo) : 0;
}

size_t lxmcpen(const void* text, size_t length, lxmcur* cursor, const lxhnd* handle, lxglo* glo) {
  return lxmopen(text, length, cursor, handle, glo, 0);
}

size_t lxmvopen(const void* text, size_t length, lxmcur* cursor, const lxhnd* handle, lxglo* glo,
                ub4 no_skip, ub4 shifted) {
  // A value above 1 keeps the mode that the cursor has, which must then have been opened before.
  // It is read first, since open() clears it.
  const ub4 state = shifted <= 1 ? shifted : cursor->shifted;
  open(*cursor, text, length, *handle, 1);
  if (cursor->shift_sensitive == 0) return 0;
  cursor->shifted = state;
  return no_skip != 0 ? 0 : lxmskps(cursor, glo);
}

void lxmral(lxmcur* cursor, const void* text, size_t length, size_t offset, lxglo*) {
  aim(*cursor, text, length, offset);
}

sb4 lxmr2w(lxmcur* cursor, lxglo* glo) {
  clear_status(*glo);
  note_bytes_read(*glo, 0);
  cursor->writing = 1;
  // The -1 is the move of the position: the next write goes over the shift byte, in the mode from
  // before it.
  return take_back_shift(*cursor) ? -1 : 0;
}

size_t lxmwclose(lxmcur* cursor) {
  if (cursor->writing != 1) return 0;
  // No room is checked, so the caller must have left a byte for the shift-in.
  TextWriter writer = unchecked_writer_at(*cursor);
  writer.close();
  return catch_up(*cursor, writer);
}

size_t lxmwterm(lxmcur* cursor) {
  if (cursor->writing != 1) return 0;
  TextWriter writer = unchecked_writer_at(*cursor);
  // The width of a NUL does not depend on the class table, so none is given; it is two bytes in
  // 16-bit text.
  writer.terminate(encoding_at(*cursor, nullptr).nul_width());
  return catch_up(*cursor, writer);
}

size_t lxmskps(lxmcur* cursor, lxglo*) {
  // Making the Reader already passes the shift bytes ahead; catch_up() then takes over its offset
  // and mode.
  return catch_up(*cursor, Reader(shift_encoding_at(*cursor), rest_of(*cursor)));
}

size_t lxmfwdx(lxmcur* cursor, lxglo* glo) {
  return step(*cursor, Charset(*cursor->handle, *glo).encoding(cursor->shifted != 0));
}

size_t lxmfwtx(lxmcur* cursor, const ub2* class_table) {
  return step(*cursor, encoding_at(*cursor, class_table));
}

size_t lxpmfwdx(lxmcur* cursor) { return lxmfwtx(cursor, kTablelessCharset.lxdcssc); }

size_t lxmvfwdx(lxmcur* cursor, lxglo* glo) {
  const Charset charset(*cursor->handle, *glo);
  if (charset.kind() == EncodingKind::kGb18030) {
    return step(*cursor, AnyEncoding(EncodingKind::kTable, charset.tables().class_table()));
  }
  const size_t width = character_at(*cursor, charset).size();
  size_t passed = step(*cursor, charset.encoding(cursor->shifted != 0));
  // Shift-out bytes at the end are given back, while a shift-in stays passed: for a one-byte
  // character and a shift-out, step() returns 2 and 1 is left. The bound on `width` keeps the loop
  // out of the character itself.
  for (; passed > width && cursor->position[-1] == charset.shift_bytes().out; --passed) {
    --cursor->position;
  }
  return passed;
}
