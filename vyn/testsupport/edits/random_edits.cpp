/*
 * Changes a presentation by randomly chosen edits and checks for each counted one that the undo
 * history can take it back and do it again. run() draws an edit from a table, wraps it in one
 * transaction step and counts it if the history has grown. The edits pick their own targets
 * through anySlide(), anyTree() and the two forms of anyShape(), and report whether they did
 * something. m_steps links run() with undoAll(), which takes back what earlier runs left, so other
 * undo steps must not come between them.
 */
#include "vyn/testsupport/edits/random_edits.h"

#include "core/base/stream.h"
#include "core/base/units.h"
#include "core/chart/chart_switches.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/group_shape.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream_face.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/page_origin.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"

using namespace drawing;
using zbase::tv_stdptr;

// An edit returns false when it found nothing to work on or failed, and run() then tries another.
// True is still no proof of a change: run() also compares the undo count. The name ends up in
// m_last and in the message about a failed undo.
struct RandomEdits::Edit {
    const char *name;
    bool (RandomEdits::*run)();
};

// run() draws by std::size of this table, so a new entry takes part at once, but it also shifts
// what a given seed leads to. The order has no other meaning.
const RandomEdits::Edit RandomEdits::kEdits[] = { { "insert a slide", &RandomEdits::insertSlide },
    { "delete a slide", &RandomEdits::deleteSlide }, { "move a slide", &RandomEdits::moveSlide },
    { "hide a slide", &RandomEdits::hideSlide }, { "add a shape", &RandomEdits::addShape },
    { "delete a shape", &RandomEdits::deleteShape }, { "move a shape", &RandomEdits::moveShape },
    { "size a shape", &RandomEdits::sizeShape }, { "format a shape", &RandomEdits::formatShape },
    { "order a shape", &RandomEdits::orderShape }, { "type text", &RandomEdits::typeText },
    { "delete text", &RandomEdits::deleteText }, { "format text", &RandomEdits::formatText },
    { "link a shape", &RandomEdits::linkShape }, { "comment", &RandomEdits::comment },
    { "duplicate a slide", &RandomEdits::duplicateSlide }, { "duplicate a shape", &RandomEdits::duplicateShape },
    { "group shapes", &RandomEdits::groupShapes }, { "ungroup shapes", &RandomEdits::ungroupShapes },
    { "change a table", &RandomEdits::changeTable }, { "change a chart", &RandomEdits::changeChart },
    { "change a diagram", &RandomEdits::changeDiagram }, { "choose a layout", &RandomEdits::chooseLayout },
    { "animate", &RandomEdits::animate }, { "paste", &RandomEdits::paste } };

RandomEdits::RandomEdits(KPresentation *presentation, IKTransactionTool *tool, unsigned seed)
    : m_presentation(presentation)
    , m_tool(tool)
    , m_random(seed)
{
}

QString RandomEdits::run(int count)
{
    // The steps of earlier runs must stay in the history too, or undoAll() could not get back to
    // the start. With 10 steps kept and 5 asked for, the limit becomes 16, one more than needed.
    m_tool->SetUndoLimit(m_steps + count + 1);
    // The favourite holds for one call of run(). About half the tries take it outright and the
    // others draw from the whole table, where it can come up again.
    const int favourite = number(int(std::size(kEdits))); // else slides with rare things are soon deleted
    // Some edits find nothing to work on.
    for (int done = 0, tries = 0; done < count && tries < count * 20; ++tries) {
        // The bound on tries ends the loop when hardly anything fits the document: for a count of
        // 10 it gives up after 200 tries. The result is then still the empty string, though fewer
        // edits were made.
        const Edit &edit = kEdits[number(2) ? favourite : number(int(std::size(kEdits)))];
        const int before = m_tool->GetUndoCount();
        {
            // The guard lives in this inner block so that the step is over before the undo count
            // is read and before Undo and Redo are called. The continue below leaves the block as
            // well, with done still false.
            KTransToolGuard step(m_tool, u"edit");
            step.done = (this->*edit.run)();
            if (!step.done)
                continue;
        }
        if (m_tool->GetUndoCount() == before) // it set what was there already
            continue;
        // Name and counters are set before the undo test, so that after a failure m_last names the
        // edit at fault and m_steps includes it.
        m_last = edit.name;
        ++done;
        ++m_steps;
        // Undo and Redo together leave the edit in place, so the next edit builds on it. Anything
        // but S_OK counts as a failure, other success codes included.
        if (m_tool->Undo(0, 1) != S_OK || m_tool->Redo(0, 1) != S_OK)
            return QStringLiteral("“%1” can't be undone and done again").arg(QLatin1String(edit.name));
    }
    return {};
}

