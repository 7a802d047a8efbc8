#pragma once

class QDDriver;

// Which devices could not store their last record, by their ids: it outlasts a reload of the
// configuration. Any thread may call.

// True when this differs from how the device's last save went.
bool NoteSave(const wchar_t* device_id, bool stored);
// Notes how a driver's went; gives `stored`. The log file tells when saves begin to fail, as on
// a full disk, and when that is over.
bool TellSave(const QDDriver& driver, bool stored);
// Whether a device that still exists has failed, and has stored nothing since.
bool HistoryCannotBeStored();
