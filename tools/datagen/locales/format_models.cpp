/*
 * Derives a territory's full set of formats from its long date, short date and short time.
 * formats_of copies these three and then lets one of two functions fill in the rest:
 * add_american_defaults with literal texts, or add_defaults by rewriting the short formats. The
 * latter builds later formats from earlier ones, so its statements must keep their order.
 */
#include "locales/format_models.h"

#include <initializer_list>
#include <string_view>

#include "support/strings.h"

namespace tessel::datagen {
namespace {

constexpr uint16_t kAmericaId = 1;

struct Spelling {
  std::u16string_view element;
  std::u16string_view instead;
};

// Replaces the first occurrence of each element and skips those that are absent. Each search sees
// the result of the one before, so a longer element must precede its own beginning: with HH before
// HH24, "HH24:MI" would become "%H24:%M".
std::u16string respell(std::u16string model, std::initializer_list<Spelling> spellings) {
  for (const auto& [element, instead] : spellings) {
    const size_t start = model.find(element);
    if (start != model.npos) model.replace(start, element.size(), instead);
  }
  return model;
}

void add_defaults(Formats& formats) {
  // For example, "fmDD/MM/RRRR" gives the date "DD/MM/RR", the pattern "%d/%m/%y" and, with the
  // time, "%a %d/%m/%Y ...".
  formats.date = respell(formats.short_date, {{u"fm", u""}, {u"RRRR", u"RR"}});
  formats.plain_time = formats.short_time;
  formats.time = respell(formats.short_time, {{u"SS", u"SSXFF"}});
  // The hour is %H even for a 12-hour model, so the AM marker goes, with the blank on either side:
  // "HH:MI:SS AM" gives "%H:%M:%S".
  formats.time_pattern = respell(formats.short_time, {{u"HH24", u"%H"},
                                                      {u"HH", u"%H"},
                                                      {u"MI", u"%M"},
                                                      {u"SS", u"%S"},
                                                      {u"AM ", u""},
                                                      {u" AM", u""}});
  formats.date_pattern = respell(formats.date, {{u"DD", u"%d"}, {u"MM", u"%m"}, {u"RR", u"%y"}});
  formats.date_time_pattern =
      u"%a " + respell(formats.date_pattern, {{u"%y", u"%Y"}}) + u' ' + formats.time_pattern;
  formats.time_with_zone = formats.time + u" TZR";
  formats.timestamp = formats.date + u' ' + formats.time;
  formats.timestamp_with_zone = formats.date + u' ' + formats.time_with_zone;
}

// Programs rely on them to the letter.
void add_american_defaults(Formats& formats) {
  formats.date = u"DD-MON-YY";
  formats.plain_time = u"HH.MI.SS AM";
  formats.time = u"HH:MI:SS.FF AM";
  formats.timestamp = u"DD-MON-YY HH:MI:SS.FF AM";
  formats.time_with_zone = u"HH.MI.SSXFF AM TZR";
  formats.timestamp_with_zone = u"DD-MON-YY HH.MI.SSXFF AM TZR";
  formats.date_time_pattern = u"%a %b %d %H:%M:%S %Y";
  formats.date_pattern = u"%m/%d/%y";
  formats.time_pattern = u"%H:%M:%S";
}

}  // namespace

Formats formats_of(const TerritoryEntry& entry) {
  Formats formats{.long_date = to_utf16(entry.long_date),
                  .short_date = to_utf16(entry.short_date),
                  .short_time = to_utf16(entry.short_time)};
  entry.id == kAmericaId ? add_american_defaults(formats) : add_defaults(formats);
  return formats;
}

}  // namespace tessel::datagen
