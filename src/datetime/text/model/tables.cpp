// The vocabulary of format models, as the tables that the library exports.
#include <tesselcore/locale_items.h>

#include "base/decimal.h"
#include "date/calendar_kernel.h"
#include "date/characters/alphabet.h"
#include "datetime/text/model/token.h"

namespace {

using namespace tessel;

// The row starts out zeroed, so the bytes after the name stay zero. The length leaves out any
// terminator: "A.D." has 4. A name too long for the field would be written out of bounds, which
// stops the compilation when the table is a constant.
constexpr LdiName in_ascii(std::string_view name, ub4 value) {
  LdiName row = {{}, static_cast<ub2>(name.size()), value};
  for (size_t at = 0; at < name.size(); ++at) row.name[at] = name[at];
  return row;
}

// Built on the ASCII row, so that length and value are the same in both tables and only the bytes
// of the name differ.
constexpr LdiName in_ebcdic(std::string_view name, ub4 value) {
  LdiName row = in_ascii(name, value);
  for (size_t at = 0; at < name.size(); ++at) {
    row.name[at] = static_cast<char>(date::to_ebcdic(name[at]));
  }
  return row;
}

// Finds where the names of a letter begin. The empty row that ends a table starts with a zero byte
// and so matches no letter. In Ldifda, 'M' gives 38 and 'G' gives LDI_NO_ROW.
template <size_t kRows>
constexpr sb4 first_row(const LdiName (&names)[kRows], char letter) {
  for (size_t row = 0; row < kRows; ++row) {
    if (names[row].name[0] == letter) return static_cast<sb4>(row);
  }
  return LDI_NO_ROW;
}

// The comma is already counted in `digits`; digits_of takes it off again.
constexpr ub1 kGrouped = LDI_ATTRIBUTE_GROUPED;
// The sign has a place in `digits` too, which unsigned_width takes off.
constexpr ub1 kSigned = LDI_ATTRIBUTE_SIGNED;
// With the text attribute, digits_of gives 0 whatever the row has as its width.
constexpr ub1 kName = LDI_ATTRIBUTE_TEXT;
constexpr ub1 kWord = LDI_ATTRIBUTE_TEXT | LDI_ATTRIBUTE_UNPADDED;
constexpr ub1 kEra = LDI_ATTRIBUTE_TEXT | 0x1E;  // nothing reads the other bits

// `digits` is the full width with sign and comma, so SY,YYY passes 6 for four digits: 6 - 1 - 1 =
// 4 in digits_of. The minimum follows from the flags: a signed year goes down to date::kFirstYear,
// the others to 0.
constexpr LdiAttributes year_of(ub4 maximum, ub1 digits, ub1 flags = 0) {
  return {LDX_ERROR_YEAR, flags & kSigned ? sb2{date::kFirstYear} : sb2{0}, maximum, digits, flags};
}

// The range is one of locale items, not of values: twelve months run from LX_ITEM_MONTH to
// LX_ITEM_MONTH + 11. For months and days `width` is itself an item, which width_of_element looks
// up in the handle; for AM and AD it is the plain width 2.
constexpr LdiAttributes names_of(ub2 error, sb2 first_item, ub4 count, ub1 width, ub1 flags) {
  return {error, first_item, first_item + count - 1, width, flags};
}

// The maximum is all nines: three digits give 1000 - 1 = 999. Nine digits, 999999999, still fit a
// ub4.
constexpr LdiAttributes fraction_of(ub1 digits) {
  return {LDI_ERROR_FRACTION, 0, power_of_ten(digits) - 1, digits, 0};
}

// Gives each list of codes a static array of its own, so that a row of Ldipmxa can point to it.
// The end code is added here, as the pointer carries no length: kList<LDI_ELEMENT_DDD,
// LDI_ELEMENT_J> has three entries.
template <ub1... kCodes>
constexpr ub1 kList[] = {kCodes..., LDI_ELEMENT_END};

}  // namespace