QString RandomEdits::undoAll()
{
    // The counter goes down only after a successful Undo, so on failure the message counts the
    // step that failed and those below it. If the third of 5 fails, it says 3. A later call goes
    // on from there.
    for (; m_steps; --m_steps) {
        if (m_tool->Undo(0, 1) != S_OK)
            return QStringLiteral("%1 edits can't be undone").arg(m_steps);
    }
    return {};
}

void RandomEdits::forgetOrigins(KPresentation *presentation)
{
    // Clears the digest in the origin of a page, if the page has one. Null is accepted because a
    // slide may come without a notes page.
    const auto forget = [](ISlideBase *page) {
        if (!page)
            return;
        SlideLayer *layer = page->getSlideLayer();
        if (layer->origin()) { // name and number stay
            // The origin is held through a shared pointer, so a copy is changed and set in its
            // place. Others that hold the old one keep it with its digest.
            auto origin = std::make_shared<PageOrigin>(*layer->origin());
            origin->digest.clear();
            layer->setOrigin(std::move(origin));
        }
    };
    // Slides and their notes pages are treated here; masters and layouts keep their origins. The
    // loop ends at the first index for which item() gives null.
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        forget(slide);
        forget(slide->getNotesPage());
    }
}

int RandomEdits::slideCount() const
{
    int count = 0;
    m_presentation->slides()->getCount(&count);
    return count;
}

ISlide *RandomEdits::anySlide()
{
    return m_presentation->slides()->item(number(slideCount()));
}

VynShapeTree *RandomEdits::anyTree()
{
    ISlide *slide = anySlide();
    return slide ? slide->getShapeTree() : nullptr;
}

// Picks a slide first and then one of the direct children of its tree. Shapes inside a group are
// therefore not drawn on their own, and a shape on a crowded slide comes up less often than one on
// a sparse slide. Callers have to test for null.
AbstractShape *RandomEdits::anyShape()
{
    VynShapeTree *tree = anyTree();
    return tree ? tree->childAt(number(tree->childCount())) : nullptr;
}

bool RandomEdits::insertSlide()
{
    // Layouts come from the first master only. Without a master, layout stays null and the edit
    // reports false.
    const int designs = m_presentation->designs()->masterItem(0) ? 1 : 0;
    IMaster *master = designs ? m_presentation->designs()->masterItem(0) : nullptr;
    ISlideLayout *layout = master ? master->followLayout(number(master->followLayoutCount())) : nullptr;
    int id = 0;
    tv_stdptr<ISlide> slide;
    // The position is drawn from one more than the number of slides, so that the new slide can
    // also go behind the last: with 3 slides, 0 to 3.
    return layout && SUCCEEDED(layout->getSlideId(&id))
        && SUCCEEDED(m_presentation->slides()->insert(number(slideCount() + 1), id, slide.put(), 0));
}

bool RandomEdits::deleteSlide()
{
    // The last slide is kept, since most other edits need a slide to work on.
    return slideCount() > 1 && SUCCEEDED(m_presentation->slides()->remove(anySlide()));
}

bool RandomEdits::moveSlide()
{
    const int count = slideCount();
    // Asks for S_OK itself, so a move that answers with another success code counts as nothing
    // done.
    return count > 1 && m_presentation->slides()->move(number(count), number(count + 1)) == S_OK;
}

bool RandomEdits::hideSlide()
{
    ISlide *slide = anySlide();
    return slide && SUCCEEDED(slide->setHidden(!slide->isHidden()));
}

