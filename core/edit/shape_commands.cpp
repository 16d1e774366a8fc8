/*
 * Carries out the commands for selected shapes and reports their state to buttons and fields. The
 * table kRows pairs a command's id with the test for whether it is possible and the function that
 * runs it; KCmdShapeSelection looks rows up through rowOf for both Get and Exec, so what is shown
 * as enabled and what runs follow one rule. A call builds a fresh Target from the active control,
 * and the functions below work on that. The choice of what alignment refers to and the question
 * before deleting are shared by the whole program.
 */
#include "core/edit/shape_commands.h"

#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/svg.h"
#include "core/edit/format_painter.h"
#include "core/edit/grouping.h"
#include "core/edit/merge_shapes.h"
#include "core/edit/shape_edit.h"
#include "core/edit/shape_mode.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/paint/variant_image.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"

#include <algorithm>
#include <functional>
#include <vector>

using namespace drawing;

// Walks inward from the control in the handler's user data, which must be an AbstractLayerControl
// or null, as the cast can't check it. Null comes back if there is no drawing on the way.
ShapeTreeControl *activeShapeTreeControl(ICommandHandle *handler)
{
    auto *control = reinterpret_cast<AbstractLayerControl *>(handler->GetUserData());
    ShapeTreeControl *drawing = nullptr;
    for (; control; control = control->getActiveSubLayerCtrl()) {
        // Of a chart without selected shapes on it, its own frame is meant.
        auto *found = dynamic_cast<ShapeTreeControl *>(control);
        // The outermost drawing is taken even with nothing selected; a deeper one replaces it only
        // if it has selected shapes. So a shape selected inside a chart wins over the chart, but a
        // chart alone leaves the drawing around it in charge.
        if (found && (!drawing || !found->selectedShapes().isEmpty()))
            drawing = found;
    }
    return drawing;
}

// A group says no even if its members take text; who means the members has to walk into it, as
// anyTakesText does.
bool takesText(AbstractShape *shape)
{
    return !shape->isGroupShape() && !shape->isConnector() && !shape->hasGraphicData() && !shape->isForeignFrame()
        && !shape->isPicture() && !shape->hasInk();
}

// Empty if the control has no visual or no page is found above it; naturalSize takes an empty size
// as no limit.
QRectF drawing::pageOf(ShapeTreeControl *control)
{
    const AbstractVisual *drawing = control->getVisual();
    const AbstractVisual *page = drawing ? drawing->findStableCoordinateVisual() : nullptr;
    return page ? page->rect() : QRectF();
}

// Shrinks but never enlarges: 4000 by 2000 with at most 3000 by 3000 becomes 3000 by 1500, while
// 400 by 200 stays. The picture must have a blip atom, which resetPicture checks before it calls.
QSizeF drawing::naturalSize(const Fill &picture, const QSizeF &most)
{
    const zpt::VariantImage image = picture.blip().blipAtom()->image();
    QSizeF size(image.widthIn(zpt::LengthUnit::Twip), image.heightIn(zpt::LengthUnit::Twip));
    if (!most.isEmpty() && (size.width() > most.width() || size.height() > most.height()))
        size.scale(most, Qt::KeepAspectRatio);
    return size;
}

// While this is null, deleting asks nothing. The row of CmdDeleteObject calls it before remove,
// and a false answer ends the command with S_FALSE.
static bool (*s_mayDelete)() = nullptr;

void setDeleteQuestion(bool (*mayDelete)())
{
    s_mayDelete = mayDelete;
}

namespace {

/// What alignment refers to; one choice for the program.
enum class AlignTo { Selection, Page, Reference };
// Written by KCmdAlignTo, read by arrange and canDistribute.
AlignTo s_alignTo = AlignTo::Selection;

/// What a command works on: looked up once for each call.
struct Target {
    explicit Target(ICommandHandle *handler)
        : Target(activeShapeTreeControl(handler))
    {
    }
    explicit Target(ShapeTreeControl *drawing)
        : control(drawing)
    {
        // With no control the list stays empty and editable stays false; rowOf then refuses before
        // a test or a command can touch the null pointer.
        if (!control)
            return;
        // A list of its own, so loops over it go on undisturbed when a command changes the
        // selection.
        shapes = control->selectedShapes();
        selection = control->shapeSelection()->getShapeSelection();
        // The notes below a slide have a frame that only the notes page shows.
        editable = control->canEdit() && control->getUilControl()->GetSelectionUil();
    }
    // False for an empty selection, where std::all_of alone would say true.
    bool all(const std::function<bool(AbstractShape *)> &test) const
    {
        return !shapes.isEmpty() && std::all_of(shapes.begin(), shapes.end(), test);
    }
    bool any(const std::function<bool(AbstractShape *)> &test) const
    {
        return std::any_of(shapes.begin(), shapes.end(), test);
    }
    // One shape without the lock is enough, so a mixed selection keeps the command enabled. What
    // runs must itself pass over the locked ones, as resize does.
    bool free(ShapeLock lock) const
    {
        return any([lock](AbstractShape *s) { return !s->testLock(lock); });
    }
    KTransToolGuard step(const char *name) const { return { control->getTransactionTool(), name }; }
    void select(const QList<AbstractShape *> &chosen) const
    {
        // The first replaces the old selection and the others join it. An empty list therefore
        // leaves the selection as it is instead of clearing it.
        for (int i = 0; i < chosen.size(); ++i)
            control->shapeSelection()->selectModel(chosen[i], i ? AddToSelection : ReplaceSelection);
    }

