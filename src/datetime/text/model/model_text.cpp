// From a compiled model back to a text.
#include "date/format/spelling.h"
#include "datetime/text/model/token.h"
#include "datetime/text/twin.h"

namespace tessel::datetime {
namespace {

// The text is followed by room for a terminator of any set.
constexpr size_t kKeptFree = 2;

// Quotes around nothing but blanks compile to the blanks and an empty literal.
bool is_quoted_blanks(Token token) {
  const Token next = token.next();
  return token.kind() == LDI_LITERAL_BLANKS && next.is_literal() && next.text().empty();
}

// Writes a run of literals, quoted from the first that needs it, and returns the token after it.
Token write_literals(date::TextOutput& output, Token token) {
  bool quoted = false;
  for (; token.is_literal(); token = token.next()) {
    if (!quoted && token.kind() == LDI_LITERAL_QUOTED) quoted = output.append_basic("\"");
    output.append(text::before_nul(token.text(), 1));
    output.close();
    if (is_quoted_blanks(token)) token = token.next();
  }
  if (quoted) output.append_basic("\"");
  return token;
}

Status write_model_text(const lxhnd& handle, lxglo& glo, const LdiFmt* model,
                        MutableByteSpan buffer, size_t& length) {
  const date::Alphabet alphabet(handle, glo);
  date::TextOutput output(alphabet,
                          buffer.first(buffer.size() - std::min(buffer.size(), kKeptFree)),
                          date::OutputForm::kBytes);
  bool padded = true;
  for (Token token = write_literals(output, Token(model)); !token.is_end();
       token = write_literals(output, token.next())) {
    if (token.has(LDI_MODIFIER_PADDED) != padded) output.append_basic("fm");
    padded = token.has(LDI_MODIFIER_PADDED);
    date::spell_element(output, Ldifda[Ldifdci[token.code()]].name, token.modifier());
  }
  length = output.size();
  const bool fitted = !output.overflowed() && text::terminate_if_room(buffer, length, 1);
  return fitted ? 0 : LDX_ERROR_OUTPUT_TOO_SMALL;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiUnparse(const lxhnd* handle, lxglo* glo, const LdiFmt* model, char* text, ub4 size) {
  const MutableByteSpan buffer = mutable_byte_span(text, size);
  size_t length = 0;
  if (!locale::has_16bit_units(*handle))
    return write_model_text(*handle, *glo, model, buffer, length);

  // UTF-8 that fits half of the buffer, with two bytes to spare, fits all of it as UTF-16.
  return with_byte_handle(*handle, *glo, [&](const lxhnd& twin) -> Status {
    Status status = write_model_text(twin, *glo, model, buffer.first(size / 2), length);
    if (status != 0) return status;
    TextArea converted;
    ub4 bytes;
    status = LdiUtfConv(&twin, text, static_cast<ub4>(length), handle, converted, sizeof converted,
                        &bytes, glo);
    if (status == 0) copy_bytes(text, {converted, bytes + size_t{2}});
    return status;
  });
}

ub4 LdiUnparseU(const lxhnd* handle, const LdiFmt* model, lxuchar* text, ub4 size) {
  return with_units(handle, [&](lxhnd& twin) {
    return write_units({text, size}, nullptr, [&](char* utf8, ub4 room, ub4*) {
      return LdiUnparse(&twin, twin.glo, model, utf8, room);
    });
  });
}
