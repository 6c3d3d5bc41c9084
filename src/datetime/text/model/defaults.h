// A handle's default models.
#pragma once

#include <tesselcore/datetime_model.h>

#include "datetime/types.h"

namespace tessel::datetime {

Status find_default_model(lxhnd& handle, lxglo& glo, ub4 type, LdiDefFmts& defaults,
                          const LdiFmt*& model);

// Replaces a null `model` by the default one of the type, freshly compiled if need be.
inline Status choose_model(lxhnd& handle, lxglo& glo, ub4 type, LdiDefFmts* defaults,
                           const LdiFmt*& model) {
  return model != nullptr ? 0 : find_default_model(handle, glo, type, *defaults, model);
}

}  // namespace tessel::datetime
