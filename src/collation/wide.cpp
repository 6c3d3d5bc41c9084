// The forms for UTF-16 and for wide characters: their own flags and binary orders, over the same
// engines.
#include <tesselcore/collation_wide.h>
#include <tesselcore/wide_character.h>

#include "base/byte_writer.h"
#include "base/integers.h"
#include "collation/monolingual/monolingual.h"
#include "collation/multilingual/multilingual.h"
#include "collation/uca/uca.h"
#include "locale/collation_id.h"
#include "text/outcome.h"

namespace tessel::collation {
namespace {

using Units = std::span<const lxuchar>;
using WideText = std::span<const lxwchar>;

constexpr sb8 kKeyDoesNotFit = -1;

template <typename Character>
std::span<const Character> text_of(const Character* text, size_t length, ub4 flags) {
  return (flags & LX_TEXT_NUL_ENDED) != 0 ? before_zero(text, length) : std::span(text, length);
}

// These two take LX_COMPARE_* flags.
uca::Rules uca_rules(const Collator& collator, ub4 folding) {
  uca::Rules rules(collator, folding);
  if ((folding & LX_COMPARE_IGNORE_ACCENTS) != 0) rules.set_strength(LX_COLL_ACCENT_INSENSITIVE);
  return rules;
}

sb4 compare_by_weights(const Collator& collator, const Source& text1, const Source& text2,
                       ub4 folding) {
  // An empty text is settled by the sizes alone, so it differs even from a text whose characters
  // have no weight.
  if (text1.size() == 0 || text2.size() == 0) return order_of(text1.size(), text2.size());
  if (collator.kind() == SortKind::kUca)
    return uca::compare(uca_rules(collator, folding), text1, text2).order;
  if (collator.kind() == SortKind::kMultilingual) {
    multilingual::Rules rules(collator, folding);
    rules.punctuation_always_counts = true;
    return multilingual::compare(rules, text1, text2).order;
  }
  // What is left goes to the monolingual engine, so callers have to settle binary and coded sorts
  // before they come here.
  const monolingual::Weights weights(collator.sort);
  return monolingual::compare(weights, Folder(collator, Folder::kind_for(folding)), text1, text2)
      .order;
}

// The one LX_COMPARE_* flag that the UTF-16 flags and the context's options come to.
ub4 folding_of(ub4 flags, ub4 options) {
  // Ignoring accents is tested first and returned alone: a request for both foldings comes out as
  // LX_COMPARE_IGNORE_ACCENTS, which case_operation() turns into LXU_CASE_FOLD.
  if ((flags & LXU_COLLATE_IGNORE_ACCENTS) != 0 || (options & LX_OPTION_ACCENT_INSENSITIVE) != 0) {
    return LX_COMPARE_IGNORE_ACCENTS;
  }
  const bool ignores_case =
      (flags & LXU_COLLATE_IGNORE_CASE) != 0 || (options & LX_OPTION_CASE_INSENSITIVE) != 0;
  return ignores_case ? LX_COMPARE_IGNORE_CASE : 0;
}

constexpr ub4 case_operation(ub4 folding) {
  return folding == LX_COMPARE_IGNORE_ACCENTS ? LXU_CASE_FOLD : LXU_CASE_LOWER;
}

// The units of the character that `source` stands on, as a binary key has them.
size_t binary_units(const lxuctx& context, const Source& source, Decoded character, ub4 folding,
                    lxuchar* out) {
  const size_t count = store_units(character.value, out);
  // Without folding, the units just stored are the result. Otherwise lxuCnvCase() writes over
  // them, and `count` only tells how many units of the source to convert. A zero character is
  // never converted.
  if (folding == 0 || character.value == 0) return count;
  const auto* units = reinterpret_cast<const lxuchar*>(source.rest().data());
  return lxuCnvCase(&context, out, units, count, case_operation(folding));
}

class FoldedUnits {
 public:
  static constexpr int kEnd = -1;

  FoldedUnits(const lxuctx& context, const Source& source, ub4 folding)
      : context_(context), source_(source), folding_(folding) {}

  int next() {
    // Loops rather than tests once, because a character that converts to no units leaves both
    // counts at 0 and the next one has to be read.
    while (place_ == count_) {
      const Decoded character = source_.peek();
      if (character.width == 0) return kEnd;
      place_ = 0;
      count_ = binary_units(context_, source_, character, folding_, units_);
      source_.advance(character);
    }
    return units_[place_++];
  }

