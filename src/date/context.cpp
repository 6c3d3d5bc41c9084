// Opening, changing and closing a context, and its reference on the language data.
#include "date/context.h"

#include <cstring>
#include <utility>

#include "date/characters/alphabet.h"
#include "date/format/compiler.h"
#include "locale/objects.h"
#include "text/item_text.h"
#include "text/reader.h"

namespace tessel::date {
namespace {

// A null handle counts as unchanged, so refreshing a context without one does nothing.
bool formats_changed(const lxhnd* handle) {
  return handle != nullptr && locale::has_changed_formats(*handle, locale::FormatReader::kDate);
}

// The change is noted as read only after success. A format that fails thus stays marked, and the
// next refresh tries it again.
Error recompile_default_format(ldxctx& context, lxglo& global, IfEmpty if_empty) {
  ub4 size;
  if (const Error error = compile_default_format(context, global, if_empty, size)) return error;
  locale::note_read_formats(*context.handle, locale::FormatReader::kDate);
  return kOk;
}

// Locks, the area, the count of references and who has read the formats are not settings.
bool have_same_settings(const lxhnd& a, const lxhnd& b) {
  // The copy is made by bytes, so that padding compares equal where it was equal in `b`. The parts
  // that are no settings are then overwritten with those of `a` and cannot make a difference.
  lxhnd copy;
  std::memcpy(&copy, &b, sizeof copy);
  copy.flags = (b.flags & ~LX_HANDLE_LOCK_ALL) | (a.flags & LX_HANDLE_LOCK_ALL);
  copy.glo = a.glo;
  copy.references = a.references;
  copy.late_format_reader = a.late_format_reader;
  return std::memcmp(&a, &copy, sizeof copy) == 0;
}

// The handle is replaced before compiling, because compile_default_format() reads it from the
// context. Compiling is skipped where neither handle has a pending format change and their
// settings agree, as the present model then still fits. A null handle leaves the old model in
// place.
Error switch_handle(ldxctx& context, lxhnd* handle) {
  const lxhnd* previous = context.handle;
  context.handle = handle;
  if (handle == nullptr) return kOk;
  const bool is_current =
      previous != nullptr && !formats_changed(previous) && !formats_changed(handle);
  if (is_current && have_same_settings(*previous, *handle)) return kOk;
  const Error error = recompile_default_format(context, *context.global, IfEmpty::kAccept);
  // The next call will take the handle for the context's own, but not its format.
  if (error != kOk) handle->flags |= LX_HANDLE_FORMATS_CHANGED;
  return error;
}

// Only a context that works in its own area gives up its reference here. One that was opened with
// a caller's area keeps its language data.
void drop_own_language_data(ldxctx& context) {
  ldxlxt(&context, context.language_data != nullptr && context.global == &context.own_global);
}

}  // namespace

// On failure the context's pointer stays null, so there is nothing to drop afterwards.
bool take_language_data(ldxctx& context) {
  ub4 warning;
  context.language_data = lxlinit(nullptr, 1, &warning);
  if (context.language_data == nullptr) return false;
  lxinitc(context.global, context.language_data, nullptr, 0);
  return true;
}

void open_context(ldxctx& context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
                  lxlobl* language_data, lxglo* global) {
  // This also clears the default model and the fixed date, so it has to come before the
  // assignments, and whoever wants to keep a model must copy it first.
  std::memset(&context, 0, sizeof context);
  context.handle = handle;
  context.on_error = on_error;
  context.callback_data = callback_data;
  context.global = global != nullptr ? global : &context.own_global;
  context.language_data = language_data;
}

Error compile_default_format(ldxctx& context, lxglo& global, IfEmpty if_empty, ub4& size) {
  // A context that can read no model still computes.
  if (!serves_models(*context.handle)) {
    std::memset(context.default_format, 0, sizeof context.default_format);
    size = 0;
    return kOk;
  }
  // Reading or compiling can fall short without returning an error. The watch catches that before
  // the model is taken over.
  const locale::ShortageWatch watch;
  uint8_t buffer[sizeof context.handle->date_format];
  const ByteSpan format = text::item_text(*context.handle, LX_ITEM_DATE_FORMAT, buffer, global);
  if (format.empty() && if_empty == IfEmpty::kFail) return LDX_ERROR_INTERNAL;
  // A format that fails must not leave half a model, which would have no end.
  ldxfmt model[LDX_DEFAULT_FORMAT_SIZE] = {};
  if (const Error error = compile_model(context, format, Purpose::kParsing, model, size))
    return error;
  if (watch.status() != LX_STATUS_OK) return LDX_ERROR_INTERNAL;
  // Copied only at the end, so that a failure leaves the previous default model intact. The zeros
  // behind the new model are copied too and wipe out what is left of a longer one.
  std::memcpy(context.default_format, model, sizeof model);
  return kOk;
}

Error refresh_default_format(ldxctx& context, lxglo& global) {
  // The status is cleared even when nothing is compiled, so the caller's work does not start with
  // an old failure.
  locale::set_status(global, LX_STATUS_OK);
  if (!formats_changed(context.handle)) return kOk;
  return recompile_default_format(context, global, IfEmpty::kFail);
}

int territory_first_day(ldxctx& context) {
  // This is the answer that remains if language data cannot be had and the callback returns.
  int first_day = kSunday;
  run(context, [&] {
    first_day = first_day_of_week(context.handle, *context.global);
    return kOk;
  });
  return first_day;
}

}  // namespace tessel::date

