// compile_messages LOCALE PRODUCT FACILITY SOURCE FOLDER
//
// Writes the message file of a facility into FOLDER. LOCALE, such as GERMAN_GERMANY.AL32UTF8, gives
// the language that names the file and the character set of the source. A text that is too long
// is an error.
#include <tesselcore/locale.h>
#include <tesselcore/message_compiler.h>

#include <cstdio>
#include <cstring>

namespace {

void* open_source(const char* name, const char* mode, int) { return std::fopen(name, mode); }

int read_line(void* source, char* line, size_t size) {
  return std::fgets(line, static_cast<int>(size), static_cast<FILE*>(source)) != nullptr;
}

// A failed read looks like the end of the source, so it is reported here.
int close_source(void* source) {
  const int failed = std::ferror(static_cast<FILE*>(source));
  return std::fclose(static_cast<FILE*>(source)) | failed;
}

bool compile(const char* locale, const char* product, const char* facility, const char* source,
             const char* folder, lxglo& glo) {
  lxhnd language;
  if (lxhLaToId(locale, std::strlen(locale), &language, LX_LOCALE_STRICT, &glo) == nullptr) {
    std::fprintf(stderr, "compile_messages: unknown locale %s\n", locale);
    return false;
  }
  return lmsggfx2(source, open_source, read_line, close_source, folder, product, facility,
                  /*wide_numbers=*/1, /*strict=*/1, &language, &glo);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 6) {
    std::fputs("usage: compile_messages LOCALE PRODUCT FACILITY SOURCE FOLDER\n", stderr);
    return 2;
  }
  ub4 status = LX_STATUS_OK;
  lxlobl* objects = lxlinit(nullptr, 1, &status);
  if (objects == nullptr) {
    std::fprintf(stderr, "compile_messages: no language data (status %u)\n", status);
    return 1;
  }
  lxglo glo;
  lxinitc(&glo, objects, nullptr, 0);
  const bool compiled =
      compile(arguments[1], arguments[2], arguments[3], arguments[4], arguments[5], glo);
  lxlterm(&glo);
  return compiled ? 0 : 1;
}
