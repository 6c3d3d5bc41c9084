// The life of a parameter context, and its language.
#include "params/context.h"

#include <tesselcore/locale.h>
#include <tesselcore/unicode.h>

#include <utility>

#include "locale/objects.h"
#include "params/read/calls.h"
#include "runtime/language_data.h"
#include "runtime/package/manager.h"
#include "text/reader.h"
#include "text/utf16_adapter.h"

namespace tessel::params {
namespace {

constexpr const char* kFormatterPackage = "lsf";
constexpr ub4 kFatalNumber = 4;

// For a context whose caller gave no language data. has_language_data records that this reference
// is the context's own, which makes end_context() release it.
bool take_language_data(lrmctx& context) {
  ub4 status = 0;
  lxlobl* objects = lxlinit(nullptr, 1, &status);
  if (objects == nullptr) return false;
  lxinitc(&context.own_glo, objects, nullptr, 0);
  context.glo = &context.own_glo;
  context.has_language_data = 1;
  return true;
}

// Null stands for the environment's, and stays null if that cannot be built.
lxhnd* language_or_default(lrmctx& context, lxhnd* language) {
  if (language != nullptr) return language;
  const bool built = runtime::build_language(nullptr, context.own_language, context.glo);
  return built ? &context.own_language : nullptr;
}

lxhnd* make_twins(lrmctx& context, const lxhnd& language) {
  // The UTF-16 copy is taken first because `language` may be own_language itself, the default just
  // built, which the next step is given as its target.
  context.utf16_language = language;
  if (lxuCvtToCtx(&context.utf16_language, context.glo) == nullptr) return nullptr;
  return text::copy_as_utf8(language, context.own_language, *context.glo);
}

// May be called whether or not the messages are open: the flag is cleared as it is read, so they
// are closed once.
void close_messages(lrmctx& context) {
  if (std::exchange(context.messages_open, 0) != 0) lmsatrm(&context.messages);
}

void use_language(lrmctx& context, lxhnd& language) {
  // The open messages were set up with the former language and must go before the pointer changes.
  // terminator_width is renewed along with the language, since bytes_of() measures texts by it.
  close_messages(context);
  context.language = &language;
  context.terminator_width = locale::terminator_width(language);
  ub8 cache_size = 0;
  lmsaicmt(&context.messages, nullptr, LEM_CORE_PRODUCT, "VAV", nullptr, &language, context.glo,
           &cache_size, nullptr, nullptr, 0, nullptr);
  context.messages_open = 1;
}

bool make_formatter(lrmctx& context) {
  lpmfunctions* package = runtime::load_or_leave(context.program, kFormatterPackage);
  if (package == nullptr) return false;
  context.formatter = lsfiniu(package, context.language, context.glo, 0);
  // end_context() releases the package only when there is a formatter, so without one it must be
  // released here.
  if (context.formatter == nullptr) lpmdelete(context.program, kFormatterPackage);
  return context.formatter != nullptr;
}

// Denies every failure, so the callback's message never reaches the error function; the caller
// sees only the result.
sword call_silently(lrmctx& context, lrmcallback callback) {
  return call_back(context, callback, [](sword) { return false; });
}

// Builds the parts in the order of their needs: language data, language, messages, formatter. It
// stops at the first failure and undoes nothing, as lrminiu then has end_context() take down
// whatever is there.
bool start(lrmhandle& handle, lxhnd* given_language) {
  lrmctx& context = *handle.context;
  context.facility =
      lemfaa(context.errors, nullptr, LEM_CORE_PRODUCT, "VAV", LRM_ERROR_INTERNAL, kFatalNumber);
  if (context.facility == nullptr) return false;
  if (context.glo == nullptr && !take_language_data(context)) return false;
  lxhnd* language = language_or_default(context, given_language);
  if (language != nullptr && context.utf16 != 0) language = make_twins(context, *language);
  if (language == nullptr) return false;
  use_language(context, *language);
  // The store comes first, so that nothing fails once the caller's `open` has succeeded.
  if (!make_formatter(context) || lrmppcr(&handle) != 0) return false;
  return context.callbacks == nullptr || call_silently(context, context.callbacks->open) == 0;
}

}  // namespace

// Also takes down a context that start() left half built, so parts such as the formatter are
// released only if present. The formatter and the messages go before the language data they were
// given.
sword end_context(lrmhandle& handle, bool keep_language_data) {
  lrmctx& context = *handle.context;
  end_calls_inside(context, nullptr);
  close_messages(context);
  if (context.formatter != nullptr) {
    lsfcln(std::exchange(context.formatter, nullptr));
    lpmdelete(context.program, kFormatterPackage);
  }
  if (context.facility != nullptr) lemfaf(context.errors, std::exchange(context.facility, nullptr));
  if (context.has_language_data != 0 && !keep_language_data) lxlterm(context.glo);
  // A failure here returns before the handle and the context are freed.
  if (lrmppde(&handle) != 0) return LRM_ERROR_NOT_RELEASED;
  // The context goes last, because freeing the handle needs its memory manager.
  deallocate(context, &handle);
  deallocate(context, &context);
  return 0;
}

ByteSpan bytes_of(const lrmctx& context, const void* text) {
  if (text == nullptr) return {};
  if (context.terminator_width == 1) return byte_span(static_cast<const char*>(text));
  // With a wider terminator a single zero byte may belong to a character, so the end cannot be
  // found byte by byte.
  return text::before_nul(text::input_span(text, LX_UNBOUNDED), context.terminator_width);
}

}  // namespace tessel::params

