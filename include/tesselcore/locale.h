/* Locales: the global area, handles, their items, names and character sets. */
#ifndef TESSELCORE_LOCALE_H
#define TESSELCORE_LOCALE_H

#include <tesselcore/charset.h>
#include <tesselcore/collation_value.h>
#include <tesselcore/locale_area.h>
#include <tesselcore/locale_handle.h>
#include <tesselcore/locale_items.h>
#include <tesselcore/locale_names.h>

#endif
