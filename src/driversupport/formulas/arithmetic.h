#pragma once

// What an operator or function of a formula gives: the result takes the place of the first of its
// operands, which stand in a row. Conditions are 1 and 0. Returns 0, or the error code for operands
// that it cannot take. Not for functions whose result changes with the time.
int CalculateOperation(int type, double* operands);
