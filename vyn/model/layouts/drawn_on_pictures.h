#pragma once
#include <memory>
#include <vector>

struct FigureOnSlide;
struct ISlideBase;

namespace drawing {
class AbstractShape;
}

/// Hot spots, arrows and labels that people drew on the pictures, charts and the like in a slide's places. They belong to a
/// point of the picture, wherever another layout, design or size of slides puts that, and however it is cut there. So do
/// labels beside it from which a line leads into it. What carries the words of a placeholder stays with these.
class DrawnOnPictures {
public:
    /// Remembers where they are.
    explicit DrawnOnPictures(ISlideBase *slide);
    /// The same for a copy of the slide.
    DrawnOnPictures of(ISlideBase *copy) const;

    /// After the change, in its step. grown: how much larger all that lies on the slide became with it.
    void follow(double grown = 1) const;

    /// Those whose pictures lie where the design wants them: they follow it, too. Sorted.
    std::vector<const drawing::AbstractShape *> placedByDesign() const;

private:
    std::shared_ptr<const std::vector<FigureOnSlide>> m_figures;
};
