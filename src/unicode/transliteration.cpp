// Transliteration: at each character, the longest rule of its group that matches; else a range that
// holds it; else the character itself.
#include <tesselcore/locale_names.h>
#include <tesselcore/transliteration.h>

#include <algorithm>

#include "convert/loop/decoder.h"
#include "locale/format/escape_charset.h"
#include "text/charset.h"
#include "text/outcome.h"
#include "text/reader.h"
#include "text/writer.h"
#include "unicode/character_data.h"

namespace tessel::unicode {
namespace {

using locale::record_at;
using CodePoints = std::span<const ub4>;

constexpr ub4 kDamaged[] = {kReplacementCharacter};

constexpr bool is_half_width_kana(uint32_t value) { return value >= 0xFF65 && value <= 0xFF9F; }

// A view into the rule object, which must outlive it. The tree and the ranges are found by offsets
// from the end of the header, the nodes and their arrays by offsets from the tree.
class Rules {
 public:
  explicit Rules(const void* object)
      : header_(static_cast<const lxtrnheader*>(object)),
        tree_(record_at<lxtrntree>(header_ + 1, header_->tree)),
        nodes_(record_at<lxtrnnode>(tree_, tree_->nodes), tree_->node_count) {}

  // The rules that begin with `value`, shortest first.
  std::span<const lxtrnnode> group_of(uint32_t value) const {
    // The binary search relies on nodes sorted by first key, and on each rule having at least one
    // key.
    const auto first = std::partition_point(
        nodes_.begin(), nodes_.end(), [&](const lxtrnnode& rule) { return keys(rule)[0] < value; });
    if (first == nodes_.end() || keys(*first)[0] != value) return {};
    // `group` holds the index of the group's last rule, so 7 makes the span end after node 7. A
    // value of 0 marks a rule that stands alone.
    return {first, first->group == 0 ? first + 1 : nodes_.begin() + first->group + 1};
  }

  CodePoints keys(const lxtrnnode& rule) const {
    return share(rule, tree_->keys, &lxtrnnode::keys);
  }
  CodePoints targets(const lxtrnnode& rule) const {
    return share(rule, tree_->targets, &lxtrnnode::targets);
  }
  bool has_kind(const lxtrnnode& rule, ub4 kind) const {
    const CodePoints kinds = share(rule, tree_->kinds, &lxtrnnode::kind);
    return !kinds.empty() && kinds[0] == kind;
  }

  const lxtrnrange* range_of(uint32_t value) const {
    const std::span ranges(record_at<lxtrnrange>(header_ + 1, header_->ranges),
                           (header_->ranges_end - header_->ranges) / sizeof(lxtrnrange));
    // The first range that holds the value wins, should two overlap.
    for (const lxtrnrange& range : ranges) {
      if (value >= range.first && value <= range.last) return &range;
    }
    return nullptr;
  }

 private:
  // A rule's share ends where the next rule's begins: indexes 4 and 7 give three elements from 4
  // on. So `rule` must be a reference into the node array, not a copy, and the last rule needs a
  // closing node after it.
  CodePoints share(const lxtrnnode& rule, ub4 array, ub4 lxtrnnode::*index) const {
    const lxtrnnode& next = *(&rule + 1);
    return {record_at<ub4>(tree_, array) + rule.*index, next.*index - rule.*index};
  }

  const lxtrnheader* header_;
  const lxtrntree* tree_;
  std::span<const lxtrnnode> nodes_;
};

// Works through the input one step at a time: delimit a character, find its group, pick a rule,
// write. The charset, state and globals are held by reference and must outlive it; the state
// carries the last remembered target from one piece to the next.
class Transliterator {
 public:
  Transliterator(const void* object, const text::Charset& charset, lxtrnstate& state,
                 bool last_piece, lxglo& glo)
      : rules_(object), charset_(charset), state_(state), last_piece_(last_piece), glo_(glo) {}

