#include "vyn/interaction/animation/slide_marks.h"

#include "core/app/style/style.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/uil_base.h"
#include "core/layer/context.h"
#include "core/layer/document.h"
#include "core/layer/view.h"
#include "core/layer/view_objects.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/effect_selection.h"
#include "vyn/animation/model/motion_path.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/visuals/document_visual.h"
#include "vyn/view/visuals/slide_visual.h"

#include <QApplication>
#include <QCoreApplication>
#include <QCursor>
#include <QFontMetricsF>
#include <QToolTip>

#include <algorithm>
#include <cmath>
#include <map>

using drawing::AbstractShape;

namespace {

std::vector<SlideMarks *> &marksOfPanes()
{
    static std::vector<SlideMarks *> marks;
    return marks;
}

const NamedText step { "vyn_ezubean", "Custom Animation", "EZU_CMD_CUSTOMANIMATION" };
constexpr double GripReach = 6, TurnAbove = 24; // unscaled pixels

}

SlideMarks::SlideMarks(VynAbstractDocumentControl *control)
    : m_control(control)
{
    marksOfPanes().push_back(this);
}

SlideMarks::~SlideMarks()
{
    auto &marks = marksOfPanes();
    marks.erase(std::remove(marks.begin(), marks.end(), this), marks.end());
}

const std::vector<SlideMarks *> &SlideMarks::all()
{
    return marksOfPanes();
}

void SlideMarks::repaint() const
{
    if (IKView *view = m_control->getView())
        view->InvalidateRect(nullptr);
}

SlideVisual *SlideMarks::slide() const
{
    auto *document = static_cast<VynDocumentVisual *>(m_control->getVisual());
    return document ? document->getDisplayedSlideVisual() : nullptr;
}

ISlideBase *SlideMarks::page() const
{
    const SlideVisual *visual = slide();
    return visual ? visual->getCoreSlide() : nullptr;
}

QTransform SlideMarks::toDevice() const
{
    const QPointF corner = slide()->mapToParent(QPointF());
    return QTransform::fromTranslate(corner.x(), corner.y()) * m_control->getVisual()->transform();
}

double SlideMarks::pixel() const
{
    return KQIVStyle::dpiScaled(1) / m_control->getVisual()->transform().m11();
}

// ---- Where they lie ----

/// Twips of the slide.
QRectF SlideMarks::placeOf(const AnimationEffect &effect, bool ofParagraph) const
{
    AbstractShape *shape = shapeOf(page(), effect);
    const SlideVisual *top = slide();
    drawing::ShapeVisual *visual = shape && !shape->isHidden() ? dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(top->getContext())) : nullptr;
    if (!visual)
        return {};
    if (drawing::AbstractTextframeVisual *text = ofParagraph ? visual->textFrameVisual() : nullptr) {
        const auto paragraphs = paragraphsOf(shape);
        TxBeanGCPRange range;
        for (int i = 0; i < int(paragraphs.size()) && i < effect.target().firstParagraph; ++i)
            range.start += paragraphs[size_t(i)].text.size() + 1;
        range.length = 1;
        RECT rect;
        if (SUCCEEDED(text->getTxtRangeRect(&range, true, &rect, 0, false)))
            return text->calcTransFromCurrent2AncestorVisual(top).mapRect(QRectF(rect.left, rect.top, rect.width(), rect.height()));
    }
    return visual->calcTransFromCurrent2AncestorVisual(top).mapRect(visual->rect());
}

void SlideMarks::layOut()
{
    m_tags.clear();
    m_ways.clear();
    ISlideBase *shown = page();
    if (!shown)
        return;
    readSelection();
    const auto timing = timingOf(shown);
    if (timing != m_timing) {
        m_timing = timing;
        m_times.clear();
        for (const EffectSequence &sequence : timing->sequences)
            m_times.push_back(effectTimes(sequence, shown));
    }
    const QSizeF size = slide()->rect().size();
    for (const EffectSequence &sequence : timing->sequences) {
        for (const AnimationEffect &effect : sequence.effects) {
            const QPainterPath path = effect.path();
            const QRectF place = path.isEmpty() ? QRectF() : placeOf(effect, false);
            if (place.isEmpty())
                continue;
            const QPointF origin = place.center();
            m_ways.push_back({ effect.id(), QTransform(size.width(), 0, 0, size.height(), origin.x(), origin.y()).map(path), origin });
        }
    }
    if (EffectMarks::get().areShown)
        layOutTags(*timing);
}

