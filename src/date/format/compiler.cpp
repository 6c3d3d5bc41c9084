/*
 * Compiles the text of a date format into a model, element by element. Both entry points go
 * through compile(), which supplies language data and raises errors, while compile_model() only
 * returns them and also serves callers that have their own handling. The scanner writes the model
 * as it goes, and the loop sees just the codes. For parsing these are gathered in a set, which is
 * held against the table of conflicts once the whole text is read.
 */
#include "date/format/compiler.h"

#include "date/context.h"
#include "date/format/element_set.h"
#include "date/format/scanner.h"

namespace tessel::date {
namespace {

// The error applies as soon as two elements of the set occur in one model.
struct Conflict {
  Error error;
  ElementSet at_most_one_of;
};

constexpr ElementSet kMeridians = {LDX_ELEMENT_AM, LDX_ELEMENT_AM_DOTTED};
constexpr ElementSet kAdOrBc = {LDX_ELEMENT_AD, LDX_ELEMENT_AD_DOTTED};
constexpr ElementSet kSignedYears =
    ElementSet{LDX_ELEMENT_SYYYY, LDX_ELEMENT_SY_YYY, LDX_ELEMENT_NYYYY};

// The first row that matches gives the error, so the order counts. SYYYY with YYYY and AD breaks
// two rows and is reported as LDX_ERROR_TWO_YEARS.
constexpr Conflict kConflicts[] = {
    {LDX_ERROR_DAY_OF_YEAR_WITH_DAY_NUMBER, {LDX_ELEMENT_DDD, LDX_ELEMENT_J}},
    {LDX_ERROR_TWO_YEARS, kSignedYears | ElementSet{LDX_ELEMENT_Y, LDX_ELEMENT_YY, LDX_ELEMENT_YYY,
                                                    LDX_ELEMENT_YYYY, LDX_ELEMENT_Y_YYY}},
    {LDX_ERROR_TWO_HOURS, {LDX_ELEMENT_HH12, LDX_ELEMENT_HH24}},
    {LDX_ERROR_TWO_MERIDIANS, kMeridians},
    {LDX_ERROR_TWO_AD_BC, kAdOrBc},
    {LDX_ERROR_TWO_MONTHS, {LDX_ELEMENT_MONTH, LDX_ELEMENT_MON, LDX_ELEMENT_MM, LDX_ELEMENT_RM}},
    {LDX_ERROR_TWO_WEEKDAYS, {LDX_ELEMENT_DAY, LDX_ELEMENT_DY, LDX_ELEMENT_D}},
    {LDX_ERROR_MERIDIAN_WITH_HH24, kMeridians | ElementSet{LDX_ELEMENT_HH24}},
    {LDX_ERROR_SIGNED_YEAR_WITH_AD_BC, kSignedYears | kAdOrBc},
};

Error admit_for_parsing(ub4 code, ElementSet& seen) {
  // Literals and FX may occur any number of times, so they are not recorded.
  if (code == LDX_ELEMENT_LITERAL || code == LDX_ELEMENT_FX) return kOk;
  if (seen.contains(code)) return LDX_ERROR_ELEMENT_REPEATED;
  seen.add(static_cast<int>(code));
  return kElements[code].has(kOutputOnly) ? Error{LDX_ERROR_NOT_FOR_INPUT} : kOk;
}

Error find_conflict(ElementSet seen) {
  for (const Conflict& conflict : kConflicts) {
    if (seen.count_among(conflict.at_most_one_of) > 1) return conflict.error;
  }
  return kOk;
}

// Without a handle this raises an error and gives 0.
ub4 compile(ldxctx& context, ByteSpan text, Purpose purpose, MutableByteSpan model) {
  ub4 size = 0;
  run_with_handle(context, [&] { return compile_model(context, text, purpose, model, size); });
  return size;
}

}  // namespace

Error compile_model(ldxctx& context, ByteSpan text, Purpose purpose, MutableByteSpan model,
                    ub4& size) {
  const bool for_parsing = purpose == Purpose::kParsing;
  const size_t nul_width = locale::terminator_width(*context.handle);
  // A text that begins with the set's terminator cannot be parsed by. With a width of 2, bytes 0
  // and 1 must both be 0. An empty text passes.
  if (for_parsing && text.size() >= nul_width && text[0] == 0 && text[nul_width - 1] == 0) {
    return LDX_ERROR_NOT_FOR_INPUT;
  }
  ldxexpansion expansion;
  expansion.active = 0;
  ModelScanner scanner(context, text, model, expansion);
  if (const Error error = scanner.refuse_unquoted_multibyte()) return error;

  // Fill mode is kept in the context, so what an earlier model left there would otherwise carry
  // over into this one.
  context.fill_state = LDX_MODIFIER_FILL;
  ElementSet seen;
  // The first value only has to differ from LDX_ELEMENT_END to let the loop begin.
  for (ub4 code = LDX_ELEMENT_LITERAL; code != LDX_ELEMENT_END;) {
    if (const Error error = scanner.next(code)) return error;
    if (const Error error = for_parsing ? admit_for_parsing(code, seen) : kOk) return error;
  }
  size = static_cast<ub4>(scanner.written());
  // When compiling for printing the set is still empty, so no conflict is found.
  return find_conflict(seen);
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

// Both lengths are single bytes, so neither text nor model can exceed 255 bytes.
ub4 ldxsti(ldxctx* context, const char* text, ub1 length, ldxfmt* model, ub1 size) {
  return compile(*context, byte_span(text, length), Purpose::kParsing, {model, size});
}

ub4 ldxsto(ldxctx* context, const char* text, ub1 length, ldxfmt* model, ub1 size) {
  return compile(*context, byte_span(text, length), Purpose::kPrinting, {model, size});
}
