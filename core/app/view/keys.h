#pragma once
// The one place where Qt's keys, buttons and modifiers become the numbers that handlers know.
#include "core/layer/input.h"

#include <Qt>

/// 0 for keys that nobody names.
uint32_t virtualKey(int qtKey);
/// Pressed buttons and modifier keys as ZavShift bits.
ZAV_ShiftState shiftState(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers);
