// NUMBER against decimal128, the SSE kernels against the generic ones, and text to double.
#include <tesselcore/binary_float_text.h>
#include <tesselcore/number_kernels.h>

#include <charconv>
#include <deque>
#include <random>

#include "support/compare.h"
#include "support/locale.h"
#include "support/numbers.h"

// These must stand before the headers, whose declarations depend on them. With all three at 0,
// operands go by value, and the rounding mode and the flags are passed in each call, as the code
// below does.
#define DECIMAL_CALL_BY_REFERENCE 0
#define DECIMAL_GLOBAL_ROUNDING 0
#define DECIMAL_GLOBAL_EXCEPTION_FLAGS 0
#include <bid_conf.h>
#include <bid_functions.h>

namespace tessel::bench {
namespace {

constexpr size_t kValues = 256;
constexpr const char* kPeer = "decimal128";

// One amount in three forms, converted beforehand so that the arithmetic rows time no parsing.
struct Value {
  std::string text;
  lnxnum number[LNX_PREFIXED_SIZE];
  size_t length;
  BID_UINT128 decimal;
};

_IDEC_flags peer_flags;
// Shared by the operations here. Most overwrite it, but a running sum also reads it back, so its
// value must last from one step to the next.
lnxnum result[LNX_PREFIXED_SIZE];
size_t result_length;
char result_text[64];

// Amounts of either sign with `digits` digits, of which two to four are a fraction.
const std::vector<Value>& make_values(size_t digits) {
  // A deque, because adding a column leaves references to earlier ones valid, and closures keep
  // such references.
  static std::deque<std::vector<Value>> columns;
  // The seed is fixed, so the same number of digits gives the same values in each run.
  std::mt19937 random(1);
  // One value more than is stepped through, so that the last one also has a neighbour.
  std::vector<Value>& values = columns.emplace_back(kValues + 1);
  for (Value& value : values) {
    for (size_t i = 0; i < digits; ++i) {
      // The first digit is never 0, so a value has its full count of significant digits.
      value.text += static_cast<char>(i == 0 ? '1' + random() % 9 : '0' + random() % 10);
    }
    // With 10 digits the point goes in at 8, 7 or 6: at 7, 1234567890 becomes 1234567.890. Fewer
    // than 4 digits could make the unsigned position wrap round.
    value.text.insert(digits - 2 - random() % 3, ".");
    // The sign goes in after the point, since putting it in first would shift the point's place.
    if (random() % 4 == 0) value.text.insert(0, "-");
    value.length =
        test::number(value.text).copy(reinterpret_cast<char*>(value.number), LNX_MAX_SIZE);
    value.decimal = bid128_from_string(value.text.data(), BID_ROUNDING_TIES_AWAY, &peer_flags);
  }
  return values;
}

// Each step takes the next value and its neighbour.
template <typename Operation>
auto over(const std::vector<Value>& values, Operation operation) {
  // Keeps a bare pointer to the values, so the vector must outlive the closure and must not grow.
  // The first step takes values 1 and 2; index 255 is paired with the spare 256, and then 0
  // follows.
  return [first = values.data(), operation, next = size_t{0}]() mutable {
    next = (next + 1) % kValues;
    return operation(first[next], first[next + 1]);
  };
}

// Takes any function with the signature of lnxadd, which lets one wrapper serve the arithmetic and
// both families of kernels.
auto ours(decltype(&lnxadd) function) {
  return [function](const Value& a, const Value& b) {
    function(a.number, a.length, b.number, b.length, result, &result_length);
  };
}

auto peer(decltype(&bid128_add) function) {
  return [function](const Value& a, const Value& b) {
    return function(a.decimal, b.decimal, BID_ROUNDING_TIES_AWAY, &peer_flags);
  };
}

// A running sum that starts again with each pass over the values.
template <typename Add>
auto running_sum(const std::vector<Value>& values, Add add) {
  return over(values, [&values, add](const Value& a, const Value&) {
    // Value 1 is the first that over() hands out, so its address marks the start of a pass. The
    // sum is cleared there and then takes values 1 to 255 and 0; the spare is never added. Without
    // the reset the sum would carry on from pass to pass.
    if (&a == &values[1]) lnxcopy(*lnxqgtzero(), 0, result, &result_length);
    add(a);
  });
}

void compare_with_decimal128(const std::vector<Value>& values, const std::string& size) {
  compare("add" + size, kPeer, 1, over(values, ours(lnxadd)), over(values, peer(bid128_add)));
  compare("multiply" + size, kPeer, 1, over(values, ours(lnxmul)), over(values, peer(bid128_mul)));
  compare("divide" + size, kPeer, 1.5, over(values, ours(lnxdiv)), over(values, peer(bid128_div)));

  const auto read = [](const Value& a, const Value&) {
    size_t consumed = 0;
    lnxcpn(a.text.data(), a.text.size(), result, &result_length, 0, 0, 0, 0, &consumed, nullptr);
  };
  const auto peer_read = [](const Value& a, const Value&) {
    // The cast is there because the library declares its input as a plain char pointer.
    return bid128_from_string(const_cast<char*>(a.text.data()), BID_ROUNDING_TIES_AWAY,
                              &peer_flags);
  };
  compare("text to NUMBER" + size, kPeer, 1, over(values, read), over(values, peer_read));

  const auto write = [](const Value& a, const Value&) {
    uint32_t written = 0;
    lnxnucopt(a.number, a.length, result_text, sizeof result_text, nullptr, &written, 0);
  };
  const auto peer_write = [](const Value& a, const Value&) {
    bid128_to_string(result_text, a.decimal, &peer_flags);
  };
  compare("NUMBER to text" + size, kPeer, 1, over(values, write), over(values, peer_write));
}

void compare_kernels(const std::vector<Value>& values, const std::string& size) {
  // The kernel gets the shared result as both its running total and its output, so the two sides
  // must not be interleaved within a pass.
  const auto sum = [&](decltype(&lnxsum) kernel) {
    return running_sum(values,
                       [=](const Value& a) { kernel(result, &result_length, a.number, a.length); });
  };
  const auto bounded_sum = [&](decltype(&lnxvsum) kernel) {
    return running_sum(values, [=](const Value& a) {
      // New in each step, so nothing put here carries over to the next addition.
      lnxnum spill[LNX_PREFIXED_SIZE];
      kernel(result, &result_length, LNX_MAX_SIZE - 1, a.number, a.length, spill, nullptr);
    });
  };
  compare("SSE add" + size, "generic", 1, over(values, ours(sslnxadd)),
          over(values, ours(lnxaddgen)));
  compare("SSE subtract" + size, "generic", 1, over(values, ours(sslnxsub)),
          over(values, ours(lnxsubgen)));
  compare("SSE multiply" + size, "generic", 1, over(values, ours(sslnxmul)),
          over(values, ours(lnxmulgen)));
  compare("SSE sum" + size, "generic", 1, sum(sslnxsum), sum(lnxsumgen));
  compare("SSE bounded sum" + size, "generic", 1, bounded_sum(sslnxvsum), bounded_sum(lnxvsumgen));
}

void compare_text_to_double(const std::vector<Value>& values, const std::string& size) {
  const auto read = [](const Value& a, const Value&) {
    double value = 0;
    size_t consumed = 0;
    int status = 0;
    slfps2de(nullptr, &status, &value, &consumed, a.text.data(), a.text.size(), nullptr, nullptr);
    return value;
  };
  const auto peer_read = [](const Value& a, const Value&) {
    double value = 0;
    std::from_chars(a.text.data(), a.text.data() + a.text.size(), value);
    return value;
  };
  compare("text to double" + size, "std::from_chars", 2, over(values, read),
          over(values, peer_read));
}

void compare_utf16_forms(const std::vector<Value>& values) {
  static const test::Locale locale("AMERICAN_AMERICA.AL16UTF16");
  static const test::Locale bytes("AMERICAN_AMERICA.AL32UTF8");
  // Both sides are given room for 16. A value of 10 digits with sign and point takes 12
  // characters, while one of 34 digits would take 36, so only short values belong here.
  static lxuchar units[16];
  compare("NUMBER to text, UTF-16 form", "byte form", 3,
          over(values,
               [](const Value& a, const Value&) {
                 return lnxnucu(a.number, a.length, units, 16, locale.handle());
               }),
          over(values, [](const Value& a, const Value&) {
            lnxnuc(a.number, a.length, result_text, 16, bytes.handle());
          }));
}

}  // namespace

void add_comparisons() {
  compare_utf16_forms(make_values(10));
  // 34 digits is the full precision of decimal128, so the peer still holds the longer values
  // exactly.
  for (const size_t digits : {10, 34}) {
    const std::vector<Value>& values = make_values(digits);
    const std::string size = ", " + std::to_string(digits) + " digits";
    compare_with_decimal128(values, size);
    // The SSE kernels are run only where the processor reports SSE4.2; the other rows appear
    // either way.
    if (__builtin_cpu_supports("sse4.2") != 0) compare_kernels(values, size);
    compare_text_to_double(values, size);
  }
}

}  // namespace tessel::bench
