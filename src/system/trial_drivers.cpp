#include "system/trial_drivers.h"

#include "driversupport/own_line.h"
#include "system/comm_system.h"

TrialDriver<QDDriver> NewTrialParent(const XmlNode& node) {
  TrialDriver<QDDriver> parent(QDCommSystem::NewParentDriver(node.Value(L"Driver")));
  if (parent && !parent->LoadCfg(node)) parent.reset();
  return parent;
}

TrialDriver<QDDriverDevice> NewTrialDevice(const XmlNode& node) {
  TrialDriver<QDDriver> child(QDCommSystem::NewChildDriver(node.Value(L"Driver")));
  if (!dynamic_cast<QDDriverDevice*>(child.get()) || !child->LoadCfg(node)) return nullptr;
  return TrialDriver<QDDriverDevice>(static_cast<QDDriverDevice*>(child.release()));
}

QDDriverConnection* LineBelow(QDDriver* parent) {
  if (const auto* device = dynamic_cast<QDHasOwnLine*>(parent)) return device->Connection();
  return dynamic_cast<QDDriverConnection*>(parent);
}

std::span<const int> RatesOf(const QDDriverConnection& line, std::span<const int> rates) {
  return line.CanSetOutput() || rates.empty() ? rates : rates.first(1);
}

int SearchAtRates(QDProgress& progress, QDDriverConnection& line, std::span<const int> rates,
                  const std::function<bool()>& ask) {
  rates = RatesOf(line, rates);
  progress.SetRange(0, kSearchAttempts * static_cast<int>(rates.size()) + 1);
  progress.SetPos(0);
  int failed = 0;
  for (const int rate : rates) {
    line.SetOutput(rate, 8, 0, 0);
    for (int attempt = 0; attempt < kSearchAttempts; ++attempt) {
      if (ask()) return rate;
      if (progress.Cancelled()) return 0;
      progress.SetPos(++failed);
    }
  }
  return 0;
}
