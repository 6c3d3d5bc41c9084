// UTF-8 to and from units a vector at a time, whatever the mix of one-, two- and three-byte
// characters. Both take whole blocks only and leave the rest to the plain loops; on a processor
// without SSSE3 they take nothing.
#pragma once

#include "convert/bulk/batch.h"

namespace tessel::convert {

// As decode_batch(): stops before a block with a character that is not ordinary.
Progress decode_utf8_blocks(ByteSpan in, uint8_t* buffer, size_t limit);

// Stores whole vectors, and so up to 16 bytes beyond what it reports. It stops early enough that
// encoding the other units overwrites those.
Progress encode_utf8_blocks(Units units, MutableByteSpan out);

}  // namespace tessel::convert
