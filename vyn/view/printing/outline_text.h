#pragma once
// Plain text on paper: notes beside handouts, and the outline of a presentation.
#include "core/text/text_block.h"

#include <QRectF>

#include <limits>
#include <optional>
#include <vector>

struct ISlideBase;
namespace zpt {
class PainterExt;
}

/// Wrapped lines of one size, in the font that the theme of a page has for texts. Lengths are twips.
class PlainLines {
public:
    PlainLines(ISlideBase *page, const QString &text, double points, bool bold = false, const QColor &ink = Qt::black, bool toLeft = false);
    /// Words that say themselves how they are marked.
    PlainLines(ISlideBase *page, QVector<TxBlock::Run> words, double points, bool bold, const QColor &ink, bool toLeft);
    /// Where nothing wraps.
    double width() const;
    double height(double width) const;
    QVector<double> lineTops(double width) const;
    void draw(zpt::PainterExt *painter, const QRectF &place) const;

private:
    TxBlock block(double width = 0) const;

    QVector<TxBlock::Run> m_words;
    bool m_toLeft; ///< they begin at the right
};

/// A slide as one entry of the outline: its number and a sign, its title, and the text of its contents by level.
class OutlineText {
public:
    /// Shows a number of its own where the slide stands elsewhere than in the presentation.
    explicit OutlineText(ISlideBase *slide, int number = -1, const QColor &ink = Qt::black);
    double width(double most) const; ///< that its words take
    double height(double width) const;
    /// From the title, 0, or a later line on. Those that would leave the place are left out, but one is always drawn.
    void drawOutlineEntry(zpt::PainterExt *painter, const QRectF &place, int from = 0) const;
    static constexpr int End = std::numeric_limits<int>::max();
    /// The first line that drawOutlineEntry leaves out there, or End, and how high those before it are.
    std::pair<int, double> fit(const QSizeF &place, int from) const;

private:
    struct Part {
        PlainLines lines;
        double indent;
        std::optional<PlainLines> sign; ///< a bullet or a number
        bool isEmpty, toLeft;
        mutable double topsAt = -1; ///< the width for which tops holds the lines: each page asks for those of all
        mutable QVector<double> tops {};
    };
    static const QVector<double> &lineTops(const Part &part, double width);
    void add(ISlideBase *slide, const QVector<TxBlock::Run> &words, bool toLeft, bool isTitle, int level, const QString &sign);

    const QColor m_ink;
    PlainLines m_number;
    double m_numberWidth; ///< the same for all slides of a presentation
    std::vector<Part> m_parts;
};
