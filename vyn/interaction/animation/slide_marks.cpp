/*
 * Lays out tags and motion paths of effects over the slide in one pane, and handles the mouse and
 * keys meant for them. layOut() collects the places, in pixels for tags and in slide units for
 * paths; hit tests go through these lists from the back, where the topmost marks lie. Input goes
 * first to a running drag or drawing, then to the editing of points, and then to the marks;
 * NotHandled leaves it to others. The tool state in KEzuDocService is shared by all panes, while
 * the cached selection in m_selected belongs to this one and has to be read again after changes.
 */
#include "vyn/interaction/animation/slide_marks.h"

#include "core/app/popup/tool_tip.h"
#include "core/app/style/style.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/snapper.h"
#include "core/edit/uil_base.h"
#include "core/layer/context.h"
#include "core/layer/document.h"
#include "core/layer/view.h"
#include "core/layer/view_objects.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/model/effect_selection.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/interaction/animation/effect_places.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/visuals/document_visual.h"
#include "vyn/view/visuals/slide_visual.h"

#include <QApplication>
#include <QCoreApplication>
#include <QCursor>
#include <QFontMetricsF>
#include <QPainterPathStroker>

#include <algorithm>
#include <cmath>
#include <map>

using drawing::AbstractShape;

namespace {

// Created on first use, so it exists before the first pane enters itself. The pointers are not
// owned.
std::vector<KEzuUilogic *> &marksOfPanes()
{
    static std::vector<KEzuUilogic *> marks;
    return marks;
}

}

KEzuUilogic::KEzuUilogic(VynAbstractDocumentControl *control)
    : m_control(control)
{
    marksOfPanes().push_back(this);
}

KEzuUilogic::~KEzuUilogic()
{
    // Without this all() would hand out a pointer to a destroyed object.
    auto &marks = marksOfPanes();
    marks.erase(std::remove(marks.begin(), marks.end(), this), marks.end());
}

const std::vector<KEzuUilogic *> &KEzuUilogic::all()
{
    return marksOfPanes();
}

void KEzuUilogic::repaint() const
{
    if (IKView *view = m_control->getView())
        view->InvalidateRect(nullptr);
}

SlideVisual *KEzuUilogic::slide() const
{
    auto *document = static_cast<VynDocumentVisual *>(m_control->getVisual());
    return document ? document->getDisplayedSlideVisual() : nullptr;
}

ISlideBase *KEzuUilogic::page() const
{
    const SlideVisual *visual = slide();
    return visual ? visual->getCoreSlide() : nullptr;
}

// Needs a slide. The slide's corner is added first and the view's scale applied after it, as Qt
// multiplies from left to right.
QTransform KEzuUilogic::toDevice() const
{
    const QPointF corner = slide()->mapToParent(QPointF());
    return QTransform::fromTranslate(corner.x(), corner.y()) * m_control->getVisual()->transform();
}

// The length of a screen pixel in slide units, so that reaches look the same at every zoom: at a
// scale of 0.05 and no DPI scaling it is 20.
double KEzuUilogic::pixel() const
{
    return KQIVStyle::dpiScaled(1) / m_control->getVisual()->transform().m11();
}

// ---- Where they lie ----

void KEzuUilogic::layOut()
{
    // Cleared before the check, so that without a slide no old marks can be hit.
    m_tags.clear();
    m_ways.clear();
    ISlideBase *shown = page();
    if (!shown)
        return;
    // Comes before layoutTags(), which puts the selected tags on top.
    readSelection();
    const auto timing = timingOf(shown);
    // Times are worked out again only for another timing. They hold one entry per sequence, in the
    // order that layoutTags() counts by.
    if (timing != m_timing) {
        m_timing = timing;
        m_times.clear();
        for (const KEzuSequence &sequence : timing->sequences)
            m_times.push_back(effectTimes(sequence, shown));
    }
    m_ways = placedPaths(slide());
    constexpr int Most = 30000, LeastOfEach = 100;
    int64_t points = 0;
    for (const KMotionPathObject &way : m_ways)
        points += way.path.way.elementCount();
    // Many points are shared out among the paths: 60 paths get 500 each, 400 paths would get 75
    // and so get 100. Above the limit there is at least one path, so the division holds.
    m_mostPoints = points <= Most ? Most : std::max(LeastOfEach, Most / int(m_ways.size()));
    if (KEzuDocService::get().areShown)
        layoutTags(*timing);
}

