// The few questions of canonical equivalence that weighing asks, on UTF-16 in the machine's order.
// The Unicode database is looked up only when the first is asked: most text never gets that far.
#pragma once

#include <tesselcore/locale_area.h>

#include <span>

namespace tessel::collation {

class Canonical {
 public:
  using Units = std::span<const uint16_t>;

  static constexpr size_t kMostGrowth = 4;  // units that one unit may decompose into

  explicit Canonical(lxglo& glo) : glo_(&glo) {}

  // A value is a unit or a packed pair. Without the database, which is a shortfall, every character
  // is a plain starter.
  unsigned combining_class(uint32_t value);
  bool decomposes_to_starter(uint32_t value);

  // These return the units written: at most kMostGrowth times as many, and at most as many.
  size_t decompose(Units text, uint16_t* out, bool keep_hangul);
  size_t compose(Units text, uint16_t* out);

 private:
  const lxdcs* database();

  lxglo* glo_;
  const lxdcs* database_ = nullptr;
};

}  // namespace tessel::collation
