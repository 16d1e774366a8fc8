#pragma once

class QAbstractButton;
class QWidget;

/// Tab goes through a window as it is read, in whatever order its fields were made. False when nothing in it takes the keys.
bool passKeysAsSeen(QWidget *window, bool next);
/// The first field takes the keys where nobody chose another.
void beginAsSeen(QWidget *window);
/// What switches a field on and tells what it is for: the box to tick, or one of several, that stands right before it. Null for
/// others.
QAbstractButton *switchBefore(QWidget *field);
