/*
 * Writes what was read from HTML into a presentation: paragraphs into text streams, tables into
 * blocks of cells, and pictures or tables from within cells as shapes above them. insertText puts
 * in run after run and formats what really arrived; cellsOf prepares a copy of the grid and gives
 * each cell a function that fills it later, which ends in insertText, too. HtmlLook decides how
 * much look comes along: Own brings fonts, sizes, lines and insets, Emphasised brings emphasis and
 * colors, OfTarget emphasis alone. PasteLimit can shorten words, links and paragraphs on the way.
 */
#include "core/base/link_address.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape.h"
#include "core/text/list_format.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/io/clipboard/paste_limit.h"
#include "vyn/io/html/html_table.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/telling_colors.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>

using zbase::tv_stdptr;

/// What others sent goes back to them, and mustn't tell where people keep what they copy from: programs for mails and notes make links of that.
static bool mayLeadThere(KTextStreamBase *text, const QString &address)
{
    static const QRegularExpression known(QStringLiteral("^(https?|ftp|mailto|tel|sms|sip|skype):"), QRegularExpression::CaseInsensitiveOption);
    // One of three is enough: a scheme from the list above, a relative address that means a site,
    // or a text that doesn't come from strangers. In the last case other schemes pass as well.
    return address.contains(known) || (isRelativeLink(address) && meansSite(address)) || !isFromStrangers(text->GetTextFrame());
}

/// Makes the characters lead to an address.
static void importHyperlink(KTextStreamBase *text, KTextFontBase *font, const HtmlFont &said)
{
    // The steps depend on each other and stop at the first that fails. The font then stays as it
    // was, and the words come in without a link.
    auto *presentation = dynamic_cast<KPresentation *>(getDocumentLayer(text->GetTextFrame()));
    tv_stdptr<IKActionSettingsImpl> actions;
    tv_stdptr<IKActionSettingImpl> click;
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    if (!presentation || !mayLeadThere(text, said.link) || FAILED(presentation->createActionSettings(actions.put()))
        || FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || FAILED(presentation->hyperlinkManager(links.put()))
        || FAILED(links->Create(link.put())))
        return;
    link->SetAddress(wstr(said.link));
    if (!said.linkTip.isEmpty())
        link->SetScreenTip(wstr(said.linkTip));
    // NewInstance hands over a reference, which adoptPtr takes and gives back at the end of the
    // statement.
    if (said.linkLooksLikeText)
        link->SetHlinkColor(zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color(drawing::Color::PlaceholderColor)))).get());
    click->SetAction(OpenLink);
    click->SetHyperlink(link.get());
    // The property stores a bare number. The cast to IUnknown has to come first, since an object
    // with several interfaces has a different address for each, and whoever reads the number back
    // needs to know which one it is.
    font->SetHyperlink(reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
}

/// Only what the markup says: the rest goes on following the text around it.
static void importRunProperties(KTextFontBase *font, const HtmlFont &said, HtmlLook look)
{
    // Spreadsheets say of each figure that it isn't bold.
    const int least = look == HtmlLook::Own ? 0 : 1;
    // A value below 0 means that the markup said nothing. For Own a 0 is written as "not bold";
    // for the other looks just 1 counts, so that words in a bold heading of the target stay bold.
    if (said.bold >= least)
        font->SetBold(said.bold);
    if (said.italic >= least)
        font->SetItalic(said.italic);
    // A link gets neither this underline nor the color further down, so it goes on looking like
    // the links of the presentation.
    if (said.underline && said.link.isEmpty())
        font->SetUnderlineType(said.underline);
    if (said.strike)
        font->SetPropA(Chp::Strike, said.strike, 0);
    if (said.capitals)
        font->SetPropA(Chp::Capitals, said.capitals, 0);
    // Just the sign of the position counts: raised by 0.3 or lowered by 0.25, however far the
    // markup moved it.
    if (said.position)
        font->SetPosition(said.position > 0 ? 0.3f : -0.25f);
    // Size, family, colors and highlight below are left to the target.
    if (look == HtmlLook::OfTarget)
        return;
    if (look == HtmlLook::Own) {
        int around = 0;
        // A size in points wins over a relative one. A relative size multiplies what the font has
        // here and is rounded to whole points: 12 points are 240 twips, 1.5 times that is 360,
        // divided by 20 is 18, and so 360 twips again. The bounds keep absurd sizes of the markup
        // from overflowing the number.
        if (said.size >= 1)
            font->SetSize(qRound(qMin(said.size, 4000.0) * TwipsPerPoint));
        else if (said.larger != 1 && SUCCEEDED(font->GetSize(&around)) && around)
            font->SetSize(qRound(around * qBound(0.1, said.larger, 10.0) / TwipsPerPoint) * TwipsPerPoint);
        if (!said.family.isEmpty()) {
            // Each group of scripts has a slot of its own; with the Latin one alone, words in
            // other scripts would keep the old font.
            for (const int slot : { IKTextFont::Latin, IKTextFont::Asian, IKTextFont::Complex })
                font->SetName(wstr(said.family), slot);
        }
    }
    // Who marks words thinks of black ones on paper.
    const QColor color = said.color.isValid() || !said.highlight.isValid() ? said.color : said.highlight.lightness() < 128 ? QColor(Qt::white) : QColor(Qt::black);
    if (color.isValid() && said.link.isEmpty())
        font->SetTextFill(drawing::Fill(drawing::Color::fromQColor(color)));
    // The local reference is given back after the property has been set, not before, because
    // SetPropA gets the bare pointer.
    if (said.highlight.isValid()) {
        auto *holder = drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromQColor(said.highlight)));
        font->SetPropA(Chp::Highlight, reinterpret_cast<ZVALUE>(holder), 0);
        holder->Release();
    }
}

