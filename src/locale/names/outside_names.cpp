// The names of ISO and IANA, and the abbreviations of languages.
#include <tesselcore/locale.h>

#include <algorithm>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "base/byte_writer.h"
#include "locale/format/language.h"
#include "locale/format/named_object.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

constexpr struct {
  std::string_view abbreviation;
  std::string_view language;
} lxhab2flt[] = {
    {"ar", "ARABIC"},
    {"bg", "BULGARIAN"},
    {"bn", "BENGALI"},
    {"ca", "CATALAN"},
    {"cs", "CZECH"},
    {"d", "GERMAN"},
    {"din", "GERMAN DIN"},
    {"dk", "DANISH"},
    {"e", "SPANISH"},
    {"eg", "EGYPTIAN"},
    {"el", "GREEK"},
    {"esa", "LATIN AMERICAN SPANISH"},
    {"esm", "MEXICAN SPANISH"},
    {"et", "ESTONIAN"},
    {"f", "FRENCH"},
    {"frc", "CANADIAN FRENCH"},
    {"gb", "ENGLISH"},
    {"hr", "CROATIAN"},
    {"hu", "HUNGARIAN"},
    {"i", "ITALIAN"},
    {"in", "INDONESIAN"},
    {"is", "ICELANDIC"},
    {"iw", "HEBREW"},
    {"ja", "JAPANESE"},
    {"ko", "KOREAN"},
    {"lt", "LITHUANIAN"},
    {"lv", "LATVIAN"},
    {"ms", "MALAY"},
    {"n", "NORWEGIAN"},
    {"nl", "DUTCH"},
    {"pl", "POLISH"},
    {"pt", "PORTUGUESE"},
    {"ptb", "BRAZILIAN PORTUGUESE"},
    {"ro", "ROMANIAN"},
    {"ru", "RUSSIAN"},
    {"s", "SWEDISH"},
    {"sf", "FINNISH"},
    {"sk", "SLOVAK"},
    {"sl", "SLOVENIAN"},
    {"th", "THAI"},
    {"tr", "TURKISH"},
    {"uk", "UKRAINIAN"},
    {"us", "AMERICAN"},
    {"vn", "VIETNAMESE"},
    {"zhs", "SIMPLIFIED CHINESE"},
    {"zht", "TRADITIONAL CHINESE"},
};

// An outside name for a set that has none: this, and our own name.
constexpr std::string_view kPrivateCharsetPrefix = "x-velmar-";
constexpr std::string_view kSeparators = "_-";
constexpr size_t kNameSlotSize = 8;
constexpr ub4 kNoSuchSlot = 0xFFFFFFFF;

// The text in a field, up to its NUL or its end.
std::string_view field_text(std::span<const char> field) {
  return bounded_text(field.data(), field.size());
}

std::string_view field_text(ByteSpan field) { return field_text(std::span(as_text(field))); }

// The same for a caller, who needs the NUL: null if the field has none.
const char* terminated(std::span<const char> field) {
  return field_text(field).size() < field.size() ? field.data() : nullptr;
}

bool precedes(std::string_view a, std::string_view b) {
  const auto fold = [](char c) { return ascii::to_lower(static_cast<uint8_t>(c)); };
  return std::ranges::lexicographical_compare(a, b, {}, fold, fold);
}

