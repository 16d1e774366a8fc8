/*
 * Merges the areas of several shapes into one or more new outlines. mergeShapes brings all areas
 * into the frame of the first shape, the target, and lets merge compute the pieces before anything
 * in the model changes. Then it clones the target until there is a shape for each piece, tells the
 * heirs, removes the rest and writes geometry and place. The order matters: clones must be taken
 * from the unchanged target, and the group is tidied last.
 */
#include "core/edit/merge_shapes.h"

#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/area_work.h"
#include "core/edit/grouping.h"
#include "core/edit/regions.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_target.h"

namespace drawing {

namespace {

/// Nothing of it is seen but its letters.
bool isTextAlone(const ShapeVisual *visual)
{
    const AbstractShape *shape = visual->coreShape();
    const AbstractTextFrame *text = shape->textFrame();
    return text && text->hasText() && !shape->isPicture() && (shape->isTextBox() || !shape->isPlaceholder())
        && !visual->fill().isVisible() && !visual->outline().isVisible();
}

/// The filled area as people see it, in the shape's own frame, in twips.
QPainterPath areaOf(const ShapeVisual *visual, AreaWork &work)
{
    // Letters without any area, such as blanks, fall through to the geometry below.
    if (isTextAlone(visual) && visual->textFrameVisual()) {
        QPainterPath letters;
        for (const QPainterPath &path : visual->textFrameVisual()->getEffectTextPaths(nullptr, true, 0).paths)
            letters = work.united(letters, path);
        if (!letters.isEmpty())
            return letters;
    }
    QPainterPath filled, all;
    for (const PainterPathItem &item : visual->geometry2D().paths(visual->rect().size() * EmuPerTwip, {}, 1 / EmuPerTwip)) {
        all.addPath(item.path);
        if (item.fill)
            filled = filled.isEmpty() ? item.path : work.united(filled, item.path);
    }
    // A form with no filled part, such as an open line, counts with all its paths.
    return filled.isEmpty() ? all : filled;
}

// Needs at least one area. An empty result gives no pieces at all.
std::vector<QPainterPath> merge(const std::vector<QPainterPath> &areas, MergeShapes how, AreaWork &work)
{
    std::vector<QPainterPath> pieces;
    if (how == MergeShapes::Fragment) {
        // A region may consist of separate islands, and each becomes a piece of its own.
        for (const PainterPathWithDepth &region : regionsOf(areas, work)) {
            for (const QPainterPath &island : splitIntoPieces(region.path, work))
                pieces.push_back(island);
        }
        return pieces;
    }
    QPainterPath result = areas.front();
    if (how == MergeShapes::Combine) {
        result = {};
        for (const PainterPathWithDepth &region : regionsOf(areas, work)) {
            // Odd depths stay: where two shapes overlap the depth is 2 and a hole is left, where
            // three do it is 3 and the area is filled.
            if (region.depth % 2)
                result.addPath(region.path);
        }
    }
    // Works from the first area on, so Subtract takes all the others away from the first shape.
    for (size_t i = 1; i < areas.size() && how != MergeShapes::Combine; ++i) {
        result = how == MergeShapes::Unite  ? work.united(result, areas[i])
            : how == MergeShapes::Intersect ? work.intersected(result, areas[i])
                                            : work.subtracted(result, areas[i]);
    }
    if (!result.isEmpty())
        pieces.push_back(result);
    return pieces;
}

/// The part of the picture that the piece covered.
void crop(AbstractShape *shape, const QRectF &piece, const QSizeF &whole)
{
    RelativeRectangle rest = shape->picture().sourceRectangle();
    // Share of the picture per unit of the shape, taken before the edges change. With 0.1 cut off
    // left and right and a width of 200 it is 0.004; a piece from 50 to 150 then has 0.3 cut off
    // on both sides.
    const double width = (1 - rest.left - rest.right) / whole.width(), height = (1 - rest.top - rest.bottom) / whole.height();
    rest.left += piece.left() * width;
    rest.right += (whole.width() - piece.right()) * width;
    rest.top += piece.top() * height;
    rest.bottom += (whole.height() - piece.bottom()) * height;
    shape->mutablePicture().setSourceRectangle(rest);
    shape->setLock(LockAspect, true);
}

/// What its letters looked like.
struct LetterLook {
    Fill fill;
    Outline line;
    EffectList effects;

