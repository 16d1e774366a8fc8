/*
 * Carries out commands on ranges of shapes: grouping, moving, flipping, ordering, aligning and
 * distributing, and carrying the look of one shape to others. The operators turn a range into a
 * list of model shapes, open a transaction guard as one undo step, change the shapes, and mark the
 * guard done once the work has succeeded. Moves go through the visuals that the control has for
 * the shapes; flips, order and formats change the model itself. The format brush works in two
 * stages: picking up keeps a source outside the drawing, and applying writes its formats and those
 * of its text to the targets.
 */
#include "core/edit/shape_op.h"

#include "core/base/com_object.h"
#include "core/drawing/connector.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/format_item.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/theme.h"
#include "core/edit/grouping.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_frame.h"
#include "core/text/text_range.h"

#include <algorithm>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

// Keeps the order of the range. A null range or a failed count gives an empty list, and entries
// that are no model shapes are left out. The pointers hold no references, so the shapes must be
// kept alive elsewhere while the list is used.
QList<AbstractShape *> shapesOf(IKShapeRange *range)
{
    QList<AbstractShape *> shapes;
    LONG count = 0;
    if (!range || FAILED(range->GetShapeCount(&count)))
        return shapes;
    for (LONG i = 0; i < count; ++i) {
        tv_stdptr<IKShape> shape;
        range->GetShapeByIndex(i, shape.put());
        if (shapeOf(shape.get()))
            shapes.append(shapeOf(shape.get()));
    }
    return shapes;
}

/// The box that people see: that of the turned shape.
QRectF seenRect(const ShapeVisual *visual)
{
    // Mapping a turned rectangle gives the upright box around it: 4000 by 2000 turned by a quarter
    // becomes 2000 by 4000 about the same centre.
    return visual->calcTransFromCurrent2Layer().mapRect(visual->rect());
}

