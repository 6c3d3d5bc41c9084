// Replacing: one loop that copies, given a way to find the next occurrence.
#include <tesselcore/collation_match.h>
#include <tesselcore/sort_key.h>
#include <tesselcore/text_string.h>

#include "locale/collation_id.h"
#include "locale/format/sort.h"
#include "locale/shortfall.h"
#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/boundary.h"
#include "text/string/copy.h"
#include "text/string/pattern.h"
#include "text/switched_runs.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// Whether a sort ignores the whole of a text. Its key has then no weights, only the zeros between
// its levels.
bool weighs_nothing(ByteSpan text, ub4 flags, const lxhnd& handle, lxcollid collation, lxglo& glo) {
  const lxsortobj* sort = locale::sort_in_slot(collation & LX_COLL_SORT_MASK, glo);
  constexpr uint32_t kIgnoring = locale::kSortKindMultilingual | locale::kSortKindUca;
  if (sort == nullptr || (sort->flags & locale::kSortFunctions) != 0) return false;
  if ((sort->kind & kIgnoring) == 0) return false;
  const ub4 level = (flags & LX_MATCH_IGNORE_CASE) != 0 ? LX_KEY_SECONDARY : LX_KEY_FULL;
  uint8_t key[64];  // the first weight is enough
  const size_t length =
      lxpsStrCol(key, sizeof key, text.data(), text.size(), level, &handle, collation, &glo);
  clear_status(glo);
  return std::all_of(key, key + length, [](uint8_t byte) { return byte == 0; });
}

// Finds by equality under a collation.
class LinguisticPattern {
 public:
  LinguisticPattern(const Charset& charset, ByteSpan search, ub4 flags, const lxhnd& handle,
                    lxcollid collation, lxglo& glo)
      : charset_(charset),
        handle_(handle),
        collation_(collation),
        mode_(mode_of(collation, flags)),
        glo_(glo),
        exact_(charset, search, false, /*ignore_case=*/false, Unpaired::kStandsAlone),
        head_(charset.encoding(), search),
        tail_(head_) {
    if (weighs_nothing(search, flags, handle, collation, glo)) return;
    ub4 first = 0;
    ub4 last = search.size() - 1;
    if ((collation & LX_COLL_SORT_MASK) != 0) {
      lxpLinTrimPunc(search.data(), search.size(), flags, &first, &last, &handle, collation, &glo);
    }
    const ub4 past_last = last + 1;  // wraps to 0 when nothing is kept
    const size_t end = std::min<size_t>(past_last, search.size());
    while (tail_.offset() < std::min<size_t>(first, end) && !tail_.next().empty()) ++head_length_;
    search_ = prefix(tail_.rest(), end - std::min(end, tail_.offset()));
    search_shifted_ = tail_.shifted();
    advance_to(charset, tail_, end);
  }

  // The text was measured once, so a NUL that ends it is its last character. The room sets no
  // bound: with what the collation ignores, a match can be of any length.
  std::optional<Match> find(ByteSpan text, bool shifted, Ending ending, size_t room) const {
    // All that a sort ignores is equal to it, but the caller wants these very characters.
    if (search_.empty()) return exact_.find(text, shifted, ending, room);
    const ByteSpan last = text.last(std::min(text.size(), charset_.nul_width()));
    if (ending == Ending::kNul && charset_.encoding().at_nul(last)) {
      text = text.first(text.size() - last.size());
    }
    lxmcur text_cursor = cursor_on(text, shifted, handle_, glo_);
    lxmcur search_cursor = cursor_on(search_, search_shifted_, handle_, glo_);
    ub4 start = 0;
    ub4 length = 0;
    const bool found = lxpoLinMatch(&text_cursor, text.size(), &search_cursor, search_.size(),
                                    &start, &length, mode_, &handle_, collation_, &glo_) != 0;
    if (!found || length == 0) return std::nullopt;  // an empty match would be found for ever
    const Match match{start, std::min(size_t{start} + length, text.size())};
    return head_length_ == 0 && tail_.at_end() ? match : with_ignored_ends(match, text, shifted);
  }

 private:
  static ub4 mode_of(lxcollid collation, ub4 flags) {
    const ub4 strength = collation & LX_COLL_STRENGTH_MASK;
    if (strength == LX_COLL_ACCENT_INSENSITIVE) return LX_MATCH_PIECE | LX_COMPARE_IGNORE_ACCENTS;
    const bool ignore_case =
        strength == LX_COLL_CASE_INSENSITIVE || (flags & LX_MATCH_IGNORE_CASE) != 0;
    return ignore_case ? LX_MATCH_PIECE | LX_COMPARE_IGNORE_CASE : 0;
  }

