#pragma once
#include <QList>

class QScreen;

/// Those that show different things, the main one first. Mirrored displays lie over each other and count once.
QList<QScreen *> separateDisplays();
