/*
 * Turns an outline model or the paragraphs of a text frame into a diagram group on a page.
 * textToDiagram hands the frame and the shape's rectangle to makeDiagram and then swaps the shape
 * for the group; makeDiagram does the same swap itself when it fills an empty placeholder. The old
 * shape goes last, after the diagram has been applied, so a null result leaves it where it was.
 */
#include "vyn/automation/shapes/diagrams.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/find_text.h"

using namespace drawing;
using namespace drawing::smartart;

/// What lay above the text lies above the diagram, which moves as the text did.
static void takePlace(GroupShape *group, AbstractShape *target)
{
    if (const auto *placeholder = asPlaceholder(target))
        notePlaceOfDiagram(group, *placeholder->placeholder()); // as for diagrams of files
    if (!target->description().isEmpty())
        group->setDescription(target->description());
    if (ISlideBase *page = getSlideBase(target))
        handOverEffects(page, target, group);
    // Parent and index are read while the target still has them. The group's own index is asked
    // for after the removal, which may have shifted it.
    AbstractModel *parent = target->getParent();
    const int index = target->getIndex();
    parent->removeChild(target);
    // Indexes compare only within one parent. For a target inside another group, the diagram keeps
    // its own place in the order.
    if (parent == group->getParent())
        parent->moveChild(group->getIndex(), index);
}

GroupShape *makeDiagram(ShapeTree *tree, const QString &layoutId, const QRectF *place, const DataModel *model, AbstractTextFrame *text)
{
    const CatalogueEntry *layout = layoutId.isEmpty() && !layouts().empty() ? &layouts().front() : findEntry(layouts(), layoutId);
    GroupShape *group = layout ? tree->_createGroupShape(-1) : nullptr;
    if (!group)
        return nullptr;
    VynIndividualShape *target = place ? nullptr : emptyPlaceholderFor(tree, PlaceholderDiagram, group);
    if (place) {
        setPageRect(group, *place);
    } else if (target) {
        const QRectF area = placeOf(*target);
        group->setOffset(area.topLeft());
        group->setExtents(area.size());
    } else {
        constexpr QSizeF usual(640, 426.65); // points
        setPageRect(group, placeForNew(group, usual));
    }
    Diagram diagram(group, model ? *model : firstPoints(layout->definition), layout->definition,
        colorSets().front().definition, quickStyles().front().definition);
    if (text)
        diagram.takeText(text);
    QString words;
    // Reading direction is judged from the words of all points together, and has to be settled
    // before apply() lays out the shapes.
    for (const OutlineLine &line : diagram.model.outline())
        words += line.text + QLatin1Char(' ');
    if (txIsReadToLeft(words, [tree] { return txReading(textBefore(getSlideBase(tree))); }))
        diagram.setReversed(true);
    // The group is in the tree already, so a diagram without points or one that fails has to be
    // taken out again.
    if (diagram.model.root.children.empty() || !diagram.apply()) {
        group->getParent()->removeChild(group);
        return nullptr;
    }
    if (target)
        takePlace(group, target);
    return group;
}

GroupShape *textToDiagram(AbstractShape *shape, const QString &layoutId)
{
    AbstractTextFrame *frame = shape->hasGraphicData() ? nullptr : shape->textFrame();
    if (!frame || !frame->hasText())
        return nullptr;
    // Measured on the page, as makeDiagram places the group with setPageRect; a shape within a
    // group thus keeps its visible place.
    const QRectF area = pageRectOf(shape);
    ShapeTree *tree = shape->shapeTree();
    GroupShape *group = makeDiagram(tree, layoutId, &area, nullptr, frame);
    if (!group)
        return nullptr;
    group->setUserDrawn(shape->isUserDrawn());
    takePlace(group, shape);
    return group;
}
