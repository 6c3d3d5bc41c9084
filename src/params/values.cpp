// Converting, checking and setting single values.
#include "params/values.h"

#include <tesselcore/integer_text.h>
#include <tesselcore/number_text.h>

#include "params/texts.h"

namespace tessel::params {
namespace {

// Calls convert(context, text) if the arguments that all converters share are there.
template <typename Convert>
sword with_text(lrmhandle* handle, const char* text, size_t length, const void* out,
                Convert convert) {
  const lrmctx* context = owner_of(handle);
  if (context == nullptr || text == nullptr || length == 0 || out == nullptr) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  return convert(*context, byte_span(text, length));
}

// The same for convert(ASCII text, out).
template <typename Value, typename Convert>
sword with_numeral(lrmhandle* handle, const char* text, size_t length, Value* out,
                   Convert convert) {
  return with_text(handle, text, length, out, [&](const lrmctx& context, ByteSpan bytes) {
    Alphabet::Room room;
    const std::string_view numeral = Alphabet(context).to_basic(bytes, room);
    return numeral.empty() ? LRM_ERROR_NOT_INTEGER : convert(numeral, *out);
  });
}

bool is_listed(const lrmctx& context, const char* const* words, ByteSpan text) {
  for (; words != nullptr && *words != nullptr; ++words) {
    if (same(context, bytes_of(context, *words), text, Case::kIgnored)) return true;
  }
  return false;
}

std::optional<bool> to_boolean(const lrmctx& context, ByteSpan text, const lrmdescriptor& words) {
  const Alphabet alphabet(context);
  const ByteSpan first = text::Reader(alphabet.charset().encoding(), text).peek();
  const char initial = first.size() == 1 ? ascii::to_upper(alphabet.basic(first)) : '\0';
  if (words.true_words == nullptr && (initial == 'T' || initial == 'Y')) return true;
  if (words.false_words == nullptr && (initial == 'F' || initial == 'N')) return false;
  if (is_listed(context, words.true_words, text)) return true;
  if (is_listed(context, words.false_words, text)) return false;
  Alphabet::Room room;
  const std::string_view digit = alphabet.to_basic(text, room);
  if (digit == "1" || digit == "0") return digit == "1";
  return std::nullopt;
}

sword to_integer(std::string_view text, sb4& out) {
  sb4 base = 10;
  if (text.starts_with('%')) {
    const char letter = text.size() > 1 ? ascii::to_upper(text[1]) : '\0';
    if (letter != 'D' && letter != 'H') return LRM_ERROR_BAD_BASE;
    base = letter == 'H' ? 16 : 10;
    text.remove_prefix(2);
  }
  sb4 value = 0;
  if (lcvb24(text.data(), text.size(), &value, base) != text.size()) return LRM_ERROR_NOT_INTEGER;
  out = value;
  return 0;
}

sword to_unsigned(std::string_view text, ub8& out) {
  const size_t unit = std::string_view("KMGT").find(ascii::to_upper(text.back()));
  const bool has_unit = unit != std::string_view::npos;
  if (has_unit) text.remove_suffix(1);
  ub8 value = 0;
  for (const char c : text) {
    if (!ascii::is_digit(c) || __builtin_mul_overflow(value, 10, &value) ||
        __builtin_add_overflow(value, c - '0', &value)) {
      return LRM_ERROR_NOT_INTEGER;
    }
  }
  const size_t shift = has_unit ? 10 * (unit + 1) : 0;
  if (value > UINT64_MAX >> shift) return LRM_ERROR_NOT_INTEGER;
  out = value << shift;
  return 0;
}

Case case_of_values(const lrmctx& context, const lrmdefinition& definition,
                    const lrmdescriptor& descriptor) {
  if (context.utf16 != 0) return case_of_keys(descriptor);
  if (has_flag(definition, LRM_VALUES_WITH_CASE)) return Case::kMatters;
  return has_flag(definition, LRM_VALUES_WITHOUT_CASE) ? Case::kIgnored : case_of_keys(descriptor);
}

sword check_text(const lrmctx& context, const lrmdefinition& definition, const void* text,
                 Case letter_case) {
  const void* const* allowed = definition.allowed_texts;
  if (allowed == nullptr || *allowed == nullptr) return 0;
  const Matcher value(context, bytes_of(context, text), letter_case);
  if (value.failed()) return LRM_ERROR_OUT_OF_MEMORY;
  while (*allowed != nullptr && !value.equals(*allowed)) ++allowed;
  return *allowed != nullptr ? 0 : LRM_ERROR_VALUE_REFUSED;
}

union Converted {
  ub1 boolean;
  sb4 integer;
  ub8 unsigned64;
  lnxnum number[LNX_PREFIXED_SIZE];
};

sword convert(lrmhandle& handle, const Arrival& arrival, const char* text, Converted& out) {
  const size_t length = bytes_of(*handle.context, text).size();
  switch (arrival.definition.kind) {
    case LRM_BOOLEAN: return lrmt2b(&handle, text, length, &out.boolean, &arrival.descriptor);
    case LRM_INTEGER: return lrmt2i(&handle, text, length, &out.integer);
    case LRM_NUMBER: return lrmt2on(&handle, text, length, out.number);
    case LRM_UNSIGNED64: return lrmt2i8(&handle, text, length, &out.unsigned64);
    default: return 0;
  }
}

void report_value(lrmctx& context, sword status, const lrmdefinition& definition, const char* key,
                  const char* text) {
  if (status == LRM_ERROR_OUT_OF_MEMORY) {
    report(context, status);
  } else if (status == LRM_ERROR_VALUE_REFUSED && definition.kind == LRM_INTEGER) {
    report(context, LRM_ERROR_OUT_OF_BOUNDS, text, key, definition.bounds);
  } else if (status == LRM_ERROR_VALUE_REFUSED) {
    report(context, LRM_ERROR_NOT_ALLOWED, text, key);
  } else if (status != LRM_ERROR_BAD_ARGUMENT) {
    report(context, status, text, key);
  }
}

}  // namespace

sword store_value(lrmctx& context, const Arrival& arrival, const void* value) {
  const sword status =
      store_copy(context, arrival, shape_of(context, arrival.definition.kind, value));
  if (status == LRM_ERROR_OUT_OF_MEMORY) return report(context, status);
  return report_if_repeated(context, arrival.definition, status);
}

sword store_text(lrmhandle& handle, const Arrival& arrival, const char* key, const char* text) {
  const lrmdefinition& definition = arrival.definition;
  Converted converted;
  const void* value = is_text(definition.kind) ? static_cast<const void*>(text) : &converted;
  sword status = convert(handle, arrival, text, converted);
  if (status == 0) status = lrmcvv(&handle, &definition, value, &arrival.descriptor);
  if (status == 0) return store_value(*handle.context, arrival, value);
  report_value(*handle.context, status, definition, key, text);
  return status;
}

}  // namespace tessel::params

