// Finding character-set objects, and how sets relate to each other.
#include <tesselcore/locale.h>

#include <algorithm>

#include "base/ascii.h"
#include "locale/format/builtin.h"
#include "locale/format/named_object.h"
#include "locale/loader/shortage.h"
#include "locale/names/boot_lookup.h"
#include "locale/shortfall.h"

namespace tessel::locale {
namespace {

constexpr ub2 kFirstUserCharset = 8000;

constexpr bool is_user_defined(ub2 id) {
  return (id > kFirstUserCharset && id < 9000) || (id >= 10000 && id <= 20000);
}

bool has_flag(const lxdcs* charset, uint32_t flag) {
  return charset != nullptr && CharsetView(charset).has(flag);
}

bool share_a_base(const lxdcs* a, const lxdcs* b) {
  return (has_flag(a, kCharsetAsciiBased) && has_flag(b, kCharsetAsciiBased)) ||
         (has_flag(a, kCharsetEbcdicBased) && has_flag(b, kCharsetEbcdicBased));
}

bool check_names(const char* a, const char* b, lxglo& glo) {
  const bool given = a != nullptr && b != nullptr && *a != '\0' && *b != '\0';
  set_status(glo, given ? LX_STATUS_OK : LX_STATUS_BAD_CHARSET);
  return given;
}

}  // namespace

const lxdcs* ascii_charset(lxglo& glo) {
  const ub2 slot = boot_of(glo).first_slot(LX_OBJECT_CHARSET);
  const void* loaded = loaded_object(slot, LX_OBJECT_CHARSET, glo);
  if (loaded == nullptr) {
    loaded = ShortageWatch::unseen(
        [&] { return load_if_possible(glo, [&] { return charset_in_slot(slot, glo); }); });
  }
  return loaded != nullptr ? static_cast<const lxdcs*>(loaded) : lxdlchr.object();
}

ub2 find_charset(ub2 id, lxglo& glo) {
  lxloc& cache = results(glo);
  const BootView boot = boot_of(glo);
  for (size_t entry = 0; id != 0 && entry < std::size(cache.lxlocid); ++entry) {
    const ub2 slot = cache.lxlocidx[entry];
    // The area may have another list since, where the slot is another set's.
    if (id == cache.lxlocid[entry] && is_slot_of_type(boot, slot, LX_OBJECT_CHARSET) &&
        boot.entry(slot).id() == id) {
      return slot;
    }
  }
  const std::optional<ub2> slot = find_by_id(boot, LX_OBJECT_CHARSET, id);
  if (!slot) return 0;
  const size_t entry = cache.lxloctop % 2;
  cache.lxlocid[entry] = id;
  cache.lxlocidx[entry] = *slot;
  cache.lxloctop = entry == 0 ? 1 : 0;
  return *slot;
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

const lxdcs* lxhci2h(ub2 id, lxglo* glo) {
  if (id == LX_CHARSET_UTF16) return lxdlucs.object();
  if (id == LX_CHARSET_AL16UTF16LE) return lxdlutf16le.object();
  if (id == LX_CHARSET_COMMON_CODES) return lxdlwkb.object();
  const ub2 slot = find_charset(id, *glo);
  return slot != 0 ? charset_in_slot(slot, *glo) : nullptr;
}

const lxdcs* lxhchtoid(const void* name, size_t length, lxglo* glo) {
  if (ascii::equal_ignoring_case(text_of(name, length), kUtf16LittleEndianName)) {
    return lxdlutf16le.object();
  }
  const ub2 slot = lxpcget(name, length, searched_list(*glo), 0, nullptr);
  return slot == 0 ? nullptr : charset_in_slot(slot, *glo);
}

const lxdcs* lxhdtchid(const lxhnd* handle, lxglo* glo) {
  return handle == nullptr ? nullptr : charset_of(*handle, *glo);
}

ub2 lxhcsn(const lxhnd* handle, lxglo* glo) {
  const lxdcs* charset = lxhdtchid(handle, glo);
  return charset == nullptr ? 0 : charset->lxdcsid;
}

ub2 lxhh2ci(const lxdcs* charset, lxglo* /*glo*/) { return charset->lxdcsid; }

boolean lxhasc(const lxhnd* handle, lxglo* glo) {
  return has_flag(lxhdtchid(handle, glo), kCharsetAsciiBased);
}

boolean lxhebc(const lxhnd* handle, lxglo* glo) {
  return has_flag(lxhdtchid(handle, glo), kCharsetEbcdicBased);
}

ub4 lxhnsize(const lxdcs* charset) {
  if (charset == nullptr) return 0;
  const bool fixed = has_flag(charset, kCharsetFixedWidth) || CharsetView(charset).is_single_byte();
  return fixed ? charset->lxdcsmx : 0;
}

boolean lxdsupid(ub2 superset, ub2 subset, lxglo* glo) {
  if (superset == subset) return true;
  const void* mapping = named_object(kSupersetMappingName, *glo);
  if (mapping == nullptr) return false;
  for (const SupersetPair& pair : NamedObjectView(mapping).table<SupersetPair>(kMainTable)) {
    if (pair.superset_id == superset && pair.subset_id == subset) return true;
  }
  // No table can know a user's own sets, which get the benefit of the doubt.
  return superset < kFirstUserCharset && is_user_defined(subset) &&
         share_a_base(lxhci2h(superset, glo), lxhci2h(subset, glo));
}

boolean lxdsupsn(const char* superset, const char* subset, lxglo* glo) {
  if (!check_names(superset, subset, *glo)) return false;
  const ub2 superset_id = lxhname2id(LX_ITEM_CHARSET, superset, glo);
  const ub2 subset_id = superset_id == 0 ? 0 : lxhname2id(LX_ITEM_CHARSET, subset, glo);
  return subset_id != 0 && lxdsupid(superset_id, subset_id, glo);
}

boolean lxdcmptbl(const char* first, const char* second, lxglo* glo) {
  return check_names(first, second, *glo) &&
         share_a_base(lxhchtoid(first, std::strlen(first), glo),
                      lxhchtoid(second, std::strlen(second), glo));
}

boolean lxIsValidDatabaseCharacterSet(const char* name, lxglo* glo) {
  // An encoding of Unicode 1.1, whose Hangul has since moved.
  constexpr std::string_view kWithdrawnSet = "al24utffss";
  const ub4 level = lxhdStatus(LX_ITEM_CHARSET, name, 0, glo);
  return (level & kSupportUnfitForDatabase) == 0 && status(*glo) == LX_STATUS_OK &&
         !ascii::equal_ignoring_case(name, kWithdrawnSet);
}
