#include "vyn/model/slides/placeholder_matching.h"

#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

/// The type that a placeholder is looked up by.
static PlaceholderType searchType(const Placeholder &value, PlaceholderSearch mode)
{
    const PlaceholderType type = value.hasType() ? value.type() : PlaceholderBody;
    switch (type) {
    case PlaceholderCenterTitle:
        return PlaceholderTitle;
    case PlaceholderSubtitle:
        return PlaceholderBody;
    case PlaceholderChart:
    case PlaceholderTable:
    case PlaceholderClipArt:
    case PlaceholderDiagram:
    case PlaceholderMedia:
    case PlaceholderPicture:
        return mode == PlaceholderSearch::Loose ? PlaceholderBody : type;
    default:
        return type;
    }
}

/// Of two placeholders of the same type.
static bool isSameSlot(const Placeholder &wanted, const Placeholder &candidate, PlaceholderType type)
{
    if (wanted.hasIndex() != candidate.hasIndex())
        return false;
    if (wanted.hasIndex())
        return wanted.index() == candidate.index();
    // One that says nothing at all finds only its like.
    return type != PlaceholderBody || (wanted.hasType() ? candidate.hasType() : wanted == candidate);
}

VynIndividualShape *findMatchingPlaceholder(ISlideBase *slide, const Placeholder &wanted, PlaceholderSearch mode)
{
    constexpr uint32_t NoSlot = 0xFFFFFFFF; // on purpose outside every layout
    const VynShapeTree *tree = slide->getShapeTree();
    const PlaceholderType type = searchType(wanted, mode);
    const bool strict = mode == PlaceholderSearch::Strict;
    if (!tree || (strict && wanted.hasIndex() && wanted.index() == NoSlot))
        return nullptr;
    for (int i = 0; i < tree->childCount(); ++i) {
        VynIndividualShape *shape = asPlaceholder(tree->childAt(i));
        const Placeholder *candidate = shape ? shape->placeholder() : nullptr;
        if (!candidate || searchType(*candidate, PlaceholderSearch::Strict) != type)
            continue;
        if (!strict || type == PlaceholderTitle || isSameSlot(wanted, *candidate, type))
            return shape;
    }
    return nullptr;
}
