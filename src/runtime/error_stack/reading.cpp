// Reading and trimming a stand-alone stack.
#include "runtime/error_stack/stack.h"

using namespace tessel::runtime;

namespace {

constexpr size_t kLongestNameFound = 9;

// Runs `action` with the mutex held.
template <typename Action>
void with_state(lekctx* context, Action action) {
  // Without a state the action does not run at all, so callers set their result to the "nothing
  // found" value beforehand.
  lekstate* state = state_of(context);
  if (state == nullptr) return;
  const OwnerLock lock = state->lock();
  action(*state);
}

// The records that positions reach: from the newest down to the barrier record, or all.
struct Reach {
  uint32_t count = 0;
  lekrecord* barrier = nullptr;
};

// The barrier record is counted as well. With five records and a barrier on the third newest the
// count is 3; without a barrier it is 5 and `barrier` is null.
Reach reach_of(const lekstate& state) {
  Reach reach;
  for (lekrecord& record : state.own_records()) {
    ++reach.count;
    if (record.barriers != 0) return {reach.count, &record};
  }
  return reach;
}

// Only its own thread changes or deletes a record, so that thread may read it without the lock.
lekrecord* find(lekctx* context, uint32_t position) {
  lekrecord* found = nullptr;
  with_state(context, [&](const lekstate& state) {
    for (lekrecord& record : state.own_records()) {
      // Positions count from 1 at the newest. A position of 0 wraps round to the largest number,
      // so it finds nothing. The barrier record can still be found, but none beneath it.
      if (--position == 0) found = &record;
      if (found != nullptr || record.barriers != 0) break;
    }
  });
  return found;
}

}  // namespace

// Leaves out the barrier record, which was there before the barrier was set. In the example of
// five records the result is 2, although position 3 can still be read.
ub4 lektged(lekctx* context) {
  Reach reach;
  with_state(context, [&](const lekstate& state) { reach = reach_of(state); });
  return reach.barrier != nullptr ? reach.count - 1 : reach.count;
}

ub4 lektget(lekctx* context, ub4 position) {
  const lekrecord* record = find(context, position);
  return record == nullptr ? ub4{LEM_KIND_NONE} : record->kind;
}

ub4 lektgsv(lekctx* context, ub4 position) {
  const lekrecord* record = find(context, position);
  return record == nullptr ? 0 : record->severity;
}

// The text belongs to the record, so the pointer is good only until the record is deleted. The
// same holds for the results of lektgse() and lektgnp().
const char* lektges(lekctx* context, ub4 position) {
  const lekrecord* record = find(context, position);
  return record == nullptr ? nullptr : record->code.c_str();
}

SlosError* lektgse(lekctx* context, ub4 position) {
  lekrecord* record = find(context, position);
  return record != nullptr && record->kind == LEM_KIND_EXCEPTION ? &record->os_error : nullptr;
}

// A position that finds nothing becomes a null record, for which copy_name() returns -1.
sb4 lektgef(lekctx* context, ub4 position, char* buffer, sb4 size) {
  return copy_name(find(context, position), &FacilityNames::facility, buffer, size);
}

sb4 lektgpd(lekctx* context, ub4 position, char* buffer, sb4 size) {
  return copy_name(find(context, position), &FacilityNames::product, buffer, size);
}

ub4 lektgpc(lekctx* context, ub4 position) {
  const lekrecord* record = find(context, position);
  return record == nullptr ? 0 : record->argument_count;
}

ub4 lektgnp(lekctx* context, ub4 position, ub4 number, void** value) {
  const lekrecord* record = find(context, position);
  // Arguments are numbered from 1. Checking the range here lets the loop below follow the links
  // without looking for their end.
  if (record == nullptr || number == 0 || number > record->argument_count) return 0;
  lekargument* argument = record->arguments;
  while (--number != 0) argument = argument->next;
  if (value != nullptr) {
    *value = argument->type == LEK_TEXT ? static_cast<void*>(argument->text.c_str())
                                        : &argument->integer;
  }
  // The type tells the caller how to read `value`: for LEK_TEXT it is the text itself, otherwise a
  // pointer to the integer. Passing null for `value` asks for the type alone.
  return argument->type;
}

// Looks for a message by its names and code, from position `from` towards older records, and
// returns its position or -1.
sb4 lektchk(lekctx* context, const char* product, const char* facility, const char* code,
            ub4 from) {
  if (state_of(context) == nullptr) return -1;
  if (product == nullptr || facility == nullptr || code == nullptr) {
    // The first missing argument is the one reported, in the order product, facility, code.
    const char* argument = product == nullptr ? "prod" : facility == nullptr ? "fac" : "ec";
    const char* operation = product == nullptr || facility == nullptr ? "lekchk" : "lemchk";
    ub4 marked = 0;
    report_stack_error(context, &marked, kMissingArgumentCode, argument, operation);
    return -1;
  }
  // A name of more than 9 characters is never found, even if a record has it.
  if (std::max(std::strlen(product), std::strlen(facility)) > kLongestNameFound) return -1;
  sb4 found = -1;
  with_state(context, [&](const lekstate& state) {
    // With `from` 0 the reach is 0, so the loop ends at the first record and the result is -1.
    const uint32_t reach = from != 0 ? reach_of(state).count : 0;
    uint32_t position = 0;
    for (const lekrecord& record : state.own_records()) {
      // Skipped records may be of any kind. From there on, the first one that is not a message
      // ends the search, even if a match lies beneath it.
      if (++position < from) continue;
      if (position > reach || record.kind != LEM_KIND_MESSAGE) break;
      if (record.code.view() != code || !record.names.are(product, facility)) continue;
      found = static_cast<sb4>(position);
      break;
    }
  });
  return found;
}

