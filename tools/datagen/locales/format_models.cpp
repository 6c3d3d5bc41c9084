#include "locales/format_models.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <vector>

#include "base/ascii.h"

namespace tessel::datagen {
namespace {

// A field of a CLDR pattern, such as "MMMM", or the text between two fields.
struct Piece {
  char16_t field = 0;  // 0: a literal
  std::u16string text;
};

std::vector<Piece> cut_pattern(std::u16string_view pattern) {
  std::vector<Piece> pieces;
  bool quoted = false;
  for (const char16_t c : pattern) {
    if (c == u'\'') {
      quoted = !quoted;
      continue;
    }
    const char16_t field = !quoted && ascii::is_letter(c) ? c : 0;
    if (pieces.empty() || pieces.back().field != field) pieces.push_back({field});
    pieces.back().text += c;
  }
  return pieces;
}

bool has_field(const std::vector<Piece>& pieces, std::u16string_view fields) {
  return std::any_of(pieces.begin(), pieces.end(),
                     [&](const Piece& piece) { return fields.find(piece.field) != fields.npos; });
}

// The first of `separators` that the pattern uses, or else the first of all.
char16_t separator_of(const std::vector<Piece>& pieces, std::u16string_view separators) {
  for (const Piece& piece : pieces) {
    if (piece.field == 0 && separators.find(piece.text[0]) != separators.npos) return piece.text[0];
  }
  return separators[0];
}

struct DateFields {
  std::u16string_view day;
  std::u16string_view month;
  std::u16string_view year;
};

// Day, month and year in the pattern's order, with its separator and without its other texts.
std::u16string numeric_date(const std::vector<Piece>& pieces, const DateFields& fields) {
  std::u16string model;
  for (const Piece& piece : pieces) {
    const std::u16string_view field = piece.field == u'd'   ? fields.day
                                      : piece.field == u'M' ? fields.month
                                      : piece.field == u'y' ? fields.year
                                                            : u"";
    if (field.empty()) continue;
    if (!model.empty()) model += separator_of(pieces, u"/.-");
    model += field;
  }
  return model;
}

std::u16string literal(const std::u16string& text) {
  const bool punctuation = std::all_of(text.begin(), text.end(), [](char16_t c) {
    return c < 0x80 && !ascii::is_letter_or_digit(c);
  });
  // Of "., " the lenient date-time parser would pass only as many signs as there are blanks.
  const auto blanks = static_cast<size_t>(std::count(text.begin(), text.end(), u' '));
  const bool is_read_back = blanks == 0 || text.size() - blanks <= 1;
  return punctuation && is_read_back ? text : u'"' + text + u'"';
}

// The case of an element's name is the case in which it prints.
std::u16string name_element(const CldrLocale& cldr, UDateFormatSymbolType names,
                            std::u16string element) {
  if (u_isupper(cldr.date_symbol(names, 1).at(0))) element[0] = ascii::to_upper(element[0]);
  return element;
}

std::u16string long_date(const CldrLocale& cldr) {
  std::u16string model = u"fm";
  bool skip_literal = false;
  for (const Piece& piece : cut_pattern(cldr.date_pattern(UDAT_FULL))) {
    if (piece.field == 0) {
      if (!skip_literal) model += literal(piece.text);
    } else if (piece.field == u'E' || piece.field == u'c') {
      model += name_element(cldr, UDAT_WEEKDAYS, u"day");
    } else if (piece.field == u'M') {
      model += piece.text.size() < 3 ? u"mm" : name_element(cldr, UDAT_MONTHS, u"month");
    } else if (piece.field == u'd') {
      model += u"dd";
    } else if (piece.field == u'y') {
      model += u"yyyy";
    }
    skip_literal = piece.field == u'G';  // the era is left out
  }
  return model;
}

bool pads_day_and_month(const std::vector<Piece>& pieces) {
  return std::none_of(pieces.begin(), pieces.end(),
                      [](const Piece& piece) { return piece.text == u"d" || piece.text == u"M"; });
}

void add_times(const CldrLocale& cldr, Formats& formats) {
  const std::vector<Piece> pieces = cut_pattern(cldr.time_pattern(UDAT_MEDIUM));
  const bool twelve_hours = has_field(pieces, u"hK");
  std::u16string between(1, separator_of(pieces, u":."));
  if (between == cldr.number_symbol(UNUM_DECIMAL_SEPARATOR_SYMBOL)) between = u":";
  const std::u16string minutes = (twelve_hours ? u"HH" : u"HH24") + between + u"MI";
  const std::u16string seconds = minutes + between + u"SS";
  const bool meridian_leads = has_field({pieces.front()}, u"abB");
  const auto with_meridian = [&](const std::u16string& time) {
    if (!twelve_hours) return time;
    return meridian_leads ? u"AM " + time : time + u" AM";
  };

  formats.plain_time = with_meridian(seconds);
  formats.time = with_meridian(seconds + u"XFF");
  formats.time_with_zone = formats.time + u" TZR";
  formats.short_time = formats.plain_time;
  formats.long_time = formats.plain_time;
  formats.time_pattern = u"%H" + between + u"%M" + between + u"%S";
}

}  // namespace

Formats translate_formats(const CldrLocale& cldr) {
  const std::vector<Piece> date = cut_pattern(cldr.date_pattern(UDAT_SHORT));
  Formats formats;
  add_times(cldr, formats);
  formats.date = numeric_date(date, {u"DD", u"MM", u"RR"});
  formats.timestamp = formats.date + u' ' + formats.time;
  formats.timestamp_with_zone = formats.date + u' ' + formats.time_with_zone;
  formats.long_date = long_date(cldr);
  formats.short_date =
      (pads_day_and_month(date) ? u"" : u"fm") + numeric_date(date, {u"DD", u"MM", u"RRRR"});
  formats.date_pattern = numeric_date(date, {u"%d", u"%m", u"%y"});
  formats.date_time_pattern =
      u"%a " + numeric_date(date, {u"%d", u"%m", u"%Y"}) + u' ' + formats.time_pattern;
  return formats;
}

Formats american_formats() {
  return {.date = u"DD-MON-YY",
          .plain_time = u"HH.MI.SS AM",
          .time = u"HH:MI:SS.FF AM",
          .timestamp = u"DD-MON-YY HH:MI:SS.FF AM",
          .time_with_zone = u"HH.MI.SSXFF AM TZR",
          .timestamp_with_zone = u"DD-MON-YY HH.MI.SSXFF AM TZR",
          .long_date = u"fmDay, Month dd, yyyy",
          .short_date = u"fmMM/DD/RRRR",
          .short_time = u"fmHH:fmMI:SS AM",
          .long_time = u"fmHH:fmMI:SS AM",
          .date_time_pattern = u"%a %b %d %H:%M:%S %Y",
          .date_pattern = u"%m/%d/%y",
          .time_pattern = u"%H:%M:%S"};
}

}  // namespace tessel::datagen
