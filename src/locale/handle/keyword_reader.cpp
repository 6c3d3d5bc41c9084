// lxhcnv: a line of keywords as a record of settings.
#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>
#include <tesselcore/text_cursor.h>

#include <bitset>
#include <optional>

#include "base/ascii.h"
#include "locale/format/charset.h"
#include "locale/format/sort.h"
#include "locale/handle/keyword_names.h"
#include "locale/handle/setters.h"
#include "locale/handle/texts.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

// Turns a line of keywords into a record of settings and leaves the handle as it is. A scanner
// walks the line with a text cursor and yields keyword and value in turn, and a filler checks each
// value and stores it in the record. The value lies in the scanner's own buffer, so it has to be
// stored before the next one is read. The first pair that fails ends the reading, and the record
// is then marked invalid whatever it already holds.
constexpr size_t kValueSize = 256;
// The longest keyword, nls_monetary_characters, has 23 characters, so a word that fills all 24
// bytes matches none.
constexpr size_t kKeywordSize = 24;

// Cuts a line into keywords and values.
class LineScanner {
 public:
  // Needs at least one byte, because line[0] is read to judge the set; lxhcnv answers an empty
  // line before it gets here.
  LineScanner(ByteSpan line, const lxhnd& handle, CharsetView charset, lxglo& glo)
      : handle_(handle), charset_(charset), glo_(glo) {
    lxmcpen(line.data(), line.size(), &in_, &handle, &glo);
    // lxhi2s writes keywords and names in ASCII whatever the set is. Their first letter tells such
    // a line from one that is EBCDIC throughout.
    const bool ascii_start = ascii::to_lower(line[0]) == 'n' || line[0] == ' ';
    // With 16-bit units this matters for name() alone, since current() takes the codes of such
    // units as they stand.
    translates_ = has_16bit_units(handle) || (charset.has(kCharsetEbcdicBased) && !ascii_start);
  }

  bool at_end() const { return LXMCUR_AT_END(&in_); }

  void skip_blanks() {
    while (at_blank()) advance();
  }

  // Reads up to and including the "=". Null if that is not a keyword among `selection`.
  const LineKeyword* keyword(ub4 selection) {
    char word[kKeywordSize];
    size_t length = 0;
    // At the end of the line current() gives 0, which is no letter, so the loop stops there too.
    for (; length < sizeof word && (ascii::is_letter(current()) || current() == '_'); advance()) {
      word[length++] = static_cast<char>(current());
    }
    // Blanks may stand on both sides of the sign: those before it are passed here, those after it
    // by value().
    skip_blanks();
    if (!accept('=')) return nullptr;
    for (const LineKeyword& known : lxpart) {
      if ((known.selection & selection) != 0 &&
          ascii::equal_ignoring_case(known.text, {word, length}))
        return &known;
    }
    return nullptr;
  }

  // As much of the value as fits, in the handle's set. Nothing if it is missing or malformed.
  std::optional<ByteSpan> value() {
    lxmcur out;
    lxmopen(value_, kValueSize, &out, &handle_, &glo_, true);
    // Once a character does not fit, later and shorter ones are left out as well, so that what is
    // kept is an unbroken start of the value. The loop still runs on, to find where the value
    // ends.
    bool full = false;
    skip_blanks();
    const bool quoted = accept(kQuote);
    for (; !at_end() && (quoted || !at_blank()); advance()) {
      if (current() == kQuote) {
        if (!quoted) return std::nullopt;
        // Two apostrophes stand for one, a single one closes the value. For 'a''b' the cursor
        // moves from the first inner apostrophe to the second, which is copied, and the result is
        // a'b. After a closing one the cursor is already past it.
        advance();
        if (current() != kQuote) break;
      }
      full =
          full || lxoCpChar(&out, LX_UNBOUNDED, &in_, LX_UNBOUNDED, LX_COPY_KEEP_INPUT, &glo_) == 0;
    }
    // Closing may add a shift byte, so the length is taken only afterwards.
    lxmwclose(&out);
    // A pair of quotes with nothing between them is a value, though an empty one; nothing at all
    // after the sign is not. Whether an item takes the empty value is for SettingsFiller::set to
    // decide.
    if (!quoted && LXMCUR_OFFSET(&out) == 0) return std::nullopt;
    return ByteSpan(value_, LXMCUR_OFFSET(&out));
  }

