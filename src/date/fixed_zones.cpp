// The eighteen zone abbreviations that a DATE can be moved between. Each has a fixed offset.
#include <string_view>

#include "base/array_form.h"
#include "base/ascii.h"
#include "date/context.h"

namespace {

// Offsets are in minutes because not all are whole hours: nst is -210, three and a half hours
// behind.
struct Zone {
  std::string_view name;
  int minutes_from_utc;
};

// The order is the interface: callers name a zone by its index.
constexpr Zone kZones[] = {
    {"adt", -180}, {"ast", -240}, {"bdt", -600}, {"bst", -660}, {"cdt", -300}, {"cst", -360},
    {"edt", -240}, {"est", -300}, {"gmt", 0},    {"hdt", -540}, {"hst", -600}, {"mdt", -360},
    {"mst", -420}, {"nst", -210}, {"pdt", -420}, {"pst", -480}, {"ydt", -480}, {"yst", -540}};
constexpr sword kZoneCount = std::size(kZones);

// kZoneCount itself is no zone, so the result of a failed ldxgtz() is refused here.
constexpr bool is_zone(sb4 index) { return index >= 0 && index < kZoneCount; }

}  // namespace

using namespace tessel;

// A length of 0 means that the name ends with a NUL. Case does not matter, so "EST" gives 7. An
// unknown name raises an error and, if the callback returns, gives kZoneCount.
sword ldxgtz(ldxctx* context, const char* name, size_t length) {
  const std::string_view wanted = length != 0 ? std::string_view(name, length) : name;
  for (sword index = 0; index < kZoneCount; ++index) {
    if (ascii::equal_ignoring_case(wanted, kZones[index].name)) return index;
  }
  ldxerr(context, LDX_ERROR_ZONE);
  return kZoneCount;
}

void ldxatz(ldxctx* context, ldxdate* result, sb4 result_zone, const ldxdate* date, sb4 date_zone) {
  if (!is_zone(result_zone) || !is_zone(date_zone)) return ldxerr(context, LDX_ERROR_ZONE);
  // From gmt to est this is -300 - 0 = -300 minutes, or -18000 seconds. The offsets lie between
  // -660 and 0, so the shift stays below a day either way and the day part of the interval can be
  // 0.
  const int minutes = kZones[result_zone].minutes_from_utc - kZones[date_zone].minutes_from_utc;
  const ldxdays interval = {0, minutes * 60};
  ldxads(context, result, date, &interval);
}

ub4 ldxgtzarr(ldxctx* context, const char* const* names, const size_t* lengths, ub4 count,
              ub1* zones, size_t zones_size, ub4* done) {
  *done = 0;
  // Room is checked before the first lookup, so a refused call writes no zone and leaves `done` at
  // 0.
  if (!holds_statuses(zones_size, count)) return LDX_ERROR_OUTPUT_TOO_SMALL;
  run_with_progress(count, done, [&](ub4 i) {
    zones[i] = static_cast<ub1>(ldxgtz(context, names[i], lengths[i]));
  });
  return 0;
}

ub4 ldxatzarr(ldxctx* context, ldxdate* const* results, const sb4* result_zones,
              const ldxdate* const* dates, const sb4* date_zones, ub4 count, ub4* done) {
  // Both zones are checked element by element in ldxatz(), so a bad index raises its error in the
  // midst of the array, when earlier results are already written.
  run_with_progress(count, done, [&](ub4 i) {
    ldxatz(context, results[i], result_zones[i], dates[i], date_zones[i]);
  });
  return 0;
}
