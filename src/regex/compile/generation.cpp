// Writes the program of the reduced states, and looks at how it begins.
#include <bitset>

#include "regex/compile/passes.h"
#include "regex/match/kept_plan.h"
#include "regex/program.h"

namespace tessel::regex {
namespace {

// The default serves kNothing, which write_choice() passes on for an accepting arc.
uint8_t opcode_of(Kind kind) {
  switch (kind) {
    case Kind::kLiteral: return LXREG_OP_LITERAL;
    case Kind::kList: return LXREG_OP_LIST;
    case Kind::kAny: return LXREG_OP_ANY;
    case Kind::kStartAnchor: return LXREG_OP_START_ANCHOR;
    case Kind::kEndAnchor: return LXREG_OP_END_ANCHOR;
    case Kind::kBackReference: return LXREG_OP_BACK_REFERENCE;
    case Kind::kInterval: return LXREG_OP_INTERVAL;
    case Kind::kGroup: return LXREG_OP_GROUP;
    default: return LXREG_OP_ACCEPT;
  }
}

// Writes states one after another into a fixed buffer, so the size of program() before a
// write_state() is the offset of that state. The buffer never moves, which keeps last_arc_ valid
// while further arcs are added.
class Generator {
 public:
  Generator(const Lexer& lexer, const ExpressionStore& store, const States& states)
      : lexer_(lexer), store_(store), states_(states) {}

  ByteSpan program() const { return out_.written(); }

  // Flattens the state's alternations from the left. A choice that is met again is left out.
  sb4 write_state(Expression state) {
    last_arc_ = nullptr;
    std::bitset<kMaxExpressions> met;
    // Each expression is expanded at most once, and an expansion adds one net entry, so the stack
    // cannot outgrow kMaxExpressions + 1.
    Expression pending[kMaxExpressions + 1];  // an alternation puts two in place of one
    pending[0] = state;
    for (size_t count = 1; count != 0;) {
      const Expression choice = pending[--count];
      if (met[choice]) continue;
      met[choice] = true;
      const Term term = store_.term(choice);
      if (term.kind == Kind::kAlternation) {
        // The left side goes on top, so arcs come out in the order of the alternatives: (a|b)|c is
        // written as a, b, c.
        pending[count++] = term.right();
        pending[count++] = term.left();
      } else if (const sb4 error = write_choice(term)) {
        return error;
      }
    }
    // Happens when alternations lead only to each other. Readers such as start_up_flags() count on
    // a first arc in each state.
    if (last_arc_ == nullptr) return LXREG_ERROR_UNUSABLE;
    last_arc_->marker = LXREG_ARC_LAST;
    return 0;
  }

 private:
  // A state's choice has one of three shapes: nothing, which accepts; a lone atom, whose arc leads
  // to the accepting state; or an atom followed by the state on the right. reduce() must have left
  // no other shape.
  sb4 write_choice(Term term) {
    if (term.kind == Kind::kNothing) return write_arc(term, 0);
    if (term.is_atom()) return write_arc(term, states_.number_of(kEmpty));
    return write_arc(store_.term(term.left()), states_.number_of(term.right()));
  }

  sb4 write_arc(Term atom, uint16_t target) {
    const size_t start = out_.size();
    // The header is reserved first, so that the argument lands right behind it. Its length is
    // known only afterwards and leaves out the header: for a group it is sizeof(GroupArgument).
    if (!out_.fill(0, sizeof(Arc))) return LXREG_ERROR_TOO_COMPLEX;
    Arc& arc = record_in<Arc>(buffer_ + start);
    arc = {opcode_of(atom.kind), atom.flags, target, LXREG_ARC_MORE};
    if (const sb4 error = write_argument(atom, arc)) return error;
    arc.length = out_.size() - start - sizeof(Arc);
    last_arc_ = &arc;
    // The appends of the argument are not checked one by one; the writer remembers an overflow
    // until here.
    return out_.overflowed() ? LXREG_ERROR_TOO_COMPLEX : 0;
  }

