// Language and territory objects.
#pragma once

#include "catalogue.h"
#include "support/object.h"

namespace tessel::datagen {

// An object that is compiled into the library has a fixed size. To stay within it, it has no lists
// and no long or short formats, and its empty items take no bytes.
struct Edition {
  size_t builtin_size = 0;  // 0: for a file

  bool is_builtin() const { return builtin_size != 0; }
  size_t size_unit() const { return is_builtin() ? builtin_size : locale::kObjectSizeUnit; }
};

Object build_language(const Catalogue& catalogue, const LanguageEntry& entry, Edition edition = {});
Object build_territory(const Catalogue& catalogue, const TerritoryEntry& entry,
                       Edition edition = {});

// Fails unless the language's default set holds its words and the texts of its default territory.
void check_default_charset(const Catalogue& catalogue, const LanguageEntry& entry);

// The items of both kinds of object, which are runs of units that end in a zero unit.
class UnitItems {
 public:
  explicit UnitItems(size_t count) : items_(count) {}

  void set_text(size_t index, std::u16string_view text) {
    items_[index].add_all(text);
    items_[index].add<uint16_t>(0);
  }
  void set_ids(size_t index, const std::vector<uint16_t>& ids) {
    items_[index].add<uint16_t>(fit<uint16_t>(ids.size(), "a list's count"));
    set_text(index, std::u16string(ids.begin(), ids.end()));
  }

  // The offsets of a file must increase strictly, so there an empty item is a zero unit.
  const Items& finish(Edition edition) {
    for (size_t index = 0; index + 1 < items_.size() && !edition.is_builtin(); ++index) {
      if (items_[index].empty()) set_text(index, u"");
    }
    return items_;
  }

 private:
  Items items_;
};

}  // namespace tessel::datagen
