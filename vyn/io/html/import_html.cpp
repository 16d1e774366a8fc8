/*
 * Turns HTML markup into a list of pieces for slides: texts, pictures and tables in the order of
 * the page. The constructor first lets prepared() rewrite the markup as plain text, which also
 * collects the style sheets, then libxml2 parses it and a Walker goes through the tree with a
 * stack of styles instead of recursion. Cells and captions get a Walker of their own that writes
 * to a separate list. Pictures in the text are just named at first and importImage() reads them
 * later; those in cells are read at once because their size decides the height of rows. Limits on
 * depth, elements, pieces and cells bound the work for huge pages.
 */
#include "vyn/io/html/import_html.h"

#include "core/app/dialog/message_box.h"
#include "core/base/files_beside.h"
#include "core/base/real_path.h"
#include "core/paint/variant_image.h"
#include "core/runtime/number_format.h"
#include "core/text/fonts.h"
#include "core/text/text_ids.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/io/html/drawings.h"
#include "vyn/io/html/html_table.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <iterator>
#include <numeric>

#include <libxml/HTMLparser.h>

namespace {

// A page may have a million of each.
constexpr size_t MostDepth = 256, MostPieces = 200, MostParagraphs = 20000, MostElements = 150000, MostMarks = 600000;
// Cells from row index 300 or column index 75 on are dropped and the table's isCut is set. A
// Walker that has more than three tables around it turns to OnlyText, so tables become grids four
// deep, and what is nested further comes as lines with tabs.
constexpr int MostRows = 300, MostColumns = 75, MostTables = 3; // the last: in each other
// Takes the place of MostRows when Figures are wanted.
constexpr int MostRowsOfFigures = 100000;
// 100000 rows of 75 columns would be 7.5 million cells, so the cells have a limit of their own
// besides those of rows and columns.
constexpr size_t MostCells = 400000, MostMarksOfFigures = 8000000;

using Names = QSet<QString>;

// Names that end the line around them by themselves. A style can make other elements blocks
// through isBlock, but it can't make one of these stand within a line.
const Names &blocks()
{
    static const Names names { "address", "article", "aside", "blockquote", "body", "caption", "center", "dd", "details", "div", "dl", "dt", "fieldset",
        "figcaption", "figure", "footer", "form", "h1", "h2", "h3", "h4", "h5", "h6", "header", "hr", "li", "main", "nav", "ol", "p", "pre",
        "section", "summary", "table", "tbody", "td", "tfoot", "th", "thead", "tr", "ul" };
    return names;
}

/// Elements whose text nobody sees.
const Names &leftOut()
{
    // The parser takes a list right at the beginning for a part of the head.
    static const Names names { "audio", "canvas", "iframe", "map", "noscript", "object", "script", "select", "style", "svg", "template",
        "textarea", "title", "video", "xml" };
    return names;
}

// libxml2 keeps its strings as UTF-8, whatever the page was written in.
QString textOf(const xmlChar *text) { return QString::fromUtf8(reinterpret_cast<const char *>(text)); }
// Empty for texts, comments and the document itself, so callers may compare names without asking
// for the type first. Gives "ul" for the "x-ul" that prepared() wrote.
QString nameOf(const xmlNode *node)
{
    const QString name = node->type == XML_ELEMENT_NODE ? textOf(node->name) : QString();
    return name.startsWith(QLatin1String("x-")) ? name.mid(2) : name; // see prepared()
}

// Empty for an attribute that is missing as well as for one without a value; where the difference
// counts, ask hasAttribute().
QString attributeOf(const xmlNode *node, const char *name)
{
    for (const xmlAttr *attribute = node->properties; attribute; attribute = attribute->next) {
        if (!qstrcmp(reinterpret_cast<const char *>(attribute->name), name))
            return attribute->children && attribute->children->content ? textOf(attribute->children->content) : QString();
    }
    return {};
}

// For attributes that count by being there, such as "hidden" and "checked", whose value may be
// empty.
bool hasAttribute(const xmlNode *node, const char *name)
{
    const xmlAttr *attribute = node->properties;
    while (attribute && qstrcmp(reinterpret_cast<const char *>(attribute->name), name))
        attribute = attribute->next;
    return attribute;
}

/// The next node in the order of the page, without leaving `top`.
const xmlNode *following(const xmlNode *node, const xmlNode *top, bool goesInside)
{
    // Without goesInside all that the node holds is passed over, as buildTableGrid() does with
    // cells, whose content gets a Walker of its own.
    if (goesInside && node->children)
        return node->children;
    // The climb ends at `top` even where that has a next sibling; otherwise a search in one cell
    // would run on into the next.
    while (node != top && !node->next)
        node = node->parent;
    return node == top ? nullptr : node->next;
}

/// Where a picture of a page lies that it may name; empty where there is none.
QString fileOfPicture(QString reference, const QUrl &base)
{
    // 256 MiB. Larger files are treated as if they weren't there.
    constexpr qint64 Largest = 256 << 20;
    // Has to be asked before the next line, where replace() changes `reference` itself.
    const bool isNearby = isRelativeReference(reference);
    const QUrl address(reference.replace('\\', '/')); // as office programs write them
    // toLocalFile() is empty for addresses of the web, so the file isn't found and the result is
    // empty, too.
    const QFileInfo file(isNearby ? base.resolved(address).toLocalFile() : address.toLocalFile());
    // Copied markup has an empty base, which is no local file, so nothing on the disk is looked up
    // for it, whatever the reference says.
    const bool isThere = base.isLocalFile() && liesBeside(file.filePath(), QFileInfo(base.toLocalFile()).path()) && file.isFile() && file.size() <= Largest;
    return isThere ? file.filePath() : QString();
}

/// Pages only have what was saved with them: in a folder of their name, or beside them by office programs. All else that lies there may be people's own,
/// and its name guessed.
bool belongsToPage(const QString &picture, const QFileInfo &page)
{
    // Matched against what follows the page's path without its last ending. For "report.html",
    // "report_files/image1.png" leaves "_files/image1.png" and "report_html_m1.png" leaves
    // "_html_m1.png", which both fit; "reports_files/a.png" leaves "s_files/a.png" and doesn't.
    static const QRegularExpression ending(QStringLiteral("^([_.]files|[_.-]Dateien|_fichiers|_archivos|_arquivos|_ficheiros|_file|_bestanden|_pliki)/|^_html_\\w+\\.\\w+$"));
    // The two are compared as plain text, so both go through placeWithoutLinks() first; a folder
    // that is written in two ways would not match. completeBaseName() takes off just the last
    // ending: "a.b.html" gives "a.b".
    const QString real = placeWithoutLinks(picture), start = placeWithoutLinks(page.path()) + QLatin1Char('/') + page.completeBaseName();
    const bool isNamedSo = real.startsWith(start) && ending.match(real.mid(start.size())).hasMatch() && !hasOlderName(picture);
    // Another page that was sent later may have the name of one that people saved themselves, wherever they put it. They are asked then, but for
    // scripts, which make pages anew with old pictures.
    return isNamedSo && (cameTogether(picture, page.filePath()) || (isUnattended() && !isForArrivals(page.path())));
}

// Asks belongsToPage() twice: for the path before anything is opened, and then for the place that
// fileSource() reports in `real`. If either answer is no, the result is empty.
QByteArray localPicture(const QString &reference, const QUrl &base)
{
    const QString path = fileOfPicture(reference, base);
    const QFileInfo page(base.toLocalFile());
    QString real;
    const zbase::ByteSourcePtr bytes = belongsToPage(path, page) ? zbase::fileSource(path, &real) : nullptr;
    return bytes && belongsToPage(real, page) ? bytes->read() : QByteArray();
}

/// What the start of an element says. The parser holds each attribute against all others, and nobody means so many.
QStringRef usedAttributes(const QStringRef &all)
{
    // Counted by the blanks between attributes, so that several blanks in a row each count as one
    // more.
    constexpr int Most = 1000;
    QChar quote, before;
    int count = 0;
    // More than 1000 attributes need more than 2000 characters, a blank and a letter for each, so
    // shorter starts are returned without being looked through.
    for (int i = 0; all.size() > 2 * Most && i < all.size(); ++i) {
        const QChar c = all[i];
        if (!quote.isNull())
            quote = c == quote ? QChar() : quote;
        else if ((c == QLatin1Char('"') || c == QLatin1Char('\'')) && before == QLatin1Char('='))
            quote = c;
        else if (c.isSpace() && ++count > Most)
            return all.left(i);
        // Blanks don't replace it: in a = "b c" the quote still counts as standing right behind
        // the "=".
        before = c.isSpace() ? before : c;
    }
    return all;
}

/// Office programs write conditions and names with colons, which the parser would take for blocks. Style sheets go to `rules`.
QString prepared(const QString &markup, const QUrl &base, size_t mostMarks, QString *rules)
{
    QString result;
    size_t drawings = 0, marks = 0;
    // What all drawings use comes into each of them. Who pastes some waits without a word; pages that are opened have Cancel.
    const int shared = base.isEmpty() ? 12 << 20 : 64 << 20;
    // In characters. Once the result is longer than this, further drawings are left out: pasted
    // markup of a million characters has 1000000 + 12582912, so it may reach about 13.6 million.
    const qint64 most = qint64(markup.size()) + shared;
    PageDrawings drawn(markup, shared);
    int end = -1; ///< of the last element's start
    result.reserve(markup.size());
    // Gives the length of the markup where the end is missing. Callers then add up to 3, so `at`
    // may lie behind the end; the loop's condition takes that for done, and midRef() gives nothing
    // from there.
    const auto skipTo = [&](int from, const char *end) {
        const int at = markup.indexOf(QLatin1String(end), from, Qt::CaseInsensitive);
        return at < 0 ? markup.size() : at;
    };
    // Each turn copies the text up to the next "<" and then deals with what begins there. When the
    // marks are used up, the rest of the markup is dropped.
    for (int at = 0; at < markup.size() && ++marks < mostMarks;) {
        const int open = markup.indexOf('<', at);
        // With no "<" left, -1 takes all that remains.
        result += markup.midRef(at, open < 0 ? -1 : open - at);
        if (open < 0)
            break;
        const QStringRef rest = markup.midRef(open, 10);
        if (rest.startsWith(QLatin1String("<!--"))) {
            at = skipTo(open + 4, "-->") + 3;
        } else if (rest.startsWith(QLatin1String("<![")) || rest.startsWith(QLatin1String("<?"))) {
            // Just the mark goes and what stands between two such marks stays, while a condition
            // that is written as a comment goes with all it holds.
            at = skipTo(open, ">") + 1;
        } else if (rest.startsWith(QLatin1String("<style"), Qt::CaseInsensitive)) {
            const int from = skipTo(open, ">") + 1;
            // `at` stays in front of the end tag, which the next turn copies like any other. Alone
            // it does nothing, as the parser passes over ends without a start. The same holds for
            // scripts and for drawings that are skipped.
            at = skipTo(from, "</style");
            *rules += markup.midRef(from, at - from);
        } else if (rest.startsWith(QLatin1String("<script"), Qt::CaseInsensitive)) {
            at = skipTo(open, "</script");
        } else if (rest.startsWith(QLatin1String("<svg"), Qt::CaseInsensitive) && open + 4 < markup.size() && !markup[open + 4].isLetterOrNumber()) {
            // Drawings count even when they are left out. asPicture() gets `at` to move it on, as
            // nothing else in this branch does.
            if (++drawings <= MostPieces && result.size() <= most)
                result += drawn.asPicture(open, [&base](const QString &address) { return localPicture(address, base); }, &at);
            else
                at = skipTo(open, "</svg");
        } else {
            // From here `at` points to the name, behind "<" or "</", so that starts and ends are
            // renamed alike and still match each other.
            at = markup.midRef(open + 1, 1) == QLatin1String("/") ? open + 2 : open + 1;
            result += markup.midRef(open, at - open);
            // The parser ends a list where another one begins right inside of it, but not elements that it doesn't know.
            const QStringRef name = markup.midRef(at, 2);
            // The name must end after two letters, or else any longer name that begins with "ul"
            // or "ol" would be taken for a list.
            const bool isWhole = at + 2 >= markup.size() || !markup[at + 2].isLetter();
            if (isWhole && (!name.compare(QLatin1String("ul"), Qt::CaseInsensitive) || !name.compare(QLatin1String("ol"), Qt::CaseInsensitive)))
                result += QLatin1String("x-");
            // Copies the name and turns its colons into hyphens: "o:p" becomes "o-p". Colons in
            // attributes stay, because the loop stops at the first blank.
            for (; at < markup.size() && !markup[at].isSpace() && markup[at] != '>'; ++at)
                result += markup[at] == ':' ? QChar('-') : markup[at];
            // Kept from turn to turn and searched again just when `at` has passed it. Without any
            // ">" it becomes the length of the markup, so that thousands of "<" don't each look
            // through all the rest.
            end = end < at ? skipTo(at, ">") : end; // which may be missing for all that follow
            // Where nothing has to be cut, `at` stays behind the name, and the next turn copies
            // the attributes together with the text up to the next "<".
            if (const QStringRef all = markup.midRef(at, end - at), used = usedAttributes(all); used.size() < all.size()) {
                result += used;
                at = end;
            }
        }
    }
    return result;
}

/// Null when they are no picture. `size` gets points.
zbase::ByteSourcePtr measured(const QByteArray &bytes, const HtmlPiece &piece, QSizeF *size)
{
    const zpt::VariantImage picture = zpt::VariantImage::fromRawData(bytes);
    // `size` stays as it was for bytes that are no picture.
    if (picture.isNull())
        return nullptr;
    // Callers that don't care for the size pass null. `size` may also be that of the piece itself,
    // as in importCellContent(); then the lines below just fill in what it didn't say.
    if (size) {
        const double width = picture.widthIn(zpt::LengthUnit::Point), height = picture.heightIn(zpt::LengthUnit::Point);
        *size = piece.size;
        // A picture of 200 by 100 points whose piece says just a height of 50 gets a width of 50 *
        // 200 / 100 = 100. Where neither is said it gets its own width.
        if (size->width() <= 0)
            size->setWidth(size->height() > 0 && height > 0 ? size->height() * width / height : width);
        // Comes second because it needs the width from above: for the same picture a width of 50
        // gives a height of 25, and its own width of 200 gives 100.
        if (size->height() <= 0)
            size->setHeight(width > 0 ? size->width() * height / width : height);
    }
    return zbase::byteSource(bytes);
}

/// Null for what can't be had.
zbase::ByteSourcePtr readImage(const HtmlPiece &piece, const QUrl &base, QSizeF *size)
{
    const QString &address = piece.picture;
    QByteArray bytes;
    if (address.startsWith(QLatin1String("data:"), Qt::CaseInsensitive)) {
        // In front of the comma stands how the content is packed, behind it the content. Without a
        // comma the bytes stay empty.
        const int comma = address.indexOf(',');
        const QByteArray content = address.mid(comma + 1).toLatin1();
        // Content in base64 may have its "+" and "/" written with percent signs, so these are
        // decoded first.
        const bool isPacked = address.leftRef(comma).endsWith(QLatin1String(";base64"), Qt::CaseInsensitive);
        if (comma > 0)
            bytes = isPacked ? QByteArray::fromBase64(QByteArray::fromPercentEncoding(content)) : QByteArray::fromPercentEncoding(content);
    } else {
        // Nothing is loaded from the web here: fileOfPicture() finds no file for such an address.
        // webAddress() hands it out instead.
        bytes = localPicture(address, base);
    }
    return measured(bytes, piece, size);
}

/// A formula as people type it: "E=mc^2".
QString formulaText(const xmlNode *node, int depth = 0)
{
    // This method calls itself for each level, and the parser is told to accept very deep nesting.
    constexpr int Deepest = 64;
    const QString name = nameOf(node);
    // Annotations say the same formula again in another notation, so it would be read twice.
    if (depth > Deepest || name.startsWith(QLatin1String("annotation")))
        return {};
    if (name == QLatin1String("mspace"))
        return QStringLiteral(" ");
    QStringList parts;
    // An element gives a part even when it is empty, so that the places stay right: part 0 is the
    // base, the next ones are what stands below or above it. Blank text between the elements gives
    // none.
    for (const xmlNode *child = node->children; child; child = child->next) {
        if (child->type == XML_ELEMENT_NODE)
            parts.append(formulaText(child, depth + 1));
        else if (child->type == XML_TEXT_NODE && !xmlIsBlankNode(child))
            parts.append(textOf(child->content).simplified());
    }
    // Puts brackets around what has more than one character and isn't a plain number: "12" and "n"
    // stay, "n+1" becomes "(n+1)", so that a power reads "x^(n+1)". A part that is missing is
    // empty.
    const auto whole = [&parts](int i) {
        const QString part = parts.value(i);
        const bool isOne = part.size() < 2 || std::all_of(part.begin(), part.end(), [](QChar c) { return c.isDigit(); });
        return isOne ? part : QLatin1Char('(') + part + QLatin1Char(')');
    };
    if (name == QLatin1String("mfrac")) {
        // A thickness that begins with 0 means numbers above each other without a stroke, as in
        // binomials. They get a broken bar, so that nobody reads a division.
        const bool hasLine = !attributeOf(node, "linethickness").startsWith('0');
        return whole(0) + (hasLine ? QChar('/') : QChar(0xA6)) + whole(1);
    }
    if (name == QLatin1String("mfenced"))
        return QLatin1Char('(') + parts.join(',') + QLatin1Char(')');
    // A mean or a vector, not a power
    static const QHash<QString, QChar> accents { { "\u00af", 0x305 }, { "\u203e", 0x305 }, { "\u2015", 0x305 }, { "^", 0x302 }, { "\u02c6", 0x302 }, { "~", 0x303 },
        { "\u02dc", 0x303 }, { "\u2192", 0x20D7 }, { "\u20d7", 0x20D7 }, { "\u02d9", 0x307 }, { "\u00a8", 0x308 } };
    // A combining character joins just the one letter before it, so longer bases don't come in
    // here; they are written with "^" by the next case.
    if (name == QLatin1String("mover") && parts.value(0).size() == 1 && accents.contains(parts.value(1)))
        return parts[0] + accents[parts[1]];
    if (name == QLatin1String("msup") || name == QLatin1String("mover"))
        return parts.value(0) + QLatin1Char('^') + whole(1);
    if (name == QLatin1String("msub") || name == QLatin1String("munder"))
        return parts.value(0) + QLatin1Char('_') + whole(1);
    if (name == QLatin1String("msubsup") || name == QLatin1String("munderover"))
        return parts.value(0) + QLatin1Char('_') + whole(1) + QLatin1Char('^') + whole(2);
    // The base comes first in the markup and the degree second, but the text wants the degree
    // first: the cube root of x is "√(3&x)".
    if (name == QLatin1String("mroot"))
        return QStringLiteral("√(%1&%2)").arg(parts.value(1), parts.value(0));
    // Rows are parted by semicolons and their cells by commas: "1, 2; 3, 4".
    const QString all = parts.join(name == QLatin1String("mtable") ? QStringLiteral("; ") : name == QLatin1String("mtr") ? QStringLiteral(", ") : QString());
    return name == QLatin1String("msqrt") ? QStringLiteral("√(%1)").arg(all) : all;
}

/// Pages write formulas and prices twice: drawn with letters, and beside that for programs that read them out.
bool isDrawing(const xmlNode *node) { return attributeOf(node, "aria-hidden") == QLatin1String("true"); }

// Also true when the node is the formula itself.
bool holdsFormula(const xmlNode *node)
{
    const xmlNode *at = node;
    while (at && nameOf(at) != QLatin1String("math"))
        at = following(at, node, true);
    return at;
}

/// What is there to be read, also from a picture.
QString wordsOf(const xmlNode *node)
{
    QString words;
    for (const xmlNode *at = node; at; at = following(at, node, true))
        words += at->type == XML_TEXT_NODE ? textOf(at->content) : nameOf(at) == QLatin1String("img") ? attributeOf(at, "alt") : QString();
    return words.trimmed();
}

/// Of a box that people tick; empty for anything else.
QString tickOf(const xmlNode *node)
{
    const QString name = nameOf(node);
    const bool isPicture = name == QLatin1String("img") && attributeOf(node, "aria-roledescription") == QLatin1String("checkbox");
    if (!isPicture && (name != QLatin1String("input") || attributeOf(node, "type").compare(QLatin1String("checkbox"), Qt::CaseInsensitive)))
        return {};
    // For a real box the attribute counts by being there, whatever its value; a picture of a box
    // says it in its other text.
    const bool isTicked = isPicture ? attributeOf(node, "alt") == QLatin1String("checked") : hasAttribute(node, "checked");
    return isTicked ? QStringLiteral("\u2611 ") : QStringLiteral("\u2610 ");
}

// Compares the whole text with its blank, so a run that has gone on with words behind the box is
// none. open() relies on that to keep a line going just while the box stands alone in it.
bool isTick(const QString &text) { return text == QStringLiteral("\u2611 ") || text == QStringLiteral("\u2610 "); }

/// Pages hold places with nothing until a picture is needed.
QString pictureAddress(const xmlNode *node)
{
    constexpr int Nothing = 200;
    const QString address = attributeOf(node, "src").trimmed();
    // Divided at a comma with a blank behind it, because addresses may have commas of their own.
    const QStringList sizes = attributeOf(node, "srcset").split(QStringLiteral(", "), Qt::SkipEmptyParts);
    const bool isPlace = address.isEmpty() || (address.startsWith(QLatin1String("data:image/gif")) && address.size() < Nothing);
    // The last of the list is taken for the largest.
    const QString largest = sizes.isEmpty() ? attributeOf(node, "data-src") : sizes.last();
    // An entry such as "b.png 2x" has the address in front of the blank. A real address in "src"
    // wins over all others.
    return isPlace && !largest.isEmpty() ? largest.trimmed().section(' ', 0, 0) : address;
}

/// Messengers write faces and the like as pictures.
bool isSign(const QString &text)
{
    static const QRegularExpression form(QStringLiteral("^(:[\\w+-]+:|[^\\w\\s]{1,16})$"), QRegularExpression::UseUnicodePropertiesOption);
    // Signs below U+2000, such as "!" or "©", don't count, so a picture that is described by one
    // of them stays a picture. The match comes first, which also keeps text[0] from an empty text.
    return form.match(text).hasMatch() && (text[0] == ':' || text[0] > QChar(0x2000));
}

// Climbs to the nearest block and looks for any text there that isn't blank. A face that stands
// alone in its block therefore stays a picture.
bool isAmongWords(const xmlNode *node)
{
    const xmlNode *line = node->parent;
    while (line && line->parent && !blocks().contains(nameOf(line)))
        line = line->parent;
    const xmlNode *at = line;
    while (at && (at->type != XML_TEXT_NODE || xmlIsBlankNode(at)))
        at = following(at, line, true);
    return at;
}

/// What stands around an element without being written: quotes, and for the reading of an Asian word, which pages print above it,
/// brackets. Some bring their own for those who can't.
QString signsAround(const xmlNode *node)
{
    // The first character is written by open() before the content, the rest by close() behind it.
    if (nameOf(node) == QLatin1String("q"))
        return QStringLiteral("\u201c\u201d");
    if (nameOf(node) != QLatin1String("rt"))
        return {};
    // libxml2 takes a node here that isn't const, though it doesn't change it.
    auto *const reading = const_cast<xmlNode *>(node);
    // With "rp" beside it the page has brackets as text already, and they would come twice.
    for (const xmlNode *beside : { xmlPreviousElementSibling(reading), xmlNextElementSibling(reading) }) {
        if (beside && nameOf(beside) == QLatin1String("rp"))
            return {};
    }
    return QStringLiteral("()");
}

/// The style sheets of a page, for its elements.
class PageRules {
public:
    explicit PageRules(const QString &rules) { m_sheet.add(rules); }

