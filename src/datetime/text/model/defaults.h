// A handle's default models.
#pragma once

#include <tesselcore/datetime_model.h>

#include "datetime/types.h"

namespace tessel::datetime {

// In all of these `chosen` is `handle` or its twin. The texts are always read from `handle`: in
// UTF-8 they may be too long for the twin's own fields.

// Compiles the defaults again if `chosen` says that they have changed, and clears its flag.
Status refresh_defaults(const lxhnd& handle, lxhnd& chosen, lxglo& glo, LdiDefFmts& defaults);

Status find_default_model(lxhnd& handle, lxhnd& chosen, lxglo& glo, ub4 type, LdiDefFmts& defaults,
                          const LdiFmt*& model);

// Replaces a null `model` by the default one of the type, freshly compiled if need be.
inline Status choose_model(lxhnd& handle, lxhnd& chosen, lxglo& glo, ub4 type, LdiDefFmts* defaults,
                           const LdiFmt*& model) {
  return model != nullptr ? 0 : find_default_model(handle, chosen, glo, type, *defaults, model);
}

// For a ...U form, before it hands a null `model` and its twin to a byte form. The defaults are the
// twin's own: those of the caller may serve the handle itself, whose set has other codes.
inline Status prepare_defaults(const lxhnd& handle, lxhnd& twin, const LdiFmt* model,
                               LdiDefFmts& defaults) {
  return model != nullptr ? 0 : refresh_defaults(handle, twin, *twin.glo, defaults);
}

}  // namespace tessel::datetime