// Each list of names makes an ASCII and an EBCDIC table.
// clang-format off
#define ELEMENT_NAMES(row) {                                                                  \
  row("A.D.", LDI_ELEMENT_AD_DOTTED),           row("A.M.", LDI_ELEMENT_AM_DOTTED),           \
  row("AD", LDI_ELEMENT_AD),                    row("AM", LDI_ELEMENT_AM),                    \
  row("B.C.", LDI_ELEMENT_AD_DOTTED),           row("BC", LDI_ELEMENT_AD),                    \
  row("CC", LDI_ELEMENT_CC),                    row("D", LDI_ELEMENT_D),                      \
  row("DAY", LDI_ELEMENT_DAY),                  row("DD", LDI_ELEMENT_DD),                    \
  row("DDD", LDI_ELEMENT_DDD),                  row("DL", LDI_ELEMENT_DL),                    \
  row("DS", LDI_ELEMENT_DS),                    row("DY", LDI_ELEMENT_DY),                    \
  row("E", LDI_ELEMENT_E),                      row("EE", LDI_ELEMENT_EE),                    \
  row("FF", LDI_ELEMENT_FF),                    row("FF1", LDI_ELEMENT_FF1),                  \
  row("FF2", LDI_ELEMENT_FF1 + 1),              row("FF3", LDI_ELEMENT_FF1 + 2),              \
  row("FF4", LDI_ELEMENT_FF1 + 3),              row("FF5", LDI_ELEMENT_FF1 + 4),              \
  row("FF6", LDI_ELEMENT_FF1 + 5),              row("FF7", LDI_ELEMENT_FF1 + 6),              \
  row("FF8", LDI_ELEMENT_FF1 + 7),              row("FF9", LDI_ELEMENT_FF9),                  \
  row("FM", LDI_ELEMENT_FM),                    row("FX", LDI_ELEMENT_FX),                    \
  row("HH", LDI_ELEMENT_HH12),                  row("HH12", LDI_ELEMENT_HH12),                \
  row("HH24", LDI_ELEMENT_HH24),                row("HH25", LDI_ELEMENT_HH25),                \
  row("I", LDI_ELEMENT_I),                      row("IW", LDI_ELEMENT_IW),                    \
  row("IY", LDI_ELEMENT_IY),                    row("IYY", LDI_ELEMENT_IYY),                  \
  row("IYYY", LDI_ELEMENT_IYYY),                row("J", LDI_ELEMENT_J),                      \
  row("MI", LDI_ELEMENT_MI),                    row("MM", LDI_ELEMENT_MM),                    \
  row("MON", LDI_ELEMENT_MON),                  row("MONTH", LDI_ELEMENT_MONTH),              \
  row("NYYYY", LDI_ELEMENT_NYYYY),              row("P.M.", LDI_ELEMENT_AM_DOTTED),           \
  row("PM", LDI_ELEMENT_AM),                    row("Q", LDI_ELEMENT_Q),                      \
  row("RM", LDI_ELEMENT_RM),                    row("RR", LDI_ELEMENT_RR),                    \
  row("RRRR", LDI_ELEMENT_RRRR),                row("SCC", LDI_ELEMENT_SCC),                  \
  row("SS", LDI_ELEMENT_SS),                    row("SSSSS", LDI_ELEMENT_SSSSS),              \
  row("SY,YYY", LDI_ELEMENT_SY_YYY),            row("SYEAR", LDI_ELEMENT_SYEAR),              \
  row("SYYYY", LDI_ELEMENT_SYYYY),              row("TS", LDI_ELEMENT_TS),                    \
  row("TZD", LDI_ELEMENT_TZD),                  row("TZH", LDI_ELEMENT_TZH),                  \
  row("TZM", LDI_ELEMENT_TZM),                  row("TZR", LDI_ELEMENT_TZR),                  \
  row("W", LDI_ELEMENT_W),                      row("WW", LDI_ELEMENT_WW),                    \
  row("X", LDI_ELEMENT_X),                      row("Y", LDI_ELEMENT_Y),                      \
  row("Y,YYY", LDI_ELEMENT_Y_YYY),              row("YEAR", LDI_ELEMENT_YEAR),                \
  row("YY", LDI_ELEMENT_YY),                    row("YYY", LDI_ELEMENT_YYY),                  \
  row("YYYY", LDI_ELEMENT_YYYY),                                                              \
  {}}

