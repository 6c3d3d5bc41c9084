// The list that a process shares, counted by references, and the areas that are bound to a list.
#include <tesselcore/locale_loader.h>

#include "locale/list/lock.h"
#include "locale/list/object_list.h"
#include "locale/loader/data_file.h"
#include "locale/loader/shortage.h"

namespace tessel::locale {
namespace {

struct SharedList {
  lxlobl* list = nullptr;
  lxlfn* table = nullptr;
  size_t references = 0;
  ub4 status = LX_STATUS_OK;  // it is repeated to all who share a list of built-in data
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

lxlobl* open_list(lxlfn& table, bool share, bool libraries_were_sought, ub4& error) {
  const GlobalLock lock;
  SharedList& shared = shared_list();
  if (share && shared.references > 0) {
    ++shared.references;
    error = shared.status;
    return shared.list;
  }
  error = LX_STATUS_OK;
  lxlobl* list = make_list(table, libraries_were_sought, error);
  if (share && list != nullptr) shared = {list, &table, 1, error};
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
  return open_list(table != nullptr ? *table : lxldcbk, share != 0, sought, *error);
}

void lxinitc(lxglo* glo, lxlobl* list, lxlfn* table, ub4 save) {
  const bool sought = list != nullptr || lxlsaved() || register_packed_data();
  const GlobalLock lock;
  SharedList& shared = shared_list();
  if (table == nullptr) table = shared.table != nullptr ? shared.table : &lxldcbk;
  start_area(*glo, table);
  // A list that is shared already can be freed only through the table that made it.
  const bool keeps_list = shared.list != nullptr && (list == nullptr || list == shared.list);
  if (save && !keeps_list) shared.table = table;
  if (list == nullptr && shared.list != nullptr) set_status(*glo, shared.status);
  if (save && list != nullptr) {
    if (list != shared.list) shared.status = LX_STATUS_OK;
    shared.list = list;
    if (shared.references == 0) shared.references = 1;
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
  const GlobalLock lock;
  SharedList& shared = shared_list();
  set_status(*glo, LX_STATUS_OK);
  if (shared.references == 0) return 1;
  if (object_list(*glo) == shared.list && --shared.references > 0) return 1;
  return lxlfterm(glo);
}

sword lxlfterm(lxglo* glo) {
  const GlobalLock lock;
  SharedList& shared = shared_list();
  if (glo == nullptr) {
    shared = {};
    return 1;
  }
  lxlfn& table = loader_of(*glo);
  lxlobl*& list = *glo->lxgloshr.lxshrobl;
  if (list == shared.list) shared = {};
  set_status(*glo, lxdunld(&table, list));
  list = nullptr;
  return 1;
}

boolean lxlsaved() {
  const GlobalLock lock;
  return shared_list().references > 0;
}

boolean lxlGetObl(lxlobl** list, lxlfn** table) {
  const GlobalLock lock;
  const SharedList& shared = shared_list();
  *list = shared.list;
  *table = shared.table != nullptr ? shared.table : &lxldcbk;
  return shared.list != nullptr;
}

sword slxlstore(size_t state[3]) {
  if (state == nullptr) return 0;
  const SharedList& shared = shared_list();
  state[0] = reinterpret_cast<size_t>(shared.list);
  state[1] = reinterpret_cast<size_t>(shared.table);
  state[2] = shared.references;
  return 1;
}

sword slxlrestore(const size_t state[3]) {
  if (state == nullptr) return 0;
  shared_list() = {reinterpret_cast<lxlobl*>(state[0]), reinterpret_cast<lxlfn*>(state[1]),
                   state[2]};
  return 1;
}
