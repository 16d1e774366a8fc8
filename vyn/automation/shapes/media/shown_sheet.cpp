/*
 * Cuts a workbook, Office Open XML or OpenDocument, down to the part that an object on a slide
 * shows. A link is split into sheet and part and looked up among cells, names and sheets; the
 * result becomes hidden sheets, a print area and a large paper in a copy. For the format that a
 * package doesn't have, the helpers come back empty, so that both can be tried in turn on one
 * file. Other entry points carry the shown range over into a newly saved workbook, or a link over
 * to another file.
 */
#include "vyn/automation/shapes/media/shown_sheet.h"

#include "core/base/byte_source.h"
#include "core/chart/markup_node.h"
#include "core/chart/workbook.h"
#include "core/markup/zip_archive.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>

using chart::Node;

namespace {

/// Three slides wide and one and a half high: of longer lists nobody could read a letter there. What is wider is made smaller, so that no column is lost.
constexpr char kWidth[] = "1000mm", kHeight[] = "250mm";
// Bytes after unpacking: 100 << 20 is 104857600. The shift is done in int, where 2048 << 20 would
// already overflow.
constexpr int64_t kLongest = 100 << 20, kLongestBook = 10 << 20; ///< the list of sheets and names, which takes much more room once it is parsed
const QString kBook = QStringLiteral("xl/workbook.xml");

// Empty both for a missing entry and for one whose stated unpacked size is over the limit: callers
// can't tell these apart and treat either as absent.
QByteArray partOf(const opc::ZipArchive &archive, const QString &name)
{
    const auto &all = archive.entries();
    const auto found = std::find_if(all.begin(), all.end(), [&name](const opc::ZipEntry &entry) { return entry.name == name; });
    return found == all.end() || found->unpacked > (name == kBook ? kLongestBook : kLongest) ? QByteArray() : archive.read(*found, kLongest);
}

// ---- Workbooks

/// What a link names: 'Plan 2026'!R1C1:R5C3
struct Item {
    // Without an exclamation mark the whole text is the sheet and part stays null. 'It''s'!R1C1
    // gives the sheet It's and the part R1C1: the outer quotes go, doubled ones become single.
    explicit Item(const QString &item)
    {
        // A link to a chart is split at its first "![", so that the bracket stays at the head of
        // the part. Other links are split at the last mark, since what stands before it may hold
        // one, too.
        const int chart = item.indexOf(QLatin1String("![")), mark = chart < 0 ? item.lastIndexOf(QLatin1Char('!')) : chart;
        sheet = item.left(mark);
        part = mark < 0 ? QString() : item.mid(mark + 1);
        if (sheet.size() > 1 && sheet.startsWith(QLatin1Char('\'')) && sheet.endsWith(QLatin1Char('\'')))
            sheet = sheet.mid(1, sheet.size() - 2).replace(QLatin1String("''"), QLatin1String("'"));
    }
    QString sheet, part;
};

/// Rows and columns, whose letters are others in other languages. Whole columns by those that most have for them.
chart::Range cellsOf(const Item &item)
{
    // Links count from 1, ranges from 0: R1C1:R5C3 becomes rows 0 to 4 and columns 0 to 2, and
    // Z1S1 matches just as R1C1 does. C2:C4 stands for whole columns and gives columns 1 to 3 with
    // rows 0 to 999; the back-reference demands the same letter on both sides. A whole row such as
    // R5 matches neither and gives an empty range.
    static const QRegularExpression cells(QStringLiteral("^\\p{L}(\\d+)\\p{L}(\\d+)(?::\\p{L}(\\d+)\\p{L}(\\d+))?$")), columns(QStringLiteral("^([CSKO])(\\d+)(?::\\1(\\d+))?$"));
    constexpr int Long = 1000; // only the beginning is painted
    const auto number = [](const QRegularExpressionMatch &match, int group) { return match.captured(group).toInt() - 1; };
    if (const QRegularExpressionMatch match = cells.match(item.part); match.hasMatch()) {
        const bool isBlock = !match.captured(3).isEmpty();
        return { item.sheet, number(match, 1), number(match, 2), number(match, isBlock ? 3 : 1), number(match, isBlock ? 4 : 2) };
    }
    const QRegularExpressionMatch match = columns.match(item.part);
    if (!match.hasMatch() && item.part.contains(QLatin1Char('$'))) { // "$A$1:$B$2"
        chart::Range plain = chart::Range::parse(item.part);
        plain.sheet = item.sheet;
        return plain;
    }
    return match.hasMatch() ? chart::Range { item.sheet, 0, number(match, 2), Long - 1, number(match, match.captured(3).isEmpty() ? 2 : 3) } : chart::Range();
}

struct Book {
    std::unique_ptr<Node> markup; ///< null when there is nothing to show
    bool isChart = false; ///< without cells around it
    bool lacksPart = false; ///< what is linked isn't there any more
};

/// Cells, a name of some, or a sheet. Only the sheet where nobody can tell the cells, and not even that where they are gone.
chart::Range linkedPart(const Node &book, const Item &item)
{
    static const QRegularExpression plainName(QStringLiteral("^[\\p{L}_][\\p{L}\\p{N}_.]*$")), lines(QStringLiteral("^\\p{L}\\d+$")), sheet(QStringLiteral("(?:'((?:[^']|'')+)'|([\\p{L}\\p{N}_.]+))!"));
    chart::Range cells = cellsOf(item);
    if (!cells.isEmpty())
        return cells;
    const Node *names = book.find("definedNames"), *list = book.find("sheets");
    const std::vector<Node *> sheets = list ? list->all("sheet") : std::vector<Node *>();
    // A link without a mark may mean a sheet or a name, so its whole text is looked for among the
    // names, too.
    const QString wanted = item.part.isEmpty() ? item.sheet : item.part;
    // Each sheet may have a name for other cells.
    enum class Owner { Linked, All, Any };
    // localSheetId is the position of a sheet in the list, not its id. The prefix is cut off so
    // that a link to Print_Area finds _xlnm.Print_Area.
    const auto find = [&](Owner wantedOwner) -> const Node * {
        for (const Node *name : names ? names->all("definedName") : std::vector<Node *>()) {
            const QString owner = name->attribute("localSheetId");
            const bool isOfSheet = !owner.isEmpty() && owner.toUInt() < sheets.size() && !sheets[owner.toUInt()]->attribute("name").compare(item.sheet, Qt::CaseInsensitive);
            const bool isMeant = wantedOwner == Owner::Any || (wantedOwner == Owner::Linked ? isOfSheet : owner.isEmpty());
            if (isMeant && !name->attribute("name").remove(QLatin1String("_xlnm.")).compare(wanted, Qt::CaseInsensitive))
                return name;
        }
        return nullptr;
    };
    // The order matters: the linked sheet's own name goes before one for the whole workbook. Names
    // of any other sheet count only where the link has no part, and so no sheet to prefer.
    const Node *name = item.part.isEmpty() ? nullptr : find(Owner::Linked);
    name = name ? name : find(Owner::All);
    name = name || !item.part.isEmpty() ? name : find(Owner::Any);
    // An empty range has no sheet either, and callers take that for a part that is gone.
    if (name && name->text().contains(QLatin1String("#REF!")))
        return {};
    if (name) {
        cells = chart::Range::parse(name->text());
        if (cells.isEmpty()) { // it grows
            // Where a formula such as OFFSET('It''s'!$A$1,0,0,9,2) yields no range, the first
            // sheet in it is taken, here It's, without cells. Only one of the two captures is
            // filled, so joining them gives whichever matched.
            const QRegularExpressionMatch named = sheet.match(name->text());
            cells.sheet = named.captured(1).replace(QLatin1String("''"), QLatin1String("'")) + named.captured(2);
        }
        return cells;
    }
    // A whole row such as R5, an empty part and others that can't be a name still lead to their
    // sheet. A plain name that wasn't found, say Totals, leaves the sheet empty, and the link
    // counts as broken.
    if (!plainName.match(item.part).hasMatch() || lines.match(item.part).hasMatch()) // else it was a name
        cells.sheet = item.sheet;
    return cells;
}

// Markup is null without a workbook part or its relations, without a visible sheet from the front
// on, and for a chart sheet with its own paper. With lacksPart the markup is there but unaltered,
// so callers have to look at that flag first.
Book withShownAlone(const opc::ZipArchive &archive, const QString &item)
{
    Book book { Node::parse(partOf(archive, kBook)) };
    const auto relations = Node::parse(partOf(archive, QStringLiteral("xl/_rels/workbook.xml.rels")));
    const Node *list = book.markup && relations ? book.markup->find("sheets") : nullptr;
    const std::vector<Node *> sheets = list ? list->all("sheet") : std::vector<Node *>();
    // Targets such as worksheets/sheet1.xml and /xl/worksheets/sheet1.xml both end as
    // xl/worksheets/sheet1.xml, the name of the entry in the package. Without a matching relation
    // the path is empty.
    const auto placeOf = [&relations](const Node *sheet) {
        for (const Node *way : relations->all("Relationship")) {
            if (way->attribute("Id") == sheet->attribute("r:id"))
                return QLatin1String("xl/") + way->attribute("Target").remove(QLatin1String("/xl/"));
        }
        return QString();
    };
    const auto hasOwnPaper = [&placeOf](const Node *sheet) { return placeOf(sheet).startsWith(QLatin1String("xl/chartsheets/")); };
    // A sheet with a drawing but without a single cell element counts as a chart, too. One over
    // the size limit reads as empty and doesn't.
    const auto isChart = [&](const Node *sheet) {
        const QByteArray content = partOf(archive, placeOf(sheet));
        return hasOwnPaper(sheet) || (content.contains("<drawing") && !content.contains("<c "));
    };
    const auto isHidden = [](const Node *sheet) { return sheet->attribute("state").endsWith(QLatin1String("idden")); }; // or "veryHidden"

    chart::Range cells;
    auto shown = sheets.end();
    // The link is tried as it stands first, since a sheet's name may hold a percent sign, and then
    // decoded: Plan%202026 becomes Plan 2026. The first form that finds a sheet ends the search.
    for (const QString &part : { item, QUrl::fromPercentEncoding(item.toUtf8()) }) { // as some programs write it
        if (!list || item.isEmpty() || shown != sheets.end())
            break;
        cells = linkedPart(*book.markup, Item(part));
        shown = std::find_if(sheets.begin(), sheets.end(), [&cells](const Node *sheet) { return !sheet->attribute("name").compare(cells.sheet, Qt::CaseInsensitive); });
        if (shown != sheets.end() && part.contains(QLatin1String("![")) && !isChart(*shown)) // a chart among cells, which nobody may want to show
            shown = sheets.end();
    }
    book.lacksPart = list && !item.isEmpty() && shown == sheets.end();
    if (book.lacksPart)
        return book;
    if (item.isEmpty()) {
        const Node *view = list ? book.markup->find("bookViews/workbookView") : nullptr, *size = list ? book.markup->find("oleSize") : nullptr;
        // Whoever changes the numbers of a chart, which lie on the sheet behind it, saves with these in front.
        const bool isChartWithNumbers = sheets.size() == 2 && isChart(sheets[0]) && !isHidden(sheets[0]);
        const size_t front = view && !isChartWithNumbers ? view->attribute("activeTab").toUInt() : 0;
        // Hidden sheets are passed over towards the end of the list, not back to its start. The
        // minimum keeps the iterator in range: activeTab 7 among 3 sheets starts at the end and
        // finds nothing.
        shown = std::find_if_not(sheets.begin() + long(std::min(front, sheets.size())), sheets.end(), isHidden);
        cells = chart::Range::parse(size ? size->attribute("ref") : QString());
    }
    if (shown == sheets.end() || hasOwnPaper(*shown)) // the suites give that chart the size of its paper, unless they have turned it into a sheet of cells
        return {};
    for (Node *sheet : sheets)
        sheet->setAttribute("state", sheet == *shown ? "visible" : "hidden");
    book.isChart = isChart(*shown);
    // The position in the list serves both as activeTab and as localSheetId.
    const QString place = QString::number(shown - sheets.begin());
    Node *view = book.markup->make("bookViews/workbookView"); // what is in front would be painted, hidden or not
    view->setAttribute("activeTab", place);
    view->setAttribute("firstSheet", place);
    if (Node *names = book.markup->find("definedNames")) { // of hidden sheets, too, which would be painted instead
        // Print titles and areas of all sheets go, but the shown sheet keeps an area of its own
        // where neither a range nor a lone chart takes its place.
        const bool hasArea = !cells.isEmpty() || book.isChart;
        names->removeIf([&](const Node &name) {
            const bool isOwnArea = name.attribute("name") == QLatin1String("_xlnm.Print_Area") && name.attribute("localSheetId") == place;
            return name.attribute("name").startsWith(QLatin1String("_xlnm.Print_")) && (hasArea || !isOwnArea);
        });
        if (names->children().empty())
            book.markup->remove("definedNames");
    }
    if (!cells.isEmpty() && !book.isChart) {
        // The sheet's own spelling replaces that of the link, which was compared without regard to
        // case. Rows 0 to 4 and columns 0 to 2 become the area A1:C5.
        cells.sheet = (*shown)->attribute("name");
        Node *area = book.markup->make("definedNames")->add("definedName");
        area->setAttribute("name", "_xlnm.Print_Area");
        area->setAttribute("localSheetId", place);
        area->setText(cells.toFormula());
    }
    return book;
}

/// A chart that stands alone, as large as its object.
QByteArray withSize(const QByteArray &drawing, const QSizeF &size)
{
    const auto all = Node::parse(drawing);
    // Only a drawing with a single anchor that ends at a cell is changed; all others come back as
    // they were.
    Node *anchor = all && all->children().size() == 1 ? all->children().front().get() : nullptr, *end = anchor ? anchor->find("xdr:to") : nullptr;
    if (!end || size.isEmpty())
        return drawing;
    // An anchor between two cells takes its size from rows and columns. With one cell and an
    // extent it no longer depends on them. The end element is reused as the extent, so its cell
    // position has to be cleared first.
    anchor->rename("xdr:oneCellAnchor");
    end->rename("xdr:ext");
    end->clear();
    end->setAttribute("cx", QString::number(qint64(size.width())));
    end->setAttribute("cy", QString::number(qint64(size.height())));
    return all->toMarkup();
}

/// The cells stay as they are.
QByteArray onLargePaper(const QByteArray &sheet)
{
    // The rows are cut out before parsing and put back as they were, which spares a tree of all
    // cells. This relies on toMarkup writing the empty element letter for letter like the
    // placeholder.
    const QByteArray end = "</sheetData>", none = "<sheetData/>";
    const int from = sheet.indexOf("<sheetData>"), to = sheet.lastIndexOf(end) + end.size();
    const bool hasCells = from >= 0 && to > from;
    const auto around = Node::parse(hasCells ? sheet.left(from) + none + sheet.mid(to) : sheet);
    if (!around)
        return sheet;
    // Manual breaks would end the page before the paper is full, and an old page setup would stand
    // beside the new one.
    for (const char *name : { "headerFooter", "rowBreaks", "colBreaks", "pageSetup" })
        around->remove(name);
    // fitToHeight counts only while fitToPage is on. The width isn't set and so stays at its
    // default of one page, which makes wide sheets smaller.
    around->make("sheetPr/pageSetUpPr")->setAttribute("fitToPage", "1");
    Node *paper = around->add("pageSetup");
    paper->setAttribute("paperWidth", kWidth);
    paper->setAttribute("paperHeight", kHeight);
    paper->setAttribute("fitToHeight", "0"); // as many as it takes: only the first is painted
    const QByteArray markup = around->toMarkup();
    return hasCells ? QByteArray(markup).replace(none, sheet.mid(from, to - from)) : markup;
}

// ---- Open documents

QString plainText(QString markup) { return markup.replace(QLatin1String("&apos;"), QLatin1String("'")).replace(QLatin1String("&quot;"), QLatin1String("\"")); }

/// Null where the linked one isn't there any more.
QByteArray withTableAlone(const QByteArray &content, const QByteArray &settings, const QString &item)
{
    // The space after the tag's name keeps rows and cells, whose tags begin alike, from matching.
    static const QRegularExpression active(QStringLiteral("config:name=\"ActiveTable\"[^>]*>([^<]*)<")), table(QStringLiteral("<table:table [^>]*(table:name=\"([^\"]*)\")[^>]*>"));
    // Only an item that reads as cells gives a sheet here. Otherwise the active table of the
    // settings is in front, and with empty settings, as itemIn passes them, no table is singled
    // out.
    const QString linked = cellsOf(Item(QUrl::fromPercentEncoding(item.toUtf8()))).sheet, old = QString::fromUtf8(content);
    const QString front = linked.isEmpty() ? plainText(active.match(QString::fromUtf8(settings)).captured(1)) : linked;
    QString changed;
    int copied = 0;
    bool isFound = false;
    for (auto all = table.globalMatch(old); all.hasNext();) {
        const QRegularExpressionMatch match = all.next();
        const bool isFront = plainText(match.captured(2)) == front;
        isFound |= isFront;
        // Other tables keep nothing but their name in the opening tag. Dropping the rest rules out
        // a second table:print, which would make the XML invalid.
        changed += old.midRef(copied, match.capturedStart() - copied)
            + (isFront ? match.captured() : QStringLiteral("<table:table table:print=\"false\" %1>").arg(match.captured(1)));
        copied = match.capturedEnd();
    }
    changed += old.midRef(copied);
    if (!isFound && !linked.isEmpty())
        return {};
    return (isFound ? changed : old).toUtf8().replace("fo:break-before=\"page\"", "fo:break-before=\"auto\"");
}

QByteArray withLargePaper(const QByteArray &styles)
{
    // Old sizes and scales go before new ones are put in, as an attribute given twice would make
    // the XML invalid. The new scale is one page wide and as many high as it takes, like
    // fitToHeight 0 in the other format.
    static const QRegularExpression size(QStringLiteral(" (fo:page-(width|height)|style:scale-to[\\w-]*)=\"[^\"]*\"")), texts(QStringLiteral("<style:(header|footer)>"));
    const QString paper = QStringLiteral("<style:page-layout-properties fo:page-width=\"%1\" fo:page-height=\"%2\" style:scale-to-X=\"1\" style:scale-to-Y=\"0\"");
    return QString::fromUtf8(styles)
        .remove(size)
        .replace(QLatin1String("<style:page-layout-properties"), paper.arg(QLatin1String(kWidth), QLatin1String(kHeight)))
        .replace(texts, QStringLiteral("<style:\\1 style:display=\"false\">"))
        .toUtf8();
}

}

