#pragma once

#include <span>

#include "driversupport/driver.h"

// The file of a device, by its month and its kind (QDDriverDevice::FileType); "???"
// for any other driver.
void DriverFileName(const QDDriver* driver, QDWString& path, const QDDateTime& month, int type);

// The stored record next to an instant, as a viewer's buttons need it: they open up to two dozen
// monthly files. A record of measured values counts from the beginning of its save period. False,
// and `out` invalid, when there is none within 11 months.
bool NearestDateSTDRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                          int type);
bool NextDateSTDRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type);
bool PreviousDateSTDRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                           int type);

// These look for harmonics and waveforms, by the dates at which their device loads them: to five
// seconds, and see DatesCapturesAsStored. Files that hold those of none of the variables are passed
// over.
using CaptureVariables = std::span<const unsigned>;
bool NearestDateCapture(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type,
                        CaptureVariables variables);
bool NextDateCapture(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type,
                     CaptureVariables variables);
bool PreviousDateCapture(const QDDriver* driver, const QDDateTime& time, QDDateTime& out, int type,
                         CaptureVariables variables);

// These look among power-quality events of the phases 1 to 4 whose bits are set.
bool NearestDateEVQRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                          uint8_t phases, int type);
bool NextDateEVQRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                       uint8_t phases, int type);
bool PreviousDateEVQRecord(const QDDriver* driver, const QDDateTime& time, QDDateTime& out,
                           uint8_t phases, int type);
