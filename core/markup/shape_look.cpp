#include "core/markup/shape_look.h"

#include "core/markup/dml_names.h"

namespace dml {

using namespace drawing;

namespace {

constexpr const char *kBlackWhiteModes[] = { "clr", "auto", "gray", "ltGray", "invGray", "grayWhite", "blackGray",
    "blackWhite", "black", "white", "hidden" };

}

void readTransform(ReadContext &c, ShapeLook &look)
{
    const xml::Reader &xml = c.xml;
    if (xml.has("rot"_x))
        look.transform.setRotation(angle(xml, "rot"_x));
    look.transform.setHorizontalFlipped(xml.boolean("flipH"_x));
    look.transform.setVerticalFlipped(xml.boolean("flipV"_x));
    QPointF childOffset;
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "off"_x: look.transform.setOffset({ length(xml, "x"_x), length(xml, "y"_x) }); break;
        case "ext"_x: look.transform.setExtents({ length(xml, "cx"_x), length(xml, "cy"_x) }); break;
        case "chOff"_x: childOffset = { length(xml, "x"_x), length(xml, "y"_x) }; break;
        case "chExt"_x:
            look.childSpace = QRectF(childOffset, QSizeF(length(xml, "cx"_x), length(xml, "cy"_x)));
            break;
        }
    }
}

ShapeLook readShapeLook(ReadContext &c)
{
    ShapeLook look;
    const xml::Reader &xml = c.xml;
    if (xml.has("bwMode"_x))
        look.blackWhiteMode = named(xml, "bwMode"_x, kBlackWhiteModes, 1);
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "xfrm"_x: readTransform(c, look); break;
        case "custGeom"_x:
        case "prstGeom"_x: look.geometry = readGeometry(c); break;
        case "ln"_x: look.outline = readOutline(c); break;
        case "effectLst"_x:
        case "effectDag"_x: look.effects = readEffects(c); break;
        case "scene3d"_x: look.scene3D = readScene3D(c); break;
        case "sp3d"_x: look.shape3D = readShape3D(c); break;
        case "extLst"_x: keepElement(c, "spPr"); break;
        default:
            if (isFill(xml))
                look.fill = readFill(c);
        }
    }
    return look;
}

void writeTransform(WriteContext &c, const char *name, const ShapeLook &look)
{
    const Transform2D &transform = look.transform;
    if (!transform.hasOffset() && !transform.hasExtents() && !transform.hasRotation() && !transform.horizontalFlipped()
        && !transform.verticalFlipped())
        return;
    xml::Writer &out = c.xml;
    out.start(name);
    if (transform.hasRotation() && transform.rotation().value())
        out.attribute("rot", transform.rotation().value());
    if (transform.horizontalFlipped())
        out.attribute("flipH", true);
    if (transform.verticalFlipped())
        out.attribute("flipV", true);
    const auto writePlace = [&](const char *offset, const char *extents, const QRectF &rect) {
        out.empty(offset).attribute("x", lengthOut(rect.x())).attribute("y", lengthOut(rect.y()));
        out.empty(extents).attribute("cx", std::max<int64_t>(lengthOut(rect.width()), 0))
            .attribute("cy", std::max<int64_t>(lengthOut(rect.height()), 0));
    };
    if (transform.hasOffset() || transform.hasExtents())
        writePlace("a:off", "a:ext", transform.rect());
    if (look.childSpace)
        writePlace("a:chOff", "a:chExt", *look.childSpace);
    out.end();
}

void writeShapeLook(WriteContext &c, const char *name, const ShapeLook &look)
{
    c.xml.start(name);
    if (look.blackWhiteMode >= 0)
        c.xml.attribute("bwMode", word(kBlackWhiteModes, look.blackWhiteMode));
    writeTransform(c, "a:xfrm", look);
    writeGeometry(c, look.geometry);
    writeFill(c, look.fill);
    writeOutline(c, "a:ln", look.outline);
    writeEffects(c, look.effects);
    writeScene3D(c, look.scene3D);
    writeShape3D(c, look.shape3D);
    writeKept(c, "spPr");
    c.xml.end();
}

}
