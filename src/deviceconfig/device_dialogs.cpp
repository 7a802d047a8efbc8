#include "deviceconfig/device_dialogs.h"

#include <algorithm>

#include "driversupport/devices/common/korvex_station.h"
#include "driversupport/devices/common/modbus_station.h"
#include "driversupport/own_line.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "tools/texts/text_id.h"

namespace {

constexpr FormRow kName = NameField(5601, 5600);
constexpr FormRow kDescription = DescriptionField(5603, 5602);
constexpr FormRow kStation = StationField(5604, 5606);
constexpr FormRow kAdvanced = AdvancedButton(5734).Beside();

constexpr FormRow kChildRows[] = {kName, kDescription, kStation};
constexpr FormRow kSerialRows[] = {kName, kDescription, kStation, SerialPortField(5729, 5730),
                                   kAdvanced};
constexpr FormRow kNetworkRows[] = {
    kName,
    kDescription,
    kStation,
    EditField(5727, ui::Text(371), 5728, L"Address", 64),
    SocketField(5729, 5730),
    SetupPortField(5731, 5732).Beside(),
    ConverterButton(5733),
    kAdvanced,
};

constexpr wchar_t kVerifySetting[] = L"verifyChildConnection";

// Writes the station number into the instrument.
bool GiveNumber(QDDriverDevice& device, QDDriverConnection& line, int station) {
  if (!device.SetupDeviceCommunications(line, station, 0)) return false;
  CounterSources::Renumber(device.Id(), station);
  return true;
}

// Whether a device like that of the node answers at this station.
bool AnswersAt(int station, QDDriverConnection& line, XmlDocument node) {
  node.Root()->SetValue(L"StNum", station);
  const TrialDriver<QDDriverDevice> device = NewTrialDevice(*node.Root());
  if (!device) return false;
  device->Start();
  line.Add(device.get());
  const bool answers = device->ReadVersion(line, false);
  line.Remove(device.get());
  return answers;
}

// Finds a device on a line of its own, and gives it that station number if it has another. Returns
// its speed, or 0.
int SearchOwnLine(QDProgress& progress, const XmlNode& probe, int station) {
  const TrialDriver<QDDriver> driver = NewTrialParent(probe);
  auto* device = dynamic_cast<QDDriverDevice*>(driver.get());
  QDDriverConnection* line = LineBelow(driver.get());
  if (!device || !line || !line->Open()) return 0;
  std::vector<int> rates;
  for (const int rate : kSearchRates) {
    if (device->CanBaudRateCommunicate(rate)) rates.push_back(rate);
  }
  const int rate =
      SearchAtRates(progress, *line, rates, [&] { return device->ReadVersion(*line, false); });
  const bool has_number =
      rate != 0 && (HasNumber(probe, L"StNum", station) || GiveNumber(*device, *line, station));
  return has_number ? rate : 0;
}

}  // namespace

bool IsTaken(QDProgress& progress, int station, QDDriverConnection& line, int rate) {
  ModbusStation modbus(line, station);
  const auto answers = [&] {
    return !progress.Cancelled() && (modbus.ReadRegisters(0, 1) || modbus.AnsweredWithError());
  };
  const bool at_any_rate = std::ranges::any_of(RatesOf(line, kSearchRates), [&](int tried) {
    line.SetOutput(tried, 8, 0, 0);
    return answers();
  });
  line.SetOutput(rate, 8, 0, 0);
  if (at_any_rate || Attempt(kSearchAttempts - 1, answers)) return true;
  if (!KorvexStation::CarriesKorvex(line)) return false;
  KorvexStation korvex(line, station);
  return Attempt(kSearchAttempts, [&] {
    return !progress.Cancelled() && (korvex.AskVersion() || korvex.AnsweredWithError());
  });
}

bool VerifiesChildDevices() { return UserSettings().ReadDword(kVerifySetting).value_or(1) != 0; }
void SetVerifiesChildDevices(bool verify) { UserSettings().WriteDword(kVerifySetting, verify); }

QDDlgChildDeviceCfg::QDDlgChildDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* parent_driver,
                                         XmlNode* root)
    : QDDlgChildDeviceCfg({208, kChildRows}, parent, device, parent_driver, root) {}

QDDlgChildDeviceCfg::QDDlgChildDeviceCfg(const Form& form, CWnd* parent, XmlNode* device,
                                         XmlNode* parent_driver, XmlNode* root)
    : QDDeviceForm(form, parent, device, root->Node(L"CommSystem")), parent_node_(parent_driver) {}

void QDDlgChildDeviceCfg::SetHexaStnum(bool hexadecimal) {
  if (hexadecimal) MakeHexadecimal(L"StNum", 2);
}

bool QDDlgChildDeviceCfg::GetModbusTCPCfg(XmlNode*) { return true; }
bool QDDlgChildDeviceCfg::AssignDeviceStnum(int, QDDriverConnection*) { return false; }

bool QDDlgChildDeviceCfg::IsStationFixed() const {
  if (Type() == driver_type::kHarrow) return false;
  return (IsModifying() && !QDDriverDevice::CanModifyStNum(Type())) ||
         QDDeviceForm::IsStationFixed();
}

bool QDDlgChildDeviceCfg::CheckStationIsFree() {
  return Require(MayShareStation(Type()) ||
                     !IsStationTaken(*parent_node_, TypedNumber(L"StNum"), Node().Value(L"Id")),
                 L"StNum", 362_text);
}

