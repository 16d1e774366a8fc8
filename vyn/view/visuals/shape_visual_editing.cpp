// Moving and sizing shapes: what they contain and what is embedded in them follows.
#include "core/base/units.h"
#include "core/drawing/control_object.h"
#include "core/drawing/group_shape.h"
#include "core/text/kept_lines.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/view/visuals/shape_visual.h"

#include <cmath>

using drawing::TextAutoFit;

// Goes down recursively: a single shape hands the size to its control, a group scales the sizes of
// its members. The factors come from the extents that the group still has in the model, so a group
// needs this call before its own size changes.
void resizeOleControls(drawing::AbstractShape *shape, const QSizeF &size)
{
    const auto *group = dynamic_cast<drawing::GroupShape *>(shape);
    if (!group) {
        if (IKControlObject *control = shape->control())
            control->SetExtent(size.toSize());
        return;
    }
    const QSizeF former = group->extents() / EmuPerTwip;
    // A group without width or height gets the factor 1 in that direction instead of a division by
    // zero. From 2000 by 1000 twips to 3000 by 1000, sx is 1.5 and sy is 1.
    const double sx = former.width() > 0 ? size.width() / former.width() : 1;
    const double sy = former.height() > 0 ? size.height() / former.height() : 1;
    for (AbstractModel *child : group->children()) {
        auto *member = dynamic_cast<drawing::AbstractShape *>(child);
        if (!member || !member->isControlShape())
            continue;
        // One that lies on its side grows in width with the height of the group.
        const double turn = std::fmod(std::fabs(member->rotation().degree()), 180);
        const bool onSide = turn >= 45 && turn < 135;
        const QSizeF own = member->extents() / EmuPerTwip;
        // For a member on its side the factors change places: with sx 2 and sy 1, one of 100 by 50
        // gets 100 by 100.
        resizeOleControls(member, { own.width() * (onSide ? sy : sx), own.height() * (onSide ? sx : sy) });
    }
}

void VynIndividualShapeVisual::setAnchorRect(const QRectF &rect)
{
    const drawing::AbstractShape *shape = coreShape();
    constexpr double Same = 0.01; // EMU
    const auto differs = [](double a, double b) { return std::fabs(a - b) >= Same; };
    // Leaves the model alone when it already holds this place. The rectangle is in twips and the
    // model in EMU, hence the tolerance for rounding. Children of groups and shapes without a
    // transform are set in any case.
    if (!shape->isChildShape() && shape->hasTransform2D() && !differs(rect.x() * EmuPerTwip, shape->offset().x())
        && !differs(rect.y() * EmuPerTwip, shape->offset().y()) && !differs(rect.width() * EmuPerTwip, shape->extents().width())
        && !differs(rect.height() * EmuPerTwip, shape->extents().height()))
        return;
    ShapeVisual::setAnchorRect(rect);
    resizeOleControls(coreShape(), rect.size());
}

void VynIndividualShapeVisual::setAnchorOffset(const QPointF &offset)
{
    ShapeVisual::setAnchorOffset(offset);
}

void VynIndividualShapeVisual::setAnchorSize(const QSizeF &size)
{
    ShapeVisual::setAnchorSize(size);
    resizeOleControls(coreShape(), size);
}

void VynGroupShapeVisual::setAnchorRect(const QRectF &rect)
{
    const QSizeF former = getAnchorRect().size();
    const bool isNarrower = rect.width() < former.width() || rect.height() < former.height();
    // Has to be made while the members still have their old size, and restored after the base has
    // changed it. If neither side shrinks, it gets nothing to keep.
    const KeptLines lines(isNarrower ? getSubVisuals() : QList<AbstractVisual *>());
    // First, since the controls grow by the ratio of the new size to the old one.
    resizeOleControls(coreShape(), rect.size());
    GroupShapeVisual::setAnchorRect(rect);
    lines.restore();
}

void VynIndividualShapeVisual::updateChildInfo(drawing::ShapeChangeHint hint)
{
    drawing::AbstractTextframeVisual *text = vynShape()->hasTable() ? nullptr : textFrameVisual();
    if (!text)
        return;
    drawing::AbstractTextFrame *frame = text->getTextFrame();
    keepSizeOfBentText(frame);
    const TextAutoFit fit = frame->autoFit();
    // Whoever makes a text narrower wants more lines; a label stays in one when its map becomes smaller.
    if (hint == drawing::ShapeChangeHint::OwnSize && !vynShape()->isInvalidTextFrame() && fit == TextAutoFit::ShapeToText
        && frame->textWrap() != drawing::TextWrapEnum::Square)
        frame->setTextWrap(drawing::TextWrapEnum::Square);
    // With ShapeToText an empty text is not fitted, so that the shape keeps the size it was given.
    if (fit == TextAutoFit::ShrinkText || (fit == TextAutoFit::ShapeToText && text->hasText()))
        text->autoFit(0);
}

void VynIndividualShapeVisual::autoFitText()
{
    drawing::AbstractTextframeVisual *text = textFrameVisual();
    if (text && text->getTextFrame()->autoFit() != TextAutoFit::None)
        text->autoFit(0);
}

// A side handle changes one direction only, whatever the flags say. With horizontal text and flags
// 6, the right handle leaves 2, which lacks Height, so the fit stays and the result is false. The
// bottom handle leaves 4: the fit ends and the wrap is not touched. A handle that is none of the
// four sides keeps 6, so the fit ends and the text is set to wrap as well.
bool VynIndividualShapeVisual::removeAutoFit(int flags, int handle)
{
    constexpr int Width = 2, Height = 4;
    if (handle == HitRight || handle == HitLeft)
        flags &= ~Height;
    if (handle == HitTop || handle == HitBottom)
        flags &= ~Width;
    drawing::AbstractTextFrame *frame = vynShape()->textFrame();
    if (!frame || frame->autoFit() != TextAutoFit::ShapeToText)
        return false;
    // The shape follows its text in the direction in which lines are added.
    const bool horizontal = frame->verticalType() == drawing::TextVerticalType::Horizontal;
    if (!(flags & (horizontal ? Height : Width)))
        return false;
    frame->setAutoFit(TextAutoFit::None);
    if (flags & (horizontal ? Width : Height))
        frame->setTextWrap(drawing::TextWrapEnum::Square);
    return true;
}
