#pragma once
#include <QVariant>

struct CommandCall;

/// What went along with a command, for those who write commands down: a text, a number, several by name, or nothing.
QVariant recordedValue(const CommandCall &call);
