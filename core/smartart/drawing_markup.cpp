/*
 * Turns a finished layout into the dsp:drawing markup and, on the way back, clears edited text of
 * the formats that the drawing added. drawingOf() goes through the shapes in painting order and
 * gives each seen one to a ShapeWriter, together with the formats that OldLook finds for it. The
 * writer asks first what the shape has of its own, then its point, then the old look, and only
 * then falls back on the colour lists and the style of its label. Layouts measure places in
 * millimetres and texts in points; the markup wants whole EMU and hundredths of points.
 * plainText() undoes what ShapeWriter::formatted() adds, so a change to the one usually needs a
 * change to the other.
 */
#include "core/smartart/drawing_markup.h"

#include "core/base/file_units.h"
#include "core/base/units.h"
#include "core/drawing/angle.h"
#include "core/drawing/contrast.h"
#include "core/markup/dml.h"
#include "core/smartart/diagram_styles.h"
#include "core/smartart/shape_names.h"

#include <QHash>

#include <algorithm>
#include <cmath>

namespace drawing::smartart {

namespace {

constexpr int UnitsPerPoint = 100; ///< of text sizes

// Markup wants integers. NaN and both infinities become 0, and finite values are cut to a range
// that llround() can hold, since its result is unspecified beyond that.
QString whole(double value)
{
    constexpr double Most = 1e12; // whatever a broken definition asks for
    return QString::number(std::llround(std::isfinite(value) ? std::clamp(value, -Most, Most) : 0));
}

// Takes millimetres and degrees.
Element transform(const QByteArray &name, const QRectF &place, double rotation)
{
    Element transform(name, {},
        { Element("a:off", { { "x", whole(place.left() * EmuPerMillimetre) }, { "y", whole(place.top() * EmuPerMillimetre) } }),
            Element("a:ext", { { "cx", whole(place.width() * EmuPerMillimetre) }, { "cy", whole(place.height() * EmuPerMillimetre) } }) });
    // The second fmod brings negative angles into the range from 0 to 360: -90 gives 270, and 360
    // gives 0, so that no rotation is written for a full turn.
    rotation = std::fmod(std::fmod(rotation, 360) + 360, 360);
    if (rotation > 0.001)
        transform.set("rot", whole(rotation * Angle::PerDegree));
    return transform;
}

// ---- Colours ----

/// The colour of the list for one of several shapes that share a label.
Element colorFrom(const Element *list, int index, int count, const Looks &looks)
{
    // Without a list or colours the result is a null element, which callers take as "leave it to
    // the style".
    const int colors = list ? int(list->children.size()) : 0;
    if (!colors)
        return {};
    const QString method = list->attribute("meth");
    // Shapes beyond the end of the list begin again: with three colours, index 4 takes the second.
    // A negative index counts as 0.
    if (colors == 1 || method == QLatin1String("repeat"))
        return list->children[size_t(std::max(0, index) % colors)];
    // From the first to the last colour, and for "cycle" back again.
    double at = count > 1 ? double(std::clamp(index, 0, count - 1)) / (count - 1) : 0;
    // This comes to 1 - |1 - 2 * index / count|. Four shapes get 0, 0.5, 1 and 0.5, so the last
    // one stops a step before the first colour and the ring closes without showing it twice.
    if (method == QLatin1String("cycle"))
        at = 1 - std::abs(1 - 2 * at * (count - 1) / count);
    // From here on it is a place in the list: 0.75 of the way through three colours is 1.5,
    // halfway between the second and the third.
    at *= colors - 1;
    const int before = std::min(int(at), colors - 1);
    Element color = list->children[size_t(before)];
    const double rest = at - before;
    // Right on a colour, or without a way to work out real colours, the markup of the list goes
    // out unchanged.
    if (rest < 0.001 || before + 1 >= colors || !looks.colorOf)
        return color;
    // Hue, saturation and lightness are fractions from 0 to 1 here; Qt gives greys a hue of -1.
    const QColor from = looks.colorOf(color).toHsl(), to = looks.colorOf(list->children[size_t(before) + 1]).toHsl();
    if (!from.isValid() || !to.isValid())
        return color;
    // A way from 0.9 to 0.1 is -0.8, through the middle of the circle, not +0.2 across its end.
    // With "ccw" a rising way such as +0.2 becomes -0.8.
    double turn = to.hslHueF() - from.hslHueF(); // never past red, as other programs do it
    if (from.hslHueF() < 0 || to.hslHueF() < 0)
        turn = 0; // greys have none
    else if (turn > 0 && list->attribute("hueDir") == QLatin1String("ccw"))
        turn -= 1;
    // The steps go behind the changes that the colour has already and count from it, so a theme
    // colour stays one and follows the theme. A turn of 0.2 at half way is a hue offset of 36
    // degrees.
    const auto add = [&color](const char *name, double value) { color.children.push_back(Element(name, { { "val", whole(value) } })); };
    add("a:hueOff", turn * rest * 360 * Angle::PerDegree);
    add("a:satOff", (to.hslSaturationF() - from.hslSaturationF()) * rest * PartsPerWhole);
    add("a:lumOff", (to.lightnessF() - from.lightnessF()) * rest * PartsPerWhole);
    return color;
}

// Finds the entry for a label in a colour or style definition. The pointer leads into the
// definition, which must outlive it; it is null only when there are no entries.
const Element *labelled(const Element &definition, const QString &label)
{
    const Element *usual = nullptr;
    for (const Element &child : definition.children) {
        if (child.name != "dgm:styleLbl")
            continue;
        if (child.attribute("name") == label)
            return &child;
        // The first entry stands in until "node1" turns up, while the search for the exact name
        // goes on.
        if (!usual || child.attribute("name") == QLatin1String("node1"))
            usual = &child;
    }
    return usual;
}

// ---- Looks of older programs ----

class OldLook {
public:
    // diagramStyleAt() gives null for an unknown kind or for index -1, and then the whole class
    // answers null and the shapes keep their modern look.
    OldLook(const Layout &layout, const Looks &looks)
        : m_kind(kindOfLayout(layout.id))
        , m_style(diagramStyleAt(m_kind, diagramStyleIndex(m_kind, looks.colors.attribute("uniqueId"), looks.style.attribute("uniqueId"))))
    {
        // Several shapes may show the same item; they only insert the same pairs again.
        for (const LaidShape &shape : layout.shapes) {
            if (!m_style || !shape.item)
                continue;
            for (const Item &child : shape.item->children)
                m_above.insert(&child, shape.item);
        }
    }

