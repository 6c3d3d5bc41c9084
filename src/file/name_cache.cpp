// A path that has read its directories once, so that a search need not try each of them.
#include "file/path.h"
#include "platform/system/file_system.h"
#include "runtime/error/mark_rule.h"

namespace tessel::file {
namespace {

// A hash table records its errors on the main program's handle, even a name that it merely lacks.
// They are dropped at the end of the scope, unless a failing step adopts them.
class TableErrors {
 public:
  TableErrors() : environment_(main_environment()), watch_(environment_) {}
  TableErrors(const TableErrors&) = delete;
  TableErrors& operator=(const TableErrors&) = delete;
  ~TableErrors() {
    if (!adopted_) watch_.drop();
  }

  sword fail(const Step& step, uint32_t number, const char* routine) {
    const lpmctx& owner = *step.context->owner;
    adopted_ = owner.active != 0 && owner.error_environment == environment_;
    if (adopted_) watch_.adopt(step.marked);
    return step.fail(number, routine);
  }

 private:
  static lwemenv* main_environment() {
    const lpmctx* handle = lpminit();
    return handle != nullptr ? handle->error_environment : nullptr;
  }

  lwemenv* environment_;
  runtime::ErrorWatch watch_;
  bool adopted_ = false;
};

sword make_table(const Step& step, lfipath& path, ub4 size) {
  TableErrors errors;
  path.cache = LhtStrCreate(nullptr, nullptr, size, nullptr, nullptr, nullptr, nullptr, nullptr,
                            nullptr, nullptr);
  return path.cache != nullptr ? 0 : errors.fail(step, kErrorMakingTable, "lfimkcache()");
}

sword add_names(const Step& step, LhtStr* table, Directory& directory) {
  platform::DirectoryNames names(directory.text.c_str());
  if (!names.is_open()) return errno == ENOENT ? 0 : step.fail(kErrorOpenDirectory);
  for (std::string_view name; !(name = names.next()).empty();) {
    Owned<char> key = allocate_text(name);
    if (!key) return LFI_FAILED;
    TableErrors errors;
    const sword result = LhtStrInsert(table, key.get(), &directory);
    if (result == LHT_OK) key.release();
    if (result != LHT_OK && result != LHT_DUPLICATE) {
      return errors.fail(step, kErrorFillingTable, "slfifi()");
    }
  }
  return 0;
}

sword free_key(void* context, char* key, void*) {
  return lfipdest(static_cast<lfictx*>(context), key);
}

}  // namespace

const Directory* cached_directory(const lfipath& path, const char* file_name) {
  const TableErrors errors;
  void* directory = nullptr;
  const bool known = LhtStrSearch(path.cache, file_name, &directory) == LHT_OK;
  return known ? static_cast<const Directory*>(directory) : nullptr;
}

sword destroy_cache(const Step& step, lfipath& path) {
  // A table cannot be ended once the program context that it reports to is gone.
  if (path.cache == nullptr || step.state().stopping) return 0;
  TableErrors errors;
  if (LhtStrDestroy(std::exchange(path.cache, nullptr), free_key, step.context) == LHT_OK) return 0;
  return errors.fail(step, kErrorDestroyingTable, "lfifcache()");
}

}  // namespace tessel::file

using namespace tessel;
using namespace tessel::file;

lfipath* lfimkcache(lfictx* context, const void* text, ub4 kind, ub4 table_size) {
  const Operation step(context);
  if (!step.accepts(text != nullptr, "lfimkpth()")) return nullptr;
  Owned<lfipath> path = parse_path(step, text, kind);
  if (!path || make_table(step, *path, table_size) != 0) return nullptr;
  for (Directory* directory = path->head; directory != nullptr; directory = directory->next) {
    if (add_names(step, path->cache, *directory) != 0) {
      destroy_cache(step, *path);
      return nullptr;
    }
  }
  return hand_out(step, std::move(path));
}

sword lfifcache(lfictx* context, lfipath* path) {
  const Operation step(context);
  return step.accepts(path != nullptr, "lfifcache()") ? free_path(step, path) : LFI_FAILED;
}

sword lfipdest(lfictx*, void* block) {
  ssMemFree(block);
  return 0;
}
