// A small grammar with an error token, and a client of the parse driver that runs it on a text in
// which each character is a token: "a" a name, a digit, "=", ";", "+", and the keyword "k".
//
//   SumParser<pzctx7> parser("a=1+2;");
//   parser.context().recovery = 1;
//   parser.run();                          // 0, and parser.sums is {3}
//
// Tokens and the driver's memory are blocks of the system's heap, and are counted.
#pragma once

#include <tesselcore/parse_driver.h>

#include <array>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

namespace tessel::test {

// Builds the parse tables for the rules below. A state either shifts, through the packed table, or
// reduces by its default action. For "a=1;" the states run 0, 1, 4, 7, 8, then 9 once the digit is
// a sum, 10 after the semicolon, 5 for the item, and 1 again for the longer list.
struct SumGrammar {
  static constexpr std::string_view kCodes = "?$!a0=;+k";  // by number; "0" is any digit
  static constexpr const char* kNames[] = {"?", "$", "!", "a", "0", "=", ";", "+", "k"};
  static constexpr const char* kRules[] = {
      "",          "accept: list $", "list: list item", "list:",    "item: a = sum ;",
      "item: ! ;", "sum: sum + 0",   "sum: 0",          "item: k ;"};
  // Nonterminals are numbered 0 accept, 1 list, 2 item and 3 sum.
  static constexpr ub2 kLeftSides[] = {0, 0, 1, 1, 2, 2, 3, 3, 2};
  static constexpr sb2 kRightLengths[] = {0, 2, 2, 0, 4, 2, 3, 1, 2};
  // By state, the rule to reduce by. 0 stands in the states that have shifts.
  static constexpr sb2 kDefaultActions[] = {3, 0, 1, 0, 0, 2, 5, 0, 7, 0, 4, 0, 0, 8, 6};
  // By nonterminal. A list leads to state 1, an item to 5 and a sum to 9 wherever they occur, so
  // no goto needs an entry in the packed table.
  static constexpr sb2 kDefaultGotos[] = {-1, 1, 5, 9};
  static constexpr sb2 kGotoBases[] = {PZ_NO_BASE, PZ_NO_BASE, PZ_NO_BASE, PZ_NO_BASE};
  static constexpr size_t kStates = std::size(kDefaultActions);

  std::array<sb2, kStates> bases;
  std::array<sb2, kStates * kCodes.size()> packed{}, check{};
  std::array<sb2, kCodes.size()> codes;
  std::array<sb2, 256> map;

  SumGrammar() {
    map.fill(PZ_TOKEN_ERROR);
    for (size_t number = 0; number < kCodes.size(); ++number) {
      codes[number] = kCodes[number];
      // Number 0 is left out, so "?" in a text stays an invalid token.
      if (number != 0) map[kCodes[number]] = static_cast<sb2>(number);
    }
    bases.fill(PZ_NO_BASE);
    check.fill(-1);
    const int shifts[][3] = {{1, '$', 2},  {1, '!', 3},   {1, 'a', 4},  {1, 'k', 11},
                             {3, ';', 6},  {4, '=', 7},   {7, '0', 8},  {9, ';', 10},
                             {9, '+', 12}, {11, ';', 13}, {12, '0', 14}};
    for (const auto& [state, code, next] : shifts) {
      // Each state has a row of nine places, so rows cannot overlap. State 4 starts at 36, and
      // "=", number 5, puts its next state 7 at 41. `check` holds the token number there, which
      // tells a real entry from an empty place.
      bases[state] = static_cast<sb2>(state * kCodes.size());
      packed[bases[state] + map[code]] = static_cast<sb2>(next);
      check[bases[state] + map[code]] = map[code];
    }
  }

  pztables tables() const {
    return {.default_actions = kDefaultActions,
            .default_gotos = kDefaultGotos,
            .action_bases = bases.data(),
            .goto_bases = kGotoBases,
            .packed = packed.data(),
            .check = check.data(),
            .left_sides = kLeftSides,
            .right_lengths = kRightLengths,
            .token_map = map.data(),
            .token_codes = codes.data(),
            .rule_texts = kRules,
            .token_names = kNames};
  }
};

template <typename Context>
class SumParser {
 public:
  static constexpr bool kIsNewer = std::is_same_v<Context, pzctx7>;
  static constexpr int kThrown = -1;
  static constexpr ub2 kTokenNameBase = 200;

  pzcallbacks7 callbacks = {{next, allocate, reallocate, release, on_trace, on_error}};
  // Both counts go down with each use and act on meeting 0, so -1 never acts. With 2, two
  // allocations succeed, the third fails, and later ones succeed again.
  long allocations_left = -1;  // the one that finds 0 fails
  long calls_left = -1;        // the request for a token or the message that finds 0 throws
  bool keeps_messages = false;

