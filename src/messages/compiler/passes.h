// The passes over a message source. Each prints why it fails.
#pragma once

#include "messages/format.h"

namespace tessel::messages {

struct Source {
  const char* name;
  lmsgopenf open;
  lmsgreadf read;
  lmsgclosef close;
  const lxhnd* language;
  lxglo* glo;
};

struct Totals {
  uint32_t lowest = INT32_MAX;
  uint32_t highest = 0;
  uint32_t count = 0;
  uint32_t text_size = 0;
  uint32_t data_blocks[2][2] = {};  // by half and part

  void store(ub4* lowest_out, ub4* highest_out, ub4* count_out, ub4* text_size_out) const {
    *lowest_out = lowest;
    *highest_out = highest;
    *count_out = count;
    *text_size_out = text_size;
  }
  void store_blocks(Half half, ub4* message_blocks, ub4* class_blocks) const {
    *message_blocks = data_blocks[half][kMessages];
    *class_blocks = data_blocks[half][kClasses];
  }
};

// Checks the message lines. `wide` allows numbers of the upper half.
bool find_highest(const Source& source, bool wide, uint32_t& highest);

struct BlockPass {
  bool wide;
  bool strict;
  // Both null in the pass that only counts.
  const lmsheader* header;
  slmsfile* file;
};

bool build_blocks(const Source& source, const BlockPass& pass, Totals& totals);

}  // namespace tessel::messages
