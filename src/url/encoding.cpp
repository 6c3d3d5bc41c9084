// Percent-encoding and Base64.
#include <algorithm>
#include <cstring>

#include "url/syntax.h"

namespace tessel::url {
namespace {

constexpr std::string_view kBase64Alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr size_t base64_length(size_t bytes) { return (bytes + 2) / 3 * 4; }

void write_base64(ByteSpan input, char* output) {
  while (!input.empty()) {
    const size_t count = std::min<size_t>(input.size(), 3);
    uint32_t group = 0;
    for (size_t i = 0; i < count; ++i) group |= uint32_t{input[i]} << (16 - 8 * i);
    for (size_t i = 0; i < 4; ++i) {
      *output++ = i <= count ? kBase64Alphabet[(group >> (18 - 6 * i)) & 0x3F] : '=';
    }
    input = input.subspan(count);
  }
}

}  // namespace

void append_escaped(ByteWriter& output, std::string_view text) {
  for (const uint8_t byte : byte_span(text)) {
    if (is_url_character(byte)) {
      output.put(byte);
    } else {
      output.put('%');
      output.append_hex(byte, 2);
    }
  }
}

}  // namespace tessel::url

using namespace tessel;
using namespace tessel::url;

char* lpudecode(char* text) {
  static constinit char empty[] = "";
  if (text == nullptr) return empty;
  char* output = text;
  bool decoding = true;
  for (const char* input = text; *input != '\0'; ++input) {
    if (*input == '[' || *input == ']') decoding = *input == ']';
    if (decoding && *input == '%' && ascii::hex_value(input[1]) >= 0 &&
        ascii::hex_value(input[2]) >= 0) {
      *output++ = static_cast<char>(ascii::hex_value(input[1]) * 16 + ascii::hex_value(input[2]));
      input += 2;
    } else {
      *output++ = *input;
    }
  }
  *output = '\0';
  return text;
}

const char* lpuencode(const char* text, char* output, size_t size) {
  const std::string_view plain = text_of(text);
  if (is_drive_path(plain) || std::all_of(plain.begin(), plain.end(), is_url_character))
    return text;
  ByteWriter encoded(output, size);
  append_escaped(encoded, plain);
  return encoded.terminate() ? output : nullptr;
}

ub4 lpubase64encode(char* output, ub4* size, const void* input, ub4 length) {
  if (base64_length(length) > *size) return 0;
  write_base64(byte_span(input, length), output);
  *size = static_cast<ub4>(base64_length(length));
  return *size;
}

int lpu64encode(char* output, const char* text) {
  std::string_view input = text_of(text);
  if (base64_length(input.size()) > UINT32_MAX) input = {};
  write_base64(byte_span(input), output);
  output[base64_length(input.size())] = '\0';
  return static_cast<int>((3 - input.size() % 3) % 3);
}
