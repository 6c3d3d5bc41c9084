// What the sorts in code share: they weigh the bytes of one character set, and compare by their
// keys.
#pragma once

#include <tesselcore/collation_coded.h>

#include "base/bytes.h"
#include "base/owned_memory.h"

namespace tessel::collation::coded {

using Scratch = SmallVector<uint8_t, 512>;

// Replaces `text` by its form in the set `id`, in which it has at most `growth` times as many
// bytes. Clears the status; false, with the status and no bytes read, when that cannot be done.
bool convert(ByteSpan& text, ub2 id, size_t growth, Scratch& room, const lxhnd& handle, lxglo& glo);

// The text at a cursor, as a comparer is given it.
ByteSpan text_at(const lxmcur& cursor, size_t length, bool nul_ended, lxglo& glo);

// The primary weights of a key of the Canadian French sort.
ByteSpan canadian_letters(ByteSpan key);

struct KeyedSort {
  // What decides when the keys are equal.
  enum class Tie : bool { kLengthsOfTexts, kNothing };

  lxskeymaker* make_key;
  size_t key_bytes_per_byte;
  size_t further_key_bytes;
  Tie tie;
};

// One of the two texts of a comparison.
struct Operand {
  const lxhnd* handle;
  ByteSpan text;
  bool shifted;  // it starts inside a double-byte run
};

// Where the keys cannot be made, the bytes decide and the status says why.
sb4 compare_by_keys(const KeyedSort& sort, const Operand& first, const Operand& second,
                    bool ignore_case, lxglo& glo);

template <const KeyedSort& kSort>
sb4 compare(const lxmcur* cursor1, size_t length1, const lxmcur* cursor2, size_t length2,
            ub4 ignore_case, ub4 nul_ended, lxglo* glo) {
  const auto operand_at = [&](const lxmcur& cursor, size_t length) {
    return Operand{cursor.handle, text_at(cursor, length, nul_ended != 0, *glo),
                   cursor.shifted != 0};
  };
  return compare_by_keys(kSort, operand_at(*cursor1, length1), operand_at(*cursor2, length2),
                         ignore_case != 0, *glo);
}

}  // namespace tessel::collation::coded
