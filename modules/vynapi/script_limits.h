#pragma once

namespace script {

/// JavaScript that makes the language refuse, with an error, what would take all memory in one step: no step of the engine can be stopped
/// while it runs, and the program ends where it finds no memory. Run it before any other text.
const char *scriptLimits();

}
