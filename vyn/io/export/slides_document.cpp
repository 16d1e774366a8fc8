/*
 * Turns a presentation into a word processing document. For each slide, Document gets a heading, a
 * picture and then the texts and tables, and appends them to one body as they come. Meanwhile it
 * collects the links and the lists that the body refers to by id, so these parts can be written
 * only at the end, in finish(). All of it is built in memory and reaches the path in one go.
 */
#include "vyn/io/export/slides_document.h"

#include "core/base/files.h"
#include "core/base/units.h"
#include "core/markup/package.h"
#include "core/markup/xml_writer.h"
#include "core/paint/picture_formats.h"
#include "core/text/numbering.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/written_language.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QBuffer>
#include <QCoreApplication>

#include <algorithm>

using objtable::TableGraphic;

namespace {

// Kinds of numbers as documents for word processing name them, by what each writes for one. All others are "decimal".
struct WordNumbers {
    // The first letter or digit that a kind of numbers writes for 1. It has to be different in
    // each row, as sign() goes through all of them.
    char16_t one;
    const char *name;
};
constexpr WordNumbers kWordNumbers[] = { { u'a', "lowerLetter" }, { u'A', "upperLetter" }, { u'i', "lowerRoman" }, { u'I', "upperRoman" },
    { u'\u4E00', "chineseCounting" }, { u'\u2460', "decimalEnclosedCircle" }, { u'\u2776', "decimalEnclosedCircle" }, { u'\uFF11', "decimalFullWidth" },
    { u'\u05D0', "hebrew1" }, { u'\u0623', "arabicAlpha" }, { u'\u0915', "hindiConsonants" }, { u'\u0905', "hindiVowels" },
    { u'\u0967', "hindiNumbers" }, { u'\u0E01', "thaiLetters" }, { u'\u0E51', "thaiNumbers" } };

constexpr char Main[] = "word/document.xml", Styles[] = "word/styles.xml", Lists[] = "word/numbering.xml";
#define OFFICE "http://schemas.openxmlformats.org/officeDocument/2006/relationships"
#define DRAWING "http://schemas.openxmlformats.org/drawingml/2006/"
#define WORDS "http://schemas.openxmlformats.org/wordprocessingml/2006/main"
#define KIND "application/vnd.openxmlformats-officedocument.wordprocessingml."

// Sizes of letters are in half points and distances in twips: 22 is 11 points, 120 is 6 points.
// "Heading1" is the name that heading() refers to, and its keepNext holds the title on the page of
// the picture below.
constexpr char kStyles[] = "<w:styles xmlns:w=\"" WORDS "\">"
    "<w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val=\"22\"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:after=\"120\"/></w:pPr></w:pPrDefault></w:docDefaults>"
    "<w:style w:type=\"paragraph\" w:default=\"1\" w:styleId=\"Normal\"><w:name w:val=\"Normal\"/></w:style>"
    "<w:style w:type=\"paragraph\" w:styleId=\"Heading1\"><w:name w:val=\"heading 1\"/><w:basedOn w:val=\"Normal\"/><w:next w:val=\"Normal\"/>"
    "<w:pPr><w:keepNext/><w:spacing w:before=\"360\" w:after=\"120\"/><w:outlineLvl w:val=\"0\"/></w:pPr><w:rPr><w:b/><w:sz w:val=\"32\"/></w:rPr></w:style>"
    "<w:style w:type=\"paragraph\" w:styleId=\"Heading2\"><w:name w:val=\"heading 2\"/><w:basedOn w:val=\"Normal\"/><w:next w:val=\"Normal\"/>"
    "<w:pPr><w:keepNext/><w:spacing w:before=\"240\" w:after=\"60\"/><w:outlineLvl w:val=\"1\"/></w:pPr><w:rPr><w:b/><w:sz w:val=\"24\"/></w:rPr></w:style>"
    "</w:styles>";

constexpr int IndentOfLevel = 360; ///< twips

struct List {
    // Must stay apart from all styles that numberText() knows.
    static constexpr int Bullets = -1;
    int style = Bullets;
    int level = 0, first = 1; ///< where its numbers begin
};

/// The sign of a level: its kind and how it is written.
void sign(xml::Writer &x, const List &list, int level)
{
    const bool hasNumbers = list.style != List::Bullets;
    QString text = hasNumbers ? numberText(list.style, 1) : QStringLiteral("\u2022");
    const char *kind = hasNumbers ? "decimal" : "bullet";
    // Only the first letter or digit is the number, and what stands around it is kept. A style
    // that writes "(a)" for 1 becomes "lowerLetter" with the text "(%1)" on level 0 and "(%2)" on
    // level 1.
    const auto one = std::find_if(text.begin(), text.end(), [](QChar c) { return c.isLetterOrNumber(); });
    if (hasNumbers && one != text.end()) {
        for (const WordNumbers &known : kWordNumbers)
            kind = known.one == one->unicode() ? known.name : kind;
        text.replace(int(one - text.begin()), 1, QStringLiteral("%%1").arg(level + 1));
    }
    x.empty("w:numFmt").attribute("w:val", kind);
    x.empty("w:lvlText").attribute("w:val", text);
}

// A list at index i has the abstract id i and the id i + 1, which paragraphs use. So the bullets,
// at index 0, are list 1.
QByteArray numberingPart(const std::vector<List> &lists)
{
    xml::Writer x;
    x.start("w:numbering").attribute("xmlns:w", WORDS);
    for (size_t i = 0; i < lists.size(); ++i) {
        x.start("w:abstractNum").attribute("w:abstractNumId", int(i));
        x.empty("w:multiLevelType").attribute("w:val", "hybridMultilevel");
        // Each list describes all levels with the same sign, but only the level it was made for
        // begins with its own number.
        for (int level = 0; level <= TxMaxLevel; ++level) {
            x.start("w:lvl").attribute("w:ilvl", level);
            x.empty("w:start").attribute("w:val", level == lists[i].level ? lists[i].first : 1);
            sign(x, lists[i], level);
            x.empty("w:lvlJc").attribute("w:val", "left");
            x.start("w:pPr");
            // The sign hangs in the last 360 twips before the text: on level 2 the text begins at
            // 1080 and the sign at 720.
            x.empty("w:ind").attribute("w:left", IndentOfLevel * (level + 1)).attribute("w:hanging", IndentOfLevel);
            x.end();
            x.end();
        }
        x.end();
    }
    // A second loop, because the format wants all descriptions before the first list that refers
    // to one.
    for (size_t i = 0; i < lists.size(); ++i) {
        x.start("w:num").attribute("w:numId", int(i) + 1);
        x.empty("w:abstractNumId").attribute("w:val", int(i));
        x.end();
    }
    return x.finish();
}

// Collects the parts of the document. The calls for content may come in any number and append in
// their order; finish() comes last and once. The device must be open and outlive the object.
class Document {
public:
    explicit Document(QIODevice *device)
        : m_package(device)
    {
        m_body.start("w:document").attribute("xmlns:w", WORDS).attribute("xmlns:r", OFFICE);
        m_body.attribute("xmlns:wp", DRAWING "wordprocessingDrawing").attribute("xmlns:a", DRAWING "main").attribute("xmlns:pic", DRAWING "picture");
        // This element and the one around it stay open while content is added, so each method has
        // to end exactly what it starts.
        m_body.start("w:body");
        // These take the first two ids, so the first picture or link gets rId3.
        m_links.append({ QStringLiteral("rId1"), QStringLiteral(OFFICE "/styles"), QLatin1String(Styles) });
        m_links.append({ QStringLiteral("rId2"), QStringLiteral(OFFICE "/numbering"), QLatin1String(Lists) });
    }

