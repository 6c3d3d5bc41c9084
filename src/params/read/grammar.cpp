// The parameter grammar on the parse driver. Throws pass over all of this, so nothing here has a
// destructor.
#include "params/read/grammar_tables.h"
#include "params/read/read.h"
#include "parse_driver/parse.h"

namespace tessel::params::grammar {
namespace {

constexpr ub4 kVersion = 2;
constexpr ub2 kTokenNameBase = 112;
constexpr ub2 kHighestToken = std::size(kTokenCodes) - 1;
constexpr ub4 kFacilityNumber = 10000;

// A token's text, or a list.
union Value {
  // Tokens carry text, values and lists carry nodes. Nothing records which is set, so run_rule()
  // must choose by the rule.
  const char* text;
  lrmnode* nodes;
};

struct Entry {
  // Must come first: the driver reaches an entry through its fixed part and knows the whole only
  // by entry_size.
  pzentry fixed;
  Value value;
};

constexpr pzreduce kReductions[] = {lrmpzax};

constexpr pztables kTables = {.default_actions = kDefaultActions,
                              .default_gotos = kDefaultGotos,
                              .action_bases = kActionBases,
                              .goto_bases = kGotoBases,
                              .packed = kPacked,
                              .check = kCheck,
                              .left_sides = kLeftSides,
                              .right_lengths = kRightLengths,
                              .token_map = kTokenMap.data(),
                              .token_codes = kTokenCodes,
                              .rule_texts = kRuleTexts,
                              .token_names = kTokenNames,
                              .reductions = kReductions};

// symbols[0] is the leftmost symbol, so ID_STRING = list_of_vals has its key at 0 and its values
// at 2. The statuses of the actions are dropped here, since each action ends the read itself when
// it fails.
Value run_rule(lrmread* read, ub2 rule, std::span<const Entry> symbols) {
  const auto text = [&](size_t index) { return symbols[index].value.text; };
  const auto nodes = [&](size_t index) { return symbols[index].value.nodes; };
  switch (rule) {
    case kPositionalValues: lrmaipp(read, nodes(0)); break;
    case kValuesAfterFlag: lrmailp(read, nodes(1)); break;
    case kKeyedValues: lrmaikv(read, text(0), nodes(2)); break;
    case kFlag: lrmaikv(read, text(1), nullptr); break;
    case kHyphenKey: lrmaikv(read, text(1), nodes(2)); break;
    case kValueAfterEquals:
    case kParenthesised: return symbols[1].value;
    // Lists grow from the right: for a b c, b is joined to c and then a to b c. What goes in front
    // is one value or one parenthesised list.
    case kLongerList: return {.nodes = join(nodes(0), nodes(1))};
    case kCommentedValue: return {.nodes = lrmavlo(read, nodes(0), text(1))};
    case kWord:
    case kQuoted: return {.nodes = lrmavlc(read, text(0))};
    default: break;
  }
  // An empty rule yields zeros, that is no text and no nodes.
  return symbols.empty() ? Value{} : symbols[0].value;
}

// Returns the token of the entry that takes their place.
pztoken* pop(pzctx7& parse, std::span<const Entry> symbols) {
  parse.core.top -= std::ssize(symbols);
  // An empty rule has no token of its own, so its entry shares that of the one below, which takes
  // one more reference.
  if (symbols.empty()) {
    pztoken* below = PZ_ENTRY(&parse.core, parse.core.top)->token;
    if (below != nullptr) ++below->references;
    return below;
  }
  // The first symbol's reference passes to the new entry; only the others give theirs up.
  for (const Entry& symbol : symbols.subspan(1)) {
    pztoken* token = symbol.fixed.token;
    if (token == nullptr || --token->references != 0) continue;
    // Otherwise the driver would keep a pointer to a released token.
    if (parse.current_token == token) parse.current_token = nullptr;
    parse.source(parse.core.user, PZ_REQUEST_RELEASE, token);
  }
  return symbols[0].fixed.token;
}

void* allocate_for_driver(lrmread* read, const pzcallbacks7* callbacks, lpmctx& program,
                          size_t size) {
  lmmctx* memory = program.memory->context;
  void* block = callbacks != nullptr && callbacks->common.allocate != nullptr
                    ? callbacks->common.allocate(read, size)
                    : lmmmalloc(memory, lmmtophp(memory), size, 0, nullptr, 0);
  return block != nullptr ? std::memset(block, 0, size) : nullptr;
}

// The driver's own error, unless there was no memory to record it.
void forget_fatal_error(lemctx* errors) {
  char product[32] = {};
  lemgpd(errors, 1, product, sizeof product);
  // Only a record under this parser's own name is removed; an error of other code stays.
  if (std::string_view(product) == "lrmpzp") lemdec(errors, 1);
}

}  // namespace
}  // namespace tessel::params::grammar

using namespace tessel::params::grammar;

