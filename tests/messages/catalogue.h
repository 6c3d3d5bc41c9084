// A source of many messages and classes, with what each lookup must find.
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <ostream>

#include "support/message_files.h"

namespace tessel::test {

inline std::ostream& operator<<(std::ostream& out, const FoundMessage& found) {
  return out << '"' << found.text << "\" status " << found.status << " auxiliary "
             << found.auxiliary_number << " class " << found.names;
}

inline FoundMessage missing(ub4 number) {
  return {"Message " + std::to_string(static_cast<sb4>(number)) +
              " not found;  product=shop; facility=abc\n",
          LMS_STATUS_NOT_FOUND};
}

struct Catalogue {
  // Texts of every length, and classes large enough to need more than one index block too.
  void add(ub4 first, ub4 last, ub4 step) {
    for (ub4 number = first; number <= last; number += step) {
      FoundMessage& message = messages[number];
      const size_t seed = messages.size();
      message.text = std::to_string(number) + std::string(seed * 37 % 488, 'a' + seed % 26);
      message.auxiliary_number = seed % 1000;
      source += message_line(number, message.text, message.auxiliary_number);
      if (seed % 5 == 0) continue;
      const std::string name = std::string(seed % 3 == 0 ? 3 : 242, 'k') + std::to_string(number);
      source += "/c " + name + ", x\n";
      message.names = name + " x ";
    }
  }

  FoundMessage expected(ub4 number) const {
    return messages.contains(number) ? messages.at(number) : missing(number);
  }

  std::string source;
  std::map<ub4, FoundMessage> messages;
};

}  // namespace tessel::test
