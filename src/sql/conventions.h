// What every SQL function does alike: resolving its collation, and reporting.
#pragma once

#include <tesselcore/sql_status.h>

#include <optional>

#include "locale/area.h"
#include "locale/collation_id.h"
#include "locale/shortfall.h"

namespace tessel::sql {

inline void report(lxkstatus* status, lxkstatus value) {
  if (status != nullptr) *status = value;
}

// For a result that did not fit.
inline void report_cut(lxglo& glo, lxkstatus* status = nullptr, lxkstatus value = LXK_STATUS_CUT) {
  report(status, value);
  locale::set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
}

// The collation whose case rules apply; nothing, with a status, if it cannot be used.
inline std::optional<lxcollid> collation_for_case(const lxhnd& handle, lxcollid id,
                                                  lxkstatus* status, lxglo& glo) {
  const lxcollid collation = locale::resolve_collation(handle, id, glo);
  if (collation != LX_COLL_UNUSABLE) return collation;
  report(status, LXK_STATUS_BAD_COLLATION);
  return std::nullopt;
}

// The same for comparing, which by default is binary unless the handle asks otherwise.
inline std::optional<lxcollid> collation_for_comparing(const lxhnd& handle, lxcollid id,
                                                       lxkstatus* status, lxglo& glo) {
  if (id == LX_COLL_USING_NLS_COMP && (handle.options & LX_OPTION_COMP_LINGUISTIC) == 0) return 0;
  return collation_for_case(handle, id, status, glo);
}

}  // namespace tessel::sql