 private:
  const lxuctx& context_;
  Source source_;
  ub4 folding_;
  lxuchar units_[Folder::kRoom];
  size_t place_ = 0;
  size_t count_ = 0;
};

sb4 compare_units(const lxuctx& context, const Source& text1, const Source& text2, ub4 folding) {
  // Each character is converted by itself, so equal characters give equal units and the common
  // start can be passed without folding.
  const size_t start = common_characters(text1, text2);
  FoldedUnits first(context, text1.at(start), folding);
  FoldedUnits second(context, text2.at(start), folding);
  while (true) {
    const int a = first.next();
    const int b = second.next();
    if (a == FoldedUnits::kEnd || b == FoldedUnits::kEnd) return order_of(a, b);
    // The order is that of UTF-16 units, not of code points: U+1F600 begins with 0xD83D and so
    // comes before U+FF21. The result is the difference, such as 0x41 - 0x61 = -32, not just its
    // sign.
    if (a != b) return a - b;
  }
}

sb4 compare_wide_values(const Collator& collator, WideText text1, WideText text2,
                        bool ignore_case) {
  const auto folded = [&](lxwchar character) -> lxwchar {
    if (!ignore_case) return character;
    if (collator.charset.is_single_byte())
      return collator.charset.tables().lower_of_byte(character & 0xFF);
    return lxwc2lx(character, &collator.handle, &collator.glo);
  };
  // A wide character is made of its bytes as they come, the low one of a little-endian unit first.
  const bool is_little = collator.charset.kind() == text::EncodingKind::kLittleUtf16;
  // Swaps the bytes within each half and leaves the halves in place: 0x4100 becomes 0x0041, and
  // 0x3DD800DE becomes 0xD83DDE00. Folding comes first because it takes the character in its
  // unswapped form.
  const auto value_of = [&](lxwchar character) -> lxwchar {
    const lxwchar value = folded(character);
    if (!is_little) return value;
    return lxwchar{byte_swapped<uint16_t>(value >> 16)} << 16 | byte_swapped<uint16_t>(value);
  };
  for (size_t at = 0; at < std::min(text1.size(), text2.size()); ++at) {
    const lxwchar a = value_of(text1[at]);
    const lxwchar b = value_of(text2[at]);
    if (a != b) return a > b ? 1 : -1;
  }
  return order_of(text1.size(), text2.size());
}

sb8 binary_key(const lxuctx& context, MutableByteSpan out, Units text, ub4 folding) {
  ByteWriter writer(out);
  Source source(text);
  for (Decoded character; (character = source.peek()).width != 0; source.advance(character)) {
    lxuchar units[Folder::kRoom];
    const size_t count = binary_units(context, source, character, folding, units);
    // Puts the high byte first, so that comparing keys byte by byte gives the order of the units:
    // 0x00FF is written as 00 FF and stays below 0x0100, written as 01 00.
    for (size_t at = 0; at < count; ++at) units[at] = byte_swapped(units[at]);
    // Leaves the loop before the source advances, so that the offset noted below covers only
    // characters whose units went into the key.
    if (!writer.append(byte_span(units, 2 * count))) break;
  }
  text::note_bytes_read(*context.glo, source.offset() / 2);
  if (writer.overflowed()) locale::set_status(*context.glo, LX_STATUS_OUTPUT_TOO_SMALL);
  writer.fill(0, 2);
  return static_cast<sb8>(writer.size());
}

WrittenKey multilingual_key(const Collator& collator, MutableByteSpan out, Units text,
                            ub4 folding) {
  using multilingual::Levels;
  const Source source(text);
  const Levels levels = multilingual::levels_of(0, folding);
  if (text::is_unbounded(out.size()))
    return multilingual::write_unbounded_key(out.data(), levels, collator, source);
  const size_t bytes_per_unit = levels == Levels::kAll ? 4 : static_cast<size_t>(levels) + 1;
  // At all levels a text of 10 units needs more than 4 * 11 = 44 bytes. There the test also keeps
  // the subtraction of the text's size, for the second try, from wrapping.
  if (out.size() <= bytes_per_unit * (text.size() + 1)) return {};
  WrittenKey key = multilingual::write_key(out, multilingual::usual_sections(out.size(), levels),
                                           levels, collator, source);
  if (key.complete) return key;
  // A text of many accents needs the room that its letters leave.
  const multilingual::Sections sections = {
      levels == Levels::kPrimary ? out.size() - 3 : 4 + 2 * text.size(),
      levels == Levels::kAll ? out.size() - 1 - text.size() : out.size() - 1};
  // Starts over from the beginning of `out`. At all levels, with 10 units and 100 bytes, the
  // sections are now 4 + 20 = 24 and 100 - 1 - 10 = 89. If this fails too, the length is given as
  // 0.
  key = multilingual::write_key(out, sections, levels, collator, source);
  return key.complete ? key : WrittenKey{0, key.covered, false};
}

// Chooses by the same kinds as compare_by_weights() and shares uca_rules() with it. A change of
// engine in one has to be made in the other, or keys and comparisons part ways.
WrittenKey key_by_weights(const Collator& collator, MutableByteSpan out, Units text, ub4 folding) {
  if (collator.kind() == SortKind::kMultilingual)
    return multilingual_key(collator, out, text, folding);
  if (collator.kind() == SortKind::kUca)
    return uca::write_key(out, uca_rules(collator, folding), Source(text));
  const monolingual::Weights weights(collator.sort);
  const Folder folder(collator, Folder::kind_for(folding));
  return monolingual::write_key(out, {weights, folder, Source(text)});
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

sb4 lxuCmpStr(const lxuctx* context, const lxuchar* text1, ub4 length1, const lxuchar* text2,
              ub4 length2, ub4 flags) {
  text::clear_status(*context->glo);
  // One terminated text sets the flag for both, so a text with a length of its own also ends at
  // its first zero.
  if (length1 == LXU_TERMINATED || length2 == LXU_TERMINATED) flags |= LX_TEXT_NUL_ENDED;
  if ((flags & LXU_IGNORE_CASE) != 0) flags |= LXU_COLLATE_IGNORE_CASE;
  const bool binary = (flags & LX_COMPARE_BINARY) != 0;
  // Under LX_COMPARE_BINARY the context's options have no say; only the flags of the call can ask
  // for folding.
  const ub4 folding = folding_of(flags, binary ? 0 : context->options);
  const Units units1 = text_of(text1, length1, flags);
  const Units units2 = text_of(text2, length2, flags);
  const Collator collator(*context, locale::own_collation(*context), *context->glo);
  if (binary || collator.kind() == SortKind::kBinary || collator.kind() == SortKind::kCoded) {
    return compare_units(*context, Source(units1), Source(units2), folding);
  }
  return compare_by_weights(collator, Source(units1), Source(units2), folding);
}

sb8 lxuStrCol(const lxuctx* context, void* out, size_t size, const lxuchar* text, size_t length,
              ub4 flags) {
  lxglo& glo = *context->glo;
  const Collator collator(*context, locale::own_collation(*context), glo);
  text::note_bytes_read(glo, length);
  if (collator.kind() == SortKind::kCoded) return 0;
  text::clear_status(glo);
  const MutableByteSpan room = text::output_span(out, size);
  const ub4 folding = folding_of(flags, context->options);
  // What a room of fewer than 2 bytes reports: all of it written, with zeros, none of the text
  // covered, and no complete key.
  WrittenKey key{size, 0, false};
  if (size < 2) {
    std::ranges::fill(room, 0);
  } else if ((flags & LX_COMPARE_BINARY) != 0 || collator.kind() == SortKind::kBinary) {
    // Returns directly, since binary_key() notes what it has read and tells of a lack of room by
    // the status, not by kKeyDoesNotFit.
    return binary_key(*context, room, {text, length}, folding);
  } else {
    key = key_by_weights(collator, room, text_of(text, length, flags), folding);
  }
  text::note_bytes_read(glo, key.covered);
  if (key.complete) return static_cast<sb8>(key.length);
  text::note_bytes_written(glo, key.length);
  return kKeyDoesNotFit;
}

sb4 lxwCmpStr2(const lxwchar* text1, size_t length1, const lxwchar* text2, size_t length2,
               ub4 flags, const lxhnd* handle, lxcollid id, lxglo* glo) {
  text::clear_status(*glo);
  // Comes before the collation is resolved, so an empty text has an order even under a collation
  // that is unusable.
  if (length1 == 0 || length2 == 0) return order_of(length1, length2);
  lxcollid collation = locale::resolve_collation(*handle, id, *glo);
  if (collation == LX_COLL_UNUSABLE) return LX_COMPARE_UNUSABLE;
  // Takes the strength out of the collation before the collator is built and before
  // flags_of_strength() is asked again for the folding.
  if ((flags & LX_COMPARE_BINARY) != 0 && flags_of_strength(collation) != 0)
    collation &= ~LX_COLL_STRENGTH_MASK;

  const Collator collator(*handle, collation, *glo);
  // The sort has a say only with LX_COMPARE_LINGUISTIC; without it the values of the characters
  // are compared.
  const SortKind kind = (flags & LX_COMPARE_LINGUISTIC) != 0 ? collator.kind() : SortKind::kBinary;
  ub4 folding = flags & LX_COMPARE_IGNORE_CASE;
  if (kind == SortKind::kMultilingual || kind == SortKind::kUca) {
    folding = (flags & kFoldingFlags) | flags_of_strength(collation);
  } else if (kind != SortKind::kMonolingual || !collator.has_monolingual_weights()) {
    // Reached by the binary and coded kinds, and by a monolingual sort that has no weights to
    // compare by.
    return compare_wide_values(collator, {text1, length1}, {text2, length2}, folding != 0);
  }
  return compare_by_weights(collator, {collator.charset, text_of(text1, length1, flags)},
                            {collator.charset, text_of(text2, length2, flags)}, folding);
}

sb4 lxwCmpStr(const lxwchar* text1, size_t length1, const lxwchar* text2, size_t length2, ub4 flags,
              const lxhnd* handle, lxglo* glo) {
  return lxwCmpStr2(text1, length1, text2, length2, flags, handle, LX_COLL_USING_NLS_COMP, glo);
}
