// A TCP server on loopback whose side of each conversation is a function.
//
//   ScriptedServer server([](Peer& client) {
//     client.receive_until("\r\n\r\n");
//     client.send("HTTP/1.0 200 OK\r\n\r\nbody");
//   });
//   download(server.url("http", "/file"));
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <thread>

namespace tessel::test {

// The server's end of a connection, closed when the object goes.
class Peer {
 public:
  explicit Peer(int socket) : socket_(socket) {}
  ~Peer();
  Peer(const Peer&) = delete;
  Peer& operator=(const Peer&) = delete;

  bool is_connected() const { return socket_ >= 0; }
  void send(std::string_view bytes) const;
  // Each byte in a packet of its own.
  void trickle(std::string_view bytes) const;
  // What arrives up to and with `ending`, or up to the end of the stream.
  std::string receive_until(std::string_view ending) const;
  // Says nothing more until the client gives up.
  void stall() const;
  // Ends the stream in this direction only.
  void finish() const;
  // Makes the close a reset.
  void abort() const;

 private:
  int socket_;
};

class Listener {
 public:
  Listener();
  ~Listener();
  Listener(const Listener&) = delete;
  Listener& operator=(const Listener&) = delete;

  uint16_t port() const { return port_; }
  Peer accept() const;
  // Makes accept() return a peer that is not connected.
  void stop() const;

 private:
  int socket_;
  uint16_t port_;
};

// Serves one client at a time, in a thread of its own.
class ScriptedServer {
 public:
  explicit ScriptedServer(std::function<void(Peer&)> script);
  ~ScriptedServer() { stop(); }

  uint16_t port() const { return listener_.port(); }
  std::string authority() const { return "127.0.0.1:" + std::to_string(port()); }
  std::string url(const std::string& scheme, const std::string& path = "/") const {
    return scheme + "://" + authority() + path;
  }
  // Waits for the script to end; what it wrote may be read afterwards.
  void stop();

 private:
  Listener listener_;
  std::thread thread_;
};

}  // namespace tessel::test
