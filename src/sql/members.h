// The characters of a set, as TRIM and TRANSLATE look for them at one place after another. Most
// sets are short, and kept as they are but for rows of one character, such as the blanks that fill
// a column. There may be thousands, many of them repeated: then each is kept once, in an order that
// finds it soon.
#pragma once

#include "base/owned_memory.h"
#include "collation/match/initial.h"
#include "sql/units.h"

namespace tessel::sql {

struct Member {
  Slice character;
  ByteSpan counterpart;  // empty if the other set is shorter
  // Under a collation. What has no weight there is sought by its bytes, and has their initial.
  bool has_weight = true;
  collation::Initial initial = collation::kUnknownInitial;
};

class Members {
 public:
  // `counterparts` are in the order of `set`. Of a character that comes twice, the first counts.
  // Without enough memory some are missing, and that is a shortfall.
  [[gnu::always_inline]] Members(const Units& units, Slice set, Slice counterparts, lxglo& glo) {
    size_t most = kMany;  // to collect before repeats are dropped
    for (Slice character = set; !(character = character.first(units.take(set).size())).empty();
         character = set) {
      const ByteSpan counterpart = units.take(counterparts);
      const bool is_repeated =
          members_.size() != 0 && same_unit(members_.back().character.bytes(), character.bytes());
      if (is_repeated) continue;
      if (members_.size() == most) {
        sort();
        most = std::max(kMany, 2 * members_.size());
      }
      if (!members_.push_back({character, counterpart})) {
        run_short(glo);
        break;
      }
    }
    if (is_sorted_ || members_.size() > kFew) sort();
  }

  // The same character, or null.
  const Member* find(ByteSpan character) const {
    if (is_sorted_) return find_sorted(character);
    for (const Member& member : members_) {
      if (same_unit(member.character.bytes(), character)) return &member;
    }
    return nullptr;
  }

  // For finding what is equal to one: in the order of the set.
  void restore_order();
  size_t size() const { return members_.size(); }
  Member* begin() { return members_.begin(); }
  Member* end() { return members_.end(); }
  const Member* begin() const { return members_.begin(); }
  const Member* end() const { return members_.end(); }

 private:
  static constexpr size_t kFew = 64;     // to look through one by one
  static constexpr size_t kMany = 4096;  // to keep with their repeats while the set is read

  static void run_short(lxglo& glo);
  void sort();
  const Member* find_sorted(ByteSpan character) const;

  SmallVector<Member, kFew> members_;
  bool is_sorted_ = false;
};

}  // namespace tessel::sql