// Packs the stops into one TxTabStops in twips, so that 216 points are written as 4320, and passes
// it as a shared block. The reference to the block is dropped once the property has it.
static void setTabStops(KTextParaBase *para, const std::vector<HtmlTab> &tabs)
{
    TxTabStops stops;
    for (const HtmlTab &tab : tabs) {
        stops.positions[stops.count] = qRound(tab.at * TwipsPerPoint);
        stops.stops[stops.count++].kind = tab.kind;
    }
    const ZVALUE block = KSharedBlock::fromBytes(&stops, sizeof stops);
    para->SetPropA(Pap::TabStops, block, 1);
    KSharedBlock::unref(block);
}

// Reads the format of the paragraph at a position, changes what the markup said and merges it
// back. Lists come first, because their level brings indents that the later steps read; stops,
// direction and alignment follow and so have the last word.
static void formatParagraph(KTextStreamBase *text, int position, const HtmlParagraph &said)
{
    tv_stdptr<KTextParaBase> para;
    TxBeanGCPRange where;
    const HRESULT hr = text->GetCurTextPara(text->LocateParaGCP(position), para.put(), &where);
    // A paragraph about which nothing was said keeps the format of the target untouched. A
    // negative left margin alone counts as nothing.
    if (FAILED(hr) || (said.list == HtmlParagraph::NoList && !said.alignment && !said.toLeft && said.left <= 0 && said.firstLine == 0 && said.tabStops.empty()))
        return;
    if (said.list != HtmlParagraph::NoList) {
        int number = -1, second = 0, size = TxDefaultFontSize;
        if (said.list == HtmlParagraph::Number) {
            // SetAutonum changes the text itself, so the copy in para is out of date and has to be
            // read again. Otherwise the merge below would work with the format from before.
            text->SetAutonum(where.start, said.numbering, said.firstNumber, 1, 1, &number, &second);
            text->GetCurTextPara(text->LocateParaGCP(position), para.put(), &where);
            para->SetBulletFont(u"+mj-lt", 0); // that of bullets may show numbers as signs
        } else {
            // Continued paragraphs and those with a written sign get no bullet, but they still
            // take the level and its indents.
            para->SetListType(said.list == HtmlParagraph::Bullet ? TxBulletList : TxNoList);
        }
        // Merged and read back before going on, since txHang and GetCoreLeftIndent need the
        // indents of the new level.
        para->SetOutline(said.level);
        // The level has indents of its own.
        if (FAILED(text->SetTextPara(&where, 1, para.get(), TxMerge, 0, 0)) || FAILED(text->GetCurTextPara(text->LocateParaGCP(position), para.put(), &where)))
            return;
        // If no font can be read, the default size stays, so the indent is still computed from
        // something sensible.
        tv_stdptr<KTextFontBase> font;
        if (SUCCEEDED(text->GetCurTextFont(text->LocateSpanGCP(position), font.put(), nullptr)))
            font->GetSize(&size);
        const bool isWritten = said.list == HtmlParagraph::Written, isNumber = isWritten || said.list == HtmlParagraph::Number;
        // The space for the sign depends on the size of the letters. Written signs may be of any
        // length, such as "1.1." or "[0012]", so they are treated like wide numbers.
        txHang(para.get(), size, isNumber, isWritten || txIsWideNumbering(said.numbering));
        // Behind a written sign stands a tab, and this stop takes the first line to the left
        // indent, where the other lines begin.
        if (isWritten) // the words stand below each other in all lines
            setTabStops(para.get(), { { TxIndent::amount(para->GetCoreLeftIndent()) / TwipsPerPoint, TxTabStops::Left } });
        // The first line starts at the left indent like the others, so a second paragraph of a
        // point stands below the words of the first and not below its sign.
        if (said.list == HtmlParagraph::Continued)
            para->SetFirstLineIndent(float(TxIndent::amount(para->GetCoreLeftIndent()) / TwipsPerPoint));
    } else if (said.left > 0 || said.firstLine != 0) {
        // With a left margin of 10 and a first line of -18, the margin grows to 18 and the first
        // line begins at 0. With 72 and -18 nothing changes: the first line begins at 54.
        const double left = qMax(said.left, -said.firstLine); // nothing hangs out of the text
        para->SetLeftIndent(float(left));
        para->SetFirstLineIndent(float(left + said.firstLine));
    }
    if (!said.tabStops.empty())
        setTabStops(para.get(), said.tabStops);
    if (said.toLeft)
        txTurnParagraph(para.get(), true);
    // Set after the direction, so an alignment from the markup stays even if the turn changes it.
    if (said.alignment)
        para->SetAlignment(said.alignment);
    text->SetTextPara(&where, 1, para.get(), TxMerge, 0, 0);
}

