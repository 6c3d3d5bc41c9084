#include "locale/handle/calendar_formats.h"

#include <tesselcore/calendar.h>

#include <algorithm>

#include "base/ascii.h"
#include "locale/handle/texts.h"

namespace tessel::locale {
namespace {

constexpr size_t kLongestModel = 200;

std::string_view year_element(ub2 calendar, EraForm era, bool is_filled) {
  if (calendar == LX_CALENDAR_JAPANESE_IMPERIAL) return era == EraForm::kFull ? "EEYY" : "EYY";
  // Its years have two or three digits.
  return calendar == LX_CALENDAR_ROC_OFFICIAL && is_filled ? "fmYYYYfm" : "YYYY";
}

class ModelWriter {
 public:
  ModelWriter(ub2 calendar, EraForm era) : calendar_(calendar), era_(era) {}

  UnitSpan write(UnitSpan model) {
    for (size_t at = 0; at < model.size();) {
      if (model[at] == '"') is_quoted_ = !is_quoted_;
      if (!is_quoted_ && letter(model, at) == 'f' && letter(model, at + 1) == 'm') {
        is_filled_ = !is_filled_;
      }
      const size_t year = is_quoted_ ? 0 : width_of_year(model, at);
      if (year != 0) {
        for (const char c : year_element(calendar_, era_, is_filled_)) put(c);
      } else {
        put(model[at]);
      }
      at += std::max<size_t>(year, 1);
    }
    return {units_, size_};
  }

 private:
  static char letter(UnitSpan model, size_t at) {
    return at < model.size() && model[at] < 0x80 ? ascii::to_lower(static_cast<char>(model[at]))
                                                 : '\0';
  }

  // YY, RR, YYYY or RRRR. No other element has two of these letters.
  static size_t width_of_year(UnitSpan model, size_t at) {
    const char first = letter(model, at);
    if (first != 'y' && first != 'r') return 0;
    size_t end = at;
    while (letter(model, end) == first) ++end;
    return end - at >= 2 ? end - at : 0;
  }

  void put(uint16_t unit) {
    if (size_ < kLongestModel) units_[size_++] = unit;
  }

  ub2 calendar_;
  EraForm era_;
  bool is_quoted_ = false;
  bool is_filled_ = true;
  uint16_t units_[kLongestModel];
  size_t size_ = 0;
};

}  // namespace

size_t convert_format(MutableByteSpan out, UnitSpan model, EraForm era, const lxhnd& handle,
                      lxglo& glo) {
  const lxdcs* charset = charset_of(handle, glo);
  if (handle.calendar == LX_CALENDAR_GREGORIAN) return convert_units(out, charset, model, glo);
  return convert_units(out, charset, ModelWriter(handle.calendar, era).write(model), glo);
}

}  // namespace tessel::locale
