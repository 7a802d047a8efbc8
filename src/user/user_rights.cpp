#include "user/user_rights.h"

#include "user/internal_requests.h"
#include "user/security_manager.h"
#include "user/user_context.h"

namespace {

using QDResource = QDSecurityManager::QDResource;
using QDUser = QDSecurityManager::QDUser;

constexpr int kLogins = 3;

// Whom the last right was granted to, until the logout.
const QDUser* current_user = nullptr;

// The user of that login, if it is right and grants the resource.
const QDUser* Grant(const QDUserContext::Login& login, const QDResource& resource) {
  const QDUser* const user = QDSecurityManager::Get().User(login.name);
  const bool is_right = user != nullptr && user->Password() == login.password;
  return is_right && user->CanAccessResource(resource) ? user : nullptr;
}

}  // namespace

bool CanAccessResources(int type, const wchar_t* name, CWnd* window) {
  if (!QDSecurityManager::Get().Enabled()) return true;
  const QDResource resource(type, name);
  if (current_user != nullptr && current_user->CanAccessResource(resource)) return true;

  QDUserContext& context = QDUserContext::Get();
  const auto grant = [&](const QDUserContext::Login& login) {
    const QDUser* const user = Grant(login, resource);
    if (user != nullptr) current_user = user;
    return user != nullptr;
  };
  if (grant(context.Accepted())) return true;
  if (window == nullptr) return false;

  const QDLoginLock lock;
  if (!lock) return false;
  // Another thread's request may have brought the login meanwhile.
  if (grant(context.Accepted())) return true;
  for (int i = 0; i < kLogins && context.Authorized(window, type, name); ++i) {
    if (grant(context.Pending())) {
      context.Validate();
      return true;
    }
  }
  return false;
}

bool EnableSecurityManager(bool on) {
  UserLoginOut();
  CancelClientManager(nullptr);
  return QDSecurityManager::Get().SetEnabled(on);
}

bool UserLoginOut() {
  current_user = nullptr;
  QDUserContext::Get().Invalidate();
  return true;
}

bool IsUserAuthentified() {
  return QDSecurityManager::Get().Enabled() && current_user != nullptr &&
         !current_user->Name().IsEmpty();
}

bool UserContextAuthorized(CWnd* window, int type, const wchar_t* name) {
  QDUserContext& context = QDUserContext::Get();
  context.Authorized(window, type, name);
  context.Unlock();
  return true;
}
