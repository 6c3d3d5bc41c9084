// Where files are found, and what becomes of damaged ones.
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <functional>

#include "base/byte_order.h"
#include "locale/format/charset.h"
#include "locale/format/escape_charset.h"
#include "locale/format/folding.h"
#include "locale/format/language.h"
#include "locale/format/profile.h"
#include "locale/format/unicode_database.h"
#include "sample_sort.h"
#include "support/exact_buffer.h"
#include "support/host_locale.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

using namespace locale;
using Damage = std::function<void(std::string&)>;

// Views the bytes at an offset as a record, so that a damage can overwrite one field in place. The
// caller must keep the whole record within the string, and the reference is dead once the string
// is resized.
template <typename Record>
Record& at(std::string& bytes, size_t offset = 0) {
  return *reinterpret_cast<Record*>(&bytes[offset]);
}

// Entries of all types follow the header in one array, and starts holds the index of a type's
// first one. With a start of 3 the entry lies three entry sizes behind the header.
BootEntry& first_entry(std::string& boot, unsigned type) {
  return at<BootEntry>(boot, sizeof(lxbooth) + at<lxbooth>(boot).starts[type] * sizeof(BootEntry));
}

// Offsets in lxdcsmap count from the end of the fixed part, so its size is added.
template <typename Record>
Record& charset_item(std::string& object, CharsetItem item) {
  return at<Record>(object, sizeof(lxdcs) + at<lxdcs>(object).lxdcsmap[item]);
}

TEST(BootFile, ADamagedOneGivesTheBuiltInData) {
  const std::pair<const char*, Damage> cases[] = {
      {"cut in the header", [](auto& b) { b.resize(47); }},
      {"cut in the entries", [](auto& b) { b.pop_back(); }},
      {"marker", [](auto& b) { at<lxbooth>(b).marker = 0; }},
      {"version", [](auto& b) { at<lxbooth>(b).version = kMinimumFormatVersion - 1; }},
      {"size", [](auto& b) { at<lxbooth>(b).size = 100; }},
      {"size beyond the file", [](auto& b) { at<lxbooth>(b).size = 1U << 31; }},
      {"falling starts", [](auto& b) { at<lxbooth>(b).starts[5] = 1; }},
      {"no territory", [](auto& b) { at<lxbooth>(b).starts[2] = at<lxbooth>(b).starts[1]; }},
      {"first id", [](auto& b) { first_entry(b, LX_OBJECT_TERRITORY).id_field = 2; }},
      {"name length", [](auto& b) { first_entry(b, LX_OBJECT_NAMED).name_size = 30; }},
      {"unterminated name", [](auto& b) { std::memset(first_entry(b, 0).name_text, 'x', 29); }},
      {"too many entries",
       [](auto& b) {
         // The length, the size field and the last start agree on 65529 entries, so they give no
         // mismatch to refuse. resize() comes first because it can move the bytes that at() refers
         // to.
         b.resize(sizeof(lxbooth) + 65529 * sizeof(BootEntry));
         at<lxbooth>(b).size = b.size();
         at<lxbooth>(b).starts[kBootObjectTypes] = 65529;
       }},
  };
  const DataFolder folder;
  const std::string sound = folder.read("lx1boot");
  for (const auto& [name, damage] : cases) {
    std::string boot = sound;
    damage(boot);
    folder.write("lx1boot", boot);
    CountingLoader loader;
    // The area is a temporary that is gone at the end of this statement, so by the next line even
    // a refused boot file must have given back its blocks.
    EXPECT_EQ(PrivateArea(loader.table()).error(), LX_STATUS_BUILT_IN_DATA) << name;
    EXPECT_EQ(loader.live_blocks(), 0u) << name;
  }
}

