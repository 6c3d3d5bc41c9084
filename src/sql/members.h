// The characters of a set, as TRIM and TRANSLATE look for them at one place after another. There
// may be thousands, many of them repeated: each is kept once, and most are ruled out at a glance.
#pragma once

#include "base/owned_memory.h"
#include "collation/match/initial.h"
#include "sql/units.h"

namespace tessel::sql {

struct Member {
  Slice character;
  ByteSpan counterpart;  // empty if the other set is shorter
  collation::Initial initial = collation::kUnknownInitial;
};

class Members {
 public:
  // `counterparts` are in the order of `set`. Of a character that comes twice, the first counts.
  // Without enough memory some are missing, and that is a shortfall.
  [[gnu::always_inline]] Members(const Units& units, Slice set, Slice counterparts, lxglo& glo) {
    for (size_t width; (width = units.width(set)) != 0; units.take(set)) {
      const Member member{set.first(width), units.take(counterparts)};
      if (!are_many() && find(member.character.bytes()) != nullptr) continue;
      if (!members_.push_back(member)) {
        run_short(glo);
        return;
      }
    }
    if (are_many()) sort();
  }

  // The same character, or null.
  const Member* find(ByteSpan character) const {
    if (are_many()) return find_sorted(character);
    for (const Member& member : members_) {
      if (same_unit(member.character.bytes(), character)) return &member;
    }
    return nullptr;
  }

  // For finding what is equal to one: in the order of the set. Then there is no find() any more.
  void restore_order();
  // Whether it is worth an effort to test fewer.
  bool are_many() const { return members_.size() > kFew; }
  Member* begin() { return members_.begin(); }
  Member* end() { return members_.end(); }
  const Member* begin() const { return members_.begin(); }
  const Member* end() const { return members_.end(); }

 private:
  static constexpr size_t kFew = 16;

  static void run_short(lxglo& glo);
  void sort();
  const Member* find_sorted(ByteSpan character) const;

  SmallVector<Member, kFew> members_;
};

}  // namespace tessel::sql