void KEzuUilogic::followSlide()
{
    if (!slide() || !KEzuDocService::get().areInUse())
        return;
    const auto places = [this] {
        std::vector<QRectF> all;
        for (const EffectTagItem &tag : m_tags)
            all.push_back(tag.place);
        for (const KMotionPathObject &way : m_ways)
            all.push_back(way.path.way.boundingRect());
        return all;
    };
    // Has to be taken before layOut(), which replaces both lists.
    const std::vector<QRectF> painted = places();
    layOut();
    if (places() != painted)
        repaint();
}

// Goes in two passes: first effects are gathered into a column for each shape or paragraph and a
// tag for each click, then the columns are placed to the left of their targets. Needs m_times and
// m_selected to be up to date.
void KEzuUilogic::layoutTags(const KEzuOperation &timing)
{
    const QTransform transform = toDevice();
    const QFontMetricsF metrics(QApplication::font());
    const double width = qMax(16.0, metrics.horizontalAdvance(QStringLiteral("00"))) + 8, height = metrics.height() + 2, gap = KQIVStyle::dpiScaled(6);

    struct Column {
        QRectF target {}; ///< pixels
        std::vector<EffectTagItem> tags {};
        bool isWhole = true;
    };
    std::vector<Column> columns;
    std::map<std::pair<unsigned, int>, size_t> known; // of a shape, or one of its paragraphs
    std::map<unsigned, bool> hasParagraphs;
    for (size_t s = 0; s < timing.sequences.size(); ++s) {
        const KEzuSequence &sequence = timing.sequences[s];
        // The first sequence runs with the slide's own clicks; each further one waits for a click
        // on its trigger shape.
        const AbstractShape *clicked = s ? page()->getShapeTree()->find(sequence.trigger) : nullptr;
        const QString trigger = clicked ? clicked->getName() : QString();
        int lastClick = -1;
        std::map<size_t, size_t> ofClick;
        for (size_t i = 0; i < sequence.effects.size(); ++i) {
            const KEzuEffect &effect = sequence.effects[i];
            // Effects of one click on the same target share a tag: two at click 2 give one tag
            // with two ids, a third at click 3 gives another tag.
            const int click = m_times[s][i].click;
            if (click != lastClick)
                ofClick.clear();
            lastClick = click;
            const EffectTarget target = effect.target();
            // A new target gets the index of the column that is added next; a known one keeps its
            // index.
            const auto found = known.emplace(std::make_pair(target.shape, target.firstParagraph), columns.size());
            if (found.second) {
                QRectF place = placeOf(effect, slide());
                if (target.firstParagraph >= 0 && !place.isNull())
                    place.setLeft(placeOfShape(effect, slide()).left()); // marks don't cover bullets
                // Added even when the place is null, or the indexes in known would no longer fit.
                columns.push_back({ transform.mapRect(place), {}, target.firstParagraph < 0 });
            }
            hasParagraphs[target.shape] |= target.firstParagraph >= 0;
            Column &column = columns[found.first->second];
            if (column.target.isNull())
                continue; // nobody sees it; straight lines have one side
            const auto tag = ofClick.emplace(found.first->second, column.tags.size());
            // The number -1 marks a tag that waits for a click on a shape; the tip is worded by it
            // below.
            if (tag.second)
                column.tags.push_back({ {}, s ? -1 : click, trigger });
            EffectTagItem &own = column.tags[tag.first->second];
            own.ids.push_back(effect.id());
            const EffectCatalogueEntry *preset = presetOf(effect);
            const QString name = preset ? preset->name : QCoreApplication::translate("KEzuDocService", "Custom");
            own.tip += own.tip.isEmpty() ? name : QStringLiteral(", ") + name;
        }
    }
    for (auto &entry : known) {
        Column &column = columns[entry.second];
        // Those of paragraphs stand between the shape and its own.
        const double shift = column.isWhole && hasParagraphs[entry.first.first] ? 2 * (width + gap) : width + gap;
        // Tags stay at least a pixel inside the pane, and even a flat target has room for one.
        const double left = qMax(1.0, column.target.left() - shift), room = qMax(column.target.height(), height);
        double y = column.target.top();
        for (size_t i = 0; i < column.tags.size(); ++i, y += height + 1) {
            EffectTagItem &tag = column.tags[i];
            tag.tip = tag.number < 0 ? QCoreApplication::translate("KEzuDocService", "On a click on “%1”: %2").arg(tag.trigger, tag.tip)
                : tag.number == 0    ? QCoreApplication::translate("KEzuDocService", "When the slide appears: %1").arg(tag.tip)
                                     : QCoreApplication::translate("KEzuDocService", "On click %1: %2").arg(tag.number).arg(tag.tip);
            // With tags 18 high and a target of 50, the second ends at 37 and fits, the third
            // would end at 56 and is folded into the second. The first is always placed, so
            // m_tags.back() belongs to this column.
            if (i > 0 && y + height > column.target.top() + room) {
                // The last one tells what follows, as far as people would read it.
                constexpr int Most = 5;
                EffectTagItem &last = m_tags.back();
                last.hidden.insert(last.hidden.end(), tag.ids.begin(), tag.ids.end());
                // Tips are added up to five lines, then a single line with dots; with six lines
                // nothing more is added.
                const int lines = last.tip.count(QLatin1Char('\n')) + 1;
                if (lines < Most)
                    last.tip += QLatin1Char('\n') + tag.tip;
                else if (lines == Most)
                    last.tip += QStringLiteral("\n\u2026");
                continue;
            }
            tag.place = QRectF(left, y, width, height);
            m_tags.push_back(tag);
        }
    }
    // Long numbers reach further from the shape.
    for (EffectTagItem &tag : m_tags) {
        // Only the left edge moves, so the gap to the shape stays.
        const double room = metrics.horizontalAdvance(tag.text()) + KQIVStyle::dpiScaled(6);
        tag.place.setLeft(qMin(tag.place.left(), tag.place.right() - room));
    }
    // Where shapes stand close together, the selected ones lie above the others.
    const auto isOther = [this](const EffectTagItem &tag) { return std::none_of(tag.ids.begin(), tag.ids.end(), [this](int id) { return isSelected(id); }); };
    // Being last means being hit first. The order within both groups stays as it was.
    std::stable_partition(m_tags.begin(), m_tags.end(), isOther);
}

