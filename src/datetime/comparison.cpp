// The order of date-time values, and whether two periods overlap.
#include <tesselcore/datetime.h>

#include <utility>

#include "base/integers.h"
#include "datetime/array_form.h"
#include "datetime/region.h"

namespace tessel::datetime {
namespace {

// Orders values of one type: whole seconds, then nanoseconds.
using Rank = std::pair<int64_t, ub4>;

// Values without a date rank by their second of the day, the others by a key made of date and
// time. The pair compares seconds first, so nanoseconds decide only between equal seconds.
Rank rank_of(const LdiDate& value) {
  if (!has_date(value.type)) return {seconds_of_day(value), value.nanoseconds};
  const LdiDate fields = plain_fields(value);
  return {timezone::time_key(&fields), fields.nanoseconds};
}

// Wall clocks of different zones, or on both sides of a change, are ordered by their instants.
Status rank_by_instant(LdiDate value, const ltzfile* zones, Rank& rank) {
  if (const Status status = refresh_offset(zones, value)) return status;
  // Wall clock minus offset is UTC: 12:00 at +02:00 is 43200 - 7200 = 36000 seconds, or 10:00. The
  // offset was refreshed first, in this function's own copy of the value.
  rank = {seconds_of(without_minute_marker(value)) - offset_of(value), value.nanoseconds};
  return 0;
}

Status find_end(const lxhnd* handle, lxglo* glo, const LdiDate* start, const LdiInter* length,
                LdiDate& end) {
  // A period needs both its start and its length here, whereas LdiDateDateSwap() can do with one
  // of its two ends.
  if (start == nullptr || length == nullptr) return LDI_ERROR_MISMATCH;
  return LdiDateInterAdd(handle, glo, start, length, &end);
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

// The types must be the same; a DATE is not widened to meet a TIMESTAMP.
ub4 LdiDateComparable(const LdiDate* first, const LdiDate* second) {
  return first->type == second->type ? 0 : LDI_ERROR_MISMATCH;
}

// The order comes out negative, zero or positive. When the types differ it is not written at all;
// after later errors it is 0, which must not be taken for equality without a look at the status.
ub4 LdiDateCompare(const LdiDate* first, const LdiDate* second, sb4* order, const ltzfile* zones) {
  if (const Status status = LdiDateComparable(first, second)) return status;
  *order = 0;
  if (!is_date_time_type(first->type)) return LDI_ERROR_TYPE;
  Rank a = rank_of(*first);
  Rank b = rank_of(*second);
  // Local timestamps hold wall-clock fields, which compare directly only within one zone.
  // Otherwise both ranks are replaced, since an instant cannot be held against a wall-clock key.
  if (first->type == LDI_TIMESTAMP_LTZ && !is_in_zone(*first, zone_of(*second))) {
    if (const Status status = rank_by_instant(*second, zones, b)) return status;
    if (const Status status = rank_by_instant(*first, zones, a)) return status;
  }
  *order = tessel::order_of(a, b);
  return 0;
}

ub4 LdiDateComparearr(const LdiDate* const* firsts, const LdiDate* const* seconds, ub4 count,
                      sb4* orders, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                      ub4 flags, const ltzfile* zones) {
  // Only the second operands may be shared; firsts and orders need an entry for each element.
  const auto second = column(seconds, flags, LDI_ARRAY_ONE_SECOND_OPERAND);
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiDateCompare(firsts[i], second[i], &orders[i], zones); });
}

// Hands back the caller's own pointers in order of time, without copying the values, so the
// results live no longer than the operands. With one null operand both results are the other one,
// a period without length. Equal values keep their order.
ub4 LdiDateDateSwap(const LdiDate* first, const LdiDate* second, const LdiDate** earlier,
                    const LdiDate** later, const ltzfile* zones) {
  if (first == nullptr || second == nullptr) {
    // At least one is null here, so they are equal only if both are null.
    if (first == second) return LDI_ERROR_MISMATCH;
    *earlier = *later = first != nullptr ? first : second;
    return 0;
  }
  sb4 order;
  // Each failure of the comparison, also that of a zone lookup, is reported as a mismatch.
  if (LdiDateCompare(first, second, &order, zones) != 0) return LDI_ERROR_MISMATCH;
  *earlier = order <= 0 ? first : second;
  *later = order <= 0 ? second : first;
  return 0;
}

// Puts the ends of each period in order, then asks whether the later start lies before the end of
// the other period. For days 1 to 5 and 3 to 9 that is 3 < 5, an overlap. For 1 to 5 and 5 to 9 it
// is 5 < 5, so periods that only touch do not overlap.
ub4 LdiDateDateOverlap(const LdiDate* start1, const LdiDate* end1, const LdiDate* start2,
                       const LdiDate* end2, ub4* overlap, const ltzfile* zones) {
  // The same variables are operands and results. This works because LdiDateDateSwap() compares its
  // own copies of the pointers and writes the results last.
  if (const Status status = LdiDateDateSwap(start1, end1, &start1, &end1, zones)) return status;
  if (const Status status = LdiDateDateSwap(start2, end2, &start2, &end2, zones)) return status;
  *overlap = 0;
  sb4 order;
  if (LdiDateCompare(start1, start2, &order, zones) != 0) return LDI_ERROR_MISMATCH;
  const LdiDate* later_start = order > 0 ? start1 : start2;
  const LdiDate* other_end = order > 0 ? end2 : end1;
  if (LdiDateCompare(later_start, other_end, &order, zones) != 0) return LDI_ERROR_MISMATCH;
  *overlap = order < 0 ? 1 : 0;
  return 0;
}

ub4 LdiDateInterOverlap(const lxhnd* handle, lxglo* glo, const LdiDate* start1, const LdiDate* end1,
                        const LdiDate* start2, const LdiInter* length2, ub4* overlap,
                        const ltzfile* zones) {
  // The end lives in this frame, which is enough, as LdiDateDateOverlap() returns a flag and no
  // pointer. A negative length is no special case: the end then lies before the start, and the
  // swap puts them in order.
  LdiDate end2;
  if (const Status status = find_end(handle, glo, start2, length2, end2)) return status;
  return LdiDateDateOverlap(start1, end1, start2, &end2, overlap, zones);
}

ub4 LdiInterInterOverlap(const lxhnd* handle, lxglo* glo, const LdiDate* start1,
                         const LdiInter* length1, const LdiDate* start2, const LdiInter* length2,
                         ub4* overlap, const ltzfile* zones) {
  LdiDate end1;
  // An error in the first period is therefore reported before the second is looked at.
  if (const Status status = find_end(handle, glo, start1, length1, end1)) return status;
  return LdiDateInterOverlap(handle, glo, start1, &end1, start2, length2, overlap, zones);
}

ub4 LdiDateDateOverlaparr(const LdiDate* const* starts1, const LdiDate* const* ends1,
                          const LdiDate* const* starts2, const LdiDate* const* ends2, ub4 count,
                          ub4* overlaps, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                          ub4 flags, const ltzfile* zones) {
  // One flag covers start and end alike, so a shared second period is entry 0 of both arrays.
  const auto start2 = column(starts2, flags, LDI_ARRAY_ONE_SECOND_OPERAND);
  const auto end2 = column(ends2, flags, LDI_ARRAY_ONE_SECOND_OPERAND);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateDateOverlap(starts1[i], ends1[i], start2[i], end2[i], &overlaps[i], zones);
  });
}

