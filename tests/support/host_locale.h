// One of the host's locales, made for the test, as the process's locale until the end of the scope.
//
//   const HostLocale turkish("tr_TR");   // where "I" is not the capital of "i"
#pragma once

#include <clocale>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "support/temporary_folder.h"

namespace tessel::test {

class HostLocale {
 public:
  explicit HostLocale(const std::string& name) {
    const std::string make = "localedef -i " + name + " -f ISO-8859-9 " + folder_.path("made");
    const bool made = std::system(make.c_str()) == 0;
    setenv("LOCPATH", folder_.path().c_str(), 1);
    const bool is_set = made && std::setlocale(LC_ALL, "made") != nullptr;
    unsetenv("LOCPATH");
    if (!is_set) throw std::runtime_error("cannot use " + name);
  }
  HostLocale(const HostLocale&) = delete;
  HostLocale& operator=(const HostLocale&) = delete;
  ~HostLocale() { std::setlocale(LC_ALL, "C"); }

 private:
  TemporaryFolder folder_;
};

}  // namespace tessel::test
