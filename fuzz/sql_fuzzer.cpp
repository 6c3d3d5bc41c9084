// The SQL character functions and LIKE, on arbitrary bytes in every kind of set.
#include <tesselcore/collation_names.h>
#include <tesselcore/sql.h>

#include <deque>
#include <vector>

#include "support/fuzz_input.h"
#include "support/sort_versions.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

// Runs the SQL character functions on a set, a collation, flags and texts that are all cut from
// the input. The first byte picks a method of Case, the constructor of Case consumes what follows,
// and the method makes its calls. Some checks only hold a length or a pointer against its buffer;
// others compare two calls that must agree, such as a LIKE with and without its short cut, or a
// small output with an ample one.
constexpr const char* kSorts[] = {"BINARY",          "BINARY_CI",       "BINARY_AI",
                                  "GERMAN_CI",       "MULTILINGUAL_AI", "UCA1400_ROOT_CI",
                                  "UCA1400_TSPANISH"};
constexpr ub4 kUnits[] = {0,
                          LXK_BYTES,
                          LXK_BYTES | LXK_SUBSTR_NO_BLANKS,
                          LXK_BYTES | LXK_RAW_BYTES,
                          LX_UNIT_CODE_POINT,
                          LX_UNIT_COMPLETE,
                          LX_UNIT_UTF16};

// Built on the first call and not deleted, so the references that Case keeps hold until the
// process ends. A deque does not move its elements as it grows at the end, so SetLocale need not
// be movable.
const std::deque<SetLocale>& locales() {
  static const auto* const all = [] {
    auto* made = new std::deque<SetLocale>;
    for (const SetKind& kind : kSetKinds) made->emplace_back(kind.name);
    return made;
  }();
  return *all;
}

const std::vector<lxcollid>& collations() {
  static const std::vector<lxcollid> all = [] {
    std::vector<lxcollid> ids;
    for (const std::string_view sort : kSorts) {
      const std::string name = with_built_versions(sort);
      ids.push_back(lxGetCollationID(name.data(), name.size(), locales()[0].glo()));
      // An ID of 0 would mean an unknown name, so a misspelt sort stops the run here.
      FUZZ_CHECK(ids.back() != 0);
    }
    return ids;
  }();
  return all;
}

// One call's arguments, shared by all the methods. What a buffer means depends on the method:
// third_ is the escape in like(), the characters to trim in trim() and the replacement in
// rewrite().
class Case {
 public:
  // A flag byte with its low bit clear gives the binary collation and takes no second byte. The
  // output has 0 to 255 bytes, third_ up to 7 and second_ up to 31; text_ gets what is left,
  // perhaps nothing.
  explicit Case(FuzzInput& input)
      : locale_(input.pick(locales())),
        collation_(input.flag() ? input.pick(collations()) : lxcollid{LX_COLL_BINARY}),
        unit_(input.pick(kUnits)),
        choice_(input.byte()),
        position_(input.value<sb1>()),
        out_(input.byte()),
        third_(input.bytes(input.byte() % 8)),
        second_(input.bytes(input.byte() % 32)),
        text_(input.rest()) {}

  void like() {
    const ub4 flags = unit_ | (choice_ % 2 == 0 ? 0 : LXK_LIKE_CHECKED);
    lxkLike2(text_.data(), text_.size(), second_.data(), second_.size(), third_.data(),
             third_.size(), 0, 0, 0, 0, nullptr, flags, &status_, handle_, collation_, glo_);
  }

  // The usual searches have short cuts, which a second "%" and a flag without effect avoid.
  void short_cuts() {
    // Returns the status with the match, so two patterns agree only if both are equal. The status
    // is copied before the next call can overwrite it.
    const auto like = [&](const std::string& pattern) {
      const ExactBuffer exact(pattern);
      const ub8 matched = lxkLike2(text_.data(), text_.size(), exact.data(), exact.size(),
                                   third_.data(), third_.size(), 0, 0, 0, 0, nullptr, unit_,
                                   &status_, handle_, LX_COLL_BINARY, glo_);
      return std::pair(matched, status_);
    };
    // With "ab" in second_, "%ab%" is compared with "%%ab%", which matches the same texts.
    const std::string pattern = "%" + std::string(second_.text()) + "%";
    const bool has_short_cut = (handle_->flags & (LX_HANDLE_SINGLE_BYTE | LX_HANDLE_UTF8_FAMILY)) &&
                               locale_.nul_width() == 1 && unit_ != LX_UNIT_COMPLETE;
    // No pattern with its escape in it takes the short cut. There a second "%" can also matter:
    // read from the end, stray continuation bytes swallow the one before them.
    const bool escapes = third_.size() != 0 && pattern.find(third_.text()) != std::string::npos;
    // An empty escape does not count as found, though find would report it at 0; hence the size is
    // tested first.
    FUZZ_CHECK(!has_short_cut || escapes || like(pattern) == like("%" + pattern));

    const auto position = [&](ub4 flags) {
      return lxkInstr2(text_.data(), text_.size(), second_.data(), second_.size(), 1, 1, flags,
                       handle_, LX_COLL_BINARY, glo_);
    };
    // Runs for each set, also where the LIKE comparison above was skipped.
    FUZZ_CHECK(position(0) == position(LXK_LIKE_CHECKED));
  }

