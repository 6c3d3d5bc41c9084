// For a value of a column, the Matcher takes longer to get ready than to search. Where only yes or
// no is wanted, the order of the paths does not matter, and all can be followed at once: each state
// has the set of places at which some path reaches it, and each arc maps one such set to another.
// A state is looked at again only when its set has grown, so at most once for each place.
//
// The Matcher's guards refuse only paths that go round without consuming, and such a path reaches
// nothing that it would not reach without the round. What a set cannot tell is left to the Matcher:
// back-references, intervals over more than one arc, line feeds, the rarer foldings of case, and
// every order but the binary one.
#include "regex/match/sweep.h"

#include <tesselcore/text_case.h>

#include "regex/match/matcher.h"
#include "regex/match/short_text.h"

namespace tessel::regex {
namespace {

using States = uint64_t;  // a bit for each

constexpr size_t kMostStates = 8 * sizeof(States);
constexpr size_t kMostLists = 8;

// Whether ignoring case adds to this range no more than the same letters in the other case.
bool folds_plainly(uint8_t low, uint8_t high) {
  const auto both = [&](auto test) { return test(low) && test(high); };
  return (low == high && low < 0x80) || both(ascii::is_lower) || both(ascii::is_upper) ||
         both(ascii::is_digit);
}

template <typename Places>
class Sweep {
 public:
  Sweep(const lxregex& regex, const Charset& charset, ByteSpan text, const lxhnd& handle,
        lxglo& glo)
      : regex_(regex),
        charset_(charset),
        handle_(handle),
        glo_(glo),
        text_(charset, text),
        ignores_case_((regex.flags & LXREG_IGNORE_CASE) != 0) {}

  std::optional<bool> matches() {
    if (text_.equal(line_feed_of(charset_)) != 0 || !text_.is_well_shaped()) return std::nullopt;
    if (ignores_case_ && text_.has_multibyte() && !fold_text()) return std::nullopt;
    // There are tables for those of a single-byte set, which the Matcher looks up sooner.
    const bool folds_bytes = ignores_case_ && charset_.is_single_byte();
    if (folds_bytes && text_.between(0x80, UINT8_MAX) != 0) return std::nullopt;

    Places reached[kMostStates];
    reached[0] = regex_.flags & (LXREG_ANCHORED | LXREG_LEADING_LOOP) ? 1 : text_.boundaries();
    States entered = 1;  // the others' sets are empty, and not stored
    for (States grown = 1; grown != 0;) {
      const size_t state = std::countr_zero(grown);
      const Arc* arc = first_arc(regex_, state);
      // A greedy loop comes before the ways out of it, which then need be followed only once.
      if (arc->takes_one_unit() && arc->target == state) {
        reached[state] = text_.after_any_number(reached[state], members_of(*arc));
        arc = arc->alternative();
      }
      grown &= grown - 1;
      for (; arc != nullptr && !gave_up_; arc = arc->alternative()) {
        if (arc->opcode == LXREG_OP_ACCEPT) return true;
        const auto [target, places] = follow(*arc, state, reached[state]);
        const States bit = States{1} << target;
        const Places before = entered & bit ? reached[target] : 0;
        if ((places & ~before) == 0) continue;
        reached[target] = before | places;
        entered |= bit;
        grown |= bit;
      }
      if (gave_up_) return std::nullopt;
    }
    return false;
  }

 private:
  struct Arrival {
    size_t state;
    Places places;
  };

  struct List {
    const Arc* arc;
    Places members;
  };

  Places give_up() {
    gave_up_ = true;
    return 0;
  }

  const Folder& folder() {
    if (!folder_) folder_.emplace(LX_CASE_FOLD, charset_, handle_, /*collation=*/0, glo_);
    if (!folder_->lowers_ascii()) give_up();  // it lacks its table; the matcher can report that
    return *folder_;
  }

