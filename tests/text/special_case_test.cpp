// The special rows of a linguistic sort, on a small sort made for the purpose and on real ones.
#include <tesselcore/locale_tables.h>
#include <tesselcore/wide_character.h>

#include <numeric>
#include <random>

#include "locale/format/boot.h"
#include "locale/format/sort.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

// A sort header with its tables directly behind it. The offsets count from the end of `fixed`,
// where `upper` has offset 0, so the members have to keep this order. A row holds the one or two
// characters it replaces (0 in the second place when there is one), then the replacement, then the
// lengths of both.
struct SmallSort {
  lxsortobj fixed = {};
  lxspecial upper[2] = {{'C', 'H', {'C', 'h'}, 2, 2}, {u'ß', 0, {'S', 'S'}, 1, 2}};
  lxspecial lower[1] = {{u'ä', 0, {'a', 'e'}, 1, 2}};
  lxspecial base[1] = {{u'æ', 0, {'a', 'e'}, 1, 2}};
  locale::SortPage page = {0, 0, sizeof page};
  ub2 letters[256];

  SmallSort() {
    using namespace locale;
    fixed.flags = kSortSpecialUpperCase | kSortSpecialLowerCase | kSortSpecialBaseLetters;
    const uint32_t sizes[8] = {
        0, 0, sizeof upper, sizeof lower, sizeof base, 0, 0, sizeof page + sizeof letters};
    // Turns the sizes into boundaries: offsets[0] stays 0 and offsets[i + 1] is the end of table i
    // and the start of the next. Tables 0 and 1 are empty, so table 2, `upper`, starts at 0, table
    // 3 at sizeof upper and table 4 behind both.
    std::partial_sum(sizes, sizes + 8, fixed.offsets + 1);
    const uint16_t counts[8] = {0, 0, 2, 1, 1, 0, 0, 1};
    std::copy_n(counts, 8, fixed.counts);
    std::iota(letters, letters + 256, 0);
    // A one-to-one replacement needs no row: each other letter of the page maps to itself.
    letters[u'é'] = 'e';
  }
};

// Converts through a copy of the object list in which `sort` is the one sort.
std::string converted(const SetLocale& set, SmallSort& sort, std::string_view utf8, ub4 operation,
                      size_t size = 40) {
  const std::string text = set.encode(utf8);
  lxlobl** const shared = set.glo()->lxgloshr.lxshrobl;
  lxbooth boot = *static_cast<lxbooth*>((*shared)[0]);
  // The objects before the first sort keep their places, and the sort goes into the slot where the
  // sorts began. Raising the next start to slot + 1 makes it the one sort in the list. The boot
  // object is copied because these starts would otherwise change for all users of the shared list.
  const ub2 slot = boot.starts[LX_OBJECT_SORT];
  std::vector<lxlobl> objects(*shared, *shared + slot);
  boot.starts[LX_OBJECT_SORT + 1] = slot + 1;
  objects[0] = &boot;
  objects.push_back(&sort);
  lxlobl* list = objects.data();

  set.handle()->sort_slot = slot;
  set.glo()->lxgloshr.lxshrobl = &list;
  const std::string result = output_of(lxsCnvCase, set, text, operation | kRaw, size);
  // `list` and `boot` live on this stack, so the shared list has to be back before the return. The
  // handle keeps its slot.
  set.glo()->lxgloshr.lxshrobl = shared;
  return set.decode(result);
}

// Keys are compared in the converted case: "chc" meets the row for C and H and gives "Ch", then a
// plain "C". In initial capitals a word's first letter looks in `upper` and the others in `lower`,
// so "CHÄT" gives "Chaet", while "Äß" finds no row in either place and stays.
TEST(SpecialCase, RowsReplaceOneOrTwoCharacters) {
  const struct {
    ub4 operation;
    const char *text, *result;
  } cases[] = {{LX_CASE_UPPER, "straße chc", "STRASSE ChC"},
               {LX_CASE_UPPER | LX_CASE_PLAIN, "straße chc", "STRAßE CHC"},
               {LX_CASE_LOWER, "BÄR", "baer"},
               {LX_CASE_INITIAL_CAPITALS, "CHÄT Äß", "Chaet Äß"},
               {LX_CASE_BASE_LETTERS, "Cæsé", "Caese"}};
  for (const char* name : {"ISO-8859-1", "AL32UTF8", "UTFE", "AL16UTF16", "GB18030"}) {
    const SetLocale set(name);
    SmallSort sort;
    for (const auto& each : cases) {
      EXPECT_EQ(converted(set, sort, each.text, each.operation), each.result) << name;
    }
    // A replacement is written whole or not at all: in a set of single bytes the first S would
    // still fit behind the A.
    EXPECT_EQ(converted(set, sort, "aß", LX_CASE_UPPER, 2), "A");
    EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  }
}

