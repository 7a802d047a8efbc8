#include "events/mail_queue.h"

#include <algorithm>

#include "platform/system/threads.h"
#include "support/meridane_setup.h"
#include "tools/log_file.h"

namespace {

constexpr std::chrono::seconds kFirstPause(1);
constexpr std::chrono::seconds kLongestPause(60);

}  // namespace

bool QDEventMailQueue::Add(const std::vector<QDString>& addresses, const QDString& subject,
                           const QDString& body) {
  const std::lock_guard lock(mutex_);
  mails_.push_back({++added_, addresses, subject, body, Clock::now()});
  if (mails_.size() > kMostMails) mails_.pop_front();
  if (!has_thread_) {
    const auto work = [](void* queue) { static_cast<QDEventMailQueue*>(queue)->Work(); };
    has_thread_ = _beginthread(work, 0, this) != -1;  // else the next mail tries again
  }
  changed_.notify_all();
  return true;
}

size_t QDEventMailQueue::Size() const {
  const std::lock_guard lock(mutex_);
  return mails_.size();
}

void QDEventMailQueue::Stop() {
  std::unique_lock lock(mutex_);
  while (has_thread_) {
    mails_.clear();
    if (under_way_) under_way_->Cancel();
    changed_.notify_all();
    changed_.wait(lock);
  }
  mails_.clear();
}

void QDEventMailQueue::Work() {
  std::unique_lock lock(mutex_);
  while (!mails_.empty()) {
    const Mail next = *std::ranges::min_element(mails_, {}, &Mail::due);
    if (next.due > Clock::now()) {
      changed_.wait_until(lock, next.due);
      continue;
    }
    std::vector<QDString> left = Send(next, lock);
    const auto mail = std::ranges::find(mails_, next.number, &Mail::number);
    if (mail == mails_.end()) continue;  // dropped meanwhile
    if (left.empty()) {
      mails_.erase(mail);
    } else {
      mail->addresses = std::move(left);
      mail->pause = std::clamp(2 * mail->pause, kFirstPause, kLongestPause);
      mail->due = Clock::now() + mail->pause;
    }
  }
  has_thread_ = false;
  changed_.notify_all();
}

std::vector<QDString> QDEventMailQueue::Send(const Mail& mail, std::unique_lock<std::mutex>& lock) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  QDSmtp client(setup.SmtpServer(), port_, 0);
  client.SetFrom(setup.SmtpFrom());
  if (setup.SmtpAuthenticated()) client.SetUserPassword(setup.SmtpUser(), setup.SmtpPassword());
  for (const QDString& address : mail.addresses) client.AddTo(address);

  under_way_ = &client;
  lock.unlock();
  const bool sent = client.Send(mail.subject, mail.body);
  const bool is_first_try = mail.pause.count() == 0;
  if (client.ErrorCode() != 0 && is_first_try) {
    printlog("The mail \"%s\" has not reached all: %s\n", mail.subject.Text(),
             client.ErrorMsg().Text());
  }
  lock.lock();
  under_way_ = nullptr;
  return sent ? client.Deferred() : mail.addresses;
}
