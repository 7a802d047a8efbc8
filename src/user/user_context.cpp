#include "user/user_context.h"

#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "user/security_manager.h"

namespace {

std::atomic<QDLoginWindow*> login_window = nullptr;

CMutex& LoginMutex() {
  static CMutex mutex;
  return mutex;
}

// Of the window thread: a login is open.
bool is_asking = false;

constexpr int kLookEveryMs = 50;

struct Prompt {
  int type;
  const wchar_t* name;  // null for every name, which the text then holds
  uint32_t text;
};
constexpr Prompt kPrompts[] = {
    {QDSecurityManager::kDevice, nullptr, 32339_text},
    {QDSecurityManager::kScreen, nullptr, 32340_text},
    {QDSecurityManager::kForce, nullptr, 32341_text},
    {QDSecurityManager::kReport, nullptr, 32757_text},
    {QDSecurityManager::kEvent, L"Actived", 32869_text},
    {QDSecurityManager::kEvent, L"Notified", 32870_text},
    {QDSecurityManager::kEvent, L"Acknowledge", 32871_text},
    {QDSecurityManager::kEvent, L"Logger", 32872_text},
};

// Rights without a text of their own have an empty prompt.
QDWString MakePrompt(int type, const wchar_t* name) {
  for (const Prompt& prompt : kPrompts) {
    if (prompt.type != type) continue;
    if (prompt.name == nullptr) return QDFormat(QDLoadString(prompt.text), name);
    if (QDWideChar::Compare(prompt.name, name) == 0) return QDLoadString(prompt.text);
  }
  return {};
}

}  // namespace

void SetLoginWindow(QDLoginWindow* window) { login_window = window; }
QDLoginWindow* LoginWindow() { return login_window; }

QDUserContext& QDUserContext::Get() {
  static QDUserContext context;
  return context;
}

QDUserContext::Login QDUserContext::Accepted() const {
  const std::lock_guard lock(mutex_);
  return accepted_;
}
QDUserContext::Login QDUserContext::Pending() const {
  const std::lock_guard lock(mutex_);
  return pending_;
}
void QDUserContext::Validate() {
  const std::lock_guard lock(mutex_);
  accepted_ = pending_;
}
void QDUserContext::Invalidate() {
  const std::lock_guard lock(mutex_);
  accepted_ = pending_ = {};
  is_pending_ = false;
}

bool QDUserContext::Authorized(CWnd* parent, int type, const wchar_t* name) {
  is_pending_ = false;
  QDLoginWindow* const window = LoginWindow();
  if (window == nullptr) return false;
  Login login;
  is_asking = true;
  const bool is_entered =
      window->AskForLogin(parent, MakePrompt(type, name), login.name, login.password);
  is_asking = false;
  if (!is_entered) return false;
  const std::lock_guard lock(mutex_);
  pending_ = login;
  is_pending_ = true;
  return true;
}

bool QDUserContext::AskForLogin(int type, const wchar_t* name) {
  QDLoginWindow* const window = LoginWindow();
  if (window == nullptr) return false;
  if (window->IsWindowThread()) return Authorized(nullptr, type, name);
  asked_.Lock(0);  // what a request left behind that gave up
  if (!window->PostAuthorizeUser(type, name)) return false;
  while (!asked_.Lock(kLookEveryMs)) {
    if (LoginWindow() == nullptr) return false;
  }
  return is_pending_;
}

QDLoginLock::QDLoginLock() {
  QDLoginWindow* const window = LoginWindow();
  if (window == nullptr || !window->IsWindowThread()) {
    is_held_ = LoginMutex().Lock();
    return;
  }
  while (!is_asking && !is_held_) {
    is_held_ = LoginMutex().Lock(kLookEveryMs);
    if (!is_held_) window->HandleAuthorizeUser();
  }
}

QDLoginLock::~QDLoginLock() {
  if (is_held_) LoginMutex().Unlock();
}
