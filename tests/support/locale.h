// A global area on the shared language data, and a handle for a locale text.
//
//   Locale german("GERMAN_GERMANY.AL32UTF8");
//   german.set(LX_ITEM_SORT, "BINARY_CI");
//   lxsCntChar(..., german.handle(), german.glo());
//
//   Locale japanese(".SHIFT-JIS");
//   std::string bytes = japanese.encode("日本");
#pragma once

#include <tesselcore/locale.h>

#include <string>
#include <string_view>

namespace tessel::test {

// One that nothing has used before has no results kept from earlier calls.
enum class ObjectList { kShared, kFresh };

// Whatever fails here is a fault of the test or of the data, and throws.
class Locale {
 public:
  explicit Locale(std::string_view text = "AMERICAN_AMERICA.US7ASCII",
                  ObjectList list = ObjectList::kShared);
  ~Locale();
  Locale(const Locale&) = delete;
  Locale& operator=(const Locale&) = delete;

  lxglo* glo() const { return &glo_; }
  lxhnd* handle() const { return &handle_; }

  ub4 status() const { return glo_.lxgloloc.lxlocerr; }
  const lxloc& results() const { return glo_.lxgloloc; }

  // The handle's character set, or another.
  const lxdcs* charset() const;
  const lxdcs* charset(ub2 id) const;
  const lxdcs* charset(std::string_view name) const;

  // Changes a setting with lxhlmod.
  Locale& set(ub4 item, std::string_view value);

  // The text of an item, in the handle's character set.
  std::string item(ub4 item) const;

  // UTF-8 into the handle's character set, and back, by the library's own converter. They leave the
  // area's status and counts alone.
  std::string encode(std::string_view utf8) const;
  std::string decode(std::string_view bytes) const;

 private:
  std::string convert(std::string_view text, const lxdcs* from, const lxdcs* to) const;

  void end();

  ObjectList list_;
  mutable lxglo glo_;
  mutable lxhnd handle_;
};

// How many references the shared object list has.
size_t shared_references();

}  // namespace tessel::test
