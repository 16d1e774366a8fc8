/*
 * Holds the name tables for cameras and light rigs, the shared flat 3D body, and the test whether
 * a scene shows its shape other than from the front. The tables are tied to the enumerations by
 * position alone, so a name and its enumerator must move together.
 */
#include "core/drawing/scene_3d.h"

namespace drawing {

const char *const *cameraNames()
{
    // The array has one place more than the count, for the closing null. A surplus name does not
    // compile, but a forgotten one leaves a null that ends the list early.
    static constexpr const char *names[CameraCount + 1] = {
        "isometricBottomDown", "isometricBottomUp", "isometricLeftDown", "isometricLeftUp", "isometricOffAxis1Left",
        "isometricOffAxis1Right", "isometricOffAxis1Top", "isometricOffAxis2Left", "isometricOffAxis2Right",
        "isometricOffAxis2Top", "isometricOffAxis3Bottom", "isometricOffAxis3Left", "isometricOffAxis3Right",
        "isometricOffAxis4Bottom", "isometricOffAxis4Left", "isometricOffAxis4Right", "isometricRightDown",
        "isometricRightUp", "isometricTopDown", "isometricTopUp", "legacyObliqueBottom", "legacyObliqueBottomLeft",
        "legacyObliqueBottomRight", "legacyObliqueFront", "legacyObliqueLeft", "legacyObliqueRight",
        "legacyObliqueTop", "legacyObliqueTopLeft", "legacyObliqueTopRight", "legacyPerspectiveBottom",
        "legacyPerspectiveBottomLeft", "legacyPerspectiveBottomRight", "legacyPerspectiveFront",
        "legacyPerspectiveLeft", "legacyPerspectiveRight", "legacyPerspectiveTop", "legacyPerspectiveTopLeft",
        "legacyPerspectiveTopRight", "obliqueBottom", "obliqueBottomLeft", "obliqueBottomRight", "obliqueLeft",
        "obliqueRight", "obliqueTop", "obliqueTopLeft", "obliqueTopRight", "orthographicFront", "perspectiveAbove",
        "perspectiveAboveLeftFacing", "perspectiveAboveRightFacing", "perspectiveBelow",
        "perspectiveContrastingLeftFacing", "perspectiveContrastingRightFacing", "perspectiveFront",
        "perspectiveHeroicExtremeLeftFacing", "perspectiveHeroicExtremeRightFacing", "perspectiveHeroicLeftFacing",
        "perspectiveHeroicRightFacing", "perspectiveLeft", "perspectiveRelaxed", "perspectiveRelaxedModerately",
        "perspectiveRight",
        nullptr };
    return names;
}

const char *const *lightRigNames()
{
    static constexpr const char *names[LightRigCount + 1] = {
        "balanced", "brightRoom", "chilly", "contrasting", "flat", "flood", "freezing", "glow", "harsh", "legacyFlat1",
        "legacyFlat2", "legacyFlat3", "legacyFlat4", "legacyHarsh1", "legacyHarsh2", "legacyHarsh3", "legacyHarsh4",
        "legacyNormal1", "legacyNormal2", "legacyNormal3", "legacyNormal4", "morning", "soft", "sunrise", "sunset",
        "threePt", "twoPt",
        nullptr };
    return names;
}

const Shape3D &Shape3D::defaultShape3D()
{
    static const Shape3D flat = [] {
        // The call to edit gives the value a record without setting a member, which makes it
        // differ from a null Shape3D.
        Shape3D shape;
        shape.edit();
        return shape;
    }();
    return flat;
}

// A null scene turns nothing. Otherwise one nonzero camera angle is enough, and so is a camera
// type other than the two named here: CameraLegacyObliqueFront counts as turned even with all
// angles zero.
bool has3DRotFlip(const Scene3D &scene)
{
    return !scene.isNull()
        && (!scene.cameraRotation().isNull()
            || (scene.cameraType() != CameraOrthographicFront && scene.cameraType() != CameraPerspectiveFront));
}

}