// The values are modifier bits, and both orders of the two suffixes give the same pair of bits. SP
// comes before SPTH and TH before THSP, so that the longer one wins in find_in_rows.
#define SUFFIX_NAMES(row) {                                                                   \
  row("SP", LDI_MODIFIER_SPELLED), row("SPTH", LDI_MODIFIER_SPELLED | LDI_MODIFIER_ORDINAL),  \
  row("TH", LDI_MODIFIER_ORDINAL), row("THSP", LDI_MODIFIER_SPELLED | LDI_MODIFIER_ORDINAL),  \
  {}}

// Each name is a run of F one longer than the last. The longest match therefore counts the
// letters, and a run of more than eight still ends at the row of eight. From FFF on the values are
// consecutive.
#define FRACTION_NAMES(row) {                                                                 \
  row("F", LDI_UNIT_F),                         row("FF", LDI_ELEMENT_FF),                    \
  row("FFF", LDI_UNIT_FFF),                     row("FFFF", LDI_UNIT_FFF + 1),                \
  row("FFFFF", LDI_UNIT_FFF + 2),               row("FFFFFF", LDI_UNIT_FFF + 3),              \
  row("FFFFFFF", LDI_UNIT_FFF + 4),             row("FFFFFFFF", LDI_UNIT_FFF + 5),            \
  {}}

// The value tells the halves of a pair apart: 0 for A.D. and A.M., 1 for B.C. and P.M.
#define DOTTED_NAMES(row) {row("A.D.", 0), row("A.M.", 0), row("B.C.", 1), row("P.M.", 1), {}}

// Has 26 entries, one for each letter from A to Z, because find_in_rows subtracts 'A' to get its
// place. It must be given the ASCII table: first_row compares with ASCII letters.
#define LETTER_INDEX(names) {                                                                 \
  first_row(names, 'A'), first_row(names, 'B'), first_row(names, 'C'), first_row(names, 'D'), \
  first_row(names, 'E'), first_row(names, 'F'), first_row(names, 'G'), first_row(names, 'H'), \
  first_row(names, 'I'), first_row(names, 'J'), first_row(names, 'K'), first_row(names, 'L'), \
  first_row(names, 'M'), first_row(names, 'N'), first_row(names, 'O'), first_row(names, 'P'), \
  first_row(names, 'Q'), first_row(names, 'R'), first_row(names, 'S'), first_row(names, 'T'), \
  first_row(names, 'U'), first_row(names, 'V'), first_row(names, 'W'), first_row(names, 'X'), \
  first_row(names, 'Y'), first_row(names, 'Z')}
// clang-format on

constexpr LdiName Ldifda[] = ELEMENT_NAMES(in_ascii);
// Both tables keep the order of the list. Names with the same initial must stay together, since
// the scan stops at another initial, and a prefix must come before longer names, since the last
// match wins: HH, HH12, HH24. Moving a row also changes the numbers needed in Ldifdci.
constexpr LdiName Ldifde[] = ELEMENT_NAMES(in_ebcdic);
// Serves Ldifde as well, whose rows have the same numbers. 'F' gives 16, the row of FF, and the
// scan goes on from there to FX.
constexpr sb4 Ldifdi[] = LETTER_INDEX(Ldifda);