    /// Null when the look says nothing about the shape.
    const FormatList *formatsOf(const LaidShape &shape) const
    {
        // The order of the tests matters: lines and words alone are told by their missing form,
        // and must be gone before a node format is chosen. The point must have a dgm:prSet, as it
        // is read without a check.
        if (!m_style || !shape.isSeen)
            return nullptr;
        const std::vector<FormatList> &nodes = m_style->nodes;
        const Element *properties = shape.point.child("dgm:prSet");
        size_t index = size_t(std::max(0, properties->integer("presStyleIdx")));
        if (shape.form.isEmpty() && !shape.route.isEmpty())
            return m_style->lines.empty() ? nullptr : &m_style->lines;
        // Words without a form take this format only when it has a fill or calls for light text.
        // Otherwise it would change nothing that is worth giving up the modern look for.
        if (shape.form.isEmpty())
            return isDark(m_style->besides) || lookOf(m_style->besides).fill.type() != FillNone ? &m_style->besides : nullptr;
        // Levels count here, not the running number of the shape, so all nodes of one level look
        // alike.
        if (m_kind == OrganisationChart) {
            if (shape.item && shape.item->isAssistant())
                return &m_style->besides;
            index = 0; // those at the top lie below the document
            // The document itself is nobody's child in the map, so the walk ends there. A node
            // right below it stays at 0, its child gets 1. A shape without an item also stays at
            // 0.
            for (const Item *above = m_above.value(shape.item); m_above.contains(above); above = m_above.value(above))
                ++index;
        }
        // The hub has the first format for itself.
        if (m_kind == HubAndSpokes && properties->attribute("presStyleLbl") != QLatin1String("node0") && nodes.size() > 1)
            return &nodes[1 + index % (nodes.size() - 1)];
        // With three formats, the fifth node (index 4) takes the second again. A style must have
        // at least one node format, or the remainder would divide by zero.
        const FormatList &format = nodes[m_kind == HubAndSpokes ? 0 : index % nodes.size()];
        // Small arrows between the nodes have no room for outlines.
        return shape.isTransition && !isDark(format) ? nullptr : &format;
    }

private:
    // Must stay declared before m_style, whose initializer reads it.
    const DiagramKind m_kind;
    const DiagramStyle *m_style;
    // From each item to the one above it. The pointers belong to the layout, so this object must
    // not outlive it.
    QHash<const Item *, const Item *> m_above;
};

// Writes the look with the common shape writer and reads it back, so that own() can search it like
// a dgm:spPr. The outer element is there to declare the namespace and is thrown away.
Element markupOf(const FormatList &list)
{
    xml::Writer out;
    out.start("x").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
    dml::WriteContext context { out };
    dml::writeShapeLook(context, "a:look", lookOf(list));
    const Element all = Element::parse(out.finish());
    return all.children.empty() ? Element() : all.children.front();
}

// ---- Shapes ----

class ShapeWriter {
public:
    // Keeps references to the shape and the looks, and pointers into the latter, so it should live
    // no longer than they do. The old formats are turned into markup at once and are not needed
    // afterwards.
    ShapeWriter(const LaidShape &shape, const Looks &looks, const FormatList *old)
        : m_shape(shape)
        , m_looks(looks)
    {
        const Element *properties = shape.point.child("dgm:prSet");
        const QString label = properties->attribute("presStyleLbl");
        m_index = properties->integer("presStyleIdx");
        m_count = std::max(1, properties->integer("presStyleCnt")); // some files don't tell
        // Lines and words without a label would otherwise get the colours of "node1" through the
        // fallback in labelled(). The style has no such exception.
        m_colors = label.isEmpty() && shape.form.isEmpty() ? nullptr : labelled(looks.colors, label);
        m_style = labelled(looks.style, label);
        if (old) {
            m_old = markupOf(*old);
            m_isDark = isDark(*old);
        }
    }

