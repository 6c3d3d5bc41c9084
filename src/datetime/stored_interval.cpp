// The storage form of intervals, and the validity check of both their forms.
#include <tesselcore/datetime_storage.h>

#include <algorithm>

#include "datetime/array_form.h"
#include "datetime/interval.h"
#include "datetime/stored_date.h"

namespace tessel::datetime {
namespace {

// Adding 2^31 modulo 2^32 turns signed order into unsigned order, so the big-endian bytes compare
// as the values do: -1 is stored as 7FFFFFFF and 0 as 80000000.
constexpr ub4 kWideBias = 0x80000000;
constexpr int kShortBias = 0x8000;
// A signed field becomes one unsigned byte: -59 is stored as 1, 0 as 60 and 59 as 119.
constexpr int kByteBias = 60;

// The region form is known by its second field, which no other form raises above kLastPlainByte.
constexpr int kRegionByteBias = 181;
// The two ranges must not meet: a plain 59 is stored as 119, while a raised -59 is already 122.
constexpr int kLastPlainByte = 120;

constexpr int64_t kLeadingLimit = 1'000'000'000;

// Four bytes for the leading field, one for each later unit, and four for nanoseconds if the type
// holds seconds. Days to seconds takes 4 + 3 + 4 = 11 bytes, years to months 4 + 1 = 5.
ub4 stored_size(LdiInterType type) {
  return 4 + (last_unit(type) - leading_unit(type)) + (holds(type, LDI_HOLDS_SECONDS) ? 4 : 0);
}

// Writes exactly stored_size(value.type) bytes, so the caller must have checked the room. The one
// error is returned before any byte is written.
Status encode(const LdiInter& value, ub1* bytes) {
  const int first = leading_unit(value.type);
  const sb4 leading = value.*kUnits[first].field;
  // A region takes the last two of the leading field's four bytes, so the leading value must then
  // fit in 16 bits. Region 0 means none and keeps the wide form.
  const bool names_region = is_zone_type(value.type) && value.region != 0;
  if (!names_region) {
    store_big<ub4>(bytes, static_cast<ub4>(leading) + kWideBias);
  } else if (leading >= INT16_MIN && leading <= INT16_MAX) {
    store_big<ub2>(bytes, static_cast<ub2>(leading + kShortBias));
    store_region(bytes + 2, value.region);
  } else {
    return LDI_ERROR_LEADING_PRECISION;
  }
  bytes += 4;
  for (int unit = first + 1; unit <= last_unit(value.type); ++unit) {
    // Raising only the field after the leading one is what tells decode() that a region is
    // present: 30 is stored as 211 with a region and as 90 without.
    const ub4 bias = names_region && unit == first + 1 ? kRegionByteBias : kByteBias;
    *bytes++ = static_cast<ub1>(static_cast<ub4>(value.*kUnits[unit].field) + bias);
  }
  if (holds(value.type, LDI_HOLDS_SECONDS)) {
    store_big<ub4>(bytes, static_cast<ub4>(value.nanoseconds) + kWideBias);
  }
  return 0;
}

// The caller sets value.type first, because it decides how many bytes are read and what they mean.
// In the plain form value.region is left as it was.
void decode(const ub1* bytes, LdiInter& value) {
  const int first = leading_unit(value.type);
  if (is_zone_type(value.type) && bytes[4] > kLastPlainByte) {
    value.*kUnits[first].field = load_big<ub2>(bytes) - kShortBias;
    value.region = load_region(bytes + 2);
  } else {
    // The subtraction wraps in 32 bits before the cast: 7FFFFFFF gives FFFFFFFF, which is -1.
    value.*kUnits[first].field = static_cast<sb4>(load_big<ub4>(bytes) - kWideBias);
  }
  bytes += 4;
  for (int unit = first + 1; unit <= last_unit(value.type); ++unit) {
    const int byte = *bytes++;
    const bool is_raised = unit == first + 1 && byte > kLastPlainByte;
    value.*kUnits[unit].field = byte - (is_raised ? kRegionByteBias : kByteBias);
  }
  if (holds(value.type, LDI_HOLDS_SECONDS)) {
    value.nanoseconds = static_cast<sb4>(load_big<ub4>(bytes) - kWideBias);
  }
}

// The bit above each fault says that the field is too far below zero.
ub4 faults_of(const LdiInter& value, LdiInterType type) {
  ub4 faults = 0;
  for (int unit = leading_unit(type); unit <= last_unit(type); ++unit) {
    // A later field must stay below one unit of the field before it, in either direction: with 24
    // to the unit, 23 and -23 pass and 24 is a fault.
    const int64_t limit =
        unit == leading_unit(type) ? kLeadingLimit : kUnits[unit - 1].per_unit - 1;
    const sb4 field = value.*kUnits[unit].field;
    if (field > limit) faults |= kUnits[unit].fault;
    if (field < -limit) faults |= kUnits[unit].fault | kUnits[unit].fault << 1;
  }
  return faults;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiInterToArray(const LdiInter* value, LdiInterArray* out, ub4 size, ub1 leading,
                    ub1 precision) {
  // Clearing first leaves zeros behind on every error return, and in the bytes past the stored
  // size on success.
  std::fill_n(out, size, ub1{0});
  if (!is_interval_type(value->type)) return LDI_ERROR_TYPE;
  // This needs a known type, as stored_size() looks up the type's units, so it follows the type
  // check.
  if (size < stored_size(value->type)) return LDI_ERROR_INCONSISTENT;
  LdiInter rounded;
  if (const Status status = LdiInterCopy(value, &rounded, leading, precision)) return status;
  return encode(rounded, out);
}

ub4 LdiInterFromArray(const LdiInterArray* stored, LdiInterType type, ub1 leading, ub1 precision,
                      LdiInter* out) {
  *out = {};
  // decode() reads the type from the value it fills, so it has to be set before the call.
  out->type = type;
  if (!is_interval_type(type)) return LDI_ERROR_TYPE;
  decode(stored, *out);
  // The precisions are applied in place, with the same object as source and target.
  return LdiInterCopy(out, out, leading, precision);
}

ub4 LdiInterToArrayarr(const LdiInter* const* values, LdiInterArray* const* outs, ub4 count,
                       const ub4* sizes, const ub1* leadings, const ub1* precisions,
                       LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags) {
  const auto leading = column(leadings, flags, LDI_INTERVAL_ONE_LEADING);
  const auto precision = column(precisions, flags, LDI_INTERVAL_ONE_PRECISION);
  // Values, outputs and sizes are taken by row; the two precisions go through column(), each with
  // its own flag.
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiInterToArray(values[i], outs[i], sizes[i], leading[i], precision[i]);
  });
}

ub4 LdiInterFromArrayarr(const LdiInterArray* const* stored, const LdiInterType* types, ub4 count,
                         const ub1* leadings, const ub1* precisions, LdiInter* const* outs,
                         LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags) {
  const auto leading = column(leadings, flags, LDI_INTERVAL_ONE_LEADING);
  const auto precision = column(precisions, flags, LDI_INTERVAL_ONE_PRECISION);
  const auto type = column(types, flags, LDI_INTERVAL_ONE_TYPE);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiInterFromArray(stored[i], type[i], leading[i], precision[i], outs[i]);
  });
}

// The result is a mask of fault bits, 0 if there are none, and not a status.
ub4 LdiInterCheck(const void* value, ub1 form, LdiInterType type) {
  if (form == LDI_FORM_INTERVAL) return faults_of(*static_cast<const LdiInter*>(value), type);
  if (form != LDI_FORM_STORED_INTERVAL) return LDX_FAULT_FORM;
  LdiInter decoded;
  // Both precisions are at their maximum so that the copy changes as little as it can before the
  // fields are judged.
  LdiInterFromArray(static_cast<const ub1*>(value), type, LDI_MAX_PRECISION, LDI_MAX_PRECISION,
                    &decoded);
  return faults_of(decoded, type);
}

ub4 LdiInterCheckarr(const void* const* values, const ub1* forms, ub4 count,
                     const LdiInterType* types, LdiArrStatus* statuses, ub4 statuses_size,
                     ub4* failed, ub4 flags) {
  const auto form = column(forms, flags, LDI_CHECK_ONE_FORM);
  const auto type = column(types, flags, LDI_CHECK_ONE_TYPE);
  // Each row's fault mask is handed to run_array() in the place of a status.
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiInterCheck(values[i], form[i], type[i]); });
}