using namespace tessel::params;

lrmhandle* lrminiu(lxhnd* language, lxglo* glo, lrmerrorfunction on_error, void* error_argument,
                   ub4 flags, const lrmcallbacks* callbacks, void* callback_argument) {
  lpmctx* program = lpminit();
  if (program == nullptr) return nullptr;
  // A context on the stack, because allocating needs one before the real one exists; it is copied
  // into the real one afterwards.
  const lrmctx settings = {.program = program,
                           .memory = program->memory->context,
                           .errors = program->errors->context,
                           .glo = glo,
                           .is_owner = 1,
                           .on_error = on_error,
                           .error_argument = error_argument,
                           .callbacks = callbacks,
                           .callback_argument = callback_argument,
                           .utf16 = (flags & LRM_UTF16) != 0};
  auto* handle = allocate_zeroed<lrmhandle>(settings);
  if (handle == nullptr) return nullptr;
  handle->context = allocate_zeroed<lrmctx>(settings);
  if (handle->context == nullptr) {
    deallocate(settings, handle);
    return nullptr;
  }
  *handle->context = settings;
  if (start(*handle, language)) return handle;
  end_context(*handle, /*keep_language_data=*/false);
  return nullptr;
}

lrmhandle* lrminit(lxhnd* language, lxglo* glo, lrmerrorfunction on_error, void* error_argument,
                   ub4, const lrmcallbacks* callbacks, void* callback_argument) {
  return lrminiu(language, glo, on_error, error_argument, 0, callbacks, callback_argument);
}

// Without language data from the caller, start() takes its own.
lrmhandle* lrmini(lxhnd* language, lrmerrorfunction on_error, void* error_argument, ub4,
                  const lrmcallbacks* callbacks, void* callback_argument) {
  return lrminiu(language, nullptr, on_error, error_argument, 0, callbacks, callback_argument);
}

sword lrmtrm(lrmhandle* handle) {
  lrmctx* context = context_of(handle);
  if (context == nullptr) return LRM_FAILED;
  // The callback comes first, while the context is still whole, and its result is ignored. For a
  // copy this is all that happens.
  if (context->callbacks != nullptr && context->callbacks->close != nullptr) {
    call_silently(*context, context->callbacks->close);
  }
  return context->is_owner != 0 ? end_context(*handle, /*keep_language_data=*/false) : 0;
}

void lrmsli(lrmhandle* handle, lxhnd* given_language) {
  lrmctx* context = owner_of(handle);
  lxhnd* language = context != nullptr ? language_or_default(*context, given_language) : nullptr;
  if (language == nullptr) return;
  use_language(*context, *language);
  // The formatter was made with the former language and has to be told separately.
  lsfsli(context->formatter, language);
}

lxhnd* lrmrlid(const lrmhandle* handle) {
  const lrmctx* context = context_of(handle);
  return context != nullptr ? context->language : nullptr;
}
