/*
 * Turns mouse and key events of a pane into changes of the presentation's guides. A press on a
 * guide starts a drag, and m_dragged stays at 0 or above until drop or cancel sets it to -1.
 * Meanwhile the moves write straight into the shared list of guides, whereas shapes on the guide
 * wait for the drop and paint shows ghosts of them. The place of the beginning, m_start, serves
 * for going back and for the way that shapes go. Slide and guide may vanish between two events, so
 * mouse, keys and painting ask isThere before they go on with a drag.
 */
#include "vyn/view/guides/guide_move.h"

#include "core/drawing/shape_visual.h"
#include "core/edit/drag_tool.h"
#include "core/edit/uil_base.h"
#include "core/layer/context.h"
#include "core/layer/hit_test.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/guides/snap_grid.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/visuals/container_visuals.h"
#include "vyn/view/visuals/document_visual.h"
#include "vyn/view/visuals/slide_visual.h"

#include <algorithm>
#include <array>
#include <cmath>

// In twips: 1440 to the inch, divided by 2.54, is about 567.
constexpr double Centimetre = 567;

KVynGuideLines *KVynGuideMove::guides() const
{
    return KVynGuideLines::of(m_control->document()->getPresentation());
}

SlideVisual *KVynGuideMove::slide() const
{
    return static_cast<VynDocumentVisual *>(m_control->getVisual())->getDisplayedSlideVisual();
}

int KVynGuideMove::guideAt(const QPointF &point) const
{
    constexpr double ReachPixels = 4;
    const SlideVisual *visual = slide();
    if (!ViewOptions::get().showGuides || !visual)
        return -1;
    const auto *document = static_cast<const VynDocumentVisual *>(m_control->getVisual());
    // The reach is the same on the screen at any zoom: at 0.05 pixels to the twip, 4 pixels are 80
    // twips.
    const double reach = ReachPixels / document->transform().m11();
    const int guide = guides()->findGuideAt(visual->mapFromParent(point), reach);
    if (guide < 0)
        return -1;
    // Shapes win over guides: the guide counts only where the pane finds the slide, its background
    // or nothing at all.
    const ZavHitTest hit = m_control->getVisual()->hitTest(point.x(), point.y());
    return hit.kind == HitSlide || hit.kind == HitBackground || hit.isEmpty() ? guide : -1;
}

void KVynGuideMove::repaint() const
{
    if (IKView *view = m_control->getView())
        view->InvalidateRect(nullptr);
}

// A running drag takes all events until it ends. Otherwise a press, a move without buttons and the
// release of the right button look for a guide, and what finds none goes on to others as
// NotHandled.
HRESULT KVynGuideMove::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    constexpr ZAV_ShiftState Buttons = LeftButton | RightButton | MiddleButton;
    m_pointer = point;
    if (m_dragged >= 0) {
        if (!isThere())
            return cancel();
        if (event == MouseMove) {
            // Before the move, since this decides which guide m_dragged means, the copy or the
            // first one.
            setCopying(shift & CtrlKey || mustCopy());
            return move(slide()->mapFromParent(point), shift & AltKey);
        }
        return event == MouseRelease ? drop() : event == MouseLostCapture || event == MouseRightPress ? cancel() : S_OK;
    }
    const bool wanted = event == MousePress || event == MouseRightRelease || (event == MouseMove && !(shift & Buttons));
    const int guide = wanted ? guideAt(point) : -1;
    // Ctrl gets hold of a locked guide, because then a copy is dragged and the locked one stays.
    // The menu opens on fixed guides too.
    const bool isFixed = guide >= 0
        && (!m_control->canEdit() || (guides()->guides()[size_t(guide)].locked && !(shift & CtrlKey)));
    if (guide < 0 || (isFixed && event != MouseRightRelease))
        return NotHandled;
    const bool vertical = guides()->guides()[size_t(guide)].vertical;
    m_control->getCursor()->setCursor(vertical ? CursorSizeHorizontal : CursorSizeVertical);
    if (event == MouseRightRelease) {
        guides()->SetCurrentGuide(guide, slide()->mapFromParent(point));
        return showPopupMenu(m_control, point.x(), point.y(), u"GuideLine Popup Menu");
    }
    return event == MousePress ? start(guide, shift & CtrlKey) : S_OK;
}

