#pragma once
// Layouts that galleries offer, and what is done with the chosen one.

struct ISlideBase;
struct ISlideLayout;

/// What galleries tell commands: the place of its design in the low half, its own place there in the high one. -1 for others.
int numberOfLayout(const ISlideBase *layout);
/// Null when there is none.
ISlideLayout *layoutAt(int number);
/// That all selected slides have; null when they differ or there are none.
ISlideBase *commonLayout();
/// Of the selected slides, as one undo step.
void applyLayoutToSelection(ISlideLayout *layout);
