// Comparison, keys and matching of any bytes, under each kind of sort in each kind of set.
#include <tesselcore/collation_match.h>
#include <tesselcore/collation_wide.h>
#include <tesselcore/sort_key.h>

#include <map>
#include <vector>

#include "support/fuzz_input.h"
#include "support/key_order.h"

namespace tessel::test {
namespace {

constexpr const char* kSorts[] = {"BINARY",
                                  "BINARY_CI",
                                  "BINARY_AI",
                                  "GERMAN",
                                  "CZECH",
                                  "HUNGARIAN_CI",
                                  "DANISH_AI",
                                  "MULTILINGUAL",
                                  "MULTILINGUAL_AI",
                                  "MULTILINGUAL_FRENCH",
                                  "MULTILINGUAL_SPANISH_CI",
                                  "MULTILINGUAL_THAI",
                                  "MULTILINGUAL_KOREAN",
                                  "MULTILINGUAL_JAPANESE",
                                  "UCA1400_ROOT",
                                  "UCA1400_ROOT_AI",
                                  "UCA1500_DUCET_VN",
                                  "UCA1400_TSPANISH_CI",
                                  "UCA1400_CFRENCH",
                                  "UCA1400_JAPANESE",
                                  "CODED_THAI",
                                  "CODED_JAPANESE_CI",
                                  "CODED_CANADIAN_FRENCH",
                                  "CODE_POINT"};

// Random flags are masked with this, so no other bits reach the functions.
constexpr ub4 kFlags = LX_COMPARE_BINARY | LX_COMPARE_LINGUISTIC | LX_COMPARE_IGNORE_CASE |
                       LX_COMPARE_IGNORE_ACCENTS | LXU_COLLATE_IGNORE_ACCENTS | LX_MATCH_PIECE |
                       LX_MATCH_ANCHORED | LX_MATCH_MAY_START_IGNORABLE | LX_TEXT_NUL_ENDED;

// Random bytes seldom spell what the sorts treat specially, so a text may be made of these instead.
constexpr const char* kPieces[] = {
    "a",      "A",          "c",          "h",      "l",      "s",      "z",      "n",
    "ß",      "é",          "å",          " ",      "-",      "·",      "\x01",   "\u0301",
    "\u0303", "\u0306",     "\u0323",     "\u0334", "и",      "й",      "เ",      "ก",
    "\u0E48", "\u0FB2",     "\u0F71",     "\u0F80", "\u0F73", "\u1100", "\u1161", "\u11A8",
    "가",     "か",         "が",         "\u3099", "ー",     "ゝ",     "ゞ",     "一",
    "\uFDFA", "\U00010400", "\U0001D165", "И",      "Æ",      "<",      "\u0338"};

// Brings orders of any size to -1, 0 or 1, so they can be negated, added and compared.
int sign(int order) { return (order > 0) - (order < 0); }

const SetLocale& locale_for(const SetKind& set, const char* sort) {
  // One locale for each set is kept between inputs, in a map that is never destroyed. A reference
  // into a std::map stays valid as others are added, but the next call for the same set changes
  // the sort of the locale it refers to.
  static auto& locales = *new std::map<const char*, SetLocale>;
  SetLocale& locale = locales.try_emplace(set.name, set.name).first->second;
  locale.set(LX_ITEM_SORT, sort);
  return locale;
}

std::string read_text(FuzzInput& input, const Locale& locale, bool of_pieces) {
  std::string text(input.counted());
  if (of_pieces) {
    std::string spelt;
    // There are 47 pieces, so byte 48 picks number 1, "A". The pieces are joined as UTF-8 and then
    // encoded in the locale's set.
    for (const uint8_t byte : text) spelt += kPieces[byte % std::size(kPieces)];
    text = locale.encode(spelt);
  }
  // Now and then beyond the buffers, which hold 500 and 1000 units.
  std::string repeated = text;
  // A text of 1000 bytes grows to 4000, the first multiple not below 3300. An empty one would
  // never grow, hence the test.
  if (input.byte() == 250) {
    while (!text.empty() && repeated.size() < 3300) repeated += text;
  }
  return repeated;
}

// Turns one input into a sort, a set, flags, a size and three texts, and checks rules that must
// hold for any such choice. The constructor does all the reading; the checks are const and
// independent of each other.
class Trial {
 public:
  explicit Trial(FuzzInput& input)
      : sort_(input.pick(kSorts)),
        locale_(locale_for(input.pick(kSetKinds), sort_)),
        by_id_(locale_, sort_),
        handle_(locale_.handle()),
        glo_(locale_.glo()),
        collation_(lxpGetInternalCollationID(handle_, LX_COLL_USING_NLS_SORT, glo_)),
        flags_(input.value<ub4>() & kFlags),
        room_(input.byte()) {
    const bool of_pieces = input.flag();
    for (int count = 0; count < 3; ++count)
      texts_.emplace_back(read_text(input, locale_, of_pieces));
  }

