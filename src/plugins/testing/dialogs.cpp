#include "plugins/testing/dialogs.h"

namespace {

// Before the first test, and after the constants of all plug-ins.
struct Registration : testing::Environment {
  void SetUp() override { PluginEntry::RegisterAll(); }
};

const bool kRegistered = testing::AddGlobalTestEnvironment(new Registration) != nullptr;

}  // namespace

void ShowOptions(QDDriver& driver) { QDDriverServices::ShowOptionsDlg(nullptr, &driver); }

void PressOption(QDDriver& driver, int button, const std::function<void(ui::Script&)>& steps) {
  ui::Script script;
  script.On<QDDlgOptions>([button](ui::User& user) { user.Click(button); });
  steps(script);
  script.On<QDDlgOptions>([](ui::User& user) { user.Close(); });
  ShowOptions(driver);
}

std::string SelectVariables(QDDriver& driver, uint32_t mask, int maximum,
                            QDDriverServices::Selection before) {
  const auto select = mask & kFlagForcible ? &QDDriverServices::SelectOutputVarDlg
                                           : &QDDriverServices::SelectVarDlg;
  if (!select(nullptr, &driver, before, static_cast<int>(mask), maximum)) return "cancelled";
  std::string names;
  for (const QDWString& name : before) names += WideToUtf8(name.View()) + " ";
  return names;
}

QDWString Message(std::initializer_list<QDWString> parts) {
  QDWString message;
  for (const QDWString& part : parts) message += part;
  return message;
}
