// What the entry points share: language data for the length of a call, and raising errors.
//
//   ub4 length = 0;
//   run(*context, [&] { return print(*context, date, length); });
//   return length;
#pragma once

#include <tesselcore/date.h>

#include "date/value.h"
#include "locale/loader/shortage.h"

namespace tessel::date {

inline void raise_if(ldxctx* context, Error error) {
  if (error != kOk) ldxerr(context, error);
}

// Takes a reference on the shared language data for a context that has none.
bool take_language_data(ldxctx& context);

// Runs `work`, which returns an Error, with language data, and raises that error once the reference
// taken for it has been dropped. Inline, for handing over the work takes as long as a short one.
template <typename Work>
[[gnu::always_inline]] inline void run(ldxctx& context, Work work) {
  const bool per_call = context.language_data == nullptr;
  if (per_call && !take_language_data(context)) return ldxerr(&context, LDX_ERROR_INTERNAL);
  const locale::ShortageWatch watch;
  Error error = work();
  // Work without the handle's set takes letters for other signs, and does not fail.
  if (error == kOk && watch.status() != LX_STATUS_OK) error = LDX_ERROR_INTERNAL;
  if (per_call) ldxlxt(&context, 1);
  raise_if(&context, error);
}

// The same for work on text, which a context without a handle cannot do.
template <typename Work>
[[gnu::always_inline]] inline void run_with_handle(ldxctx& context, Work work) {
  if (context.handle == nullptr) return ldxerr(&context, LDX_ERROR_INTERNAL);
  run(context, work);
}

// Clears the context and fills it. Without `global` it uses its own area.
void open_context(ldxctx& context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
                  lxlobl* language_data, lxglo* global);

enum class IfEmpty { kAccept, kFail };

// Compiles the handle's date format, in the handle's set, as the context's default model.
Error compile_default_format(ldxctx& context, lxglo& global, IfEmpty if_empty, ub4& size);

// Compiles the default format again if the handle says that it has changed.
Error refresh_default_format(ldxctx& context, lxglo& global);

// Replaces a null `model` by the context's default one.
inline Error choose_model(ldxctx& context, const ldxfmt*& model) {
  if (model != nullptr) return kOk;
  model = context.default_format;
  return refresh_default_format(context, *context.global);
}

// 0 for Sunday to 6 for Saturday; Sunday without a handle.
inline int first_day_of_week(const lxhnd* handle, lxglo& global) {
  const ub4 day = lxhninfo(handle, LX_ITEM_FIRST_DAY_OF_WEEK, &global);
  return day < 7 ? static_cast<int>(day) : kSunday;
}

// The same as an operation of its own: it takes language data, and may raise an error.
int territory_first_day(ldxctx& context);

inline bool has_calendar(const ldxctx& context) {
  return context.handle != nullptr && context.handle->calendar != 0;
}

}  // namespace tessel::date
