#include "driversupport/outside/merdan.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "driversupport/variable_names.h"
#include "support/driver_types.h"
#include "support/protected_password.h"
#include "tools/format.h"
#include "tools/log_file.h"
#include "tools/xml/xml_nodes.h"
#include "user/built_in_users.h"

namespace {

constexpr size_t kLongestValuesAnswer = 1 << 20;

QDString Utf8(const wchar_t* text) { return QDString(WideToUtf8(text)); }

// A password that was protected on another machine cannot be read here: it counts as none.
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

const wchar_t* QDDriverMerdan::Class() const { return driver_type::kMerdan; }

void QDDriverMerdan::LoadSetup(const XmlNode& node) {
  auto setup = std::make_unique<Setup>();
  setup->login = LoginOf(node);
  for (const XmlNode* element : ChildrenAt(&node, L"variables", L"variable")) {
    setup->variables.emplace_back(*element);
  }
  const std::vector<RemoteVariable>& all = setup->variables;
  setup->all = Choose(all, [](const RemoteVariable&) { return true; });
  setup->polled = Choose(all, [](const RemoteVariable& variable) {
    return variable.IsRead() && variable.flags & (kFlagScreen | kFlagEvent);
  });
  setup->reported =
      Choose(all, [](const RemoteVariable& variable) { return variable.flags & kFlagReport; });
  setup->windows = InRequests(setup->polled.names);
  TakeSetup(setup_, std::move(setup));
}

template <typename IsWanted>
QDDriverMerdan::Choice QDDriverMerdan::Choose(const std::vector<RemoteVariable>& variables,
                                              IsWanted is_wanted) {
  Choice choice;
  for (unsigned i = 0; i < variables.size(); ++i) {
    if (is_wanted(variables[i])) choice.indexes.push_back(i);
  }
  const auto device = [&](unsigned place) { return DeviceOfVariable(variables[place].remote_id); };
  std::ranges::stable_sort(choice.indexes, {}, device);
  for (unsigned& index : choice.indexes) {
    choice.names.push_back(variables[index].remote_id);
    index += kFirst;
  }
  return choice;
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

void QDDriverMerdan::DoWork() {
  TakeStep();
  Pause();
}

void QDDriverMerdan::TakeStep() {
  if (link_ != kReached) {
    std::string answer;
    if (!Ask("/services/system/status.xml", answer, kLongestValuesAnswer)) {
      if (peer_.Refused()) NoteRefusal({});
      return NoteLost();
    }
    // Any web server may answer there, such as a proxy before it.
    XmlDocument status;
    if (!status.Parse(answer.c_str()) || status.Root()->Tag() != L"systemStatus") {
      return NoteLost();
    }
    refused_.erase(QDWString());
    NoteReached();
  }
  if (RetryLimitReached()) return NoteLost();
  WorkForceVariables();

  const std::vector<RemoteNames>& windows = setup_->windows;
  if (setup_->variables.empty()) return;
  if (static_cast<size_t>(step_) == windows.size()) return EndCycle();
  ReadWindow(windows[step_]) ? ++step_ : ++failures_;
}

bool QDDriverMerdan::Ask(const QDString& request, std::string& answer, size_t limit) {
  if (!thread_.Stopping() && peer_.Get(setup_->login, request, answer, limit)) return true;
  if (thread_.Stopping() || !peer_.Refused()) link_ = kLost;
  return false;
}

bool QDDriverMerdan::AskFor(RemoteNames names, Request request, size_t limit, const Take& take) {
  std::string answer;
  const std::vector<RemoteNames> devices = ByDevice(names);
  if (Ask(request(names), answer, limit)) return take(names, answer);
  if (link_ != kReached) return false;
  if (devices.size() == 1) {
    NoteRefusal(DeviceOfVariable(names.front()));
    return true;
  }
  return std::ranges::all_of(
      devices, [&](RemoteNames device) { return AskFor(device, request, limit, take); });
}

void QDDriverMerdan::NoteRefusal(const QDWString& device) {
  if (!refused_.insert(device).second) return;
  const std::wstring what = device.IsEmpty() ? std::wstring(L"the login, whose user or password")
                                             : Format(L"\"%s\", whose name or rights", device);
  AnnounceInLog(
      Format(L"\"%s\": the other installation refuses %s may have changed there\n", Name(), what));
}

void QDDriverMerdan::NoteAnswer(const QDWString& device) {
  refused_.erase(device);
  is_given_ = true;
}

bool QDDriverMerdan::ReadWindow(RemoteNames window) {
  std::vector<RemoteValue> values;
  const auto read = [&](RemoteNames names, const std::string& answer) {
    RemoteDevices known;
    if (!ReadRemoteValues(answer, names, names.data() - window.data(), values, known)) return false;
    for (const RemoteNames& variables : ByDevice(names)) {
      const QDWString device = DeviceOfVariable(variables.front());
      // Without logins what it does not know is left out of the answer.
      device.IsEmpty() || known.contains(device) ? NoteAnswer(device) : NoteRefusal(device);
    }
    return true;
  };
  if (!AskFor(window, ValuesRequest, kLongestValuesAnswer, read)) return false;
  failures_ = 0;
  std::vector<double> numbers(window.size(), std::numeric_limits<double>::quiet_NaN());
  for (const RemoteValue& value : values) numbers[value.place] = value.value;
  const Choice& polled = setup_->polled;
  const size_t first = window.data() - polled.names.data();
  CSingleLock lock(&mutex_, TRUE);
  for (size_t i = 0; i < numbers.size(); ++i) TakeValue(polled.indexes[first + i], numbers[i]);
  return true;
}

void QDDriverMerdan::EndCycle() {
  DownloadWhenDue();
  step_ = 0;
  // With a wrong password it answers, and gives nothing.
  const bool is_given = std::exchange(is_given_, false);
  is_given || refused_.empty() ? NoteCycle() : void(SetStatus(kStatusNoCommunication));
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