  // Returns 0 or the LX_TRN_* reason for stopping early.
  ub2 run(text::AnyReader& reader, text::TextWriter& writer) {
    while (!reader.at_end()) {
      // All reading ahead is done on this copy. `reader` moves only after a successful write, so
      // an early stop leaves the character unread for the next call.
      text::AnyReader after = reader;
      const text::Character character = next_character(after);
      if (character.empty()) return LX_TRN_CUT_CHARACTER;
      // Rules and ranges are looked up by unpacked code point; longest_match instead converts its
      // keys with key_of to match what to_unicode returns.
      const uint32_t value = unpack_code_point(charset_.to_unicode(character));
      const auto group = rules_.group_of(value);
      // If the longest rule has three keys, two more characters must be present. Otherwise a
      // shorter rule could win just because the piece ended there.
      if (!last_piece_ && !group.empty() && !holds(after, rules_.keys(group.back()).size() - 1)) {
        return LX_TRN_NEEDS_MORE_INPUT;
      }
      const lxtrnnode* rule = longest_match(group, after);
      // In double-byte mode a byte by itself is half of a damaged character.
      const bool is_half = reader.shifted() && character.size() == 1;
      // The damaged half is tested first, so no rule or range can apply to it.
      const bool written = is_half           ? write({}, kDamaged, writer)
                           : rule != nullptr ? apply(*rule, character, writer)
                                             : shift_or_copy(value, character, writer);
      if (!written) return LX_TRN_OUTPUT_FULL;
      reader = after;
    }
    return 0;
  }

 private:
  // As the converter delimits it, a surrogate pair whole. Empty at the end and for a cut one.
  text::Character next_character(text::AnyReader& reader) const {
    const ByteSpan rest = reader.rest();
    if (rest.empty()) return {};
    // At the end of a piece that is not the last, half a pair may be completed by the next one and
    // has to wait; in the last piece nothing more can come.
    const auto pairs = last_piece_ ? convert::Pairs::kJoin : convert::Pairs::kAwait;
    const ByteSpan character = rest.first(convert::character_width(
        charset_.object().object(), {.active = reader.shifted()}, rest, pairs));
    if (!character.empty()) reader.advance(character);
    return text::Character(character);
  }

  // Takes the reader by value, so counting ahead does not move the caller's. Zero characters
  // always hold.
  bool holds(text::AnyReader reader, size_t characters) const {
    while (characters > 0 && !next_character(reader).empty()) --characters;
    return characters == 0;
  }

  // Moves `reader`, which stands after the first key, past the others.
  const lxtrnnode* longest_match(std::span<const lxtrnnode> group, text::AnyReader& reader) const {
    // The group is sorted shortest first, so going backwards finds the longest match. Each
    // candidate starts from a fresh copy, and a rule with a single key matches at once, as it has
    // no further keys to compare.
    for (size_t index = group.size(); index-- > 0;) {
      text::AnyReader ahead = reader;
      const CodePoints keys = rules_.keys(group[index]).subspan(1);
      const bool matches = std::all_of(keys.begin(), keys.end(), [&](ub4 key) {
        const text::Character next = next_character(ahead);
        return !next.empty() && charset_.to_unicode(next) == key_of(key);
      });
      if (matches) {
        reader = ahead;
        return &group[index];
      }
    }
    return nullptr;
  }

  bool apply(const lxtrnnode& rule, ByteSpan character, text::TextWriter& writer) {
    const bool unicode = charset_.in_units() || charset_.object().has(locale::kCharsetUtf8Family);
    const lxtrnnode* source = &rule;
    // The two variants of a rule are neighbours, the Unicode-only one first. When the wrong one
    // matched, the targets come from the other, while the kind tested below is still that of the
    // matched rule.
    if (!unicode && rules_.has_kind(rule, LX_TRN_KIND_UNICODE_ONLY)) ++source;
    if (unicode && rules_.has_kind(rule, LX_TRN_KIND_LEGACY_ONLY)) --source;
    if (!rules_.has_kind(rule, LX_TRN_KIND_AFTER_HALF_WIDTH_KANA)) {
      return write({}, rules_.targets(*source), writer);
    }
    const auto carry = load_big<ub4>(state_.carry);
    // Without half-width kana before it, the character passes through as its original bytes, and
    // the carry stays as it was.
    if (!is_half_width_kana(carry)) return writer.put(character);
    // Puts the remembered kana in front of the targets; write() then keeps that kana as the carry,
    // so a run of such characters can go on using it.
    return write({&carry, 1}, rules_.targets(rule), writer);
  }

