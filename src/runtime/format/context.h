// The record behind a formatter context.
#pragma once

#include <tesselcore/formatter.h>

#include "runtime/format/output.h"
#include "runtime/language_data.h"
#include "runtime/owner_lock.h"

struct lsfctx {
  lpmctx* package;  // the handle of the package's program context, from whose heap this comes
  lemfacility* facility;
  uint32_t options;

  tessel::runtime::OwnerMutex mutex;  // guards what follows
  uint32_t holds = 0;                 // by lsfcal()
  tessel::runtime::LanguageData data;
  tessel::runtime::Alphabet alphabet;
  const lxcsobj* utf8 = nullptr;  // in UTF-16 mode: the character set of `language`
  lxhnd language;
  lxhnd ascii;  // in which numbers are written at first

  bool is_utf16() const { return (options & LSF_UTF16) != 0; }
  bool records_errors() const { return (options & LSF_RECORD_ERRORS) != 0; }
  tessel::runtime::OwnerLock lock() {
    return tessel::runtime::OwnerLock(mutex, (options & LSF_UNSHARED) == 0);
  }
  lwsfdbinding binding() { return {nullptr, &language, data.area(), is_utf16(), this}; }

  // Records an error, with pairs of a type code and a value.
  template <typename... Arguments>
  void report(uint32_t number, Arguments... arguments) {
    lsforec(this, number, 0, nullptr, arguments..., LSFEND);
  }
};
