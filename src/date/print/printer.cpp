// DATE to text.
#include "date/print/printer.h"

#include <tesselcore/calendar.h>

#include "base/array_form.h"
#include "date/format/model.h"
#include "date/print/element_writer.h"
#include "date/twin.h"

namespace tessel::date {
namespace {

// The traits of the element decide between word and number. FX leaves nothing in the text. FM is
// refused as an item because filling is expected in the modifier of each element instead.
Error print_item(ElementWriter& writer, Item item, const Moment& moment, const Alphabet& alphabet) {
  if (item.is_literal()) return writer.literal(item.text());
  if (item.code() == LDX_ELEMENT_FX) return kOk;
  if (item.code() == LDX_ELEMENT_FM) return LDX_ERROR_INTERNAL;
  const Element& element = item.element();
  if (element.has(kText)) return writer.word(item.code(), moment, item.modifier());
  // The blank keeps signed years aligned with negative ones: 2007 prints as " 2007", but without
  // the blank for NYYYY. Elements that are not signed ignore plus_sign.
  const NumberField field = {.width = element.width,
                             .is_signed = element.has(kSigned),
                             .plus_sign = item.code() == LDX_ELEMENT_NYYYY ? '\0' : ' ',
                             .grouped = element.has(kGrouped)};
  return writer.number(moment.number(item.code(), alphabet), field, item.modifier());
}

// 0 when the element cannot print the moment.
size_t printed_length(const Alphabet& alphabet, Item element, const Moment& moment,
                      bool in_columns) {
  uint8_t text[512];
  TextOutput output(alphabet, text, OutputForm::kBytes);
  ElementWriter writer(output);
  // The 0 cannot win when longest_printed takes the maximum, so moments that an element cannot
  // print drop out there.
  if (print_item(writer, element, moment, alphabet) != kOk) return 0;
  const size_t bytes = output.close();
  return in_columns ? lxsCntDisp(text, bytes, LX_TEXT_RAW, &alphabet.handle(), &alphabet.glo())
                    : bytes;
}

// The greatest values that the handle's calendar has.
Moment last_moment(const Alphabet& alphabet) {
  const CivilDate last_day = civil_date(kLastDayNumber);
  // Starts as the Gregorian day and is converted in place, with the same variable as source and
  // target.
  ldxdate local = make_date(last_day);
  sb4 era = LX_NO_ERA;
  lxeg2u(&alphabet.handle(), &local, &local, &era, &alphabet.glo());
  const int months = lxetbn[alphabet.handle().calendar]->month_count;
  // The month is the calendar's last one rather than that of the last day, because longest_printed
  // also uses it as the number of months to try.
  return {last_day, {local.year, months, 1}, era, {23, 59, 59}};
}

}  // namespace

size_t longest_printed(const Alphabet& alphabet, Item element, bool in_columns) {
  const bool is_name = element.element().has(kText);
  const bool is_plain = element.element().traits == 0 && element.has(LDX_MODIFIER_FILL) &&
                        !element.has(LDX_MODIFIER_SPELLED | LDX_MODIFIER_ORDINAL);
  // Such a number takes exactly the width of its field, so there is nothing to measure, and 0 says
  // so.
  if (is_plain) return 0;
  const Moment last = last_moment(alphabet);
  size_t longest = printed_length(alphabet, element, last, in_columns);
  // These moments are no dates, but between them they have every other name.
  for (int i = 0; is_name && i < std::max(last.local.month, last.era); ++i) {
    // Successive days go through the weekdays, i + 1 through the months and i through the eras.
    // Year -1 and hour 0 bring BC and AM, where the last moment has AD and PM.
    const Moment other = {civil_date(kLastDayNumber - i), {-1, i + 1, 1}, i, {}};
    longest = std::max(longest, printed_length(alphabet, element, other, in_columns));
  }
  // Moments that could not be printed may have left a failure in the shared status, which a later
  // check would take for its own.
  locale::set_status(alphabet.glo(), LX_STATUS_OK);
  return longest;
}

[[gnu::flatten]] Error print_date(TextOutput& output, const ldxdate& date, const ldxfmt* model) {
  const Alphabet& alphabet = output.alphabet();
  ldxdate local;
  sb4 era;
  // Converted once, before any output, so that all elements describe the same day and a date
  // outside the calendar writes nothing.
  if (!lxeg2u(&alphabet.handle(), &local, &date, &era, &alphabet.glo())) {
    return error_of_status(locale::status(alphabet.glo()));
  }
  const Moment moment = {civil_date_of(date), civil_date_of(local), era, time_of(local)};
  ElementWriter writer(output);
  for (Item item(model); !item.is_end(); item = item.next()) {
    // What earlier items wrote stays in the output, so the caller has to go by the error.
    if (const Error error = print_item(writer, item, moment, alphabet)) return error;
  }
  return kOk;
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

ub4 ldxdts(ldxctx* context, char* text, ub2 size, const ldxdate* date, const ldxfmt* model) {
  // Prints with the model that write_text hands over, which need not be the `model` argument.
  const auto print = [date](TextOutput& output, const ldxfmt* chosen) {
    return print_date(output, *date, chosen);
  };
  return static_cast<ub4>(write_text(*context, model, mutable_byte_span(text, size), print));
}

ub4 ldxdtsint(ldxctx* context, char* text, ub2 size, const ldxdate* date, const ldxfmt* model,
              lxhnd* original, boolean utf16, const ldxhandles*) {
  // Has to come before the call, because ldxdts takes no handle of its own and relies on the
  // context.
  if (utf16) context->handle = original;
  return ldxdts(context, text, size, date, model);
}

ub4 ldxdtsarr(ldxctx* context, char* const* texts, const ub2* sizes, const ldxdate* const* dates,
              ub4 count, const ldxfmt* const* models, ub4* lengths, ub4 flags, ub4* done) {
  // Under LDX_ARRAY_ONE_FORMAT a single model serves all rows; otherwise each row has its own.
  const Column model(models, flags & LDX_ARRAY_ONE_FORMAT);
  run_with_progress(count, done, [&](ub4 i) {
    lengths[i] = ldxdts(context, texts[i], sizes[i], dates[i], model[i]);
  });
  // This is 0 however the rows went; the result of each is in `lengths`.
  return 0;
}
