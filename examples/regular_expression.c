/* Finds every capitalised word of a text, whatever its script. */
#include <stdio.h>
#include <string.h>
#include <tesselcore/locale.h>
#include <tesselcore/regex.h>

int main(void) {
  const char* pattern = "[[:upper:]][[:lower:]]+";
  const char* text = "from Zürich by way of Αθήνα to Київ";

  ub4 error;
  lxglo glo;
  lxhnd handle;
  lxinitc(&glo, lxlinit(NULL, 1, &error), NULL, 0);
  lxhLaToId("AMERICAN_AMERICA.AL32UTF8", 0, &handle, LX_LOCALE_TERMINATED, &glo);

  int found = 0;
  lxregex regex;
  if (lxregcomp(&regex, pattern, strlen(pattern), 0, 0, NULL, &handle, &glo) == 0) {
    /* Each search starts at the byte where the last match ended. */
    ub8 start, end = 0;
    while (lxregexec(&regex, text, strlen(text), NULL, end, 1, &start, &end, LXREG_OFFSETS, NULL, 0,
                     &handle, &glo) == LXREG_MATCH) {
      printf("bytes %2d to %2d: %.*s\n", (int)start, (int)end, (int)(end - start), text + start);
      ++found;
    }
    lxregfree(&regex);
  }

  lxlterm(&glo);
  return found == 3 ? 0 : 1;
}