void SlideMarks::layOutTags(const SlideTiming &timing)
{
    const QTransform transform = toDevice();
    const QFontMetricsF metrics(QApplication::font());
    const double width = qMax(16.0, metrics.horizontalAdvance(QStringLiteral("00"))) + 8, height = metrics.height() + 2, gap = KQIVStyle::dpiScaled(6);

    struct Column {
        QRectF target {}; ///< pixels
        std::vector<Tag> tags {};
        bool isWhole = true;
    };
    std::vector<Column> columns;
    std::map<std::pair<unsigned, int>, size_t> known; // of a shape, or one of its paragraphs
    std::map<unsigned, bool> hasParagraphs;
    for (size_t s = 0; s < timing.sequences.size(); ++s) {
        const EffectSequence &sequence = timing.sequences[s];
        int lastClick = -1;
        std::map<size_t, size_t> ofClick;
        for (size_t i = 0; i < sequence.effects.size(); ++i) {
            const AnimationEffect &effect = sequence.effects[i];
            const int click = m_times[s][i].click;
            if (click != lastClick)
                ofClick.clear();
            lastClick = click;
            const EffectTarget target = effect.target();
            const auto found = known.emplace(std::make_pair(target.shape, target.firstParagraph), columns.size());
            if (found.second) {
                const QRectF place = placeOf(effect, target.firstParagraph >= 0);
                columns.push_back({ transform.mapRect(place), {}, target.firstParagraph < 0 });
            }
            hasParagraphs[target.shape] |= target.firstParagraph >= 0;
            Column &column = columns[found.first->second];
            if (column.target.isEmpty())
                continue;
            const auto tag = ofClick.emplace(found.first->second, column.tags.size());
            if (tag.second)
                column.tags.push_back({ {}, s ? -1 : click });
            Tag &own = column.tags[tag.first->second];
            own.ids.push_back(effect.id());
            const AnimationPreset *preset = presetOf(effect);
            const QString name = preset ? preset->name : QCoreApplication::translate("EffectMarks", "Custom");
            own.tip += own.tip.isEmpty() ? name : QStringLiteral(", ") + name;
        }
    }
    for (auto &entry : known) {
        Column &column = columns[entry.second];
        // Those of paragraphs stand between the shape and its own.
        const double shift = column.isWhole && hasParagraphs[entry.first.first] ? 2 * (width + gap) : width + gap;
        const double left = qMax(1.0, column.target.left() - shift), room = qMax(column.target.height(), height);
        double y = column.target.top();
        for (size_t i = 0; i < column.tags.size(); ++i, y += height + 1) {
            Tag &tag = column.tags[i];
            if (column.isWhole && i > 0 && y + height > column.target.top() + room) {
                m_tags.back().hasMore = true;
                break;
            }
            tag.place = QRectF(left, y, width, height);
            tag.tip = tag.number < 0 ? QCoreApplication::translate("EffectMarks", "On a click on its trigger: %1").arg(tag.tip)
                : tag.number == 0    ? QCoreApplication::translate("EffectMarks", "When the slide appears: %1").arg(tag.tip)
                                     : QCoreApplication::translate("EffectMarks", "On click %1: %2").arg(tag.number).arg(tag.tip);
            m_tags.push_back(tag);
        }
    }
    // Long numbers reach further from the shape.
    for (Tag &tag : m_tags) {
        const double room = metrics.horizontalAdvance(tag.text()) + KQIVStyle::dpiScaled(6);
        tag.place.setLeft(qMin(tag.place.left(), tag.place.right() - room));
    }
}

// ---- What lies at a point ----

bool SlideMarks::isSelected(int id) const
{
    return std::find(m_selected.begin(), m_selected.end(), id) != m_selected.end();
}

/// Asked once for all marks: there may be hundreds.
void SlideMarks::readSelection()
{
    SlideSelection *own = selection();
    m_selected = own ? selectedEffects(*own) : std::vector<int>();
}