using namespace tessel;
using namespace tessel::params;

sword lrmt2b(lrmhandle* handle, const char* text, size_t length, ub1* value,
             const lrmdescriptor* descriptor) {
  return with_text(handle, text, length, value, [&](const lrmctx& context, ByteSpan bytes) {
    const std::optional<bool> truth =
        to_boolean(context, bytes, descriptor != nullptr ? *descriptor : lrmdescriptor{});
    if (truth) *value = *truth;
    return truth ? 0 : LRM_ERROR_NOT_BOOLEAN;
  });
}

sword lrmt2i(lrmhandle* handle, const char* text, size_t length, sb4* value) {
  return with_numeral(handle, text, length, value, to_integer);
}

sword lrmt2i8(lrmhandle* handle, const char* text, size_t length, ub8* value) {
  return with_numeral(handle, text, length, value, to_unsigned);
}

sword lrmt2on(lrmhandle* handle, const char* text, size_t length, lnxnum* value) {
  return with_text(handle, text, length, value, [&](const lrmctx& context, ByteSpan) {
    size_t consumed = 0;
    lnxcpng(text, length, value, nullptr, 0, 0, 0, 0, &consumed, context.language, context.glo);
    return consumed == length ? 0 : LRM_ERROR_NOT_NUMBER;
  });
}

sword lrmcvv(lrmhandle* handle, const lrmdefinition* definition, const void* value,
             const lrmdescriptor* descriptor) {
  const lrmctx* context = owner_of(handle);
  if (context == nullptr || definition == nullptr || value == nullptr || descriptor == nullptr) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  if (definition->kind > LRM_UNSIGNED64) return LRM_ERROR_WRONG_KIND;
  if (is_text(definition->kind)) {
    return check_text(*context, *definition, value,
                      case_of_values(*context, *definition, *descriptor));
  }
  if (definition->kind != LRM_INTEGER || definition->bounds == nullptr) return 0;
  const sb4 integer = *static_cast<const sb4*>(value);
  const bool is_within = integer >= definition->bounds[0] && integer <= definition->bounds[1];
  return is_within ? 0 : LRM_ERROR_VALUE_REFUSED;
}

sword lrmspv2(lrmhandle* handle, const char* qualifier, const lrmdefinition* definition,
              const void* value, const lrmdescriptor* descriptor, ub4 append, ub1 source,
              const char* source_name, const char* comment) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr || definition == nullptr || value == nullptr || descriptor == nullptr ||
      append > 1) {
    return LRM_ERROR_BAD_ARGUMENT;
  }
  if (!is_known_kind(definition->kind)) return 0;
  const ByteSpan name = bytes_of_name(source_name);
  return store_value(
      *context, {*definition, *descriptor, source, name, qualifier, comment, append != 0}, value);
}

sword lrmspv(lrmhandle* handle, const char* qualifier, const lrmdefinition* definition,
             const void* value, const lrmdescriptor* descriptor, ub4 append, ub1 source,
             const char* source_name) {
  return lrmspv2(handle, qualifier, definition, value, descriptor, append, source, source_name,
                 nullptr);
}

sword lrmvsk2(lrmhandle* handle, const char* qualifier, const char* key, sb4 key_length,
              const char* text, const lrmdescriptor* descriptor, const lrmdefinition* table,
              ub4 append, ub4 source, const char* source_name, const char* comment) {
  if (text == nullptr || append > 1 || key_length != -1) return LRM_ERROR_BAD_ARGUMENT;
  const lrmdefinition* definition = nullptr;
  if (const sword status = lrmckv(handle, key, descriptor, table, &definition)) return status;
  if (definition == nullptr || !is_known_kind(definition->kind)) return 0;
  const Arrival arrival = {
      *definition, *descriptor, static_cast<ub1>(source), bytes_of_name(source_name), qualifier,
      comment,     append != 0};
  if (const sword status = store_text(*handle, arrival, key, text)) return status;
  return definition->kind == LRM_FILE_NAME ? LRM_READ_FILE : 0;
}

sword lrmvskv(lrmhandle* handle, const char* qualifier, const char* key, sb4 key_length,
              const char* text, const lrmdescriptor* descriptor, const lrmdefinition* table,
              ub4 append, ub4 source, const char* source_name) {
  return lrmvsk2(handle, qualifier, key, key_length, text, descriptor, table, append, source,
                 source_name, nullptr);
}
