/*
 * Gives tests language data of their own and areas whose memory can be watched. A DataFolder
 * starts as links to the files of an install root, and a change puts a real file in the place of a
 * link, while an environment variable names the folder. A PrivateArea passes its loader table to
 * the library; a CountingLoader that supplies the table has to outlive the area, because its
 * destructor frees the blocks still in use.
 */
#include "support/private_data.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

namespace tessel::test {
namespace {

// Far above any real object: a damaged size must not exhaust the machine.
constexpr size_t kLargestBlock = size_t{16} << 20;

}  // namespace

DataFolder::DataFolder(const std::string& root) {
  for (const auto& file : std::filesystem::directory_iterator(root + "/nls/data")) {
    std::filesystem::create_symlink(file.path(), folder_.path(file.path().filename().string()));
  }
  setenv("VLM_NLS10", path().c_str(), 1);
}

// The variable is removed, not set back, so the lives of two folders must not overlap.
DataFolder::~DataFolder() { unsetenv("VLM_NLS10"); }

std::string DataFolder::read(const std::string& name) const {
  return read_file(folder_.path(name + ".nlb"));
}

void DataFolder::write(const std::string& name, std::string_view bytes) const {
  // The name may still be a link, and writing through it would change the install root's own file.
  remove(name);
  folder_.write(name + ".nlb", bytes);
}

void DataFolder::remove(const std::string& name) const {
  std::filesystem::remove(folder_.path(name + ".nlb"));
}

void DataFolder::add(ub4 type, ub2 id, std::string_view name, std::string_view object, ub1 variant,
                     ub1 group) const {
  locale::BootEntry entry = {.size = static_cast<ub4>(object.size()),
                             .type = static_cast<ub2>(type),
                             .id_field = id,
                             .name_size = static_cast<ub1>(name.size() + 1),
                             .variant = variant,
                             .group = group};
  name.copy(entry.name_text, locale::kLongestObjectName);

  std::string boot = read("lx1boot");
  const locale::BootView view(boot.data());
  size_t slot = view.first_slot(type);
  while (slot < view.end_slot(type) && view.entry(slot).id() <= id) ++slot;
  boot.insert(sizeof(lxbooth) + slot * sizeof entry, reinterpret_cast<char*>(&entry), sizeof entry);
  // Taken after the insertion, which may have moved the bytes.
  auto& header = *reinterpret_cast<lxbooth*>(boot.data());
  header.size += sizeof entry;
  // Later types now start one slot further on. The start of this type stays, so the new entry
  // falls within its range.
  for (size_t later = type + 1; later < std::size(header.starts); ++later) ++header.starts[later];
  write("lx1boot", boot);

  char file[LX_FILE_NAME_SIZE];
  lxfgno(type, id, file);
  const unsigned number = entry.variant_number();
  write(file + (number == 0 ? "" : std::to_string(number)), object);
}

CountingLoader::CountingLoader() {
  table_.lxlfnalc = [](void* context, size_t bytes) -> void* {
    auto& self = *static_cast<CountingLoader*>(context);
    // Once the count is used up it stays at 0: after fail_after(2), two allocations succeed and
    // the following ones fail.
    if (self.allowed_ == 0 || bytes > kLargestBlock) return nullptr;
    --self.allowed_;
    return *self.live_.insert(std::malloc(bytes)).first;
  };
  table_.lxlfnfre = [](void* context, void* block) -> sword {
    if (static_cast<CountingLoader*>(context)->live_.erase(block) == 0) std::abort();
    std::free(block);
    return 1;
  };
  table_.lxlfnacx = table_.lxlfnfcx = this;
  lxldini(&table_);
}

CountingLoader::~CountingLoader() {
  for (void* block : live_) std::free(block);
}

// `error_` is declared before `list_`, so its 0 is in place before lxlinit writes to it.
PrivateArea::PrivateArea(lxlfn* table) : list_(lxlinit(table, 0, &error_)) {
  if (list_ != nullptr) lxinitc(&glo_, list_, table != nullptr ? table : lxldini(nullptr), 0);
}

PrivateArea::~PrivateArea() {
  if (list_ != nullptr) lxlfterm(&glo_);
}

lxhnd* PrivateArea::build(std::string_view text) {
  return lxhLaToId(text.data(), text.size(), &handle_, LX_LOCALE_STRICT, &glo_);
}

}  // namespace tessel::test
