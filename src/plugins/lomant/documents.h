#pragma once

#include "driversupport/devices/analysers/lomant.h"
#include "plugins/common/documents_quadrants.h"

// What the screen shows beside the driver's variables: the last readings of the alarms.
bool LomantSupportValues(QDDriver* driver, QDString& xml);

// The regulator's screen, the same in both forms: measurements with its steps, harmonics, alarms.
class QDViewXmlCreatorLomant : public QDFourQuadrantScreen {
 public:
  QDViewXmlCreatorLomant(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : QDFourQuadrantScreen(driver, metrics),
        regulator_(static_cast<QDDriverDeviceLomant&>(driver)) {}

 private:
  // The ids of the document's pictures, and the cells that fit them.
  struct QDSupportVariablesLomant {
    QDWString open_switch, blank, grey, red, green;
    QDDriverLayoutMetrics::Lengths lamp_cell;
    int switch_width = 0;
  };
  // What a variable's range lights, and its tooltip.
  struct Light {
    double begin, end;
    const QDWString& picture;
    int tooltip;
  };

  Piece CreateTextView() override;
  void CreateImages();
  // Grey outside the ranges.
  Piece Lamp(const wchar_t* code, std::initializer_list<Light> lights,
             int align = screen::kCenter) const;

  Piece CreateMeasurePage(int kind);
  Piece CreateStepsBox();
  Piece CreateStepRow(int step) const;
  Piece CreateHarmonicsPage(int magnitude, const wchar_t* limits_key, int title);

  // In documents_alarms.cpp.
  Piece CreateAlarmsPage() const;
  Piece CreateAlarmBox(int alarm) const;
  Piece CreateStepAlarmBox(int alarm) const;
  Piece CreateRelayBox() const;
  // The bar of the limits above the kind of contact.
  Piece CreateLimitsColumn(int alarm, const QDWString& unit) const;
  Piece SwitchPicture(int alarm) const;
  Piece AlarmLamp(const wchar_t* code) const;

  const QDDriverDeviceLomant& regulator_;
  QDSupportVariablesLomant pictures_;
};
