#pragma once
// Plain text on paper: notes beside handouts, and the outline of a presentation.
#include <QRectF>
#include <QString>

#include <vector>

struct ISlideBase;
namespace zpt {
class PainterExt;
}

/// Wrapped lines of one size. Lengths are twips.
class PlainLines {
public:
    PlainLines(const QString &text, double points, bool bold = false) : m_text(text), m_points(points), m_bold(bold) { }
    double height(double width) const;
    void draw(zpt::PainterExt *painter, const QRectF &place) const;

private:
    double layOut(double width, zpt::PainterExt *painter, const QPointF &at) const;
    QString m_text;
    double m_points;
    bool m_bold;
};

/// A slide as one entry of the outline: its number, its title, and the text of its contents by level.
class OutlineText {
public:
    OutlineText(ISlideBase *slide, int number);
    double height(double width) const;
    void draw(zpt::PainterExt *painter, const QRectF &place) const;

private:
    struct Part {
        PlainLines lines;
        double indent;
    };
    std::vector<Part> m_parts;
};
