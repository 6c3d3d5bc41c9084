// The environment itself: its life, its language and its facilities.
#include "runtime/error/environment.h"

#include <algorithm>
#include <cstdio>

using namespace tessel;
using namespace tessel::runtime;

namespace {

bool needs_shared_data(lwemenv& environment) {
  // The answer may be out of date once the lock is released, so lwemilx() tests the same fields
  // again under its own lock.
  const OwnerLock lock(environment.mutex);
  return environment.data.area() == nullptr && environment.objects == nullptr;
}

bool take_shared_data(lwemenv& environment) {
  if (!environment.data.take_shared()) return false;
  environment.objects = *environment.data.area()->lxgloshr.lxshrobl;
  return true;
}

}  // namespace

lwemenv* lwemist(const char* locale, lxglo* global_area, ub1 own_language) {
  Owned<lwemenv> environment = make_owned<lwemenv>();
  if (!environment || !environment->locale.assign(locale)) return nullptr;
  environment->data.borrow(global_area);
  if (global_area == nullptr && own_language != 0 && !environment->data.take_shared()) {
    return nullptr;
  }
  // Created after everything else that can fail, so no error path has to end it. The language is
  // not built here but by the first lwemilx().
  environment->threads = sltsini();
  return environment->threads == nullptr ? nullptr : environment.release();
}

sword lwemdst(lwemenv* environment) {
  if (environment == nullptr) return -1;
  // Read out beforehand because the environment no longer exists when sltster() runs.
  sltsctx* threads = environment->threads;
  destroy(environment);
  sltster(threads);
  return 0;
}

sword lwemilx(lwemenv* environment) {
  if (environment == nullptr) return -1;
  if (environment->has_language) return 0;
  // The shared data is loaded before the mutex is taken: loading may look for packages, and
  // another thread that does so holds the loader's lock while it reads its error depth.
  LanguageData preloaded;
  if (needs_shared_data(*environment) && !preloaded.take_shared()) return -1;
  const OwnerLock lock(environment->mutex);
  // Another thread may have built the language while this one loaded data or waited for the mutex.
  if (environment->has_language) return 0;
  LanguageData& data = environment->data;
  if (data.area() == nullptr) {
    // Objects registered through lwemslm() take precedence over the shared data, which is used
    // when neither an area nor objects were given.
    if (environment->objects != nullptr) {
      data.bind(environment->objects);
    } else if (!take_shared_data(*environment)) {
      return -1;
    }
  }
  if (!build_language(environment->locale.c_str(), environment->language, data.area())) return -1;
  environment->language_code = language_code(environment->language, data.area());
  // Set last, because the first test above reads it without the mutex and then relies on a
  // finished language and code. A failure leaves it false, so the next call starts over.
  environment->has_language = true;
  return 0;
}

sword lwemsll(lwemenv* environment, lwsfdbinding* binding) {
  if (binding == nullptr || lwemilx(environment) != 0) return -1;
  *binding = {environment->threads, &environment->language, environment->data.area()};
  return 0;
}

void lwemslm(lwemenv* environment, lxlobl* objects, lxglo* global_area) {
  if (environment == nullptr) return;
  const OwnerLock lock(environment->mutex);
  // The first value wins: objects or an area already in place are kept, so a later call cannot
  // replace what a language may have been built on.
  if (environment->objects == nullptr) environment->objects = objects;
  if (environment->data.area() == nullptr) environment->data.borrow(global_area);
}

lxlobl* lwemglm(lwemenv* environment) {
  if (environment == nullptr) return nullptr;
  const OwnerLock lock(environment->mutex);
  return environment->objects;
}

void lwemgfl(lwemenv* environment, char* buffer, size_t size) {
  // No lock is needed, as the locale is not among the fields that the mutex guards.
  if (environment != nullptr && buffer != nullptr) environment->locale.copy_to(buffer, size);
}

sb4 lwemgin(lwemenv* environment, char* buffer, sb4 size) {
  if (environment == nullptr || buffer == nullptr) return -1;
  const OwnerLock lock(environment->mutex);
  // A negative size counts as 0. The copy gets no terminator of its own: with size 2 and a longer
  // code, two letters are stored, 2 is returned, and no zero follows them.
  const size_t count = std::clamp(size, 0, LEM_LANGUAGE_CODE_SIZE);
  std::copy_n(environment->language_code.data(), count, buffer);
  return static_cast<sb4>(strnlen(buffer, count));
}

void lwemcln(lwemenv* environment, const char* code) {
  if (environment == nullptr || code == nullptr) return;
  const OwnerLock lock(environment->mutex);
  // Copies the full LEM_LANGUAGE_CODE_SIZE bytes without stopping at a zero, so the caller must
  // provide that many, however short the code is.
  std::copy_n(code, LEM_LANGUAGE_CODE_SIZE, environment->language_code.data());
}

lemfacility* lwemfaa(lwemenv* environment, void* owner, const char* product, const char* name,
                     ub4 internal_number, ub4 fatal_number) {
  if (environment == nullptr || product == nullptr || name == nullptr) return nullptr;
  if (internal_number == 0 || fatal_number == 0) return nullptr;
  // The environment keeps no record of its facilities, so lwemdst() does not free them; each one
  // belongs to the caller until lwemfaf().
  Owned<lemfacility> facility = make_owned<lemfacility>(owner, internal_number, fatal_number);
  return facility && facility->names.assign(product, name) ? facility.release() : nullptr;
}

sword lwemfaf(lwemenv* environment, lemfacility* facility) {
  if (environment == nullptr || facility == nullptr) return -1;
  destroy(facility);
  return 0;
}

ub4 lwemgie(lwemenv* environment, const lemfacility* facility) {
  return environment == nullptr || facility == nullptr ? LEM_NO_NUMBER : facility->internal_number;
}

ub4 lwemgfe(lwemenv* environment, const lemfacility* facility) {
  return environment == nullptr || facility == nullptr ? LEM_NO_NUMBER : facility->fatal_number;
}

void* lwemgsf(lwemenv* environment, const lemfacility* facility) {
  return environment == nullptr || facility == nullptr ? nullptr : facility->owner;
}

// puts() adds a newline and returns a non-negative number on success and EOF on failure, so a
// result other than 0 does not mean an error.
sword slemdsp(void*, const char* text) { return std::puts(text); }

void lemptef() {}
