#pragma once
#include "core/drawing/geometry_2d.h"

#include <vector>

class VynIndividualShape;
struct ISlide;

namespace drawing {
class AbstractShape;
}

/// Titles and other words that lie where the design wants them. Another design may want them where something that people placed
/// on the slide lies already.
class WordPlaces {
public:
    /// Remembers where they are.
    explicit WordPlaces(ISlide *slide);
    /// After the change, in its step: words that would cover something now, or be covered, go back.
    void keepFree() const;

private:
    using Shapes = std::vector<const drawing::AbstractShape *>;
    /// What has a place of its own and lies on, or below, these words.
    Shapes touching(VynIndividualShape *words) const;

    struct Words {
        VynIndividualShape *shape;
        drawing::Transform2D place;
        Shapes touched;
    };
    ISlide *const m_slide;
    std::vector<Words> m_before;
};
