#include "driversupport/outside/merdan.h"

#include "driversupport/variable_names.h"
#include "support/driver_types.h"
#include "support/protected_password.h"
#include "tools/format.h"
#include "tools/xml/xml_nodes.h"
#include "user/built_in_users.h"

namespace {

constexpr size_t kLongestValuesAnswer = 1 << 20;

QDString Utf8(const wchar_t* text) { return QDString(WideToUtf8(text)); }

// A password that was protected on another machine is none here.
HttpLogin LoginOf(const XmlNode& node) {
  HttpLogin login = {Utf8(node.Value(L"Address")), ReadInt(node.Value(L"Socket")),
                     Utf8(UnauthenticatedUserName), Utf8(UnauthenticatedUserPassword)};
  if (IsTrue(node, L"Anonymous")) return login;
  login.user = Utf8(node.Value(L"User"));
  if (!UnprotectPassword(node.Value(L"Password"), login.password)) login.password.Empty();
  return login;
}

}  // namespace

RemoteVariable::RemoteVariable(const XmlNode& node)
    : UserVariable(node), remote_id(node.Value(L"idMerdan")) {
  units_factor = ReadInt(node.Value(L"unitsFactor"));
  incremental = false;
  flags = 0;
  for (const RemoteFlag& row : kRemoteFlags) {
    if (IsTrue(node, row.element)) flags |= row.flag;
  }
}

// --- Configuration ----------------------------------------------------------------------------

const wchar_t* QDDriverMerdan::Class() const { return driver_type::kMerdan; }

void QDDriverMerdan::LoadSetup(const XmlNode& node) {
  auto setup = std::make_unique<Setup>();
  setup->login = LoginOf(node);
  for (const XmlNode* element : ChildrenAt(&node, L"variables", L"variable")) {
    const unsigned place = static_cast<unsigned>(setup->variables.size());
    const RemoteVariable& variable = setup->variables.emplace_back(*element);
    const auto add_to = [&](Choice& choice) {
      choice.indexes.push_back(kFirst + place);
      choice.names.push_back(variable.remote_id);
    };
    if (place % kNamesPerRequest == 0) setup->windows.emplace_back();
    if (variable.IsRead() && variable.flags & (kFlagScreen | kFlagEvent)) {
      add_to(setup->windows.back());
    }
    if (variable.flags & kFlagReport) add_to(setup->reported);
  }
  TakeSetup(setup_, std::move(setup));
}

const RemoteVariable* QDDriverMerdan::Definition(unsigned index) const {
  return setup_.Definition(index);
}

bool QDDriverMerdan::HasFlag(unsigned index, uint32_t flag) const {
  const RemoteVariable* variable = Definition(index);
  return variable && variable->flags & flag;
}

bool QDDriverMerdan::GetDeviceCfg(CDeviceCfg& cfg, bool) {
  if (link_ != kReached) return false;
  CSingleLock lock(&mutex_, TRUE);
  cfg.Fill(Name(), setup_->variables);
  cfg.login_ = setup_->login;
  return true;
}

// --- Polling ----------------------------------------------------------------------------------

void QDDriverMerdan::DoWork() {
  TakeStep();
  Pause();
}

void QDDriverMerdan::TakeStep() {
  if (link_ != kReached) {
    std::string answer;
    if (!Ask("/services/system/status.xml", answer, kLongestValuesAnswer)) return NoteLost();
    NoteReached();
  }
  if (RetryLimitReached()) return NoteLost();
  WorkForceVariables();

  const std::vector<Choice>& windows = setup_->windows;
  if (windows.empty()) return;
  if (static_cast<size_t>(step_) == windows.size()) return EndCycle();
  ReadWindow(windows[step_]) ? ++step_ : ++failures_;
}

bool QDDriverMerdan::Ask(const QDString& request, std::string& answer, size_t limit) {
  if (thread_.Stopping() || !peer_.Get(setup_->login, request, answer, limit)) {
    link_ = kLost;
    return false;
  }
  return true;
}

bool QDDriverMerdan::ReadWindow(const Choice& window) {
  if (window.names.empty()) return true;
  std::string answer;
  std::vector<RemoteValue> values;
  if (!Ask(VariablesRequest("/services/user/values.xml", window.names), answer,
           kLongestValuesAnswer) ||
      !ReadRemoteValues(answer, window.names, values)) {
    return false;
  }
  failures_ = 0;
  CSingleLock lock(&mutex_, TRUE);
  for (const RemoteValue& value : values) TakeValue(window.indexes[value.place], value.value);
  return true;
}

void QDDriverMerdan::EndCycle() {
  DownloadWhenDue();
  step_ = 0;
  NoteCycle();
}

bool QDDriverMerdan::Write(unsigned index, double value) {
  const QDWString& name = Definition(index)->remote_id;
  XmlDocument document;
  document.Create(L"forceVariables");
  document.Root()->SetValue(L"forceVar/forceName", name.Text());
  document.Root()->SetValue(L"forceVar/forceValue", value);
  QDString body;
  document.CreateXmlCode(body, true);

  QDWString device, code;
  SplitDriverVariable(name, device, code);
  const QDString request =
      QDFormat("/services/devices/forceVariables.xml?id=%s", WideToUtf8(device.View()));
  if (!peer_.Put(setup_->login, request, body.View())) return false;
  Pause();  // so that the next reading finds it done
  return true;
}
