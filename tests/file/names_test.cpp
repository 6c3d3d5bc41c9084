#include <sys/stat.h>
#include <unistd.h>

#include "files.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

class NamesTest : public Files {
 protected:
  std::string full_name(lfiname* named) {
    char text[LFI_MAX_FULL_NAME + 1];
    return lfigfn(context, named, text, sizeof text) == 0 ? text : take_errors();
  }
  std::string full_name(const std::string& text, ub4 extension = 0, ub4 kind = 1,
                        lfipath* path = nullptr) {
    return full_name(lfimknam(context, path, text.c_str(), extension, kind));
  }
  std::string place_of(const std::string& text, lfipath* path) {
    return full_name(text, 0, 1, path).substr(folder.path().size());
  }
  std::string both_folders() const { return folder.path("a") + ":" + folder.path("b/"); }
};

TEST_F(NamesTest, TheKindDecidesBetweenTwoExtensions) {
  const struct {
    const char* text;
    ub4 code, kind;
    const char* full;
  } cases[] = {{"d/a.b.cc", LFI_EXTENSION_C, 1, "d/a.b.c"},
               {"d/a.b.cc", LFI_EXTENSION_C, 2, "d/a.b.cc"},
               {"a.cc", LFI_EXTENSION_C, 3, "a.c"},
               {"a.cc", LFI_EXTENSION_C, 4, "a.cc"},
               {"d.x/a", LFI_EXTENSION_C, 2, "d.x/a.c"},
               {"a.", LFI_EXTENSION_C, 2, "a."},
               {"/a.cc", LFI_EXTENSION_NONE, 1, "/a"},
               {"d/", LFI_EXTENSION_OF_TEXT, 1, "d/"},
               {"a", 233, 1, "a.ado"}};
  for (const char* set : {"US7ASCII", "AL32UTF8"}) {
    use_charset(set);
    for (const auto& row : cases) EXPECT_EQ(full_name(row.text, row.code, row.kind), row.full);
  }
  EXPECT_EQ(full_name("a.x", 234), "a");
  EXPECT_EQ(take_errors(), "LFI-3/1*");
}

TEST_F(NamesTest, ACutCharacterTakesNoSeparatorAlong) {
  folder.write("b/f", "");
  const std::string list = folder.path("a\xE9:") + folder.path("b\xE9") + ":" + folder.path("b");
  for (const char* set : {"AL32UTF8", "SHIFT-JIS", "GB18030", "EUC-JP"}) {
    SCOPED_TRACE(set);
    use_charset(set);
    EXPECT_EQ(full_name("a\xE9/b\xE9.x", LFI_EXTENSION_C), "a\xE9/b\xE9.c");
    EXPECT_EQ(place_of("f", lfimkpth(context, nullptr, list.c_str(), LFI_PATH_LIST)), "/b/f");
    EXPECT_EQ(full_name("f", 0, 1, lfimkpth(context, nullptr, "a\xE9/", LFI_PATH_LIST)), "a\xE9/f");
  }
}

TEST_F(NamesTest, SeparatorsCountOnlyAsCharactersOfTheirOwn) {
  use_charset("IBM930");
  EXPECT_EQ(full_name("\x0E\x45\x45", LFI_EXTENSION_C), "\x0E\x45\x45\x0F.c");
  use_charset("ISO-2022-JP");
  EXPECT_EQ(full_name("\x1B$B:.\x1B(B", LFI_EXTENSION_C), "\x1B$B:.\x1B(B.c");
  EXPECT_EQ(full_name("a", 0, 1, lfimkpth(context, nullptr, "\x1B$B::\x1B(B", LFI_PATH_LIST)),
            "\x1B$B::\x1B(B/a");

  use_charset("AL16UTF16");
  const auto units = [&](const char* text) { return locale->encode(text) + '\0'; };
  lfipath* path = lfimkpth(context, nullptr, units("/x").c_str(), LFI_PATH_DIRECTORY);
  EXPECT_EQ(lfipthad(context, path, units("y").c_str(), 2), 0);
  EXPECT_EQ(full_name(units("ignored/a.cc"), LFI_EXTENSION_C, 1, path), "/x/y/a.c");
  EXPECT_EQ(errors_of(lfimknam(context, nullptr, units("é").c_str(), 0, 1)), "LFI-7*");
}

