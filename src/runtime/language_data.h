// The language data of a context: a global area of the caller's, or one of its own on the shared
// object list. It points into itself, so it stays where it was made.
#pragma once

#include <tesselcore/error_environment.h>

#include <array>

namespace tessel::runtime {

class LanguageData {
 public:
  LanguageData() = default;
  LanguageData(const LanguageData&) = delete;
  LanguageData& operator=(const LanguageData&) = delete;
  ~LanguageData();

  // Null until one of the following has succeeded.
  lxglo* area() const { return area_; }

  // Uses the caller's area, if that is not null.
  void borrow(lxglo* area) { area_ = area; }
  // Binds the own area to data that someone else keeps alive.
  void bind(lxlobl* objects, lxlfn* loader = nullptr);
  void bind_like(const lxglo& other);
  // Binds it to the shared data, with a reference that lasts as long as this object.
  [[nodiscard]] bool take_shared();

  // Leaves that reference for someone else to drop.
  void keep_reference() { has_reference_ = false; }

 private:
  lxglo own_area_;
  lxglo* area_ = nullptr;
  bool has_reference_ = false;
};

// Builds `handle` from a locale text, or for null from the process's environment. What cannot be
// built gives way to the default locale. When even that fails, or memory runs out, it returns false
// and leaves the handle as it was.
bool build_language(const char* locale, lxhnd& handle, lxglo* area);

// The abbreviation in the names of message files, which are ASCII whatever the handle's set.
using LanguageCode = std::array<char, LEM_LANGUAGE_CODE_SIZE>;
LanguageCode language_code(const lxhnd& handle, lxglo* area);

}  // namespace tessel::runtime
