/*
 * Serves the transitions of one image by index, joining times, offsets and flags that ltzLookup()
 * delivers as separate pieces. read_directory() comes first because it points zones_ at the header
 * by which the other pieces are found, and read_tables() must follow before read(). Ordinary zones
 * share a window that only moves forward, while links have their own, so following a link does not
 * lose the place.
 */
#include "timezone/piece_source.h"

#include <tesselcore/system_memory.h>

#include <initializer_list>

#include "timezone/soundness.h"

namespace tessel::timezone {

PieceSource::~PieceSource() {
  // Without a file the pieces point into the caller's image and are not owned.
  if (file_ == nullptr) return;
  for (Piece* piece : {&directory_, &row_indexes_, &rows_, &flags_, &next_times_, &link_times_}) {
    if (piece->bytes != nullptr) ssMemFree(piece->bytes);
  }
}

ub4 PieceSource::fetch(ub1 kind, Piece& piece, ub4 wanted_first, ub4 wanted_last) {
  ub4 length;
  return ltzLookup(file_, zones_, kind, &piece.bytes, &length, &piece.first, &piece.last,
                   &piece.position, wanted_first, wanted_last);
}

ub4 PieceSource::read_directory() {
  if (file_ == nullptr) return is_usable(zones_) ? LTZ_OK : LTZ_UNUSABLE;
  // ltzLookup() does not allocate this window itself and fails without one.
  link_times_.bytes = ssMemMalloc(LTZ_WINDOW_SIZE);
  if (link_times_.bytes == nullptr) return LTZ_UNUSABLE;
  if (const ub4 status = fetch(LTZ_PIECE_DIRECTORY, directory_)) return status;
  zones_ = static_cast<const ltzfile*>(directory_.bytes);
  return is_usable(zones_) && has_sound_directory(directory()) ? LTZ_OK : LTZ_UNUSABLE;
}

ub4 PieceSource::read_tables() {
  if (const ub4 status = fetch(LTZ_PIECE_ROW_INDEXES, row_indexes_)) return status;
  if (const ub4 status = fetch(LTZ_PIECE_ROWS, rows_)) return status;
  if (const ub4 status = fetch(LTZ_PIECE_FLAGS, flags_)) return status;
  if (file_ == nullptr) return LTZ_OK;
  // read() uses row indexes unchecked, so they are verified here.
  return has_sound_row_indexes(directory().header(), row_indexes_.bytes) ? LTZ_OK : LTZ_UNUSABLE;
}

ub4 PieceSource::open_link(const ZoneEntry& link) {
  return fetch(LTZ_PIECE_WANTED_TIMES, link_times_, link.first, link.first + link.count - 1);
}

ub4 PieceSource::read(ub4 index, bool of_link, Transition& transition) {
  Piece& times = of_link ? link_times_ : next_times_;
  while (!of_link && (times.bytes == nullptr || index > times.last)) {
    if (const ub4 status = fetch(LTZ_PIECE_NEXT_TIMES, times)) return status;
  }
  // The forward window has already passed this record.
  if (index < times.first) return LTZ_UNUSABLE;
  const ub2 row = table_entry<ub2>(row_indexes_.bytes, index);
  transition = {table_entry<LdiDate>(times.bytes, index - times.first),
                table_entry<OffsetRow>(rows_.bytes, row).offset,
                table_entry<ub1>(flags_.bytes, index)};
  return LTZ_OK;
}

}  // namespace tessel::timezone