    void apply(HtmlStyle *style, const xmlNode *node) const
    {
        m_sheet.apply(style, namesOf(node).inOrder, [&] {
            // Made when the sheet asks for it, since most of the work would be in vain for rules
            // that name a single element. Ends at the document node, which is no element.
            KImportProperty::Around around;
            for (const xmlNode *above = node->parent; above && above->type == XML_ELEMENT_NODE && around.size() < MostDepth; above = above->parent)
                around.push_back(namesOf(above).all);
            return around;
        });
    }

private:
    // Within this class it hides the Names from above. The order decides which rules count more,
    // the set is for finding a name among the elements around.
    struct Names {
        QStringList inOrder;
        QSet<QString> all;
    };
    Names namesOf(const xmlNode *node) const
    {
        constexpr int Most = 1000; // those around the next elements are among them
        if (const auto known = m_names.constFind(node); known != m_names.constEnd())
            return *known;
        // Thrown away as a whole. Callers have copies, so clearing doesn't touch what they already
        // hold.
        if (m_names.size() >= Most)
            m_names.clear();
        const QStringList names = KImportProperty::namesOf(nameOf(node), attributeOf(node, "class"), attributeOf(node, "id"));
        return *m_names.insert(node, { names, QSet<QString>(names.begin(), names.end()) });
    }

