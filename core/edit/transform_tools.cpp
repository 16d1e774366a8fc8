// Moving, sizing and turning what is selected.
#include "core/edit/transform_tools.h"

#include "core/drawing/callout.h"
#include "core/drawing/connector.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/drag_tool.h"
#include "core/edit/grouping.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/snapper.h"
#include "core/layer/change_hints.h"
#include "core/layer/snap.h"
#include "core/runtime/texts.h"
#include "core/text/kept_lines.h"

#include <algorithm>
#include <cmath>

using namespace drawing;

namespace {

constexpr double RightAngleStep = 15; // degrees between which Shift turns a shape

// A selected shape as it was when the drag began. anchor and toDrawing are copies and keep their
// values while the shape changes; visual is a bare pointer, to be followed only after isThere has
// confirmed it.
struct Item {
    ObjectRef<AbstractShape> shape;
    ShapeVisual *visual;
    QRectF anchor; ///< twips of the drawing, before its turn
    QTransform toDrawing;
};

/// The selected shapes that a tool may change. A locked one stays where it is.
QList<Item> itemsOf(ShapeTreeControl *control, ShapeLock lock)
{
    QList<Item> items;
    for (AbstractShape *shape : control->selectedShapes()) {
        ShapeVisual *visual = control->visualOf(shape);
        // For turning the shape answers through canRotate; for the other tools its lock alone
        // counts.
        const bool isFree = lock == LockRotate ? shape->canRotate() : !shape->testLock(lock);
        if (visual && isFree && !shape->isHidden())
            items.append({ shape, visual, visual->getAnchorRect(), visual->calcTransFromCurrent2Layer() });
    }
    return items;
}

/// Scripts and other windows may delete what is being dragged.
bool isThere(ShapeTreeControl *control, const Item &item)
{
    // item.visual is compared and not followed, so this can be asked after the visual is gone. A
    // shape that got another visual meanwhile counts as missing too.
    return item.shape->shapeTree() == control->getShapeTree() && control->visualOf(item.shape.get()) == item.visual;
}

// Filters a copy, so the tool's own list keeps its length and its indexes, such as m_grabbed.
// Tools ask again at each drawing and at the end, because shapes may vanish at any time between.
QList<Item> present(ShapeTreeControl *control, QList<Item> items)
{
    items.erase(std::remove_if(items.begin(), items.end(), [control](const Item &item) { return !isThere(control, item); }), items.end());
    return items;
}

/// copies: the originals stay, and are neighbours of their copies.
void beginGuides(ShapeTreeControl *control, const QList<Item> &items, bool copies = false)
{
    std::set<int> ids;
    for (const Item &item : items)
        ids.insert(int(item.shape->id()));
    if (ISmartGuidesService *guides = control->getSmartGuidesService())
        guides->beginDrag(control, &ids, copies);
}

// ---- Moving ----

class MoveTool : public DragTool {
public:
    using DragTool::DragTool;

protected:
    bool begin(const ZAV_HitTest &) override
    {
        m_items = itemsOf(m_drawing, LockMove);
        m_delta = {};
        m_box = {};
        m_copies = false;
        // One upright box around all shapes, in the drawing, so that several snap as a block.
        // Joining a null QRectF with a box gives that box, so the first shape needs no special
        // case.
        for (const Item &item : m_items)
            m_box |= item.toDrawing.mapRect(item.visual->rect());
        if (m_items.isEmpty())
            return false;
        m_snapper = std::make_unique<Snapper>(m_drawing);
        beginGuides(m_drawing, m_items);
        SetCursor(CursorMove);
        return true;
    }

