/*
 * Provides the area that locale calls work in, bound to borrowed or shared objects, and uses such
 * an area to build locale handles and read their language abbreviation.
 */
#include "runtime/language_data.h"

#include <tesselcore/locale_items.h>

#include "base/bytes.h"
#include "locale/loader/shortage.h"
#include "messages/names.h"

namespace tessel::runtime {

LanguageData::~LanguageData() {
  // Only take_shared acquires a reference, so an area that was merely bound or borrowed is not
  // terminated here.
  if (has_reference_) lxlterm(&own_area_);
}

void LanguageData::bind(lxlobl* objects, lxlfn* loader) {
  lxinitc(&own_area_, objects, loader, 0);
  area_ = &own_area_;
}

void LanguageData::bind_like(const lxglo& other) {
  bind(*other.lxgloshr.lxshrobl, other.lxgloshr.lxshrcbk);
}

bool LanguageData::take_shared() {
  ub4 status = LX_STATUS_OK;
  lxlobl* objects = lxlinit(nullptr, 1, &status);
  if (objects == nullptr) return false;
  bind(objects);
  // Set only after lxlinit has succeeded; on failure the object keeps the area it had.
  has_reference_ = true;
  return true;
}

bool build_language(const char* locale, lxhnd& handle, lxglo* area) {
  // Must exist before the handle is built, so that it can notice memory running out meanwhile.
  const tessel::locale::ShortageWatch watch;
  lxhnd made;
  const lxhnd* built = locale != nullptr ? lxhLaToId(locale, 0, &made, LX_LOCALE_TERMINATED, area)
                                         : lxhLangEnv(&made, LX_ENVIRONMENT_LENIENT, area);
  if (watch.status() != LX_STATUS_OK) return false;  // the default would be kept for good
  if (built == nullptr && !lxhLaToId("", 0, &made, LX_LOCALE_TERMINATED, area)) return false;
  handle = made;
  return true;
}

LanguageCode language_code(const lxhnd& handle, lxglo* area) {
  LanguageCode code{};
  copy_terminated(code, messages::ascii_item(handle, LX_ITEM_LANGUAGE_ABBREVIATION, *area).data());
  return code;
}

}  // namespace tessel::runtime
