/*
 * Converts date-time values to text and back through the library, and gives a failed conversion as
 * the text of its error, so that a test compares one string in either case. Text passes through
 * encode() on the way in and decode() on the way out, in blocks of exact size. Printing and
 * parsing compile their model first, and a model that does not compile throws instead. The public
 * members, such as `session` and `precision`, are read at each call that uses them, so a test may
 * change them in between.
 */
#include "support/datetime_texts.h"

#include <stdexcept>

namespace tessel::test {
namespace {

void require(ub4 status, std::string_view subject) {
  if (status != 0) throw std::runtime_error(std::string(subject) + ": " + error_text(status));
}

std::string result_of(ub4 status, const LdiDate& value) {
  return status != 0 ? error_text(status) : stored_fields(value);
}

}  // namespace

// "NONE" fills the place of the type name in the text that datetime_of() reads, and the real type
// is then set over it.
LdiDate stored(LdiDateType type, std::string_view fields) {
  LdiDate value = datetime_of("NONE " + std::string(fields));
  value.type = type;
  return value;
}

std::string stored_fields(LdiDate value) {
  // A DATE must come without a time, so one is shown.
  if (value.type == LDI_DATE && value.hour + value.minute + value.second != 0) {
    // `value` is a copy, so the caller's value keeps its type.
    value.type = LDI_TIMESTAMP;
  }
  const std::string text = text_of(value);
  // Drops the type name and the space after it. Without a space, find() gives npos, npos + 1 wraps
  // to 0, and the whole text is returned.
  return text.substr(text.find(' ') + 1);
}

DateTimeTexts::DateTimeTexts(std::string_view locale, std::string_view calendar) : Locale(locale) {
  // The calendar goes into the handle first, because the default formats are made from that
  // handle.
  if (!calendar.empty()) set(LX_ITEM_CALENDAR, calendar);
  require(LdiInitDef(handle(), glo(), &defaults), locale);
}

Model DateTimeTexts::for_printing(std::string_view model) const {
  const ExactBuffer text(encode(model));
  LdiFmt compiled[1000];
  ub4 size = 0;
  require(LdiParseForOutput(handle(), glo(), text.chars(), text.size(), compiled, sizeof compiled,
                            &size),
          model);
  // The room was given in bytes, but `size` is used here as a count of elements.
  return {compiled, compiled + size};
}

std::string DateTimeTexts::print(const LdiDate& value, std::string_view model, size_t size) {
  // An empty model is compiled too, though a null pointer is passed in its place.
  const Model compiled = for_printing(model);
  const ExactBuffer text(size);
  ub4 length = 0;
  const ub4 status =
      LdiDateToString(handle(), glo(), &value, precision, model.empty() ? nullptr : compiled.data(),
                      text.chars(), size, &length, &session, &defaults, installed_zones());
  return status != 0 ? error_text(status) : decode(text.text(length));
}

std::string DateTimeTexts::parse(std::string_view text, std::string_view model, LdiDateType type) {
  const Model compiled = for_printing(model);
  const ExactBuffer input(encode(text));
  LdiDate value;
  // `value` is passed by reference, so result_of() sees the fields that the call has filled in,
  // whichever argument is evaluated first.
  return result_of(
      LdiDateFromString(handle(), glo(), refuses_ambiguous, input.chars(), input.size(),
                        model.empty() ? nullptr : compiled.data(), type, &session,
                        reference ? &*reference : nullptr, &value, &defaults, installed_zones()),
      value);
}

std::string DateTimeTexts::parse_fast(std::string_view text, std::string_view model,
                                      LdiDateType type) {
  const Model compiled = for_printing(model);
  const ExactBuffer input(encode(text));
  LdiDate value;
  return result_of(LdiDateFromString1(handle(), glo(), context(), refuses_ambiguous, input.chars(),
                                      input.size(), model.empty() ? nullptr : compiled.data(), type,
                                      &session, reference ? &*reference : nullptr, &value,
                                      &defaults, installed_zones(), &route),
                   value);
}

std::string DateTimeTexts::to_literal(const LdiDate& value, size_t size) const {
  const ExactBuffer text(size);
  ub4 length = 0;
  const ub4 status = LdiDateToLiteral(handle(), glo(), &value, precision, text.chars(), size,
                                      &length, &session, installed_zones());
  return status != 0 ? error_text(status) : decode(text.text(length));
}

std::string DateTimeTexts::from_literal(std::string_view text, LdiDateType type) const {
  const ExactBuffer input(encode(text));
  LdiDate value;
  const ub4 status = LdiDateFromLiteral(handle(), glo(), refuses_ambiguous, input.chars(),
                                        input.size(), type, &value, installed_zones());
  // The type code comes from the filled value and is shown only on success; an error text stands
  // alone.
  return (status == 0 ? std::to_string(value.type) + ": " : "") + result_of(status, value);
}

// The same context serves every later parse_fast() on this object, and the destructor ends it, so
// a caller must not.
LdiParseContext* DateTimeTexts::context() {
  if (context_ == nullptr) require(LdiParseContextInit(handle(), glo(), &context_), "context");
  return context_;
}

}  // namespace tessel::test