    void update(const QPointF &point, ZAV_ShiftState shift) override
    {
        // Guides start anew only when Ctrl changes, because that decides whether the originals
        // count as neighbours. exchange stores the new state and hands back the old one.
        if (const bool copies = shift & CtrlKey; std::exchange(m_copies, copies) != copies)
            beginGuides(m_drawing, m_items, copies);
        m_delta = point - m_from;
        const bool level = std::abs(m_delta.x()) > std::abs(m_delta.y());
        // 1 for an axis that may move, 0 for one that Shift holds. With Shift a way of (30, 10)
        // gives (1, 0) and becomes (30, 0); when both parts are equal the upright way wins.
        const QPointF free(!(shift & ShiftKey) || level, !(shift & ShiftKey) || !level);
        m_delta = { m_delta.x() * free.x(), m_delta.y() * free.y() };
        if (!(shift & AltKey)) {
            QRectF box = m_box.translated(m_delta);
            box.translate(m_snapper->correction(box));
            if (ISmartGuidesService *guides = m_drawing->getSmartGuidesService())
                guides->snapRect(box, 0, nullptr);
            // The way is read back from the snapped box. It is multiplied by free once more, since
            // snapping may have pushed the box along the axis that Shift holds.
            const QPointF snapped = box.topLeft() - m_box.topLeft();
            m_delta = { snapped.x() * free.x(), snapped.y() * free.y() };
        }
        SetCursor(shift & CtrlKey ? CursorCopy : CursorMove);
    }

    void draw(zpt::PainterExt *painter) override
    {
        // QTransform applies the left factor first: each shape goes into the drawing and is then
        // shifted there, so a turned shape still moves along the axes of the page.
        const QTransform moved = QTransform::fromTranslate(m_delta.x(), m_delta.y());
        for (const Item &item : present(m_drawing, m_items))
            drawGhost(painter, item.visual, item.visual->rect(), item.toDrawing * moved);
        if (ISmartGuidesService *guides = m_drawing->getSmartGuidesService())
            guides->paint(painter);
    }

    QRectF drawnArea() const override
    {
        // Guides run across the whole page.
        if (m_drawing->getSmartGuidesService())
            return {};
        QRectF area;
        for (const Item &item : present(m_drawing, m_items))
            area |= ghostArea(item.visual, item.visual->rect(), item.toDrawing);
        return area.translated(m_delta);
    }

    HRESULT apply(ZAV_ShiftState shift) override
    {
        // Asked before the test for a zero way, so Ctrl makes a copy even when the shapes come
        // back to where they were.
        if (shift & CtrlKey)
            return copy();
        if (m_delta.isNull())
            return S_FALSE;
        QList<Moved> moved;
        for (const Item &item : present(m_drawing, m_items))
            moved.append({ item.visual, m_delta });
        move(moved);
        return S_OK;
    }

    const WCHAR *stepName() const override { return NamedText("Move Object").characters(); }
    bool leavesView() const override { return true; }

    // Forgets the items so that no pointer to a visual is kept between drags.
    void ended() override
    {
        if (ISmartGuidesService *guides = m_drawing->getSmartGuidesService())
            guides->endDrag();
        m_snapper.reset();
        m_items.clear();
    }

private:
    struct Moved {
        ShapeVisual *visual;
        QPointF way;
    };

    /// From where each is by then: arrows change their size when the shape moves at which they begin.
    static void move(const QList<Moved> &shapes)
    {
        for (const Moved &shape : shapes)
            shape.visual->setAnchorOffset(shape.visual->getAnchorRect().topLeft() + shape.way);
    }

