#include "events/mail_queue.h"

#include <algorithm>

#include "platform/system/storage/files.h"
#include "platform/system/threads.h"
#include "support/meridane_setup.h"
#include "tools/log_file.h"
#include "tools/xml/xml_document.h"

namespace {

// For the reply to a mail's text, as the mail standard asks: a server may have taken a mail that is
// given up sooner, and would get it again.
constexpr int kPatienceMs = 10 * 60 * 1000;

QDWString FilePath() { return QDMeridaneSetup::Get().CfgFile(L"mails.xml"); }

QDString Utf8(const QDWString& text) { return QDString(WideToUtf8(text.View())); }

}  // namespace

std::chrono::seconds QDEventMailQueue::NextPause(std::chrono::seconds last, int error) {
  constexpr std::chrono::seconds kFirst(1), kLongest(60), kLongestRefused(3600);
  return std::clamp(2 * last, kFirst, error / 100 == 5 ? kLongestRefused : kLongest);
}

void QDEventMailQueue::Load() {
  if (std::exchange(is_loaded_, true)) return;
  XmlDocument document;
  if (!document.Load(FilePath())) return;
  for (const XmlNode* node : document.Root()->Childs()) {
    Mail& mail =
        mails_.emplace_back(Mail{{{}, Utf8(node->Value(L"subject")), Utf8(node->Value(L"message"))},
                                 node->Value(L"id"),
                                 ++added_,
                                 Clock::now()});
    for (const XmlNode* child : node->Childs()) {
      if (child->Tag() == L"address") mail.addresses.push_back(Utf8(child->Value()));
    }
  }
}

void QDEventMailQueue::Save() const {
  if (mails_.empty()) {
    DeleteFileW(FilePath());
    return;
  }
  XmlDocument document;
  document.Create(L"mails");
  for (const Mail& mail : mails_) {
    XmlNode& node = *document.Root()->NewChild(L"mail");
    node.SetValue(L"id", mail.id);
    node.SetValue(L"subject", Utf8ToWide(mail.subject.View()).c_str());
    node.SetValue(L"message", Utf8ToWide(mail.body.View()).c_str());
    for (const QDString& address : mail.addresses) {
      node.NewChild(L"address")->SetValue(Utf8ToWide(address.View()).c_str());
    }
  }
  if (!document.SaveAs(FilePath())) LogLine("The mails that wait cannot be stored\n");
}

void QDEventMailQueue::Add(const std::vector<QDEventMail>& mails) {
  const std::lock_guard lock(mutex_);
  Load();
  for (const QDEventMail& mail : mails) {
    mails_.push_back({mail, NewGuidText(), ++added_, Clock::now()});
    MakeRoom();
  }
  Save();
  StartThread();
}

void QDEventMailQueue::MakeRoom() {
  const auto has_failed = [](const Mail& mail) { return mail.pause.count() != 0; };
  if (mails_.size() <= kMostInAll && std::ranges::count_if(mails_, has_failed) <= kMostFailed) {
    return;
  }
  auto oldest = std::ranges::find_if(mails_, has_failed);
  if (oldest == mails_.end()) oldest = mails_.begin();
  LogLine("The mail \"%s\" is dropped, as %d others wait\n", oldest->subject.Text(),
          static_cast<int>(mails_.size()) - 1);
  mails_.erase(oldest);
}

void QDEventMailQueue::Resume() {
  const std::lock_guard lock(mutex_);
  Load();
  for (Mail& mail : mails_) {
    mail.due = Clock::now();
    mail.pause = {};
  }
  if (!mails_.empty()) StartThread();
}

void QDEventMailQueue::StartThread() {
  if (!has_thread_) {
    const auto work = [](void* queue) { static_cast<QDEventMailQueue*>(queue)->Work(); };
    has_thread_ = _beginthread(work, 0, this) != -1;  // else the next mail tries again
  }
  changed_.notify_all();
}

size_t QDEventMailQueue::Size() const {
  const std::lock_guard lock(mutex_);
  return mails_.size();
}

void QDEventMailQueue::Stop() {
  std::unique_lock lock(mutex_);
  must_stop_ = true;
  while (has_thread_) {
    if (under_way_) under_way_->Cancel();
    changed_.notify_all();
    changed_.wait(lock);
  }
  must_stop_ = false;
  mails_.clear();
  is_loaded_ = false;
}

void QDEventMailQueue::Work() {
  std::unique_lock lock(mutex_);
  while (!mails_.empty() && !must_stop_) {
    Mail next = *std::ranges::min_element(mails_, {}, &Mail::due);
    if (next.due > Clock::now()) {
      changed_.wait_until(lock, next.due);
      continue;
    }
    const Clock::time_point was_due = next.due;
    Send(next, lock);
    const auto mail = std::ranges::find(mails_, next.number, &Mail::number);
    if (mail == mails_.end()) continue;  // dropped meanwhile
    if (mail->due != was_due) {          // resumed meanwhile
      next.due = mail->due;
      next.pause = mail->pause;
    }
    const bool has_fewer = next.addresses.size() < mail->addresses.size();
    if (next.addresses.empty()) {
      mails_.erase(mail);
    } else {
      *mail = std::move(next);
    }
    if (has_fewer) Save();
  }
  has_thread_ = false;
  changed_.notify_all();
}

void QDEventMailQueue::Send(Mail& mail, std::unique_lock<std::mutex>& lock) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  QDSmtp client(setup.SmtpServer(), port_, kPatienceMs);
  client.SetFrom(setup.SmtpFrom());
  if (setup.SmtpAuthenticated()) client.SetUserPassword(setup.SmtpUser(), setup.SmtpPassword());
  for (const QDString& address : mail.addresses) client.AddTo(address);

  under_way_ = &client;
  lock.unlock();
  const bool sent = client.Send(mail.subject, mail.body, mail.id);
  const bool is_given_up = !sent && client.Left().empty();
  const bool is_first_try = mail.pause.count() == 0;
  if (client.ErrorCode() != 0 && (is_first_try || client.Left().size() < mail.addresses.size())) {
    LogLine(is_given_up ? "The mail \"%s\" is given up, as nobody can get it: %s\n"
                        : "The mail \"%s\" has not reached all: %s\n",
            mail.subject.Text(), client.ErrorMsg().Text());
  }
  mail.addresses = client.Left();
  mail.pause = NextPause(mail.pause, client.ErrorCode());
  mail.due = Clock::now() + mail.pause;
  lock.lock();
  under_way_ = nullptr;
}
