#pragma once

#include <arpa/inet.h>

#include <gtest/gtest.h>
#include <mutex>
#include <string>

#include "remote/http_response.h"
#include "remote/http_server.h"
#include "testing/processes.h"

// What the tests of this folder share.

inline const uint32_t kLocalOnly = inet_addr("127.0.0.1");

// A processor that handles one request at a time. RunClient waits for it, so that the thread
// sanitizer sees what it cannot see through curl: that the test changes things between requests.
inline std::mutex one_at_a_time;
template <QDHttpServer::Processor processor>
bool OneAtATime(QDTcpSocket& socket, QDHttpRequest& request) {
  const std::lock_guard lock(one_at_a_time);
  return processor(socket, request);
}

// Runs a command that asks a server of this process, and gives back what it writes.
inline std::string RunClient(const std::string& command) {
  std::unique_lock(one_at_a_time).unlock();
  const std::string output = RunCommand(command);
  std::unique_lock(one_at_a_time).unlock();
  return output;
}

// A server of this process on a free port. Its answers are chosen by the path:
//   /plain /chunked /deflated /kept   the document, in that form of body
//   /large                            more than the buffers of a connection hold
//   /length                           how many bytes the request's body had
//   /refused                          413
struct TestServer {
  static std::string Document() {
    std::string text;
    for (int i = 0; i < 3000; ++i) text += "line " + std::to_string(i) + "\n";
    return text;
  }

  static bool Answer(QDTcpSocket& socket, QDHttpRequest& request) {
    QDHttpResponse response(&socket);
    const std::string document = Document();
    const int length = static_cast<int>(document.size());
    if (request.URI() == "/refused") {
      response.Setup(413, 0);
      response.End();
      return false;
    }
    if (request.URI() == "/length") {
      const std::string text = std::to_string(request.Body().size());
      response.Setup(200, QDHttpResponse::kLength, static_cast<int>(text.size()));
      response.Send(text.c_str(), -1);
      return response.End();
    }
    if (request.URI() == "/large") {
      response.Setup(200, QDHttpResponse::kChunked);
      for (int i = 0; i < 2000 && response.Send(document); ++i) continue;
      return response.End();
    }
    if (request.URI() == "/plain") {
      response.Setup(200, QDHttpResponse::kLength, length);
    } else if (request.URI() == "/chunked") {
      response.Setup(200, QDHttpResponse::kChunked);
    } else if (request.URI() == "/deflated") {
      response.Setup(200, QDHttpResponse::kDeflated);
    } else if (request.URI() == "/kept") {
      response.Setup(200, QDHttpResponse::kDeflated | QDHttpResponse::kKeepAfterDeflated);
    } else {
      response.Setup(404, 0);
      return response.End();
    }
    // In pieces that fit no buffer.
    for (int at = 0; at < length; at += 1000) {
      if (!response.Send(document.data() + at, std::min(1000, length - at))) return false;
    }
    return response.End();
  }

  explicit TestServer(int workers = 4, QDHttpServer::Processor processor = &Answer) {
    server.Setup(processor, "Meridane test", 0, workers);
    EXPECT_TRUE(server.Start(kLocalOnly, true));
  }
  std::string Url(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(server.Port()) + path;
  }

  QDHttpServer server;
};
