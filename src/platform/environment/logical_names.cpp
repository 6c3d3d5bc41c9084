// Expands the references in a text: ?, @, $NAME and ${NAME}.
#include <tesselcore/environment.h>

#include <cctype>

#include "base/bytes.h"
#include "platform/environment/setting.h"
#include "platform/environment/settings_file.h"

namespace tessel::platform {
namespace {

// What the input begins with: a reference, or text to copy.
struct Piece {
  size_t length;          // bytes of input
  std::string_view text;  // a reference's name
  bool is_reference;
};

bool is_name_character(char c) { return c == '_' || std::isalnum(static_cast<unsigned char>(c)); }

Piece dollar_piece(std::string_view input, bool brace_follows) {
  if (input.starts_with("${")) {
    if (!brace_follows) return {2, input.substr(0, 2), false};
    const size_t close = input.find('}');
    return {close + 1, input.substr(2, close - 2), true};
  }
  size_t end = 1;
  while (end < input.size() && is_name_character(input[end])) ++end;
  const bool abandoned = input.substr(end).starts_with('$');
  if (abandoned) return {end, input.substr(0, end), false};
  return {end, input.substr(1, end - 1), true};
}

Piece next_piece(std::string_view input, bool brace_follows) {
  if (input[0] == '?') return {1, kHomeVariable, true};
  if (input[0] == '@') return {1, "VELMAR_SID", true};
  if (input[0] == '$') return dollar_piece(input, brace_follows);
  if (input[0] == '\\' && input.size() > 1) return {2, input.substr(1, 1), false};
  return {1, input.substr(0, 1), false};
}

// Writes a piece and a terminator to `room`, and moves `room` on to that terminator. Returns 0 or
// a payload code.
ub4 write_piece(const Piece& piece, std::span<char>& room) {
  char value[kLongestVariable];
  std::string_view text = piece.text;
  if (piece.is_reference) {
    const int length = read_place(text, value);
    if (length < 0) return SLZ_CODE_UNTRANSLATED;
    text = std::string_view(value, length);
  }
  if (copy_terminated(room, text) < text.size()) return SLZ_CODE_TOO_LONG;
  room = room.subspan(text.size());
  return 0;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

char* slztln(SlosPayload* payload, const char* input, size_t input_length, char* output,
             size_t size, size_t* length) {
  if (payload == nullptr) return nullptr;
  if (length != nullptr) *length = 0;
  *payload = {.code = SLZ_CODE_BAD_ARGUMENT};
  if (input == nullptr || input_length == 0 || output == nullptr || size == 0) return nullptr;
  std::string_view rest(input, input_length);
  if (rest.back() == '\0') rest.remove_suffix(1);
  output[0] = '\0';
  if (rest.find('\0') != std::string_view::npos) return nullptr;

  payload->code = 0;
  std::span<char> room(output, size);
  // Found once, or every unclosed "${" would search all that follows it.
  const size_t after_last_brace = rest.size() - (rest.rfind('}') + 1);
  while (!rest.empty()) {
    const Piece piece = next_piece(rest, rest.size() > after_last_brace);
    payload->code = write_piece(piece, room);
    if (payload->code == SLZ_CODE_TOO_LONG) payload->values[0] = size;
    if (payload->code == SLZ_CODE_UNTRANSLATED) tessel::copy_terminated(room, rest);
    if (payload->code != 0) return nullptr;
    rest.remove_prefix(piece.length);
  }
  if (length != nullptr) *length = size - room.size();
  return output;
}
