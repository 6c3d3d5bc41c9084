// The parts of an image, from memory or piece by piece from an open file.
#include <tesselcore/os_file.h>
#include <tesselcore/system_memory.h>

#include <algorithm>
#include <cstdio>

#include "timezone/image.h"

namespace tessel::timezone {
namespace {

constexpr int kReadAttempts = 6;

// The variables in which the caller of ltzLookup() keeps a piece between calls.
struct Piece {
  void** buffer;
  ub4* length;
  ub4* first;
  ub4* last;
  ub4* position;

  // Clearing the caller's pointer keeps the buffer from being freed again later, as by
  // ~PieceSource().
  ub4 fail() const {
    if (*buffer != nullptr) ssMemFree(*buffer);
    *buffer = nullptr;
    return LTZ_UNUSABLE;
  }

  ub4 read(SlfStream* file, ub4 from, ub4 size) const {
    // An empty table needs no read and succeeds with a length of 0.
    if (size != 0 && ltzRead(file, from, 1, size, *buffer, size) != LTZ_OK) return fail();
    *length = size;
    return LTZ_OK;
  }

  // At least one byte is requested, so that null always means failure, even for an empty table.
  // Whatever *buffer held is overwritten, so the piece must not own anything yet.
  ub4 allocate_and_read(SlfStream* file, ub4 from, uint64_t size, ub4 without_memory) const {
    *buffer = size <= UINT32_MAX ? ssMemMalloc(std::max<size_t>(size, 1)) : nullptr;
    return *buffer != nullptr ? read(file, from, static_cast<ub4>(size)) : without_memory;
  }

  // A window is cut at the end of the table, which may be the end of the file.
  ub4 read_window(SlfStream* file, const ImageHeader& header, uint64_t from) const {
    // The sum is formed in 64 bits, since position and table size together may exceed a ub4.
    const uint64_t end = header.times + uint64_t{header.transition_count} * sizeof(LdiDate);
    if (from >= end || from > UINT32_MAX) return fail();
    return read(file, static_cast<ub4>(from),
                static_cast<ub4>(std::min<uint64_t>(end - from, LTZ_WINDOW_SIZE)));
  }
};

ub4 read_next_window(SlfStream* file, const ImageHeader& header, const Piece& out) {
  // An empty buffer marks the first call, which starts at the beginning of the times.
  if (*out.buffer == nullptr) {
    *out.buffer = ssMemMalloc(LTZ_WINDOW_SIZE);
    if (*out.buffer == nullptr) return LTZ_UNUSABLE;
    *out.position = header.times;
  }
  // Position and bounds move on only after a successful read. A `last` of 0 means that nothing was
  // read yet: if a window held 1000 records, the calls would give 0 to 999, then 1000 to 1999.
  if (const ub4 status = out.read_window(file, header, *out.position)) return status;
  *out.position += LTZ_WINDOW_SIZE;
  *out.first = *out.last == 0 ? 0 : *out.last + 1;
  *out.last = *out.first + LTZ_WINDOW_RECORDS - 1;
  return LTZ_OK;
}

ub4 read_wanted_window(SlfStream* file, const ImageHeader& header, const Piece& out, ub4 first,
                       ub4 last) {
  // A window that already covers the run is kept, without touching the file.
  if (*out.first <= first && *out.last >= last) return LTZ_OK;
  // The run must fit into one window, and the caller has to bring the buffer. If `last` is below
  // `first`, the unsigned difference wraps to a huge number and is refused too.
  if (*out.buffer == nullptr || last - first >= LTZ_WINDOW_RECORDS) return out.fail();
  const uint64_t from = header.times + uint64_t{first} * sizeof(LdiDate);
  if (const ub4 status = out.read_window(file, header, from)) return status;
  *out.first = first;
  *out.last = std::min(last, header.transition_count);
  return LTZ_OK;
}

ub4 read_table(SlfStream* file, const ImageHeader& header, ub1 piece, const Piece& out) {
  // The 64-bit count keeps the product from wrapping, so allocate_and_read() can refuse a table
  // that is too large.
  const auto read = [&](ub4 position, uint64_t count, size_t entry_size) {
    return out.allocate_and_read(file, position, count * entry_size, LTZ_UNUSABLE);
  };
  switch (piece) {
    case LTZ_PIECE_ROW_INDEXES:
      return read(header.row_indexes, header.transition_count, sizeof(ub2));
    case LTZ_PIECE_ROWS: return read(header.rows, header.row_count, sizeof(OffsetRow));
    case LTZ_PIECE_FLAGS: return read(header.flags, header.transition_count, sizeof(ub1));
    // An unknown piece is no error and leaves the caller's variables as they were.
    default: return LTZ_OK;
  }
}

void point_into(Image image, ub1 piece, const Piece& out) {
  // The cast only fits the pointer to the caller's type; the bytes still belong to the image and
  // must not be freed.
  const auto point_at = [&](ub4 position) { *out.buffer = const_cast<ub1*>(image.at(position)); };
  *out.length = 0;
  switch (piece) {
    case LTZ_PIECE_DIRECTORY: return point_at(0);
    case LTZ_PIECE_ROW_INDEXES: return point_at(image.header().row_indexes);
    case LTZ_PIECE_ROWS: return point_at(image.header().rows);
    case LTZ_PIECE_FLAGS: return point_at(image.header().flags);
    // In memory both kinds of window cover the whole table from record 0, so one call is enough.
    // Only the forward window also has a position to set.
    case LTZ_PIECE_NEXT_TIMES: *out.position = image.header().times; [[fallthrough]];
    case LTZ_PIECE_WANTED_TIMES:
      *out.first = 0;
      *out.last = image.header().transition_count;
      return point_at(image.header().times);
    default: return;
  }
}

}  // namespace
}  // namespace tessel::timezone

