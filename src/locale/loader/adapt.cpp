// lxladjobj: from the byte order and the alphabet of the machine that wrote an object to ours.
#include <tesselcore/byte_string.h>
#include <tesselcore/locale_loader.h>
#include <tesselcore/sort.h>
#include <tesselcore/text_string.h>

#include <algorithm>
#include <cstring>

#include "base/integers.h"
#include "base/terminator.h"
#include "locale/format/named_object.h"
#include "locale/loader/byte_swap.h"
#include "locale/loader/layout.h"

namespace tessel::locale {
namespace {

// Up to its NUL, if it has one. Returns whether it has.
bool convert_text(MutableByteSpan field) {
  // Without a NUL the length is that of the whole field, so all of it is converted and the result
  // is false.
  const size_t length = find_terminator(field, 1);
  slste2a(field.data(), field.data(), length);
  return length < field.size();
}

struct TextField {
  size_t start;
  size_t end = SIZE_MAX;  // the end of the record
};

// False if a text that readers take up to its NUL has none.
bool convert_records(MutableByteSpan records, size_t size,
                     std::initializer_list<TextField> fields) {
  // A failure does not end the loop, so the remaining texts are converted all the same. A size of
  // 0 converts nothing, and a rest shorter than a record is left alone: of 50 bytes in records of
  // 20, the last 10.
  bool terminated = true;
  for (size_t at = 0; size != 0 && at + size <= records.size(); at += size) {
    for (const TextField& field : fields) {
      const size_t end = std::min(field.end, size);
      // A field that starts at or beyond the record's end counts as one without a NUL, as with
      // start 2 in records of 2 bytes.
      terminated &=
          field.start < end && convert_text(records.subspan(at + field.start, end - field.start));
    }
  }
  return terminated;
}

// Converts the texts inside the items of a named object, in place. Counts and record sizes come
// from the table heads, so those must be in our byte order by then.
class NamedTexts {
 public:
  explicit NamedTexts(lxdoh& object) : items_(object) {}

  bool convert() {
    // The name is in our alphabet already, since convert_name has run. An object with a name not
    // listed here keeps its items as they are.
    const std::string_view name = items_.name();
    if (name == kNameMappingName) return convert_name_mapping();
    const TableHead main = head(kMainTable);
    if (name == kTimeZonesName) return convert_keys(main.indexed_record_size());
    if (name == kCurrenciesName) return convert_keys(main.text_keyed_record_size());
    if (name != kCharEntitiesName) return true;
    // EBCDIC has lower case before upper case, and digits last.
    if (!convert_keys(main.text_keyed_record_size())) return false;
    // The records are there, or convert_keys would have failed. The last index is inclusive: an
    // empty table gives -1, on which the sort returns at once.
    lxlfrdQsort(records(kMainTable, main.text_keyed_record_size())->data(),
                main.text_keyed_record_size(), main.key_size, 0, main.count - 1);
    return true;
  }

 private:
  TableHead head(size_t index) const {
    const ByteSpan item = items_.item(index);
    return item.size() < sizeof(TableHead) ? TableHead{} : load<TableHead>(item.data());
  }

  // An item without bytes gives an empty span, not null, so an absent table is no failure.
  std::optional<MutableByteSpan> records(size_t index, size_t size) const {
    if (items_.item(index).empty()) return MutableByteSpan();
    return counted_records(items_.item(index), head(index).count, size);
  }

  bool convert_table(size_t index, size_t size, std::initializer_list<TextField> fields) {
    const std::optional<MutableByteSpan> table = records(index, size);
    return table && convert_records(*table, size, fields);
  }

  // A key may fill its field.
  bool convert_keys(size_t size) {
    const std::optional<MutableByteSpan> table = records(kMainTable, size);
    if (table) convert_records(*table, size, {{0, head(kMainTable).key_size}});
    return table.has_value();
  }

