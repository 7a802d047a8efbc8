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

// By FileType.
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
  for (const ForcedValue& forced : TakeForcedValues()) TellNotForced(forced, L"was left without");
}

// --- Configuration ----------------------------------------------------------------------------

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

// --- Description ------------------------------------------------------------------------------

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

// --- Life cycle -------------------------------------------------------------------------------

bool QDDriverDevice::Start() {
  storing_ = period_.load() > 0;
  failures_ = 0;
  ResetVariablesValue();
  step_ = 0;
  version_pending_ = true;
  fresh_values_ = false;
  next_save_ = PeriodStart(QDDateTime::UTC()) + Period();
  counter_sources_.Load(Id());
  SetStatus(kStatusStarting);
  request_.Open();
  return true;
}

void QDDriverDevice::Stop() { request_.Refuse(); }
void QDDriverDevice::StopWork() { request_.Refuse(); }

QDDateTime QDDriverDevice::PeriodStart(QDDateTime time) const {
  time.AdjustToPeriod(Period());
  return time;
}

bool QDDriverDevice::SaveDue(const QDDateTime& now) {
  if (!storing_) return false;
  const QDDateTime start = PeriodStart(now), next = start + Period();
  const bool due = now >= next_save_;
  // Further ahead than the next boundary: the clock was set back.
  if (due || next_save_ > next) next_save_ = next;
  if (due) NoteDue(start);
  return due;
}

void QDDriverDevice::NoteDue(const QDDateTime& time) {
  if (due_ && time < due_->first) {
    ahead_ = {due_->first, ahead_ ? std::max(ahead_->last, due_->last) : due_->last};
    due_.reset();
  }
  // Whether a leap ahead was right is known only when the clock is set back, or isn't.
  if (!due_ || time > due_->last + Period()) due_ = {time, time};
  due_->last = std::max(due_->last, time);
  // Behind them, or a clock that was set back by mistake is right again.
  if (ahead_ && time > ahead_->last) ahead_.reset();
}

std::optional<QDDriverDevice::Times> QDDriverDevice::TakeStoredAhead(const QDDateTime& due) {
  // At the first save after a leap it is not known yet whether the clock stays there.
  if (!ahead_ || due_->first == due_->last) return {};
  // Otherwise they stay until their time comes again: the clock may be set back by mistake.
  constexpr QDDateTimeSpan kShort(0, 1, 0, 0, 0, 0);
  if (ahead_->last - ahead_->first <= kShort && ClockIsRight()) {
    return std::exchange(ahead_, std::nullopt);
  }
  return due < ahead_->first ? std::nullopt : std::optional(Times{due, due});
}

bool QDDriverDevice::SaveDone(bool stored) {
  if (stored) fresh_values_ = false;
  if (!NoteSave(Id(), stored)) return stored;
  AnnounceInLog(Format(
      L"the history of \"%s\" %s\n", Name(),
      stored ? L"is stored again"
             : L"cannot be stored: its file cannot be written, or has a record of that time"));
  return stored;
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

// --- What the model may allow -----------------------------------------------------------------

bool QDDriverDevice::SetupDeviceCommunications(QDDriverConnection&, int, int) { return false; }
bool QDDriverDevice::CanBaudRateCommunicate(int) { return false; }

// --- Requests of users ------------------------------------------------------------------------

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
                  [&](QDProgress& progress) { return request_.Run(std::move(job), progress); });
}

bool QDDriverDevice::RestartValues() {
  return Request([this](QDDriverConnection&, QDProgress&) {
    CSingleLock lock(&mutex_, TRUE);
    const int status = Status();
    ResetVariablesValue();
    SetStatus(status);
    step_ = 0;
    fresh_values_ = false;
    return true;
  });
}

bool QDDriverDevice::CanRequest() {
  const int status = Status();
  return status != kStatusNotOpen && status != kStatusStarting;
}
