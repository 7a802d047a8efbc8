#pragma once

#include "plugins/common/channels_dialog.h"

// What the user says of a pulse concentrator's counters, digital channels and flows.
ChannelsTable ConcentratorInputs(QDDriverDevice& device);
// What the user says of the alarm concentrator's inputs.
ChannelsTable ElmaraInputs(QDDriverDevice& device);
