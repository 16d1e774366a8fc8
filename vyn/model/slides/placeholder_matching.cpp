/*
 * Finds the placeholder that answers to another one, through a table of keys kept with the shape
 * tree. The first search in a tree enters each placeholder under its type alone and under its type
 * with its slot; later ones only look up a key. searchType makes related types equal before a key
 * is formed.
 */
#include "vyn/model/slides/placeholder_matching.h"

#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

/// The type that a placeholder is looked up by.
static PlaceholderType searchType(const Placeholder &value, PlaceholderSearch mode)
{
    // One without a type is looked up as a body.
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
        // A loose search for a table thus asks for the body, while a strict one asks for a table.
        return mode == PlaceholderSearch::Loose ? PlaceholderBody : type;
    default:
        return type;
    }
}

/// Equal for two placeholders of the same type that fill the same slot.
static quint64 slotOf(const Placeholder &value, PlaceholderType type)
{
    enum { Indexed = 1, Typed, Bare };
    // Type from bit 40, kind from bit 32, the rest below: type 2 with index 5 gives 2 << 40 | 1 <<
    // 32 | 5. Kinds start at 1, so no slot equals a key of anySlotOf, which has 0 there.
    const auto slot = [type](quint64 kind, quint64 which) { return quint64(type) << 40 | kind << 32 | which; };
    if (value.hasIndex())
        return slot(Indexed, value.index());
    if (type != PlaceholderBody || value.hasType())
        return slot(Typed, 0);
    // One that says nothing at all finds only its like.
    return slot(Bare, quint64(value.direction()) | quint64(value.size()) << 8 | value.hasCustomPrompt() << 16 | value.hasDirection() << 17 | value.hasSize() << 18);
}

static quint64 anySlotOf(PlaceholderType type)
{
    return quint64(type) << 40;
}

static VynShapeTree::Placeholders placeholdersOf(const VynShapeTree &tree)
{
    VynShapeTree::Placeholders known;
    for (int i = tree.childCount() - 1; i >= 0; --i) { // the first of its kind stays
        if (VynIndividualShape *shape = asPlaceholder(tree.childAt(i))) {
            const PlaceholderType type = searchType(*shape->placeholder(), PlaceholderSearch::Strict);
            known.insert(anySlotOf(type), shape);
            known.insert(slotOf(*shape->placeholder(), type), shape);
        }
    }
    return known;
}

VynIndividualShape *findMatchingPlaceholder(ISlideBase *slide, const Placeholder &wanted, PlaceholderSearch mode)
{
    constexpr uint32_t NoSlot = 0xFFFFFFFF; // on purpose outside every layout
    VynShapeTree *tree = slide->getShapeTree();
    const PlaceholderType type = searchType(wanted, mode);
    const bool strict = mode == PlaceholderSearch::Strict;
    if (!tree || (strict && wanted.hasIndex() && wanted.index() == NoSlot))
        return nullptr;
    // Filled once and then used as it is, so it has to be emptied when children or their
    // placeholder values change.
    std::optional<VynShapeTree::Placeholders> &known = tree->knownPlaceholders();
    if (!known)
        known = placeholdersOf(*tree);
    // Titles go by type even in a strict search, whatever their index.
    return known->value(strict && type != PlaceholderTitle ? slotOf(wanted, type) : anySlotOf(type));
}
