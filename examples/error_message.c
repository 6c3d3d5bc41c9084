/* Records an error with its arguments, and prints it as a sentence from a message file. */
#include <stdio.h>
#include <tesselcore/arguments.h>
#include <tesselcore/errors.h>
#include <tesselcore/runtime.h>

int main(void) {
  lpmctx* program = lpminit();
  if (program == NULL) return 1;
  lemctx* errors = program->errors->context;

  /* A facility names a message file: this one is zazevuv/mesg/lfius.msb under VELMAR_HOME. */
  lemfacility* files = lemfaa(errors, NULL, "ZAZEVUV", "LFI", 3, 3);
  lemrec(errors, files, 107, LEM_SEVERITY_ERROR, LSFTXTP, "report", LSFTXTP, "txt", LSFEND);

  char sentence[256];
  size_t length = lemgem(errors, 1, sentence, sizeof sentence);
  printf("%.*s\n", (int)length, sentence);

  lpmterm(program);
  return length > 0 ? 0 : 1;
}
