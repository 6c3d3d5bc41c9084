#include "url/ftp/control.h"

#include <tesselcore/tcp.h>

#include "url/syntax.h"

namespace tessel::url::ftp {
namespace {

constexpr size_t kCodeLength = 3;
constexpr size_t kLongestCommand = 511;

}  // namespace

// Byte by byte, since the next reply may be right behind and a stream has no room to keep it.
bool Control::receive_line() {
  length_ = 0;
  for (char c = 0; slputcpread2(socket_, &c, 1, timeout_) == 1;) {
    if (c == '\n') return true;
    if (c != '\r' && length_ < sizeof line_) line_[length_++] = c;
  }
  return false;
}

ub4 Control::receive_reply() {
  if (!receive_line()) return LPU_ERROR_RECEIVE;
  if (length_ < kCodeLength || !is_all_digits(reply().substr(0, kCodeLength))) {
    return LPU_ERROR_FTP_REFUSED;
  }
  if (reply().substr(kCodeLength).starts_with('-')) {
    const char last_line_start[] = {line_[0], line_[1], line_[2], ' '};
    const std::string_view start(last_line_start, sizeof last_line_start);
    do {
      if (!receive_line()) return LPU_ERROR_RECEIVE;
    } while (!reply().starts_with(start) && reply() != start.substr(0, kCodeLength));
  }
  return line_[0] >= '1' && line_[0] <= '3' ? LPU_OK : LPU_ERROR_FTP_REFUSED;
}

ub4 Control::lpuftpcmd(std::string_view verb, const char* argument) {
  char area[kLongestCommand];
  ByteWriter command(area, sizeof area);
  command.append(verb);
  if (argument != nullptr) {
    command.put(' ');
    command.append(argument);
  }
  if (!command.append("\r\n")) return LPU_ERROR_REQUEST_TOO_LONG;
  if (slputcpwrite(socket_, area, command.size()) == 0) return LPU_ERROR_SEND;
  return receive_reply();
}

ub2 extended_passive_port(std::string_view reply) {
  const size_t opening = reply.find('(');
  if (opening == kNowhere) return 0;
  const std::string_view fields = reply.substr(opening + 1);
  if (fields.size() < 3 || !is_visible(fields[0])) return 0;
  if (fields[1] != fields[0] || fields[2] != fields[0]) return 0;
  return static_cast<ub2>(leading_digits(fields.substr(3)).value);
}

ub2 passive_port(std::string_view reply) {
  const size_t last = reply.rfind(',');
  if (last == kNowhere) return 0;
  const size_t last_but_one = reply.substr(0, last).rfind(',');
  if (last_but_one == kNowhere) return 0;
  const auto number_after = [&](size_t comma) {
    const size_t start = reply.find_first_not_of(' ', comma + 1);
    return start == kNowhere ? 0 : leading_digits(reply.substr(start)).value;
  };
  return static_cast<ub2>(number_after(last_but_one) * 256 + number_after(last));
}

}  // namespace tessel::url::ftp
