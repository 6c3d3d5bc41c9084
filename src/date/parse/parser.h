// Text to DATE, in any language, character set and calendar.
//
// A strict pass wants a separator wherever the model has one, of any punctuation. Only a text that
// fails it gets the lenient pass, in which separators and a closing time part may be missing.
#pragma once

#include "date/parse/fields.h"
#include "date/parse/item_reader.h"

namespace tessel::date {

class Parser {
 public:
  // `cache` may be null. The context keeps the state of FX.
  Parser(ldxctx& context, const Alphabet& alphabet, const NameCache* cache, ByteSpan text,
         const ldxfmt* model, const ldxdate& reference)
      : context_(context),
        alphabet_(alphabet),
        cache_(cache),
        text_(text),
        model_(model),
        reference_(reference, alphabet.handle(), alphabet.glo()) {}

  // One pass by an LDX_PARSE_ mode.
  Error parse(ub4 mode, ldxdate& date);
  // The strict pass and, if need be, the lenient one. A failure is that of the strict pass.
  Error parse(ldxdate& date);

  // Whether a failure is the caller's fault and not the text's, and so is raised in every mode.
  bool is_fatal(Error error) const {
    return error == LDX_ERROR_CALENDAR_WITHOUT_ERAS || reference_.is_unusable();
  }

  // The LDX_DEFAULTED_ bits of the pass that succeeded.
  ub4 defaulted() const { return defaulted_; }

 private:
  Error read_items(TextInput& input, Fields& fields, ub4 mode);

  ldxctx& context_;
  const Alphabet& alphabet_;
  const NameCache* cache_;
  ByteSpan text_;
  const ldxfmt* model_;
  Reference reference_;
  bool has_torn_digits_ = false;  // see SharedDigits
  ub4 defaulted_ = 0;
};

// Reads a text of numbers that follows its model byte for byte, as most do. False leaves it to the
// parser.
bool parse_plain_numbers(const Alphabet& alphabet, ByteSpan text, const ldxfmt* model,
                         const ldxdate& reference, ldxdate& date, ub4& defaulted);

// All of that, on a text in the set of the context's handle.
Error parse_date(ldxctx& context, ByteSpan text, const ldxfmt* model, const ldxdate& reference,
                 ldxdate& date, ub4& defaulted);

}  // namespace tessel::date
