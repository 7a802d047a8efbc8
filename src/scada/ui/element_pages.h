#pragma once

#include "reports/ui/field_page.h"

// What the user can set of each kind of element that only screens have.
extern const PageDescription kFloodFillPage, kShowScadaPage, kLaunchAppPage, kForceValuesPage,
    kShowDevicePage, kShowReportPage, kActiveEventsPage, kPastEventsPage, kHistoryPage,
    kParkingSensorPage, kParkingDisplayPage, kParkingCountersPage, kMonoxideSensorPage;
