#pragma once

#include <functional>

#include "tools/dates/date_time.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

// A text of two parts, joined by a point: an id and a name, which may hold points itself. Without a
// point all is the second part.
void SplitFileName(const QDWString& text, QDWString& first, QDWString& second);
void JoinFileName(const QDWString& first, const QDWString& second, QDWString& out);

// Reports, screens and text styles are files of the configuration folder that carry an id and a
// name. Each of these finds the one by the other, without regard to case; false, and the output
// unchanged, when there is no such file.
bool ReportId2Name(const QDWString& id, QDWString& name);
bool ReportName2Id(const QDWString& name, QDWString& id);
bool ScreenId2Name(const QDWString& id, QDWString& name);
bool ScreenName2Id(const QDWString& name, QDWString& id);
bool StyleId2Name(const QDWString& id, QDWString& name);
bool StyleName2Id(const QDWString& name, QDWString& id);

// The date text of a web request: DDMMYYYY, then hh, mm, ss and milliseconds as far as they are
// given. What is missing is the start of that period, or its last second with `endOfPeriod`.
void ParseDateTime(const QDString& text, QDDateTime& time, bool endOfPeriod);

// The months from the present one back to January 2000, as far as the data folder has their year.
void ForEachMonthBack(const QDWString& root, const std::function<void(int year, int month)>& visit);

// Whether a device has a history file under the name of its node.
bool HasDeviceFiles(const XmlNode& device);
// Gives a device's history files its new name, before the node takes it; the new names are then on
// the disk. False when a file kept the old one.
bool RenameDeviceFilesDataName(const XmlNode* device, const wchar_t* newName);
