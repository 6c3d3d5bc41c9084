/* Prints the package that serves the language data and, for each locale text on the command line,
 * its name for March, or "-" when the locale cannot be had. */
#include <stdio.h>
#include <string.h>
#include <tesselcore/locale.h>
#include <tesselcore/packed_file.h>

int main(int count, char** arguments) {
  lxglo glo;
  ub4 error = 0;
  char text[64];
  lxinitc(&glo, lxlinit(NULL, 1, &error), NULL, 0);
  lfvpkgname("nls", text, sizeof text);
  printf("[%s] %u", text, error);
  for (int i = 1; i < count; ++i) {
    lxhnd handle;
    strcpy(text, "-");
    if (lxhLaToId(arguments[i], strlen(arguments[i]), &handle, LX_LOCALE_STRICT, &glo) != NULL) {
      lxhlinfo(&handle, LX_ITEM_MONTH + 2, text, sizeof text, &glo);
    }
    printf(" %s", text);
  }
  lxlterm(&glo);
  return 0;
}
