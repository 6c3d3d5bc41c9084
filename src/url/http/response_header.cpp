#include "url/http/response_header.h"

#include "platform/sockets/transfer.h"
#include "url/syntax.h"

namespace tessel::url::http {
namespace {

constexpr std::string_view kHeaderEnd = "\r\n\r\n";
constexpr size_t kStatusCodeLength = 3;

std::string_view without_outer_blanks(std::string_view text) {
  constexpr std::string_view kBlanks = " \t";
  const size_t start = text.find_first_not_of(kBlanks);
  if (start == kNowhere) return {};
  return text.substr(start, text.find_last_not_of(kBlanks) + 1 - start);
}

}  // namespace

ub4 ResponseHeader::receive_text(lpucon& connection) {
  const std::span<ub1> buffer = connection.buffer;
  ByteWriter received(area_, sizeof area_);
  trace(connection, "httpopen reading reply...");
  platform::Deadline deadline(connection.context->read_timeout);
  while (received.room() != 0) {
    const auto [outcome, count] =
        platform::receive_first(connection.response.socket, buffer, deadline);
    const bool has_ended = outcome == platform::Received::kEnd;
    trace(connection, "httpopen slputcpread2=%d",
          count != 0 || has_ended ? static_cast<int>(count) : -1);
    if (count == 0) {
      trace(connection, "httpopen slputcpread2 failed");
      return LPU_ERROR_RECEIVE;
    }
    const std::span<ub1> block = buffer.first(count);
    trace(connection, "httpopen data=[%.*s]", static_cast<int>(count), as_text(block).data());
    trace(connection, "httpopen EOI=%s, overflow=%s", trace_flag(block.size() < buffer.size()),
          trace_flag(block.size() > received.room()));

    const size_t block_start = received.size();
    // All the rest shares one time-out, or a server that sends a byte now and then would hold us.
    if (block_start == 0) deadline = platform::Deadline(connection.context->read_timeout);
    received.append(block.first(std::min(block.size(), received.room())));
    const size_t end = received.text().find(kHeaderEnd);
    if (end == kNowhere) continue;
    text_ = received.text().substr(0, end);
    if (text_.find('\0') != kNowhere) break;
    connection.response.pending = block.subspan(end + kHeaderEnd.size() - block_start);
    return LPU_OK;
  }
  trace(connection, "httpopen didn't find end of header");
  return LPU_ERROR_HTTP_BAD_RESPONSE;
}

ub4 ResponseHeader::receive(lpucon& connection) {
  if (const ub4 result = receive_text(connection); result != LPU_OK) return result;
  const size_t blank = text_.find(' ');
  if (blank == kNowhere) {
    trace(connection, "httpopen malformed header");
    return LPU_ERROR_HTTP_BAD_RESPONSE;
  }
  // A header of one line has lost its CR to the blank line; only its code is kept.
  const std::string_view rest = text_.substr(blank + 1);
  const size_t line_end = rest.find('\r');
  status_ = rest.substr(0, line_end != kNowhere ? line_end : kStatusCodeLength);
  copy_terminated(connection.response.status_text, status_);
  return LPU_OK;
}

std::optional<std::string_view> ResponseHeader::field(std::string_view name) const {
  for (size_t end = text_.find('\n'); end != kNowhere; end = text_.find('\n', end + 1)) {
    const std::string_view rest = text_.substr(end + 1);
    const std::string_view line = rest.substr(0, rest.find_first_of("\r\n"));
    if (ascii::starts_ignoring_case(line, name) && line.substr(name.size()).starts_with(':')) {
      return without_outer_blanks(line.substr(name.size() + 1));
    }
  }
  return std::nullopt;
}

bool ResponseHeader::has_coded_body() const {
  const std::string_view coding = field("Transfer-Encoding").value_or("");
  return !coding.empty() && !ascii::equal_ignoring_case(coding, "identity");
}

std::optional<uint64_t> ResponseHeader::body_length() const {
  if (status_.starts_with("204")) return 0;
  const std::string_view length = field("Content-Length").value_or("");
  if (length.empty() || !is_all_digits(length)) return std::nullopt;
  return leading_digits(length).value;
}

ub4 ResponseHeader::lpuhttphead(Response& response) const {
  constexpr std::string_view kParameter = "charset=";
  const size_t at = text_.find(kParameter);
  if (at == kNowhere) return LPU_OK;
  std::string_view name = text_.substr(at + kParameter.size());
  if (name.starts_with('"') || name.starts_with('\'')) {
    const size_t closing = name.find(name.front(), 1);
    if (closing == kNowhere) return LPU_ERROR_HTTP_UNCLOSED_CHARSET;
    name = name.substr(1, closing - 1);
  } else {
    name = name.substr(0, name.find_first_of("\r;"));
  }
  if (name.size() >= sizeof response.charset) return LPU_ERROR_CHARSET_TOO_LONG;
  copy_terminated(response.charset, name);
  return LPU_OK;
}

}  // namespace tessel::url::http
