// lxhi2s: a record of settings as a line of keywords.
#include <tesselcore/locale.h>
#include <tesselcore/text_cursor.h>

#include <algorithm>

#include "base/ascii.h"
#include "base/byte_writer.h"
#include "locale/format/sort.h"
#include "locale/handle/item_table.h"
#include "locale/handle/item_text.h"
#include "locale/handle/keyword_names.h"
#include "locale/handle/setters.h"
#include "locale/handle/texts.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

// A name with its suffix, or a symbol whose every character is a doubled apostrophe.
constexpr size_t kLongestValue = kLongestObjectName + LX_UCA_SUFFIX_SIZE;

// With kIfNeeded the quotes are left off unless the value is empty or holds a blank or an
// apostrophe. Value notes the last two, and assignment() decides.
enum class Quotes { kAlways, kIfNeeded };

// A value as it will stand in the line, without the quotes around it.
struct Value {
  uint8_t room[kLongestValue];
  // Points into `room` of the same object, so a copy of a Value would still refer to the bytes of
  // the first one. Values are therefore handed on by reference.
  ByteWriter text{room, sizeof room};
  bool needs_quotes = false;

  // The apostrophe is doubled because LineScanner::value() reads two as one: a'b is kept as a''b
  // and asks for quotes.
  void add(ByteSpan character, lxwchar code, bool is_blank) {
    text.append(character);
    if (code == kQuote) text.append(character);
    needs_quotes |= code == kQuote || code == ' ' || is_blank;
  }
};

// Writes the settings that the record marks as present, in a fixed order. Each is first made up as
// a Value and then passed to assignment(), where all appending and the check for room are done.
// Once a pair does not fit, fits_ stays false and the later ones are skipped, so the line never
// holds half a pair.
class LineWriter {
 public:
  LineWriter(MutableByteSpan out, const lxitm& settings, const lxhnd& handle, lxglo& glo)
      : out_(out), line_(out), settings_(settings), handle_(handle), glo_(glo) {}

  bool write() {
    write_names();
    write_symbols();
    if (settings_.has_calendar) name(LX_ITEM_CALENDAR, calendar_name(settings_.calendar));
    if (settings_.has_comparison) comparison();
    if (settings_.has_dual_currency) {
      symbol(LX_ITEM_DUAL_CURRENCY, settings_.dual_currency, settings_.dual_currency_length);
    }
    // The length is reported even if not all pairs fitted, and it counts the blank after the last
    // one.
    results(glo_).lxlocbrd = line_.size();
    if (cut_symbol_) set_status(glo_, LX_STATUS_OUTPUT_TOO_SMALL);
    if (!fits_) return false;
    // The terminator takes the place of the last blank, so it needs no room of its own. A record
    // without settings writes nothing, not even a terminator.
    if (line_.size() != 0) out_[line_.size() - 1] = '\0';
    return true;
  }

 private:
  void write_names() {
    const BootView boot = boot_of(glo_);
    if (settings_.has_date_language)
      name(LX_ITEM_DATE_LANGUAGE, name_in_slot(boot, settings_.date_language_slot));
    if (settings_.has_iso_currency) {
      name(LX_ITEM_ISO_CURRENCY, name_in_slot(boot, settings_.iso_currency_slot),
           Quotes::kIfNeeded);
    }
    if (settings_.has_sort) sort(sort_name(boot, settings_.sort_slot));
    if (settings_.has_language) name(LX_ITEM_LANGUAGE, name_in_slot(boot, settings_.language_slot));
    if (settings_.has_territory)
      name(LX_ITEM_TERRITORY, name_in_slot(boot, settings_.territory_slot));
  }

  void write_symbols() {
    if (settings_.has_numeric_characters)
      characters(LX_ITEM_NUMERIC_CHARACTERS, settings_.numeric_characters);
    if (settings_.has_monetary_characters)
      characters(LX_ITEM_MONETARY_CHARACTERS, settings_.monetary_characters);
    if (settings_.has_list_separator) characters(LX_ITEM_LIST_SEPARATOR, settings_.list_separator);
    if (settings_.has_currency)
      symbol(LX_ITEM_CURRENCY, settings_.currency, settings_.currency_length);
    if (settings_.has_debit) symbol(LX_ITEM_DEBIT, settings_.debit, settings_.debit_length);
    if (settings_.has_credit) symbol(LX_ITEM_CREDIT, settings_.credit, settings_.credit_length);
  }

  void name(ub4 item, std::string_view text, Quotes quotes = Quotes::kAlways) {
    Value value;
    // Names are ASCII here whatever the handle's set is, so each byte is both the character and
    // its code.
    for (const uint8_t& byte : byte_span(text)) value.add({&byte, 1}, byte, ascii::is_space(byte));
    assignment(item, value, quotes, 0);
  }

  void sort(std::string_view base_name) {
    // `suffix` may point into this array, so it has to last until the full name is put together.
    char parameters[LX_UCA_SUFFIX_SIZE];
    std::string_view suffix = insensitivity_suffix(settings_.sort_options);
    // The parameters are spelt out just for a UCA sort that has no insensitivity suffix; the two
    // kinds of suffix are not combined.
    if (suffix.empty() && is_uca_name(base_name)) {
      suffix = parameter_suffix(parameters, uca_parameters());
    }
    char room[kLongestValue];
    ByteWriter full_name(room);
    full_name.append(base_name);
    full_name.append(suffix);
    name(LX_ITEM_SORT, full_name.text());
  }

  // As lxhlod would set them: those that the record does not name are the sort's own.
  ub4 uca_parameters() {
    const lxsortobj* sort = sort_in_slot(settings_.sort_slot, glo_);
    return sort == nullptr
               ? settings_.sort_options
               : lxucaMergeCollationParameters(settings_.sort_options, sort->uca_parameters);
  }

