#include "sql/equality.h"

#include <tesselcore/sql_like.h>

#include "locale/shortfall.h"
#include "sql/element_match.h"
#include "text/cursor.h"

namespace tessel::sql {
namespace {

// Whether the two, as they were given, are matched by their collation elements.
bool are_long(size_t text_length, size_t run_length) {
  constexpr size_t kLongestShortText = 4000;
  constexpr size_t kLongestShortRun = 2000;
  return text_length > kLongestShortText || run_length > kLongestShortRun;
}

}  // namespace

std::optional<Match> SameBytes::find(Stretch text, Stretch run) const {
  for (size_t from = 0; from < text.size();) {
    const uint8_t* found = find_bytes(text.bytes.subspan(from), run.bytes);
    if (found == nullptr) break;
    const size_t place = found - text.bytes.data();
    from = units_.boundary_from(text.bytes, from, place);
    if (from != place) continue;
    if (ends_well(text.bytes.subspan(place), run.size())) return Match{place, place + run.size()};
    from += units_.announced_width(text.bytes.subspan(place));
  }
  return std::nullopt;
}

std::optional<size_t> SameBytes::match_end(Stretch text, Stretch run) const {
  if (run.size() > text.size() || !same_bytes(text.bytes.last(run.size()), run.bytes)) {
    return std::nullopt;
  }
  const size_t start = text.size() - run.size();
  if (units_.boundary_from(text.bytes, 0, start) != start) return std::nullopt;
  return run.size();
}

std::optional<size_t> SameUnits::match_start(Stretch text, Stretch run) const {
  Stretch rest = text;
  while (!run.empty()) {
    const ByteSpan wanted = units_.take(run);
    const ByteSpan found = units_.take(rest);
    if (wanted.empty() || found.empty() || !equal({found}, {wanted})) return std::nullopt;
  }
  return text.distance_to(rest);
}

bool SameUnits::equal(Stretch a, Stretch b) const {
  if (same_unit(a.bytes, b.bytes)) return true;
  if (units_.unit() != Unit::kComplete) return false;
  const auto stands_alone = [&](Stretch unit) {
    return charset_.encoding().width(unit.bytes) == unit.size();
  };
  return !(stands_alone(a) && stands_alone(b)) && compose_alike(charset_, a.bytes, b.bytes, glo_);
}

lxmcur Collator::cursor_on(Stretch text) const {
  return text::cursor_on(text.bytes, text.shifted, handle_, glo_);
}

template <auto kOnTexts, auto kOnCursors>
std::optional<Match> Collator::match_with(Stretch text, Stretch run, ub4 flags) const {
  if (text.empty() || run.empty()) return std::nullopt;
  ub4 offset = 0;
  ub4 length = 0;
  boolean found = 0;
  if (by_cursors_) {
    lxmcur text_cursor = cursor_on(text);
    lxmcur run_cursor = cursor_on(run);
    found = kOnCursors(&text_cursor, text.size(), &run_cursor, run.size(), &offset, &length, flags,
                       &handle_, collation_, &glo_);
  } else {
    found = kOnTexts(text.bytes.data(), text.size(), run.bytes.data(), run.size(), &offset, &length,
                     flags, &handle_, collation_, &glo_);
  }
  if (found == 0) return std::nullopt;
  const size_t end = std::min(size_t{offset} + length, text.size());
  return Match{std::min<size_t>(offset, end), end};
}

std::optional<Match> Collator::search(Stretch text, Stretch run, ub4 flags) const {
  return match_with<lxpLinMatch, lxpoLinMatch>(text, run, flags);
}

std::optional<Match> Collator::at_edge(Stretch text, Stretch run, ub4 direction) const {
  return match_with<lxpLinDirMatch, lxpoLinDirMatch>(text, run, direction);
}

bool Collator::equal(Stretch a, Stretch b) const {
  if (!by_cursors_) {
    return lxpsCmpStr(a.bytes.data(), a.size(), b.bytes.data(), b.size(), LX_TEXT_RAW, &handle_,
                      collation_, &glo_) == 0;
  }
  lxmcur first = cursor_on(a);
  lxmcur second = cursor_on(b);
  return lxpoCmpStr(&first, a.size(), &second, b.size(), LX_TEXT_RAW, collation_, &glo_) == 0;
}

std::optional<size_t> Collator::match_start_by_elements(const Units& units, Stretch text,
                                                        Stretch run) const {
  return match_elements({handle_, collation_, glo_}, units, text.bytes, run.bytes);
}

ComposingCollator::State ComposingCollator::composed() const {
  if (state_ != State::kNotComposed) return state_;
  if (!composed_text_.compose(charset_, units_, text_, glo_) ||
      !composed_pattern_.compose(charset_, units_, pattern_, glo_)) {
    return state_ = State::kOutOfMemory;
  }
  const bool changed = composed_text_.changed() || composed_pattern_.changed();
  return state_ = changed ? State::kChanged : State::kUnchanged;
}

std::optional<size_t> ComposingCollator::match_start(Stretch text, Stretch run) const {
  if (const std::optional<size_t> length = collator_.match_start(text, run)) return length;
  const bool may_differ = composed() == State::kChanged || are_long(text.size(), run.size());
  return may_differ ? match_composed(text, run) : std::nullopt;
}

std::optional<size_t> ComposingCollator::match_composed(Stretch text, Stretch run) const {
  if (composed() == State::kOutOfMemory) return std::nullopt;
  const Stretch composed_text{composed_text_.of(text.bytes)};
  const Stretch composed_run{composed_pattern_.of(run.bytes)};
  const std::optional<size_t> length =
      are_long(text.size(), run.size())
          ? collator_.match_start_by_elements(units_, composed_text, composed_run)
          : collator_.match_start(composed_text, composed_run);
  if (!length) return std::nullopt;
  return composed_text_.source_length(text.bytes, *length);
}

bool ComposingCollator::equal(Stretch a, Stretch b) const {
  if (collator_.equal(a, b)) return true;
  return composed() == State::kChanged &&
         collator_.equal({composed_text_.of(a.bytes)}, {composed_pattern_.of(b.bytes)});
}

}  // namespace tessel::sql

using namespace tessel;
using namespace tessel::sql;

ub8 lxkCompMatchLin(const void* piece, ub4 piece_length, const void* text, ub4 length,
                    ub4* match_offset, ub4* match_length, const lxhnd* handle, lxcollid collation,
                    lxglo* glo) {
  const locale::ShortfallWatch watch(*glo);
  const Charset charset(*handle, *glo);
  const Units units(charset, unit_of_flags(charset, LX_UNIT_COMPLETE), *glo);
  const Stretch whole_text = units.open(byte_span(text, length));
  const Stretch whole_piece = units.open(byte_span(piece, piece_length));
  const Collator collator(units, *handle, collation, *glo);
  const bool is_long = are_long(length, piece_length);
  std::optional<size_t> matched;
  if (charset.is_unicode()) {  // the other sets have nothing to compose
    matched = ComposingCollator(charset, units, collator, whole_text.bytes, whole_piece.bytes, *glo)
                  .match_composed(whole_text, whole_piece);
  } else if (is_long && !units.has_shifts()) {
    matched = collator.match_start_by_elements(units, whole_text, whole_piece);
  } else {
    matched = collator.match_start(whole_text, whole_piece);
  }
  if (watch.report() || !matched) return 0;
  if (!is_long) *match_offset = 0;
  *match_length = static_cast<ub4>(length - whole_text.size() + *matched);
  return 1;
}