    void heading(const std::vector<MarkedText> &text, bool toLeft) { paragraph(text, toLeft, "Heading1"); }
    /// arePoints: paragraphs can become points of slides again, also those without a sign. False: there are no words.
    bool texts(AbstractTextStream *text, bool arePoints)
    {
        bool hasWords = false;
        // With no stream of this kind the loop doesn't run, and the answer is that there are no
        // words.
        auto *stream = dynamic_cast<KTextStreamBase *>(text);
        TxBeanGCPRange range;
        for (int i = 0; stream && i < stream->GetParaCount(); ++i) {
            zbase::tv_stdptr<KTextParaBase> format;
            if (FAILED(stream->GetCurTextPara(i, format.put(), &range)))
                break;
            // The last character of the range is the end of the paragraph and isn't written. The
            // lower bound keeps an empty range from a negative length.
            const std::vector<MarkedText> words = markedTextsOf(stream, { range.start, qMax(0, range.length - 1) });
            if (std::none_of(words.begin(), words.end(), [](const MarkedText &piece) { return !piece.words.trimmed().isEmpty(); }))
                continue;
            const bool hasSign = format->GetListType(nullptr) != TxNoList;
            // A level of -1 stands for plain text: paragraph() then leaves out the indent and the
            // outline level, and reading the file again doesn't make a point of it.
            paragraph(words, txRunsToLeft(format.get()), nullptr, arePoints || hasSign ? int(format->GetPropA(Pap::Level, nullptr, nullptr)) : -1, hasSign, paragraphNumberAt(stream, range.start));
            hasWords = true;
        }
        return hasWords;
    }
    // Writes the grid of columns first and then the cells row by row. Merged cells need both
    // directions: to the right one cell spans the columns, downwards each row has a cell of its
    // own that continues the one above.
    void table(const TableGraphic *table)
    {
        m_body.start("w:tbl");
        m_body.start("w:tblPr");
        if (table->uses(objtable::RightToLeft))
            m_body.empty("w:bidiVisual");
        m_body.empty("w:tblW").attribute("w:w", 0).attribute("w:type", "auto");
        m_body.start("w:tblBorders");
        for (const char *side : { "w:top", "w:left", "w:bottom", "w:right", "w:insideH", "w:insideV" })
            m_body.empty(side).attribute("w:val", "single").attribute("w:sz", 4);
        m_body.end();
        m_body.end();
        m_body.start("w:tblGrid");
        // As wide as the pictures, the columns among each other as on the slide.
        const objtable::BordersPos &borders = table->columnBorders();
        // In twips. 5400000 EMU are about 8503 twips, so borders at 0, 1000 and 4000 give columns
        // of 2125 and 6377. Needs one border more than there are columns. The lower bound of 1
        // avoids a division by zero.
        const auto width = [&](int from, int to) {
            return int(PictureWidth / (EmuPerTwip * qMax(1, borders.back())) * (borders[size_t(to)] - borders[size_t(from)]));
        };
        for (int column = 0; column < table->getColCount(); ++column)
            m_body.empty("w:gridCol").attribute("w:w", width(column, column + 1));
        m_body.end();
        for (int row = 0; row < table->getRowCount(); ++row) {
            m_body.start("w:tr");
            for (int column = 0; column < table->getColCount(); ++column) {
                const objtable::CellModel *cell = table->slot(row, column);
                const KObjTableCellRange area = table->area(row, column);
                // Already covered by the span of the cell to its left. An area of two rows and two
                // columns thus gives one cell in each row, "restart" in the upper and "continue"
                // in the lower.
                if (area.firstCol < column)
                    continue;
                m_body.start("w:tc");
                m_body.start("w:tcPr");
                m_body.empty("w:tcW").attribute("w:w", width(column, area.endCol)).attribute("w:type", "dxa");
                if (area.colCount() > 1)
                    m_body.empty("w:gridSpan").attribute("w:val", area.colCount());
                if (area.rowCount() > 1)
                    m_body.empty("w:vMerge").attribute("w:val", area.firstRow < row ? "continue" : "restart");
                m_body.end();
                // texts() writes the paragraphs while it is being asked, so the empty one is added
                // only if nothing was written.
                if (!cell || !cell->textFrame() || !cell->textFrame()->hasText() || !texts(cell->textFrame()->textstream(), false))
                    m_body.empty("w:p"); // a cell has at least one
                m_body.end();
            }
            m_body.end();
        }
        m_body.end();
        // Keeps two tables in a row apart, which word processors would otherwise join into one.
        m_body.empty("w:p");
    }
    // Stores the pixels as a PNG part of its own and puts a paragraph into the body that shows it.
    // Body and part are tied together by the id of the link. One running number serves for the
    // name of the part and for the ids in the drawing.
    void picture(const QImage &image, const QString &name)
    {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        zpt::writePixels(image, &file, "png");
        const int number = ++m_pictures;
        const QString part = QStringLiteral("word/media/slide%1.png").arg(number), id = m_links.freeId();
        m_package.add(part, QStringLiteral("image/png"), file.data());
        m_links.append({ id, QStringLiteral(OFFICE "/image"), part });
        // The width is fixed and the height follows from the pixels: 1280 by 720 become 5400000 by
        // 3037500. Both places that state the size have to agree, so both use this.
        const auto extent = [&](const char *element) {
            m_body.empty(element).attribute("cx", int64_t(PictureWidth)).attribute("cy", int64_t(PictureWidth * image.height() / qMax(1, image.width())));
        };
        const auto named = [&](const char *element) { m_body.empty(element).attribute("id", number).attribute("name", name); };
        for (const char *element : { "w:p", "w:r", "w:drawing", "wp:inline" })
            m_body.start(element);
        extent("wp:extent");
        named("wp:docPr");
        m_body.start("a:graphic");
        m_body.start("a:graphicData").attribute("uri", DRAWING "picture");
        m_body.start("pic:pic");
        m_body.start("pic:nvPicPr");
        named("pic:cNvPr");
        m_body.empty("pic:cNvPicPr");
        m_body.end();
        m_body.start("pic:blipFill");
        m_body.empty("a:blip").attribute("r:embed", id);
        m_body.start("a:stretch");
        m_body.empty("a:fillRect");
        m_body.end();
        m_body.end();
        m_body.start("pic:spPr");
        m_body.start("a:xfrm");
        m_body.empty("a:off").attribute("x", 0).attribute("y", 0);
        extent("a:ext");
        m_body.end();
        m_body.start("a:prstGeom").attribute("prst", "rect");
        m_body.empty("a:avLst");
        // Still open are the four elements of the loop above, then graphic, graphicData, pic, spPr
        // and prstGeom. Whoever opens another one has to change the count.
        for (int open = 0; open < 9; ++open) // up to the paragraph
            m_body.end();
    }
    // Lists and links are complete only when no more content comes, so their parts are made here.
    // Nothing may be added afterwards.
    bool finish()
    {
        m_package.add(QLatin1String(Main), QStringLiteral(KIND "document.main+xml"), m_body.finish());
        m_package.add(QLatin1String(Styles), QStringLiteral(KIND "styles+xml"), kStyles);
        m_package.add(QLatin1String(Lists), QStringLiteral(KIND "numbering+xml"), numberingPart(m_lists));
        m_package.setRelationships(QLatin1String(Main), m_links);
        opc::Relationships root;
        root.append({ QStringLiteral("rId1"), QStringLiteral(OFFICE "/officeDocument"), QLatin1String(Main) });
        m_package.setRelationships({}, root);
        return m_package.finish();
    }

private:
    static constexpr double PictureWidth = 5400000; ///< EMU, between usual margins

