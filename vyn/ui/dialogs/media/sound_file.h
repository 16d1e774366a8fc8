#pragma once
#include "vyn/animation/timing/sounds.h"

class QWidget;

/// Of kind None when people choose none, or one that can't be played, which they are told.
KEzuSoundEffect askForSound(QWidget *parent);
bool CheckSoundFile(QWidget *parent, const QString &path);