std::vector<int> KEzuUilogic::EffectTagItem::all() const
{
    // Includes the ids of tags that were folded into this one, so that a press chooses them too.
    std::vector<int> all = ids;
    all.insert(all.end(), hidden.begin(), hidden.end());
    return all;
}

// ---- What lies at a point ----

bool KEzuUilogic::isSelected(int id) const
{
    return std::find(m_selected.begin(), m_selected.end(), id) != m_selected.end();
}

/// Asked once for all marks: there may be hundreds.
void KEzuUilogic::readSelection()
{
    SlideSelection *own = selection();
    // isSelected() answers from this copy. Without a selection nothing counts as selected.
    m_selected = own ? selectedEffects(*own) : std::vector<int>();
}

SlideSelection *KEzuUilogic::selection() const
{
    return slideSelection(page(), m_control->getContext()->getSelDescriptor());
}

bool KEzuUilogic::haveKeys() const
{
    SlideSelection *own = selection();
    return own && areChosenAlone(*own);
}

// Takes pixels of the view, not slide units. The answer points into m_tags and holds until the
// next layOut().
const KEzuUilogic::EffectTagItem *KEzuUilogic::hitTestEffectTag(const QPointF &pixels) const
{
    for (auto tag = m_tags.rbegin(); tag != m_tags.rend(); ++tag) {
        if (tag->place.contains(pixels))
            return &*tag;
    }
    return nullptr;
}

const KMotionPathObject *KEzuUilogic::hitTestPathOutlines(const QPointF &point) const
{
    constexpr double Reach = 6; // pixels
    QPainterPathStroker stroker;
    // Six pixels to either side of the line. Long paths are thinned, as a stroke is made for each
    // path at each call.
    stroker.setWidth(2 * Reach * pixel());
    for (auto way = m_ways.rbegin(); way != m_ways.rend(); ++way) {
        if (stroker.createStroke(thinnedPath(way->path.way, m_mostPoints)).contains(point))
            return &*way;
    }
    return nullptr;
}