bool RandomEdits::addShape()
{
    VynShapeTree *tree = anyTree();
    if (!tree)
        return false;
    KDefaultDynamicShapeFactory factory(tree);
    // One time in four a text box, else a preset shape with a number from 1 to 100.
    AbstractShape *shape = number(4) ? factory.createNormalShape(PresetShapeType(1 + number(100)), true)
                                     : factory.createTextBox(0, true, false);
    if (!shape)
        return false;
    shape->setOffset({ number(9000000) * 1.0, number(6000000) * 1.0 });
    // The fixed 100000 keeps width and height above zero. Together with the offset above, a shape
    // may reach over the edge of a slide.
    shape->setExtents({ 100000.0 + number(3000000), 100000.0 + number(3000000) });
    return true;
}

bool RandomEdits::deleteShape()
{
    AbstractShape *shape = anyShape();
    if (shape)
        shape->getParent()->removeChild(shape);
    // After the removal the pointer is only compared with null and no longer followed.
    return shape;
}

bool RandomEdits::moveShape()
{
    AbstractShape *shape = anyShape();
    // The shift runs from -1000000 to 999999 in both directions, so repeated moves can bring a
    // shape to negative positions, off the slide.
    if (shape)
        shape->setOffset(shape->offset() + QPointF(number(2000000) - 1000000, number(2000000) - 1000000));
    return shape;
}

bool RandomEdits::sizeShape()
{
    AbstractShape *shape = anyShape();
    // Two times in three the shape gets a new size, else a new rotation in whole degrees of 60000
    // units, as DrawingML counts them: 90 degrees give 5400000.
    if (shape && number(3))
        shape->setExtents({ 50000.0 + number(5000000), 50000.0 + number(5000000) });
    else if (shape)
        shape->setRotation(Angle(number(360) * 60000));
    return shape;
}

bool RandomEdits::formatShape()
{
    AbstractShape *shape = anyShape();
    // Foreign frames other than OLE objects are left out, as are groups and shapes with graphic
    // data such as tables; for these the edit reports false and run() draws again.
    const bool keepsNone = shape && shape->isForeignFrame() && !shape->isOleObjectShape();
    if (!shape || shape->isGroupShape() || shape->hasGraphicData() || keepsNone)
        return false;
    switch (number(4)) {
    case 0:
        shape->setFill(Fill(Color::fromRgb(m_random() & 0xFFFFFF)));
        break;
    case 1:
        // The + 1 lets Text2 itself be drawn, as the upper bound is left out.
        shape->setFill(Fill(Color(Color::SchemeColor(number(Color::Text2 + 1)))));
        break;
    case 2: {
        Outline line;
        line.setWidth(EmuPerPoint * (1 + number(10)));
        line.setFill(Fill(Color::fromRgb(m_random() & 0xFFFFFF)));
        shape->setOutline(line);
        break;
    }
    default:
        shape->removeFill();
    }
    return true;
}

bool RandomEdits::orderShape()
{
    AbstractShape *shape = anyShape();
    // The new place is an index among the siblings, or 0 without a parent group. It can be the
    // place the shape has already; if that leaves no undo step, run() does not count it.
    if (shape)
        shape->move(number(shape->parentGroup() ? shape->parentGroup()->childCount() : 1));
    return shape;
}

// Gives null for a null shape, for groups, graphic data and foreign frames, and for a shape
// without a text frame. The text edits can thus pass on what anyShape() returned without testing
// it.
static ITextStream *textOf(AbstractShape *shape)
{
    AbstractTextFrame *frame =
        shape && !shape->isGroupShape() && !shape->hasGraphicData() && !shape->isForeignFrame() ? shape->textFrame()
                                                                                                 : nullptr;
    return frame ? frame->ensureTextStream() : nullptr;
}