/// All operators in one object: each is a face of it.
class ShapeOp : public IKShapeOp,
                public IKShapeGroupOp,
                public IKShapeTransformOp,
                public IKShapeZOrderOp,
                public IKShapeAlignOp,
                public IKShapeDistributeOp {
    Z_MAP_BEGIN(ShapeOp)
    Z_ITEM(IKShapeOp)
    Z_ITEM(IKShapeGroupOp)
    Z_ITEM(IKShapeTransformOp)
    Z_ITEM(IKShapeZOrderOp)
    Z_ITEM(IKShapeAlignOp)
    Z_ITEM(IKShapeDistributeOp)
    Z_MAP_END
public:
    explicit ShapeOp(ShapeTreeControl *control)
        : m_control(control)
    {
    }

    HRESULT GetGroupOp(IKShapeGroupOp **out) override { return face(out); }
    HRESULT GetTransformOp(IKShapeTransformOp **out) override { return face(out); }
    HRESULT GetZOrderOp(IKShapeZOrderOp **out) override { return face(out); }
    HRESULT GetAlignOp(IKShapeAlignOp **out) override { return face(out); }
    HRESULT GetDistributeOp(IKShapeDistributeOp **out) override { return face(out); }

    // The result is nulled first, so a caller sees no stale pointer after a failure. The place and
    // the id are optional, and the place stays unwritten when the new group has no visual.
    HRESULT Group(IKShapeRange *range, IKShape **group, RECT *place, int *id) override
    {
        *group = nullptr;
        KTransToolGuard step = begin("Group");
        GroupShape *made = groupShapes(m_control->getShapeTree(), shapesOf(range));
        if (!made)
            return E_FAIL;
        step.done = 1;
        // The caller gets a reference of its own and has to release it.
        made->incRef();
        *group = made;
        if (const ShapeVisual *visual = place ? m_control->visualOf(made) : nullptr)
            *place = QRectF2RECT(visual->getAnchorRect());
        if (id)
            *id = int(made->id());
        return S_OK;
    }

    // Takes apart the groups of the range and passes over other shapes. It fails when no members
    // come out, before the range is touched.
    HRESULT Ungroup(IKShapeRange *range, IKDrawingSession *) override
    {
        KTransToolGuard step = begin("Ungroup");
        QList<AbstractShape *> members;
        for (AbstractShape *shape : shapesOf(range)) {
            if (shape->isGroupShape())
                members += ungroupShape(static_cast<GroupShape *>(shape));
        }
        if (members.isEmpty())
            return E_FAIL;
        step.done = 1;
        // The range is filled anew with the released members, so shapes that were no groups drop
        // out of it too. This has to come after the members are collected, since they are found
        // through the range.
        range->Reset();
        for (AbstractShape *member : members) {
            if (!member->isHidden()) // the next key would take away what nobody sees
                range->AddShape(member, -1, 0);
        }
        return S_OK;
    }

    // A move by nothing returns before the guard, so it opens no undo step. Locked shapes and
    // those without a visual stay where they are while the others move.
    HRESULT Move(IKShapeRange *range, int dx, int dy) override
    {
        if (!dx && !dy)
            return S_OK;
        KTransToolGuard step(tool(), "Move Object");
        for (AbstractShape *shape : shapesOf(range)) {
            ShapeVisual *visual = m_control->visualOf(shape);
            if (visual && !shape->testLock(LockMove))
                visual->setAnchorOffset(visual->getAnchorRect().topLeft() + QPointF(dx, dy));
        }
        step.done = 1;
        return S_OK;
    }

    HRESULT FlipHorizontally(IKShapeRange *range) override { return flip(range, true); }
    HRESULT FlipVertically(IKShapeRange *range) override { return flip(range, false); }

    // The global qualifier is needed: inside the class the plain name means the method, not the
    // order command.
    HRESULT BringToFront(IKShapeRange *range) override { return reorder(range, ::BringToFront); }
    HRESULT SendToBack(IKShapeRange *range) override { return reorder(range, ::SendToBack); }
    HRESULT BringForward(IKShapeRange *range) override { return reorder(range, ::BringForward); }
    HRESULT SendBackward(IKShapeRange *range) override { return reorder(range, ::SendBackward); }

    // Works out where the seen box should go and moves the shape by the difference. The coordinate
    // across the chosen direction keeps its value.
    HRESULT Align(IKShapeRange *range, int command, int relative, const RECT &page) override
    {
        // An empty list is a success whatever the command is. The range check relies on the
        // commands being consecutive from AlignLefts to AlignBottoms, and it lets the default case
        // below stand for AlignBottoms.
        QList<Placed> shapes = placed(range);
        if (shapes.isEmpty() || command < AlignLefts || command > AlignBottoms)
            return shapes.isEmpty() ? S_OK : E_INVALIDARG;
        // A single shape has only the page to be aligned to.
        const QRectF frame = relative || shapes.size() == 1 ? pageRect(page) : around(shapes);
        KTransToolGuard step = begin("Align");
        for (const Placed &s : shapes) {
            QPointF to = s.seen.topLeft();
            switch (command) {
            case AlignLefts:
                to.setX(frame.left());
                break;
            case AlignCenters:
                // For a frame from 1000 to 9000 and a seen width of 2000 the left edge goes to
                // 5000 - 1000 = 4000.
                to.setX(frame.center().x() - s.seen.width() / 2);
                break;
            case AlignRights:
                to.setX(frame.right() - s.seen.width());
                break;
            case AlignTops:
                to.setY(frame.top());
                break;
            case AlignMiddles:
                to.setY(frame.center().y() - s.seen.height() / 2);
                break;
            default:
                to.setY(frame.bottom() - s.seen.height());
                break;
            }
            // The way is passed on, not the target, because the anchor of a turned shape does not
            // start where its seen box does.
            moveBy(s, to - s.seen.topLeft());
        }
        step.done = 1;
        return S_OK;
    }

    // Makes the gaps between neighbours equal, not the distances of their centres. A command other
    // than DistributeHorizontally is taken as vertical.
    HRESULT Distribute(IKShapeRange *range, int command, int relative, const RECT &page) override
    {
        QList<Placed> shapes = placed(range);
        const bool across = command == DistributeHorizontally;
        // Among themselves the shapes need a third one between the outer two. On a page two are
        // enough, one for either end. This also keeps the divisor below from being zero.
        if (shapes.size() < (relative ? 2 : 3))
            return S_OK;
        const auto start = [across](const QRectF &r) { return across ? r.left() : r.top(); };
        const auto length = [across](const QRectF &r) { return across ? r.width() : r.height(); };
        // Shapes are laid out in the order in which they start. The stable sort keeps the order of
        // the range for those that start at the same place.
        std::stable_sort(shapes.begin(), shapes.end(),
            [&](const Placed &a, const Placed &b) { return start(a.seen) < start(b.seen); });
        const QRectF frame = relative ? pageRect(page) : around(shapes);
        double taken = 0;
        for (const Placed &s : qAsConst(shapes))
            taken += length(s.seen);
        // Widths of 1000, 2000 and 1000 in a frame of 10000 leave 6000 for two gaps of 3000, so
        // the shapes start at 0, 4000 and 9000. When the shapes need more room than the frame has,
        // the gap is negative and they overlap evenly.
        const double gap = (length(frame) - taken) / (shapes.size() - 1);
        KTransToolGuard step = begin("Distribute");
        double at = start(frame);
        for (const Placed &s : qAsConst(shapes)) {
            moveBy(s, across ? QPointF(at - s.seen.left(), 0) : QPointF(0, at - s.seen.top()));
            at += length(s.seen) + gap;
        }
        step.done = 1;
        return S_OK;
    }

private:
    // The seen box is measured before the first shape moves, so the calculation does not depend on
    // what the moves bring about.
    struct Placed {
        ShapeVisual *visual;
        QRectF seen;
    };

    // Assigning this converts to the wanted base, whose address may differ from that of the
    // object. The added reference belongs to the caller.
    template <class I> HRESULT face(I **out)
    {
        *out = this;
        AddRef();
        return S_OK;
    }

    IKTransactionTool *tool() const { return m_control->getTransactionTool(); }
    // The guard is built directly in the caller's variable, so the step lasts until the calling
    // method ends.
    KTransToolGuard begin(const char *name) const { return { tool(), name }; }

    /// Without connectors that follow their shapes, unless nothing else is there.
    QList<Placed> placed(IKShapeRange *range) const
    {
        QList<Placed> result;
        const QList<AbstractShape *> all = shapesOf(range);
        // Mixed with other shapes, docked connectors are left out, as they would be moved twice. A
        // range of nothing else is arranged like any other.
        const bool areAlone = std::all_of(all.begin(), all.end(), isDockedConnector);
        for (AbstractShape *shape : all) {
            ShapeVisual *visual = m_control->visualOf(shape);
            // Locked shapes are left out altogether, so they have no part in the common frame or
            // the gaps either.
            if (visual && !shape->testLock(LockMove) && (areAlone || !isDockedConnector(shape)))
                result.append({ visual, seenRect(visual) });
        }
        return result;
    }

    static QRectF around(const QList<Placed> &shapes)
    {
        QRectF box;
        for (const Placed &s : shapes)
            box = box.isNull() ? s.seen : box.united(s.seen);
        return box;
    }

    // An empty page stands for the whole area of the tree. Without a visual the result is a null
    // rectangle.
    QRectF pageRect(const RECT &page) const
    {
        if (!page.isEmpty())
            return RECT2QRect(page);
        const AbstractVisual *tree = m_control->getVisual();
        return tree ? tree->rect() : QRectF();
    }

    // A shape that is in place already is not written to.
    static void moveBy(const Placed &shape, const QPointF &way)
    {
        if (!way.isNull())
            shape.visual->setAnchorOffset(shape.visual->getAnchorRect().topLeft() + way);
    }

    // Mirrors shapes in place. A shape leaning 30 degrees to the right has to lean 30 to the left
    // afterwards, so the angle is negated along with the flip.
    HRESULT flip(IKShapeRange *range, bool across)
    {
        KTransToolGuard step =
            across ? begin("Flip Horizontal") : begin("Flip Vertical");
        constexpr unsigned hints = ChangeHint::Flip | ChangeHint::Rotation;
        for (AbstractShape *shape : shapesOf(range)) {
            if (!shape->canRotate())
                continue;
            // The two notifications enclose the flip and the angle together and must carry the
            // same hints, so listeners hear of one change and not of a half-mirrored state.
            shape->notifyModelChanging(hints);
            mirrorShape(shape, across);
            // The mirror turns the other way.
            if (shape->rotation() != 0)
                shape->setRotation(PositiveFixedAngle(-shape->rotation().value()));
            shape->notifyModelChanged(hints);
            // Connectors are brought up to date last, when the shape has its final flip and angle.
            KConnectHelper2::UpdateAllConnections(shape);
        }
        step.done = 1;
        return S_OK;
    }

    // Moves the shapes one by one, beginning with the one nearest the goal, so their order among
    // themselves is kept. With B and D of A B C D E brought to the front, D goes to 4, then B to
    // 3: A C E B D.
    HRESULT reorder(IKShapeRange *range, ZOrderCommand command)
    {
        QList<AbstractShape *> shapes = shapesOf(range);
        if (shapes.isEmpty())
            return S_OK;
        // Those that go first must not be overtaken by the others of the range.
        const bool up = command == ::BringToFront || command == ::BringForward;
        std::sort(shapes.begin(), shapes.end(), [up](AbstractShape *a, AbstractShape *b) {
            return up ? a->getIndex() > b->getIndex() : a->getIndex() < b->getIndex();
        });
        KTransToolGuard step = begin("Order");
        int limit = -1;
        AbstractModel *parent = nullptr;
        for (AbstractShape *shape : qAsConst(shapes)) {
            if (shape->getParent() != parent) {
                parent = shape->getParent();
                // Upwards the limit is the last place, downwards the first one above the
                // background.
                limit = up ? parent->getChildCount() - 1 : firstShape(parent);
            }
            // The index is read just before the move, because earlier moves may have shifted it.
            const int at = shape->getIndex();
            int to = limit;
            if (command == ::BringForward)
                to = qMin(at + 1, limit);
            else if (command == ::SendBackward)
                to = qMax(at - 1, limit);
            if (to != at)
                parent->moveChild(at, to);
            // The next shape must stop beside this one. With the two topmost of five brought
            // forward, index 4 stays and the limit falls to 3, so index 3 stays too instead of
            // changing places with its neighbour.
            limit = to + (up ? -1 : 1);
        }
        step.done = 1;
        return S_OK;
    }

    /// A page's background may lie below its shapes.
    static int firstShape(AbstractModel *parent)
    {
        // Children that are no shapes are passed over like backgrounds. If nothing else is there,
        // the result is the number of children.
        int index = 0;
        while (index < parent->getChildCount()) {
            auto *shape = dynamic_cast<AbstractShape *>(parent->getChild(index));
            if (shape && !shape->isBackground())
                break;
            ++index;
        }
        return index;
    }

    // Not owned: the control has to outlive the operators.
    ShapeTreeControl *m_control;
};

