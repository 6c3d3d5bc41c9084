// Reading the arguments of a message, which are the same in both interfaces.
#include <tesselcore/parse_driver.h>

#include "base/bytes.h"

using namespace tessel;

namespace {

std::span<const pzargument> arguments_of(const pzmessage* message) {
  return {static_cast<const pzargument*>(message->arguments), message->count};
}

bool append_text(lsfctx* formatter, lsfdlist* list, const char* text) {
  return lsfdi(formatter, list, -1, LSFTXTP, text, LSFEND) != nullptr;
}

bool append(lsfctx* formatter, lsfdlist* list, const pzargument& argument, lmshnd* texts) {
  switch (argument.kind) {
    case PZ_ARGUMENT_INTEGER:
      return lsfdi(formatter, list, -1, LSFEWORD, &argument.value.number, LSFEND) != nullptr;
    case PZ_ARGUMENT_TEXT: return append_text(formatter, list, argument.value.text);
    case PZ_ARGUMENT_MESSAGE:
      return append_text(formatter, list, lmsagbf(texts, argument.value.number, nullptr, 0));
    default: return true;
  }
}

}  // namespace

ub2 pz7arlgc(const pzmessage* message) { return message->count; }

ub2 pz7arlge(const pzmessage* message, ub2 index, ub4* kind, size_t* length, void* buffer,
             size_t size) {
  if (index >= message->count) return 1;
  const pzargument& argument = arguments_of(message)[index];
  *kind = argument.kind;
  ByteSpan bytes;
  if (argument.kind == PZ_ARGUMENT_MESSAGE) {
    *length = sizeof argument.value.number;
    bytes = byte_span(&argument.value.number, *length);
  } else if (argument.kind == PZ_ARGUMENT_TEXT) {
    *length = std::strlen(argument.value.text);
    bytes = byte_span(argument.value.text, *length + 1);
  }
  if (bytes.size() > size) return 1;
  copy_bytes(buffer, bytes);
  return 0;
}

lsfdlist* pz7arlcl(const pzmessage* message, lmshnd* texts, lsfctx* formatter) {
  lsfdlist* list = lsfdl(formatter, LSFEND);
  if (list == nullptr) return nullptr;
  const bool is_cut = message->count > LSF_MAX_ARGUMENTS;
  const size_t taken = is_cut ? LSF_MAX_ARGUMENTS - 1 : message->count;
  bool complete = true;
  for (const pzargument& argument : arguments_of(message).first(taken)) {
    complete = complete && append(formatter, list, argument, texts);
  }
  if (complete && (!is_cut || append_text(formatter, list, "..."))) return list;
  lsfdrm(formatter, list);
  return nullptr;
}

ub2 pz5arlgc(const pzmessage* message) { return pz7arlgc(message); }

ub2 pz5arlge(const pzmessage* message, ub2 index, ub4* kind, size_t* length, void* buffer,
             size_t size) {
  return pz7arlge(message, index, kind, length, buffer, size);
}

lsfdlist* pz5arlcl(const pzmessage* message, lmshnd* texts, lsfctx* formatter) {
  return pz7arlcl(message, texts, formatter);
}
