#pragma once
#include "core/paint/variant_image.h"

#include <QImage>
#include <QPainterPath>

class SlideVisual;
namespace drawing {
class AbstractShape;
}

/// Around all that has about the colour of that pixel and hangs together with it. tolerance: of each of the three parts
/// of a colour.
QPainterPath outlineOfColor(const QImage &image, const QPoint &pixel, int tolerance);

/// Finds outlines on a slide for motion paths to follow: of shapes, and of areas of one colour in pictures.
class KEzuPicParser {
public:
    /// Twips of the slide; empty beside all shapes. pixel: of the screen, in twips.
    QPainterPath traceOutline(const SlideVisual *slide, const QPointF &point, double pixel);
    /// Areas take in more colours, or fewer.
    void adjustTolerance(int by) { m_tolerance = (m_tolerance + by + 256) % 256; }

private:
    struct Outline {
        QPainterPath path {};
        double area = 0;
    };
    void pickOutline(drawing::AbstractShape *shape, const SlideVisual *slide, const QPointF &point, double pixel, Outline *smallest);
    QPainterPath pickPictureRegion(const drawing::AbstractShape *shape, const QPointF &part, const QSizeF &pixels);

    int m_tolerance = 32;
    zpt::VariantImage m_source; ///< of the picture below
    QRectF m_shown; ///< what part of it
    QImage m_picture;
};
