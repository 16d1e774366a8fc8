#pragma once
#include <vector>

class AbstractTextStream;
struct ISlide;
struct ISlideBase;
namespace drawing {
class AbstractTextFrame;
}

/// Lines that run otherwise than their layout says, such as Arabic in an English design, stand at the side where they begin.
/// Before their layout changes, those that left its side only for that go back to it,
void leaveReadingSide(ISlideBase *slide);
/// and afterwards they take their own side again, unless they are to stand in the middle.
void takeReadingSide(ISlideBase *slide);
void takeReadingSide(AbstractTextStream *text);

/// In a design that runs to the left, "70 : 30" says "30 : 70". Where nobody writes Hebrew or Arabic, another design leaves figures in the
/// order in which people had them. Points of lists go along: the side of their signs tells.
class OrderOfFigures {
public:
    explicit OrderOfFigures(const std::vector<ISlide *> &slides);
    void keep() const;

private:
    struct Line {
        drawing::AbstractTextFrame *text;
        int start;
    };
    std::vector<ISlide *> m_slides;
    std::vector<Line> m_lines;
};
