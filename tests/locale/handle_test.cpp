// Building handles from locale texts and from the environment.
#include <gtest/gtest.h>
#include <tesselcore/locale_settings.h>

#include <cstring>

#include "locale/format/territory.h"
#include "shipped_sets.h"
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

std::string text_of(const lxhnd* handle, lxglo* glo) {
  char text[100];
  return lxhidtolang(handle, text, sizeof text, glo);
}

TEST(LocaleText, MissingAndUnknownPartsTakeTheirDefaults) {
  // A missing or unknown territory comes from the language: german gives GERMANY. The default set
  // goes with the language too, as _FRANCE keeps US7ASCII. Where both territory and set are
  // unknown, as in GERMAN_ATLANTIS.RUNES, the strict status is the one for the set.
  const struct {
    const char* text;
    const char* lenient;
    ub4 strict_status;
  } cases[] = {
      {"", "AMERICAN_AMERICA.US7ASCII", 0},
      {"german", "GERMAN_GERMANY.ISO-8859-15", 0},
      {".al32utf8", "AMERICAN_AMERICA.AL32UTF8", 0},
      {"_FRANCE", "AMERICAN_FRANCE.US7ASCII", 0},
      {"FRENCH_.UTF8", "FRENCH_FRANCE.UTF8", 0},
      {" Canadian French _\tUnited Kingdom . IBM037 ", "CANADIAN FRENCH_UNITED KINGDOM.IBM037", 0},
      {"GERMA_FRANCE", "AMERICAN_FRANCE.US7ASCII", LX_STATUS_UNKNOWN_LANGUAGE},
      {"GERMAN_ATLANTIS", "GERMAN_GERMANY.ISO-8859-15", LX_STATUS_UNKNOWN_TERRITORY},
      {"GERMAN_ATLANTIS.RUNES", "GERMAN_GERMANY.ISO-8859-15", LX_STATUS_BAD_CHARSET},
  };
  const Locale area;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const ExactBuffer text(c.text);
    lxhnd handle;
    ASSERT_NE(lxhLaToId(text.data(), text.size(), &handle, LX_LOCALE_LENIENT, area.glo()), nullptr);
    EXPECT_EQ(text_of(&handle, area.glo()), c.lenient);
    // Reuses the handle that the lenient call just filled, so the zero slot below shows that a
    // failed strict call clears it.
    const lxhnd* strict =
        lxhLaToId(text.data(), text.size(), &handle, LX_LOCALE_STRICT, area.glo());
    EXPECT_EQ(area.status(), c.strict_status);
    EXPECT_EQ(strict == nullptr, c.strict_status != 0);
    EXPECT_EQ(handle.language_slot == 0, c.strict_status != 0);
  }
}

TEST(LocaleText, TheHandleDescribesItsCharacterSet) {
  const struct {
    const char* text;
    ub4 flags;
    ub1 width;
    size_t upper_table;
  } cases[] = {
      {"", 0x2820670, 1, 652},
      {"GERMAN.IBM037", 0x800530, 1, 652},
      {"ARABIC.ISO-8859-6", 0x28006B3, 1, 652},
      {"GERMAN.AL32UTF8", 0x12000520, 4, 652},
      {"GERMAN.GB18030", 0x22000120, 4, 652},
      {"GERMAN.IBM930", 0x40120, 2, 652},
      {"GERMAN.AL16UTF16", 0xC800120, 2, 1164},
  };
  for (const auto& c : cases) {
    const Locale locale(c.text);
    EXPECT_EQ(locale.handle()->flags, c.flags) << c.text;
    EXPECT_EQ(locale.handle()->max_width, c.width) << c.text;
    EXPECT_EQ(locale.handle()->upper_table, c.upper_table) << c.text;
    EXPECT_EQ(locale.handle()->options, 12u);
  }
  EXPECT_EQ(Locale(".ISO-2022-JP").handle()->class_table, 0u);
}

