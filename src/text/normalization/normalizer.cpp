#include "text/normalization/normalizer.h"

#include <emmintrin.h>
#include <tesselcore/normalization.h>

#include <algorithm>

#include "base/ascii.h"
#include "base/hangul.h"
#include "base/owned_memory.h"
#include "text/unicode_codecs.h"

namespace tessel::text {
namespace {

using locale::GeneralCategory;
using locale::UnicodeDatabase;

constexpr uint32_t kFirstDecomposable = 0xA0;
constexpr uint32_t kFirstMark = 0x300;
constexpr uint32_t kLastSurrogate = 0xDFFF;
// The half-width voicing marks are letters that decompose to marks.
constexpr uint32_t kFirstVoicingLetter = 0xFF9E;

// UTF-16 a unit at a time: Form joins the pairs, and only real ones.
struct UnitEncoding : EncodingBase<UnitEncoding> {
  size_t announced_width(ByteSpan) const { return sizeof(lxuchar); }
};

// Reads and writes whole characters of one Unicode form.
template <typename Codec, Encoding Units>
class Form {
 public:
  static constexpr bool kIsUtf8 = std::is_same_v<Units, Utf8Encoding>;
  static constexpr size_t kUnitSize = std::is_same_v<Units, UnitEncoding> ? 2 : 1;
  static constexpr bool kHasBlocks = kIsUtf8 || kUnitSize == 2;

  explicit Form(Units units, LastHalf last_half = LastHalf::kCut)
      : units_(units), last_half_(last_half) {}

  [[gnu::always_inline]] Decoded read(ByteSpan text) const {
    const Decoded first = read_unit(text);
    return is_high_surrogate(first.value) ? join(first, text.subspan(first.width)) : first;
  }

  static size_t write(uint32_t value, uint8_t* out) { return Codec::encode_or_replace(value, out); }
  static Character character(uint32_t value) {
    return Character::written_by([&](uint8_t* out) { return write(value, out); });
  }

  // For the forms of UTF-16.
  static uint16_t unit_at(const uint8_t* place) { return Codec::Units::unit_at(place); }
  static uint8_t* put_unit(uint8_t* out, uint16_t unit) {
    return out + Codec::store_unit(unit, out);
  }

  // The bytes of some of the characters below `limit` that the text begins with, counted 16 bytes
  // at a time. In the byte forms only ASCII is; `limit` lies between that and the surrogates.
  static size_t low_prefix(ByteSpan text, uint16_t limit) {
    size_t count = 0;
    for (; kHasBlocks && text.size() - count >= sizeof(__m128i); count += sizeof(__m128i)) {
      const unsigned others = high_bytes(load<__m128i>(&text[count]), limit);
      if (others != 0) return count + std::countr_zero(others);
    }
    return count;
  }

 private:
  // A bit for each byte that belongs to another character.
  static unsigned high_bytes(__m128i block, uint16_t limit) {
    if (kIsUtf8) return _mm_movemask_epi8(block);
    if (std::is_same_v<Codec, BigUtf16Codec>) {
      block = _mm_or_si128(_mm_slli_epi16(block, 8), _mm_srli_epi16(block, 8));
    }
    const __m128i excess = _mm_subs_epu16(block, _mm_set1_epi16(static_cast<int16_t>(limit - 1)));
    return _mm_movemask_epi8(_mm_cmpeq_epi16(excess, _mm_setzero_si128())) ^ 0xFFFF;
  }

  [[gnu::always_inline]] Decoded read_unit(ByteSpan text) const {
    if (kIsUtf8 && text.size() >= 3) {
      if (const Decoded quick = read_short_utf8<Codec>(text); quick.width != 0) return quick;
    }
    const auto width = static_cast<uint32_t>(units_.width(text));
    return width == 0 ? Decoded{} : Decoded{Codec::decode(text.first(width)), width};
  }

  Decoded join(Decoded high, ByteSpan rest) const {
    return join_halves(high, read_unit(rest), last_half_);
  }

