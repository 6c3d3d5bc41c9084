// How wide the text of a model can become: as a number, and as a picture of zeros.
#include <tesselcore/text_string.h>

#include "date/characters/names.h"
#include "date/format/describe.h"
#include "date/print/printer.h"
#include "date/twin.h"
#include "text/item_text.h"
#include "text/reader.h"

namespace tessel::date {
namespace {

// The first two measure printed text, the last two the row of zeros that stands for it. They part
// ways at month and day names, at AD and at EE.
enum class Measure { kBytes, kColumns, kPicture, kPictureInCharacters };

// Only kPictureInCharacters counts characters; the other measures, kColumns among them, take the
// length in bytes.
size_t length_of_item(const Alphabet& alphabet, ub4 item, Measure measure) {
  uint8_t buffer[100];
  const ByteSpan name = text::item_text(alphabet.handle(), item, buffer, alphabet.glo());
  if (measure != Measure::kPictureInCharacters) return name.size();
  return text::measure(alphabet.charset().encoding(), name).characters;
}

// A case that returns gets its width from the language of the handle; one that breaks falls
// through to the fixed width in kElements. With American dates AM is thus 2 wide and A.M. 4.
size_t width_of_element(const Alphabet& alphabet, Item item, Measure measure) {
  const bool is_picture = measure == Measure::kPicture || measure == Measure::kPictureInCharacters;
  const bool is_american = locale::has_flag(alphabet.handle(), LX_HANDLE_AMERICAN_DATES);
  const auto length_of = [&](ub4 name) { return length_of_item(alphabet, name, measure); };
  switch (item.code()) {
    case LDX_ELEMENT_MONTH:
    case LDX_ELEMENT_MON:
    case LDX_ELEMENT_DAY:
    case LDX_ELEMENT_DY: {
      // The four items are in the order of the four elements.
      const ub4 first =
          measure == Measure::kBytes ? LX_ITEM_LONGEST_MONTH_BYTES : LX_ITEM_LONGEST_MONTH;
      // MONTH adds 0 to the first item and DY, the last of the four, adds 3. Reordering either
      // list would give one name the width of another.
      return lxhninfo(&alphabet.handle(), first + item.code() - LDX_ELEMENT_MONTH, &alphabet.glo());
    }
    case LDX_ELEMENT_AM:
    case LDX_ELEMENT_AM_DOTTED:
      if (is_american) break;
      return std::max(length_of(LX_ITEM_AM), length_of(LX_ITEM_PM));
    case LDX_ELEMENT_AD:
    case LDX_ELEMENT_AD_DOTTED:
      if (is_american) break;
      // A picture is as wide as the BC name alone; a measure of printed text allows for the longer
      // of the two.
      return std::max(is_picture ? 0 : length_of(LX_ITEM_AD), length_of(LX_ITEM_BC));
    case LDX_ELEMENT_EE:
      if (is_picture) break;
      return kLongestEraName;
    default: break;
  }
  // DD counts 2 and DDSP 12, the length of its longest value in words; TH adds the width of the
  // suffix to either.
  const Element& element = item.element();
  return (item.has(LDX_MODIFIER_SPELLED) ? element.longest_spelled : element.width) +
         (item.has(LDX_MODIFIER_ORDINAL) ? kOrdinalSuffixWidth : 0);
}

}  // namespace

// Adds up the widest form of each item, so no single date need reach the total. Literals count in
// bytes even when columns are asked for. Any `measure` other than LDX_SIZE_COLUMNS means bytes,
// and an empty model gives 0.
ub4 longest_text(const Alphabet& alphabet, const ldxfmt* model, ub4 measure) {
  const Measure unit = measure == LDX_SIZE_COLUMNS ? Measure::kColumns : Measure::kBytes;
  size_t total = 0;
  for (Item item(model); !item.is_end(); item = item.next()) {
    // The customary width is an estimate, which some names and numbers exceed.
    total += item.is_literal()
                 ? item.text().size()
                 : std::max(width_of_element(alphabet, item, unit),
                            longest_printed(alphabet, item, unit == Measure::kColumns));
  }
  return static_cast<ub4>(total);
}

// Literals stay as they are and each element becomes zeros: DD-MM gives "00-00". In UTF-16 names
// are measured in characters, because one zero stands for one character there.
void write_zero_picture(TextOutput& output, const ldxfmt* model) {
  const Measure measure =
      output.form() == OutputForm::kUtf16 ? Measure::kPictureInCharacters : Measure::kPicture;
  for (Item item(model); !item.is_end(); item = item.next()) {
    if (item.is_literal()) {
      output.append(item.text());
      continue;
    }
    const size_t width = width_of_element(output.alphabet(), item, measure);
    // The ...u form reports what does not fit, so there an element is not passed over.
    if (width <= output.room_for_basic() || output.form() == OutputForm::kMachineUnits) {
      // An element that is passed over leaves no zeros at all, but the loop goes on, so a narrower
      // one behind it can still be written.
      output.repeat_basic('0', width);
    }
  }
}

}  // namespace tessel::date

using namespace tessel::date;

ub4 ldxmcsz(ldxctx* context, const ldxfmt* model, ub4 measure) {
  ub4 size = 0;
  run_with_handle(*context, [&] {
    if (const Error error = choose_model(*context, model)) return error;
    return with_alphabet(*context, [&](const Alphabet& alphabet, OutputForm form) {
      // The total counts one byte for each character of plain text, which takes two in UTF-16: 10
      // becomes 20, whichever measure was asked for. On an error `size` stays 0.
      size = longest_text(alphabet, model, measure) * (form == OutputForm::kUtf16 ? 2 : 1);
      return kOk;
    });
  });
  return size;
}

ub4 ldxmxsz(ldxctx* context, const ldxfmt* model) {
  return ldxmcsz(context, model, LDX_SIZE_BYTES);
}

ub4 ldxmdsz(ldxctx* context, const ldxfmt* model) {
  return ldxmcsz(context, model, LDX_SIZE_COLUMNS);
}

// The picture has no error of its own to report, so the lambda always succeeds; what write_text()
// makes of the output is the result.
size_t ldxinv(ldxctx* context, char* text, size_t size, const ldxfmt* model) {
  return write_text(*context, model, tessel::mutable_byte_span(text, size),
                    [](TextOutput& output, const ldxfmt* chosen) {
                      write_zero_picture(output, chosen);
                      return kOk;
                    });
}
