// A download of 256 MB over loopback.
#include <curl/curl.h>

#include <chrono>
#include <string>

#include "support/compare.h"
#include "support/retrieval.h"
#include "support/scripted_server.h"

namespace tessel::bench {
namespace {

constexpr size_t kBlockSize = 1 << 20;
// 256 * 1,048,576 = 268,435,456 bytes. As a whole number of blocks, it makes the sending loop
// match the Content-Length exactly.
constexpr size_t kBodySize = 256 * kBlockSize;

void serve(test::Peer& client) {
  static const std::string block(kBlockSize, 'x');
  // Waits for the blank line that ends the request's headers before answering.
  client.receive_until("\r\n\r\n");
  client.send("HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(kBodySize) + "\r\n\r\n");
  for (size_t sent = 0; sent < kBodySize; sent += kBlockSize) client.send(block);
}

// Turns a transfer that broke off into an exception, so that it cannot pass for a fast run.
void expect_whole_body(size_t received) {
  if (received != kBodySize) throw std::runtime_error("the download is incomplete");
}

void download(const std::string& url, unsigned timeout) {
  test::Retrieval retrieval("read_timeout", timeout);
  retrieval.make("url", url.c_str());
  ub4 error = lpuopenc(retrieval.connection(), nullptr);
  size_t received = 0;
  // Ends at the end of the body or at the first error. An error is not reported here but shows as
  // a short count.
  for (ub1 at_end = 0; error == LPU_OK && at_end == 0;) {
    ub1* data = nullptr;
    size_t length = 0;
    error = lpureadc(retrieval.connection(), &data, &length, &at_end);
    received += length;
  }
  expect_whole_body(received);
}

size_t count_bytes(char* /*data*/, size_t /*unit*/, size_t length, void* total) {
  *static_cast<size_t*>(total) += length;
  // libcurl stops the transfer if the callback returns less than it was given. Its unit is always
  // 1, so the length alone is the number of bytes.
  return length;
}

void download_with_curl(const std::string& url) {
  size_t received = 0;
  CURL* curl = curl_easy_init();
  curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
  curl_easy_setopt(curl, CURLOPT_PROXY, "");
  // The option is read as a long from variable arguments, so the suffix is needed.
  curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, 65536L);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, count_bytes);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, &received);
  curl_easy_perform(curl);
  curl_easy_cleanup(curl);
  expect_whole_body(received);
}

// Waiting for the server counts too.
Loop elapsed_time_of(const std::function<void()>& step) {
  return [step](benchmark::State& state) {
    const auto start = std::chrono::steady_clock::now();
    for (auto iteration : state) step();
    const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
    // Gives the nanoseconds of one step, which the reporter takes instead of processor time: 3
    // downloads in 600 ms give 200,000,000.
    state.counters[kOwnTime] = time.count() / static_cast<double>(state.iterations());
  };
}

}  // namespace

void add_comparisons() {
  // The server and its address are static because the downloads start only after this function has
  // returned.
  static const test::ScriptedServer server(serve);
  static const std::string url = server.url("http");
  // Both rows use the same peer loop, but each registers it under its own operation's name and so
  // times it separately.
  const Loop peer = elapsed_time_of([] { download_with_curl(url); });
  compare_loops("download", "libcurl", 1.25, elapsed_time_of([] { download(url, 0); }), peer);
  compare_loops("download with a time-out", "libcurl", 1.25,
                elapsed_time_of([] { download(url, 10'000'000); }), peer);
}

}  // namespace tessel::bench