    ShapeTreeControl *control;
    QList<AbstractShape *> shapes;
    // The live selection, in the form that the operations take. A later select changes what it
    // holds but not shapes; ungroup depends on this.
    IKShapeSelection *selection = nullptr;
    bool editable = false;
};

/// The number that the button, gallery or field behind the command holds.
int32_t argumentOf(IDataPump *arguments, const GUID *group, ULONG id)
{
    // Stays as it is if the command comes without arguments.
    ZVALUE value = NoValue;
    if (arguments)
        arguments->getParam(group, stateCode(StateValue, id), nullptr, &value);
    return int32_t(value);
}

/// The same length of all shapes in twips, or that they differ.
int32_t common(const Target &target, bool height)
{
    // NoValue also means that no shape has been measured yet, so it is the answer when all are
    // skipped.
    int32_t value = NoValue;
    for (AbstractShape *shape : target.shapes) {
        const ShapeVisual *visual = target.control->visualOf(shape);
        // Among several shapes, one that hangs between others doesn't count, as resize won't set
        // its size either. Selected alone, its length is still shown.
        if (!visual || (target.shapes.size() > 1 && hangsBetweenShapes(shape)))
            continue;
        // Rounded before comparing, so 99.6 and 100.4 twips count as the same 100 and not as
        // mixed.
        const int32_t own = qRound(height ? visual->rect().height() : visual->rect().width());
        if (value != NoValue && value != own)
            return MixedValue;
        value = own;
    }
    return value;
}

// Pictures pass, which CmdPictureShapeCrop needs: it cuts them to a form through changeForm.
bool canChangeForm(AbstractShape *shape)
{
    return !shape->isGroupShape() && !shape->isConnector() && !shape->hasGraphicData()
        && !shape->testLock(LockChangeType);
}

// A frame may exist and be empty, so having one isn't enough. The answer decides whether the menu
// shows CmdEditText or CmdAddText.
bool hasText(AbstractShape *shape)
{
    const AbstractTextFrame *text = shape->textFrame();
    return text && text->HasText();
}

// ---- Carrying out ----

HRESULT resize(const Target &target, const std::function<QSizeF(AbstractShape *, const QSizeF &)> &newSize)
{
    KTransToolGuard step = target.step("Resize Object");
    for (AbstractShape *shape : target.shapes) {
        ShapeVisual *visual = target.control->visualOf(shape);
        if (!visual || shape->testLock(LockResize) || hangsBetweenShapes(shape))
            continue;
        // newSize gets the anchor's size and its answer is stored as the anchor again, so both
        // have to be in the anchor's measure.
        const QRectF anchor = visual->getAnchorRect();
        const QSizeF size = newSize(shape, anchor.size());
        // Returning the old size is how a callback leaves a shape alone, as equalise does for
        // docked connectors. Automatic fitting then stays on too.
        if (size == anchor.size())
            continue;
        // 2 stands for a changed width and 4 for a changed height, so a change of both passes 6. A
        // side that keeps its length keeps its fitting.
        visual->removeAutoFit((size.width() != anchor.width() ? 2 : 0) | (size.height() != anchor.height() ? 4 : 0), 0);
        // The top left corner stays, so the shape grows or shrinks to the right and downwards.
        visual->setAnchorRect({ anchor.topLeft(), size });
        visual->updateChildInfo(ShapeChangeHint::OwnSize);
    }
    step.done = 1;
    return S_OK;
}

/// One side set by a number; the other follows where the proportions are locked. Lines become upright or level with 0.
HRESULT setSide(const Target &target, bool height, int twips)
{
    if (twips < 0 || twips > FurthestPlace * TwipsPerPoint)
        return E_INVALIDARG;
    return resize(target, [=](AbstractShape *shape, const QSizeF &now) {
        const double old = height ? now.height() : now.width();
        // From or to a length of 0 there is no proportion to follow, so the factor is 1 and the
        // other side keeps its length.
        const double factor = old > 0 && twips > 0 ? twips / old : 1;
        // With the proportions locked, a shape of 200 by 100 set to a height of 50 gets the factor
        // 0.5 and becomes 100 by 50; unlocked it becomes 200 by 50.
        const double other = (height ? now.width() : now.height()) * (shape->testLock(LockAspect) ? factor : 1);
        return height ? QSizeF(other, twips) : QSizeF(twips, other);
    });
}

HRESULT equalise(const Target &target, bool width, bool height)
{
    // The last one selected is the model. Connectors are as long as their way.
    const auto last = std::find_if_not(target.shapes.rbegin(), target.shapes.rend(), isDockedConnector);
    // The search runs from the back and passes over docked connectors. If there is nothing else,
    // the last one serves as the model after all.
    const ShapeVisual *model = target.control->visualOf(last == target.shapes.rend() ? target.shapes.last() : *last);
    if (!model)
        return E_FAIL;
    const QSizeF size = model->getAnchorRect().size();
    return resize(target, [=](AbstractShape *shape, const QSizeF &now) {
        if (isDockedConnector(shape))
            return now;
        const QSizeF wanted(width ? size.width() : now.width(), height ? size.height() : now.height());
        // Proportions can be kept only while one side is asked for; with both, the model's size
        // wins over the lock. An empty size is left out because the next line divides by its
        // sides.
        const bool keepsRatio = width != height && shape->testLock(LockAspect) && !now.isEmpty();
        // With widths made equal, a locked shape of 300 by 200 and a model 150 wide gives the
        // factor 0.5, so 150 by 100.
        return keepsRatio ? now * (width ? wanted.width() / now.width() : wanted.height() / now.height()) : wanted;
    });
}

HRESULT turn(const Target &target, double degrees)
{
    KTransToolGuard step = target.step("Rotate Object");
    for (AbstractShape *shape : target.shapes) {
        // canTurn asks for just one shape that can rotate, so the others may still be in the list.
        if (!shape->canRotate())
            continue;
        shape->notifyModelChanging(ChangeHint::Rotation);
        turnTo(*shape, PositiveFixedAngle::fromDegree(shape->rotation().degree() + degrees));
        shape->notifyModelChanged(ChangeHint::Rotation);
        // Comes after the turn, because the connectors have to follow the places where the shape
        // is now.
        KConnectHelper2::UpdateAllConnections(shape);
    }
    step.done = 1;
    return S_OK;
}

HRESULT remove(const Target &target)
{
    // The drawing and the controls around it can each forbid deleting. This is asked before the
    // step begins, so a refusal changes nothing.
    for (AbstractLayerControl *c = target.control; c; c = c->getSupLayerControl()) {
        if (!c->canDeleteSelection())
            return S_FALSE;
    }
    KTransToolGuard step = target.step("Delete Shape");
    // A single chart or table is first asked to remove what is selected inside it. Only if it had
    // nothing to remove does the shape itself go.
    auto *inner = target.shapes.size() == 1 ? dynamic_cast<IShapeContent *>(target.shapes.first()->getGraphicData()) : nullptr;
    if (inner && inner->removeSelected()) {
        step.done = 1;
        return S_OK;
    }
    // Done before shapes vanish, so that the selection doesn't hold on to them. The loop below
    // still has its own list.
    target.control->shapeSelection()->clearSelectionContent();
    zbase::tv_stdptr<IKOpWorkSpace> space;
    target.control->getWorkSpace(0, 0, space.put());
    // The program may delete the whole list at once; otherwise it is offered the shapes one by
    // one, and those it doesn't handle are removed here.
    if (space && space->DeleteShapes(target.shapes) == S_OK) {
        step.done = 1;
        return S_OK;
    }
    QList<AbstractShape *> fresh;
    for (AbstractShape *shape : target.shapes) {
        // The program may leave an empty one in its place, which goes next.
        ShapeTree *tree = shape->shapeTree();
        // Read before deleting, since the shape can't be asked for its place afterwards.
        const int index = shape->getIndex(), count = tree->childCount();
        const bool isOuter = !shape->isChildShape();
        if (space && space->DeleteShape(shape) != NotHandled) {
            // An unchanged count means that something took the shape's place: with 5 children,
            // index 2 deleted and still 5 left, child 2 is the new one and gets selected. Members
            // of groups are left out, as the count is that of the tree's own children.
            if (isOuter && tree->childCount() == count)
                fresh.append(static_cast<AbstractShape *>(tree->getChild(index)));
            continue;
        }
        // Must be asked before removeChild, which takes the shape out of the group that tidyGroup
        // then looks after.
        GroupShape *group = shape->parentGroup();
        shape->getParent()->removeChild(shape);
        tidyGroup(group);
    }
    target.select(fresh);
    step.done = 1;
    return S_OK;
}

HRESULT group(const Target &target)
{
    zbase::tv_stdptr<IKShapeGroupOp> op;
    target.control->getShapeOp()->GetGroupOp(op.put());
    zbase::tv_stdptr<IKShape> made;
    const HRESULT result = op->Group(target.selection, made.put(), nullptr, nullptr);
    // Only a group that was made gets selected; after a failure the shapes stay selected, and the
    // caller gets the result.
    if (SUCCEEDED(result))
        target.select({ shapeOf(made.get()) });
    return result;
}

/// The selected ones; where only members are selected, those around them.
QList<AbstractShape *> groupsOf(const Target &target)
{
    QList<AbstractShape *> groups;
    // One selected group is enough to mean the selected ones themselves; plain shapes beside it
    // then drop out below, and their own parents aren't touched.
    const bool hasGroup = target.any([](AbstractShape *shape) { return shape->isGroupShape(); });
    for (AbstractShape *shape : target.shapes) {
        AbstractShape *group = hasGroup ? shape : shape->parentGroup();
        // Members of the same group lead to it several times, so it is added once. Locked groups
        // are left out, and if nothing remains, CmdUnGroup is disabled.
        if (group && group->isGroupShape() && !group->testLock(LockGroup) && !groups.contains(group))
            groups.append(group);
    }
    return groups;
}

HRESULT ungroup(const Target &target)
{
    // Has to come first: Ungroup works on the live selection, which may so far hold just members
    // of the groups.
    target.select(groupsOf(target));
    zbase::tv_stdptr<IKShapeGroupOp> op;
    target.control->getShapeOp()->GetGroupOp(op.put());
    return op->Ungroup(target.selection, target.control->getDrawingSession());
}

HRESULT reorder(const Target &target, ULONG id)
{
    zbase::tv_stdptr<IKShapeZOrderOp> op;
    target.control->getShapeOp()->GetZOrderOp(op.put());
    // Whatever isn't one of the first three ids sends backward, so this must be called with the
    // four order commands alone.
    return id == CmdBringToFront ? op->BringToFront(target.selection)
        : id == CmdSendToBack   ? op->SendToBack(target.selection)
        : id == CmdBringForward  ? op->BringForward(target.selection)
                         : op->SendBackward(target.selection);
}

HRESULT nudge(const Target &target, ULONG id)
{
    const ULONG key = id == CmdNudgeUp ? KeyUpArrow
        : id == CmdNudgeDown           ? KeyDownArrow
        : id == CmdNudgeLeft           ? KeyLeft
                                    : KeyRight;
    // Goes the way of an arrow key, so the command moves shapes just as the keyboard does. The
    // selection's handler is there, because Target counts as editable only with one.
    return target.control->getUilControl()->GetSelectionUil()->OnKeyboard(KeyDown, key, 0);
}

HRESULT flip(const Target &target, bool across)
{
    zbase::tv_stdptr<IKShapeTransformOp> op;
    target.control->getShapeOp()->GetTransformOp(op.put());
    return across ? op->FlipHorizontally(target.selection) : op->FlipVertically(target.selection);
}

HRESULT arrange(const Target &target, ULONG id, int how)
{
    // A single shape can only be aligned to the page. With a reference, the last one selected stays where it is.
    const bool page = s_alignTo == AlignTo::Page || target.shapes.size() == 1;
    // The page is the default; the reference's rectangle replaces it below if that choice applies.
    RECT area = drawing::QRectF2RECT(pageOf(target.control));
    const ShapeVisual *reference = target.control->visualOf(target.shapes.last());
    const bool toReference = !page && s_alignTo == AlignTo::Reference && reference;
    // rect is in the visual's own coordinates, which may be those of a group, so it is mapped to
    // the layer first.
    if (toReference)
        area = drawing::QRectF2RECT(reference->calcTransFromCurrent2Layer().mapRect(reference->rect()));
    if (id == CmdDrawAlign) {
        if (how < AlignLefts || how > AlignBottoms)
            return E_INVALIDARG;
        zbase::tv_stdptr<IKShapeAlignOp> op;
        target.control->getShapeOp()->GetAlignOp(op.put());
        // The flag tells whether the area counts. It is false when the shapes are aligned among
        // themselves, though a rectangle is passed even then.
        return op->Align(target.selection, how, page || toReference, area);
    }
    zbase::tv_stdptr<IKShapeDistributeOp> op;
    target.control->getShapeOp()->GetDistributeOp(op.put());
    // Here the flag is set for the page alone, not for a reference.
    return op->Distribute(
        target.selection, id == CmdAlignDistributeHori ? DistributeHorizontally : DistributeVertically, page, area);
}

HRESULT merge(const Target &target, ULONG id)
{
    KTransToolGuard step = target.step("Merge Shapes");
    // The ids of the merge commands must follow one another in the order of MergeShapes, starting
    // with CmdUniteShapes, as the difference is the kind of merging.
    const std::optional<QList<AbstractShape *>> made = mergeShapes(target.control, target.shapes, MergeShapes(id - CmdUniteShapes));
    // Leaves before done is set and before the selection changes; mergeBy then tells the user.
    if (!made)
        return E_FAIL;
    target.select(*made);
    step.done = 1;
    return S_OK;
}

HRESULT changeForm(const Target &target, int type)
{
    // Connectors have a command of their own, and a line isn't offered as a form to change to.
    if (!isPresetShape(type) || isConnectorType(type) || type == ShapeLine)
        return E_INVALIDARG;
    KTransToolGuard step = target.step("Change Shape");
    for (AbstractShape *shape : target.shapes) {
        if (!canChangeForm(shape))
            continue;
        // Must exist before the geometry changes and lives until the end of this pass, so it spans
        // the change of one shape.
        const KConnectionSiteKeeper keeper(shape);
        shape->notifyModelChanging(ChangeHint::Geometry);
        shape->setPresetGeometry(PresetShapeType(type));
        shape->notifyModelChanged(ChangeHint::Geometry);
        step.done = 1;
    }
    return S_OK;
}

HRESULT changeConnector(const Target &target, int kind)
{
    // In the order of the kinds from ConnectorStraight to ConnectorCurved, because the difference
    // to the first is the index.
    constexpr PresetShapeType types[] = { ShapeStraightConnector1, ShapeBentConnector3, ShapeCurvedConnector3 };
    if (kind < ConnectorStraight || kind > ConnectorCurved)
        return E_INVALIDARG;
    KTransToolGuard step = target.step("Change Shape");
    for (AbstractShape *shape : target.shapes) {
        shape->notifyModelChanging(ChangeHint::Geometry);
        shape->setPresetGeometry(types[kind - ConnectorStraight]);
        shape->notifyModelChanged(ChangeHint::Geometry);
        // The new form needs its way between the shapes worked out again, which can happen only
        // once the geometry is set.
        KConnectHelper2::UpdateAllConnections(shape);
    }
    step.done = 1;
    return S_OK;
}

/// Back to the picture as it was inserted, to its natural size, or both.
HRESULT resetPicture(const Target &target, bool look, bool size)
{
    KTransToolGuard step = target.step("Reset Picture");
    for (AbstractShape *shape : target.shapes) {
        // A picture sits either in a property of its own or in the fill. The same question decides
        // further down where the fresh one is stored.
        const Fill old = shape->hasPictureProp() ? shape->picture() : shape->fill();
        Fill fresh = old;
        if (look) {
            // If the image has properties with a layer that holds an atom, that atom is taken as
            // the original; otherwise the present atom stays.
            IKBlipAtom *original = old.blip().hasImageProperties() ? old.blip().imageLayer().blipAtom() : nullptr;
            // A new blip takes over nothing but the image and, below, its SVG form. Effects such
            // as brightness or transparency are thereby gone.
            Blip blip(original ? original : old.blip().blipAtom());
            if (!old.blip().blipSvg().isNull())
                blip.setBlipSvg(Svg(old.blip().blipSvg().getSvgBilpAtom()));
            fresh.setBlip(blip);
            shape->notifyModelChanging(ChangeHint::Fill | ChangeHint::Effects | ChangeHint::Outline);
            shape->removeEffects();
            shape->removeOutline();
        }
        // An empty source rectangle cuts nothing off. Without this, the whole natural size would
        // be filled with a mere part of the picture.
        if (size)
            fresh.setSourceRectangle({});
        // When the look is reset, the notice went out above, because it had to come before effects
        // and outline were removed.
        if (!look)
            shape->notifyModelChanging(ChangeHint::Fill);
        shape->hasPictureProp() ? shape->setPicture(fresh) : shape->setFill(fresh);
        shape->notifyModelChanged(ChangeHint::Fill | ChangeHint::Effects | ChangeHint::Outline);
        ShapeVisual *visual = target.control->visualOf(shape);
        if (!size || !visual || !fresh.blip().blipAtom())
            continue;
        // A picture larger than the page is reduced to fit it, with its proportions kept.
        const QSizeF natural = naturalSize(fresh, pageOf(target.control).size());
        if (!natural.isEmpty())
            visual->setAnchorRect({ visual->getAnchorRect().topLeft(), natural });
    }
    step.done = 1;
    return S_OK;
}

/// The whole picture, at the size and place in which its visible part was shown.
HRESULT resetCrop(const Target &target)
{
    KTransToolGuard step = target.step("Reset Picture");
    for (AbstractShape *shape : target.shapes) {
        PictureCrop crop(shape);
        // The frame is what shows of the picture; made equal to the picture's rectangle, it cuts
        // nothing off.
        crop.frame = crop.picture;
        shape->notifyModelChanging(ChangeHint::Fill | ChangeHint::Anchor);
        crop.store(shape);
    }
    step.done = 1;
    return S_OK;
}

/// A tenth lighter or darker, or other colours for all of it.
HRESULT changeColors(const Target &target, ULONG id, int colors)
{
    constexpr double Step = 0.1;
    // Only CmdPictureColor brings a choice; for the others recolor passes 0, which isn't looked
    // at.
    if (id == CmdPictureColor && (colors < int(PictureColors::Automatic) || colors > int(PictureColors::Watermark)))
        return E_INVALIDARG;
    KTransToolGuard step = target.step("Picture Color");
    for (AbstractShape *shape : target.shapes) {
        Fill picture = pictureOf(shape);
        // havePicture is content with one picture, so shapes without any can be among the
        // selected.
        if (picture.isNull())
            continue;
        Effects &effects = picture.mutableBlip().mutableEffects();
        // Brightness and contrast share one effect. Both are read here so that changing one can
        // write the other back unchanged.
        const LuminanceEffect light = lightOf(effects);
        // The sum is held between -1 and 1 below: a brightness of 0.95 and one step more makes
        // 1.05 and is stored as 1.
        const double more = id == CmdPictureMoreBrightness || id == CmdPictureMoreContrast ? Step : -Step;
        if (id == CmdPictureColor)
            setPictureColors(effects, PictureColors(colors));
        else if (id == CmdPictureMoreBrightness || id == CmdPictureLessBrightness)
            setLight(effects, LuminanceEffect(qBound(-1.0, light.brightness + more, 1.0), light.contrast));
        else
            setLight(effects, LuminanceEffect(light.brightness, qBound(-1.0, light.contrast + more, 1.0)));
        shape->notifyModelChanging(ChangeHint::Fill);
        setPictureOf(shape, picture);
    }
    step.done = 1;
    return S_OK;
}

/// Percent.
int transparencyOf(const Fill &picture)
{
    // Without this effect the picture is opaque, which is 0 percent. An amount of 0.75 gives 25.
    const auto *opacity = picture.isNull() ? nullptr : picture.blip().effects().find<AlphaModulateFixedEffect>();
    return opacity ? qRound((1 - opacity->amount) * 100) : 0;
}

HRESULT setTransparency(const Target &target, int percent)
{
    if (percent < 0 || percent > 100)
        return E_INVALIDARG;
    KTransToolGuard step = target.step("Picture Transparency");
    for (AbstractShape *shape : target.shapes) {
        Fill picture = pictureOf(shape);
        // Shapes that already have this value are left alone. If that goes for all of them, the
        // result is S_FALSE and done stays unset.
        if (picture.isNull() || transparencyOf(picture) == percent)
            continue;
        Effects &effects = picture.mutableBlip().mutableEffects();
        // The effect holds opacity, so 30 percent is stored as 0.7. For 0 percent it is removed
        // rather than stored as 1, and transparencyOf reads that as 0 again.
        if (percent)
            effects.replaceFirst(new AlphaModulateFixedEffect(1 - percent / 100.0));
        else
            effects.removeAll(AlphaModulateFixedEffect::TypeCode);
        shape->notifyModelChanging(ChangeHint::Fill);
        setPictureOf(shape, picture);
        step.done = 1;
    }
    return step.done ? S_OK : S_FALSE;
}

/// What is left is the middle of what was seen. The ratio 16:9 is 1609.
HRESULT cropToRatio(const Target &target, int ratio)
{
    // Below 100 the width would be 0, and with two zeros at the end the height would be. The
    // height can therefore be 1 to 99.
    if (ratio < 100 || ratio % 100 == 0)
        return E_INVALIDARG;
    KTransToolGuard step = target.step("Crop Picture");
    for (AbstractShape *shape : target.shapes) {
        ShapeVisual *visual = target.control->visualOf(shape);
        const QRectF now = visual ? visual->getAnchorRect() : QRectF();
        if (now.isEmpty())
            continue;
        const QSizeF seen(ratio / 100, ratio % 100);
        const QTransform turned = ownToPage(*shape);
        // True if the shape is turned nearer to a quarter turn than to upright. The ratio is meant
        // as seen on the page, so it is swapped for the shape's own, unturned frame.
        const bool liesOnSide = std::abs(turned.m12()) > std::abs(turned.m11());
        // The largest size of that ratio inside the present one: 400 by 400 at 1609 becomes 400 by
        // 225.
        const QSizeF size = (liesOnSide ? seen.transposed() : seen).scaled(now.size(), Qt::KeepAspectRatio);
        // Less than a twip of difference counts as done, so repeating the command changes nothing.
        if (qAbs(size.width() - now.width()) < 1 && qAbs(size.height() - now.height()) < 1)
            continue;
        Fill picture = shape->hasPictureProp() ? shape->picture() : shape->fill();
        RelativeRectangle crop = picture.sourceRectangle();
        // Crop values are shares of the whole picture, so the share lost from the frame is
        // multiplied by the part that was visible, then halved for the two sides. If 400 by 400
        // becomes 400 by 225 and a tenth is already cut at top and bottom, down is 0.8 * 0.4375 /
        // 2 = 0.175, and both edges go to 0.275.
        const double across = (1 - crop.left - crop.right) * (1 - size.width() / now.width()) / 2;
        const double down = (1 - crop.top - crop.bottom) * (1 - size.height() / now.height()) / 2;
        picture.setSourceRectangle({ crop.left + across, crop.top + down, crop.right + across, crop.bottom + down });
        shape->notifyModelChanging(ChangeHint::Fill);
        shape->hasPictureProp() ? shape->setPicture(picture) : shape->setFill(picture);
        shape->notifyModelChanged(ChangeHint::Fill);
        // The centre stays, matching the equal cuts on opposite sides, so what remains visible
        // doesn't move or stretch.
        visual->setAnchorRect({ now.center() - QPointF(size.width(), size.height()) / 2, size });
        step.done = 1;
    }
    return step.done ? S_OK : S_FALSE;
}

// Ids other than the first two mean Points, so it is to be asked only for the three commands that
// have a mode.
ShapeModeKind modeOf(ULONG id)
{
    return id == CmdPictureCrop ? ShapeModeKind::Crop : id == CmdFreeRotate ? ShapeModeKind::Rotate : ShapeModeKind::Points;
}

HRESULT editText(const Target &target)
{
    auto *edit = dynamic_cast<KShapeEdit *>(target.control->getUilControl()->GetSelectionUil());
    // Fails if the selection is handled by something other than KShapeEdit.
    return edit ? edit->enterEdit(target.selection) : E_FAIL;
}

// ---- The commands ----

/// One run of a command.
struct Call {
    const GUID *group;
    ULONG id;
    OLECMDEXECOPT option;
    IDataPump *arguments;
    IKApplication *application;
    // Fetched when a command asks for it, so those without an argument don't touch the data pump.
    int argument() const { return argumentOf(arguments, group, id); }
};

// Even then rowOf demands a selection that can be edited.
bool always(const Target &) { return true; }
bool canMove(const Target &target) { return target.free(LockMove); }
bool canResize(const Target &target) { return target.free(LockResize); }
bool canEqualise(const Target &target) { return target.shapes.size() > 1 && canResize(target); }
bool canDistribute(const Target &target)
{
    // Two shapes are enough to be spread over the page; among themselves it takes three.
    return canMove(target) && target.shapes.size() > (s_alignTo == AlignTo::Page ? 1 : 2);
}
bool canTurn(const Target &target)
{
    return target.free(LockRotate) && target.any([](AbstractShape *s) { return s->canRotate(); });
}
bool canWrite(const Target &target) { return target.shapes.size() == 1 && takesText(target.shapes.first()); }
bool arePictures(const Target &target)
{
    // Stricter than havePicture: all must be picture shapes that hold a picture, while there one
    // shape with a picture is enough, and those without are skipped later.
    return target.all([](AbstractShape *s) { return s->isPicture() && hasPicture(s); });
}
bool havePicture(const Target &target) { return target.any(hasPicture); }
bool canUnite(const Target &target) { return canMergeShapes(target.shapes); }

HRESULT reorderBy(const Target &target, const Call &call) { return reorder(target, call.id); }
HRESULT nudgeBy(const Target &target, const Call &call) { return nudge(target, call.id); }
HRESULT arrangeBy(const Target &target, const Call &call) { return arrange(target, call.id, call.argument()); }
HRESULT mergeBy(const Target &target, const Call &call)
{
    const HRESULT hr = merge(target, call.id);
    // The failure is still returned after the message.
    if (FAILED(hr))
        tellUser(call.application, NamedText("These shapes can't be merged: their lines cross too often. Merge fewer or simpler ones.").text());
    return hr;
}
HRESULT recolor(const Target &target, const Call &call)
{
    return changeColors(target, call.id, call.id == CmdPictureColor ? call.argument() : 0);
}
HRESULT write(const Target &target, const Call &) { return editText(target); }
HRESULT switchMode(const Target &target, const Call &call)
{
    // The same command switches its mode on and off; from another mode it goes straight to its
    // own.
    const bool on = target.control->shapeMode() == modeOf(call.id);
    return target.control->setShapeMode(on ? ShapeModeKind::None : modeOf(call.id)) ? S_OK : E_FAIL;
}

/// When a command is possible, for a selection that isn't empty, and what it does.
constexpr struct Row {
    ULONG id;
    // Called only with an editable target that has at least one shape, so tests may use the
    // control and the first shape without asking.
    bool (*can)(const Target &);
    HRESULT (*run)(const Target &, const Call &);
    bool isForEditing = false; ///< see ShapeCommand
} kRows[] = {
    { CmdGroup, [](const Target &t) { return canGroup(t.shapes); }, [](const Target &t, const Call &) { return group(t); } },
    { CmdUnGroup, [](const Target &t) { return !groupsOf(t).isEmpty(); }, [](const Target &t, const Call &) { return ungroup(t); } },
    { CmdDeleteObject, always, [](const Target &t, const Call &) { return s_mayDelete && !s_mayDelete() ? S_FALSE : remove(t); }, true },
    { CmdFormatPainter, always,
        [](const Target &t, const Call &c) { return startFormatPainter(t.control, c.option & ExecuteUntilCancelled) ? S_OK : E_FAIL; }, true },
    { CmdBringToFront, always, reorderBy },
    { CmdSendToBack, always, reorderBy },
    { CmdBringForward, always, reorderBy },
    { CmdSendBackward, always, reorderBy },

    { CmdNudgeUp, canMove, nudgeBy },
    { CmdNudgeDown, canMove, nudgeBy },
    { CmdNudgeLeft, canMove, nudgeBy },
    { CmdNudgeRight, canMove, nudgeBy },
    { CmdDrawAlign, canMove, arrangeBy },
    { CmdAlignDistributeHori, canDistribute, arrangeBy },
    { CmdAlignDistributeVert, canDistribute, arrangeBy },
    { CmdEqualHeight, canEqualise, [](const Target &t, const Call &) { return equalise(t, false, true); } },
    { CmdEqualWidth, canEqualise, [](const Target &t, const Call &) { return equalise(t, true, false); } },
    { CmdEqualSize, canEqualise, [](const Target &t, const Call &) { return equalise(t, true, true); } },
    { CmdShapeHeight, canResize, [](const Target &t, const Call &c) { return setSide(t, true, c.argument()); }, true },
    { CmdShapeWidth, canResize, [](const Target &t, const Call &c) { return setSide(t, false, c.argument()); }, true },
    { CmdRotateLeft, canTurn, [](const Target &t, const Call &) { return turn(t, -90); } },
    { CmdRotateRight, canTurn, [](const Target &t, const Call &) { return turn(t, 90); } },
    { CmdFreeRotate, [](const Target &t) { return t.shapes.size() == 1 && canTurn(t); }, switchMode },
    { CmdExitRotate, [](const Target &t) { return t.control->shapeMode() == ShapeModeKind::Rotate; },
        [](const Target &t, const Call &) { return t.control->setShapeMode(ShapeModeKind::None) ? S_OK : E_FAIL; } },
    { CmdFlipHorizontal, canTurn, [](const Target &t, const Call &) { return flip(t, true); } },
    { CmdFlipVertical, canTurn, [](const Target &t, const Call &) { return flip(t, false); } },

    { CmdConnectorType, [](const Target &t) { return t.all([](AbstractShape *s) { return s->isConnector(); }); },
        [](const Target &t, const Call &c) { return changeConnector(t, c.argument()); } },
    { CmdChangeAutoShape, [](const Target &t) { return t.any(canChangeForm); },
        [](const Target &t, const Call &c) { return changeForm(t, c.argument()); } },
    { CmdEditPoints,
        [](const Target &t) {
            // The count comes first, so the form and the lock are asked of the one shape meant.
            return t.shapes.size() == 1 && canChangeForm(t.shapes.first()) && !t.shapes.first()->testLock(LockEditPoints);
        },
        switchMode },
    { CmdUniteShapes, canUnite, mergeBy, true },
    { CmdIntersectShapes, canUnite, mergeBy, true },
    { CmdSubtractShapes, canUnite, mergeBy, true },
    { CmdFragmentShapes, canUnite, mergeBy, true },
    { CmdHollowShapes, canUnite, mergeBy, true },
    { CmdEditText, canWrite, write },
    { CmdAddText, canWrite, write },

    { CmdPictureCrop, [](const Target &t) { return t.shapes.size() == 1 && arePictures(t); }, switchMode },
    { CmdPictureShapeCrop, arePictures, [](const Target &t, const Call &c) { return changeForm(t, c.argument()); } },
    { CmdPictureScaleCrop, arePictures, [](const Target &t, const Call &c) { return cropToRatio(t, c.argument()); } },
    { CmdPictureSetTransparency, havePicture, [](const Target &t, const Call &c) { return setTransparency(t, c.argument()); } },
    { CmdPictureResetCrop, arePictures, [](const Target &t, const Call &) { return resetCrop(t); } },
    { CmdResetPicture, arePictures, [](const Target &t, const Call &) { return resetPicture(t, true, false); } },
    { CmdResetPictureAndSize, arePictures, [](const Target &t, const Call &) { return resetPicture(t, true, true); }, true },
    { CmdResetSize, arePictures, [](const Target &t, const Call &) { return resetPicture(t, false, true); }, true },
    { CmdPictureColor, havePicture, recolor },
    { CmdPictureMoreBrightness, havePicture, recolor },
    { CmdPictureLessBrightness, havePicture, recolor },
    { CmdPictureMoreContrast, havePicture, recolor },
    { CmdPictureLessContrast, havePicture, recolor },
};

// Keeps no state between calls: one object serves the commands in kRows, and the id tells them
// apart.
class KCmdShapeSelection : public KCommandPresentation {
public:
    HRESULT Get(ULONG id, void *in, IKApplication *application, ICommandItem *item) override
    {
        const Target target(this);
        item->setEnabled(rowOf(target, id) != nullptr);
        switch (id) {
        case CmdShapeHeight:
        case CmdShapeWidth:
            // The control is asked for here because Get also runs with nothing to work on, when
            // common would have no control to use.
            item->setValue(target.control ? common(target, id == CmdShapeHeight) : NoValue);
            break;
        case CmdChangeAutoShape:
            item->setValue(target.shapes.size() == 1 ? int(target.shapes.first()->geometryType()) : NoValue);
            break;
        case CmdConnectorType:
            item->setValue(target.shapes.size() == 1 ? _getCxnStyleFrom(target.shapes.first()) : NoValue);
            break;
        case CmdPictureColor:
            // With several shapes selected, the first one speaks for all, and so it does for
            // transparency.
            item->setValue(target.shapes.isEmpty() ? NoValue : int(pictureColors(pictureOf(target.shapes.first()).blip().effects())));
            break;
        case CmdEditText:
            // Shown in turn with CmdAddText: for one shape exactly one of the two is visible, for
            // several shapes or none neither is.
            item->setVisible(target.shapes.size() == 1 && hasText(target.shapes.first()));
            break;
        case CmdAddText:
            item->setVisible(target.shapes.size() == 1 && !hasText(target.shapes.first()));
            break;
        case CmdPictureSetTransparency:
            item->setValue(target.shapes.isEmpty() ? NoValue : transparencyOf(pictureOf(target.shapes.first())));
            break;
        case CmdPictureCrop:
        case CmdFreeRotate:
        case CmdEditPoints:
            // Stays checked while the mode is on, and then a second run of the command ends it.
            item->setChecked(target.control && target.control->shapeMode() == modeOf(id));
            break;
        case CmdFormatPainter: {
            const GlobalFilterMgr *manager = target.control ? target.control->getGlobalFilterMgr() : nullptr;
            item->setChecked(manager && manager->isFormatPainterOn());
            break;
        }
        default:
            item->setVisible(true);
            break;
        }
        return S_OK;
    }