  // A value that is a name, in ASCII.
  std::string_view name(ByteSpan value) {
    // The result lies in name_ or in `value` itself, so it holds no longer than until the next
    // value is read.
    return translates_ ? to_ascii(name_, value, handle_, glo_) : as_text(value);
  }

 private:
  // What the current character is to the syntax: itself in ASCII, or something above it.
  uint32_t current() const {
    if (at_end()) return 0;
    const lxwchar code = lxmc2wx(&in_, &glo_);
    // Only a single byte is looked up in the table of the set. A longer character keeps its own
    // code, which then cannot be mistaken for a sign of the syntax by one of its bytes.
    const bool one_byte = code <= UINT8_MAX && !has_16bit_units(handle_);
    return translates_ && one_byte ? charset_.unicode_of_byte(static_cast<uint8_t>(code)) : code;
  }

  bool at_blank() const { return !at_end() && (current() == ' ' || lxmspax(&in_, &glo_) != 0); }

  void advance() { lxmfwdx(&in_, &glo_); }

  // Moves on only if the sign is there, so that after a failed call the same character can be
  // tested again.
  bool accept(char sign) {
    const bool found = current() == static_cast<uint8_t>(sign);
    if (found) advance();
    return found;
  }

  lxmcur in_;
  const lxhnd& handle_;
  CharsetView charset_;
  lxglo& glo_;
  bool translates_;
  uint8_t value_[kValueSize + 1];  // with room for a closing shift byte
  char name_[kValueSize];
};

// Puts values into a record. The functions return false for a value that the setting cannot have.
class SettingsFiller {
 public:
  SettingsFiller(lxitm& settings, const lxhnd& handle, lxglo& glo)
      : settings_(settings), handle_(handle), glo_(glo) {}

  bool set(ub4 item, ByteSpan value, LineScanner& scanner) {
    lxitm& to = settings_;
    switch (item) {
      case LX_ITEM_NUMERIC_CHARACTERS:
        return set_characters(item, value, to.numeric_characters, to.has_numeric_characters);
      case LX_ITEM_MONETARY_CHARACTERS:
        return set_characters(item, value, to.monetary_characters, to.has_monetary_characters);
      case LX_ITEM_LIST_SEPARATOR:
        // The separator must be exactly one character of the terminator's width, whereas
        // set_characters takes a longer value and keeps its first two.
        return value.size() == terminator_width(handle_) &&
               set_bytes(value, to.list_separator, to.has_list_separator);
      case LX_ITEM_CURRENCY:
        // The two currency symbols must not begin like a number; debit and credit are not held to
        // that.
        return !begins_like_number(value, handle_, glo_) &&
               set_symbol(value, to.currency, to.currency_length, to.has_currency);
      case LX_ITEM_DUAL_CURRENCY:
        return !begins_like_number(value, handle_, glo_) &&
               set_symbol(value, to.dual_currency, to.dual_currency_length, to.has_dual_currency);
      case LX_ITEM_DEBIT: return set_symbol(value, to.debit, to.debit_length, to.has_debit);
      case LX_ITEM_CREDIT: return set_symbol(value, to.credit, to.credit_length, to.has_credit);
      // No field of the record is written for this item; the value merely has to be there.
      case LX_ITEM_STORAGE_ORDER: return !value.empty();
      default: return !value.empty() && set_name(item, scanner.name(value));
    }
  }

