#pragma once

#include "remote/http_client.h"
#include "remote/http_testing.h"
#include "web/process_http_request.h"

// The program's web server on a free port, and a client of it.
struct ServedWeb {
  struct Answer {
    int status = 0;
    std::string body;
  };
  // A PUT when there is a body. The path is as people write it; a user's password is "pw".
  Answer Ask(const std::string& path, const std::string& body = "",
             const char* user = nullptr) const {
    return AskPath("/services/" + path, body, user);
  }
  // Asks for a whole path.
  Answer AskPath(const std::string& path, const std::string& body = "",
                 const char* user = nullptr) const {
    QDHttpClient client;
    const QDString host = "127.0.0.1", uri = path.c_str();
    const char* password = user ? "pw" : nullptr;
    const int port = server.server.Port();
    Answer answer;
    answer.status = body.empty() ? client.Get(host, port, uri, user, password)
                                 : client.Put(host, port, uri, body.data(),
                                              static_cast<int>(body.size()), user, password);
    for (int byte; (byte = client.Read()) >= 0;) answer.body += static_cast<char>(byte);
    return answer;
  }

  const TestServer server{16, &ProcessHttpRequest};
};