// The earlier range is carried over, and adjusted to lines added or taken out, only where the new
// file has none and the same sheet is in front. Otherwise, and when writing fails, the workbook
// comes back unchanged.
QByteArray withPartShownBefore(const QByteArray &workbook, const QByteArray &earlier)
{
    // oleSize has its place behind all of these elements. The look-ahead rejects one while another
    // follows, so the last of those present is taken: with names and calcPr, that is calcPr.
    static const QRegularExpression before(QStringLiteral("(<calcPr\\b[^>]*/>|</calcPr>|</definedNames>|</externalReferences>|</sheets>)(?!.*(?:<calcPr\\b[^>]*/>|</calcPr>|</definedNames>|</externalReferences>))"),
        QRegularExpression::DotMatchesEverythingOption);
    const auto now = opc::ZipArchive::open(opc::RandomAccess::memory(workbook)), then = opc::ZipArchive::open(opc::RandomAccess::memory(earlier));
    if (!now || !then || now->isBomb())
        return workbook;
    const auto book = Node::parse(partOf(*now, kBook)), old = Node::parse(partOf(*then, kBook));
    const auto namesOf = [](const Node &all) {
        QStringList names;
        const Node *list = all.find("sheets");
        for (const Node *sheet : list ? list->all("sheet") : std::vector<Node *>())
            names.append(sheet->attribute("name"));
        return names;
    };
    const auto front = [](const Node &all) {
        const Node *view = all.find("bookViews/workbookView");
        return view ? view->attribute("activeTab").toInt() : 0;
    };
    const Node *part = old ? old->find("oleSize") : nullptr;
    if (!book || !part || book->find("oleSize"))
        return workbook;
    const QString sheet = namesOf(*book).value(front(*book)), oldSheet = namesOf(*old).value(front(*old));
    // Q1 that became Q2 at the same position is still the same sheet. If the old name still
    // exists, or the new one did before, another sheet has come to the front.
    const bool isRenamed = front(*book) == front(*old) && !namesOf(*book).contains(oldSheet) && !namesOf(*old).contains(sheet);
    chart::Range shown = chart::Range::parse(part->attribute("ref"));
    constexpr int Most = 20000; // cells: nobody reads more on a slide
    if (shown.isEmpty() || (sheet != oldSheet && !isRenamed))
        return workbook;
    // What people add right behind it belongs to it, where nothing lay before.
    chart::Workbook cells, oldCells;
    // Larger ranges, and workbooks whose cells can't be read, get the earlier range as it was.
    if (shown.count() <= Most && cells.read(workbook) && oldCells.read(earlier)) {
        const auto isEmpty = [](const chart::Workbook &all, const QString &name, const chart::Range &range) {
            for (int row = range.top; row <= range.bottom; ++row) {
                for (int column = range.left; column <= range.right; ++column) {
                    if (all.cell(name, row, column).kind != chart::Cell::Empty)
                        return false;
                }
            }
            return true;
        };
        // Where rows were deleted, notes from further below come up behind it.
        const auto goesOn = [&](const chart::Range &last, const chart::Range &next) {
            // With rows 0 to 4 shown, row 5 joins when row 4 still holds something and row 5 was
            // blank before and is filled now.
            return !isEmpty(cells, sheet, last) && isEmpty(oldCells, oldSheet, next) && !isEmpty(cells, sheet, next);
        };
        const auto row = [&shown](int at) { return chart::Range { {}, at, shown.left, at, shown.right }; };
        const auto column = [&shown](int at) { return chart::Range { {}, shown.top, at, shown.bottom, at }; };
        // Words stay where amounts change. Lines of amounts alone have to be the same.
        const auto isAlike = [&](const chart::Range &now, const chart::Range &then) {
            bool hasWords = false, areSame = true;
            for (int i = 0; i < then.rows(); ++i) {
                for (int k = 0; k < then.columns(); ++k) {
                    const chart::Cell &one = cells.cell(sheet, now.top + i, now.left + k), &other = oldCells.cell(oldSheet, then.top + i, then.left + k);
                    if (one.kind != other.kind || one.text != other.text)
                        return false;
                    hasWords |= one.kind == chart::Cell::Text;
                    areSame &= one.number == other.number;
                }
            }
            return hasWords || areSame;
        };
        // Gives the index behind the last line with content, or 0 if all are blank. Only cells
        // across the shown part count.
        const auto endOf = [&](const chart::Workbook &all, const QString &name, const auto &line, int end) {
            while (end > 0 && isEmpty(all, name, line(end - 1)))
                --end;
            return end;
        };
        struct End {
            int last;
            bool hasNotes, mayGrow;
        };
        // Where people put lines in or took some out, all behind them moved: the end of the list, or notes that stay off the slide.
        const auto follow = [&](const auto &line, int last, int oldCount, int count) -> End {
            constexpr int Farthest = 1000;
            const int oldEnd = endOf(oldCells, oldSheet, line, std::min(oldCount, last + Farthest)), end = endOf(cells, sheet, line, std::min(count, last + Farthest));
            int known = last + 1;
            while (known < oldEnd && isEmpty(oldCells, oldSheet, line(known)))
                ++known;
            const bool hasNotes = known < oldEnd;
            // Say rows 0 to 4 are shown, a note stands in row 7 and two rows are put into the
            // list. The ends are 8 and 10, so moved is 2; new row 9 has to be like old row 7, and
            // the last shown row becomes 6. Without notes the old last line is looked for instead,
            // and only further down.
            const int moved = end - oldEnd;
            bool isMoved = moved && (hasNotes || (moved > 0 && oldEnd > 0));
            bool stands = true; // where it stood, and below there is a copy of it
            for (int at = hasNotes ? known : oldEnd - 1; isMoved && at < oldEnd; ++at) {
                isMoved = at + moved >= 0 && isAlike(line(at + moved), line(at));
                // The first argument is read in the new workbook, the second in the earlier one,
                // here at the same index.
                stands = stands && isAlike(line(at), line(at));
            }
            isMoved = isMoved && !stands;
            // Lines that moved have settled the end already. If notes followed and the content got
            // shorter, nothing may grow either.
            return { isMoved ? last + moved : last, hasNotes, !isMoved && (!hasNotes || moved >= 0) };
        };
        const auto grow = [&](const auto &line, int last, bool hasTotals) { // a blank line may stand before one
            while (true) {
                const bool isNext = goesOn(line(last), line(last + 1));
                // Rows 0 to 4 shown, row 5 blank, row 6 with a number in the last shown column,
                // row 7 blank: row 6 is taken for a total and the end moves to 6. Each round needs
                // a filled line ahead, so the loop ends with the content.
                const bool isTotal = hasTotals && cells.cell(sheet, last + 2, shown.right).kind == chart::Cell::Number && isEmpty(cells, sheet, line(last + 3));
                if (!isNext && !(isTotal && isEmpty(cells, sheet, line(last + 1)) && goesOn(line(last), line(last + 2))))
                    return last;
                last += isNext ? 1 : 2;
            }
        };
        // Rows come first: column() sees shown by reference and so judges columns over the new
        // height. Totals are looked for only where nothing stood below before, and the maximum
        // keeps at least one row.
        const End below = follow(row, shown.bottom, oldCells.rowCount(oldSheet), cells.rowCount(sheet));
        shown.bottom = std::max(shown.top, below.mayGrow ? grow(row, below.last, !below.hasNotes) : below.last);
        const End beside = follow(column, shown.right, oldCells.columnCount(oldSheet), cells.columnCount(sheet));
        shown.right = std::max(shown.left, beside.mayGrow ? grow(column, beside.last, false) : beside.last);
    }
    QString markup = QString::fromUtf8(partOf(*now, kBook));
    const QRegularExpressionMatch place = before.match(markup);
    if (!place.hasMatch())
        return workbook;
    // Rows 0 to 6 and columns 0 to 2 are written as A1:C7, without sheet or dollar signs.
    markup.insert(place.capturedEnd(1), QStringLiteral("<oleSize ref=\"%1\"/>").arg(shown.toFormula().section(QLatin1Char('!'), -1).remove(QLatin1Char('$'))));
    QBuffer changed;
    changed.open(QIODevice::WriteOnly);
    opc::KZipWriter writer(&changed);
    for (const opc::ZipEntry &entry : now->entries())
        entry.name == kBook ? writer.store(entry.name, *zbase::byteSource(markup.toUtf8())) : writer.copy(entry, entry.name, *now);
    return writer.finish() ? changed.data() : workbook;
}

