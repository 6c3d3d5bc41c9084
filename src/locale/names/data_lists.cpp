// lxhnlsdata: the lists that relate locales to each other, and the tables of named objects that
// hold some of them.
#include <tesselcore/locale.h>
#include <tesselcore/locale_tables.h>

#include <algorithm>

#include "base/byte_order.h"
#include "locale/format/language.h"
#include "locale/format/named_object.h"
#include "locale/format/territory.h"
#include "locale/handle/texts.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

// Kept apart from 0, which means that there is no element at the place asked for.
constexpr sb4 kFailed = -1;
constexpr size_t kKeySize = 40;
constexpr size_t kLongestAnswer = 160;
constexpr std::string_view kDefaultEmailCharset = "AL32UTF8";

// The record for which `compare` gives 0; it gives less than 0 for those before it.
template <typename Compare>
const uint8_t* find_row(const RecordTable& table, Compare compare) {
  // The rows must be sorted in the order that `compare` tests. `high` is one past the range, so a
  // table without rows is never read. With 5 rows the search looks at row 2 and, if that lies
  // before the wanted one, at row 4.
  size_t low = 0;
  for (size_t high = table.count; low < high;) {
    const size_t middle = (low + high) / 2;
    const int order = compare(table[middle].data());
    if (order == 0) return table[middle].data();
    if (order < 0) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return nullptr;
}

// A number that is not a table's gets a default head, so the object is not read for it. rows_of
// keeps the same rule.
TableHead head_of(const void* object, ub4 table) {
  return table < kNamedObjectNameItem ? NamedObjectView(object).head(table) : TableHead{};
}

RecordTable rows_of(const void* object, ub4 table, size_t record_size) {
  return table < kNamedObjectNameItem ? NamedObjectView(object).table(table, record_size)
                                      : RecordTable{};
}

// Serves a single call of lxhnlsdata. It holds references to the caller's index, handle and area,
// so moving the index here changes it for the caller. The public methods give the number of bytes
// written, 0 if there is no such element, or kFailed.
class ListQuery {
 public:
  ListQuery(MutableByteSpan out, ByteSpan key, sb4& index, const lxhnd& handle, lxglo& glo)
      : out_(out), key_(key), index_(index), handle_(handle), glo_(glo) {}

  sb4 language_list(LanguageItem list, ub4 group) {
    const void* language = keyed_object(LX_OBJECT_LANGUAGE);
    return language == nullptr ? kFailed : next_name(LanguageView(language).ids(list), group);
  }

  sb4 territory_languages() {
    const void* territory = keyed_object(LX_OBJECT_TERRITORY);
    if (territory == nullptr) return kFailed;
    return next_name(TerritoryView(territory).language_ids(), LX_ITEM_LANGUAGE_NAME);
  }

  sb4 territory_time_zones() {
    const void* territory = keyed_object(LX_OBJECT_TERRITORY);
    if (territory == nullptr) return kFailed;
    // `step` moves the index on before the zone is known to be usable. The old value is put back
    // on failure, so that a caller who comes again, perhaps with a larger buffer, gets the same
    // zone.
    const sb4 asked = index_;
    const std::optional<size_t> number = step(TerritoryView(territory).time_zone_count());
    if (!number) return 0;
    const UnitSpan zone = TerritoryView(territory).time_zone(*number);
    const size_t length = convert_units(converted_, charset_of(handle_, glo_), zone, glo_);
    const sb4 result = zone.empty() ? kFailed : answer({converted_, length});
    if (result == kFailed) index_ = asked;
    return result;
  }

  sb4 time_zones() {
    const void* zones = named_object(kTimeZonesName, glo_);
    if (zones == nullptr) return kFailed;
    size_t size = 0;
    // These elements are numbered from 0, unlike those that `step` counts. The index goes in by
    // value and the next one comes back through the same variable.
    const void* element = lxtaGetElementGivenIndex(zones, kMainTable, index_, &size, &index_);
    if (element == nullptr) return 0;
    // A record has a fixed size, so the name is cut at its terminator.
    return answer_name(as_text(byte_span(element, find_terminator(byte_span(element, size), 1))));
  }

  sb4 email_charsets(EmailTable table, ub4 key_group) {
    const void* mapping = named_object(kEmailCharsetsName, glo_);
    if (mapping == nullptr) return kFailed;
    // One byte more than to_ascii may fill, and all zero, so that lxhname2id finds a NUL at the
    // end.
    char name[kKeySize + 1] = {};
    to_ascii({name, kKeySize}, key_, handle_, glo_);
    const void* element =
        lxtaGetElementGivenUb2Key(mapping, table, lxhname2id(key_group, name, &glo_));
    // An unknown name gives id 0, which matches no row, but leaves a failure in the status. That
    // must be cleared, because the default set below is a proper answer.
    set_status(glo_, LX_STATUS_OK);
    if (element == nullptr) {
      index_ = 0;
      return answer(byte_span(kDefaultEmailCharset));
    }
    // The record size is in bytes and the span counts 2-byte units, hence the division. Unit 0 is
    // the key that the row was found by; the counted ids follow it.
    const UnitSpan record(static_cast<const ub2*>(element),
                          head_of(mapping, table).id_keyed_record_size() / 2);
    const UnitSpan ids = counted_elements(record.subspan(1));
    if (ids.empty()) return kFailed;
    // An index out of range is drawn to the nearest id. With 3 ids, index 0 gives the first and
    // moves on to 1; index 2, or anything above it, gives the last and goes back to 0.
    const size_t number = std::min<size_t>(std::max(index_, 0), ids.size() - 1);
    const char* charset = lxhid2name(LX_ITEM_CHARSET, ids[number], &glo_);
    if (charset == nullptr) return kFailed;
    index_ = number + 1 < ids.size() ? static_cast<sb4>(number + 1) : 0;
    // The name goes out as it is, without the conversion to the handle's character set that
    // answer_name makes.
    return answer(byte_span(charset));
  }

  sb4 keyed_text(std::string_view object_name, size_t value_offset) {
    const void* object = named_object(object_name, glo_);
    if (object == nullptr) return kFailed;
    char room[kKeySize];
    const std::string_view key = to_ascii(room, key_, handle_, glo_);
    size_t value_size = 0;
    const void* element =
        lxtaGetElementGivenTextKey(object, kMainTable, key.data(), key.size(), &value_size);
    // A key has a single text, so there is no next element, whether or not the key is found.
    index_ = 0;
    if (element == nullptr) return 0;
    // The value lies behind the key in the record, so both together must fit in it before a span
    // is laid over them.
    if (value_offset + value_size > head_of(object, kMainTable).text_keyed_record_size())
      return kFailed;
    const ByteSpan field = byte_span(element, value_offset + value_size).subspan(value_offset);
    const lxdcs* utf16 = lxhci2h(LX_CHARSET_AL16UTF16, &glo_);
    if (utf16 == nullptr) return kFailed;
    // The value is UTF-16, so its terminator is 2 bytes wide.
    const ByteSpan value = field.first(find_terminator(field, 2));
    return answer(
        {converted_, convert_bytes(converted_, charset_of(handle_, glo_), value, utf16, glo_)});
  }

 private:
  // The language or the territory that the key names, or else the handle's.
  const void* keyed_object(ub4 type) {
    const bool is_language = type == LX_OBJECT_LANGUAGE;
    ub2 slot = is_language ? handle_.language_slot : handle_.territory_slot;
    // A key of 39 bytes is the longest that is taken.
    if (key_.size() >= kKeySize) return fail<const void*>(glo_, LX_STATUS_INVALID_ARGUMENT);
    if (!key_.empty()) {
      const lxlobl* list = object_list(glo_);
      ub4 unknown = 0;
      slot = is_language
                 ? lxplget(key_.data(), key_.size(), list, &unknown)
                 : lxptget(key_.data(), key_.size(), list, 0, handle_.language_slot, &unknown);
      // The flag has to be tested and not the slot, since lxplget gives slot 1 for a name that it
      // does not know.
      if (unknown != 0) return nullptr;
    }
    return object_in_slot(slot, type, glo_);
  }

  // The lists of languages and territories number their elements from 1. Gives the place of the
  // element that is asked for, and moves the index on.
  std::optional<size_t> step(size_t count) {
    // With 3 elements, index 0 or 1 gives place 0 and leaves 2; index 3 gives place 2 and leaves
    // 0; index 4 gives nothing and leaves 0. An index of 0 afterwards thus marks the end.
    const auto number = static_cast<size_t>(std::max(index_, 1));
    index_ = number < count ? static_cast<sb4>(number + 1) : 0;
    return number <= count ? std::optional(number - 1) : std::nullopt;
  }

  sb4 next_name(UnitSpan ids, ub4 group) {
    const std::optional<size_t> place = step(ids.size());
    if (!place) return 0;
    // Id 0 stands for the binary sort, which has no entry that lxhid2name could find. It also ends
    // the list, whatever follows it.
    if (group == LX_ITEM_SORT && ids[*place] == 0) {
      index_ = 0;
      return answer_name(kBinarySortName);
    }
    const char* name = lxhid2name(group, ids[*place], &glo_);
    return name == nullptr ? kFailed : answer_name(name);
  }

  sb4 answer_name(std::string_view name) {
    return answer({converted_, from_ascii(converted_, name, handle_, glo_)});
  }

  sb4 answer(ByteSpan text) {
    // An answer is written whole or not at all: 8 bytes for a buffer of 7 fail, and nothing is
    // copied. No terminator is added, so callers must use the length.
    if (text.size() > out_.size()) return kFailed;
    copy_bytes(out_.data(), text);
    return static_cast<sb4>(text.size());
  }

  MutableByteSpan out_;
  ByteSpan key_;
  sb4& index_;
  const lxhnd& handle_;
  lxglo& glo_;
  uint8_t converted_[kLongestAnswer];
};

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

sb4 lxhnlsdata(void* out, size_t size, ub4 item, const void* key, size_t key_length, sb4* index,
               const lxhnd* handle, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  sb4 first = 0;
  // Both arms name an sb4 variable, so the query's reference binds to the caller's index itself
  // and not to a copy. Without an index the local 0 is used, and each call gives the first
  // element.
  ListQuery query(mutable_byte_span(out, size), byte_span(text_of(key, key_length)),
                  index != nullptr ? *index : first, *handle, *glo);
  switch (item) {
    case LX_ITEM_LANGUAGE_TERRITORIES:
      return query.language_list(kCommonTerritoriesItem, LX_ITEM_TERRITORY);
    case LX_ITEM_LANGUAGE_CHARSETS:
      return query.language_list(kCommonCharsetsItem, LX_ITEM_CHARSET);
    case LX_ITEM_LANGUAGE_CHARSETS_2:
      return query.language_list(kWindowsCharsetsItem, LX_ITEM_CHARSET);
    case LX_ITEM_LANGUAGE_SORTS: return query.language_list(kCommonSortsItem, LX_ITEM_SORT);
    case LX_ITEM_TERRITORY_LANGUAGES: return query.territory_languages();
    case LX_ITEM_TERRITORY_TIME_ZONES: return query.territory_time_zones();
    case LX_ITEM_TIME_ZONES: return query.time_zones();
    case LX_ITEM_LANGUAGE_EMAIL_CHARSETS:
      return query.email_charsets(kEmailByLanguageTable, LX_ITEM_LANGUAGE_NAME);
    case LX_ITEM_LANGUAGE_EMAIL_CHARSETS_2:
      return query.email_charsets(kWindowsEmailByLanguageTable, LX_ITEM_LANGUAGE_NAME);
    case LX_ITEM_CHARSET_EMAIL_CHARSETS:
      return query.email_charsets(kEmailByCharsetTable, LX_ITEM_CHARSET);
    case LX_ITEM_CHARSET_EMAIL_CHARSETS_2:
      return query.email_charsets(kWindowsEmailByCharsetTable, LX_ITEM_CHARSET);
    // The size of the key doubles as the offset of the value behind it.
    case LX_ITEM_CURRENCY_TEXT: return query.keyed_text(kCurrenciesName, kCurrencyKeySize);
    case LX_ITEM_CHARACTER_ENTITY: return query.keyed_text(kCharEntitiesName, kEntityKeySize);
    default: return kFailed;
  }
}

const void* lxtaGetElementGivenUb2Key(const void* object, ub4 table, ub2 key) {
  // 0 is what lxhname2id gives for an unknown name, so it must not match a row.
  if (key == 0) return nullptr;
  // Both ids are widened to int before the subtraction, so the sign is right even for 1 and 65535,
  // which give -65534.
  return find_row(rows_of(object, table, head_of(object, table).id_keyed_record_size()),
                  [&](const uint8_t* row) { return load<ub2>(row) - key; });
}

const void* lxtaGetElementGivenTextKey(const void* object, ub4 table, const void* key,
                                       size_t key_length, size_t* value_size) {
  const TableHead head = head_of(object, table);
  *value_size = head.value_size;
  // A longer key cannot match a row, and it has to be refused before it is copied to `padded`.
  if (key_length > head.key_size) return nullptr;
  uint8_t padded[UINT8_MAX] = {};
  copy_bytes(padded, byte_span(key, key_length));
  // The whole key field is compared, zero padding included, so "US" does not match a row for
  // "USD". The rows must be in the byte order of memcmp.
  return find_row(rows_of(object, table, head.text_keyed_record_size()),
                  [&](const uint8_t* row) { return std::memcmp(row, padded, head.key_size); });
}

const void* lxtaGetElementGivenIndex(const void* object, ub4 table, sb4 index, size_t* element_size,
                                     sb4* next) {
  *element_size = head_of(object, table).indexed_record_size();
  const RecordTable rows = rows_of(object, table, *element_size);
  const auto wanted = static_cast<size_t>(std::max(index, 0));
  // `next` is read as well as written, so it must hold the index on the way in. With 3 rows, index
  // 1 leaves 2 and index 2 leaves 0.
  if (next != nullptr) *next = wanted + 1 < rows.count ? *next + 1 : 0;
  return rows.count == 0 ? nullptr : rows[std::min(wanted, rows.count - 1)].data();
}

size_t lxtegcmtz(const void* territory, ub4 zone, const lxuchar** name) {
  const UnitSpan units = TerritoryView(territory).time_zone(zone);
  *name = units.data();
  // The size is in bytes although `name` points to 2-byte units. Nothing is copied: `name` points
  // to where the view found the text.
  return units.size_bytes();
}