bool KVynGuideMove::hasGuides() const
{
    // While copying, both indices must still exist: with the first guide at 0 and its copy at 1, a
    // list of one guide is too short.
    const int last = m_copying ? std::max(m_dragged, m_original) : m_dragged;
    return last < int(guides()->guides().size());
}

HRESULT KVynGuideMove::start(int guide, bool copy)
{
    // A drop leaves m_copying as it was. Without this reset, a second copy in a row would look
    // like no change to setCopying and the guide itself would be dragged.
    m_copying = false;
    m_dragged = guide;
    m_start = guides()->guides()[size_t(guide)].position;
    // Reads m_dragged and m_start, so both have to be set by now.
    setCopying(copy);
    repaint();
    return S_OK;
}

HRESULT KVynGuideMove::onKeyboard(ZAV_KeyEvent event, ULONG key)
{
    if (m_dragged < 0)
        return NotHandled;
    // Either the slide or a guide has gone, so the drag ends before an index is used.
    if (!isThere())
        return cancel();
    if (key == KeyCtrl)
        setCopying(event == KeyDown || mustCopy());
    else if (key == KeyEscape && event == KeyDown)
        cancel();
    // Other keys are swallowed too as long as the drag lasts.
    return S_OK;
}

/// A locked guide stays where it is.
bool KVynGuideMove::mustCopy() const
{
    // Once copying from a locked guide, releasing Ctrl changes nothing; otherwise the locked guide
    // would jump to the pointer.
    return m_copying && guides()->guides()[size_t(m_original)].locked;
}

/// A copy goes on where the guide itself has come, which returns to its place; and the reverse.
void KVynGuideMove::setCopying(bool copy)
{
    // Called with each move of the mouse, so without this way out every move with Ctrl would add
    // another copy.
    if (std::exchange(m_copying, copy) == copy)
        return;
    // Read before the list changes. A guide dragged from 0.5 to 0.7 goes back to 0.5 when Ctrl is
    // pressed, and its copy goes on from 0.7.
    const double now = guides()->guides()[size_t(m_dragged)].position;
    if (copy) {
        m_original = m_dragged;
        m_dragged = guides()->CopyGuide(m_original);
        guides()->SetGuidePosition(m_original, m_start);
    } else {
        guides()->RemoveGuide(m_dragged); // it was the last one
        m_dragged = m_original;
    }
    guides()->SetGuidePosition(m_dragged, now);
    repaint();
}

// Also ends a drag whose slide has gone, so it uses the guides alone and never the slide.
HRESULT KVynGuideMove::cancel()
{
    if (hasGuides()) {
        // First removes the copy, if there is one, so that m_dragged means the guide itself when
        // its old position is written back.
        setCopying(false);
        guides()->SetGuidePosition(m_dragged, m_start);
    }
    // Still needed where the guides were gone and setCopying was not called.
    m_copying = false;
    m_dragged = -1;
    repaint();
    return S_OK;
}

