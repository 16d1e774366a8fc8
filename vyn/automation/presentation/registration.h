#pragma once

/// The running program's objects show scripts their members from here on. Before the core starts.
void registerScriptObjects();