    // The workspace may copy the shapes itself. Without one, or when it answers NotHandled, each
    // shape is cloned here into the parent of its original. That counts on FAILED being false for
    // NotHandled; a real failure ends the copying before anything is moved or selected.
    HRESULT copy()
    {
        ShapeTreeSelection *selection = m_drawing->shapeSelection();
        QList<AbstractShape *> shapes, copies;
        for (const Item &item : present(m_drawing, m_items))
            shapes.append(item.shape.get());
        zbase::tv_stdptr<IKOpWorkSpace> space;
        m_drawing->getWorkSpace(0, 0, space.put());
        const HRESULT hr = space ? space->CopyShapes(shapes, &copies) : HRESULT(NotHandled);
        if (FAILED(hr))
            return hr;
        for (int i = 0; i < shapes.size() && hr == NotHandled; ++i) {
            zbase::tv_stdptr<IKShape> clone;
            if (FAILED(shapes[i]->Clone(clone.put())))
                return E_FAIL;
            copies.append(shapeOf(clone.get()));
            shapes[i]->getParent()->addChild(copies.back());
        }
        QList<Moved> moved;
        QRectF from;
        for (int i = 0; i < copies.size() && i < m_items.size(); ++i) {
            from |= m_items[i].anchor;
            // The way starts from where the copy lies now, since a workspace may have put it
            // elsewhere. With a kept anchor at x = 100, a drag of 50 and the copy at 120, the way
            // is 30 and the copy ends at 150. A copy without a visual isn't moved but is still
            // selected.
            if (ShapeVisual *visual = m_drawing->visualOf(copies[i]))
                moved.append({ visual, m_items[i].anchor.topLeft() + m_delta - visual->getAnchorRect().topLeft() });
        }
        move(moved);
        // The copies become the selection, so the next drag takes them and leaves the originals.
        for (int i = 0; i < copies.size(); ++i)
            selection->selectModel(copies[i], i ? AddToSelection : ReplaceSelection);
        if (KEquidistancePasteHelper *steps = m_drawing->getEquidistancePasteHelper())
            steps->remember(copies, from.topLeft());
        return copies.isEmpty() ? E_FAIL : S_OK;
    }

    QList<Item> m_items;
    QRectF m_box; ///< around all of them
    QPointF m_delta;
    std::unique_ptr<Snapper> m_snapper;
    bool m_copies = false;
};

// ---- Sizing ----

bool isLine(const AbstractShape *shape)
{
    const int type = int(shape->geometryType());
    return shape->isConnector() || type == ShapeLine || isConnectorType(type);
}

/// What a shape points at, or lies on: a line's ends, a callout's tip, the middle of others.
QList<QPointF> marksOf(const Item &item)
{
    const QRectF box = item.visual->rect();
    QList<QPointF> marks = { item.toDrawing.map(box.center()) };
    if (isLine(item.shape.get()))
        marks << item.toDrawing.map(box.topLeft()) << item.toDrawing.map(box.bottomRight());
    else if (isLineCallout(int(item.shape->geometryType())))
        marks << item.toDrawing.map(calloutTip(item.visual));
    return marks;
}

/// The largest shape that this one was drawn over, such as the chart below an arrow; itself if there is none.
int groundOf(const QList<Item> &items, int index)
{
    const auto area = [&items](int i) { return items[i].anchor.width() * items[i].anchor.height(); };
    const Item &item = items[index];
    if (hangsBetweenShapes(item.shape.get()))
        return index; // it follows them
    // One mark on another shape is enough for lying on it.
    const QList<QPointF> marks = marksOf(item);
    int ground = index;
    for (int i = 0; i < items.size(); ++i) {
        const Item &other = items[i];
        // Marks are taken back into the other shape's own coordinates, so a turned one is tested
        // by its real box and not by the larger upright box around it.
        const QTransform back = other.toDrawing.inverted();
        const auto lies = [&](const QPointF &mark) { return other.visual->rect().contains(back.map(mark)); };
        // A line's own area says nothing about what it lies on, so its first ground may have any
        // area above 0. A line with a box of 400 by 300 thus still finds a chart of 200 by 200.
        // Other shapes need a ground larger than themselves.
        const double least = isLine(item.shape.get()) && ground == index ? 0 : area(ground);
        if (i != index && !isLine(other.shape.get()) && area(i) > least && std::any_of(marks.begin(), marks.end(), lies))
            ground = i;
    }
    // Goes on to the ground of the ground, so that all layers of a stack come to the same index.
    // This ends because a ground is no line, and from there on each step leads to a larger area.
    return ground == index ? index : groundOf(items, ground);
}

// While the pointer moves, only m_scaleX, m_scaleY and m_centred change; the shapes are left alone
// until apply. The ghosts and the final sizes both come from newRect, so the result matches what
// was shown.
class SizeTool : public DragTool {
public:
    using DragTool::DragTool;

protected:
    bool begin(const ZAV_HitTest &hit) override
    {
        m_items = itemsOf(m_drawing, LockResize);
        // Connectors between shapes follow those shapes by themselves and would otherwise be
        // changed twice.
        m_items.erase(std::remove_if(m_items.begin(), m_items.end(), [](const Item &item) { return hangsBetweenShapes(item.shape.get()); }),
            m_items.end());
        // Before the shape at which they begin: that one takes only this end along.
        std::stable_partition(m_items.begin(), m_items.end(), [](const Item &item) { return isDockedConnector(item.shape.get()); });
        m_handle = int(hit.code & 0xFF);
        // -1, 0, 1: which edges follow the pointer.
        constexpr int across[] = { -1, 0, 1, 1, 1, 0, -1, -1 }, down[] = { -1, -1, -1, 0, 1, 1, 1, 0 };
        // Both tables run clockwise from the top left corner: index 2 gives 1 across and -1 down,
        // the top right. They have eight entries, so the handle must be one of the eight codes
        // from HitTopLeft on.
        m_x = across[m_handle - HitTopLeft];
        m_y = down[m_handle - HitTopLeft];
        const AbstractShape *grabbed = shapeOf(static_cast<IKShape *>(hit.data));
        m_grabbed = -1;
        for (int i = 0; i < m_items.size(); ++i) {
            if (m_items[i].shape.get() == grabbed)
                m_grabbed = i;
        }
        m_scaleX = m_scaleY = 1;
        m_centred = false;
        // The grabbed shape isn't in the list when it is locked against sizing, hidden or hung
        // between shapes. No drag begins then, and no guides have been started.
        if (m_grabbed < 0)
            return false;
        const QRectF box = m_items[m_grabbed].visual->rect();
        // Half the size away from the centre: in a box of 200 by 100 the top right handle lies at
        // the centre plus (100, -50).
        m_handlePlace = m_items[m_grabbed].toDrawing.map(box.center() + QPointF(m_x * box.width(), m_y * box.height()) / 2);
        m_snapper = std::make_unique<Snapper>(m_drawing);
        beginGuides(m_drawing, m_items);
        // Whatever lies on the same ground grows about one point, so that labels and arrows keep their places on a chart.
        QList<int> grounds;
        // All grounds are needed before the next loop, which counts how many shapes have the same
        // one.
        for (int i = 0; i < m_items.size(); ++i)
            grounds.append(groundOf(m_items, i));
        m_fixed.clear();
        for (int i = 0; i < m_items.size(); ++i) {
            // Shapes with the same ground as the grabbed one grow about the grabbed shape's box,
            // others about their own ground, which is the shape itself if it lies on nothing. With
            // a chart and two labels on it selected, all three have the chart as ground, so each
            // is shared.
            const Item &about = m_items[grounds[i] == grounds[m_grabbed] ? m_grabbed : grounds[i]];
            // Box and transform are copied now because apply changes the shapes one by one, and
            // later ones must still be measured against the old state.
            m_fixed.insert(m_items[i].visual, { about.visual->rect(), about.toDrawing, grounds.count(grounds[i]) > 1 });
        }
        return true;
    }

