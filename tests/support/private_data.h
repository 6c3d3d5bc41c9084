// Language data that a test may change or damage, and areas with a list of their own.
//
//   DataFolder folder;
//   folder.edit<lxdoh>("lx00002", [](lxdoh& header) { header.lxdohsea = 0; });
//   PrivateArea area;
//   EXPECT_EQ(area.build("GERMAN"), nullptr);
#pragma once

#include <tesselcore/locale.h>
#include <tesselcore/locale_loader.h>

#include <set>
#include <string>

#include "locale/format/boot.h"
#include "support/install_root.h"
#include "support/temporary_folder.h"

namespace tessel::test {

// Starts as the data of an install root, and is the standard directory for as long as it lives.
// Files are named without their extension.
class DataFolder {
 public:
  explicit DataFolder(const std::string& root = install_root());
  ~DataFolder();

  const std::string& path() const { return folder_.path(); }
  std::string read(const std::string& name) const;
  void write(const std::string& name, std::string_view bytes) const;
  void remove(const std::string& name) const;

  // Changes the record that a file begins with.
  template <typename Record, typename Change>
  void edit(const std::string& name, Change change) const {
    std::string bytes = read(name);
    change(*reinterpret_cast<Record*>(bytes.data()));
    write(name, bytes);
  }

  // Adds an object, after the boot entries of its type whose ids are not greater.
  void add(ub4 type, ub2 id, std::string_view name, std::string_view object, ub1 variant = 0,
           ub1 group = 0) const;

 private:
  TemporaryFolder folder_;
};

// A loader table whose allocations are counted, and can be made to fail.
class CountingLoader {
 public:
  CountingLoader();
  ~CountingLoader();
  CountingLoader(const CountingLoader&) = delete;
  CountingLoader& operator=(const CountingLoader&) = delete;

  lxlfn* table() { return &table_; }
  lxlmem memory() { return {table_.lxlfnalc, this, table_.lxlfnfre, this}; }
  size_t live_blocks() const { return live_.size(); }
  void fail_after(size_t allocations) { allowed_ = allocations; }

 private:
  lxlfn table_{};
  std::set<void*> live_;
  size_t allowed_ = SIZE_MAX;
};

class PrivateArea {
 public:
  explicit PrivateArea(lxlfn* table = nullptr);
  ~PrivateArea();
  PrivateArea(const PrivateArea&) = delete;
  PrivateArea& operator=(const PrivateArea&) = delete;

  // What lxlinit reported.
  ub4 error() const { return error_; }
  lxglo* glo() { return &glo_; }
  lxlobl* list() const { return list_; }
  ub4 status() const { return glo_.lxgloloc.lxlocerr; }

  // The area's one handle, built strictly; null on failure.
  lxhnd* build(std::string_view text);

 private:
  ub4 error_ = 0;
  lxlobl* list_;
  lxglo glo_{};
  lxhnd handle_{};
};

}  // namespace tessel::test
