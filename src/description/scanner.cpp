// Hands a description's items to the caller, with inclusions, prompts and reports.
#include <tesselcore/os_calls.h>

#include <algorithm>
#include <cstdio>

#include "base/owned_memory.h"
#include "description/lexer.h"
#include "platform/system/descriptor.h"
#include "runtime/language_data.h"

const ub1 lcddmy = 1;

namespace tessel::description {
namespace {

constexpr size_t kAnswerSize = 400;

// The statuses that are messages with a text; among them some of the callbacks'.
constexpr sword kStatusesWithText[] = {111, 112, 113, 114, 122, 128, 161, 201, 203, 204, 205,
                                       206, 207, 208, 209, 210, 211, 212, 215, 217, 219};

// How a scan ended.
struct Outcome {
  sword status = 0;
  ub4 item_number = 0;
  std::string_view text;
};

class Messages {
 public:
  Messages(const lcdmessages& table, const void* context) : table_(table), context_(context) {}

  template <typename... Arguments>
  void report(sword number, sword kind, Arguments... arguments) const {
    if (context_ == &lcddmy) return table_.report(number, kind, arguments...);
    table_.report(number, kind, context_, arguments...);
  }

  template <typename... Arguments>
  void print(const char* format, Arguments... arguments) const {
    if (context_ == &lcddmy) return table_.print(format, arguments...);
    table_.print(format, context_, arguments...);
  }

  void report_text(sword number, std::string_view text) const {
    if (text.data() == nullptr) text = "NULL";
    report(number, LCD_KIND_ERROR, text.size(), text.data());
  }

  void report_end(const Outcome& outcome) const {
    if (std::count(std::begin(kStatusesWithText), std::end(kStatusesWithText), outcome.status)) {
      report_text(outcome.status, outcome.text);
    } else {
      report(LCD_OTHER_STATUS, LCD_KIND_ERROR, outcome.status);
    }
  }

 private:
  const lcdmessages& table_;
  const void* context_;
};

bool has_keyword(const Item& item) { return item.keyword.data() != nullptr; }
std::string_view text_of(const Item& item) { return has_keyword(item) ? item.keyword : item.value; }

bool continues(const Item& item, const Item& previous) {
  if (has_keyword(item) != has_keyword(previous)) return false;
  // The values of a list share the keyword itself, which may be long.
  const bool same_place = item.keyword.data() == previous.keyword.data();
  if (has_keyword(item)) return same_place || item.keyword == previous.keyword;
  return item.number != 0 && item.number == previous.number;
}

void skip_line(FILE* stream) {
  for (int byte = 0; byte != '\n' && byte != EOF;) byte = platform::read_stream_byte(stream);
}

// Reads a file into `room`, which it then names; returns 0 or the message for the failure.
sword read_file(std::string_view name, MutableByteSpan& room) {
  char path[LCD_MAX_FILE_NAME + 1];
  if (copy_terminated(path, name) != name.size()) return LCD_UNREADABLE_FILE;
  FILE* file = ssOswFopen(path, "re");
  if (file == nullptr) return LCD_UNREADABLE_FILE;
  room = room.first(platform::read_stream(file, room));
  const bool failed = std::ferror(file) != 0;
  ssOswFclose(file);
  if (failed) return LCD_UNREADABLE_FILE;
  return room.size() > LCD_MAX_FILE_SIZE ? LCD_FILE_TOO_LARGE : 0;
}

struct Scanner {
  const lcdcallbacks& callbacks;
  lcdhandle& handle;
  void* user;
  Messages messages;
  lcdreader reader;
  const lxhnd& language;
  lxglo& glo;
  mutable int files_included = 0;

  Outcome scan(MutableByteSpan text, int depth) const;
  Outcome include(const Item& item, int depth) const;
  Outcome complete() const;
  sword ask(std::string_view name, bool show_name, ub4& number) const;
  size_t read_second_part(std::span<char, kAnswerSize> answer, size_t length) const;

