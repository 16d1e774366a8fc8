#pragma once

class AbstractTextStream;
struct ISlideBase;

/// Lines that run otherwise than their layout says, such as Arabic in an English design, stand at the side where they begin.
/// Before their layout changes, those that left its side only for that go back to it,
void leaveReadingSide(ISlideBase *slide);
/// and afterwards they take their own side again, unless they are to stand in the middle.
void takeReadingSide(ISlideBase *slide);
void takeReadingSide(AbstractTextStream *text);