// Puts paragraphs in at a position and answers how many characters the text grew by, or -1 as soon
// as the stream refuses something; what was inserted until then remains. The last paragraph gets
// no mark of its own but continues into the one that is there. An empty list of paragraphs answers
// 0.
int insertText(KTextStreamBase *text, int position, const std::vector<HtmlParagraph> &paragraphs, HtmlLook look)
{
    // The length includes the mark at the end, so 1 stands for an empty text in the conditions
    // below.
    const int begin = position, before = text->GetLength();
    // What the markup leaves open looks like the text around it, not like the piece before.
    const TxData &data = text->data();
    const bool isBehindWords = position > 0 && data.text.at(position - 1) != QChar(TxParagraphMark);
    // Behind a word the look is taken from that word, at the start of a paragraph from what stands
    // there. It is fetched once, before anything goes in, because the spans shift with the first
    // insertion.
    const int span = data.spanAt(isBehindWords ? position - 1 : position);
    zav::KPropertyBagRef around = span < 0 ? emptyTextBag() : data.spans[span].chp;
    // Plain words stay plain behind a bold one. What takes the place of others looks like them, but nobody writes lowered lines.
    for (const uint32_t emphasis : { Chp::Bold, Chp::Italic, Chp::Underline, Chp::Strike, Chp::Position, Chp::Highlight }) {
        if (isBehindWords || emphasis == Chp::Position)
            around.remove(emphasis);
    }
    const bool isTitle = text->GetTextHeader() == TextTypeTitle || text->GetTextHeader() == TextTypeCenterTitle;
    // Starts from the font that the inserted characters already have, which is "around", and adds
    // what the markup says. That is why replacing the whole font loses nothing of the target.
    const auto format = [&](const TxBeanGCPRange &range, const HtmlFont &said) {
        tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(range.start), font.put(), nullptr)))
            return;
        importRunProperties(font.get(), said, look);
        if (!said.link.isEmpty() && PasteLimit::grantsLink(said.link))
            importHyperlink(text, font.get(), said);
        text->SetTextFont(&range, 1, font.get(), TxReplace, 0, 0, nullptr);
    };
    for (const HtmlParagraph &paragraph : paragraphs) {
        const int start = position;
        for (const HtmlRun &run : paragraph.runs) {
            const int length = text->GetLength();
            // May be less than the run has. A run that gets nothing is skipped, but the paragraph
            // around it is still made.
            const int granted = PasteLimit::granted(run.text);
            if (!granted)
                continue;
            if (FAILED(text->InsertTextEx(position, 0, wstr(run.text), granted, around.get(), 0)))
                return -1;
            // Measured by how much the text grew, not by the letters handed over, so the range
            // fits even if the stream took another number.
            const TxBeanGCPRange range { position, text->GetLength() - length };
            position = range.end();
            format(range, run.font);
        }
        // Compared by address, so the loop has to go over the vector itself and not over copies.
        // The limit isn't asked about the last paragraph, which needs no mark; if it refuses one
        // earlier, that paragraph becomes the last and the loop ends below it.
        const bool isLast = &paragraph == &paragraphs.back() || !PasteLimit::grantsParagraph();
        if (!isLast && FAILED(text->InsertParagraph(position)))
            return -1;
        // Nothing was inserted for this paragraph, so its font goes to the mark. For the last one
        // that is done only in a text that was empty before, because elsewhere the mark belongs to
        // a paragraph of the target.
        if (position == start && !paragraph.runs.empty() && (!isLast || before == 1))
            format({ start, 1 }, paragraph.runs.back().font); // an empty line is as high as it was
        position += !isLast;
        // Covers the mark of the paragraph as well, except for the last one, whose mark wasn't
        // inserted here.
        txFollowLetters(text, { start, position - start });
        // A piece of a line takes the place of characters, not of the paragraph that it comes into.
        const bool goesOn = isBehindWords && start == begin;
        // One point of a list becomes a title without its sign.
        if (!goesOn && (paragraph.list != HtmlParagraph::NoList ? !isTitle || paragraphs.size() > 1 : paragraphs.size() > 1 || before == 1))
            formatParagraph(text, start, paragraph);
        if (isLast)
            break;
    }
    // When the text didn't grow, the way that the position went is the answer.
    const int added = text->GetLength() - before;
    return added > 0 ? added : position - begin;
}