  // Folds all but ASCII. False unless every character keeps its length, and so its place.
  bool fold_text() {
    bool in_place = true;
    copy_bytes(folded_bytes_, text_.bytes());
    text_.for_each_multibyte([&](size_t at, ByteSpan character) {
      Folder::Buffer buffer;
      const ByteSpan letters = folder().fold(character, buffer);
      in_place &= letters.size() == character.size();
      if (in_place && letters.data() == buffer) copy_bytes(folded_bytes_ + at, letters);
    });
    folded_text_.emplace(charset_, ByteSpan(folded_bytes_, text_.bytes().size()));
    return in_place;
  }

  Arrival follow(const Arc& arc, size_t state, Places from) {
    const size_t target = arc.target;
    switch (arc.opcode) {
      case LXREG_OP_LITERAL: return {target, after_literal(arc.argument(), from)};
      case LXREG_OP_ANY:
      case LXREG_OP_LIST:
        if (target == state) return {target, text_.after_any_number(from, members_of(arc))};
        return {target, text_.after_one(from, members_of(arc))};
      case LXREG_OP_START_ANCHOR: return {target, from & 1};
      case LXREG_OP_END_ANCHOR: return {target, from & text_.end()};
      case LXREG_OP_INTERVAL:
        return arc.is_counter_check() ? Arrival{target, 0} : enter_interval(target, from);
      case LXREG_OP_GROUP:
        if (arc.flags == LXREG_GROUP_OPENS || arc.flags == LXREG_GROUP_CLOSES)
          return {target, from};
        break;
      default: break;
    }
    return {target, give_up()};
  }

  // All the passes are made on the way to the state after the body, so that only the ways out of
  // that remain to be followed.
  Arrival enter_interval(size_t state, Places from) {
    const Arc& check = *first_arc(regex_, state);
    const Arc* body = check.is_counter_check() ? sole_body(regex_, check) : nullptr;
    if (body == nullptr || !(body->takes_one_unit() || body->opcode == LXREG_OP_LITERAL)) {
      return {state, give_up()};
    }
    return {body->target, after_passes(check, *body, from)};
  }

  Places after_passes(const Arc& check, const Arc& body, Places from) {
    const Places members = body.takes_one_unit() ? members_of(body) : 0;
    const auto pass = [&](Places places) {
      return body.takes_one_unit() ? text_.after_one(places, members)
                                   : after_literal(body.argument(), places);
    };
    const auto& interval = record_in<IntervalArgument>(check.argument().data());
    size_t upper = check.flags & LXREG_INTERVAL_AT_LEAST ? SIZE_MAX : size_t{interval.lower};
    if (check.flags & LXREG_INTERVAL_BETWEEN) upper = interval.upper;
    size_t passes = 0;
    for (; passes < interval.lower && from != 0; ++passes) from = pass(from);
    Places exits = from;
    for (; passes < upper && from != 0; ++passes) {
      from = pass(from) & ~exits;
      exits |= from;
    }
    return exits;
  }

  Places after_literal(ByteSpan literal, Places from) {
    if (literal.empty()) return give_up();
    if (ignores_case_) return after_folded_literal(literal, from);
    for (size_t at = 0; at < literal.size() && from != 0; ++at) {
      from = (from & text_.equal(literal[at])) << 1;
    }
    return (from & ~text_.boundaries()) == 0 ? from : give_up();
  }

  Places after_folded_literal(ByteSpan literal, Places from) {
    FoldedText folded;
    if (std::ranges::any_of(literal, [](uint8_t byte) { return byte >= 0x80; })) {
      if (!folder().append_folded(literal, folded) || folded.empty()) return give_up();
      literal = folded;
    }
    const ShortText<Places>& text = folded_text_ ? *folded_text_ : text_;
    for (size_t at = 0; at < literal.size() && from != 0; ++at) {
      from = (from & text.between_in_either_case(literal[at], literal[at])) << 1;
    }
    return from & text_.boundaries();
  }

