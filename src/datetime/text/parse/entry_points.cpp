// The forms of LdiDateFromString(), and the context that makes it fast.
#include "base/owned_memory.h"
#include "date/characters/input.h"
#include "datetime/text/model/defaults.h"
#include "datetime/text/model/token.h"
#include "datetime/text/parse/parser.h"
#include "datetime/text/twin.h"

using namespace tessel;
using namespace tessel::datetime;

// State kept between calls of LdiDateFromString1(). A call that passes the length check raises
// exactly one of the three counters, the one that matches the route it reports.
struct LdiParseContext {
  // Not owned. Its calendar is read at each call that has names, so the handle must outlive the
  // context.
  const lxhnd* handle;
  std::optional<date::NameCache> names;  // empty for a handle that the fast parser does not serve
  ub4 general_count = 0;
  ub4 fast_count = 0;
  ub4 handed_over_count = 0;
};

namespace {

// Clears the caller's value. Returns the reference, which is kept in `copy` if it is that value.
const LdiDate* clear_value(LdiDate* value, const LdiDate* reference, LdiDate& copy) {
  // Value and reference may be the same object, and the memset below would wipe the reference
  // before its year and month are read. `copy` belongs to the caller because the returned pointer
  // may lead into it. A null reference comes back as null.
  if (reference == value) reference = &(copy = *reference);
  std::memset(value, 0, sizeof *value);
  return reference;
}

Status parse_units(const lxhnd& handle, lxhnd& twin, ub1 refuse_ambiguous,
                   std::span<const lxuchar> text, const LdiFmt* model, ub1 type,
                   const LdiTZInter* session, const LdiDate* reference, LdiDate* value,
                   LdiDefFmts& defaults, const ltzfile* zones) {
  // The defaults are prepared from the caller's handle before the twin takes over, and the byte
  // form below then gets them beside the twin.
  if (const Status status = prepare_defaults(handle, twin, model, defaults)) return status;
  return read_units(text, [&](const char* utf8, ub4 bytes) {
    return LdiDateFromString(&twin, twin.glo, refuse_ambiguous, utf8, bytes, model, type, session,
                             reference, value, &defaults, zones);
  });
}

// The operands that one entry may give for all elements.
struct SharedOperands {
  SharedOperands(const ub1* checks, const LdiFmt* const* models, const ub1* types,
                 const LdiTZInter* const* sessions, const LdiDate* const* references, ub4 flags)
      : check(column(checks, flags, LDI_TEXT_ONE_CHECK)),
        model(models, flags, LDI_TEXT_ONE_MODEL),
        type(column(types, flags, LDI_TEXT_ONE_TYPE)),
        session(sessions, flags, LDI_TEXT_ONE_SESSION_ZONE),
        reference(references, flags, LDI_TEXT_ONE_REFERENCE) {}

  Column<ub1> check;
  OptionalColumn<const LdiFmt> model;
  Column<ub1> type;
  OptionalColumn<const LdiTZInter> session;
  OptionalColumn<const LdiDate> reference;
};

}  // namespace

ub4 LdiDateFromString(lxhnd* handle, lxglo* glo, ub1 refuse_ambiguous, const char* text, ub4 length,
                      const LdiFmt* model, ub1 type, const LdiTZInter* session,
                      const LdiDate* reference, LdiDate* value, LdiDefFmts* defaults,
                      const ltzfile* zones) {
  // Tested before the value is cleared, so a text that is too long leaves the caller's value as it
  // was. Later failures leave it cleared or partly filled.
  if (is_too_long(*handle, byte_span(text, length))) return LDI_ERROR_TOO_SMALL;
  LdiDate copy;
  reference = clear_value(value, reference, copy);
  const ParseRequest request = {*glo, type, refuse_ambiguous != 0, session, reference, zones};
  // The text may be read under another handle than the caller's, so choose_model() is given both.
  // It runs first because parse_text() needs the model that it settles on.
  return with_byte_text(*handle, *glo, byte_span(text, length), [&](lxhnd& chosen, ByteSpan bytes) {
    const Status status = choose_model(*handle, chosen, *glo, type, defaults, model);
    return status != 0 ? status : parse_text(chosen, request, bytes, model, nullptr, *value);
  });
}

ub4 LdiDateFromStringU(const lxhnd* handle, ub1 refuse_ambiguous, const lxuchar* text, ub4 length,
                       const LdiFmt* model, ub1 type, const LdiTZInter* session,
                       const LdiDate* reference, LdiDate* value, LdiDefFmts* /*defaults*/,
                       const ltzfile* zones) {
  // Stands in for the caller's defaults, which this form ignores. It is declared outside the
  // callback so that it lives until the parse is over.
  LdiDefFmts defaults;
  return with_units(handle, [&](lxhnd& twin) {
    return parse_units(*handle, twin, refuse_ambiguous, {text, length}, model, type, session,
                       reference, value, defaults, zones);
  });
}

