/*
 * Turns the geometry of a DrawingML shape into a Geometry2D and back into markup. On the way in,
 * readGeometry tells a custom geometry from a preset one, and readDefinition hands the lists of a
 * custom one to the readers for guides, handles and paths. They share one reader that stands on
 * the current element, so an element's own name and attributes are taken before its children are
 * stepped through. On the way out, writeGeometry makes the same choice and the write functions
 * mirror the readers. Coordinates travel as AdjArgument, which holds either a number or the name
 * of a guide.
 */
#include "core/base/budget.h"
#include "core/drawing/geometry_2d.h"
#include "core/markup/dml_names.h"

#include <cmath>
#include <cstring>

namespace dml {

using namespace drawing;

namespace {

// Indexed by the fill mode's value when writing. "none" stands at 0 and at 1, so a search by word
// cannot tell which is meant; readPath settles that word itself before it looks here.
constexpr const char *kFillModes[] = { "none", "none", "norm", "lighten", "lightenLess", "darken", "darkenLess" };

/// Names and formulas are written as they were read. What would be markup there becomes another sign, for whoever names it, too.
QByteArray bytes(std::string_view text)
{
    QByteArray plain(text.data(), int(text.size()));
    for (char &letter : plain) {
        // The cast matters where char is signed: bytes of UTF-8 above 0x7F would be negative
        // there, count as below a space and be lost. As it is, they pass unchanged, while a<b
        // becomes a_b. The length stays the same.
        if (uchar(letter) < ' ' || std::strchr("\"'<>&", letter))
            letter = '_';
    }
    return plain;
}
AdjArgument argument(const xml::Reader &xml, uint64_t attribute) { return AdjArgument(bytes(xml.raw(attribute))); }

GeometryGuide readGuide(const xml::Reader &xml)
{
    GeometryGuide guide;
    // setFormula splits the text into an operation and its operands, which is what readAdjusts
    // looks at afterwards.
    guide.setFormula(bytes(xml.raw("fmla"_x)));
    guide.name = bytes(xml.raw("name"_x));
    return guide;
}

AdjustValues readAdjusts(xml::Reader &xml)
{
    AdjustValues values;
    for (xml::Children child(xml); child.next();) {
        // The names of the children are not checked. A guide "val 50000" gives the pair of its
        // name and 50000; one whose operand is a name is dropped.
        const GeometryGuide guide = readGuide(xml);
        // Adjust values are plain numbers; whatever else stands there has no meaning.
        if (guide.operation == GuideVal && guide.a.isNumber())
            values.emplace_back(guide.name, guide.a.number());
    }
    return values;
}

AdjustHandle readHandle(xml::Reader &xml)
{
    AdjustHandle handle;
    handle.polar = xml.name() == "ahPolar"_x;
    // The guide to be changed is kept as a plain name, since a handle cannot move a number. The
    // limits may be numbers or names and so become arguments.
    const auto direction = [&](uint64_t adjust, uint64_t min, uint64_t max) {
        return AdjustHandle::Direction { bytes(xml.raw(adjust)), argument(xml, min), argument(xml, max) };
    };
    handle.first = handle.polar ? direction("gdRefR"_x, "minR"_x, "maxR"_x) : direction("gdRefX"_x, "minX"_x, "maxX"_x);
    handle.second
        = handle.polar ? direction("gdRefAng"_x, "minAng"_x, "maxAng"_x) : direction("gdRefY"_x, "minY"_x, "maxY"_x);
    for (xml::Children child(xml); child.next();) {
        if (xml.name() == "pos"_x) {
            handle.x = argument(xml, "x"_x);
            handle.y = argument(xml, "y"_x);
        }
    }
    return handle;
}

Path2D readPath(xml::Reader &xml)
{
    Path2D path;
    // In units of its own, which may be smaller than any on slides.
    constexpr double Most = 27273042316900;
    // Only the upper end is bounded here. Sizes that are not above zero are kept, and writePath
    // leaves them out.
    path.setWidth(std::min(xml.number("w"_x), Most));
    path.setHeight(std::min(xml.number("h"_x), Most));
    path.setStroked(xml.boolean("stroke"_x, true));
    path.setExtrusionOk(xml.boolean("extrusionOk"_x, true));
    // Without the attribute the path keeps the fill mode it was created with.
    if (xml.has("fill"_x))
        path.setFillMode(
            xml.raw("fill"_x) == "none" ? PathFillNone : named(xml, "fill"_x, kFillModes, int(PathFillNorm)));
    for (xml::Children command(xml); command.next();) {
        const uint64_t name = xml.name();
        if (name == "close"_x) {
            path.addClose();
            continue;
        }
        // An arc has its four arguments as attributes of the command itself; the other drawing
        // commands have theirs in child points.
        if (name == "arcTo"_x) {
            path.addArcTo(
                argument(xml, "wR"_x), argument(xml, "hR"_x), argument(xml, "stAng"_x), argument(xml, "swAng"_x));
            continue;
        }
        AdjArgument points[6];
        int n = 0;
        for (xml::Children point(xml); point.next();) {
            // Each point fills two places, so n is 0, 2 or 4 when this passes and both writes fit.
            // Further points are stepped over.
            if (n < 6) {
                points[n++] = argument(xml, "x"_x);
                points[n++] = argument(xml, "y"_x);
            }
        }
        // A command with too few points is left out as a whole: a cubicBezTo with two points has n
        // == 4 and meets no branch. Surplus points do no harm, as each command takes only the
        // first ones it needs.
        if (name == "moveTo"_x && n >= 2)
            path.addMoveTo(points[0], points[1]);
        else if (name == "lnTo"_x && n >= 2)
            path.addLineTo(points[0], points[1]);
        else if (name == "quadBezTo"_x && n >= 4)
            path.addQuadBezierTo(points[0], points[1], points[2], points[3]);
        else if (name == "cubicBezTo"_x && n >= 6)
            path.addCubicBezierTo(points[0], points[1], points[2], points[3], points[4], points[5]);
    }
    return path;
}

GeometryDefinition readDefinition(xml::Reader &xml)
{
    constexpr int Handle = 5, Path = 20; // steps, for what stays of a few letters
    GeometryDefinition definition;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        // A second avLst would replace the first, while guides, handles, sites and paths are added
        // to those already there, in the order of the file.
        case "avLst"_x: definition.adjusts = readAdjusts(xml); break;
        case "gdLst"_x:
            for (xml::Children guide(xml); guide.next();)
                definition.guides.push_back(readGuide(xml));
            break;
        case "ahLst"_x:
            for (xml::Children handle(xml); handle.next();) {
                // When the budget refuses, this handle is skipped and the loop goes on, so the
                // lists after it are still read. Paths are treated alike, at a higher price.
                if (Budget::take(Handle))
                    definition.handles.push_back(readHandle(xml));
            }
            break;
        case "cxnLst"_x:
            for (xml::Children site(xml); site.next();) {
                ConnectionSiteFormula formula;
                formula.angle = argument(xml, "ang"_x);
                // Should there be several positions, the last one stays.
                for (xml::Children pos(xml); pos.next();) {
                    formula.x = argument(xml, "x"_x);
                    formula.y = argument(xml, "y"_x);
                }
                definition.sites.push_back(formula);
            }
            break;
        case "rect"_x:
            definition.textBox.setLeft(argument(xml, "l"_x));
            definition.textBox.setTop(argument(xml, "t"_x));
            definition.textBox.setRight(argument(xml, "r"_x));
            definition.textBox.setBottom(argument(xml, "b"_x));
            break;
        case "pathLst"_x:
            for (xml::Children path(xml); path.next();) {
                if (Budget::take(Path))
                    definition.paths.push_back(readPath(xml));
            }
            break;
        }
    }
    return definition;
}

