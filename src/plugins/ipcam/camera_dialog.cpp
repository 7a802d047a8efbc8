#include "plugins/ipcam/camera_dialog.h"

#include "deviceconfig/trial_run.h"
#include "driversupport/outside/ipcam.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/hyperlink.h"

using namespace ui;

namespace {

using Dialog = QDDlgNewModifyIPCAM;
constexpr int kRequestLabel = 5008, kRefreshUnit = 5015;

constexpr FormRow kRows[] = {
    NameField(5000, 5001),
    DescriptionField(5002, 5003),
    EditField(5004, Text(371), 5005, L"Address", 64),
    SocketField(5006, 5007),
    {{5010, kLabel, Text(544)}},
    {{Dialog::kVideo, kRadioButton, Text(34239), {.group = true}}},
    {{Dialog::kImage, kRadioButton, Text(34240)}},
    EditField(5013, Text(34241), Dialog::kRefresh, L"RefreshTime", 3).Digits().Or(L"60"),
    {{kRefreshUnit, kLabel, Text(32232)}},
    {{Dialog::kSearch, kHyperlink, Text(218), {.image = 1954}}},
    EditField(kRequestLabel, Text(34233), 5009, L"Uri", 127),
};

// To ask for the picture is what makes the driver fetch it.
constexpr TrialRun kTrial = {1000, [](QDDriver& camera) {
                               unsigned index = 0;
                               return camera.LockVariable(QDDriverIPCAM::kPicture, index) &&
                                      camera.HasValue(index);
                             }};

// Each child of the root has "uri" and "streaming".
XmlDocument KnownRequests() {
  XmlDocument requests;
  if (requests.Load(L"ipcam.xcfg") || requests.Load(L"..\\ipcam.xcfg")) return requests;
  requests.Parse(
      "<main>"
      "<request><streaming>T</streaming><uri>/cgi-bin/nph-update_4ch.cgi?CH=1</uri></request>"
      "<request><streaming>F</streaming><uri>/user/image_up.cgi?camera=1</uri></request>"
      "</main>");
  return requests;
}

// True, with the request in the camera's node, when one has given a picture.
bool SearchRequest(XmlNode& camera, QDProgress& progress) {
  const XmlDocument requests = KnownRequests();
  progress.SetRange(0, TrialRun::kRounds * requests.Root()->Size());
  int position = 1;
  for (const XmlNode* request : requests.Root()->Childs()) {
    if (progress.Cancelled()) break;
    camera.SetValue(L"Uri", request->Value(L"uri"));
    camera.SetValue(L"Streaming", request->Value(L"streaming"));
    if (kTrial.Run(camera, progress, position)) return true;
    position += TrialRun::kRounds;
  }
  return false;
}

}  // namespace

QDDlgNewModifyIPCAM::QDDlgNewModifyIPCAM(CWnd* parent, XmlNode* camera, XmlNode* root)
    : QDDeviceForm({208, kRows}, parent, camera, root->Node(L"CommSystem")) {
  OnClick(FromTo(kVideo, kImage), &Dialog::OnType);
  OnClick(kSearch, &Dialog::OnIpcamSearch);
}

bool QDDlgNewModifyIPCAM::OnInitDialog() {
  QDDeviceForm::OnInitDialog();
  SetTyped(L"Socket", Node().Value(L"Socket", L"80"));
  SetVideo(IsTrue(Node(), L"Streaming"));
  return true;
}

Cell QDDlgNewModifyIPCAM::Cells() const {
  const Column type{Put(5010), Put(kVideo),   Put(kImage),
                    Put(5013), kLabelEditGap, Row{Put(kRefresh), Put(kRefreshUnit)}};
  return Column{LabelAbove(5000, 5001),
                LabelAbove(5002, 5003),
                LabelAbove(5004, 5005),
                Row{Sized(50, LabelAbove(5006, 5007)), 50},
                Row{Sized(70, type), Sized(30, Put(kSearch))},
                LabelAbove(kRequestLabel, 5009)};
}

void QDDlgNewModifyIPCAM::SetVideo(bool video) {
  CheckRadio(kVideo, video ? 0 : 1);
  OnType();
}

void QDDlgNewModifyIPCAM::OnType() {
  EnableRow(kRefresh, !IsVideo());
  EnableRow(kRefreshUnit, !IsVideo());
  SetDlgItemText(kRequestLabel, QDLoadString(IsVideo() ? 34232_text : 34233_text));
}

bool QDDlgNewModifyIPCAM::IsValid() {
  const QDWString request = Typed(L"Uri");
  if (!request.IsEmpty() && request[0] != L'/') SetTyped(L"Uri", QDFormat(L"/%s", request.View()));
  return CheckName() && CheckAddressAndPort() &&
         Require(!request.IsEmpty(), L"Uri", IsVideo() ? 34235_text : 34236_text) &&
         Require(IsVideo() || !Typed(L"RefreshTime").IsEmpty(), L"RefreshTime", 34237_text) &&
         CheckNameIsFree() &&
         Require(std::ranges::none_of(ChildrenAt(System(), L""),
                                      std::bind_front(&Dialog::IsAnotherCamera, this)),
                 L"Address", 34238_text);
}

bool QDDlgNewModifyIPCAM::CheckAddressAndPort() {
  const int port = TypedNumber(L"Socket");
  return Require(!Typed(L"Address").IsEmpty(), L"Address", 34234_text) &&
         Require(port > 0 && port <= UINT16_MAX, L"Socket", 366_text);
}

// With the same address, port and request.
bool QDDlgNewModifyIPCAM::IsAnotherCamera(const XmlNode* other) const {
  const auto is_same = [&](const wchar_t* key) { return other->Value(key) == Typed(key); };
  return other->Value(L"Driver") == Type() && other->Value(L"Id") != Node().Value(L"Id") &&
         is_same(L"Address") && is_same(L"Socket") && is_same(L"Uri");
}

XmlDocument QDDlgNewModifyIPCAM::Trial(const wchar_t* uri, bool streaming) const {
  XmlDocument trial = TrialNode({L"Address", L"Socket"});
  XmlNode& camera = *trial.Root();
  camera.SetValue(L"Uri", uri);
  SetFlag(camera, L"Streaming", streaming);
  camera.SetValue(L"RefreshTime", 1);
  return trial;
}

bool QDDlgNewModifyIPCAM::Verify() {
  const XmlDocument camera = Trial(Typed(L"Uri"), IsVideo());
  const auto check = [&](QDProgress& progress) { return kTrial.Check(*camera.Root(), progress); };
  return RunSearch(true, check) || AskToKeep();
}

void QDDlgNewModifyIPCAM::Store() {
  QDDeviceForm::Store();
  Node().SetValue(L"Type", L"TCP");
  SetFlag(Node(), L"Streaming", IsVideo());
}

void QDDlgNewModifyIPCAM::OnIpcamSearch() {
  if (!CheckAddressAndPort()) return;
  XmlDocument camera = Trial(L"", true);
  bool was_cancelled = false;
  const bool found = RunSearch(true, [&](QDProgress& progress) {
    if (SearchRequest(*camera.Root(), progress)) return true;
    was_cancelled = progress.Cancelled();
    return false;
  });
  if (found) {
    SetTyped(L"Uri", camera.Value(L"Uri"));
    SetVideo(camera.Value(L"Streaming") == L"T");
  } else if (!was_cancelled) {
    AfxMessageBox(34242_text, MB_OK, this);
  }
}
