// The display character set of a handle.
#pragma once

#include "locale/format/charset.h"
#include "locale/objects.h"

namespace tessel::bidi {

// Null when the handle has none, or it cannot be loaded.
inline const lxdcs* display_set(const lxhnd& display, lxglo& glo) {
  if (display.display_charset_slot == 0) return nullptr;
  return locale::charset_in_slot(display.display_charset_slot, glo);
}

}  // namespace tessel::bidi