// Counterpart of argument(): a number goes out through lengthOut, a name as it is. The pointer
// from constData() is used within the same statement, so it holds even if name() returns a
// temporary.
void writeArgument(xml::Writer &out, const char *name, const AdjArgument &value)
{
    // Places are whole numbers in files.
    if (value.isNumber())
        out.attribute(name, lengthOut(value.number()));
    else
        out.attribute(name, value.name().constData());
}

void writeAdjusts(xml::Writer &out, const AdjustValues &values)
{
    out.start("a:avLst");
    // Written in the one form that readAdjusts accepts. Values are rounded to whole numbers, so
    // 16666.7 goes out as "val 16667".
    for (const auto &[name, value] : values) {
        out.empty("a:gd").attribute("name", name.c_str())
            .attribute("fmla", "val " + QByteArray::number(qlonglong(std::llround(value))));
    }
    out.end();
}

void writePath(xml::Writer &out, const Path2D &path)
{
    // Attributes are written only where they differ from the usual. For stroke and extrusionOk
    // that is true, which is also what readPath takes when they are missing.
    out.start("a:path");
    if (path.width() > 0)
        out.attribute("w", lengthOut(path.width()));
    if (path.height() > 0)
        out.attribute("h", lengthOut(path.height()));
    if (path.fillMode() != PathFillNorm)
        out.attribute("fill", word(kFillModes, path.fillMode()));
    if (!path.isStroked())
        out.attribute("stroke", false);
    if (!path.isExtrusionOk())
        out.attribute("extrusionOk", false);
    // Indexed by Path2D::Command, so the order here must follow that enumeration.
    static constexpr const char *commands[] = { "a:moveTo", "a:lnTo", "a:cubicBezTo", "a:quadBezTo", "a:arcTo",
        "a:close" };
    // The arguments of all commands lie in one row and this pointer runs through it without being
    // set back. A moveTo takes places 0 and 1, a lnTo after it 2 and 3. A command that took one
    // too many or too few would shift all that follow.
    const AdjArgument *argument = path.arguments().data();
    for (const Path2D::Command command : path.commands()) {
        out.start(commands[command]);
        if (command == Path2D::ArcTo) {
            for (const char *name : { "wR", "hR", "stAng", "swAng" })
                writeArgument(out, name, *argument++);
        } else {
            for (int i = 0; i < Path2D::argumentCount(command); i += 2) {
                out.empty("a:pt");
                writeArgument(out, "x", *argument++);
                writeArgument(out, "y", *argument++);
            }
        }
        out.end();
    }
    out.end();
}

