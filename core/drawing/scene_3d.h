/*
 * Describes how a shape is seen in space and what body it has. Two member lists drive the types:
 * each list is expanded once in a data record and once in the value class around it, so storage
 * and access cannot drift apart. Members are optional, and a scene or body can itself be null. The
 * enumerations and the name tables meet through plain integer values.
 */
#pragma once
#include "core/drawing/color.h"
#include "core/drawing/value.h"

namespace drawing {

// The enumerations follow the names of the file format in alphabetical order; the lists in scene_3d.cpp have them all.
enum PrsetCameraType : int {
    // Just some values have an enumerator. The others are reached as an index into cameraNames():
    // 1 is "isometricBottomUp". A new enumerator needs the index of its name, and CameraCount sets
    // the size of the table.
    CameraIsometricBottomDown = 0, CameraIsometricTopUp = 19, CameraLegacyObliqueFront = 23,
    CameraLegacyPerspectiveFront = 32, CameraOrthographicFront = 46, CameraPerspectiveFront = 53, CameraCount = 62
};
// Numbered by the same rule as the cameras, against lightRigNames().
enum LightRigType : int { LightBalanced = 0, LightHarsh = 8, LightThreePoint = 25, LightRigCount = 27 };
// Counted from 0 without gaps, so a value inserted in the middle shifts those after it.
enum LightRigDirection : int {
    LightBottom, LightBottomLeft, LightBottomRight, LightLeft, LightRight, LightTop, LightTopLeft, LightTopRight
};
enum PresetBevelType : int {
    BevelAngle, BevelArtDeco, BevelCircle, BevelConvex, BevelCoolSlant, BevelCross, BevelDivot, BevelHardEdge,
    BevelRelaxedInset, BevelRiblet, BevelSlope, BevelSoftRound
};
enum PresetMaterialType : int {
    MaterialClear, MaterialDarkEdge, MaterialFlat, MaterialLegacyMatte, MaterialLegacyMetal, MaterialLegacyPlastic,
    MaterialLegacyWireframe, MaterialMatte, MaterialMetal, MaterialPlastic, MaterialPowder, MaterialSoftEdge,
    MaterialSoftMetal, MaterialTranslucentPowder, MaterialWarmMatte
};

/// Null-terminated, the index is the value.
const char *const *cameraNames();
const char *const *lightRigNames();

/// Angles in 1/60000 degree.
struct Rotation {
    // A quarter turn is 5400000.
    int latitude = 0, longitude = 0, revolution = 0;

    // Compares the stored numbers without reducing full turns: 21600000 is not null although it
    // looks the same as 0.
    bool isNull() const { return !latitude && !longitude && !revolution; }
    friend bool operator==(const Rotation &a, const Rotation &b)
    {
        return a.latitude == b.latitude && a.longitude == b.longitude && a.revolution == b.revolution;
    }
    friend bool operator!=(const Rotation &a, const Rotation &b) { return !(a == b); }
};

struct Point3D {
    double x = 0, y = 0, z = 0;

    // Exact comparison without tolerance, so values that went through arithmetic may differ in the
    // last digit.
    friend bool operator==(const Point3D &a, const Point3D &b) { return a.x == b.x && a.y == b.y && a.z == b.z; }
};

/// EMU.
struct BackdropPlane {
    Point3D anchor, normal, up;

    friend bool operator==(const BackdropPlane &a, const BackdropPlane &b)
    {
        return a.anchor == b.anchor && a.normal == b.normal && a.up == b.up;
    }
};

// Each entry gives the type, the member name, the name used in accessors and, where stated, a
// default. A new property is added here and reaches both the record and Scene3D.
#define DRAWING_SCENE_3D_MEMBERS(M)                                                                                    \
    M(PrsetCameraType, cameraType, CameraType, CameraOrthographicFront)                                                \
    M(double, cameraZoom, CameraZoom, 1.0)                                                                             \
    M(PositiveFixedAngle, fieldOfView, FieldOfView)                                                                    \
    M(Rotation, cameraRotation, CameraRotation)                                                                        \
    M(BackdropPlane, backdropPlane, BackdropPlane)                                                                     \
    M(LightRigType, lightType, LightType, LightThreePoint)                                                             \
    M(LightRigDirection, lightDirection, LightDirection, LightTop)                                                     \
    M(Rotation, lightRotation, LightRotation)

struct Scene3DData : OptionalRecord<Scene3DData> {
    DRAWING_RECORD(DRAWING_SCENE_3D_MEMBERS)
};

/// Camera, light and backdrop that a shape is seen with.
class Scene3D : public OptionalValue<Scene3DData> {
public:
    DRAWING_MEMBERS(DRAWING_SCENE_3D_MEMBERS)
};

/// EMU.
struct Bevel {
    // 76200 EMU are 6 points.
    double width = 76200, height = 76200;
    PresetBevelType preset = BevelCircle;

    friend bool operator==(const Bevel &a, const Bevel &b)
    {
        return a.width == b.width && a.height == b.height && a.preset == b.preset;
    }
    friend bool operator!=(const Bevel &a, const Bevel &b) { return !(a == b); }
};

// The bevel entries state zero width and height as default, unlike the 76200 of a Bevel made in
// code. A shape without a bevel must not seem to have one of 6 points.
#define DRAWING_SHAPE_3D_MEMBERS(M)                                                                                    \
    M(double, contourWidth, ContourWidth, 0.0) /* EMU */                                                               \
    M(double, extrusionHeight, ExtrusionHeight, 0.0)                                                                   \
    M(double, shapeDepth, ShapeDepth, 0.0) /* distance from the ground */                                              \
    M(PresetMaterialType, presetMaterialType, PresetMaterialType, MaterialWarmMatte)                                   \
    M(Bevel, topBevel, TopBevel, 0.0, 0.0)                                                                             \
    M(Bevel, bottomBevel, BottomBevel, 0.0, 0.0)                                                                       \
    M(Color, contourColor, ContourColor)                                                                               \
    M(Color, extrusionColor, ExtrusionColor)

// Expands the same list as Shape3D below; the two have to stay on one list.
struct Shape3DData : OptionalRecord<Shape3DData> {
    DRAWING_RECORD(DRAWING_SHAPE_3D_MEMBERS)
};

/// Depth, bevels and material of a shape.
class Shape3D : public OptionalValue<Shape3DData> {
public:
    /// Present but empty: flat.
    static const Shape3D &defaultShape3D();

    DRAWING_MEMBERS(DRAWING_SHAPE_3D_MEMBERS)
};

/// The camera turns or tilts the shape.
bool has3DRotFlip(const Scene3D &scene);

}
