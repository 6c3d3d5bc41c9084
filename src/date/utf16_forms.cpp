// The ...u entry points. Each runs the work of its namesake on a copy of the context whose handle
// is a UTF-8 twin, so the caller's context is only read.
#include "date/format/compiler.h"
#include "date/format/describe.h"
#include "date/format/kept_models.h"
#include "date/parse/dependence.h"
#include "date/parse/parser.h"
#include "date/print/printer.h"
#include "date/twin.h"

namespace tessel::date {
namespace {

using Units = std::span<const lxuchar>;

constexpr size_t kLongestShortText = 255;  // bytes of UTF-8

// Gives `copy` a twin of its handle, in `storage`. The twin's own date format is never used: in
// UTF-8 the handle's may be too long for it.
Error switch_to_twin(ldxctx& copy, lxhnd& storage) {
  if (!text::copy_as_utf8(*copy.handle, storage, *copy.global, text::TwinUse::kTexts)) {
    return LDX_ERROR_CONVERSION;
  }
  locale::forget_changed_formats(storage);
  // The handle changes last, so a failed copy leaves `copy` on the caller's handle. From here on
  // `copy` must not outlive `storage`.
  copy.handle = &storage;
  return kOk;
}

// Compiles the date format of `handle` as the default model of `copy`, which has its twin.
Error compile_format_of(const lxhnd& handle, ldxctx& copy) {
  return compile_once<sizeof handle.date_format>(
      locale::KeptKind::kDateModel, handle, *copy.handle, *copy.global, copy.default_format,
      [&](const lxhnd& own, lxhnd& twin) -> Error {
        text::SettingText buffer;
        const ByteSpan format =
            text::setting_for_twin(own, twin, LX_ITEM_DATE_FORMAT, buffer, *copy.global);
        if (format.empty()) return LDX_ERROR_INTERNAL;
        // The compiler works through a context, so a second copy carries the twin that
        // compile_once passes in. The model still goes into `copy.default_format`, and its size is
        // not needed.
        ldxctx compiling = copy;
        compiling.handle = &twin;
        ub4 size;
        return compile_model(compiling, format, Purpose::kParsing, copy.default_format, size);
      });
}

enum class Default { kUnused, kNeeded };

Default default_for(const ldxfmt* model) {
  return model == nullptr ? Default::kNeeded : Default::kUnused;
}

// Calls `work(copy)`. Errors are raised through the copy.
template <typename Work>
void run_on_twin(const ldxctx& context, Default default_model, Work work) {
  // `copy` and `twin` last for this call alone, so `work` must not keep a pointer to either.
  ldxctx copy = context;
  lxhnd twin;
  run_with_handle(copy, [&]() -> Error {
    Error error = switch_to_twin(copy, twin);
    if (error == kOk && default_model == Default::kNeeded) {
      // This needs the twin in place, since it reads copy.handle. It is skipped when the caller
      // brings a model, so a default format that does not compile cannot fail such a call.
      error = compile_format_of(*context.handle, copy);
    }
    return error != kOk ? error : work(copy);
  });
}

// Calls `work(copy, text)` with the text as at most `kLimit` bytes of UTF-8.
template <size_t kLimit, typename Work>
void run_on_input(const ldxctx& context, Default default_model, Units units, Work work) {
  run_on_twin(context, default_model, [&](ldxctx& copy) -> Error {
    text::Utf8Text<kLimit> input;
    // `input` ends with this call, so `work` must be done with the text when it returns.
    return input.assign(units) ? work(copy, input.bytes()) : Error{LDX_ERROR_CONVERSION};
  });
}

// Calls `write(output, model)` and returns the units written.
template <typename Write>
size_t run_for_output(const ldxctx& context, const ldxfmt* model, std::span<lxuchar> buffer,
                      Write write) {
  size_t units = 0;
  run_on_twin(context, default_for(model), [&](ldxctx& copy) -> Error {
    // A null model is replaced here by the default one that run_on_twin has compiled, so `write`
    // gets the chosen model and not the caller's null.
    if (const Error error = choose_model(copy, model)) return error;
    const Alphabet alphabet(*copy.handle, *copy.global);
    TextOutput output(alphabet, mutable_byte_span(buffer.data(), buffer.size_bytes()),
                      OutputForm::kMachineUnits);
    const Error error = write(output, model);
    units = output.size() / sizeof(lxuchar);
    // An overflow outranks the writer's own result, so a text that does not fit is an error and is
    // not passed off as a shorter one. The count is in units: 24 bytes of output give 12.
    return output.overflowed() ? Error{LDX_ERROR_CONVERSION} : error;
  });
  return units;
}

ub4 compile_units(const ldxctx& context, Units text, Purpose purpose, MutableByteSpan model) {
  ub4 size = 0;
  // The limit is in bytes of UTF-8 while `text` counts units: 128 Cyrillic letters take 256 bytes
  // and fail with LDX_ERROR_CONVERSION. No default model is needed, as the text is itself the
  // model.
  run_on_input<kLongestShortText>(context, Default::kUnused, text,
                                  [&](ldxctx& copy, ByteSpan input) {
                                    return compile_model(copy, input, purpose, model, size);
                                  });
  return size;
}

template <size_t kLimit>
ub4 parse_units(const ldxctx& context, Units text, const ldxfmt* model, const ldxdate& reference,
                ldxdate& date) {
  ub4 defaulted = 0;
  run_on_input<kLimit>(context, default_for(model), text, [&](ldxctx& copy, ByteSpan input) {
    return parse_date(copy, input, model, reference, date, defaulted);
  });
  return defaulted;
}

}  // namespace
}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

