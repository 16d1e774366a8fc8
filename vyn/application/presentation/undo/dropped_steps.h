#pragma once

/// How many steps of listeners were dropped while they hear of an undo or redo: theirs would clear what is left to redo. Negative while
/// none hears of one.
int droppedSteps();
