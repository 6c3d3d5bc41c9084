// The FTP reader: one file, in passive mode and as binary data.
#include <tesselcore/tcp.h>

#include "platform/environment/setting.h"
#include "platform/sockets/transfer.h"
#include "url/ftp/control.h"
#include "url/readers.h"
#include "url/records.h"
#include "url/syntax.h"

namespace tessel::url::ftp {
namespace {

using platform::Received;

constexpr ub2 kFtpPort = 21;
constexpr size_t kPathSize = 512;

// The stream's provider state.
struct Transfer {
  void close_sockets() {
    for (int* socket : {&control, &listener, &data}) {
      if (*socket != kNoSocket) slputcpclose(*socket);
      *socket = kNoSocket;
    }
  }

  void conclude(ub4 result) {
    outcome = static_cast<ub2>(result);
    awaits_outcome = false;
  }

  int control = kNoSocket;
  int listener = kNoSocket;  // passive mode has none
  int data = kNoSocket;
  bool awaits_outcome = true;  // the server has yet to say how the transfer went
  ub2 outcome = LPU_OK;
};
static_assert(sizeof(Transfer) <= VLM_STREAM_STATE_SIZE);

// What becomes of a refusal, or of silence, at a step that has a code of its own.
ub4 blame(ub4 result, ub4 code) {
  return result == LPU_ERROR_FTP_REFUSED || result == LPU_ERROR_RECEIVE ? code : result;
}

ub4 log_in(Control& control, const char* user, const char* password) {
  ub4 result = control.receive_reply();
  // "120 Ready in a minute" is followed by the greeting proper.
  if (result == LPU_OK && control.is_preliminary()) result = control.receive_reply();
  if (result != LPU_OK) return LPU_ERROR_FTP_GREETING;
  result = control.lpuftpcmd("USER", user);
  if (result == LPU_OK) result = control.lpuftpcmd("PASS", password);
  return blame(result, LPU_ERROR_FTP_LOGIN);
}

ub4 find_data_port(Control& control, ub2& port) {
  ub4 result = control.lpuftpcmd("EPSV");
  if (result == LPU_OK) {
    port = extended_passive_port(control.reply());
  } else if (result == LPU_ERROR_FTP_REFUSED) {
    result = control.lpuftpcmd("PASV");
    port = passive_port(control.reply());
  }
  return result == LPU_OK && port == 0 ? ub4{LPU_ERROR_FTP_REFUSED} : result;
}

ub4 request_file(lpucon& connection, const lpuparts& url, Transfer& transfer) {
  Control& control = connection.ftp_control;
  ub2 port = 0;
  ub4 result = control.lpuftpcmd("TYPE", "I");
  if (result == LPU_OK) result = find_data_port(control, port);
  if (result != LPU_OK) return result;
  // Neither a reply nor a name server can send the client to a third party.
  transfer.data =
      platform::connect_to_peer_of(transfer.control, port, connection.context->open_timeout);
  if (transfer.data == kNoSocket) return LPU_ERROR_CONNECT;

  char path[kPathSize];
  if (lpuospath(url, path, LPU_PATH_SYSTEM) == nullptr) return LPU_ERROR_REQUEST_TOO_LONG;
  result = control.lpuftpcmd("RETR", path);
  transfer.awaits_outcome = !control.is_completion();
  return result;
}

ub4 start(lpucon& connection, const lpuparts& url, Transfer& transfer, ub8* error) {
  if (url.host == nullptr) return LPU_ERROR_NO_HOST;
  const platform::Setting anonymous_password("VELMAR_FTP_PASSWORD");
  const char* user = url.user != nullptr ? url.user : "anonymous";
  const char* password = url.password;
  if (password == nullptr) {
    password = anonymous_password.is_set() ? anonymous_password.c_str() : "anonymous_transfer";
  }
  for (const char* text : {user, password, url.directory, url.file_name}) {
    if (has_line_break(text)) return LPU_ERROR_BAD_URL;
  }

  transfer.control = slputcpopen3(url.host, url.port != 0 ? url.port : kFtpPort, SLPU_ANY_FAMILY,
                                  connection.context->open_timeout);
  if (transfer.control == kNoSocket) return LPU_ERROR_CONNECT;
  *error = 0;
  connection.ftp_control = Control(transfer.control, connection.context->read_timeout);
  const ub4 result = log_in(connection.ftp_control, user, password);
  return result == LPU_OK ? request_file(connection, url, transfer) : result;
}

// The end of the data does not tell a whole file from an aborted one; the last reply does.
ub4 learn_outcome(Transfer& transfer, Control& control) {
  if (transfer.awaits_outcome) {
    ub4 result = control.receive_reply();
    if (control.awaits_reply()) return result;
    if (result == LPU_OK && !control.is_completion()) result = LPU_ERROR_FTP_REFUSED;
    transfer.conclude(result);
  }
  return transfer.outcome;
}

sb4 lpuftpopen(void* connection, void* sid, void* state, ub8* error) {
  Transfer& transfer = *static_cast<Transfer*>(state) = {};
  const ub4 result =
      start(*static_cast<lpucon*>(connection), *static_cast<lpuparts*>(sid), transfer, error);
  if (result != LPU_OK) transfer.close_sockets();
  return static_cast<sb4>(result);
}

sb4 lpuftpread(void* context, void* /*sid*/, void* state, ub1* buffer, size_t size, ub1** data,
               size_t* length, ub1* at_end) {
  Transfer& transfer = *static_cast<Transfer*>(state);
  lpucon& connection = *static_cast<lpucon*>(context);
  const auto [outcome, count] = platform::receive(
      transfer.data, {buffer, size}, platform::Deadline(connection.context->read_timeout));
  if (outcome == Received::kFailed) transfer.conclude(LPU_ERROR_RECEIVE);
  if (outcome == Received::kFailed || outcome == Received::kTimedOut) return LPU_ERROR_RECEIVE;
  if (outcome == Received::kEnd) {
    if (const ub4 result = learn_outcome(transfer, connection.ftp_control); result != LPU_OK) {
      return static_cast<sb4>(result);
    }
  }
  *data = buffer;
  *length = count;
  *at_end = outcome == Received::kEnd;
  return LPU_OK;
}

sb4 lpuftpclose(void* /*connection*/, void* /*sid*/, void* state) {
  static_cast<Transfer*>(state)->close_sockets();
  return LPU_OK;
}

}  // namespace
}  // namespace tessel::url::ftp

namespace tessel::url {

constinit const Reader kFtpReader = {ftp::lpuftpopen, ftp::lpuftpread, ftp::lpuftpclose};

}  // namespace tessel::url