    // The children must come in the order that the schema sets: names, properties, style, text,
    // place of the text.
    Element write() const
    {
        Element shape("dsp:sp", { { "modelId", m_shape.point.attribute("modelId") } });
        Element names = keptNames(m_shape.point);
        // The names of an empty element serve as the measure for "nothing kept". Only then does a
        // shape with texts, or a transition, borrow the names of the point that it shows.
        if (names.fragment() == keptNames(Element()).fragment() && (!m_shape.texts.empty() || m_shape.isTransition))
            names = keptNames(source());
        shape.children = { Element("dsp:nvSpPr", {}, { std::move(names), Element("dsp:cNvSpPr") }),
            properties() };
        // A style that people chose goes out as it is. One from the definition is a copy whose
        // colours are still placeholders, so it needs colorStyle().
        const Element *own = ownStyle();
        if (const Element *style = own ? own : m_style ? m_style->child("dgm:style") : nullptr) {
            shape.children.push_back(*style);
            shape.children.back().name = "dsp:style";
            if (!own)
                colorStyle(shape.children.back());
        }
        if (!m_shape.texts.empty()) {
            shape.children.push_back(text());
            if (!m_shape.textPlace.isNull())
                shape.children.push_back(transform("dsp:txXfrm", textArea().place, m_shape.textRotation));
        } else if (const Element *words = ownWords()) {
            shape.children.push_back(*words);
            shape.children.back().name = "dsp:txBody";
            // Words that come without any frame settings stand in the middle. A single attribute
            // is taken as a choice, and then nothing is added.
            if (Element &properties = shape.children.back().ensureFirst("a:bodyPr"); properties.attributes.empty())
                properties.set("anchor", QStringLiteral("ctr"));
        } else if (m_shape.isTransition && !m_shape.form.isEmpty()) {
            shape.children.push_back(roomForWords());
        }
        return shape;
    }

private:
    /// The point that the shape stands for, or its own when that is none that people see.
    const Element &source() const
    {
        // The first text decides when there are several. Everything that is inherited from a
        // point, such as fill, style and names, goes through here.
        if (!m_shape.texts.empty())
            return *m_shape.texts.front().point;
        if (!m_shape.item || m_shape.isBlank)
            return m_shape.point;
        // A transition can belong to the arrow before or after its item; the point that the shape
        // is associated with tells which.
        const bool isBefore = m_shape.item->before.attribute("modelId") == m_shape.point.child("dgm:prSet")->attribute("presAssocID");
        return !m_shape.isTransition ? m_shape.item->point : isBefore ? m_shape.item->before : m_shape.item->after;
    }

    /// That people chose for this shape, or for its point in another layout.
    const Element *ownStyle() const
    {
        // The shape's own style wins over that of its point. Shapes without a form don't inherit
        // one, so a node's style doesn't appear again behind its loose words or on its lines.
        const Element *own = m_shape.point.child("dgm:prSet")->child("dgm:style");
        const Element *properties = own || m_shape.form.isEmpty() ? nullptr : source().child("dgm:prSet");
        return properties ? properties->child("dgm:style") : own;
    }

    /// What people wrote on an arrow or another shape that shows no point.
    const Element *ownWords() const
    {
        // A transition without words of its own shows those of the point after its item. Text of
        // nothing but spaces counts as none, so that roomForWords() gets its turn.
        for (const Element *point : { &m_shape.point, m_shape.isTransition && m_shape.item ? &m_shape.item->after : nullptr }) {
            const Element *text = point ? point->child("dgm:t") : nullptr;
            if (text && !text->wholeText().trimmed().isEmpty())
                return text;
        }
        return nullptr;
    }

    /// Arrows are small, but a short word should fit when somebody writes one.
    Element roomForWords() const
    {
        // An arrow 10 mm high has about 28.3 points, of which 35 percent are 9.9, so the size is
        // 9. Very flat and very high ones end at 5 and 18.
        constexpr double PointsPerMillimetre = 72 / 25.4, PartOfHeight = 0.35, Smallest = 5, Largest = 18;
        const double size = std::clamp(std::floor(m_shape.place.height() * PointsPerMillimetre * PartOfHeight), Smallest, Largest);
        const Element frame("a:bodyPr", { { "lIns", "0" }, { "tIns", "0" }, { "rIns", "0" }, { "bIns", "0" }, { "anchor", "ctr" } }, { Element("a:normAutofit") });
        const Element paragraph("a:p", {},
            { Element("a:pPr", { { "algn", "ctr" } }), Element("a:endParaRPr", { { "sz", QString::number(int(size) * UnitsPerPoint) } }) });
        return Element("dsp:txBody", {}, { frame, Element("a:lstStyle"), paragraph });
    }

    // The list is named by its element, such as "dgm:fillClrLst". A null element means that the
    // definition has nothing to say.
    Element color(const char *list) const
    {
        return colorFrom(m_colors ? m_colors->child(list) : nullptr, m_index, m_count, m_looks);
    }

    /// Words alone.
    bool isPlain() const { return m_shape.form.isEmpty() && !isLine() && m_old.isNull(); }
    bool isLine() const { return m_shape.form.isEmpty() && !m_shape.route.isEmpty(); }

