/* A host that is not linked with the library: it loads, uses and unloads it, again and again, each
 * time in a thread that outlives the unloading. */
#include <dlfcn.h>
#include <pthread.h>
#include <stdio.h>
#include <tesselcore/convert.h>
#include <tesselcore/locale.h>
#include <tesselcore/runtime.h>

enum { ROUNDS = 20 };

/* The entry point of that name, with its declared type. */
#define ENTRY(name) ((__typeof__(&name))dlsym(library, #name))

static int converts(void* library) {
  ub4 error = 0;
  lxglo glo;
  char output[8];
  lpmctx* program = ENTRY(lpminit)();
  ENTRY(lxinitc)(&glo, ENTRY(lxlinit)(NULL, 1, &error), NULL, 0);
  const lxcsobj* utf8 = ENTRY(lxhci2h)(LX_CHARSET_AL32UTF8, &glo);
  const lxcsobj* latin1 = ENTRY(lxhci2h)(LX_CHARSET_ISO_8859_1, &glo);
  const size_t size = ENTRY(lxgcnv)(output, utf8, sizeof output, "caf\xE9", latin1, 4, &glo);
  ENTRY(lxlterm)(&glo);
  ENTRY(lpmterm)(program);
  return program != NULL && error == LX_STATUS_OK && size == 5;
}

/* Returns NULL, or what went wrong. */
static void* one_round(void* path) {
  void* library = dlopen(path, RTLD_NOW | RTLD_LOCAL);
  if (library == NULL) return "the library does not load";
  if (!converts(library)) return "the conversion failed";
  return dlclose(library) == 0 ? NULL : "the library does not unload";
}

int main(int count, char** arguments) {
  if (count != 2) return 2;
  for (int round = 1; round <= ROUNDS; ++round) {
    pthread_t thread;
    void* failure = "no thread";
    if (pthread_create(&thread, NULL, one_round, arguments[1]) == 0) pthread_join(thread, &failure);
    if (failure != NULL) {
      fprintf(stderr, "round %d: %s\n", round, (char*)failure);
      return 1;
    }
  }
  return 0;
}