TEST(LocaleText, EveryShippedNameBuildsAHandle) {
  const Locale area;
  // The separator turns a bare name into a locale text with that one part, such as _FRANCE or
  // .UTF8, and the rest takes its defaults.
  const std::pair<ub4, std::string> groups[] = {
      {LX_ITEM_LANGUAGE_NAME, ""}, {LX_ITEM_TERRITORY, "_"}, {LX_ITEM_CHARSET, "."}};
  for (const auto& [group, separator] : groups) {
    ub4 cursor = 0;
    while (const char* name = lxhdata(group, &cursor, area.glo())) {
      const Locale locale(separator + name);
      // Items come in the locale's own character set, hence the decoding before the comparison.
      EXPECT_EQ(locale.decode(locale.item(group)), name);
      EXPECT_NE(locale.item(LX_ITEM_DATE_FORMAT), "") << name;
    }
  }
}

TEST(Territories, TheLanguagePicksTheVariant) {
  // Three variants share the id 900 and the name, and differ in language. Each has the data of a
  // shipped territory, whose id (3, 4 or 7) tells which one was picked. Dutch has no variant of
  // its own and gets the German one.
  const DataFolder folder;
  constexpr ub1 kGerman = 2, kFrench = 3, kItalian = 6;
  folder.add(LX_OBJECT_TERRITORY, 900, "ALPS", folder.read("lx10003"), kGerman, 0x02);
  folder.add(LX_OBJECT_TERRITORY, 900, "ALPS", folder.read("lx10004"), kFrench, 0x12);
  folder.add(LX_OBJECT_TERRITORY, 900, "ALPS", folder.read("lx10007"), kItalian, 0x22);
  PrivateArea area;
  for (const auto& [language, territory_id] :
       {std::pair{"GERMAN", 3u}, {"FRENCH", 4u}, {"ITALIAN", 7u}, {"DUTCH", 3u}}) {
    const lxhnd* handle = area.build(language + std::string("_ALPS"));
    ASSERT_NE(handle, nullptr) << language;
    EXPECT_EQ(lxhninfo(handle, LX_ITEM_TERRITORY_ID, area.glo()), territory_id) << language;

    // The serial form must carry the variant as well as the territory, or the copy could land in
    // another of the three slots.
    ub1 form[LX_SERIAL_HANDLE_SIZE];
    lxSerLxhnd(form, handle);
    lxhnd copy;
    ub4 status = 0;
    lxDesLxhnd(&copy, form, area.glo(), &status);
    EXPECT_EQ(copy.territory_slot, handle->territory_slot) << language;
    form[25] = 40;  // a variant that the reader lacks
    EXPECT_EQ(lxDesLxhnd(&copy, form, area.glo(), &status), 0u);
  }
  // Three objects with one name must be listed once.
  size_t listed = 0;
  ub4 cursor = 0;
  while (const char* name = lxhdata(LX_ITEM_TERRITORY, &cursor, area.glo()))
    listed += name == std::string("ALPS");
  EXPECT_EQ(listed, 1u);
}

TEST(Display, NeedsASetWithDisplayTables) {
  const Locale locale;
  char text[64];
  EXPECT_TRUE(lxhdisp("HEBREW_rtl.ISO-8859-8", 21, locale.handle(), locale.glo()));
  EXPECT_STREQ(lxhid2disp(locale.handle(), text, sizeof text, locale.glo()),
               "HEBREW_RTL.ISO-8859-8");
  EXPECT_EQ(locale.item(LX_ITEM_DISPLAY_CHARSET), "ISO-8859-8");
  // Room for nine gives eight characters and the final zero.
  EXPECT_STREQ(lxhid2disp(locale.handle(), text, 9, locale.glo()), "HEBREW_R");
  // The refused text still has an effect: the language changes to English and the set is emptied,
  // while the direction stays RTL.
  EXPECT_FALSE(lxhdisp("ENGLISH_LTR.AL32UTF8", 20, locale.handle(), locale.glo()));
  EXPECT_STREQ(lxhid2disp(locale.handle(), text, sizeof text, locale.glo()), "ENGLISH_RTL.");
}

// The library saves what it built from the environment beyond the single call, so each test starts
// and ends by dropping it; otherwise one test's locale would show up in the next.
class Environment : public testing::Test {
 protected:
  Environment() { lxhclrsave(); }
  ~Environment() override {
    lxhclrsave();
    use_install_root();
  }

