#pragma once
// A font with the tables that mathematical typesetting needs. Lengths are font units.
#include <QHash>
#include <QPainterPath>
#include <QRawFont>
#include <QVector>

#include <hb-ot.h>

namespace omath {

class MathFont {
public:
    /// The first installed font for equations; never null. Without one, a text font with usual proportions stands in.
    static const MathFont &instance();

    double unitsPerEm() const { return m_unitsPerEm; }
    /// 0: the font lacks the character.
    uint32_t glyph(uint32_t character) const;
    double advance(uint32_t glyph) const;
    /// Outline with the vertical axis pointing down.
    const QPainterPath &path(uint32_t glyph) const;
    /// Of the ink: y from -ascent to descent.
    QRectF extents(uint32_t glyph) const;
    double constant(hb_ot_math_constant_t constant) const;
    double italicCorrection(uint32_t glyph) const;
    /// Where accents have their middle.
    double accentAttachment(uint32_t glyph) const;

    struct Part {
        uint32_t glyph;
        double offset; ///< along the direction, from the lower or left end
    };
    struct Stretched {
        QVector<Part> parts;
        double length = 0;
    };
    /// The smallest form that is at least that long, put together from pieces if need be; else the longest there is.
    Stretched stretch(uint32_t glyph, double length, bool vertical) const;

private:
    MathFont();

    QRawFont m_raw;
    hb_font_t *m_font = nullptr;
    bool m_hasMath = false;
    double m_unitsPerEm = 1000;
    mutable QHash<uint32_t, QPainterPath> m_paths;
};

}
