// Named objects: tables that belong to no one language, territory or character set. The object's
// name says what its items hold. The two folding objects are described in folding.h.
#pragma once

#include <string_view>

#include "base/integers.h"
#include "locale/format/object.h"

namespace tessel::locale {

inline constexpr std::string_view kBaseLettersName = "BINARY_AI";
inline constexpr std::string_view kCaseFoldingName = "CASE_FOLDING";
inline constexpr std::string_view kNameMappingName = "ISO_VELMAR_NAME_MAPPING";
inline constexpr std::string_view kSupersetMappingName = "CHAR_SUPERSET_MAPPING";
inline constexpr std::string_view kSupportLevelName = "SUPPORT_LEVEL";
inline constexpr std::string_view kTimeZonesName = "TIMEZONES";
inline constexpr std::string_view kCurrenciesName = "CURRENCIES";
inline constexpr std::string_view kCharEntitiesName = "CHAR_ENTITIES";
inline constexpr std::string_view kEmailCharsetsName = "EMAIL_CHARSET_MAPPING";

inline constexpr uint16_t kBaseLettersId = 16;
inline constexpr uint16_t kCaseFoldingId = 17;

inline constexpr size_t kNamedObjectNameItem = 46;
inline constexpr size_t kNamedObjectItems = 47;

struct NamedObject {
  lxdoh header;
  uint32_t flags;
  uint32_t offsets[kNamedObjectItems + 1];  // from offset_base()
  uint16_t id;
  uint16_t reserved;

  // The folding objects count their offsets from the start of the object.
  size_t offset_base() const {
    return id == kBaseLettersId || id == kCaseFoldingId ? 0 : sizeof(NamedObject);
  }
};
static_assert(sizeof(NamedObject) == 292 && offsetof(NamedObject, id) == 288);

// Most items start with this head; the records follow it.
struct TableHead {
  uint16_t count;
  uint8_t key_size;
  uint8_t value_size;

  // The size of a record in each kind of table.
  size_t packed_record_size() const { return size_t{key_size} + value_size; }
  size_t text_keyed_record_size() const { return in_words(packed_record_size()); }
  size_t id_keyed_record_size() const { return in_words(packed_record_size() * 2 + 2); }
  size_t indexed_record_size() const { return in_words(key_size); }

 private:
  static size_t in_words(size_t bytes) { return round_up(bytes, 4); }
};
static_assert(sizeof(TableHead) == 4);

// The only table of CHAR_SUPERSET_MAPPING (SupersetPair), TIMEZONES (indexed), CURRENCIES and
// CHAR_ENTITIES (text-keyed, with values in big-endian UTF-16).
inline constexpr size_t kMainTable = 1;
inline constexpr size_t kCurrencyKeySize = 4;
inline constexpr size_t kEntityKeySize = 16;

struct SupersetPair {
  uint16_t superset_id;
  uint16_t subset_id;
};

// EMAIL_CHARSET_MAPPING. Id-keyed: a record is the key, a count and that many character-set ids.
enum EmailTable : size_t {
  kEmailByCharsetTable = 1,
  kWindowsEmailByCharsetTable = 2,
  kEmailByLanguageTable = 3,
  kWindowsEmailByLanguageTable = 4,
};

// SUPPORT_LEVEL. Table 1 + LX_OBJECT_* is a 32-bit count and that many records.
struct SupportRecord {
  uint32_t id;
  uint32_t level;
};
inline constexpr uint32_t kSupportClientOnly = 0x4;
inline constexpr uint32_t kSupportUnfitForDatabase = kSupportClientOnly | 0x8 | 0x10;

// ISO_VELMAR_NAME_MAPPING. Texts are sorted as if they were in lower case.
enum NameMappingTable : size_t {
  kCharsetByOutsideNameTable = 1,  // head; packed records of an id and a name, sorted by name
  kOutsideNameByCharsetTable = 2,  // the same, sorted by id
  kLanguageByCodeTable = 3,        // head; CodeToId
  kCodeByLanguageTable = 4,        // ShortCode, indexed by id
  kTerritoryByCodeTable = 5,
  kCodeByTerritoryTable = 6,
  kLocaleNameByCodeTable = 7,  // head; packed records of kLocaleCodeSize bytes and a name
  kDefaultTerritoryTable = 8,  // head; DefaultTerritory
  kTerritoryBySecondCodeTable = 11,
  kSecondCodeByTerritoryTable = 12,
  kLanguageByAbbreviationTable = 15,  // LanguageAbbreviation, sorted by abbreviation
  kAbbreviationByLanguageTable = 16,  // the same, sorted by name
};
inline constexpr size_t kLocaleCodeSize = 8;

struct CodeToId {
  char code[6];
  uint16_t id;
};

struct ShortCode {
  static constexpr char kNone = '0';  // as the first character
  char code[4];
};

struct DefaultTerritory {
  char language_code[4];
  char territory_code[4];
};

struct LanguageAbbreviation {
  char abbreviation[4];
  char name[32];
};

// Records whose size the table's head decides.
struct RecordTable {
  const uint8_t* records = nullptr;
  size_t count = 0;
  size_t record_size = 0;

  std::span<const uint8_t> operator[](size_t index) const {
    return {records + index * record_size, record_size};
  }
};

// No count leads a reader beyond the end of its item.
class NamedObjectView {
 public:
  explicit NamedObjectView(const void* object) : fixed_(static_cast<const NamedObject*>(object)) {}

  const NamedObject* operator->() const { return fixed_; }

  // An item without a head.
  template <typename Record = uint8_t>
  std::span<const Record> item(size_t index) const {
    const size_t bytes = fixed_->offsets[index + 1] - fixed_->offsets[index];
    return {record_at<Record>(fixed_, fixed_->offset_base() + fixed_->offsets[index]),
            bytes / sizeof(Record)};
  }

  // All zero for an empty item.
  TableHead head(size_t index) const {
    const auto heads = item<TableHead>(index);
    return heads.empty() ? TableHead{} : heads.front();
  }

  RecordTable table(size_t index, size_t record_size) const {
    return first_records(index, head(index).count, record_size);
  }
  template <typename Record>
  std::span<const Record> table(size_t index) const {
    return typed<Record>(table(index, sizeof(Record)));
  }

  std::span<const SupportRecord> support_levels(unsigned type) const {
    const size_t index = type + size_t{1};
    const auto words = item<uint32_t>(index);
    const size_t count = words.empty() ? 0 : words.front();
    return typed<SupportRecord>(first_records(index, count, sizeof(SupportRecord)));
  }

 private:
  RecordTable first_records(size_t index, size_t count, size_t record_size) const {
    const std::span<const uint8_t> bytes = item(index);
    if (bytes.size() < sizeof(TableHead) || record_size == 0) return {};
    const size_t room = (bytes.size() - sizeof(TableHead)) / record_size;
    return {bytes.data() + sizeof(TableHead), count < room ? count : room, record_size};
  }
  template <typename Record>
  static std::span<const Record> typed(const RecordTable& rows) {
    return {record_at<Record>(rows.records, 0), rows.count};
  }

  const NamedObject* fixed_;
};

}  // namespace tessel::locale
