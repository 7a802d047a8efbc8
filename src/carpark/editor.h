#pragma once

class CWnd;

// Runs the dialog of the counters and displays on the car park's file. True when a change was
// saved: the counters then run anew, each zone from the count that it had.
bool EditCarPark(CWnd* parent);
