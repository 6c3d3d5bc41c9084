// A time zone as text: an offset, "+05:30", or the name of a region.
#include <tesselcore/datetime.h>
#include <tesselcore/interval_text.h>

#include "datetime/text/fixed/fixed_text.h"
#include "datetime/text/local_time.h"

namespace tessel::datetime {
namespace {

// Seven bytes, as sizeof counts the terminator.
constexpr size_t kOffsetTextSize = sizeof "+05:30";

// Reads the digits after the sign. The count of digits isn't limited to two as in literals; the
// range of the minutes is left to check_offset in read_zone.
Status read_offset(FixedReader& reader, int64_t sign, LdiTZInter& zone) {
  const Digits hours = reader.digits();
  if (hours.is_too_long()) return LDI_ERROR_LEADING_PRECISION;
  if (hours.value > kMostOffsetHours) return LDI_ERROR_ZONE_HOUR;
  if (!reader.take_separator(':')) return LDX_ERROR_LITERAL_MISMATCH;
  const Digits minutes = reader.digits();
  // "5:" is refused, whereas a missing hour needs no test, because read_zone comes here only at a
  // digit.
  if (minutes.count == 0) return LDI_ERROR_ZONE_MINUTE;
  if (minutes.is_too_long()) return LDI_ERROR_LEADING_PRECISION;
  // Both parts take the sign: "-05:30" gives -5 and -30, together -330 minutes.
  zone.hours = static_cast<sb4>(sign * hours.value);
  zone.minutes = static_cast<sb4>(sign * minutes.value);
  return 0;
}

Status read_region(FixedReader& reader, const ltzfile* zones, LdiTZInter& zone) {
  char name[kLongestRegionName + 1];
  reader.word(name, kLongestRegionName);
  // Only the name is accepted; unlike in a literal, no abbreviation may follow it.
  if (!reader.only_blanks_remain()) return LDI_ERROR_FIELD_NOT_FOUND;
  if (const ub4 status = ltzID(nullptr, nullptr, zones, name, &zone.region)) {
    return zone_error(status);
  }
  LdiDate now;
  // The zone's offset is the one in force at the moment of the call, so a region with daylight
  // saving time can give different hours in summer and winter. The clock is read in `zone`, which
  // must have its region by now.
  if (const Status status = sLdiGetDate(&now, LDI_TIMESTAMP_TZ, &zone, zones)) return status;
  set_offset(zone, offset_of(now));
  return 0;
}

Status read_zone(FixedReader& reader, const ltzfile* zones, LdiTZInter& result) {
  // The zone is built in a local and copied only on success, so a failure leaves the caller's zone
  // as it was. Zeroing it first keeps the region at 0 for a plain offset.
  LdiTZInter zone;
  std::memset(&zone, 0, sizeof zone);
  zone.type = LDI_DAY_TO_SECOND;
  reader.skip_blanks();
  const int sign = reader.take_sign();
  reader.skip_blanks();
  // A digit is enough to choose an offset, so "05:30" without a sign is read as +05:30.
  Status status =
      reader.at_digit() ? read_offset(reader, sign, zone) : read_region(reader, zones, zone);
  if (status == 0) status = check_offset(zone.hours, zone.minutes);
  if (status == 0) std::memcpy(&result, &zone, sizeof zone);
  return status;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiInterFromTZ(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiTZInter* zone,
                   const ltzfile* zones) {
  // The limit is in bytes and holds for offsets too, blanks included.
  if (length > kLongestRegionName) return LDX_ERROR_ZONE;
  return read_fixed_text(*handle, *glo, byte_span(text, length),
                         [&](FixedReader& reader) { return read_zone(reader, zones, *zone); });
}

ub4 LdiInterFromTZi(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiTZInter* zone,
                    const ltzfile* zones) {
  return LdiInterFromTZ(handle, glo, text, length, zone, zones);
}

ub4 LdiInterFromTZU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiTZInter* zone,
                    const ltzfile* zones) {
  return with_units(handle, [&](lxhnd& twin) {
    return read_units({text, length}, [&](const char* utf8, ub4 bytes) {
      return LdiInterFromTZ(&twin, twin.glo, utf8, bytes, zone, zones);
    });
  });
}

ub4 LdiInterFromTZarr(const lxhnd* handle, lxglo* glo, const char* const* texts, const ub4* lengths,
                      ub4 count, LdiTZInter* const* results, LdiArrStatus* statuses,
                      ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones) {
  // The entries of all the arrays belong together by index, and each text is read on its own by
  // LdiInterFromTZ.
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiInterFromTZ(handle, glo, texts[i], lengths[i], results[i], zones);
  });
}

ub4 LdiInterToTZ(const lxhnd* handle, lxglo* glo, const LdiTZInter* zone, char* text, ub4 size) {
  if (!is_zone_type(zone->type)) return LDI_ERROR_INCONSISTENT;
  // The room is asked for before the zone is checked, so a short buffer is reported first.
  if (size < kOffsetTextSize) return LDI_ERROR_TOO_SMALL;
  // Each part is tested with the other as zero, so the limits are 15 hours and 59 minutes
  // separately. Either failure is reported as one error for the whole zone.
  if (check_offset(zone->hours, 0) != 0 || check_offset(0, zone->minutes) != 0) {
    return LDX_ERROR_ZONE;
  }
  FixedWriter writer;
  writer.append_offset(zone->hours, zone->minutes);
  // deliver needs somewhere to put the length, but this function has no parameter to pass it on.
  ub4 length;
  return writer.deliver(*handle, *glo, mutable_byte_span(text, size), length);
}

ub4 LdiInterToTZi(const lxhnd* handle, lxglo* glo, const LdiTZInter* zone, char* text, ub4 size) {
  return LdiInterToTZ(handle, glo, zone, text, size);
}

ub4 LdiInterToTZU(const lxhnd* handle, const LdiTZInter* zone, lxuchar* text, ub4 size) {
  return with_units(handle, [&](lxhnd& twin) {
    return write_units({text, size}, nullptr, [&](char* utf8, ub4 room, ub4*) {
      return LdiInterToTZ(&twin, twin.glo, zone, utf8, room);
    });
  });
}

ub4 LdiInterToTZarr(const lxhnd* handle, lxglo* glo, const LdiTZInter* const* zones, ub4 count,
                    char* const* texts, const ub4* sizes, LdiArrStatus* statuses, ub4 statuses_size,
                    ub4* failed, ub4 flags) {
  // `sizes` holds the room for each text, and every one must meet the seven-byte minimum of
  // LdiInterToTZ.
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiInterToTZ(handle, glo, zones[i], texts[i], sizes[i]); });
}
