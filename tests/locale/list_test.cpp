// The shared list, private lists, loader tables and copies.
#include <gtest/gtest.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/locale_settings.h>

#include <cstring>
#include <utility>
#include <vector>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

// The text is copied into the string before the local buffer goes, so the result outlives the
// call.
std::string item_of(const lxhnd* handle, ub4 item, lxglo* glo) {
  char text[100];
  return reinterpret_cast<char*>(lxhlinfo(handle, item, text, sizeof text, glo));
}

TEST(SharedList, LivesUntilItsLastReferenceGoes) {
  CountingLoader loader;
  // Starting from 1 makes the check below prove that lxlinit wrote a zero.
  ub4 error = 1;
  lxlobl* list = lxlinit(loader.table(), 1, &error);
  ASSERT_EQ(error, 0u);
  // While a shared list exists, asking for one returns the same list, even without a loader table.
  EXPECT_EQ(lxlinit(nullptr, 1, nullptr), list);

  lxglo borrower;
  lxinitc(&borrower, nullptr, nullptr, 0);
  EXPECT_EQ(shared_references(), 2u);
  lxglo saver;
  // With 1 as its last argument this adds no reference: the count stays at 2, and the two lxlterm
  // calls below are enough to free the list.
  lxinitc(&saver, list, nullptr, 1);
  EXPECT_EQ(shared_references(), 2u);
  // A set is loaded so that the list owns blocks beyond its own, all of which must be gone at the
  // end.
  ASSERT_NE(lxhci2h(LX_CHARSET_AL32UTF8, &borrower), nullptr);

  lxlobl* shared = nullptr;
  lxlfn* table = nullptr;
  EXPECT_TRUE(lxlGetObl(&shared, &table));
  EXPECT_EQ(table, loader.table());
  lxlterm(&borrower);
  EXPECT_TRUE(lxlsaved());
  lxlterm(&saver);
  EXPECT_FALSE(lxlsaved());
  EXPECT_EQ(loader.live_blocks(), 0u);
  // Ending an area again when nothing is shared any more is allowed and returns 1.
  EXPECT_EQ(lxlterm(&saver), 1);
}

TEST(SharedList, APrivateListIsFreedByLxltermOnlyWhileOneIsShared) {
  CountingLoader loader;
  ub4 error = 0;
  lxglo own;
  // The 0 passed to lxlinit asks for a private list, one that other areas don't find.
  lxinitc(&own, lxlinit(loader.table(), 0, &error), loader.table(), 0);
  lxlterm(&own);
  // Without a shared list lxlterm leaves the private one alone, blocks and all. The same call
  // frees it below, once another area shares a list.
  EXPECT_NE(loader.live_blocks(), 0u);

  lxglo sharing;
  lxinitsc(&sharing, nullptr, nullptr);
  lxlterm(&own);
  EXPECT_EQ(loader.live_blocks(), 0u);
  // Freeing the private list must not use up the reference that the other area holds on the shared
  // one.
  EXPECT_EQ(shared_references(), 1u);
  lxlterm(&sharing);
}

TEST(SharedList, IsLoadedAndFreedThroughItsOwnTableByEveryArea) {
  CountingLoader loader;
  ub4 error = 0;
  lxglo first;
  lxinitc(&first, lxlinit(loader.table(), 1, &error), nullptr, 0);
  lxglo other;
  lxinitsc(&other, nullptr, nullptr);
  // This area was given no table, so the load has to go through the one that the shared list was
  // created with.
  EXPECT_NE(lxhci2h(LX_CHARSET_AL32UTF8, &other), nullptr);
  CountingLoader later;
  lxglo saver;
  // Neither a null list nor the shared list itself, passed with another table, may replace the
  // list's own table; otherwise blocks would be freed by a loader that did not allocate them.
  for (lxlobl* list : {static_cast<lxlobl*>(nullptr), first.lxgloshr.lxshrrsv})
    lxinitc(&saver, list, later.table(), 1);
  // The list stays while the second area still refers to it, and goes with that area's lxlterm.
  lxlterm(&first);
  EXPECT_NE(loader.live_blocks(), 0u);
  lxlterm(&other);
  EXPECT_EQ(loader.live_blocks(), 0u);
}

