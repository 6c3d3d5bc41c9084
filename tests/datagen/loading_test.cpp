// Every shipped object, through the library's loader and its checks.
#include <gtest/gtest.h>
#include <tesselcore/locale.h>
#include <tesselcore/locale_loader.h>

#include <cstdlib>

#include "base/bytes.h"
#include "locale/format/boot.h"
#include "locale/format/charset.h"
#include "locale/format/language.h"
#include "locale/format/territory.h"
#include "support/install_root.h"

namespace tessel::test {
namespace {

// An object list of its own, read from one install root.
class PrivateList {
 public:
  explicit PrivateList(std::string root) : root_(std::move(root)) {
    // The root reaches the library through this variable alone, so it has to be set before lxlinit
    // runs.
    setenv("VELMAR_HOME", root_.c_str(), 1);
    ub4 error = 0;
    lxinitc(&glo_, lxlinit(nullptr, 0, &error), nullptr, 0);
    EXPECT_EQ(error, 0U);
  }
  // The variable belongs to the whole process. It is put back after the list is closed, so that
  // later tests do not read this root.
  ~PrivateList() {
    lxlfterm(&glo_);
    use_install_root();
  }

  // The boot object is slot 0 with type 0, which is why the loops over the other objects start at
  // slot 1.
  locale::BootView boot() { return locale::BootView(lxdgetobj(0, 0, &glo_)); }
  const lxdoh* object(ub2 slot) {
    // Two lists can be alive at once, and whichever was made last has changed the variable. Each
    // request sets it again, so that an object that is not loaded yet comes from this list's root.
    setenv("VELMAR_HOME", root_.c_str(), 1);
    return static_cast<const lxdoh*>(lxdgetobj(slot, boot().entry(slot).type, &glo_));
  }

 private:
  std::string root_;
  lxglo glo_{};
};

// The stored size includes the header, so the body is what remains after skipping it. Comparisons
// use the body because headers may differ between files with the same content.
std::string_view body_of(const lxdoh& object) {
  return as_text(byte_span(&object, object.lxdohsiz).subspan(sizeof object));
}

TEST(LoadingTest, EveryObjectIsAcceptedAndNamesItsSources) {
  PrivateList list(install_root());
  const locale::BootView boot = list.boot();
  EXPECT_EQ(boot.entries(LX_OBJECT_LANGUAGE).size(), 46U);
  EXPECT_GE(boot.entries(LX_OBJECT_TERRITORY).size(), 80U);
  EXPECT_GE(boot.entries(LX_OBJECT_CHARSET).size(), 60U);
  for (ub2 slot = 1; slot < boot.entry_count(); ++slot) {
    const locale::BootEntry& entry = boot.entry(slot);
    SCOPED_TRACE(entry.name());
    const lxdoh* object = list.object(slot);
    ASSERT_NE(object, nullptr);
    // The boot file repeats each object's size and type, and both have to match the object itself.
    EXPECT_EQ(object->lxdohsiz, entry.size);
    EXPECT_EQ(object->lxdohotp, entry.type);
    EXPECT_STRNE(object->lxdohinf, "");
  }
}

TEST(LoadingTest, BigEndianEbcdicFilesLoadAsTheNativeOnes) {
  PrivateList native(install_root());
  PrivateList foreign(FOREIGN_ROOT);
  const locale::BootView boot = native.boot();
  // Shows that the second root really has the other byte order; without this the comparison could
  // pass on two native builds.
  ASSERT_EQ(foreign.boot().header().platform, locale::kPlatformBigEndian);
  ASSERT_EQ(foreign.boot().entry_count(), boot.entry_count());
  for (ub2 slot = 1; slot < boot.entry_count(); ++slot) {
    SCOPED_TRACE(boot.entry(slot).name());
    EXPECT_EQ(foreign.boot().entry(slot).name(), boot.entry(slot).name());
    const lxdoh* translated = foreign.object(slot);
    ASSERT_NE(translated, nullptr);
    // Comparing inside EXPECT_TRUE keeps large binary bodies out of the failure message.
    EXPECT_TRUE(body_of(*translated) == body_of(*native.object(slot)));
  }
}

// Both ends of the range are included. Each text must not be empty, since two objects that both
// lack it would otherwise count as equal.
template <typename View>
void expect_same_texts(const void* builtin, const void* loaded, size_t first, size_t last) {
  for (size_t item = first; item <= last; ++item) {
    const locale::UnitSpan text = View(builtin).text(item);
    EXPECT_FALSE(text.empty()) << item;
    EXPECT_TRUE(std::ranges::equal(text, View(loaded).text(item))) << item;
  }
}

// A program must not change its ways when the data files turn up.
TEST(LoadingTest, TheCompiledInObjectsAgreeWithTheirFiles) {
  PrivateList list(install_root());
  // The compiled-in objects are compared with the first slot of their type, so the builder has to
  // place the matching language, territory and set first.
  const auto first_of = [&](ub4 type) { return list.object(list.boot().first_slot(type)); };
  const lxlobl* builtin = lxdoblx();
  expect_same_texts<locale::LanguageView>(builtin[1], first_of(LX_OBJECT_LANGUAGE),
                                          locale::kLanguageAbbreviationItem, locale::kBcItem);
  expect_same_texts<locale::TerritoryView>(builtin[2], first_of(LX_OBJECT_TERRITORY),
                                           locale::kTerritoryAbbreviationItem,
                                           locale::kTimestampZoneFormatItem);
  // Only the fields before lxdcsmap are compared. The offset counts from the start of the object,
  // header included, while body_of() has dropped the header, so its size is subtracted.
  const size_t fixed = offsetof(lxdcs, lxdcsmap) - sizeof(lxdoh);
  EXPECT_TRUE(body_of(*static_cast<const lxdoh*>(builtin[3])).substr(0, fixed) ==
              body_of(*first_of(LX_OBJECT_CHARSET)).substr(0, fixed));
}

}  // namespace
}  // namespace tessel::test