    /// What people gave the shape, else the point that it stands for, else the diagram.
    const Element *own(std::initializer_list<const char *> names) const
    {
        // The first source that has any of the names wins, even when a later source has a name
        // that stands earlier in the list. Words alone skip their point, or the fill of a node
        // would be drawn once more behind them. The result may point into m_old.
        for (const Element *look : { m_shape.point.child("dgm:spPr"), isPlain() ? nullptr : source().child("dgm:spPr"), &m_old }) {
            for (const char *name : names) {
                if (const Element *found = look ? look->child(name) : nullptr)
                    return found;
            }
        }
        return nullptr;
    }

    // Children follow the order of the schema: place, geometry, fill, line, effects, 3D. Whatever
    // is left out is taken from the dsp:style by the reading program.
    Element properties() const
    {
        Element all("dsp:spPr", {}, { transform("a:xfrm", m_shape.place, m_shape.rotation), geometry() });
        const bool isPlain = this->isPlain();
        // A fill of the shape's own is copied. Words and lines get none. Else a plain fill is
        // written out in the list's colour, while a richer one is left to the theme reference that
        // colorStyle() colours. Only turned shapes get that gradient written out. With a chosen
        // style nothing is written.
        if (const Element *fill = own({ "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill" }))
            all.children.push_back(*fill);
        else if (isPlain || isLine())
            all.children.push_back(Element("a:noFill"));
        else if (const Element fill = ownStyle() ? Element() : color("dgm:fillClrLst"); !fill.isNull() && !hasThemeFill())
            all.children.push_back(Element("a:solidFill", {}, { fill }));
        else if (const Element gradient = m_shape.rotation && !fill.isNull() ? uprightGradient(fill) : Element(); !gradient.isNull())
            all.children.push_back(gradient);
        // A line that is named anywhere replaces all of this, the arrowhead and the width
        // included. A form with a chosen style gets no line here, since that style already names
        // one.
        if (const Element *ownLine = own({ "a:ln" })) {
            all.children.push_back(*ownLine);
        } else if (isPlain || isLine() || !ownStyle()) {
            Element line("a:ln");
            const Element ink = color("dgm:linClrLst");
            // The missing fill must be written out, because an absent one would let the style's
            // line show.
            if (isPlain || !hasThemeLine())
                line.children.push_back(Element("a:noFill"));
            else if (!ink.isNull() && !ownStyle())
                line.children.push_back(Element("a:solidFill", {}, { ink }));
            // The theme reference has no line here and so no width either; this one makes the
            // colour visible.
            if (!isPlain && isLostWithoutLine())
                line.set("w", whole(1.5 * EmuPerPoint));
            if (isLine() && m_shape.hasArrow)
                line.children.push_back(Element("a:tailEnd", { { "type", "arrow" } }));
            // An empty line element would say nothing, so it is left out.
            if (!line.children.empty())
                all.children.push_back(line);
        }
        if (const Element *effects = own({ "a:effectLst" }))
            all.children.push_back(*effects);
        // An old look is flat, so the depth of a modern style would spoil it. The scene is only of
        // use when the body has some depth, hence the test of the body for both.
        const Element *body = m_style && !isPlain && m_old.isNull() ? m_style->child("dgm:sp3d") : nullptr;
        if (body && (!body->children.empty() || !body->attributes.empty())) {
            for (const char *part : { "dgm:scene3d", "dgm:sp3d" }) {
                const Element *own = m_style->child(part);
                if (!own)
                    continue;
                all.children.push_back(*own);
                // Cuts the prefix off "dgm:sp3d" and the next step puts "a:" in its place.
                all.children.back().name = part + QByteArray(part).indexOf(':') + 1;
                all.children.back().name.prepend("a:");
            }
        }
        return all;
    }

    // Lines draw their route, and words alone stand in a plain rectangle whatever form their point
    // has. An own form goes out with its own adjustments.
    Element geometry() const
    {
        if (isLine())
            return route();
        if (const Element *own = m_shape.form.isEmpty() ? nullptr : this->own({ "a:prstGeom", "a:custGeom" }))
            return *own;
        Element form("a:prstGeom", { { "prst", m_shape.form.isEmpty() ? QStringLiteral("rect") : m_shape.form } });
        Element adjustments("a:avLst");
        // The values are read back from the adjusted form rather than from the layout, so they are
        // written under the names that the form itself uses.
        const Geometry2D geometry = adjustedForm(m_shape.form, m_shape.adjustments);
        for (const auto &[name, value] : geometry.isNull() ? AdjustValues() : geometry.constData()->adjustValues())
            adjustments.children.push_back(Element("a:gd", { { "name", QString::fromLatin1(name.c_str()) }, { "fmla", "val " + whole(value) } }));
        form.children.push_back(adjustments);
        return form;
    }

    // The path has the size of the shape in EMU, so the points are not scaled and count from its
    // upper left corner. The first one moves there, the others draw.
    Element route() const
    {
        Element path("a:path", { { "w", whole(m_shape.place.width() * EmuPerMillimetre) }, { "h", whole(m_shape.place.height() * EmuPerMillimetre) } });
        for (const QPointF &point : m_shape.route) {
            const Element at("a:pt", { { "x", whole(point.x() * EmuPerMillimetre) }, { "y", whole(point.y() * EmuPerMillimetre) } });
            path.children.push_back(Element(path.children.empty() ? "a:moveTo" : "a:lnTo", {}, { at }));
        }
        return Element("a:custGeom", {},
            { Element("a:avLst"), Element("a:gdLst"), Element("a:ahLst"), Element("a:cxnLst"),
                Element("a:rect", { { "l", "0" }, { "t", "0" }, { "r", "0" }, { "b", "0" } }), Element("a:pathLst", {}, { path }) });
    }