TEST(SharedList, AHostCanSetItAsideAndBringItBack) {
  lxglo glo;
  lxinitc(&glo, nullptr, nullptr, 0);
  size_t state[3];
  // The state must be stored before lxlfterm. That call must not free the stored list, because
  // restoring leads back to it with its one reference intact.
  slxlstore(state);
  lxlfterm(nullptr);
  EXPECT_FALSE(lxlsaved());
  slxlrestore(state);
  EXPECT_EQ(shared_references(), 1u);
  lxlterm(&glo);
}

TEST(Area, CanFollowTheCallersVariable) {
  lxlobl* list = lxdoblx();
  lxglo glo;
  // Filled with ones, so the zero status checked below must have been written by lxinitsc.
  std::memset(&glo, 0xFF, sizeof glo);
  // The area is given the address of the variable, not the list in it. Assigning a new list below
  // therefore takes effect at once, without binding the area again.
  lxinitsc(&glo, &list, nullptr);
  EXPECT_EQ(glo.lxgloloc.lxlocerr, 0u);
  EXPECT_EQ(lxhci2h(LX_CHARSET_AL32UTF8, &glo), nullptr);
  ub4 error = 0;
  list = lxlinit(nullptr, 0, &error);
  EXPECT_NE(lxhci2h(LX_CHARSET_AL32UTF8, &glo), nullptr);
  lxlfterm(&glo);
  // Freeing through the area also clears the caller's variable, which would otherwise still point
  // to freed memory.
  EXPECT_EQ(list, nullptr) << "nothing leads to what was freed";

  const DataFolder folder;
  // One more language moves the later objects to other slots. The area looked up this set in the
  // earlier list, so a slot remembered from then would lead to a different object here.
  folder.add(LX_OBJECT_LANGUAGE, 1, "SHIFTS ALL SLOTS", folder.read("lx00001"));
  list = lxlinit(nullptr, 0, &error);
  const lxdcs* charset = lxhci2h(LX_CHARSET_AL32UTF8, &glo);
  EXPECT_EQ(charset == nullptr ? 0 : lxhh2ci(charset, &glo), LX_CHARSET_AL32UTF8);
  lxlfterm(&glo);
}

TEST(Area, ThatWasOnlyZeroedOrHasEndedKnowsNoNames) {
  lxglo zeroed = {};
  lxglo ended;
  lxinitc(&ended, nullptr, nullptr, 0);
  lxlterm(&ended);
  for (lxglo* glo : {&zeroed, &ended}) {
    // Reads the status and clears it, so that each check sees only what the calls since the last
    // one reported.
    const auto status = [&] { return std::exchange(glo->lxgloloc.lxlocerr, LX_STATUS_OK); };
    EXPECT_EQ(lxhci2h(LX_CHARSET_AL32UTF8, glo), nullptr);
    EXPECT_EQ(lxhchtoid("AL32UTF8", 8, glo), nullptr);
    EXPECT_EQ(lxhti2h(1, glo), nullptr);
    EXPECT_EQ(lxGetCollationID("GERMAN", 6, glo), 0U);
    EXPECT_EQ(status(), LX_STATUS_UNKNOWN_COLLATION);
    // The lookups fail with different codes: a name that finds no number ends as exhausted, a
    // number that finds no name as not found.
    EXPECT_EQ(lxhname2id(LX_ITEM_LANGUAGE_NAME, "GERMAN", glo), 0);
    EXPECT_EQ(status(), LX_STATUS_EXHAUSTED);
    EXPECT_EQ(lxhid2name(LX_ITEM_LANGUAGE_NAME, 1, glo), nullptr);
    EXPECT_EQ(status(), LX_STATUS_NOT_FOUND);
    EXPECT_EQ(lxhnamemap("de", LX_MAP_FROM_ISO_LANGUAGE, glo), nullptr);
    EXPECT_EQ(status(), LX_STATUS_NOT_FOUND);
    EXPECT_EQ(lxlterm(glo), 1);
  }
}

