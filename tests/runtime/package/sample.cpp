// A package in a shared library of its own. Its one function doubles a number.
#include <tesselcore/packages.h>

namespace {

int twice(int number) { return 2 * number; }

}  // namespace

extern "C" sword sampleInit(lpmctx* handle, void*, ub4 mode, ub4, char**) {
  if (mode != LPM_MODE_LOAD) return 0;
  const lpmfunction functions[] = {reinterpret_cast<lpmfunction>(twice)};
  return lpmarrfuncs(handle, lpmmkpri(handle, 8), 1, functions) != nullptr ? 0 : -1;
}