  bool shift_or_copy(uint32_t value, ByteSpan character, text::TextWriter& writer) {
    const lxtrnrange* range = rules_.range_of(value);
    if (range == nullptr) return writer.put(character);
    // The sum wraps at 32 bits, so an offset can also lead downwards: 0x30A2 plus 0xFFFFFFA0 is
    // 0x3042.
    ub4 target = value + range->offset;
    // A single-byte set may lack the target; the original value is then written instead.
    if (charset_.is_single_byte() && charset_.from_unicode(key_of(target)).empty()) target = value;
    return write({}, {&target, 1}, writer);
  }

  // All or nothing.
  bool write(CodePoints before, CodePoints targets, text::TextWriter& writer) {
    // The copy takes each step, and the real writer adopts it only when everything fitted. A
    // failure leaves the writer's position and shift state, and the carry, unchanged.
    text::TextWriter trial = writer;
    for (const CodePoints part : {before, targets}) {
      for (const ub4 target : part) {
        if (!trial.put(charset_.from_unicode(key_of(target), LX_REPLACE_BY_VALUE, glo_))) {
          return false;
        }
      }
    }
    writer = trial;
    // Empty targets leave the old carry in place; a repeated carry takes precedence over the new
    // target.
    if (!targets.empty()) store_big<ub4>(state_.carry, before.empty() ? targets[0] : before[0]);
    return true;
  }

  Rules rules_;
  const text::Charset& charset_;
  lxtrnstate& state_;
  bool last_piece_;
  lxglo& glo_;
};

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;

ub2 lxTrnNameToID(ub4 type, const char* name, lxglo* glo) {
  if (type != LX_TRN_TYPE_LANGUAGE && type != LX_TRN_TYPE_TERRITORY) {
    return locale::fail<ub2>(*glo, LX_STATUS_INVALID_ARGUMENT);
  }
  return lxhname2id(type, name, glo);
}

size_t lxTransliteration(void* out, size_t size, const ub1** in, sb8* length, const lxhnd* handle,
                         const void* object, lxtrnstate* state, ub4 mode, lxglo* glo) {
  text::clear_status(*glo);
  locale::clear_warning(*glo);
  const lxdcs* set = handle == nullptr ? nullptr : locale::charset_of(*handle, *glo);
  // Sets switched by escapes are refused before the text or the state is touched.
  if (object == nullptr || set == nullptr || locale::is_switched_by_escapes(set)) {
    return locale::fail<size_t>(*glo, LX_STATUS_BAD_CHARSET);
  }
  const text::Charset charset(*handle, *glo);
  const bool last_piece = (mode & LX_TRN_LAST_PIECE) != 0;
  // Resumes in the shift state where the previous piece stopped. A negative length counts as
  // empty.
  text::AnyReader reader(charset.encoding(state->input_shifted != 0),
                         text::input_span(*in, std::max<sb8>(*length, 0)));
  text::TextWriter writer(out, size, charset.shift_bytes(), state->output_shifted != 0);

  ub2 stop = unicode::Transliterator(object, charset, *state, last_piece, *glo).run(reader, writer);
  // When the buffer is exactly full in a shift-sensitive set, lack of room is reported in place of
  // any other reason.
  if (stop != 0 && charset.is_shift_sensitive() && writer.room() == 0) stop = LX_TRN_OUTPUT_FULL;
  // Closing can need room too, so even fully converted input may end as LX_TRN_OUTPUT_FULL.
  if (last_piece && stop != LX_TRN_OUTPUT_FULL && !writer.close()) stop = LX_TRN_OUTPUT_FULL;

  locale::results(*glo).lxlocwarn = stop;
  // Both shift states are saved after closing, so the next call continues from what was really
  // read and written.
  state->input_shifted = reader.shifted();
  state->output_shifted = writer.shifted();
  *in += reader.offset();
  *length -= static_cast<sb8>(reader.offset());
  return writer.size();
}