constexpr LdiName Ldifdx[] = SUFFIX_NAMES(in_ascii);
constexpr LdiName Ldifdy[] = SUFFIX_NAMES(in_ebcdic);
// Only two letters have rows: 'S' gives 0 and 'T' gives 2. Any other letter ends the search at
// once.
constexpr sb4 Ldifdxi[] = LETTER_INDEX(Ldifdx);

constexpr LdiName Ldifseca[] = FRACTION_NAMES(in_ascii);
constexpr LdiName Ldifsece[] = FRACTION_NAMES(in_ebcdic);
// Only 'F' has a row here, the first one.
constexpr sb4 Ldifseci[] = LETTER_INDEX(Ldifseca);

// These have no letter index. LdiMatchString takes a null index for such a table and then tries
// every row up to the empty one.
constexpr LdiName Ldipaa[] = DOTTED_NAMES(in_ascii);
constexpr LdiName Ldipae[] = DOTTED_NAMES(in_ebcdic);

// Each pair holds the small and the capital spelling in ASCII, their common length, and the same 0
// or 1 as DOTTED_NAMES. An empty pair ends the table.
constexpr LdiNamePair LdiAa_m_p_m[] = {{"a.m.", "A.M.", 4, 0}, {"p.m.", "P.M.", 4, 1}, {}};
constexpr LdiNamePair LdiAb_c_a_d[] = {{"a.d.", "A.D.", 4, 0}, {"b.c.", "B.C.", 4, 1}, {}};

