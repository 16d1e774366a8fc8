#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"

#include <QColor>
#include <QPolygonF>

#include <vector>

class QPainter;
struct IKDocument;

/// What the speaker draws on: a slide, or the dark or white screen over it. Each slide has a board of its own in each colour.
struct InkSheet {
    zbase::tv_stdptr<ISlide> slide;
    QColor board {}; ///< invalid: the slide itself

    friend bool operator==(const InkSheet &a, const InkSheet &b) { return a.slide == b.slide && a.board == b.board; }
};

/// A line that the speaker draws over a slide. Points and widths are parts of the slide's width and height.
struct InkStroke {
    enum Pen { Ballpoint, Felt, Highlighter };
    enum Form { Scribble, Line, Wave, Rectangle };

    InkSheet sheet;
    Pen pen = Ballpoint;
    Form form = Scribble;
    QColor color;
    QPolygonF points {}; ///< as the hand went

    /// Of the slide's width.
    double width() const;
    /// What is seen, in a slide of that size.
    QPolygonF line(const QSizeF &size) const;
};

/// Whether people are asked about it at the end of a show.
bool mayKeepInk(IKDocument *document);

/// All that the speaker has drawn. It lasts as long as the show.
class ShowInk {
public:
    void begin(InkStroke stroke, const QPointF &point);
    /// False unless a stroke was begun.
    bool draw(const QPointF &point);
    void end() { m_drawing = false; }
    /// The last stroke isn't finished.
    bool isDrawing() const { return m_drawing; }
    bool isEmpty() const { return m_strokes.empty(); }
    bool isOn(const InkSheet &sheet) const;
    const std::vector<InkStroke> &strokes() const { return m_strokes; }
    /// All strokes on that slide.
    void erase(const InkSheet &sheet);
    /// The one that lies there; false when there is none.
    bool eraseAt(const InkSheet &sheet, const QPointF &point);
    void paint(QPainter *painter, const InkSheet &sheet, const QRect &place) const;
    /// Puts all strokes on their slides, as one step that can be undone. Boards become slides behind those that they cover.
    void keep(IKDocument *document) const;
    /// The same as part of somebody else's step.
    void put() const;

private:
    std::vector<InkStroke> m_strokes;
    bool m_drawing = false;
};
