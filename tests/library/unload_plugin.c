/* A host whose plug-in ends its threads as it is unloaded, while the system's loader is locked. */
#include <dlfcn.h>
#include <unistd.h>

int main(int count, char** arguments) {
  if (count != 2) return 2;
  void* plugin = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
  if (plugin == NULL) return 2;
  alarm(60);
  return dlclose(plugin);
}
