/* Sorts the same names as a German and as a Swedish reader expects them. */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <tesselcore/collation.h>
#include <tesselcore/locale.h>

/* qsort passes its comparison nothing but two elements, so the handle and the global area are
   shared through these statics. print_sorted must set the handle before it sorts. */
static lxglo glo;
static lxhnd handle;

/* A handle brings its language's sort. */
static int compare_names(const void* left, const void* right) {
  /* qsort gives the addresses of array elements, which are themselves pointers. */
  const char* first = *(const char* const*)left;
  const char* second = *(const char* const*)right;
  return lxsCmpStr(first, strlen(first), second, strlen(second), 0, &handle, &glo);
}

static int print_sorted(const char* locale) {
  /* Filled anew in each call, so both languages start from the same order. */
  const char* names[] = {"Zander", "Öberg", "Olsen", "Ärling", "Berg", "Åberg", "Arndt"};
  const size_t count = sizeof names / sizeof *names;
  if (lxhLaToId(locale, strlen(locale), &handle, LX_LOCALE_STRICT, &glo) == NULL) return 0;
  qsort(names, count, sizeof *names, compare_names);
  printf("%-24s", locale);
  for (size_t i = 0; i < count; ++i) printf(" %s", names[i]);
  printf("\n");
  return 1;
}

int main(void) {
  ub4 error;
  lxinitc(&glo, lxlinit(NULL, 1, &error), NULL, 0);
  int sorted = print_sorted("GERMAN_GERMANY.AL32UTF8") && print_sorted("SWEDISH_SWEDEN.AL32UTF8");
  lxlterm(&glo);
  return sorted ? 0 : 1;
}
