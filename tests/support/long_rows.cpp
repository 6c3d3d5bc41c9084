/*
 * Runs library operations over a row made of one short unit repeated, and offers them as a table
 * of named functions. A LongRow carries the set, collation, text and output buffer, and the
 * functions take their arguments from it and drop their results, so they serve for time and memory
 * checks and not for comparing output. Successive runs overwrite the same buffer, so one row must
 * not be used by two threads at once.
 */
#include "support/long_rows.h"

#include <tesselcore/collation.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/convert_xml.h>
#include <tesselcore/normalization.h>
#include <tesselcore/sort_key.h>
#include <tesselcore/sql.h>
#include <tesselcore/text.h>
#include <tesselcore/xml.h>

#include "support/sort_versions.h"

namespace tessel::test {
namespace {

// Output bytes allowed for one byte of the row. With the constructor's extra 1000, a row of 32,000
// bytes gets a buffer of 641,000.
constexpr size_t kLargestGrowth = 20;

// Converts the rest of the row again and again, moving on by the bytes that the area says were
// read. With a room of 64 the row takes many calls, all writing to the start of the buffer. A call
// that reads nothing ends the loop, which would otherwise never finish.
void convert_by(const LongRow& row, ub2 to, size_t room) {
  lxglo* glo = row.set.glo();
  for (size_t at = 0; at < row.text.size();) {
    lxgcnv(row.out.data(), row.set.charset(to), room, row.text.data() + at, row.set.charset(),
           row.text.size() - at, glo);
    if (glo->lxgloloc.lxlocbrd == 0) return;
    at += glo->lxgloloc.lxlocbrd;
  }
}

void convert(const LongRow& row) { convert_by(row, LX_CHARSET_AL32UTF8, row.out.size()); }
void convert_to_legacy(const LongRow& row) {
  convert_by(row, LX_CHARSET_ISO_2022_JP, row.out.size());
}
void convert_into_little_room(const LongRow& row) { convert_by(row, LX_CHARSET_AL32UTF8, 64); }

void convert_in_pieces(const LongRow& row) {
  // Pieces leave state in the area, so it is reset before the first one and again at the end,
  // where a later user of the same area would otherwise inherit it.
  lxgcvp_init(row.set.glo());
  const auto* next = reinterpret_cast<const ub1*>(row.text.data());
  const ub1* const end = next + row.text.size();
  while (next < end) {
    const ub1* const start = next;
    auto length = static_cast<ub4>(end - next);
    const size_t written = lxgcvp(row.out.data(), row.set.charset(LX_CHARSET_AL32UTF8), 64, &next,
                                  row.set.charset(), &length, LXG_PIECE_MORE, row.set.glo());
    // lxgcvp moves next itself. A call may take input and write nothing, or the reverse, so the
    // loop gives up when neither happens.
    if (next == start && written == 0) break;
  }
  lxgcvp_init(row.set.glo());
}

void count(const LongRow& row) {
  for (const ub4 unit : {LX_UNIT_CHARACTER, LX_UNIT_CODE_POINT, LX_UNIT_COMPLETE, LX_COLUMNS}) {
    lxsCntChar(row.text.data(), row.text.size(), unit | LX_TEXT_RAW, row.set.handle(),
               row.set.glo());
  }
}

void normalize(const LongRow& row) {
  const auto size = static_cast<ub4>(row.text.size());
  lxcsdec(row.set.handle(), row.out.data(), row.out.size(), row.text.data(), size,
          LX_DECOMPOSE_CANONICAL);
  // Composes the row itself and not the decomposed result, so both calls meet the same long run of
  // units.
  lxcscom2(row.set.handle(), row.out.data(), row.out.size(), row.text.data(), size);
}

void escape(const LongRow& row) {
  for (const auto work : {lxXmlGEntEsc, lxXmlGEntUnEsc}) {
    // The call gets pointers to the position and the length and may change both, so they start
    // afresh for the second function.
    const auto* next = reinterpret_cast<const ub1*>(row.text.data());
    size_t length = row.text.size();
    work(row.out.data(), row.out.size(), &next, &length, LX_XML_LAST_PIECE, row.set.handle(),
         row.set.glo());
  }
}

void pad(const LongRow& row) {
  // The text is the single letter and the padding is the unit, so almost the whole result has to
  // be built from repeated units.
  lxkPad(row.out.data(), row.out.size(), row.letter.data(), row.letter.size(), row.unit.data(),
         row.unit.size(), row.text.size(), LXK_PAD_LEFT, nullptr, row.set.handle(), row.set.glo());
}

void change_case(const LongRow& row) {
  lxkToUL2(row.out.data(), row.out.size(), row.text.data(), row.text.size(),
           LX_CASE_UPPER | LXK_CASE_LINGUISTIC, nullptr, row.set.handle(), row.collation,
           row.set.glo());
}

void replace(const LongRow& row) {
  // With the unit "x" the row is "xxxx" and the search text "xa": the first part matches at each
  // position and the second fails, which is the costly case for a search.
  const std::string search = row.unit + row.letter;
  lxkReplace2(row.out.data(), row.out.size(), row.text.data(), row.text.size(), search.data(),
              search.size(), row.letter.data(), row.letter.size(), 0, nullptr, row.set.handle(),
              row.collation, row.set.glo());
}

void translate(const LongRow& row) {
  // The set to replace is as long as the row, with the letter as an extra entry at its end.
  // Looking through the set afresh for each character would take about 32,000 times 32,000 steps,
  // a thousand million, on a row of that size.
  const std::string from = row.text + row.letter;
  lxkTranslate2(row.out.data(), row.out.size(), row.text.data(), row.text.size(), from.data(),
                from.size(), row.text.data(), row.text.size(), row.set.handle(), row.collation,
                row.set.glo());
}

void trim(const LongRow& row) {
  // The letter in the middle stops the trimming from both sides. With the unit "x" and a size of 3
  // the text is "xxxaxxx" and the set "xxx", so both runs are trimmed in full.
  const std::string text = row.text + row.letter + row.text;
  size_t length = 0;
  lxkTrim2(&length, row.out.data(), row.out.size(), text.data(), text.size(), row.text.data(),
           row.text.size(), LXK_TRIM_LEADING | LXK_TRIM_TRAILING, nullptr, row.set.handle(),
           row.collation, row.set.glo());
}

void search(const LongRow& row) {
  const std::string wanted = row.unit + row.letter;
  for (const ub4 unit : {0U, LX_UNIT_COMPLETE}) {
    lxkInstr2(row.text.data(), row.text.size(), wanted.data(), wanted.size(), 1, 1, unit,
              row.set.handle(), row.collation, row.set.glo());
    // The percent signs must be in the row's character set too, as the letter already is.
    const std::string pattern = row.set.encode("%") + row.letter + row.set.encode("%");
    lxkLike2(row.text.data(), row.text.size(), pattern.data(), pattern.size(), nullptr, 0, 0, 0, 0,
             0, nullptr, unit, nullptr, row.set.handle(), row.collation, row.set.glo());
  }
}

void compare(const LongRow& row) {
  // The two texts differ only in the last letter, so the comparison can't be settled early by a
  // difference near the start.
  const std::string longer = row.text + row.letter;
  lxsCmpStr2(row.text.data(), row.text.size(), longer.data(), longer.size(), LX_COMPARE_LINGUISTIC,
             row.set.handle(), row.collation, row.set.glo());
  lxsStrCol2(row.out.data(), row.out.size(), row.text.data(), row.text.size(), LX_KEY_FULL,
             row.set.handle(), row.collation, row.set.glo());
}

// The last field is true for the functions that read row.collation. For the others a second
// collation would repeat the same work.
constexpr RowFamily kFamilies[] = {
    {"convert to AL32UTF8", convert, false},
    {"convert to ISO-2022-JP", convert_to_legacy, false},
    {"convert into 64 bytes at a time", convert_into_little_room, false},
    {"convert in pieces", convert_in_pieces, false},
    {"count", count, false},
    {"normalise", normalize, false},
    {"escape and unescape XML", escape, false},
    {"LPAD", pad, false},
    {"UPPER", change_case, true},
    {"REPLACE", replace, true},
    {"TRANSLATE by as long a set", translate, true},
    {"TRIM by as long a set", trim, true},
    {"INSTR and LIKE", search, true},
    {"compare, and make keys", compare, true}};

}  // namespace

// An empty unit becomes one zero byte, because the loop below would never end if it added nothing.
// Whole units are added, so the text can pass the size asked for: 10 bytes of a three-byte unit
// give 12. The row keeps a reference to the set, which must outlive it.
LongRow::LongRow(const SetLocale& row_set, ub4 collation_id, std::string_view row_unit, size_t size)
    : set(row_set),
      collation(collation_id),
      unit(row_unit.empty() ? std::string(1, '\0') : std::string(row_unit)),
      letter(row_set.encode("a")),
      out(kLargestGrowth * size + 1000) {
  while (text.size() < size) text += unit;
}

std::span<const RowFamily> row_families() { return kFamilies; }

std::vector<ub4> row_collations(const SetLocale& set) {
  std::vector<ub4> ids = {LX_COLL_BINARY};
  for (const char* sort : {"BINARY_AI", "GERMAN_CI", "MULTILINGUAL_CI", "UCA1400_ROOT_CI"}) {
    // The ids are looked up by the name with its versions added, in the area of the given set.
    const std::string name = with_built_versions(sort);
    ids.push_back(lxGetCollationID(name.data(), name.size(), set.glo()));
  }
  return ids;
}

}  // namespace tessel::test
