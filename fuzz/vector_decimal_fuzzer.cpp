// Any bytes as the NUMBERs of a vector, and as the text of a wide integer.
#include <tesselcore/vector_decimal.h>

#include <string>
#include <vector>

#include "support/fuzz_input.h"

namespace tessel::test {
namespace {

void read_text(FuzzInput& input) {
  const ub1 base = input.byte() % 18;
  const ExactBuffer text(std::string(input.rest()) + '\0');
  ub4 error = 0;
  Sls16 narrow;
  Sls24 wide, back;
  Sls8FrTextErr(text.chars(), base, &error);
  Slu8FrTextErr(text.chars(), base, &error);
  Slu16FrTextErr(&narrow, text.chars(), base, &error);
  Sls24FrTextErr(&wide, text.chars(), base, &error);
  const ExactBuffer written(SLS24_TEXT_SIZE);
  Sls24ToText(&wide, 'o', written.chars());
  // Whatever `wide` holds, even after a text that is no number, must survive the trip through
  // octal. `error` may still hold an earlier failure, so the last read has to set it to 0; &&
  // makes sure that it is looked at after that call.
  FUZZ_CHECK(Sls24pEqual(Sls24FrTextErr(&back, written.chars(), 8, &error), &wide) && error == 0);
}

struct Vector {
  Vector(const ldsbctx& context, size_t count) : buffer(count * sizeof(Sls24) + 64) {
    ldsbvb room;
    ldsbvbinit(&context, &room, buffer.data(), buffer.size());
    ldsbvinit(&context, &header, &room);
  }
  ExactBuffer buffer;
  ldsbv header;
};

void read_numbers(FuzzInput& input) {
  ldsbctx context;
  ldsbinit(&context, nullptr, nullptr, nullptr);
  const ldsbvopt options = {nullptr, input.byte(), input.byte() % 8};
  // The byte is consumed whichever entry is picked, and as a signed one it gives scales from -128
  // to 127.
  const sb4 kScales[] = {LDSB_SCALE_ANY, static_cast<sb1>(input.byte()), INT32_MIN};
  const sb4 scale = input.pick(kScales);
  const sb4 prec = input.byte() % 8;
  std::vector<ExactBuffer> numbers;
  std::vector<ub1*> pointers;
  while (!input.empty()) {
    // The length prefix is taken from what was received, not from what was asked for. A length
    // byte of 26 asks for 2 bytes, which are stored after a 2.
    const std::string bytes(input.bytes(input.byte() % 24));
    // The pointers stay good as `numbers` grows only if moving an ExactBuffer leaves its memory in
    // place.
    pointers.push_back(numbers.emplace_back(static_cast<char>(bytes.size()) + bytes).data());
  }
  const size_t count = pointers.size();
  Vector source(context, count);
  if (ldsbvset_ons(&context, &source.header, scale, prec, 0, count, pointers.data(), nullptr,
                   &options) != LDSB_OK) {
    return;
  }
  Vector sum(context, 1), result(context, count + 1);
  if (ldsbvsum(&context, &source.header, &sum.header, &options) == LDSB_OK) {
    // An odd `prec` flips the lowest bit of the scale, say 2 to 3, so the calls below meet a scale
    // the sum was not made with.
    sum.header.scale ^= prec % 2;
    ldsbvop(&context, static_cast<sb1>(count % 3), &source.header, &sum.header, &result.header,
            &options);
    // The result takes one bit per element, rounded up: 9 elements need 2 bytes.
    ldsbvcompare(&context, count % 6, &sum.header, &source.header,
                 ExactBuffer((count + 7) / 8).data(), &options);
  }
  const ExactBuffer packed(count * 11);
  ldsbvget_pons(&context, &source.header, 0, count, packed.data(), packed.size(), pointers.data(),
                nullptr, &options);
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::FuzzInput input(data, size);
  input.flag() ? tessel::test::read_numbers(input) : tessel::test::read_text(input);
  return 0;
}