bool RandomEdits::typeText()
{
    // The words bring in what text handling and XML writing must cope with: letters outside ASCII,
    // a paragraph break, a tab, markup characters, and a character that takes two UTF-16 units.
    static const QString words[] = { QStringLiteral("Grüße "), QStringLiteral("a\rb"), QStringLiteral("数字 "),
        QStringLiteral("\t<&> "), QStringLiteral("🙂") };
    AbstractShape *shape = anyShape();
    // Has to come before textOf(), which finds no stream in a shape that has no frame yet.
    // Pictures are not given one here.
    if (shape && !shape->isGroupShape() && !shape->isForeignFrame() && !shape->hasPictureProp() && !shape->textFrame())
        shape->makeTextFrame();
    ITextStream *text = textOf(shape);
    const QString &word = words[number(int(std::size(words)))];
    // The position is below GetLength(), so text goes in before the last mark; in an empty text,
    // where the length is 1, it can only be 0. The size counts UTF-16 units, 2 for the smiley.
    return text
        && SUCCEEDED(static_cast<AbstractTextStream *>(text)->InsertTextEx(
            number(text->GetLength()), 0, reinterpret_cast<const WCHAR *>(word.utf16()), word.size(), nullptr, 0));
}

bool RandomEdits::deleteText()
{
    ITextStream *text = textOf(anyShape());
    const int length = text ? text->GetLength() - 1 : 0; // the last mark stays
    if (length < 1)
        return false;
    const int start = number(length);
    // Start and count, with at least one character and none past the end. For a GetLength() of 6,
    // length is 5; a start of 3 leaves a count of 1 or 2, which stops short of the mark.
    const TxBeanGCPRange range { start, 1 + number(length - start) };
    return SUCCEEDED(text->DeleteText(&range, 1, 0, 0));
}

bool RandomEdits::formatText()
{
    ITextStream *text = textOf(anyShape());
    if (!text || text->GetLength() < 2)
        return false;
    const int start = number(text->GetLength() - 1);
    // As in deleteText(), the range leaves out the last mark, hence the - 1 in both draws.
    const TxBeanGCPRange range { start, 1 + number(text->GetLength() - 1 - start) };
    zav::KPropertyBagRef bag(getDefaultTextPropTable());
    // The values for the whole list are drawn before one entry is chosen, so this edit uses up the
    // same number of draws whichever format it sets.
    const std::pair<uint32_t, int> formats[] = { { Chp::Bold, number(2) }, { Chp::Italic, number(2) },
        { Chp::FontSize, 200 + number(500) }, { Chp::Underline, number(3) }, { Chp::Strike, number(3) } };
    const auto &[id, value] = formats[number(int(std::size(formats)))];
    bag.set(id, value);
    return SUCCEEDED(static_cast<AbstractTextStream *>(text)->SetTextProp(range, bag.get(), TxMerge, 0, 0, nullptr));
}

bool RandomEdits::linkShape()
{
    constexpr int action = 7; // hyperlink
    AbstractShape *shape = anyShape();
    IKPresClientData *data = shape ? presClientData(m_presentation, shape) : nullptr;
    tv_stdptr<IKActionSettingsImpl> settings;
    // A shape without action settings gets them created here; only if that fails too does the edit
    // give up.
    if (!data
        || (FAILED(data->getActionSettings(settings.put())) && FAILED(data->createActionSettings(settings.put(), 1))))
        return false;
    tv_stdptr<IKActionSettingImpl> setting;
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    if (FAILED(settings->GetItem(1 + number(2), setting.put())) || FAILED(m_presentation->hyperlinkManager(links.put()))
        || FAILED(links->Create(link.put())))
        return false;
    int slide = 0;
    if (number(2)) {
        link->SetAddress(u"https://example.com/?a=1&b=2");
    } else {
        anySlide()->getSlideId(&slide);
        // Only the first of the three parts depends on the slide, and it is the masked slide id;
        // the 1 and the x are fixed. The target is drawn anew, so the link may lead to the slide
        // it stands on.
        const QString place = QStringLiteral("%1,1,x").arg(slide & int(SlideNumberMask));
        link->SetSubAddress(reinterpret_cast<const WCHAR *>(place.utf16()));
    }
    setting->SetAction(action);
    return SUCCEEDED(setting->SetHyperlink(link.get()));
}

