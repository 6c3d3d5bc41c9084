// The tour's steps in the modules of numbers, dates and times.
#include <tesselcore/binary_float_text.h>
#include <tesselcore/date_format.h>
#include <tesselcore/datetime_text.h>
#include <tesselcore/timezone_file.h>
#include <tesselcore/vector_decimal.h>

#include <csetjmp>

#include "library/tour.h"

namespace tessel::test {
namespace {

// The client's handle must have a decimal comma: the number is read from 1,5, and the D of the
// model prints one in 2,25. The product is written over its own operands.
bool square_number(Client& client) {
  lnxnum value[LNX_PREFIXED_SIZE];
  lnxcpn("1,5", 3, value, nullptr, 0, 0, 0, 0, nullptr, &client.handle);
  lnxmul(value, 0, value, 0, value, nullptr);
  EXPECT_EQ(client.written(lnxnfn(value, 0, "FM9D99", client.text, &client.handle)), "2,25");
  return true;
}

// A context that did not get its memory serves as an ordinary one.
bool read_double(Client& client) {
  lfpctx context;
  // The outcome is kept and not acted on yet, so the conversion is checked with or without the
  // memory.
  const bool fast = succeeded(lfpfastinit(&context), {-1});
  double value = 0;
  size_t consumed = 0;
  slfps2de(&context, nullptr, &value, &consumed, "2,5", 3, &client.handle, &client.glo);
  lfpfastterm(&context);
  EXPECT_EQ(value, 2.5);
  return fast;
}

bool read_date(Client& client) {
  // Joins what the error callback needs: the place to jump to and the code to leave there. The
  // code is volatile because a local changed between setjmp and longjmp would otherwise have no
  // reliable value after the jump.
  struct Recovery {
    std::jmp_buf place;
    volatile sb4 error = 0;
  } recovery;
  // Captures nothing, so it can serve as a plain function pointer; the recovery comes to it
  // through the context. It does not return to the code that raised the error.
  const auto on_error = [](ldxctx* context, sb4 error) {
    auto* to = static_cast<Recovery*>(context->callback_data);
    to->error = error;
    std::longjmp(to->place, 1);
  };
  ldxctx context;
  // setjmp gives 0 at first and 1 after the callback's jump, so an error skips what is left of
  // this block and goes on at ldxend.
  if (setjmp(recovery.place) == 0) {
    ldxbegin(&context, &client.handle, on_error, &recovery);
    ldxfmt model[32];
    ldxsti(&context, "DD MONTH YYYY", 13, model, sizeof model);
    ldxx_parse_context* names = ldxx_parse_context_init(&context);
    const ldxdate today = {2024, 1, 1};
    ldxdate date;
    ub1 path = 0;
    ldxstd1(&context, names, &date, &today, "17 maj 1814", 11, model, &path);
    ldxx_parse_context_term(&names);
    EXPECT_EQ(date.month, 5);
  }
  ldxend(&context);
  return succeeded(recovery.error, {LDX_ERROR_OUT_OF_MEMORY});
}

bool read_zone_history(Client&) {
  ub4 size = 0;
  if (!succeeded(ldigtzd(&size), {LDI_ERROR_ZONE_DATA})) return false;
  std::string image(size, '\0');
  if (!succeeded(ldirtzd(image.data(), &size), {LDI_ERROR_ZONE_DATA})) return false;
  const auto* zones = reinterpret_cast<const ltzfile*>(image.data());
  char name[] = "Europe/Stockholm";
  ub2 id = 0;
  EXPECT_EQ(ltzID(nullptr, nullptr, zones, name, &id), LTZ_OK);
  ub1* history = nullptr;
  if (!succeeded(ltzGetTransArray(zones, id, &history, &size), {LTZ_TOO_SMALL})) return false;
  // The first byte counts the ten-byte entries after it, so three of them would make 31 bytes. The
  // variable held the image's size until the call above.
  EXPECT_EQ(size, 1 + 10 * history[0]);
  EXPECT_EQ(ltzFreeTransArray(&history), LTZ_OK);
  return true;
}

bool find_summer_time(Client& client) {
  constexpr std::string_view kModel = "DD MONTH YYYY TZR";
  constexpr std::string_view kText = "1 juli 2024 Europe/Stockholm";
  LdiFmt model[64];
  ub4 size = 0;
  EXPECT_EQ(LdiParseForInput(&client.handle, &client.glo, kModel.data(), kModel.size(), model,
                             sizeof model, &size),
            0);
  LdiParseContext* names = nullptr;
  if (!succeeded(LdiParseContextInit(&client.handle, &client.glo, &names), {1891})) return false;
  LdiDate value{};
  ub1 route = 0;
  EXPECT_EQ(
      LdiDateFromString1(&client.handle, &client.glo, names, 0, kText.data(), kText.size(), model,
                         LDI_TIMESTAMP_TZ, nullptr, nullptr, &value, nullptr, client.zones, &route),
      0);
  LdiParseContextTerm(&names);
  // Stockholm is one hour ahead of UTC in winter and two in July, so a 2 shows that the zone's
  // rules were applied to the date.
  EXPECT_EQ(value.zone_hour, 2);
  return true;
}

// The text is in UTF-16, whose data is loaded on the way.
bool read_wide_integer(Client& client) {
  // The call gets a copy, so the client's own handle cannot be changed through this pointer.
  lxhnd handle = client.handle;
  const lxuctx* context = lxuCvtToCtx(&handle, &client.glo);
  if (context == nullptr) return false;
  const lxuchar text[] = {u'-', u'4', u'2', 0};
  EXPECT_EQ(Sls8FrTextu(context, text, 10), -42);
  return true;
}

// The scales differ, and the rescaled operand is too large for the stack.
bool add_vectors(Client&) {
  constexpr size_t kCount = 10000;
  const std::vector<sb8> sevens(kCount, 7'000'000'000);
  ldsbctx context;
  ldsbinit(&context, nullptr, nullptr, nullptr);
  // The vector works on the room beside it, so the two must live equally long.
  struct Column {
    std::vector<ub1> room = std::vector<ub1>(kCount * sizeof(Sls24));
    ldsbv vector;
  } left, right, sum;
  for (Column* column : {&left, &right, &sum}) {
    ldsbvb buffer;
    ldsbvbinit(&context, &buffer, column->room.data(), column->room.size());
    ldsbvinit(&context, &column->vector, &buffer);
  }
  // One step of scale is a factor of 100 here. The right operand, at scale 0, becomes
  // 700'000'000'000 at scale 1, and the left adds 7'000'000'000, which makes 707'000'000'000.
  ldsbvset_ints(&context, &left.vector, 1, LDSB_PREC_64, 0, kCount, sevens.data(), 8, nullptr);
  ldsbvset_ints(&context, &right.vector, 0, LDSB_PREC_64, 0, kCount, sevens.data(), 8, nullptr);
  if (!succeeded(ldsbvop(&context, LDSB_OP_ADD, &left.vector, &right.vector, &sum.vector, nullptr),
                 {LDSB_ERROR_MEMORY})) {
    return false;
  }
  sb8 last = 0;
  ldsbvget_ints(&context, &sum.vector, kCount - 1, 1, &last, sizeof last, nullptr);
  EXPECT_EQ(last, 707'000'000'000);
  return true;
}

}  // namespace

std::vector<Step> value_steps() {
  return {{"number", square_number},
          {"binary_float", read_double},
          {"date", read_date},
          {"timezone", read_zone_history},
          {"datetime", find_summer_time},
          {"wide_int", read_wide_integer},
          {"vector_decimal", add_vectors}};
}

}  // namespace tessel::test
