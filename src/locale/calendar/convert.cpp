// Conversion by the handle's calendar, and the frame that the converters share.
#include <csetjmp>

#include "locale/calendar/calendar.h"

namespace tessel::calendar {

// Success leaves the status as it was, so an entry point that wants LX_STATUS_OK sets it
// beforehand, as convert_by_handle does.
boolean convert(Conversion from_gregorian, Conversion to_gregorian, const lxhnd& handle,
                ldxdate& out, const ldxdate& in, ub4 direction, sb4* era, lxglo& glo) {
  const lxecdesc* calendar = descriptor_of(handle);
  if (calendar == nullptr) return locale::fail(glo, LX_STATUS_UNKNOWN_CALENDAR);
  if (calendar->convert == nullptr) return locale::fail(glo, LX_STATUS_CALENDAR_IS_GREGORIAN);
  if (direction > LX_CALENDAR_TO_GREGORIAN) {
    return locale::fail(glo, LX_STATUS_BAD_CALENDAR_DIRECTION);
  }
  const bool back = direction == LX_CALENDAR_TO_GREGORIAN;
  // The work is done on a copy, so `in` and `out` may be the same object and a failure leaves
  // `out` alone.
  ldxdate date = in;
  date.unused = 0;
  // The era is input only on the way back to Gregorian. In the other direction it starts as
  // LX_NO_ERA, which into_era relies on to see that no era was found.
  sb4 found_era = back && era != nullptr ? *era : LX_NO_ERA;
  const Status status = (back ? to_gregorian : from_gregorian)(*calendar, date, found_era, glo);
  if (status != LX_STATUS_OK) return locale::fail(glo, status);
  out = date;
  if (era != nullptr) *era = back ? LX_NO_ERA : found_era;
  return 1;
}

namespace {

boolean convert_by_handle(const lxhnd& handle, ldxdate& out, const ldxdate& in, ub4 direction,
                          sb4* era, lxglo& glo) {
  locale::set_status(glo, LX_STATUS_OK);
  // Gregorian dates are copied here because convert() would reject that calendar.
  if (handle.calendar == LX_CALENDAR_GREGORIAN) {
    out = in;
    if (era != nullptr) *era = LX_NO_ERA;
    return 1;
  }
  const lxecdesc* calendar = descriptor_of(handle);
  if (calendar == nullptr) return locale::fail(glo, LX_STATUS_UNKNOWN_CALENDAR);
  return calendar->convert(&handle, &out, &in, direction, era, &glo);
}

}  // namespace
}  // namespace tessel::calendar

using tessel::calendar::convert_by_handle;

boolean lxeg2u(const lxhnd* handle, ldxdate* out, const ldxdate* in, sb4* era, lxglo* glo) {
  // The input is saved first, since `out` may be the same object and is cleared next. A failed
  // conversion thus leaves a zeroed date.
  const ldxdate date = *in;
  *out = {};
  return convert_by_handle(*handle, *out, date, LX_CALENDAR_FROM_GREGORIAN, era, *glo);
}

boolean lxeu2g(const lxhnd* handle, ldxdate* out, const ldxdate* in, sb4* era, lxglo* glo) {
  return convert_by_handle(*handle, *out, *in, LX_CALENDAR_TO_GREGORIAN, era, *glo);
}

// Never returns: control goes back to the setjmp whose buffer callback_data points to. That
// function must still be running, and no object with a non-trivial destructor may lie between, as
// the jump would skip it.
void lxecerr(ldxctx* context, sb4 error) {
  std::longjmp(*static_cast<std::jmp_buf*>(context->callback_data), error);
}
