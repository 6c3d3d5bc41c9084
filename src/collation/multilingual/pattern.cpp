// From a sort key back to the values that made it, and testing a text against them.
#include "collation/multilingual/multilingual.h"

namespace tessel::collation::multilingual {
namespace {

// Deals the weights of a lower level out to the values that have been rebuilt so far.
class KeyReader {
 public:
  KeyReader(ByteSpan key, ub4* values) : key_(key), values_(values) {}

  size_t read() {
    for (; key_.size() >= 2; ++count_) {
      values_[count_] = ub4{load_big<uint16_t>(key_.data())} << 16;
      key_ = key_.subspan(2);
      if (values_[count_] == 0) {
        if (read_level(8, kLetterSecondary)) read_level(0, kLastLetterTertiary);
        break;
      }
    }
    values_[count_] = 0;
    return count_ + 1;
  }

 private:
  // A weight above `last_of_letters` is a value by itself. Returns whether a level follows.
  bool read_level(unsigned shift, uint8_t last_of_letters) {
    size_t slot = 0;
    while (!key_.empty()) {
      const ub4 weight = key_[0];
      key_ = key_.subspan(1);
      if (weight == 0) return true;
      if (weight > last_of_letters) {
        while (slot < count_ && is_accent(values_[slot])) ++slot;
        std::copy_backward(values_ + slot, values_ + count_, values_ + count_ + 1);
        values_[slot++] = weight << shift;
        ++count_;
      } else {
        slot = give_to_letter(slot, weight << shift, shift);
      }
    }
    return false;
  }

  // An unmapped pair has no weight in the key, and the two halves of a special one share theirs.
  size_t give_to_letter(size_t slot, ub4 weight, unsigned shift) {
    while (slot < count_ && (!is_letter(values_[slot]) || values_[slot] == LXUC_UNMAPPED)) {
      slot += values_[slot] == LXUC_UNMAPPED ? 2 : 1;
    }
    if (slot >= count_) return count_;
    const bool special = primary_of(values_[slot]) >= locale::kFirstSpecialPrimary;
    values_[slot++] |= weight;
    if (special && slot < count_) values_[slot++] |= 1U << shift;
    return slot;
  }

  ByteSpan key_;
  ub4* values_;
  size_t count_ = 0;
};

}  // namespace
}  // namespace tessel::collation::multilingual

using namespace tessel;
using namespace tessel::collation;

size_t lxpCnvColKey(ub4* values, size_t /*room*/, const void* key, size_t key_length) {
  return multilingual::KeyReader(byte_span(key, key_length), values).read();
}

boolean lxpMulRightEqlMatch(lxmcur* text, const ub4* values, size_t count, ub4* match_length,
                            ub4 flags, lxcollid collation, lxglo* glo) {
  const Collator collator(*text->handle, collation, *glo);
  const std::optional end = multilingual::match_start(
      {collator, flags | LX_MATCH_PIECE}, collator.source(*text, LXMCUR_REMAINING(text), flags),
      multilingual::ValueList({values, count}));
  if (end) *match_length = *end;
  return end.has_value();
}