  bool build(ub4 mode) { return lxhLangEnv(locale_.handle(), mode, locale_.glo()) != nullptr; }
  std::string text() { return text_of(locale_.handle(), locale_.glo()); }

  const Locale locale_;
};

TEST_F(Environment, IsReadOnceUntilItIsForgotten) {
  // Without NLS_LANG these two modes give no handle, yet the environment now counts as read. So
  // the lenient call after the setenv still gives the defaults, until lxhclrsave.
  EXPECT_FALSE(build(LX_ENVIRONMENT_REQUIRED));
  EXPECT_FALSE(build(LX_ENVIRONMENT_STRICT));
  setenv("NLS_LANG", "GERMAN", 1);
  ASSERT_TRUE(build(LX_ENVIRONMENT_LENIENT));
  EXPECT_EQ(text(), "AMERICAN_AMERICA.US7ASCII");
  lxhclrsave();
  for (const ub4 mode : {LX_ENVIRONMENT_STRICT, LX_ENVIRONMENT_REQUIRED, LX_ENVIRONMENT_LENIENT}) {
    ASSERT_TRUE(build(mode));
    EXPECT_EQ(text(), "GERMAN_GERMANY.ISO-8859-15");
    // Comes too late for the modes that follow, which answer from the saved German handle.
    setenv("NLS_LANG", "FRENCH", 1);
  }
}

TEST_F(Environment, AStrictFailureIsRemembered) {
  setenv("NLS_LANG", "GERMAN_ATLANTIS", 1);
  // The second round shows that the lenient build in between has not replaced the remembered
  // strict failure. The lenient call reports the unknown territory too, although it gives a
  // handle.
  for (int round = 0; round < 2; ++round) {
    EXPECT_FALSE(build(LX_ENVIRONMENT_STRICT));
    EXPECT_EQ(locale_.status(), LX_STATUS_UNKNOWN_TERRITORY);
    EXPECT_TRUE(build(LX_ENVIRONMENT_LENIENT));
    EXPECT_EQ(locale_.status(), LX_STATUS_UNKNOWN_TERRITORY);
  }
}

TEST_F(Environment, SettingsApplyInTheirOrderAndRefusedOnesAreSkipped) {
  // The order of this list has no meaning, since the environment is looked up by name. The dual
  // currency must end as D in spite of the U, the empty currency leaves the €, nonsense leaves
  // BINARY, and the date language changes the names of days but not the German word for yes.
  const std::pair<const char*, const char*> settings[] = {
      {"NLS_LIST_SEPARATOR", "|"}, {"NLS_CALENDAR", "Persian"}, {"NLS_DATE_FORMAT", "YYYY"},
      {"NLS_UNION_CURRENCY", "U"}, {"NLS_DUAL_CURRENCY", "D"},  {"NLS_CURRENCY", ""},
      {"NLS_SORT", "binary_ai"},   {"NLS_COMP", "nonsense"},    {"NLS_DATE_LANGUAGE", "FRENCH"},
  };
  for (const auto& [name, value] : settings) setenv(name, value, 1);
  const std::pair<ub4, const char*> expected[] = {
      {LX_ITEM_CALENDAR, "Persian"}, {LX_ITEM_DATE_FORMAT, "YYYY"}, {LX_ITEM_DUAL_CURRENCY, "D"},
      {LX_ITEM_CURRENCY, "€"},       {LX_ITEM_SORT, "BINARY_AI"},   {LX_ITEM_COMPARISON, "BINARY"},
      {LX_ITEM_DAY, "dimanche"},     {LX_ITEM_YES, "ja"},           {LX_ITEM_LIST_SEPARATOR, "|"},
  };
  for (const char* locale : {"GERMAN.AL32UTF8", "GERMAN.AL16UTF16"}) {
    setenv("NLS_LANG", locale, 1);
    lxhclrsave();
    ASSERT_TRUE(build(LX_ENVIRONMENT_LENIENT));
    for (const auto& [item, text] : expected)
      EXPECT_EQ(locale_.decode(locale_.item(item)), text) << locale;
  }
}

