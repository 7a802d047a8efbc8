#include "tools/progress.h"

#include <utility>

namespace {

class NoWindow : public QDProgress {
 public:
  void SetText(const wchar_t*) override {}
  void SetRange(int, int) override {}
  void SetPos(int) override {}
  void StepIt() override {}
  bool Cancelled() const override { return false; }
};

std::function<bool(const QDJobTexts&, const QDJob&)>& Runner() {
  static std::function<bool(const QDJobTexts&, const QDJob&)> runner;
  return runner;
}

}  // namespace

bool QDRunJob(const QDJobTexts& texts, const QDJob& job) {
  if (Runner()) return Runner()(texts, job);
  NoWindow nobody;
  return job(nobody);
}

void QDSetJobRunner(std::function<bool(const QDJobTexts&, const QDJob&)> runner) {
  Runner() = std::move(runner);
}
