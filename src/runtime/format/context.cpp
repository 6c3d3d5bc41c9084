// The formatter as a package, and the life of its contexts.
#include "runtime/format/context.h"

#include <tesselcore/charset.h>
#include <tesselcore/heap.h>
#include <tesselcore/locale_items.h>

#include <new>

using namespace tessel::runtime;

namespace {

struct PrivateBlock {
  lpmctx* handle;
  lpmfunctions* functions;
};

// In UTF-16 mode the work is done in this character set.
constexpr std::string_view kWorkCharset = "UTF8";

// When it fails, formatting fails until another language is set.
bool set_language(lsfctx& context, const lxhnd* language) {
  lxglo* area = context.data.area();
  context.alphabet = {};
  if (language != nullptr) {
    context.language = *language;
  } else if (!build_language(nullptr, context.language, area)) {
    return false;
  }
  if (context.is_utf16()) {
    context.utf8 = lxhci2h(LX_CHARSET_UTF8, area);
    if (context.utf8 == nullptr || !lxhlmod(&context.language, kWorkCharset.data(),
                                            kWorkCharset.size(), LX_ITEM_CHARSET, 0, 0, area)) {
      return false;
    }
  }
  context.alphabet = Alphabet(context.language, area);
  return true;
}

void report_no_context(lpmctx& package, lemfacility* facility, uint32_t options) {
  lsfctx reporter{&package, facility, options};
  reporter.report(LSF_ERROR_OUT_OF_MEMORY, LSFTXTP, "lsfxtsi() failed to allocate memory");
}

}  // namespace

sword lsfmai(lpmctx* handle, void* private_block, ub4 mode, ub4, char**) {
  if (mode != LPM_MODE_LOAD) return mode == LPM_MODE_UNLOAD ? 0 : -1;
  handle->active = 1;
  if (private_block == nullptr) private_block = lpmmkpri(handle, sizeof(PrivateBlock));
  if (private_block == nullptr) return -1;
  lpmfunctions* functions = lpmarrfuncs(handle, private_block, 0, nullptr);
  if (functions == nullptr) return -1;
  new (private_block) PrivateBlock{handle, functions};
  return 0;
}

lsfctx* lsfiniu(lpmfunctions* package, const lxhnd* language, lxglo* global_area, ub4 options) {
  if (package == nullptr) return nullptr;
  lpmctx& handle = *static_cast<PrivateBlock*>(package->value)->handle;
  lemfacility* facility = lwemfaa(handle.error_environment, nullptr, LEM_CORE_PRODUCT, "LSF",
                                  LSF_ERROR_INTERNAL, LSF_ERROR_FATAL);
  if (facility == nullptr) return nullptr;
  lmmctx* memory = handle.memory->context;
  void* block = lmmmalloc(memory, lmmtophp(memory), sizeof(lsfctx), LMM_NO_ERROR, nullptr, 0);
  if (block == nullptr) {
    report_no_context(handle, facility, options);
    lwemfaf(handle.error_environment, facility);
    return nullptr;
  }
  auto* context = new (block) lsfctx{&handle, facility, options};
  context->data.borrow(global_area);
  if ((global_area != nullptr || context->data.take_shared()) && set_language(*context, language) &&
      build_language(".US7ASCII", context->ascii, context->data.area())) {
    return context;
  }
  context->report(LSF_ERROR_LANGUAGE);
  lsfcln(context);
  return nullptr;
}

lsfctx* lsfxtsi(lpmfunctions* package, const lxhnd* language, boolean shared,
                boolean record_errors) {
  const uint32_t options =
      (shared != 0 ? 0 : LSF_UNSHARED) | (record_errors != 0 ? LSF_RECORD_ERRORS : 0);
  return lsfiniu(package, language, nullptr, options);
}

lsfctx* lsfini(lpmfunctions* package, const lxhnd* language) {
  return lsfiniu(package, language, nullptr, 0);
}

void lsfsli(lsfctx* context, const lxhnd* language) {
  if (context == nullptr) return;
  const OwnerLock lock = context->lock();
  set_language(*context, language);
}

void lsfcln2(lsfctx* context, boolean end_language_data) {
  if (context == nullptr) return;
  lpmctx& handle = *context->package;
  lwemfaf(handle.error_environment, context->facility);
  if (end_language_data == 0) context->data.keep_reference();
  context->~lsfctx();
  lmmfree(handle.memory->context, lmmtophp(handle.memory->context), context, LMM_NO_ERROR);
}

void lsfcln(lsfctx* context) { lsfcln2(context, 1); }

void lsfcal(lsfctx* context) {
  if (context == nullptr) return;
  context->mutex.acquire();
  ++context->holds;
}

void lsfcrl(lsfctx* context) {
  if (context != nullptr && context->holds != 0 && --context->holds == 0) context->mutex.release();
}