  sb4 write_argument(Term atom, Arc& arc) {
    const auto& [first, second, third] = atom.operands;
    Lexer::Bytes bytes;
    if (atom.kind == Kind::kLiteral) {
      out_.append(lexer_.narrow(lexer_.text({first, second}), bytes));
    } else if (atom.kind == Kind::kInterval) {
      const IntervalArgument interval{first, second, third};
      out_.append(byte_span(&interval, IntervalArgument::length_for(atom.flags)));
    } else if (atom.kind == Kind::kGroup) {
      const GroupArgument group{first};
      out_.append(byte_span(&group, sizeof group));
    } else if (atom.kind == Kind::kList) {
      const Symbols text = lexer_.text({first, second});
      // The ^ becomes a flag and is cut from the entries. This serves class escapes too, as \D
      // arrives here as the text ^[:digit:].
      const bool negated = !text.empty() && text[0].ascii == '^';
      if (negated) arc.flags = LXREG_LIST_NEGATED;
      return write_list_entries(lexer_, text.subspan(negated ? 1 : 0),
                                lexer_.narrow(text, bytes).size(), out_);
    }
    return 0;
  }

  const Lexer& lexer_;
  const ExpressionStore& store_;
  const States& states_;
  uint8_t buffer_[LXREG_MAX_PROGRAM_BYTES];
  ByteWriter out_{buffer_, sizeof buffer_};
  Arc* last_arc_ = nullptr;
};

// Whether a ^ may match after a line feed. It does so only where the match starts.
bool seeks_line_starts(const lxregex& regex) {
  if (!(regex.flags & LXREG_MULTI_LINE)) return false;
  for (size_t state = 0; state < regex.state_count; ++state) {
    for (const Arc* arc = first_arc(regex, state); arc != nullptr; arc = arc->alternative()) {
      // Flags of 0 mean a plain ^; the lexer gives \A a flag of its own.
      if (arc->opcode == LXREG_OP_START_ANCHOR && arc->flags == 0) return true;
    }
  }
  return false;
}

void* allocate(const lxregex& regex, size_t bytes) {
  return regex.memory.allocate(regex.memory.allocate_context, bytes);
}

}  // namespace

// A state's number is its place in `states`, and the state table maps it to the byte offset of its
// first arc. On an error, what was allocated stays in regex for lxregfree().
sb4 generate(const Lexer& lexer, const ExpressionStore& store, const States& states,
             lxregex& regex) {
  regex.state_table = static_cast<ub2*>(allocate(regex, states.count() * sizeof(ub2)));
  if (regex.state_table == nullptr) return LXREG_ERROR_TOO_COMPLEX;
  regex.state_count = states.count();

  Generator generator(lexer, store, states);
  for (size_t number = 0; number < states.count(); ++number) {
    regex.state_table[number] = generator.program().size();
    if (const sb4 error = generator.write_state(states[number])) return error;
  }

  const ByteSpan program = generator.program();
  // Asks for the keeper's room together with the program's, while program_length counts the arcs
  // alone.
  regex.program = static_cast<ub1*>(allocate(regex, PlanKeeper::size_with_program(program.size())));
  if (regex.program == nullptr) return LXREG_ERROR_TOO_COMPLEX;
  copy_bytes(regex.program, program);
  regex.program_length = program.size();
  PlanKeeper::prepare(regex);
  return 0;
}

ub4 start_up_flags(const lxregex& regex) {
  if (!(regex.flags & LXREG_PERIOD_MATCHES_LINE_FEED) || (regex.flags & LXREG_ANCHORED)) return 0;
  // Follows the periods that every match must begin with.
  size_t state = 0;
  // The count of states bounds the walk, so a longer cycle of periods ends too. If state 0 has a
  // single period arc to state 1, and state 1 has one to itself, the result is LXREG_LEADING_LOOP.
  for (size_t passed = 0; passed < regex.state_count; ++passed) {
    const Arc* const first = first_arc(regex, state);
    for (const Arc* arc = first; arc != nullptr; arc = arc->alternative()) {
      if (arc->opcode == LXREG_OP_ANY && arc->target == state) {
        return seeks_line_starts(regex) ? 0 : LXREG_LEADING_LOOP;
      }
    }
    // With a second arc there is no longer one path that every match must take.
    if (first->alternative() != nullptr) break;
    if (first->opcode == LXREG_OP_START_ANCHOR) {
      // In multi-line mode a plain ^ may also match after a line feed, so only an anchor with a
      // flag, such as \A, ties the match to the start.
      const bool at_any_line = (regex.flags & LXREG_MULTI_LINE) && first->flags == 0;
      return at_any_line ? 0 : LXREG_ANCHORED;
    }
    if (first->opcode != LXREG_OP_ANY) break;
    state = first->target;
  }
  return 0;
}

}  // namespace tessel::regex
