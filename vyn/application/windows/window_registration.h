#pragma once

/// Documents get windows from here on. Before the core starts.
void registerWindows();