ub4 LdiDateFromStringarr(lxhnd* handle, lxglo* glo, const ub1* refuse_ambiguous,
                         const char* const* texts, const ub4* lengths, ub4 count,
                         const LdiFmt* const* models, const ub1* types,
                         const LdiTZInter* const* sessions, const LdiDate* const* references,
                         LdiDate* const* values, LdiArrStatus* statuses, LdiDefFmts* defaults,
                         ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones) {
  const SharedOperands shared(refuse_ambiguous, models, types, sessions, references, flags);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateFromString(handle, glo, shared.check[i], texts[i], lengths[i], shared.model[i],
                             shared.type[i], shared.session[i], shared.reference[i], values[i],
                             defaults, zones);
  });
}

ub4 LdiDateFromStringUarr(const lxhnd* handle, const ub1* refuse_ambiguous,
                          const lxuchar* const* texts, const ub4* lengths, ub4 count,
                          const LdiFmt* const* models, const ub1* types,
                          const LdiTZInter* const* sessions, const LdiDate* const* references,
                          LdiDate* const* values, LdiArrStatus* statuses, LdiDefFmts* /*defaults*/,
                          ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones) {
  // One object for the whole array: each element passes it to prepare_defaults() again, along with
  // its own model.
  LdiDefFmts defaults;
  const SharedOperands shared(refuse_ambiguous, models, types, sessions, references, flags);
  return run_array_with_units(
      handle, {statuses, statuses_size, failed}, count, flags, [&](lxhnd& twin, ub4 i) {
        return parse_units(*handle, twin, shared.check[i], {texts[i], lengths[i]}, shared.model[i],
                           shared.type[i], shared.session[i], shared.reference[i], values[i],
                           defaults, zones);
      });
}

// Tries the fast parser and falls back on the general one. Without usable names, or outside the
// Gregorian calendar, the whole call goes to LdiDateFromString(). Otherwise parse_plain_text()
// either settles the matter, with a value or an error, or answers kNotPlain, and parse_text() then
// reads the same bytes.
ub4 LdiDateFromString1(lxhnd* handle, lxglo* glo, LdiParseContext* context, ub1 refuse_ambiguous,
                       const char* text, ub4 length, const LdiFmt* model, ub1 type,
                       const LdiTZInter* session, const LdiDate* reference, LdiDate* value,
                       LdiDefFmts* defaults, const ltzfile* zones, ub1* route) {
  // Such a call raises no counter and leaves `route` unwritten.
  if (is_too_long(*handle, byte_span(text, length))) return LDI_ERROR_TOO_SMALL;
  const date::NameCache* names = date::NameCache::for_handle(context->names, *handle);
  if (names == nullptr || context->handle->calendar != LX_CALENDAR_GREGORIAN) {
    ++context->general_count;
    *route = LDI_ROUTE_GENERAL;
    return LdiDateFromString(handle, glo, refuse_ambiguous, text, length, model, type, session,
                             reference, value, defaults, zones);
  }
  LdiDate copy;
  reference = clear_value(value, reference, copy);
  const ParseRequest request = {*glo, type, refuse_ambiguous != 0, session, reference, zones};
  ByteSpan bytes;
  // Both parsers below use the model chosen here. If the choice fails, no parser runs, and the
  // error is returned and counted under the fast route.
  Status status = choose_model(*handle, *handle, *glo, type, defaults, model);
  if (status == 0) {
    // `bytes` is declared outside this block because the general parser continues with the trimmed
    // text. If nothing but blanks was given, the fast parser answers kNotPlain to the empty rest
    // and leaves the verdict to the general one.
    bytes = date::without_outer_blanks(byte_span(text, length), {*handle, *glo}, Token(model));
    status = parse_plain_text(*handle, request, bytes, model, *names, *value);
  }
  // An error from the fast parser is final as well. Only kNotPlain asks for a second reading.
  if (status != kNotPlain) {
    ++context->fast_count;
    *route = LDI_ROUTE_FAST;
    return status;
  }
  ++context->handed_over_count;
  *route = LDI_ROUTE_HANDED_OVER;
  // The value is still cleared here, as Fields::build() demands, because parse_plain_text()
  // answers kNotPlain only before it builds anything.
  return parse_text(*handle, request, bytes, model, names, *value);
}

ub4 LdiParseContextInit(const lxhnd* handle, lxglo* glo, LdiParseContext** context) {
  Owned<LdiParseContext> made = make_owned<LdiParseContext>(handle);
  // Lack of memory and a failed name cache give the same error. In both cases `*context` is not
  // written, and `made` frees what was allocated.
  if (!made || !date::NameCache::make(*handle, *glo, made->names)) return LDI_ERROR_INCONSISTENT;
  *context = made.release();
  return 0;
}

ub4 LdiParseContextTerm(LdiParseContext** context) {
  // The caller's pointer becomes null before the context is destroyed, so a second call passes on
  // only null.
  destroy(std::exchange(*context, nullptr));
  return 0;
}

void LdiDFSGetStat(const LdiParseContext* context, ub4 counts[3]) {
  // The order is fixed for callers: general, fast, handed over. Their sum is the number of calls
  // since the last reset that passed the length check.
  counts[0] = context->general_count;
  counts[1] = context->fast_count;
  counts[2] = context->handed_over_count;
}

void LdiDFSResetStat(LdiParseContext* context) {
  // Only the counters restart; the cached names stay in use.
  context->general_count = context->fast_count = context->handed_over_count = 0;
}
