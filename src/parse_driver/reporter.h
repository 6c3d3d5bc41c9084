// Makes the messages for the error handler and the trace function.
#pragma once

#include <initializer_list>

#include "base/byte_writer.h"
#include "parse_driver/parse.h"

namespace tessel::parse_driver {

// The size is part of the span's type, so a buffer of another length does not compile.
inline constexpr size_t kDumpSize = 512;

// The actions or the states as a terminated text, cut after whole items.
void dump_actions(const pzcore& core, std::span<char, kDumpSize> text);
void dump_stack(const pzcore& core, std::span<char, kDumpSize> text);

// The mask holds 32 tokens to a word: token 37 is bit 5 of word 1. The caller must keep `token`
// within the mask, as nothing here checks it.
inline bool is_expected(const pzcore& core, int token) {
  return (core.expected_mask[token / 32] >> (token % 32) & 1) != 0;
}

template <typename Context>
class Reporter {
 public:
  explicit Reporter(Context& context) : parse_(context) {}

  // A message about the tokens of these numbers.
  void report(int code, pztoken* token, std::initializer_list<int> numbers) const {
    // Leaving before make_message means that nothing is allocated or counted when no handler is
    // there to receive it.
    if (parse_.context.on_error == nullptr) return;
    pzmessage* message = make_message(code, numbers.size());
    for (const int number : numbers) add_token(*message, number);
    parse_.context.on_error(parse_.core.user, message->number, 0, token, message);
  }

  // The offending token's number, and those in the mask.
  void report_expected(pztoken* token, int offending) const {
    if (parse_.context.on_error == nullptr) return;
    const auto for_each_listed = [this](auto visit) {
      // The newer interface leaves the error token itself out of the list; the older one includes
      // it if its bit is set.
      const int first = kIsNewer<Context> ? PZ_TOKEN_ERROR + 1 : PZ_TOKEN_ERROR;
      for (int number = first; number <= parse_.core.highest_token; ++number) {
        if (is_expected(parse_.core, number)) visit(number);
      }
    };
    // The list is walked twice: once to size the single allocation, once to fill it. The count
    // starts at 1 for the offending token, so three expected tokens make four arguments, with the
    // offending one first.
    size_t count = 1;
    for_each_listed([&](int) { ++count; });
    pzmessage* message = make_message(PZ_MESSAGE_EXPECTED, count);
    add_token(*message, offending);
    for_each_listed([&](int number) { add_token(*message, number); });
    const bool is_final = kIsNewer<Context> && parse_.context.recovery == 0;
    parse_.context.on_error(parse_.core.user, message->number, is_final ? PZ_SEVERITY_FINAL : 0,
                            token, message);
  }

  bool is_tracing() const { return parse_.context.tracing != 0 && parse_.context.trace != nullptr; }

  void trace(int event, const char* text = nullptr, std::optional<int> state = {}) const {
    if (is_tracing()) send_trace(event, text, state);
  }

  void trace_token(int event, int number, std::optional<int> state = {}) const {
    if (is_tracing()) send_trace(event, parse_.tables.token_names[number], state);
  }

  // An action on the token `number`, before it is taken.
  void trace_action(pzaction action, int number) const {
    // trace and trace_token test this again, but without the early return the rule text and state
    // would be looked up even with tracing off.
    if (!is_tracing()) return;
    if (action.kind == PZ_ACTION_SHIFT) {
      trace_token(PZ_TRACE_SHIFT, number, action.value);
    } else if (action.kind == PZ_ACTION_REDUCE) {
      trace(PZ_TRACE_REDUCE, parse_.tables.rule_texts[action.value],
            parse_.state_after(action.value));
    } else {
      trace(PZ_TRACE_ERROR);
    }
  }

  void trace_dumps() const {
    if (!kIsNewer<Context> || !is_tracing()) return;
    char text[kDumpSize];
    // One buffer serves both dumps, because send_trace copies the text into the message before it
    // returns.
    dump_actions(parse_.core, text);
    trace(PZ_TRACE_ACTIONS, text);
    dump_stack(parse_.core, text);
    trace(PZ_TRACE_STACK, text);
  }

 private:
  // Without arguments so far, but with room for `count` and a terminated text behind them.
  pzmessage* make_message(int code, size_t count, size_t text_length = 0) const {
    if (parse_.context.outstanding_messages == UINT16_MAX) parse_.fail();
    // A text of 5 characters with a state needs two arguments and 6 bytes. With a count of 0 there
    // is no tail, and text_length is ignored.
    const size_t tail = count == 0 ? 0 : count * sizeof(pzargument) + text_length + 1;
    auto* message = static_cast<pzmessage*>(parse_.allocate(sizeof(pzmessage) + tail));
    message->context = &parse_.context;
    message->number = parse_.core.message_base + code;
    message->count = 0;
    ++parse_.context.outstanding_messages;
    return message;
  }

  // Does not check the room: a caller may add no more arguments than the `count` it gave
  // make_message. The returned reference is for setting the value, which starts as a null text.
  static pzargument& add(pzmessage& message, ub4 kind) {
    pzargument* arguments = message.arguments;
    return arguments[message.count++] = {kind, {.text = nullptr}};
  }

  // The argument is a message number, not a text: the token's number is an offset from
  // token_name_base.
  void add_token(pzmessage& message, int number) const {
    add(message, PZ_ARGUMENT_MESSAGE).value.number = parse_.core.token_name_base + number;
  }

  // Calls the trace function without a test, so callers must have checked is_tracing.
  [[gnu::noinline]] void send_trace(int event, const char* text, std::optional<int> state) const {
    const size_t count = (text != nullptr ? 1 : 0) + (state ? 1 : 0);
    const size_t length = text != nullptr ? std::strlen(text) : 0;
    pzmessage* message = make_message(event, count, length);
    if (text != nullptr) {
      // The copy goes behind the room for all arguments, so with a state as well it starts after
      // two slots, not one.
      char* copy = reinterpret_cast<char*>(message + 1) + count * sizeof(pzargument);
      std::memcpy(copy, text, length + 1);
      add(*message, PZ_ARGUMENT_TEXT).value.text = copy;
    }
    // The state follows the text, so it is the first argument when there is no text.
    if (state) add(*message, PZ_ARGUMENT_INTEGER).value.number = *state;
    parse_.context.trace(parse_.core.user, message->number, 0, nullptr, message);
  }

  Parse<Context> parse_;
};

}  // namespace tessel::parse_driver