// Scales sizes together so that the smallest seen letters become 18 points and the relations stay.
// Two passes are needed: the first fills in sizes that weren't said and finds the smallest, the
// second multiplies. The paragraphs are changed in place.
void normaliseHtmlFontSizes(std::vector<HtmlParagraph> *paragraphs)
{
    constexpr double Readable = 18, Usual = 12;
    double smallest = 0;
    const auto forEachRun = [&](auto &&visit) {
        for (HtmlParagraph &paragraph : *paragraphs) {
            for (HtmlRun &run : paragraph.runs)
                visit(run);
        }
    };
    // What a raised mark is compared with. It starts with the usual size, for marks that stand
    // before any other words.
    double around = Usual;
    forEachRun([&](HtmlRun &run) {
        HtmlFont &font = run.font;
        // Without a size of its own, a run counts as 12 points times its relative size.
        font.size = font.size > 0 ? font.size : Usual * font.larger;
        // Marks of notes are small because they are raised, which makes them so here, too.
        font.size = around = font.position ? std::max(font.size, around) : font.size;
        const bool isSeen = !run.text.trimmed().isEmpty(); // mails part their texts by lines of one point
        smallest = !isSeen ? smallest : smallest > 0 ? qMin(smallest, font.size) : font.size;
    });
    // Sizes of 9 and 14 become 18 and 14 * 18 / 9 = 28, rounded to whole points. A smallest size
    // below 1 counts as 1, which bounds the growth; if no letters are seen at all, 12 becomes 18.
    forEachRun([&](HtmlRun &run) { run.font.size = std::floor(run.font.size * Readable / (smallest > 0 ? qMax(smallest, 1.0) : Usual) + 0.5); });
}

// ---- Cells

std::vector<int> KHtmlTableGrid::cuts() const
{
    // A table can be parted before a row if no cell reaches across that line. With three rows and
    // a cell over the first two, row 1 is inside of it and the answer is 0, 2, 3. The start and
    // the end of the table are part of the answer, too.
    std::vector<bool> isInside(size_t(rows) + 1);
    for (const KHtmlTableCell &cell : cells) {
        // A span may claim more rows than there are, so its end is limited before it serves as an
        // index.
        for (int row = cell.area.firstRow + 1; row < std::min(cell.area.endRow, rows); ++row)
            isInside[size_t(row)] = true;
    }
    std::vector<int> all;
    for (int row = 0; row <= rows; ++row) {
        if (!isInside[size_t(row)])
            all.push_back(row);
    }
    return all;
}

// Makes a table of the rows from first up to end, with the first "repeated" rows above them as
// headings. A cell goes along whole if it begins in the range, so first, end and repeated should
// be cuts; otherwise a cell would reach out of its part.
KHtmlTableGrid KHtmlTableGrid::rowsFrom(int first, int end, int repeated) const
{
    KHtmlTableGrid part;
    part.columns = columns;
    part.toLeft = toLeft;
    part.widths = widths;
    const auto add = [&](int from, int to) {
        for (KHtmlTableCell cell : cells) {
            if (cell.area.firstRow < from || cell.area.firstRow >= to)
                continue;
            // Moves the cell from its old place to the end of the part. For rowsFrom(5, 8, 1), row
            // 5 becomes 5 + 1 - 5 = 1. part.rows therefore grows after the loop, not within it.
            cell.area.firstRow += part.rows - from;
            cell.area.endRow += part.rows - from;
            part.cells.push_back(std::move(cell));
        }
        part.rows += to - from;
        part.heights.insert(part.heights.end(), heights.begin() + from, heights.begin() + to);
    };
    add(0, repeated);
    add(first, end);
    return part;
}

// Answers a null fill if the markup gave neither ground nor pattern, which callers take as
// "nothing said". A pattern needs two colors, so black marks on white stand in for those that are
// missing.
static drawing::Fill fillOf(const HtmlStyle &style)
{
    if (!style.pattern)
        return style.background.isValid() ? drawing::Fill(drawing::Color::fromQColor(style.background)) : drawing::Fill();
    drawing::Fill fill(drawing::FillPattern);
    fill.setPattern(drawing::PresetPattern(style.pattern));
    fill.setColor(drawing::Color::fromQColor(style.patternColor.isValid() ? style.patternColor : QColor(Qt::black)));
    fill.setBackgroundColor(drawing::Color::fromQColor(style.background.isValid() ? style.background : QColor(Qt::white)));
    return fill;
}

