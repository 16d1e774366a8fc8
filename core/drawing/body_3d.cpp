/*
 * Tells whether a shape looks solid, and switches it between flat and solid by replacing its 3D
 * format and scene together.
 */
#include "core/drawing/body_3d.h"

namespace drawing {

bool isBody(const Shape3D &shape, const Scene3D &scene)
{
    // A turned camera is enough by itself, even without depth.
    return shape.extrusionHeight() > 0 || shape.contourWidth() > 0 || shape.hasTopBevel() || shape.hasBottomBevel() || has3DRotFlip(scene);
}

bool showBody(FormatItem &item, bool show)
{
    constexpr double Depth = 457200;
    constexpr auto ToUpperRight = PrsetCameraType(28);
    constexpr auto NormalFromSide = LightRigType(19);
    // Leaves a shape that is already as wanted with its own depth, bevels and camera.
    if (isBody(item.shape3D(), item.scene()) == show)
        return true;
    Shape3D shape = Shape3D::defaultShape3D();
    Scene3D scene;
    scene.setCameraType(CameraOrthographicFront);
    if (show) {
        shape.setExtrusionHeight(Depth);
        shape.setPresetMaterialType(MaterialLegacyMatte);
        scene.setCameraType(ToUpperRight);
        scene.setLightType(NormalFromSide);
        scene.setLightDirection(LightRight);
    }
    return item.setShape3D(shape) && item.setScene(scene);
}

}