    /// The light falls on all shapes from the same side, also on those that lie turned.
    Element uprightGradient(const Element &color) const
    {
        // Call it only when hasThemeFill() holds, as that assures the style and the fill reference
        // that are used here without a check. Null without access to the theme, and then the
        // reference does the work.
        Element gradient = m_looks.themeGradient ? m_looks.themeGradient(m_style->child("dgm:style")->child("a:fillRef")->integer("idx")) : Element();
        if (gradient.isNull())
            return gradient;
        gradient.set("rotWithShape", QStringLiteral("0"));
        // Goes through all depths of the fill and puts the shape's colour where the theme has its
        // placeholder. The function needs a name to call itself, which a plain lambda hasn't.
        const std::function<void(Element &)> paint = [&](Element &element) {
            for (Element &child : element.children) {
                if (child.name == "a:schemeClr" && child.attribute("val") == QLatin1String("phClr")) {
                    // The theme's shades and tints must be taken out before the assignment
                    // overwrites them. They go behind the changes of the new colour, so they work
                    // on its final value.
                    const std::vector<Element> changes = std::move(child.children);
                    child = color;
                    child.children.insert(child.children.end(), changes.begin(), changes.end());
                } else {
                    paint(child);
                }
            }
        };
        paint(gradient);
        return gradient;
    }

    /// Richer fills than the first one come from the theme, in the shape's colour.
    bool hasThemeFill() const
    {
        const Element *style = m_style ? m_style->child("dgm:style") : nullptr;
        const Element *fill = style ? style->child("a:fillRef") : nullptr;
        return fill && fill->integer("idx") > 1;
    }

    // Without a style or a line reference the answer is yes, so the colour list still gives the
    // line its colour. Reference 0 stands for no line, except where the shape would vanish.
    bool hasThemeLine() const
    {
        const Element *style = m_style ? m_style->child("dgm:style") : nullptr;
        const Element *line = style ? style->child("a:lnRef") : nullptr;
        return !line || line->integer("idx") > 0 || isLostWithoutLine();
    }

    /// Whether a style without lines meets a shape that has the colour of the slide.
    bool isLostWithoutLine() const
    {
        // A contrast of 1 means equal colours. A white form on a white slide has 1 and is lost,
        // but only if the line colour itself reaches 1.2; else an outline wouldn't help either.
        constexpr double Seen = 1.2;
        const Element *style = m_style ? m_style->child("dgm:style") : nullptr, *line = style ? style->child("a:lnRef") : nullptr;
        const QColor inside = seen(color("dgm:fillClrLst")), ground = colorNamed("bg1"), ink = seen(color("dgm:linClrLst"));
        return line && !line->integer("idx") && inside.isValid() && ink.isValid() && contrast(inside, ground) < Seen && contrast(ink, ground) >= Seen;
    }

    QColor colorNamed(const char *name) const
    {
        return m_looks.colorOf ? m_looks.colorOf(Element("a:schemeClr", { { "val", name } })) : QColor();
    }

    /// A colour as it looks on the slide. Invalid without a theme.
    QColor seen(const Element &markup) const
    {
        // Transparent colours are mixed with the background, since contrast can only be told
        // between opaque ones.
        const QColor color = m_looks.colorOf && !markup.isNull() ? m_looks.colorOf(markup) : QColor(), ground = colorNamed("bg1");
        if (!color.isValid() || !ground.isValid())
            return {};
        // With an alpha of 0.4, black (0) on a white slide (1) gives 0.4 * 0 + 0.6 * 1 = 0.6 for
        // every channel.
        const auto mixed = [&](double above, double below) { return above * color.alphaF() + below * (1 - color.alphaF()); };
        return QColor::fromRgbF(mixed(color.redF(), ground.redF()), mixed(color.greenF(), ground.greenF()), mixed(color.blueF(), ground.blueF()));
    }

    /// Words in our own colours are dark on light shapes and light on dark ones. Other sets keep what their authors chose.
    Element readable(const Element &ink, const Element &fill, double enough) const
    {
        // The theme's richer fills get darker towards the lower edge.
        const QColor inside = seen(fill).darker(hasThemeFill() ? 108 : 100), usual = seen(ink);
        // Unknown colours also leave the ink alone, so nothing changes without a theme.
        if (!m_looks.colors.attribute("uniqueId").startsWith(QLatin1String("urn:vyn:")) || !inside.isValid() || !usual.isValid()
            || contrast(inside, usual) >= enough)
            return ink;
        // Through a translucent shape the slide is seen, so its words take the names that follow
        // the slide's colour mapping. Opaque ones take the fixed dark and light colours of the
        // theme.
        const bool isOpaque = m_looks.colorOf(fill).alpha() == 255;
        const auto named = [](const char *name) { return Element("a:schemeClr", { { "val", name } }); };
        const Element black("a:srgbClr", { { "val", "000000" } }); // for colours between light and dark
        // The caller's limit only decides whether to change at all. Once it does, the new colour
        // must be fully readable, and white is what remains when none of the three is.
        for (const Element &each : { named(isOpaque ? "dk1" : "tx1"), named(isOpaque ? "lt1" : "bg1"), black }) {
            if (contrast(inside, seen(each)) >= ReadableContrast)
                return each;
        }
        return Element("a:srgbClr", { { "val", "FFFFFF" } });
    }