    /// The id of the list that goes on with this number, or begins with it.
    int numberedList(const ParagraphNumber &number, int level)
    {
        // Each level counts for itself, so points on a deeper level don't interrupt the numbers of
        // the one above.
        Running &running = m_running[level];
        // A new list begins where the number doesn't follow the last one, where it is the first of
        // its own list, or where the style changes. After 1 and 2, a 3 goes on with the list,
        // unless it is a list that starts with 3.
        if (number.shown != running.next || number.shown == number.first || m_lists[size_t(running.id) - 1].style != number.style) {
            m_lists.push_back({ number.style, level, number.shown });
            running.id = int(m_lists.size());
        }
        running.next = number.shown + 1;
        return running.id;
    }
    // Writes either a heading, with a style, or a text, with a level and perhaps a sign. A level
    // of -1 means none. The format prescribes the order of the properties, so a new one has to go
    // in at its place.
    void paragraph(const std::vector<MarkedText> &text, bool toLeft, const char *style, int level = -1, bool hasSign = false, const ParagraphNumber &number = {})
    {
        QString all;
        for (const MarkedText &piece : text)
            all += piece.words;
        m_body.start("w:p");
        if (style || level >= 0 || toLeft) {
            m_body.start("w:pPr");
            if (style) {
                m_body.empty("w:pStyle").attribute("w:val", style);
            } else if (hasSign) {
                m_body.start("w:numPr");
                m_body.empty("w:ilvl").attribute("w:val", level);
                // Signs without a number all share list 1, the bullets.
                m_body.empty("w:numId").attribute("w:val", number.shown ? numberedList(number, level) : 1);
                m_body.end();
            }
            if (toLeft)
                m_body.empty("w:bidi");
            // Points with a sign get their indent from the list; the others need it here, 720
            // twips on level 2 for instance.
            if (level > 0 && !hasSign)
                m_body.empty("w:ind").attribute("w:left", IndentOfLevel * level);
            if (level >= 0)
                m_body.empty("w:outlineLvl").attribute("w:val", level + 1); // points can become slides again
            m_body.end();
        }
        // Found for the whole paragraph, as the direction of a blank or a digit can depend on
        // letters in a neighbouring piece. There is one entry for each character of all pieces,
        // and the iterator moves along with them.
        const std::vector<bool> directions = charactersToLeft(all, toLeft);
        auto direction = directions.begin();
        for (const MarkedText &piece : text) {
            runs(piece, direction);
            direction += piece.words.size();
        }
        m_body.end();
    }
    /// directions: of each character. Some programs turn the words of a run round that holds both.
    void runs(const MarkedText &text, std::vector<bool>::const_iterator directions)
    {
        const TextMarks &marks = text.marks;
        // The address stands among the links of the document, marked as external, and the body
        // holds only its id. All runs of the piece go inside one link element, even if their
        // directions differ.
        const bool isLink = !marks.link.isEmpty();
        if (isLink) {
            const QString id = m_links.freeId();
            m_links.append({ id, QStringLiteral(OFFICE "/hyperlink"), marks.link, true });
            m_body.start("w:hyperlink").attribute("r:id", id);
        }
        for (int at = 0; at < text.words.size();) {
            // Up to the next character of the other direction. "Vitamin C 1 g" before an Arabic
            // word ends at 13, and the blank after it already belongs to the next run.
            const int end = int(std::find(directions + at, directions + text.words.size(), !directions[at]) - directions);
            run(text.words.mid(at, end - at), marks, directions[at]);
            at = end;
        }
        if (isLink)
            m_body.end();
    }
    // Writes words with one look and one direction. Properties are left out where there is nothing
    // to say, and they too have a fixed order.
    void run(const QString &words, const TextMarks &marks, bool toLeft)
    {
        const bool isLink = !marks.link.isEmpty();
        m_body.start("w:r");
        if (toLeft || !(marks == TextMarks())) {
            m_body.start("w:rPr");
            // The second element of each pair is for scripts such as Hebrew and Arabic, which
            // ignore the plain one.
            for (const auto &[isOn, element] : { std::pair { marks.bold, "w:b" }, { marks.bold, "w:bCs" }, { marks.italic, "w:i" }, { marks.italic, "w:iCs" }, { marks.strike, "w:strike" } }) {
                if (isOn)
                    m_body.empty(element);
            }
            // The styles of this document have none for links, so colour and line are set on the
            // run itself.
            if (isLink)
                m_body.empty("w:color").attribute("w:val", "0563C1");
            if (marks.underline || isLink)
                m_body.empty("w:u").attribute("w:val", "single");
            if (marks.position)
                m_body.empty("w:vertAlign").attribute("w:val", marks.position > 0 ? "superscript" : "subscript");
            if (toLeft)
                m_body.empty("w:rtl");
            m_body.end();
        }
        const QStringList lines = words.split(QLatin1Char('\n'));
        for (const QString &line : lines) {
            // Compares places and not words: in "a\na" both lines are equal, and the break between
            // them would get lost.
            if (&line != &lines.first())
                m_body.empty("w:br");
            const QStringList parts = line.split(QLatin1Char('\t'));
            for (const QString &part : parts) {
                if (&part != &parts.first())
                    m_body.empty("w:tab");
                // Runs are cut at any character, so blanks at their ends count. Without this
                // attribute they may be dropped.
                m_body.start("w:t").attribute("xml:space", "preserve");
                m_body.text(part);
                m_body.end();
            }
        }
        m_body.end();
    }

