/*
 * Reads and changes the depth, bevels, contour, camera and lights of the items that a format
 * object targets. Getters go through read or common. Setters check their value, then hand a small
 * change to change, changeItems or changeBody, which applies it to an item's Shape3D, its Scene3D
 * or both. Tables near the top translate between the numbers scripts use and camera types, lights
 * and materials, and the same tables serve both ways. Macros build the plain properties from them,
 * while methods that touch camera and light together are written out.
 */
#include "vyn/automation/shapes/formats/three_d_format.h"

#include "core/drawing/body_3d.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame_property.h"

using namespace drawing;
using namespace oldapi;

namespace {

// Scripts number cameras and lights as the drawing does, from 1; a bevel of 1 is none.
constexpr int FirstCamera = 1, FirstLight = 1, NoBevel = 1, FirstBevel = 2;

/// Materials in the order of scripts, from 1.
constexpr PresetMaterialType kMaterials[] = { MaterialLegacyMatte, MaterialLegacyPlastic, MaterialLegacyMetal,
    MaterialLegacyWireframe, MaterialMatte, MaterialPlastic, MaterialMetal, MaterialWarmMatte,
    MaterialTranslucentPowder, MaterialPowder, MaterialDarkEdge, MaterialSoftEdge, MaterialClear, MaterialFlat,
    MaterialSoftMetal };

/// The nine cameras of extruded shapes, by the direction in which the body runs: lower right to upper left.
constexpr int ObliqueCameras = 20, PerspectiveCameras = 29, CamerasOfAKind = 9;
// Indexed by direction less 1, it gives the place within a run of nine cameras. Direction 1 is at
// place 2, so it is camera 22 when oblique and 31 in perspective. Each of 0 to 8 occurs once,
// which lets directionOfCamera search it backwards.
constexpr int kDirections[] = { 2, 0, 1, 5, 3, 4, 8, 6, 7 };

// The reverse of cameraOf for both runs of nine; any other camera gives -2, which put_Perspective
// recognises by its sign.
int directionOfCamera(int camera)
{
    const bool known = camera >= ObliqueCameras && camera < PerspectiveCameras + CamerasOfAKind;
    // Both runs start a multiple of nine apart, so one remainder serves them: cameras 20 and 29
    // both leave 0, found at index 1, hence direction 2. For cameras outside the runs the result
    // of the search is not used.
    const auto found = std::find(std::begin(kDirections), std::end(kDirections), (camera - ObliqueCameras) % CamerasOfAKind);
    return known ? int(found - kDirections) + 1 : -2;
}

// Besides the run of nine, every camera numbered after CameraOrthographicFront counts as
// perspective, so changing the direction of such a camera leads to the perspective run.
bool isPerspective(int camera)
{
    return (camera >= PerspectiveCameras && camera < PerspectiveCameras + CamerasOfAKind) || camera > CameraOrthographicFront;
}

// direction must be 1 to 9, as it indexes the table unchecked; callers test the range or replace
// an unknown direction first.
PrsetCameraType cameraOf(int direction, bool perspective)
{
    return PrsetCameraType((perspective ? PerspectiveCameras : ObliqueCameras) + kDirections[direction - 1]);
}

/// Lights of extruded shapes: dim, normal and bright, each from the front (the first of four) or from a side.
constexpr int kLights[] = { 9, 17, 13 };
constexpr int FromFront = 5;
// LightTop stands here twice, for direction 2 and for the front. A search finds only the first, so
// the front has to be told by the light type instead.
constexpr LightRigDirection kLightSides[] = { LightTopLeft, LightTop, LightTopRight, LightLeft, LightTop, LightRight,
    LightBottomLeft, LightBottom, LightBottomRight };

// Both numbers count from 1 and are not checked here. Direction 4 with softness 2 gives light 17 +
// 2 = 19 from LightLeft; direction 5 with the same softness gives light 17 itself, with LightTop
// as its side.
void setLight(Scene3D &scene, int direction, int softness)
{
    scene.setLightType(LightRigType(kLights[softness - 1] + (direction == FromFront ? 0 : 2)));
    scene.setLightDirection(kLightSides[direction - 1]);
}

int softnessOf(const Scene3D &scene)
{
    // Each softness owns four consecutive light types, so all of 17 to 20 read as 2, though
    // setLight writes only 17 and 19.
    for (int i = 0; i < int(std::size(kLights)); ++i) {
        if (scene.lightType() >= kLights[i] && scene.lightType() < kLights[i] + 4)
            return i + 1;
    }
    // The light is none of the twelve known here. Callers that need an index must replace this
    // value first.
    return -2;
}

// Looks at the light type before its side: type 17 with LightTop is the front, 5, while type 19
// with LightTop is direction 2.
int lightDirectionOf(const Scene3D &scene)
{
    const int softness = softnessOf(scene);
    if (softness > 0 && scene.lightType() == kLights[softness - 1])
        return FromFront;
    const auto found = std::find(std::begin(kLightSides), std::end(kLightSides), scene.lightDirection());
    return int(found - kLightSides) + 1;
}

// The softness that makeBody gives to ready-made bodies, an index from 1 into kLights: light 17 or
// 19.
constexpr int Normal = 2;

/// The ready-made bodies, by number from 1. Depth in points, turns in degrees.
constexpr struct {
    int depth;
    bool wireframe;
    // Both are numbers from 1 to 9: light as setLight takes it, direction as cameraOf does.
    int light, direction;
    bool perspective;
    int rotationX, rotationY;
} kBodies[] = {
    { 36, false, 6, 7, false, 0, 0 }, { 36, false, 4, 9, false, 0, 0 }, { 36, false, 4, 3, false, 0, 0 },
    { 36, true, 6, 7, false, 0, 0 }, { 36, false, 3, 5, true, 25, 25 }, { 36, false, 1, 5, true, 25, -25 },
    { 72, false, 4, 2, true, 0, 0 }, { 72, false, 4, 3, true, 0, 0 }, { 36, false, 9, 5, true, -25, 25 },
    { 36, false, 7, 5, true, -25, -25 }, { 72, false, 6, 7, true, 0, 0 }, { 72, false, 6, 8, true, 0, 0 },
    { 72, false, 3, 5, true, 25, 25 }, { 72, false, 1, 5, true, 25, -25 }, { 9600, false, 4, 2, true, 0, 0 },
    { 9600, false, 4, 3, true, 0, 0 }, { 72, false, 9, 5, true, -25, 25 }, { 72, false, 7, 5, true, -25, -25 },
    { 9600, false, 6, 7, true, 0, 0 }, { 9600, false, 6, 8, true, 0, 0 },
};

/// Bevels, contour and all materials but the wireframe stay.
void makeBody(int number, Shape3D &shape, Scene3D &scene)
{
    const auto &body = kBodies[number - 1];
    // A flat shape may have no properties at all, so it starts from the defaults before depth and
    // material are set.
    if (shape.isNull())
        shape = Shape3D::defaultShape3D();
    shape.setExtrusionHeight(body.depth * EmuPerPoint);
    if (body.wireframe)
        shape.setPresetMaterialType(MaterialLegacyWireframe);
    else if (!shape.hasPresetMaterialType() || shape.presetMaterialType() == MaterialLegacyWireframe)
        shape.setPresetMaterialType(MaterialLegacyMatte);
    // The scene starts anew, so no earlier camera, field of view or turn of the light is left to
    // mix with the body's own.
    scene = {};
    scene.setCameraType(cameraOf(body.direction, body.perspective));
    scene.setCameraRotation({ Angle::fromDegree(body.rotationX), Angle::fromDegree(body.rotationY), 0 });
    setLight(scene, body.light, Normal);
}

/// Turns to both sides count from the front.
double signedTurn(int angle)
{
    // Up to 180 stays as it is and the rest becomes negative: 335 gives -25, the form in which
    // kBodies holds its turns.
    const double degrees = PositiveFixedAngle(angle).degree();
    return degrees > 180 ? degrees - 360 : degrees;
}

// Compares what makeBody sets, apart from the softness of the light, so a body stays recognisable
// after put_PresetLightingSoftness. Of the material only wireframe or not counts. Depth and turns
// lose their fractions first: 36.5 points still match 36.
bool isLike(int number, const Shape3D &shape, const Scene3D &scene)
{
    const auto &body = kBodies[number - 1];
    const Rotation turn = scene.cameraRotation();
    return int(shape.extrusionHeight() / EmuPerPoint) == body.depth
        && (shape.presetMaterialType() == MaterialLegacyWireframe) == body.wireframe && lightDirectionOf(scene) == body.light
        && directionOfCamera(scene.cameraType()) == body.direction && isPerspective(scene.cameraType()) == body.perspective
        && int(signedTurn(turn.latitude)) == body.rotationX && int(signedTurn(turn.longitude)) == body.rotationY;
}

}

