#pragma once
#include <QString>

struct CommandCall;
struct IKDocument;

/// The document's protection takes away a right that the command needs.
bool isForbidden(IKDocument *document, uint32_t command);

/// Why a command is off, and what people can do about it. A target answers it as StateHint.
QString reasonOff(const CommandCall &call);