bool QDDlgChildDeviceCfg::IsValid() {
  return CheckName() && CheckStation() && CheckNameIsFree() && CheckStationIsFree();
}

bool QDDlgChildDeviceCfg::HasNewStation() const {
  return !HasNumber(Node(), L"StNum", TypedNumber(L"StNum"));
}

bool QDDlgChildDeviceCfg::HasChanged() const {
  return HasNewStation() || HasSettingsToTell() || !IsTypedAsStored(L"Name") ||
         !IsTypedAsStored(L"Description");
}

bool QDDlgChildDeviceCfg::Verify() {
  probe_ = ProbeNode();
  if (!HasNewStation()) return !HasSettingsToTell() || GetModbusTCPCfg(probe_.Root());
  is_taken_ = false;
  return InitializeSearchDevice(probe_.Root(), TypedNumber(L"StNum")) ||
         (is_taken_ ? Confirm(this, 365_text) : AskToKeep());
}

bool QDDlgChildDeviceCfg::HasSettingsToTell() const {
  if (!AsksForSettings()) return false;
  const TrialDriver<QDDriver> parent = NewTrialParent(*parent_node_);
  const QDDriverConnection* line = LineBelow(parent.get());
  return line && !KorvexStation::CarriesKorvex(*line);
}

void QDDlgChildDeviceCfg::Store() {
  if (probe_.IsOK()) Node() = *probe_.Root();
  QDDeviceForm::Store();
}

bool QDDlgChildDeviceCfg::InitializeSearchDevice(XmlNode* probe, int station) {
  const TrialDriver<QDDriver> parent = NewTrialParent(*parent_node_);
  QDDriverConnection* line = LineBelow(parent.get());
  if (!line) return false;
  if (!KorvexStation::CarriesKorvex(*line) && !GetModbusTCPCfg(probe)) return false;
  const auto search = [&](QDProgress& progress) {
    return InitializeSearchDeviceWork(progress, *line, *probe, station);
  };
  return !VerifiesChildDevices() || RunSearch(true, search) ||
         (!is_taken_ && AssignDeviceStnum(station, line));
}

bool QDDlgChildDeviceCfg::InitializeSearchDeviceWork(QDProgress& progress, QDDriverConnection& line,
                                                     const XmlNode& probe, int station) {
  if (!line.Open()) return false;
  const TrialDriver<QDDriverDevice> device = NewTrialDevice(probe);
  if (!device) return false;
  device->Start();
  line.Add(device.get());  // a car park's controller speaks only for the devices that it knows
  const bool has_old_number = !HasNumber(probe, L"StNum", station);
  // A Harrow is not told its number.
  bool has_number = !has_old_number || Type() == driver_type::kHarrow;
  // The new number first, once at each speed: what answers there is the device, or has replaced it.
  // The old one may be another's, which must keep it.
  const auto answers = [&, asked = 0]() mutable {
    if (has_old_number && asked++ % kSearchAttempts == 0 &&
        AnswersAt(station, line, XmlDocument(probe))) {
      return has_number = true;
    }
    return device->ReadVersion(line, false);
  };
  const int rate = SearchAtRates(progress, line, kSearchRates, answers);
  if (rate != 0 && !has_number) {
    is_taken_ = IsTaken(progress, station, line, rate);
    has_number = !is_taken_ && !progress.Cancelled() && GiveNumber(*device, line, station);
  }
  line.Remove(device.get());
  return rate != 0 && has_number;
}

QDDlgRSDeviceCfg::QDDlgRSDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root)
    : QDDlgRSDeviceCfg({250, kSerialRows}, parent, device, root) {}

QDDlgRSDeviceCfg::QDDlgRSDeviceCfg(const Form& form, CWnd* parent, XmlNode* device, XmlNode* root)
    : QDDeviceForm(form, parent, device, root->Node(L"CommSystem")) {}

bool QDDlgRSDeviceCfg::IsValid() {
  return CheckName() && CheckStation() && CheckOwnRows() && CheckSerialPort() &&
         CheckNameIsFree() && CheckSerialPortIsFree();
}

bool QDDlgRSDeviceCfg::Verify() {
  XmlDocument probe = ProbeNode();
  probe.Root()->SetValue(L"Port", TypedNumber(L"Port"));
  const int station = TypedNumber(L"StNum");
  const auto search = [&](QDProgress& progress) {
    found_rate_ = SearchOwnLine(progress, *probe.Root(), station);
    return found_rate_ != 0;
  };
  return RunSearch(false, search) || AskToKeep();
}

void QDDlgRSDeviceCfg::Store() {
  QDDeviceForm::Store();
  if (found_rate_ != 0) Node().SetValue(L"ComBaudRate", found_rate_);
}

QDDlgXportDeviceCfg::QDDlgXportDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root)
    : QDDlgXportDeviceCfg({280, kNetworkRows}, parent, device, root) {}

QDDlgXportDeviceCfg::QDDlgXportDeviceCfg(const Form& form, CWnd* parent, XmlNode* device,
                                         XmlNode* root)
    : QDConverterForm(form, parent, device, root->Node(L"CommSystem")) {}

bool QDDlgXportDeviceCfg::IsValid() {
  return CheckName() && CheckStation() && CheckOwnRows() && CheckAddress() && CheckNameIsFree() &&
         CheckAddressIsFree();
}

ConverterUse QDDlgXportDeviceCfg::Use() const {
  return {.mode = Node().Value(L"Type"), .reading = 33963_text, .silent = 33964_text};
}