// Writes ground and lines that the markup shows and leaves the others as they are in the cell.
static void writeLook(objtable::CellModel *to, const HtmlStyle &style)
{
    if (const drawing::Fill fill = fillOf(style); !fill.isNull())
        to->setFill(fill);
    // In the order of HtmlStyle::lines, which is left, top, right, bottom. Both are read with the
    // same index.
    constexpr objtable::CellPart sides[] = { objtable::LeftLine, objtable::TopLine, objtable::RightLine, objtable::BottomLine };
    for (int side = 0; side < 4; ++side) {
        const HtmlLine &said = style.lines[side];
        if (!said.isSeen())
            continue;
        drawing::Outline line;
        line.setWidth(qMin(said.width, 20.0) * EmuPerPoint);
        line.setFill(drawing::Fill(drawing::Color::fromQColor(said.color.isValid() ? said.color : QColor(Qt::black))));
        // A double line isn't a dash but a compound, so it stays solid here and is set apart
        // below.
        line.setDashType(said.kind == HtmlLine::Dashed ? drawing::DashDash : said.kind == HtmlLine::Dotted ? drawing::DashSysDot : drawing::DashSolid);
        if (said.kind == HtmlLine::Double)
            line.setCompoundLine(drawing::CompoundDouble);
        to->setLine(sides[side], line);
    }
}

static void writeTableCell(objtable::CellModel *to, const KHtmlTableCell &from, HtmlLook look)
{
    VynObjTableTextFrame *frame = to->makeTextFrame();
    // A copy, since colors and directions are adapted to the cell while the grid stays as it was.
    std::vector<HtmlParagraph> paragraphs = from.paragraphs;
    // Markup writes black unless it says otherwise; the table's style may write white.
    for (HtmlParagraph &paragraph : paragraphs) {
        const auto runsToLeft = [](const HtmlRun &run) { return txHasLettersToLeft(run.text); };
        if (paragraph.toLeft && std::none_of(paragraph.runs.begin(), paragraph.runs.end(), runsToLeft)) {
            // Figures only stand at the right, or the parts of telephone numbers would change places.
            paragraph.toLeft = false;
            paragraph.alignment = paragraph.alignment ? paragraph.alignment : int(TxAlignRight);
        }
        for (HtmlRun &run : paragraph.runs) {
            if (from.style.background.isValid() && !run.font.color.isValid())
                run.font.color = Qt::black;
            // The table's style colours its first row.
            const bool isOnStyle = look == HtmlLook::OfTarget || (look == HtmlLook::Emphasised && !from.style.background.isValid());
            run.font.linkLooksLikeText = isOnStyle && !from.area.firstRow;
        }
    }
    insertText(dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()), 0, paragraphs, look);
    // Below 0 the markup said nothing about the height of the words in their cell, and the frame
    // keeps its anchor.
    if (from.style.anchor >= 0)
        frame->setTextAnchorType(drawing::TextAnchoringType(from.style.anchor));
    // Lines, ground and insets come along with the markup's own look alone; in the other cases the
    // table's style decides.
    if (look != HtmlLook::Own)
        return;
    writeLook(to, from.style);
    using Property = drawing::AbstractTextFrameProperty;
    // In the order of HtmlStyle::padding, from left round to bottom. A negative padding means that
    // it wasn't said, while 0 is written.
    constexpr void (Property::*insets[])(int)
        = { &Property::setTextInsetLeft, &Property::setTextInsetTop, &Property::setTextInsetRight, &Property::setTextInsetBottom };
    for (int side = 0; side < 4; ++side) {
        if (from.style.padding[side] >= 0)
            (frame->*insets[side])(int(qMin(from.style.padding[side], 100.0) * EmuPerPoint));
    }
}

/// White letters are seen on it.
static bool isDarkGround(const drawing::Fill &fill)
{
    // A cell without fill counts as light, since its color is invalid.
    const QColor color = fill.isNull() ? QColor() : fill.color().toRgb();
    return color.isValid() && drawing::contrast(color, Qt::white) > 2;
}

// Takes the color from the first character, which is the closing mark in an empty cell. insertText
// copies the look of new words from there, so this has to run before the words are written.
static void forgetLetterColor(objtable::CellModel *cell)
{
    auto *text = dynamic_cast<KTextStreamBase *>(cell->makeTextFrame()->ensureTextStream());
    zav::KPropertyBagRef letters = text->data().lookOfNew(0, 0);
    letters.remove(Chp::TextColor);
    text->SetTextProp({ 0, 1 }, letters.get(), TxReplace, 0, 0, nullptr);
}

/// Red figures; what was chosen for the ground says nothing.
static bool haveTellingColor(objtable::CellModel *cell)
{
    auto *text = dynamic_cast<KTextStreamBase *>(cell->makeTextFrame()->ensureTextStream());
    const zav::KPropertyBagRef &letters = text->data().lookOfNew(0, 0);
    const drawing::Fill fill = letters.has(Chp::TextColor) ? drawing::innerOf<drawing::DlFill>(letters.value(Chp::TextColor)) : drawing::Fill();
    // The color may be one of the scheme, so it is turned into red, green and blue by the colors
    // of the slide before it is judged.
    return !fill.isNull() && objtable::LetterColors().doesTell(cell->table()->frame()->colorScheme().toRgb(fill.color()));
}

