/*
 * Turns the shape properties of DrawingML into a ShapeLook and back. Reading takes the children as
 * they come and leaves members null where the markup says nothing; writing puts them in the order
 * of the schema. Fills and lines that are switched off keep their former look in two known
 * extensions, and other extensions are kept as they are and written again behind those.
 */
#include "core/markup/shape_look.h"

#include "core/drawing/gradients.h"
#include "core/markup/dml_names.h"

namespace dml {

using namespace drawing;

namespace {

// The position of a word is the number in blackWhiteMode, for reading and writing, so the order
// must stay.
constexpr const char *kBlackWhiteModes[] = { "clr", "auto", "gray", "ltGray", "invGray", "grayWhite", "blackGray",
    "blackWhite", "black", "white", "hidden" };

// What fill and line look like as soon as they are switched on again.
constexpr char kHiddenFill[] = "{909E8E84-426E-40DD-AFC4-6F175D3DCCD1}", kHiddenLine[] = "{91240B29-F687-4F45-9708-019B960494DF}";

// A null fill says nothing and so isn't hidden: only a stated "no fill" can have a look to come
// back to.
bool isHidden(const Fill &fill)
{
    return !fill.isNull() && fill.type() == FillNone;
}

/// Pictures need more than their markup.
Fill behind(const Fill &fill)
{
    return isHidden(fill) && !fill.hasBlip() ? revealedFill(fill) : Fill();
}

// Needs the fill and the line to be read already, as they are when extLst stands last. A hidden
// look beside a fill or line that isn't switched off is not taken up, but kept like an unknown
// extension.
void readExtensions(ReadContext &c, ShapeLook &look)
{
    for (xml::Children extension(c.xml); extension.next();) {
        const QString kind = c.xml.string("uri"_x);
        const bool isFillOnly = kind == QLatin1String(kHiddenFill) && isHidden(look.fill);
        if (!isFillOnly && !(kind == QLatin1String(kHiddenLine) && isHidden(look.outline.fill()))) {
            keepElement(c, "spPr/extLst");
            continue;
        }
        // The hidden line is itself an outline and is read at this level; a hidden fill is a
        // wrapper, with the fill one level further down.
        for (xml::Children hidden(c.xml); hidden.next();) {
            if (!isFillOnly) {
                const Outline line = readOutline(c);
                look.outline.setFill(hiddenFill(line.fill()));
                // A width that the outline states itself goes before that of its hidden look.
                if (!look.outline.hasWidth() && line.hasWidth())
                    look.outline.setWidth(line.width());
                continue;
            }
            for (xml::Children child(c.xml); child.next();) {
                if (isFill(c.xml))
                    look.fill = hiddenFill(readFill(c));
            }
        }
    }
}

// Without a hidden look or anything kept, no empty a:extLst is written.
void writeExtensions(WriteContext &c, const ShapeLook &look)
{
    const Fill fill = behind(look.fill), line = behind(look.outline.fill());
    if (fill.isNull() && line.isNull() && !hasKept(c, "spPr/extLst"))
        return;
    c.xml.start("a:extLst");
    const auto write = [&c](const char *kind, const char *name, const Fill &hidden) {
        if (hidden.isNull())
            return;
        c.xml.start("a:ext").attribute("uri", kind);
        // The prefix is declared right here, so the element doesn't depend on what the page around
        // it declares.
        c.xml.start(name).attribute("xmlns:a14", "http://schemas.microsoft.com/office/drawing/2010/main");
        writeFill(c, hidden);
        c.xml.end();
        c.xml.end();
    };
    write(kHiddenFill, "a14:hiddenFill", fill);
    write(kHiddenLine, "a14:hiddenLine", line);
    writeKept(c, "spPr/extLst");
    c.xml.end();
}

}

void readTransform(ReadContext &c, ShapeLook &look)
{
    const xml::Reader &xml = c.xml;
    if (xml.has("rot"_x))
        look.transform.setRotation(angle(xml, "rot"_x));
    look.transform.setHorizontalFlipped(xml.boolean("flipH"_x));
    look.transform.setVerticalFlipped(xml.boolean("flipV"_x));
    // As it will be written: a group of half a unit would show its shapes elsewhere by then.
    const auto whole = [&xml](uint64_t name) { return double(lengthOut(length(xml, name))); };
    // Negative sizes count as zero, here as in writeTransform.
    const auto size = [&whole] { return QSizeF(std::max(0.0, whole("cx"_x)), std::max(0.0, whole("cy"_x))); };
    // Held until chExt comes, which alone sets childSpace: a chOff without it has no effect.
    QPointF childOffset;
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "off"_x: look.transform.setOffset({ whole("x"_x), whole("y"_x) }); break;
        case "ext"_x: look.transform.setExtents(size()); break;
        case "chOff"_x: childOffset = { whole("x"_x), whole("y"_x) }; break;
        case "chExt"_x: look.childSpace = QRectF(childOffset, size()); break;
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
        case "extLst"_x: readExtensions(c, look); break;
        // Fills come under several names, so isFill decides instead of a case for each. Other
        // unknown children are passed over.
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
    // No turn is the default and needs no attribute.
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
    // An offset or extents alone still bring both elements, taken from the same rectangle.
    if (transform.hasOffset() || transform.hasExtents())
        writePlace("a:off", "a:ext", transform.rect());
    if (look.childSpace)
        writePlace("a:chOff", "a:chExt", *look.childSpace);
    out.end();
}

// The schema fixes this sequence, from a:xfrm to a:extLst. Strict programs refuse children in
// another order, so a new member has to be written at its proper place.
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
    writeExtensions(c, look);
    c.xml.end();
}

}
