#pragma once
// Markup of web pages and office programs as what can stand on slides: texts, tables and pictures.
#include "core/base/byte_source.h"
#include "vyn/io/html/html_style.h"
#include "vyn/tables/model/table_paste.h"

#include <QSizeF>
#include <QUrl>

#include <functional>
#include <memory>

class KTextStreamBase;
namespace drawing {
class AbstractShape;
}

struct HtmlRun {
    QString text;
    HtmlFont font;
};

struct HtmlParagraph {
    /// Continued: below a point, without a sign of its own. Written: its number, such as "1.1", is part of its words.
    enum List { NoList, Bullet, Number, Continued, Written };
    std::vector<HtmlRun> runs;
    int alignment = 0; ///< TxAlign; 0: not said
    double left = 0, firstLine = 0; ///< points
    std::vector<HtmlTab> tabStops;
    List list = NoList;
    int level = 0; ///< of lists, from 0
    int heading = 0; ///< 1: of a chapter, 2: of a part of it and so on; 0: none
    int numbering = 3, firstNumber = 1; ///< as in HtmlStyle
    bool toLeft = false;
};

struct KHtmlTableGrid;

/// What stands below each other on a page.
struct HtmlPiece {
    enum Kind { Text, Table, Picture };
    Kind kind = Text;
    std::vector<HtmlParagraph> paragraphs;
    std::shared_ptr<const KHtmlTableGrid> table;
    QString picture; ///< its address
    QSizeF size; ///< points; empty: as large as the picture is
    size_t after = 0; ///< within a cell: so many of its paragraphs stand before
};

enum class HtmlLook {
    OfTarget, ///< bold and the like stay; sizes, colours and fonts are those of the place it comes to, but for marked cells
    OfTargetAndStates, ///< the same, but cells bring the grounds that tell something
    Emphasised, ///< the same, but words within a line and cells of a new table keep a colour that tells something
    Own
};

/// Works on any thread and holds plain data. Damaged or endless markup gives what can be read of it.
class KImportHtml {
public:
    /// WholePage: but the ways to other pages. Cells: one alone is a table, too, and no text. Figures: tables may be far longer than
    /// a slide can show, such as the hours of a year for a chart.
    enum Wanted { Everything, OnlyText, WholePage, Cells, Figures };
    /// base: where the page lies, so that its pictures are found. None for what was copied.
    explicit KImportHtml(const QString &markup, const QUrl &base = {}, Wanted wanted = Everything);

    const std::vector<HtmlPiece> &pieces() const { return m_pieces; }
    /// Takes the words of the same page in another format where they say more.
    void completeFrom(KImportHtml other);
    /// Plain text from browsers has formulas and prices twice, and no marks in boxes.
    bool isClearerThanPlain() const { return m_isClearer; }
    /// There was more than is read of any page.
    bool isCut() const { return m_isCut; }
    /// Null for what isn't there, lies on the web or outside of the page's folder. `size` gets points.
    zbase::ByteSourcePtr importImage(const HtmlPiece &piece, QSizeF *size = nullptr) const;
    /// Of a picture that lies beside the page, but perhaps never came with it; empty for others.
    QString fileToAskFor(const HtmlPiece &piece, QSizeF *size) const;
    /// Of a picture on the web; empty for others.
    QString webAddress(const HtmlPiece &piece) const;

private:
    std::vector<HtmlPiece> m_pieces;
    const QUrl m_base;
    bool m_isClearer = false, m_isCut = false;
};

/// As part of the caller's step. Answers how many characters came in; negative: none could.
int insertText(KTextStreamBase *text, int position, const std::vector<HtmlParagraph> &paragraphs, HtmlLook look);
/// Its cells, which may outlive the piece.
objtable::CellBlock cellsOf(const HtmlPiece &table, HtmlLook look);
/// Puts what cells hold beside text over them, once the table stands in its place. make: a shape of the piece, or null.
void placeOverCells(const HtmlPiece &table, drawing::AbstractShape *shape, const std::function<drawing::AbstractShape *(const HtmlPiece &)> &make);
/// People read slides from afar: the smallest letters get 18 points, and all others grow or shrink with them.
void normaliseHtmlFontSizes(std::vector<HtmlParagraph> *paragraphs);