using namespace tessel::date;

// The context keeps the reference that it takes here until ldxend() or an error drops it, so later
// calls need not take their own. Without a handle nothing is compiled and the size is 0.
ub4 ldxbegin(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data) {
  open_context(*context, handle, on_error, callback_data, nullptr, nullptr);
  ub4 size = 0;
  if (ldxlxi(context) && handle != nullptr) {
    raise_if(context, compile_default_format(*context, *context->global, IfEmpty::kAccept, size));
  }
  return size;
}

// Does the same as ldxbegin() but gives the reference back at once. Each later operation that goes
// through run() then takes one for its own length.
void ldxini(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data) {
  ldxbegin(context, handle, on_error, callback_data);
  drop_own_language_data(*context);
}

void ldxnbeg(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
             lxlobl* language_data, lxglo* global) {
  open_context(*context, handle, on_error, callback_data, language_data, global);
  if (handle == nullptr) return;
  ub4 size;
  // An empty date format is an error here, while ldxbegin() accepts it.
  run(*context,
      [&] { return compile_default_format(*context, *context->global, IfEmpty::kFail, size); });
}

void ldxcbeg(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
             const ldxfmt* default_format, lxlobl* language_data, lxglo* global) {
  ldxfmt cached[LDX_DEFAULT_FORMAT_SIZE];  // it may be this very context's
  std::memcpy(cached, default_format, sizeof cached);
  open_context(*context, handle, on_error, callback_data, language_data, global);
  std::memcpy(context->default_format, cached, sizeof cached);
  // The given model spares a compilation, but it is out of date if the handle's formats have
  // changed since they were last read.
  if (formats_changed(handle)) ldxrdf(context, context->global);
}

void ldxend(ldxctx* context) {
  // The reference has to go first, as clearing the context would lose the pointer to it.
  drop_own_language_data(*context);
  std::memset(context, 0, sizeof *context);
}

void ldxsen(ldxctx* context, lxhnd* handle) {
  run(*context, [&] { return switch_handle(*context, handle); });
}

void ldxrdf(ldxctx* context, lxglo* global) {
  run(*context, [&] { return refresh_default_format(*context, *global); });
}

// Only the low byte of `field` selects. `previous` is written for each known field, so it must
// point to a variable of the matching type.
void ldxmdctx(ldxctx* context, void* value, void* previous, ub4 field) {
  switch (field & 0xFF) {
    case LDX_CONTEXT_HANDLE:
      *static_cast<lxhnd**>(previous) = context->handle;
      // The old handle is stored before this call, which replaces it and may raise an error.
      return ldxsen(context, static_cast<lxhnd*>(value));
    case LDX_CONTEXT_CALLBACK:
      *static_cast<ldxerrcb*>(previous) = context->on_error;
      // The callback is passed as `value` itself, whereas callback data is read through `value`.
      context->on_error = reinterpret_cast<ldxerrcb>(value);
      return;
    case LDX_CONTEXT_CALLBACK_DATA:
      *static_cast<void**>(previous) =
          std::exchange(context->callback_data, *static_cast<void**>(value));
      return;
    default: return ldxerr(context, LDX_ERROR_INTERNAL);
  }
}

// Returns 1 only if this call took the reference, and that result is what ldxlxt() expects as
// `taken`. A context that already had language data gives 0, so an inner call does not drop what
// an outer one uses.
boolean ldxlxi(ldxctx* context) {
  if (context->language_data != nullptr) return 0;
  if (take_language_data(*context)) return 1;
  ldxerr(context, LDX_ERROR_INTERNAL);
  return 0;
}

void ldxlxt(ldxctx* context, boolean taken) {
  // An error raised since ldxlxi() may have dropped the reference already.
  if (!taken || context->language_data == nullptr) return;
  lxlterm(context->global);
  // The null pointer makes a second call harmless and lets the next operation take a new
  // reference.
  context->language_data = nullptr;
}

// The reference is dropped before the callback runs, so it is not lost if the callback never
// returns here.
void ldxerr(ldxctx* context, sb4 error) {
  drop_own_language_data(*context);
  context->on_error(context, error);
}