  void compare() const {
    // The result is ignored: the call only has to survive any flags.
    lxCmpStr(texts_[0].data(), texts_[1].data(), texts_[0].size(), texts_[1].size(), flags_,
             handle_, glo_);
    // An empty text comes first before anything is weighed.
    if (std::ranges::any_of(texts_, [&](const auto& text) { return is_empty(text); })) {
      order(0, 1, flags_);
      return;
    }
    // Swapping the texts must reverse the order. If neither step goes against the other, the outer
    // texts must follow: 1 and 0 give 1, -1 and -1 give -1. Steps of 1 and -1 say nothing about
    // the outer pair.
    const int first = order(0, 1, 0);
    const int second = order(1, 2, 0);
    FUZZ_CHECK(order(1, 0, 0) == -first);
    if (first * second >= 0) FUZZ_CHECK(order(0, 2, 0) == sign(first + second));
  }

  // Texts at cursors take none of the short cuts of plain ones, which begin where the texts part.
  void take_short_cuts() const {
    // The third text is put before both, so they share a beginning that a short cut can skip.
    const ExactBuffer a(texts_[2].text() + texts_[0].text());
    const ExactBuffer b(texts_[2].text() + texts_[1].text());
    if (is_empty(a) || is_empty(b)) return;
    for (const ub4 flags : {0U, flags_}) {
      lxmcur cursors[2];
      // What lxmcpen returns is taken off the size, so the length given with a cursor counts only
      // what remains.
      const size_t length1 = a.size() - lxmcpen(a.data(), a.size(), &cursors[0], handle_, glo_);
      const size_t length2 = b.size() - lxmcpen(b.data(), b.size(), &cursors[1], handle_, glo_);
      // The two results must be equal as returned, not merely in sign.
      FUZZ_CHECK(lxsCmpStr(a.data(), a.size(), b.data(), b.size(), flags, handle_, glo_) ==
                 lxoCmpStr(&cursors[0], length1, &cursors[1], length2, flags, glo_));
    }
  }

  void hold_to_keys() const {
    // Under this sort a key gives an accent that follows no letter to the first letter.
    const std::string start = locale_.encode(by_id_.name() == "MULTILINGUAL_FRENCH" ? "b" : "");
    const std::string a = start + texts_[0].text();
    const std::string b = start + texts_[1].text();
    // Some texts have no key, or none with a meaning, and then there is nothing to compare with.
    const std::optional key = by_id_.key_of(a);
    if (is_empty(texts_[0]) || is_empty(texts_[1]) || !key || !is_keyed(a)) return;
    if (by_id_.key_of(b) && is_keyed(b)) {
      // Comparing the texts directly must give the same order as comparing their keys.
      FUZZ_CHECK(by_id_.compare(a, b) == KeyOrder::by_keys(by_id_.entry(a), by_id_.entry(b)));
    }
    // Broken bytes at the end of a could merge with the digit put after them.
    if (!is_well_formed(a)) return;
    // A digit joins nothing.
    const std::string next = by_id_.next_key(*key);
    const std::optional longer = by_id_.key_of(a + locale_.encode("9") + b);
    // The next key is an upper bound for texts that begin with a: both a itself and a with more
    // behind it must stay below. An empty one means no bound to test, and a missing longer key
    // counts as empty, which is below any other.
    FUZZ_CHECK(next.empty() || (*key < next && longer.value_or("") < next));
  }

  void make_keys() const {
    // The room is random, so the key may be cut short. The next key is then sought both from this
    // key and from arbitrary bytes.
    const ExactBuffer written(key(texts_[0], room_, flags_ & 3));
    for (const ExactBuffer* start : {&written, &texts_[1]}) {
      // The output is as long as the start, or one or two bytes longer.
      const ExactBuffer next(start->size() + room_ % 3);
      FUZZ_CHECK(lxsNextCol(next.data(), next.size(), start->data(), start->size(), handle_,
                            glo_) <= next.size());
    }
    // One more than the bytes, so the vector has an element even for an empty text.
    std::vector<ub4> values(texts_[1].size() + 1);
    FUZZ_CHECK(lxpCnvColKey(values.data(), values.size(), texts_[1].data(), texts_[1].size()) <=
               values.size());
  }

