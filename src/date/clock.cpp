// The current date, and its replacement by a fixed one.
#include "platform/system/clock.h"
#include "date/context.h"

using namespace tessel;

void sldxgd(ldxctx* context, ldxdate* now, ub4* milliseconds) {
  // Year 0 marks that no date is fixed, which is why ldxfxd() stores a zeroed date for null.
  if (context->fixed_date.year != 0) {
    *now = context->fixed_date;
    *milliseconds = 0;
    return;
  }
  platform::LocalTime time;
  // On failure both outputs stay as they were, and the callback is called directly, without
  // dropping language data as ldxerr() may.
  if (!platform::read_local_time(time)) return context->on_error(context, LDX_ERROR_CLOCK);
  const std::tm& fields = time.fields;
  *now = date::make_date({fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday},
                         {fields.tm_hour, fields.tm_min, fields.tm_sec});
  *milliseconds = time.microseconds / 1000;
}

void ldxfxd(ldxctx* context, const ldxdate* date) {
  context->fixed_date = date != nullptr ? *date : ldxdate{};
}