// Indexed by element code, so the rows must stay in the order of the codes, with an empty row for
// a code that has nothing to say. A row holds the error, the least and greatest value, the width
// and the flags. The width includes a sign: TZH runs from -15 to 15 and has 3, for two digits and
// the sign. For names the range and sometimes the width are locale items instead, as names_of sets
// them.
constexpr LdiAttributes Ldifcd[] = {
    {},                                                          // the end
    {0, 0, 48, 2},                                               // CC
    {0, -46, 48, 3, kSigned},                                    // SCC
    year_of(9, 1),                                               // I
    year_of(9, 1),                                               // Y
    year_of(99, 2),                                              // IY
    year_of(99, 2),                                              // YY
    year_of(999, 3),                                             // IYY
    year_of(999, 3),                                             // YYY
    year_of(9999, 4),                                            // IYYY
    year_of(9999, 4),                                            // YYYY
    year_of(9999, 5, kGrouped),                                  // Y,YYY
    year_of(9999, 5, kSigned),                                   // SYYYY
    year_of(9999, 6, kSigned | kGrouped),                        // SY,YYY
    {0, 0, 9999, 4, kWord},                                      // YEAR
    {0, date::kFirstYear, 9999, 5, kWord | kSigned},             // SYEAR
    {LDX_ERROR_QUARTER, 1, 4, 1},                                // Q
    {LDX_ERROR_MONTH, 1, 12, 2},                                 // MM
    {LDX_ERROR_ISO_WEEK, 1, 53, 2},                              // IW
    {LDX_ERROR_WEEK_OF_YEAR, 1, 52, 2},                          // WW
    {LDX_ERROR_WEEK_OF_MONTH, 1, 4, 1},                          // W
    {LDX_ERROR_WEEKDAY, 1, 7, 1},                                // D
    {LDX_ERROR_DAY, 1, 31, 2},                                   // DD
    {LDX_ERROR_DAY_OF_YEAR, 1, 366, 3},                          // DDD
    {LDX_ERROR_HOUR24, 0, 23, 2},                                // HH24
    {LDX_ERROR_HOUR12, 1, 12, 2},                                // HH12
    {LDX_ERROR_MINUTE, 0, 59, 2},                                // MI
    {LDX_ERROR_SECOND, 0, 59, 2},                                // SS
    {LDX_ERROR_SECONDS_OF_DAY, 0, date::kSecondsPerDay - 1, 5},  // SSSSS
    {LDX_ERROR_DAY_NUMBER, 1, date::kLastDayNumber, 7},          // J
    names_of(LDX_ERROR_MONTH, LX_ITEM_MONTH, 12, LX_ITEM_LONGEST_MONTH, kName),
    names_of(LDX_ERROR_MONTH, LX_ITEM_MONTH_ABBREVIATION, 12, LX_ITEM_LONGEST_MONTH_ABBREVIATION,
             kName),
    names_of(LDX_ERROR_WEEKDAY, LX_ITEM_DAY, 7, LX_ITEM_LONGEST_DAY, kName),
    names_of(LDX_ERROR_WEEKDAY, LX_ITEM_DAY_ABBREVIATION, 7, LX_ITEM_LONGEST_DAY_ABBREVIATION,
             kName),
    names_of(LDX_ERROR_MERIDIAN, LX_ITEM_AM, 2, 2, kWord),  // AM
    {LDX_ERROR_MERIDIAN, 0, 0, 4, kWord},                   // A.M.
    names_of(LDX_ERROR_AD_BC, LX_ITEM_AD, 2, 2, kWord),     // AD
    {LDX_ERROR_AD_BC, 1, 0, 4, kWord},                      // A.D.
    {LDX_ERROR_MONTH, 0, 0, 4, kName},                      // RM
    {},                                                     // FM
    year_of(99, 2),                                         // RR
    year_of(9999, 4),                                       // RRRR
    {},                                                     // FX
    {.flags = kEra},                                        // E
    {.flags = kEra},                                        // EE
    {LDI_ERROR_HOUR25, 0, 24, 2},                           // HH25
    fraction_of(9),                                         // FF
    {LDI_ERROR_ZONE_HOUR, -15, 15, 3, kSigned},             // TZH
    {LDI_ERROR_ZONE_MINUTE, -59, 59, 2},                    // TZM
    {LDX_ERROR_ZONE, 0, 12, 6, kWord},                      // TZD
    {LDX_ERROR_ZONE, 0, 64, 32, kWord | kSigned},           // TZR
    {0, 0, 0, 1, kWord},                                    // X
    fraction_of(1),                                         // FF1 to FF9
    fraction_of(2),
    fraction_of(3),
    fraction_of(4),
    fraction_of(5),
    fraction_of(6),
    fraction_of(7),
    fraction_of(8),
    fraction_of(9),
    year_of(9999, 5, kSigned),  // NYYYY
    {},                         // a literal
    {},                         // DL
    {},                         // DS
    {.flags = kName},           // TS
    {.flags = kName},
};
// Three samples along the table, the last near its end. A row added or left out before one of them
// shifts it off its code: NYYYY would then land on a neighbour whose flags are not kSigned.
static_assert(Ldifcd[LDI_ELEMENT_AM].minimum == LX_ITEM_AM &&
              Ldifcd[LDI_ELEMENT_TZH].error == LDI_ERROR_ZONE_HOUR &&
              Ldifcd[LDI_ELEMENT_NYYYY].flags == kSigned);

// Ten codes a line.
// clang-format off
constexpr sb4 Ldifdci[] = {
    -1,  6, 49, 32, 63, 34, 66, 35, 67, 36,
    68, 64, 54, 52, 65, 53, 45, 39, 33, 61,
    60,  7,  9, 10, 30, 28, 38, 50, 51, 37,
    41, 40,  8, 13,  3,  1,  2,  0, 46, 26,
    47, 48, 27, 14, 15, 31, 16, 57, 58, 56,
    59, 62, 17, 18, 19, 20, 21, 22, 23, 24,
    25, 42, -1,
};

