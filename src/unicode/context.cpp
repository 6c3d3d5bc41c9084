// Making and binding Unicode contexts, and their locale texts in UTF-16.
#include <tesselcore/convert.h>
#include <tesselcore/locale.h>
#include <tesselcore/text.h>

#include "base/scope_guard.h"
#include "locale/handle/item_table.h"
#include "text/item_text.h"
#include "text/reader.h"
#include "unicode/character_data.h"

namespace tessel::unicode {
namespace {

constexpr size_t kItemBytes = 100;  // of an item's text in the context's own set

// Loads the database and names it in the handle. A list of built-in data has none: its look-up
// falls back to another set.
bool bind_database(lxhnd& handle, lxglo& glo) {
  ub4 not_found = 0;
  const ub2 slot =
      lxpe2i(LX_CHARSET_AL16UTF16, locale::object_list(glo), LX_OBJECT_CHARSET, &not_found, 0);
  const lxdcs* object = not_found != 0 ? nullptr : locale::charset_in_slot(slot, glo);
  if (object == nullptr || object->lxdcsid != LX_CHARSET_AL16UTF16) return false;
  handle.unicode_charset_slot = slot;
  return true;
}

bool build_context(lxhnd& handle, lxglo& glo, const char* locale_text) {
  const bool named = locale_text != nullptr && *locale_text != '\0';
  const lxhnd* built = named ? lxhLaToId(locale_text, 0, &handle, LX_LOCALE_TERMINATED, &glo)
                             : lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, &glo);
  if (built == nullptr) return false;
  glo.lxgloloc.lxlocflg = LX_AREA_OWNS_REFERENCE;
  handle.glo = &glo;
  handle.flags |= LX_HANDLE_UNICODE_CONTEXT;
  return bind_database(handle, glo);
}

template <typename T>
T* allocate(const lxlfn& memory) {
  return static_cast<T*>(memory.lxlfnalc(memory.lxlfnacx, sizeof(T)));
}

void release(const lxlfn& memory, void* block) { memory.lxlfnfre(memory.lxlfnfcx, block); }

// A context on an area of its own, for the calls that report there: threads may share the caller's.
class PrivateContext {
 public:
  explicit PrivateContext(const lxuctx& shared) : handle_(shared), shared_area_(*shared.glo) {
    handle_.glo = lxGetGloPtr(&shared, &area_);
  }
  PrivateContext(const PrivateContext&) = delete;
  PrivateContext& operator=(const PrivateContext&) = delete;

  const lxuctx& handle() const { return handle_; }
  lxglo& area() { return area_; }

  // That a text was cut is all that the caller's area is told.
  void report_cut() const {
    if (locale::status(area_) != LX_STATUS_OUTPUT_TOO_SMALL) return;
    locale::set_status(shared_area_, LX_STATUS_OUTPUT_TOO_SMALL);
  }

 private:
  lxuctx handle_;
  lxglo area_ = {};
  lxglo& shared_area_;
};

// The set in which lxhlmod() takes the item: ASCII for names and keywords.
const lxdcs* set_of_value(const lxuctx& context, ub4 item) {
  const locale::ItemSource source = locale::find_item(item).source;
  const bool is_text =
      source == locale::ItemSource::kTextSetting || source == locale::ItemSource::kCharacterSetting;
  return is_text ? locale::charset_of(context, *context.glo) : locale::ascii_charset(*context.glo);
}

// Converts an item's text into `set`, and returns its bytes.
ub4 narrow_item(const lxdcs* set, const lxuctx& context, const lxuchar* text, ub4 length,
                ub1 (&out)[kItemBytes]) {
  return lxgu2t(out, set, kItemBytes, text, length, 0, context.glo);
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel;
using namespace tessel::unicode;

lxuctx* lxuGetCtx(lxlfn* memory, lxlfn* data, const char* locale) {
  const lxlfn& callbacks = *lxldini(memory);
  auto* glo = allocate<lxglo>(callbacks);
  if (glo == nullptr) return nullptr;
  ScopeGuard free_area([&] { release(callbacks, glo); });
  auto* handle = allocate<lxhnd>(callbacks);
  if (handle == nullptr) return nullptr;
  ScopeGuard free_handle([&] { release(callbacks, handle); });

  ub4 error = 0;
  lxlobl* list = lxlinit(data, 1, &error);
  if (list == nullptr) return nullptr;
  lxinitc(glo, list, data, 0);
  if (!build_context(*handle, *glo, locale)) {
    lxlterm(glo);
    return nullptr;
  }
  free_area.dismiss();
  free_handle.dismiss();
  return handle;
}

boolean lxuFreCtx(lxlfn* memory, lxuctx* context) {
  if (context == nullptr || !locale::has_flag(*context, LX_HANDLE_UNICODE_CONTEXT)) return 0;
  lxglo* glo = context->glo;
  if (glo == nullptr || (glo->lxgloloc.lxlocflg & LX_AREA_OWNS_REFERENCE) == 0) return 0;
  if (lxlterm(glo) == 0) return 0;
  const lxlfn& callbacks = *lxldini(memory);
  release(callbacks, glo);
  release(callbacks, context);
  return 1;
}

lxuctx* lxuCvtToCtx(lxhnd* handle, lxglo* glo) {
  if (handle->unicode_charset_slot == 0 && (glo == nullptr || !bind_database(*handle, *glo))) {
    return nullptr;
  }
  handle->glo = glo;
  return glo == nullptr ? nullptr : handle;
}

ub4 lxuGetTxtHnd(const lxuctx* context, lxuchar* out, ub4 capacity, ub4 item) {
  if (capacity == 0) return 0;  // which to lxgt2u would mean "measure"
  alignas(lxuchar) ub1 bytes[kItemBytes + sizeof(lxuchar)];
  PrivateContext own(*context);
  const ByteSpan text = text::item_text(own.handle(), item, bytes, own.area());
  const ub4 units = lxgt2u(out, capacity, bytes, locale::charset_of(own.handle(), own.area()),
                           static_cast<ub4>(text.size()), 0, &own.area());
  own.report_cut();
  return units;
}

boolean lxuModTxtHnd(lxuctx* context, const lxuchar* text, ub4 length, ub4 item, ub4 mode) {
  alignas(lxuchar) ub1 bytes[kItemBytes];
  const lxdcs* set = set_of_value(*context, item);
  if (set == nullptr) return 0;
  const ub4 size = narrow_item(set, *context, text, length, bytes);
  return lxhlmod(context, bytes, size, item, (mode & LXU_MODIFY_FROM_LOCALE_TEXT) != 0,
                 (mode & LXU_MODIFY_RESET) != 0, context->glo);
}

ub4 lxuMatItemHnd(const lxuctx* context, const lxuchar* text, ub4 length, ub4 first, ub4 last) {
  alignas(lxuchar) ub1 bytes[kItemBytes];
  PrivateContext own(*context);
  const lxdcs* set = locale::charset_of(own.handle(), own.area());
  const ub4 size = narrow_item(set, own.handle(), text, length, bytes);
  own.report_cut();
  return lxhlfind(&own.handle(), bytes, size, first, last, &own.area());
}
