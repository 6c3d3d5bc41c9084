/*
 * Chooses how to fold when the object is made, and then applies that to one character at a time. A
 * sort with base letters of its own folds through its collator; otherwise a loaded table maps the
 * character's Unicode value, and without a table the set's own lower case has to do. look_up()
 * tries these in that order, and append_folded() puts a whole text through fold().
 */
#include "regex/match/folder.h"

#include <tesselcore/locale_names.h>
#include <tesselcore/text_case.h>

#include "base/byte_writer.h"
#include "locale/format/sort.h"
#include "locale/loader/shortage.h"
#include "locale/shortfall.h"
#include "text/reader.h"

namespace tessel::regex {
namespace {

// Data without the table can do with the set's own. A table that is there must not be passed over.
const void* case_folding(lxglo& glo) {
  const locale::ShortageWatch watch;
  const void* object =
      locale::load_if_possible(glo, [&] { return lxhti2h(LX_NAMED_CASE_FOLDING, &glo); });
  if (object == nullptr && watch.status() != LX_STATUS_OK) locale::fall_short(glo, watch.status());
  return object;
}

}  // namespace

Folder::Folder(ub4 operation, const Charset& charset, const lxhnd& handle, lxcollid collation,
               lxglo& glo)
    : charset_(charset) {
  const bool folds_case = operation == LX_CASE_FOLD;
  if (!folds_case && locale::has_base_letters(collation::sort_of(collation, glo))) {
    collator_.emplace(handle, collation, glo);
    letters_of_sort_.emplace(*collator_, collation::Folder::Kind::kBaseLetters);
    return;
  }
  const void* object = folds_case ? case_folding(glo) : lxhti2h(LX_NAMED_BINARY_AI, &glo);
  if (object != nullptr) folding_.emplace(object);
  // With this set, fold() takes a byte below 0x80 for a whole ASCII character and skips the table.
  // So it needs an ASCII-based set whose characters are not made of wider units.
  lowers_ascii_ = folds_case && folding_ && !charset.in_units() &&
                  charset.object().has(locale::kCharsetAsciiBased);
}

ByteSpan Folder::look_up(ByteSpan character, Buffer& buffer) const {
  if (letters_of_sort_) return letters_of_sort_->fold(character, buffer);
  ByteWriter out(buffer, sizeof buffer);
  if (!folding_) {
    out.append(charset_.change_case(text::LetterCase::kLower, character));
    return out.written();
  }
  const locale::Folded folded = folding_->fold(charset_.to_unicode(character));
  if (folded.unchanged()) return character;
  for (size_t index = 0; index < folded.size(); ++index) {
    // A replacement character in place of a letter that the set lacks would match the wrong things.
    const Character letter = charset_.from_unicode(folded[index]);
    // Part of the replacement may already be in the buffer by now. Returning `character` drops it,
    // so a letter is folded completely or not at all.
    if (letter.empty() || !out.append(letter)) return character;
  }
  return out.written();
}

bool Folder::append_folded(ByteSpan text, FoldedText& out) const {
  text::AnyReader reader(charset_.encoding(), text);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    Buffer buffer;
    if (!out.append(fold(character, buffer))) return false;
  }
  return true;
}

}  // namespace tessel::regex
