#pragma once

#include "events/event_driver.h"
#include "system/comm_system.h"

// One of the two events of a car park, by its element's tag: "eventError" holds while one of its
// devices or controllers does not communicate, "eventTime" while a car has stood for "time"
// seconds. It watches the drivers that there were when it was loaded, and keeps them alive.
class QDEventDriverParking : public QDEventDriver {
  RUNTIME_CLASS_OF(QDEventDriverParking, QDEventDriver)

  // "eventTime" also gives the sensors its time for their own alarms. False without an id.
  bool LoadXml(const XmlNode* node) override;

 protected:
  bool NeedCheck(const QDDateTime& now) override;
  bool CheckEvent() override;
  bool KnowsItsCondition() override;

 private:
  enum Kind { kOther, kError, kTime };

  bool IsTakenTooLong(QDDriver& sensor) const;

  Kind kind_ = kOther;
  int alarm_time_ = 0;
  QDHeldDrivers watched_;
};