  Units units_;
  LastHalf last_half_;
};

// Only these have a combining class, and in the basic plane only these and jamo compose backwards.
constexpr bool is_mark_property(uint16_t property) {
  const GeneralCategory category = locale::category_of(property);
  return category == GeneralCategory::kMn || category == GeneralCategory::kMc;
}

// There is no short cut for low values: between the words of most scripts it would be mispredicted.
[[gnu::always_inline]] inline bool is_mark(locale::ByteTrie properties, uint32_t value) {
  return is_mark_property(properties.find_unicode(value));
}

// Whether a unit is a whole character that only the table can decompose, and that starts a run
// unless it is a mark. Left out are the Hangul syllables and the surrogates, which are neighbours.
constexpr bool is_ordinary(uint16_t unit) {
  return unit < hangul::kFirstSyllable || (unit > kLastSurrogate && unit < kFirstVoicingLetter);
}

bool is_mark(const UnicodeDatabase& database, uint32_t value) {
  return value >= kFirstMark && is_mark(database.property_trie(), value);
}

uint8_t class_of(const UnicodeDatabase& database, uint32_t value) {
  return is_mark(database, value) ? database.combining_class(value) : 0;
}

// The start of the last of the characters that `text` begins with and that are `untouched`: what
// lies before it can be copied, while it may yet be the starter of a run. If the next character
// `starts_run` itself, it is their end.
template <typename AnyForm, typename Untouched, typename StartsRun>
size_t copyable_prefix(const AnyForm& form, ByteSpan text, uint16_t first_touched,
                       Untouched untouched, StartsRun starts_run) {
  size_t last = 0;
  for (size_t at = 0;;) {
    const Decoded next = form.read(text.subspan(at));
    if (next.width == 0) return last;
    // In the byte forms this may stand for bytes that are no character.
    if (AnyForm::kUnitSize == 1 && next.value == kReplacementCharacter) return last;
    if (!untouched(next.value)) return starts_run(next.value) ? at : last;
    last = at;
    at += next.width;
    if (ascii::is_letter(next.value)) {  // likely to be followed by more
      at += form.low_prefix(text.subspan(at), first_touched);
      last = at - AnyForm::kUnitSize;
    }
  }
}

// The characters of one run, sorted by class within each stretch between starters.
class Run {
 public:
  void clear() {
    members_.clear();
    stretch_ = 0;
    last_class_ = 0;
    ordered_ = true;
  }
  size_t size() const { return members_.size(); }
  void truncate(size_t size) { members_.truncate(size); }
  bool ordered() const { return ordered_; }

  [[nodiscard]] bool add(uint32_t value, uint8_t combining_class) {
    if (combining_class == 0) ++stretch_;
    ordered_ &= combining_class == 0 || combining_class >= last_class_;
    last_class_ = combining_class;
    return members_.push_back({uint64_t{stretch_} << 8 | combining_class, size(), value});
  }

  template <typename Visit>
  void in_order(Visit visit) {
    if (!ordered_) std::sort(members_.begin(), members_.end());
    for (const Member& member : members_) visit(member.value);
  }

 private:
  struct Member {
    uint64_t rank;
    size_t arrival;  // keeps equal ranks in their order
    uint32_t value;
    bool operator<(const Member& other) const {
      return rank != other.rank ? rank < other.rank : arrival < other.arrival;
    }
  };

  SmallVector<Member, 128> members_;
  uint32_t stretch_ = 0;
  uint8_t last_class_ = 0;
  bool ordered_ = true;
};

template <typename AnyForm>
class Decomposer {
 public:
  Decomposer(const AnyForm& form, const UnicodeDatabase& database, DecomposeOptions options)
      : form_(form), database_(database), table_(database.decompositions()), options_(options) {}

  NormalizerProgress run(ByteSpan text, TextWriter& out) {
    for (ByteSpan rest = text;;) {
      const size_t plain = copyable_prefix(
          form_, prefix(rest, out.room()), kFirstDecomposable,
          [this](uint32_t value) { return untouched(value); },
          [this](uint32_t value) { return surely_starts_run(value); });
      out.append(rest.first(plain));
      rest = rest.subspan(plain);

      if constexpr (AnyForm::kUnitSize == 2) {
        if (write_lone_units(rest, out)) continue;
      }
      if (write_lone_characters(rest, out)) continue;

      const NormalizerProgress run = collect(rest, out);
      if (run.bytes_read > 0)
        run_.in_order([&](uint32_t value) { out.put(form_.character(value)); });
      rest = rest.subspan(run.bytes_read);
      if (run.stop != NormalizerStop::kDone || run.bytes_read == 0) {
        return {text.size() - rest.size(), run.stop};
      }
    }
  }

 private:
  bool splits(uint32_t value) const { return hangul::is_syllable(value) && !options_.keep_hangul; }

  [[gnu::always_inline]] bool untouched(uint32_t value) const {
    const bool decomposes = is_packed_pair(value) ? table_.entry(value) != table_.kNone
                                                  : table_.lists_unit(static_cast<uint16_t>(value));
    return !decomposes && !splits(value) && !is_mark(properties_, value);
  }

  // Whether the decomposition of a character begins with a starter. False if that takes a search.
  bool surely_starts_run(uint32_t value) const {
    return value < kFirstVoicingLetter && !is_mark(properties_, value);
  }

