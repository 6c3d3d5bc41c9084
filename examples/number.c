/* Adds decimal amounts exactly, and writes the sum as three territories would. */
#include <stdio.h>
#include <string.h>
#include <tesselcore/locale.h>
#include <tesselcore/number_text.h>

static int print_amount(const lnxnum* amount, const char* locale, lxglo* glo) {
  lxhnd handle;
  char text[LNX_FORMAT_MAX_WIDTH];
  if (lxhLaToId(locale, strlen(locale), &handle, LX_LOCALE_STRICT, glo) == NULL) return 0;
  /* G, D and C stand for the territory's group separator, decimal character and currency code. */
  int length = lnxnfn(amount, 0, "FM999G999G999G999G999G990D00C", text, &handle);
  printf("%-28s%.*s\n", locale, length, text);
  return length > 0;
}

int main(void) {
  static const char* const amounts[] = {"0.10", "0.20", "12345678901234567.89"};

  /* A length of 0, or no place for one, means that the length is the NUMBER's first byte. */
  lnxnum sum[LNX_PREFIXED_SIZE];
  int32_t zero = 0;
  lnxmin(&zero, sizeof zero, LNX_SIGNED, sum, NULL);
  for (size_t i = 0; i < sizeof amounts / sizeof *amounts; ++i) {
    lnxnum amount[LNX_PREFIXED_SIZE];
    lnxcpn(amounts[i], strlen(amounts[i]), amount, NULL, 0, 0, 0, 0, NULL, NULL);
    lnxadd(sum, 0, amount, 0, sum, NULL);
  }

  ub4 error;
  lxglo glo;
  lxinitc(&glo, lxlinit(NULL, 1, &error), NULL, 0);
  int printed = print_amount(sum, "AMERICAN_AMERICA.AL32UTF8", &glo) &&
                print_amount(sum, "GERMAN_GERMANY.AL32UTF8", &glo) &&
                print_amount(sum, "FRENCH_SWITZERLAND.AL32UTF8", &glo);
  lxlterm(&glo);
  return printed ? 0 : 1;
}
