#pragma once

#include "url/http/request.h"

namespace tessel::url::http {

// Holds the texts of the URL that redirects have led a request to.
class Redirector {
 public:
  // Points `request` at `location`. Returns false when that is not an http URL.
  bool follow(std::string_view location, Request& request);

 private:
  // A new URL is made of the last one's texts, so two stores take turns.
  char texts_[2][2 * LPU_TEXT_SIZE];
  size_t turn_ = 0;
};

}  // namespace tessel::url::http
