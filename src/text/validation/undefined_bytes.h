// Bytes that a single-byte set's standard leaves undefined, though its tables may map them.
#pragma once

#include <cstdint>
#include "base/integers.h"

namespace tessel::text {

// One bit for each byte from 0x80, the lowest bit first. lxcsGetIdxOfInvalidCodeVector gives the
// row.
// clang-format off
inline constexpr uint8_t lxcsInvalidCodeVectors[21][16] = {
    {0xFF, 0xFF, 0xFF, 0xFF},                                                  // ISO 8859-1
    {0x0A, 0x15, 0x01, 0x95, 0x22},                                            // code page 1257
    {0x00, 0x00, 0x00, 0x01},                                                  // 1251
    {0x0A, 0x01, 0x01, 0x01},                                                  // 1250
    {0x02, 0xF5, 0x01, 0xF5, 0, 0, 0, 0, 0, 0x00, 0x04, 0x00, 0, 0, 0, 0x80},  // 1253
    {0x02, 0xF4, 0x01, 0xF4, 0, 0, 0, 0, 0, 0x04, 0x00, 0xFE, 0, 0, 0, 0x98},  // 1255
    {0x02, 0xE0, 0x01, 0x60},                                                  // 1254
    {0x02, 0xA0, 0x01, 0x20},                                                  // 1252
    {0x02, 0xE4, 0x01, 0x64},                                                  // 1258
    // The other twelve parts of ISO 8859.
    {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF},
    {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF},
    {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF},
    {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF}};

// The id of each row's set.
inline constexpr uint16_t kInvalidCodeVectorSets[21] = {
    31, 179, 171, 170, 174, 175, 177, 178, 45, 32, 33, 34, 35, 36, 37, 38, 39, 40, 46, 47, 48};
// clang-format on

// The rows of the code pages; those of ISO 8859 mark only the C1 controls.
constexpr bool is_code_page_row(int row) { return row >= 1 && row <= 8; }

// `row` may be -1, for a set that has none.
constexpr bool is_undefined_byte(int row, uint8_t byte) {
  if (row < 0 || byte < 0x80) return false;
  return test_bit(lxcsInvalidCodeVectors[row], byte - 0x80);
}

}  // namespace tessel::text
