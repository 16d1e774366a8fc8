/*
 * Finds the kind of a shape by asking it a row of questions and answering with the first that
 * fits. The order is part of the result, as one shape can fit several: a table of special kinds
 * comes first, then objects and controls, media, pictures and geometry. What fits nothing is a
 * chart or a plain autoshape. Nothing is stored or changed on the way.
 */
#include "vyn/model/shapes/shape_type.h"

#include "core/drawing/control_object.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_types.h"
#include "core/store/raw_parts.h"

using namespace drawing;
using namespace oldapi;

/// The nearest group around the shape, or the shape itself, is an old diagram.
static bool isInDiagram(const AbstractShape *shape)
{
    // A group is asked about itself and never about the group around it, so a plain group inside a
    // diagram stays a group.
    const auto *group = dynamic_cast<const GroupShape *>(shape);
    group = group ? group : shape->parentGroup();
    int type = 0;
    return group && SUCCEEDED(const_cast<GroupShape *>(group)->GetDgmType(&type)) && type == 1;
}

static ZavShapeType typeOfControl(const AbstractShape *shape)
{
    int type = zavShapeTypeMixed;
    // Has to come before the look at the parts, which would call a control without a living object
    // an embedded one.
    if (!shape->control() && shape->isControlShape())
        return zavOleControlObject;
    if (!shape->control()) {
        // The file lies in the presentation, or its address does.
        const std::vector<zav::RawParts::Part> &parts = shape->rawParts().parts();
        const bool isLinked = std::any_of(parts.begin(), parts.end(), [](const zav::RawParts::Part &part) {
            return part.owner.startsWith(QLatin1String("graphicData#")) && part.name.endsWith(QLatin1String("/oleObject")) && part.isLink;
        });
        return isLinked ? zavLinkedOleObject : zavEmbeddedOleObject;
    }
    shape->control()->GetType(&type);
    return static_cast<ZavShapeType>(type);
}

ZavShapeType shapeTypeOf(const AbstractShape *shape)
{
    // Old numbers are counted from VmlShapeBase: a VML shape with geometry VmlShapeBase + 5 has
    // the old number 5. For others it is -1, which stands for none.
    const int geometry = shape->geometryType();
    // Shapes of the older markup keep its numbers.
    const int old = shape->isVml() && geometry >= VmlShapeBase ? geometry - VmlShapeBase : -1;
    // The first that fits.
    const struct {
        bool fits;
        ZavShapeType type;
    } kinds[] = {
        { isInDiagram(shape), zavDiagram },
        { shape->isCanvas(), zavCanvas },
        { shape->hasSmartArt(), zavSmartArt },
        { shape->isGroupShape(), zavGroup },
        { shape->isSlicerShape(), zavSlicer },
        { shape->isWebExtensionOsrHostShape(), zavWebExtensionOffScreen },
        { shape->isWebExtensionHostShape(), zavWebExtension },
        { shape->isInk(), zavInk },
        { shape->hasSvg(), zavGraphic },
        { geometry == ShapeLine || old == OldLine, zavLine },
        { shape->IsCommentShape(), zavComment },
        { shape->isTextBox() || old == OldTextBox, zavTextBox },
    };
    // The questions were all asked when the array was built; only the order of its rows decides
    // here. A canvas that is also a group is thus a canvas.
    for (const auto &kind : kinds) {
        if (kind.fits)
            return kind.type;
    }
    // Asked before pictures, since an object may be a picture of itself as well.
    if (shape->isControlShape() || shape->isOleObjectShape())
        return typeOfControl(shape);
    if (shape->hasMedia())
        return zavMedia;
    if (shape->isPicture())
        return shape->isLinkedPicture() ? zavLinkedPicture : zavPicture;
    if (geometry == ShapeCustom || old == OldFreeform)
        return zavFreeform;
    if (IsCallout(geometry))
        return zavCallout;
    if ((geometry >= TextArchDown && geometry <= TextNoShape) || (old >= OldWordArtFirst && old <= OldWordArtLast))
        return zavTextEffect;
    if (shape->hasTable() || old == OldTable)
        return zavTable;
    return shape->hasChart() ? zavChart : zavAutoShape;
}
