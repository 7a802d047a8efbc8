#pragma once

#include <chrono>
#include <condition_variable>
#include <list>
#include <mutex>
#include <vector>

#include "events/smtp.h"

// A mail of an event; texts in UTF-8.
struct QDEventMail {
  std::vector<QDString> addresses;  // that it has still to reach
  QDString subject, body;
};

// The mails of events that are not yet sent. A thread of its own, which runs while there are any,
// hands them to the server of the preferences. One that fails is tried again, and holds up no
// other; addresses that the server refuses for good are dropped, and the log says so. Any thread;
// nobody waits for a mail server.
//
// They are kept in mails.xml of the configuration folder, as an alarm that goes on after a power
// cut is not mailed again: what has not gone out by then goes out after the next start.
class QDEventMailQueue {
 public:
  // When more have failed, or more wait in all, one more drops the oldest that the server has
  // failed to take, else the oldest, and the log says so.
  static constexpr int kMostFailed = 128;
  static constexpr size_t kMostInAll = 512;

  // How long a mail rests that has failed with that error of QDSmtp, after it has rested so long
  // before: twice that, up to a minute. What the server refuses for good, such as a login or a
  // text, seldom changes, and a server may shut out who repeats it: up to an hour.
  static std::chrono::seconds NextPause(std::chrono::seconds last, int error);

  explicit QDEventMailQueue(int port = kSmtpPort) : port_(port) {}
  ~QDEventMailQueue() { Stop(); }

  // Stores them in one write.
  void Add(const std::vector<QDEventMail>& mails);
  size_t Size() const;
  // Tries at once all that wait, also what the program has left when it last ended: the preferences
  // may have been mended.
  void Resume();
  // Breaks off the mail under way, and returns once the thread has ended. The mails are left to the
  // next start.
  void Stop();

 private:
  using Clock = std::chrono::steady_clock;
  struct Mail : QDEventMail {
    QDWString id;  // the same for each try
    uint64_t number;
    Clock::time_point due;
    std::chrono::seconds pause{0};  // since the last try
  };

  void Load();
  void Save() const;
  void MakeRoom();
  void StartThread();
  void Work();
  // Leaves the addresses that it has still to reach. The lock is let go meanwhile.
  void Send(Mail& mail, std::unique_lock<std::mutex>& lock);

  const int port_;
  mutable std::mutex mutex_;  // guards all below; no other lock of the events is taken inside
  std::condition_variable changed_;
  std::list<Mail> mails_;  // oldest first, the one under way among them
  uint64_t added_ = 0;
  bool is_loaded_ = false;
  bool has_thread_ = false;
  bool must_stop_ = false;
  QDSmtp* under_way_ = nullptr;
};
