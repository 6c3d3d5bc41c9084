/* A host whose plug-in ends its threads as it is unloaded, while the system's loader is locked. */
#include <dlfcn.h>
#include <stdlib.h>
#include <unistd.h>

/* A function of the host's own, which the library must not take for the system's. */
void backtrace(void);
void backtrace(void) { abort(); }

int main(int count, char** arguments) {
  if (count != 2) return 2;
  void* plugin = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
  if (plugin == NULL) return 2;
  alarm(60);
  return dlclose(plugin);
}
