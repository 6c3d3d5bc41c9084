// The global area as the conversions need it: one for each thread and for each text in pieces.
#include "locale/area.h"

#include <tesselcore/convert.h>

using namespace tessel;

lxglo* lxGetGloPtr(const lxhnd* handle, lxglo* record) {
  if (record == nullptr) return handle->glo;
  lxshr& shared = record->lxgloshr;
  shared.lxshrcbk = handle->glo->lxgloshr.lxshrcbk;
  shared.lxshrrsv = locale::object_list(*handle->glo);
  shared.lxshrobl = &shared.lxshrrsv;
  locale::clear_results(*record);
  locale::results(*record).lxlocflg = 0;
  return record;
}

sword lxgcvp_init(lxglo* glo) {
  locale::results(*glo).lxlocnst = {};
  locale::results(*glo).lxloccds = 0;
  return 0;
}
