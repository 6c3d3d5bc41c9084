// Arithmetic, functions and binary conversions of any valid NUMBER: results are valid, and the SSE
// kernels give the bytes of the generic ones.
#include <tesselcore/binary_float.h>
#include <tesselcore/number_kernels.h>

#include "support/fuzz_numbers.h"

using namespace tessel::test;

namespace {

template <typename Function, typename... Options>
std::string unary(Function function, const ExactBuffer& a, Options... options) {
  return valid_result(
      [&](lnxnum* out, size_t* length) { function(a.data(), a.size(), out, length, options...); });
}

template <typename Function>
std::string binary(Function function, const ExactBuffer& a, const ExactBuffer& b) {
  return valid_result([&](lnxnum* out, size_t* length) {
    function(a.data(), a.size(), b.data(), b.size(), out, length);
  });
}

void check_kernels(const ExactBuffer& a, const ExactBuffer& b, size_t capacity) {
  const std::string sum = binary(lnxaddgen, a, b);
  FUZZ_CHECK(binary(lnxadd, a, b) == sum);
  FUZZ_CHECK(binary(lnxsub, a, b) == binary(lnxsubgen, a, b));
  FUZZ_CHECK(binary(lnxmul, a, b) == binary(lnxmulgen, a, b));

  const ExactBuffer total(std::max(capacity, a.size()));
  size_t length = a.text().copy(total.chars(), a.size());
  NumberResult spill;
  const int fits =
      lnxvsum(total.data(), &length, capacity, b.data(), b.size(), spill.data(), &spill.length);
  FUZZ_CHECK(fits == (sum.size() <= total.size()));
  FUZZ_CHECK((fits ? total.text(length) : spill.bytes()) == sum);
}

void convert(const ExactBuffer& a, FuzzInput& input) {
  const size_t size = input.byte() % 18;
  const uint32_t kind = input.byte() % 4;
  const ExactBuffer bytes(size);
  if (lnxsni(a.data(), a.size(), bytes.data(), size, kind | (input.flag() ? LNX_WRAP : 0)) ==
      LNX_OK) {
    const std::string back = valid_result(
        [&](lnxnum* out, size_t* length) { lnxmin(bytes.data(), size, kind, out, length); });
    FUZZ_CHECK(back == unary(lnxtru, a, 0));
  }
  lnxn2r(a.data(), a.size(), bytes.data(), size);
  lnxnur(a.data(), a.size(), bytes.data(), size);
  double value = 0;
  slfplnx2d(nullptr, a.data(), static_cast<uint16_t>(a.size()), &value);

  value = input.value<double>();
  const auto digits = input.value<uint16_t>();
  valid_result(
      [&](lnxnum* out, size_t* length) { slfpd2lnxl(nullptr, digits, out, length, value); });
  const ExactBuffer raw(input.rest());
  valid_result([&](lnxnum* out, size_t* length) { lnxr2n(raw.data(), raw.size(), out, length); });
  valid_result([&](lnxnum* out, size_t* length) { lnxren(raw.data(), raw.size(), out, length); });
  if (raw.size() != 16) return;
  const std::string wide =
      valid_result([&](lnxnum* out, size_t* length) { lnxban(raw.data(), out, length); });
  const ExactBuffer back(16);
  FUZZ_CHECK(lnxnba(bytes_of(wide), wide.size(), back.data()) == LNX_OK &&
             back.text() == raw.text());
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  FuzzInput input(data, size);
  const int family = input.byte() % 5;
  const ExactBuffer a(take_number(input));
  const ExactBuffer b(take_number(input));
  if (family == 0) {
    check_kernels(a, b, input.byte() % 23);
  } else if (family == 1) {
    for (auto function : {lnxdiv, lnxmod, lnxbex, lnxlog}) binary(function, a, b);
    for (auto function : {lnxrem, lnxatn2}) binary(function, a, b);
  } else if (family == 2) {
    const int32_t count = input.flag() ? input.value<int8_t>() : input.value<int32_t>();
    for (auto function : {lnxrou, lnxrou2e, lnxtru, lnxflo, lnxfpr, lnxshift, lnxpow})
      unary(function, a, count);
  } else if (family == 3) {
    for (auto function : {lnxsqr, lnxln, lnxneg}) unary(function, a);
    unary(lnxqtra, a, input.byte() % 8U);
    unary(lnxqtri, a, input.byte() % 4U);
  } else {
    convert(a, input);
  }
  return 0;
}