  // Where the text has the ends too that the collation ignores, they belong to the match.
  Match with_ignored_ends(Match match, ByteSpan text, bool shifted) const {
    AnyReader reader(charset_.encoding(shifted), text);
    const size_t before = measure(charset_.encoding(shifted), text.first(match.start)).characters;
    if (before < head_length_) return match;
    reader.pass(before - head_length_);
    const size_t start = reader.offset();
    if (!pass_same(reader, head_, head_length_)) return match;
    advance_to(charset_, reader, match.end);
    return pass_same(reader, tail_, SIZE_MAX) ? Match{start, reader.offset()} : match;
  }

  static bool pass_same(AnyReader& text, AnyReader wanted, size_t count) {
    for (ByteSpan next; count > 0 && !(next = wanted.next()).empty(); --count) {
      if (!same_bytes(text.next(), next)) return false;
    }
    return true;
  }

  const Charset& charset_;
  const lxhnd& handle_;
  lxcollid collation_;
  ub4 mode_;
  lxglo& glo_;
  Pattern exact_;
  // The search without the ends that the collation ignores; empty if that is all of it.
  ByteSpan search_;
  bool search_shifted_ = false;
  // Those ends: the first so many characters, and the rest.
  AnyReader head_;
  size_t head_length_ = 0;
  AnyReader tail_;
};

class Replacer {
 public:
  // Unless `keeps_pairs`, a short output of 16-bit text may end between the halves of a pair.
  Replacer(const Charset& charset, MutableByteSpan out, ByteSpan text, Ending ending,
           ByteSpan replacement, bool keeps_pairs)
      : charset_(charset),
        ending_(ending),
        reader_(charset.encoding(), text, ending),
        writer_(out.data(), out.size(), charset.shift_bytes()),
        replacement_(replacement),
        keeps_pairs_(keeps_pairs && charset.in_units()) {
    writer_.keep_room_to_close();
  }

  template <typename Finder>
  void replace_all(const Finder& finder) {
    while (!reader_.at_end() && !reader_.at_terminator() && writer_.room() != 0) {
      const size_t base = reader_.offset();
      const std::optional<Match> match =
          finder.find(reader_.rest(), reader_.shifted(), ending_, writer_.room());
      if (!match) return copy_rest();
      if (const size_t run_end = end_of_cut_run(*match); run_end != 0) {
        if (!copy_by_runs(run_end)) return;
        continue;
      }
      if (!copy_text(match->start) || !put_replacement()) return;
      advance_to(charset_, reader_, base + match->end);
      if (reader_.offset() == base) return;
    }
  }

  void copy_rest() {
    if (charset_.is_shift_sensitive()) {
      copy_characters(reader_, writer_);
      return;
    }
    if (switched_runs_.occur()) {
      copy_by_runs(reader_.rest().size());
      return;
    }
    const ByteSpan fitting =
        before_end(prefix(reader_.rest(), writer_.room()), charset_.nul_width(), ending_);
    const bool may_cut_pair = keeps_pairs_ && writer_.room() < reader_.rest().size();
    copy_block(may_cut_pair ? measure(charset_.encoding(), fitting).bytes
                            : whole_length(charset_, fitting));
  }

  // Adds the terminator of a text that has been handled to its end.
  size_t finish(lxglo& glo) {
    writer_.close();
    copy_terminator(reader_, writer_, charset_.nul_width());
    note_bytes_read(glo, reader_.offset());
    return writer_.size();
  }

 private:
  void copy_block(size_t length) {
    writer_.append(reader_.rest().first(length));
    reader_.advance(length);
  }

  // Where the first run ends that the match begins or ends within, so that it is none; else 0.
  size_t end_of_cut_run(const Match& match) const {
    if (!switched_runs_.occur()) return 0;
    const size_t base = reader_.offset();
    for (AnyReader ahead = reader_; ahead.offset() < base + match.end;) {
      const size_t start = ahead.offset() - base;
      const ByteSpan run = switched_runs_.at(ahead);
      const size_t end = start + run.size();
      const auto is_within = [&](size_t place) { return start < place && place < end; };
      if (is_within(match.start) || is_within(match.end)) return end;
      ahead.advance(std::max<size_t>(run.size(), 1));
    }
    return 0;
  }

  // As copy_text(), for a text that may have switched runs.
  bool copy_by_runs(size_t length) {
    for (const size_t end = reader_.offset() + length; reader_.offset() < end;) {
      const ByteSpan run = switched_runs_.at(reader_);
      const ByteSpan next = run.empty() ? reader_.peek() : run;
      if (next.empty() || !writer_.append(next)) {
        // A run longer than the whole output is cut after all, or the caller could never go on.
        if (writer_.size() == 0) copy_block(std::min(next.size(), writer_.room()));
        return false;
      }
      reader_.advance(next);
    }
    return true;
  }

