#pragma once
#include "vyn/animation/timing/time_line.h"

#include <QPolygonF>

#include <vector>

class SlideImgGenerator;
struct ISlideBase;

/// A line of text with the room in which a figure would seem to belong to it, or a table, chart, handwriting or embedded document.
struct SlideWords {
    QPolygonF place; ///< twips of the slide
    std::vector<unsigned> shapes; ///< the one that says it, then the groups around that
    int pagesAbove; ///< 0: it lies on the slide, 1: on its layout, 2: on the master
    int paragraph; ///< of the shape's text; -1: none

    /// Animations of the object change where they are seen, or whether.
    bool isOf(const AnimatedObject &object) const;
};

/// What people read on the slide, but for its number.
std::vector<SlideWords> slideWords(ISlideBase *slide, SlideImgGenerator *generator);