// Writes a cell whose color is part of its message: the ground is replaced even by none, so that
// an old state goes away with its words. The letters of the target stay if they can still be read,
// otherwise they are forgotten and take those of the markup.
static void writeState(objtable::CellModel *to, const KHtmlTableCell &from)
{
    const drawing::Fill ground = fillOf(from.style);
    const auto isColoured = [](const HtmlRun &run) { return run.font.color.isValid(); };
    const bool doLettersTell = ground.isNull() && std::any_of(from.paragraphs.begin(), from.paragraphs.end(), [&](const HtmlParagraph &paragraph) {
        return std::any_of(paragraph.runs.begin(), paragraph.runs.end(), isColoured);
    });
    // Has to look at the old fill before setFill replaces it. White letters on dark blue stay when
    // the new ground is dark red, but not when it is pale yellow.
    const bool keepsLetters = !doLettersTell && to->hasFill() && isDarkGround(to->fill()) == isDarkGround(ground);
    if (!keepsLetters)
        forgetLetterColor(to);
    to->setFill(ground);
    writeTableCell(to, from, keepsLetters ? HtmlLook::OfTarget : HtmlLook::Emphasised);
}

/// A new table has a design, too: only grounds that tell something stay.
static void forgetDesignedGrounds(KHtmlTableGrid *table)
{
    // One entry for each cell in the order of table->cells, because the answer of findDesign is
    // applied by index.
    std::vector<objtable::CellGround> grounds;
    std::set<std::pair<bool, QRgb>> letters[2]; // of the first two rows
    for (const KHtmlTableCell &cell : table->cells) {
        grounds.push_back({ cell.area, { cell.style.background.isValid() ? cell.style.background.rgba() : 0, cell.style.pattern } });
        for (const HtmlParagraph &paragraph : cell.paragraphs) {
            for (const HtmlRun &run : paragraph.runs) {
                // Collects pairs of bold and color for the first two rows. Cells that
                // objtable::isName picks out are passed over, so they can't make the rows look
                // alike or different.
                if (cell.area.firstRow < 2 && !objtable::isName(cell.area, table->columns))
                    letters[cell.area.firstRow].emplace(run.font.bold > 0, run.font.color.rgb());
            }
        }
    }
    // The first row counts as a heading if none of its looks returns in the second, for example
    // bold white above plain black.
    const bool hasOwnLetters = std::none_of(letters[0].begin(), letters[0].end(), [&](const auto &look) { return letters[1].count(look) > 0; });
    // More than one heading row is passed on as a number; otherwise the answer from the letters
    // serves as 0 or 1.
    const std::vector<bool> isDesign = objtable::findDesign(grounds, table->rows, table->columns, table->headingRows > 1 ? table->headingRows : hasOwnLetters);
    for (size_t i = 0; i < isDesign.size(); ++i) {
        if (isDesign[i]) {
            table->cells[i].style.background = QColor();
            table->cells[i].style.pattern = 0;
        }
    }
}

/// Where cells have no ground of their own, red figures stay red; headings and what most words have is design. Answers whether
/// any are left.
static bool forgetDesignedLetters(KHtmlTableGrid *table, bool hasHeadings)
{
    bool isAnyLeft = false;
    const auto forEachRun = [=](auto &&visit) {
        for (KHtmlTableCell &cell : table->cells) {
            for (HtmlParagraph &paragraph : cell.paragraphs) {
                for (HtmlRun &run : paragraph.runs) {
                    // Words on a ground of their own or with a highlight are left out of both
                    // passes: their color belongs to that ground.
                    if (!cell.style.background.isValid() && !run.font.highlight.isValid())
                        visit(run, hasHeadings && cell.area.firstRow < std::max(table->headingRows, 1) && table->rows > 1);
                }
            }
        }
    };
    objtable::LetterColors letters;
    // Counting has to be finished before the first question, since what a color tells depends on
    // how common it is among the words.
    forEachRun([&](const HtmlRun &run, bool isHeading) {
        if (!isHeading)
            letters.count(run.font.color);
    });
    forEachRun([&](HtmlRun &run, bool isHeading) {
        if (isHeading || !letters.doesTell(run.font.color))
            run.font.color = QColor();
        isAnyLeft |= run.font.color.isValid();
    });
    return isAnyLeft;
}

