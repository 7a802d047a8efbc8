#include "driversupport/devices/morvath/morvath_conversion.h"

#include "driversupport/devices/morvath/morvath_files.h"
#include "driversupport/devices/morvath/morvath_tables.h"
#include "driversupport/history/std_file.h"
#include "platform/system/storage/files.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/log_file.h"
#include "tools/xml/xml_nodes.h"

using namespace morvath;

namespace {

constexpr double kWattHour = 0.001;  // the unit of a column of whole numbers

// "<id> 03-2009.std"
bool IsFileOf(const std::wstring& name, const wchar_t* id) {
  constexpr std::wstring_view kEnding = L" 00-0000.std";
  if (name.size() <= kEnding.size()) return false;
  const size_t at = name.size() - kEnding.size();
  const auto fits = [](wchar_t unit, wchar_t form) {
    return form == L'0' ? IsDigitUnit(unit) : unit == form;
  };
  return std::ranges::equal(name.substr(at), kEnding, fits) &&
         CompareNoCase(name.substr(0, at).c_str(), id) == 0;
}

struct Reading {
  double date;
  std::array<double, kEnergyQuantities> totals;
};

// False when a record could not be read.
bool ReadTotals(QDStdFile& file, std::vector<Reading>& readings) {
  const int date = file.StdCode2VarIndex(kStdDate), records = file.NRecords();
  for (int record = 0; date >= 0 && record < file.NRecords(); ++record) {
    if (!file.GoRecord(record)) continue;
    Reading& reading = readings.emplace_back(Reading{file.VarValue(date), {}});
    for (uint16_t i = 0; i < kEnergyQuantities; ++i) {
      reading.totals[i] = file.VarValue(file.StdCode2VarIndex(kCodeEnergies + i));
    }
  }
  return std::ssize(readings) == records;
}

bool FitsWholeNumbers(const Reading& reading) {
  return std::ranges::max(reading.totals) < UINT32_MAX * kWattHour;
}

enum class Outcome { kWhole, kNotAllRead, kNotWritten };

Outcome Convert(const std::wstring& source_path, const std::wstring& target_path,
                const QDTransformStdToZabFiles::Notice& before_writing) {
  QDStdFile source, target;
  if (!source.Open(source_path.c_str(), true) || source.Period().TotalSeconds() <= 0) {
    return Outcome::kNotAllRead;
  }
  std::vector<Reading> readings;
  bool complete = ReadTotals(source, readings);
  const bool whole = std::ranges::all_of(readings, FitsWholeNumbers);
  QDValue period;
  period.SetNumeric(source.Period().TotalSeconds());
  if (before_writing) before_writing(target_path.c_str());
  if (!QDTransformStdToZabFiles::CreateZab(target_path.c_str(), period,
                                           whole ? kStdUnsigned32 : kStdDouble) ||
      !target.Open(target_path.c_str(), false)) {
    return Outcome::kNotWritten;
  }
  // Whole numbers are cut, not rounded, when they are stored.
  const double rounding = whole ? kWattHour / 2 : 0;
  for (const Reading& reading : readings) {
    if (!target.NewRecord()) return Outcome::kNotWritten;
    target.SetValue(target.StdCode2VarIndex(kStdDate), reading.date);
    for (uint16_t i = 0; i < kEnergyQuantities; ++i) {
      target.SetValue(target.StdCode2VarIndex(kCodeEnergies + i), reading.totals[i] + rounding);
    }
    errno = 0;  // a record that is refused for its date leaves it so
    if (target.UpdateUncommitted()) continue;
    if (errno != 0) return Outcome::kNotWritten;
    complete = false;
  }
  if (!target.Commit()) return Outcome::kNotWritten;
  return complete ? Outcome::kWhole : Outcome::kNotAllRead;
}

bool ConvertFolder(const std::wstring& folder, const wchar_t* id,
                   const QDTransformStdToZabFiles::Notice& before_writing) {
  for (const FoundFile& file : FindFiles((folder + L"*.std").c_str())) {
    if (!IsFileOf(file.name, id)) continue;
    const std::wstring path = folder + file.name;
    const Outcome outcome =
        Convert(path, path.substr(0, path.rfind(L'.')) + L".zab", before_writing);
    if (outcome == Outcome::kNotWritten) return false;
    if (outcome == Outcome::kNotAllRead) {
      LogLine(L"The energies of \"%s\" could not all be converted\n", path.c_str());
    }
  }
  return true;
}

}  // namespace

bool QDTransformStdToZabFiles::TransformFiles(const XmlDocument& configuration) const {
  for (const XmlNode* device : ChildrenAt(configuration.Root(), L"CommSystem/Devices")) {
    const QDWString type = device->Value(L"Driver");
    if (type != driver_type::kMorvath && type != driver_type::kMorvathTCP) continue;
    if (!TransformStdFile(device->Value(L"Id"), device->Value(L"STDPath"))) return false;
  }
  return true;
}

bool QDTransformStdToZabFiles::TransformStdFile(const wchar_t* id,
                                                const wchar_t* own_folder) const {
  const std::wstring usual = QDMeridaneSetup::Get().DataPath().Text();
  if (!ConvertFolder(usual, id, before_writing_)) return false;
  std::wstring own = own_folder;
  if (own.empty()) return true;
  if (!own.ends_with(L'\\')) own += L'\\';
  return NativePath(own.c_str()) == NativePath(usual.c_str()) ||
         ConvertFolder(own, id, before_writing_);
}

bool QDTransformStdToZabFiles::CreateZab(const wchar_t* path, const QDValue& period,
                                         StdType energies) {
  constexpr int kReserves = 2, kQualities = 8;
  StdFileTemplate header(kFileTag, "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, period.Numeric());
  header.AddHeaderVariable(kStdSigned8, kCodeFormat, 1);
  const auto add = [&](StdType type, uint16_t first, int count) {
    for (int i = 0; i < count; ++i) header.AddRecordVariable(type, first + i);
  };
  add(energies, kCodeEnergies, kEnergyQuantities);
  add(kStdUnsigned32, kCodeCurveReserves, kReserves);
  add(kStdUnsigned8, kCodeCurveQualities, kQualities);
  return QDStdFile::Create(path, header);
}
