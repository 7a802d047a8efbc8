#pragma once

#include <atomic>
#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "remote/http_client.h"
#include "testing/mixed_plant.h"

// The body that a server of this machine gives for the path; empty unless all went well.
inline std::string Fetch(QDHttpClient& client, int port, const std::string& path) {
  std::string body;
  if (client.Get("127.0.0.1", port, path.c_str(), nullptr, nullptr) != 200) {
    client.Cancel();
    return body;
  }
  unsigned char piece[8192];
  for (int size; (size = client.Read(piece, sizeof piece)) > 0;) body.append(piece, piece + size);
  return body;
}

// A viewer for each screen of a mixed plant, until this ends. Each asks again and again for its
// screen's state and for all values of a device, whether a server answers or not.
class PlantViewers {
 public:
  PlantViewers(const MixedPlant& plant, int port,
               std::chrono::milliseconds period = std::chrono::seconds(1)) {
    for (int screen = 0; screen < MixedPlant::kScreens; ++screen) {
      const std::string paths[] = {
          "/services/scadas/scadaState.xml?id=" + MixedPlant::ScreenName(screen),
          "/services/user/values.xml?id=" + MixedPlant::DeviceName(screen % plant.Devices())};
      threads_.emplace_back([=, this](const std::stop_token& stop) {
        QDHttpClient client;
        auto next = Clock::now() + period * screen / MixedPlant::kScreens;
        for (; !stop.stop_requested(); next = std::max(next + period, Clock::now())) {
          std::this_thread::sleep_until(next);
          for (const std::string& path : paths) {
            ++(Fetch(client, port, path).find("<value>") != std::string::npos ? answers_
                                                                              : failures_);
          }
        }
      });
    }
  }
  ~PlantViewers() {
    for (std::jthread& thread : threads_) thread.request_stop();  // not one after the other
  }

  // How many requests so far were answered with values, and how many were not.
  int Answers() const { return answers_; }
  int Failures() const { return failures_; }

 private:
  using Clock = std::chrono::steady_clock;

  std::atomic<int> answers_ = 0, failures_ = 0;
  std::vector<std::jthread> threads_;
};
