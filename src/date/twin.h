// The handle that an operation on text works with: the context's own or, for a UTF-16 one, its
// UTF-8 twin. The context keeps its handle; models compiled on a UTF-16 handle are in UTF-8
// already.
#pragma once

#include "date/characters/output.h"
#include "date/context.h"
#include "text/utf16_adapter.h"

namespace tessel::date {

// The longest UTF-16 text that can be parsed, in bytes of UTF-8.
inline constexpr size_t kLongestConvertedText = 510;

// Calls `work(alphabet, form)`, where `form` is that of the caller's texts.
template <typename Work>
Error with_alphabet(ldxctx& context, Work work) {
  lxhnd storage;
  const lxhnd* handle = context.handle;
  if (locale::has_al16utf16_texts(handle)) {
    handle = text::copy_as_utf8(*handle, storage, *context.global, text::TwinUse::kTexts);
  }
  if (handle == nullptr || !serves_models(*handle)) return LDX_ERROR_CONVERSION;
  return work(Alphabet(*handle, *context.global),
              handle == context.handle ? OutputForm::kBytes : OutputForm::kUtf16);
}

// Calls `work(alphabet, text)` with the caller's text in the alphabet's set.
template <typename Work>
Error with_input(ldxctx& context, ByteSpan text, Work work) {
  return with_alphabet(context, [&](const Alphabet& alphabet, OutputForm form) -> Error {
    text::Utf8Text<kLongestConvertedText> converted;
    if (form != OutputForm::kBytes) {
      if (!converted.assign(*context.handle, text, alphabet.handle(), alphabet.glo())) {
        return LDX_ERROR_CONVERSION;
      }
      text = converted.bytes();
    }
    return work(alphabet, text);
  });
}

// The frame of an entry point that writes a text by a model: `write(output, model)` fills the
// buffer, which is then terminated. Returns the text's length.
template <typename Write>
size_t write_text(ldxctx& context, const ldxfmt* model, MutableByteSpan buffer, Write write) {
  size_t length = 0;
  run_with_handle(context, [&] {
    if (const Error error = choose_model(context, model)) return error;
    return with_alphabet(context, [&](const Alphabet& alphabet, OutputForm form) {
      TextOutput output(alphabet, buffer, form);
      if (const Error error = write(output, model)) return error;
      length = output.close();
      output.terminate();
      return kOk;
    });
  });
  return length;
}

}  // namespace tessel::date