// Only selected paths have handles, and only where editing is allowed. Without any path grip is
// not written, so callers set it to None before.
const KMotionPathObject *KEzuUilogic::hitTestPathHandles(const QPointF &point, KEzuObjectUilHelper::Grip *grip) const
{
    for (auto way = m_ways.rbegin(); way != m_ways.rend(); ++way) {
        *grip = isSelected(way->id) && m_control->canEdit() ? KEzuObjectUilHelper::gripAt(way->path, point, pixel()) : KEzuObjectUilHelper::None;
        if (*grip != KEzuObjectUilHelper::None)
            return &*way;
    }
    return nullptr;
}

const KMotionPathObject *KEzuUilogic::wayOf(int id) const
{
    const auto found = std::find_if(m_ways.begin(), m_ways.end(), [id](const KMotionPathObject &way) { return way.id == id; });
    return found == m_ways.end() ? nullptr : &*found;
}

const KMotionPathObject *KEzuUilogic::editedWay() const
{
    // An id counts only on the slide where the editing began; 0 stands for none.
    const KEzuDocService &marks = KEzuDocService::get();
    return marks.edited && marks.editedOn == page() ? wayOf(marks.edited) : nullptr;
}

// ---- Input ----

HRESULT KEzuUilogic::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &pane)
{
    if (m_swallows) {
        // After a key has ended a drag, everything is swallowed up to and including the release. A
        // fresh press ends this too and is handled as usual; the second press of a double click is
        // not.
        m_swallows = event != MouseRelease && !(event == MousePress && !(shift & SecondPress));
        if (m_swallows || event == MouseRelease)
            return S_OK;
    }
    KEzuDocService &marks = KEzuDocService::get();
    const SlideVisual *visual = slide();
    if (!visual || !marks.areInUse())
        return NotHandled;
    const QPointF point = visual->mapFromParent(pane);
    // The second press has begun to drag already.
    if (event == MouseDoubleClick && (m_drag.grip() != KEzuObjectUilHelper::None || m_isPointHeld)) {
        m_isPointHeld = false;
        // Ends the drag as Escape does, before the options open.
        if (m_drag.grip() != KEzuObjectUilHelper::None)
            drop(false);
        if (marks.openEffectOptions)
            marks.openEffectOptions();
        return S_OK;
    }
    // A running drag takes every event, so nothing else reacts until it is dropped.
    if (m_drag.grip() != KEzuObjectUilHelper::None) {
        if (event == MouseMove)
            drag(point, shift);
        else if (event == MouseRelease || event == MouseLostCapture)
            drop(true);
        return S_OK;
    }
    // Another tool has been picked meanwhile: ours end, and the event goes on to the other.
    if ((marks.edited || marks.drawing.isActive()) && isOtherToolActive()) {
        marks.endTools();
        return NotHandled;
    }
    if (marks.drawing.isActive())
        return draw(event, shift, point);
    // What the point editor doesn't want may still hit a tag or another path.
    if (marks.edited) {
        const HRESULT result = editPoints(event, shift, point);
        if (result != NotHandled)
            return result;
    }
    const QPointF pixels = toDevice().map(point);
    switch (event) {
    case MousePress:
    case MouseRightPress:
        // The selection may have changed elsewhere since the last layout, and press() decides by
        // it.
        readSelection();
        return press(event, shift, point);
    case MouseMove: return shift & (LeftButton | RightButton) ? NotHandled : hover(point);
    case MouseRightRelease: return hitTestEffectTag(pixels) || hitTestPathOutlines(point) ? showMenu(pane) : NotHandled;
    case MouseDoubleClick:
        if (!hitTestEffectTag(pixels) && !hitTestPathOutlines(point))
            return NotHandled;
        if (marks.openEffectOptions)
            marks.openEffectOptions();
        return S_OK;
    // Over a tag the remaining events stop here, so they don't reach what lies below.
    default: return hitTestEffectTag(pixels) ? S_OK : NotHandled;
    }
}