// The default format is for the byte forms: those in this file compile their own.
ub4 ldxbeginu(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data) {
  open_context(*context, handle, on_error, callback_data, nullptr, nullptr);
  ldxlxi(context);
  ub4 size = 0;
  run_with_handle(*context, [&] {
    return compile_default_format(*context, *context->global, IfEmpty::kFail, size);
  });
  return size;
}

void ldxnbegu(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
              lxlobl* language_data, lxglo* global) {
  ldxnbeg(context, handle, on_error, callback_data, language_data, global);
  // ldxerr reports through the context, so ldxnbeg has to fill it first.
  if (handle == nullptr) ldxerr(context, LDX_ERROR_INTERNAL);
}

void ldxcbegu(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
              const ldxfmt* default_format, lxlobl* language_data, lxglo* global) {
  ldxcbeg(context, handle, on_error, callback_data, default_format, language_data, global);
  if (handle == nullptr) ldxerr(context, LDX_ERROR_INTERNAL);
}

ub4 ldxstiu(ldxctx* context, const lxuchar* text, ub1 length, ldxfmt* model, ub1 size) {
  return compile_units(*context, {text, length}, Purpose::kParsing, {model, size});
}

ub4 ldxstou(ldxctx* context, const lxuchar* text, ub1 length, ldxfmt* model, ub1 size) {
  return compile_units(*context, {text, length}, Purpose::kPrinting, {model, size});
}

ub4 ldxmcszu(ldxctx* context, const ldxfmt* model, ub4 measure) {
  ub4 size = 0;
  run_on_twin(*context, default_for(model), [&](ldxctx& copy) {
    if (const Error error = choose_model(copy, model)) return error;
    size = longest_text(Alphabet(*copy.handle, *copy.global), model, measure);
    return kOk;
  });
  return size;
}

size_t ldxifsu(ldxctx* context, const ldxfmt* model, lxuchar* text, size_t size) {
  const size_t units = run_for_output(*context, model, {text, size}, write_model_text);
  // Two zero units follow the text when more than two are free: 17 units in a buffer of 20 are
  // terminated, 18 are not.
  if (size - units > 2) std::fill_n(text + units, 2, 0);
  return units;
}

size_t ldxinvu(ldxctx* context, lxuchar* text, size_t size, const ldxfmt* model) {
  return run_for_output(*context, model, {text, size},
                        [](TextOutput& output, const ldxfmt* chosen) {
                          write_zero_picture(output, chosen);
                          return kOk;
                        });
}

ub4 ldxdtsu(ldxctx* context, lxuchar* text, ub2 size, const ldxdate* date, const ldxfmt* model) {
  const auto print = [date](TextOutput& output, const ldxfmt* chosen) {
    return print_date(output, *date, chosen);
  };
  // `size` is at most 65535, so the cast does not cut the count of a text that fits.
  return static_cast<ub4>(run_for_output(*context, model, {text, size}, print));
}

void ldxstdu(ldxctx* context, ldxdate* date, const ldxdate* reference, const lxuchar* text,
             size_t length, const ldxfmt* model) {
  // The value that parse_units returns is dropped here. ldxsdcu returns it, but takes at most 255
  // bytes of UTF-8 against 510 here.
  parse_units<kLongestConvertedText>(*context, {text, length}, model, *reference, *date);
}

ub4 ldxsdcu(ldxctx* context, ldxdate* date, const ldxdate* reference, const lxuchar* text,
            size_t length, const ldxfmt* model) {
  return parse_units<kLongestShortText>(*context, {text, length}, model, *reference, *date);
}

ub4 ldxcdcu(ldxctx* context, const lxuchar* text, sb4 length, const ldxfmt* model, ub4 ignored) {
  // A negative length counts as 0, and a null text gives an empty span whatever its length says.
  const Units units(text, text != nullptr ? std::max(length, 0) : 0);
  // True is the cautious answer, and it stands when the work fails before find_dependence is
  // reached.
  bool depends = true;
  run_on_input<kLongestShortText>(
      *context, default_for(model), units, [&](ldxctx& copy, ByteSpan input) {
        // Null and empty texts both arrive as empty input. The optional keeps them apart: null
        // becomes nullopt, empty stays a text of no bytes.
        return find_dependence(copy, text != nullptr ? std::optional(input) : std::nullopt, model,
                               ignored, depends);
      });
  return depends;
}

ub4 ldxsddu(ldxctx* context, const lxuchar* text, sb4 length, const ldxfmt* model) {
  return ldxcdcu(context, text, length, model, 0);
}