    void update(const QPointF &point, ZAV_ShiftState shift) override
    {
        // moveHandle follows the visual of the grabbed shape, so it mustn't run once that is gone.
        // The factors then stay as they were.
        if (!isThere(m_drawing, m_items[m_grabbed]))
            return;
        // Where the handle goes, not the pointer. With the handle at x = 100, caught at 103 and
        // pulled to 123, this is 120, so the edge doesn't jump at the start.
        QPointF place = m_handlePlace + point - m_from;
        if (!(shift & AltKey)) {
            place += m_snapper->correction({ place, QSizeF(0, 0) });
            // Tells the guides what box the grabbed shape would have with its handle at a given
            // place. Each call overwrites the scale factors.
            const auto boxFor = [&](const QPointF &at) {
                moveHandle(at, shift);
                return m_items[m_grabbed].toDrawing.mapRect(newRect(m_items[m_grabbed]));
            };
            if (ISmartGuidesService *guides = m_drawing->getSmartGuidesService())
                guides->snapResizeWith(place, boxFor, nullptr);
        }
        // Sets the factors for the place finally chosen, since boxFor may have left those of
        // another one.
        moveHandle(place, shift);
    }

    void moveHandle(const QPointF &place, ZAV_ShiftState shift)
    {
        const Item &item = m_items[m_grabbed];
        const QTransform back = item.toDrawing.inverted();
        const QRectF box = item.visual->rect();
        // Taking the difference of two mapped points drops the shift of the transform and leaves
        // the way along the shape's own axes, which may be turned.
        const QPointF way = back.map(place) - back.map(m_handlePlace);
        m_centred = shift & CtrlKey;
        // About the centre both sides move, so the way counts twice: pulling the right side of a
        // box 200 wide by 20 gives 1.2 with Ctrl and 1.1 without.
        const double reach = m_centred ? 2 : 1;
        // A length of zero keeps the factor 1, as for the height of a level line, instead of
        // dividing by it. A negative factor means the pointer crossed the other side: -250 on a
        // width of 200 gives -0.25.
        const auto factor = [reach](
                                double length, double moved) { return length > 0 ? 1 + reach * moved / length : 1; };
        // m_x makes an outward pull positive on either side, and is 0 for the top and bottom
        // handles, which leaves the width alone.
        m_scaleX = factor(box.width(), m_x * way.x());
        m_scaleY = factor(box.height(), m_y * way.y());
        const bool corner = m_x && m_y;
        // Shift reverses what the shape's own lock says: it frees a locked shape and locks a free
        // one. Only corners heed this; sides still stretch one direction.
        const bool locked = item.shape->testLock(LockAspect) != bool(shift & ShiftKey);
        if (corner && locked) {
            // The factor further from 1 wins, so 1.2 and 0.7 become 0.7 for both.
            const double both = std::abs(m_scaleX - 1) > std::abs(m_scaleY - 1) ? m_scaleX : m_scaleY;
            m_scaleX = m_scaleY = both;
        }
    }

