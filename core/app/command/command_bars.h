#pragma once
#include "core/layer/command_bars.h"

class KMainWindow;

/// The menus and float bars of a window's description, as the core sees them. Out with a reference.
HRESULT createCommandBars(KMainWindow *window, IKCoreObject *parent, IKCommandBars **out);