    KImportProperty m_sheet;
    // The keys are addresses of nodes, so one PageRules serves one parsed document.
    mutable QHash<const xmlNode *, Names> m_names;
};

// Turns what stands inside of one node into pieces. m_styles has the styles of the open elements,
// the first being the one that walk() was given. open() leaves a new style in m_opened, walk()
// puts it on the stack, and close() takes it off. Letters gather in m_current until endParagraph()
// moves them to m_pieces, followed by the pictures that were met in the same line.
class Walker {
public:
    /// `tables`: around this one.
    Walker(const PageRules &rules, const QUrl &base, KImportHtml::Wanted wanted, std::vector<HtmlPiece> *pieces, int tables = 0)
        : m_rules(rules)
        , m_base(base)
        , m_wanted(tables > MostTables ? KImportHtml::OnlyText : wanted)
        , m_onlyText(m_wanted == KImportHtml::OnlyText)
        , m_mostRows(m_wanted == KImportHtml::Figures ? MostRowsOfFigures : MostRows)
        , m_tables(tables)
        , m_pieces(*pieces)
    {
    }

    void walk(const xmlNode *top, const HtmlStyle &style)
    {
        m_styles = { style };
        size_t deeper = 0; // levels that look like the one where we stopped counting
        const xmlNode *node = top->children;
        // Each limit ends the walk with a node left over, which m_isCut tells below.
        while (node && ++m_elements < MostElements && m_paragraphs < MostParagraphs && m_pieces.size() < MostPieces) {
            bool goesInside = false;
            if (node->type == XML_TEXT_NODE || node->type == XML_CDATA_SECTION_NODE)
                importTextRun(textOf(node->content));
            else if (node->type == XML_ELEMENT_NODE)
                goesInside = m_styles.size() < MostDepth ? open(node) : !leftOut().contains(nameOf(node));
            // With 256 styles on the stack elements are no longer opened; their text is still read
            // in the last style. `deeper` counts these levels, so that close() doesn't take off
            // styles that were never put there.
            if (goesInside && m_styles.size() >= MostDepth)
                ++deeper;
            else if (goesInside)
                m_styles.push_back(m_opened);
            if (goesInside && node->children) {
                node = node->children;
                continue;
            }
            // An element without children is closed at once, since the climb below closes just the
            // parents.
            if (goesInside)
                close(node, &deeper);
            // Leaves all elements that end here, from the inside out. `top` isn't closed, as it
            // was not opened here either.
            while (!node->next && node->parent != top) {
                node = node->parent;
                close(node, &deeper);
            }
            node = node->next;
        }
        m_isCut = node;
        // The last line may have no block that ends it.
        endParagraph();
    }

