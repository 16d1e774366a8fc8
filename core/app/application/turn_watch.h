#pragma once

/// With VYN_TURNS=1 the log names each turn of the event loop in which the window took no event for more than a tenth of a
/// second, with what it did meanwhile. Call it once, on the window's thread.
void watchTurns();
