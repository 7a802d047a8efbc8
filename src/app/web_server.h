#pragma once

// The program's web server. In run mode it serves everybody at the port of the preferences, in edit
// mode only this program itself, at a port that the system chooses.

// True when it listens; what else runs in the program finds its port in QDMeridaneSetup. After a
// failure it may be called again. One thread at a time.
bool StartHttpServer();
void StopHttpServer();