TEST(BuiltInData, ServesWhenThereIsNoBootFile) {
  DataFolder folder;
  folder.remove("lx1boot");
  PrivateArea area;
  // The status is a notice, not a failure: the area works, but only with the default language,
  // territory and set, so GERMAN can't be built.
  EXPECT_EQ(area.error(), LX_STATUS_BUILT_IN_DATA);
  EXPECT_EQ(area.build("GERMAN"), nullptr);
  const lxhnd* handle = area.build("american_america.us7ascii");
  ASSERT_NE(handle, nullptr);
  EXPECT_EQ(item_of(handle, LX_ITEM_DAY, area.glo()), "sunday");
  EXPECT_EQ(item_of(handle, LX_ITEM_ISO_CURRENCY_SYMBOL, area.glo()), "USD");
  EXPECT_EQ(item_of(handle, LX_ITEM_DATE_FORMAT, area.glo()), "DD-MON-YY");
}

TEST(BuiltInData, IsReportedToAllWhoShareItUntilTheFilesAreBack) {
  const auto bind_to_shared_list = [](lxglo& glo) {
    ub4 error = 0;
    lxinitc(&glo, lxlinit(nullptr, 1, &error), nullptr, 0);
    return error;
  };
  lxglo first;
  lxglo second;
  {
    // The folder lives only in this block, so the boot file is missing while the areas are bound
    // and back once the block ends.
    const DataFolder folder;
    folder.remove("lx1boot");
    EXPECT_EQ(bind_to_shared_list(first), LX_STATUS_BUILT_IN_DATA);
    EXPECT_EQ(bind_to_shared_list(second), LX_STATUS_BUILT_IN_DATA);
    lxglo borrowing;
    lxinitc(&borrowing, nullptr, nullptr, 0);
    // An area that never called lxlinit has no error variable to look at, so the notice must reach
    // it through its own status.
    EXPECT_EQ(borrowing.lxgloloc.lxlocerr, LX_STATUS_BUILT_IN_DATA);
  }
  for (lxglo* glo : {&first, &second}) lxlterm(glo);
  // The shared list is built anew only after the earlier areas have ended, and only then are the
  // files read again.
  EXPECT_EQ(bind_to_shared_list(first), LX_STATUS_OK);
  lxlterm(&first);
}

TEST(BuiltInData, TheDefaultListServesAHandleOfTheRealOne) {
  PrivateArea files;
  const lxhnd* handle = files.build("GERMAN_SWITZERLAND.WINDOWS-1252");
  lxglo glo;
  lxinitc(&glo, lxdfoblx(), nullptr, 0);
  // The handle refers to German, Switzerland and another set, none of which the default list has.
  // Each lookup falls back to the built-in American data instead of failing.
  EXPECT_EQ(item_of(handle, LX_ITEM_MONTH + 2, &glo), "march");
  EXPECT_EQ(item_of(handle, LX_ITEM_TERRITORY, &glo), "AMERICA");
  EXPECT_EQ(lxhcsn(handle, &glo), LX_CHARSET_US7ASCII);

  // Both static lists have the spare slots that a copy reads.
  for (lxlobl* list : {lxdoblx(), lxdfoblx()}) {
    CountingLoader loader;
    EXPECT_EQ(lxdunld(loader.table(), list), 0u) << "it is never freed itself";
    const lxlmem memory = loader.memory();
    // A copy of a static list is allocated, so unlike its source it is really freed here, as the
    // loader's count confirms.
    EXPECT_EQ(lxdunld(loader.table(), lxlcpol(list, &memory)), 0u);
    EXPECT_EQ(loader.live_blocks(), 0u);
  }
}