// Where `name` is among `count` names that are sorted as if in lower case.
template <typename NameAt>
std::optional<size_t> find_name(size_t count, std::string_view name, NameAt name_at) {
  size_t low = 0;
  for (size_t high = count; low < high;) {
    const size_t middle = low + (high - low) / 2;
    if (precedes(name_at(middle), name)) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  if (low < count && ascii::equal_ignoring_case(name_at(low), name)) return low;
  return std::nullopt;
}

template <typename Record, typename Field>
const Record* find_record(std::span<const Record> table, Field Record::*key,
                          std::string_view name) {
  const auto index =
      find_name(table.size(), name, [&](size_t i) { return field_text(table[i].*key); });
  return index ? &table[*index] : nullptr;
}

size_t copy_whole_or_clear(std::span<char> out, std::string_view text) {
  std::ranges::fill(out, '\0');
  if (text.size() < out.size()) text.copy(out.data(), text.size());
  return text.size();
}

// Each mapping gives a NUL-terminated name, or null.
class NameMapping {
 public:
  NameMapping(const void* object, lxglo& glo) : tables_(object), glo_(glo) {}

  const char* map(const char* name, ub4 mode) const {
    switch (mode) {
      case LX_MAP_FROM_IANA_CHARSET: return charset_of_outside_name(name);
      case LX_MAP_TO_IANA_CHARSET:
        return outside_name_of_charset(lxhname2id(LX_ITEM_CHARSET, name, &glo_));
      case LX_MAP_FROM_ISO_LANGUAGE:
        return name_of_code(kLanguageByCodeTable, LX_ITEM_LANGUAGE_NAME, name);
      case LX_MAP_TO_ISO_LANGUAGE:
        return code_of_name(kCodeByLanguageTable, LX_ITEM_LANGUAGE_NAME, name);
      case LX_MAP_FROM_ISO_TERRITORY:
        return name_of_code(kTerritoryByCodeTable, LX_ITEM_TERRITORY, name);
      case LX_MAP_TO_ISO_TERRITORY:
        return code_of_name(kCodeByTerritoryTable, LX_ITEM_TERRITORY, name);
      case LX_MAP_FROM_ISO_TERRITORY_3:
        return name_of_code(kTerritoryBySecondCodeTable, LX_ITEM_TERRITORY, name);
      case LX_MAP_TO_ISO_TERRITORY_3:
        return code_of_name(kSecondCodeByTerritoryTable, LX_ITEM_TERRITORY, name);
      default: return nullptr;
    }
  }

  bool write_locale_name(std::string_view code, char* out) const {
    if (code.empty()) code = "en_US";
    if (code.size() == 1) return false;
    const size_t separator = code.find_first_of(kSeparators);
    const std::string_view language = separator == 0 ? "en" : code.substr(0, 2);
    std::string_view territory;
    if (separator == std::string_view::npos) {
      territory = default_territory_code(language);
    } else {
      territory = code.substr(0, code.find_first_of(kSeparators, separator + 1));
      territory.remove_prefix(std::min<size_t>(separator == 0 ? 1 : 3, territory.size()));
    }
    if (territory.empty() || territory.size() > kLongestObjectName) return false;

    if (const char* listed = listed_locale(language, territory)) {
      copy_terminated({out, LX_MAPPED_LOCALE_SIZE}, listed);
      return true;
    }
    // The locale table has Spain and Mexico; Spanish anywhere else is that of Latin America.
    const char* language_name =
        ascii::equal_ignoring_case(language, "es")
            ? "LATIN AMERICAN SPANISH"
            : name_of_code(kLanguageByCodeTable, LX_ITEM_LANGUAGE_NAME, language);
    return join(out, language_name,
                name_of_code(kTerritoryByCodeTable, LX_ITEM_TERRITORY, territory));
  }

  bool write_locale_code(std::string_view name, char* out) const {
    const size_t separator = name.find_first_of(kSeparators);
    const std::string_view language_part = separator == 0 ? "AMERICAN" : name.substr(0, separator);
    if (language_part.size() > kLongestObjectName) return false;
    char language[kLongestObjectName + 1];
    copy_terminated(language, language_part);
    const char* territory = separator == std::string_view::npos ? default_territory(language)
                                                                : name.data() + separator + 1;
    return join(out, map(language, LX_MAP_TO_ISO_LANGUAGE),
                map(territory, LX_MAP_TO_ISO_TERRITORY));
  }

 private:
  static bool join(char* out, const char* language, const char* territory) {
    if (language == nullptr || territory == nullptr) return false;
    ByteWriter text(out, LX_MAPPED_LOCALE_SIZE);
    text.append(std::string_view(language));
    text.put('_');
    text.append(std::string_view(territory));
    return text.terminate();
  }

  // A table whose records are a key of `key_size` bytes and a name; empty if they are too short.
  RecordTable packed_table(size_t index, size_t key_size) const {
    const size_t size = tables_.head(index).packed_record_size();
    return size > key_size ? tables_.table(index, size) : RecordTable();
  }

  const char* charset_of_outside_name(const char* name) const {
    const RecordTable table = packed_table(kCharsetByOutsideNameTable, sizeof(ub2));
    const auto index = find_name(
        table.count, name, [&](size_t i) { return field_text(table[i].subspan(sizeof(ub2))); });
    ub2 id = 0;
    if (index) {
      id = load<ub2>(table[*index].data());
    } else if (ascii::starts_ignoring_case(name, kPrivateCharsetPrefix)) {
      id = lxhname2id(LX_ITEM_CHARSET, name + kPrivateCharsetPrefix.size(), &glo_);
    }
    return id == 0 ? nullptr : lxhid2name(LX_ITEM_CHARSET, id, &glo_);
  }

  const char* outside_name_of_charset(ub2 id) const {
    const RecordTable table = packed_table(kOutsideNameByCharsetTable, sizeof id);
    for (size_t i = 0; id != 0 && i < table.count; ++i) {
      if (load<ub2>(table[i].data()) == id) return terminated(as_text(table[i].subspan(sizeof id)));
    }
    return nullptr;
  }

  const char* name_of_code(size_t table, ub4 group, std::string_view code) const {
    const CodeToId* found = find_record(tables_.table<CodeToId>(table), &CodeToId::code, code);
    return found == nullptr ? nullptr : lxhid2name(group, found->id, &glo_);
  }

  const char* code_of_name(size_t table, ub4 group, const char* name) const {
    const ub2 id = lxhname2id(group, name, &glo_);
    const std::span codes = tables_.item<ShortCode>(table);
    if (id == 0 || id >= codes.size() || codes[id].code[0] == ShortCode::kNone) return nullptr;
    return terminated(codes[id].code);
  }

  std::string_view default_territory_code(std::string_view language) const {
    const auto* found = find_record(tables_.table<DefaultTerritory>(kDefaultTerritoryTable),
                                    &DefaultTerritory::language_code, language);
    return found == nullptr ? "" : field_text(found->territory_code);
  }

  const char* listed_locale(std::string_view language, std::string_view territory) const {
    char room[kLocaleCodeSize];
    ByteWriter code(room);
    if (!code.append(language) || !code.put('_') || !code.append(territory)) return nullptr;
    const RecordTable table = packed_table(kLocaleNameByCodeTable, kLocaleCodeSize);
    for (size_t i = 0; i < table.count; ++i) {
      if (ascii::equal_ignoring_case(field_text(table[i].first(kLocaleCodeSize)), code.text())) {
        return terminated(as_text(table[i].subspan(kLocaleCodeSize)));
      }
    }
    return nullptr;
  }

  const char* default_territory(std::string_view language_name) const {
    const std::optional<ub2> slot = find_by_name(boot_of(glo_), LX_OBJECT_LANGUAGE, language_name);
    const void* language = slot ? object_in_slot(*slot, LX_OBJECT_LANGUAGE, glo_) : nullptr;
    if (language == nullptr) return nullptr;
    return lxhid2name(LX_ITEM_TERRITORY, LanguageView(language)->default_territory_id, &glo_);
  }

  NamedObjectView tables_;
  lxglo& glo_;
};

std::string_view map_abbreviation(NamedObjectView tables, std::string_view name, ub4 direction) {
  if ((direction & LX_NAME_TO_ABBREVIATION) != 0) {
    const auto* found = find_record(tables.item<LanguageAbbreviation>(kAbbreviationByLanguageTable),
                                    &LanguageAbbreviation::name, name);
    return found == nullptr ? "" : field_text(found->abbreviation);
  }
  if ((direction & LX_ABBREVIATION_TO_NAME) == 0) return {};
  const auto* found = find_record(tables.item<LanguageAbbreviation>(kLanguageByAbbreviationTable),
                                  &LanguageAbbreviation::abbreviation, name);
  return found == nullptr ? "" : field_text(found->name);
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

size_t lxhab2f(char* out, const char* abbreviation, size_t size) {
  const auto index = find_name(std::size(lxhab2flt), abbreviation == nullptr ? "" : abbreviation,
                               [](size_t i) { return lxhab2flt[i].abbreviation; });
  return copy_whole_or_clear({out, size}, index ? lxhab2flt[*index].language : "");
}

size_t lxhdab2f(char* out, const char* abbreviation, size_t size, lxglo* glo) {
  return lxhdab2f_f2ab(out, abbreviation, size, LX_ABBREVIATION_TO_NAME, glo);
}

size_t lxhdab2f_f2ab(char* out, const char* name, size_t size, ub4 direction, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  const void* tables = name == nullptr ? nullptr : named_object(kNameMappingName, *glo);
  return copy_whole_or_clear(
      {out, size},
      tables == nullptr ? "" : map_abbreviation(NamedObjectView(tables), name, direction));
}

const char* lxhnmap(const char* name, char* out, ub4 mode, lxglo* glo) {
  const void* tables = name == nullptr ? nullptr : named_object(kNameMappingName, *glo);
  if (tables == nullptr) return fail<const char*>(*glo, LX_STATUS_NOT_FOUND);
  const NameMapping mapping(tables, *glo);
  const char* result = mapping.map(name, mode);
  bool mapped = result != nullptr;
  if (mode == LX_MAP_FROM_ISO_LOCALE && out != nullptr)
    mapped = mapping.write_locale_name(name, out);
  if (mode == LX_MAP_TO_ISO_LOCALE && out != nullptr) mapped = mapping.write_locale_code(name, out);
  set_status(*glo, mapped ? LX_STATUS_OK : LX_STATUS_NOT_FOUND);
  return result;
}

const char* lxhnamemap(const char* name, ub4 mode, lxglo* glo) {
  return lxhnmap(name, nullptr, mode, glo);
}

ub4 lxhbsfnip(ub4 low, ub4 high, const void* slots, const char* name) {
  // A `high` of -1 is the last of no slots.
  if (low > high || high == kNoSuchSlot) return kNoSuchSlot;
  const auto index = find_name(high - low + 1, name, [&](size_t i) {
    return field_text(std::span(record_at<char>(slots, (low + i) * kNameSlotSize), kNameSlotSize));
  });
  return index ? low + static_cast<ub4>(*index) : kNoSuchSlot;
}
