// What always holds, over every set that is shipped.
#include <tesselcore/locale_names.h>
#include <unicode/uchar.h>

#include <random>

#include "support/text_laws.h"
#include "support/texts.h"
#include "support/unicode_files.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

// Letters that grow, shrink and become several, zero bytes, and characters of every width. What a
// set lacks arrives as its replacement character.
const std::string kSamples[] = {"ab\0aß"s + "éﬃ漢\0ABяЯ𠄌𐐨abΩ 漢字 İµ。ａｂ丂b漢"s,
                                "漢abßŉǰΐ字ＡＢ", "aa" + repeated("ı", 7), repeated("K", 20) + "ɐ",
                                "an ASCII run that is a block long, " + repeated("ſ", 30)};

// Runs one law over the two UTF-16 names and over each charset id below 10000 that has a name. As
// `check` is a plain function pointer, the lambdas passed in cannot capture anything.
void in_every_set(void (*check)(const SetLocale&)) {
  std::vector<std::string> names = {"UTF16", "AL16UTF16LE"};
  const Locale plain;
  for (ub2 id = 1; id < 10000; ++id) {
    if (const char* name = lxhid2name(LX_ITEM_CHARSET, id, plain.glo())) names.emplace_back(name);
  }
  // If the lookup found no names, the laws would be tried on the two sets above alone and still
  // pass.
  ASSERT_GT(names.size(), 80U);
  for (const std::string& name : names) {
    SCOPED_TRACE(name);
    // An exception is reported under the name of the set, and the loop goes on with the next one.
    EXPECT_NO_THROW(check(SetLocale(name)));
  }
}

TEST(TextLaws, CuttingTheOutputLosesAndChangesNothing) {
  in_every_set([](const SetLocale& set) {
    // Starts at no room at all and includes sizes smaller than one wide character.
    for (size_t room = 0; room <= (set.single_byte() ? 3 : 10); ++room) {
      for (const std::string& sample : {kSamples[0], kSamples[1]}) {
        check_pieces(set, set.encode(sample), room);
      }
    }
  });
}

TEST(TextLaws, BoundsAreExact) {
  in_every_set([](const SetLocale& set) {
    for (const std::string& sample : kSamples) {
      check_bounds(set, set.encode(sample), 0, 5);
      check_counted_copy(set, set.encode(sample));
    }
    check_counted_copy(set, set.encode("漢"));
    // Cut at each byte, so that the terminator also lands inside characters.
    const std::string text = set.encode("a漢𠄌");
    constexpr ub4 kFlags[] = {LX_UNIT_CHARACTER, LX_UNIT_CODE_POINT, LX_UNIT_COMPLETE,
                              LX_UNIT_UTF16, LX_COLUMNS | LX_COLUMNS_FOR_SHIFTS};
    for (size_t length = 0; length <= text.size(); ++length) {
      for (const ub4 flags : kFlags) check_bounds(set, text.substr(0, length), flags, 9);
    }
  });
}

TEST(TextLaws, NoLetterBecomesAReplacementCharacter) {
  in_every_set([](const SetLocale& set) {
    // Built once and shared by the sets: the code points below 0x2200 that Unicode counts as
    // cased.
    static const std::string letters = [] {
      std::u32string all;
      for (char32_t each = 0; each < 0x2200; ++each) {
        if (u_hasBinaryProperty(each, UCHAR_CASED)) all += each;
      }
      return to_utf8(all);
    }();
    // Counts replacement signs after decoding to UTF-8. Encoding the letters already produces some
    // in a set that lacks them, so the law compares counts: five before the case change must still
    // be five after it.
    const auto replacements = [&](std::string_view text) {
      const std::string utf8 = set.decode(text);
      size_t count = 0;
      for (const char* sign : {"?", "？", "\x1A", "\uFFFD"}) {
        for (size_t at = 0; (at = utf8.find(sign, at)) != utf8.npos; ++at) ++count;
      }
      return count;
    };
    const std::string text = set.encode(letters);
    for (const char* sort : {"BINARY", "TURKISH", "GENERIC_BASELETTER"}) {
      // A lookup that yields 0 is replaced by LX_COLL_BINARY in the call below.
      const ub2 id = lxhname2id(LX_ITEM_SORT, sort, set.glo());
      for (const ub4 operation :
           {LX_CASE_UPPER, LX_CASE_LOWER, LX_CASE_FOLD, LX_CASE_BASE_LETTERS}) {
        // Four times the input leaves room for letters that grow; the check of the bytes read
        // confirms that nothing was cut off.
        const ExactBuffer out(4 * text.size());
        const size_t written =
            lxsCnvCase2(out.data(), out.size(), text.data(), text.size(), operation | kRaw,
                        set.handle(), id != 0 ? id : ub2{LX_COLL_BINARY}, set.glo());
        EXPECT_EQ(bytes_read(set), text.size());
        EXPECT_EQ(replacements(out.text(written)), replacements(text)) << sort << ' ' << operation;
      }
    }
  });
}

TEST(TextLaws, AStreamLosesNothingForWantOfRoom) {
  in_every_set([](const SetLocale& set) {
    const lxmgetf get = [](void* context) -> ub2 {
      auto& rest = *static_cast<std::string_view*>(context);
      if (rest.empty()) return LX_END_OF_STREAM;
      const uint8_t byte = rest.front();
      rest.remove_prefix(1);
      return byte;
    };
    const std::string text = set.encode("𠄌a漢😀");
    for (size_t room = 0; room <= 5; ++room) {
      std::string_view rest = text;
      // The spare 20 bytes make `room`, and not the cursor, the limit that is tested.
      Cursor out(set, text.size() + 20);
      for (ub4 ended = 0; ended == 0;) {
        // When the room is too small, the bytes of the character have already been taken from
        // `rest`. They must be kept for the repeated call with room 20, or the character would be
        // lost from the output.
        lxmnsg(get, &rest, &out, room, set.glo(), &ended);
        if (set.status() == LX_STATUS_OUTPUT_TOO_SMALL)
          lxmnsg(get, &rest, &out, 20, set.glo(), &ended);
      }
      EXPECT_EQ(hex(out.passed()), hex(text)) << room;
    }
  });
}

// Texts of few letters repeat themselves in all the ways that a search must allow for.
TEST(TextLaws, SearchingAgreesWithStepping) {
  in_every_set([](const SetLocale& set) {
    // The fixed seed gives the same sequence of random numbers in each run, so a failure can be
    // repeated.
    std::mt19937 random(1);
    const auto text_of = [&](size_t length, size_t alphabet) {
      const char* const letters[] = {"a", "漢", "A", "Я", "я"};
      std::string utf8;
      while (length-- > 0) utf8 += letters[random() % alphabet];
      return set.encode(utf8);
    };
    for (size_t round = 0; round < (set.single_byte() ? 30 : 400); ++round) {
      // Texts use the first two to five letters of the list and patterns have one to seven. Round
      // 9, for example, takes three letters, a pattern of three and `false` as the last argument.
      const size_t alphabet = 2 + round % 4;
      check_search(set, text_of(60, alphabet), text_of(1 + round % 7, alphabet), round % 3 != 0);
    }
  });
}

}  // namespace
}  // namespace tessel::test
