#include "driversupport/devices/analysers/corrin.h"

#include "driversupport/devices/analysers/corrin_tables.h"
#include "driversupport/history/std_file.h"

namespace {

using Cfg = QDDriverDeviceCorrin::CDeviceCfg;

bool ReadDeviceCfg(KorvexStation& korvex, QDProgress& progress, Cfg& cfg) {
  if (!korvex.AskVersion()) return false;
  cfg.SetVersion(Utf8ToWide(korvex.Text(0, 4)).c_str());
  if (!Reach(progress, 1) || !korvex.AskToWriteBack("TAR", 5)) return false;
  cfg.SetCard(korvex.Number(0, 4));
  const bool alarms = cfg.Card() == QDDriverDeviceCorrin::kAlarmCard;
  for (int alarm : {0, 1}) cfg.SetAlarm(alarm, alarms);
  if (!Reach(progress, 2) || !korvex.ReadTransformers(cfg)) return false;
  if (!Reach(progress, 3) || !korvex.AskToWriteBack("RMA", 1)) return false;
  cfg.SetDistortion(korvex.Text(0, 1) == "1");
  if (!alarms) return true;
  if (!Reach(progress, 4) || !korvex.AskToWriteBack("RCO", 14)) return false;
  for (int alarm : {0, 1}) {
    cfg.SetAlarmMax(alarm, korvex.Number(7 * alarm, 4));
    cfg.SetAlarmDelay(alarm, korvex.Number(7 * alarm + 4, 3));
  }
  return true;
}

bool WriteDeviceCfg(KorvexStation& korvex, QDProgress& progress, const Cfg& cfg) {
  if (!korvex.WriteTransformers(cfg) || !Reach(progress, 1)) return false;
  if (!korvex.Order(cfg.DistortionAsTHD() ? "WMA1" : "WMA0") || !Reach(progress, 2)) return false;
  if (!cfg.IsAlarm(0) && !cfg.IsAlarm(1)) return true;
  return korvex.Order(Format("WCO%04d%03d%04d%03d", cfg.AlarmMax(0), cfg.AlarmDelay(0),
                             cfg.AlarmMax(1), cfg.AlarmDelay(1)));
}

}  // namespace

QDDriverDeviceCorrin::QDDriverDeviceCorrin() : QDTwoProtocols(CorrinTables()) {
  Variable(L"VDTTM")->SetValue(0);
}

bool QDDriverDeviceCorrin::LoadCfg(const XmlNode& node) {
  if (!QDModelDevice::LoadCfg(node)) return false;
  distortion_is_thd_ = node.Value(L"Distortion", L"THD") == L"THD";
  return true;
}

bool QDDriverDeviceCorrin::SaveCfg(XmlNode& node) {
  if (!QDModelDevice::SaveCfg(node)) return false;
  node.SetValue(L"Distortion", distortion_is_thd_ ? L"THD" : L"D");
  return true;
}

bool QDDriverDeviceCorrin::ReadVersion(QDDriverConnection& connection, bool probe) {
  constexpr int kOldestVersion = 5;
  // While it is polled, it stays in Modbus.
  if (!KorvexStation::CarriesKorvex(connection) || (probe && !version_pending_)) {
    return Station(connection).ReadIdentity(0, 32);
  }
  KorvexStation korvex = Korvex(connection);
  if (!EnterAndAskVersion(connection, korvex)) return false;
  if (probe) return true;
  if (korvex.Text(0, 2) != "r2" && korvex.Text(0, 2) != "r4") return RefuseModel();
  const std::string_view digits = korvex.Text(2, 2);
  if (10 * (digits[0] - '0') + digits[1] - '0' < kOldestVersion) RefuseModel(kStatusBadVersion);
  return korvex.SelectModbus();
}

bool QDDriverDeviceCorrin::UpdateArmonic(QDDriverConnection& connection) {
  return Attempt(3, [&] { return Station(connection).WriteRegister(0, 1); });
}

int QDDriverDeviceCorrin::ReadBlock(QDDriverConnection& connection) {
  constexpr int kFirstHarmonics = 1;
  if (step_ == kFirstHarmonics && !UpdateArmonic(connection)) return CountFailure();
  return QDModelDevice::ReadBlock(connection);
}

// "ARM1V2" is in thousandths of "VI2".
double QDDriverDeviceCorrin::FieldScale(int variable) const {
  const wchar_t* name = Variable(variable)->Name();
  const wchar_t whole[] = {name[4], L'I', name[5], 0};
  return Variable(whole)->Value() * 0.001;
}

bool QDDriverDeviceCorrin::GetDeviceCfg(CDeviceCfg& cfg) {
  return ReadInKorvex(
      cfg, 4, [&](auto& korvex, auto& progress) { return ReadDeviceCfg(korvex, progress, cfg); });
}

bool QDDriverDeviceCorrin::SetDeviceCfg(CDeviceCfg& cfg) {
  const bool written = WriteInKorvex(
      3, [&](auto& korvex, auto& progress) { return WriteDeviceCfg(korvex, progress, cfg); });
  if (written) distortion_is_thd_ = cfg.DistortionAsTHD();
  return written;
}

void QDDriverDeviceCorrin::AddHeader(StdFileTemplate& header) const {
  header.AddHeaderVariable(kStdSigned8, 307, distortion_is_thd_ ? 0.0 : 1.0);
  header.AddHeaderVariable(kStdSigned8, 392, 1.0);
  header.AddHeaderVariable(kStdSigned8, 393, -3.0);
}