TEST(Loading, EveryFailedAllocationIsReportedAndLeaksNothing) {
  for (const bool with_files : {true, false}) {
    DataFolder folder;
    if (!with_files) folder.remove("lx1boot");
    bool built = false;
    // One more allocation is allowed each round until the build succeeds, so every allocation on
    // the way fails once. The limit of 20 stops the loop if it never does.
    for (size_t allowed = 0; !built; ++allowed) {
      ASSERT_LT(allowed, 20u);
      CountingLoader loader;
      loader.fail_after(allowed);
      {
        PrivateArea area(loader.table());
        // Failing while the list is made means out of memory and no list at all; failing later
        // leaves a list and is reported as a failed load.
        if (area.list() == nullptr) {
          EXPECT_EQ(area.error(), LX_STATUS_OUT_OF_MEMORY);
        } else {
          built = area.build("") != nullptr;
          EXPECT_TRUE(built || area.status() == LX_STATUS_LOAD_FAILED);
        }
      }
      // Counted after the inner block, when the area has been destroyed and should have returned
      // all it held.
      EXPECT_EQ(loader.live_blocks(), 0u) << allowed;
    }
  }
}

TEST(Loading, ASetThatCannotConvertTheSettingsIsNotTaken) {
  for (size_t allowed = 0; allowed < 8; ++allowed) {
    SCOPED_TRACE(allowed);
    CountingLoader loader;
    PrivateArea area(loader.table());
    lxhnd* handle = area.build("GERMAN_GERMANY.ISO-8859-15");
    // A copy of all bytes, so a failed change can be shown to have altered nothing, not even part
    // of the converted settings.
    const lxhnd before = *handle;
    loader.fail_after(allowed);
    if (lxhlmod(handle, "ISO-2022-JP", 11, LX_ITEM_CHARSET, 0, 0, area.glo())) {
      // The set has no euro sign, so a full-width question mark replaces it: one escape sequence
      // switches to the Japanese characters, "!)" is the mark, and the last escape switches back
      // to ASCII.
      EXPECT_EQ(item_of(handle, LX_ITEM_CURRENCY, area.glo()), "\x1B$B!)\x1B(B");
    } else {
      EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);
      EXPECT_EQ(std::memcmp(handle, &before, sizeof before), 0);
    }
  }
}

TEST(Loading, AHandleKeepsItsSetWhenThatCannotBeLoadedToConvertTheSettings) {
  // The area is a temporary that ends with this statement; only the handle's bytes are kept, which
  // is enough because another area can load what they name.
  const lxhnd before = *PrivateArea().build("GERMAN_GERMANY.ISO-8859-15");
  CountingLoader loader;
  PrivateArea other(loader.table());
  // The target set is loaded while allocations still work. What fails later is thus the handle's
  // old set, needed to read the settings that are to be converted.
  ASSERT_NE(lxhci2h(LX_CHARSET_AL32UTF8, other.glo()), nullptr);
  loader.fail_after(0);
  lxhnd handle = before;
  EXPECT_FALSE(lxhnmod(&handle, LX_CHARSET_AL32UTF8, LX_ITEM_CHARSET, 0, other.glo()));
  EXPECT_EQ(other.status(), LX_STATUS_LOAD_FAILED);
  EXPECT_EQ(std::memcmp(&handle, &before, sizeof before), 0);
}

TEST(Loading, GoesThroughTheCallersMembers) {
  // Static because the callbacks are plain function pointers and can't capture; cleared below so
  // that a repeated run starts empty.
  static std::vector<std::string> names;
  names.clear();
  lxlfn table = {};
  table.lxlfnlbb = [](void* context, const char* name, ub4 directory) {
    names.push_back(name + std::to_string(directory));
    return lxldlbb(context, name, directory);
  };
  table.lxlfnlod = [](void* context, const char* name, lxlobl* list, ub2 slot) {
    names.emplace_back(name);
    return lxldlod(context, name, list, slot);
  };
  // Shifting the result by one turns a successful unload into a reported failure, which must then
  // show in the status after lxlfterm.
  table.lxlfnunl = [](void* context, lxlobl* slot) { return lxldunl(context, slot) - 1; };
  PrivateArea area(lxldini(&table));
  area.build("GERMAN_FRANCE.AL32UTF8");
  area.build("GERMAN_FRANCE.ISO-2022-JP");
  // Two boot names with their directory number come first, then the objects of the first build.
  // Only seven are compared, because the second build adds more.
  EXPECT_EQ(std::vector(names.begin(), names.begin() + 7),
            (std::vector<std::string>{"lx2boot0", "lx1boot1", "lx00002", "lx30002", "lx20369",
                                      "lx10004", "lx40011"}));
  // The second build uses the same language and must find it in the list instead of loading it
  // again.
  EXPECT_EQ(std::count(names.begin(), names.end(), "lx00002"), 1);
  EXPECT_EQ(std::count(names.begin(), names.end(), "lx2270f"), 0);
  lxlfterm(area.glo());
  EXPECT_EQ(area.status(), LX_STATUS_UNLOAD_FAILED);
}