// Looks for a catch in this order: lines of other shapes, the grid, round distances; the first
// that applies is taken, and free skips them all. The position is not kept within 0 to 1, as drop
// removes a guide that lies outside.
HRESULT KVynGuideMove::move(const QPointF &point, bool free)
{
    const KGuideLine &guide = guides()->guides()[size_t(m_dragged)];
    const QSizeF size = slide()->rect().size();
    const double length = guide.vertical ? size.width() : size.height();
    double at = guide.vertical ? point.x() : point.y();
    float spacing = 0;
    // A copy takes no shapes along, so there is nothing to align with others.
    const bool takesShapes = ViewOptions::get().shapesFollowGuides && !m_copying;
    if (const auto line = free || !takesShapes ? std::nullopt : lineNear(guide.vertical, at)) {
        at = *line;
    } else if (!free && m_control->document()->getPresentation()->getDataFlag(DKPresentationData::SnapsToGrid)
        && SUCCEEDED(m_control->document()->getPresentation()->getGridDistance(&spacing)) && spacing > 0) {
        at = GridInfo::snap(at, length, spacing);
    } else if (!free) {
        // Round distances catch, as the label tells them.
        const double zero = m_copying ? startOf(guide.vertical) : length / 2;
        // Quarters of a centimetre catch within about 31 twips: 300 twips from zero are 2.1
        // quarters, the nearest is 2, and the guide goes to 283.5.
        const double way = at - zero, quarter = std::round(way / Centimetre * 4) / 4 * Centimetre;
        if (std::fabs(quarter - way) < 0.055 * Centimetre)
            at = zero + quarter;
    }
    guides()->SetGuidePosition(m_dragged, at / length);
    repaint();
    return S_OK;
}

HRESULT KVynGuideMove::drop()
{
    // From here on nothing is dragged, whereas m_copying and m_start are still needed below.
    const int dragged = std::exchange(m_dragged, -1);
    // A copy of the guide and not a reference, since it may be removed from the list before
    // moveShapes reads it.
    const KGuideLine guide = guides()->guides()[size_t(dragged)];
    const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(m_control->getDocument());
    if (presentation && (m_copying || guide.position != m_start))
        presentation->put_Saved(oldapi::ZavTriState(VARIANT_FALSE));
    const bool outside = guide.position < 0 || guide.position > 1;
    // Two guides at one place would look like one. This also takes away a copy that was let go
    // where it began.
    if (outside || guides()->IsCovered(dragged))
        guides()->RemoveGuide(dragged);
    if (!m_copying)
        moveShapes(guide);
    repaint();
    return S_OK;
}

/// Both sides and the middle.
static std::array<double, 3> linesOf(const drawing::ShapeVisual *shape, bool vertical)
{
    const QRectF box = shape->getAnchorRect();
    return vertical ? std::array { box.left(), box.center().x(), box.right() }
                    : std::array { box.top(), box.center().y(), box.bottom() };
}

// With on set, answers shapes that have at least one line within reach; without it, those that
// have none. Children that are no shapes are left out in both cases.
std::vector<drawing::ShapeVisual *> KVynGuideMove::shapesAt(bool vertical, double at, bool on) const
{
    constexpr double Near = 100; // placed by hand, they lie a little beside it
    std::vector<drawing::ShapeVisual *> shapes;
    for (AbstractVisual *child : slide()->getShapeTreeVisual()->getSubVisuals()) {
        auto *shape = dynamic_cast<drawing::ShapeVisual *>(child);
        const auto lines = shape ? linesOf(shape, vertical) : std::array<double, 3>();
        if (shape && on == std::any_of(lines.begin(), lines.end(), [at](double line) { return std::fabs(line - at) <= Near; }))
            shapes.push_back(shape);
    }
    return shapes;
}

/// Where the guide would take another shape along.
std::optional<double> KVynGuideMove::lineNear(bool vertical, double at) const
{
    constexpr double Reach = 100;
    std::optional<double> nearest;
    // Shapes that lay on the guide at the beginning are left out, for they come along and cannot
    // be a goal.
    for (const drawing::ShapeVisual *shape : shapesAt(vertical, startOf(vertical), false)) {
        for (const double line : linesOf(shape, vertical)) {
            // The first line must be within reach, later ones at least as near as the best so far.
            // For 5000, a line at 4920 is taken, then replaced by one at 5030.
            if (std::fabs(line - at) <= (nearest ? std::fabs(*nearest - at) : Reach))
                nearest = line;
        }
    }
    return nearest;
}