bool RandomEdits::comment()
{
    tv_stdptr<ICommentAuthors> authors;
    tv_stdptr<IComments> comments;
    tv_stdptr<IComment> comment;
    ISlide *slide = anySlide();
    if (!slide || FAILED(m_presentation->getCommentAuthors(authors.put())) || FAILED(slide->getComments(comments.put()))
        || FAILED(comments->Add(comment.put())))
        return false;
    // The same author is asked for each time, so FindOrAdd() is used both with and without an
    // existing entry. The comment text below holds angle brackets that XML has to escape.
    comment->SetAuthorId(authors->FindOrAdd(u"Zoë", u"Z"));
    comment->SetIndex(number(100));
    // The weekday stands before the day: 6 is Saturday, counted from Sunday as 0, and the day is a
    // leap day. Change them together. Only the hour is drawn.
    comment->SetDate(2020, 2, 6, 29, number(24), 0, 0, 0);
    return SUCCEEDED(comment->SetText(u"Why <this>?"));
}

bool RandomEdits::duplicateSlide()
{
    tv_stdptr<ISlide> copy;
    // The :: is needed, because the bare name would find this member instead of the free function.
    // The limit of 200 keeps repeated copying from swelling the document; paste() has the same
    // one.
    return slideCount() < 200 && SUCCEEDED(::duplicateSlide(anySlide(), number(slideCount() + 1), copy.put()));
}

bool RandomEdits::duplicateShape()
{
    AbstractShape *shape = anyShape();
    return shape && ::duplicateShape(shape, number(30));
}

bool RandomEdits::groupShapes()
{
    VynShapeTree *tree = anyTree();
    const int count = tree ? tree->childCount() : 0, first = number(count - 1);
    // The second index lies above the first, so two different shapes are grouped. With 5 children
    // and first 2, the second is 3 or 4.
    return count > 1 && groupOf({ tree->childAt(first), tree->childAt(first + 1 + number(count - first - 1)) });
}

bool RandomEdits::ungroupShapes()
{
    AbstractShape *shape = anyShape();
    // An empty list of released shapes counts as nothing done. The test for a group comes first,
    // as most draws hit other shapes.
    return shape && shape->isGroupShape() && !::ungroupShapes({ shape }).isEmpty();
}

/// There are few of them, and most slides have none.
AbstractShape *RandomEdits::anyShape(const std::function<bool(AbstractShape *)> &isWanted)
{
    // Matches from the whole presentation are gathered before one is drawn, so a lone chart among
    // hundreds of other shapes is still found. Null means that no slide has a match at its top
    // level.
    std::vector<AbstractShape *> shapes;
    for (int i = 0; ISlide *slide = m_presentation->slides()->item(i); ++i) {
        for (int n = 0; n < slide->getShapeTree()->childCount(); ++n) {
            if (AbstractShape *shape = slide->getShapeTree()->childAt(n); isWanted(shape))
                shapes.push_back(shape);
        }
    }
    return shapes.empty() ? nullptr : shapes[size_t(number(int(shapes.size())))];
}

// Gives null for graphic data of another kind, which lets it serve both as the filter for
// anyShape() and as the way to the table.
static objtable::TableGraphic *tableOf(const AbstractShape *shape)
{
    return dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData());
}

bool RandomEdits::changeTable()
{
    AbstractShape *shape = anyShape(tableOf);
    objtable::TableGraphic *table = shape ? tableOf(shape) : nullptr;
    if (!table || table->wholeRange().isEmpty())
        return false;
    const int rows = table->getRowCount(), columns = table->getColCount(), row = number(rows), column = number(columns);
    // Ranges name the first row and column and the ones after the last. The block for merging is
    // at most two by two before it is expanded and is cut at the table's edge: in row 2 of 3, it
    // ends at 3 and covers one row.
    const KObjTableCellRange cell = table->expanded({ row, row + 1, column, column + 1 });
    const KObjTableCellRange block
        = table->expanded({ row, std::min(rows, row + 2), column, std::min(columns, column + 2) });
    const objtable::TableSide side = number(2) ? objtable::TableSide::Before : objtable::TableSide::After;
    switch (number(6)) {
    case 0: return rows < 50 && !objtable::insertRows(table, cell, side).isEmpty();
    case 1: return columns < 50 && !objtable::insertColumns(table, cell, side).isEmpty();
    case 2:
        // The last row stays, and below the last column, so that the table does not become empty.
        // The result tells only that the deletion was tried; whether it changed something shows in
        // run().
        if (rows > 1)
            objtable::deleteRows(table, row, row + 1);
        return rows > 1;
    case 3:
        if (columns > 1)
            objtable::deleteColumns(table, column, column + 1);
        return columns > 1;
    case 4: return objtable::canMergeCells(table, block) && !objtable::mergeCells(table, block).isEmpty();
    default: return rows < 50 && columns < 50 && !objtable::splitCellsUxV(table, cell, 1 + number(2), 2).isEmpty();
    }
}