SlideSelection *SlideMarks::selection() const
{
    return slideSelection(page(), m_control->getContext()->getSelDescriptor());
}

bool SlideMarks::haveKeys() const
{
    SlideSelection *own = selection();
    return own && areChosenAlone(*own);
}

/// The only one.
const SlideMarks::Way *SlideMarks::selectedWay() const
{
    const Way *found = nullptr;
    for (const Way &way : m_ways) {
        if (!isSelected(way.id))
            continue;
        if (found)
            return nullptr;
        found = &way;
    }
    return found;
}

const SlideMarks::Tag *SlideMarks::tagAt(const QPointF &pixels) const
{
    for (auto tag = m_tags.rbegin(); tag != m_tags.rend(); ++tag) {
        if (tag->place.contains(pixels))
            return &*tag;
    }
    return nullptr;
}

const SlideMarks::Way *SlideMarks::wayAt(const QPointF &point) const
{
    for (auto way = m_ways.rbegin(); way != m_ways.rend(); ++way) {
        if (PathPoints(way->path).segmentAt(point, GripReach * pixel()) > 0)
            return &*way;
    }
    return nullptr;
}

bool SlideMarks::isLine(const Way &way) const
{
    return way.path.elementCount() == 2;
}

QPointF SlideMarks::gripAt(const QRectF &box, Grip grip, double pixel)
{
    const double middle = box.center().x(), centre = box.center().y();
    switch (grip) {
    case Turn: return { middle, box.top() - TurnAbove * pixel };
    case TopLeft: return box.topLeft();
    case Top: return { middle, box.top() };
    case TopRight: return box.topRight();
    case Right: return { box.right(), centre };
    case BottomRight: return box.bottomRight();
    case Bottom: return { middle, box.bottom() };
    case BottomLeft: return box.bottomLeft();
    case Left: return { box.left(), centre };
    default: return box.center();
    }
}

SlideMarks::Grip SlideMarks::gripOf(const Way &way, const QPointF &point) const
{
    const double reach = GripReach * pixel();
    const auto isNear = [&](const QPointF &at) { return QLineF(at, point).length() <= reach; };
    if (isLine(way)) {
        if (isNear(way.path.elementAt(1)))
            return LineEnd;
        return isNear(way.path.elementAt(0)) ? LineStart : None;
    }
    const QRectF box = way.path.boundingRect();
    for (int grip = Turn; grip <= Left; ++grip) {
        if (isNear(gripAt(box, Grip(grip), pixel())))
            return Grip(grip);
    }
    return None;
}

// ---- Input ----

HRESULT SlideMarks::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &pane)
{
    if (m_swallows) {
        m_swallows = event != MouseRelease && !(event == MousePress && !(shift & SecondPress));
        if (m_swallows || event == MouseRelease)
            return S_OK;
    }
    EffectMarks &marks = EffectMarks::get();
    const SlideVisual *visual = slide();
    if (!visual || !marks.areInUse())
        return NotHandled;
    const QPointF point = visual->mapFromParent(pane);
    m_keys = shift;
    if (marks.drawing.isActive())
        return draw(event, shift, point);
    if (m_grip != None && m_grip != Vertex) {
        if (event == MouseMove) {
            m_to = point;
            repaint();
        } else if (event == MouseRelease || event == MouseLostCapture) {
            drop();
        }
        return S_OK;
    }
    if (marks.edited) {
        const HRESULT result = editPoints(event, shift, point);
        if (result != NotHandled)
            return result;
    }
    switch (event) {
    case MousePress:
    case MouseRightPress:
        readSelection();
        return press(event, shift, point);
    case MouseMove: return shift & (LeftButton | RightButton) ? NotHandled : hover(point);
    case MouseRightRelease: return tagAt(toDevice().map(point)) || wayAt(point) ? showMenu(pane) : NotHandled;
    case MouseDoubleClick:
        if (!tagAt(toDevice().map(point)) && !wayAt(point))
            return NotHandled;
        if (marks.openOptions)
            marks.openOptions();
        return S_OK;
    default: return tagAt(toDevice().map(point)) ? S_OK : NotHandled;
    }
}

