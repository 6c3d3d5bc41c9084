/*
 * Runs the slputcp calls over real loopback sockets and checks returned counts, socket flags and
 * errno. The fixture gives each of its tests a connected pair, client_ and server_, whose listener
 * is already closed; a test then changes one end with fcntl, setsockopt or shutdown and sees how
 * reads and writes respond. The TcpHost tests build their own listeners at one port of both
 * address families and fill the queue of pending connections to make an address silent. Several
 * tests depend on real time, so their limits and pauses must be changed together.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <tesselcore/tcp.h>

#include <chrono>
#include <csignal>
#include <string>
#include <thread>
#include <utility>
#include <vector>

namespace tessel::test {
namespace {

// In microseconds, as its use for tv_usec shows: 20 ms.
constexpr ub4 kBriefly = 20'000;

// Listens at a numeric address. A port of 0 becomes the one that the system chose.
int listen_at(const char* host, ub2& port) {
  // On failure `port` is left alone and -1 is returned, so a caller can skip the test. Passing the
  // chosen port on to a second call puts the other family at the same port.
  sockaddr_storage address;
  const int listener = slputcplisten2(host, port, SLPU_ANY_FAMILY, &address);
  if (listener < 0) return -1;
  char service[16];
  char text[64];
  EXPECT_EQ(slputcpnameinfo(&address, text, sizeof text, service, sizeof service,
                            SLPU_NUMERIC_HOST | SLPU_NUMERIC_SERVICE),
            SLPU_NAME_OK);
  EXPECT_STREQ(text, host);
  port = std::stoi(service);
  return listener;
}

// The numeric host at the other end, or nothing.
std::string peer_of(int socket) {
  sockaddr_storage address;
  socklen_t size = sizeof address;
  // Starts empty so that a socket without a peer gives "" and fails a comparison with an address.
  char text[64] = "";
  if (getpeername(socket, reinterpret_cast<sockaddr*>(&address), &size) == 0) {
    slputcpnameinfo(&address, text, sizeof text, nullptr, 0, SLPU_NUMERIC_HOST);
  }
  return text;
}

class Tcp : public testing::Test {
 protected:
  void SetUp() override {
    const int listener = listen_at("127.0.0.1", port_);
    // Opening before accepting works in one thread because the system completes the connection in
    // the listener's queue.
    client_ = slputcpopen3("127.0.0.1", port_, SLPU_ANY_FAMILY, 20'000'000);
    ASSERT_GE(client_, 0);
    server_ = slputcpaccept(listener);
    // From here nobody listens at port_, which the test of refused connections relies on.
    slputcpclose(listener);
  }
  void TearDown() override {
    slputcpclose(client_);
    slputcpclose(server_);
  }

  ub2 port_ = 0;
  int client_ = -1;
  int server_ = -1;
  // The zeros end the text when a short read is compared as a string.
  char buffer_[100] = {};
};

TEST_F(Tcp, ConnectsOnlyToAListenerAndLeavesTheSocketBlocking) {
  EXPECT_EQ(fcntl(client_, F_GETFL) & O_NONBLOCK, 0);
  // The AND keeps FD_CLOEXEC only if both ends have it.
  EXPECT_EQ(fcntl(client_, F_GETFD) & fcntl(server_, F_GETFD), FD_CLOEXEC);
  EXPECT_EQ(slputcpopen2("127.0.0.1", port_, 5), -1);
  EXPECT_EQ(slputcpopen3("127.0.0.1", 1, SLPU_IPV4, 20'000'000), -1);
  EXPECT_EQ(errno, ECONNREFUSED);
}

// No host is this one, with its address of either family.
TEST(TcpHost, IsReachedAtWhicheverAddressAnswers) {
  constexpr ub4 kShortly = 1'000'000;
  const char* const addresses[] = {"::1", "127.0.0.1"};
  for (const char* answering : addresses) {
    ub2 port = 0;
    const int listener = listen_at(answering, port);
    if (listener < 0) GTEST_SKIP() << "no " << answering;
    // Here 0 must connect as well, so it cannot mean giving up at once.
    for (const ub4 timeout : {0U, kShortly}) {
      const int client = slputcpopen3(nullptr, port, SLPU_ANY_FAMILY, timeout);
      EXPECT_GE(client, 0) << answering;
      slputcpclose(client);
    }

    // The other now takes no one for a while, without a word.
    const char* silent = addresses[answering == addresses[0] ? 1 : 0];
    const int full = listen_at(silent, port);
    // A second listen() shrinks the queue. With a backlog of 0 Linux still holds one finished
    // connection, which `waiting` takes up; the next attempt gets no answer and must fail after 20
    // ms.
    ASSERT_EQ(listen(full, 0), 0);
    const int waiting = slputcpopen3(silent, port, SLPU_ANY_FAMILY, kShortly);
    EXPECT_EQ(slputcpopen3(silent, port, SLPU_ANY_FAMILY, kBriefly), -1);
    // Makes room after two seconds, so an open that clings to the silent address ends with the
    // wrong peer instead of waiting much longer.
    std::thread late([full] {
      std::this_thread::sleep_for(std::chrono::seconds(2));
      slputcpclose(slputcpaccept(full));
    });
    for (const ub4 timeout : {kShortly, 0U}) {
      const int client = slputcpopen3(nullptr, port, SLPU_ANY_FAMILY, timeout);
      EXPECT_EQ(peer_of(client), answering);
      slputcpclose(client);
    }
    late.join();
    for (const int socket : {waiting, full, listener}) slputcpclose(socket);
  }
}

// The system repeats a request that got no answer after a second, which is more than a share.
TEST(TcpHost, IsStillAwaitedWhereItIsSlowWhileOtherAddressesAreTried) {
  // Two equal shares would be 0.95 s each, just under the second after which the request is
  // repeated. An open that dropped the slow address after its share would miss the answer.
  constexpr ub4 kLessThanTwoSeconds = 1'900'000;
  const char* const addresses[] = {"::1", "127.0.0.1"};
  for (const char* slow : addresses) {
    ub2 port = 0;
    int listener = -1;
    std::vector<int> sockets;
    // The slow address comes first and so picks the port. Both queues are then filled, and neither
    // address answers at the start.
    for (const char* host : {slow, addresses[slow == addresses[0] ? 1 : 0]}) {
      sockets.push_back(listen_at(host, port));
      if (sockets.back() < 0) GTEST_SKIP() << "no " << host;
      ASSERT_EQ(listen(sockets.back(), 0), 0);
      if (host == slow) listener = sockets.back();
      sockets.push_back(slputcpopen3(host, port, SLPU_ANY_FAMILY, kLessThanTwoSeconds));
    }
    // Adds to `sockets` from another thread, so the vector must not be touched here before the
    // join.
    std::thread server([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
      sockets.push_back(slputcpaccept(listener));
    });
    const int client = slputcpopen3(nullptr, port, SLPU_ANY_FAMILY, kLessThanTwoSeconds);
    EXPECT_GE(client, 0) << slow;
    server.join();
    slputcpclose(client);
    for (const int socket : sockets) slputcpclose(socket);
  }
}

TEST_F(Tcp, ATimeOutLosesNoBytes) {
  EXPECT_EQ(slputcpread2(client_, buffer_, sizeof buffer_, kBriefly), -1);
  slputcpwrite(server_, "0123456789", 10);
  EXPECT_EQ(slputcprecv(client_, buffer_, 1), 1);
  // The limit passes with 9 of 100 bytes read, and they are returned; -1 is for a limit that
  // passes with none. They overwrite the '0' that recv() stored.
  EXPECT_EQ(slputcpread2(client_, buffer_, sizeof buffer_, kBriefly), 9);
  EXPECT_STREQ(buffer_, "123456789");
  shutdown(server_, SHUT_WR);
  EXPECT_EQ(slputcpread(client_, buffer_, sizeof buffer_), 0);
}

TEST_F(Tcp, AReadWithoutATimeOutHeedsTheLimitsOfTheSocketItself) {
  const timeval limit = {.tv_sec = 0, .tv_usec = kBriefly};
  setsockopt(client_, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
  fcntl(server_, F_SETFL, O_NONBLOCK);
  // The first pair reads under SO_RCVTIMEO, the second from a socket that does not block. Both
  // give the 10 bytes present, then -1 once there are none.
  for (const auto& [from, to] : {std::pair(server_, client_), std::pair(client_, server_)}) {
    slputcpwrite(from, "0123456789", 10);
    EXPECT_EQ(recv(to, buffer_, 1, MSG_PEEK), 1);
    EXPECT_EQ(slputcpread(to, buffer_, sizeof buffer_), 10);
    EXPECT_EQ(slputcpread(to, buffer_, sizeof buffer_), -1);
  }
}

TEST_F(Tcp, AWriteToASocketThatDoesNotWaitTellsHowMuchItSent) {
  // 16 MiB is meant to exceed what the socket buffers hold, so with no reader the write stops
  // partway.
  const std::string sent(16 << 20, 'x');
  fcntl(client_, F_SETFL, O_NONBLOCK);
  const size_t count = slputcpwrite(client_, sent.data(), sent.size());
  EXPECT_GT(count, 0U);
  EXPECT_LT(count, sent.size());
  // Marks the end of the data; without it the read would wait for the rest of the 16 MiB.
  shutdown(client_, SHUT_WR);
  std::string received(sent.size(), '\0');
  EXPECT_EQ(slputcpread(server_, received.data(), received.size()), static_cast<sb8>(count));
}

TEST_F(Tcp, SignalsNeitherEndNorRenewATimeOutOfTheSocketItself) {
  const auto limit_waits = [&](const timeval& limit) {
    setsockopt(client_, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    setsockopt(client_, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
  };
  // A handler that does nothing is needed, as an ignored signal would not interrupt a waiting
  // call.
  const auto former = std::signal(SIGALRM, [](int) {});
  const itimerval often = {.it_interval = {0, kBriefly}, .it_value = {0, kBriefly}};
  setitimer(ITIMER_REAL, &often, nullptr);
  limit_waits({.tv_sec = 20});
  std::thread sender([&] {
    slputcpwrite(server_, "01234", 5);
    // Serves as a pause: nothing is sent to this end, so it waits 100 ms, about five signals,
    // between the two halves.
    slputcpread2(server_, buffer_, 1, 5 * kBriefly);
    slputcpwrite(server_, "56789", 5);
  });
  char received[10];
  EXPECT_EQ(slputcpread(client_, received, sizeof received), 10);
  sender.join();
  // The limit is 100 ms and a signal comes every 20 ms. If each signal started the limit afresh,
  // the calls below would not end.
  limit_waits({.tv_usec = 5 * kBriefly});
  const std::string sent(16 << 20, 'x');
  EXPECT_EQ(slputcpread(client_, received, sizeof received), -1);
  EXPECT_LT(slputcpwrite(client_, sent.data(), sent.size()), sent.size());
  const itimerval never = {};
  // The timer must stop before the former handler returns, since SIGALRM ends the process by
  // default.
  setitimer(ITIMER_REAL, &never, nullptr);
  std::signal(SIGALRM, former);
}

TEST_F(Tcp, AWriteIsWholeOrFailsWithoutASignal) {
  const std::string sent(16 << 20, 'x');
  std::thread reader([&] {
    std::string received(sent.size(), '\0');
    EXPECT_EQ(slputcpread(server_, received.data(), received.size()), 16 << 20);
    // Leaves -1 behind so that TearDown does not close the same number again.
    slputcpclose(std::exchange(server_, -1));
  });
  EXPECT_EQ(slputcpwrite(client_, sent.data(), sent.size()), sent.size());
  reader.join();
  // The first attempt may have bytes taken before the reset arrives, yet must report 0. The second
  // finds the connection broken, where a plain send would raise SIGPIPE.
  for (int attempt = 0; attempt < 2; ++attempt) {
    EXPECT_EQ(slputcpwrite(client_, sent.data(), sent.size()), 0U);
  }
}

}  // namespace
}  // namespace tessel::test