  // Most runs are one character, whose decomposition is in order as the table has it. Writes and
  // passes those that come next, up to an untouched one, and returns whether there were any.
  bool write_lone_characters(ByteSpan& text, TextWriter& out) const {
    constexpr size_t kMostBytes = 4 * locale::DecompositionTable::kLongestMapping;
    const size_t before = text.size();
    for (Decoded current = form_.read(text); current.width != 0 && out.room() >= kMostBytes;) {
      const Decoded next = form_.read(text.subspan(current.width));
      if (!surely_starts_run(next.value)) break;
      uint32_t values[locale::DecompositionTable::kLongestMapping];
      for (const uint32_t value : std::span(values, expand(current.value, values))) {
        out.advance(form_.write(value, out.position()));
      }
      text = text.subspan(current.width);
      if (untouched(next.value)) break;
      current = next;
    }
    return text.size() != before;
  }

  // The same for UTF-16 within the basic plane. It goes on through untouched characters, other than
  // ASCII letters: in most scripts their stretches are too short to be worth measuring and copying.
  bool write_lone_units(ByteSpan& text, TextWriter& out) const {
    constexpr size_t kMostBytes = 2 * locale::DecompositionTable::kLongestMapping;
    if (text.size() < 4 || out.room() < kMostBytes) return false;
    const locale::DecompositionTable table = table_;  // copies, which the stores cannot alias
    const locale::ByteTrie properties = properties_;
    const uint8_t* from = text.data();
    const uint8_t* const last_from = from + text.size() - 4;
    uint8_t* to = out.position();
    const uint8_t* const last_to = to + out.room() - kMostBytes;

    uint16_t unit = form_.unit_at(from);
    if (!is_ordinary(unit)) return false;
    while (from <= last_from && to <= last_to) {
      const uint16_t next = form_.unit_at(from + 2);
      if (!is_ordinary(next) || is_mark_property(properties.guess_unit(next))) break;
      std::span<const uint16_t> parts;
      if (table.lists_unit(unit)) parts = decomposition_of(table, unit, options_.mode);
      if (parts.empty()) to = form_.put_unit(to, unit);
      for (const uint16_t part : parts) to = form_.put_unit(to, part);
      from += 2;
      unit = next;
      if (ascii::is_letter(unit)) break;
    }
    const size_t read = from - text.data();
    text = text.subspan(read);
    out.advance(to - out.position());
    return read != 0;
  }

  // Gathers the run that `text` begins with, if it fits. No bytes and kDone: the text is over.
  NormalizerProgress collect(ByteSpan text, const TextWriter& out) {
    run_.clear();
    size_t taken = 0;
    size_t needed = 0;
    for (Decoded next; (next = form_.read(text.subspan(taken))).width != 0; taken += next.width) {
      uint32_t values[locale::DecompositionTable::kLongestMapping];
      const size_t count = expand(next.value, values);
      const size_t before = run_.size();
      for (size_t i = 0; i < count; ++i) {
        const uint8_t combining_class = class_of(database_, values[i]);
        if (i == 0 && combining_class == 0 && taken > 0) return {taken, NormalizerStop::kDone};
        if (!run_.add(values[i], combining_class)) return {0, NormalizerStop::kOutOfMemory};
        needed += form_.character(values[i]).size();
      }
      if (needed > out.room()) {
        run_.truncate(before);
        return {options_.split_runs && out.size() == 0 ? taken : 0, NormalizerStop::kOutputFull};
      }
    }
    return {taken, NormalizerStop::kDone};
  }

  [[gnu::always_inline]] size_t expand(uint32_t value, std::span<uint32_t> values) const {
    uint16_t jamo[3];
    const std::span<const uint16_t> units =
        splits(value) ? std::span<const uint16_t>(jamo, hangul::decompose(value, jamo))
                      : decomposition_of(table_, value, options_.mode);
    values[0] = value;
    size_t count = 0;
    for (size_t at = 0; at < units.size() && count < values.size(); ++count) {
      values[count] = units[at++];
      if (is_high_surrogate(values[count]) && at < units.size()) {
        values[count] = pack_surrogates(values[count], units[at++]);
      }
    }
    return std::max<size_t>(count, 1);
  }

  AnyForm form_;
  UnicodeDatabase database_;
  locale::ByteTrie properties_ = database_.property_trie();
  locale::DecompositionTable table_;
  DecomposeOptions options_;
  Run run_;
};

template <typename AnyForm>
class Composer {
 public:
  Composer(const AnyForm& form, const UnicodeDatabase& database, size_t most_held)
      : form_(form), database_(database), table_(database.compositions()), most_held_(most_held) {}

  NormalizerStop run(ByteSpan text, TextWriter& out) {
    for (;;) {
      const size_t plain = copyable_prefix(
          form_, prefix(text, out.room()), kFirstMark,
          [this](uint32_t value) { return untouched(value); }, [](uint32_t) { return false; });
      out.append(text.first(plain));
      text = text.subspan(plain);

      const Decoded starter = form_.read(text);
      if (starter.width == 0) return NormalizerStop::kDone;
      text = text.subspan(starter.width);
      const uint32_t composite = absorb(starter.value, text);
      if (!out.put(form_.character(composite)) || !out.append({held_, held_bytes_})) {
        return NormalizerStop::kOutputFull;
      }
    }
  }

