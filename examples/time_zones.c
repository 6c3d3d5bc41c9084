/* Shows one instant on the clocks of other regions. */
#include <stdio.h>
#include <string.h>
#include <tesselcore/datetime.h>
#include <tesselcore/datetime_text.h>
#include <tesselcore/interval_text.h>
#include <tesselcore/timezone_file.h>

/* Each call returns 0 or the number of an error message. */
static ub4 print_in(const char* region, const char* literal, const lxhnd* handle, lxglo* glo,
                    const ltzfile* zones) {
  LdiDate instant;
  LdiTZInter zone;
  char text[80];
  ub4 length;
  ub4 error = LdiDateFromLiteral(handle, glo, 0, literal, (ub4)strlen(literal), LDI_TIMESTAMP_TZ,
                                 &instant, zones);
  if (!error) error = LdiInterFromTZ(handle, glo, region, (ub4)strlen(region), &zone, zones);
  if (!error) error = LdiTimeZoneShift(&instant, 0, &zone, &instant, zones);
  if (!error) {
    error = LdiDateToLiteral(handle, glo, &instant, 0, text, sizeof text, &length, &zone, zones);
  }
  if (!error) printf("%s is%s\n", literal, text);
  return error;
}

int main(void) {
  /* The rules of all regions are one read-only image, which threads may share. */
  const void* zones;
  ub4 size;
  struct SlfMapping* mapping;
  if (ldimtzd(&zones, &size, &mapping) != 0) return 1;

  ub4 error;
  lxglo glo;
  lxhnd handle;
  lxinitc(&glo, lxlinit(NULL, 1, &error), NULL, 0);
  lxhLaToId("AMERICAN_AMERICA.US7ASCII", 0, &handle, LX_LOCALE_TERMINATED, &glo);

  /* New York is on summer time by then, and Paris is not yet. */
  const char* meeting = "2024-03-20 15:00:00 Europe/Paris";
  error = print_in("America/New_York", meeting, &handle, &glo, zones);
  if (!error) error = print_in("Asia/Kolkata", meeting, &handle, &glo, zones);

  lxlterm(&glo);
  ldiutzd(mapping);
  return error ? 1 : 0;
}