void lrmpzpk(lrmread* read, pzctx7* parse, lpmctx* program, ub8 reserved, ub2 substitute,
             const pzcallbacks7* callbacks, ub1 tracing) {
  // errors and facility are read back from the old core because this assignment replaces all of
  // it; the caller must have set them before.
  parse->core = {.version = kVersion,
                 .program = program,
                 .errors = parse->core.errors,
                 .facility = parse->core.facility,
                 .reserved = reserved,
                 .user = read,
                 .top = -1,
                 .save_count = -1,
                 .action_count = -1,
                 .entry_size = sizeof(Entry),
                 .token_name_base = kTokenNameBase,
                 .last_token_name = kTokenNameBase + kHighestToken,
                 .value_size = sizeof(Value),
                 .context_size = sizeof(pzctx7),
                 .nonterminal_count = std::size(kGotoBases),
                 .highest_token = kHighestToken,
                 .size_word = sizeof(Entry)};
  parse->last_packed = std::size(kPacked) - 1;
  // Tokens 0 to 12 fit into the 32 bits of one word, which is all that expected_mask gets below.
  parse->mask_words = 1;
  parse->mode = PZ_MODE_RUNNING;
  parse->substitute = static_cast<sb2>(substitute);
  parse->tracing = tracing;
  parse->tables = kTables;
  parse->reduce = lrmpzax;
  parse->copy_value = lrmpzpcval;
  parse->copy_entry = lrmpzpcste;
  pz5ckcallb7(parse, callbacks);
  parse->core.expected_mask =
      static_cast<ub4*>(allocate_for_driver(read, callbacks, *program, sizeof(ub4)));
  if (parse->core.expected_mask == nullptr || parse->core.facility == nullptr) {
    // Leaves by a throw, so the caller must have its frame in place.
    tessel::parse_driver::Parse(*parse).fail();
  }
}

sb1 lrmpzpparse(lrmread* read, const pzcallbacks7* callbacks, ub2 substitute, ub1 tracing) {
  lpmctx* program = tessel::params::context_of(*read).program;
  auto* const parse =
      static_cast<pzctx7*>(allocate_for_driver(read, callbacks, *program, sizeof(pzctx7)));
  if (parse == nullptr) return -1;
  lemctx* const errors = &read->errors;
  parse->core.errors = errors;
  parse->core.facility = lemfaa(errors, nullptr, "lrmpzp", "par", kFacilityNumber, kFacilityNumber);

  lemframe frame;
  // parse and errors are set before this point and not changed afterwards, so they still hold
  // after a jump back here.
  if (setjmp(frame.jump) == 0) {
    lemptfs(errors->frames, &frame);
    lrmpzpk(read, parse, program, 0, substitute, callbacks, tracing);
    // From here the call's record can free the parse if a callback leaves by a jump. The field is
    // cleared before each lrmpzpz() below, so that the parse is freed once.
    read->parse = parse;
    sb1 result = 0;
    Value unused;
    pz5strt7(parse, read, &result, 0, &unused);
    lemptfr(errors->frames, &frame);
    read->parse = nullptr;
    lrmpzpz(parse);
    return result;
  }
  // Read before the parse is freed. A failure of the driver ends as -1; anything else is thrown on
  // if an outer frame exists.
  const bool is_drivers_own = parse->status == -1;
  if (is_drivers_own) forget_fatal_error(errors);
  read->parse = nullptr;
  lrmpzpz(parse);
  if (!is_drivers_own && errors->frames->top != nullptr) lemprse(errors);
  return -1;
}

void lrmpzpz(pzctx7* parse) { pz5ctxfr7(parse); }

void lrmpzax(void* context, ub2 rule, pztoken*) {
  pzctx7& parse = *static_cast<pzctx7*>(context);
  const int length = kRightLengths[rule];
  // Entry 0 must stay underneath for the goto: three symbols need top to be 3 or more, so that
  // they lie at 1 to 3.
  if (parse.core.top < length) parse.mode = PZ_MODE_STOPPED;
  if (parse.mode != PZ_MODE_RUNNING || parse.had_error != 0) return;

  const auto* stack = static_cast<const Entry*>(parse.core.stack);
  // With top 5 and length 3 the symbols are entries 3 to 5, and pop() leaves top at 2.
  const std::span<const Entry> symbols(stack + parse.core.top + 1 - length, length);
  auto* read = static_cast<lrmread*>(parse.core.user);
  // An action's messages are about its first symbol, and not about the token that comes next.
  const ub4 latest_line = read->line;
  if (!symbols.empty() && symbols[0].fixed.token != nullptr) {
    read->line = symbols[0].fixed.token->long_word;
  }
  const Value value = run_rule(read, rule, symbols);
  read->line = latest_line;
  lrmpzpcval(parse.pushed_value, &value);
  pztoken* token = pop(parse, symbols);
  const ub2 nonterminal = kLeftSides[rule];
  // The goto starts from the state that pop() uncovered.
  pz5spus7(&parse, pz5goto7(&parse, stack[parse.core.top].fixed.state, nonterminal), nonterminal,
           parse.pushed_value, token);
}

void* lrmpzpcval(void* target, const void* source) {
  return std::memcpy(target, source, sizeof(Value));
}

void* lrmpzpcste(void* target, const void* source) {
  return std::memcpy(target, source, sizeof(Entry));
}