QString itemIn(const QString &path, const QString &item)
{
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(path));
    if (!archive || archive->isBomb() || item.isEmpty())
        return {};
    if (const QByteArray content = partOf(*archive, QStringLiteral("content.xml")); !content.isEmpty())
        return withTableAlone(content, {}, item).isEmpty() ? QString() : item;
    const auto book = Node::parse(partOf(*archive, kBook));
    const Node *list = book ? book->find("sheets") : nullptr, *view = book ? book->find("bookViews/workbookView") : nullptr;
    const std::vector<Node *> sheets = list ? list->all("sheet") : std::vector<Node *>();
    const Item former(QUrl::fromPercentEncoding(item.toUtf8()));
    // An item that fits is returned in its own spelling, even if only the decoded form found the
    // sheet.
    for (const Item &form : { Item(item), former }) {
        const QString name = book ? linkedPart(*book, form).sheet : QString();
        if (std::any_of(sheets.begin(), sheets.end(), [&name](const Node *sheet) { return !name.isEmpty() && !sheet->attribute("name").compare(name, Qt::CaseInsensitive); }))
            return item;
    }
    // The sheet in front takes over cells, but not names: Prices!R1C1:R5C3 becomes Costs!R1C1:R5C3
    // if Costs is in front.
    const size_t front = view ? view->attribute("activeTab").toUInt() : 0;
    return front >= sheets.size() || cellsOf(former).isEmpty() ? QString() : sheets[front]->attribute("name") + QLatin1Char('!') + former.part;
}

