// DATE to text.
#include "date/print/printer.h"

#include <tesselcore/calendar.h>

#include "base/array_form.h"
#include "date/format/model.h"
#include "date/print/element_writer.h"
#include "date/twin.h"

namespace tessel::date {
namespace {

Error print_item(ElementWriter& writer, Item item, const Moment& moment, const Alphabet& alphabet) {
  if (item.is_literal()) return writer.literal(item.text());
  if (item.code() == LDX_ELEMENT_FX) return kOk;
  if (item.code() == LDX_ELEMENT_FM) return LDX_ERROR_INTERNAL;
  const Element& element = item.element();
  if (element.has(kText)) return writer.word(item.code(), moment, item.modifier());
  const NumberField field = {.width = element.width,
                             .is_signed = element.has(kSigned),
                             .plus_sign = item.code() == LDX_ELEMENT_NYYYY ? '\0' : ' ',
                             .grouped = element.has(kGrouped)};
  return writer.number(moment.number(item.code(), alphabet), field, item.modifier());
}

}  // namespace

[[gnu::flatten]] Error print_date(TextOutput& output, const ldxdate& date, const ldxfmt* model) {
  const Alphabet& alphabet = output.alphabet();
  ldxdate local;
  sb4 era;
  if (!lxeg2u(&alphabet.handle(), &local, &date, &era, &alphabet.glo())) {
    return error_of_status(locale::status(alphabet.glo()));
  }
  const Moment moment = {civil_date_of(date), civil_date_of(local), era, time_of(local)};
  ElementWriter writer(output);
  for (Item item(model); !item.is_end(); item = item.next()) {
    if (const Error error = print_item(writer, item, moment, alphabet)) return error;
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