// Writes both parts within one changeItems call. When an item refuses the shape, its scene is not
// tried.
HRESULT KVynThreeDFormat::setBoth(const char *method, const Shape3D &shape, const Scene3D &scene)
{
    return changeItems(FormatReach::Members, method, [&](FormatItem &item) { return item.setShape3D(shape) && item.setScene(scene); });
}

// Works on copies of both parts and writes them back together, so that change may alter either.
// The argument is passed on to changeItems and is not used for the change itself.
template <class Change, class T>
HRESULT KVynThreeDFormat::changeBody(const char *method, Change &&change, T argument)
{
    return changeItems(
        FormatReach::Members, method,
        [&](FormatItem &item) {
            Shape3D shape = item.shape3D();
            Scene3D scene = item.scene();
            // A flat item first becomes body 1: 36 points deep, direction 7, light 6. Without
            // this, a new light or colour would be set on something without depth.
            if (!isBody(shape, scene))
                makeBody(1, shape, scene);
            change(shape, scene);
            return item.setShape3D(shape) && item.setScene(scene);
        },
        argument);
}

// Replaces the whole scene, whereas the property setters below alter one value and keep the rest.
HRESULT KVynThreeDFormat::SetScene3D(const Scene3D &scene)
{
    return change<Scene3D>("SetScene3D", [&](Scene3D &own) { own = scene; });
}

