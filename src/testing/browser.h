#pragma once

#include <sys/types.h>

#include <string>
#include <string_view>

#include "testing/temporary_folder.h"

// A Chromium without a window, for tests of the pages that the web server hands out. It is gone at
// the end, and leaves nothing behind.
class Browser {
 public:
  // A page of that size, in points, and in that language.
  explicit Browser(int width = 1280, int height = 800);
  Browser(const Browser&) = delete;
  Browser& operator=(const Browser&) = delete;
  ~Browser();

  // What it types when a server asks for a name and a password. Without that, or when the server
  // asks again, it cancels.
  void SetLogin(std::string_view name, std::string_view password);
  // Shows the page as on "screen", or as it would be printed, for "print".
  void SetMedia(std::string_view medium);
  // Returns once the page begins to load.
  void Open(const std::string& url);

  // The value of a JavaScript expression in the page, as text. It waits for promises; what the
  // expression throws comes back as text too.
  std::string Evaluate(std::string_view expression);
  // False when the expression has not become true within ten seconds.
  bool WaitFor(std::string_view expression);

 private:
  // Sends a command and returns the answer to it, both as JSON.
  std::string Command(const std::string& method, const std::string& parameters);
  int Send(const std::string& method, const std::string& parameters);
  std::string Receive();
  // Answers what the browser asks while requests are on their way.
  void Handle(const std::string& event);

  const TemporaryFolder folder_;
  pid_t process_ = -1;
  int to_ = -1;
  int from_ = -1;
  std::string received_;
  std::string session_;
  int last_id_ = 0;
  std::string login_;
  std::string refused_;  // the request for which it logged in last
};
