// Prints a program, for those who debug a pattern.
#include <cstdio>

#include "regex/program.h"

namespace tessel::regex {
namespace {

// The precision bounds the output, since a span need not end in a null byte; a null byte within
// the text would still cut the output short.
void print_text(ByteSpan text) {
  std::printf("%.*s", static_cast<int>(text.size()), as_text(text).data());
}

// Prints its own target, unlike the other arcs. Bounds of 2 and 5 on counter 0 with target 7 give
// {2, 5} C0-> 7. A reset is tested first and shows no bounds.
void print_interval(const Arc& arc) {
  const auto& interval = record_in<IntervalArgument>(arc.argument().data());
  if (arc.flags & LXREG_INTERVAL_RESET) {
    std::printf("{DUMMY}");
  } else if (arc.flags & LXREG_INTERVAL_EXACTLY) {
    std::printf("{%d}", interval.lower);
  } else if (arc.flags & LXREG_INTERVAL_AT_LEAST) {
    std::printf("{%d,}", interval.lower);
  } else {
    std::printf("{%d, %d}", interval.lower, interval.upper);
  }
  std::printf(" C%d-> %d", interval.counter, arc.target);
}

void print_list(const Arc& arc) {
  if (arc.flags > LXREG_LIST_NEGATED) {
    std::printf("[ERROR]");
    return;
  }
  const auto& entry = record_in<ListEntry>(arc.argument().data());
  // At most the first entry is shown, and only if it is a character; otherwise the word LIST
  // stands for the members. An arc of length 0 has no entry, so the length is tested before the
  // kind.
  const bool shows_entry = arc.length != 0 && entry.kind == LXREG_ENTRY_CHARACTER;
  std::printf("%s", arc.flags == LXREG_LIST_NEGATED ? "[^" : "[");
  print_text(shows_entry ? entry.first() : byte_span("LIST"));
  std::printf("]");
}

// Cases that break get the common target at the end. An accepting arc and an unknown opcode return
// without one, and an interval has printed its own.
void print_arc(const Arc& arc) {
  switch (arc.opcode) {
    case LXREG_OP_ACCEPT: std::printf("1"); return;
    case LXREG_OP_INTERVAL: print_interval(arc); return;
    case LXREG_OP_LITERAL: print_text(arc.argument()); break;
    case LXREG_OP_ANY: std::printf("."); break;
    case LXREG_OP_LIST: print_list(arc); break;
    case LXREG_OP_START_ANCHOR: std::printf("^"); break;
    case LXREG_OP_END_ANCHOR: std::printf("$"); break;
    case LXREG_OP_BACK_REFERENCE: std::printf("\\%d", arc.flags); break;
    case LXREG_OP_GROUP: std::printf("%s", arc.flags == LXREG_GROUP_OPENS ? "(" : ")"); break;
    default: std::printf("UNKNOWN OPCODE"); return;
  }
  std::printf(" -> %d", arc.target);
}

}  // namespace
}  // namespace tessel::regex

// Prints nothing without a program. Otherwise each state has a line with its arcs in order of
// preference, such as (0) a -> 1 | b -> 2.
void lxregdumppat(const lxregex* regex) {
  using namespace tessel::regex;
  if (regex->program == nullptr) return;
  for (int state = 0; state < regex->state_count; ++state) {
    std::printf("(%d) ", state);
    for (const Arc* arc = first_arc(*regex, state); arc != nullptr; arc = arc->alternative()) {
      print_arc(*arc);
      std::printf("%s", arc->alternative() != nullptr ? " | " : "\n");
    }
  }
}
