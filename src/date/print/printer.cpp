// DATE to text. The elements that count days and weeks read the date as it was given; the others
// read it in the handle's calendar.
#include "date/print/printer.h"

#include <tesselcore/calendar.h>

#include "base/array_form.h"
#include "date/format/model.h"
#include "date/print/element_writer.h"
#include "date/twin.h"

namespace tessel::date {
namespace {

class Printer {
 public:
  Printer(TextOutput& output, const ldxdate& given, const ldxdate& local, sb4 era)
      : alphabet_(output.alphabet()),
        writer_(output),
        given_(civil_date_of(given)),
        local_(local),
        era_(era) {}

  Error print(Item item) {
    if (item.is_literal()) return writer_.literal(item.text());
    if (item.code() == LDX_ELEMENT_FX) return kOk;
    if (item.code() == LDX_ELEMENT_FM) return LDX_ERROR_INTERNAL;
    const Element& element = item.element();
    if (element.has(kText)) return print_text(item.code(), item.modifier());
    const NumberField field = {.width = element.width,
                               .is_signed = element.has(kSigned),
                               .plus_sign = item.code() == LDX_ELEMENT_NYYYY ? '\0' : ' ',
                               .grouped = element.has(kGrouped)};
    return writer_.number(value_of(item.code()), field, item.modifier());
  }

 private:
  int32_t value_of(int code) const {
    switch (code) {
      case LDX_ELEMENT_CC:
      case LDX_ELEMENT_SCC: return century(given_.year);
      case LDX_ELEMENT_I: return iso_year(civil_date_of(local_)) % 10;
      case LDX_ELEMENT_IY: return iso_year(civil_date_of(local_)) % 100;
      case LDX_ELEMENT_IYY: return iso_year(civil_date_of(local_)) % 1000;
      case LDX_ELEMENT_IYYY: return iso_year(civil_date_of(local_));
      case LDX_ELEMENT_Y: return local_.year % 10;
      case LDX_ELEMENT_YY:
      case LDX_ELEMENT_RR: return local_.year % 100;
      case LDX_ELEMENT_YYY: return local_.year % 1000;
      case LDX_ELEMENT_Q: return (local_.month + 2) / 3;
      case LDX_ELEMENT_MM: return local_.month;
      case LDX_ELEMENT_IW: return iso_week(given_);
      case LDX_ELEMENT_WW: return (day_of_year(given_) + 6) / 7;
      case LDX_ELEMENT_W: return (local_.day + 6) / 7;
      case LDX_ELEMENT_D:
        return weekday(day_number(given_), first_day_of_week(&alphabet_.handle(), alphabet_.glo()));
      case LDX_ELEMENT_DD: return local_.day;
      case LDX_ELEMENT_DDD: return day_of_year(given_);
      case LDX_ELEMENT_HH24: return local_.hour;
      case LDX_ELEMENT_HH12: return (local_.hour + 11) % 12 + 1;
      case LDX_ELEMENT_MI: return local_.minute;
      case LDX_ELEMENT_SS: return local_.second;
      case LDX_ELEMENT_SSSSS: return seconds_of_day(time_of(local_));
      case LDX_ELEMENT_J: return day_number(given_);
      default: return local_.year;  // every other number is the whole year
    }
  }

  Error print_text(int code, uint8_t style) {
    const int days_after_sunday = weekday(day_number(given_), kSunday) - 1;
    const ub4 meridian = local_.hour < 12 ? LX_ITEM_AM : LX_ITEM_PM;
    const ub4 ad_or_bc = local_.year >= 0 ? LX_ITEM_AD : LX_ITEM_BC;
    switch (code) {
      case LDX_ELEMENT_YEAR: return writer_.year_in_words(local_.year, false, style);
      case LDX_ELEMENT_SYEAR: return writer_.year_in_words(local_.year, true, style);
      case LDX_ELEMENT_MONTH: return writer_.month(local_.month, NameForm::kFull, style);
      case LDX_ELEMENT_MON: return writer_.month(local_.month, NameForm::kAbbreviated, style);
      case LDX_ELEMENT_RM: return writer_.roman_month(local_.month, style);
      case LDX_ELEMENT_DAY: return writer_.weekday(days_after_sunday, NameForm::kFull, style);
      case LDX_ELEMENT_DY: return writer_.weekday(days_after_sunday, NameForm::kAbbreviated, style);
      case LDX_ELEMENT_AM: return writer_.indicator(meridian, false, style);
      case LDX_ELEMENT_AM_DOTTED: return writer_.indicator(meridian, true, style);
      case LDX_ELEMENT_AD: return writer_.indicator(ad_or_bc, false, style);
      case LDX_ELEMENT_AD_DOTTED: return writer_.indicator(ad_or_bc, true, style);
      case LDX_ELEMENT_E: return writer_.era(era_, NameForm::kAbbreviated);
      case LDX_ELEMENT_EE: return writer_.era(era_, NameForm::kFull);
      default: return LDX_ERROR_INTERNAL;
    }
  }

  const Alphabet& alphabet_;
  ElementWriter writer_;
  CivilDate given_;
  ldxdate local_;
  sb4 era_;
};

}  // namespace

Error print_date(TextOutput& output, const ldxdate& date, const ldxfmt* model) {
  const Alphabet& alphabet = output.alphabet();
  ldxdate local;
  sb4 era;
  if (!lxeg2u(&alphabet.handle(), &local, &date, &era, &alphabet.glo())) {
    return error_of_status(locale::status(alphabet.glo()));
  }
  Printer printer(output, date, local, era);
  for (Item item(model); !item.is_end(); item = item.next()) {
    if (const Error error = printer.print(item)) return error;
  }
  return kOk;
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

ub4 ldxdts(ldxctx* context, char* text, ub2 size, const ldxdate* date, const ldxfmt* model) {
  const auto print = [date](TextOutput& output, const ldxfmt* chosen) {
    return print_date(output, *date, chosen);
  };
  return static_cast<ub4>(write_text(*context, model, mutable_byte_span(text, size), print));
}

ub4 ldxdtsint(ldxctx* context, char* text, ub2 size, const ldxdate* date, const ldxfmt* model,
              lxhnd* original, boolean utf16, const ldxhandles*) {
  if (utf16) context->handle = original;
  return ldxdts(context, text, size, date, model);
}

ub4 ldxdtsarr(ldxctx* context, char* const* texts, const ub2* sizes, const ldxdate* const* dates,
              ub4 count, const ldxfmt* const* models, ub4* lengths, ub4 flags, ub4* done) {
  const Column model(models, flags & LDX_ARRAY_ONE_FORMAT);
  run_with_progress(count, done, [&](ub4 i) {
    lengths[i] = ldxdts(context, texts[i], sizes[i], dates[i], model[i]);
  });
  return 0;
}
