#pragma once
// What a change of design changes: the masters behind the selected slides.
#include <vector>

struct ISlideBase;

/// Each master once, in the order of the slides; a master or layout that is shown itself.
std::vector<ISlideBase *> selectedMasters();
/// Colours, fonts or background of a master changed within the open step: all that follows it looks anew, also after undo.
void announceThemeChange(ISlideBase *master);
