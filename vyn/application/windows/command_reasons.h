#pragma once
#include <QString>

struct CommandCall;

/// Why a command is off, and what people can do about it. A target answers it as StateHint.
QString reasonOff(const CommandCall &call);
