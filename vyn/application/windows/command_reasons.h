#pragma once
#include <QString>

struct CommandCall;
class KVPresentation;

/// The document's protection takes away a right that the command needs.
bool isForbidden(KVPresentation *presentation, uint32_t command);

/// Why a command is off, and what people can do about it. A target answers it as StateHint.
QString reasonOff(const CommandCall &call);