TEST(Loading, ACallbackMayUseTheAreaAndAskForTheSameObject) {
  static lxglo* asker;
  static const lxdcs* given;
  lxlfn table = {};
  table.lxlfnalc = [](void* context, size_t bytes) {
    // The pointer is cleared before the lookup, which allocates itself and would otherwise enter
    // this branch again without end.
    if (lxglo* glo = std::exchange(asker, nullptr)) {
      given = lxhci2h(LX_CHARSET_AL32UTF8, glo);
      EXPECT_EQ(lxhname2id(LX_ITEM_CHARSET, "KLINGON", glo), 0);
    }
    return lxldalc(context, bytes);
  };
  PrivateArea area(lxldini(&table));
  // Set only once the area exists, so the first allocation caught is one made for the lookup
  // below.
  asker = area.glo();
  // The callback has already loaded the set when the outer load goes on, so the outer call must
  // return that same object and not a second one. The failed KLINGON lookup inside must not show
  // in its status either.
  EXPECT_EQ(lxhci2h(LX_CHARSET_AL32UTF8, area.glo()), given);
  EXPECT_EQ(area.status(), LX_STATUS_OK);
}

TEST(Loading, ASlotBeyondTheListIsNotRead) {
  PrivateArea area;
  EXPECT_EQ(lxdgetobj(60000, LX_OBJECT_CHARSET, area.glo()), nullptr);
  EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);

  lxhnd* handle = area.build("");
  for (const ub2 id : {LX_CHARSET_UTF16, LX_CHARSET_AL16UTF16LE}) {
    ASSERT_TRUE(lxhnmod(handle, id, LX_ITEM_CHARSET, 0, area.glo()));
    EXPECT_EQ(lxhcsn(handle, area.glo()), id);
    EXPECT_EQ(lxhdtchid(handle, area.glo()), lxhci2h(id, area.glo()));
    ub1 form[LX_SERIAL_HANDLE_SIZE];
    lxSerLxhnd(form, handle);
    // The id is stored with its low byte first: 1000, or 0x3E8, would be E8 in byte 21 and 03 in
    // byte 22.
    EXPECT_EQ(form[21] | form[22] << 8, id);

    // The texts that these would bring along are in another set than the handle's.
    const lxhnd before = *handle;
    const std::pair<ub4, std::string_view> changes[] = {{LX_ITEM_TERRITORY, "FRANCE"},
                                                        {LX_ITEM_CALENDAR, "Persian"},
                                                        {LX_ITEM_NUMERIC_CHARACTERS, ""},
                                                        {LX_ITEM_CURRENCY, ""}};
    for (const auto& [item, value] : changes) {
      // The reset argument is set, yet even going back to defaults is refused here, and the handle
      // must keep every byte.
      EXPECT_FALSE(lxhlmod(handle, value.data(), value.size(), item, 0, 1, area.glo())) << item;
      EXPECT_EQ(area.status(), LX_STATUS_NOT_FOR_UTF16);
      EXPECT_EQ(std::memcmp(handle, &before, sizeof before), 0);
    }
  }
  // Neither the number, even with reset, nor the name takes the handle from here to AL32UTF8.
  EXPECT_FALSE(lxhnmod(handle, LX_CHARSET_AL32UTF8, LX_ITEM_CHARSET, 1, area.glo()));
  EXPECT_EQ(area.status(), LX_STATUS_NOT_FOUND);
  EXPECT_FALSE(lxhlmod(handle, "AL32UTF8", 8, LX_ITEM_CHARSET, 0, 0, area.glo()));
}

