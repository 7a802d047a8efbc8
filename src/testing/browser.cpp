#include "testing/browser.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <stdexcept>
#include <vector>

#include "testing/processes.h"
#include "testing/wait_for.h"

// It is told what to do over two pipes, in the DevTools protocol: a JSON object a message, each
// ended by a zero byte.

namespace {

constexpr int kPatienceMs = 30000;

std::string Quoted(std::string_view text) {
  std::string out = "\"";
  for (const char ch : text) {
    if (ch == '"' || ch == '\\') out += '\\';
    if (ch == '\n') {
      out += "\\n";
    } else {
      out += ch;
    }
  }
  return out + '"';
}

// The first text of that name in a message; its escapes stay. Ids have none.
std::string TextIn(const std::string& json, const std::string& name) {
  const std::string begin = "\"" + name + "\":\"";
  const size_t at = json.find(begin);
  if (at == json.npos) return {};
  const size_t from = at + begin.size();
  return json.substr(from, json.find('"', from) - from);
}

std::string WithoutPercents(const std::string& text) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '%') {
      out += static_cast<char>(std::stoi(text.substr(i + 1, 2), nullptr, 16));
      i += 2;
    } else {
      out += text[i];
    }
  }
  return out;
}

}  // namespace

Browser::Browser(int width, int height) {
  std::vector<std::string> words = {
      "chromium",
      "--headless",
      "--remote-debugging-pipe",
      "--user-data-dir=" + folder_.Path(),
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-gpu",
      "--disable-sync",
      "--no-first-run",
      "--lang=en",
      "--window-size=" + std::to_string(width) + "," + std::to_string(height)};
  if (geteuid() == 0) words.push_back("--no-sandbox");  // it does not start otherwise

  int to[2], from[2];
  if (pipe2(to, O_CLOEXEC) != 0 || pipe2(from, O_CLOEXEC) != 0) {
    throw std::runtime_error("no pipes");
  }
  // It reads from 3 and writes to 4. Neither must be overwritten before it was copied.
  const int its_input = fcntl(to[0], F_DUPFD_CLOEXEC, 10);
  const int its_output = fcntl(from[1], F_DUPFD_CLOEXEC, 10);
  close(to[0]);
  close(from[1]);
  to_ = to[1];
  from_ = from[0];
  process_ = StartProcess(words, {.errors = "/dev/null",
                                  .descriptors = {{its_input, 3}, {its_output, 4}},
                                  .leads_group = true});
  close(its_input);
  close(its_output);
  if (process_ < 0) throw std::runtime_error("chromium is not installed");

  const std::string target =
      TextIn(Command("Target.createTarget", "\"url\":\"about:blank\""), "targetId");
  session_ =
      TextIn(Command("Target.attachToTarget", "\"flatten\":true,\"targetId\":" + Quoted(target)),
             "sessionId");
  if (session_.empty()) throw std::runtime_error("the browser opens no page");
  Command("Fetch.enable", "\"handleAuthRequests\":true");
  // Its windows have a least width.
  Command("Emulation.setDeviceMetricsOverride",
          "\"deviceScaleFactor\":1,\"mobile\":false,\"width\":" + std::to_string(width) +
              ",\"height\":" + std::to_string(height));
}

Browser::~Browser() {
  close(to_);
  close(from_);
  if (process_ > 0) kill(-process_, SIGKILL);
  EndProcess(process_);
}

void Browser::SetLogin(std::string_view name, std::string_view password) {
  login_ = "\"response\":\"ProvideCredentials\",\"username\":" + Quoted(name) +
           ",\"password\":" + Quoted(password);
}

void Browser::SetMedia(std::string_view medium) {
  Command("Emulation.setEmulatedMedia", "\"media\":" + Quoted(medium));
}

void Browser::Open(const std::string& url) { Command("Page.navigate", "\"url\":" + Quoted(url)); }

std::string Browser::Evaluate(std::string_view expression) {
  // The value travels as plain letters, which JSON leaves alone.
  const std::string script = "(async () => encodeURIComponent(String(await (" +
                             std::string(expression) +
                             "))))().catch((error) => encodeURIComponent(String(error)))";
  const std::string answer =
      Command("Runtime.evaluate", "\"awaitPromise\":true,\"expression\":" + Quoted(script));
  return WithoutPercents(TextIn(answer, "value"));
}

bool Browser::WaitFor(std::string_view expression) {
  return ::WaitFor([&] { return Evaluate(expression) == "true"; });
}

std::string Browser::Command(const std::string& method, const std::string& parameters) {
  const std::string begin = "{\"id\":" + std::to_string(Send(method, parameters)) + ",";
  for (;;) {
    const std::string message = Receive();
    if (message.starts_with(begin)) return message;
    Handle(message);
  }
}

int Browser::Send(const std::string& method, const std::string& parameters) {
  std::string message = "{\"id\":" + std::to_string(++last_id_) + ",\"method\":" + Quoted(method) +
                        ",\"params\":{" + parameters + "}";
  if (!session_.empty()) message += ",\"sessionId\":" + Quoted(session_);
  message += '}';
  for (size_t sent = 0; sent <= message.size();) {  // with its final zero
    const ssize_t wrote = write(to_, message.c_str() + sent, message.size() + 1 - sent);
    if (wrote <= 0) throw std::runtime_error("the browser has ended");
    sent += static_cast<size_t>(wrote);
  }
  return last_id_;
}

std::string Browser::Receive() {
  size_t end;
  while ((end = received_.find('\0')) == received_.npos) {
    pollfd wait = {from_, POLLIN, 0};
    char piece[65536];
    const ssize_t got = poll(&wait, 1, kPatienceMs) > 0 ? read(from_, piece, sizeof piece) : 0;
    if (got <= 0) throw std::runtime_error("the browser does not answer");
    received_.append(piece, static_cast<size_t>(got));
  }
  const std::string message = received_.substr(0, end);
  received_.erase(0, end + 1);
  return message;
}

void Browser::Handle(const std::string& event) {
  const std::string request = "\"requestId\":" + Quoted(TextIn(event, "requestId"));
  if (event.starts_with("{\"method\":\"Fetch.requestPaused\"")) {
    Send("Fetch.continueRequest", request);
  } else if (event.starts_with("{\"method\":\"Fetch.authRequired\"")) {
    const bool knows_better = !login_.empty() && request != refused_;
    refused_ = request;
    Send("Fetch.continueWithAuth", request + ",\"authChallengeResponse\":{" +
                                       (knows_better ? login_ : "\"response\":\"CancelAuth\"") +
                                       "}");
  }
}