    opc::PackageWriter m_package;
    opc::Relationships m_links;
    xml::Writer m_body;
    int m_pictures = 0;
    std::vector<List> m_lists { List() }; ///< the bullets of all slides, then each list with numbers
    // The list that was last used on a level and the number that would continue it. The id begins
    // with 1 so that it leads to an existing list from the start; no number shown is 0, so the
    // first one always opens a list.
    struct Running {
        int id = 1, next = 0;
    } m_running[TxMaxLevel + 1];
};

/// In one line. False: the slide has none.
bool addTitle(ISlide *slide, Document *document)
{
    const VynIndividualShape *shape = shownTitleOf(slide);
    auto *stream = shape ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
    zbase::tv_stdptr<KTextParaBase> first;
    // Nothing has been written up to here, so the caller can still put another heading.
    if (!stream || FAILED(stream->GetCurTextPara(0, first.put(), nullptr)))
        return false;
    // Without the mark that ends the last paragraph.
    std::vector<MarkedText> title = markedTextsOf(stream, { 0, stream->GetLength() - 1 });
    for (MarkedText &piece : title)
        piece.words.replace(QLatin1Char('\n'), QLatin1Char(' '));
    document->heading(title, txRunsToLeft(first.get()));
    return true;
}

}

HRESULT writeSlidesDocument(IPresentation *presentation, const QString &path)
{
    // In pixels, unlike the width of the same name in Document, which is the size on the page. A
    // slide of 16 to 9 is drawn with 1280 by 720.
    constexpr int PictureWidth = 1280;
    const auto text = [](const char *source) { return QCoreApplication::translate("vyn_vyncore", source); };
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    Document document(&file);
    const QSizeF size = getSlideSizeF(presentation);
    // Ends at the first index without a slide. Hidden slides are written like the others.
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        const QString number = text("Slide %1").arg(i + 1);
        if (!addTitle(slide, &document))
            document.heading({ { number, {} } }, false);
        document.picture(KDrawUtil4IO(slide).image({ PictureWidth, qRound(PictureWidth * size.height() / size.width()) }), number);
        visitSlideTexts(
            slide,
            [&](const drawing::AbstractShape *shape) {
                // Titles are left out because the heading has them already, and headers and
                // footers because they aren't part of what the slide says. Shapes that are no
                // placeholders count as body here, but their paragraphs become points only if they
                // have a sign.
                const VynIndividualShape *placeholder = asPlaceholder(shape);
                const PlaceholderType type = placeholder ? placeholder->placeholderType() : PlaceholderBody;
                const bool isSaid = isTitleType(type) || isHeaderFooterType(type);
                if (!isSaid && shape->textFrame()->hasText())
                    document.texts(shape->textFrame()->textstream(), placeholder);
            },
            [&](const TableGraphic *table) { document.table(table); });
    }
    // The file is touched only after the package is complete; if that fails, whatever is at the
    // path stays.
    return document.finish() ? writeWholeFile(path, file.data()) : E_FAIL;
}
