// Effects, 3-D and references to the theme's styles.
#include "core/drawing/effect.h"
#include "core/drawing/theme.h"
#include "core/markup/dml_embossing.h"
#include "core/markup/dml_names.h"

namespace dml {

using namespace drawing;

namespace {

/// Number without a fraction of a unit: what it is written as.
void writeAngle(xml::Writer &out, const char *name, Angle value)
{
    if (value.value())
        out.attribute(name, value.value());
}

Rotation readRotation(const xml::Reader &xml)
{
    return { angle(xml, "lat"_x), angle(xml, "lon"_x), angle(xml, "rev"_x) };
}

void writeRotation(xml::Writer &out, const Rotation &rotation)
{
    // Other programs refuse turns to the other side.
    const auto turn = [](int angle) { return PositiveFixedAngle(angle).value(); };
    out.empty("a:rot").attribute("lat", turn(rotation.latitude)).attribute("lon", turn(rotation.longitude))
        .attribute("rev", turn(rotation.revolution));
}

int indexOf(const char *const *names, std::string_view wanted, int missing)
{
    for (int i = 0; names[i]; ++i) {
        if (wanted == names[i])
            return i;
    }
    return missing;
}

Point3D readPoint(const xml::Reader &xml, bool isVector)
{
    return isVector ? Point3D { length(xml, "dx"_x), length(xml, "dy"_x), length(xml, "dz"_x) }
                    : Point3D { length(xml, "x"_x), length(xml, "y"_x), length(xml, "z"_x) };
}

void writePoint(xml::Writer &out, const char *name, const Point3D &point, bool isVector)
{
    out.empty(name)
        .attribute(isVector ? "dx" : "x", lengthOut(point.x))
        .attribute(isVector ? "dy" : "y", lengthOut(point.y))
        .attribute(isVector ? "dz" : "z", lengthOut(point.z));
}

Bevel readBevel(const xml::Reader &xml)
{
    return { length(xml, "w"_x, 76200), length(xml, "h"_x, 76200), named(xml, "prst"_x, kBevels, BevelCircle) };
}

void writeBevel(xml::Writer &out, const char *name, const Bevel &bevel)
{
    out.empty(name).attribute("w", lengthOut(bevel.width)).attribute("h", lengthOut(bevel.height));
    if (bevel.preset != BevelCircle)
        out.attribute("prst", word(kBevels, bevel.preset));
}

}

EffectList readEffects(ReadContext &c)
{
    EffectList effects = EffectList::defaultEffect();
    const xml::Reader &xml = c.xml;
    if (xml.name() == "effectDag"_x) { // a graph: only text has a model of it
        keepElement(c, "effectDag");
        return effects;
    }
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "blur"_x: {
            BlurEffect &blur = effects.mutableBlur();
            blur.radius = length(xml, "rad"_x);
            blur.grow = xml.boolean("grow"_x, true);
            break;
        }
        case "fillOverlay"_x: {
            FillOverlayEffect &overlay = effects.mutableFillOverlay();
            overlay.blend = named(xml, "blend"_x, kBlendModes, BlendOver);
            for (xml::Children part(c.xml); part.next();) {
                if (isFill(xml))
                    overlay.fill = readFill(c);
            }
            break;
        }
        case "glow"_x: {
            GlowEffect &glow = effects.mutableGlow();
            glow.radius = length(xml, "rad"_x);
            glow.color = readColorOrClear(c);
            break;
        }
        case "innerShdw"_x: {
            InnerShadowEffect &shadow = effects.mutableInnerShadow();
            shadow.blurRadius = length(xml, "blurRad"_x);
            shadow.distance = length(xml, "dist"_x);
            shadow.direction = angle(xml, "dir"_x);
            shadow.color = readColorOrClear(c);
            break;
        }
        case "outerShdw"_x: {
            OuterShadowEffect &shadow = effects.mutableOuterShadow();
            shadow.blurRadius = length(xml, "blurRad"_x);
            shadow.distance = length(xml, "dist"_x);
            shadow.direction = angle(xml, "dir"_x);
            shadow.horizontalScale = fraction(xml, "sx"_x, 1);
            shadow.verticalScale = fraction(xml, "sy"_x, 1);
            shadow.horizontalSkew = angle(xml, "kx"_x);
            shadow.verticalSkew = angle(xml, "ky"_x);
            shadow.alignment = named(xml, "algn"_x, kAlignments, AlignBottom);
            shadow.rotateWithShape = xml.boolean("rotWithShape"_x, true);
            shadow.color = readColorOrClear(c);
            break;
        }
        case "prstShdw"_x: {
            PresetShadowEffect &shadow = effects.mutablePresetShadow();
            const std::string_view preset = xml.raw("prst"_x); // "shdw1" to "shdw20"
            shadow.preset =
                preset.size() > 4 ? std::clamp(std::atoi(std::string(preset.substr(4)).c_str()) - 1, 0, 19) : 0;
            shadow.distance = length(xml, "dist"_x);
            shadow.direction = angle(xml, "dir"_x);
            shadow.color = readColorOrClear(c);
            break;
        }
        case "reflection"_x: {
            ReflectionEffect &reflection = effects.mutableReflection();
            reflection.blurRadius = length(xml, "blurRad"_x);
            reflection.startOpacity = fraction(xml, "stA"_x, 1);
            reflection.startPosition = fraction(xml, "stPos"_x, 0);
            reflection.endOpacity = fraction(xml, "endA"_x, 0);
            reflection.endPosition = fraction(xml, "endPos"_x, 1);
            reflection.distance = length(xml, "dist"_x);
            reflection.direction = angle(xml, "dir"_x);
            reflection.fadeDirection = angle(xml, "fadeDir"_x, 90 * Angle::PerDegree);
            reflection.horizontalScale = fraction(xml, "sx"_x, 1);
            reflection.verticalScale = fraction(xml, "sy"_x, 1);
            reflection.horizontalSkew = angle(xml, "kx"_x);
            reflection.verticalSkew = angle(xml, "ky"_x);
            reflection.alignment = named(xml, "algn"_x, kAlignments, AlignBottom);
            reflection.rotateWithShape = xml.boolean("rotWithShape"_x, true);
            break;
        }
        case "softEdge"_x: effects.mutableSoftEdges().radius = length(xml, "rad"_x); break;
        }
    }
    return effects;
}

