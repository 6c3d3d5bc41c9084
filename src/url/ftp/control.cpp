#include "url/ftp/control.h"

#include <utility>

#include "platform/sockets/transfer.h"
#include "url/syntax.h"

namespace tessel::url::ftp {
namespace {

using platform::Received;

constexpr size_t kLongestReply = 65536;
constexpr size_t kLongestCommand = 511;

}  // namespace

bool Control::has_code() const {
  return length_ >= kCodeLength && is_all_digits(reply().substr(0, kCodeLength));
}

// Whether the line that has just ended is the last of its reply.
bool Control::ends_reply() {
  if (!has_code()) return !code_;
  const std::array code = {line_[0], line_[1], line_[2]};
  const std::string_view rest = reply().substr(kCodeLength);
  if (code_) return code == *code_ && (rest.empty() || rest.starts_with(' '));
  if (rest.starts_with('-')) code_ = code;
  return !code_;
}

// Byte by byte, since the next reply may be right behind.
ub4 Control::receive_reply() {
  if (!std::exchange(awaits_reply_, false)) *this = Control(socket_, timeout_);
  const platform::Deadline deadline(timeout_);
  for (; reply_size_ < kLongestReply; ++reply_size_) {
    char c = 0;
    const Received::Outcome outcome =
        platform::receive(socket_, mutable_byte_span(&c, 1), deadline).outcome;
    if (outcome != Received::kBytes) {
      awaits_reply_ = outcome == Received::kTimedOut;
      break;
    }
    if (c != '\n') {
      if (c != '\r' && length_ < sizeof line_) line_[length_++] = c;
    } else if (ends_reply()) {
      return has_code() && line_[0] >= '1' && line_[0] <= '3' ? LPU_OK : LPU_ERROR_FTP_REFUSED;
    } else {
      length_ = 0;
    }
  }
  return LPU_ERROR_RECEIVE;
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
  if (platform::send_bytes(socket_, command.written(), timeout_) != command.size()) {
    return LPU_ERROR_SEND;
  }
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
