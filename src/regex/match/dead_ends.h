// What keeps a search linear in its subject: it remembers which steps have led nowhere from which
// places, and gives up a path that comes to one of them again.
//
// What follows from a step depends on the place, on the passes made by the intervals that it is in,
// and on the captures that a back-reference looks at; steps from which there is a back-reference
// are not remembered. Neither the start of the match nor the guards against going round in circles
// matter once a path has consumed something, and so only then does it ask.
//
// Paths are followed depth first, and never go back. When one has just consumed something, every
// choice that is left lies before its place, so whatever was there earlier has been tried to its
// end. That also holds for the next start position, and for the next match.
//
//   DeadEnds dead_ends(regex.memory, plan.steps, subject.length(), path);
//   if (dead_ends.is_known(step, place)) ... it leads nowhere; else it is known from now on
#pragma once

#include <bit>
#include <string>

#include "regex/match/path.h"
#include "regex/match/plan.h"
#include "regex/match/subject.h"

namespace tessel::regex {

class DeadEnds {
 public:
  // The memory, the steps and the path must outlive it. Where memory is lacking it knows less, or
  // nothing.
  DeadEnds(const lxregmem& memory, std::span<const Step> steps, size_t subject_length,
           const Path& path);
  DeadEnds(const DeadEnds&) = delete;
  DeadEnds& operator=(const DeadEnds&) = delete;
  ~DeadEnds();

  bool is_known(size_t step, Place place);

 private:
  static constexpr size_t kWordBits = 64;

  // What is ahead of a step: a bit for each counter that is read before it is reset, and one for
  // what makes the step impossible to remember.
  class Outlook {
   public:
    bool operator==(const Outlook&) const = default;

    bool has(size_t bit) const { return (words_[bit / kWordBits] >> bit % kWordBits & 1) != 0; }
    void add(size_t bit) { words_[bit / kWordBits] |= uint64_t{1} << bit % kWordBits; }
    void remove(size_t bit) { words_[bit / kWordBits] &= ~(uint64_t{1} << bit % kWordBits); }
    bool has_several() const {
      return std::popcount(words_[0]) + std::popcount(words_[1]) + std::popcount(words_[2]) > 1;
    }
    void merge(const Outlook& other) {
      for (size_t index = 0; index < std::size(words_); ++index)
        words_[index] |= other.words_[index];
    }
    template <typename Visit>
    void for_each(Visit visit) const {
      for (size_t index = 0; index < std::size(words_); ++index) {
        for (uint64_t rest = words_[index]; rest != 0; rest &= rest - 1) {
          visit(index * kWordBits + std::countr_zero(rest));
        }
      }
    }

   private:
    uint64_t words_[3] = {};
  };
  static constexpr size_t kUntold = sizeof(Outlook) * 8 - 1;
  static_assert(LXREG_MAX_PATTERN_BYTES / std::char_traits<char>::length("{1}") < kUntold);

  // The passes of an interval that make a difference.
  struct Counter {
    uint32_t enough;   // from here on, whoever has made fewer can do all that others can
    uint32_t highest;  // more make no difference
  };

  // With one counter at most ahead of a step, its places have a row of bits: for each of them as
  // many as the counter has values. The value is a word of that row, and the key has the number of
  // the word. Otherwise the key has one place, and the value what the counters said; there may be
  // several such entries.
  struct Entry {
    uint64_t key;  // 0: there is none
    uint64_t value;
  };
  // Its size is a power of two, and some of it is always free.
  struct Table {
    // The entry with this key whose value `accept` takes, or null.
    template <typename Accept>
    Entry* find(uint64_t key, Accept accept) const;
    Entry* add(uint64_t key);

    Entry* entries = nullptr;
    size_t size = 0;
    size_t used = 0;
  };

  void look_ahead(std::span<const Step> steps);
  Outlook outlook_from(std::span<const Step> steps, size_t index) const;
  bool can_count(const Outlook& ahead) const;
  uint64_t count_passes(const Outlook& ahead) const;
  bool covers(const Outlook& ahead, uint64_t failed, uint64_t passes) const;
  bool is_known_bit(const Outlook& ahead, uint64_t step_key, size_t offset);
  template <typename Accept>
  Entry* entry_for(uint64_t key, Accept accept);
  bool make_room();

  template <typename T>
  T* allocate(size_t count) const {
    return static_cast<T*>(memory_.allocate(memory_.allocate_context, count * sizeof(T)));
  }
  void free(void* block) const {
    if (block != nullptr) memory_.free(memory_.free_context, block);
  }

  const lxregmem& memory_;
  const Path& path_;
  Outlook* outlooks_ = nullptr;  // of each step
  Counter counters_[kUntold];
  Table recent_;
  Table older_;  // given up when the recent one is full, and becomes the older one
};

}  // namespace tessel::regex
