// From a compiled model back to a text. Only codes are stored, so the text is a normal form: PM
// comes back as AM, HH12 as HH, and DL as the format that it stood for.
#include "date/format/describe.h"
#include "date/format/spelling.h"
#include "date/twin.h"

namespace tessel::date {

Error write_model_text(TextOutput& output, const ldxfmt* model) {
  bool fill = true;
  bool quoted = false;
  for (Item item(model); !item.is_end() && !output.overflowed(); item = item.next()) {
    if (item.is_literal()) {
      if (!quoted && item.kind() == LDX_LITERAL_QUOTED) quoted = output.append_basic("\"");
      output.append(item.text());
      output.close();
      if (quoted && !item.next().is_literal()) quoted = !output.append_basic("\"");
    } else {
      if (item.has(LDX_MODIFIER_FILL) != fill) output.append_basic("fm");
      fill = item.has(LDX_MODIFIER_FILL);
      spell_element(output, item.element().name, item.modifier());
    }
  }
  return output.overflowed() ? Error{LDX_ERROR_OUTPUT_TOO_SMALL} : kOk;
}

}  // namespace tessel::date

size_t ldxifs(ldxctx* context, const ldxfmt* model, char* text, size_t size) {
  using namespace tessel::date;
  return write_text(*context, model, tessel::mutable_byte_span(text, size),
                    [size](TextOutput& output, const ldxfmt* chosen) -> Error {
                      if (const Error error = write_model_text(output, chosen)) return error;
                      const bool too_tight = output.size() != 0 && size - output.size() < 2;
                      return too_tight ? Error{LDX_ERROR_OUTPUT_TOO_SMALL} : kOk;
                    });
}
