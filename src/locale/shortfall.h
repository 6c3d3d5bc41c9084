// Remembering that a step had to do without language data, or memory, that it needed.
//
//   const locale::ShortfallWatch watch(glo);
//   const size_t position = search(...);
//   return watch.report() ? 0 : position;
//
// Such a step gives the best answer that it can, and sets the status. But the next step clears
// that, so an operation of many steps would pass off a wrong result as a good one.
#pragma once

#include "locale/area.h"

namespace tessel::locale {

// As fail(), for every watch on the area to see.
template <typename Result = int>
Result fall_short(lxglo& glo, ub1 status) {
  ++results(glo).lxlocsfc;
  results(glo).lxlocsfs = status;
  return fail<Result>(glo, status);
}

class ShortfallWatch {
 public:
  explicit ShortfallWatch(lxglo& glo) : glo_(glo), count_(results(glo).lxlocsfc) {}

  // Whether a step has fallen short since the watch began. If so, its status is set again.
  bool report() const {
    if (results(glo_).lxlocsfc == count_) [[likely]]
      return false;
    set_status(glo_, results(glo_).lxlocsfs);
    return true;
  }

 private:
  lxglo& glo_;
  ub4 count_;
};

// For an object that the caller can do without: a failure of `load` leaves no trace in the area.
template <typename Load>
auto load_if_possible(lxglo& glo, Load load) {
  lxloc& local = results(glo);
  const ub4 status = local.lxlocerr;
  const ub4 shortfalls = local.lxlocsfc;
  const auto* object = load();
  local.lxlocerr = status;
  local.lxlocsfc = shortfalls;
  return object;
}

}  // namespace tessel::locale