  // A territory can have a variant for each of its languages. Those that were looked up for the
  // handle's language give way to those for the language that the line sets.
  void match_territories_to_language() {
    if (!settings_.has_language) return;
    const BootView boot = boot_of(glo_);
    const ub2 language_id = id_in_slot(boot, settings_.language_slot);
    // From slot to id and back to a slot: the id stands for the territory, and the second lookup
    // picks the slot that suits the new language. This waits for the end of the line because
    // nls_language may come after nls_territory.
    for (ub2* slot : {&settings_.iso_currency_slot, &settings_.territory_slot}) {
      // The record starts out cleared, so 0 is what a territory has that the line does not name.
      if (*slot == 0) continue;
      *slot = lxpe2i(id_in_slot(boot, *slot), object_list(glo_), LX_OBJECT_TERRITORY, nullptr,
                     language_id);
    }
  }

  bool cut_symbol() const { return cut_symbol_; }

 private:
  bool set_name(ub4 item, std::string_view name) {
    lxitm& to = settings_;
    switch (item) {
      case LX_ITEM_LANGUAGE:
        return set_slot(LX_OBJECT_LANGUAGE, name, to.language_slot, to.has_language);
      case LX_ITEM_TERRITORY:
        return set_slot(LX_OBJECT_TERRITORY, name, to.territory_slot, to.has_territory);
      case LX_ITEM_DATE_LANGUAGE:
        // A known name is not enough here, the object itself must be found in the slot too. For
        // the main language and territory the name suffices.
        return set_slot(LX_OBJECT_LANGUAGE, name, to.date_language_slot, to.has_date_language) &&
               object_in_slot(to.date_language_slot, LX_OBJECT_LANGUAGE, glo_) != nullptr;
      case LX_ITEM_ISO_CURRENCY:
        return set_slot(LX_OBJECT_TERRITORY, name, to.iso_currency_slot, to.has_iso_currency) &&
               object_in_slot(to.iso_currency_slot, LX_OBJECT_TERRITORY, glo_) != nullptr;
      case LX_ITEM_SORT: return set_sort(name);
      case LX_ITEM_CALENDAR: {
        ub4 unknown = 0;
        // The number is stored before it is known to be good. That does no harm to the caller's
        // view, for an unknown name fails the line and the record is marked invalid.
        to.calendar = lxedget(name.data(), name.size(), &unknown);
        to.has_calendar = true;
        return unknown == 0;
      }
      // Of the items in lxpart only the comparison is left for this branch. A new row there
      // without a case of its own, here or in set(), would be read as a comparison.
      default: {
        const Keyword* keyword = find_keyword(kComparisonSetting, name);
        to.comparison = keyword == nullptr ? 0 : static_cast<ub1>(keyword->number);
        to.has_comparison = true;
        return keyword != nullptr;
      }
    }
  }

  bool set_slot(ub4 type, std::string_view name, ub2& slot, ub4& present) {
    const lxlobl* list = object_list(glo_);
    ub4 unknown = 0;
    slot = type == LX_OBJECT_LANGUAGE
               ? lxplget(name.data(), name.size(), list, &unknown)
               : lxptget(name.data(), name.size(), list, 0, handle_.language_slot, &unknown);
    present = true;
    return unknown == 0;
  }

  bool set_sort(std::string_view name) {
    ub4 unknown = 0;
    settings_.sort_slot =
        lxpsget(name.data(), name.size(), object_list(glo_), 0, &settings_.sort_options, &unknown);
    settings_.has_sort = true;
    // Two ways out in one: an unknown name fails, and a known one that is not a UCA name is
    // finished.
    if (unknown != 0 || !is_uca_name(name)) return unknown == 0;
    // With every parameter spelt out, the record means the same under other defaults.
    const lxsortobj* sort = sort_in_slot(settings_.sort_slot, glo_);
    if (sort == nullptr) return false;
    // What the name left open is filled in from the sort first; the mark that all parameters are
    // given is added after the merge, when it has become true.
    settings_.sort_options =
        lxucaMergeCollationParameters(settings_.sort_options, sort->uca_parameters) |
        LX_COLL_GIVEN_ALL;
    return true;
  }