    bool isClearerThanPlain() const { return m_isClearer; }
    bool isCut() const { return m_isCut; }

private:
    void close(const xmlNode *node, size_t *deeper)
    {
        // Has to be known before the style is taken off. Within the levels that are just counted
        // the last style belongs to another element, so there the name decides alone.
        const bool isBlock = blocks().contains(nameOf(node)) || (!*deeper && m_styles.back().isBlock);
        if (*deeper > 0)
            --*deeper;
        else if (m_styles.size() > 1)
            m_styles.pop_back();
        // By now the last style is that of the element around, the same that open() used for the
        // first sign.
        append(signsAround(node).mid(1), m_styles.back().font);
        if (isBlock && !isInRow(node))
            endParagraph();
    }

    /// True for what is said elsewhere, or to nobody who looks.
    bool isUnseen(const xmlNode *node)
    {
        // The neighbours decide, as the two ways of writing a formula or price stand side by side.
        const xmlNode *const beside[] = { xmlPreviousElementSibling(const_cast<xmlNode *>(node)), xmlNextElementSibling(const_cast<xmlNode *>(node)) };
        const bool isForListeners = m_opened.isForListeners();
        // Of the two writings one should stay. The drawn one goes when a neighbour in the same
        // line holds the formula or has words for listeners; without such a neighbour it is all
        // there is, and it stays unless it is hidden.
        if (isDrawing(node)) {
            const bool isRepeated = std::any_of(std::begin(beside), std::end(beside), [this](const xmlNode *other) {
                return other && !blocks().contains(nameOf(other)) && !isDrawing(other)
                    && (holdsFormula(other) || (styleOf(other, m_styles.back()).isForListeners() && !wordsOf(other).isEmpty()));
            });
            m_isClearer |= isRepeated;
            return isRepeated || m_opened.isHidden;
        }
        if (!m_opened.isHidden && !isForListeners)
            return false;
        // A neighbour that is drawn with letters means that this element may be the readable
        // writing of the same.
        const bool isDrawn = std::any_of(std::begin(beside), std::end(beside), [](const xmlNode *other) { return other && isDrawing(other) && !wordsOf(other).isEmpty(); });
        // What is hidden comes back just for a formula with its drawing beside it.
        if (m_opened.isHidden)
            return !isDrawn || !holdsFormula(node);
        // "1/2" may have its stroke only here.
        const QString words = wordsOf(node);
        // Words for listeners go, unless a drawing beside them is left out in their favour. A lone
        // "/" has no letter or digit and stays, or else "1/2" would read "12".
        const bool isLeftOut = !isDrawn && !holdsFormula(node) && std::any_of(words.begin(), words.end(), [](QChar c) { return c.isLetterOrNumber(); });
        m_isClearer |= isLeftOut;
        return isLeftOut;
    }

    /// As words, cells beside each other stay on their line.
    bool isInRow(const xmlNode *node) const
    {
        // Matters just where only text is wanted. A paragraph that stands alone in its cell counts
        // as the cell itself, so neither of them ends the line; of two paragraphs in one cell each
        // ends its own.
        const auto isCell = [](const xmlNode *one) { return nameOf(one) == QLatin1String("td") || nameOf(one) == QLatin1String("th"); };
        const auto isPlain = [](const xmlNode *one) { return nameOf(one) == QLatin1String("p") || nameOf(one) == QLatin1String("div") || !blocks().contains(nameOf(one)); };
        const auto isAlone = [](const xmlNode *one) {
            auto *const own = const_cast<xmlNode *>(one);
            // Looks at elements alone, which is quick; the loop below also finds loose text beside
            // the node.
            if (xmlPreviousElementSibling(own) || xmlNextElementSibling(own)) // before long texts are looked through
                return false;
            for (const xmlNode *other = one->parent->children; other; other = other->next) {
                if (other != one && !xmlIsBlankNode(other))
                    return false;
            }
            return true;
        };
        // The order of the conditions counts: isAlone() goes through the parent's children and
        // needs one.
        while (m_onlyText && !isCell(node) && node->parent && isPlain(node) && isAlone(node))
            node = node->parent;
        return m_onlyText && isCell(node);
    }

    /// Leaves its style in m_opened. False: what is inside has been read, or isn't seen.
    bool open(const xmlNode *node)
    {
        const QString name = nameOf(node);
        if (leftOut().contains(name) || hasAttribute(node, "hidden") || (m_wanted == KImportHtml::WholePage && name == QLatin1String("nav")))
            return false;
        // Comes before isUnseen(), which reads m_opened.
        m_opened = styleOf(node, m_styles.back());
        if (isUnseen(node))
            return false;
        if (name == QLatin1String("br") && attributeOf(node, "class") == QLatin1String("Apple-interchange-newline"))
            return false; // only says that the last line was copied to its end
        if (name == QLatin1String("br") && isInRow(node))
            return false; // the cell is empty
        if (name == QLatin1String("br")) {
            append(QString(QChar(TxLineBreak)), m_opened.font);
            m_endsInBlank = true;
            return false;
        }
        // The tick ends in a blank of its own, so m_endsInBlank is set and a blank that follows in
        // the markup is swallowed.
        if (const QString tick = tickOf(node); !tick.isEmpty()) {
            append(tick, m_opened.font);
            m_endsInBlank = m_isClearer = true;
            return false;
        }
        m_isClearer |= name == QLatin1String("math");
        // A formula is read as a whole by formulaText(). A picture of a face becomes its sign
        // among words, or wherever only text is wanted; the others go on to addPicture().
        if (const QString sign = attributeOf(node, "alt").trimmed();
            name == QLatin1String("math") || (name == QLatin1String("img") && isSign(sign) && (m_onlyText || isAmongWords(node)))) {
            append(name == QLatin1String("math") ? formulaText(node) : sign, m_opened.font);
            m_endsInBlank = false;
            return false;
        }
        if (name == QLatin1String("img")) {
            addPicture(node);
            return false;
        }
        // The tabs stand for what is inside, so that isn't read as well.
        if (m_opened.tabs > 0) {
            append(QString(m_opened.tabs, '\t'), m_opened.font);
            return false;
        }
        // Written in the font of the text around, as m_opened isn't on the stack yet.
        if (const QString signs = signsAround(node); !signs.isEmpty()) {
            append(signs.left(1), m_styles.back().font);
            m_endsInBlank = false;
        }
        if (!blocks().contains(name) && !m_opened.isBlock) {
            // White behind the letters was the page, and so is a dark ground that browsers write around a copied piece of a line.
            const bool isPage = m_opened.background == QColor(Qt::white)
                || (m_opened.background.lightness() < 64 && attributeOf(node, "style").contains(QLatin1String("display: inline !important; float: none")));
            if (m_opened.background.isValid() && !isPage)
                m_opened.font.highlight = m_opened.background;
            return true;
        }
        if (isInRow(node)) {
            // The tab stands between two cells, so the first of a row gets none.
            if ((name == QLatin1String("td") || name == QLatin1String("th")) && xmlPreviousElementSibling(const_cast<xmlNode *>(node))) {
                // A blank at the end of the cell before would stand in front of the tab. Blanks
                // that the style keeps don't set m_endsInBlank and stay.
                if (m_endsInBlank && !m_current.runs.empty() && m_current.runs.back().text.endsWith(' '))
                    m_current.runs.back().text.chop(1);
                append(QStringLiteral("\t"), m_opened.font);
                m_endsInBlank = true;
            }
            return true;
        }
        // What somebody ticks stands beside its box.
        if (m_current.runs.size() != 1 || !isTick(m_current.runs.front().text))
            endParagraph();
        // An inner list is one level deeper than the list around it.
        if (name == QLatin1String("ul") || name == QLatin1String("ol")) {
            ++m_opened.listLevel;
            m_opened.left = m_opened.outerLeft;
        }
        // Stays set through the elements inside of the item until startParagraph() uses it. So the
        // first paragraph of an item gets the sign and later ones of the same item don't.
        m_startsItem = m_startsItem || name == QLatin1String("li") || m_opened.isListItem;
        m_sign.clear();
        m_startsPre = name == QLatin1String("pre");
        // Also written to the style of the list, from which the items that follow inherit. A
        // missing value reads as 0 and changes nothing.
        if (const int value = name == QLatin1String("li") ? attributeOf(node, "value").toInt() : 0; value > 0)
            m_opened.firstNumber = m_styles.back().firstNumber = value;
        // A table that became a grid is done. One that just holds the page together is walked
        // through like any other block.
        return m_onlyText || name != QLatin1String("table") || !buildTableGrid(node);
    }

