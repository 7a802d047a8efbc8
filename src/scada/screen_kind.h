#pragma once

#include "reports/template_document.h"

// Screens as documents: reports without a period, with further kinds of elements.
const TemplateKind& ScreenKind();

// The file of a new screen with one empty page of so many millimetres, not yet saved.
void WriteNewScreen(const QDWString& name, double width, double height, XmlDocument& file);

// The types of warning (QDDebugInfo) that only the elements of screens give.
enum ScreenWarning {
  kWarnNoScreen = 12,
  kWarnUnknownScreen = 13,
  kWarnNoProgram = 14,
  kWarnNoFillRule = 15,
  kWarnFillSyntax = 16,
  kWarnFillVariable = 17,
  kWarnNothingForced = 18,
  kWarnForcedVariable = 19,
  kWarnNotForcible = 20,
  kWarnNoForcedValue = 21,
  kWarnBadForcedValue = 22,
  kWarnNoDevice = 23,
  kWarnUnknownDevice = 24,
  kWarnNoReport = 25,
  kWarnUnknownReport = 26,
  kWarnReportDate = 27,
  kWarnUnknownEventGroup = 28,
  kWarnEmptyHistory = 29,
  kWarnHistoryVariable = 30,
  // Each of these is the first of three: no device, an unknown one, and a wrong setting.
  kWarnParkingSensor = 38,
  kWarnParkingDisplay = 41,
  kWarnParkingCounters = 46,
  kWarnMonoxideSensor = 49,
};

class QDScadaDebugger {
 public:
  // Adds what is wrong with the screens to the list of warnings. Always true.
  bool Debug();
};
