#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/player/slide_parts.h"

class QPainter;

/// Turns one slide into another: what both have moves to its new place and size, the rest fades.
class SlideMorph {
public:
    /// Null: out of the dark.
    SlideMorph(SlideImgGenerator *generator, ISlide *from, ISlide *to, const QSize &pixels, double ratio);

    bool leads(ISlide *from, ISlide *to) const { return m_from.slide == from && m_to.slide == to; }
    /// place: of the slide, in units of the painter.
    void paint(QPainter *painter, const QRect &place, double progress) const;

private:
    struct Object {
        unsigned shape;
        QString name;
        int kind; ///< of shape
        double rotation;
        int other = -1; ///< the same thing on the other slide
    };
    struct Side {
        zbase::tv_stdptr<ISlide> slide;
        std::vector<Object> objects;
        std::vector<QRectF> places; ///< parts of the slide
        std::vector<SlidePart> parts;
    };
    static Side take(SlideImgGenerator *generator, ISlide *slide, const QSize &pixels, double ratio);
    void match();
    void paintObject(QPainter *painter, const QSizeF &page, const Side &side, const SlidePart &part, const Side &other, double way,
        double opacity) const;

    Side m_from, m_to;
};
