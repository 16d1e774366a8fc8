#pragma once
// Effects and 3-D settings of a shape as formats see them: its own, else those of its style. Trees of the program have
// their own, whose placeholders fall back to what they follow.
#include "core/drawing/effect.h"
#include "core/drawing/scene_3d.h"

namespace drawing {
class AbstractShape;
}

class KShapeEffectListComfunctions {
public:
    using Shape = drawing::AbstractShape;
    virtual ~KShapeEffectListComfunctions() = default;

    /// Null when the shape's style doesn't say.
    virtual drawing::EffectList refEffects(Shape *shape);
    drawing::EffectList _getEffects(Shape *shape);
};

class KThreeDFormatImpComfunctions {
public:
    using Shape = drawing::AbstractShape;
    virtual ~KThreeDFormatImpComfunctions() = default;

    // Null when the shape's style doesn't say.
    virtual drawing::Shape3D _3DPropertiesForeign(Shape *shape);
    virtual drawing::Scene3D _scene3DForeign(Shape *shape);
    drawing::Shape3D _getShape3D(Shape *shape);
    drawing::Scene3D _getScene3D(Shape *shape);
};

/// The accessors of the shape's tree, else the plain ones.
KShapeEffectListComfunctions *getShapeEffectListImp(drawing::AbstractShape *shape);
KThreeDFormatImpComfunctions *getThreeDFormatImp(drawing::AbstractShape *shape);