/// Size cursors show in which direction a handle moves, whatever turn the path has.
static int cursorOf(KEzuObjectUilHelper::Grip grip, const TurnedPath &path)
{
    if (grip < KEzuObjectUilHelper::TopLeft)
        return CursorRotate;
    if (grip > KEzuObjectUilHelper::Left) {
        // Past Left come the ends of a line. As y grows downwards, a way of (10, 10) falls and one
        // of (10, -10) rises.
        const QPointF way = QPointF(path.way.elementAt(1)) - QPointF(path.way.elementAt(0));
        return (way.x() < 0) == (way.y() < 0) ? CursorSizeFalling : CursorSizeRising;
    }
    constexpr int across[] = { -1, 0, 1, 1, 1, 0, -1, -1 }, down[] = { -1, -1, -1, 0, 1, 1, 1, 0 };
    constexpr int cursors[] = { CursorSizeHorizontal, CursorSizeFalling, CursorSizeVertical, CursorSizeRising };
    const QTransform turn = KEzuObjectUilHelper::turnOf(path);
    // Taking away the mapped origin leaves the direction without any shift.
    const QPointF way = turn.map(QPointF(across[grip - KEzuObjectUilHelper::TopLeft], down[grip - KEzuObjectUilHelper::TopLeft])) - turn.map(QPointF());
    // Counts in steps of 45 degrees; opposite directions share a cursor. TopLeft without a turn is
    // (-1, -1), thus -3, and (-3 + 8) % 4 = 1 is the falling one. The 8 keeps the remainder from
    // being negative.
    return cursors[(std::lround(std::atan2(way.y(), way.x()) / (M_PI / 4)) + 8) % 4];
}

HRESULT KEzuUilogic::hover(const QPointF &point)
{
    ICursor *cursor = m_control->getCursor();
    const EffectTagItem *tag = hitTestEffectTag(toDevice().map(point));
    KEzuDocService &marks = KEzuDocService::get();
    const int hovered = tag ? tag->ids.front() : 0;
    // Mouse moves come often, so painting is asked for only when another tag, or none, is hovered.
    if (std::exchange(marks.hovered, hovered) != hovered)
        marks.repaint();
    if (tag) {
        if (cursor)
            cursor->setCursor(CursorHand);
        KToolTip::showPlainText(QCursor::pos(), tag->tip);
        return S_OK;
    }
    KEzuObjectUilHelper::Grip grip = KEzuObjectUilHelper::None;
    // Handles are asked before outlines, as they lie on or near them.
    const KMotionPathObject *held = hitTestPathHandles(point, &grip);
    if (grip == KEzuObjectUilHelper::None && !hitTestPathOutlines(point))
        return NotHandled;
    if (cursor)
        cursor->setCursor(held ? cursorOf(grip, held->path) : int(CursorMove));
    return S_OK;
}

void KEzuUilogic::choose(const std::vector<int> &ids, bool add)
{
    std::vector<int> chosen = add ? m_selected : std::vector<int>();
    // Adding takes ids away only if all of them were selected. With 3 selected, a tag of 3 and 4
    // leads to both; the same press again leads to neither.
    const bool goes = add && std::all_of(ids.begin(), ids.end(), [this](int id) { return isSelected(id); });
    for (const int id : ids) {
        const auto found = std::find(chosen.begin(), chosen.end(), id);
        if (found == chosen.end())
            chosen.push_back(id);
        else if (goes)
            chosen.erase(found);
    }
    chooseEffectsAlone(m_control, selection(), chosen);
    // The copy has to follow at once, as press() and the painting order rely on it.
    readSelection();
    repaint();
}

HRESULT KEzuUilogic::press(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    const bool adds = shift & (ShiftKey | CtrlKey);
    if (const EffectTagItem *tag = hitTestEffectTag(toDevice().map(point))) {
        const std::vector<int> ids = tag->all();
        const bool isChosen = std::all_of(ids.begin(), ids.end(), [this](int id) { return isSelected(id); });
        // A right press on a chosen tag keeps the whole selection for the menu; a left press
        // chooses anew.
        if (event == MousePress || !isChosen)
            choose(ids, adds);
        return S_OK;
    }
    KEzuObjectUilHelper::Grip grip = KEzuObjectUilHelper::None;
    const KMotionPathObject *held = hitTestPathHandles(point, &grip), *way = held ? held : hitTestPathOutlines(point);
    if (!way) {
        // A press beside all marks drops the chosen effects, yet still goes on to the slide.
        if (!adds && haveKeys())
            choose({}, false);
        return NotHandled;
    }
    // Keys are for the paths now, so no shape may stay selected.
    const KMotionPathObject pressed = *way;
    // Asked before choose(), which changes the answer. The path was copied above because way
    // points into a list that layOut() rebuilds.
    const bool wasSelected = isSelected(pressed.id);
    if (!wasSelected)
        choose({ pressed.id }, adds);
    else if (!haveKeys())
        choose({ pressed.id }, false);
    // Only noted here, as this press may also begin a drag of the selected paths.
    m_deselects = wasSelected && adds && !held;
    if (event == MousePress && m_control->canEdit())
        startDrag(pressed, held ? grip : KEzuObjectUilHelper::Outline, point);
    return S_OK;
}

