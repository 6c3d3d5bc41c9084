// The bytes of a stored date-time value, as <tesselcore/datetime_storage.h> lays them out. Nothing
// here rounds, checks or asks a region's rules.
#pragma once

#include "base/byte_order.h"
#include "datetime/types.h"

namespace tessel::datetime {

// The two bytes that name a region, in a date-time value and in an interval.
inline constexpr ub2 kRegionForm = 0x8000;

inline void store_region(ub1* bytes, ub2 region) {
  store_big<ub2>(bytes, static_cast<ub2>(kRegionForm | region << 2));
}

inline ub2 load_region(const ub1* bytes) { return (load_big<ub2>(bytes) & ~kRegionForm) >> 2; }

// Only the two kinds of timestamp without a zone part can do without their fraction.
struct StoredLayout {
  StoredLayout(LdiDateType type, bool keep_fraction)
      : type(type),
        has_fraction(has_time(type) && (keep_fraction || !has_date(type) || has_zone(type))) {}

  ub4 time() const { return has_date(type) ? 4 : 0; }
  ub4 fraction() const { return time() + (has_time(type) ? 3 : 0); }
  ub4 zone() const { return fraction() + (has_fraction ? 4 : 0); }
  ub4 size() const { return zone() + (has_zone(type) ? 2 : 0); }

  bool names_region(const ub1* bytes) const {
    return has_zone(type) && (load_big<ub2>(bytes + zone()) & kRegionForm) != 0;
  }

  void encode(const LdiDate& value, ub1* bytes) const;
  LdiDate decode(const ub1* bytes) const;  // the other fields are 0

  LdiDateType type;
  bool has_fraction;
};

}  // namespace tessel::datetime