  // Copies as much of the next `length` bytes as fits, and returns whether that was all.
  bool copy_text(size_t length) {
    if (switched_runs_.occur()) return copy_by_runs(length);
    if (!charset_.is_shift_sensitive()) {
      const bool fits = length <= writer_.room();
      fits ? copy_block(length) : copy_rest();
      return fits;
    }
    for (const size_t end = reader_.offset() + length; reader_.offset() < end; reader_.next()) {
      if (reader_.peek().empty() || !writer_.put(reader_.peek())) return false;
    }
    return true;
  }

  // Whole or not at all.
  bool put_replacement() {
    if (!charset_.is_shift_sensitive()) return writer_.append(replacement_);
    const auto copy_to = [&](TextWriter& writer) {
      AnyReader replacement(charset_.encoding(), replacement_);
      copy_characters(replacement, writer);
      return replacement.peek().empty();
    };
    TextWriter rehearsal = writer_.rehearsal();
    return copy_to(rehearsal) && copy_to(writer_);
  }

  const Charset& charset_;
  Ending ending_;
  AnyReader reader_;
  TextWriter writer_;
  ByteSpan replacement_;
  bool keeps_pairs_;
  SwitchedRuns switched_runs_{charset_};
};

ByteSpan whole_units(const Charset& charset, ByteSpan text) {
  return text.first(text.size() & -charset.nul_width());
}

// Whole units, and no further than the NUL where that ends the text.
ByteSpan text_proper(const Charset& charset, ByteSpan text, Ending ending) {
  return whole_units(charset, before_end(text, charset.nul_width(), ending));
}

}  // namespace

size_t lxpsRepStr(void* out, size_t size, const void* text, size_t length, const void* search,
                  size_t search_length, const void* replacement, size_t replacement_length,
                  ub4 flags, const lxhnd* handle, ub4 collation, lxglo* glo) {
  give_up(*glo, LX_STATUS_OK);
  if (size == 0 || length == 0) return 0;
  const Charset charset(*handle, *glo);
  const ByteSpan sought = input_span(search, search_length);
  const ByteSpan wanted = text_proper(charset, sought, nul_if_flagged(flags, sought));
  if (wanted.empty()) {
    const ub4 mode = flags & (LX_TEXT_NUL_ENDED | LX_TEXT_RAW);
    return lxsCpStr(out, std::min(size, length), text, length, mode, handle, glo);
  }

  const bool linguistic = (flags & LX_MATCH_LINGUISTIC) != 0 && collation != 0;
  ByteSpan input = whole_units(charset, input_span(text, length));
  const Ending ending = nul_if_flagged(flags, input);
  if (linguistic && ending == Ending::kNul) input = through_nul(input, charset.nul_width());
  const ByteSpan given = input_span(replacement, replacement_length);
  const Ending replacement_ending =
      charset.is_shift_sensitive() && !linguistic ? nul_unless_raw(flags, given) : ending_of(given);
  Replacer replacer(charset, output_span(out, size), input, ending,
                    text_proper(charset, given, replacement_ending), /*keeps_pairs=*/linguistic);

  const Extent whole = measure(charset.encoding(), wanted);
  const bool is_cut = whole.characters == 0 || whole.bytes != wanted.size();
  if (is_cut && (linguistic || !charset.in_units())) {
    replacer.copy_rest();  // a cut character occurs nowhere
  } else if (linguistic) {
    const locale::ShortfallWatch watch(*glo);
    replacer.replace_all(LinguisticPattern(charset, wanted, flags, *handle, collation, *glo));
    watch.report();
  } else {
    const bool ignore_case = (flags & LX_MATCH_IGNORE_CASE) != 0;
    replacer.replace_all(Pattern(charset, wanted, false, ignore_case, Unpaired::kStandsAlone));
  }
  return replacer.finish(*glo);
}

size_t lxsRepStr(void* out, size_t size, const void* text, size_t length, const void* search,
                 size_t search_length, const void* replacement, size_t replacement_length,
                 ub4 flags, const lxhnd* handle, lxglo* glo) {
  return lxpsRepStr(out, size, text, length, search, search_length, replacement, replacement_length,
                    flags, handle, locale::own_collation(*handle), glo);
}

size_t lxsRepStr2(void* out, size_t size, const void* text, size_t length, const void* search,
                  size_t search_length, const void* replacement, size_t replacement_length,
                  ub4 flags, const lxhnd* handle, ub4 collation_id, lxglo* glo) {
  const lxcollid collation =
      search_length == 0 ? 0 : locale::resolve_collation(*handle, collation_id, *glo);
  if (collation == LX_COLL_UNUSABLE) return 0;
  return lxpsRepStr(out, size, text, length, search, search_length, replacement, replacement_length,
                    flags, handle, collation, glo);
}
