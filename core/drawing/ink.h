#pragma once
#include "core/drawing/color.h"
#include "core/store/atom_data.h"

#include <QPointF>
#include <QSizeF>

namespace drawing::ink {

struct InkPoint {
    QPointF pos; ///< EMU, from the shape's top left corner
    double pressure = 1; ///< 0 to 1; the line's width follows it

    friend bool operator==(const InkPoint &a, const InkPoint &b) { return a.pos == b.pos && a.pressure == b.pressure; }
};
using Trace = QVector<InkPoint>;

enum LengthUnit : int { Emu = 0, Inch = 1, Centimeter = 2, Millimeter = 3, Point = 4 };

struct InkData final : ZavAtomData {
    bool isEqual(const ZavAtomData *other) const override;
    ZavAtomData *clone() const override { return new InkData(*this); }

    QVector<Trace> traces;
    QSizeF extents; ///< the space that the traces were drawn in, EMU
    double lineWidth = 19050; ///< EMU
    double opacity = 1;
    Color color;
    bool highlighter = false;
};

/// Lines drawn by hand. Null when there are none.
class Ink : public ZavAtomWrapper<InkData> {
public:
    const QVector<Trace> &traces() const { return record().traces; }
    /// The traces fill a shape of this size; a shape of another size stretches them.
    QSizeF extents() const { return record().extents; }
    /// Points from the upper left corner of the extents.
    void setTraces(const QVector<Trace> &traces, const QSizeF &extents);

    double getLineWidthBy(LengthUnit unit) const;
    void setLineWidth(double width, LengthUnit unit);
    /// Opacity, 0 to 1.
    double getTransparency() const { return record().opacity; }
    void setTransparency(double opacity);
    Color color() const { return record().color; }
    void setColor(const Color &color);
    /// A broad flat pen that lets the page shine through.
    bool isHighlighter() const { return record().highlighter; }
    void setHighlighter(bool on) { edit()->highlighter = on; }

    /// Whether a point of a shape of this size lies on a trace, or no farther from it than reach.
    bool isNear(const QPointF &point, const QSizeF &size, double reach) const;
    /// Mirrors the traces within their extents.
    void flipTraceVec(bool horizontal, bool vertical);

private:
    const InkData &record() const;
};

}