HRESULT SlideMarks::hover(const QPointF &point)
{
    ICursor *cursor = m_control->getCursor();
    const Tag *tag = tagAt(toDevice().map(point));
    if (tag) {
        if (cursor)
            cursor->setCursor(CursorHand);
        QToolTip::showText(QCursor::pos(), tag->tip);
        return S_OK;
    }
    const Way *selected = m_control->canEdit() ? selectedWay() : nullptr;
    const Grip grip = selected ? gripOf(*selected, point) : None;
    static constexpr int cursors[] = { 0, 0, CursorRotate, CursorSizeFalling, CursorSizeVertical, CursorSizeRising, CursorSizeHorizontal,
        CursorSizeFalling, CursorSizeVertical, CursorSizeRising, CursorSizeHorizontal, CursorEditPoint, CursorEditPoint, 0 };
    if (grip == None && !wayAt(point))
        return NotHandled;
    if (cursor)
        cursor->setCursor(grip == None ? int(CursorMove) : cursors[grip]);
    return S_OK;
}

void SlideMarks::choose(const std::vector<int> &ids, bool add)
{
    std::vector<int> chosen = add ? m_selected : std::vector<int>();
    for (const int id : ids) {
        const auto found = std::find(chosen.begin(), chosen.end(), id);
        if (found == chosen.end())
            chosen.push_back(id);
        else if (add)
            chosen.erase(found);
    }
    chooseEffectsAlone(m_control, selection(), chosen);
    readSelection();
    repaint();
}

HRESULT SlideMarks::press(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    const bool adds = shift & (ShiftKey | CtrlKey);
    if (const Tag *tag = tagAt(toDevice().map(point))) {
        const bool isChosen = std::all_of(tag->ids.begin(), tag->ids.end(), [this](int id) { return isSelected(id); });
        if (event == MousePress || !isChosen)
            choose(tag->ids, adds);
        return S_OK;
    }
    const Way *selected = nullptr;
    Grip grip = None;
    for (auto own = m_ways.rbegin(); own != m_ways.rend() && grip == None && m_control->canEdit(); ++own) {
        selected = isSelected(own->id) ? &*own : nullptr;
        grip = selected ? gripOf(*selected, point) : None;
    }
    const Way *way = grip == None ? wayAt(point) : selected;
    if (!way) {
        if (!adds && haveKeys())
            choose({}, false);
        return NotHandled;
    }
    // Keys are for the path now, so no shape may stay selected.
    const bool isAlone = haveKeys();
    const int id = way->id;
    if (grip == None) {
        grip = Outline;
        if (adds || !isSelected(id) || !isAlone)
            choose({ id }, adds);
    } else if (!isAlone || !selectedWay()) {
        choose({ id }, false);
    }
    if (event == MousePress && m_control->canEdit()) {
        m_grip = grip;
        m_from = m_to = point;
    }
    return S_OK;
}

HRESULT SlideMarks::showMenu(const QPointF &pane)
{
    const EffectMarks &marks = EffectMarks::get();
    if (marks.openMenu && tagAt(toDevice().map(slide()->mapFromParent(pane)))) {
        marks.openMenu(QCursor::pos());
        return S_OK;
    }
    return SUCCEEDED(showPopupMenu(m_control, pane.x(), pane.y(), u"Motion Path Popup Menu")) ? S_OK : NotHandled;
}

