#pragma once

#include <tesselcore/locale_items.h>

#include "locale/objects.h"
#include "text/reader.h"

namespace tessel::text {

// A text item of a handle, in its own set, read into `buffer`. The status is that of lxhlinfo().
inline ByteSpan item_text(const lxhnd& handle, ub4 item, MutableByteSpan buffer, lxglo& glo) {
  lxhlinfo(&handle, item, buffer.data(), buffer.size(), &glo);
  return before_nul(buffer, locale::terminator_width(handle));
}

}  // namespace tessel::text