    /// Some spreadsheets leave it to the cell's format to paint losses red.
    static QColor colorOfNumber(const xmlNode *node, const QColor &otherwise)
    {
        // A "font" element may stand anywhere in its cell, so this climbs to the cell. It ends at
        // the document node where there is none.
        for (size_t depth = 0; depth < MostDepth && node && node->type == XML_ELEMENT_NODE && nameOf(node) != QLatin1String("td"); ++depth)
            node = node->parent;
        const bool isCell = node && node->type == XML_ELEMENT_NODE;
        // In "1033;0;#,##0;[RED]-#,##0" the format begins with the third part and goes on to the
        // end, with the semicolons that it has itself.
        const QString format = isCell ? attributeOf(node, "sdnum").section(';', 2) : QString(); // after two languages
        bool isNumber = false;
        // Colours stand in square brackets, so formats without one aren't looked at further and
        // isNumber stays false.
        const double value = format.contains('[') ? attributeOf(node, "sdval").toDouble(&isNumber) : 0;
        const std::optional<uint32_t> color = isNumber ? NumberFormat(format).color(value) : std::nullopt;
        if (!color)
            return otherwise;
        const QColor own { QRgb(*color) };
        return own.green() == 255 && own != Qt::white ? own.darker() : own; // the pure green of gains can't be read on slides
    }

    // Later steps win over earlier ones: what is inherited, the lines of a grid, style sheets, old
    // attributes, and last the attribute "style". Leaves m_opened alone, because isUnseen() and
    // the table reader also ask about elements that aren't being opened.
    HtmlStyle styleOf(const xmlNode *node, const HtmlStyle &around) const
    {
        HtmlStyle style = around.inherited();
        const QString name = nameOf(node);
        // Said anew by each table, so that an inner one without a border doesn't take over the
        // lines of the outer one.
        if (name == QLatin1String("table"))
            style.hasGrid = attributeOf(node, "border").toInt() > 0;
        // Comes before the rules of the page, which may say something else about the lines.
        if (style.hasGrid && (name == QLatin1String("td") || name == QLatin1String("th")))
            KImportProperty::applyDeclarations(&style, QStringLiteral("border:solid"));
        m_rules.apply(&style, node);
        if (name == QLatin1String("ol") || name == QLatin1String("li")) {
            // The same numbers that readSign() has first for each kind: type "a" is 0, as for a
            // written "a.". An unknown type leaves the numbering as it was.
            static const QHash<QString, int> types { { "1", 3 }, { "a", 0 }, { "A", 1 }, { "i", 6 }, { "I", 7 } };
            style.numbering = types.value(attributeOf(node, "type"), style.numbering);
        }
        // A missing start reads as 0 and becomes 1, so an inner list doesn't go on with the number
        // of the outer one.
        if (name == QLatin1String("ol"))
            style.firstNumber = std::max(1, attributeOf(node, "start").toInt());
        // Each is turned into a declaration, such as align="right" into "text-align:right", so
        // that one reader knows all values.
        constexpr struct {
            const char *attribute, *property;
        } old[] = { { "align", "text-align" }, { "valign", "vertical-align" }, { "bgcolor", "background-color" }, { "width", "width" },
            { "height", "height" }, { "color", "color" }, { "face", "font-family" }, { "dir", "direction" } };
        for (const auto &known : old) {
            const QString value = attributeOf(node, known.attribute);
            if (!value.isEmpty())
                KImportProperty::applyDeclarations(&style, QLatin1String(known.property) + QLatin1Char(':') + value);
        }
        if (name == QLatin1String("font")) {
            // In points, by the seven steps of the old element: 3 is 12, 7 is 36. Place 0 just
            // makes the numbers fit; other sizes leave the font as it was.
            constexpr double sizes[] = { 0, 7.5, 10, 12, 13.5, 18, 24, 36 };
            const int size = attributeOf(node, "size").toInt();
            style.font.size = size > 0 && size < 8 ? sizes[size] : style.font.size;
        }
        if (name == QLatin1String("font") || name == QLatin1String("td"))
            style.font.color = colorOfNumber(node, style.font.color);
        KImportProperty::applyDeclarations(&style, attributeOf(node, "style"));
        // Whatever stands right inside of such an element is a block, though neither its name nor
        // its own rules say so.
        style.isBlock = style.isBlock || around.holdsBlocks;
        style.font.strike = std::max(style.font.strike, around.font.strike); // a line through a whole text goes through all its parts
        // Small letters off their line are raised or lowered ones, whatever element holds them.
        const auto sizeOf = [](const HtmlFont &font) { return font.size > 0 ? font.size : 12 * font.larger; };
        // With 12 points around, text of 8 is small, since 8 < 10.8. Moved up by 4, which is more
        // than 1.2, it gets position 1; moved down by 4 it gets -1. Blocks and lifted elements
        // have left the line and don't count.
        const bool isSmall = sizeOf(style.font) < 0.9 * sizeOf(around.font), isInLine = !blocks().contains(name) && !style.isBlock && !style.isLifted;
        if (isSmall && isInLine && std::abs(style.raise) > 0.1 * sizeOf(around.font))
            style.font.position = style.raise > 0 ? 1 : -1;
        if (name == QLatin1String("body"))
            style.left = 0; // slides have edges of their own
        if (name == QLatin1String("a")) {
            const QString address = attributeOf(node, "href").trimmed();
            const QUrl url = m_base.isEmpty() || m_base.isLocalFile() || address.startsWith('#') ? QUrl(address) : m_base.resolved(QUrl(address));
            // Copied markup doesn't say where it lay, and saved pages needn't tell where people keep them: "page2.html" stays as it was written. Scripts
            // never run.
            const bool isRelative = url.scheme().isEmpty() && !address.isEmpty() && !address.startsWith('#');
            // One letter before the colon is a drive, so "C:/plan.html" gives no link, and neither
            // does "#top".
            style.font.link = url.scheme().size() > 1 ? url.toString() : isRelative ? address : QString();
            style.font.linkTip = attributeOf(node, "title").simplified();
        }
        return style;
    }

    // ---- Texts

    void importTextRun(const QString &raw)
    {
        const HtmlStyle &style = m_styles.back();
        // The sign isn't text of the paragraph. It waits in m_sign until startParagraph() reads
        // it.
        if (style.isListSign) {
            m_sign += raw;
            return;
        }
        QString text;
        // The line that begins with the element isn't one of its text.
        const int first = std::exchange(m_startsPre, false) && raw.startsWith('\n');
        // Any character that isn't blank will do. A no-break blank is a blank here, so of two side
        // by side neither stands within a word.
        const auto isLetter = [&raw](int i) { return i >= 0 && i < raw.size() && !raw[i].isSpace(); };
        for (int i = first; i < raw.size(); ++i) {
            const QChar c = raw[i];
            const bool isBlank = c == ' ' || c == '\n' || c == '\t' || c == '\r' || c == '\f';
            // Kept blanks come as they are, just without "\r", so that a Windows line end gives
            // one break instead of two.
            if (isBlank && style.keepsBlanks) {
                if (c != '\r')
                    text += c == '\n' ? QChar(TxLineBreak) : c;
            } else if (c == '\n' && style.keepsLines) {
                text += QChar(TxLineBreak);
            } else if (isBlank) {
                // m_endsInBlank goes on from one run to the next, so blanks on both sides of an
                // element's border give one. It is true at the start of a paragraph, where blanks
                // vanish altogether.
                if (!m_endsInBlank)
                    text += ' ';
            } else if (c >= ' ' && c != QChar::ObjectReplacementCharacter) {
                // Browsers write it for blanks at the ends of lines and beside others, people to keep numbers whole.
                const bool isWithin = isLetter(i - 1) && isLetter(i + 1) && (style.isDocument || raw[i - 1].isDigit() || raw[i + 1].isDigit());
                // "10 000" with a no-break blank keeps it because of the digits. Between two words
                // it stays in a document and becomes a plain blank elsewhere.
                text += c == QChar::Nbsp && !isWithin ? QChar(' ') : c;
            }
            // A blank that was made from a no-break one doesn't set this, so several of those in a
            // row stay several.
            m_endsInBlank = isBlank && !style.keepsBlanks;
        }
        append(text, style.font);
    }

    void append(const QString &letters, HtmlFont font)
    {
        if (letters.isEmpty())
            return;
        // In a symbol font letters stand for other characters. Where they were replaced, the font
        // would show the new ones wrongly, so its name goes.
        const QString text = TxFonts::withoutSymbolFont(font.family, letters);
        if (text != letters) {
            font.family.clear();
            m_isClearer = true; // "50 mg" were 50 µg
        }
        // A paragraph begins with its first letters, so elements without any text make none, and
        // its style is that of the innermost element open by then.
        if (m_current.runs.empty())
            startParagraph();
        // Asked again because startParagraph() may have written a sign. Neighbours with the same
        // font become one run.
        if (!m_current.runs.empty() && m_current.runs.back().font == font)
            m_current.runs.back().text += text;
        else
            m_current.runs.push_back({ text, font });
    }

