// Two's-complement integers of any width as GMP's, which tests compute with.
#pragma once

#include <gmpxx.h>

#include <cstring>
#include <random>
#include <string>

namespace tessel::test {

inline mpz_class power_of_two(size_t bits) { return mpz_class(1) << bits; }

inline mpz_class unsigned_value(const void* bytes, size_t width) {
  mpz_class value;
  mpz_import(value.get_mpz_t(), width, -1, 1, 0, 0, bytes);
  return value;
}

// The signed value that `width` bytes keep of it.
inline mpz_class wrapped(mpz_class value, size_t width) {
  mpz_fdiv_r_2exp(value.get_mpz_t(), value.get_mpz_t(), 8 * width);
  return value >= power_of_two(8 * width - 1) ? value - power_of_two(8 * width) : value;
}

inline mpz_class signed_value(const void* bytes, size_t width) {
  return wrapped(unsigned_value(bytes, width), width);
}

inline std::string integer_bytes(mpz_class value, size_t width) {
  mpz_fdiv_r_2exp(value.get_mpz_t(), value.get_mpz_t(), 8 * width);
  std::string bytes(width, '\0');
  mpz_export(bytes.data(), nullptr, -1, 1, 0, 0, value.get_mpz_t());
  return bytes;
}

// Values of every magnitude, with many at the ends of the range and with words of all ones or none.
inline mpz_class random_value(std::mt19937_64& random, size_t width) {
  uint64_t words[3];
  for (uint64_t& word : words) {
    const uint64_t choices[] = {0, UINT64_MAX, uint64_t{1} << 63, random(), random(), random()};
    word = choices[random() % std::size(choices)];
  }
  const mpz_class value = signed_value(words, width);
  switch (random() % 8) {
    case 0: return wrapped(power_of_two(8 * width - 1) - random() % 2, width);
    case 1: return value;
    default: return value >> (random() % (8 * width));
  }
}

}  // namespace tessel::test
