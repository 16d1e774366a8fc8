/*
 * Finds the effects and 3-D settings that hold for a shape: what it has itself comes first, else
 * what its style refers to in the theme. One index into the theme serves effects, 3-D shape and
 * scene alike. The two global getters pick the accessors that the shape's tree supplies, and their
 * virtual methods decide what stands in for a missing own value.
 */
#include "core/drawing/effect_format_imp.h"

#include "core/drawing/api_factory.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/theme.h"

using namespace drawing;

namespace {

/// The number of the theme's effect style, with a theme to ask for it; 0 when the style says nothing or none.
int effectsIndex(const AbstractShape *shape)
{
    // A null shape or one without a theme agent gives 0. The callers then return a null value
    // without touching shape or agent.
    const auto index = shape && shape->themeAgent() ? shape->style().effectsIndex() : std::nullopt;
    return int(index.value_or(0));
}

template <class Value>
Value &startingAs(Value &own, const Value &seen)
{
    if (own.isNull())
        own = seen;
    return own;
}

template <class Imp>
Imp *impOf(AbstractShape *shape, Imp *(ShapeTreeApiFactory::*get)())
{
    // One object per accessor class, for shapes without a tree, a factory or an accessor from it.
    // It is static, so callers must not delete it.
    static Imp plain;
    ShapeTree *tree = shape ? shape->shapeTree() : nullptr;
    ShapeTreeApiFactory *factory = tree ? tree->getApiFactory() : nullptr;
    Imp *own = factory ? (factory->*get)() : nullptr;
    return own ? own : &plain;
}

}

EffectList KShapeEffectListComfunctions::refEffects(Shape *shape)
{
    const int index = effectsIndex(shape);
    EffectList effects = index ? shape->themeAgent()->effectAt(index) : EffectList();
    // Theme effects take the colour that the shape's style gives; the shape's own effects don't
    // pass through here.
    if (!effects.isNull())
        Imp_Helper::_replaceEffectPhColor(effects, shape->style().effectsRefColor());
    return effects;
}

EffectList KShapeEffectListComfunctions::_getEffects(Shape *shape)
{
    // Having the property decides, not what it contains. The shape must not be null.
    return shape->hasEffectsProp() ? shape->effects() : refEffects(shape);
}

Shape3D KThreeDFormatImpComfunctions::_3DPropertiesForeign(Shape *shape)
{
    const int index = effectsIndex(shape);
    return index ? shape->themeAgent()->shape3dAt(index) : Shape3D();
}

Scene3D KThreeDFormatImpComfunctions::_scene3DForeign(Shape *shape)
{
    const int index = effectsIndex(shape);
    return index ? shape->themeAgent()->scene3dAt(index) : Scene3D();
}

Shape3D KThreeDFormatImpComfunctions::_getShape3D(Shape *shape)
{
    return shape->hasShape3D() ? shape->shape3D() : _3DPropertiesForeign(shape);
}

Scene3D KThreeDFormatImpComfunctions::_getScene3D(Shape *shape)
{
    return shape->hasScene3D() ? shape->scene3D() : _scene3DForeign(shape);
}

KShapeEffectListComfunctions *getShapeEffectListImp(AbstractShape *shape)
{
    return impOf(shape, &ShapeTreeApiFactory::GetShapeEffectListComfunctions);
}

KThreeDFormatImpComfunctions *getThreeDFormatImp(AbstractShape *shape)
{
    return impOf(shape, &ShapeTreeApiFactory::GetThreeDFormatImpComfunctions);
}
