#pragma once

#include "tools/string.h"

// The codes of variables, composed from the numbers of their magnitudes so that one quantity has
// the same code everywhere: "VI1" is the instantaneous voltage of phase 1. A magnitude that a
// function doesn't know adds no letters, a suffix that it doesn't know none either.
// Phases are 0, 1, 2, and 3 for the three together. All functions return `out`.

// `kind` is 0 instantaneous, 1 maximum, 2 minimum. `index` is the phase, the number of an input or
// output, or with `tariff` the tariff, from 0.
QDWString& JoinVarName(QDWString& out, int code, int kind, int index, bool tariff);
// Harmonics; an order of 0 stands for the whole spectrum.
QDWString& JoinArmonicVarName(QDWString& out, int code, int order, int phase);
// Closures of a contract (1 to 3); tariff 0 is the total.
QDWString& JoinContractVarName(QDWString& out, int code, int contract, int tariff);
QDWString& JoinChannelVarName(QDWString& out, int code, int channel);
// Flicker and digital inputs of several measuring points.
QDWString& JoinMultiFlickerVarName(QDWString& out, int code, int index, int phase);
// Statistics of power quality.
QDWString& JoinSTPVarName(QDWString& out, int code, int phase);

// The car park's and the alarms' codes. An unknown code leaves `out` and adds the suffix to it.
QDWString& JoinParkingVarName(QDWString& out, int code, int index);
// `kind` is 0 value, 1 output, 2 relay, 3 date.
QDWString& JoinAlarmVarName(QDWString& out, int code, int kind);
