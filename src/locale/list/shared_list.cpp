// The list that a process shares, counted by references, and the areas that are bound to a list.
// Threads that start work take and drop a reference each, so neither needs the lock while others
// hold one.
#include <tesselcore/locale_loader.h>

#include <algorithm>

#include "locale/list/lock.h"
#include "locale/list/object_list.h"
#include "locale/loader/data_file.h"
#include "locale/loader/shortage.h"

namespace tessel::locale {
namespace {

// The members change under the lock alone, but for the count. Whoever turns that from 0 into
// kNoList frees the list; until then a thread may still take a new reference.
struct SharedList {
  static constexpr sb8 kNoList = INT64_MIN / 2;

  std::atomic<lxlobl*> list = nullptr;
  std::atomic<lxlfn*> table = nullptr;
  std::atomic<ub4> status = LX_STATUS_OK;  // repeated to all who share a list of built-in data
  alignas(64) std::atomic<sb8> references = kNoList;

  void set(lxlobl* new_list, lxlfn* new_table, ub4 new_status) {
    list = new_list;
    table = new_table;
    status = new_status;
  }
  size_t count() const { return std::max<sb8>(references, 0); }
  // By addition, since other threads may just be trying to take a reference.
  void set_count(size_t count) {
    const sb8 wanted = count == 0 ? kNoList : static_cast<sb8>(count);
    const sb8 known = references >= 0 ? references.load() : kNoList;
    references += wanted - known;
  }
  void clear() {
    set_count(0);
    set(nullptr, nullptr, LX_STATUS_OK);
  }

  bool add_reference() {
    if (references.fetch_add(1) >= 0) return true;
    --references;
    return false;
  }
  // False unless it was the last. An area may end that holds none, beside others that do.
  bool drop_last_reference() {
    sb8 count = references;
    while (count > 0 && !references.compare_exchange_weak(count, count - 1)) {
    }
    return count == 1;
  }
  bool close_unused() {
    sb8 count = 0;
    return references.compare_exchange_strong(count, kNoList);
  }
};

SharedList& shared_list() { return state_of_run_mode<SharedList>(); }

lxlobl* make_list(lxlfn& table, bool libraries_were_sought, ub4& error) {
  if (lxlobl* list = make_file_list(table, error)) {
    slxdfsync(list[0]);
    return list;
  }
  // The built-in data would be kept, though a data library might have served.
  if (error == LX_STATUS_OK && !libraries_were_sought) {
    error = LX_STATUS_LOAD_FAILED;
    ShortageWatch::note(error);
  }
  if (error != LX_STATUS_OK) return nullptr;
  lxlobl* list = make_built_in_list(table);
  error = list == nullptr ? LX_STATUS_OUT_OF_MEMORY : LX_STATUS_BUILT_IN_DATA;
  return list;
}

void start_area(lxglo& glo, lxlfn* table) {
  clear_results(glo);
  results(glo).lxlocflg = 0;
  glo.lxgloshr.lxshrobl = &glo.lxgloshr.lxshrrsv;
  glo.lxgloshr.lxshrcbk = table;
  glo.lxgloshr.lxshrrsv = nullptr;
}

lxlobl* share_list(SharedList& shared, ub4& error) {
  if (!shared.add_reference()) return nullptr;
  error = shared.status;
  return shared.list;
}

lxlobl* open_list(lxlfn& table, bool share, bool libraries_were_sought, ub4& error) {
  SharedList& shared = shared_list();
  if (lxlobl* list = share ? share_list(shared, error) : nullptr) return list;
  const GlobalLock lock;
  if (lxlobl* list = share ? share_list(shared, error) : nullptr) return list;
  error = LX_STATUS_OK;
  lxlobl* list = make_list(table, libraries_were_sought, error);
  if (share && list != nullptr) {
    shared.set(list, &table, error);
    shared.set_count(1);
  }
  return list;
}

}  // namespace

lxlfn& loader_of(const lxglo& glo) {
  const GlobalLock lock;
  const SharedList& shared = shared_list();
  return shared.list != nullptr && shared.list == object_list(glo) ? *shared.table
                                                                   : *glo.lxgloshr.lxshrcbk;
}

}  // namespace tessel::locale

