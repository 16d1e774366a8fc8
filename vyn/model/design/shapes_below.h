#pragma once
// What the words and shapes of a page lie on: others below them, or its ground.
#include "core/drawing/fill.h"
#include "vyn/model/design/page_ground.h"

#include <QColor>
#include <QImage>
#include <QPolygonF>
#include <QRectF>

#include <unordered_map>
#include <utility>
#include <vector>

class KTextFontBase;
class VynIndividualShape;
namespace drawing {
class AbstractShape;
class FillFetcher;
class SchemeColorInterpreter;
}

/// What something lies on, in its old and its new colours.
struct Ground {
    QColor before, now;
    bool isPage = false;
    QImage spots {}; ///< now, for words; null when it is nearly the same everywhere
};
/// A half clear colour as it is seen there.
QColor over(const QColor &color, const QColor &ground);
/// The colours behind some words, when they aren't nearly the same everywhere.
QImage spotsOf(const QImage &ground);
/// Marked words lie on their highlight.
Ground groundOfWords(KTextFontBase *font, const Ground &around, const drawing::SchemeColorInterpreter &before, const drawing::SchemeColorInterpreter &now);

inline bool isSolid(const QColor &color) { return color.isValid() && color.alpha() > 127; }
/// As people see a part of it: cropped, and as light as they made it.
QImage sampleOf(const drawing::Fill &picture, const drawing::SchemeColorInterpreter &colors, const QRectF &part);
QColor meanColor(const drawing::Fill &picture, const drawing::SchemeColorInterpreter &colors, const QRectF &part);
/// Of the whole fill, but for pictures.
QColor meanColor(const drawing::FillFetcher &fill);
bool isFilledByStyle(const drawing::AbstractShape *shape);
/// Its own, or in the colour that its style names.
drawing::Fill fillOf(const drawing::AbstractShape *shape);
/// What words on a part of the shape lie on: clear where one sees through it, invalid when nobody knows.
QColor colorAt(const drawing::AbstractShape *shape, const QRectF &part);

/// All that its box covers on the page, turned as it is; EMU.
QRectF coveredBy(const drawing::AbstractShape &shape);
/// A place within another, both of whose sides count as 1.
QRectF within(const QRectF &whole, const QRectF &part);
/// Whether the form of a shape, such as a ring or a long bow, reaches over a point of its box, whose sides count as 1.
bool hasAt(const drawing::AbstractShape *shape, const QPointF &point);
/// Of a line some points, of anything else that is drawn the corners; sides of the page count as 1.
QPolygonF outlineOf(const VynIndividualShape *shape, const QSizeF &page);
/// Words lie on what is behind their middle. Frames and lines, which have an outline, may reach far beyond: they lie on what most of
/// them is on.
bool liesOn(const QRectF &ground, const QRectF &place, const QPolygonF &outline);
/// A bar as thin as a line, which what crosses it doesn't lie on.
bool isThin(const drawing::AbstractShape *shape);
/// Itself, or with its group; what is hidden together with the words is there whenever they are.
bool isHiddenFrom(const drawing::AbstractShape *words, const drawing::AbstractShape *shape);

/// The shapes of a page, for what words lie on.
class ShapesBelow {
public:
    explicit ShapesBelow(ISlideBase *page);
    /// Of that shape's words, or of itself when it has an outline. place: as a part of the page. Invalid when nobody knows.
    Ground groundOf(const drawing::AbstractShape *above, const QRectF &place, const QPolygonF &outline = {});
    bool isCovered(const drawing::AbstractShape *shape, const QRectF &place);

private:
    ISlideBase *m_page;
    const QSizeF m_size;
    std::vector<std::pair<const drawing::AbstractShape *, QRectF>> m_shapes; ///< the lowest one first
    std::unordered_map<const drawing::AbstractShape *, size_t> m_order;
    QImage m_ground;
};