TEST_F(NamesTest, AFullNameHasItsLimits) {
  EXPECT_EQ(full_name(std::string(1024, 'n')).size(), 1024);
  EXPECT_EQ(full_name(std::string(1025, 'n')), "LFI-4 LFI-1500 LFI-1503*");
  use_charset("AL32UTF8");
  EXPECT_EQ(full_name(std::string(1022, 'n') + ".c").size(), 1024);
  EXPECT_EQ(full_name(std::string(1024, 'n')), "LFI-4 LFI-1500*");

  lfiname* named = lfimknam(context, nullptr, "abc", 0, 1);
  EXPECT_EQ(lfigfn(context, named, ExactBuffer(4).chars(), 4), 0);
  EXPECT_EQ(errors_of(lfigfn(context, named, ExactBuffer(3).chars(), 3)), "LFI-145*");
}

TEST_F(NamesTest, AFileIsSoughtAlongItsPathAndMadeAtTheStart) {
  folder.write("a/both", "");
  folder.write("b/both", "");
  folder.write("b/second", "");
  setenv("TEST_PATH", both_folders().c_str(), 1);
  lfipath* first = lfimkpth(context, nullptr, folder.path().c_str(), LFI_PATH_DIRECTORY);
  ASSERT_EQ(lfipthad(context, first, "ab", 1), 0);
  for (lfipath* path : {lfimkpth(context, nullptr, both_folders().c_str(), LFI_PATH_LIST),
                        lfimkpth(context, nullptr, "TEST_PATH", LFI_PATH_VARIABLE),
                        lfimkpth(context, first, folder.path("b").c_str(), LFI_PATH_DIRECTORY)}) {
    EXPECT_EQ(place_of("both", path), "/a/both");
    EXPECT_EQ(place_of("second", path), "/b/second");
    EXPECT_EQ(place_of("new", path), "/a/new");
    EXPECT_EQ(errors_of(lfipthad(context, path, "c", 1)), "LFI-106*");
  }
  const std::string with_gap = folder.path("a") + "::" + folder.path("b");
  EXPECT_EQ(place_of("second", lfimkpth(context, nullptr, with_gap.c_str(), LFI_PATH_LIST)),
            "/a/second");
  use_charset("AL32UTF8");
  EXPECT_EQ(place_of("second", lfimkpth(context, nullptr, with_gap.c_str(), LFI_PATH_LIST)),
            "/b/second");
}

TEST_F(NamesTest, BadPathsAreRefused) {
  EXPECT_EQ(errors_of(lfimkpth(context, nullptr, nullptr, LFI_PATH_LIST)), "LFI-6*");
  EXPECT_EQ(errors_of(lfimkpth(context, nullptr, "/a", 0)), "LFI-3/3*");
  EXPECT_EQ(errors_of(lfimkpth(context, nullptr, "NO_SUCH", LFI_PATH_VARIABLE)), "LFI-3/4*");
  EXPECT_EQ(errors_of(lfimkpth(context, nullptr, ":/a", LFI_PATH_LIST)), "LFI-1500*");
}

TEST_F(NamesTest, ACacheTriesFirstWhereItSawTheFile) {
  folder.write("a/both", "");
  folder.write("b/both", "");
  folder.write("b/moved", "");
  folder.write("b/shadowed.c", "");
  const std::string list = both_folders() + ":" + folder.path("none");
  lfipath* path = lfimkcache(context, list.c_str(), LFI_PATH_LIST, 0);
  folder.write("a/shadowed.c", "");
  folder.write("b/later", "");
  std::filesystem::rename(folder.path("b/moved"), folder.path("a/moved"));
  EXPECT_EQ(place_of("both", path), "/a/both");
  EXPECT_EQ(place_of("shadowed.c", path), "/b/shadowed.c");
  EXPECT_EQ(place_of("later", path), "/b/later");
  EXPECT_EQ(place_of("moved", path), "/a/moved");
  EXPECT_EQ(lfifcache(context, path), 0);
  EXPECT_EQ(take_errors(), "");
  EXPECT_EQ(errors_of(lfimkcache(context, folder.path("a/both").c_str(), 1, 0)), "LFI-1522*");
  EXPECT_EQ(errors_of(lfimkcache(context, "/", 1, UINT32_MAX)), "LFI-150 LHT-6*");
}

