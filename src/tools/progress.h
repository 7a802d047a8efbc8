#pragma once

#include <functional>

// What a long job tells whoever waits for it. Any thread.
class QDProgress {
 public:
  virtual ~QDProgress() = default;
  virtual void SetText(const wchar_t* text) = 0;
  virtual void SetRange(int lower, int upper) = 0;
  virtual void SetPos(int position) = 0;
  virtual void StepIt() = 0;
  // The user wants the job to stop.
  virtual bool Cancelled() const = 0;
};

// For a job that nobody watches or cancels.
class QDSilentProgress : public QDProgress {
 public:
  void SetText(const wchar_t*) override {}
  void SetRange(int, int) override {}
  void SetPos(int) override {}
  void StepIt() override {}
  bool Cancelled() const override { return false; }
};

// What the user reads while a job runs. Null texts are left out.
struct QDJobTexts {
  const wchar_t* caption = nullptr;
  const wchar_t* text = nullptr;
  const wchar_t* cancel_text = nullptr;  // after a cancel, until the job has stopped
  const wchar_t* button = nullptr;
  bool can_cancel = true;
};

using QDJob = std::function<bool(QDProgress&)>;

// Runs the job on a worker behind a progress dialog and waits for its end; true when it answered
// true and nobody cancelled. Without windows it simply runs here.
bool QDRunJob(const QDJobTexts& texts, const QDJob& job);
// How QDRunJob does it; the program with windows sets it once, at its start.
void QDSetJobRunner(std::function<bool(const QDJobTexts&, const QDJob&)> runner);