// The copy keeps the file's name, so folder must not be the one in which path lies. lacksPart is
// written only once both files are open; callers have to give it a value beforehand.
QString copyOfShownSheet(const QString &path, const QString &folder, const ShownPart &shown, bool *lacksPart)
{
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(path));
    QFile copy(folder + QLatin1Char('/') + QFileInfo(path).fileName());
    if (!archive || archive->isBomb() || !copy.open(QIODevice::WriteOnly))
        return {};
    const Book book = withShownAlone(*archive, shown.item);
    const QByteArray content = partOf(*archive, QStringLiteral("content.xml"));
    const QByteArray tables = content.isEmpty() ? content : withTableAlone(content, partOf(*archive, QStringLiteral("settings.xml")), shown.item);
    const bool isGone = book.lacksPart || (!content.isEmpty() && tables.isEmpty());
    if (lacksPart)
        *lacksPart = isGone;
    if (isGone || (!book.markup && content.isEmpty()))
        return {};
    // Empty bytes mean that the entry is copied unchanged, which is also what happens to sheets
    // over the size limit.
    const auto changed = [&](const opc::ZipEntry &entry) {
        const auto isIn = [&entry](const char *folder) { return entry.name.startsWith(QLatin1String(folder)) && entry.unpacked <= kLongest; };
        return book.markup && entry.name == kBook ? book.markup->toMarkup()
            : isIn("xl/worksheets/sheet")                                     ? onLargePaper(archive->read(entry, kLongest))
            : isIn("xl/drawings/drawing") && book.isChart                   ? withSize(archive->read(entry, kLongest), shown.size)
            : entry.name == QLatin1String("content.xml")                      ? tables
            : entry.name == QLatin1String("styles.xml")                       ? withLargePaper(archive->read(entry, kLongest))
                                                                              : QByteArray();
    };
    opc::KZipWriter writer(&copy);
    for (const opc::ZipEntry &entry : archive->entries()) {
        QByteArray bytes = changed(entry);
        if (bytes.isEmpty()) {
            writer.copy(entry, entry.name, *archive);
            continue;
        }
        // The buffer reads from bytes without a copy of its own, so bytes has to outlive it.
        QBuffer part(&bytes);
        part.open(QIODevice::ReadOnly);
        writer.store(entry.name, &part);
    }
    // Flushing brings a failed write to light, such as on a full disk, before the name is handed
    // out.
    return writer.finish() && copy.flush() ? copy.fileName() : QString();
}
