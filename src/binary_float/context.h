#pragma once

#include <tesselcore/binary_float.h>
#include <tesselcore/locale_handle.h>

namespace tessel::binary_float {

// The character set of the default locale, in which plain float texts are drafted; null if
// it cannot be loaded. A fast context remembers it.
const lxdcs* default_charset(lfpctx* context, lxglo& glo);

}  // namespace tessel::binary_float