/// In markup each cell has lines of its own, on slides two share one.
static void shareLines(KHtmlTableGrid *table)
{
    enum Side { Left, Top, Right, Bottom };
    // Says for each place of the grid which cell covers it, and stays null where there is none.
    // The pointers lead into table->cells, which mustn't grow until the end.
    std::vector<HtmlStyle *> owners(size_t(table->rows * table->columns));
    const auto at = [&](int row, int column) -> HtmlStyle *& { return owners[size_t(row * table->columns + column)]; };
    // If one of two neighbours has a line and the other doesn't, the line is copied to the one
    // without. Where both have one, or neither, nothing changes. Two places within the same cell
    // have no border between them.
    const auto join = [](HtmlStyle *one, HtmlStyle *other, Side side, Side otherSide) {
        if (!one || !other || one == other || one->lines[side].isSeen() == other->lines[otherSide].isSeen())
            return;
        HtmlLine &line = one->lines[side], &otherLine = other->lines[otherSide];
        (line.isSeen() ? otherLine : line) = line.isSeen() ? line : otherLine;
    };
    for (KHtmlTableCell &cell : table->cells) {
        for (int row = cell.area.firstRow; row < std::min(cell.area.endRow, table->rows); ++row) {
            for (int column = cell.area.firstCol; column < std::min(cell.area.endCol, table->columns); ++column)
                at(row, column) = &cell.style;
        }
    }
    for (int row = 0; row < table->rows; ++row) {
        for (int column = 0; column < table->columns; ++column) {
            if (row)
                join(at(row - 1, column), at(row, column), Bottom, Top);
            if (column)
                join(at(row, column - 1), at(row, column), Right, Left);
        }
    }
}

/// Somebody marked cells among others, such as who eats no meat. A row of one colour is design, but in lists.
static bool hasMarks(const KHtmlTableGrid &telling)
{
    // A row with two kinds of ground holds marks; one that is yellow throughout doesn't. Cells
    // without ground count as a kind of their own, 0. With a single column each row would have one
    // color, so there the whole column is compared.
    std::map<int, std::set<QRgb>> rows;
    for (const KHtmlTableCell &cell : telling.cells)
        rows[telling.columns > 1 ? cell.area.firstRow : 0].insert(cell.style.background.isValid() ? cell.style.background.rgba() : 0);
    return std::any_of(rows.begin(), rows.end(), [](const auto &row) { return row.second.size() > 1; });
}

// Turns a piece with a table into a block that can be written into new or existing cells; a piece
// without one gives an empty block. The order matters: lines are shared first, then design is told
// from meaning for the chosen look, and the functions made at the end rely on the result.
objtable::CellBlock cellsOf(const HtmlPiece &piece, HtmlLook look)
{
    objtable::CellBlock block;
    if (!piece.table)
        return block;
    // A copy of its own, shared by the functions of the cells, so that it lives as long as the
    // last of them and the piece stays unchanged.
    const auto table = std::make_shared<KHtmlTableGrid>(*piece.table);
    shareLines(table.get());
    constexpr double LeastHeight = 1; // letters that keep their size make their rows as high as they need
    constexpr char WithoutLook[] = "{2D5ABB26-0587-4C30-8999-92F81FD0307C}";
    block.style = look == HtmlLook::Own ? WithoutLook : "";
    block.rows = table->rows;
    block.columns = table->columns;
    block.toLeft = table->toLeft;
    block.isCut = table->isCut;
    if (look == HtmlLook::Emphasised) {
        forgetDesignedGrounds(table.get());
        forgetDesignedLetters(table.get(), true);
    }
    // Runs parallel to table->cells and stays false unless states are wanted or found below.
    std::vector<bool> hasState(table->cells.size());
    // A trial copy: design is removed from it to see which grounds remain, while the table itself
    // keeps its styles until that is decided.
    KHtmlTableGrid telling = *table;
    forgetDesignedGrounds(&telling);
    for (KHtmlTableCell &cell : telling.cells) {
        if (cell.style.background == Qt::white) // some spreadsheets give it to every cell
            cell.style.background = QColor();
    }
    // For OfTarget, states come along if somebody marked cells; for OfTargetAndStates without that
    // question. From here on both go on as OfTarget.
    if (look == HtmlLook::OfTargetAndStates || (look == HtmlLook::OfTarget && hasMarks(telling))) {
        std::transform(telling.cells.begin(), telling.cells.end(), hasState.begin(), [](const KHtmlTableCell &cell) { return cell.style.background.isValid(); });
        const bool tellsNothing = std::count(hasState.begin(), hasState.end(), true) == 0;
        for (size_t i = 0; i < hasState.size(); ++i) {
            // Rows below the first lose grounds that are mere design. The first row loses them
            // only if no cell tells anything.
            if (tellsNothing || telling.cells[i].area.firstRow)
                table->cells[i].style = telling.cells[i].style;
        }
        look = HtmlLook::OfTarget;
    }
    // Corrected figures may be gains where losses were.
    const bool doLettersTell = look == HtmlLook::OfTarget && forgetDesignedLetters(table.get(), false);
    block.hasLetterColors = doLettersTell;
    for (KHtmlTableCell &cell : table->cells)
        cell.style.anchor = look == HtmlLook::OfTarget ? -1 : cell.style.anchor; // beside others they stand as those do
    // Where somebody coloured cells by hand on both sides, their colours tell a state, which changes with the words.
    const bool hasGrounds = look != HtmlLook::Own && std::any_of(table->cells.begin(), table->cells.end(), [](const KHtmlTableCell &cell) { return cell.style.background.isValid(); });
    for (size_t i = 0; i < table->cells.size(); ++i)
        block.cells.push_back({ table->cells[i].area, [table, i, look, doLettersTell, hasGrounds, isState = bool(hasState[i])](objtable::CellModel *to, bool doesTell) {
            // Runs when the block is written. doesTell comes from the caller and is about the cell
            // of the target.
            const KHtmlTableCell &cell = table->cells[i];
            const bool hasGround = cell.style.background.isValid() || cell.style.pattern;
            // A state is written if this cell has one, if a ground was left to it under
            // Emphasised, or if the target tells by color and the markup has grounds somewhere. In
            // the last case a cell without ground takes the old color away.
            if (isState || (look == HtmlLook::Emphasised && hasGround) || (hasGrounds && doesTell))
                return writeState(to, cell);
            const bool takesLetters = doLettersTell && !hasGround && !doesTell;
            // Has to happen before the words go in, or they would take over the old telling color.
            if (takesLetters && haveTellingColor(to))
                forgetLetterColor(to);
            writeTableCell(to, cell, takesLetters ? HtmlLook::Emphasised : look);
        } });
    // At most 4000 points, which are 50.8 million EMU and fit into an int.
    for (const double width : table->widths)
        block.widths.push_back(int(qMin(width, 4000.0) * EmuPerPoint));
    // For the markup's own look a height that isn't known becomes 1 point, and the row grows with
    // its words. Otherwise it stays 0.
    for (const double height : table->heights)
        block.heights.push_back(int(qMin(height > 0 || look != HtmlLook::Own ? height : LeastHeight, 4000.0) * EmuPerPoint));
    return block;
}