 private:
  // True only if the character cannot be the second of a pair.
  [[gnu::always_inline]] bool untouched(uint32_t value) const {
    return !is_packed_pair(value) && !is_mark_property(properties_.guess_unit(value)) &&
           (value < hangul::kFirstVowel || value >= hangul::kNoTrailing + hangul::kTrailingCount);
  }

  // Composes what follows into `starter`, passing it in `text`, and holds the marks that stay.
  uint32_t absorb(uint32_t starter, ByteSpan& text) {
    locale::CompositionTable::Composite current{starter, table_.state_of(starter)};
    size_t held_units = 0;
    uint8_t held_class = 0;
    held_bytes_ = 0;
    for (Decoded next; (next = form_.read(text)).width != 0 && !untouched(next.value);
         text = text.subspan(next.width)) {
      if (held_units == 0 || class_of(database_, next.value) > held_class) {
        auto composite = table_.combine(current.state, next.value);
        if (composite.value == 0) composite.value = hangul::compose(current.value, next.value);
        if (composite.value != 0) {
          current = composite;
          continue;
        }
      }
      held_class = class_of(database_, next.value);
      held_units += units_in(next.value);
      if (held_class == 0 || held_units > most_held_) break;
      held_bytes_ += form_.write(next.value, held_ + held_bytes_);
    }
    return current.value;
  }

  AnyForm form_;
  UnicodeDatabase database_;
  locale::ByteTrie properties_ = database_.property_trie();
  locale::CompositionTable table_;
  size_t most_held_;
  uint8_t held_[Normalizer::kMostHeldUnits * 4];  // no form has more than four bytes a unit
  size_t held_bytes_ = 0;
};

template <typename AnyForm>
NormalizerStop reorder_marks(const AnyForm& form, const UnicodeDatabase& database,
                             MutableByteSpan text, bool pairs_too) {
  Run marks;
  size_t start = 0;
  for (size_t at = 0;;) {
    const Decoded next = form.read(text.subspan(at));
    const bool classed = pairs_too || !is_packed_pair(next.value);
    const uint8_t combining_class = classed ? class_of(database, next.value) : 0;
    at += next.width;
    if (combining_class != 0) {
      if (!marks.add(next.value, combining_class)) return NormalizerStop::kOutOfMemory;
      continue;
    }
    // Marks are sound characters, so they are written back in as many bytes as they came from.
    if (!marks.ordered()) {
      marks.in_order([&](uint32_t value) { start += form.write(value, &text[start]); });
    }
    if (next.width == 0) return NormalizerStop::kDone;
    marks.clear();
    start = at;
  }
}

}  // namespace

std::span<const uint16_t> decomposition_of(const locale::DecompositionTable& table, uint32_t value,
                                           unsigned mode) {
  if (mode == LX_DECOMPOSE_COMPATIBILITY) return table.compatibility(value);
  const std::span<const uint16_t> canonical = table.canonical(value);
  return mode == LX_DECOMPOSE_CANONICAL || !canonical.empty() ? canonical
                                                              : table.compatibility(value);
}

template <typename Work>
auto Normalizer::with_form(Work&& work) const {
  switch (form_) {
    case UnicodeForm::kUtf8: return work(Form<Utf8Codec, Utf8Encoding>(Utf8Encoding(classes_)));
    case UnicodeForm::kCesu8: return work(Form<Cesu8Codec, Utf8Encoding>(Utf8Encoding(classes_)));
    case UnicodeForm::kUtfe: return work(Form<UtfeCodec, TableEncoding>(TableEncoding(classes_)));
    case UnicodeForm::kBigUtf16: return work(Form<BigUtf16Codec, UnitEncoding>({}));
    case UnicodeForm::kMachineUtf16: break;
  }
  return work(Form<LittleUtf16Codec, UnitEncoding>({}, LastHalf::kLone));
}

NormalizerProgress Normalizer::decompose(ByteSpan text, TextWriter& out,
                                         DecomposeOptions options) const {
  return with_form([&](auto form) { return Decomposer(form, database_, options).run(text, out); });
}

NormalizerStop Normalizer::compose(ByteSpan text, TextWriter& out, size_t most_held) const {
  return with_form([&](auto form) { return Composer(form, database_, most_held).run(text, out); });
}

NormalizerStop Normalizer::reorder(MutableByteSpan text, bool pairs_too) const {
  return with_form([&](auto form) { return reorder_marks(form, database_, text, pairs_too); });
}

}  // namespace tessel::text
