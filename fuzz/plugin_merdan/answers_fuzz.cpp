#include <set>

#include "fuzz/fuzz.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/steps.h"
#include "plugins/merdan/selection_screen.h"
#include "plugins/merdan/variable_browser.h"
#include "plugins/testing/dialogs.h"
#include "testing/scripted_host.h"
#include "tools/xml/xml_nodes.h"

// Whatever another installation says of its devices, of the choice of variables of one, or of
// these: the user can look through it, and what he adds has ids of its own. The first byte tells
// which of the three answers it is.
TEST(Fuzz, RemoteVariables) {
  using Browser = CDlgAddVarMerdan;
  const std::vector<std::string> samples = {
      "0<a><image><imageId>i</imageId><image64>Qk0=</image64></image><devices><device><id>M</id>"
      "<enabled>T</enabled><image><imageId>i</imageId></image></device></devices><root><device>M"
      "</device><group><name>G</name><device>M</device></group></root></a>",
      "1<a><vertical><check><id>M.V</id><state>CHECKED</state></check><check><id>M.W</id><state>"
      "CHECKED</state></check></vertical></a>",
      "2<a><var><id>M.V</id><title><text><textStr>V</textStr></text></title><decimals>2</decimals>"
      "</var><var><id>M.W</id><hasForced>T</hasForced><unitsFactor>3</unitsFactor></var></a>"};
  std::mutex mutex;
  std::string answers[3];
  const ScriptedHost host([&](const ScriptedHost::Request& request) {
    const std::string& target = request.target;
    const int which = target.find("/user/") != target.npos          ? 2
                      : target.find("varsSelection") != target.npos ? 1
                                                                    : 0;
    const std::lock_guard lock(mutex);
    request.Reply(200, answers[which]);
    return false;
  });
  const PluginPlant plant(L"Merdan");          // gives the dialogs their texts
  const auto pick_last = [](ui::User& user) {  // groups come first
    const auto& tree = user.Window().Item<CTreeCtrl>(Browser::kTree);
    HTREEITEM item = tree.GetChildItem(tree.GetRootItem());
    while (item && tree.GetNextSiblingItem(item)) item = tree.GetNextSiblingItem(item);
    if (item) user.PickNode(Browser::kTree, item);
  };
  const auto close = [](ui::User& user) { user.Close(); };
  ThrowAt(
      [&](std::string_view bytes) {
        if (bytes.empty()) return;
        const int damaged = static_cast<uint8_t>(bytes[0]) % 3;
        {
          const std::lock_guard lock(mutex);
          for (int i = 0; i < 3; ++i) {
            answers[i] = i == damaged ? bytes.substr(1) : std::string_view(samples[i]).substr(1);
          }
        }
        const bool is_sound = XmlDocument().Parse(answers[damaged].c_str());
        ui::Script script;
        if (damaged > 0) {
          script.On<Browser>([&](ui::User& user) { pick_last(user), user.Click(IDOK); });
        }
        if (damaged == 2) script.On<CDlgVarSelection>(Clicks(IDOK));
        if (!is_sound) script.OnMessage(34774);
        if (is_sound && damaged == 1) script.On<CDlgVarSelection>(close);
        if (damaged == 1 || (damaged == 0) == is_sound) {
          script.On<Browser>([&](ui::User& user) { pick_last(user), user.Close(); });
        }
        XmlDocument variables;
        variables.Create(L"variables");
        int code = 0;
        Browser(nullptr, *variables.Root(), {"127.0.0.1", host.Port(), "", ""}, [&] {
          return ++code;
        }).DoModal();
        std::set<QDWString> ids;
        for (const XmlNode* variable : variables.Root()->Childs()) {
          EXPECT_TRUE(ids.insert(variable->Value(L"id")).second);
        }
      },
      samples);
}
