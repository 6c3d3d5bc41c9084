// Rows and weights in the tables of a monolingual sort.
#include <tesselcore/locale_tables.h>

#include <algorithm>

#include "base/ascii.h"
#include "locale/format/sort.h"

namespace tessel::locale {
namespace {

// Offsets are counted from the end of the fixed header, not from its start.
const void* item_start(const lxsortobj* sort, SortItem item) {
  return record_at<uint8_t>(sort + 1, sort->offsets[item]);
}

// The rows must be sorted by code for the binary search. Several may share a code, and the first
// that suits the context wins, so a row for any context hides those after it.
const lxspecial* find_special(const lxsortobj* sort, SortItem item, ub2 code, ub2 context) {
  const std::span rows = rows_of<lxspecial>(sort, item);
  // Most letters of a text are ASCII, and few rows are.
  if (rows.empty() || code < rows.front().code) return nullptr;
  for (auto row = std::ranges::lower_bound(rows, code, {}, &lxspecial::code);
       row != rows.end() && row->code == code; ++row) {
    if (row->kind == LX_SPECIAL_IN_ANY_CONTEXT || row->context == context) return &*row;
  }
  return nullptr;
}

// Null if the table has no page for the code.
template <typename Value>
const Value* find_in_pages(const void* table, size_t page_count, ub2 code) {
  // The table opens with its pages, sorted by high byte, and their offsets count from the same
  // start. Code 0x0416 looks for page 0x04 and takes value 0x16, the 23rd, so a page needs a value
  // for each of 256 low bytes.
  const std::span pages(record_at<SortPage>(table, 0), page_count);
  const auto page = std::ranges::lower_bound(pages, code >> 8, {}, &SortPage::high_byte);
  if (page == pages.end() || page->high_byte != code >> 8) return nullptr;
  return record_at<Value>(table, page->offset) + (code & 0xFF);
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

const lxexpansion* lxligss(const lxsortobj* sort, ub2 code) {
  // A plain scan, so the rows need no order; of two rows for one code, the first counts.
  for (const lxexpansion& row : rows_of<lxexpansion>(sort, kSortExpansionsItem)) {
    if (row.code == code) return &row;
  }
  return nullptr;
}

const lxcontraction* lxligcs(const lxsortobj* sort, ub2 code, ub2 next_code) {
  for (const lxcontraction& row : rows_of<lxcontraction>(sort, kSortContractionsItem)) {
    if (row.code == code && row.next_code == next_code) return &row;
  }
  return nullptr;
}

const lxspecial* lxligsu(const lxsortobj* sort, ub2 code, ub2 context) {
  return find_special(sort, kSortSpecialUpperCaseItem, code, context);
}

const lxspecial* lxligsl(const lxsortobj* sort, ub2 code, ub2 context) {
  // Of the ASCII codes only capitals are looked up, which spares most text the search. A row for
  // another ASCII code would have no effect.
  if (code < 0x80 && !ascii::is_upper(code)) return nullptr;
  return find_special(sort, kSortSpecialLowerCaseItem, code, context);
}

const lxspecial* lxligsbl(const lxsortobj* sort, ub2 code, ub2 context) {
  return find_special(sort, kSortSpecialBaseLettersItem, code, context);
}

ub2 lxligbl(const lxsortobj* sort, ub2 code) {
  const std::span pages = rows_of<SortPage>(sort, kSortBaseLetterPagesItem);
  // The start of the page rows doubles as the start of the table, because the page offsets are
  // relative to it. A code without a page is its own base letter.
  const ub2* letter = find_in_pages<ub2>(pages.data(), pages.size(), code);
  return letter == nullptr ? code : *letter;
}

// A code without a page weighs 0, the same as one whose stored weight is 0.
ub1 lxligkey(const void* table, ub2 page_count, ub2 code) {
  const ub1* weight = find_in_pages<ub1>(table, page_count, code);
  return weight == nullptr ? 0 : *weight;
}

// An expansion is tried first and so wins over a contraction that begins with the same code. True
// means that the weights cover next_code too, and the caller should step over both. With neither,
// only major[0] is written and the other three bytes keep what the caller put there.
boolean lxphlc(ub1 major[2], ub1 minor[2], ub2 code, ub2 next_code, const lxsortobj* sort) {
  if (const lxexpansion* row = lxligss(sort, code)) {
    major[0] = row->first.major;
    minor[0] = row->first.minor;
    major[1] = row->second.major;
    minor[1] = row->second.minor;
    return false;
  }
  if (const lxcontraction* row = lxligcs(sort, code, next_code)) {
    major[0] = row->weights.major;
    minor[0] = row->weights.minor;
    return true;
  }
  major[0] =
      lxligkey(item_start(sort, kSortMajorPagesItem), sort->counts[kSortMajorPagesItem], code);
  return false;
}