    void startParagraph()
    {
        const HtmlStyle &style = m_styles.back();
        m_current.alignment = style.alignment;
        m_current.toLeft = style.toLeft;
        // listLevel counts from 1 and level from 0, so outside of lists the -1 is brought back to
        // 0.
        m_current.level = qBound(0, style.listLevel - 1, int(TxMaxLevel));
        m_current.heading = style.heading;
        if (style.listLevel > 0) {
            int numbering = style.numbering;
            m_current.firstNumber = style.firstNumber;
            const QString sign = m_sign.trimmed();
            // Has to follow the lines that set level and firstNumber: readSign() counts by the
            // level and puts its own first number in place of the style's.
            if (!sign.isEmpty())
                numbering = readSign(sign);
            m_current.list = !m_startsItem || numbering == HtmlStyle::NoSigns ? HtmlParagraph::Continued
                : numbering == HtmlStyle::Bullets                             ? HtmlParagraph::Bullet
                : numbering == AsWritten                                      ? HtmlParagraph::Written
                                                                              : HtmlParagraph::Number;
            // The sign becomes text with a tab behind it. It looks like the paragraph but isn't
            // part of its link, nor underlined, struck or raised with it.
            if (m_current.list == HtmlParagraph::Written) {
                HtmlFont font = style.font;
                font.link.clear();
                font.underline = font.strike = font.position = 0;
                m_current.runs.push_back({ sign + QChar(TxTab), font });
            }
            // Bullets, NoSigns and AsWritten are negative and no scheme, so they become 0; `list`
            // already says what they are.
            m_current.numbering = std::max(0, numbering);
        } else {
            // Text outside of lists ends all counts, so signs that are written later begin anew.
            // The indents are held within 400 points either way.
            m_lists = {};
            constexpr double Most = 400;
            m_current.left = qMin(style.left, Most);
            m_current.firstLine = qBound(-Most, style.firstLine, Most);
            m_current.tabStops = style.tabStops;
        }
        // Used up, so the next paragraph in the same item is Continued.
        m_startsItem = false;
    }

    // Below the values of HtmlStyle, so it can be told from them and from the schemes, which begin
    // at 0.
    static constexpr int AsWritten = -3;

    /// "1." and "a)" are numbers, "o" and "·" are not; "1.1" and "Article 5" can't be counted here, but people refer to them.
    /// What was counted before tells letters from Roman numbers, and where the list began.
    int readSign(const QString &sign)
    {
        static const QRegularExpression form(QStringLiteral("^(\\(?)([0-9]{1,4}|[a-z]{1,8}|[A-Z]{1,8})([.)])$"));
        // Three schemes for each kind: with a point, with a bracket behind, with brackets on both
        // sides. "a)" is Letters[1], so 9, and "(1)" is Digits[2], so 12.
        constexpr int Roman[] = { 6, 5, 4 }, Letters[] = { 0, 9, 8 }, Digits[] = { 3, 2, 12 }, UpperRoman[] = { 7, 15, 14 }, Upper[] = { 1, 11, 10 };
        const auto match = form.match(sign);
        List &list = m_lists[size_t(m_current.level)];
        if (!match.hasMatch()) {
            // "1.1" has a digit and "Article" begins with a letter and is longer than one, so both
            // stay as written; "o" and "·" become bullets and leave the count alone.
            const bool isNumber = std::any_of(sign.begin(), sign.end(), [](QChar c) { return c.isNumber(); }) || (sign.size() > 1 && sign[0].isLetter());
            list = isNumber ? List() : list; // what follows counts anew
            return isNumber ? AsWritten : int(HtmlStyle::Bullets);
        }
        const QString number = match.captured(2), small = number.toLower();
        // 0 for "1.", 1 for "1)", 2 for "(1)": the place in the arrays above.
        const int style = !match.captured(1).isEmpty() ? 2 : match.captured(3) == QLatin1String(")");
        int value = number.toInt();
        bool isRoman = false;
        if (!value) {
            const int roman = romanNumber(small);
            // Counts as lists do after "z", by doubling: "c" is 3 and "cc" is 3 + 26 = 29.
            // Different letters, such as "ab", give 0.
            const int letter = small.count(small[0]) == small.size() ? small[0].unicode() - 'a' + 1 + 26 * (small.size() - 1) : 0;
            // "iv" can only be Roman. "v" is Roman after "iv", where 5 is next. "i" is a letter
            // after "h", where 9 is next, and else a Roman one. "c" after "b" is 3, not 100.
            isRoman = roman && (!letter || (list.next > 1 && list.next == roman) || (list.next != letter && small == QLatin1String("i")));
            value = isRoman ? roman : letter;
        }
        // Neither a letter's count nor a Roman number, as in "Mr.", so it stays as text.
        if (!value)
            return AsWritten;
        // A number that doesn't follow the one before begins a new count: after 1, 2, 3 a "7."
        // gives first 7 and next 8, while a "4." leaves first at 1.
        if (value != list.next)
            list.first = value;
        list.next = value + 1;
        // The levels below begin anew under each counted point.
        std::fill(m_lists.begin() + m_current.level + 1, m_lists.end(), List());
        m_current.firstNumber = list.first;
        const bool isUpper = number[0].isUpper();
        return (number[0].isDigit() ? Digits : isRoman ? (isUpper ? UpperRoman : Roman) : isUpper ? Upper : Letters)[style];
    }

    // Takes small letters and reads from the right; what is smaller than the largest so far is
    // subtracted. "xiv" gives 5, then 5 - 1 = 4, then 4 + 10 = 14. Any other letter makes the
    // result 0.
    static int romanNumber(const QString &letters)
    {
        int sum = 0, last = 0;
        for (int i = letters.size() - 1; i >= 0; --i) {
            constexpr char Signs[] = "ivxlcdm";
            constexpr int Values[] = { 1, 5, 10, 50, 100, 500, 1000 };
            const char *sign = std::strchr(Signs, letters[i].toLatin1());
            // strchr() also finds the zero at the end of Signs, which is what letters outside of
            // Latin-1 turn into; the second condition catches them.
            if (!sign || !*sign)
                return 0;
            const int value = Values[sign - Signs];
            sum += value < last ? -value : value;
            last = std::max(last, value);
        }
        return sum;
    }

    void endParagraph()
    {
        std::vector<HtmlRun> &runs = m_current.runs;
        // Neither the blank before an end is seen nor the break.
        if (!runs.empty() && ((m_endsInBlank && runs.back().text.endsWith(' ')) || runs.back().text.endsWith(QChar(TxLineBreak))))
            runs.back().text.chop(1);
        // Asks for runs, not for letters: a paragraph that held just a break has an empty run by
        // now and stays as an empty line.
        if (!runs.empty()) {
            // Paragraphs share a piece until a picture or table comes between them.
            if (m_pieces.empty() || m_pieces.back().kind != HtmlPiece::Text)
                m_pieces.emplace_back();
            m_pieces.back().paragraphs.push_back(std::move(m_current));
            ++m_paragraphs;
        }
        // Also needed after the move, which leaves m_current without a defined content.
        m_current = {};
        m_endsInBlank = true;
        // A picture within a line would tear it apart.
        for (HtmlPiece &picture : m_pictures)
            m_pieces.push_back(std::move(picture));
        m_pictures.clear();
    }

    // ---- Pictures and tables

    void addPicture(const xmlNode *node)
    {
        constexpr double Smallest = 3; // smaller ones hold places, or tell somebody that they were seen
        HtmlPiece picture;
        picture.kind = HtmlPiece::Picture;
        picture.picture = pictureAddress(node);
        picture.size = { m_opened.width, m_opened.height };
        // A size of 0 wasn't said and doesn't make a spacer.
        const bool isSpacer = (m_opened.width > 0 && m_opened.width < Smallest) || (m_opened.height > 0 && m_opened.height < Smallest);
        // Pictures that still wait for the end of their line count towards the limit, too.
        if (m_onlyText || picture.picture.isEmpty() || isSpacer || m_pictures.size() + m_pieces.size() >= MostPieces)
            return;
        m_pictures.push_back(picture);
        // With no text in the line yet the picture comes out at once, before the words that
        // follow; otherwise it waits for the end of the paragraph.
        if (m_current.runs.empty())
            endParagraph();
    }