// A shape without a frame and one with an empty frame both give E_FAIL, which callers take as
// having nothing to paint.
HRESULT wholeText(AbstractShape *shape, IKTextRange **out)
{
    AbstractTextFrame *text = shape->textFrame();
    return text && text->HasText() ? text->GetTextRange(out) : E_FAIL;
}

/// Margins, place in the shape, and the look of each paragraph; that of the last one goes on.
void paintText(AbstractShape *from, AbstractShape *to, IKTransactionTool *tool)
{
    // Both shapes need text. If either has none, the margins and the anchoring stay as they are
    // too.
    zbase::tv_stdptr<IKTextRange> source, target;
    if (FAILED(wholeText(from, source.put())) || FAILED(wholeText(to, target.put())))
        return;
    auto *model = static_cast<AbstractTextStream *>(source->GetTextStream()), *text = static_cast<AbstractTextStream *>(target->GetTextStream());
    // When painting onto a range this guard lies within that of the format painter. For a copy
    // outside the drawing the tool is null.
    KTransToolGuard step(tool, "Apply Text Format");
    AbstractTextFrame &look = *from->textFrame(), &frame = *to->textFrame();
    // Only values that differ are written, here and for the two anchor settings.
    if (frame.textInset() != look.textInset())
        frame.setTextInset(look.textInset());
    if (frame.textAnchorType() != look.textAnchorType())
        frame.setTextAnchorType(look.textAnchorType());
    if (frame.textAnchorCenter() != look.textAnchorCenter())
        frame.setTextAnchorCenter(look.textAnchorCenter());
    for (int i = 0; i < text->GetParaCount(); ++i) {
        TxBeanGCPRange own, other;
        zbase::tv_stdptr<IKTextRange> one, written;
        // With two paragraphs in the source and four in the target, these take their look from
        // paragraphs 0, 1, 1 and 1.
        model->GetCurTextPara(qMin(i, model->GetParaCount() - 1), nullptr, &own);
        text->GetCurTextPara(i, nullptr, &other);
        source->GetRange(own.start, own.length, one.put());
        target->GetRange(other.start, other.length, written.put());
        // What is applied is whatever was picked up last, so the two calls must stay together. A
        // paragraph whose look cannot be picked up leaves its target unchanged.
        if (KTextFormatPainter::pickUp(one.get()) == S_OK)
            KTextFormatPainter::apply(written.get(), tool);
    }
    step.done = 1;
}

