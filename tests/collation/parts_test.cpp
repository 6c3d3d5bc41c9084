// The parts from which callers put their own comparers and key makers together.
#include <tesselcore/collation_multilingual.h>
#include <tesselcore/collation_uca.h>
#include <tesselcore/collation_wide.h>

#include <cstring>

#include "locale/format/multilingual_sort.h"
#include "locale/format/uca_sort.h"
#include "sorting.h"
#include "support/private_data.h"
#include "support/sort_versions.h"

namespace tessel::test {
namespace {

using Units = std::vector<lxuchar>;

// What an opener need not set is left as rubbish.
void open_state(lxucastate& state, const Sorting& sorting, const std::string& text, ub4 mode = 0) {
  // The whole state is filled first, so a step that reads a field not set below works on rubbish
  // instead of a lucky zero.
  std::memset(&state, ExactBuffer::kUnwritten, sizeof state);
  // Only the parameter bits of the collation id go in here. The sort itself is given by its object
  // below.
  state.parameters = sorting.collation() & LX_COLL_PARAMETER_MASK;
  state.mode = mode;
  // The state keeps pointers into the caller's string, so the text has to outlive it.
  state.text = state.input = text.data();
  state.length = state.remaining = text.size();
  // This points into the state's own lookahead array, so a state is opened in the place where it
  // will be used. A copy would go on reading the original's array.
  state.current = state.lookahead;
  state.held_count = state.available = state.element_count = state.quaternary_count = 0;
  state.after_variable = 0;
  state.sort = sorting.object();
  state.charset = sorting.charset();
  state.glo = sorting.glo();
}

// The steps decompose everything, where a whole key takes short cuts.
TEST(UcaSteps, MakeTheSameKeyAsTheLibrary) {
  for (const auto& [sort, charset] : {std::pair("UCA1400_JAPANESE", "AL32UTF8"),
                                      {"UCA1400_CFRENCH", "AL16UTF16"},
                                      {"UCA1400_DANISH", "IBM930"}}) {
    const Sorting sorting(sort, charset);
    // Both modes must end in the library's key, so the mode may change how the text is taken in
    // but not the weights that come out.
    for (const ub4 mode : {0U, LXUCA_INCREMENTAL}) {
      std::string phrase;
      for (int count = 0; count < 40; ++count)
        phrase += "Aaậ, がゞカー й\u0FB2\u0F71\u0F80 한\U00010400";
      const std::string text = sorting.encode(phrase);
      lxucastate state;
      open_state(state, sorting, text, mode);
      const ExactBuffer out(16 * text.size());
      lxucakbuf key;
      // The weights of each level are gathered in a section of their own. The buffer holds no
      // finished key until the sections are closed up after the loop.
      ASSERT_TRUE(lxucaInitKeyBufferPosition(&key, out.data(), out.size(), state.parameters,
                                             sorting.glo()));
      // Each lxucaGetKey leaves the elements of one step in the state, and they have to be pushed
      // before the next step replaces them. A failed push ends the test at once.
      while (!LXUCA_EXHAUSTED(&state)) {
        lxucaGetKey(&state);
        ASSERT_EQ(lxucaPushKeyToBuffer(&key, &state), 0U);
      }
      // Where accents count from the end of the text, the secondary weights are turned round as
      // one run, from start to next. That needs the complete level still in its own section, so it
      // comes after the loop and before the compaction.
      if (state.parameters & LX_COLL_BACKWARDS_SECONDARY)
        lxucaReversSecondary(key.levels[1].start, key.levels[1].next);
      lxucaCompactKeyBuffer(&key, state.parameters);
      // EXPECT_TRUE keeps two long binary keys out of the failure message, and the sort and mode
      // tell which case it was.
      EXPECT_TRUE(out.text(key.end - out.data()) == sorting.key(phrase)) << sort << " " << mode;
    }
  }
}

TEST(UcaSteps, AreComparedOneLevelAtATime) {
  const Sorting sorting("UCA1400_ROOT_S3");
  const std::string texts[] = {"ß-", "s\u0301"};
  lxucastate first;
  lxucastate second;
  open_state(first, sorting, texts[0]);
  open_state(second, sorting, texts[1]);
  // One step is taken on each text, and the calls below look only at the elements that these two
  // steps left behind.
  lxucaGetKey(&first);
  lxucaGetKey(&second);
  // The letter s and U+0301 have a composed form, U+015B.
  EXPECT_TRUE(lxucaIsComposible(&second));
  // The level is passed in with each call. The same two states differ when all three levels count
  // and are equal once accents are left out.
  EXPECT_EQ(lxucaCmpKey(&first, &second, LX_COLL_TERTIARY, true), 2);
  EXPECT_EQ(lxucaCmpKey(&first, &second, LX_COLL_ACCENT_INSENSITIVE, false), 0);
  EXPECT_TRUE(lxucaIsIgnorable(&first, 1));
  EXPECT_FALSE(lxucaIsIgnorable(&first, 2));
  // The element count and the checks for a single level below describe the state after this call,
  // so the questions about ignorable elements have to come before it.
  lxucaSkipIgnorables(&first, LX_COLL_ACCENT_INSENSITIVE, 1);
  EXPECT_EQ(first.element_count, 1);
  EXPECT_TRUE(lxucaCheckOneLevel(&first, LX_COLL_ACCENT_INSENSITIVE));
  EXPECT_FALSE(lxucaCheckOneLevel(&second, LX_COLL_ACCENT_INSENSITIVE));
}

TEST(UcaSteps, ReadWholeRunsOfUnitsAndDecomposeThem) {
  const Sorting sorting("UCA1400_ROOT");
  const Units text = {0x00E1, 0x0323, 'b', 0x0301};
  // U+00E1 falls apart into a and U+0301. The dot below, U+0323, has combining class 220 and the
  // acute has 230, so the dot moves in front of the acute. The acute after b stays with its own
  // base letter.
  const Units decomposed = {'a', 0x0323, 0x0301, 'b', 0x0301};
  // Mode 0 takes in all four units and yields five. The incremental mode stops before b, where a
  // new run begins: three units are ready, and b with its accent, two units, remains.
  for (const auto& [mode, available, remaining] :
       {std::tuple(0U, 5, 0U), {LXUCA_INCREMENTAL, 3, 2U}}) {
    lxucastate state;
    open_state(state, sorting, "", mode);
    // Without a character set the input is taken as 16-bit units, and length and remaining count
    // units, not bytes. The empty string given to open_state is gone by now, so both text pointers
    // must be replaced before the first step.
    state.charset = nullptr;
    state.text = state.input = text.data();
    state.length = state.remaining = text.size();
    lxucaConvertAndDecompose(&state);
    EXPECT_EQ(Units(state.current, state.current + state.available),
              Units(decomposed.begin(), decomposed.begin() + available));
    EXPECT_EQ(state.remaining, remaining);
  }
  const lxuctx* context = lxuCvtToCtx(sorting.handle(), sorting.glo());
  // Among all four units b is the last that does not combine. Among the first two only the very
  // first qualifies, and the answer is then the end of the range, not its start.
  EXPECT_EQ(lxucaFindLastNonCombiningChar(context, text.data(), 4), &text[2]);
  EXPECT_EQ(lxucaFindLastNonCombiningChar(context, text.data(), 2), &text[2]);
}

// The lead weight is the base plus the code point shifted right by 15, and the trail is its low 15
// bits with 0x8000 set. For U+9FCC that gives 0xFB40 + 1 = 0xFB41 and 0x1FCC | 0x8000 = 0x9FCC. A
// surrogate pair is joined first: D840 DC00 is U+20000, whose shift gives 4 and so 0xFB84. A lone
// surrogate is weighed as a code point of its own, and the a after U+3400 is not looked at.
TEST(UcaImplicitWeights, FollowTheFormulaOfTheStandard) {
  // The units, the base, and the two primary weights.
  const std::tuple<Units, ub2, ub4, ub4> cases[] = {
      {{0x4E00}, 0xFB40, 0xFB40, 0xCE00},         {{0x9FCC}, 0xFB40, 0xFB41, 0x9FCC},
      {{0x3400, 'a'}, 0xFB80, 0xFB80, 0xB400},    {{0xD840, 0xDC00}, 0xFB80, 0xFB84, 0x8000},
      {{0xDB40, 0xDC80}, 0xFBC0, 0xFBDC, 0x8080}, {{0xD840}, 0xFBC0, 0xFBC1, 0xD840},
      {{0xDC00}, 0xFBC0, 0xFBC1, 0xDC00}};
  for (const auto& [units, base, lead, trail] : cases) {
    ub4 elements[2];
    lxucaCalcImplicitKey(elements, units.data(), units.size(), 32);
    // The primary weight fills the upper 16 bits, the secondary, here the 32 passed in, starts at
    // bit 6, and the tertiary is 2. For U+4E00 the element is 0xFB400802. The second element
    // carries a primary weight alone.
    EXPECT_EQ(elements[0], lead << 16 | 32 << 6 | 2);
    EXPECT_EQ(elements[1], trail << 16);
    // This turns the formula round to get the code point back, for U+20000 as 4 << 15 | 0, and
    // asks for the base of that.
    EXPECT_EQ(lxucaGetImplicitWeightBase((lead - base) << 15 | (trail & 0x7FFF)), base);
  }
}

TEST(UcaRing, FindsAWeightThatItHasLost) {
  const Sorting sorting("UCA1400_ROOT");
  for (const std::string start : {"a", "-"}) {
    // The one character that can tell the two texts apart comes first, with 2200 blanks after it.
    // Blanks and the hyphen are variable, and this sort shifts them, so only the text with the a
    // has a primary weight.
    const std::string text = start + std::string(2200, ' ');
    lxucastate state;
    open_state(state, sorting, text);
    lxucaring ring;
    lxucaFillWeightBuffer(&state, &ring, UINT32_MAX);
    // The count covers the whole text, 2201 characters, and not just what the ring still holds.
    EXPECT_EQ(ring.gathered, text.size());
    EXPECT_EQ(lxucaCheckWeightBackwardly(&state, &ring, UINT32_MAX) != 0, start == "a");
  }
}

TEST(MultilingualValues, AreTheSameFromAWindowAndFromAKey) {
  const std::pair<const char*, const char*> texts[] = {
      {"MULTILINGUAL_SPANISH", "Chloë, c 一\U00010400c"},
      {"MULTILINGUAL_KOREAN", "\u1100\u1161\u11A8\u1100เกเ"},
      {"MULTILINGUAL_JAPANESE", "がーかゝ"}};
  for (const auto& [sort, text] : texts) {
    const Sorting sorting(sort);
    lxmcur cursor;
    lxmcpen(text, strlen(text), &cursor, sorting.handle(), sorting.glo());
    // One unit is asked for at first. After that lxucGetKeys says in wanted how many more it
    // needs, and in units how many it has left at the front of the window.
    lxuclookahead state{.wanted = 1};
    lxuchar window[64];
    std::vector<ub4> values;
    // The end of the input is not enough to stop, because units held back for a possible
    // contraction may still be in the window.
    while (state.exhausted == 0 || state.units != 0) {
      size_t consumed = 0;
      const size_t added =
          lxucom2u(window + state.units, 8, &cursor, &consumed, state.wanted, 0, 0, sorting.glo());
      // Getting fewer units than wanted means that the text has ended. The flag is only ever added
      // to, so it stays set while the window empties.
      state.exhausted |= added < state.wanted;
      state.units += added;
      ub4 batch[LXUC_MOST_VALUES];
      lxucGetKeys(sorting.object(), &state, window, batch, sorting.handle(), sorting.glo());
      values.insert(values.end(), batch, batch + state.values);
    }

    // The sections of a key that has no byte to spare make room for each other.
    const std::string key = sorting.key(text);
    const ExactBuffer out(key.size());
    // The primary section gets the first half of the buffer and the other two a quarter each,
    // rounded down. With a key of 42 bytes they start at 20 and 30.
    ub1* const secondary = out.data() + key.size() / 4 * 2;
    ub1* const tertiary = out.data() + key.size() / 4 * 3;
    // Each level has a start and a next position, and the two are equal while the level is empty.
    lxuckeybuf parts{out.data(), out.data(), secondary, secondary, tertiary, tertiary};
    for (const ub4 value : values) {
      EXPECT_EQ(lxsucPushKeysToBuf(out.data(), out.size(), LX_KEY_FULL, value, 0, &parts,
                                   sorting.object()),
                0U);
    }
    // Closing the gaps between the sections must give the length of the library's key, with no
    // byte left over.
    EXPECT_EQ(lxsucShiftBuf(out.data(), out.size(), LX_KEY_FULL, &parts, false, sorting.glo()),
              key.size());
    EXPECT_EQ(out.text(), key) << sort;

    // The list read back from a key ends in a 0, so the gathered values get one too. The match
    // below is given the list with this end mark.
    values.push_back(0);
    std::vector<ub4> from_key(key.size() + 1);
    from_key.resize(lxpCnvColKey(from_key.data(), from_key.size(), key.data(), key.size()));
    EXPECT_EQ(from_key, values) << sort;
    ub4 length = 0;
    // The loop above has used up the cursor, so it is opened again at the start of the text.
    lxmcpen(text, strlen(text), &cursor, sorting.handle(), sorting.glo());
    EXPECT_TRUE(lxpMulRightEqlMatch(&cursor, values.data(), values.size(), &length, 0,
                                    sorting.collation(), sorting.glo()));
    EXPECT_EQ(length, strlen(text));
  }
}

TEST(UcaTrimming, LeavesWhatHasWeight) {
  // Counted in bytes, a is at 2, b at 3, c at 5 and the hyphen at 7. With mode 0 only the front is
  // trimmed, giving 2 to 8. LXUCA_TRIM_END also cuts the blank and the hyphen behind c, giving 2
  // to 6, while the blank inside stays. At four levels blanks and hyphens have weight, so nothing
  // goes.
  const std::tuple<const char*, ub4, size_t, size_t> cases[] = {
      {"UCA1400_ROOT_S1_VS", 0, 2, 8},
      {"UCA1400_ROOT_S1_VS", LXUCA_TRIM_END, 2, 6},
      {"UCA1400_ROOT_S4_VS", LXUCA_TRIM_END, 0, 8}};
  for (const auto& [sort, mode, first, last] : cases) {
    const Sorting sorting(sort);
    const ExactBuffer text("  ab c -");
    const ub1* start = nullptr;
    const ub1* end = nullptr;
    const ub1* result = lxucaFindTrimPosition(&start, &end, text.data(), text.size(), mode,
                                              sorting.handle(), sorting.collation(), sorting.glo());
    EXPECT_EQ(start, text.data() + first) << sort;
    EXPECT_EQ(end, text.data() + last) << sort;
    // The return value repeats the end only if something was cut there, and is null otherwise.
    EXPECT_EQ(result, last == text.size() ? nullptr : end);
  }
}

TEST(SearchesOfOneKind, FindWhatTheChoiceAmongThemFinds) {
  const std::pair<const char*, decltype(&lxpBinMatch)> kinds[] = {{"BINARY", lxpBinMatch},
                                                                  {"GERMAN", lxpMonoLinMatch},
                                                                  {"MULTILINGUAL", lxpMulLinMatch},
                                                                  {"UCA1400_ROOT", lxpUCALinMatch}};
  for (const auto& [sort, search] : kinds) {
    const Sorting sorting(sort);
    for (const std::string_view pattern : {"ss", "e\u0301", "É", "x"}) {
      const std::string_view text = "Maße é";
      // A search moves its cursors, so both are opened anew for each pattern.
      lxmcur cursors[2];
      lxmcpen(text.data(), text.size(), &cursors[0], sorting.handle(), sorting.glo());
      lxmcpen(pattern.data(), pattern.size(), &cursors[1], sorting.handle(), sorting.glo());
      // The zeros matter when nothing is found: positions that neither search writes still compare
      // equal.
      ub4 found[4] = {};
      const boolean matches =
          search(&cursors[0], text.size(), &cursors[1], pattern.size(), &found[0], &found[1],
                 LX_COMPARE_IGNORE_CASE, sorting.handle(), sorting.collation(), sorting.glo());
      EXPECT_EQ(lxpLinMatch(text.data(), text.size(), pattern.data(), pattern.size(), &found[2],
                            &found[3], LX_COMPARE_IGNORE_CASE, sorting.handle(),
                            sorting.collation(), sorting.glo()),
                matches)
          << sort << " " << pattern;
      EXPECT_EQ(std::pair(found[0], found[1]), std::pair(found[2], found[3]));
    }
  }
}

TEST(MonolingualKeys, MatchWholeCharactersOnly) {
  const Sorting sorting("CZECH");
  const auto length_of = [&](std::string_view text, std::string_view pattern) {
    // There is one slot more than the eight that the call below is told of.
    lxmonokey keys[9];
    const size_t count =
        lxpCnvMonoKeys(pattern.data(), pattern.size(), keys, 8, LX_COMPARE_IGNORE_CASE,
                       sorting.handle(), sorting.collation(), sorting.glo());
    const ExactBuffer bytes(text);
    // No case here expects 99, so a length that is never written shows up as a failure.
    ub4 length = 99;
    lxpMonoRightEqlMatch(bytes.data(), bytes.size(), keys, count, &length, LX_COMPARE_IGNORE_CASE,
                         sorting.handle(), sorting.collation(), sorting.glo());
    return length;
  };
  // A matches a without regard to case, and ß matches ss. The match covers one, two and one bytes,
  // 4 in all.
  EXPECT_EQ(length_of("Aß.x", "ass."), 4U);
  // In Czech ch is a letter of its own, so a match that ended after its c would cut it in half.
  EXPECT_EQ(length_of("ach", "ac"), 0U);
  // The stray lead byte at the end begins no whole character, and it does not undo the match of
  // the two bytes before it.
  EXPECT_EQ(length_of("ac\xC3", "ac"), 2U);
}

TEST(Hangul, ComposesAndDecomposes) {
  const Units jamo = {0x1100, 0x1161, 0x11A8, 0xAC00, 0x11C3, 'a'};
  Units out(6);
  size_t count = 0;
  size_t index = 0;
  size_t last = 0;
  // The first three jamo give U+AC00 + 1 = U+AC01, since U+11A8 is the first of the trailing
  // consonants. U+11C3 lies past the last one that a syllable can take, so U+AC00 stays as it is.
  // The a is no jamo and ends the run, which leaves index at 5.
  out.resize(lxujmc(out.data(), &count, jamo.data(), &last, &index, jamo.size()));
  EXPECT_EQ(out, (Units{0xAC01, 0xAC00, 0x11C3}));
  EXPECT_EQ(index, 5U);

  Units parts(4);
  count = index = 0;
  // The first syllable fills three of the four places. The second needs two, so the call fails
  // without writing half of it, and the last place is still 0.
  EXPECT_EQ(lxujmd(parts.data(), &count, parts.size(), out.data(), &index, out.size()), -1);
  EXPECT_EQ(parts, (Units{0x1100, 0x1161, 0x11A8, 0}));
}

TEST(WideUnits, KeepPairsWhole) {
  const Locale locale(".AL32UTF8");
  // A wide character here is its UTF-8 bytes packed into one number: C3 84 is U+00C4, and F0 A0 90
  // 80 is U+20400, which takes two 16-bit units.
  const lxwchar text[] = {0xC384, 0xF0A09080};
  const size_t remaining = 2;
  lxuchar out[3];
  // The folded ä takes one of the two places. Its neighbour needs both halves of a pair, so the
  // call stops at 1. With three places all three units fit.
  EXPECT_EQ(
      lxucwm2u(out, 2, text, &remaining, 2, LX_COMPARE_IGNORE_CASE, locale.handle(), locale.glo()),
      1U);
  EXPECT_EQ(out[0], 0xE4);
  EXPECT_EQ(lxucwm2u(out, 3, text, &remaining, 2, 0, locale.handle(), locale.glo()), 3U);
}

TEST(DamagedSort, IsRefusedWhenAnIndexLeadsOutsideItsTable) {
  using namespace locale;
  const bool is_oldest = with_built_versions("UCA1400") == "UCA1400";
  // The file name ends in the sort's number in hexadecimal: 0x64 is 100, 0x12c is 300, and 0x46 in
  // the table below is 70.
  const char* root_file = is_oldest ? "lx30064" : "lx3012c";
  const lxcollid root_id = is_oldest ? 100 : 300;
  const std::tuple<const char*, lxcollid, size_t, uint16_t> cases[] = {
      {"lx30046", 70, kMultilingualMappingItem, kTagExpansion},
      {"lx30046", 70, kMultilingualMappingItem, kTagContraction},
      {"lx30046", 70, kMultilingualMappingItem, kTagContext},
      {root_file, root_id, kUcaMappingItem, kTagLongPrimary},
      {root_file, root_id, kUcaMappingItem, kTagPair},
      {root_file, root_id, kUcaMappingItem, kTagExpansion},
      {root_file, root_id, kUcaMappingItem, kTagContraction},
      {root_file, root_id, kUcaMappingItem, kTagContext}};
  const DataFolder folder;
  for (const auto& test : cases) {
    const std::string original = folder.read(std::get<0>(test));
    folder.edit<lxsortobj>(std::get<0>(test), [&](lxsortobj& sort) {
      const UnitMapping* mapping = sort_item<UnitMapping>(&sort, std::get<2>(test)).data();
      // The entry for the letter a keeps a valid tag but gets the index 0xFFFF, which leads past
      // the end of the table that the tag refers to.
      const_cast<uint32_t*>(mapping->values())['a'] = tagged(std::get<3>(test), 0xFFFF);
    });
    // The area is made after the edit, so that it is built from the damaged file.
    PrivateArea area;
    EXPECT_EQ(lxpGetInternalCollationID(area.build("AMERICAN"), std::get<1>(test), area.glo()),
              LX_COLL_UNUSABLE);
    // Putting the file back leaves the next case with a single fault, its own.
    folder.write(std::get<0>(test), original);
  }
}

// U+FFC2 may lead to the first expansion even if no table value does.
TEST(DamagedSort, IsRefusedWhenItsFirstExpansionIsTooLong) {
  using namespace locale;
  const DataFolder folder;
  folder.edit<lxsortobj>("lx30049", [](lxsortobj& sort) {
    const std::span words(reinterpret_cast<uint32_t*>(&sort + 1), sort.header.lxdohvar / 4);
    // Clearing each word that refers to expansion 0 leaves U+FFC2 as the only way to it.
    std::ranges::replace(words, tagged(kTagExpansion, 0), 0U);
    // The offset counts bytes from the end of the fixed structure, so a quarter of it is the index
    // of the word. That word is the length of the first expansion, set here to one more than the
    // longest allowed.
    words[sort.offsets[kMultilingualExpansionsItem] / 4] = kLongestMultilingualExpansion + 1;
  });
  PrivateArea area;
  EXPECT_EQ(lxpGetInternalCollationID(area.build("AMERICAN"), 73, area.glo()), LX_COLL_UNUSABLE);
}

TEST(DamagedSort, StillComesToAnEndWhenAVoicingMarkDependsOnContext) {
  using namespace locale;
  const std::string name = with_built_versions("UCA1400_JAPANESE");
  const lxcollid id = lxGetCollationID(name.data(), name.size(), Locale().glo());
  char file[LX_FILE_NAME_SIZE];
  // The file is worked out from the id, because the versions that were built decide which sort the
  // name stands for.
  lxfgno(LX_OBJECT_SORT, id & LX_COLL_SORT_MASK, file);
  const DataFolder folder;
  folder.edit<lxsortobj>(file, [](lxsortobj& sort) {
    const UnitMapping* mapping = sort_item<UnitMapping>(&sort, kUcaMappingItem).data();
    // Index 0, unlike 0xFFFF above, does not lead outside the table, so the sort is accepted and
    // the comparison itself has to cope.
    const_cast<uint32_t*>(mapping->values())[mapping->index_of(0x3099)] = tagged(kTagContext, 0);
  });
  PrivateArea area;
  // The iteration mark ゝ repeats the kana before it, so its weight depends on what precedes it.
  // The voicing mark in between now asks for its own context as well.
  const std::string text = "か\u3099ゝ";
  EXPECT_EQ(
      lxsCmpStr2(text.data(), text.size(), "a", 1, 0, area.build(".AL32UTF8"), id, area.glo()), 2);
}

}  // namespace
}  // namespace tessel::test
