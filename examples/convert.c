/* Converts a text from UTF-8 to three other character sets, and back. */
#include <stdio.h>
#include <string.h>
#include <tesselcore/convert.h>
#include <tesselcore/locale.h>

static int round_trip(const char* text, const char* locale, lxglo* glo) {
  lxhnd handle;
  if (lxhLaToId(locale, strlen(locale), &handle, LX_LOCALE_STRICT, glo) == NULL) return 0;
  const lxcsobj* utf8 = lxhci2h(LX_CHARSET_AL32UTF8, glo);
  const lxcsobj* other = lxhci2h(lxhcsn(&handle, glo), glo);

  unsigned char bytes[64];
  size_t size = lxgcnv(bytes, other, sizeof bytes, text, utf8, strlen(text), glo);
  /* Each call leaves its outcome in the global area. */
  if (glo->lxgloloc.lxlocerr != LX_STATUS_OK) return 0;
  int replaced = glo->lxgloloc.lxlocwarn != 0;

  char back[64];
  size_t length = lxgcnv(back, utf8, sizeof back, bytes, other, size, glo);
  printf("%-14s", locale + 1);
  for (size_t i = 0; i < size; ++i) printf("%02X ", bytes[i]);
  printf(" %.*s%s\n", (int)length, back, replaced ? "  (with replacements)" : "");
  return 1;
}

int main(void) {
  ub4 error;
  lxglo glo;
  lxinitc(&glo, lxlinit(NULL, 1, &error), NULL, 0);

  int converted = round_trip("A東京", ".SHIFT-JIS", &glo) &&
                  round_trip("A東京", ".IBM930", &glo) && /* EBCDIC, with shift bytes */
                  round_trip("é東京", ".WINDOWS-1252", &glo);

  lxlterm(&glo);
  return converted ? 0 : 1;
}
