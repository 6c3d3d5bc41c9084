// A handle for working out a result that is kept. It has what the result's key names and nothing
// else, so the result cannot depend on more.
//
//   const HandleObjects objects{.charset_slot = handle.charset_slot, ...};
//   lxhnd bare;
//   if (make_bare_handle(objects, bare, glo)) keep(glo, key_of(objects), work_out(bare, glo));
#pragma once

#include <tesselcore/collation_value.h>

#include "locale/objects.h"

namespace tessel::locale {

struct HandleObjects {
  ub2 charset_slot;
  ub2 language_slot;
  ub2 date_language_slot;
  ub2 territory_slot = 0;  // without the settings that it brings along
  ub2 calendar = 0;
  lxcollid collation = 0;  // own_collation()

  friend bool operator==(const HandleObjects&, const HandleObjects&) = default;
};

// False when an object cannot be had.
bool make_bare_handle(const HandleObjects& objects, lxhnd& handle, lxglo& glo);

}  // namespace tessel::locale
