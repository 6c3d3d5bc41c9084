// The fast parser: one pass over plain bytes, for a text that follows its model to the letter. It
// declines whatever else it meets, and the full parser takes that over.
#include "base/decimal.h"
#include "date/context.h"
#include "date/parse/parser.h"

namespace tessel::date {
namespace {

class FastParser {
 public:
  // Without `names` it reads only plain numbers, between the very separators of the model.
  FastParser(const Alphabet& alphabet, const NameCache* names, ByteSpan text, Fields& fields)
      : alphabet_(alphabet),
        names_(names),
        fields_(fields),
        next_(text.data()),
        end_(next_ + text.size()) {}

  // Returns whether the whole text was read into the fields, by the whole model.
  bool read(const ldxfmt* model) {
    if (next_ == end_) return false;
    Item item(model);
    while (next_ != end_) {
      if (item.is_literal()) {
        if (!read_literal(item)) return false;
        item = item.next();
      } else {
        if (!read_element(item)) return false;
        item = Item(item.position() + kItemHeadSize);
      }
    }
    return item.is_end();
  }

 private:
  bool take(uint8_t byte) {
    if (next_ == end_ || *next_ != byte) return false;
    ++next_;
    return true;
  }

  bool read_literal(Item item) {
    for (const uint8_t byte : item.text()) {
      while (!take(byte)) {
        // Blanks may stand for the separator, and a minus after them be the next year's sign.
        if (names_ == nullptr || !take(' ') || is_signed(item.next())) return false;
      }
    }
    return !item.text().empty();
  }

  static bool is_signed(Item item) { return !item.is_literal() && item.element().has(kSigned); }

  // Up to `most` digits; there may be none.
  DigitRun read_digits(size_t most) {
    const DigitRun run = leading_digits(text::prefix({next_, end_}, most));
    next_ += run.count;
    return run;
  }

  bool read_element(Item item) {
    const Element& element = item.element();
    if (!element.is_readable_number()) return element.has(kText) && read_name(item.code());
    if (element.traits != 0) {
      return names_ != nullptr && !element.has(kOutputOnly) && read_signed_or_grouped_year(item);
    }
    const DigitRun digits = read_digits(element.width);
    // Next to another number, only its width tells where this one ends.
    if (digits.count != element.width && item.position() == after_number_) return false;
    after_number_ = item.position() + kItemHeadSize;
    const auto value = static_cast<int32_t>(digits.value);
    return digits.count != 0 && value >= element.minimum && value <= element.maximum &&
           fields_.store(item.code(), value, digits.count) == kOk;
  }

  // Its range is checked with the fields as a whole.
  bool read_signed_or_grouped_year(Item item) {
    constexpr size_t kDigits = 4;
    const bool is_negative = item.element().has(kSigned) && !take('+') && take('-');
    const DigitRun first = read_digits(kDigits);
    if (first.count == 0) return false;
    const bool is_grouped = item.element().has(kGrouped) && take(',');
    const DigitRun rest = is_grouped ? read_digits(kDigits - first.count) : DigitRun{};
    if (is_grouped && rest.count != 3) return false;
    // Any other group separator may be that or a literal.
    const bool may_be_grouped = !is_grouped && item.element().has(kGrouped);
    if (may_be_grouped && take(alphabet_.handle().numeric_characters[1])) return false;
    const auto value = static_cast<int32_t>(first.value * power_of_ten(rest.count) + rest.value);
    return fields_.store(item.code(), is_negative ? -value : value, first.count + rest.count) ==
           kOk;
  }

  bool read_name(int code) {
    if (names_ == nullptr) return false;
    TextInput input(alphabet_, {next_, end_});
    ElementReader reader(input, names_);
    std::optional<int> value;
    if (code == LDX_ELEMENT_MONTH || code == LDX_ELEMENT_MON) {
      const bool full = code == LDX_ELEMENT_MONTH;
      value = reader.month(full ? NameForm::kFull : NameForm::kAbbreviated);
      if (!value) value = reader.month(full ? NameForm::kAbbreviated : NameForm::kFull);
    } else if (code != LDX_ELEMENT_RM && code != LDX_ELEMENT_E && code != LDX_ELEMENT_EE) {
      value = read_name_of(code, reader);
    }
    next_ = input.rest().data();
    return value && fields_.store(code, *value, 0) == kOk;
  }

  const Alphabet& alphabet_;
  const NameCache* names_;
  Fields& fields_;
  const uint8_t* next_;
  const uint8_t* end_;
  const ldxfmt* after_number_ = nullptr;  // in the model
};

Error parse_with_cache(ldxctx& context, ldxx_parse_context& cache, ByteSpan text,
                       const ldxfmt* model, const ldxdate& reference, ldxdate& date, ub1& path) {
  const Alphabet alphabet(*context.handle, *context.global);
  text = without_outer_blanks(text, alphabet.charset(), Item(model));
  context.format_exact = 0;
  Reference local_reference(reference, alphabet.handle(), alphabet.glo());
  Fields fields(alphabet.handle(), alphabet.glo(), local_reference);
  if (FastParser(alphabet, &*cache.names, text, fields).read(model)) {
    ++cache.fast_count;
    path = LDX_PATH_FAST;
    const Error error = fields.resolve();
    return error != kOk ? error : fields.to_date(date);
  }
  ++cache.handed_over_count;
  path = LDX_PATH_HANDED_OVER;
  return Parser(context, alphabet, &*cache.names, text, model, reference).parse(date);
}

}  // namespace

bool parse_plain_numbers(const Alphabet& alphabet, ByteSpan text, const ldxfmt* model,
                         const ldxdate& reference, ldxdate& date, ub4& defaulted) {
  if (alphabet.is_ebcdic() || alphabet.charset().is_shift_sensitive() || text.empty()) return false;
  // The parser passes closing blanks before it looks for any that the model has.
  if (alphabet.charset().tables().class_table()[text.back()] & LX_CLASS_SPACE) return false;
  Reference local_reference(reference, alphabet.handle(), alphabet.glo());
  Fields fields(alphabet.handle(), alphabet.glo(), local_reference);
  if (!FastParser(alphabet, nullptr, text, fields).read(model) || fields.resolve() != kOk ||
      fields.to_date(date) != kOk) {
    return false;
  }
  defaulted = fields.defaulted();
  return true;
}

}  // namespace tessel::date

void ldxstd1(ldxctx* context, ldxx_parse_context* names, ldxdate* date, const ldxdate* reference,
             const char* text, size_t length, const ldxfmt* model, ub1* path) {
  using namespace tessel::date;
  if (NameCache::for_handle(names->names, *context->handle) == nullptr || has_calendar(*context)) {
    ++names->full_count;
    *path = LDX_PATH_FULL;
    return ldxstd(context, date, reference, text, length, model);
  }
  Error error = kOk;
  run_with_handle(*context, [&] {
    if (const Error no_model = choose_model(*context, model)) return no_model;
    error = parse_with_cache(*context, *names, tessel::byte_span(text, length), model, *reference,
                             *date, *path);
    return kOk;
  });
  // A bad text does not cost a context the language data that it holds.
  if (error != kOk) context->on_error(context, error);
}