    /// False when it only holds the page together.
    bool buildTableGrid(const xmlNode *node)
    {
        // The cells are just noted at first. How many there are decides whether this is a table at
        // all, and until then nothing may reach m_pieces, because open() lets the content be
        // walked otherwise.
        struct Found {
            const xmlNode *cell, *row;
            bool isSeen;
        };
        std::vector<Found> found;
        const xmlNode *row = nullptr;
        const auto table = std::make_shared<KHtmlTableGrid>();
        table->toLeft = m_opened.toLeft;
        std::vector<bool> hidden; // columns
        for (const xmlNode *at = following(node, node, true); at;) {
            const QString name = nameOf(at);
            const bool isColumn = isColumnIn(at, name); // browsers show its cells though it be called hidden
            // For columns the attribute "hidden" doesn't count, but a style that hides them does.
            const bool isSeen = at->type != XML_ELEMENT_NODE || !((!isColumn && hasAttribute(at, "hidden")) || styleOf(at, m_opened.inherited()).isHidden);
            // A missing span reads as 0 and becomes 1.
            if (isColumn && hidden.size() < MostColumns)
                hidden.insert(hidden.end(), size_t(qBound(1, attributeOf(at, "span").toInt(), MostColumns)), !isSeen);
            const bool isCell = name == QLatin1String("td") || name == QLatin1String("th");
            // Hidden rows are passed over with all their cells. A hidden cell is noted
            // nevertheless, as it may keep the place of a hidden column.
            if (!isSeen && !isColumn && !isCell) {
                at = following(at, node, false);
                continue;
            }
            if (name == QLatin1String("tr"))
                row = at;
            else if (isCell)
                found.push_back({ at, row, isSeen });
            else if (isColumn && int(table->widths.size()) < MostColumns)
                addColumns(table.get(), at);
            else if (name == QLatin1String("caption"))
                readCaption(table.get(), at);
            // Doesn't go into cells, captions or inner tables; the cells of an inner table would
            // be taken for those of this one.
            at = following(at, node, !isCell && name != QLatin1String("table") && name != QLatin1String("caption"));
        }
        // A single cell is a frame around something, unless Cells are wanted.
        if (std::count_if(found.begin(), found.end(), [](const Found &item) { return item.isSeen; }) < (m_wanted == KImportHtml::Cells ? 1 : 2))
            return false;
        std::vector<int> takenTo; // the row where each column is free again
        int line = -1, column = 0;
        row = nullptr;
        int firstWithout = m_mostRows; // the first row with a cell that is no heading
        for (const Found &item : found) {
            // Lines are counted by the rows that the cells name, so a row without cells gets none.
            // Cells outside of any row share one.
            if (line < 0 || item.row != row)
                ++line, column = 0;
            row = item.row;
            while (column < int(takenTo.size()) && takenTo[size_t(column)] > line)
                ++column;
            table->isCut |= line >= m_mostRows || column >= MostColumns || table->cells.size() >= MostCells;
            if (line >= m_mostRows || table->cells.size() >= MostCells)
                break;
            // Goes on instead of ending, since the rows below still have cells that fit.
            if (column >= MostColumns)
                continue;
            if (!item.isSeen) { // in a hidden column, or else nowhere
                column += size_t(column) < hidden.size() && hidden[size_t(column)];
                continue;
            }
            // One cell that is neither "th" nor within "thead" makes its row a common one.
            if (nameOf(item.cell) != QLatin1String("th") && !(row && nameOf(row->parent) == QLatin1String("thead")))
                firstWithout = std::min(firstWithout, line);
            int width = qBound(1, attributeOf(item.cell, "colspan").toInt(), MostColumns - column);
            const int height = qBound(1, attributeOf(item.cell, "rowspan").toInt(), m_mostRows - line);
            takenTo.resize(std::max(takenTo.size(), size_t(column + width)), 0);
            const auto isTaken = [line](int to) { return to > line; }; // by a cell from above
            // Cut where a cell from above is in the way: three columns wide from column 1, with
            // column 3 taken, it gets a width of 2. Cells never overlap this way.
            width = int(std::find_if(takenTo.begin() + column, takenTo.begin() + column + width, isTaken) - takenTo.begin()) - column;
            std::fill_n(takenTo.begin() + column, width, line + height);
            table->cells.push_back(importCellContent(item.cell, node, { line, line + height, column, column + width }));
            table->rows = std::max(table->rows, line + 1);
            table->columns = std::max(table->columns, column + width);
            column += width;
        }
        table->headingRows = firstWithout < table->rows ? firstWithout : 1; // where all are headings, the first row is that of the others
        // Who wants a whole row says "100 columns"; there are only those where something begins.
        int last = std::max(1, int(table->widths.size()));
        for (const KHtmlTableCell &cell : table->cells)
            last = std::max(last, cell.area.firstCol + 1);
        table->columns = std::min(table->columns, last);
        // In a table of three columns a cell that wants 100 was first held to 75 and now ends at
        // column 3.
        for (KHtmlTableCell &cell : table->cells)
            cell.area.endCol = std::min(cell.area.endCol, last);
        // Comes after the spans are settled and before the widths are brought to the number of
        // columns, since it takes out entries by their old places.
        removeColumns(table.get(), hidden);
        table->widths.resize(size_t(table->columns), 0);
        table->heights.resize(size_t(table->rows), 0);
        // A column takes its width from the first cell that is in it alone and says one, unless
        // the markup gave it to the column. A row is as high as the highest cell that is in it
        // alone. The spans down are cut to the rows that exist.
        for (KHtmlTableCell &cell : table->cells) {
            cell.area.endRow = std::min(cell.area.endRow, table->rows);
            if (cell.area.colCount() == 1 && table->widths[size_t(cell.area.firstCol)] <= 0)
                table->widths[size_t(cell.area.firstCol)] = cell.style.width;
            if (cell.area.rowCount() == 1)
                table->heights[size_t(cell.area.firstRow)] = std::max(table->heights[size_t(cell.area.firstRow)], cell.style.height);
        }
        // Columns without a width share what the others leave of a cell's across them, or else of the table's.
        const auto share = [&](int first, int end, double whole) {
            // Widths of 100, 0 and 0 in a table of 300 leave 200, so the two get 100 each. Where
            // all have a width nothing is replaced.
            const auto from = table->widths.begin() + first, to = table->widths.begin() + end;
            const double rest = whole - std::accumulate(from, to, 0.0);
            if (rest > 0)
                std::replace(from, to, 0.0, rest / double(std::count(from, to, 0.0)));
        };
        // The cells come before the table, because they know more about their own columns; the
        // table then fills what is still open.
        for (const KHtmlTableCell &cell : table->cells)
            share(cell.area.firstCol, cell.area.endCol, cell.style.width);
        share(0, table->columns, m_opened.width);
        HtmlPiece piece;
        piece.kind = HtmlPiece::Table;
        piece.table = table;
        m_pieces.push_back(piece);
        return true;
    }

    /// Some spreadsheets give each column a group of its own and say its width there.
    static bool isColumnIn(const xmlNode *node, const QString &name)
    {
        // A group that lists its columns isn't one itself, or else they would be counted twice.
        const auto holdsColumns = [node] {
            const xmlNode *inner = node->children;
            while (inner && nameOf(inner) != QLatin1String("col"))
                inner = inner->next;
            return inner != nullptr;
        };
        return name == QLatin1String("col") || (name == QLatin1String("colgroup") && !holdsColumns());
    }

    /// Spreadsheets copy what nobody sees, too.
    static void removeColumns(KHtmlTableGrid *table, std::vector<bool> hidden)
    {
        // Made long enough for both the cells and the widths, as both are looked up by its places
        // below.
        hidden.resize(size_t(std::max(table->columns, int(table->widths.size()))));
        // There may be more columns than the cells have.
        const auto behindCells = hidden.begin() + table->columns;
        if (std::find(hidden.begin(), behindCells, false) == behindCells)
            return; // it isn't from a spreadsheet, and browsers show it
        // With the middle one of three columns hidden the borders are 0, 1, 1, 2. A cell in that
        // column goes from 1 to 1 and is removed; one across all three goes from 0 to 2.
        std::vector<int> places { 0 }; // of the borders
        for (const bool isHidden : hidden)
            places.push_back(places.back() + !isHidden);
        for (KHtmlTableCell &cell : table->cells) {
            cell.area.firstCol = places[size_t(cell.area.firstCol)];
            cell.area.endCol = places[size_t(cell.area.endCol)];
        }
        const auto isGone = [](const KHtmlTableCell &cell) { return !cell.area.colCount(); };
        table->cells.erase(std::remove_if(table->cells.begin(), table->cells.end(), isGone), table->cells.end());
        // From the end, so that the places still to come stay right.
        for (size_t i = table->widths.size(); i-- > 0;) {
            if (hidden[i])
                table->widths.erase(table->widths.begin() + int(i));
        }
        // Last, because the old number is needed to find the new one.
        table->columns = places[size_t(table->columns)];
    }

    // A column that spans three stands for three of the same width.
    void addColumns(KHtmlTableGrid *table, const xmlNode *node)
    {
        const double width = styleOf(node, m_opened.inherited()).width;
        for (int count = qBound(1, attributeOf(node, "span").toInt(), MostColumns); count > 0; --count)
            table->widths.push_back(width);
    }

    // A Walker for OnlyText makes no pictures and no tables, so what it finds is one piece of
    // text.
    void readCaption(KHtmlTableGrid *table, const xmlNode *node)
    {
        std::vector<HtmlPiece> pieces;
        Walker(m_rules, m_base, KImportHtml::OnlyText, &pieces, m_tables + 1).walk(node, styleOf(node, m_opened.inherited()));
        if (!pieces.empty())
            table->caption = std::move(pieces.front().paragraphs);
    }

