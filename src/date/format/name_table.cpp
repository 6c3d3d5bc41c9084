// Looking a word up in a caller's table of names.
#include <tesselcore/date_format.h>

#include "base/bytes.h"
#include "date/characters/input.h"
#include "date/context.h"
#include "date/format/spelling.h"

using namespace tessel;
using namespace tessel::date;

namespace {

using Word = char[sizeof(ldxname::name)];

// As leading_capitals(), for the units below 256.
std::string_view word_of_units(ByteSpan text, ub1 stop, Word& word) {
  // Each unit is two bytes with the high byte first, so 00 6D adds "M". A nonzero high byte,
  // meaning a unit of 256 or more, ends the word, and so does `stop`. An odd last byte is left
  // alone.
  size_t length = 0;
  for (; length < sizeof word && text.size() >= 2; text = text.subspan(2)) {
    if (text[0] != 0 || text[1] == stop) break;
    word[length++] = static_cast<char>(ascii::to_upper(text[1]));
  }
  return {word, length};
}

// The last matching row wins, whatever its length, so the rows must be sorted: with MAR before
// MARCH, the word MARCHES matches both and gives MARCH. A row with an empty name has to end the
// table. Gives null if nothing matches.
const ldxname* longest_prefix(std::string_view word, const ldxname* rows) {
  const ldxname* longest = nullptr;
  for (const ldxname* row = rows; row->name[0] != 0; ++row) {
    // In a sorted table a longer match comes after a shorter one.
    if (word.starts_with(bounded_text(row->name, sizeof row->name))) longest = row;
  }
  return longest;
}

}  // namespace

const ldxname* ldxmfncom(ldxctx* context, const char* text, size_t length, const ldxname* rows,
                         lxhnd* handle, ub1 stop, boolean bytes) {
  Word buffer;
  if (!bytes) return longest_prefix(word_of_units(byte_span(text, length), stop, buffer), rows);
  // Stays empty if the lambda does not get as far as setting it; an empty word begins with no
  // name, so the result is then null.
  std::string_view word;
  run(*context, [&] {
    const Alphabet alphabet(*handle, *context->global);
    word = leading_capitals({alphabet, byte_span(text, length)}, buffer, stop);
    return kOk;
  });
  return longest_prefix(word, rows);
}

const ldxname* ldxmfn(ldxctx* context, const char* text, size_t length, const ldxname* rows) {
  // The stop is compared with the raw bytes of the text, so the bar has to be in the encoding of
  // the handle.
  const bool is_ascii = locale::text_traits(*context->handle).is_ascii_based();
  return ldxmfncom(context, text, length, rows, context->handle, is_ascii ? '|' : to_ebcdic('|'),
                   1);
}

// With `bytes` 0 the text is read as two-byte units, which needs no alphabet, so `handle` is not
// used on this path.
const ldxname* ldxmfnu(ldxctx* context, const char* text, size_t length, const ldxname* rows,
                       lxhnd* handle) {
  return ldxmfncom(context, text, length, rows, handle, '|', 0);
}