  std::vector<long> sums;
  std::string errors;              // "101 ;a0|109 ;|": numbers, and the tokens that they name
  std::vector<std::string> trace;  // numbers and texts
  std::vector<pzmessage*> kept;
  ub4 first_severity = 0;
  long live_blocks = 0;
  long live_tokens = 0;

  explicit SumParser(std::string_view text) : text_(text) {
    // The contexts point into these tables, so they are static and outlive the parsers.
    static const SumGrammar grammar;
    lemctx* error_context = lpminit()->errors->context;
    // Coming from allocate(), the context and the mask below count in `live_blocks`, as the
    // driver's own blocks do.
    context_ = new (allocate(this, sizeof(Context))) Context{};
    // A stack entry is a pzentry with its long value behind it. `entry_size`, `value_size` and the
    // two copy functions below must agree on that.
    context_->core = {.version = kIsNewer ? 2U : 1U,
                      .program = lpminit(),
                      .errors = error_context,
                      .facility = lemfaa(error_context, nullptr, "TEST", "SUM", 1, 2),
                      .user = this,
                      .top = -1,
                      .entry_size = sizeof(pzentry) + sizeof(long),
                      .token_name_base = kTokenNameBase,
                      .value_size = sizeof(long),
                      .nonterminal_count = 4,
                      .highest_token = SumGrammar::kCodes.size() - 1,
                      .expected_mask = static_cast<ub4*>(allocate(this, sizeof(ub4)))};
    context_->last_packed = grammar.packed.size() - 1;
    // One word has room for a bit for each of the nine tokens.
    context_->mask_words = 1;
    context_->mode = PZ_MODE_RUNNING;
    context_->tables = grammar.tables();
    context_->reduce = reduce;
    context_->copy_value = copy<sizeof(long)>;
    context_->copy_entry = copy<sizeof(pzentry) + sizeof(long)>;
  }

  Context& context() const { return *context_; }

  // The driver's result, or kThrown.
  int parse(bool single_step = false) {
    lemctx* error_context = context_->core.errors;
    lemframe frame;
    // A throw from a callback jumps back here over the driver's calls. The records are deleted,
    // and the caller sees kThrown.
    if (setjmp(frame.jump) != 0) {
      lemces(error_context);
      return kThrown;
    }
    lemptfs(error_context->frames, &frame);
    sb1 result = 0;
    long value = 0;
    if constexpr (kIsNewer) {
      pz5ckcallb7(context_, &callbacks);
      pz5strt7(context_, this, &result, single_step, &value);
    } else {
      pz5ckcallb(context_, &callbacks.common);
      pz5strt(context_, this, &result, single_step, &value);
    }
    lemptfr(error_context->frames, &frame);
    return result;
  }

  void end() {
    if constexpr (kIsNewer) pz5ctxfr7(context_);
    if constexpr (!kIsNewer) pz5ctxfr(context_);
    // Tokens pushed back and not read again belong to this parser, so they are released here.
    // Whoever calls parse() directly has to call end() as well.
    for (pztoken* token : pushed_back_) next(this, PZ_REQUEST_RELEASE, token);
  }

  int run() {
    const int result = parse();
    end();
    return result;
  }

 private:
  static SumParser& self(void* user) { return *static_cast<SumParser*>(user); }
  template <typename Record>
  static long& value_of(Record* record) {
    return *static_cast<long*>(PZ_VALUE(record));
  }
  template <size_t kSize>
  static void* copy(void* target, const void* source) {
    return std::memcpy(target, source, kSize);
  }

  static void* allocate(void* user, size_t size) { return reallocate(user, nullptr, size); }
  static void* reallocate(void* user, void* block, size_t size) {
    if (self(user).allocations_left-- == 0) return nullptr;
    // Resizing a block leaves the count alone, since the block still has to be released just once.
    if (block == nullptr) ++self(user).live_blocks;
    return std::realloc(block, size);
  }
  static void release(void* user, void* block) {
    --self(user).live_blocks;
    std::free(block);
  }

  void maybe_throw() {
    if (calls_left-- == 0) lempop(context_->core.errors, nullptr, 1);
  }

  pztoken* make_token(sb2 code, long value) {
    ++live_tokens;
    // The value lies directly behind the token, in the same block.
    auto* token = new (std::malloc(sizeof(pztoken) + sizeof(long))) pztoken{code};
    value_of(token) = value;
    return token;
  }

  pztoken* read() {
    // The token pushed back last is read first.
    if (!pushed_back_.empty()) {
      pztoken* token = pushed_back_.back();
      pushed_back_.pop_back();
      return token;
    }
    // Past the end of the text, each read gives another "$".
    const auto c = static_cast<uint8_t>(position_ < text_.size() ? text_[position_++] : '$');
    // Digits share the code "0" and differ in their value: "7" becomes code "0" with value 7.
    return c >= '0' && c <= '9' ? make_token('0', c - '0') : make_token(c, 0);
  }

