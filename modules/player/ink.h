#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"

#include <QColor>
#include <QPolygonF>

#include <vector>

class QPainter;
struct IKDocument;

/// A line that the speaker draws over a slide. Points and widths are parts of the slide's width and height.
struct InkStroke {
    enum Pen { Ballpoint, Felt, Highlighter };
    enum Form { Scribble, Line, Wave, Rectangle };

    zbase::tv_stdptr<ISlide> slide;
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
    bool isEmpty() const { return m_strokes.empty() && m_boards.empty(); }
    const std::vector<InkStroke> &strokes() const { return m_strokes; }
    /// All strokes on that slide.
    void erase(ISlide *slide);
    /// The one that lies there; false when there is none.
    bool eraseAt(ISlide *slide, const QPointF &point);
    void paint(QPainter *painter, ISlide *slide, const QRect &place) const;
    /// A dark or white screen is over. What was drawn on it is only kept; the next one is clean.
    void leaveBoard(const QColor &ground, ISlide *behind);
    /// Puts all strokes on their slides, as one step that can be undone. Boards become slides behind those that they covered.
    void keep(IKDocument *document) const;
    /// The same as part of somebody else's step.
    void put() const;

private:
    struct Board {
        QColor ground;
        zbase::tv_stdptr<ISlide> behind;
        std::vector<InkStroke> strokes;
    };

    std::vector<InkStroke> m_strokes;
    std::vector<Board> m_boards;
    bool m_drawing = false;
};