using namespace tessel::timezone;

ub4 ltzRead(SlfStream* file, ub4 position, ub4 item_size, ub4 count, void* buffer, ub4 size) {
  const uint64_t wanted = uint64_t{item_size} * count;
  if (wanted > size) return LTZ_TOO_SMALL;
  for (int attempt = 0; attempt < kReadAttempts; ++attempt) {
    SlosError error;
    // Each attempt seeks again, because a short read has moved the file position, and starts over
    // at the front of the buffer. A read error ends the attempts at once, a short read only after
    // the sixth.
    if (SlfFseekn(file, SEEK_SET, position, 0, &error) != 0) return LTZ_UNUSABLE;
    const sb8 read = SlfFread(file, buffer, wanted, &error);
    if (read < 0) return LTZ_UNUSABLE;
    if (static_cast<uint64_t>(read) == wanted) return LTZ_OK;
  }
  return LTZ_UNUSABLE;
}

ub4 ltzLookup(SlfStream* file, const ltzfile* zones, ub1 piece, void** buffer, ub4* length,
              ub4* first, ub4* last, ub4* position, ub4 wanted_first, ub4 wanted_last) {
  const Piece out{buffer, length, first, last, position};
  if (file == nullptr) {
    point_into(Image(zones), piece, out);
    return LTZ_OK;
  }
  if (piece == LTZ_PIECE_DIRECTORY) {
    return out.allocate_and_read(file, 0, kDirectoryEnd, LTZ_TOO_SMALL);
  }
  // For the remaining pieces `zones` must already point at a directory, even when reading from a
  // file, because the header says where each table lies.
  const ImageHeader header = Image(zones).header();
  if (piece == LTZ_PIECE_NEXT_TIMES) return read_next_window(file, header, out);
  if (piece == LTZ_PIECE_WANTED_TIMES) {
    return read_wanted_window(file, header, out, wanted_first, wanted_last);
  }
  return read_table(file, header, piece, out);
}
