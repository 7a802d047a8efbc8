#include "driversupport/device.h"

#include <algorithm>
#include <string_view>

#include "driversupport/descriptions.h"
#include "driversupport/save_failures.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/log_file.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_elements.h"

namespace {

constexpr int kShortestPeriod = 30;
constexpr int kLongestPeriod = 3600;

// The extensions of the history files, by FileType.
constexpr const wchar_t* kExtensions[] = {L"std", L"evq", L"h24", L"stp", L"eve",
                                          L"zab", L"std", L"hst", L"vop", L"eva"};

const wchar_t* Extension(int type) {
  return type >= 0 && type < static_cast<int>(std::size(kExtensions)) ? kExtensions[type] : L"std";
}

}  // namespace

void QDDriverDevice::QDDeviceCfg::Create() { document_.Create(L"main"); }

QDDriverDevice::QDDriverDevice(int variable_count)
    : QDDriver(variable_count), std_path_(SharedText(QDMeridaneSetup::Get().DataPath().Text())) {}

QDDriverDevice::~QDDriverDevice() {
  for (const ForcedValue& forced : forced_values_.Missing()) {
    TellNotForced(forced, L"was left without");
  }
}

bool QDDriverDevice::LoadCfg(const XmlNode& node) {
  QDDriver::LoadCfg(node);
  const int station = ReadInt(node.Value(L"StNum"));
  if (station != st_num_) st_num_ = station;
  const int seconds = ReadInt(node.Value(L"SavePeriod", L"900"));
  const QDDateTimeSpan period(0, 0, 0, std::clamp(seconds, kShortestPeriod, kLongestPeriod), 0, 0);
  if (period != Period()) SetPeriod(period);
  const QDWString discriminator = node.Value(L"Discriminator");
  if (discriminator != discriminator_.load()) SetDefaultDiscriminator(discriminator);
  QDWString path = node.Value(L"STDPath");
  if (path.IsEmpty()) path = QDMeridaneSetup::Get().DataPath();
  if (!path.EndsWith(L"\\")) path += L"\\";
  if (path != std_path_.load()) SetSTDPath(path);
  return *Name() != 0;
}

bool QDDriverDevice::SaveCfg(XmlNode& node) {
  const auto set_or_erase = [&node](const wchar_t* key, const wchar_t* value, bool keep) {
    keep ? node.SetValue(key, value) : void(node.Erase(key));
  };
  QDDriver::SaveCfg(node);
  node.SetValue(L"StNum", st_num_);
  node.SetValue(L"SavePeriod", period_.load());
  set_or_erase(L"Discriminator", discriminator_, *discriminator_ != 0);
  set_or_erase(L"STDPath", std_path_, QDMeridaneSetup::Get().DataPath() != std_path_.load());
  return true;
}

void QDDriverDevice::SetSTDPath(const wchar_t* path) { std_path_ = SharedText(path); }
void QDDriverDevice::SetDefaultDiscriminator(const wchar_t* name) {
  discriminator_ = SharedText(name);
}

void QDDriverDevice::SetPeriod(const QDDateTimeSpan& period) { period_ = period.TotalSeconds(); }

void QDDriverDevice::FileName(QDWString& out, const QDDateTime& date, int type) const {
  out = QDFormat(L"%s%04d\\%02d\\%s %02d-%04d.%s", std_path_.load(), date.Year(), date.Month(),
                 Name(), date.Month(), date.Year(), Extension(type));
}

bool QDDriverDevice::VariableInfo(unsigned index, tagSVariableInfo& info) {
  if (!QDDriver::VariableInfo(index, info)) return false;
  info.period = Period().TotalSeconds();
  return true;
}

void QDDriverDevice::DeviceInfoXml(QDString& out) {
  QDDriver::DeviceInfoXml(out);
  std::string xml;
  AppendElement(xml, "defaultDiscriminator", discriminator_.load());
  out.Append(xml);
}

bool QDDriverDevice::Start() {
  silence_.NoteValues();
  ResetVariablesValue();
  step_ = 0;
  version_pending_ = true;
  is_checked_ = false;
  fresh_values_ = false;
  save_clock_.Start(QDDateTime::UTC(), Period());
  save_clock_.Load(Id());
  counter_sources_.Load(Id(), Name());
  SetStatus(kStatusStarting);
  request_.Open();
  return true;
}

void QDDriverDevice::Stop() { request_.Refuse(); }
void QDDriverDevice::StopWork() { request_.Refuse(); }

bool QDDriverDevice::SaveDone(bool stored) {
  if (stored) {
    fresh_values_ = false;
    save_clock_.NoteStored();
  }
  return TellSave(*this, stored);
}

void QDDriverDevice::NotForced(const ForcedValue& forced, bool refused) {
  const ForcedValues::Failure failure = refused                      ? ForcedValues::kRefused
                                        : Answers() && HasReadings() ? ForcedValues::kUnconfirmed
                                                                     : ForcedValues::kSilent;
  if (const wchar_t* how = forced_values_.Fail(forced, failure)) TellNotForced(forced, how);
}

bool QDDriverDevice::HasReadings() {
  const CVariable* const own[] = {Variable(L"STATUS"), Variable(L"VDTTM")};
  CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < NVars(); ++i) {
    CVariable* const variable = Variable(i);
    if (variable && std::ranges::find(own, variable) == std::end(own) && variable->HasValue()) {
      return true;
    }
  }
  return false;
}

void QDDriverDevice::TellNotForced(const ForcedValue& forced, const wchar_t* how) const {
  AnnounceInLog(Format(L"\"%s\" %s the value forced on %s\n", Name(), how,
                       Variable(static_cast<int>(forced.index))->Name()));
}

bool QDDriverDevice::SetupDeviceCommunications(QDDriverConnection&, int, int) { return false; }
bool QDDriverDevice::CanBaudRateCommunicate(int) { return false; }

bool QDDriverDevice::Request(QDDeviceRequest::Job job) {
  QDSilentProgress progress;
  return CanRequest() && request_.Run(std::move(job), progress);
}

bool QDDriverDevice::RequestWithProgress(int caption, bool can_cancel, QDDeviceRequest::Job job) {
  if (!CanRequest()) return false;
  const QDWString caption_text = QDLoadString(caption);
  const QDWString text = QDLoadString(601);
  const QDWString cancelling = QDLoadString(32037);
  const QDWString cancel = QDLoadString(312);
  return QDRunJob({.caption = caption_text,
                   .text = text,
                   .cancel_text = cancelling,
                   .button = cancel,
                   .can_cancel = can_cancel},
                  [&](QDProgress& progress) {
                    const bool done = request_.Run(std::move(job), progress);
                    if (progress.Cancelled()) ++cancelled_requests_;
                    return done;
                  });
}

bool QDDriverDevice::RestartValues() {
  constexpr int kWriting = 606;
  return RequestWithProgress(kWriting, false, [this](QDDriverConnection&, QDProgress&) {
    CSingleLock lock(&mutex_, TRUE);
    ResetVariablesValue();
    step_ = 0;
    fresh_values_ = false;
    RecordStored();  // forgets the extremes that were read from the instrument, too
    return true;
  });
}

bool QDDriverDevice::CanRequest() {
  const int status = Status();
  return status != kStatusNotOpen && status != kStatusStarting && status != kStatusWrongModel;
}