constexpr int kLightSide = 13500000, kDarkSide = 2700000;

void writeEmbossing(xml::Writer &out)
{
    constexpr struct {
        int direction;
        const char *alignment, *color;
    } shadows[] = { { kLightSide, "br", "FFFFFF" }, { kDarkSide, "tl", "999999" } };
    out.start("a:effectDag");
    out.empty("a:effect").attribute("ref", "fillLine");
    for (const auto &shadow : shadows) {
        out.start("a:cont").attribute("type", "tree");
        out.empty("a:effect").attribute("ref", "fillLine");
        out.start("a:outerShdw").attribute("dist", 38100).attribute("dir", shadow.direction).attribute("algn", shadow.alignment);
        out.empty("a:srgbClr").attribute("val", shadow.color);
        out.end();
        out.end();
    }
    out.end();
}

bool isEmbossing(std::string_view effects)
{
    const size_t light = effects.find("outerShdw"), dark = light == std::string_view::npos ? light : effects.find("outerShdw", light + 1);
    return dark != std::string_view::npos && effects.find(std::to_string(kLightSide)) != std::string_view::npos
        && effects.find('"' + std::to_string(kDarkSide)) != std::string_view::npos;
}

void writeEffects(WriteContext &c, const EffectList &effects)
{
    if (effects.isNull())
        return;
    xml::Writer &out = c.xml;
    if (c.raw && c.raw->find(QLatin1String(c.area) + QLatin1String("effectDag"), QStringLiteral("effectDag"))) {
        writeKept(c, "effectDag");
        return;
    }
    out.start("a:effectLst");
    if (const BlurEffect *blur = effects.getBlur())
        out.empty("a:blur").attribute("rad", lengthOut(blur->radius)).attribute("grow", blur->grow);
    if (const FillOverlayEffect *overlay = effects.getFillOverlay()) {
        out.start("a:fillOverlay").attribute("blend", word(kBlendModes, overlay->blend));
        writeFill(c, overlay->fill.isNull() ? Fill::No : overlay->fill);
        out.end();
    }
    if (const GlowEffect *glow = effects.getGlow()) {
        out.start("a:glow").attribute("rad", lengthOut(glow->radius));
        writeColor(c, glow->color);
        out.end();
    }
    if (const InnerShadowEffect *shadow = effects.getInnerShadow()) {
        out.start("a:innerShdw").attribute("blurRad", lengthOut(shadow->blurRadius))
            .attribute("dist", lengthOut(shadow->distance)).attribute("dir", shadow->direction.value());
        writeColor(c, shadow->color);
        out.end();
    }
    if (const OuterShadowEffect *shadow = effects.getOuterShadow()) {
        out.start("a:outerShdw").attribute("blurRad", lengthOut(shadow->blurRadius))
            .attribute("dist", lengthOut(shadow->distance)).attribute("dir", shadow->direction.value());
        if (shadow->horizontalScale != 1)
            out.attribute("sx", fractionOut(shadow->horizontalScale));
        if (shadow->verticalScale != 1)
            out.attribute("sy", fractionOut(shadow->verticalScale));
        writeAngle(out, "kx", shadow->horizontalSkew);
        writeAngle(out, "ky", shadow->verticalSkew);
        out.attribute("algn", word(kAlignments, shadow->alignment)).attribute("rotWithShape", shadow->rotateWithShape);
        writeColor(c, shadow->color);
        out.end();
    }
    if (const PresetShadowEffect *shadow = effects.getPresetShadow()) {
        out.start("a:prstShdw").attribute("prst", QStringLiteral("shdw%1").arg(shadow->preset + 1))
            .attribute("dist", lengthOut(shadow->distance)).attribute("dir", shadow->direction.value());
        writeColor(c, shadow->color);
        out.end();
    }
    if (const ReflectionEffect *reflection = effects.getReflection()) {
        out.empty("a:reflection")
            .attribute("blurRad", lengthOut(reflection->blurRadius))
            .attribute("stA", fractionOut(reflection->startOpacity))
            .attribute("stPos", fractionOut(reflection->startPosition))
            .attribute("endA", fractionOut(reflection->endOpacity))
            .attribute("endPos", fractionOut(reflection->endPosition))
            .attribute("dist", lengthOut(reflection->distance))
            .attribute("dir", reflection->direction.value())
            .attribute("fadeDir", reflection->fadeDirection.value())
            .attribute("sx", fractionOut(reflection->horizontalScale))
            .attribute("sy", fractionOut(reflection->verticalScale));
        writeAngle(out, "kx", reflection->horizontalSkew);
        writeAngle(out, "ky", reflection->verticalSkew);
        out.attribute("algn", word(kAlignments, reflection->alignment))
            .attribute("rotWithShape", reflection->rotateWithShape);
    }
    if (const SoftEdgesEffect *edges = effects.getSoftEdges())
        out.empty("a:softEdge").attribute("rad", lengthOut(edges->radius));
    out.end();
}