bool RandomEdits::changeChart()
{
    AbstractShape *shape = anyShape(chart::chartOf);
    chart::KCTChartLayer *layer = shape ? chart::chartOf(shape) : nullptr;
    const std::shared_ptr<const chart::Workbook> kept = layer ? layer->workbook() : nullptr;
    // The kept workbook is const, so the edit works on a copy. A chart without a workbook gets an
    // empty one, which lets the cases that need a book run as well.
    chart::Workbook book = kept ? *kept : chart::Workbook();
    return layer && SUCCEEDED(layer->edit([&](chart::Node &root) {
        // Drawn from 0 to 3 without asking how many series the chart has, so the functions below
        // must cope with a number that does not exist.
        const int series = number(4);
        const chart::ChartType type = chart::chartKinds()[size_t(number(int(chart::chartKinds().size())))].type;
        switch (number(18)) {
        case 0: chart::setTitle(*root.make("c:chart"), QStringLiteral("<Größe> & 数字")); break;
        case 1: chart::setLegend(root, "trbl"[number(4)]); break;
        case 2: chart::applyStyle(root, 1 + number(chart::StyleCount)); break;
        case 3: chart::applyPalette(root, 1 + number(chart::PaletteCount)); break;
        case 4: chart::setDataTableShown(root, number(2), number(2)); break;
        case 5: chart::setLabels(root, -1, number(2) ? QByteArray() : QByteArray("none")); break;
        case 6: chart::changeType(root, type); break;
        case 7: chart::changeSeriesType(root, series, type, number(2)); break;
        case 8: chart::switchRowsAndColumns(root, book); break;
        case 9: chart::refreshValues(root, book); break;
        case 10: chart::setSource(root, book, { book.sheetNames().value(0), 0, 0, number(6), number(6) }, number(2)); break;
        case 11: chart::removeSeries(root, series); break;
        case 12: chart::addSeries(root); break;
        case 13: chart::setAxisShown(root, chart::AxisKind(1 + number(2)), number(2), number(2)); break;
        case 14: chart::setTrendlines(root, series, "linear"); break;
        case 15: chart::setErrorBars(root, series, "percentage", 5); break;
        case 16: chart::shiftSeries(root, series, number(2) ? 1 : -1); break;
        default: chart::applyLayout(root, 1 + number(11));
        }
        // S_OK is returned whatever the chosen function did. A change that had no effect is sorted
        // out later by the undo count in run().
        return S_OK;
    }));
}

bool RandomEdits::changeDiagram()
{
    using namespace smartart;
    // The cast relies on the group test before it, so the two must keep their order. A Diagram is
    // built for every group just to ask whether it is valid.
    AbstractShape *shape = anyShape([](AbstractShape *one) { return one->isGroupShape() && Diagram(static_cast<GroupShape *>(one)).isValid(); });
    if (!shape)
        return false;
    Diagram diagram(static_cast<GroupShape *>(shape));
    const std::vector<OutlineLine> points = diagram.model.outline();
    // With no points in the outline, the id stays empty and is passed on as it is.
    const QString point = points.empty() ? QString() : points[size_t(number(int(points.size())))].id;
    switch (number(10)) {
    case 0: diagram.model.addAfter(point); break;
    case 1: diagram.model.addBelow(point, number(2)); break;
    case 2: diagram.model.addAbove(point); break;
    case 3: diagram.model.promote(point); break;
    case 4: diagram.model.demote(point); break;
    case 5: diagram.model.move(point, number(2) ? 1 : -1); break;
    case 6:
        // The last point is not removed. apply() below still runs then, on an unchanged model.
        if (points.size() > 1)
            diagram.model.remove(point);
        break;
    case 7: diagram.choose(&Diagram::layout, layouts()[size_t(number(int(layouts().size())))].definition); break;
    case 8: diagram.setReversed(!diagram.isReversed()); break;
    default: diagram.reset();
    }
    // The cases above change the diagram object; apply() has to follow them, and its result
    // decides whether the edit counts.
    return diagram.apply();
}

