/*
 * Finds the longest name in a table that an input begins with. find_in_rows does the work for both
 * entry points: find_name takes the table and encoding from the input's alphabet, while
 * LdiMatchString is given them and turns the row into a number. A letter index, where there is
 * one, limits the scan to the names of one initial.
 */
#include "datetime/text/model/name_table.h"

#include "date/format/spelling.h"

namespace tessel::datetime {
namespace {

const LdiName* find_in_rows(const date::TextInput& input, const LdiName* rows, const sb4* index,
                            bool is_ascii) {
  char buffer[sizeof rows->name];
  const std::string_view word = date::leading_capitals(input, buffer);
  if (word.empty()) return nullptr;
  if (index != nullptr) {
    // One index serves both encodings, so an EBCDIC letter is brought to ASCII for it; names are
    // still compared in their own encoding.
    const char letter = is_ascii ? word[0] : date::from_ebcdic(word[0]);
    if (!ascii::is_upper(letter) || index[letter - 'A'] == LDI_NO_ROW) return nullptr;
    rows += index[letter - 'A'];
  }
  // In a sorted table a longer match comes after a shorter one.
  const LdiName* longest = nullptr;
  for (const LdiName* row = rows; row->length != 0; ++row) {
    if (index != nullptr && row->name[0] != word[0]) break;
    if (word.starts_with({row->name, row->length})) longest = row;
  }
  return longest;
}

}  // namespace

const LdiName* find_name(const NameTable& table, const date::TextInput& input) {
  const bool is_ascii = !input.alphabet().is_ebcdic();
  return find_in_rows(input, is_ascii ? table.ascii : table.ebcdic, table.index, is_ascii);
}

}  // namespace tessel::datetime

sb4 LdiMatchString(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, const sb4* index,
                   const LdiName* names, boolean is_ascii) {
  using namespace tessel;
  const date::Alphabet alphabet(*handle, *glo);
  const LdiName* row =
      datetime::find_in_rows({alphabet, byte_span(text, length)}, names, index, is_ascii != 0);
  // Counted from the start of the table, even if the index moved the scan: MONTH in Ldifda gives
  // 41.
  return row != nullptr ? static_cast<sb4>(row - names) : -1;
}