    // Copies the look out of the text, since giveTo removes the text frame.
    explicit LetterLook(AbstractTextFrame *text)
    {
        const auto font = wholeText(text).font();
        fill = font->GetTextFill();
        line = font->GetTextOutline();
        effects = font->GetTextEffects();
    }
    void giveTo(AbstractShape *shape) const
    {
        shape->removeChild(shape->textFrame());
        shape->setFill(fill);
        // Without an outline on the letters the shape keeps the one it has.
        if (!line.isNull())
            shape->setOutline(line);
        shape->setEffects(effects);
    }
};

}

// A common parent is required because mergeShapes removes and adds through the parent of the first
// shape.
bool canMergeShapes(const QList<AbstractShape *> &shapes)
{
    if (shapes.size() < 2)
        return false;
    for (AbstractShape *shape : shapes) {
        if (shape->isGroupShape() || shape->isConnector() || shape->hasGraphicData() || shape->isOleObjectShape()
            || shape->isControlShape() || shape->isBackground() || shape->getParent() != shapes.first()->getParent())
            return false;
    }
    return true;
}

std::optional<QList<AbstractShape *>> mergeShapes(ShapeTreeControl *control, const QList<AbstractShape *> &shapes, MergeShapes how)
{
    constexpr int Changed = ChangeHint::Geometry | ChangeHint::Fill;
    AbstractShape *target = shapes.first();
    AbstractModel *parent = target->getParent();
    GroupShape *group = target->parentGroup();
    AreaWork work;
    std::vector<QPainterPath> areas;
    QTransform toLayer;
    for (AbstractShape *shape : shapes) {
        const ShapeVisual *visual = control->visualOf(shape);
        if (!visual)
            return QList<AbstractShape *>();
        // All as the first one sees them: the pieces turn and flip as it does.
        const QTransform place = visual->calcTransFromCurrent2Layer();
        if (shape == target)
            toLayer = place;
        // From the shape to the layer and from there into the target's frame. toLayer is set by
        // then, as the target comes first in the list.
        areas.push_back(shape == target ? areaOf(visual, work) : (place * toLayer.inverted()).map(areaOf(visual, work)));
    }
    constexpr size_t MostPieces = 2000; // each becomes a shape
    const std::vector<QPainterPath> pieces = merge(areas, how, work);
    // The bare braces mean no answer, unlike an empty list. The model is still untouched here.
    if (work.isGivenUp() || pieces.size() > MostPieces)
        return {};
    // Size and letters are read now, before the target gets its new form or goes.
    const QSizeF whole = control->visualOf(target)->rect().size();
    std::optional<LetterLook> letters;
    if (isTextAlone(control->visualOf(target)))
        letters.emplace(target->textFrame());

    // A placeholder stands for one thing: several pieces are shapes of their own.
    const bool keepsTarget = !pieces.empty() && (pieces.size() == 1 || !target->isPlaceholder() || target->isPicture() || target->hasMedia());
    QList<AbstractShape *> made;
    if (keepsTarget)
        made.append(target);
    while (made.size() < int(pieces.size())) {
        zbase::tv_stdptr<IKShape> copy;
        if (FAILED(target->Clone(copy.put())))
            return QList<AbstractShape *>();
        shapeOf(copy.get())->setNameValue({}); // the name stands for one
        parent->addChild(shapeOf(copy.get()));
        made.append(shapeOf(copy.get()));
    }
    // Told before the removal below, so former shape and heirs are all in the tree.
    if (made.size() > 1)
        tellHeirs({ target }, made);
    for (AbstractShape *shape : shapes) {
        if (shape != target || !keepsTarget)
            parent->removeChild(shape);
    }
    for (int i = 0; i < made.size(); ++i) {
        AbstractShape *shape = made[i];
        const QPainterPath &piece = pieces[size_t(i)];
        QRectF box = piece.boundingRect();
        // Made before the geometry changes and gone at the end of this round, so it spans the new
        // form and the new place.
        const KConnectionSiteKeeper keeper(shape);
        shape->notifyModelChanging(Changed);
        Geometry2D geometry;
        geometry.setPath(smoothPolylines(piece));
        shape->setGeometry2D(geometry);
        if (shape->isPicture())
            crop(shape, box, whole);
        if (letters) {
            letters->giveTo(shape);
        } else if (AbstractTextFrame *text = shape->textFrame()) {
            // Keeps the text from resizing the piece.
            text->setAutoFit(TextAutoFit::None);
            text->setTextWrap(TextWrapEnum::Square);
        }
        shape->notifyModelChanged(Changed);
        // The anchor is the box before turning, so only its middle is mapped and its size stays.
        // If the target is 200 x 100 and turned by 90 degrees about (300, 300), its right half
        // gets its middle at (300, 350).
        box.moveCenter(toLayer.map(box.center()));
        if (ShapeVisual *visual = control->visualOf(shape))
            visual->setAnchorRect(box);
    }
    // Two members merged into one leave a group of one, which is taken apart here.
    tidyGroup(group);
    return made;
}

}
