#pragma once

// What the program must know before it reads anything else. The current folder is the program's.

// Fills QDMeridaneSetup from program.xcfg: pictures, folders (made when missing), driver types.
// False, and the defaults stay, when that file is missing or damaged.
bool InitProgramSetup();

// Opens the table of the user's texts: in the language that the user chose, else the system's, else
// English or Spanish. False when there is none; the user has been told.
bool InitLanguage();