// Deletes one record and hands its barriers to the next newer one. That one has none to lose, as
// otherwise find() would have stopped there. At position 1 there is no newer record, and the
// barriers go too.
void lektdec(lekctx* context, ub4 position) {
  with_state(context, [&](lekstate& state) {
    // find() takes the lock again while it is held here, so the mutex must let its own thread in
    // twice.
    lekrecord* record = find(context, position);
    if (record == nullptr) return;
    // What lies under a barrier stays out of reach while there are records above it.
    if (position > 1) find(context, position - 1)->barriers = record->barriers;
    state.records.erase(*record);
  });
}

// Deletes the records beneath barriers as well, and with them the barriers, which are kept in the
// records.
void lektces(lekctx* context) {
  with_state(context, [](lekstate& state) {
    for (lekrecord& record : state.own_records()) state.records.erase(record);
  });
}

void lektnmk(lekctx* context, ub4 position) {
  if (lekrecord* record = find(context, position)) record->marked = true;
}

void lekmrk(lekctx* context) { lektnmk(context, 1); }

sword lektimk(lekctx* context, ub4 position) {
  const lekrecord* record = find(context, position);
  return record == nullptr ? -1 : record->marked;
}

void lektcmk(lekctx* context) {
  with_state(context, [](lekstate& state) {
    for (lekrecord& record : state.own_records()) {
      // The barrier record is still looked at, but the search for a mark ends there.
      if (std::exchange(record.marked, false) || record.barriers != 0) break;
    }
  });
}

void lektdtm(lekctx* context) {
  with_state(context, [](lekstate& state) {
    for (lekrecord& record : state.own_records()) {
      // Tested before anything is deleted, so the barrier record stays even if it is marked.
      // Without a mark, all records above it go.
      if (record.barriers != 0) break;
      const bool last = record.marked;
      state.records.erase(record);
      if (last) break;
    }
  });
}

// A barrier is a count on the newest record, so several can stand on the same one. On an empty
// stack there is nothing to hold it, and the call has no effect.
void lekptbas(lekctx* context) {
  if (lekrecord* newest = find(context, 1)) ++newest->barriers;
}

void lekptbar(lekctx* context) {
  with_state(context, [](lekstate& state) {
    // Takes away one barrier, the newest. Only when the count falls to 0 do the records beneath
    // come into reach again.
    if (lekrecord* barrier = reach_of(state).barrier) --barrier->barriers;
  });
}

// Deletes down to the newest barrier and uses that barrier up. With five records and one barrier
// on the third newest, three are deleted; with two barriers on it, two are deleted and the third
// stays with one.
void lektres(lekctx* context) {
  with_state(context, [](lekstate& state) {
    for (lekrecord& record : state.own_records()) {
      // Copied because the record may be gone when the loop decides whether to stop.
      const uint32_t barriers = record.barriers;
      if (barriers > 1) {
        --record.barriers;  // an older barrier is on it too, and keeps it
      } else {
        state.records.erase(record);
      }
      if (barriers != 0) break;
    }
  });
}

TESSEL_SINGLE_THREAD_TWIN(leksged, lektged);
TESSEL_SINGLE_THREAD_TWIN(leksget, lektget);
TESSEL_SINGLE_THREAD_TWIN(leksgsv, lektgsv);
TESSEL_SINGLE_THREAD_TWIN(leksges, lektges);
TESSEL_SINGLE_THREAD_TWIN(leksgse, lektgse);
TESSEL_SINGLE_THREAD_TWIN(leksgef, lektgef);
TESSEL_SINGLE_THREAD_TWIN(leksgpd, lektgpd);
TESSEL_SINGLE_THREAD_TWIN(leksgpc, lektgpc);
TESSEL_SINGLE_THREAD_TWIN(leksgnp, lektgnp);
TESSEL_SINGLE_THREAD_TWIN(lekschk, lektchk);
TESSEL_SINGLE_THREAD_TWIN(leksdec, lektdec);
TESSEL_SINGLE_THREAD_TWIN(leksces, lektces);
TESSEL_SINGLE_THREAD_TWIN(leksnmk, lektnmk);
TESSEL_SINGLE_THREAD_TWIN(leksimk, lektimk);
TESSEL_SINGLE_THREAD_TWIN(lekscmk, lektcmk);
TESSEL_SINGLE_THREAD_TWIN(leksdtm, lektdtm);
TESSEL_SINGLE_THREAD_TWIN(lekpsbas, lekptbas);
TESSEL_SINGLE_THREAD_TWIN(lekpsbar, lekptbar);
TESSEL_SINGLE_THREAD_TWIN(leksres, lektres);