TEST_F(Environment, TheStatusOfARefusedValueOutlivesTheLaterOnes) {
  // This value is refused and the next two are not; accepting them must not wipe the status that
  // it left.
  setenv("NLS_COMP", "nonsense", 1);
  setenv("NLS_DUAL_CURRENCY", "D", 1);
  setenv("NLS_TIME_FORMAT", "HH24", 1);
  for (const std::string& set : shipped_sets()) {
    setenv("NLS_LANG", ("." + set).c_str(), 1);
    lxhclrsave();
    ASSERT_TRUE(build(LX_ENVIRONMENT_LENIENT)) << set;
    EXPECT_EQ(locale_.status(), 29u) << set;
  }
}

TEST_F(Environment, ARefusedValueLeavesAStatusAndTheDefault) {
  const std::string too_long(300, 'x');
  // Each row has a value that its variable refuses and the item it would have changed. The value
  // \"..\" for instance would name one character for two purposes.
  const std::tuple<const char*, const char*, ub4> cases[] = {
      {"NLS_CURRENCY", "-", LX_ITEM_CURRENCY},
      {"NLS_ISO_CURRENCY", "ATLANTIS", LX_ITEM_ISO_CURRENCY},
      {"NLS_CALENDAR", "Mayan", LX_ITEM_CALENDAR},
      {"NLS_DATE_FORMAT", too_long.c_str(), LX_ITEM_DATE_FORMAT},
      {"NLS_DATE_LANGUAGE", "KLINGON", LX_ITEM_DATE_LANGUAGE},
      {"NLS_NUMERIC_CHARACTERS", "',.'", LX_ITEM_NUMERIC_CHARACTERS},
      {"NLS_NUMERIC_CHARACTERS", "..", LX_ITEM_NUMERIC_CHARACTERS},
      {"NLS_MONETARY_CHARACTERS", "',.'", LX_ITEM_MONETARY_CHARACTERS},
      {"NLS_LIST_SEPARATOR", ";;", LX_ITEM_LIST_SEPARATOR},
      {"NLS_SORT", "KLINGON", LX_ITEM_SORT},
      {"NLS_STORAGE_ORDER", "x", LX_ITEM_STORAGE_ORDER},
      {"NLS_COMP", "x", LX_ITEM_COMPARISON},
      {"NLS_LENGTH_SEMANTICS", "x", LX_ITEM_LENGTH_SEMANTICS},
      {"NCHAR_CONV_EXCP", "x", LX_ITEM_NCHAR_CONV_EXCP},
      {"NCHAR_IMP_CONV", "x", LX_ITEM_NCHAR_IMP_CONV},
      {"NLS_DUAL_CURRENCY", "1F", LX_ITEM_DUAL_CURRENCY},
      {"NLS_DISPLAY", "GERMAN_LTR.AL32UTF8", LX_ITEM_DISPLAY_CHARSET}};
  for (const char* set : {".US7ASCII", ".AL32UTF8", ".AL16UTF16"}) {
    setenv("NLS_LANG", set, 1);
    const Locale untouched(set);
    for (const auto& [name, value, item] : cases) {
      setenv(name, value, 1);
      lxhclrsave();
      // The first call reads the environment and the second answers from the saved handle; both
      // must report the refusal.
      for (int call = 0; call < 2; ++call) {
        lxhninfo(untouched.handle(), LX_ITEM_LANGUAGE_ID, locale_.glo());  // clears the status
        ASSERT_TRUE(build(LX_ENVIRONMENT_LENIENT));
        EXPECT_NE(locale_.status(), LX_STATUS_OK) << name;
      }
      EXPECT_EQ(locale_.item(item), untouched.item(item)) << name;
      // Otherwise the next row would be built with this refusal as well and could pass on its
      // status.
      unsetenv(name);
    }
  }
}