bool RandomEdits::chooseLayout()
{
    ISlide *slide = anySlide();
    IMaster *master = slide ? m_presentation->designs()->masterItem(0) : nullptr;
    ISlideLayout *layout = master ? master->followLayout(number(master->followLayoutCount())) : nullptr;
    return layout && changeSlideLayout(slide, layout) == S_OK;
}

bool RandomEdits::animate()
{
    ISlide *slide = anySlide();
    VynShapeTree *tree = slide ? slide->getShapeTree() : nullptr;
    AbstractShape *shape = tree ? tree->childAt(number(tree->childCount())) : nullptr;
    if (!shape)
        return false;
    // The effects are read into this object, changed there, and written back by store() at the
    // end. Without that call the slide would keep its old timing.
    KEzuOperation timing(slide);
    std::vector<int> effects;
    for (const KEzuSequence &sequence : timing.sequences) {
        for (const KEzuEffect &effect : sequence.effects)
            effects.push_back(effect.id());
    }
    const EffectCatalogueEntry &preset = effectCatalogue()[size_t(number(int(effectCatalogue().size())))];
    const auto build = TextBuild(number(4));
    const int id = effects.empty() ? 0 : effects[size_t(number(int(effects.size())))];
    KEzuEffect *effect = id ? timing.find(id) : nullptr;
    AbstractShape *moved = effect ? tree->find(effect->shape()) : nullptr;
    // Without an effect, id is 0 and effect is null, so the switch falls to case 0 and adds the
    // first one. The other cases may thus use effect without a test. After remove() the pointer
    // must not be used again, and nothing below the switch does.
    switch (effect ? number(8) : 0) {
    case 0: addPreset(&timing, shape, preset, build); break;
    case 1: timing.remove(id); break;
    case 2: timing.setTriggerShape(id, shape->id()); break;
    case 3: changePreset(&timing, id, preset); break;
    case 4:
        // The shape the effect belongs to may not be found in the tree, so the build level is set
        // only if it was.
        if (moved)
            applyBuildLevel(&timing, id, moved, build);
        break;
    case 5: setTextReversed(&timing, id, !isTextReversed(timing, *effect)); break;
    case 6: effect->setTextUnit(KEzuEffect::TextUnit(number(3))); break;
    default: effect->setAfterEffect(KEzuEffect::AfterEffect(number(4)));
    }
    return timing.store() == S_OK;
}

/// As the clipboard carries things: through a file.
bool RandomEdits::paste()
{
    tv_stdptr<IStream> bytes;
    createStreamOnBytes({}, bytes.put());
    ISlide *slide = anySlide();
    if (slide && slideCount() < 200 && number(3) == 0) {
        // The import parameters take the stream while it is still empty; exportPages() fills it
        // before importPages() reads it, and the && keeps that order.
        SlidesImportEnvParam pages { bytes.get(), m_presentation, number(2) ? SlidesImportEnvParam::Slides : SlidesImportEnvParam::Designs };
        ISlideBase *page = pages.kind == SlidesImportEnvParam::Slides ? static_cast<ISlideBase *>(slide) : m_presentation->designs()->masterItem(0);
        return page && SUCCEEDED(exportPages(bytes.get(), m_presentation, { page })) && SUCCEEDED(importPages(&pages));
    }
    ShapePointers added;
    AbstractShape *shape = anyShape();
    // The target slide is drawn anew once the export has succeeded, so a shape may be pasted onto
    // another slide than its own.
    return shape && SUCCEEDED(exportShapes(bytes.get(), { shape })) && SUCCEEDED(importShapes(bytes.get(), anyTree(), &added));
}