  bool convert_name_mapping() {
    // Gathered over the tables rather than returned at the first failure; the sort at the end runs
    // only if it is still true.
    bool sound = true;
    for (const size_t index : {kCharsetByOutsideNameTable, kOutsideNameByCharsetTable}) {
      sound &= convert_table(index, head(index).packed_record_size(), {{sizeof(uint16_t)}});
    }
    for (const size_t index :
         {kLanguageByCodeTable, kTerritoryByCodeTable, kTerritoryBySecondCodeTable}) {
      sound &= convert_table(index, sizeof(CodeToId), {{0, sizeof(CodeToId::code)}});
    }
    for (const size_t index :
         {kCodeByLanguageTable, kCodeByTerritoryTable, kSecondCodeByTerritoryTable}) {
      // The result is dropped, so a code that fills its record does not make the mapping fail.
      convert_records(items_.item(index), sizeof(ShortCode), {{0}});
    }
    sound &=
        convert_table(kLocaleNameByCodeTable, head(kLocaleNameByCodeTable).packed_record_size(),
                      {{0, kLocaleCodeSize}, {kLocaleCodeSize}});
    constexpr size_t kCodeSize = sizeof(DefaultTerritory::language_code);
    sound &= convert_table(kDefaultTerritoryTable, sizeof(DefaultTerritory),
                           {{0, kCodeSize}, {kCodeSize}});
    if (!sound) return false;

    // The order of names changes with the alphabet, so this table is sorted again. lxdnip_name_cmp
    // relies on the NUL that each name was found to have.
    const size_t size = head(kCharsetByOutsideNameTable).packed_record_size();
    const MutableByteSpan by_name = *records(kCharsetByOutsideNameTable, size);
    if (!by_name.empty()) lsrsrt(by_name.data(), by_name.size() / size, size, lxdnip_name_cmp);
    return true;
  }

  ItemTable items_;
};

// Converts the name, on which the check of a named object and the meaning of its items depend.
bool convert_name(const lxdoh& object) {
  const ItemTable items(object);
  return items.is_sound() && convert_text(items.name_item());
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

// True also for an object that needs no change or has a type without a known fixed part, which is
// left untouched. After false, the object may be converted in part.
boolean lxladjobj(void* object) {
  lxdoh& header = *static_cast<lxdoh*>(object);
  const bool foreign_order = is_foreign_order(header.lxdohplt);
  const bool ebcdic = (header.lxdohplt & kPlatformAscii) == 0;
  const size_t fixed_size = fixed_part_size(header.lxdohotp);
  if ((!foreign_order && !ebcdic) || fixed_size == 0) return true;

  if (header.lxdohsiz < fixed_size) return false;
  // The order matters: the name is looked up once the fixed part is in our byte order, the check
  // needs the converted name, and the items are swapped only after the check has passed.
  if (foreign_order) swap_fixed_part(header);
  if (ebcdic && !convert_name(header)) return false;
  if (!lxlchkobj(object)) return false;
  if (foreign_order && !swap_items(header)) return false;
  return !ebcdic || header.lxdohotp != LX_OBJECT_NAMED || NamedTexts(header).convert();
}

// Both indexes are inclusive: 2 and 5 sort four records, beginning with the third. Records are
// ordered by their first key_length bytes, compared as unsigned.
void lxlfrdQsort(void* records, size_t size, size_t key_length, sb4 first, sb4 last) {
  if (first < 0 || last <= first) return;
  const auto compare = [](void* length, const void* a, const void* b) {
    return std::memcmp(a, b, *static_cast<const size_t*>(length));
  };
  lsrsrx(static_cast<uint8_t*>(records) + first * size, last - first + 1, size, compare,
         &key_length);
}

// Compares the names behind the 16-bit number that starts each record. The length takes in the
// first name's NUL, so that AB does not pass for equal to ABC.
sword lxdnip_name_cmp(const void* a, const void* b) {
  const char* name = record_at<char>(a, sizeof(uint16_t));
  return lxpmclo(name, record_at<char>(b, sizeof(uint16_t)), std::strlen(name) + 1);
}

sword lxfbucmp(const ub2* a, const ub2* b) {
  // The sign is taken after the cut to 16 bits: 40000 against 1 gives 39999, which becomes -25537.
  const auto difference = static_cast<sb2>(*a - *b);
  return tessel::order_of<int>(difference, 0);
}
