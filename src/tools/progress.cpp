#include "tools/progress.h"

#include <utility>

namespace {

std::function<bool(const QDJobTexts&, const QDJob&)>& Runner() {
  static std::function<bool(const QDJobTexts&, const QDJob&)> runner;
  return runner;
}

}  // namespace

bool QDRunJob(const QDJobTexts& texts, const QDJob& job) {
  if (Runner()) return Runner()(texts, job);
  QDSilentProgress nobody;
  return job(nobody);
}

void QDSetJobRunner(std::function<bool(const QDJobTexts&, const QDJob&)> runner) {
  Runner() = std::move(runner);
}