    void draw(zpt::PainterExt *painter) override
    {
        for (const Item &item : present(m_drawing, m_items))
            drawGhost(painter, item.visual, newRect(item).normalized(), mirrored(item));
        if (ISmartGuidesService *guides = m_drawing->getSmartGuidesService())
            guides->paint(painter);
    }

    QRectF drawnArea() const override
    {
        if (m_drawing->getSmartGuidesService())
            return {};
        QRectF area;
        // toDrawing will do without the mirroring, because turning a box over about its own centre
        // covers the same place.
        for (const Item &item : present(m_drawing, m_items))
            area |= ghostArea(item.visual, newRect(item).normalized(), item.toDrawing);
        return area;
    }

    HRESULT apply(ZAV_ShiftState) override
    {
        // Nothing is changed when the handle ends where it began.
        if (m_scaleX == 1 && m_scaleY == 1)
            return S_FALSE;
        const QList<Item> items = present(m_drawing, m_items);
        QList<AbstractVisual *> several;
        // The list stays empty for a single shape.
        for (int i = 0; items.size() > 1 && i < items.size(); ++i)
            several.append(items[i].visual);
        // Has to be made before the first size changes and restored after the last.
        const KeptLines lines(several);
        for (const Item &item : items) {
            // Taken before the shape is mirrored or gets its new anchor, because newRect reads the
            // present box.
            const QRectF rect = newRect(item);
            // Callouts go on pointing at the same thing.
            const bool isCallout = isLineCallout(int(item.shape->geometryType()));
            // Also read before any change and held in the drawing's coordinates, so that it can be
            // set again under the shape's new transform.
            const QPointF tip = isCallout ? item.toDrawing.map(calloutTip(item.visual)) : QPointF();
            const bool isShared = m_fixed.value(item.visual).isShared;
            // On a shared ground the tip moves along with the ground; otherwise it stays at the
            // same point of the drawing.
            const QPointF newTip = isShared ? newPlace(item, tip) : tip;
            // A corner of several makes the whole smaller, as if they were a group; a side makes each text narrower.
            const bool isPart = isShared || (several.size() > 1 && m_x && m_y);
            // The bits name the dragged directions: 2 for the width, 4 for the height, 6 for a
            // corner. Shapes that are sized as part of a whole skip this.
            if (!isPart)
                item.visual->removeAutoFit((m_x ? 2 : 0) | (m_y ? 4 : 0), m_handle);
            if (m_scaleX < 0)
                mirrorShape(item.shape.get(), true);
            if (m_scaleY < 0)
                mirrorShape(item.shape.get(), false);
            // The turn is about the centre, so the centre is what stays in place.
            const QPointF centre = item.toDrawing.map(rect.center());
            // The anchor is the box before the turn, so its corner comes from the centre: a centre
            // at (300, 200) and a size of 100 by 40 give the corner (250, 180). The size must be
            // positive here, as the sign was spent on mirroring.
            const QSizeF size = rect.normalized().size();
            item.visual->setAnchorRect({ centre - QPointF(size.width(), size.height()) / 2, size });
            item.visual->updateChildInfo(isPart ? ShapeChangeHint::WithOthers : ShapeChangeHint::OwnSize);
            // The transform is asked for again, since item.toDrawing still describes the shape
            // before the change.
            if (isCallout)
                setCalloutTip(item.visual, item.visual->calcTransFromCurrent2Layer().inverted().map(newTip));
        }
        lines.restore();
        return S_OK;
    }

