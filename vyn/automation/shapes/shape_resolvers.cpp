/*
 * Finds the fill, outline, effects and 3D look that a slide shape takes from its style. For fill,
 * outline and 3D the base class answers first, and only a null answer leads on to the shape that a
 * placeholder follows; effects decide by whether the shape has a style. Colours that stand for the
 * style's own colour are replaced before the result leaves, since they belong to the followed
 * shape. The functions at the end hand out one shared object of each kind.
 */
#include "vyn/automation/shapes/shape_resolvers.h"

#include "core/drawing/effect_format_imp.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/theme.h"
#include "vyn/model/shapes/individual_shape.h"

using namespace drawing;

namespace {

// Null both for a shape that is no placeholder and for a placeholder that follows nothing, so
// callers need a single check.
const VynIndividualShape *followedBy(const AbstractShape *shape)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    return placeholder ? placeholder->follow() : nullptr;
}

class KVynFillFormat_Imp : public KFillFormat_Imp {
public:
    Fill _fillStyle(Shape *shape) override
    {
        const Fill styled = KFillFormat_Imp::_fillStyle(shape);
        // The placeholder is looked up only when the base found nothing; a fill of the shape's own
        // style wins.
        const VynIndividualShape *followed = styled.isNull() ? followedBy(shape) : nullptr;
        if (!followed)
            return styled;
        const FillFetcher fetcher = followed->fillFetcher();
        Fill fill = fetcher.getFill();
        // The colour comes from the same fetcher as the fill. Taken from the asking shape, it
        // would not belong to the style that supplied the fill.
        Imp_Helper::_replaceFillPhColor(fill, fetcher.colorSchemeInterpreter().phColor());
        return fill;
    }
};

class KVynLineFormat_Imp : public KLineFormat_Imp {
public:
    Outline _lineStyle(Shape *shape) override
    {
        const Outline styled = KLineFormat_Imp::_lineStyle(shape);
        const VynIndividualShape *followed = styled.isNull() ? followedBy(shape) : nullptr;
        if (!followed)
            return styled;
        const OutlineFetcher fetcher = followed->outlineFetcher();
        Outline line = fetcher.getLine();
        // An outline without a fill has no colour to replace. Otherwise the changed fill must go
        // back in with setFill.
        if (line.hasFill()) {
            Fill fill = line.fill();
            Imp_Helper::_replaceFillPhColor(fill, fetcher.fill().colorSchemeInterpreter().phColor());
            line.setFill(fill);
        }
        return line;
    }
};

class KVynShapeEffectListComfunctions : public KShapeEffectListComfunctions {
public:
    EffectList refEffects(Shape *shape) override
    {
        // Unlike the fill and line, this asks for the style itself: a shape with a style keeps the
        // base's answer even if that is empty.
        if (shape->hasStyle())
            return KShapeEffectListComfunctions::refEffects(shape);
        const VynIndividualShape *followed = followedBy(shape);
        // With nothing to follow, the answer is the default effect, not a null list.
        if (!followed)
            return EffectList::defaultEffect();
        EffectList effects = followed->effectsFetcher().effects();
        if (!effects.isNull())
            Imp_Helper::_replaceEffectPhColor(effects, followed->style().effectsRefColor());
        return effects;
    }
};

class KVynThreeDFormatImpComfunctions : public KThreeDFormatImpComfunctions {
public:
    // The 3D overrides pass on what the followed shape's fetcher gives, with no colour replaced.
    Shape3D _3DPropertiesForeign(Shape *shape) override
    {
        const Shape3D styled = KThreeDFormatImpComfunctions::_3DPropertiesForeign(shape);
        const VynIndividualShape *followed = styled.isNull() ? followedBy(shape) : nullptr;
        return followed ? followed->Shape3DFetcher() : styled;
    }
    Scene3D _scene3DForeign(Shape *shape) override
    {
        const Scene3D styled = KThreeDFormatImpComfunctions::_scene3DForeign(shape);
        const VynIndividualShape *followed = styled.isNull() ? followedBy(shape) : nullptr;
        return followed ? followed->Scene3DFetcher() : styled;
    }
};

}

KFillFormat_Imp *slideFills()
{
    // Made on the first call and shared by all callers, who must not delete it. The three
    // functions below work the same way.
    static KVynFillFormat_Imp fills;
    return &fills;
}

KLineFormat_Imp *slideLines()
{
    static KVynLineFormat_Imp lines;
    return &lines;
}

KShapeEffectListComfunctions *slideEffects()
{
    static KVynShapeEffectListComfunctions effects;
    return &effects;
}

KThreeDFormatImpComfunctions *slideThreeD()
{
    static KVynThreeDFormatImpComfunctions looks;
    return &looks;
}
