// A retrieval context that takes no proxy from the environment, and whole downloads through it.
//
//   Retrieval retrieval("read_timeout", 50000);
//   EXPECT_EQ(retrieval.get("http://...", "buffer_size", 64), Download("body"));
#pragma once

#include <tesselcore/url_retrieval.h>

#include <cstdlib>
#include <ostream>
#include <stdexcept>
#include <string>

namespace tessel::test {

// The whole body, or the code that stopped it.
struct Download {
  explicit Download(std::string complete_body) : body(std::move(complete_body)) {}
  explicit Download(ub4 code) : error(code) {}
  // Compares code and body together, so an empty body that arrived whole differs from a download
  // that failed.
  bool operator==(const Download&) const = default;
  friend std::ostream& operator<<(std::ostream& output, const Download& download) {
    return output << "error " << download.error << ", body " << download.body.substr(0, 200);
  }

  ub4 error = LPU_OK;
  std::string body;
};

// Drops what has arrived when a read fails, so the result holds either a code or a body.
inline Download read_to_end(lpucon* connection) {
  std::string body;
  for (ub1 at_end = 0; at_end == 0;) {
    ub1* data = nullptr;
    size_t length = 0;
    if (const ub4 error = lpureadc(connection, &data, &length, &at_end)) return Download(error);
    // The last piece may carry data too, so it is appended before `at_end` is looked at.
    body.append(reinterpret_cast<char*>(data), length);
  }
  return Download(body);
}

template <typename... Options>
Download open_and_read(lpucon* connection, Options... options) {
  // Options are passed as names and values, and the null pointer ends the list.
  const ub4 error = lpuopenc(connection, options..., nullptr);
  return error == LPU_OK ? read_to_end(connection) : Download(error);
}

class Retrieval {
 public:
  template <typename... Options>
  explicit Retrieval(Options... options) {
    // This changes the whole process, and has to come before the context is made for the settings
    // not to reach it.
    unsetenv("http_proxy");
    unsetenv("no_proxy");
    context_ = lpuinitc(&error_, options..., nullptr);
    if (context_ == nullptr) throw std::runtime_error("lpuinitc: " + std::to_string(error_));
  }
  ~Retrieval() {
    // The connection was made from the context, so it goes first.
    lputermc(connection_);
    lputerm(context_);
  }
  Retrieval(const Retrieval&) = delete;
  Retrieval& operator=(const Retrieval&) = delete;

  lpuctx* context() const { return context_; }
  lpucon* connection() const { return connection_; }

  // Replaces the connection. Returns the code.
  template <typename... Options>
  ub4 make(Options... options) {
    // The old connection ends even if making the new one fails, so a pointer taken from
    // connection() earlier is no longer valid.
    lputermc(connection_);
    connection_ = lpumakec(context_, &error_, options..., nullptr);
    return error_;
  }

  template <typename... Options>
  Download get(const std::string& url, Options... options) {
    // The connection stays after the download, and a test can still examine it until the next
    // make() or get().
    return make("url", url.c_str(), options...) == LPU_OK ? open_and_read(connection_)
                                                          : Download(error_);
  }

 private:
  ub4 error_ = LPU_OK;
  lpuctx* context_ = nullptr;
  lpucon* connection_ = nullptr;
};

}  // namespace tessel::test