using namespace tessel::locale;

lxlobl* lxlinit(lxlfn* table, ub4 share, ub4* error) {
  const bool sought = register_packed_data();
  ub4 unread;
  return open_list(table != nullptr ? *table : lxldcbk, share != 0, sought,
                   error != nullptr ? *error : unread);
}

void lxinitc(lxglo* glo, lxlobl* list, lxlfn* table, ub4 save) {
  SharedList& shared = shared_list();
  const auto start = [&] {
    lxlfn* shared_table = shared.table;
    if (table == nullptr) table = shared_table != nullptr ? shared_table : &lxldcbk;
    start_area(*glo, table);
  };
  if (list != nullptr && save == 0) {
    start();
    glo->lxgloshr.lxshrrsv = list;
    return;
  }
  const bool sought = list != nullptr || lxlsaved() || register_packed_data();
  const GlobalLock lock;
  start();
  // A list that is shared already can be freed only through the table that made it.
  const bool keeps_list = shared.list != nullptr && (list == nullptr || list == shared.list);
  if (save && !keeps_list) shared.table = table;
  if (list == nullptr && shared.list != nullptr) set_status(*glo, shared.status);
  if (save && list != nullptr) {
    if (list != shared.list) shared.status = LX_STATUS_OK;
    shared.list = list;
    if (shared.count() == 0) shared.set_count(1);
  }
  if (list == nullptr) list = shared.list;
  if (list == nullptr) list = open_list(*table, true, sought, results(*glo).lxlocerr);
  glo->lxgloshr.lxshrrsv = list;
}

void lxinitsc(lxglo* glo, lxlobl** list_address, lxlfn* table) {
  start_area(*glo, table != nullptr ? table : &lxldcbk);
  if (list_address == nullptr) {
    glo->lxgloshr.lxshrrsv = lxlinit(table, true, &results(*glo).lxlocerr);
  } else {
    glo->lxgloshr.lxshrobl = list_address;
  }
}

sword lxlterm(lxglo* glo) {
  SharedList& shared = shared_list();
  set_status(*glo, LX_STATUS_OK);
  if (!has_object_list(*glo)) return 1;
  const bool is_shared = object_list(*glo) == shared.list;
  if (shared.count() == 0) return 1;
  if (is_shared && !shared.drop_last_reference()) return 1;
  const GlobalLock lock;
  if (is_shared && !(object_list(*glo) == shared.list && shared.close_unused())) return 1;
  return lxlfterm(glo);
}

sword lxlfterm(lxglo* glo) {
  const GlobalLock lock;
  SharedList& shared = shared_list();
  if (glo == nullptr) {
    shared.clear();
    return 1;
  }
  lxlfn& table = loader_of(*glo);
  lxlobl*& list = *glo->lxgloshr.lxshrobl;
  if (list == shared.list) shared.clear();
  set_status(*glo, lxdunld(&table, list));
  list = nullptr;
  return 1;
}

boolean lxlsaved() {
  const GlobalLock lock;
  return shared_list().count() > 0;
}

boolean lxlGetObl(lxlobl** list, lxlfn** table) {
  const GlobalLock lock;
  const SharedList& shared = shared_list();
  *list = shared.list;
  *table = shared.table != nullptr ? shared.table.load() : &lxldcbk;
  return shared.list != nullptr;
}

sword slxlstore(size_t state[3]) {
  if (state == nullptr) return 0;
  const SharedList& shared = shared_list();
  state[0] = reinterpret_cast<size_t>(shared.list.load());
  state[1] = reinterpret_cast<size_t>(shared.table.load());
  state[2] = shared.count();
  return 1;
}

sword slxlrestore(const size_t state[3]) {
  if (state == nullptr) return 0;
  SharedList& shared = shared_list();
  shared.set(reinterpret_cast<lxlobl*>(state[0]), reinterpret_cast<lxlfn*>(state[1]), LX_STATUS_OK);
  shared.set_count(state[2]);
  return 1;
}