HRESULT KVynThreeDFormat::SetShape3D(const Shape3D &shape)
{
    return change<Shape3D>("SetShape3D", [&](Shape3D &own) { own = shape; });
}

// Each line: part of the look, property, its type, what a setter accepts, how it is read from `p`, how it is written.
#define READ(Part, Name, Type, read_)                                                                                  \
    HRESULT KVynThreeDFormat::get_##Name(Type *result)                                                                 \
    {                                                                                                                  \
        return read<Part>(result, [](const Part &p) { return Type(read_); });                                          \
    }
// The check comes before any item is touched, so a refused value changes nothing. write_ may hold
// several statements, but a comma in it must stand within parentheses, or the preprocessor would
// split the argument.
#define PROPERTY(Part, Name, Type, accepted, read_, write_)                                                            \
    READ(Part, Name, Type, read_)                                                                                      \
    HRESULT KVynThreeDFormat::put_##Name(Type value)                                                                   \
    {                                                                                                                  \
        if (!(accepted))                                                                                               \
            return E_INVALIDARG;                                                                                       \
        return change<Part>("put_" #Name, [=](Part &p) { write_; }, value);                                            \
    }

// The setters compare with these before they convert to EMU. A value that is not a number fails
// every such comparison and is refused as well.
constexpr float LongestSide = 1584, Deepest = 9600, HighestAbove = 4000; // points

// Depth accepts both signs but stores the size only, so -36 becomes 36. Z keeps its sign, as a
// shape may lie above or below its plane.
PROPERTY(Shape3D, Depth, float, std::abs(value) <= Deepest, p.extrusionHeight() / EmuPerPoint,
    p.setExtrusionHeight(std::abs(value) * EmuPerPoint))
PROPERTY(Shape3D, ContourWidth, float, value >= 0 && value <= LongestSide, p.contourWidth() / EmuPerPoint,
    p.setContourWidth(value * EmuPerPoint))
PROPERTY(Shape3D, Z, float, std::abs(value) <= HighestAbove, p.shapeDepth() / EmuPerPoint,
    p.setShapeDepth(value * EmuPerPoint))
PROPERTY(Shape3D, PresetMaterial, ZavPresetMaterial, value >= 1 && value <= int(std::size(kMaterials)),
    std::find(std::begin(kMaterials), std::end(kMaterials), p.presetMaterialType()) - kMaterials + 1,
    p.setPresetMaterialType(kMaterials[value - 1]))

#define BEVEL(Side)                                                                                                    \
    PROPERTY(Shape3D, Bevel##Side##Type, int32_t, value >= NoBevel && value <= FirstBevel + BevelSoftRound,            \
        p.has##Side##Bevel() ? bevelOf##Side(p).preset + FirstBevel : NoBevel,                                         \
        setBevelType(p, &Shape3D::set##Side##Bevel, &Shape3D::remove##Side##Bevel, bevelOf##Side(p), value))           \
    PROPERTY(Shape3D, Bevel##Side##Inset, float, value >= 0 && value <= LongestSide,                                   \
        p.has##Side##Bevel() ? bevelOf##Side(p).width / EmuPerPoint : 0, Bevel bevel = bevelOf##Side(p);               \
        bevel.width = value * EmuPerPoint; p.set##Side##Bevel(bevel))                                                  \
    PROPERTY(Shape3D, Bevel##Side##Depth, float, value >= 0 && value <= LongestSide,                                   \
        p.has##Side##Bevel() ? bevelOf##Side(p).height / EmuPerPoint : 0, Bevel bevel = bevelOf##Side(p);              \
        bevel.height = value * EmuPerPoint; p.set##Side##Bevel(bevel))

// A new bevel has its usual size.
static Bevel bevelOfTop(const Shape3D &p)
{
    // Returned by value, so a setter can alter one field and hand the whole bevel back. This also
    // means that setting just the inset or depth of a missing bevel creates one.
    return p.hasTopBevel() ? p.topBevel() : Bevel();
}
static Bevel bevelOfBottom(const Shape3D &p)
{
    return p.hasBottomBevel() ? p.bottomBevel() : Bevel();
}
static void setBevelType(
    Shape3D &p, void (Shape3D::*set)(const Bevel &), void (Shape3D::*remove)(), Bevel bevel, int type)
{
    // Type 1 takes the bevel away with its size; choosing another type later starts from a new
    // Bevel.
    if (type == NoBevel)
        return (p.*remove)();
    // Script type 2 is the first preset, number 0. Width and height come along in the copy, so
    // changing the type of an existing bevel keeps its size.
    bevel.preset = PresetBevelType(type - FirstBevel);
    (p.*set)(bevel);
}
// Each use defines a getter and a setter for type, inset and depth, six methods in all. They must
// stand below bevelOfTop, bevelOfBottom and setBevelType, whose names the macro's text uses.
BEVEL(Top)
BEVEL(Bottom)

/// One of the three turns of camera or light, in degrees from 0.
static double turnOf(int angle)
{
    return PositiveFixedAngle(angle).degree();
}
// Reads the whole rotation, replaces one axis and writes it back, so the other two turns survive.
// Whole turns are dropped before the conversion: 725 becomes 5, and very large values stay within
// what an angle can hold.
#define TURN(Name, accepted, degrees, getter, setter, axis)                                                            \
    PROPERTY(Scene3D, Name, float, accepted, degrees(p.getter().axis), Rotation turn = p.getter();                     \
        turn.axis = PositiveFixedAngle::fromDegree(std::fmod(value, 360)); p.setter(turn))
// X and Y read from above -180 up to 180 and take any finite number. Z and the light angle read
// from 0, and Z alone refuses values outside 0 to below 360.
TURN(RotationX, std::isfinite(value), signedTurn, cameraRotation, setCameraRotation, latitude)
TURN(RotationY, std::isfinite(value), signedTurn, cameraRotation, setCameraRotation, longitude)
TURN(RotationZ, value >= 0 && value < 360, turnOf, cameraRotation, setCameraRotation, revolution)
TURN(LightAngle, std::isfinite(value), turnOf, lightRotation, setLightRotation, revolution)

PROPERTY(Scene3D, FieldOfView, float, value >= 0 && value <= 120, p.fieldOfView().degree(),
    p.setFieldOfView(PositiveFixedAngle::fromDegree(value)))
PROPERTY(Scene3D, PresetLighting, int32_t, value >= FirstLight && value < FirstLight + LightRigCount,
    p.lightType() + FirstLight, p.setLightType(LightRigType(value - FirstLight)))

// Flat shapes have none of these; lights make them solid.
#define OF_BODY(Name, Type, read_)                                                                                     \
    HRESULT KVynThreeDFormat::get_##Name(Type *result)                                                                 \
    {                                                                                                                  \
        return common(FormatReach::Members, result, [](FormatItem &item) {                                             \
            const Scene3D p = item.scene();                                                                            \
            return isBody(item.shape3D(), p) ? Type(read_) : mixedValue<Type>();                                       \
        });                                                                                                            \
    }
OF_BODY(PresetLightingDirection, ZavPresetLightingDirection, lightDirectionOf(p))
OF_BODY(PresetLightingSoftness, ZavPresetLightingSoftness, softnessOf(p))
OF_BODY(Perspective, ZavTriState, triState(isPerspective(p.cameraType())))
OF_BODY(PresetExtrusionDirection, ZavPresetExtrusionDirection, directionOfCamera(p.cameraType()))
#undef OF_BODY

HRESULT KVynThreeDFormat::put_PresetLightingDirection(ZavPresetLightingDirection value)
{
    // A light that belongs to no softness gives -2 here, which std::max lifts to 1, so such a
    // scene gets the dim light instead of an index outside kLights.
    return value < 1 || value > 9 ? E_INVALIDARG : changeBody("put_PresetLightingDirection", [=](Shape3D &, Scene3D &scene) {
        setLight(scene, value, std::max(1, softnessOf(scene)));
    }, value);
}

HRESULT KVynThreeDFormat::put_PresetLightingSoftness(ZavPresetLightingSoftness value)
{
    // The direction is read from the old light before setLight replaces it, so only the softness
    // changes: light 19 with softness 3 becomes 13 + 2 = 15, from the same side.
    return value < 1 || value > 3 ? E_INVALIDARG : changeBody("put_PresetLightingSoftness", [=](Shape3D &, Scene3D &scene) {
        setLight(scene, lightDirectionOf(scene), value);
    }, value);
}

HRESULT KVynThreeDFormat::put_Perspective(ZavTriState value)
{
    if (value == zavTriStateMixed)
        return E_INVALIDARG;
    return change<Scene3D>("put_Perspective", [=](Scene3D &p) {
        // Moves the camera to the same place in the other run: camera 26 is direction 8 and
        // becomes 29 + 6 = 35 in perspective. A camera without a direction is treated as direction
        // 5, since cameraOf can't take -2.
        const int direction = directionOfCamera(p.cameraType());
        p.setCameraType(cameraOf(direction < 0 ? 5 : direction, wantedState(value, isPerspective(p.cameraType()))));
    }, value);
}

READ(Scene3D, PresetCamera, int32_t, p.cameraType() + FirstCamera)

HRESULT KVynThreeDFormat::SetPresetCamera(int32_t camera)
{
    // Scripts count from 1 and the camera type from 0, so the upper bound is FirstCamera +
    // CameraCount, itself excluded.
    if (camera < FirstCamera || camera >= FirstCamera + CameraCount)
        return E_INVALIDARG;
    return change<Scene3D>(
        "SetPresetCamera",
        [=](Scene3D &p) {
            p.setCameraType(PrsetCameraType(camera - FirstCamera));
            // The camera has its own view; an earlier turn would tilt it.
            p.removeCameraRotation();
            p.removeFieldOfView();
        },
        camera);
}

// Keeps the kind of projection and changes only the direction: from oblique camera 20, direction 7
// leads to 20 + 8 = 28. Turns and field of view stay, unlike in SetPresetCamera.
HRESULT KVynThreeDFormat::SetExtrusionDirection(ZavPresetExtrusionDirection direction)
{
    if (direction < 1 || direction > 9)
        return E_INVALIDARG;
    return change<Scene3D>(
        "SetExtrusionDirection",
        [=](Scene3D &p) { p.setCameraType(cameraOf(direction, isPerspective(p.cameraType()))); }, direction);
}

// axis names the field of Rotation to change, so the three Increment methods share one way. An
// infinite increment or one that is not a number is refused, since fmod would give no usable
// angle.
HRESULT KVynThreeDFormat::turn(const char *method, int Rotation::*axis, float increment)
{
    if (!std::isfinite(increment))
        return E_INVALIDARG;
    return change<Scene3D>(
        method,
        [=](Scene3D &p) {
            Rotation turn = p.cameraRotation();
            // The sum may pass a full turn: 350 plus an increment of 380 gives 350 + 20 = 370. The
            // getters pass the stored angle through PositiveFixedAngle once more when they read
            // it.
            turn.*axis = PositiveFixedAngle::fromDegree(turnOf(turn.*axis) + std::fmod(increment, 360));
            p.setCameraRotation(turn);
        },
        increment);
}

HRESULT KVynThreeDFormat::IncrementRotationX(float increment)
{
    return turn("IncrementRotationX", &Rotation::latitude, increment);
}

HRESULT KVynThreeDFormat::IncrementRotationY(float increment)
{
    return turn("IncrementRotationY", &Rotation::longitude, increment);
}

HRESULT KVynThreeDFormat::IncrementRotationZ(float increment)
{
    return turn("IncrementRotationZ", &Rotation::revolution, increment);
}

// Removes only the turn of the camera; its type, the field of view and the lights stay.
HRESULT KVynThreeDFormat::ResetRotation()
{
    return change<Scene3D>("ResetRotation", [](Scene3D &p) { p.removeCameraRotation(); });
}

// Since makeBody starts the scene anew, earlier turns are lost, while bevels and contour stay.
// Numbers run from 1 to 20, the length of kBodies.
HRESULT KVynThreeDFormat::SetThreeDFormat(ZavPresetThreeDFormat format)
{
    return format < 1 || format > int(std::size(kBodies)) ? E_INVALIDARG
                                                          : changeBody("SetThreeDFormat", [=](Shape3D &shape, Scene3D &scene) { makeBody(format, shape, scene); }, format);
}

// There is no stored number: each item is compared with the bodies in turn, so one that was built
// by hand from the same values is recognised too.
HRESULT KVynThreeDFormat::get_PresetThreeDFormat(ZavPresetThreeDFormat *result)
{
    return common(FormatReach::Members, result, [](FormatItem &item) {
        for (int number = 1; number <= int(std::size(kBodies)); ++number) {
            if (isLike(number, item.shape3D(), item.scene()))
                return ZavPresetThreeDFormat(number);
        }
        // Also the answer for a single item that matches none of the bodies, not just for items
        // that differ.
        return zavPresetThreeDFormatMixed;
    });
}

HRESULT KVynThreeDFormat::get_Visible(ZavTriState *result)
{
    return common(FormatReach::Members, result,
        [](FormatItem &item) { return triState(isBody(item.shape3D(), item.scene())); });
}

HRESULT KVynThreeDFormat::put_Visible(ZavTriState value)
{
    return changeItems(
        FormatReach::Members, "put_Visible",
        [=](FormatItem &item) {
            // Asked for each item on its own, so that wantedState decides from that item's present
            // state rather than from the first one's.
            const bool now = isBody(item.shape3D(), item.scene());
            return showBody(item, wantedState(value, now));
        },
        value);
}

// True as soon as one item has either part. It asks whether properties exist, not whether the item
// is solid, so it can differ from get_Visible.
HRESULT KVynThreeDFormat::Has3DProperties(int32_t *has)
{
    if (!has)
        return E_INVALIDARG;
    *has = anyOf(m_target.get(), FormatReach::Members, [](FormatItem &item) { return !item.shape3D().isNull() || !item.scene().isNull(); });
    // The answer is written either way; without an owner the result is still a failure.
    return m_target->owner() ? S_OK : E_FAIL;
}

// Bits add up over the items: one whose geometry can be extruded gives 12 | 3 = 15, another 12.
// The mask thus tells what at least one item can do, not what all can.
HRESULT KVynThreeDFormat::GetThreeDCapabilities(int32_t *mask)
{
    constexpr int32_t NeedsDepth = 3, Others = 12;
    if (!mask)
        return E_INVALIDARG;
    *mask = 0;
    bool isDiagram = false;
    const bool isThere = eachOf(*m_target, FormatReach::Members, [&](FormatItem &item) {
        const AbstractShape *host = item.host();
        isDiagram |= host && host->hasSmartArt();
        // Items without a host and those with media add nothing, so a target made of these alone
        // leaves the mask at 0.
        if (host && !host->hasMedia())
            *mask |= host->geometry2D().extrusionOK() ? Others | NeedsDepth : Others;
    });
    // One diagram among the items clears everything. This has to wait until after the loop, as a
    // later item could otherwise add its bits again.
    if (isDiagram)
        *mask = 0;
    return isThere ? S_OK : E_FAIL;
}

// ---- Colours ----

HRESULT KVynThreeDFormat::get_ExtrusionColor(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfExtrusion, u"ExtrusionColor", result);
}

HRESULT KVynThreeDFormat::get_ContourColor(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfContour, u"ContourColor", result);
}

HRESULT KVynThreeDFormat::get_ExtrusionColorType(ZavExtrusionColorType *result)
{
    return read<Shape3D>(result, [](const Shape3D &p) {
        return p.extrusionColor().isEmpty() ? zavExtrusionColorAutomatic : zavExtrusionColorCustom;
    });
}

HRESULT KVynThreeDFormat::put_ExtrusionColorType(ZavExtrusionColorType value)
{
    if (value != zavExtrusionColorAutomatic && value != zavExtrusionColorCustom)
        return E_INVALIDARG;
    // Uses changeBody, so even choosing the automatic colour makes a flat shape solid. A custom
    // colour that is already there stays; Accent1 only fills in where there is none.
    return changeBody(
        "put_ExtrusionColorType",
        [=](Shape3D &p, Scene3D &) {
            if (value == zavExtrusionColorAutomatic)
                p.removeExtrusionColor();
            else if (p.extrusionColor().isEmpty())
                p.setExtrusionColor(Color(Color::Accent1));
        },
        value);
}

// ---- Whether text turns with its shape ----

static AbstractTextFrameProperty *frameOf(FormatItem &item)
{
    return item.host() ? item.host()->textFrameProperty() : nullptr;
}

// The frame stores the opposite, flat text. An item without a host or frame counts as turning with
// its shape.
HRESULT KVynThreeDFormat::get_ProjectText(ZavTriState *result)
{
    return common(FormatReach::Members, result, [](FormatItem &item) {
        const AbstractTextFrameProperty *frame = frameOf(item);
        return triState(!frame || !frame->flatText());
    });
}

HRESULT KVynThreeDFormat::put_ProjectText(ZavTriState value)
{
    return changeItems(
        FormatReach::Members, "put_ProjectText",
        [=](FormatItem &item) {
            if (AbstractTextFrameProperty *frame = frameOf(item)) {
                // Negated twice: wantedState gets the present state as scripts see it, and its
                // answer is turned back into what the frame stores. Items without a frame are
                // passed over without an error.
                frame->setFlatText(!wantedState(value, !frame->flatText()));
                // The frame is changed directly and not through a setter of the item, so the host
                // has to be told here.
                item.host()->notifyModelChanged(ChangeHint::ThreeD);
            }
        },
        value);
}

// A turn to the left or right goes around the upright axis, so horizontal maps to Y and vertical,
// below, to X.
HRESULT KVynThreeDFormat::IncrementRotationHorizontal(float increment)
{
    return IncrementRotationY(increment);
}

HRESULT KVynThreeDFormat::IncrementRotationVertical(float increment)
{
    return IncrementRotationX(increment);
}
