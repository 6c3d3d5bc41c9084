// The messages for the caller's error function.
#include "base/byte_writer.h"
#include "params/read/calls.h"
#include "params/texts.h"

namespace tessel::params {
namespace {

// Of a file's name. A message has little room.
constexpr size_t kLongestPlace = 100;

// Says where in a parameter file something is wrong: "/etc/app.par, line 3: ".
void append_place(const lrmctx& context, ByteWriter& prefix) {
  if (context.calls == nullptr || platform::has_been_left(context.calls->mark)) return;
  const lrmread& read = context.calls->read;
  if (read.source != LRM_FROM_FILE || read.line == 0) return;
  std::string_view name = read.file_name;
  if (name.size() > kLongestPlace) name.remove_prefix(name.rfind('/') + 1);
  prefix.append(name.substr(0, kLongestPlace));
  prefix.append(", line ");
  prefix.append_decimal(read.line);
  prefix.append(": ");
}

void send_message(lrmctx& context, ub4 number, va_list arguments) {
  if (context.on_error == nullptr) return;
  char room[kLongestPlace + 50];
  ByteWriter prefix(room, sizeof room);
  prefix.append("VAV-");
  prefix.append_decimal(number, 5);
  prefix.append(": ");
  append_place(context, prefix);

  // The formatter neither terminates a text that it has to cut, nor ends its shift state.
  alignas(lxuchar) char message[LRM_MESSAGE_SIZE] = {};
  const Alphabet alphabet(context);
  const text::ShiftBytes shifts = alphabet.charset().shift_bytes();
  ByteWriter writer(message, sizeof message - context.terminator_width - (shifts.used ? 1 : 0));
  for (const char c : prefix.text()) writer.append(alphabet.native(c));
  lsfpv(context.formatter, message + writer.size(), static_cast<sb8>(writer.room()),
        lmsagbf(&context.messages, number, nullptr, 0), arguments);
  if (shifts.used) {
    text::Reader reader(alphabet.charset().encoding(), bytes_of(context, message));
    reader.pass();
    if (reader.shifted()) message[reader.offset()] = static_cast<char>(shifts.in);
  }
  context.on_error(context.error_argument, message);
}

sword send(lrmctx& context, sword number, ...) {
  va_list arguments;
  va_start(arguments, number);
  send_message(context, number, arguments);
  va_end(arguments);
  return number;
}

}  // namespace

sword report(lrmctx& context, sword number, const char* first, const char* second,
             const sb4* bounds) {
  if (first == nullptr) return send(context, number, LSFEND);
  const size_t first_length = std::min(bytes_of(context, first).size(), kLongestArgument);
  if (second == nullptr) {
    return send(context, number, LSFSIZET, &first_length, LSFTXTP, first, LSFEND);
  }
  const size_t second_length = std::min(bytes_of(context, second).size(), kLongestArgument);
  // Without bounds the list ends where they would begin.
  const sb4* greatest = bounds != nullptr ? bounds + 1 : nullptr;
  return send(context, number, LSFSIZET, &first_length, LSFTXTP, first, LSFSIZET, &second_length,
              LSFTXTP, second, bounds != nullptr ? LSFSB4 : LSFEND, bounds, LSFSB4, greatest,
              LSFEND);
}

// A file's name is the system's text, and not the language's.
sword report_file(lrmctx& context, sword number, const char* name) {
  const Alphabet alphabet(context);
  if (alphabet.is_ascii()) return report(context, number, name);
  alignas(lxuchar) char shown[kLongestArgument + sizeof(lxuchar)] = {};
  ByteWriter writer(shown, kLongestArgument);
  for (const char c : std::string_view(name)) {
    if (!writer.append(alphabet.native(c))) break;
  }
  return report(context, number, shown);
}

sword report_character(lrmctx& context, ub4 code) {
  return send(context, LRM_ERROR_BAD_CHARACTER, LSFUB4, &code, LSFEND);
}

}  // namespace tessel::params

void lrmperr(lrmhandle* handle, ub4 number, ...) {
  lrmctx* context = tessel::params::owner_of(handle);
  if (context == nullptr) return;
  va_list arguments;
  va_start(arguments, number);
  tessel::params::send_message(*context, number, arguments);
  va_end(arguments);
}