void writeDefinition(xml::Writer &out, const GeometryDefinition &definition)
{
    // The lists go out in the sequence that the DrawingML schema lays down for a custom geometry,
    // and their elements are written even when empty.
    out.start("a:custGeom");
    writeAdjusts(out, definition.adjusts);
    out.start("a:gdLst");
    for (const GeometryGuide &guide : definition.guides)
        out.empty("a:gd").attribute("name", guide.name.constData()).attribute("fmla", guide.formula().constData());
    out.end();
    out.start("a:ahLst");
    for (const AdjustHandle &handle : definition.handles) {
        out.start(handle.polar ? "a:ahPolar" : "a:ahXY");
        const auto writeDirection = [&](const AdjustHandle::Direction &direction, const char *adjust, const char *min,
                                        const char *max) {
            // A handle may move in one direction only. Without a guide to change, the limits are
            // left out along with it.
            if (direction.adjust.isEmpty())
                return;
            out.attribute(adjust, direction.adjust.constData());
            writeArgument(out, min, direction.min);
            writeArgument(out, max, direction.max);
        };
        writeDirection(handle.first, handle.polar ? "gdRefR" : "gdRefX", handle.polar ? "minR" : "minX",
            handle.polar ? "maxR" : "maxX");
        writeDirection(handle.second, handle.polar ? "gdRefAng" : "gdRefY", handle.polar ? "minAng" : "minY",
            handle.polar ? "maxAng" : "maxY");
        // Both directions are attributes of the handle's element, so they have to be written
        // before this child begins.
        out.empty("a:pos");
        writeArgument(out, "x", handle.x);
        writeArgument(out, "y", handle.y);
        out.end();
    }
    out.end();
    out.start("a:cxnLst");
    for (const ConnectionSiteFormula &site : definition.sites) {
        out.start("a:cxn");
        writeArgument(out, "ang", site.angle);
        out.empty("a:pos");
        writeArgument(out, "x", site.x);
        writeArgument(out, "y", site.y);
        out.end();
    }
    out.end();
    out.empty("a:rect");
    writeArgument(out, "l", definition.textBox.left());
    writeArgument(out, "t", definition.textBox.top());
    writeArgument(out, "r", definition.textBox.right());
    writeArgument(out, "b", definition.textBox.bottom());
    out.start("a:pathLst");
    for (const Path2D &path : definition.paths)
        writePath(out, path);
    out.end();
    out.end();
}

}

Geometry2D readGeometry(ReadContext &c)
{
    if (c.xml.name() == "custGeom"_x)
        return Geometry2D(std::make_unique<CustomGeometry2D>(readDefinition(c.xml)));
    // Shapes and text warps alike: a:prstGeom, a:prstTxWarp.
    const PresetShapeType type = presetShapeTypeFromName(bytes(c.xml.raw("prst"_x)));
    // A preset cannot be of the custom type, as no definition comes with it; a rectangle stands
    // in.
    auto geometry = std::make_unique<PresetGeometry2D>(type == ShapeCustom ? ShapeRect : type);
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "avLst"_x)
            geometry->setAdjustValues(readAdjusts(c.xml));
    }
    return Geometry2D(std::move(geometry));
}

void writeGeometry(WriteContext &c, const Geometry2D &geometry)
{
    const IGeometry2DData *data = geometry.data();
    if (!data)
        return;
    if (const auto *custom = dynamic_cast<const CustomGeometry2D *>(data)) {
        // A copy, since the geometry is const. The values now in force are laid over the
        // definition's own by name: with adj at 50000 in the definition and 30000 in the geometry,
        // "val 30000" is written. Values the definition does not know are dropped.
        GeometryDefinition definition = custom->definition();
        for (const auto &[name, value] : data->adjustValues()) {
            for (auto &[known, old] : definition.adjusts)
                old = known == name ? value : old;
        }
        writeDefinition(c.xml, definition);
        return;
    }
    // TextNoShape is asked for separately, both for the element and for its name, because it is to
    // be written as a text warp.
    c.xml.start(isTextWarp(data->type()) || data->type() == TextNoShape ? "a:prstTxWarp" : "a:prstGeom")
        .attribute("prst", data->type() == TextNoShape ? QByteArray("textNoShape") : presetShapeName(data->type()));
    writeAdjusts(c.xml, data->adjustValues());
    c.xml.end();
}

}