    KHtmlTableCell importCellContent(const xmlNode *node, const xmlNode *table, const KObjTableCellRange &area)
    {
        KHtmlTableCell cell;
        cell.area = area;
        // What table and row say counts for the cell, too.
        const auto styleWithin = [this](const HtmlStyle &outer, const xmlNode *inner) {
            HtmlStyle style = styleOf(inner, outer);
            style.background = style.background.isValid() ? style.background : outer.background;
            style.height = style.height > 0 ? style.height : outer.height;
            style.anchor = style.anchor >= 0 ? style.anchor : outer.anchor;
            return style;
        };
        // From the table inwards to the row, without the cell itself.
        std::vector<const xmlNode *> way { table };
        for (const xmlNode *above = node->parent; above != table && way.size() < MostDepth; above = above->parent)
            way.insert(way.begin() + 1, above);
        // Most stand in the row of the cell before.
        const auto last = std::mismatch(way.begin(), way.end(), m_wayToCell.begin(), m_wayToCell.end(), [](const xmlNode *one, const auto &known) { return one == known.first; });
        // What was worked out for the cell before is kept as far as both ways are the same, so a
        // row's style is found once and not for each of its cells. In another table already the
        // first node differs and all goes.
        m_wayToCell.erase(last.second, m_wayToCell.end());
        for (auto at = last.first; at != way.end(); ++at) {
            HtmlStyle style = *at == table ? m_opened.inherited() : styleWithin(m_wayToCell.back().second, *at);
            // The indent moves the table as a whole and must not come again in each cell. The
            // background isn't among what inherited() hands on, so it is set by hand for rows and
            // cells to take over.
            if (*at == table) {
                style.left = 0;
                style.background = m_opened.background;
            }
            m_wayToCell.emplace_back(*at, style);
        }
        const HtmlStyle style = cell.style = styleWithin(m_wayToCell.back().second, node);
        constexpr double Line = 30; // points
        std::vector<HtmlPiece> pieces;
        Walker(m_rules, m_base, m_wanted, &pieces, m_tables + 1).walk(node, style.inherited());
        double height = 0;
        // Texts go into the cell. Pictures and tables lie over it, and their heights are added up
        // to make room for them.
        for (HtmlPiece &piece : pieces) {
            if (piece.kind == HtmlPiece::Text) {
                std::move(piece.paragraphs.begin(), piece.paragraphs.end(), std::back_inserter(cell.paragraphs));
                continue;
            }
            // Wanted for the size alone; the bytes are read again when they are needed. A picture
            // that can't be had keeps the size that the markup gave.
            if (piece.kind == HtmlPiece::Picture)
                readImage(piece, m_base, &piece.size);
            else
                piece.size.setHeight(std::accumulate(piece.table->heights.begin(), piece.table->heights.end(), 0.0, [=](double sum, double row) { return sum + std::max(row, Line); }));
            height += piece.size.height();
            // How many paragraphs of the cell stand before it.
            piece.after = cell.paragraphs.size();
            cell.inner.push_back(std::move(piece));
        }
        // Each paragraph is taken for one line of 30 points: a picture of 100 below two paragraphs
        // needs at least 160.
        if (height > 0)
            cell.style.height = std::max(cell.style.height, height + Line * double(cell.paragraphs.size()));
        return cell;
    }

    // Like m_base and m_pieces just a reference, so whoever makes a Walker keeps these alive while
    // it walks.
    const PageRules &m_rules;
    const QUrl &m_base;
    const KImportHtml::Wanted m_wanted;
    const bool m_onlyText;
    const int m_mostRows;
    const int m_tables;
    std::vector<HtmlPiece> &m_pieces;
    std::vector<HtmlPiece> m_pictures; ///< within the current paragraph
    std::vector<HtmlStyle> m_styles;
    // Of the element that open() looked at last, also where that wasn't entered. The table reader
    // starts from it as the table's style.
    HtmlStyle m_opened;
    std::vector<std::pair<const xmlNode *, HtmlStyle>> m_wayToCell; ///< from its table to the last one's row
    HtmlParagraph m_current;
    QString m_sign; ///< of a point, as it was written
    struct List {
        // Where the count began, and the number that would go on with it.
        int first = 1, next = 1;
    };
    std::array<List, TxMaxLevel + 1> m_lists; ///< whose signs were written, by level
    bool m_endsInBlank = true, m_startsItem = false, m_startsPre = false;
    bool m_isClearer = false, m_isCut = false; ///< as in KImportHtml
    size_t m_paragraphs = 0, m_elements = 0;
};

}

/// Of the pieces and of all cells, to be changed.
static std::vector<std::vector<HtmlParagraph> *> textsOf(std::vector<HtmlPiece> *pieces)
{
    std::vector<std::vector<HtmlParagraph> *> texts;
    for (HtmlPiece &piece : *pieces) {
        if (piece.kind == HtmlPiece::Text)
            texts.push_back(&piece.paragraphs);
        if (!piece.table)
            continue;
        // Works on a copy, as the piece shares its table and others may hold the same one. The
        // texts point into that copy and into `pieces`, so neither may grow while they are used.
        // Captions and what lies over cells aren't among them.
        const auto table = std::make_shared<KHtmlTableGrid>(*piece.table);
        for (KHtmlTableCell &cell : table->cells)
            texts.push_back(&cell.paragraphs);
        piece.table = table;
    }
    return texts;
}

/// Letters, tabs and the gaps that people made of several blanks.
static int countSaid(const std::vector<HtmlParagraph> &paragraphs)
{
    int count = 0;
    for (const HtmlParagraph &paragraph : paragraphs) {
        QChar last;
        for (const HtmlRun &run : paragraph.runs) {
            for (const QChar c : run.text) {
                // The first blank between words doesn't count, but each further one does: "a", two
                // blanks and "b" make 3. `last` goes on from run to run and starts anew with each
                // paragraph.
                count += c.isLetterOrNumber() || c == QChar(TxTab) || (c == QLatin1Char(' ') && last == c);
                last = c;
            }
        }
    }
    return count;
}

// Fills gaps from a second import of the same content, which is taken by value because its texts
// are moved out. Texts are matched by their place, so nothing happens when the two don't have the
// same number of them.
void KImportHtml::completeFrom(KImportHtml other)
{
    const auto own = textsOf(&m_pieces), others = textsOf(&other.m_pieces);
    for (size_t i = 0; own.size() == others.size() && i < own.size(); ++i) {
        std::vector<HtmlParagraph> &mine = *own[i], &theirs = *others[i];
        // The longer one replaces the whole text of that place; nothing is mixed within it.
        if (countSaid(theirs) > countSaid(mine))
            mine = std::move(theirs);
        // Markup has letters for points, but "a)" and "(a)" are "a." there.
        for (size_t line = 0; mine.size() == theirs.size() && line < mine.size(); ++line) {
            // Just the scheme is taken over, and just where both count the line; words and first
            // number stay.
            if (mine[line].list == HtmlParagraph::Number && theirs[line].list == HtmlParagraph::Number)
                mine[line].numbering = theirs[line].numbering;
        }
    }
}

KImportHtml::KImportHtml(const QString &markup, const QUrl &base, Wanted wanted)
    : m_base(base)
{
    QString rules;
    // Has to come first, since it fills `rules` for the sheet below.
    const QByteArray page = prepared(markup, m_base, wanted == Figures ? MostMarksOfFigures : MostMarks, &rules).toUtf8();
    const PageRules sheet(rules);
    // Without the last option all that follows 256 nested elements is missing.
    constexpr int Options = HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET | HTML_PARSE_IGNORE_ENC
        | HTML_PARSE_COMPACT | XML_PARSE_HUGE;
    // Frees the tree at the end of the constructor. By then the pieces have copies of all they
    // need.
    const std::unique_ptr<xmlDoc, void (*)(xmlDoc *)> document(
        htmlReadMemory(page.constData(), page.size(), nullptr, "UTF-8", Options), xmlFreeDoc);
    if (const xmlNode *root = document ? xmlDocGetRootElement(document.get()) : nullptr) {
        static const QRegularExpression writer(QStringLiteral("<meta[^>]*generator[^>]*(Office|Word )"), QRegularExpression::CaseInsensitiveOption);
        HtmlStyle style;
        // Handed down from the root to all elements. importTextRun() then keeps no-break blanks
        // between any two letters, not just beside digits.
        style.isDocument = markup.contains(writer);
        Walker walker(sheet, m_base, wanted, &m_pieces);
        walker.walk(root, style);
        m_isClearer = walker.isClearerThanPlain();
        // Cut are the page itself or one of its tables that was too large.
        m_isCut = walker.isCut() || std::any_of(m_pieces.begin(), m_pieces.end(), [](const HtmlPiece &piece) { return piece.table && piece.table->isCut; });
    }
    // Breaks between tables, and those that browsers add at the end, make no text of their own.
    const auto isEmpty = [](const HtmlPiece &piece) {
        const auto saysNothing = [](const HtmlParagraph &paragraph) {
            return std::all_of(paragraph.runs.begin(), paragraph.runs.end(), [](const HtmlRun &run) { return run.text.trimmed().isEmpty(); });
        };
        return piece.kind == HtmlPiece::Text && std::all_of(piece.paragraphs.begin(), piece.paragraphs.end(), saysNothing);
    };
    // A single piece stays even if it says nothing.
    if (m_pieces.size() > 1)
        m_pieces.erase(std::remove_if(m_pieces.begin(), m_pieces.end(), isEmpty), m_pieces.end());
}

zbase::ByteSourcePtr KImportHtml::importImage(const HtmlPiece &piece, QSizeF *size) const
{
    return readImage(piece, m_base, size);
}

// For files that fileOfPicture() finds but localPicture() doesn't read because belongsToPage()
// refuses them. Gives the path, so that somebody can be asked, and fills `size` as importImage()
// does; empty where there is nothing to ask.
QString KImportHtml::fileToAskFor(const HtmlPiece &piece, QSizeF *size) const
{
    const QString path = fileOfPicture(piece.picture, m_base);
    const auto isPicture = [&](const QString &file) {
        const zbase::ByteSourcePtr bytes = zbase::fileSource(file);
        return bytes && measured(bytes->read(), piece, size);
    };
    // The file is read last, just when it is there and doesn't belong to the page.
    return path.isEmpty() || belongsToPage(path, QFileInfo(m_base.toLocalFile())) || !isPicture(path) ? QString() : path;
}

QString KImportHtml::webAddress(const HtmlPiece &piece) const
{
    // Beside a saved page a relative address leads to a file, and without a base it has no scheme;
    // both give an empty result.
    const QUrl url = m_base.isEmpty() ? QUrl(piece.picture) : m_base.resolved(QUrl(piece.picture));
    return url.scheme() == QLatin1String("http") || url.scheme() == QLatin1String("https") ? url.toString() : QString();
}