TEST_F(Environment, DoubleQuotesAroundAValueAreNoPartOfIt) {
  // One outer pair is dropped. In the time format the first and the last quote belong to two
  // separate literals, one before HH24 and one after it, so that value stays as it is.
  const std::tuple<const char*, const char*, ub4, const char*> cases[] = {
      {"NLS_LANG", "\"GERMAN_FRANCE.AL32UTF8\"", LX_ITEM_TERRITORY, "FRANCE"},
      {"NLS_NUMERIC_CHARACTERS", "\".'\"", LX_ITEM_NUMERIC_CHARACTERS, ".'"},
      {"NLS_DATE_FORMAT", "\"YYYY-MM-DD\"", LX_ITEM_DATE_FORMAT, "YYYY-MM-DD"},
      {"NLS_TIME_FORMAT", "\"at \"HH24\" h\"", LX_ITEM_TIME_FORMAT, "\"at \"HH24\" h\""},
      {"NLS_SORT", "\"BINARY_CI\"", LX_ITEM_SORT, "BINARY_CI"}};
  for (const auto& [name, value, item, text] : cases) setenv(name, value, 1);
  ASSERT_TRUE(build(LX_ENVIRONMENT_STRICT));
  EXPECT_EQ(locale_.status(), LX_STATUS_OK);
  for (const auto& [name, value, item, text] : cases) EXPECT_EQ(locale_.item(item), text);
}

TEST_F(Environment, AHandleThatCouldNotBeBuiltIsNotSaved) {
  setenv("NLS_LANG", "GERMAN", 1);
  const DataFolder folder;
  // Takes away the data of the German language, so the build fails in loading and not in reading
  // the locale text.
  folder.remove("lx00002");
  PrivateArea area;
  lxhnd handle;
  EXPECT_EQ(lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, area.glo()), nullptr);
  EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);
  unsetenv("VLM_NLS10");
  ASSERT_TRUE(build(LX_ENVIRONMENT_REQUIRED));
  EXPECT_EQ(text(), "GERMAN_GERMANY.ISO-8859-15");

  // The saved handle's slots mean nothing in the built-in list.
  lxglo built_in;
  lxinitc(&built_in, lxdoblx(), nullptr, 0);
  // The built-in list is not given the saved German handle; lenient mode then falls back to the
  // defaults instead of failing.
  EXPECT_EQ(lxhLangEnv(&handle, LX_ENVIRONMENT_REQUIRED, &built_in), nullptr);
  ASSERT_NE(lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, &built_in), nullptr);
  EXPECT_EQ(text_of(&handle, &built_in), "AMERICAN_AMERICA.US7ASCII");
}

TEST_F(Environment, AnAreaThatWasOnlyZeroedGivesNoHandle) {
  lxglo zeroed = {};
  lxhnd handle;
  // The length 0 does not mean an empty text here: LX_LOCALE_TERMINATED has it end at its zero
  // byte.
  EXPECT_EQ(lxhLaToId("GERMAN", 0, &handle, LX_LOCALE_TERMINATED, &zeroed), nullptr);
  EXPECT_EQ(zeroed.lxgloloc.lxlocerr, LX_STATUS_LOAD_FAILED);
  for (const bool is_saved : {false, true}) {
    // The first pass has nothing saved. The second has a saved handle, which must not be handed to
    // an area without data either.
    ASSERT_TRUE(!is_saved || build(LX_ENVIRONMENT_LENIENT));
    EXPECT_EQ(lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, &zeroed), nullptr);
  }
}

TEST_F(Environment, ACheckedLocaleIsBuiltAgainAfterAnyFailedAllocation) {
  setenv("NLS_LANG", "GERMAN_GERMANY.AL32UTF8", 1);
  setenv("NLS_SORT", "FRENCH", 1);
  // The failure moves from the first allocation to the eighth, one further each round, to hit
  // different points of the build.
  for (size_t allowed = 0; allowed < 8; ++allowed) {
    lxhclrsave();
    CountingLoader loader;
    PrivateArea area(loader.table());
    // Set after the area exists, so that the allocations made for it are not counted.
    loader.fail_after(allowed);
    lxhnd handle;
    lxhLangEnv(&handle, LX_ENVIRONMENT_STRICT, area.glo());
    loader.fail_after(SIZE_MAX);
    // Clears what the first call may have left, so the text below stems from the second.
    handle = {};
    ASSERT_NE(lxhLangEnv(&handle, LX_ENVIRONMENT_STRICT, area.glo()), nullptr);
    EXPECT_EQ(text_of(&handle, area.glo()), "GERMAN_GERMANY.AL32UTF8") << allowed;
  }
}

