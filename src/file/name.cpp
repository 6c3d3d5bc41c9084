#include "file/name.h"

#include "file/native_text.h"

namespace tessel::file {
namespace {

constexpr size_t kNone = std::string_view::npos;

// directory/base.extension
bool split(const NativeText& native, lfiname& name) {
  const std::string_view text = native.view();
  const size_t start = native.find_last(text, '/') + 1;
  const std::string_view rest = text.substr(start);
  const size_t dot = native.find_last(rest, '.');
  const bool has_extension = dot != kNone && (native.is_bytewise() || text != ".");
  if (!name.base.assign(rest.substr(0, dot))) return false;
  if (has_extension && !name.extension.assign(rest.substr(dot + 1))) return false;
  if (name.path != nullptr || start == 0) return true;
  name.path.reset(path_of(text.substr(0, start)).release());
  return name.path != nullptr;
}

bool is_known_extension(const Step& step, ub4 code) {
  if (code >= LFI_EXTENSION_COUNT) step.fail_internal(kUnknownExtension, "Extension not in list");
  return code < LFI_EXTENSION_COUNT;
}

sword choose_extension(const Step& step, lfiname& name, ub4 code, ub4 kind) {
  const bool text_wins =
      kind == LFI_NAME_DEFAULT_EXTENSION || kind == LFI_NAME_DEFAULT_EXTENSION_OR_DEVICE;
  if (code == LFI_EXTENSION_OF_TEXT || (text_wins && name.extension)) {
    name.extension_code = name.extension ? LFI_EXTENSION_OF_TEXT : LFI_EXTENSION_NONE;
    return 0;
  }
  name.extension_code = code;
  const char* text = is_known_extension(step, code) ? lfiexts[code].text : nullptr;
  return name.extension.assign(text) ? 0 : step.fail(kErrorOutOfMemory, "lfiext");
}

sword fail_unbound(const Step& step, const char* routine) {
  return step.fail(kErrorNotBound, routine, "not bound to a file");
}

}  // namespace

lfiname* make_name(const Step& step, lfipath* path, const void* text, ub4 extension, ub4 kind) {
  NativeText native;
  if (!native.take(step, "slfipn", text)) return nullptr;
  Owned<lfiname> name = make_owned<lfiname>();
  if (name) name->path = hold(path);
  if (!name || !split(native, *name)) {
    step.fail(kErrorOutOfMemory, "slfipn");
    step.fail(kErrorSplitting, native.view().data());
    return nullptr;
  }
  if (choose_extension(step, *name, extension, kind) != 0) return nullptr;
  name->accepts_device =
      kind == LFI_NAME_FORCED_EXTENSION_OR_DEVICE || kind == LFI_NAME_DEFAULT_EXTENSION_OR_DEVICE;
  step.state().names.add(name->link);
  return name.release();
}

sword free_name(const Step& step, lfiname* name) {
  if (step.state().names.remove(step, name->link) != 0) {
    return step.fail(kErrorCallFailed, "lfifno()");
  }
  const Owned<lfiname> owner(name);
  lfipath* taken_over = name->bound ? name->path.get() : nullptr;
  // The caller, or another name that took it over, may have freed it first.
  const bool is_listed = taken_over != nullptr && step.state().paths.contains(taken_over->link);
  return is_listed ? free_path(step, taken_over) : 0;
}

}  // namespace tessel::file

using namespace tessel;
using namespace tessel::file;

lfiname* lfimknam(lfictx* context, lfipath* path, const void* text, ub4 extension, ub4 kind) {
  const Operation step(context);
  if (!step.accepts(text != nullptr, "lfimknam()")) return nullptr;
  return make_name(step, path, text, extension, kind);
}

sword lfifno(lfictx* context, lfiname* name) {
  const Operation step(context);
  return step.accepts(name != nullptr, "lfifno()") ? free_name(step, name) : LFI_FAILED;
}

char* lfiextt(lfictx* context, ub4 code, ub1* marked) {
  const Operation step(context, marked);
  if (!is_known_extension(step, code) || lfiexts[code].text == nullptr) return nullptr;
  Owned<char> copy = allocate_text(lfiexts[code].text);
  if (!copy) step.fail(kErrorOutOfMemory, "lfiext");
  return copy.release();
}

sword lfichty(lfictx* context, lfiname* name, ub4 extension) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfichty()")) return LFI_FAILED;
  if (extension == LFI_EXTENSION_OF_TEXT) return step.fail(kErrorNoExtensionCode);
  const LockGuard lock(name->mutex);
  if (name->in_use) return step.fail(kErrorExtensionInUse);
  if (!is_known_extension(step, extension)) return LFI_FAILED;
  OwnedText text;
  if (!text.assign(lfiexts[extension].text)) return step.fail(kErrorOutOfMemory, "lfiext");
  std::swap(name->extension, text);
  if (name->bound && place_in(step, *name, name->directory()) != 0) {
    std::swap(name->extension, text);
    return LFI_FAILED;
  }
  name->extension_code = extension;
  return 0;
}

sword lfieno(lfictx* context, lfiname* name, lfipath** directory, const char** text,
             ub4* extension) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfieno()")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  if (!name->bound) return fail_unbound(step, "lfieno()");
  if (directory != nullptr) *directory = nullptr;
  if (directory != nullptr && name->directory_size != 0) {
    Owned<lfipath> path = path_of(name->directory());
    if (!path) return step.fail(kErrorSystemStep, "slfidp");
    *directory = hand_out(step, std::move(path));
  }
  if (text != nullptr) *text = name->base.c_str();
  if (extension != nullptr) *extension = name->extension_code;
  return 0;
}

const char* lfignam(lfictx* context, lfiname* name) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfignam()")) return nullptr;
  const LockGuard lock(name->mutex);
  if (name->bound) return name->full_name.c_str();
  fail_unbound(step, "lfignam()");
  return nullptr;
}

sword lfigfn(lfictx* context, lfiname* name, char* buffer, size_t size) {
  const Operation step(context);
  if (!step.accepts(name != nullptr && buffer != nullptr, "lfigfn()")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  const sword found = find_file(step, *name);
  if (found == LFI_FAILED) return step.fail(kErrorCallFailed, "lfiff()");
  if (found == LFI_NOT_FOUND && place_new_file(step, *name) != 0) {
    return step.fail(kErrorCallFailed, "slfign()");
  }
  if (name->full_name.view().size() >= size) return step.fail(kErrorBufferTooSmall);
  name->full_name.copy_to(buffer, size);
  return 0;
}

sword lfiisop(lfictx* context, lfiname* name) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfiisop().")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  return name->in_use ? 0 : 1;
}