Scene3D readScene3D(ReadContext &c)
{
    Scene3D scene;
    const xml::Reader &xml = c.xml;
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "camera"_x:
            scene.setCameraType(PrsetCameraType(indexOf(cameraNames(), xml.raw("prst"_x), CameraOrthographicFront)));
            if (xml.has("zoom"_x))
                scene.setCameraZoom(fraction(xml, "zoom"_x, 1));
            if (xml.has("fov"_x))
                scene.setFieldOfView(angle(xml, "fov"_x));
            for (xml::Children part(c.xml); part.next();) {
                if (xml.name() == "rot"_x)
                    scene.setCameraRotation(readRotation(xml));
            }
            break;
        case "lightRig"_x:
            scene.setLightType(LightRigType(indexOf(lightRigNames(), xml.raw("rig"_x), LightThreePoint)));
            scene.setLightDirection(named(xml, "dir"_x, kLightDirections, LightTop));
            for (xml::Children part(c.xml); part.next();) {
                if (xml.name() == "rot"_x)
                    scene.setLightRotation(readRotation(xml));
            }
            break;
        case "backdrop"_x: {
            BackdropPlane plane;
            for (xml::Children part(c.xml); part.next();) {
                if (xml.name() == "anchor"_x)
                    plane.anchor = readPoint(xml, false);
                else if (xml.name() == "norm"_x)
                    plane.normal = readPoint(xml, true);
                else if (xml.name() == "up"_x)
                    plane.up = readPoint(xml, true);
            }
            scene.setBackdropPlane(plane);
            break;
        }
        }
    }
    return scene;
}

void writeScene3D(WriteContext &c, const Scene3D &scene)
{
    if (scene.isNull())
        return;
    xml::Writer &out = c.xml;
    out.start("a:scene3d");
    out.start("a:camera").attribute("prst", cameraNames()[scene.cameraType()]);
    if (scene.hasFieldOfView())
        out.attribute("fov", scene.fieldOfView().value());
    if (scene.hasCameraZoom())
        out.attribute("zoom", fractionOut(scene.cameraZoom()));
    if (scene.hasCameraRotation())
        writeRotation(out, scene.cameraRotation());
    out.end();
    out.start("a:lightRig").attribute("rig", lightRigNames()[scene.lightType()])
        .attribute("dir", word(kLightDirections, scene.lightDirection()));
    if (scene.hasLightRotation())
        writeRotation(out, scene.lightRotation());
    out.end();
    if (scene.hasBackdropPlane()) {
        const BackdropPlane plane = scene.backdropPlane();
        out.start("a:backdrop");
        writePoint(out, "a:anchor", plane.anchor, false);
        writePoint(out, "a:norm", plane.normal, true);
        writePoint(out, "a:up", plane.up, true);
        out.end();
    }
    out.end();
}