  void comparison() {
    const Keyword* keyword = find_keyword(kComparisonSetting, ub4{settings_.comparison});
    // A number that has no keyword is written as the keyword of 0, so that there is a word to
    // write.
    if (keyword == nullptr) keyword = find_keyword(kComparisonSetting, ub4{0});
    Value value;
    // Put into the text directly and not by add(), so needs_quotes stays false and the keyword
    // stands bare.
    for (const char letter : keyword->text) value.text.put(ascii::to_lower(letter));
    assignment(LX_ITEM_COMPARISON, value, Quotes::kIfNeeded, 0);
  }

  void characters(ub4 item, ByteSpan field) {
    const CharacterSetting& setting = kCharacterSettings[find_item(item).index];
    const size_t length = setting.count * terminator_width(handle_);
    // import_characters writes to a handle, so the conversion works on a copy and the caller's
    // handle stays as it is. `field` may then lie in that copy, which must last until own_text is
    // done.
    lxhnd converted = handle_;
    if (const lxdcs* from = other_charset()) {
      import_characters(converted, setting, field, from, glo_);
      field = setting.field(converted);
    }
    const bool single = item == LX_ITEM_LIST_SEPARATOR;
    own_text(item, field.first(length), single ? Quotes::kIfNeeded : Quotes::kAlways, length + 2);
  }

  void symbol(ub4 item, ByteSpan field, size_t length) {
    // Sized by the currency but used for debit, credit and the dual currency too, so none of their
    // fields may be larger.
    uint8_t room[sizeof settings_.currency];
    // The recorded length is held to the size of the field, so that no byte beyond it is read.
    length = convert({room, field.size()}, field.first(std::min(length, field.size())));
    own_text(item, {room, length}, Quotes::kIfNeeded, field.size() + 2);
  }

  // The set of the record's texts, unless that is the handle's.
  const lxdcs* other_charset() {
    // A record into which no text was read keeps 0 here.
    const ub2 slot = settings_.text_charset_slot;
    return slot == 0 || slot == handle_.charset_slot ? nullptr : charset_in_slot(slot, glo_);
  }

  size_t convert(MutableByteSpan out, ByteSpan text) {
    if (const lxdcs* from = other_charset()) {
      const size_t length = convert_bytes(out, charset_of(handle_, glo_), text, from, glo_);
      // A cut symbol does not stop the writing; write() reports it by the status once the line is
      // done.
      cut_symbol_ |= status(glo_) == LX_STATUS_OUTPUT_TOO_SMALL;
      return length;
    }
    copy_bytes(out.data(), text);
    return text.size();
  }

  // Character by character, for the byte of an apostrophe may be part of a longer one.
  void own_text(ub4 item, ByteSpan text, Quotes quotes, size_t least_room) {
    Value value;
    lxmcur in;
    // Bytes that lxmcpen passes before the first character go into the value as well, so the text
    // keeps its beginning.
    value.text.append(text.first(lxmcpen(text.data(), text.size(), &in, &handle_, &glo_)));
    while (!LXMCUR_AT_END(&in)) {
      // Taken before the cursor moves, for `passed` is counted from the start of the present
      // character.
      const ByteSpan rest = text.subspan(LXMCUR_OFFSET(&in));
      const lxwchar code = lxmc2wx(&in, &glo_);
      const bool is_blank = lxmspax(&in, &glo_) != 0;
      const ByteSpan passed = rest.first(std::max<size_t>(lxmfwdx(&in, &glo_), 1));
      // Shift bytes that follow the character are not doubled with it.
      const size_t length = code == kQuote ? terminator_width(handle_) : passed.size();
      value.add(passed.first(length), code, is_blank);
      value.text.append(passed.subspan(length));
    }
    assignment(item, value, quotes, least_room);
  }

  // Writes keyword=value and a blank. A symbol asks for `least_room` whatever its length is.
  void assignment(ub4 item, const Value& value, Quotes quotes, size_t least_room) {
    if (!fits_) return;
    // An empty value needs its quotes, because the reader refuses a keyword with nothing after the
    // sign.
    const bool quoted = quotes == Quotes::kAlways || value.needs_quotes || value.text.size() == 0;
    // The result of the search is not tested: an item that is passed here must have a row in
    // lxpart.
    const std::string_view keyword = std::ranges::find(lxpart, item, &LineKeyword::item)->text;
    const size_t value_room = value.text.size() + (quoted ? 2 : 0) + 1;
    // For example, a list separator of one byte, written bare, takes 2 bytes with its blank but
    // asks for 3. With the 18 of nls_list_separator and the sign, 22 bytes must be free, of which
    // 21 are used.
    fits_ = line_.room() >= keyword.size() + 1 + std::max(value_room, least_room);
    if (!fits_) return;
    line_.append(keyword);
    line_.put('=');
    if (quoted) line_.put(kQuote);
    line_.append(value.text.written());
    if (quoted) line_.put(kQuote);
    line_.put(' ');
  }

  MutableByteSpan out_;
  ByteWriter line_;
  const lxitm& settings_;
  const lxhnd& handle_;
  lxglo& glo_;
  bool fits_ = true;
  bool cut_symbol_ = false;
};

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

boolean lxhi2s(void* out, size_t size, const lxitm* settings, const lxhnd* handle, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  // Set first, so that a record refused as invalid leaves a length of 0 as well.
  results(*glo).lxlocbrd = 0;
  if (!settings->valid) return fail(*glo, LX_STATUS_INVALID_ARGUMENT);
  return LineWriter(mutable_byte_span(out, size), *settings, *handle, *glo).write();
}
