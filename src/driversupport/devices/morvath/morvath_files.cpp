#include "driversupport/devices/morvath/morvath_files.h"

#include "driversupport/devices/morvath/morvath_tables.h"
#include "driversupport/history/kvt_file.h"
#include "driversupport/history/monthly_files.h"
#include "driversupport/logged/month_files.h"

namespace morvath {
namespace {

void Put(StdRecord& file, int code, double value) {
  file.SetValue(file.StdCode2VarIndex(static_cast<uint16_t>(code)), value);
}

// Readers take the file's period off the date to get the interval's begin. So much later lies the
// date of an interval in a file that began with a longer period. Of a shorter one it stays: the
// demand is worked out over the time between two records, and would leap where they meet.
QDDateTimeSpan Later(const QDStdFile& file, const QDDateTimeSpan& interval) {
  return {0, 0, 0, std::max(file.Period().TotalSeconds() - interval.TotalSeconds(), 0), 0, 0};
}

bool Store(QDStdFile& file, const MorvathCurveRecord& interval, const QDDateTimeSpan& period,
           KeptRecordMarks& marks) {
  const QDDateTime date = interval.time + Later(file, period);
  if (file.SearchByTime(date, kSearchExact) >= 0) return true;
  marks.Look(file, date);
  if (!file.NewRecord()) return false;
  Put(file, kStdDate, date.OleDateTime());
  for (int i = 0; i < std::ssize(interval.totals); ++i) {
    const int reserve = i - kEnergyQuantities;
    Put(file, reserve < 0 ? kCodeEnergies + i : kCodeCurveReserves + reserve, interval.totals[i]);
    Put(file, kCodeCurveQualities + i, interval.qualities[i]);
  }
  return marks.Store(file);
}

bool Store(QDKvtFile& file, const MorvathBillRecord& bill) {
  if (file.SearchByTimeContractTariff(bill.begin, bill.contract, bill.period, kSearchExact) >= 0) {
    return true;
  }
  if (!file.NewRecord()) return false;
  Put(file, kStdDate, bill.begin.OleDateTime());
  Put(file, kCodeClosureEnd, bill.end.OleDateTime());
  Put(file, kCodeContract, bill.contract);
  Put(file, kCodePeriod, bill.period);
  for (int i = 0; i < std::ssize(bill.energies); ++i) {
    Put(file, kCodeClosureEnergies + 2 * i, bill.energies[i].absolute);
    Put(file, kCodeClosureEnergies + 2 * i + 1, bill.energies[i].increase);
    Put(file, kCodeEnergyQualities + i, bill.energies[i].quality);
  }
  for (int i = 0; i < std::ssize(bill.reserves); ++i) {
    Put(file, kCodeClosureReserves + i, bill.reserves[i].value);
    Put(file, kCodeReserveQualities + i, bill.reserves[i].quality);
  }
  Put(file, kCodeDemand, bill.demand.value);
  Put(file, kCodeDemandQuality, bill.demand.quality);
  if (bill.demand_time.Valid()) Put(file, kCodeDemandTime, bill.demand_time.OleDateTime());
  Put(file, kCodeExcess, bill.excess.value);
  Put(file, kCodeExcessQuality, bill.excess.quality);
  return file.UpdateUncommitted();
}

// With one wait for the disk a month.
template <typename File, typename Record, typename Open, typename Add>
size_t StoreByMonth(File& file, const MonthPath& path_of, std::span<const Record> records,
                    QDDateTime Record::*date, Open open, Add add) {
  MonthlyFiles months(file, path_of, open);
  size_t stored = 0;
  while (stored < records.size() &&
         months.Store(records[stored].*date, [&] { return add(records[stored]); })) {
    ++stored;
  }
  return months.Close() ? stored : 0;
}

}  // namespace

bool CreateZab(const wchar_t* path, const QDDateTimeSpan& period) {
  StdFileTemplate header(kFileTag, "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, period.TotalSeconds());
  header.AddHeaderVariable(kStdSigned8, kCodeFormat, 1);
  for (int i = At().energies; i < At().closure_families; ++i) {
    if (!IsEnergyTotal(i) && i < At().curve_details) continue;
    const auto variable = Tables().MakeVariable(i);
    if (variable->Stored()) header.AddRecordVariable(variable->StdType(), variable->StdCode());
  }
  return QDStdFile::Create(path, header);
}

bool CreateVop(const wchar_t* path) {
  StdFileTemplate header(kFileTag, "Alpha", 1);
  header.AddHeaderVariable(kStdSigned8, kCodeFormat, 1);
  for (uint16_t code = kCodeContract; code <= kCodeClosureEnd; ++code) {
    const bool byte =
        code <= kCodePeriod || (code >= kCodeEnergyQualities && code <= kCodeExcessQuality);
    header.AddRecordVariable(byte ? kStdUnsigned8 : kStdUnsigned32, code);
  }
  return QDKvtFile::Create(path, header);
}

size_t StoreCurve(QDModelDevice& device, std::span<const MorvathCurveRecord> curve,
                  const QDDateTimeSpan& period) {
  QDStdFile file;
  std::optional<KeptRecordMarks> marks;
  const auto open = [&](const wchar_t* path, const QDDateTime& first) {
    if (!OpenToAdd(file, path, [&] { return CreateZab(path, period); })) return false;
    if (!marks) marks = device.MarksOfKept(file.Layout());
    return marks->MakeRoom(file, path, first);
  };
  return StoreByMonth(
      file, MonthPathOf(device, QDDriverDevice::kFileZab), curve, &MorvathCurveRecord::time, open,
      [&](const MorvathCurveRecord& interval) { return Store(file, interval, period, *marks); });
}

size_t StoreBills(const QDDriverDevice& device, std::span<const MorvathBillRecord> bills) {
  QDKvtFile file;
  const auto open = [&](const wchar_t* path, const QDDateTime&) {
    return OpenToAdd(file, path, [&] { return CreateVop(path); });
  };
  return StoreByMonth(file, MonthPathOf(device, QDDriverDevice::kFileVop), bills,
                      &MorvathBillRecord::begin, open,
                      [&](const MorvathBillRecord& bill) { return Store(file, bill); });
}

QDDateTime StoredCurveEnd(const QDDriverDevice& device, const QDDateTime& now,
                          const QDDateTimeSpan& period) {
  constexpr int kFiles = 3;
  const MonthPath path_of = MonthPathOf(device, QDDriverDevice::kFileZab);
  QDStdFile file;
  const QDDateTime newest = NewestMonth(now, kFiles, [&](const QDDateTime& month) {
    return file.Open(path_of(month), true) && file.EndTime().Valid();
  });
  if (!newest.Valid()) return MonthAway(now, 1 - kFiles);
  // Unless the last record is still one of the file's own period, which is never ahead.
  QDDateTime before;
  const bool is_of_curve =
      file.EndTime() > now || (file.GoRecord(file.NRecords() - 2) && file.RecordDate(before) &&
                               file.EndTime() - before < file.Period());
  return is_of_curve ? file.EndTime() - Later(file, period) : file.EndTime();
}

QDDateTime StoredBillsEnd(const QDDriverDevice& device, const QDDateTime& now) {
  constexpr int kFiles = 12;
  const MonthPath path_of = MonthPathOf(device, QDDriverDevice::kFileVop);
  QDDateTime end;
  NewestMonth(now, kFiles, [&](const QDDateTime& month) {
    QDKvtFile file;
    if (!file.Open(path_of(month), true)) return false;
    const int column = file.KvtCode2VarIndex(kCodeClosureEnd);
    if (column >= 0 && file.GoLast()) end = COleDateTime(file.VarValue(column));
    return end.Valid();
  });
  return end.Valid() ? end : MonthAway(now, -kFiles);
}

}  // namespace morvath
