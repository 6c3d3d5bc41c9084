/*
 * Builds two string-preparation profiles from the tables of RFC 3454 that libidn provides.
 * add_profiles() chooses the mappings and the prohibited tables of each, and build_profile() turns
 * them into sections of packed code points: merged ranges, a plain list, or a mapping with its
 * replacements. The sections are joined behind a fixed part that has the header, flags, offsets
 * and id. Both profiles share the flags and the unassigned and direction tables, so they differ
 * only in mappings, prohibited characters, id and name.
 */
#include "profiles.h"

#include <stringprep.h>

#include <algorithm>
#include <map>

#include "base/utf16.h"
#include "locale/format/profile.h"

namespace tessel::datagen {
namespace {

using locale::ProfileObject;
using locale::ValueRange;
using Table = const Stringprep_table_element*;  // one of RFC 3454, as libidn has it
using Replacements = std::map<uint32_t, std::vector<uint32_t>>;

template <typename Visit>
void for_each_row(Table row, Visit visit) {
  // A row for one character leaves `end` at 0, so the larger of the two is its last: U+00A0 has
  // 0xA0 and 0. Only a row with both at 0 ends the table, as a range such as 0 to 0x1F starts at 0
  // too.
  for (; row->start != 0 || row->end != 0; ++row) visit(*row, std::max(row->start, row->end));
}

// Sorted and merged. Packing keeps the order of code points, so only the ends need it.
Image ranges_of(const std::vector<Table>& tables) {
  std::map<uint32_t, uint32_t> last_by_first;
  for (const Table table : tables) {
    for_each_row(table, [&](const Stringprep_table_element& row, uint32_t last) {
      last_by_first[row.start] = std::max(last_by_first[row.start], last);
    });
  }
  std::vector<ValueRange> ranges;
  for (const auto& [first, last] : last_by_first) {
    // The map yields ranges by their first character, so only the last one built can touch the
    // next. 0 to 0x1F and 0x20 to 0x20 become 0 to 0x20, and a range inside the last leaves its
    // end alone.
    if (!ranges.empty() && first <= ranges.back().highest + 1) {
      ranges.back().highest = std::max(ranges.back().highest, last);
    } else {
      ranges.push_back({first, last});
    }
  }
  Image section;
  for (const ValueRange& range : ranges) {
    section.add<uint32_t>(pack_code_point(range.lowest));
    section.add<uint32_t>(pack_code_point(range.highest));
  }
  return section;
}

Image values_of(Table table) {
  Image section;
  for_each_row(table, [&](const Stringprep_table_element& row, uint32_t last) {
    for (uint32_t c = row.start; c <= last; ++c) section.add<uint32_t>(pack_code_point(c));
  });
  return section;
}

// Maps each character of `table` as the table says, or else to `otherwise` if that is not 0. A
// character that is mapped already stays as it is.
void add_replacements(Table table, uint32_t otherwise, Replacements& replacements) {
  for_each_row(table, [&](const Stringprep_table_element& row, uint32_t last) {
    std::vector<uint32_t> values;
    // Unused places in a row's map are 0. If no value remains, the character is mapped to nothing,
    // that is, deleted, unless `otherwise` steps in, which is stored as given, without packing.
    for (const uint32_t c : row.map) {
      if (c != 0) values.push_back(pack_code_point(c));
    }
    if (values.empty() && otherwise != 0) values = {otherwise};
    for (uint32_t c = row.start; c <= last; ++c)
      replacements.try_emplace(pack_code_point(c), values);
  });
}

Image mapping_section(const Replacements& replacements) {
  // The replacement of mapped[i] runs from values[starts[i]] up to, but not including,
  // values[starts[i + 1]], so starts has one entry more than mapped. If A becomes a and the soft
  // hyphen nothing, starts is 0, 1, 1.
  std::vector<uint32_t> starts = {0};
  std::vector<uint32_t> mapped;
  std::vector<uint32_t> values;
  for (const auto& [value, replacement] : replacements) {
    mapped.push_back(value);
    values.insert(values.end(), replacement.begin(), replacement.end());
    starts.push_back(values.size());
  }
  const size_t mapped_offset =
      sizeof(locale::ProfileMappingHead) + starts.size() * sizeof(uint32_t);
  Image section;
  section.add<uint32_t>(mapped_offset);
  section.add<uint32_t>(mapped_offset + mapped.size() * sizeof(uint32_t));
  section.add_all(starts);
  section.add_all(mapped);
  section.add_all(values);
  return section;
}

// Both profiles are those for stored strings, which refuse unassigned code points.
Object build_profile(uint16_t id, const std::string& name, const Replacements& replacements,
                     const std::vector<Table>& prohibited) {
  Items items(locale::kProfileItems);
  items[locale::kUnassignedSection] = ranges_of({stringprep_rfc3454_A_1});
  items[locale::kMappingSection] = mapping_section(replacements);
  items[locale::kProhibitedSection] = ranges_of(prohibited);
  items[locale::kDirectionProhibitedSection] = values_of(stringprep_rfc3454_C_8);
  items[locale::kRightToLeftSection] = ranges_of({stringprep_rfc3454_D_1});
  items[locale::kLeftToRightSection] = ranges_of({stringprep_rfc3454_D_2});

  ProfileObject fixed{.flags = locale::kProfileRefuseUnassigned | locale::kProfileNormalise |
                               locale::kProfileCheckDirection,
                      .id = id};
  const Image variable = join_items(fixed, fixed.offsets, items, name);
  fixed.header = make_header(LX_OBJECT_PROFILE, sizeof fixed, variable,
                             "RFC 3454, from libidn " STRINGPREP_VERSION);
  Object object{LX_OBJECT_PROFILE, id, name};
  object.image.add_record(fixed, &ProfileObject::header, &ProfileObject::flags,
                          &ProfileObject::offsets, &ProfileObject::id);
  object.image.add_image(variable);
  return object;
}

}  // namespace

void add_profiles(Objects& objects) {
  std::vector<Table> prohibited = {
      stringprep_rfc3454_C_1_2, stringprep_rfc3454_C_2_2, stringprep_rfc3454_C_3,
      stringprep_rfc3454_C_4,   stringprep_rfc3454_C_5,   stringprep_rfc3454_C_6,
      stringprep_rfc3454_C_7,   stringprep_rfc3454_C_8,   stringprep_rfc3454_C_9};
  Replacements names;
  add_replacements(stringprep_rfc3454_B_1, 0, names);
  add_replacements(stringprep_rfc3454_B_2, 0, names);
  objects.push_back(build_profile(1, "Nameprep", names, prohibited));

  // Added only now, when Nameprep is already built without it.
  prohibited.push_back(stringprep_rfc3454_C_2_1);
  Replacements passwords;
  // This must come before B.1, since the first mapping of a character stays. U+200B is in both
  // tables, and so becomes a space rather than nothing.
  add_replacements(stringprep_rfc3454_C_1_2, ' ', passwords);
  add_replacements(stringprep_rfc3454_B_1, 0, passwords);
  objects.push_back(build_profile(2, "SASLprep", passwords, prohibited));
}

}  // namespace tessel::datagen