/// A table as wide as the place it gets.
static HtmlPiece fitted(HtmlPiece piece, double width)
{
    if (!piece.table)
        return piece;
    // The table is shared with other holders of the piece, so it is copied before its widths
    // change.
    const auto table = std::make_shared<KHtmlTableGrid>(*piece.table);
    const bool isKnown = std::all_of(table->widths.begin(), table->widths.end(), [](double column) { return column > 0; });
    const double sum = std::accumulate(table->widths.begin(), table->widths.end(), 0.0);
    // Widths of 30, 60 and 60 in a place of 300 become 60, 120 and 120. If even one isn't known,
    // the proportions say nothing and the columns become equal.
    for (double &column : table->widths)
        column = isKnown ? column * width / sum : width / double(table->columns);
    piece.table = table;
    return piece;
}

// Puts pictures and inner tables of the cells above a finished table, as shapes that "make"
// creates. Shapes that aren't tables and pieces without one are left alone, which also ends the
// recursion.
void placeOverCells(const HtmlPiece &piece, drawing::AbstractShape *shape, const std::function<drawing::AbstractShape *(const HtmlPiece &)> &make)
{
    auto *table = shape ? dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData()) : nullptr;
    if (!table || !piece.table)
        return;
    const objtable::BordersPos &columns = table->columnBorders();
    // A copy, because the heights that the texts need replace the planned ones below, as long as
    // the table doesn't wait to be fitted anew.
    objtable::BordersPos rows = table->rowBorders();
    for (size_t i = 0; i < rows.size() && i < table->rowPositions().size() && !table->needAutoFit(); ++i)
        rows[i] = int(table->rowPositions()[i] * EmuPerTwip); // as high as their texts made them
    for (const KHtmlTableCell &cell : piece.table->cells) {
        // There is one more border than there are rows or columns, so an end equal to the size is
        // already too large. Such cells have no place in this table and are passed over.
        if (cell.area.endRow >= int(rows.size()) || cell.area.endCol >= int(columns.size()))
            continue;
        constexpr double Inset = 0.1 * EmuPerInch;
        const QRectF place(QPointF(columns[size_t(cell.area.firstCol)] + Inset, rows[size_t(cell.area.firstRow)]),
            QPointF(columns[size_t(cell.area.endCol)] - Inset, rows[size_t(cell.area.endRow)] - Inset / 2));
        double bottom = place.bottom();
        // Goes from the last to the first and stacks upwards from the bottom, so the shapes stand
        // in the order of the markup and the words keep the space above.
        for (auto inner = cell.inner.rbegin(); inner != cell.inner.rend(); ++inner) {
            const HtmlPiece piece = fitted(*inner, place.width() / EmuPerPoint);
            drawing::AbstractShape *over = make(piece);
            if (!over)
                continue;
            // Reduced in proportion until it fits into the cell. Tables already got their width
            // from fitted().
            if (over->isPicture() && over->extents().width() > place.width())
                over->setExtents(over->extents().scaled(place.width(), place.height(), Qt::KeepAspectRatio));
            // If the cell is too low for the whole stack, shapes stop at its top and overlap
            // rather than cover the row above.
            bottom = std::max(place.top(), bottom - over->extents().height());
            over->setOffset(shape->offset() + QPointF(place.left(), bottom));
            // An inner table may hold pictures and tables, too. It gets the fitted piece, the one
            // that the new shape was made from.
            placeOverCells(piece, over, make);
        }
    }
}