HRESULT KEzuUilogic::showMenu(const QPointF &pane)
{
    const KEzuDocService &marks = KEzuDocService::get();
    // Tags have a menu of their own, opened at a place on the screen; paths use the popup menu in
    // the pane's coordinates.
    if (marks.openMenu && hitTestEffectTag(toDevice().map(slide()->mapFromParent(pane)))) {
        double x = pane.x(), y = pane.y();
        m_control->mapToGlobal(x, y);
        marks.openMenu(QPointF(x, y).toPoint());
        return S_OK;
    }
    return SUCCEEDED(showPopupMenu(m_control, pane.x(), pane.y(), u"Motion Path Popup Menu")) ? S_OK : NotHandled;
}

HRESULT KEzuUilogic::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    KEzuDocService &marks = KEzuDocService::get();
    if (!slide())
        return NotHandled;
    if (marks.drawing.isActive()) {
        // Set on key up as well, so that letting go of a modifier shows at once.
        marks.drawing.setKeys(shift);
        if (event == KeyDown && marks.drawing.wantsOutline() && key >= KeyLeft && key <= KeyDownArrow) {
            // Right and down raise the tolerance by a step, left and up lower it. The outline is
            // then traced again at the last place, without a mouse move.
            m_outlines.adjustTolerance(key == KeyRight || key == KeyDownArrow ? 1 : -1);
            marks.drawing.setOutline(m_outlines.traceOutline(slide(), m_to, pixel()));
        } else if (event == KeyDown)
            marks.drawing.onKey(key);
        repaint();
        // Letters don't go into a shape meanwhile; shortcuts work.
        return shift & CtrlKey ? HRESULT(NotHandled) : S_OK;
    }
    if (m_drag.grip() != KEzuObjectUilHelper::None) {
        m_drag.setKeys(shift);
        repaint();
        // Enter and space keep what was dragged, Escape gives it up.
        const bool isDone = key == KeyEnter || key == KeySpace;
        if (event == KeyDown && (isDone || key == KeyEscape)) {
            drop(isDone);
            m_swallows = true; // the button is still down
        }
        return S_OK;
    }
    if (marks.edited && (key == KeyEscape || key == KeyEnter)) {
        // Acts on key down only, but the key up is consumed too, so nobody gets half a keystroke.
        if (event == KeyDown)
            marks.editPoints(0);
        return S_OK;
    }
    return marks.areInUse() && haveKeys() ? onOwnKey(event, key, shift) : HRESULT(NotHandled);
}

/// While only effects are chosen.
HRESULT KEzuUilogic::onOwnKey(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (key == KeyEscape) {
        if (event == KeyDown)
            choose({}, false);
        // Passed on although it was used, so that others can react to Escape as well.
        return NotHandled;
    }
    if (!m_control->canEdit())
        return NotHandled;
    // With Ctrl these keys are left to others.
    if ((key == KeyDelete || key == KeyBackspace) && !(shift & CtrlKey)) {
        if (event == KeyDown)
            removeSelected();
        return S_OK;
    }
    return nudgePaths(key, shift, event == KeyDown) ? S_OK : NotHandled;
}

void KEzuUilogic::removeSelected()
{
    // Opened before the timing is read, so that all changes fall into one step; done is set only
    // if storing succeeded.
    KTransToolGuard guard(m_control->getTransactionTool(), animationStep);
    KEzuOperation timing(page());
    readSelection();
    const SlideSelection *own = selection();
    // Answers the ids to choose afterwards. The slide gets the change only with store().
    const std::vector<int> next = removeEffects(&timing, m_selected, own ? own->effects.unfolded : UnfoldedTexts());
    guard.done = SUCCEEDED(timing.store());
    // The edited path may be among those removed.
    KEzuDocService::get().editPoints(0);
    choose(next, false);
}