TEST_F(NamesTest, AnOpenBindsTheNameToOneFile) {
  folder.write("b/f.txt", "");
  lfipath* path = lfimkpth(context, nullptr, both_folders().c_str(), LFI_PATH_LIST);
  lfiname* named = lfimknam(context, path, "f", LFI_EXTENSION_TXT, 1);
  EXPECT_EQ(errors_of(lfignam(context, named)), "LFI-138*");
  lfifile* file = open(named, LFIOPTY_INPUT);
  EXPECT_EQ(lfiisop(context, named), 0);
  EXPECT_EQ(errors_of(lfichty(context, named, LFI_EXTENSION_C)), "LFI-136*");
  lficls(context, file);
  EXPECT_EQ(lfiisop(context, named), 1);

  EXPECT_EQ(lfifpo(context, path), 0);
  folder.write("a/f.txt", "");
  EXPECT_EQ(lfignam(context, named), folder.path("b/f.txt"));
  EXPECT_EQ(errors_of(lfichty(context, named, 0)), "LFI-118*");
  EXPECT_EQ(lfichty(context, named, LFI_EXTENSION_C), 0);
  EXPECT_EQ(full_name(named), folder.path("b/f.c"));

  lfipath* directory = nullptr;
  const char* text = nullptr;
  ub4 code = 0;
  ASSERT_EQ(lfieno(context, named, &directory, &text, &code), 0);
  EXPECT_EQ(place_of(text, directory), "/b/f");
  EXPECT_EQ(code, LFI_EXTENSION_C);
}

TEST_F(NamesTest, BoundNamesTakeOverAPathThatIsNotCopied) {
  lfipath* path =
      lfimkpth(context, nullptr, folder.path().c_str(), LFI_PATH_DIRECTORY | LFI_PATH_NO_COPY);
  const lficreation creation = {.path = path, .name = "made"};
  EXPECT_EQ(lficrt(context, &creation), 0);
  lfiname* names[] = {lfimknam(context, path, "made", 0, 1), lfimknam(context, path, "y", 0, 1)};
  for (lfiname* named : names) lficls(context, open(named, kReplace));
  for (lfiname* named : names) EXPECT_EQ(lfifno(context, named), 0);
  EXPECT_EQ(errors_of(lfifpo(context, path)), "LFI-4 LFI-3/7*");
}

TEST_F(NamesTest, APathMayBeFreedBeforeItsNames) {
  folder.write("f", "");
  for (const ub4 flag : {0, int{LFI_PATH_NO_COPY}}) {
    lfipath* path = lfimkpth(context, nullptr, folder.path().c_str(), LFI_PATH_DIRECTORY | flag);
    lfiname* bound = lfimknam(context, path, "f", 0, 1);
    lfiname* unbound = lfimknam(context, path, "f", 0, 1);
    lficls(context, open(bound, LFIOPTY_INPUT));
    EXPECT_EQ(lfifpo(context, path), 0);
    lfipath* successor = lfimkpth(context, nullptr, "/", LFI_PATH_DIRECTORY);  // at that address?
    EXPECT_EQ(lfifex(context, unbound), 0);
    EXPECT_EQ(lfifno(context, bound) | lfifno(context, unbound), 0);
    EXPECT_EQ(lfifpo(context, successor), 0);
  }
}

TEST_F(NamesTest, ADeviceMayLackTheExtension) {
  EXPECT_EQ(lfifex(context, lfimknam(context, nullptr, "/dev/null", LFI_EXTENSION_DAT, 1)), 2);
  lfiname* device = lfimknam(context, nullptr, "/dev/null", LFI_EXTENSION_DAT, 3);
  EXPECT_EQ(lfifex(context, device), 0);
  EXPECT_EQ(full_name(device), "/dev/null");
  const std::string plain = folder.write("plain", "");
  EXPECT_EQ(lfifex(context, lfimknam(context, nullptr, plain.c_str(), LFI_EXTENSION_DAT, 3)), 2);
}

TEST_F(NamesTest, MeasuresCutsAndDeletes) {
  folder.write("f", "abcdef");
  lfiname* named = name("f");
  ub8 length = 0;
  ub4 block_size = 0;
  EXPECT_EQ(errors_of(lfidel(context, named)), "LFI-138*");
  lfifile* file = open(named, LFIOPTY_INPUT);
  EXPECT_EQ(errors_of(lfitrim(context, named, 2)), "LFI-137*");
  EXPECT_EQ(errors_of(lfidel(context, named)), "LFI-137*");
  EXPECT_EQ(errors_of(lfidlb(context, named)), "LFI-137*");
  EXPECT_EQ(errors_of(lfifcp(context, named, name("g"))), "LFI-137*");
  lficls(context, file);

  EXPECT_EQ(errors_of(lfitrim(context, named, -1)), "LFI-4 LFI-1515*");
  EXPECT_EQ(lfitrim(context, named, 2) + lfitrimn(context, named, 3), 0);
  EXPECT_EQ(content("f"), std::string("ab", 3));
  EXPECT_EQ(lfilen(context, named, &length) + lfigblsz(context, named, &block_size), 0);
  EXPECT_EQ(length, 3);
  EXPECT_GE(block_size, 512);
  EXPECT_EQ(lfichmod(context, named, 0604), 0);
  EXPECT_EQ(permissions("f"), 0604);
  EXPECT_EQ(errors_of(lfichmod(context, name(""), 0)), "LFI-4*");

  EXPECT_EQ(lfidel(context, named), 0);
  EXPECT_EQ(errors_of(lfidel(context, named)), "LFI-4 LFI-1511*");
  EXPECT_EQ(errors_of(lfidlb(context, named)), "LFI-144*");
  EXPECT_EQ(errors_of(lfilen(context, named, &length)), "LFI-147*");
}