    // The references of a style hold one colour that the theme's placeholders take. Only the fill
    // and the letters are set here; properties() writes the line's colour itself.
    void colorStyle(Element &style) const
    {
        const Element inside = color("dgm:fillClrLst");
        // Plain fills are already written out in the shape's properties and don't depend on this
        // colour.
        if (Element *fill = hasThemeFill() && !inside.isNull() ? style.child("a:fillRef") : nullptr)
            fill->children = { inside };
        Element ink = m_old.isNull() ? color("dgm:txFillClrLst") : Element("a:schemeClr", { { "val", m_isDark ? "lt1" : "dk1" } });
        Element *font = style.child("a:fontRef");
        // Without a text colour in the list, the one from the style goes through the same test of
        // contrast.
        if (font && ink.isNull() && !font->children.empty())
            ink = font->children.front();
        if (!font || ink.isNull())
            return;
        if (m_old.isNull()) {
            ink = readable(ink, color("dgm:fillClrLst"), ReadableContrast);
            // Who filled the shape saw these words on it; only what nobody could read changes now.
            constexpr double Seen = 1.5;
            // This starts from the colour found just before. Against an own fill, a contrast of 2
            // stays as it is and one of 1.3 is replaced.
            if (const Element *fill = own({ "a:solidFill" }); fill && !fill->children.empty())
                ink = readable(ink, fill->children.front(), Seen);
        }
        font->children = { std::move(ink) };
    }

    /// How people want the words to stand in this shape; null when they left it to the layout.
    const Element *ownFrame() const
    {
        // Needs at least one text. write() sees to that, since it asks for text() and textArea()
        // only when there are some.
        const Element *words = m_shape.texts.front().point->child("dgm:t");
        return words ? words->child("a:bodyPr") : nullptr;
    }

    // Both parts belong together: write() puts out the place and text() the margins, so each must
    // come from the same calculation.
    struct TextArea {
        QRectF place;
        QMarginsF margins; ///< points
    };
    /// LibreOffice has texts where their forms have them, so only margins tell it that there is more room. It also writes
    /// without kerning, where a word that just fits would break.
    TextArea textArea() const
    {
        constexpr double Points = EmuPerMillimetre / EmuPerPoint;
        TextArea area { m_shape.textPlace, m_shape.margins };
        if (m_shape.alignment.toRight == QLatin1String("ctr")) {
            // Centred words get one percent of the width more on both sides: in a shape 50 mm wide
            // that is half a millimetre each. The margins may fall below zero.
            const double more = m_shape.place.width() * 0.01 * Points;
            area.margins -= QMarginsF(more, 0, more, 0);
        }
        const Element *frame = ownFrame();
        // text() lets the margins that people chose replace the calculated ones, so a moved place
        // could no longer be made up for by them.
        const bool hasOwnMargins = frame && std::any_of(std::begin(kFrameParts), std::end(kFrameParts), [&](const FramePart &part) { return part.isMargin && !frame->attribute(part.name).isNull(); });
        // The trade of place against margins only works for upright or half-turned text, and only
        // while the form is the layout's, because an own form has another text area.
        if (area.place.isNull() || std::fmod(m_shape.textRotation, 180) != 0 || hasOwnMargins || own({ "a:prstGeom", "a:custGeom" }))
            return area;
        const QRectF inside = adjustedForm(m_shape.form, m_shape.adjustments).textRect(m_shape.place.size() * EmuPerMillimetre);
        QRectF usual(m_shape.place.topLeft() + inside.topLeft() / EmuPerMillimetre, inside.size() / EmuPerMillimetre);
        if (std::fmod(m_shape.textRotation, 360) != 0) {
            // There it mistakes the upper margin for the lower one.
            usual.setTop(area.place.top());
            usual.setBottom(area.place.bottom());
        }
        // Whatever an edge moves, its margin takes back, so the words stay where the layout put
        // them. If the text begins at 7 mm and the form's area at 10 mm, the left margin shrinks
        // by 3 mm.
        area.margins += QMarginsF(area.place.left() - usual.left(), area.place.top() - usual.top(),
            usual.right() - area.place.right(), usual.bottom() - area.place.bottom()) * Points;
        area.place = usual;
        return area;
    }