    const WCHAR *stepName() const override
    {
        return NamedText("Resize Object").characters();
    }

    void ended() override
    {
        if (ISmartGuidesService *guides = m_drawing->getSmartGuidesService())
            guides->endDrag();
        m_items.clear();
        m_fixed.clear();
        m_snapper.reset();
    }

private:
    /// What a shape grows about, as it was when the drag began: its own box, or one on the same ground.
    struct Fixed {
        QRectF box;
        QTransform toDrawing;
        bool isShared; ///< by several shapes
    };

    /// Where a point of the drawing goes that belongs to the shape.
    QPointF newPlace(const Item &item, const QPointF &point) const
    {
        const Fixed fixed = m_fixed.value(item.visual);
        const QRectF &box = fixed.box;
        // The side that doesn't follow the pointer is the one that stays.
        const QPointF still(m_centred || !m_x ? box.center().x() : m_x < 0 ? box.right() : box.left(),
            m_centred || !m_y ? box.center().y() : m_y < 0 ? box.bottom() : box.top());
        // Measured along the axes of the box that is grown about, not those of the shape. For a
        // box from 0 to 200 pulled at its right side by a factor of 1.5, a label's centre at 100
        // goes to 150.
        const QPointF way = fixed.toDrawing.inverted().map(point) - still;
        return fixed.toDrawing.map(still + QPointF(way.x() * m_scaleX, way.y() * m_scaleY));
    }

    /// The new box in the coordinates that the shape has now; turned over when the pointer crossed the other side.
    QRectF newRect(const Item &item) const
    {
        const QRectF box = item.visual->rect();
        // Width and height keep their sign, so callers normalize before they draw or store the
        // box. The centre goes through the drawing because the box it grows about may belong to
        // another shape with another turn.
        QRectF rect(0, 0, box.width() * m_scaleX, box.height() * m_scaleY);
        rect.moveCenter(item.toDrawing.inverted().map(newPlace(item, item.toDrawing.map(box.center()))));
        return rect;
    }

    // A normalized box has lost the sign of the factors, so the ghost is turned over here instead:
    // the new centre goes to the origin, the scale of -1 flips, and the centre goes back. With the
    // centre at 50, a point at 40 comes to 60.
    QTransform mirrored(const Item &item) const
    {
        const QPointF c = newRect(item).center();
        return QTransform::fromTranslate(-c.x(), -c.y())
            * QTransform::fromScale(m_scaleX < 0 ? -1 : 1, m_scaleY < 0 ? -1 : 1)
            * QTransform::fromTranslate(c.x(), c.y()) * item.toDrawing;
    }

