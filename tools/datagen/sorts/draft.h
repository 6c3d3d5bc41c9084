// A sort object in the making, and the builders of its kinds.
#pragma once

#include <map>

#include "locale/format/sort.h"
#include "sorts/table.h"
#include "support/object.h"

namespace tessel::datagen {

struct SortDraft {
  lxsortobj fixed{};
  Items items{locale::kSortItems};
};

struct MultilingualOptions {
  bool base_letters_only;
  bool composes_jamo;
};

void add_monolingual_weights(const Table& table, SortDraft& draft);
void add_multilingual_weights(const Table& table, MultilingualOptions options, SortDraft& draft);
void add_uca_weights(const Table& table, SortDraft& draft);

// Each letter's small, unaccented form, as far as the table gives them one primary weight.
void add_base_letters(const Table& table, SortDraft& draft);
void add_special_case(const std::string& language, SortDraft& draft);

// A directory of pages and the pages, by high byte.
template <typename Page>
void add_pages(const std::map<uint8_t, Page>& pages, locale::SortItem index, SortDraft& draft) {
  Image& item = draft.items[index];
  size_t offset = pages.size() * sizeof(locale::SortPage);
  for (const auto& [high_byte, page] : pages) {
    item.add_record(locale::SortPage{high_byte, 0, fit<uint16_t>(offset, "the offset of a page")},
                    &locale::SortPage::offset);
    offset += sizeof page;
  }
  for (const auto& [high_byte, page] : pages) item.add_all(page);
  draft.fixed.counts[index] = pages.size();
}

// The value and the hints of every UTF-16 unit.
struct UnitValues {
  std::vector<uint32_t> values = std::vector<uint32_t>(0x10000);
  std::vector<uint8_t> hints = std::vector<uint8_t>(0x10000);

  // Writes a UnitMapping in which equal pages are one, measured in `unit` bytes. Returns the hints
  // that run parallel to it.
  std::vector<uint8_t> write_mapping(Image& item, size_t unit) const;
};

// An item of expansions, in which equal ones are one.
class Expansions {
 public:
  explicit Expansions(Image& item) : item_(item) {}
  uint32_t tagged_value_of(const std::vector<uint32_t>& values);

 private:
  Image& item_;
  std::map<std::vector<uint32_t>, uint16_t> indexes_;
};

}  // namespace tessel::datagen
