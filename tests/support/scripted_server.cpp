/*
 * Runs a scripted TCP server on loopback. The Listener takes a port that the system picks, and the
 * server's thread accepts one client after another, handing each to the script as a Peer. Stopping
 * shuts the listening socket down, which makes accept() fail and so ends the thread.
 */
#include "support/scripted_server.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <stdexcept>

namespace tessel::test {

Peer::~Peer() {
  if (is_connected()) close(socket_);
}

void Peer::send(std::string_view bytes) const {
  while (!bytes.empty()) {
    // Without MSG_NOSIGNAL, a client that has already closed would end the test process with
    // SIGPIPE.
    const ssize_t count = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (count <= 0) return;
    bytes.remove_prefix(count);
  }
}

void Peer::trickle(std::string_view bytes) const {
  for (size_t at = 0; at < bytes.size(); ++at) {
    send(bytes.substr(at, 1));
    usleep(500);
  }
}

std::string Peer::receive_until(std::string_view ending) const {
  std::string received;
  // Reading single bytes leaves whatever follows `ending` in the socket for the next call.
  for (char c = 0; !received.ends_with(ending) && recv(socket_, &c, 1, 0) == 1;) received += c;
  return received;
}

void Peer::stall() const {
  char ignored[256];
  while (recv(socket_, ignored, sizeof ignored, 0) > 0) continue;
}

void Peer::finish() const { shutdown(socket_, SHUT_WR); }

void Peer::abort() const {
  // With a linger time of 0, close() discards unsent data and sends a reset.
  const linger at_once = {.l_onoff = 1, .l_linger = 0};
  setsockopt(socket_, SOL_SOCKET, SO_LINGER, &at_once, sizeof at_once);
}

Listener::Listener() : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  // The port is left at 0, so the system chooses a free one, and getsockname() then tells which.
  sockaddr_in address = {.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  auto* generic = reinterpret_cast<sockaddr*>(&address);
  socklen_t size = sizeof address;
  const int on = 1;
  if (setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on) != 0 ||
      bind(socket_, generic, size) != 0 || getsockname(socket_, generic, &size) != 0 ||
      listen(socket_, SOMAXCONN) != 0) {
    throw std::runtime_error("cannot listen on loopback");
  }
  port_ = ntohs(address.sin_port);
}

Listener::~Listener() { close(socket_); }

Peer Listener::accept() const { return Peer(accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC)); }

// The descriptor stays open until the destructor, so the thread cannot meet a reused number.
void Listener::stop() const { shutdown(socket_, SHUT_RDWR); }

ScriptedServer::ScriptedServer(std::function<void(Peer&)> script)
    : thread_([this, script = std::move(script)] {
        // `listener_` is declared before `thread_`, so it is listening before this starts.
        while (true) {
          Peer client = listener_.accept();
          if (!client.is_connected()) return;
          script(client);
        }
      }) {}

void ScriptedServer::stop() {
  listener_.stop();
  if (thread_.joinable()) thread_.join();
}

}  // namespace tessel::test
