// The two texts are read in step for as long as their keys agree. From the first pair that does
// not, the major weights decide, and only if those all agree is the rest read again for the minor
// ones. So nothing is buffered, and no text is read more than twice.
#include "collation/monolingual/monolingual.h"

namespace tessel::collation::monolingual {
namespace {

constexpr int kEnd = -1;

// The weights of one level, from a key that has been read already.
class Level {
 public:
  Level(const Stream& stream, Key first) : stream_(stream), key_(first) {}

  int next_major() {
    while (advance()) {
      if (key_.major != 0) return key_.major;
    }
    return kEnd;
  }

  // A character without a weight counts with the two bytes of its code.
  int next_minor() {
    if (std::exchange(low_byte_due_, false)) return key_.minor & 0xFF;
    if (!advance()) return kEnd;
    low_byte_due_ = key_.major == 0;
    return low_byte_due_ ? key_.minor >> 8 : key_.minor;
  }

 private:
  bool advance() { return std::exchange(fresh_, false) || stream_.next(key_); }

  Stream stream_;
  Key key_;
  bool fresh_ = true;
  bool low_byte_due_ = false;
};

Comparison compare_level(Level level1, Level level2, int (Level::*next)(),
                         Comparison::Cause cause) {
  while (true) {
    const int a = (level1.*next)();
    const int b = (level2.*next)();
    if (a == kEnd && b == kEnd) return {};
    if (a == kEnd || b == kEnd) return {a == kEnd ? -1 : 1, Comparison::kLength};
    if (a != b) return {a - b, cause};
  }
}

Comparison compare_levels(const Level& rest1, const Level& rest2, bool has_minor_level) {
  const Comparison majors = compare_level(rest1, rest2, &Level::next_major, Comparison::kPrimary);
  if (majors.order != 0 || !has_minor_level) return majors;
  return compare_level(rest1, rest2, &Level::next_minor, Comparison::kLesser);
}

// A place in the common start that no contraction spans.
size_t safe_start(const Weights& weights, const Folder& folder, const Source& text1,
                  const Source& text2) {
  size_t offset = common_characters(text1, text2);
  if (!weights.has_contractions()) return offset;
  if (folder.folds()) return 0;
  while (offset != 0) {
    const size_t before = text1.boundary_at(offset - 1);
    const Decoded last = text1.at(before).peek();
    const bool may_contract = (weights.rows_of(last.value) & locale::kHintMayContract) != 0;
    if (before + last.width == offset && !may_contract) break;
    offset = before;
  }
  return offset;
}

}  // namespace

Comparison compare(const Weights& weights, const Folder& folder, const Source& text1,
                   const Source& text2) {
  const size_t start = safe_start(weights, folder, text1, text2);
  Stream stream1(weights, folder, start != 0 ? text1.at(start) : text1);
  Stream stream2(weights, folder, start != 0 ? text2.at(start) : text2);
  Key key1;
  Key key2;
  do {
    if (!stream2.next(key2)) {
      if (!stream1.at_boundary()) return {1, Comparison::kLength, stream1.offset(), text2.size()};
      const size_t matched = stream1.offset();
      const bool goes_on = stream1.next(key1);
      return {goes_on, goes_on ? Comparison::kLeading : Comparison::kEqual, matched, text2.size()};
    }
    if (!stream1.next(key1)) return {-1, Comparison::kLength};
  } while (same_key(key1, key2));

  if (key1.major != key2.major && key1.major != 0 && key2.major != 0) {
    return {key1.major - key2.major, Comparison::kPrimary};
  }
  Comparison result = compare_levels({stream1, key1}, {stream2, key2}, weights.has_minor_level());
  if (result.cause != Comparison::kPrimary) {
    result.consumed1 = text1.size();
    result.consumed2 = text2.size();
  }
  return result;
}

}  // namespace tessel::collation::monolingual

using namespace tessel;
using namespace tessel::collation;

sb4 lxoMonoCmp(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
               size_t /*level*/, size_t* consumed1, size_t* consumed2, lxcollid collation,
               lxglo* glo) {
  const Collator collator(*cursor1->handle, collation, *glo);
  const Comparison result = monolingual::compare(
      monolingual::Weights(collator.sort), Folder(collator, Folder::kind_for(flags)),
      collator.source(*cursor1, length1, flags), collator.source(*cursor2, length2, flags));
  if (result.cause != Comparison::kPrimary) return result.report(consumed1, consumed2);
  *consumed1 = 0;
  return result.order;
}
