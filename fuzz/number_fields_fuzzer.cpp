// Packed, zoned and display fields: the readers on any bytes, and the writers into small fields,
// whose content must read back as the value.
#include <tesselcore/number_field.h>

#include "support/fuzz_numbers.h"
#include "support/locale.h"

using namespace tessel::test;

namespace {

template <typename Write, typename Read, typename... Context>
void write_and_read(const ExactBuffer& value, size_t capacity, Write write, Read read,
                    Context... context) {
  const ExactBuffer field(capacity);
  size_t length = capacity;
  int32_t scale = 0;
  const int result = write(value.data(), value.size(), &scale, field.data(), &length, context...);
  FUZZ_CHECK(length <= capacity);
  if (result == LNX_OUT_OF_RANGE) return;
  const std::string back = valid_result([&](lnxnum* out, size_t* out_length) {
    FUZZ_CHECK(read(field.data(), length, scale, out, out_length, context...) == LNX_OK);
  });
  FUZZ_CHECK((back == value.text()) == (result == LNX_OK));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale locales[] = {Locale(".US7ASCII"), Locale(".IBM037")};
  FuzzInput input(data, size);
  const Locale& locale = input.pick(locales);
  const lxhnd* const handle = locale.handle();
  lxglo* const glo = locale.glo();
  const ExactBuffer value(take_number(input));
  const size_t capacity = 1 + input.byte();
  for (auto write : {lnxn2pd, lnxn2pps, lnxn2pgp}) write_and_read(value, capacity, write, lnxpd2n);
  for (auto write : {lnxn2zd, lnxn2zps, lnxn2zgp})
    write_and_read(value, capacity, write, lnxzd2n, handle, glo);

  const int32_t scale = input.flag() ? input.value<int8_t>() : input.value<int32_t>();
  const int check = input.flag();
  const auto sign = static_cast<uint8_t>(input.byte() % 6 * LNX_SIGN_LEADING);
  const ExactBuffer field(input.rest());
  SlosError error{};
  valid_result([&](lnxnum* out, size_t* length) {
    slnxp2n(field.data(), field.size(), out, length, scale, check, &error);
  });
  valid_result([&](lnxnum* out, size_t* length) {
    slnxz2n(glo, handle, field.data(), field.size(), out, length, scale, check, &error);
  });

  const lnxdisp display{field.data(), field.size(), scale, sign};
  const auto read_display = [&](lnxnum* out, size_t* length) {
    lnxdisp2num(&display, out, length, handle, glo);
  };
  lnxdispchk(&display, handle, glo);
  valid_result(read_display);
  if (lnxn2disp(value.data(), value.size(), &display, handle, glo) == LNX_OK &&
      sign <= LNX_SIGN_IN_LAST_DIGIT) {
    FUZZ_CHECK(valid_result(read_display) == valid_result([&](lnxnum* out, size_t* length) {
                 lnxrou(value.data(), value.size(), out, length, scale);
               }));
  }
  return 0;
}