    QList<Item> m_items;
    QHash<const ShapeVisual *, Fixed> m_fixed;
    QPointF m_handlePlace; ///< in the drawing, before the drag; the pointer may have caught it at its edge
    int m_grabbed = -1, m_handle = 0, m_x = 0, m_y = 0;
    // 1 leaves the size as it is; below 0 the shape is turned over.
    double m_scaleX = 1, m_scaleY = 1;
    bool m_centred = false;
    std::unique_ptr<Snapper> m_snapper;
};

// ---- Turning ----

class RotateTool : public DragTool {
public:
    using DragTool::DragTool;

protected:
    bool begin(const ZAV_HitTest &hit) override
    {
        m_items = itemsOf(m_drawing, LockRotate);
        m_degrees = 0;
        const ShapeVisual *grabbed = m_drawing->visualOf(shapeOf(static_cast<IKShape *>(hit.data)));
        if (m_items.isEmpty() || !grabbed)
            return false;
        // The pointer's angle is measured about the centre of the grabbed shape alone; the others
        // take over the degrees and turn about their own centres.
        m_centre = grabbed->calcTransFromCurrent2Layer().map(grabbed->rect().center());
        m_start = grabbed->coreShape()->rotation().degree();
        SetCursor(CursorRotating);
        return true;
    }

    void update(const QPointF &point, ZAV_ShiftState shift) override
    {
        const auto angle = [this](const QPointF &p) {
            return std::atan2(p.y() - m_centre.y(), p.x() - m_centre.x()) * 180 / M_PI;
        };
        // With y running down, a positive angle is clockwise. Across the left side the difference
        // may jump, from 170 to -170 giving -340, but that is the same turn as 20.
        m_degrees = angle(point) - angle(m_from);
        if (shift & ShiftKey)
            m_degrees = std::round((m_start + m_degrees) / RightAngleStep) * RightAngleStep - m_start;
    }

    void draw(zpt::PainterExt *painter) override
    {
        for (const Item &item : present(m_drawing, m_items))
            drawGhost(painter, item.visual, item.visual->rect(), turned(item));
    }

    QRectF drawnArea() const override
    {
        QRectF area;
        for (const Item &item : present(m_drawing, m_items))
            area |= ghostArea(item.visual, item.visual->rect(), turned(item));
        return area;
    }

    HRESULT apply(ZAV_ShiftState) override
    {
        if (m_degrees == 0)
            return S_FALSE;
        // Each turn is announced before and after it is made. The connections come last, since
        // they have to follow the shape in its new position.
        for (const Item &item : present(m_drawing, m_items)) {
            item.shape->notifyModelChanging(ChangeHint::Rotation);
            turnTo(*item.shape, PositiveFixedAngle::fromDegree(item.shape->rotation().degree() + m_degrees));
            item.shape->notifyModelChanged(ChangeHint::Rotation);
            KConnectHelper2::UpdateAllConnections(item.shape.get());
        }
        return S_OK;
    }

    const WCHAR *stepName() const override
    {
        return NamedText("Rotate Object").characters();
    }
    // begin starts no guides and makes no snapper, so there is nothing else to end.
    void ended() override { m_items.clear(); }

private:
    QTransform turned(const Item &item) const
    {
        const QPointF c = item.toDrawing.map(item.visual->rect().center());
        // The turn comes after toDrawing, so it runs in the drawing about the shape's centre
        // there, and keeps its direction for a shape that is mirrored.
        return item.toDrawing * QTransform::fromTranslate(-c.x(), -c.y()) * QTransform().rotate(m_degrees)
            * QTransform::fromTranslate(c.x(), c.y());
    }

    QList<Item> m_items;
    QPointF m_centre;
    double m_start = 0, m_degrees = 0;
};

// Each tool inherits the constructor of DragTool, so the control is all that create has to pass
// on.
template <class Tool> zbase::tv_stdptr<IKMouseLocalUil> make(AbstractLayerControl *control)
{
    return zbase::adoptPtr<IKMouseLocalUil>(zbase::KComObject<Tool>::create(control));
}

}

zbase::tv_stdptr<IKMouseLocalUil> createMoveTool(AbstractLayerControl *control)
{
    return make<MoveTool>(control);
}

zbase::tv_stdptr<IKMouseLocalUil> createSizeTool(AbstractLayerControl *control)
{
    return make<SizeTool>(control);
}

zbase::tv_stdptr<IKMouseLocalUil> createRotateTool(AbstractLayerControl *control)
{
    return make<RotateTool>(control);
}
