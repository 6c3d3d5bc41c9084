/*
 * Sets up a global area on a list of language objects and a locale handle on that area, and passes
 * later questions and changes to the library with both. The list comes first, then the area, then
 * the handle, since each is built from the one before. Failures throw std::runtime_error through
 * require(), with the text or id concerned. Conversions go through an area of their own, so that
 * the main one keeps the status that a test wants to see.
 */
#include "support/locale.h"

#include <tesselcore/convert.h>
#include <tesselcore/locale_area.h>

#include <cstring>
#include <stdexcept>

#include "support/sort_versions.h"

namespace tessel::test {
namespace {

void require(bool condition, std::string_view what, std::string_view subject) {
  if (!condition) throw std::runtime_error(std::string(what) + ": " + std::string(subject));
}

}  // namespace

Locale::Locale(std::string_view text, ObjectList kind) : list_(kind) {
  lxzinit();
  ub4 error = 0;
  lxlobl* list = lxlinit(nullptr, kind == ObjectList::kShared, &error);
  require(list != nullptr, "no language data for", text);
  // A host's area and handle hold anything before they are built.
  std::memset(&glo_, 0xA5, sizeof glo_);
  std::memset(&handle_, 0xA5, sizeof handle_);
  lxinitc(&glo_, list, nullptr, 0);
  const bool built = lxhLaToId(text.data(), text.size(), &handle_, LX_LOCALE_STRICT, &glo_);
  // The destructor doesn't run for an object whose constructor throws, so the area is ended here
  // before require() does.
  if (!built) end();
  require(built, "no such locale", text);
}

Locale::~Locale() { end(); }

// The way of ending has to match the kind that the constructor passed to lxlinit.
void Locale::end() { list_ == ObjectList::kShared ? lxlterm(&glo_) : lxlfterm(&glo_); }

const lxdcs* Locale::charset() const { return lxhdtchid(&handle_, &glo_); }

const lxdcs* Locale::charset(ub2 id) const {
  const lxdcs* found = lxhci2h(id, &glo_);
  require(found != nullptr, "no such character set", std::to_string(id));
  return found;
}

const lxdcs* Locale::charset(std::string_view name) const {
  const lxdcs* found = lxhchtoid(name.data(), name.size(), &glo_);
  require(found != nullptr, "no such character set", name);
  return found;
}

Locale& Locale::set(ub4 item, std::string_view value) {
  const std::string text = item == LX_ITEM_SORT ? with_built_versions(value) : std::string(value);
  require(lxhlmod(&handle_, text.data(), text.size(), item, 0, 0, &glo_), "refused", text);
  return *this;
}

std::string Locale::item(ub4 item) const {
  std::string text(512, '\0');
  lxhlinfo(&handle_, item, text.data(), text.size(), &glo_);
  // A 16-bit set ends its text with two zero bytes. The search moves by whole units: in 61 00 00
  // 00 it stops at 2, where a search by bytes would stop at 1 and cut the letter in half.
  const std::string terminator((handle_.flags & LX_HANDLE_16BIT_UNITS) != 0 ? 2 : 1, '\0');
  size_t length = 0;
  while (text.compare(length, terminator.size(), terminator) != 0) length += terminator.size();
  return text.substr(0, length);
}

std::string Locale::encode(std::string_view utf8) const {
  return convert(utf8, charset(LX_CHARSET_AL32UTF8), charset());
}

std::string Locale::decode(std::string_view bytes) const {
  return convert(bytes, charset(), charset(LX_CHARSET_AL32UTF8));
}

std::string Locale::convert(std::string_view text, const lxdcs* from, const lxdcs* to) const {
  // Status and counts of the conversion land in this scratch area, which borrows the object list
  // and callback of glo_.
  lxglo scratch{};
  lxinitc(&scratch, *glo_.lxgloshr.lxshrobl, glo_.lxgloshr.lxshrcbk, 0);
  std::string out(4 * text.size() + 16, '\0');
  out.resize(lxgcnv(out.data(), to, out.size(), text.data(), from, text.size(), &scratch));
  return out;
}

size_t shared_references() {
  size_t state[3];
  slxlstore(state);
  return state[2];
}

}  // namespace tessel::test
