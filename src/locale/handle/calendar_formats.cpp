/*
 * Rewrites the year elements of a territory's date format to suit the handle's calendar, then
 * converts the text into the handle's charset. A Gregorian handle skips the rewriting. Otherwise
 * ModelWriter scans the model once, tracking quotes and fm switches, and copies whatever it does
 * not replace into a fixed buffer.
 */
#include "locale/handle/calendar_formats.h"

#include <tesselcore/calendar.h>

#include <algorithm>

#include "base/ascii.h"
#include "locale/handle/texts.h"

namespace tessel::locale {
namespace {

constexpr size_t kLongestModel = 200;

// Empty where the element of `digits` can stay.
std::string_view year_element(ub2 calendar, size_t digits, EraForm era, bool is_filled) {
  switch (calendar) {
    case LX_CALENDAR_JAPANESE_IMPERIAL: return era == EraForm::kFull ? "EEYY" : "EYY";
    // Its years have two or three digits, and two are no part of more.
    case LX_CALENDAR_ROC_OFFICIAL: return is_filled ? "fmYYYYfm" : "YYYY";
    // People write two of the four digits, too.
    default: return digits == 2 ? "RRRR" : "";
  }
}

class ModelWriter {
 public:
  ModelWriter(ub2 calendar, EraForm era) : calendar_(calendar), era_(era) {}

  UnitSpan write(UnitSpan model) {
    for (size_t at = 0; at < model.size();) {
      // Quoted text is literal, so a YY or fm inside it is copied and has no effect. The quote
      // itself is copied too.
      if (model[at] == '"') is_quoted_ = !is_quoted_;
      // Filling starts on and each fm flips it. After fmDD/MM/ it is off, so a ROC year becomes
      // plain YYYY; another fm would switch it on again.
      if (!is_quoted_ && letter(model, at) == 'f' && letter(model, at + 1) == 'm') {
        is_filled_ = !is_filled_;
      }
      const size_t digits = is_quoted_ ? 0 : digits_of_year(model, at);
      // At least one unit is taken, so the loop always advances, and a year run is consumed whole.
      const UnitSpan original = model.subspan(at, std::max<size_t>(digits, 1));
      const std::string_view year =
          digits != 0 ? year_element(calendar_, digits, era_, is_filled_) : "";
      for (const char c : year) put(c);
      for (const uint16_t unit : year.empty() ? original : UnitSpan()) put(unit);
      at += original.size();
    }
    return {units_, size_};
  }

 private:
  // Gives NUL past the end or for a non-ASCII unit, so callers may look ahead without a bounds
  // check.
  static char letter(UnitSpan model, size_t at) {
    return at < model.size() && model[at] < 0x80 ? ascii::to_lower(static_cast<char>(model[at]))
                                                 : '\0';
  }

  // YY, RR, YYYY or RRRR. No other element has two of these letters.
  static size_t digits_of_year(UnitSpan model, size_t at) {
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
  // The span returned by write points into the temporary writer, which lives until this statement
  // ends.
  return convert_units(out, charset, ModelWriter(handle.calendar, era).write(model), glo);
}

}  // namespace tessel::locale
