#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"

#include <QPolygonF>

#include <vector>

class QPainter;
class QColor;

/// What the speaker draws over the slides. It lasts as long as the show.
class ShowInk {
public:
    // Points are parts of the slide's width and height.
    void begin(ISlide *slide, const QPointF &point);
    /// False unless a stroke was begun.
    bool draw(const QPointF &point);
    void end() { m_drawing = false; }
    /// All strokes on that slide.
    void erase(ISlide *slide);
    void paint(QPainter *painter, ISlide *slide, const QRect &place, const QColor &color) const;

private:
    struct Stroke {
        zbase::tv_stdptr<ISlide> slide;
        QPolygonF points;
    };
    std::vector<Stroke> m_strokes;
    bool m_drawing = false;
};