TEST_F(Environment, TheSavedHandleIsNotForDataWithOtherSlots) {
  setenv("NLS_LANG", "GERMAN_FRANCE.AL32UTF8", 1);
  ASSERT_TRUE(build(LX_ENVIRONMENT_LENIENT));
  const DataFolder folder;
  // One more language moves the slots of the others, so a slot number saved with the shipped data
  // now points elsewhere.
  folder.add(LX_OBJECT_LANGUAGE, 1, "SHIFTS ALL SLOTS", folder.read("lx00001"));
  PrivateArea other;
  lxhnd handle;
  EXPECT_EQ(lxhLangEnv(&handle, LX_ENVIRONMENT_REQUIRED, other.glo()), nullptr);
  EXPECT_EQ(other.status(), LX_STATUS_LOAD_FAILED);
  ASSERT_NE(lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, other.glo()), nullptr);
  EXPECT_EQ(text_of(&handle, other.glo()), "GERMAN_FRANCE.AL32UTF8");
}

TEST_F(Environment, TheSavedHandleIsNotForOtherDataAtTheSameAddress) {
  setenv("NLS_LANG", "GERMAN_FRANCE.ISO-8859-15", 1);
  // The host's own memory, which it may use again without a word.
  struct Memory {
    char blocks[16][100'000];
    size_t used = 0;
  };
  const auto memory = std::make_unique<Memory>();
  // Hands out the next block whatever size is asked for, so one copy may take at most 16 blocks of
  // up to 100'000 bytes.
  const lxlmem host = {[](void* context, size_t) -> void* {
                         auto& from = *static_cast<Memory*>(context);
                         return from.blocks[from.used++];
                       },
                       memory.get()};
  const auto text_in_copy = [&] {
    PrivateArea original;
    EXPECT_NE(original.build("GERMAN_FRANCE.ISO-8859-15"), nullptr);
    // Starts the blocks over, so that the second copy of the list lies where the first did.
    memory->used = 0;
    lxglo copy;
    lxinitc(&copy, lxlcpol(original.list(), &host), nullptr, 0);
    lxhnd handle;
    EXPECT_NE(lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, &copy), nullptr);
    return text_of(&handle, &copy);
  };
  EXPECT_EQ(text_in_copy(), "GERMAN_FRANCE.ISO-8859-15");
  const DataFolder folder;
  folder.add(LX_OBJECT_LANGUAGE, 1, "SHIFTS ALL SLOTS", folder.read("lx00001"));
  // A check of the address alone would take the old handle for this list and read the wrong slots.
  EXPECT_EQ(text_in_copy(), "GERMAN_FRANCE.ISO-8859-15");
}

TEST_F(Environment, TheNationalCharacterSet) {
  // RUNES is unknown and becomes set 1 in lenient mode, while AL16UTF16LE is refused even then.
  const struct {
    const char* name;
    bool lenient;
    ub2 id;  // 0: refused
  } cases[] = {{"AL16UTF16", false, 2000},
               {"RUNES", true, 1},
               {"RUNES", false, 0},
               {"AL16UTF16LE", true, 0}};
  for (const auto& c : cases) {
    setenv("NLS_NCHAR", c.name, 1);
    // Nothing is forgotten between the rows, yet each must see its own value, so this variable has
    // to be read at each call.
    const lxhnd* handle = lxhnlangid(locale_.handle(), c.lenient, locale_.glo());
    EXPECT_EQ(handle == nullptr ? 0 : lxhcsn(handle, locale_.glo()), c.id) << c.name;
    EXPECT_TRUE(handle != nullptr || locale_.status() == LX_STATUS_BAD_CHARSET);
  }
}

}  // namespace
}  // namespace tessel::test
