// The header of an HTTP response: receiving it, and what it says.
#pragma once

#include <optional>
#include <string_view>

#include "url/records.h"

namespace tessel::url::http {

class ResponseHeader {
 public:
  // Reads up to the blank line. The status text and the body's first bytes go to the connection.
  ub4 receive(lpucon& connection);

  // What follows the first blank of the status line.
  std::string_view status() const { return status_; }

  // The value of the first field of that name, in any case of letters, less its outer blanks.
  std::optional<std::string_view> field(std::string_view name) const;

  // Whether the body comes in chunks or otherwise coded, which HTTP/1.0 has no word for.
  bool has_coded_body() const;

  std::optional<uint64_t> body_length() const;

  // Copies the character set, if one is named, into the response.
  ub4 lpuhttphead(Response& response) const;

 private:
  ub4 receive_text(lpucon& connection);

  char area_[1023];
  std::string_view text_;  // without the blank line
  std::string_view status_;
};

}  // namespace tessel::url::http