    HRESULT Exec(
        const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *application) override
    {
        const Target target(this);
        const Row *row = rowOf(target, id);
        // The test is made again, since the selection may have changed since the button was last
        // drawn. A command that isn't possible counts as not handled, not as failed.
        return row ? row->run(target, { group, id, option, arguments, application }) : HRESULT(NotHandled);
    }

private:
    /// Null when the command isn't possible now.
    static const Row *rowOf(const Target &target, ULONG id)
    {
        const auto *row = std::find_if(std::begin(kRows), std::end(kRows), [id](const Row &candidate) { return candidate.id == id; });
        // The order matters: can comes last because the tests count on a control, a shape and a
        // row that was found.
        return target.editable && !target.shapes.isEmpty() && row != std::end(kRows) && row->can(target) ? row : nullptr;
    }
};

/// One of the choices of what alignment refers to.
class KCmdAlignTo : public KCommandPresentation {
public:
    explicit KCmdAlignTo(AlignTo choice)
        : m_choice(choice)
    {
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const Target target(this);
        item->setEnabled(target.editable && !target.shapes.isEmpty());
        // Compares with the shared choice, so choosing one of the three unchecks the others the
        // next time they are asked.
        item->setChecked(s_alignTo == m_choice);
        return S_OK;
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        // The page is switched on and off by the same button.
        s_alignTo = m_choice == AlignTo::Page && s_alignTo == AlignTo::Page ? AlignTo::Selection : m_choice;
        return S_OK;
    }

private:
    const AlignTo m_choice;
};

}

