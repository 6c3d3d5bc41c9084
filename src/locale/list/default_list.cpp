// The two lists that need no loading: the built-in objects in a slot each, and the same objects in
// every slot that a real boot file has for their type.
#include <tesselcore/locale_loader.h>

#include <algorithm>
#include <array>

#include "locale/format/builtin.h"
#include "locale/list/large_state.h"
#include "locale/list/lock.h"
#include "locale/list/object_list.h"

namespace tessel::locale {
namespace {

constexpr size_t kBuiltinEntries = 4;

constinit const void* lxdobl[kBuiltinEntries + LX_SPARE_SLOTS] = {&lxdlbot, &lxdllan, &lxdlter,
                                                                  &lxdlchr};

// The first slot of the languages, the territories, the character sets, and what follows them.
using Starts = std::array<uint16_t, LX_OBJECT_SORT + 1>;
constexpr Starts kUsualStarts = {1, 59, 172, 429};

struct DefaultList {
  lxlobl slots[kDefaultListSlots + LX_SPARE_SLOTS] = {};
  // These two are the boot object.
  lxbooth header = {};
  BootEntry entries[kDefaultListSlots] = {};
};

// Few programs ever ask for the default list, so until one does, only its layout is kept.
struct DefaultLayout {
  Starts starts = kUsualStarts;  // changed once at most, to those of a real boot file
  bool list_made = false;
};

void arrange(DefaultList& list, const Starts& starts) {
  std::fill_n(list.header.starts, kBootObjectTypes, starts.back());
  std::ranges::copy(starts, list.header.starts);
  for (size_t slot = 1; slot < kDefaultListSlots; ++slot) {
    // 1 for a language to 3 for a character set, as in the built-in list.
    const size_t original = std::ranges::upper_bound(starts, slot) - starts.begin();
    const bool used = original != 0 && original < kBuiltinEntries;
    list.entries[slot] = used ? BootView(&lxdlbot).entry(original) : BootEntry{};
    fill_slot(list.slots, slot, used ? lxdobl[original] : nullptr);
  }
}

// Null without memory.
DefaultList* default_list() {
  DefaultList* list = large_state_of_run_mode<DefaultList>();
  if (list == nullptr || list->slots[0] != nullptr) return list;
  DefaultLayout& layout = state_of_run_mode<DefaultLayout>();
  list->header = BootView(&lxdlbot).header();
  list->header.size = sizeof list->header + sizeof list->entries;
  list->header.flags = kBootDefaultList;
  list->header.starts[kBootObjectTypes] = kDefaultListSlots;
  arrange(*list, layout.starts);
  list->slots[0] = &list->header;
  layout.list_made = true;
  return list;
}

}  // namespace

bool is_default_list(const lxlobl* list) {
  const GlobalLock lock;
  return state_of_run_mode<DefaultLayout>().list_made && list == slxdfgetobl();
}

}  // namespace tessel::locale

using namespace tessel::locale;

lxlobl* lxdoblx() { return const_cast<lxlobl*>(lxdobl); }

lxlobl* lxdfoblx() { return slxdfgetobl(); }

lxlobl* slxdfgetobl() {
  const GlobalLock lock;
  DefaultList* list = default_list();
  return list != nullptr ? list->slots : nullptr;
}

void slxdfsync(const void* boot) {
  const GlobalLock lock;
  DefaultLayout& layout = state_of_run_mode<DefaultLayout>();
  if (layout.starts != kUsualStarts || boot == nullptr) return;
  Starts starts;
  std::copy_n(BootView(boot).header().starts, starts.size(), starts.begin());
  if (starts.back() > kDefaultListSlots || starts == kUsualStarts) return;
  layout.starts = starts;
  if (DefaultList* list = layout.list_made ? default_list() : nullptr) arrange(*list, starts);
}