    // Builds the frame, then copies the paragraphs of all points that the shape shows, each with
    // the formats of its level.
    Element text() const
    {
        const auto emu = [](double points) { return whole(points * EmuPerPoint); };
        const QMarginsF margins = textArea().margins;
        Element properties("a:bodyPr",
            { { "spcFirstLastPara", "0" }, { "vert", "horz" }, { "wrap", "square" }, { "lIns", emu(margins.left()) },
                { "tIns", emu(margins.top()) }, { "rIns", emu(margins.right()) },
                { "bIns", emu(margins.bottom()) }, { "numCol", "1" }, { "anchor", m_shape.anchor }, { "anchorCtr", "0" } },
            { Element("a:normAutofit") });
        // With a place of its own, the text gets its rotation there through dsp:txXfrm; writing it
        // here as well would turn it twice.
        if (m_shape.textRotation && m_shape.textPlace.isNull())
            properties.attributes.insert(properties.attributes.begin(), { "rot", whole(m_shape.textRotation * Angle::PerDegree) });
        const Element *chosen = ownFrame();
        for (const FramePart &part : kFrameParts) {
            // Comes after the calculated values, so that choices of people win one by one and the
            // rest stays.
            if (const QString own = chosen ? chosen->attribute(part.name) : QString(); !own.isNull())
                properties.set(part.name, own);
        }
        Element body("dsp:txBody", {}, { std::move(properties), Element("a:lstStyle") });
        for (const LaidText &text : m_shape.texts) {
            const Element *own = text.point->child("dgm:t");
            for (const Element &paragraph : own ? own->children : std::vector<Element>()) {
                if (paragraph.name == "a:p")
                    body.children.push_back(formatted(paragraph, text.level));
            }
        }
        // Only the frame and the list style are there so far, and a text body must have at least
        // one paragraph.
        if (body.children.size() == 2)
            body.children.push_back(Element("a:p"));
        return body;
    }

    // Fills in what people left open, on a copy of the paragraph. Their own alignment, spacing,
    // bullets and sizes stay.
    Element formatted(Element paragraph, int level) const
    {
        // With 2 as the first level, level 1 has no bullet and level 2 has. A value below 1 gives
        // bullets to all, even to level 0, which is then indented like level 1.
        const bool isBullet = level >= std::max(1, m_shape.firstBulletLevel) || (m_shape.firstBulletLevel < 1);
        const int depth = isBullet ? std::max(1, level) : 0;
        const double size = level ? m_shape.smallFontSize : m_shape.fontSize;
        double own = 0; // that people gave the letters
        for (const Element &run : paragraph.children) {
            if (const Element *look = run.child("a:rPr"))
                own = std::max(own, look->number("sz") / UnitsPerPoint);
        }
        Element &format = paragraph.ensureFirst("a:pPr");
        // The indent follows the largest letters that people chose, else the laid-out size. At 20
        // points a step is 16, so a bullet of level 2 stands at 16 points and its words at 32.
        const double step = (own > 0 ? own : size) * 0.8;
        const auto setMissing = [&format](const char *name, const QString &value) {
            if (format.attribute(name).isNull())
                format.set(name, value);
        };
        setMissing("marL", whole(depth * step * EmuPerPoint));
        // DrawingML knows the levels 0 to 8.
        setMissing("lvl", QString::number(std::min(depth, 8)));
        setMissing("indent", whole(isBullet ? -step * EmuPerPoint : 0));
        setMissing("algn", (level ? m_shape.smallAlignment : m_shape.alignment).of(format.boolean("rtl")));
        const auto space = [](const char *name, const char *percent) {
            return Element(name, {}, { Element("a:spcPct", { { "val", percent } }) });
        };
        // The schema wants these three first and in this order. They are collected, taken out and
        // put in front again at the end, after the bullet has found its place among the rest.
        std::vector<Element> spaces;
        for (const auto &[name, percent] : { std::pair { "a:lnSpc", "90000" }, std::pair { "a:spcBef", "0" }, std::pair { "a:spcAft", isBullet ? "15000" : "35000" } }) {
            const Element *own = format.child(name);
            spaces.push_back(own ? *own : space(name, percent));
            format.removeChildren(name);
        }
        const bool hasBullet = std::any_of(format.children.begin(), format.children.end(),
            [](const Element &child) { return child.name == "a:buNone" || child.name == "a:buChar" || child.name == "a:buAutoNum" || child.name == "a:buBlip"; });
        if (!hasBullet) {
            // Behind its colour, size and font, before tabs.
            auto at = std::find_if(format.children.begin(), format.children.end(), [](const Element &child) { return !child.name.startsWith("a:bu"); });
            // The insertion returns the place of the new bullet, and the old position is no longer
            // valid. The font must go right before it.
            at = format.children.insert(at, isBullet ? Element("a:buChar", { { "char", QStringLiteral("•") } }) : Element("a:buNone"));
            // Other programs take a small, raised bullet of their own where none is named.
            if (isBullet && !format.child("a:buFont") && !format.child("a:buFontTx"))
                format.children.insert(at, Element("a:buFont", { { "typeface", QStringLiteral("Arial") } }));
        }
        format.children.insert(format.children.begin(), spaces.begin(), spaces.end());

        for (Element &run : paragraph.children) {
            // Only these kinds carry letter formats; the end mark is itself such a format, the
            // others hold one as their first child. Anything else in the paragraph is left alone.
            Element *look = run.name == "a:endParaRPr" ? &run
                : run.name == "a:r" || run.name == "a:br" || run.name == "a:fld" ? &run.ensureFirst("a:rPr")
                                                                                  : nullptr;
            if (look && look->attribute("sz").isNull())
                look->set("sz", QString::number(int(size) * UnitsPerPoint));
        }
        // The one child is the paragraph format that was ensured above.
        if (paragraph.children.size() == 1) // an empty paragraph remembers its size, too
            paragraph.children.push_back(Element("a:endParaRPr", { { "sz", QString::number(int(size) * UnitsPerPoint) } }));
        return paragraph;
    }