TEST_F(NamesTest, DeletesOnlyTheUsersOwnFiles) {
  // A user who cannot give a file away finds a foreign one in the root directory.
  const std::string given = folder.write("given", "");
  const bool is_given = chown(given.c_str(), geteuid() + 1, -1) == 0;
  lfiname* foreign = is_given ? name("given") : lfimknam(context, nullptr, "/dev", 0, 1);
  EXPECT_EQ(errors_of(lfidlb(context, foreign)), "LFI-142*");
  folder.write("own", "");
  EXPECT_EQ(lfidlb(context, name("own")), 0);
  EXPECT_FALSE(exists("own"));
}

TEST_F(NamesTest, CopiesAndRenamesOntoNewNamesOnly) {
  std::string bytes;
  for (int number = 0; bytes.size() < 200000; ++number) bytes += std::to_string(number);
  chmod(folder.write("source", bytes).c_str(), 0700);
  lfiname* source = name("source");
  faults.most_per_write = 50000;
  EXPECT_EQ(lfifcp(context, source, name("copy")), 0);
  EXPECT_EQ(content("copy"), bytes);
  EXPECT_EQ(permissions("copy"), 0700);
  for (const auto operation : {lfifcp, lfiren}) {
    EXPECT_EQ(errors_of(operation(context, source, name("copy"))), "LFI-146*");
    EXPECT_EQ(errors_of(operation(context, source, source)), "LFI-146*");
    EXPECT_EQ(errors_of(operation(context, name("none"), name("new"))), "LFI-147*");
  }
  EXPECT_EQ(errors_of(lfiren(context, source, name("no/folder"))), "LFI-4 LFI-1523*");
  std::filesystem::create_symlink("nothing", folder.path("dangling"));
  EXPECT_EQ(errors_of(lfiren(context, source, name("dangling"))), "LFI-146*");
  EXPECT_EQ(lfiren(context, source, name("moved")), 0);
  EXPECT_TRUE(exists("moved") && !exists("source"));
}

TEST_F(NamesTest, ACopyThatIsNotWholeFails) {
  folder.write("source", std::string(100, 'x'));
  std::filesystem::create_symlink(folder.path("victim"), folder.path("link"));
  EXPECT_EQ(errors_of(lfifcp(context, name("source"), name("link"))), "LFI-4 LFI-1517*");
  EXPECT_FALSE(exists("victim"));
  const sword on_full_disk = (FullDisk(50), lfifcp(context, name("source"), name("cut")));
  EXPECT_EQ(errors_of(on_full_disk), "LFI-4 LFI-1518*");
  faults.close_fails = true;
  EXPECT_EQ(errors_of(lfifcp(context, name("source"), name("unclosed"))), "LFI-4 LFI-1518*");
}

TEST_F(NamesTest, NothingLeaksOrIsLostWhenMemoryRunsOut) {
  use_charset("AL32UTF8");
  program->active = 0;
  lficls(context, open(name("first"), kReplace));  // loads language data, which stays
  folder.write("a/other", "");
  for_each_allocation_failure([&] {
    folder.write("b/f.txt", "old");
    lfipath* path = lfimkcache(context, both_folders().c_str(), LFI_PATH_LIST, 0);
    lfiname* named = path ? lfimknam(context, path, "f", LFI_EXTENSION_TXT, 1) : nullptr;
    lfifile* file = lfifini(context, kProtect, 0, LFIRF_TEXT, 0, 0, nullptr);
    const bool written = lfiopn(context, file, named) == 0 && write(file, "new") == 3;
    lficls(context, file);
    lfifno(context, named);
    lfifcache(context, path);
    EXPECT_EQ(content("b/f.txt"), written ? "new\n" : "old");
    EXPECT_FALSE(exists("b/f.txt.temp"));
    return written;
  });
}

}  // namespace
}  // namespace tessel::test