  void match() const {
    const ExactBuffer& text = texts_[0];
    // Limits the work of matching: 500 by 100 bytes still runs, 3300 by 3300 does not.
    if (text.size() * texts_[1].size() > 50000) return;
    for (const auto matcher : {lxpLinMatch, lxpLinDirMatch}) {
      ub4 offset = 0;
      ub4 length = 0;
      if (matcher(text.data(), text.size(), texts_[1].data(), texts_[1].size(), &offset, &length,
                  flags_, handle_, collation_, glo_)) {
        // Widening the offset first keeps the sum from wrapping in 32 bits, which could hide a
        // match beyond the end.
        FUZZ_CHECK(length != 0 && size_t{offset} + length <= text.size());
      }
    }
    ub4 first = 0;
    ub4 last = 0;
    lxpLinTrimPunc(text.data(), text.size(), flags_, &first, &last, handle_, collation_, glo_);
    // Here last is inclusive, so first = last + 1 means that nothing is left. For an empty text,
    // last must have wrapped: 0xFFFFFFFF + 1 is 0.
    FUZZ_CHECK(first <= last + 1 && last + 1 <= text.size());
  }

  void use_units() const {
    // A copy, because the conversion takes a handle it may change, and handle_ belongs to the
    // shared locale.
    lxhnd context = *handle_;
    lxuCvtToCtx(&context, glo_);
    const auto* units = texts_[0].as<lxuchar>();
    // Units are two bytes and wide characters four, so leftover bytes are dropped: 7 bytes make 3
    // units and 1 wide character.
    const size_t count = texts_[0].size() / 2;
    lxuCmpStr(&context, units, count, texts_[1].as<lxuchar>(), texts_[1].size() / 2, flags_);
    lxwCmpStr(texts_[0].as<lxwchar>(), count / 2, texts_[1].as<lxwchar>(), texts_[1].size() / 4,
              flags_, handle_, glo_);
    const ExactBuffer out(room_);
    FUZZ_CHECK(lxuStrCol(&context, out.data(), room_, units, count, flags_) <=
               static_cast<sb8>(room_));
    // With slot 0 there is no sort object to look up, and the calls below need one.
    if (handle_->sort_slot == 0) return;
    const auto* sort =
        static_cast<const lxsortobj*>(lxdgetobj(handle_->sort_slot, LX_OBJECT_SORT, glo_));
    lxpIsACollationElement(handle_, sort, units, count, glo_);
    const size_t element = lxpNumOfUc4CollationElem(handle_, sort, units, count, glo_);
    // An element must take at least one unit while any are left, or a caller stepping by elements
    // would never finish.
    FUZZ_CHECK(element <= count && (element != 0 || count == 0));
  }

 private:
  bool is_well_formed(const std::string& text) const {
    // Decoding loses what is not a character of the set, so only well-formed bytes come back
    // unchanged.
    return locale_.encode(locale_.decode(text)) == text;
  }
  // A key in code means something only for characters of the set. U+FFFF is an exception under
  // CODE_POINT.
  bool is_keyed(const std::string& text) const {
    if (by_id_.kind() != KeyOrder::Kind::kCoded) return true;
    return is_well_formed(text) && locale_.decode(text).find("\uFFFF") == std::string::npos;
  }
  bool is_empty(const ExactBuffer& text) const {
    lxmcur cursor;
    // Empty means that lxmcpen returns the whole size, so a text may have bytes and still count as
    // empty.
    return lxmcpen(text.data(), text.size(), &cursor, handle_, glo_) == text.size();
  }

  int order(size_t a, size_t b, ub4 flags) const {
    return sign(lxsCmpStr(texts_[a].data(), texts_[a].size(), texts_[b].data(), texts_[b].size(),
                          flags, handle_, glo_));
  }

  std::string key(const ExactBuffer& text, size_t room, ub4 level) const {
    const ExactBuffer out(room);
    const size_t length =
        lxsStrCol(out.data(), room, text.data(), text.size(), level, handle_, glo_);
    // Checked before the result is read, as a longer length would run past the buffer.
    FUZZ_CHECK(length <= room);
    return out.text(length);
  }

  // Members are initialised in this order, which must stay: the locale needs the sort, by_id_
  // needs both, and the collation needs the handle and the global area. The input is also read in
  // this order, so moving a member would change what a saved input means.
  const char* sort_;
  const SetLocale& locale_;
  KeyOrder by_id_;
  const lxhnd* handle_;
  lxglo* glo_;
  lxcollid collation_;
  ub4 flags_;
  size_t room_;
  std::vector<ExactBuffer> texts_;
};

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::FuzzInput input(data, size);
  const tessel::test::Trial trial(input);
  trial.compare();
  trial.take_short_cuts();
  trial.hold_to_keys();
  trial.make_keys();
  trial.match();
  trial.use_units();
  return 0;
}