HRESULT SlideMarks::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    EffectMarks &marks = EffectMarks::get();
    if (!slide())
        return NotHandled;
    if (marks.drawing.isActive()) {
        if (event == KeyDown)
            marks.drawing.onKey(key);
        repaint();
        // Letters don't go into a shape meanwhile; shortcuts work.
        return shift & CtrlKey ? HRESULT(NotHandled) : S_OK;
    }
    if (key == KeyEscape && m_grip != None) {
        // The way stays as it was; the button is still down.
        if (event == KeyDown) {
            m_grip = None;
            m_swallows = true;
            repaint();
        }
        return S_OK;
    }
    if (marks.edited && (key == KeyEscape || key == KeyEnter)) {
        if (event == KeyDown)
            marks.editPoints(0);
        return S_OK;
    }
    if (marks.edited && (key == KeyDelete || key == KeyBackspace) && m_active >= 0) {
        if (event == KeyDown)
            run(EffectMarks::RemovePoint);
        return S_OK;
    }
    if (!marks.areInUse() || !haveKeys())
        return NotHandled;
    if (key == KeyEscape) {
        if (event == KeyDown)
            choose({}, false);
        return NotHandled;
    }
    if (!m_control->canEdit() || shift & CtrlKey)
        return NotHandled;
    if (key == KeyDelete || key == KeyBackspace) {
        if (event != KeyDown)
            return S_OK;
        KTransToolGuard guard(m_control->getTransactionTool(), step);
        SlideTiming timing(page());
        readSelection();
        const int next = removeEffects(&timing, m_selected);
        guard.done = SUCCEEDED(timing.store());
        choose(next ? std::vector<int> { next } : std::vector<int>(), false);
        return S_OK;
    }
    const QPointF way = key == KeyLeft ? QPointF(-1, 0) : key == KeyRight ? QPointF(1, 0) : key == KeyUpArrow ? QPointF(0, -1) : key == KeyDownArrow ? QPointF(0, 1) : QPointF();
    layOut();
    // From one line of the grid to the next, as shapes go.
    float spacing = 0;
    const bool snaps = ViewOptions::get().snapToGrid && !(shift & ShiftKey)
        && SUCCEEDED(m_control->document()->getPresentation()->getGridDistance(&spacing)) && spacing > 0;
    constexpr int Far = 10;
    const double step = snaps ? double(spacing) : (shift & ShiftKey ? Far : 1) * pixel();
    std::vector<std::pair<int, QPainterPath>> moved;
    for (const Way &own : m_ways) {
        if (!way.isNull() && isSelected(own.id))
            moved.emplace_back(own.id, own.path.translated(way * step));
    }
    if (moved.empty())
        return NotHandled;
    if (event == KeyDown)
        store(moved);
    return S_OK;
}

// ---- Changes ----

QTransform SlideMarks::dragged(ZAV_ShiftState shift) const
{
    const Way *way = selectedWay();
    const QPointF moved = m_to - m_from;
    if (m_grip == Outline || !way) {
        // With Shift along one axis.
        const bool across = std::fabs(moved.x()) >= std::fabs(moved.y());
        const QPointF shift2 = !(shift & ShiftKey) ? moved : across ? QPointF(moved.x(), 0) : QPointF(0, moved.y());
        return QTransform::fromTranslate(shift2.x(), shift2.y());
    }
    const QRectF box = way->path.boundingRect();
    const QPointF centre = box.center();
    if (m_grip == Turn) {
        double angle = QLineF(centre, m_to).angleTo(QLineF(centre, m_from));
        constexpr double Step = 15;
        if (shift & ShiftKey)
            angle = std::round(angle / Step) * Step;
        return QTransform::fromTranslate(-centre.x(), -centre.y()) * QTransform().rotate(angle) * QTransform::fromTranslate(centre.x(), centre.y());
    }
    const QPointF grip = gripAt(box, m_grip, pixel());
    const QPointF fixed = shift & CtrlKey ? centre : 2 * centre - grip;
    const auto scale = [](double from, double to) { return std::fabs(from) < 1 ? 1 : to / from; };
    double x = m_grip == Top || m_grip == Bottom ? 1 : scale(grip.x() - fixed.x(), grip.x() + moved.x() - fixed.x());
    double y = m_grip == Left || m_grip == Right ? 1 : scale(grip.y() - fixed.y(), grip.y() + moved.y() - fixed.y());
    const bool isCorner = m_grip == TopLeft || m_grip == TopRight || m_grip == BottomLeft || m_grip == BottomRight;
    if (isCorner && shift & ShiftKey)
        x = y = std::fabs(x) > std::fabs(y) ? x : y;
    constexpr double Least = 0.01; // nothing can be made of a way without any size
    x = std::fabs(x) < Least ? Least : x;
    y = std::fabs(y) < Least ? Least : y;
    return QTransform::fromTranslate(-fixed.x(), -fixed.y()) * QTransform::fromScale(x, y) * QTransform::fromTranslate(fixed.x(), fixed.y());
}

