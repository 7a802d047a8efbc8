#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "tools/dates/date_time.h"
#include "tools/string.h"

// What is asked of another installation's web services, and what their answers say. Variables go by
// their full names there; an answer gives each by its place among those that were asked for.

constexpr size_t kNamesPerRequest = 30;

// Those of one device stand together.
using RemoteNames = std::span<const QDWString>;

// In runs that fit one request each; the server would cut off a longer target.
std::vector<RemoteNames> InRequests(RemoteNames names);
// In runs of one device each.
std::vector<RemoteNames> ByDevice(RemoteNames names);

// The service's path with "?var=" and each name.
QDString VariablesRequest(const char* path, RemoteNames names);

struct RemoteValue {
  size_t place;
  double value;  // finite
};

// For those values alone that are known there now, and for how the devices are.
QDString ValuesRequest(RemoteNames names);
// The devices that an answer tells of, and whether they have values.
using RemoteDevices = std::map<QDWString, bool>;
// Adds the values, with `first_place` for the first name, in the answer's order. An older release
// writes 0 for what has no value, so those of a device count only while it communicates and has
// been read. False when the answer is no document.
bool ReadRemoteValues(const std::string& answer, RemoteNames names, size_t first_place,
                      std::vector<RemoteValue>& values, RemoteDevices& devices);

// Stored records by their dates (UTC). Of two values for one place the later counts.
using RemoteRecords = std::map<QDDateTime, std::vector<RemoteValue>>;

// What a request for records asks; both ends belong to it.
struct RecordRange {
  QDDateTime begin, end;
};

QDString RecordsRequest(RemoteNames names, const RecordRange& range);
// Adds the records of records.xml that lie in the range, with `first_place` for the first name.
// False, and nothing added, when the answer is no document.
bool ReadRemoteRecords(const std::string& answer, RemoteNames names, size_t first_place,
                       const RecordRange& range, RemoteRecords& records);