TEST(Copies, AreIndependentAndCanBeFilledFurther) {
  CountingLoader loader;
  const lxlmem memory = loader.memory();
  lxlobl* copy = nullptr;
  {
    PrivateArea source;
    source.build("");
    copy = lxlcpol(source.list(), &memory);
    // Loads more into the source after the copy was made, so lxlcpol2 below has something to add.
    source.build("FRENCH.AL16UTF16");
    const size_t calendar_slot = locale::BootView(source.list()[0]).entry_count();
    ASSERT_NE(lxdgetobj(calendar_slot, LX_OBJECT_CALENDAR, source.glo()), nullptr);
    // The copy is filled in place and returned. A list of another layout, such as the static one,
    // is refused with null.
    EXPECT_EQ(lxlcpol2(copy, source.list(), &memory), copy);
    EXPECT_NE(copy[calendar_slot], nullptr);
    EXPECT_EQ(lxlcpol2(copy, lxdoblx(), &memory), nullptr);

    const size_t blocks = loader.live_blocks();
    // The live blocks are those of the one copy, so a second copy needs as many, and every smaller
    // allowance must fail and give back what it took.
    for (size_t allowed = 0; allowed < blocks; ++allowed) {
      loader.fail_after(allowed);
      EXPECT_EQ(lxlcpol(source.list(), &memory), nullptr);
      EXPECT_EQ(loader.live_blocks(), blocks);
    }
  }
  // No allocation succeeds any more, so nothing can be loaded.
  lxglo glo;
  lxinitc(&glo, copy, loader.table(), 0);
  lxhnd handle;
  // The source is gone and nothing can be loaded, so building this locale proves that the copy
  // holds all the objects it needs by itself.
  EXPECT_NE(lxhLaToId("FRENCH.AL16UTF16", 0, &handle, LX_LOCALE_TERMINATED, &glo), nullptr);
  lxlfterm(&glo);
  EXPECT_EQ(loader.live_blocks(), 0u);
}

TEST(Copies, OfCopiesAreAsSafeToReadAsTheShortSetsThemselves) {
  CountingLoader loader;
  const lxlmem memory = loader.memory();
  const PrivateArea source;
  lxlobl* copy = lxlcpol(source.list(), &memory);
  lxglo glo;
  // The area gets the second copy and frees it through lxlfterm; the first stays with the test,
  // which unloads it separately at the end.
  lxinitc(&glo, lxlcpol(copy, &memory), loader.table(), 0);
  for (ub2 id = LX_CHARSET_ISO_2022_JP - 3; id <= LX_CHARSET_ISO_2022_JP; ++id) {
    const lxdcs* charset = lxhci2h(id, &glo);
    EXPECT_EQ(lxcsugcm(charset, "\x03\x01", 2), 0);
    EXPECT_EQ(lxcsugpv(charset, "\0\xFF"), 0);

    // Exactly 356 bytes with nothing behind them, so a read past the short set would leave the
    // buffer. The functions have to notice the short form and answer with their defaults.
    const ExactBuffer bare(std::string_view(reinterpret_cast<const char*>(charset), 356));
    const auto* unpadded = reinterpret_cast<const lxdcs*>(bare.data());
    EXPECT_EQ(lxcsugcm(unpadded, "\x03\x01", 2), 0);
    // The bytes are U+0661, an Arabic-Indic digit one, which these sets must report as no digit.
    EXPECT_EQ(lxcsugdd(unpadded, "\x06\x61", 2), LX_NO_DIGIT);
    EXPECT_EQ(lxcsuglbdt(unpadded, "\x30\x42"), 0);
  }
  lxlfterm(&glo);
  lxdunld(loader.table(), copy);
}

}  // namespace
}  // namespace tessel::test