QPainterPath SlideMarks::changed(const Way &way) const
{
    if (m_grip == None || m_grip == Vertex || m_from == m_to || !isSelected(way.id))
        return way.path;
    if (m_grip == LineStart || m_grip == LineEnd) {
        QPainterPath line = way.path;
        const int end = m_grip == LineEnd;
        QLineF own(line.elementAt(1 - end), m_to);
        constexpr double Step = 15;
        if (m_keys & ShiftKey)
            own.setAngle(std::round(own.angle() / Step) * Step);
        line.setElementPositionAt(end, own.x2(), own.y2());
        return line;
    }
    return dragged(m_keys).map(way.path);
}

void SlideMarks::drop()
{
    constexpr double Trembling = 2; // pixels
    std::vector<std::pair<int, QPainterPath>> paths;
    if (QLineF(m_from, m_to).length() > Trembling * pixel()) {
        for (const Way &way : m_ways) {
            if (isSelected(way.id))
                paths.emplace_back(way.id, changed(way));
        }
    }
    m_grip = None;
    store(paths);
    repaint();
}

void SlideMarks::store(const std::vector<std::pair<int, QPainterPath>> &paths)
{
    if (paths.empty() || !m_control->canEdit())
        return;
    const QSizeF size = slide()->rect().size();
    KTransToolGuard guard(m_control->getTransactionTool(), step);
    SlideTiming timing(page());
    for (const auto &path : paths) {
        AnimationEffect *effect = timing.find(path.first);
        const auto way = std::find_if(m_ways.begin(), m_ways.end(), [&](const Way &own) { return own.id == path.first; });
        if (effect && way != m_ways.end())
            effect->setPath(QTransform(size.width(), 0, 0, size.height(), way->origin.x(), way->origin.y()).inverted().map(path.second));
    }
    guard.done = SUCCEEDED(timing.store());
    repaint();
}

/// Of the shape in front there; empty beside all.
QPainterPath SlideMarks::outlineAt(const QPointF &point) const
{
    const SlideVisual *top = slide();
    VynShapeTree *shapes = page()->getShapeTree();
    for (int i = shapes ? shapes->childCount() - 1 : -1; i >= 0; --i) {
        auto *visual = dynamic_cast<drawing::ShapeVisual *>(shapes->childAt(i)->getVisual(top->getContext()));
        if (!visual || visual->isHidden() || visual->isGroupVisual())
            continue;
        constexpr double EmuPerTwip = 635;
        const QTransform toSlide = visual->calcTransFromCurrent2AncestorVisual(top);
        if (!toSlide.mapRect(visual->rect()).contains(point))
            continue;
        for (const auto &item : visual->geometry2D().paths(visual->rect().size() * EmuPerTwip, {}, 1 / EmuPerTwip)) {
            const QPainterPath outline = toSlide.map(item.path);
            if (outline.contains(point) || PathPoints(outline).segmentAt(point, GripReach * pixel()) > 0)
                return closedPath(outline);
        }
    }
    return {};
}

HRESULT SlideMarks::draw(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    EffectMarks &marks = EffectMarks::get();
    PathDrawing &drawing = marks.drawing;
    if (event == MousePress && !marks.drawnOn)
        marks.drawnOn = page();
    if (marks.drawnOn && marks.drawnOn != page()) {
        drawing.cancel(); // it was begun on another slide
        marks.drawnOn = nullptr;
        marks.repaint();
        return NotHandled;
    }
    if (drawing.wantsOutline())
        drawing.setOutline(outlineAt(point));
    if (ICursor *cursor = m_control->getCursor())
        cursor->setCursor(drawing.cursor());
    drawing.onMouse(event, shift, point, GripReach * pixel());
    // What follows the last press belongs to nobody else.
    m_swallows = !drawing.isActive() && event != MouseRelease;
    repaint();
    return S_OK;
}

// ---- Points ----

const SlideMarks::Way *SlideMarks::editedWay() const
{
    const auto found = std::find_if(m_ways.begin(), m_ways.end(), [](const Way &way) { return way.id == EffectMarks::get().edited; });
    return found == m_ways.end() ? nullptr : &*found;
}

