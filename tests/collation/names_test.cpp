/*
 * Checks how names of collations, their numeric ids and the sort of a handle lead to one another.
 * An id is a base number for the sort with option bits added. Pseudo ids instead stand for
 * something the handle and the caller's options decide, and have to be resolved first. The helpers
 * pass UCA names through with_built_versions, so the tables can be written for one version of the
 * data and still hold for another. Several tests read the status right after a call, so the order
 * of those calls matters.
 */
#include "sorting.h"
#include "support/sort_versions.h"

namespace tessel::test {
namespace {

// The tables' names may mention a version that was not built, so the name is translated before the
// lookup. An unknown name gives 0.
lxcollid id_of(const Locale& locale, std::string_view name) {
  const std::string built = with_built_versions(name);
  return lxGetCollationID(built.data(), built.size(), locale.glo());
}

// The ids of the newer versions lie 200 above those of the oldest.
lxcollid uca_id(lxcollid oldest) {
  // A name that comes back unchanged means the oldest version is built. uca_id(100) is then 100,
  // and otherwise 300.
  return with_built_versions("UCA1400") == "UCA1400" ? oldest : oldest + 200;
}

// The room includes the terminating NUL, so a name needs one byte more than its length. With all
// set, options are spelled out even where the short name implies them.
std::string name_of(const Locale& locale, lxcollid id, size_t room = 64, bool all = false) {
  const ExactBuffer out(room);
  return out.text(lxGetCollationName(id, all, out.chars(), room, locale.glo()));
}

TEST(CollationNames, LeadToFrozenIdsAndBack) {
  const Locale locale;
  // A UCA name without a level means the fourth, so UCA1400_ROOT carries the quaternary bit and
  // UCA1400_ROOT_S3 is the bare number. Some languages add bits that their name does not mention:
  // Canadian French compares accents backwards, and Danish puts upper case first.
  const std::pair<std::string, lxcollid> names[] = {
      {"BINARY", 16383},
      {"BINARY_CI", 16383 | LX_COLL_CASE_INSENSITIVE},
      {"USING_NLS_SORT_CI", 16380},
      {"USING_NLS_SORT_VAR1_CS", 16374},
      {"GENERIC_BASELETTER", 68},
      {"GERMAN_AI", 2 | LX_COLL_ACCENT_INSENSITIVE},
      {"UCA1400_ROOT", uca_id(100) | LX_COLL_QUATERNARY},
      {"UCA1400_ROOT_S3", uca_id(100)},
      {"UCA1400_ROOT_VN", uca_id(100) | LX_COLL_VARIABLE_NON_IGNORABLE},
      {"UCA1400_JAPANESE_S4_VB",
       uca_id(108) | LX_COLL_QUATERNARY | LX_COLL_VARIABLE_BLANKED | LX_COLL_HIRAGANA_QUATERNARY},
      {"UCA1400_ROOT_S2_VN",
       uca_id(100) | LX_COLL_CASE_INSENSITIVE | LX_COLL_VARIABLE_NON_IGNORABLE},
      {"UCA1400_CFRENCH", uca_id(106) | LX_COLL_QUATERNARY | LX_COLL_BACKWARDS_SECONDARY},
      {"UCA1400_DANISH", uca_id(107) | LX_COLL_QUATERNARY | LX_COLL_UPPER_FIRST}};
  // The name is taken by value because the loop rewrites it twice, to the built version and then
  // to lower case.
  for (auto [name, id] : names) {
    name = with_built_versions(name);
    EXPECT_EQ(name_of(locale, id, name.size() + 1), name);
    // One byte less than above leaves no place for the NUL. The result is empty rather than a
    // shortened name.
    EXPECT_EQ(name_of(locale, id, name.size()), "");
    EXPECT_EQ(locale.status(), LX_STATUS_OUTPUT_TOO_SMALL);
    // Names are looked up without regard to case, although they are returned in upper case.
    std::transform(name.begin(), name.end(), name.begin(), ::tolower);
    EXPECT_EQ(id_of(locale, name), id) << name;
  }
  EXPECT_EQ(name_of(locale, id_of(locale, "UCA1400_DANISH"), 64, true),
            with_built_versions("UCA1400_DANISH_S4_VS_BN_NY_EN_FU_HN_DN_MN"));
  // A trailing blank is not trimmed, so this is a different and unknown name.
  EXPECT_EQ(id_of(locale, "BINARY "), 0U);
  EXPECT_EQ(locale.status(), LX_STATUS_UNKNOWN_COLLATION);
}

TEST(CollationIds, AreInvalidWithBitsThatTheirSortCannotHave) {
  const Locale locale;
  // The first four ids add a bit their sort does not accept, such as backwards accents on 2, which
  // is GERMAN. 9999 belongs to no sort, and the last id is an option bit without any sort.
  for (const lxcollid id : {16381 | LX_COLL_CASE_INSENSITIVE, 16383 | LX_COLL_QUATERNARY,
                            2 | LX_COLL_BACKWARDS_SECONDARY, uca_id(100) | LX_COLL_UPPER_FIRST,
                            9999U, LX_COLL_CASE_INSENSITIVE}) {
    // The round before ended with an error status. A call with a good id comes first, so that the
    // OK below shows that the validity check itself reports no error, while asking for the type of
    // the same id does.
    EXPECT_EQ(lxGetCollationType(LX_COLL_BINARY, locale.glo()), LX_COLL_TYPE_NAMED);
    EXPECT_FALSE(lxCollationIDIsValid(id, locale.glo())) << id;
    EXPECT_EQ(locale.status(), LX_STATUS_OK);
    EXPECT_EQ(lxGetCollationType(id, locale.glo()), LX_COLL_TYPE_NONE);
    EXPECT_EQ(locale.status(), LX_STATUS_UNKNOWN_COLLATION);
    EXPECT_EQ(name_of(locale, id), "");
  }
}

TEST(PseudoIds, StandForVariantsOfTheHandlesSort) {
  // A pseudo id for _CI does not weaken a sort that already ignores accents: GERMAN_AI stays as it
  // is. The one for _CS removes both kinds of insensitivity but keeps other options, such as _VN.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"GERMAN", "USING_NLS_COMP", "BINARY"},
      {"GERMAN", "USING_NLS_SORT_CI", "GERMAN_CI"},
      {"GERMAN_AI", "USING_NLS_SORT_CI", "GERMAN_AI"},
      {"GERMAN_AI", "USING_NLS_SORT_CS", "GERMAN"},
      {"GERMAN", "USING_NLS_SORT_VAR1_AI", "BINARY_AI"},
      {"UCA1400_ROOT_CI", "USING_NLS_SORT_CS", "UCA1400_ROOT"},
      {"UCA1400_ROOT_CI_VN", "USING_NLS_SORT_CS", "UCA1400_ROOT_VN"}};
  for (const auto& [sort, pseudo, named] : cases) {
    const Sorting sorting(sort);
    const lxcollid id = id_of(sorting, pseudo);
    const ub4 mode = LX_PSEUDO_COMP_IF_LINGUISTIC | LX_PSEUDO_VAR1_IS_ALTERNATIVE;
    EXPECT_EQ(name_of(sorting, lxGetEffectiveCollation(sorting.handle(), id, mode, sorting.glo())),
              with_built_versions(named));
    // This function takes no options, yet it has to give a pseudo id and the collation it stands
    // for the same internal id.
    EXPECT_EQ(lxpGetInternalCollationID(sorting.handle(), id, sorting.glo()),
              lxpGetInternalCollationID(sorting.handle(), id_of(sorting, named), sorting.glo()));
  }
}

TEST(PseudoIds, FollowTheCallersOptions) {
  // The handle's sort is the same in all rows, so the differences come from the pseudo id and the
  // options. USING_NLS_COMP is the sort itself unless the option asks for BINARY, and the VAR1 ids
  // are BINARY unless told to use the handle's own sort. The last row has options that are
  // refused.
  const std::tuple<const char*, ub4, const char*> cases[] = {
      {"USING_NLS_COMP", 0, "GERMAN_CI"},
      {"USING_NLS_COMP", LX_PSEUDO_COMP_IF_ANSI, "BINARY"},
      {"USING_NLS_SORT_VAR1_CI", 0, "BINARY"},
      {"USING_NLS_SORT_VAR1", LX_PSEUDO_VAR1_IS_OWN, "GERMAN_CI"},
      {"USING_NLS_SORT_VAR1_AI", LX_PSEUDO_VAR1_IS_OWN, "GERMAN_AI"},
      {"USING_NLS_SORT_VAR1_CS", LX_PSEUDO_VAR1_IS_OWN, "GERMAN"},
      {"USING_NLS_SORT", 0x10, ""}};
  const Sorting sorting("GERMAN_CI");
  for (const auto& [pseudo, options, named] : cases) {
    const lxcollid id =
        lxGetEffectiveCollation(sorting.handle(), id_of(sorting, pseudo), options, sorting.glo());
    // An id of 0 means that nothing was resolved, and is shown as an empty name.
    EXPECT_EQ(id == 0 ? "" : name_of(sorting, id), named) << pseudo << ' ' << options;
  }
}

TEST(CollationIds, ChooseTheSortOfACall) {
  const Locale locale(".AL32UTF8");
  const auto compare = [&](lxcollid id, size_t length) {
    return lxsCmpStr2("a", length, "B", length, 0, locale.handle(), id, locale.glo());
  };
  // The locale names no sort, so its own order is that of bytes, where "a" (61) comes after "B"
  // (42). The UCA id in the next call overrides that.
  EXPECT_GT(compare(LX_COLL_USING_NLS_SORT, 1), 0);
  EXPECT_LT(compare(id_of(locale, "UCA1500_DUCET"), 1), 0);
  // Both texts are empty here and would be equal under any sort, so the id has to be checked
  // before the lengths are.
  EXPECT_EQ(compare(9999, 0), LX_COMPARE_UNUSABLE);
  EXPECT_EQ(locale.status(), LX_STATUS_UNKNOWN_COLLATION);
}

TEST(CollationIds, ComeFromSettings) {
  const Sorting sorting("GERMAN");
  lxitm settings{.valid = 1,
                 .has_sort = 1,
                 .sort_options = LX_COLL_CASE_INSENSITIVE | LX_OPTION_CASE_INSENSITIVE};
  // No slot has been set yet, so the options apply to BINARY. Setting the handle's slot below
  // turns the same options into GERMAN_CI.
  EXPECT_EQ(name_of(sorting, lxLxitmToCollationID(&settings, sorting.glo())), "BINARY_CI");
  settings.sort_slot = sorting.handle()->sort_slot;
  EXPECT_EQ(name_of(sorting, lxLxitmToCollationID(&settings, sorting.glo())), "GERMAN_CI");
  settings.sort_slot = 1;
  EXPECT_EQ(lxLxitmToCollationID(&settings, sorting.glo()), 0U);
  EXPECT_EQ(sorting.status(), LX_STATUS_INVALID_ARGUMENT);
}

}  // namespace
}  // namespace tessel::test