Shape3D readShape3D(ReadContext &c)
{
    Shape3D shape = Shape3D::defaultShape3D();
    const xml::Reader &xml = c.xml;
    if (xml.has("z"_x))
        shape.setShapeDepth(length(xml, "z"_x));
    if (xml.has("extrusionH"_x))
        shape.setExtrusionHeight(length(xml, "extrusionH"_x));
    if (xml.has("contourW"_x))
        shape.setContourWidth(length(xml, "contourW"_x));
    if (xml.has("prstMaterial"_x))
        shape.setPresetMaterialType(named(xml, "prstMaterial"_x, kMaterials, MaterialWarmMatte));
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "bevel"_x: // of cells
        case "bevelT"_x: shape.setTopBevel(readBevel(xml)); break;
        case "bevelB"_x: shape.setBottomBevel(readBevel(xml)); break;
        case "extrusionClr"_x: shape.setExtrusionColor(readColorInside(c)); break;
        case "contourClr"_x: shape.setContourColor(readColorInside(c)); break;
        }
    }
    return shape;
}

void writeShape3D(WriteContext &c, const Shape3D &shape)
{
    if (shape.isNull())
        return;
    xml::Writer &out = c.xml;
    out.start("a:sp3d");
    if (shape.hasShapeDepth())
        out.attribute("z", lengthOut(shape.shapeDepth()));
    if (shape.hasExtrusionHeight())
        out.attribute("extrusionH", lengthOut(shape.extrusionHeight()));
    if (shape.hasContourWidth())
        out.attribute("contourW", lengthOut(shape.contourWidth()));
    if (shape.hasPresetMaterialType())
        out.attribute("prstMaterial", word(kMaterials, shape.presetMaterialType()));
    if (shape.hasTopBevel())
        writeBevel(out, "a:bevelT", shape.topBevel());
    if (shape.hasBottomBevel())
        writeBevel(out, "a:bevelB", shape.bottomBevel());
    if (shape.hasExtrusionColor()) {
        out.start("a:extrusionClr");
        writeColor(c, shape.extrusionColor());
        out.end();
    }
    if (shape.hasContourColor()) {
        out.start("a:contourClr");
        writeColor(c, shape.contourColor());
        out.end();
    }
    out.end();
}

ShapeStyle readShapeStyle(ReadContext &c)
{
    ShapeStyle style;
    for (xml::Children child(c.xml); child.next();) {
        const uint64_t name = c.xml.name();
        if (name == "fontRef"_x) {
            const uint64_t kind = c.xml.code("idx"_x);
            style.setFontReference(FontReference(
                kind == "major"_x ? FontMajor : kind == "minor"_x ? FontMinor : FontNone, readColorInside(c)));
            continue;
        }
        const unsigned index = unsigned(std::clamp<int64_t>(c.xml.integer("idx"_x), 0, 0xFFFF));
        const StyleMatrixReference reference(index, readColorInside(c));
        if (name == "lnRef"_x)
            style.setLineReference(reference);
        else if (name == "fillRef"_x)
            style.setFillReference(reference);
        else if (name == "effectRef"_x)
            style.setEffectReference(reference);
    }
    return style;
}

void writeShapeStyle(WriteContext &c, const char *name, const ShapeStyle &style)
{
    if (style.isNull())
        return;
    xml::Writer &out = c.xml;
    out.start(name);
    const auto writeReference = [&](const char *element, const StyleMatrixReference &reference) {
        out.start(element).attribute("idx", int64_t(reference.index()));
        if (!reference.color().isEmpty())
            writeColor(c, reference.color());
        out.end();
    };
    writeReference("a:lnRef", style.lineReference());
    writeReference("a:fillRef", style.fillReference());
    writeReference("a:effectRef", style.effectReference());
    const FontReference font = style.fontReference();
    out.start("a:fontRef")
        .attribute("idx",
            font.index() == FontMajor       ? "major"
                : font.index() == FontMinor ? "minor"
                                            : "none");
    if (!font.color().isEmpty())
        writeColor(c, font.color());
    out.end();
    out.end();
}

}