TEST(ObjectFile, ADamagedOneIsNotLoaded) {
  const struct {
    const char* name;
    const char* file;
    Damage damage;
  } cases[] = {
      {"cut", "lx00002", [](auto& o) { o.pop_back(); }},
      {"seal", "lx00002", [](auto& o) { at<lxdoh>(o).lxdohsea = 'z'; }},
      {"version", "lx00002", [](auto& o) { at<lxdoh>(o).lxdohver = 1; }},
      {"size", "lx00002", [](auto& o) { at<lxdoh>(o).lxdohsiz += 1; }},
      {"unchecked type", "lx00002", [](auto& o) { at<lxdoh>(o).lxdohotp = 5; }},
      {"variable part", "lx00002", [](auto& o) { at<lxdoh>(o).lxdohvar -= 2; }},
      {"empty item", "lx00002", [](auto& o) { at<LanguageObject>(o).offsets[1] = 0; }},
      {"falling offsets", "lx20364", [](auto& o) { at<lxdcs>(o).lxdcsmap[20] = 0; }},
      {"block", "lx2001f", [](auto& o) { charset_item<lxdum>(o, kEncodeItem).offset = o.size(); }},
      {"plane", "lx20364", [](auto& o) { charset_item<ub4>(o, kEncodeItem) = o.size(); }},
      {"trie", "lx20364",
       [](auto& o) {
         charset_item<TrieNode>(o, kClassTrieItem) = {1 << 30, 1};
       }},
      {"trie deeper than its character", "lx20369",
       [](auto& o) {
         TrieNode* root = &charset_item<TrieNode>(o, kClassTrieItem);
         // In UTF-8, 0xC3 leads two bytes and 0xE3 three. Sharing the node puts a further level
         // below 0xC3, one more than its characters have bytes.
         root[0xC3] = root[0xE3];
       }},
      {"trie that loops", "lx20369",
       [](auto& o) {
         TrieNode* root = &charset_item<TrieNode>(o, kClassTrieItem);
         // Node offsets are in bytes, so dividing by the node size gives the index of the table
         // below 0xE3, and 0x81 picks a trail byte in it. Pointing that node back at the same
         // table lets E3 81 81 81 go on for ever.
         root[root[0xE3].offset / sizeof(TrieNode) + 0x81] = root[0xE3];
       }},
      {"decode array", "lx20340", [](auto& o) { at<lxdcs>(o).lxdcsps = 5000; }},
      {"decode array that would be read as a trie", "lx20340",
       [](auto& o) { at<lxdcs>(o).lxdcsfl |= kCharsetTabledUtf8; }},
      {"decode array of a multibyte set that claims to have single bytes", "lx20356",
       [](auto& o) {
         at<lxdcs>(o).lxdcsmx = 1;
         at<lxdcs>(o).lxdcsps = 65535;
       }},
      {"shift byte that is also the terminator", "lx20343",
       [](auto& o) { at<lxdcs>(o).lxdcssi = 0; }},
      {"decompositions", "lx207d0",
       [](auto& o) {
         charset_item<NormalisationHead>(o, kNormalisationItem).first_level[1] = 32700;
       }},
      {"compositions", "lx207d0",
       [](auto& o) {
         charset_item<NormalisationHead>(o, kNormalisationItem).composition_position = 65535;
       }},
      {"database that claims to have no tables", "lx207d0",
       [](auto& o) {
         at<lxdcs>(o).lxdcsfl |= kCharsetEscapeSwitched;
         std::ranges::fill(at<EscapeCharset>(o).members, EscapeMember{});
       }},
      {"character of UTF-8 that is too long", "lx20369",
       [](auto& o) { at<lxdcs>(o).lxdcssc[0xC3] |= LX_CLASS_TRAIL_BYTES; }},
      {"missing form tables", "lx2001f",
       [](auto& o) {
         at<lxdcs>(o).lxdcsfl |= kCharsetEscapeSwitched | kCharsetFormTables;
         std::ranges::fill(at<EscapeCharset>(o).members, EscapeMember{});
       }},
      {"mappings", "lx80001",
       [](auto& o) {
         // Section offsets count from the end of ProfileObject. The 4 passes over the section's
         // first ub4, so the second one gets the value.
         at<ub4>(o, sizeof(ProfileObject) + at<ProfileObject>(o).offsets[kMappingSection] + 4) =
             1 << 30;
       }},
      {"folding page", "lx40011",
       [](auto& o) { at<ub4>(o, at<NamedObject>(o).offsets[kFoldingIndexItem]) = 1 << 30; }},
      {"case folding that claims to be another table", "lx40011",
       [](auto& o) {
         auto& object = at<NamedObject>(o);
         object.id = 5;
         // Makes the offsets count from the end of the fixed part; the variable size is then set
         // to match. min() keeps the unsigned subtraction from wrapping: an offset smaller than
         // the fixed part becomes 0.
         for (ub4& offset : object.offsets) offset -= std::min<ub4>(offset, sizeof object);
         object.header.lxdohvar = object.offsets[kNamedObjectItems];
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const DataFolder folder;
    const std::string sound = folder.read(c.file);
    std::string object = sound;
    c.damage(object);
    folder.write(c.file, object);

    CountingLoader loader;
    PrivateArea area(loader.table());
    // The file name holds the type as one digit and the id as four hexadecimal ones: "lx20364" is
    // type 2, id 0x364 or 868. lxpe2i turns the id into the slot that lxdgetobj takes.
    const ub4 type = c.file[2] - '0';
    const ub2 slot = lxpe2i(std::stoi(c.file + 3, nullptr, 16), area.list(), type, nullptr, 0);
    // Taken after the area is built, so that only what the failed request leaves behind can change
    // the count.
    const size_t blocks = loader.live_blocks();
    EXPECT_EQ(lxdgetobj(slot, type, area.glo()), nullptr);
    EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);
    EXPECT_EQ(loader.live_blocks(), blocks);
    folder.write(c.file, sound);
    EXPECT_NE(lxdgetobj(slot, type, area.glo()), nullptr) << "the next request tries again";
  }
}

TEST(ObjectFile, HasNoRoomMadeForMoreThanItHolds) {
  const DataFolder folder;
  std::string boot = folder.read("lx1boot");
  first_entry(boot, LX_OBJECT_NAMED).size = 1U << 31;
  folder.write("lx1boot", boot);
  lxlfn table{};
  static size_t largest;
  // The allocator's lambda can capture nothing, hence the static. It is reset here because a
  // repeated run in the same process would start with the old value.
  largest = 0;
  table.lxlfnalc = [](void*, size_t size) {
    largest = std::max(largest, size);
    return lxldalc(nullptr, size);
  };
  PrivateArea area(lxldini(&table));
  const ub2 slot = at<lxbooth>(boot).starts[LX_OBJECT_NAMED];
  EXPECT_EQ(lxdgetobj(slot, LX_OBJECT_NAMED, area.glo()), nullptr);
  EXPECT_LT(largest, size_t{1} << 20);
}

TEST(ObjectFile, ItsSizeMayDifferFromTheEntrysWithinEightBytes) {
  const std::string sort = SampleSort(7, "SAMPLE").image();
  const auto loads = [](const std::string& object, size_t entry_size) {
    const DataFolder folder;
    // The filler gives the boot entry its size and is then replaced, so entry and object can
    // disagree. The id 9007 is 0x232F, hence the file name lx3232f.
    folder.add(LX_OBJECT_SORT, 9007, "SAMPLE", std::string(entry_size, '\0'));
    folder.write("lx3232f", object);
    PrivateArea area;
    return lxhlmod(area.build(""), "SAMPLE", 6, LX_ITEM_SORT, 0, 0, area.glo()) != 0;
  };
  EXPECT_TRUE(loads(sort, sort.size() - 7));
  EXPECT_FALSE(loads(sort, sort.size() - 8));
  // Shorter than the header, and shorter than the fixed part, in either byte order.
  for (const ub4 size : {89, 96}) {
    // The stump is 96 bytes long and its entry says 96 too. A size field of 89 is only 7 away from
    // that, which is tolerated above, so the refusal has to come from the object being too short.
    std::string stump = sort.substr(0, 96);
    at<lxdoh>(stump).lxdohsiz = size;
    EXPECT_FALSE(loads(stump, 96));
    at<lxdoh>(stump).lxdohplt |= kPlatformBigEndian;
    lxpswap(stump.data(), 1, 6, 4, 4, 4, 4, 4, 2);
    EXPECT_FALSE(loads(stump, 96));
  }
}

TEST(ObjectFile, ASortInCodeNamesAKeyMakerAndAComparer) {
  const auto is_sound = [](ub4 key_maker, ub4 comparer) {
    SampleSort sort(7, "SAMPLE");
    sort.fixed.flags = kSortFunctions;
    sort.fixed.first_function = key_maker;
    sort.fixed.second_function = comparer;
    return lxlchkobj(ExactBuffer(sort.image()).data());
  };
  EXPECT_TRUE(is_sound(1, 2) && is_sound(9, 10));
  // One number varies while the other keeps a value accepted above, so the refusal is due to the
  // varied one. Exchanged roles are refused too: 2 and 10 compare, 1 and 9 make keys.
  for (const ub4 key_maker : {0, 2, 10, 11}) EXPECT_FALSE(is_sound(key_maker, 2)) << key_maker;
  for (const ub4 comparer : {0, 1, 9, 11, 12}) EXPECT_FALSE(is_sound(1, comparer)) << comparer;
}

TEST(ByteSwapping, ASortsCountsAreHeldToItsItems) {
  for (const ub2 count : {1, 2}) {
    SampleSort sort(7, "SAMPLE");
    // Eight bytes, one expansion. On a little-endian host 0xDF00 is stored as 00 DF and becomes DF
    // 00, the code 0xDF, when swapped. The weights are single bytes and keep their order. With a
    // count of 2 the records would take 16 bytes, more than the item holds, so the object is
    // refused.
    sort.add<ub2>(kSortExpansionsItem, {0xDF00, 0, 0x0201, 0x0403}, false);
    sort.fixed.counts[kSortExpansionsItem] = count;
    sort.fixed.header.lxdohplt |= kPlatformBigEndian;
    const ExactBuffer object(sort.image());
    lxpswap(object.data() + sizeof(lxdoh), 28, 1, 2);
    lxpswap(&object.as<lxsortobj>()->uca_parameters, 50, 1, 4);
    ASSERT_EQ(lxladjobj(object.data()), count == 1);
    if (count == 1) {
      EXPECT_EQ(object.text().substr(sizeof(lxsortobj), 8), std::string("\xDF\0\0\0\1\2\3\4", 8));
    }
  }
}

TEST(ByteSwapping, ATrieThatLoopsOrLeavesItsItemIsRefused) {
  const std::string sound = DataFolder().read("lx20364");
  // The first node's offset is that of root[1] itself, so the trie leads back to the node being
  // visited. An offset of 2^30 lies far outside the item, whichever value the second field has.
  for (const TrieNode node :
       {TrieNode{sizeof(TrieNode), 0}, TrieNode{1 << 30, 0}, TrieNode{1 << 30, 1}}) {
    std::string object = sound;
    TrieNode* root = &charset_item<TrieNode>(object, kDecodeItem);
    root[1] = node;
    EXPECT_FALSE(lxltravnd(root, &at<lxdcs>(object)));
  }
}

TEST(Directories, TheProfileComesFirstAndTheOldFormatHasItsOwn) {
  // The marker is a sort that only the edited boot file lists, so finding its name tells which
  // directory was read.
  const auto has_marker = [](lxlfn* table) {
    PrivateArea area(table);
    return lxhname2id(LX_ITEM_SORT, "MARKER", area.glo()) != 0;
  };
  const DataFolder folder;
  folder.add(LX_OBJECT_SORT, 9007, "MARKER", "");
  const TemporaryFolder home;
  home.write("profile/lx2boot.nlb", folder.read("lx1boot"));
  home.write("nls/data/9idata/lx1boot.nlb", folder.read("lx1boot"));
  unsetenv("VLM_NLS10");
  EXPECT_FALSE(has_marker(nullptr));
  setenv("VLM_NLS_PROFILE33", home.path("profile").c_str(), 1);
  EXPECT_TRUE(has_marker(nullptr));
  unsetenv("VLM_NLS_PROFILE33");

  setenv("VELMAR_HOME", home.path().c_str(), 1);
  // The usual table does not look in the 9idata folder, while the one made from lxldcbk9i does.
  EXPECT_FALSE(has_marker(nullptr));
  EXPECT_TRUE(has_marker(lxldini(&lxldcbk9i)));
  setenv("VELMAR_HOME", std::string(600, 'x').c_str(), 1);
  EXPECT_EQ(PrivateArea().error(), LX_STATUS_BUILT_IN_DATA);
  // The variable outlives the test, so it has to be put back for those that follow.
  use_install_root();
}

TEST(Directories, TheOldFormatsTableLoadsItsObjectsThereAndNowhereElse) {
  const DataFolder standard;
  const TemporaryFolder home;
  // The boot file still lists French, but the French object is not copied. The build for FRENCH
  // below has to fail and not fetch it from the standard folder.
  for (const std::string file : {"lx1boot", "lx00002", "lx10003", "lx20369", "lx30002"}) {
    home.write("nls/data/9idata/" + file + ".nlb", standard.read(file));
  }
  setenv("VELMAR_HOME", home.path().c_str(), 1);
  {
    PrivateArea area(lxldini(&lxldcbk9i));
    const lxhnd* german = area.build("GERMAN_GERMANY.AL32UTF8");
    ASSERT_NE(german, nullptr);
    char name[20];
    lxhlinfo(german, LX_ITEM_MONTH + 2, name, sizeof name, area.glo());
    EXPECT_STREQ(name, "märz");
    EXPECT_EQ(area.build("FRENCH_GERMANY.AL32UTF8"), nullptr);
    EXPECT_EQ(area.status(), LX_STATUS_LOAD_FAILED);
  }
  use_install_root();
}

TEST(Files, AnExistingOneIsReplacedOnlyWhenTheNewOneIsClosed) {
  const TemporaryFolder folder;
  const std::string path = folder.write("a.nlb", "one\n\nlong line");
  slxcf* file = slxcfot(folder.path().c_str(), "a", ".nlb", "r");
  ASSERT_NE(file, nullptr);
  // Room for five characters and a terminator, so the nine of "long line" come in two pieces. An
  // empty line gives 0, which differs from the -1 at the end of the file.
  const ExactBuffer line(6);
  for (const std::string expected : {"one", "", "long ", "line"}) {
    EXPECT_EQ(slxcrl(line.chars(), line.size(), file), static_cast<sb8>(expected.size()));
    EXPECT_EQ(line.chars(), expected);
  }
  EXPECT_EQ(slxcrl(line.chars(), line.size(), file), -1);
  EXPECT_EQ(slxcfstlfv(file, 2, 0), 2);
  EXPECT_EQ(slxcfgclfv(file), 'e');
  EXPECT_EQ(slxcfct(file), 0);

  const std::string victim = folder.write("victim", "precious");
  // The link has the name that the writer gives its temporary file. Writing through it would empty
  // the victim, so the link has to be replaced.
  std::filesystem::create_symlink(victim, folder.path("a.tmp"));
  file = slxcfot(folder.path().c_str(), "a", ".nlb", "w");
  EXPECT_EQ(read_file(victim), "precious");
  EXPECT_TRUE(std::filesystem::exists(folder.path("a.tmp")));
  EXPECT_NE(read_file(path), "");
  EXPECT_EQ(slxcfct(file), 0);
  EXPECT_EQ(read_file(path), "");
  EXPECT_FALSE(std::filesystem::exists(folder.path("a.tmp")));
}

TEST(Helpers, VersionsFieldsAndRecords) {
  for (const auto& [text, expected] : {std::pair{"19.3.0", 0x13300000u},
                                       {"2.1.3.4.5", 0x02103405u},
                                       {"19.3.0.1", 7u},
                                       {"19.3", 7u}}) {
    // Parts take 8, 4, 8, 4 and 8 bits: 2.1.3.4.5 gives 02 1 03 4 05. With two or four parts the
    // answer is 22 and the 7 stays, which shows that nothing was stored.
    ub4 version = 7;
    EXPECT_EQ(lxfbver(&version, text), expected == 7 ? 22u : 0u) << text;
    EXPECT_EQ(version, expected) << text;
  }
  char fields[] = "abCCefgh12334567";
  // Two records of three fields. A width of 0 is followed by a number of bytes to pass over, so
  // "abCCefgh" swaps ab, leaves CC and turns efgh into hgfe.
  lxpswap(fields, 2, 3, 2, 0, 2, 4);
  EXPECT_STREQ(fields, "baCChgfe21337654");
  char records[] = "z0c1a2b3";
  // Sorts only records 1 to 3 of the two-byte records, so z0 stays in front though z is the
  // highest key.
  lxlfrdQsort(records, 2, 1, 1, 3);
  EXPECT_STREQ(records, "z0a2b3c1");
}

TEST(NameOrder, IsTheSameInEveryLocaleOfTheHost) {
  const HostLocale turkish("tr_TR");  // "I" is not the capital of "i" there
  EXPECT_EQ(lxdnip_name_cmp("12ISO", "12iso"), 0);
}

}  // namespace
}  // namespace tessel::test