HRESULT scaleSelected(ShapeTreeControl *control, double x, double y)
{
    // The control must not be null: this way doesn't pass rowOf, and resize begins its step on the
    // control at once.
    return resize(Target(control), [=](AbstractShape *shape, const QSizeF &now) {
        const bool both = shape->testLock(LockAspect);
        // With locked proportions, a factor of 1 follows the other one: 200 by 100 with x = 1 and
        // y = 2 becomes 400 by 200. If both differ from 1, each side takes its own.
        return QSizeF(now.width() * (both && x == 1 ? y : x), now.height() * (both && y == 1 ? x : y));
    });
}

HRESULT turnSelected(ShapeTreeControl *control, double degrees)
{
    // Adds to the rotation of each shape that can rotate, in one step. Here too the control must
    // not be null.
    return turn(Target(control), degrees);
}

ICommandHandle *getCmdShapeSelection()
{
    // Made at the first call and kept until the program ends, so callers get the same object and
    // must not delete it.
    static KCmdShapeSelection handler;
    return &handler;
}
ICommandHandle *getCmdRelativeToPage()
{
    static KCmdAlignTo handler(AlignTo::Page);
    return &handler;
}
ICommandHandle *getCmdNormalAlignControl()
{
    static KCmdAlignTo handler(AlignTo::Selection);
    return &handler;
}
ICommandHandle *getCmdReferenceObjectAlignControl()
{
    static KCmdAlignTo handler(AlignTo::Reference);
    return &handler;
}

const std::vector<ShapeCommand> &shapeCommands()
{
    // Built once, at the first call; the reference stays valid for later ones.
    static const std::vector<ShapeCommand> all = [] {
        std::vector<ShapeCommand> all {
            { CmdSelectObjects, getCmdSelectTool() },
            { CmdAlighRelativeToPage, getCmdRelativeToPage() },
            { CmdAlignRelativeToSlide, getCmdRelativeToPage() },
            { CmdNormalAlignControl, getCmdNormalAlignControl() },
            { CmdReferenceObjectAlignControl, getCmdReferenceObjectAlignControl() },
            { CmdChangePicture, getCmdChangePicture() },
            { CmdFillPicture, getCmdFillPicture() },
        };
        // A new row in kRows gets into the list by itself. Commands with a handler of their own
        // have to be named above.
        for (const Row &row : kRows)
            all.push_back({ row.id, getCmdShapeSelection(), row.isForEditing });
        return all;
    }();
    return all;
}
