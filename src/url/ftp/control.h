// The control connection of an FTP session: commands, and their replies (RFC 959, 4.2).
#pragma once

#include <tesselcore/url_retrieval.h>

#include <array>
#include <optional>
#include <string_view>

namespace tessel::url::ftp {

class Control {
 public:
  Control() = default;
  Control(int socket, ub4 timeout) : socket_(socket), timeout_(timeout) {}

  // Reads a reply to its last line, all within one time-out. Returns LPU_OK for the classes 1 to 3,
  // LPU_ERROR_FTP_REFUSED for any other, or LPU_ERROR_RECEIVE.
  ub4 receive_reply();

  // Whether the last call timed out. The next one goes on where it stopped.
  bool awaits_reply() const { return awaits_reply_; }

  // Sends a command and receives its reply; or fails with LPU_ERROR_REQUEST_TOO_LONG or
  // LPU_ERROR_SEND.
  ub4 lpuftpcmd(std::string_view verb, const char* argument = nullptr);

  // Of the last reply: the start of its last line, and its class.
  std::string_view reply() const { return {line_, length_}; }
  bool is_preliminary() const { return reply().starts_with('1'); }
  bool is_completion() const { return reply().starts_with('2'); }

 private:
  static constexpr size_t kCodeLength = 3;

  bool has_code() const;
  bool ends_reply();

  int socket_ = -1;
  ub4 timeout_ = 0;
  bool awaits_reply_ = false;
  size_t reply_size_ = 0;
  std::optional<std::array<char, kCodeLength>> code_;  // of a reply of several lines
  char line_[512] = {};
  size_t length_ = 0;
};

// The data port in a reply to EPSV ("(|||6446|)") or PASV ("(10,0,0,1,25,10)"); 0 without one.
ub2 extended_passive_port(std::string_view reply);
ub2 passive_port(std::string_view reply);

}  // namespace tessel::url::ftp