/// The look of a shape: what its formats say, not its form, place or text.
class FormatBrush : public IKShapeFormatBrush {
    Z_MAP_BEGIN(FormatBrush)
    Z_ITEM(IKShapeFormatBrush)
    Z_MAP_END
public:
    explicit FormatBrush(ShapeTreeControl *control)
        : m_control(control)
    {
    }
    // The first shape of the range gives the look. An empty range returns S_FALSE and keeps what
    // was picked up before.
    HRESULT PickUp(IKShapeRange *range) override
    {
        const QList<AbstractShape *> shapes = shapesOf(range);
        return shapes.isEmpty() ? S_FALSE : PickUpShape(shapes.first());
    }
    HRESULT PickUpShape(IKShape *shape) override
    {
        // One that is in no drawing is a copy already.
        if (!shapeOf(shape)->getParent()) {
            m_source = zbase::tv_stdptr<IKShape>(shape);
            return S_OK;
        }
        // The copy keeps the look as it was at this moment, whatever happens to the shape later.
        // If copying fails, the earlier source is gone as well and the brush is empty.
        m_source = copyForPainter(shapeOf(shape));
        return m_source ? S_OK : E_FAIL;
    }
    // The whole range is one undo step. An empty brush returns before the step begins.
    HRESULT Apply(IKShapeRange *range) override
    {
        if (isEmpty())
            return S_FALSE;
        KTransToolGuard step(m_control->getTransactionTool(), "Format Painter");
        for (AbstractShape *shape : shapesOf(range))
            paint(shape);
        step.done = 1;
        return S_OK;
    }
    HRESULT ApplyToShape(IKShape *shape) override
    {
        if (isEmpty())
            return S_FALSE;
        KTransToolGuard step(m_control->getTransactionTool(), "Format Painter");
        paint(shapeOf(shape));
        step.done = 1;
        return S_OK;
    }
    bool isEmpty() const override { return !m_source; }

private:
    void paint(AbstractShape *shape)
    {
        // A group passes the look on to its members, down through nested groups, and takes nothing
        // itself.
        if (const auto *group = dynamic_cast<const GroupShape *>(shape)) {
            for (int i = 0; i < group->childCount(); ++i)
                paint(group->childAt(i));
            return;
        }
        const AbstractShape *source = shapeOf(m_source.get());
        constexpr unsigned hints = ChangeHint::Fill | ChangeHint::Outline | ChangeHint::Effects | ChangeHint::ThreeD;
        shape->notifyModelChanging(hints);
        // What the source does not set is removed from the target. Otherwise an old fill or effect
        // of the target would remain and the two would not look alike.
        const auto take = [](bool has, auto set, auto remove) { has ? set() : remove(); };
        take(
            source->hasStyle(), [&] { shape->setStyle(source->style()); }, [&] { shape->removeStyle(); });
        take(
            source->hasFillProp(), [&] { shape->setFill(source->fillProp()); }, [&] { shape->removeFill(); });
        // A box has no arrow heads to give.
        const Outline ends = source->isConnector() || source->geometryType() == ShapeLine ? Outline() : arrowHeadsOf(shape->outlineProp());
        // The target's arrow heads had to be read before this line, which replaces or removes the
        // outline that holds them.
        take(
            source->hasOutlineProp(), [&] { shape->setOutline(source->outlineProp()); },
            [&] { shape->removeOutline(); });
        // Puts the target's own arrow heads back: an arrow painted from a red box turns red and
        // stays an arrow. After a line or connector as the source, ends is null and that shape's
        // heads are kept.
        if (!ends.isNull())
            shape->setOutline(mergeOutLine(ends, shape->outlineProp()));
        take(
            source->hasEffectsProp(), [&] { shape->setEffects(source->effectsProp()); },
            [&] { shape->removeEffects(); });
        take(
            source->hasScene3D(), [&] { shape->setScene3D(source->scene3D()); }, [&] { shape->removeScene3D(); });
        take(
            source->hasShape3D(), [&] { shape->setShape3D(source->shape3D()); }, [&] { shape->removeShape3D(); });
        shape->notifyModelChanged(hints);

        // Text comes after the notification, since the hints above speak of the shape's formats
        // and not of its text.
        paintText(shapeOf(m_source.get()), shape, m_control->getTransactionTool());
    }

