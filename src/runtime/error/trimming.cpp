// Deleting error records; marks and barriers. One thread's stack, as depth: base / barrier level:
//
//   three records       1: 0/0   2: 0/0   3: 0/0
//   a barrier           1: 0/3   2: 0/3   3: 0/3
//   two more            1: 0/3   2: 0/3   3: 0/3   4: 3/3   5: 3/3     a reset stops at 3
//   another barrier     1: 0/3   2: 0/3   3: 0/3   4: 3/5   5: 3/5     only 4 and 5 are visible
#include "runtime/error/environment.h"
#include "runtime/error/mark_rule.h"

using namespace tessel::runtime;

namespace {

using Walk = lwemenv::Records::Walk;

// Closes the gap that `gone` leaves in the depths, and lowers a barrier that covers it.
void renumber(const Walk& records, const lwemrecord& gone) {
  // The level that the barrier gets after the deletion. A covered record takes one away from the
  // depth of its barrier. Deleting 2 from the third row of the table gives level 2 and leaves 1:
  // 0/2, 2: 0/2, 3: 2/2, 4: 2/2.
  const uint32_t level = gone.is_open() ? gone.barrier_level : gone.barrier_level - 1;
  for (lwemrecord& record : records) {
    // Records this deep lie under an older barrier, whose level does not depend on `gone`.
    if (record.depth <= gone.base_level) break;
    if (&record == &gone) {
      // The walk goes from newest to oldest, so the records above an open `gone` have had their
      // depth lowered by now and the older ones keep theirs.
      if (gone.is_open()) break;  // no barrier covers it
      continue;
    }
    // An open record stands directly on the barrier, so its base moves with it. A covered record
    // keeps its base, which belongs to the barrier before.
    if (record.is_open()) record.base_level = level;
    record.barrier_level = level;
    if (record.depth > gone.depth) --record.depth;
  }
}

// Leaves to the record before `gone` the barriers that stand on `gone` alone.
void keep_barriers(const Walk& records, const lwemrecord& gone) {
  // Without an older record there is nothing to carry the barriers, and they go with `gone`.
  lwemrecord* older = lwemenv::Records::older_than(gone).newest();
  if (older == nullptr || gone.is_open()) return;
  uint32_t covered = 0;
  for (const lwemrecord& record : records) {
    if (!record.is_open() && record.barrier_level == gone.barrier_level) ++covered;
  }
  // The count includes `gone`, so 1 means that no other record holds this barrier. If `gone` also
  // has one further barrier, the older record receives 1 + 1 = 2.
  older->further_barriers += gone.further_barriers + (covered == 1 ? 1 : 0);
}

void delete_open_records(lwemenv* environment, bool stop_at_mark) {
  with_own_records(environment, [&](const Walk& records) {
    for (lwemrecord& record : records) {
      if (!record.is_open()) break;
      // The mark is read before the record is freed. The marked record itself is deleted too, and
      // deletion ends with it.
      const bool last = stop_at_mark && record.marked;
      environment->records.erase(record);
      if (last) break;
    }
  });
}

// The newest covered record is the one on which the latest barrier stands; null means that no
// barrier is set.
lwemrecord* newest_covered(const Walk& records) {
  for (lwemrecord& record : records) {
    if (!record.is_open()) return &record;
  }
  return nullptr;
}

}  // namespace

void tessel::runtime::drop_records_above(lwemenv* environment, uint32_t depth) {
  with_own_records(environment, [&](const Walk& records) {
    for (lwemrecord& record : records) {
      // Depths fall along the walk, so the first record that is shallow enough ends it. A barrier
      // ends it as well, even if deeper records should go.
      if (record.depth <= depth || !record.is_open()) break;
      environment->records.erase(record);
    }
  });
}

void lwemdec(lwemenv* environment, sb4 position) {
  with_own_records(environment, [&](const Walk& records) {
    lwemrecord* record = lwemgne(environment, position);
    if (record == nullptr) return;
    // This has to come before renumber(), which lowers the level of the other covered records but
    // not that of `gone`; counted afterwards, `gone` would seem to stand alone under its barrier.
    // Both need the record, so it is erased last.
    keep_barriers(records, *record);
    if (position >= -1) renumber(records, *record);
    environment->records.erase(*record);
  });
}

// Barriers do not count here: the covered records go too, and the barriers with them.
void lwemces(lwemenv* environment) {
  with_own_records(environment, [&](const Walk& records) {
    for (lwemrecord& record : records) environment->records.erase(record);
  });
}

void lwemdtm(lwemenv* environment) { delete_open_records(environment, /*stop_at_mark=*/true); }

void lwemres(lwemenv* environment) { delete_open_records(environment, /*stop_at_mark=*/false); }

void lwemnmk(lwemenv* environment, sb4 position) {
  if (lwemrecord* record = lwemgne(environment, position)) record->marked = true;
}

void lwemmrk(lwemenv* environment) { lwemnmk(environment, 1); }

sword lwemimk(lwemenv* environment, sb4 position) {
  const lwemrecord* record = lwemgne(environment, position);
  return record == nullptr ? -1 : record->marked;
}

// Clears only the newest mark that is set. The search does not stop at a barrier, so it may reach
// a covered record.
void lwemcmk(lwemenv* environment) {
  with_own_records(environment, [](const Walk& records) {
    for (lwemrecord& record : records) {
      if (std::exchange(record.marked, false)) break;
    }
  });
}

void lwembas(lwemenv* environment) {
  with_own_records(environment, [](const Walk& records) {
    lwemrecord& newest = *records.newest();
    // No record was added since the last barrier, so the levels could not tell the two apart. The
    // new one is counted on the newest record instead.
    if (!newest.is_open()) {
      ++newest.further_barriers;
      return;
    }
    // Covers the open records by raising their barrier level to the newest depth. In the table, 4:
    // 3/3 and 5: 3/3 become 3/5, while 3 is covered already and ends the loop.
    newest.barrier_level = newest.depth;
    for (lwemrecord& record : lwemenv::Records::older_than(newest)) {
      if (!record.is_open()) break;
      record.barrier_level = newest.depth;
    }
  });
}

void lwembar(lwemenv* environment) {
  with_own_records(environment, [](const Walk& records) {
    lwemrecord* covered = newest_covered(records);
    if (covered == nullptr) return;
    // Barriers that are only counted were set later than the one in the levels, so they are taken
    // away first.
    if (covered->further_barriers != 0) {
      --covered->further_barriers;
      return;
    }
    // Opens the newest covered group and joins the records above it to that group. With 4: 3/5, 5:
    // 3/5 and 6: 5/5, all three become 3/3.
    const uint32_t level = covered->base_level;
    for (lwemrecord& record : records) {
      record.base_level = level;
      record.barrier_level = level;
      if (&record == covered) break;
    }
    for (lwemrecord& record : lwemenv::Records::older_than(*covered)) {
      // A record that already has this level belongs to the barrier before, which stays in force.
      if (record.barrier_level == level) break;
      record.barrier_level = level;
    }
  });
}
