// One side of a comparison of images, read through ltzLookup(): an image in memory, or a file of
// which only two windows of the transition times are held at once.
#pragma once

#include "timezone/image.h"

namespace tessel::timezone {

// Every function that returns a number returns an LTZ_ status.
class PieceSource {
 public:
  // `zones` is used when there is no file.
  PieceSource(SlfStream* file, const ltzfile* zones) : file_(file), zones_(zones) {}
  PieceSource(const PieceSource&) = delete;
  PieceSource& operator=(const PieceSource&) = delete;
  ~PieceSource();

  // In this order. What comes from a file is checked as a whole file would be.
  ub4 read_directory();
  ub4 read_tables();

  // Only its header and its directory may be asked for.
  Image directory() const { return Image(zones_); }

  // Brings the times of a link's run within reach. The runs of other zones need no such call, but
  // must be read in ascending order.
  ub4 open_link(const ZoneEntry& link);
  ub4 read(ub4 index, bool of_link, Transition& transition);

 private:
  struct Piece {
    void* bytes = nullptr;
    ub4 first = 1;  // of the records held: none so far
    ub4 last = 0;
    ub4 position = 0;
  };

  ub4 fetch(ub1 kind, Piece& piece, ub4 wanted_first = 0, ub4 wanted_last = 0);

  SlfStream* file_;
  const ltzfile* zones_;
  Piece directory_;
  Piece row_indexes_;
  Piece rows_;
  Piece flags_;
  Piece next_times_;
  Piece link_times_;
};

}  // namespace tessel::timezone