double KVynGuideMove::startOf(bool vertical) const
{
    const QSizeF size = slide()->rect().size();
    return m_start * (vertical ? size.width() : size.height());
}

/// What lay on the guide goes along with it, but neither onto the edge of the slide nor beyond it.
std::vector<drawing::ShapeVisual *> KVynGuideMove::followers(const KGuideLine &guide) const
{
    constexpr double Edge = 0.0001;
    // A guide that has not moved, or ends at or past an edge, takes nothing along, so pushing it
    // out of the slide leaves the shapes alone.
    const bool follow = ViewOptions::get().shapesFollowGuides && guide.position >= Edge && guide.position <= 1 - Edge
        && guide.position != m_start;
    // Measured from where the guide began, as the shapes themselves have not moved yet.
    return follow ? shapesAt(guide.vertical, startOf(guide.vertical), true) : std::vector<drawing::ShapeVisual *>();
}

// Only across the guide: a vertical one moves shapes sideways, a horizontal one up or down.
QPointF KVynGuideMove::wayOf(const KGuideLine &guide) const
{
    const double way = guide.at(slide()->rect().size()) - startOf(guide.vertical);
    return guide.vertical ? QPointF(way, 0) : QPointF(0, way);
}

void KVynGuideMove::moveShapes(const KGuideLine &guide) const
{
    // Asked before the guard is made, so that a drag without followers begins no step.
    const std::vector<drawing::ShapeVisual *> shapes = followers(guide);
    if (shapes.empty())
        return;
    KTransToolGuard step(m_control->getTransactionTool(), "Move Object");
    for (drawing::ShapeVisual *shape : shapes)
        shape->setAnchorRect(shape->getAnchorRect().translated(wayOf(guide)));
    // Set only after all shapes have moved.
    step.done = 1;
}

void KVynGuideMove::paint(zpt::PainterExt *painter)
{
    if (m_dragged < 0 || !isThere())
        return;
    const KGuideLine &guide = guides()->guides()[size_t(m_dragged)];
    const QSizeF size = slide()->rect().size();
    const double length = guide.vertical ? size.width() : size.height();
    // Counts from the same zero that move uses for round distances. On a length of 10000 twips, a
    // guide at 0.6 is 1000 from the middle and reads 1.76; a copy that came from 0.5 reads + 1.76.
    const double way = guide.at(size) - length * (m_copying ? m_start : 0.5);
    const QString text = (m_copying ? QStringLiteral("+ ") : QString()) + QString::number(std::fabs(way) / Centimetre, 'f', 2);
    const QPointF pointer = static_cast<VynDocumentVisual *>(m_control->getVisual())->transform().map(m_pointer);

    const zpt::GraphicsStorer state(painter->painter());
    // The label is laid out in device pixels, to which the pointer was mapped above, so it keeps
    // its size at any zoom.
    painter->resetTransform();
    if (!m_copying) {
        const QPointF moved = wayOf(guide);
        for (drawing::ShapeVisual *shape : followers(guide)) {
            const zpt::GraphicsStorer shapeState(painter->painter());
            painter->setTransform(slide()->calcTransFromCurrent2Device());
            // The shift comes after the shape's own transform, so it runs along the slide's axes
            // even if the shape is turned.
            drawGhost(painter, shape, shape->rect(),
                shape->calcTransFromCurrent2Layer() * QTransform::fromTranslate(moved.x(), moved.y()));
        }
    }
    QFont font;
    font.setPointSize(8);
    painter->setFont(font);
    QRectF label = QFontMetricsF(font).boundingRect(text).adjusted(-4, -2, 4, 2);
    label.moveTopLeft(pointer + QPointF(12, 12));
    painter->setPen(getThemeColor("Control", "fieldBorder", Qt::gray));
    painter->setBrush(getThemeColor("Control", "surface", Qt::white));
    painter->painter()->drawRect(label);
    painter->setPen(getThemeColor("Control", "text", Qt::black));
    painter->painter()->drawText(label, Qt::AlignCenter, text);
}
