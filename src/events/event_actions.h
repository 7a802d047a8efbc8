#pragma once

#include <memory>
#include <string>
#include <vector>

#include "driversupport/formulas/evaluator.h"
#include "events/event_log.h"
#include "tools/xml/xml_document.h"

class QDEventDriver;

// When an action is due.
enum EventMoment : int { kOnActivate, kWhileActive, kOnDeactivate, kOnAcknowledge, kEventMoments };

// Whether the variable, in square brackets, is a plain one that exists and can be forced now; and
// if so, whether it is either off or on.
bool CanBeForced(const QDWString& variable, bool& has_two_states);
// Whether that number turns such a variable on.
bool ForcesOn(double number);

// What an event does at one of its moments, or asks its viewers to do. Used under the events' lock.
class QDEventAction {
 public:
  // The action that an element describes; null when its tag is that of none, or it is not complete.
  static std::unique_ptr<QDEventAction> Load(const XmlNode& node, const QDEventDriver* parent);

  explicit QDEventAction(const QDEventDriver* parent);
  virtual ~QDEventAction() = default;

  const QDEventDriver* Parent() const { return parent_; }
  // Takes the element of its own kind.
  virtual bool LoadXml(const XmlNode* node);
  // Does what the program itself has to do, without waiting for anything.
  virtual bool Execute(EventMoment) { return true; }
  // What it forces; without a variable when it does not.
  virtual const ForcedOutput& Forced() const;
  const QDWString& Output() const { return Forced().variable; }
  // The same, with the number that it has been asked for: a formula may have another value, or
  // none, after a new start.
  virtual ForcedOutput TakenBack() const { return Forced(); }
  // Whether what it has forced has arrived, or was given up. Until the output's device knows of it,
  // each call tries again.
  virtual bool HasArrived() { return true; }
  // Whether the last try has shown that it cannot be forced, or its output is gone since. A meter
  // whose value is missing may yet tell it.
  virtual bool IsRefused() const { return false; }
  // Appends what a viewer has to do; false for a kind that viewers do not know.
  virtual bool ProcessHttpServiceEventsActions(std::string&) const { return false; }

 protected:
  // The id, <what>, and <how> unless that is null.
  bool Offer(std::string& out, const char* what, const wchar_t* how) const;

 private:
  QDWString id_;
  const QDEventDriver* const parent_;
};

// Forces an output of a device to the value of a formula.
class QDEventActionForceVariable : public QDEventAction {
 public:
  using QDEventAction::QDEventAction;
  // What an event has left to be forced that may be gone.
  explicit QDEventActionForceVariable(const ForcedOutput& forced);
  bool LoadXml(const XmlNode* node) override;
  // The log file tells of what cannot be forced, once until it can.
  bool Execute(EventMoment) override;
  const ForcedOutput& Forced() const override { return forced_; }
  ForcedOutput TakenBack() const override;
  bool HasArrived() override;
  bool IsRefused() const override;

 private:
  // False for what cannot be forced.
  bool Setup(ForcedOutput forced);
  // The number, once the device knows of it.
  QDWString Ask();
  // Empty when the formula has no value now.
  QDWString ValueText(bool has_two_states);

  ForcedOutput forced_;
  QDEvaluator value_;
  QDWString asked_;
  std::optional<double> on_its_way_;  // as the device has taken it on
  bool is_refused_ = false;
};

// Starts a program. What a code of the annotations brings into its parameters stays within the one
// in which the code stands.
class QDEventActionShellExecute : public QDEventAction {
 public:
  using QDEventAction::QDEventAction;
  bool LoadXml(const XmlNode* node) override;
  bool Execute(EventMoment) override;
  bool ProcessHttpServiceEventsActions(std::string& out) const override;

 private:
  QDWString Parameters() const;

  QDWString command_, parameter_template_;
};

// Queues a mail.
class QDEventActionMail : public QDEventAction {
 public:
  using QDEventAction::QDEventAction;
  // False without any address.
  bool LoadXml(const XmlNode* node) override;
  bool Execute(EventMoment moment) override;

 private:
  std::vector<QDString> addresses_;  // UTF-8
  QDWString message_template_;
};

class QDEventActionBeep : public QDEventAction {
 public:
  using QDEventAction::QDEventAction;
  bool ProcessHttpServiceEventsActions(std::string& out) const override {
    return Offer(out, "BEEP", nullptr);
  }
};

// Has viewers show what it names.
class QDEventActionShow : public QDEventAction {
 public:
  bool LoadXml(const XmlNode* node) override;
  bool ProcessHttpServiceEventsActions(std::string& out) const override {
    return Offer(out, what_, name_);
  }

 protected:
  QDEventActionShow(const QDEventDriver* parent, const char* what)
      : QDEventAction(parent), what_(what) {}

 private:
  const char* const what_;
  QDWString name_;
};

struct QDEventActionScreen : QDEventActionShow {
  explicit QDEventActionScreen(const QDEventDriver* parent) : QDEventActionShow(parent, "SCREEN") {}
};
struct QDEventActionReport : QDEventActionShow {
  explicit QDEventActionReport(const QDEventDriver* parent) : QDEventActionShow(parent, "REPORT") {}
};
struct QDEventActionDevice : QDEventActionShow {
  explicit QDEventActionDevice(const QDEventDriver* parent) : QDEventActionShow(parent, "DEVICE") {}
};