    ShapeTreeControl *m_control;
    // Either a copy or a shape that was handed in without a parent. Null means that nothing has
    // been picked up.
    zbase::tv_stdptr<IKShape> m_source;
};

}

// Follows the first member of nested groups down to a shape that has a look of its own. A group
// without members is copied as it is.
zbase::tv_stdptr<IKShape> copyForPainter(AbstractShape *shape)
{
    // A group looks like its members.
    if (const auto *group = dynamic_cast<const GroupShape *>(shape); group && group->childCount())
        return copyForPainter(group->childAt(0));
    zbase::tv_stdptr<IKShape> copy;
    // An empty pointer tells the caller that there is no copy; the brush turns it into E_FAIL.
    if (FAILED(shape->Clone(copy.put())))
        return {};
    // A group fill refers to the group around the shape, which the copy does not have. The fill is
    // therefore resolved on the original and written to the copy as its own.
    if (shape->fillProp().type() == FillGroup)
        shapeOf(copy.get())->setFill(Imp_Helper::GetFillFormatImp(shape)->_getFill(shape));
    // Outside of its drawing the text inherits nothing.
    paintText(shape, shapeOf(copy.get()), nullptr);
    return copy;
}

IKShapeOp *createShapeOp(ShapeTreeControl *control)
{
    return zbase::KComObject<ShapeOp>::create(control);
}

// The brush starts empty, so applying it gives S_FALSE until something has been picked up.
IKShapeFormatBrush *createShapeFormatBrush(ShapeTreeControl *control)
{
    return zbase::KComObject<FormatBrush>::create(control);
}