  bool set_characters(ub4 item, ByteSpan value, MutableByteSpan field, ub4& present) {
    const CharacterSetting& setting = kCharacterSettings[find_item(item).index];
    const size_t width = terminator_width(handle_);
    // Two characters are needed and they must differ: in a single-byte set ".." is refused here,
    // while ".," goes on to the next test. Whatever follows the second character is ignored.
    if (value.size() < 2 * width || same_bytes(value.first(width), value.subspan(width, width)))
      return false;
    if (!takes_character(setting, 0, value.first(width), handle_, glo_) ||
        !takes_character(setting, 1, value.subspan(width, width), handle_, glo_)) {
      return false;
    }
    return set_bytes(value.first(2 * width), field, present);
  }

  // A symbol that is too long is cut to its field, not refused. The cut is remembered, and
  // parse_line reports it by the status while the line still counts as good.
  template <typename Mark>
  bool set_symbol(ByteSpan value, MutableByteSpan field, ub1& length, Mark& present) {
    // Cleared first, so that the status read after the copy is that of this copy.
    set_status(glo_, LX_STATUS_OK);
    // The last byte of the field is left out, and since the record was cleared it stays zero
    // behind the longest text.
    const size_t copied = copy_characters(field.first(field.size() - 1), value, handle_, glo_);
    cut_symbol_ |= status(glo_) == LX_STATUS_OUTPUT_TOO_SMALL;
    // A terminator inside the value ends the symbol as far as its length goes.
    length = static_cast<ub1>(find_terminator(field.first(copied), terminator_width(handle_)));
    present = true;
    // The record's texts are in the handle's set. Its slot is noted so that lxhi2s can convert
    // them for a handle with another one.
    settings_.text_charset_slot = handle_.charset_slot;
    return true;
  }

  // Expects the value to fit the field: the callers pass just one character or two of the
  // terminator's width.
  bool set_bytes(ByteSpan value, MutableByteSpan field, ub4& present) {
    copy_bytes(field.data(), value);
    present = true;
    settings_.text_charset_slot = handle_.charset_slot;
    return true;
  }

  lxitm& settings_;
  const lxhnd& handle_;
  lxglo& glo_;
  bool cut_symbol_ = false;
};

bool parse_line(ByteSpan line, ub4 selection, lxitm& settings, const lxhnd& handle, lxglo& glo) {
  const lxdcs* charset = charset_of(handle, glo);
  if (charset == nullptr) return false;
  LineScanner scanner(line, handle, charset, glo);
  SettingsFiller filler(settings, handle, glo);
  std::bitset<LX_ITEM_MONTHS_IN_YEAR> given;
  scanner.skip_blanks();
  // The body runs at least once, so a line of nothing but blanks fails for want of a keyword,
  // although an empty line is valid.
  do {
    const LineKeyword* keyword = scanner.keyword(selection);
    // Duplicates are judged by item, not by word: a line with both nls_union_currency and
    // nls_dual_currency is refused, because the two share an item.
    if (keyword == nullptr || given[keyword->item]) return false;
    given[keyword->item] = true;
    const std::optional<ByteSpan> value = scanner.value();
    if (!value || !filler.set(keyword->item, *value, scanner)) return false;
    // Blanks are passed before the test for the end, so that trailing ones are not taken for the
    // start of another pair.
    scanner.skip_blanks();
  } while (!scanner.at_end());
  filler.match_territories_to_language();
  // Replaces whatever status the lookups and copies left; a cut symbol is the one thing reported
  // along with success.
  set_status(glo, filler.cut_symbol() ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
  return true;
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

boolean lxhcnv(const lxhnd* handle, const void* text, size_t length, ub4 keywords, lxitm* settings,
               lxglo* glo) {
  *settings = {};
  set_status(*glo, LX_STATUS_OK);
  // An empty line gives a valid record that sets nothing.
  settings->valid =
      length == 0 || parse_line(byte_span(text, length), keywords, *settings, *handle, *glo);
  // Whatever made the line fail, the caller sees this one status.
  if (!settings->valid) set_status(*glo, LX_STATUS_INVALID_ARGUMENT);
  return static_cast<boolean>(settings->valid);
}
