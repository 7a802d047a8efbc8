#include "deviceconfig/trial_run.h"

#include "platform/system/threads.h"
#include "system/comm_system.h"

bool TrialRun::Run(const XmlNode& node, QDProgress& progress, int first_position) const {
  constexpr DWORD kLookMs = 20;
  const std::unique_ptr<QDDriver, void (*)(QDDriver*)> driver(
      QDCommSystem::NewParentDriver(node.Value(L"Driver")), &QDDriver::DeleteDriver);
  if (!driver || !driver->LoadCfg(node) || !driver->Start()) return false;

  bool has_answered = false;
  for (const DWORD begin = GetTickCount(); !progress.Cancelled(); Sleep(kLookMs)) {
    const DWORD round = (GetTickCount() - begin) / round_ms;
    if (round >= kRounds) break;
    has_answered = answers(*driver);
    if (has_answered) break;
    progress.SetPos(first_position + static_cast<int>(round));
  }
  driver->Stop();
  while (!driver->Stopped()) Sleep(0);
  return has_answered;
}

bool TrialRun::Check(const XmlNode& node, QDProgress& progress) const {
  progress.SetRange(0, kRounds);
  return Run(node, progress);
}
