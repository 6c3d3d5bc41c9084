// A two's-complement integer of N 64-bit words that behaves as the built-in ones do, except that
// its arithmetic wraps around.
//
//   const Int192 product = Int192(price) * Int192(quantity);
//   if (product.fits<int64_t>()) use(static_cast<int64_t>(product));
#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>

namespace tessel {

// Holds two or three words, least significant first, and computes modulo 2^kBits. Signed and
// unsigned values share this type: addition, subtraction and multiplication treat them alike,
// while operator< and unsigned_less choose a reading. Operators split a value into its low 128
// bits and a top word, which is 0 for two words, and from_parts puts the pieces together again.
// Default construction leaves the words unset, but empty braces clear them, which the shifts rely
// on.
template <size_t N>
struct WideInt {
  using DoubleWord = unsigned __int128;
  static constexpr size_t kBits = 64 * N;

  uint64_t words[N];  // the least significant first

  WideInt() = default;

  // From any other width, extended as its type is or cut.
  template <std::integral T>
  constexpr explicit WideInt(T value) : words{static_cast<uint64_t>(value)} {
    // Negative sources fill the upper words with ones, unsigned and nonnegative ones with zeros.
    const uint64_t fill = std::signed_integral<T> ? sign_word(words[0]) : 0;
    for (size_t i = 1; i < N; ++i) words[i] = fill;
  }
  template <size_t M>
  constexpr explicit WideInt(const WideInt<M>& other) : words{} {
    for (size_t i = 0; i < N; ++i)
      words[i] = i < M ? other.words[i] : sign_word(other.words[M - 1]);
  }
  template <std::integral T>
  constexpr explicit operator T() const {
    return static_cast<T>(words[0]);
  }

  static constexpr WideInt min() { return WideInt(1).shifted_left(kBits - 1); }
  // Relies on wrapping: the lowest value minus 1 is the highest.
  static constexpr WideInt max() { return min() - WideInt(1); }

  constexpr bool negative() const { return sign_word(words[N - 1]) != 0; }
  template <typename Narrow>
  constexpr bool fits() const {
    // Narrows and widens again; the value fits if nothing changed. So 200 fits uint8_t but not
    // int8_t, which returns -56.
    return WideInt(static_cast<Narrow>(*this)) == *this;
  }

  // To be read as unsigned: that of min() does not fit otherwise.
  constexpr WideInt magnitude() const { return negative() ? -*this : *this; }

  // Of the value read as unsigned.
  constexpr unsigned bit_width() const {
    for (size_t i = N; i-- > 0;) {
      if (words[i] != 0) return static_cast<unsigned>(64 * i + std::bit_width(words[i]));
    }
    return 0;
  }

  // By any number of bits.
  constexpr WideInt shifted_left(size_t bits) const {
    WideInt result{};
    // Whole words move first; a count of kBits or more skips the loop and leaves 0.
    for (size_t i = bits / 64; i < N; ++i) {
      const size_t from = i - bits / 64;
      // Shifting a joined pair and taking its upper half avoids a separate shift by 64 minus the
      // count, which would be undefined for multiples of 64.
      result.words[i] = (join(words[from], from > 0 ? words[from - 1] : 0) << (bits % 64)) >> 64;
    }
    return result;
  }
  constexpr WideInt shifted_right(size_t bits, bool keep_sign = false) const {
    const uint64_t fill = keep_sign ? sign_word(words[N - 1]) : 0;
    // Positions beyond the top word read as the fill, so large counts need no special case.
    const auto word = [&](size_t i) { return i < N ? words[i] : fill; };
    WideInt result{};
    for (size_t i = 0; i < N; ++i) {
      result.words[i] = join(word(i + bits / 64 + 1), word(i + bits / 64)) >> (bits % 64);
    }
    return result;
  }

  // The two low words go through the compiler's own 128-bit type, which it handles best.
  friend constexpr WideInt operator+(const WideInt& a, const WideInt& b) {
    const DoubleWord low = a.low() + b.low();
    // The low sum wrapped if it is smaller than an operand; that comparison is the carry.
    return from_parts(low, a.top() + b.top() + (low < a.low()));
  }
  friend constexpr WideInt operator-(const WideInt& a, const WideInt& b) {
    return from_parts(a.low() - b.low(), a.top() - b.top() - (a.low() < b.low()));
  }
  constexpr WideInt operator-() const { return WideInt(0) - *this; }

  friend constexpr WideInt operator*(const WideInt& a, const WideInt& b) {
    if constexpr (N == 2) return from_parts(a.low() * b.low(), 0);
    const DoubleWord first = DoubleWord{a.words[0]} * b.words[0];
    // Collects the partial products that count from bit 64 up. Whatever would land at bit 192 or
    // above is lost, as wrapping requires.
    const DoubleWord upper = (first >> 64) + a.words[0] * join(b.top(), b.words[1]) +
                             a.words[1] * b.low() + join(a.top() * b.words[0], 0);
    return from_parts(join(upper, first), upper >> 64);
  }

  friend constexpr bool operator==(const WideInt& a, const WideInt& b) {
    return a.low() == b.low() && a.top() == b.top();
  }
  friend constexpr bool operator<(const WideInt& a, const WideInt& b) {
    // With two words the sign bit lies in the low part, because top() is 0, so that part itself
    // must be compared as signed.
    if constexpr (N == 2) return static_cast<__int128>(a.low()) < static_cast<__int128>(b.low());
    if (a.top() == b.top()) return a.low() < b.low();
    return static_cast<int64_t>(a.top()) < static_cast<int64_t>(b.top());
  }
  friend constexpr bool operator>(const WideInt& a, const WideInt& b) { return b < a; }
  friend constexpr bool unsigned_less(const WideInt& a, const WideInt& b) {
    return a.top() == b.top() ? a.low() < b.low() : a.top() < b.top();
  }

  static constexpr DoubleWord join(uint64_t high, uint64_t low) {
    return DoubleWord{high} << 64 | low;
  }

 private:
  static_assert(N == 2 || N == 3);

  static constexpr uint64_t sign_word(uint64_t word) { return static_cast<int64_t>(word) >> 63; }
  constexpr DoubleWord low() const { return join(words[1], words[0]); }
  constexpr uint64_t top() const { return N > 2 ? words[N - 1] : 0; }
  static constexpr WideInt from_parts(DoubleWord low, uint64_t top) {
    WideInt result{};
    // The top goes in first: with two words this is also words[1], which the low part must then
    // overwrite.
    result.words[N - 1] = top;
    result.words[0] = low;
    result.words[1] = low >> 64;
    return result;
  }
};

using Int128 = WideInt<2>;
using Int192 = WideInt<3>;

}  // namespace tessel
