#pragma once

// From now on a crash anywhere in the program leaves a report in C:\Merdan.dmp and a message for
// the user, who reads it before the program ends.
void InstallCrashFilter();
