#pragma once
// Sets an equation: a pure function of its text, its formats and the width.
#include "core/maths/math_tree.h"
#include "core/text/math_face.h"

#include <QColor>
#include <QPainterPath>

namespace omath {

/// What a run of an equation looks like, with everything resolved.
struct Look {
    double size = 360; ///< twips
    QColor color;
    bool bold = false, italic = true, underline = false, strike = false;
    bool isText = false; ///< words, in their own font
    QString family;
    int script = 0;

    bool operator==(const Look &o) const
    {
        return size == o.size && color == o.color && bold == o.bold && italic == o.italic && underline == o.underline
            && strike == o.strike && isText == o.isText && family == o.family && script == o.script;
    }
};

/// All that a layout depends on. Positions count from the equation's start.
struct Source {
    struct Run {
        int length = 0;
        Look look;
        QString structure;
        bool breaks = false; ///< a line ends before it
        bool aligns = false; ///< stands under those of other lines

        bool operator==(const Run &o) const
        {
            return length == o.length && look == o.look && structure == o.structure && breaks == o.breaks
                && aligns == o.aligns;
        }
    };
    QString text;
    QVector<Run> runs;
    MathPlace place = InlineMath;
    double width = 0; ///< of the text; 0: no line ends
    bool isPrompt = false; ///< says "Type equation here."
    bool endsWithOperator = false; ///< lines broken at one; else the next line begins with it

    bool operator==(const Source &o) const
    {
        return text == o.text && runs == o.runs && place == o.place && width == o.width
            && isPrompt == o.isPrompt && endsWithOperator == o.endsWithOperator;
    }
    List tree() const;
};

struct Ink {
    QPainterPath path;
    QPointF at;
    double scaleX = 1, scaleY = 1;
    QColor color; ///< invalid: that of the equation
    bool isHint = false; ///< boxes of empty arguments: seen while editing, not on paper
    /// What it and those behind it say, so that it can be found in documents, and the size of these letters.
    QString words = {};
    double em = 0;
};

/// A place for the caret.
struct Stop {
    int position = 0;
    double x = 0, top = 0, bottom = 0;
};

/// Something set, from its left end on the baseline. y points down.
struct Box {
    double width = 0, ascent = 0, descent = 0;
    double italic = 0; ///< how far the top leans out to the right
    double accent = -1; ///< where an accent has its middle; negative: in the middle
    std::vector<Ink> inks;
    std::vector<Stop> stops;

    void say(const QString &words, double em);
    /// Takes over what the other holds, and leaves it its measures: large equations are built without copies.
    void add(Box &other, double x, double y);
    void grow(double up, double down);
};

class Layout final : public IMathLayout {
public:
    Layout(const Source &source, int start);

    const Source &source() const { return m_source; }
    int start() const { return m_start; }
    void setStart(int start) { m_start = start; }

    int lineCount() const override { return int(m_lines.size()); }
    MathBox box(int line) const override;
    int lineAt(int position) const override;
    void paint(QPainter *painter, QPointF baseline, int line, const MathPaintContext &context) const override;
    int positionAt(QPointF point, int line, bool *after) const override;
    QRectF caretRect(int position) const override;
    int nextPosition(int position, MoveDirection direction) const override;
    QVector<QRectF> selectionRects(int start, int end, int line) const override;

private:
    struct Line {
        Box box;
        double x = 0; ///< of the box in its line
        double width = 0;
    };
    const Stop *stopAt(int position, int *line = nullptr) const;

    Source m_source;
    List m_tree;
    int m_start;
    QColor m_color; ///< of most of it
    std::vector<Line> m_lines;
};

/// Sets the lines of an equation. `breaks` tells where they begin.
std::vector<Box> setLines(const Source &source, const List &tree);

}