// The German sort expands ß and the French one leaves it. The Turkish sort pairs i with İ and ı
// with I, so that "iI ıİ" in initial capitals gives "İı Ii".
TEST(SpecialCase, TheShippedSortsHaveTheirLanguagesRulesInEverySet) {
  const struct {
    const char* sort;
    ub4 operation;
    const char *text, *result;
  } cases[] = {{"GERMAN", LX_CASE_UPPER, "Straße", "STRASSE"},
               {"FRENCH", LX_CASE_UPPER, "Straße", "STRAßE"},
               {"TURKISH", LX_CASE_UPPER, "iı", "İI"},
               {"TURKISH", LX_CASE_LOWER, "İI", "iı"},
               {"TURKISH", LX_CASE_INITIAL_CAPITALS, "iI ıİ", "İı Ii"}};
  for (const char* name : {"ISO-8859-9", "AL32UTF8", "UTF8", "UTFE", "AL16UTF16", "AL16UTF16LE",
                           "GB18030", "EUC-JP", "IBM1026"}) {
    SetLocale set(name);
    for (const auto& each : cases) {
      set.set(LX_ITEM_SORT, each.sort);
      EXPECT_EQ(
          set.decode(output_of(lxsCnvCase, set, set.encode(each.text), each.operation | kRaw)),
          each.result)
          << name << ' ' << each.sort;
    }
  }
}

// Most of a text goes by in blocks or in runs, wherever its unusual characters stand.
TEST(SpecialCase, ATextConvertsAsItsCharactersDo) {
  const std::string_view characters[] = {"a", "Z",  "i",  "I",  "I\u0307", "ı", "ß",
                                         "ö", "Ő",  "ő",  "č",  "ж",       "Я", "ω",
                                         "ǆ", "漢", "か", "ｂ", "𐐨",       "1", " "};
  // The fixed seed repeats the same texts in each run.
  std::mt19937 random(7);
  for (const char* name : {"ISO-8859-9", "AL32UTF8", "UTF8", "UTFE", "AL16UTF16", "AL16UTF16LE",
                           "GB18030", "SHIFT-JIS", "EUC-JP", "IBM930", "IBM1026"}) {
    for (const char* sort : {"BINARY", "GERMAN", "TURKISH"}) {
      SetLocale set(name);
      set.set(LX_ITEM_SORT, sort);
      for (const ub4 operation : {LX_CASE_UPPER, LX_CASE_LOWER}) {
        const auto convert = [&](std::string_view text) {
          // 100 characters of three bytes need 300 bytes, more than the default room of 200.
          return set.decode(output_of(lxsCnvCase, set, set.encode(text), operation | kRaw, 2000));
        };
        // Draws come from the first `variety` entries only. One entry gives 100 times "a", and
        // each further one breaks the runs with another kind of character, up to all 21.
        for (size_t variety = 1; variety <= std::size(characters); ++variety) {
          std::string text;
          std::string expected;
          for (size_t count = 0; count < 100; ++count) {
            const std::string_view character = characters[random() % variety];
            text += character;
            expected += convert(character);
          }
          ASSERT_EQ(convert(text), expected) << name << ' ' << sort;
        }
      }
    }
  }
}

// The handle is set to GERMAN, so a result other than "ISS" shows that the id was used instead. An
// id that names no sort writes nothing. The four bytes of room are just enough for "İß" in
// AL32UTF8, two for each letter.
TEST(SpecialCase, AnExplicitCollationTakesThePlaceOfTheHandles) {
  constexpr ub4 kGerman = 2;
  constexpr ub4 kTurkish = 15;
  const std::pair<ub4, const char*> cases[] = {{kGerman, "ISS"},
                                               {kTurkish, "İß"},
                                               {kTurkish | LX_COLL_CASE_INSENSITIVE, "İß"},
                                               {LX_COLL_USING_NLS_SORT, "ISS"},
                                               {LX_COLL_BINARY, "Iß"},
                                               {12345, ""}};
  for (const char* name : {"ISO-8859-9", "AL32UTF8"}) {
    SetLocale set(name);
    set.set(LX_ITEM_SORT, "GERMAN");
    for (const auto& [id, result] : cases) {
      Cursor in(set, set.encode("iß"));
      Cursor out(set, 4);
      const ExactBuffer buffer(4);
      const size_t written = lxsCnvCase2(buffer.data(), 4, in.start, in.length,
                                         LX_CASE_UPPER | kRaw, set.handle(), id, set.glo());
      EXPECT_EQ(set.decode(buffer.text(written)), result) << name << ' ' << id;
      lxoCnvCase2(&out, 4, &in, in.length, LX_CASE_UPPER | kRaw, id, set.glo());
      EXPECT_EQ(set.decode(out.passed()), result) << name << ' ' << id;
    }
  }
}

TEST(SpecialCase, ARowWhoseLettersTheSetLacksIsNotUsed) {
  SetLocale set("ISO-8859-1");
  set.set(LX_ITEM_SORT, "TURKISH");
  EXPECT_EQ(output_of(lxsCnvCase, set, "i", LX_CASE_UPPER | kRaw), "I");
  std::string in_place = "iki tilki";
  lxsCnvCase(in_place.data(), in_place.size(), in_place.data(), in_place.size(),
             LX_CASE_UPPER | kRaw, set.handle(), set.glo());
  EXPECT_EQ(in_place, "IKI TILKI");
  const lxwchar wide[] = {'i', 0};
  lxwchar upper[2] = {};
  lxwCnvCase(upper, wide, LX_CASE_UPPER | LX_WIDE_CASE_LINGUISTIC, set.handle(), set.glo());
  EXPECT_EQ(upper[0], lxwchar{'I'});
}

}  // namespace
}  // namespace tessel::test
