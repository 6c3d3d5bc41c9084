/*
 * Reads a text into a DATE by walking the format model and the text side by side, collecting
 * values in Fields, then resolving them into one date. parse_date() tries the shortcut for plain
 * numbers, then a Parser with a strict pass and, if that fails, a lenient one. ldxsdc(), ldxstd()
 * and ldxstdarr() go that way; ldxstdnew() makes the single pass that its mode asks for and can
 * use cached names. The state of FX lives in the context, so it is cleared before each reading.
 */
#include "date/parse/parser.h"

#include "base/array_form.h"
#include "date/twin.h"

namespace tessel::date {
namespace {

// Whether the items from `item` on are at most a time of day, in descending order.
bool is_time_part(Item item) {
  // HH24:MI:SS gives 1, 2, 3 and passes, while MI:HH24 gives 2, 1 and fails. HH24:SS:MI passes
  // too, as 3 and 2 are both compared with the 1 of the hours.
  int finest_seen = 0;
  for (; !item.is_end(); item = item.next()) {
    int fineness;
    switch (item.code()) {
      case LDX_ELEMENT_LITERAL:
      case LDX_ELEMENT_AM:
      case LDX_ELEMENT_AM_DOTTED:
      case LDX_ELEMENT_FM:
      case LDX_ELEMENT_FX: continue;
      case LDX_ELEMENT_HH12:
      case LDX_ELEMENT_HH24:
      case LDX_ELEMENT_SSSSS: fineness = 1; break;
      case LDX_ELEMENT_MI: fineness = 2; break;
      case LDX_ELEMENT_SS: fineness = 3; break;
      default: return false;
    }
    // Only the first of them limits what may follow.
    if (fineness <= finest_seen) return false;
    if (finest_seen == 0) finest_seen = fineness;
  }
  return true;
}

}  // namespace

[[gnu::flatten]] Error Parser::read_items(TextInput& input, Fields& fields, ub4 mode) {
  const bool lenient = (mode & LDX_PARSE_LENIENT) != 0;
  if (lenient) mode = (mode & ~LDX_PARSE_SHORT_YEAR) | LDX_PARSE_SEPARATED;
  context_.format_exact = 0;
  ItemReader reader(input, cache_, mode, context_.format_exact);
  if (prefers_abbreviations(alphabet_.handle())) reader.prefer_abbreviations();

  for (Item item(model_); !item.is_end(); item = item.next()) {
    if (!input.at_end() && !reader.begin(item)) continue;
    if (input.at_end()) {
      // With the model DD HH24:MI, the text "15" ends before the blank and "15 16" before the
      // colon. Only time items are left in both, so the lenient pass accepts them and the strict
      // one finds them too short.
      return lenient && is_time_part(item) ? kOk : Error{LDX_ERROR_TEXT_TOO_SHORT};
    }
    Error error;
    if (item.is_literal()) {
      error = reader.read_literal(item);
    } else {
      // FX rules out a lenient reading. Parser::parse(date) then reports the error of the strict
      // pass.
      if (lenient && context_.format_exact) return kNoMatch;
      if (item.element().has(kOutputOnly)) continue;
      ItemValue read;
      error = reader.read_element(item, read);
      // The wildcards of LIKE are not taken for a missing number.
      if (error == LDX_ERROR_NUMBER_EXPECTED && at_wildcard(input))
        error = LDX_ERROR_LITERAL_MISMATCH;
      if (error == kOk) error = fields.store(read.code, read.value, read.characters);
      has_torn_digits_ = reader.has_torn_digits();
    }
    if (error != kOk) return error;
  }
  return kOk;
}

Error Parser::parse(ub4 mode, ldxdate& date) {
  TextInput input(alphabet_, text_);
  Fields fields(alphabet_.handle(), alphabet_.glo(), reference_);
  // One Parser may make two passes, and the mark of the first must not fail the second.
  has_torn_digits_ = false;
  if (const Error error = read_items(input, fields, mode)) return error;
  // Resolving comes before the check for leftover text, so its errors take precedence.
  if (const Error error = fields.resolve()) return error;
  while (!context_.format_exact && (input.has_class(LX_CLASS_SPACE) || input.at_nul()))
    input.step();
  if (!input.at_end()) return LDX_ERROR_TEXT_LEFT_OVER;
  defaulted_ = fields.defaulted();
  if (const Error error = fields.to_date(date)) return error;
  // Tested last, so other errors are reported first; to_date() has already been given `date` by
  // then.
  return has_torn_digits_ ? Error{LDX_ERROR_LITERAL_MISMATCH} : kOk;
}

Error Parser::parse(ldxdate& date) {
  const Error strict = parse(LDX_PARSE_RETURN_ERROR, date);
  if (strict == kOk || is_fatal(strict)) return strict;
  const Error lenient = parse(LDX_PARSE_LENIENT, date);
  if (is_fatal(lenient)) return lenient;
  // Clears what the passes left in the global status, as the outcome is told by the returned error
  // alone. If the strict pass found a literal mismatch and the lenient one leftover text, the
  // mismatch is returned.
  locale::set_status(alphabet_.glo(), LX_STATUS_OK);
  return lenient == kOk ? kOk : strict;
}

Error parse_date(ldxctx& context, ByteSpan text, const ldxfmt* model, const ldxdate& reference,
                 ldxdate& date, ub4& defaulted) {
  if (const Error error = choose_model(context, model)) return error;
  return with_input(context, text, [&](const Alphabet& alphabet, ByteSpan input) {
    // The shortcut runs before read_items() would clear this, so the state left by an earlier
    // model has to go here.
    context.format_exact = 0;
    if (parse_plain_numbers(alphabet, input, model, reference, date, defaulted)) return kOk;
    Parser parser(context, alphabet, nullptr, input, model, reference);
    const Error error = parser.parse(date);
    defaulted = parser.defaulted();
    return error;
  });
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

ub4 ldxsdc(ldxctx* context, ldxdate* date, const ldxdate* reference, const char* text,
           size_t length, const ldxfmt* model) {
  ub4 defaulted = 0;
  run_with_handle(*context, [&] {
    return parse_date(*context, byte_span(text, length), model, *reference, *date, defaulted);
  });
  return defaulted;
}

void ldxstd(ldxctx* context, ldxdate* date, const ldxdate* reference, const char* text,
            size_t length, const ldxfmt* model) {
  ldxsdc(context, date, reference, text, length, model);
}

ub4 ldxstdarr(ldxctx* context, ldxdate* const* dates, const ldxdate* const* references,
              const char* const* texts, const size_t* lengths, ub4 count,
              const ldxfmt* const* models, ub4 flags, ub4* done) {
  const Column model(models, flags & LDX_ARRAY_ONE_FORMAT);
  const Column reference(references, flags & LDX_ARRAY_ONE_REFERENCE);
  run_with_progress(count, done, [&](ub4 i) {
    ldxstd(context, dates[i], reference[i], texts[i], lengths[i], model[i]);
  });
  // This is 0 whatever the rows gave; a failed row does not show in the return value.
  return 0;
}

sb4 ldxstdnew(ldxctx* context, const ldxx_parse_context* names, ldxdate* date,
              const ldxdate* reference, const char* text, size_t length, const ldxfmt* model,
              ub4 mode, ub4* defaulted) {
  if (defaulted != nullptr) *defaulted = 0;
  sb4 result = kOk;
  run_with_handle(*context, [&] {
    if (const Error error = choose_model(*context, model)) return error;
    return with_input(
        *context, byte_span(text, length), [&](const Alphabet& alphabet, ByteSpan input) {
          // The cache must fit the handle that the text is matched under. A null one still lets
          // the Parser work.
          const NameCache* cache =
              names != nullptr ? NameCache::for_handle(names->names, alphabet.handle()) : nullptr;
          Parser parser(*context, alphabet, cache, input, model, *reference);
          const Error error = parser.parse(mode, *date);
          if (error == kOk && defaulted != nullptr) *defaulted = parser.defaulted();
          // A fatal error goes to run_with_handle() in every mode. Others pass through
          // report_by_mode(), which is handed `result`, the value returned to the caller.
          return parser.is_fatal(error) ? error
                                        : report_by_mode(error, mode, alphabet.glo(), result);
        });
  });
  return result;
}