    const LaidShape &m_shape;
    const Looks &m_looks;
    // The entries for this shape's label, inside the looks. Null when the definitions have none.
    const Element *m_colors = nullptr, *m_style = nullptr;
    int m_index = 0, m_count = 0;
    Element m_old; ///< what a look of older programs gives the shape
    bool m_isDark = false;
};

}

// The painting order becomes the order in the tree, where later shapes cover earlier ones. Shapes
// that aren't seen are left out entirely.
Element drawingOf(const Layout &layout, const Looks &looks)
{
    Element tree("dsp:spTree", {},
        { Element("dsp:nvGrpSpPr", {}, { Element("dsp:cNvPr", { { "id", "0" }, { "name", "" } }), Element("dsp:cNvGrpSpPr") }),
            Element("dsp:grpSpPr") });
    // Made once for all shapes, because a node's level can only be told from the whole layout.
    const OldLook old(layout, looks);
    for (const int index : layout.painting) {
        const LaidShape &shape = layout.shapes[size_t(index)];
        if (shape.isSeen)
            tree.children.push_back(ShapeWriter(shape, looks, old.formatsOf(shape)).write());
    }
    return Element("dsp:drawing", {}, { std::move(tree) });
}

/// The value that most of the drawn paragraphs or runs have.
static QString drawnValue(const Element &drawn, const char *holder, const char *attribute, size_t paragraph)
{
    // The last value that is met up to and including the paragraph counts, so one without a value
    // takes that of the paragraphs before it. An index past the end gives the last value of all,
    // and null means that there was none.
    size_t index = 0;
    QString value;
    for (const Element &own : drawn.children) {
        if (own.name != "a:p")
            continue;
        for (const Element &part : own.children) {
            // Paragraph formats and end marks are direct children of the paragraph, while run
            // formats lie one step deeper.
            const Element *look = part.name == holder ? &part : part.child(holder);
            if (look && !look->attribute(attribute).isNull())
                value = look->attribute(attribute);
        }
        if (index++ == paragraph)
            break;
    }
    return value;
}

/// Of that paragraph, or of the last one before it.
static const Element *drawnFormat(const Element &drawn, size_t paragraph)
{
    const Element *format = nullptr;
    size_t index = 0;
    for (const Element &own : drawn.children) {
        if (own.name != "a:p")
            continue;
        format = own.child("a:pPr");
        if (index++ == paragraph)
            break;
    }
    return format;
}

// Compares the written form, hundredths of points as text: 10.5 becomes "1050". The size of an
// empty paragraph counts as well.
bool isDrawnSize(double size, const Element &drawn, size_t paragraph)
{
    const QString own = QString::number(qRound(size * UnitsPerPoint));
    return own == drawnValue(drawn, "a:rPr", "sz", paragraph) || own == drawnValue(drawn, "a:endParaRPr", "sz", paragraph);
}

// Looks at the first paragraph only, and gives 0 when no run in it has a size.
double drawnSize(const Element &drawn)
{
    return drawnValue(drawn, "a:rPr", "sz", 0).toDouble() / UnitsPerPoint;
}

// What still equals the drawing was not chosen by anybody and goes, so that a later layout can
// decide anew. What differs stays as the wish of people.
Element plainText(Element body, const Element &drawn)
{
    size_t index = 0;
    for (Element &paragraph : body.children) {
        if (paragraph.name != "a:p")
            continue;
        if (Element *format = paragraph.child("a:pPr")) {
            // These follow from the level and the letter size, so they are cleared without
            // comparing them.
            for (const char *name : { "marL", "lvl", "indent", "defTabSz" })
                format->set(name, {});
            if (format->attribute("algn") == drawnValue(drawn, "a:pPr", "algn", index))
                format->set("algn", {});
            const Element *laidOut = drawnFormat(drawn, index);
            for (const char *name : { "a:lnSpc", "a:spcBef", "a:spcAft", "a:buNone", "a:buChar" }) {
                // Compared as whole markup: spacing of 35 percent in both places goes, while 50
                // percent against a drawn 35 stays.
                const Element *own = format->child(name), *usual = laidOut ? laidOut->child(name) : nullptr;
                if (own && usual && own->fragment() == usual->fragment())
                    format->removeChildren(name);
            }
            if (format->children.empty() && format->attributes.empty())
                paragraph.removeChildren("a:pPr");
        }
        // Text typed into an empty paragraph can have the size of its end mark, so a run may match
        // either of the two.
        const QString size = drawnValue(drawn, "a:rPr", "sz", index), emptySize = drawnValue(drawn, "a:endParaRPr", "sz", index);
        for (Element &run : paragraph.children) {
            Element *look = run.name == "a:endParaRPr" ? &run : run.child("a:rPr");
            const QString own = look ? look->attribute("sz") : QString();
            if (look && (own == size || own == emptySize))
                look->set("sz", {});
        }
        // Counts paragraphs alone, as drawnValue() and drawnFormat() do. Paragraphs added beyond
        // the drawn ones are compared with the last of those.
        ++index;
    }
    return body;
}

}