// The longest spelled form by element code, for width_of_element. YYYY has 42, the length of SEVEN
// THOUSAND SEVEN HUNDRED SEVENTY-THREE, and SYYYY one more for the sign. MM needs only 6, for
// TWELVE. A 0 marks codes without a width here, among them YEAR and SYEAR, which borrow from YYYY
// and SYYYY, and the names of months and days, which are measured from the locale.
constexpr sb4 Ldispl[] = {
     0, 13, 14,  5,  5, 13, 13, 27, 27, 42,
    42, 42, 43, 43,  0,  0,  5,  6, 12, 12,
     5,  5, 12, 27, 12,  6, 12, 12, 50, 78,
     0,  0,  0,  0,  0,  0,  0,  0,  0,  0,
    13, 42,  0,  0,  0, 12, 78, 12, 12, 12,
    64,  1, 78, 78, 78, 78, 78, 78, 78, 78,
    78, 43,  0,  0,
};
// clang-format on

static_assert([] {
  // Ldifdci leads from a code to the row with its name, and this proves that the row leads back to
  // the code. The end and the literal have -1 and are left out. Where several names share a code,
  // the row chosen is the one that LdiUnparse writes: HH12 goes to row 28, so it comes out as HH.
  for (ub4 code = 1; code < LDI_ELEMENT_LITERAL; ++code) {
    if (Ldifda[Ldifdci[code]].value != code) return false;
  }
  return true;
}());

// Each row has an error and the codes that bring it about when they meet in one model; an empty
// row ends the table. Some pairs are in two rows, such as AM with A.M., under two meridians and
// again with HH24, so a search from the top meets the closer error first. The zone needs four rows
// of two: a single list of all four codes would also set TZH against TZM and TZR against TZD,
// which belong together.
constexpr LdiConflict Ldipmxa[] = {
    {LDX_ERROR_DAY_OF_YEAR_WITH_DAY_NUMBER, kList<LDI_ELEMENT_DDD, LDI_ELEMENT_J>},
    {LDX_ERROR_TWO_YEARS,
     kList<LDI_ELEMENT_Y, LDI_ELEMENT_YY, LDI_ELEMENT_YYY, LDI_ELEMENT_YYYY, LDI_ELEMENT_SYYYY,
           LDI_ELEMENT_NYYYY, LDI_ELEMENT_Y_YYY, LDI_ELEMENT_SY_YYY>},
    {LDX_ERROR_TWO_HOURS, kList<LDI_ELEMENT_HH12, LDI_ELEMENT_HH24>},
    {LDX_ERROR_TWO_MERIDIANS, kList<LDI_ELEMENT_AM, LDI_ELEMENT_AM_DOTTED>},
    {LDX_ERROR_TWO_AD_BC, kList<LDI_ELEMENT_AD, LDI_ELEMENT_AD_DOTTED>},
    {LDX_ERROR_TWO_MONTHS,
     kList<LDI_ELEMENT_MONTH, LDI_ELEMENT_MON, LDI_ELEMENT_MM, LDI_ELEMENT_RM>},
    {LDX_ERROR_TWO_WEEKDAYS, kList<LDI_ELEMENT_DAY, LDI_ELEMENT_DY, LDI_ELEMENT_D>},
    {LDX_ERROR_MERIDIAN_WITH_HH24, kList<LDI_ELEMENT_AM, LDI_ELEMENT_AM_DOTTED, LDI_ELEMENT_HH24>},
    {LDX_ERROR_SIGNED_YEAR_WITH_AD_BC,
     kList<LDI_ELEMENT_SYYYY, LDI_ELEMENT_NYYYY, LDI_ELEMENT_SY_YYY, LDI_ELEMENT_AD,
           LDI_ELEMENT_AD_DOTTED>},
    {LDX_ERROR_ZONE, kList<LDI_ELEMENT_TZR, LDI_ELEMENT_TZH>},
    {LDX_ERROR_ZONE, kList<LDI_ELEMENT_TZR, LDI_ELEMENT_TZM>},
    {LDX_ERROR_ZONE, kList<LDI_ELEMENT_TZD, LDI_ELEMENT_TZH>},
    {LDX_ERROR_ZONE, kList<LDI_ELEMENT_TZD, LDI_ELEMENT_TZM>},
    {},
};
