// The models' dialogs know nothing of tariffs: filtered names become plain ones on the way there,
// and filtered ones again on the way back.
#include "core/driver_services.h"
#include "core/ui/select_driver.h"
#include "core/ui/select_hour_type.h"
#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/discriminator_index.h"

namespace {

using Selection = QDDriverServices::Selection;

struct SplitName {
  explicit SplitName(const wchar_t* name) {
    SplitFilterDriverVariable(name, discriminator, hour_type, device, variable);
  }
  QDWString discriminator, hour_type, device, variable;
};

bool Holds(const Selection& names, const QDWString& name) {
  return std::ranges::find(names, name) != names.end();
}

bool IsDiscriminable(const QDWString& name) {
  QDDriverVariable variable(name);
  tagSVariableInfo info;
  return variable.Lock() && variable.Info(info) && info.flags & kFlagDiscriminable;
}

class Tariff {
 public:
  explicit Tariff(const QDWString& discriminator) : discriminator_(discriminator) {
    XmlDocument index;
    if (!LoadDiscriminatorIndex(discriminator, index)) return;
    for (const XmlNode* hour : index.Root()->Childs()) hour_types_.push_back(hour->Value(L"name"));
  }

  // Those of the driver's variables that need not be chosen again: the plain ones, and those that
  // are there for every hour type.
  Selection Plain(QDDriver& driver, const Selection& names) const {
    Selection plain;
    for (const QDWString& name : names) {
      const SplitName parts(name);
      if (parts.device != driver.Name()) continue;
      if (!parts.discriminator.IsEmpty() && parts.discriminator != discriminator_) continue;
      WithVariable(driver, parts.variable, [&](unsigned, const tagSVariableInfo& info) {
        if (!(info.flags & kFlagDiscriminable)) return plain.push_back(name);
        const QDWString whole = JoinDriverVariable(parts.device, parts.variable);
        const bool complete = !hour_types_.empty() && Variants(whole, names).empty();
        if (complete && !Holds(plain, whole)) plain.push_back(whole);
      });
    }
    return plain;
  }

  Selection Filtered(const Selection& names, const Selection& known) const {
    Selection filtered;
    for (const QDWString& name : names) {
      const bool splits = !hour_types_.empty() && IsDiscriminable(name);
      filtered.splice(filtered.end(), splits ? Variants(name, known) : Selection{name});
    }
    return filtered;
  }

 private:
  // The variable in each hour type, but for those that are known.
  Selection Variants(const QDWString& name, const Selection& known) const {
    const SplitName parts(name);
    Selection variants;
    for (const QDWString& hour_type : hour_types_) {
      const QDWString variant =
          JoinFilterDriverVariable(discriminator_, hour_type, parts.device, parts.variable);
      if (!Holds(known, variant)) variants.push_back(variant);
    }
    return variants;
  }

  const QDWString discriminator_;
  std::vector<QDWString> hour_types_;
};

}  // namespace

bool QDSelectDriver::SelectVar(CWnd* parent, const QDWString& device, Selection& selection,
                               int flags, int max_count) {
  const SplitName chosen(QDWString(device) += L".TMP");
  const LockedDriver driver(chosen.device);
  if (!driver) return false;
  if (flags & kFlagForcible) {
    return QDDriverServices::SelectOutputVarDlg(parent, &*driver, selection, flags, max_count);
  }
  if (!chosen.discriminator.EndsWith(L".XDCT")) {
    return QDDriverServices::SelectVarDlg(parent, &*driver, selection, flags & ~kFlagDiscriminable,
                                          max_count);
  }

  const Tariff tariff(chosen.discriminator);
  Selection names = tariff.Plain(*driver, selection);
  if (!QDDriverServices::SelectVarDlg(parent, &*driver, names, flags, max_count)) return false;
  if (max_count != 1) {
    names = tariff.Filtered(names, selection);
  } else if (names.size() != 1 || IsDiscriminable(names.front())) {
    QDSelectDiscriminatorVarDlg dialog(parent, *driver, chosen.discriminator, names, 1);
    if (dialog.DoModal() != IDOK) return false;
  }
  selection = std::move(names);
  return true;
}

bool QDSelectDriver::SelectDriverAndVar(CWnd* parent, Selection& selection, int flags,
                                        int max_count) {
  for (QDWString device; Select(parent, device, flags);) {
    Selection names = selection;
    if (!SelectVar(parent, device, names, flags, max_count)) continue;
    selection = std::move(names);
    return true;
  }
  return false;
}
