// What a caller asks before converting: how large a buffer it needs, and whether to convert at all.
#include <tesselcore/convert.h>

#include "base/ascii.h"
#include "base/integers.h"
#include "convert/form.h"
#include "locale/area.h"
#include "locale/format/escape_charset.h"
#include "platform/environment/setting.h"

using namespace tessel;
using namespace tessel::convert;

// Answers from the properties of the two sets how many destination bytes to allow for each source
// byte, and from the environment whether conversion is wanted. Neither answer looks at any text,
// so the ratio is a bound for the worst character.
size_t lxgratio(const lxcsobj* destination_set, const lxcsobj* source_set, lxglo* glo) {
  if (destination_set == nullptr || source_set == nullptr) {
    return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  }
  locale::set_status(*glo, LX_STATUS_OK);
  const Side to = destination_set;
  const Side from = source_set;
  if (to.set().id() == from.set().id() || to.set().is_single_byte()) return 1;
  // A character of two bytes in UTF-16 can take three in UTF-8, and 1.5 is rounded up to 2.
  if (to.is(Form::kUtf8)) return from.set().id() == LX_CHARSET_AL16UTF16 ? 2 : 3;

  const size_t narrowest = from.is(Form::kIso2022) ? 1 : std::max<ub4>(lxhnsize(source_set), 1);
  const size_t widest = to.is(Form::kIso2022) ? locale::as_escape_charset(destination_set).max_width
                                              : to.set().max_width();
  const size_t shift_bytes = to.set().has(locale::kCharsetShiftSensitive) ? 1 : 0;
  return tessel::units_for(widest, narrowest) + shift_bytes;
}

boolean lxgncc(lxglo* glo) {
  const platform::Setting setting("VLM_NLS_CHARACTERSET_CONVERSION");
  // This does not decide the answer, which still comes from the setting's text.
  if (setting.is_unreadable()) locale::set_status(*glo, LX_STATUS_UNREADABLE_ENVIRONMENT);
  return !ascii::equal_ignoring_case(setting.text(), "NO_CHARACTER_SET_CONVERSION");
}
