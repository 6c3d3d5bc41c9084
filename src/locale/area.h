// Plain names for what a call leaves in the global area.
//
//   locale::set_status(*glo, LX_STATUS_OK);
//   if (length > room) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
//   locale::results(*glo).lxlocbrd = length;
#pragma once

#include <tesselcore/locale_area.h>

#include <cstring>

namespace tessel::locale {

inline lxloc& results(lxglo& glo) { return glo.lxgloloc; }

inline ub4 status(const lxglo& glo) { return glo.lxgloloc.lxlocerr; }
inline void set_status(lxglo& glo, ub4 status) { glo.lxgloloc.lxlocerr = status; }

// Sets the status and gives the result of a failed call: 0, or null with fail<T*>.
template <typename Result = int>
Result fail(lxglo& glo, ub4 status) {
  set_status(glo, status);
  return Result{};
}

inline void clear_warning(lxglo& glo) { glo.lxgloloc.lxlocwarn = LX_WARNING_NONE; }
inline void note_replacement(lxglo& glo) { glo.lxgloloc.lxlocwarn = LX_WARNING_REPLACED; }
inline bool replaced(const lxglo& glo) { return glo.lxgloloc.lxlocwarn == LX_WARNING_REPLACED; }

inline lxlobl* object_list(const lxglo& glo) { return *glo.lxgloshr.lxshrobl; }
// An area that was only zeroed has none.
inline bool has_object_list(const lxglo& glo) {
  return glo.lxgloshr.lxshrobl != nullptr && object_list(glo) != nullptr;
}

// Clears what a new area starts without: the status, the byte counts, the character-set cache, the
// shift states of byte streams and the state of a conversion in pieces. The mark in lxlocflg is not
// touched.
inline void clear_results(lxglo& glo) {
  lxloc& local = glo.lxgloloc;
  local.lxlocbrd = 0;
  local.lxlocbwr = 0;
  local.lxlocerr = LX_STATUS_OK;
  local.lxlocwarn = LX_WARNING_NONE;
  local.lxlocid[0] = local.lxlocid[1] = 0;
  local.lxlocidx[0] = local.lxlocidx[1] = 0;
  local.lxloctop = 0;
  local.lxlocwss = local.lxlocnss = local.lxlocnps = 0;
  local.lxlocnst = {};
  local.lxloccds = 0;
  std::memset(local.lxlocpad, 0, sizeof local.lxlocpad);
  local.lxlocsfs = 0;
  local.lxlocsfc = 0;
}

}  // namespace tessel::locale
