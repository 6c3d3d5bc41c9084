// Recognising a name by the bytes in which it is usually written, without weighing the text against
// each name of the group. What is learnt about a group is kept with the object list.
//
//   if (const RecognisedNames* months = RecognisedNames::of(LX_ITEM_MONTH, 12, alphabet)) {
//     const auto match = months->find("JUILLET 2024", alphabet);   // 6, 7 bytes
//   }
#pragma once

#include <optional>

#include "date/characters/written_names.h"

namespace tessel::date {

class RecognisedNames {
 public:
  // Null for other items than a group, for a set with modes, and where nothing can be kept.
  static const RecognisedNames* of(ub4 first, int count, const Alphabet& alphabet) {
    const NameGroup group = NameGroup::of(first);
    const bool serves = first == group.first && count == group.size &&
                        alphabet.charset().encoding().kind() != text::EncodingKind::kShift;
    if (!serves) return nullptr;
    const void* kept = locale::find_kept(
        alphabet.glo(), kept_key(locale::KeptKind::kRecognisedNames, group, alphabet.handle()));
    return kept != nullptr ? static_cast<const RecognisedNames*>(kept) : make(group, alphabet);
  }

  struct Match {
    int index;
    size_t length;
  };

  // Nothing if that leaves any doubt.
  std::optional<Match> find(ByteSpan text, const Alphabet& alphabet) const;

 private:
  // Any text that begins with the spelling is read as its name, unless so many letters are among
  // the next bytes: a sort may take that for a longer name.
  struct Spelling {
    uint8_t first_byte;
    uint8_t letters_for_other;  // 0: this spelling is always in doubt
    uint8_t reach;
  };
  static constexpr uint8_t kNoOther = UINT8_MAX;

  RecognisedNames(const WrittenNames& names, int size) : names_(&names), size_(size) {}
  static const RecognisedNames* make(NameGroup group, const Alphabet& alphabet);
  Spelling examine(NameGroup group, int index, ByteSpan spelling, const Alphabet& alphabet) const;

  const WrittenNames* names_;
  int size_;
  Spelling spellings_[12][WrittenNames::kSpellings]{};
};

}  // namespace tessel::date
