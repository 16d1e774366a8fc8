#pragma once
#include "core/base/types.h"

class QString;

/// Shows a presentation's slides, from that one on: "3" or "257,3,Title", empty for the first. Where nobody has it open, it closes after its show.
HRESULT playFile(const QString &path, const QString &place);
