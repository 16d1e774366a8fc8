#pragma once
// What lies around a slide in a pane: its shadow and border, and the background of the pane.
#include "core/base/types.h"

#include <QColor>
#include <QImage>
#include <QRect>

#include <array>

namespace zpt {
class PainterExt;
}

/// How far a shadow reaches, in device pixels, and what it looks like.
struct SlideShadow {
    QColor color;
    int radius = 0; ///< of the slide's corners
    int blur = 0;
    int x = 0, y = 0; ///< where it falls
    int grow = 0; ///< a border around the slide

    bool operator==(const SlideShadow &o) const
    {
        return color == o.color && radius == o.radius && blur == o.blur && x == o.x && y == o.y && grow == o.grow;
    }
};

/// Draws the same shadow around slides of any size. It is made once, as a small picture whose middle is stretched, so
/// that zooming costs nothing.
class ShadowBorderCache {
public:
    /// Device pixels. The inside is left out, since the slide covers it.
    void draw(zpt::PainterExt *painter, const QRect &slide, const SlideShadow &shadow);

private:
    void rebuild();

    SlideShadow m_shadow;
    QImage m_picture;
    int m_corner = 0; ///< side of the parts that keep their size
};

/// What a skin chooses: shadow and border of the theme, or a shadow of gradients with a thin outline.
struct SlideFrameStyle {
    enum Kind { Gradient = 0, Themed = 4 };

    int frameKind = Themed;
    double shadowSize = 10; ///< device pixels
    std::array<QColor, 5> shadowColours; ///< from the slide's edge outwards
    QColor outlineColour;

    static SlideFrameStyle ofSkin();
};

/// Shadow, border and the area of a slide; the rectangle is in the painter's units.
void drawSlideFrame(zpt::PainterExt *painter, const QRectF &slide, const QColor &fill, const SlideFrameStyle &style = SlideFrameStyle::ofSkin());
/// Device pixels.
void drawThumbnailSlideShadow(zpt::PainterExt *painter, const QRectF &thumbnail);
/// One colour or a run from top to bottom.
void drawPaneBackground(zpt::PainterExt *painter, const QRect &rect, QRgb top, QRgb bottom);