namespace {

// The second periods of an array form. One that serves all elements has its end computed once.
class SecondPeriods {
 public:
  // Only keeps the pointers. No entry is read before the first call of overlap().
  SecondPeriods(const lxhnd* handle, lxglo* glo, const LdiDate* const* starts,
                const LdiInter* const* lengths, ub4 flags)
      : handle_(handle),
        glo_(glo),
        starts_(starts),
        lengths_(lengths),
        shared_(flags & LDI_ARRAY_ONE_SECOND_OPERAND) {}

  Status overlap(ub4 index, const LdiDate* start1, const LdiDate* end1, ub4* result,
                 const ltzfile* zones) {
    if (shared_) index = 0;
    // A period of its own is computed for each call; a shared one only while has_end_ is false.
    if (!shared_ || !has_end_)
      status_ = find_end(handle_, glo_, starts_[index], lengths_[index], end_);
    // Set after a failure too: the stored status then answers for all further elements, and the
    // addition is not tried again.
    has_end_ = true;
    if (status_ != 0) return status_;
    return LdiDateDateOverlap(start1, end1, starts_[index], &end_, result, zones);
  }

 private:
  const lxhnd* handle_;
  lxglo* glo_;
  const LdiDate* const* starts_;
  const LdiInter* const* lengths_;
  bool shared_;
  bool has_end_ = false;
  // The outcome of the last find_end(); end_ may be read only while this is 0.
  Status status_ = 0;
  LdiDate end_{};
};

}  // namespace

ub4 LdiDateInterOverlaparr(const lxhnd* handle, lxglo* glo, ub4 count,
                           const LdiDate* const* starts1, const LdiDate* const* ends1,
                           const LdiDate* const* starts2, const LdiInter* const* lengths2,
                           ub4* overlaps, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                           ub4 flags, const ltzfile* zones) {
  SecondPeriods second(handle, glo, starts2, lengths2, flags);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    // The object is captured by reference, so that a shared end computed for one element is still
    // there for the next.
    return second.overlap(i, starts1[i], ends1[i], &overlaps[i], zones);
  });
}

ub4 LdiInterInterOverlaparr(const lxhnd* handle, lxglo* glo, ub4 count,
                            const LdiDate* const* starts1, const LdiInter* const* lengths1,
                            const LdiDate* const* starts2, const LdiInter* const* lengths2,
                            ub4* overlaps, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                            ub4 flags, const ltzfile* zones) {
  SecondPeriods second(handle, glo, starts2, lengths2, flags);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    LdiDate end1;
    const Status status = find_end(handle, glo, starts1[i], lengths1[i], end1);
    // If the first period fails, the second is not touched, and a shared end is left for a later
    // element to compute.
    return status != 0 ? status : second.overlap(i, starts1[i], &end1, &overlaps[i], zones);
  });
}
