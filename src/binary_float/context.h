#pragma once

#include <tesselcore/binary_float.h>
#include <tesselcore/locale_handle.h>

namespace tessel::binary_float {

// US7ASCII, in which plain float texts are drafted. A fast context remembers it. Never null.
const lxdcs* draft_charset(lfpctx* context, lxglo& glo);

}  // namespace tessel::binary_float