HRESULT SlideMarks::editPoints(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    const Way *way = editedWay();
    if (!way || !m_control->canEdit()) {
        EffectMarks::get().edited = 0;
        return NotHandled;
    }
    if (m_grip == Vertex) {
        if (event == MouseMove) {
            m_to = point;
            m_points->move(m_point, m_part, point);
            repaint();
        } else if (event == MouseRelease || event == MouseLostCapture) {
            m_grip = None;
            if (m_from != m_to)
                store({ { way->id, m_points->path() } });
        }
        return S_OK;
    }
    const double reach = GripReach * pixel();
    PathPoints points(way->path);
    int hit = -1;
    PathPoints::Part part = PathPoints::Itself;
    if (m_active >= 0 && m_active < points.count()) {
        const PathPoints::Point &active = points.points()[size_t(m_active)];
        if (points.has(m_active, PathPoints::Before) && QLineF(active.before, point).length() <= reach)
            hit = m_active, part = PathPoints::Before;
        else if (points.has(m_active, PathPoints::After) && QLineF(active.after, point).length() <= reach)
            hit = m_active, part = PathPoints::After;
    }
    if (hit < 0)
        hit = points.pointAt(point, reach);
    const int segment = hit < 0 ? points.segmentAt(point, reach) : -1;
    if (event == MouseMove) {
        if (ICursor *cursor = hit >= 0 || segment > 0 ? m_control->getCursor() : nullptr)
            cursor->setCursor(hit >= 0 ? CursorEditPoint : CursorOverPath);
        return hit >= 0 || segment > 0 ? S_OK : NotHandled;
    }
    if (event == MouseRightRelease && (m_point >= 0 || m_segment > 0)) {
        const QPointF pane = slide()->mapToParent(point);
        showPopupMenu(m_control, pane.x(), pane.y(), m_point >= 0 ? u"Motion Path Point Popup Menu" : u"Motion Path Segment Popup Menu");
        return S_OK;
    }
    if (event != MousePress && event != MouseRightPress)
        return S_OK;
    if (hit < 0 && segment < 0) {
        // A press beside the path ends it.
        m_point = m_segment = m_active = -1;
        EffectMarks::get().editPoints(0);
        return NotHandled;
    }
    m_points = std::make_unique<PathPoints>(points);
    m_point = hit;
    m_segment = segment;
    m_part = part;
    m_from = m_to = point;
    if (part == PathPoints::Itself)
        m_active = hit;
    if (event == MousePress && shift & CtrlKey) {
        run(hit >= 0 ? EffectMarks::RemovePoint : EffectMarks::AddPoint);
        return S_OK;
    }
    if (event == MousePress) {
        if (segment > 0) {
            // Dragging the way itself bends it at a new point.
            m_active = m_point = m_points->insert(segment, point);
            m_part = PathPoints::Itself;
        }
        m_grip = Vertex;
    }
    repaint();
    return S_OK;
}

bool SlideMarks::can(EffectMarks::PointCommand command) const
{
    if (!m_points || !EffectMarks::get().edited || !m_control->canEdit())
        return false;
    const bool ofSegment = command == EffectMarks::AddPoint || command == EffectMarks::RemoveSegment || command == EffectMarks::CurveSegment;
    return ofSegment ? m_segment > 0 : m_point >= 0;
}

bool SlideMarks::isOn(EffectMarks::PointCommand command) const
{
    if (!can(command))
        return false;
    return command == EffectMarks::CurveSegment ? m_points->points()[size_t(m_segment)].isCurve
                                                : command == EffectMarks::SmoothPoint && m_points->points()[size_t(m_point)].isSmooth;
}

void SlideMarks::run(EffectMarks::PointCommand command)
{
    const Way *way = editedWay();
    if (!way || !can(command))
        return;
    bool done = true;
    switch (command) {
    case EffectMarks::AddPoint: m_active = m_points->insert(m_segment, m_from); break;
    case EffectMarks::RemoveSegment: done = m_points->removeSegment(m_segment); break;
    case EffectMarks::CurveSegment: m_points->setCurved(m_segment, !isOn(command)); break;
    case EffectMarks::RemovePoint:
        done = m_points->remove(m_point);
        m_active = -1;
        break;
    case EffectMarks::SmoothPoint: m_points->setSmooth(m_point, !isOn(command)); break;
    }
    if (done)
        store({ { way->id, m_points->path() } });
    m_points.reset();
    m_point = m_segment = -1;
}