  // Serves the driver's four kinds of request. Getting or copying a token may throw; pushing back
  // and releasing do not, and they demand a token that nothing refers to any more. A copy has the
  // code of its model, but the value 0.
  static pztoken* next(void* user, ub4 request, pztoken* token) {
    if (request == PZ_REQUEST_NEXT || request == PZ_REQUEST_COPY) self(user).maybe_throw();
    if (request == PZ_REQUEST_NEXT) return self(user).read();
    if (request == PZ_REQUEST_COPY) return self(user).make_token(token->code, 0);
    if (token->references != 0) std::abort();
    if (request == PZ_REQUEST_PUSH_BACK) {
      self(user).pushed_back_.push_back(token);
    } else {
      --self(user).live_tokens;
      std::free(token);
    }
    return nullptr;
  }

  // Replaces the entries of a rule's right side by one for its left side. The value is that of the
  // first symbol, plus the digit for "sum + 0": with 1 and 2 on the stack, 3 is pushed.
  static void reduce(void* opaque, ub2 rule, pztoken*) {
    Context& context = *static_cast<Context*>(opaque);
    pzcore& core = context.core;
    const int length = SumGrammar::kRightLengths[rule];
    // The popped entries stay readable until the push below: symbol(0) is the first of them, and
    // symbol(-1) the entry that remains underneath.
    core.top -= length;
    const auto symbol = [&](int index) { return PZ_ENTRY(&core, core.top + 1 + index); };
    long value = length != 0 ? value_of(symbol(0)) : 0;
    if (rule == 4) self(core.user).sums.push_back(value_of(symbol(2)));
    if (rule == 6) value += value_of(symbol(2));
    // Starts at 1 because the first symbol's token, with its reference, passes to the new entry.
    for (int index = 1; index < length; ++index) {
      pztoken* token = symbol(index)->token;
      if (token == nullptr || --token->references != 0) continue;
      // The context must not keep a pointer to a token that is about to be freed.
      if (token == context.current_token) context.current_token = nullptr;
      next(core.user, PZ_REQUEST_RELEASE, token);
    }
    pztoken* first = symbol(length != 0 ? 0 : -1)->token;
    // An empty rule borrows the token of the entry underneath. Two entries then hold it, so it
    // gains a reference.
    if (length == 0 && first != nullptr) ++first->references;
    const ub2 left = SumGrammar::kLeftSides[rule];
    const ub2 below = symbol(-1)->state;
    if constexpr (kIsNewer)
      pz5spus7(&context, pz5goto7(&context, below, left), left, &value, first);
    if constexpr (!kIsNewer) pz5spus(&context, pz5goto(&context, below, left), left, &value, first);
  }

  std::string take(pzmessage* message) {
    std::string text = std::to_string(message->number) + " ";
    for (ub2 index = 0; index < pz7arlgc(message); ++index) {
      ub4 kind = 0;
      size_t length = 0;
      union {
        char text[512];
        ub4 number;
      } argument;
      pz7arlge(message, index, &kind, &length, &argument, sizeof argument);
      if (kind == PZ_ARGUMENT_TEXT) text += argument.text;
      // Token names are numbered from 200, so 206 stands for ";".
      if (kind == PZ_ARGUMENT_MESSAGE) text += SumGrammar::kCodes[argument.number - kTokenNameBase];
    }
    // A kept message then belongs to the test, which has to free it.
    if (keeps_messages) {
      kept.push_back(message);
    } else {
      (kIsNewer ? pz7arlfr : pz5arlfr)(message);
    }
    return text;
  }

  static void on_error(void* user, ub2, ub4 severity, pztoken* token, pzmessage* message) {
    if (token != nullptr && token->references < 0) std::abort();
    if (self(user).errors.empty()) self(user).first_severity = severity;
    self(user).errors += self(user).take(message) + "|";
    // Comes last, since the jump skips whatever follows: by now the message has been noted and
    // either kept or freed.
    self(user).maybe_throw();
  }

  static void on_trace(void* user, ub2, ub4, pztoken*, pzmessage* message) {
    self(user).trace.push_back(self(user).take(message));
    self(user).maybe_throw();
  }

  std::string text_;
  size_t position_ = 0;
  std::vector<pztoken*> pushed_back_;
  Context* context_;
};

// The stack patch that lets the keyword be a name.
inline void keyword_as_name(void*, ub4, sb2* probe, sb2* replacement, sb2* trigger, sb2* excluded,
                            sb2* fallback) {
  *probe = *replacement = *fallback = 'a';
  *trigger = 'k';
  *excluded = '+';
}

}  // namespace tessel::test
