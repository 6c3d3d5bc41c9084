// Small sort objects, made by hand.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "locale/format/sort.h"

namespace tessel::test {

class SampleSort {
 public:
  SampleSort(ub2 id, std::string name) {
    fixed.header = {.lxdohver = locale::kMinimumFormatVersion,
                    .lxdohotp = LX_OBJECT_SORT,
                    .lxdohsea = locale::kObjectSeal,
                    .lxdohplt = locale::kPlatformAscii};
    fixed.id = id;
    // Pads the name with 1 to 8 zero bytes up to a multiple of 8, so that it always ends in a
    // zero: 3 characters get 5 more, and 8 get a further 8.
    items_[locale::kSortNameItem] = name + std::string(8 - name.size() % 8, '\0');
  }

  // Appends to an item, counting the records unless they are the pages of a page table.
  template <typename Record>
  void add(size_t item, const std::vector<Record>& records, bool counted = true) {
    items_[item].append(reinterpret_cast<const char*>(records.data()),
                        records.size() * sizeof(Record));
    if (counted) fixed.counts[item] += records.size();
  }

  std::string image() {
    std::string body;
    // Each offset after the first is the end of its item, so an item that was never added takes no
    // room and has two equal offsets. Offset 0 is left as it is in fixed, which starts as zero.
    for (size_t item = 0; item < locale::kSortItems; ++item) {
      body += items_[item];
      fixed.offsets[item + 1] = body.size();
    }
    fixed.header.lxdohvar = body.size();
    fixed.header.lxdohsiz = sizeof fixed + body.size();
    return std::string(reinterpret_cast<const char*>(&fixed), sizeof fixed) + body;
  }

  lxsortobj fixed = {};

 private:
  std::map<size_t, std::string> items_;
};

}  // namespace tessel::test