  sword deliver(Item& item, bool is_new) const {
    return callbacks.item(&handle, is_new, item.keyword.data(), item.keyword.size(),
                          item.value.data(), item.value.size(), &item.number, user);
  }
};

Outcome Scanner::scan(MutableByteSpan text, int depth) const {
  Lexer lexer(text, language, glo);
  Item item;
  for (;;) {
    const Item previous = item;
    if (const sword status = lexer.next(item)) {
      return status == LCD_END_OF_TEXT ? Outcome{} : Outcome{status, 0, text_of(item)};
    }
    Item delivered = item;  // the callback may renumber it
    Outcome outcome{deliver(delivered, !continues(item, previous)), delivered.number,
                    text_of(item)};
    if (outcome.status == LCD_INCLUDE) outcome = include(delivered, depth + 1);
    if (outcome.status != 0) return outcome;
  }
}

Outcome Scanner::include(const Item& item, int depth) const {
  // The depth alone would let a few files that name each other be read for hours.
  if (depth > LCD_MAX_NESTING || ++files_included > LCD_MAX_INCLUSIONS) {
    return {LCD_NESTED_TOO_DEEP, item.number, text_of(item)};
  }
  uint8_t room[LCD_MAX_FILE_SIZE + 1];
  MutableByteSpan text(room);
  if (const sword failure = read_file(item.value, text)) {
    messages.report_text(failure, item.value);
    return {LCD_INCLUSION_FAILED, item.number, text_of(item)};
  }
  const Outcome outcome = scan(text, depth);
  if (outcome.status == 0) return {};
  messages.report_end(outcome);
  messages.report_text(LCD_ERROR_IN_FILE, item.value);
  return {LCD_INCLUSION_FAILED, 0, text_of(item)};
}

Outcome Scanner::complete() const {
  ub4 number = 0;
  for (;;) {
    char* name = nullptr;
    size_t length = 0;
    ub4 show_name = 0;
    const sword request = callbacks.missing(&handle, &number, &name, &length, &show_name, user);
    if (request == 0) return {};
    if (request == LCD_STOP || request == LCD_OUT_OF_MEMORY) return {request, number};
    if (request != LCD_SKIP && request != LCD_ASK) continue;
    const sword status = request == LCD_ASK ? ask({name, length}, show_name != 0, number) : 0;
    if (handle.keeps_names == nullptr) slcdfree(name);
    if (status != 0) return {status, number};
  }
}

sword Scanner::ask(std::string_view name, bool show_name, ub4& number) const {
  messages.print("\n");
  if (show_name) {
    messages.print("%.*s = ", static_cast<int>(name.size()), name.data());
  } else {
    messages.report(LCD_PROMPT, LCD_KIND_PROMPT);
  }
  char answer[kAnswerSize];
  size_t length = platform::read_stream_line(stdin, answer) ? std::strlen(answer) : 0;
  if (length != 0 && answer[length - 1] == '\n') {
    --length;
  } else if (length == kAnswerSize - 1) {
    skip_line(stdin);  // the rest does not answer the next question
  }
  if (!show_name && reader != nullptr) length = read_second_part(answer, length);
  if (length == 0) return LCD_EMPTY_ANSWER;

  Item item{number, name, {answer, length}};
  const sword status = deliver(item, true);
  number = item.number;
  return status;
}

// Returns the length of the whole answer. The reader's room spares a byte for a terminator.
size_t Scanner::read_second_part(std::span<char, kAnswerSize> answer, size_t length) const {
  answer[length++] = '/';
  messages.report(LCD_SECOND_PROMPT, LCD_KIND_PROMPT);
  const size_t room = kAnswerSize - std::min(length + 1, kAnswerSize);
  size_t added = 0;
  return reader(answer.data() + length, room, &added) != 0 ? length + std::min(added, room) : 0;
}

}  // namespace
}  // namespace tessel::description

using namespace tessel;
using namespace tessel::description;

sword lcddrv(const lcdcallbacks* callbacks, const char* first_byte, const char* last_byte,
             void* open_first, void* open_second, sb4 open_third, ub4* error_item,
             const char** error_position, ub4 open_fourth, lcdreader reader, void* user,
             const lcdmessages* message_table, const void* message_context) {
  if (error_item != nullptr) *error_item = 0;
  if (error_position != nullptr) *error_position = nullptr;
  const Messages messages(*message_table, message_context);
  lcdhandle handle{};
  ub4 unused = 0;
  if (const sword status = callbacks->open(&handle, open_first, open_second, open_third,
                                           open_fourth, &unused, user)) {
    messages.report_end({status});
    return status;
  }

  const bool is_empty = first_byte == nullptr || last_byte < first_byte;
  const size_t size = is_empty ? 0 : last_byte - first_byte + 1;
  const Owned<char> copy = allocate_array<char>(size);
  runtime::LanguageData data;
  lxhnd language;
  if (!copy || !data.take_shared() || !runtime::build_language(nullptr, language, data.area())) {
    messages.report_end({LCD_OUT_OF_MEMORY});
    return LCD_OTHER_STATUS;
  }
  copy_bytes(copy.get(), byte_span(first_byte, size));

  const Scanner scanner{*callbacks, handle, user, messages, reader, language, *data.area()};
  Outcome outcome = scanner.scan(mutable_byte_span(copy.get(), size), 0);
  if (outcome.status == 0) outcome = scanner.complete();
  if (outcome.status == 0) return 0;

  if (error_item != nullptr) *error_item = outcome.item_number;
  if (error_position == nullptr) {
    messages.report_end(outcome);
  } else if (outcome.text.data() != nullptr) {
    *error_position = first_byte + (outcome.text.data() - copy.get());
  }
  return outcome.status;
}

void* slcdalloc(size_t size) { return ssMemMalloc(size); }
void slcdfree(void* block) { ssMemFree(block); }
