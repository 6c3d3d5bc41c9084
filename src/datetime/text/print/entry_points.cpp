// The forms of LdiDateToString().
#include "datetime/text/model/defaults.h"
#include "datetime/text/print/printer.h"
#include "datetime/text/twin.h"

using namespace tessel;
using namespace tessel::datetime;

// The work runs on `chosen`, which is the handle itself or its UTF-8 twin, while the form of the
// output follows `handle`: a UTF-16 caller gets UTF-16 although its data are read from the twin.
// The value is made ready before the model is chosen, so a value that cannot be converted is
// reported ahead of an unsuitable model. `*length` is written only on success.
ub4 LdiDateToString(lxhnd* handle, lxglo* glo, const LdiDate* value, ub1 precision,
                    const LdiFmt* model, char* text, ub4 size, ub4* length,
                    const LdiTZInter* session, LdiDefFmts* defaults, const ltzfile* zones) {
  return with_byte_handle(*handle, *glo, [&](lxhnd& chosen) -> Status {
    const bool converts = locale::has_16bit_units(*handle);
    const date::Alphabet alphabet(chosen, *glo);
    date::TextOutput output(alphabet, mutable_byte_span(text, size),
                            converts ? date::OutputForm::kUtf16 : date::OutputForm::kBytes);
    Printer printer(output, precision, zones);
    if (const Status status = printer.prepare(*value, session)) return status;
    // The type given here is that of the caller's value, not of its local time. A model that fails
    // by LDI_ERROR_TYPE is reported as LDI_ERROR_INCONSISTENT; other failures pass unchanged.
    if (const Status status = choose_model(*handle, chosen, *glo, value->type, defaults, model)) {
      return status == LDI_ERROR_TYPE ? Status{LDI_ERROR_INCONSISTENT} : status;
    }
    if (const Status status = printer.print(model)) return status;
    // UTF-16 output is held to the size of a text area however large `size` is: with 255, an
    // output size of 253 passes and 254 fails.
    if (converts && output.size() + 2 > kTextAreaSize) return LDI_ERROR_TOO_SMALL;
    *length = static_cast<ub4>(output.close());
    output.terminate();
    return 0;
  });
}

namespace {

// The twin's text is first written to a UTF-8 area of kTextAreaSize bytes and then converted, so
// it must fit there as well as in `text`. `length` may be null, because the byte form is given the
// counter of write_units() instead.
Status print_units(const lxhnd& handle, lxhnd& twin, const LdiDate* value, ub1 precision,
                   const LdiFmt* model, std::span<lxuchar> text, ub4* length,
                   const LdiTZInter* session, LdiDefFmts& defaults, const ltzfile* zones) {
  if (const Status status = prepare_defaults(handle, twin, model, defaults)) return status;
  return write_units(text, length, [&](char* utf8, ub4 room, ub4* bytes) {
    return LdiDateToString(&twin, twin.glo, value, precision, model, utf8, room, bytes, session,
                           &defaults, zones);
  });
}

// The operands that one entry may give for all elements.
struct SharedOperands {
  SharedOperands(const ub1* precisions, const LdiFmt* const* models,
                 const LdiTZInter* const* sessions, ub4 flags)
      : precision(column(precisions, flags, LDI_TEXT_ONE_PRECISION)),
        model(models, flags, LDI_TEXT_ONE_MODEL),
        session(sessions, flags, LDI_TEXT_ONE_SESSION_ZONE) {}

  Column<ub1> precision;
  OptionalColumn<const LdiFmt> model;
  OptionalColumn<const LdiTZInter> session;
};

}  // namespace

// The caller's defaults are not used. The twin lives only for this call, and so do the defaults
// that are prepared for it.
ub4 LdiDateToStringU(const lxhnd* handle, const LdiDate* value, ub1 precision, const LdiFmt* model,
                     lxuchar* text, ub4 size, ub4* length, const LdiTZInter* session,
                     LdiDefFmts* /*defaults*/, const ltzfile* zones) {
  LdiDefFmts defaults;
  return with_units(handle, [&](lxhnd& twin) {
    return print_units(*handle, twin, value, precision, model, {text, size}, length, session,
                       defaults, zones);
  });
}

// Values, texts, sizes and lengths are given for each element, while `flags` decides whether
// precision, model and session are columns or one shared operand. All elements use the same
// `defaults`.
ub4 LdiDateToStringarr(lxhnd* handle, lxglo* glo, ub4 count, const LdiDate* const* values,
                       const ub1* precisions, const LdiFmt* const* models, char* const* texts,
                       const ub4* sizes, ub4* lengths, const LdiTZInter* const* sessions,
                       LdiDefFmts* defaults, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                       ub4 flags, const ltzfile* zones) {
  const SharedOperands shared(precisions, models, sessions, flags);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateToString(handle, glo, values[i], shared.precision[i], shared.model[i], texts[i],
                           sizes[i], &lengths[i], shared.session[i], defaults, zones);
  });
}

ub4 LdiDateToStringUarr(const lxhnd* handle, ub4 count, const LdiDate* const* values,
                        const ub1* precisions, const LdiFmt* const* models, lxuchar* const* texts,
                        const ub4* sizes, ub4* lengths, const LdiTZInter* const* sessions,
                        LdiDefFmts* /*defaults*/, LdiArrStatus* statuses, ub4 statuses_size,
                        ub4* failed, ub4 flags, const ltzfile* zones) {
  // One set of defaults serves all elements, as one twin does: run_array_with_units() makes the
  // twin once, before the first element, and a failure to make it fails the whole call.
  LdiDefFmts defaults;
  const SharedOperands shared(precisions, models, sessions, flags);
  return run_array_with_units(
      handle, {statuses, statuses_size, failed}, count, flags, [&](lxhnd& twin, ub4 i) {
        return print_units(*handle, twin, values[i], shared.precision[i], shared.model[i],
                           {texts[i], sizes[i]}, &lengths[i], shared.session[i], defaults, zones);
      });
}
