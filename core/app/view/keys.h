#pragma once
// The one place where Qt's keys, buttons and modifiers become the numbers that handlers know.
#include "core/layer/input.h"

#include <Qt>

class QKeyEvent;

/// 0 for keys that nobody names.
uint32_t virtualKey(int qtKey);
/// The decimal key of the number pad is one key, whichever sign it writes.
uint32_t virtualKey(const QKeyEvent &event);
/// Keys are known by the letters of an American keyboard. Where no layout of the desktop has those, the key's place counts. 0 for others.
int latinKey(const QKeyEvent &event);
/// For shows, which don't write: the letter as above, also comma and full stop by their places. Those are what remotes press, whatever the
/// keyboard writes there. 0 for others.
uint32_t keyOfShow(const QKeyEvent &event);
/// Pressed buttons and modifier keys as ZavShift bits.
ZAV_ShiftState shiftState(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers);
