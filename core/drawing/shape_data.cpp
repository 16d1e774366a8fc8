/*
 * Compares the records behind shapes and reads their seldom-used part. ShapeData::isEqual() goes
 * through the common properties and compares the rare part last; RareShapeData::isEqual() does the
 * same for what few shapes have. Tags and old properties may sit in separate objects with the same
 * contents, so for these the contents decide when the pointers differ.
 */
#include "core/drawing/shape_data.h"

namespace drawing {

namespace {

// A missing bag equals an empty one, since null counts as 0. Tags are looked up by name, so their
// order doesn't matter. Equal counts above 0 also guarantee that neither pointer is null in the
// loop.
bool isSameTags(IKTags *a, IKTags *b)
{
    if (a == b)
        return true;
    const int count = a ? a->count() : 0;
    if (count != (b ? b->count() : 0))
        return false;
    for (int i = 0; i < count; ++i) {
        if (b->value(a->nameAt(i)) != a->valueAt(i))
            return false;
    }
    return true;
}

}

bool operator==(const VmlArtText &a, const VmlArtText &b)
{
    return a.textString == b.textString && a.textSpacing == b.textSpacing && a.textFont == b.textFont
        && a.textSize == b.textSize && a.textAlign == b.textAlign && a.bold == b.bold && a.italic == b.italic
        && a.normalizeHeight == b.normalizeHeight && a.vertical == b.vertical;
}

const RareShapeData &RareShapeValue::get() const
{
    // One default-filled object serves all shapes without rare data and is never deleted, so
    // readers need no null check and the reference stays valid.
    static const auto *const none = new RareShapeData;
    return isNull() ? *none : *data();
}

bool RareShapeData::isEqual(const ZavAtomData *other) const
{
    const auto *o = static_cast<const RareShapeData *>(other);
    return o && hiddenOutline == o->hiddenOutline && media == o->media && mediaType == o->mediaType
        && control == o->control && isSameTags(tags.get(), o->tags.get()) && ink == o->ink && artText == o->artText
        && diagramNodeKind == o->diagramNodeKind && diagramNodeLayout == o->diagramNodeLayout
        && childSpace == o->childSpace
        && (oldProperties.get() == o->oldProperties.get()
            || isEqualPropertyBag(oldProperties.get(), o->oldProperties.get()));
}

bool ShapeData::isEqual(const ZavAtomData *other) const
{
    // The cast is unchecked: other must be null or a ShapeData. Comparing stated as well as on
    // keeps a flag that is said to be false apart from one that is not said at all.
    const auto *o = static_cast<const ShapeData *>(other);
    return o && stated == o->stated && on == o->on && locks == o->locks && oldType == o->oldType
        && blackWhiteMode == o->blackWhiteMode && transform == o->transform && geometry == o->geometry
        && fill == o->fill && outline == o->outline && effects == o->effects && scene3D == o->scene3D
        && shape3D == o->shape3D && style == o->style && picture == o->picture && name == o->name && title == o->title
        && description == o->description && start == o->start && end == o->end && rare == o->rare;
}

}
