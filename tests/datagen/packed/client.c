/* Prints the package that serves the language data and, for each locale text on the command line,
 * its name for March. Then it prints what the other kinds of file give: the size of the Japanese
 * calendar's file, a message, and whether there are time zones. A "-" stands for what cannot be
 * had.
 *
 * With the one argument "zones" it prints only the kind of the default time-zone file, or the
 * error. */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>
#include <tesselcore/messages.h>
#include <tesselcore/packed_file.h>
#include <tesselcore/timezone_file.h>

static void print_march(const char* locale, lxglo* glo) {
  lxhnd handle;
  char text[64] = "-";
  if (lxhLaToId(locale, strlen(locale), &handle, LX_LOCALE_STRICT, glo) != NULL) {
    lxhlinfo(&handle, LX_ITEM_MONTH + 2, text, sizeof text, glo);
  }
  printf(" %s", text);
}

static void print_message(lxglo* glo) {
  lxhnd handle;
  lmshnd messages;
  ub8 cache_size = 0;
  char text[256];
  lxhLaToId("", 0, &handle, LX_LOCALE_LENIENT, glo);
  lmsaicmt(&messages, NULL, "ZAZEVUV", "LEM", NULL, &handle, glo, &cache_size, NULL, NULL, 0, NULL);
  lmsagbf(&messages, 33, text, sizeof text);
  printf(" '%s'", messages.status == LMS_STATUS_FOUND ? text : "-");
  lmsatrm(&messages);
}

static unsigned default_zone_kind(void) {
  ub4 size;
  ub2 kind;
  ub4 error = ldigtzd(&size);
  if (error != 0) return error;
  ltzfile* zones = malloc(size);
  error = ldirtzd(zones, &size);
  if (error == 0) error = lditzfid(zones, &kind);
  free(zones);
  return error != 0 ? error : kind;
}

int main(int count, char** arguments) {
  if (count == 2 && strcmp(arguments[1], "zones") == 0) {
    printf("%u", default_zone_kind());
    return 0;
  }
  lxglo glo;
  ub4 error = 0;
  char package[64];
  ub4 zone_bytes = 0;
  lxinitc(&glo, lxlinit(NULL, 1, &error), NULL, 0);
  lfvpkgname("nls", package, sizeof package);
  printf("[%s] %u", package, error);
  for (int i = 1; i < count; ++i) print_march(arguments[i], &glo);
  printf(" %zu", lxelgsz("ji"));
  lfvinit(LFV_MODE_LIBRARY); /* only the language data finds its library unasked */
  print_message(&glo);
  printf(" %s", ldigtzd(&zone_bytes) == 0 ? "zones" : "-");
  lxlterm(&glo);
  return 0;
}