  void prefix() {
    // Here text_ is the pattern. Its prefix may take as many bytes as the pattern, and one more in
    // a set with shift bytes.
    const ExactBuffer prefix(text_.size() + (locale_.shift_sensitive() ? 1 : 0));
    size_t bytes = 0;
    size_t characters = 0;
    ub1 kind = 0;
    lxkLikPatPref(text_.data(), text_.size(), third_.size() == 0 ? nullptr : third_.data(),
                  third_.size(), prefix.data(), 0, &bytes, &characters, &kind, &status_, handle_,
                  glo_);
    // A character takes at least one byte, so there cannot be more characters than bytes.
    FUZZ_CHECK(characters <= bytes && bytes <= prefix.size());
  }

  void instr() {
    // The argument after the start is the occurrence, 1 to 3, from choice_.
    const auto position = [&](ub4 flags, sb4 from, lxcollid collation) {
      return static_cast<size_t>(lxkInstr2(text_.data(), text_.size(), second_.data(),
                                           second_.size(), from, 1 + choice_ % 3, flags, handle_,
                                           collation, glo_));
    };
    FUZZ_CHECK(position(unit_, position_, collation_) <= 2 * text_.size());
    // Only the first occurrence can be compared with find and rfind, so choice_ % 3 must be 0. An
    // empty pattern is left out too, as the standard library has its own answer for it.
    if (choice_ % 3 != 0 || second_.size() == 0) return;
    // For "ab" in "abcab" the forward search gives 1 and the backward one 4. When nothing is
    // found, npos + 1 wraps to 0, the position that stands for no match.
    FUZZ_CHECK(position(LXK_RAW_BYTES, 1, LX_COLL_BINARY) == text_.text().find(second_.text()) + 1);
    FUZZ_CHECK(position(LXK_RAW_BYTES, -1, LX_COLL_BINARY) ==
               text_.text().rfind(second_.text()) + 1);
  }

  void substr() {
    size_t length = 0;
    // The low bit of choice_ decides whether there is an output, and the other bits give a length
    // of 0 to 127.
    const ub1* start = lxkSubstr(&length, optional_out(), out_.size(), text_.data(), text_.size(),
                                 position_, choice_ / 2, unit_, &status_, handle_, glo_);
    check_excerpt(start, length);
  }

  void trim() {
    size_t length = 0;
    // Skips the low bit, which optional_out() uses. A choice_ of 13 passes no output and gives
    // flags of 6.
    const ub4 flags = (choice_ / 2 % 8) | (position_ < 0 ? LXK_TRIM_WIDE_BLANKS : 0);
    const ub1* start =
        lxkTrim2(&length, optional_out(), out_.size(), text_.data(), text_.size(), third_.data(),
                 third_.size(), flags, &status_, handle_, collation_, glo_);
    check_excerpt(start, length);
  }

  void rewrite() {
    // The call is wrapped so that keeps_the_start() can repeat it with a larger output.
    keeps_the_start([&](const ExactBuffer& out) {
      return lxkReplace2(out.data(), out.size(), text_.data(), text_.size(), second_.data(),
                         second_.size(), third_.data(), third_.size(), 0, &status_, handle_,
                         collation_, glo_);
    });
    keeps_the_start([&](const ExactBuffer& out) {
      return lxkTranslate2(out.data(), out.size(), text_.data(), text_.size(), second_.data(),
                           second_.size(), third_.data(), third_.size(), handle_, collation_, glo_);
    });
    // A shift of 0, 1 or 2 picks one of three neighbouring case bits.
    const ub4 operation =
        (LX_CASE_LOWER << choice_ % 3) | (position_ < 0 ? LXK_CASE_LINGUISTIC : 0);
    keeps_the_start([&](const ExactBuffer& out) {
      return lxkToUL2(out.data(), out.size(), text_.data(), text_.size(), operation, &status_,
                      handle_, collation_, glo_);
    });
  }

