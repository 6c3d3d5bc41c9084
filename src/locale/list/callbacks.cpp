// The default loader table, and its members that do not read files.
#include "locale/list/callbacks.h"

#include <tesselcore/system_memory.h>

#include "locale/list/lock.h"
#include "locale/list/object_list.h"

using namespace tessel::locale;

// clang-format off
constinit lxlfn lxldcbk = {
    lxldalc, &lxldcbk,  lxldfre, &lxldcbk,
    lxldlod, &lxldcbk,  lxldunl, &lxldcbk,
    lxldlbb, &lxldcbk,  lxldfre, &lxldcbk,
};
// clang-format on

constinit lxlfn lxldcbk9i = {
    .lxlfnlod = lxldlod9i,
    .lxlfnlcx = &lxldcbk9i,
    .lxlfnlbb = lxldlbb9i,
    .lxlfnbcx = &lxldcbk9i,
};

lxlfn* lxldini(lxlfn* table) {
  if (table == nullptr) return &lxldcbk;
  const auto fill = [](auto& member, void*& context, auto standard, void* standard_context) {
    if (member != nullptr) return;
    member = standard;
    context = standard_context;
  };
  fill(table->lxlfnalc, table->lxlfnacx, lxldalc, table);
  fill(table->lxlfnfre, table->lxlfnfcx, lxldfre, table);
  fill(table->lxlfnlod, table->lxlfnlcx, lxldlod, table);
  fill(table->lxlfnunl, table->lxlfnucx, lxldunl, table);
  fill(table->lxlfnlbb, table->lxlfnbcx, lxldlbb, table);
  fill(table->lxlfnubb, table->lxlfntcx, table->lxlfnfre, table->lxlfnfcx);
  return table;
}

void* lxldalc(void* /*context*/, size_t bytes) { return bytes == 0 ? nullptr : ssMemMalloc(bytes); }

sword lxldfre(void* /*context*/, void* memory) {
  if (memory != nullptr) ssMemFree(memory);
  return 1;
}

sword lxldfcb(void* /*context*/, void* /*memory*/) { return 1; }

sword lxldunl(void* table, lxlobl* slot) {
  const GlobalLock lock;
  void* object = *slot;
  fill_slot(slot, 0, nullptr);
  const lxlfn& members = *static_cast<const lxlfn*>(table);
  if (object == nullptr || members.lxlfnfre == nullptr) return 1;
  return members.lxlfnfre(members.lxlfnfcx, object);
}
