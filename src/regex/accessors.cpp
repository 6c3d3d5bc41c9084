// The records of program.h, for callers in C.
#include "regex/program.h"

using namespace tessel;
using namespace tessel::regex;

namespace {

// As with strchr, a result may be written through if the argument may.
ub1* writable(const void* place) { return static_cast<ub1*>(const_cast<void*>(place)); }

}  // namespace

// The byte pointer must be the start of an arc. The getters and setters work on the record in
// place and check nothing, neither the pointer nor the value.
ub4 lxregsergop(const ub1* arc) { return record_in<Arc>(arc).opcode; }
void lxregsersop(ub1* arc, ub4 opcode) { record_in<Arc>(arc).opcode = opcode; }
ub4 lxregsergfl(const ub1* arc) { return record_in<Arc>(arc).flags; }
void lxregsersfl(ub1* arc, ub4 flags) { record_in<Arc>(arc).flags = flags; }
ub4 lxregsergst(const ub1* arc) { return record_in<Arc>(arc).target; }
void lxregsersst(ub1* arc, ub4 state) { record_in<Arc>(arc).target = state; }
ub4 lxregsergln(const ub1* arc) { return record_in<Arc>(arc).length; }
void lxregsersln(ub1* arc, ub4 length) { record_in<Arc>(arc).length = length; }

// The argument begins right behind the fixed part of the arc, whatever its opcode.
ub1* lxregsergar(const ub1* arc) { return writable(arc + sizeof(Arc)); }
// Copies the bytes and no more: the arc's length is set separately, with lxregsersln(), and the
// room behind the arc must already be there.
void lxregsersar(ub1* arc, const void* argument, size_t length) {
  copy_bytes(lxregsergar(arc), byte_span(argument, length));
}

ub1* lxregsergem(const ub1* arc) { return writable(record_in<Arc>(arc).end()); }
ub1* lxregsergmv(const ub1* arc) { return writable(record_in<Arc>(arc).alternative()); }
// The result is the end of the arc, as from lxregsergem(), and not the place of the marker.
ub1* lxregsersmv(ub1* arc, ub4 marker) {
  record_in<Arc>(arc).marker = marker;
  return lxregsergem(arc);
}

ub4 lxregserglstln1(const ub1* entry) { return record_in<ListEntry>(entry).first_length; }
void lxregserslstln1(ub1* entry, ub4 length) { record_in<ListEntry>(entry).first_length = length; }
ub4 lxregserglstln2(const ub1* entry) { return record_in<ListEntry>(entry).second_length; }
void lxregserslstln2(ub1* entry, ub4 length) { record_in<ListEntry>(entry).second_length = length; }

// Null for an entry that has no text of its own, such as a character class, which its kind
// describes in full.
ub1* lxregserglstar1(const ub1* entry) {
  const auto& fields = record_in<ListEntry>(entry);
  const bool has_text = fields.kind == LXREG_ENTRY_CHARACTER || fields.is_range() ||
                        fields.kind == LXREG_ENTRY_EQUIVALENCE;
  return has_text ? writable(entry + fields.head_size()) : nullptr;
}
// Unlike the getter, this does not look at the kind; it writes behind the head in any case.
void lxregserslstar1(ub1* entry, const void* text, size_t length) {
  copy_bytes(entry + record_in<ListEntry>(entry).head_size(), byte_span(text, length));
}
ub1* lxregserglstar2(const ub1* entry) {
  return writable(record_in<ListEntry>(entry).second().data());
}
// The second text lies behind the first, and its place is worked out from the entry's own fields.
// They must therefore be filled in before this is called.
void lxregserslstar2(ub1* entry, const void* text, size_t length) {
  copy_bytes(lxregserglstar2(entry), byte_span(text, length));
}

// `end` must be exactly where the last entry stops. It is compared for equality, so a bound that
// falls inside an entry would be stepped over.
ub1* lxregserglstnx(const ub1* entry, const ub1* end) {
  const ub1* next = entry + record_in<ListEntry>(entry).size();
  return next == end ? nullptr : writable(next);
}

// These take the address of the argument, as lxregsergar() returns it, and not that of the arc.
ub4 lxregsergintc(const ub1* argument) { return record_in<IntervalArgument>(argument).counter; }
void lxregsersintc(ub1* argument, ub4 counter) {
  record_in<IntervalArgument>(argument).counter = counter;
}
ub4 lxregsergintl(const ub1* argument) { return record_in<IntervalArgument>(argument).lower; }
void lxregsersintl(ub1* argument, ub4 lower) {
  record_in<IntervalArgument>(argument).lower = lower;
}
ub4 lxregsergintu(const ub1* argument) { return record_in<IntervalArgument>(argument).upper; }
void lxregsersintu(ub1* argument, ub4 upper) {
  record_in<IntervalArgument>(argument).upper = upper;
}
// Takes the arc, unlike its neighbours. The length depends on the arc's flags, so lxregsersfl()
// has to come first.
void lxregsersintlen(ub1* arc) { lxregsersln(arc, IntervalArgument::length_for(lxregsergfl(arc))); }

ub4 lxregsergsubx(const ub1* argument) { return record_in<GroupArgument>(argument).number; }
void lxregserssubx(ub1* argument, ub4 group) { record_in<GroupArgument>(argument).number = group; }
// This one takes the arc as well, but a group's argument has one fixed size, so the flags do not
// matter.
void lxregserssbxln(ub1* arc) { lxregsersln(arc, sizeof(GroupArgument)); }
