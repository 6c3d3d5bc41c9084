// Integers as hexadecimal digits.
#pragma once

#include <array>
#include <cstdint>

#include "number/big_unsigned.h"

namespace tessel::number {

using HexDigits = std::array<uint8_t, 16>;

// The lower-case digits of a caller's table of format characters.
HexDigits hex_digits_of(const void* characters);

// Returns the digits written: all `positions` with `leading_zeros`, and 0 when they are too few.
size_t write_hex(const BigUnsigned& value, void* out, size_t positions, bool leading_zeros,
                 const HexDigits& digits);

}  // namespace tessel::number