  // What a function has no reason to change stays as it is, whole or damaged.
  void keep() {
    if (locale_.shift_sensitive()) return;  // shift bytes may be joined
    const ExactBuffer ample(text_.size() + 1);
    // All the calls share the one buffer, so each result is compared before the next call
    // overwrites it.
    const auto keeps_text = [&](size_t length) { FUZZ_CHECK(ample.text(length) == text_.text()); };
    keeps_text(lxkConcat(ample.data(), ample.size(), text_.data(), text_.size(), nullptr, 0,
                         &status_, handle_, glo_));
    keeps_text(lxkTranslate2(ample.data(), ample.size(), text_.data(), text_.size(), nullptr, 0,
                             nullptr, 0, handle_, collation_, glo_));
    // Replacing a pattern by itself must give the same bytes, however often it matches.
    keeps_text(lxkReplace2(ample.data(), ample.size(), text_.data(), text_.size(), second_.data(),
                           second_.size(), second_.data(), second_.size(), 0, &status_, handle_,
                           LX_COLL_BINARY, glo_));
    size_t length = 0;
    lxkSubstr(&length, ample.data(), ample.size(), text_.data(), text_.size(), 1, INT32_MAX, unit_,
              &status_, handle_, glo_);
    keeps_text(length);
  }

  void join() {
    fits(lxkConcat(out_.data(), out_.size(), text_.data(), text_.size(), second_.data(),
                   second_.size(), &status_, handle_, glo_));
    // A negative position_ turns into a huge ub8, as -1 becomes the largest one, so only the
    // output's size can stop the padding.
    fits(lxkPad(out_.data(), out_.size(), text_.data(), text_.size(), third_.data(), third_.size(),
                static_cast<ub8>(position_), choice_ % 2, &status_, handle_, glo_));
    // The code of the text's first character is fed back to lxkChr, which has to stay within the
    // output whatever the value is.
    const ub8 code = lxkAscii(text_.data(), text_.size(), handle_, glo_);
    fits(lxkChr(out_.data(), out_.size(), static_cast<lxwchar>(code), handle_, glo_));
  }

  void convert() {
    const SetLocale& other = locales()[choice_ % locales().size()];
    fits(lxkUnistr(out_.data(), out_.size(), text_.data(), text_.size(), 0, &status_, handle_,
                   other.handle(), glo_));
    fits(lxkAsciistr(out_.data(), out_.size(), text_.data(), text_.size(), 0, &status_, handle_,
                     glo_));
    lxkCSConvTest(other.charset(), text_.data(), locale_.charset(), text_.size(), position_ < 0,
                  glo_);
    // The whole text must have been read, unless the status reports a cut character.
    FUZZ_CHECK(locale_.results().lxlocbrd == text_.size() ||
               locale_.status() == LX_STATUS_CUT_CHARACTER);
  }

 private:
  // Without an output the result has to lie in text_ itself, which check_excerpt() relies on.
  ub1* optional_out() const { return choice_ % 2 == 0 ? out_.data() : nullptr; }
  void fits(size_t length) const { FUZZ_CHECK(length <= out_.size()); }
  // Of a result that is cut, and says so.
  template <typename Write>
  void keeps_the_start(Write write) const {
    const size_t length = write(out_);
    // Read before the second write, which goes through the same glo_ and would replace it. It
    // comes from locale_, as lxkTranslate2 is not given status_.
    const bool reported = locale_.status() != LX_STATUS_OK;
    fits(length);
    // Leaves room for each byte to become a whole replacement and more: 10 bytes of text and 3 in
    // third_ give 11 * 11 = 121.
    const ExactBuffer ample((text_.size() + 1) * (third_.size() + 8));
    const size_t full = write(ample);
    FUZZ_CHECK(length == full || reported);
    // A closing shift-in byte comes earlier in a cut text.
    FUZZ_CHECK(locale_.shift_sensitive() || ample.text(full).starts_with(out_.text(length)));
  }
  void check_excerpt(const ub1* start, size_t length) const {
    const ExactBuffer& home = optional_out() != nullptr ? out_ : text_;
    // An empty result may point anywhere; any other has to lie wholly inside the buffer.
    FUZZ_CHECK(length == 0 ||
               (start >= home.data() && start + length <= home.data() + home.size()));
  }

  // Members are initialized in this order, whatever the constructor's list says. handle_ and glo_
  // need locale_ first, and each later member takes its bytes from the front of the input, so
  // moving one changes what a stored input means, and text_ has to come last of those that read
  // it.
  const SetLocale& locale_;
  const lxhnd* handle_ = locale_.handle();
  lxglo* glo_ = locale_.glo();
  lxcollid collation_;
  ub4 unit_;
  ub1 choice_;
  sb4 position_;
  ExactBuffer out_;
  ExactBuffer third_;
  ExactBuffer second_;
  ExactBuffer text_;
  lxkstatus status_ = 0;
};

// A byte is taken modulo the ten entries, so 12 reaches instr(). Adding or moving an entry sends
// stored inputs to other methods.
constexpr void (Case::*kEntries[])() = {
    &Case::like,    &Case::prefix, &Case::instr,   &Case::substr,     &Case::trim,
    &Case::rewrite, &Case::join,   &Case::convert, &Case::short_cuts, &Case::keep};

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  FuzzInput input(data, size);
  // Has to be taken before the Case is made, which consumes the rest.
  const auto entry = input.pick(kEntries);
  (Case(input).*entry)();
  return 0;
}