  Places members_of(const Arc& arc) {
    if (arc.opcode == LXREG_OP_ANY) return text_.characters();
    const Places listed = listed_in(arc);
    return arc.flags == LXREG_LIST_NEGATED ? text_.characters() & ~listed : listed;
  }

  // A list is looked at once, however many arcs have it and however often they are followed.
  Places listed_in(const Arc& arc) {
    for (const List& list : std::span(lists_, list_count_)) {
      if (list.arc == &arc || same_bytes(list.arc->argument(), arc.argument())) return list.members;
    }
    if (list_count_ == kMostLists) return give_up();
    Places members = 0;
    for (const ListEntry& entry : ListEntries(arc.argument())) members |= listed_in(entry);
    lists_[list_count_++] = {&arc, members};
    return members;
  }

  Places listed_in(const ListEntry& entry) {
    if (entry.is_class()) return text_.in_class(ClassMasks::of(entry.kind));
    if (!entry.is_simple_range(charset_.encoding())) return give_up();
    const ByteSpan low = entry.first();
    const ByteSpan high = entry.last();
    if (!ignores_case_) return text_.in_range(low, high);
    // Characters beyond ASCII may have their other case within a range of it.
    const bool plain =
        folds_plainly(low[0], high[0]) && !(entry.is_range() && text_.has_multibyte());
    return plain ? text_.between_in_either_case(low[0], high[0]) : give_up();
  }

  const lxregex& regex_;
  const Charset& charset_;
  const lxhnd& handle_;
  lxglo& glo_;
  const ShortText<Places> text_;
  const bool ignores_case_;
  std::optional<Folder> folder_;  // these three are not needed for ASCII
  std::optional<ShortText<Places>> folded_text_;
  uint8_t folded_bytes_[ShortText<Places>::kBits];
  bool gave_up_ = false;
  size_t list_count_ = 0;
  List lists_[kMostLists];
};

// What a search of the whole text would say. Nothing for the texts, sets and expressions that are
// left to the Matcher. May change the area's status.
std::optional<bool> sweep(const lxregex& regex, ByteSpan text, const lxhnd& handle, lxglo& glo) {
  if (regex.program == nullptr || regex.state_count > kMostStates) return std::nullopt;
  const Charset charset(handle, glo);
  const bool folds = (regex.flags & LXREG_IGNORE_CASE) != 0;
  const bool readable =
      charset.kind() == text::EncodingKind::kUtf8 ||
      (charset.is_single_byte() && (!folds || charset.object().has(locale::kCharsetAsciiBased)));
  if (!readable) return std::nullopt;
  const auto matches = [&](auto places) {
    return Sweep<decltype(places)>(regex, charset, text, handle, glo).matches();
  };
  if (text.size() < 32) return matches(uint32_t{0});
  if (text.size() < 64) return matches(uint64_t{0});
  return matches(static_cast<unsigned __int128>(0));
}

// Apart, as it takes much more of the stack.
[[gnu::noinline]] bool search(const lxregex& regex, Subject& subject, const lxhnd& handle,
                              lxcollid collation, lxglo& glo, const Approach& approach) {
  Matcher matcher(regex, subject, handle, collation, glo, approach);
  return conclude(glo, matcher.find(0)) == LXREG_MATCH;
}

}  // namespace

bool matches(const lxregex& regex, ByteSpan text, const lxhnd& handle, lxcollid collation,
             lxglo& glo) {
  Subject subject(text);
  Approach approach = choose_approach(Wanted::kWhether, regex, subject, handle, collation, glo);
  if (approach.kind == Approach::kSweep) {
    const std::optional<bool> swept = sweep(regex, text, handle, glo);
    locale::set_status(glo, LX_STATUS_OK);
    if (swept) return *swept;
    approach = choose_approach(Wanted::kWhere, regex, subject, handle, collation, glo);
  }
  locale::set_status(glo, LX_STATUS_OK);
  if (approach.lacks_match(subject)) return false;
  return search(regex, subject, handle, collation, glo, approach);
}

}  // namespace tessel::regex
