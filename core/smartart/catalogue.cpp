/*
 * Builds the choices for a diagram's look: layouts parsed from a data file, and colour sets and
 * styles generated from the small tables below. A table row goes through colorEntry() or
 * styleEntry(), which write a whole definition tree with one label element for each name in
 * kLabels; entry() then reads id, title and category back out of that tree. The lists are built on
 * the first call of layouts(), colorSets() or quickStyles() and handed out by reference
 * afterwards. diagramLook() sends looks of the older kind through the same two makers and keeps
 * the results by kind and index. firstPoints() stands apart: it turns a layout's sample data into
 * empty points to begin with.
 */
#include "core/smartart/catalogue.h"

#include "core/base/units.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"

#include <QFile>

#include <algorithm>
#include <map>

namespace drawing::smartart {

namespace {

QString translated(const QString &text)
{
    return NamedText(text.toUtf8().constData()).text();
}

// ---- Colours ----

/// How the shapes of a label are painted with the set's colour.
enum Role { Solid, Arrow, Line, Light, Ground, Glass, Words };

// Both makers walk this table through forEachLabel(), so a name added here turns up in colour sets
// and styles alike. Names are split at single blanks: a doubled blank would make a label without a
// name. A name belongs in one row only, or a definition would get two labels of that name.
constexpr struct {
    Role role;
    const char *labels; ///< between blanks
} kLabels[] = {
    { Solid, "node0 node1 lnNode1 alignNode1 node2 node3 node4 asst0 asst1 asst2 asst3 asst4 fgShp" },
    { Glass, "vennNode1" },
    { Arrow, "sibTrans2D1 fgSibTrans2D1 bgSibTrans2D1 parChTrans2D1 parChTrans2D2 parChTrans2D3 parChTrans2D4" },
    { Line, "sibTrans1D1 callout parChTrans1D1 parChTrans1D2 parChTrans1D3 parChTrans1D4" },
    { Light, "fgAcc1 conFgAcc1 alignAcc1 trAlignAcc1 bgAcc1 solidFgAcc1 solidAlignAcc1 solidBgAcc1 fgAcc0 fgAcc2 fgAcc3 fgAcc4" },
    { Ground, "fgAccFollowNode1 alignAccFollowNode1 bgAccFollowNode1 fgImgPlace1 alignImgPlace1 bgImgPlace1 bgShp dkBgShp trBgShp" },
    { Words, "revTx" },
};

struct ColorSet {
    const char *id, *title, *category;
    const char *colors; ///< names of the theme's, or six hexadecimal digits each; "accent1:tint:40" is changed by percent
    bool isOutlined;
    // Written as "meth" of the colour lists: "repeat" starts again after the last colour, "span"
    // spreads the shapes from the first colour to the last, "cycle" goes there and back.
    const char *method = "repeat"; ///< how several shapes share the colours
};
constexpr ColorSet kColorSets[] = {
    { "accent1", "Main Color", "accent1", "accent1", false },
    { "outline1", "Outlines in the Main Color", "accent1", "accent1", true },
    { "shades1", "Shades of the Main Color", "accent1", "accent1 accent1:tint:40", false, "span" },
    { "waves1", "Main Color, Lighter and Back", "accent1", "accent1 accent1:tint:40", false, "cycle" },
    { "glass1", "Main Color, Seen Through", "accent1", "accent1:alpha:90 accent1:alpha:70 accent1:alpha:50", false },
    { "colorful", "Many Colors", "colorful", "accent2 accent3 accent4 accent5 accent6", false },
    { "warm", "Two Colors", "colorful", "accent1 accent2", false },
    { "range3", "From the Third to the Fourth Color", "colorful", "accent3 accent4", false, "span" },
    { "range4", "From the Fourth to the Fifth Color", "colorful", "accent4 accent5", false, "span" },
    { "range5", "From the Fifth to the Sixth Color", "colorful", "accent5 accent6", false, "span" },
    { "dark", "Dark", "mainScheme", "tx2", false },
    { "outline", "Outlines", "mainScheme", "tx1", true },
    { "darkOutline", "Dark Outlines", "mainScheme", "tx2", true },
    { "accent2", "Second Color", "accent2", "accent2", false },
    { "outline2", "Outlines in the Second Color", "accent2", "accent2", true },
    { "shades2", "Shades of the Second Color", "accent2", "accent2 accent2:tint:40", false, "span" },
    { "waves2", "Second Color, Lighter and Back", "accent2", "accent2 accent2:tint:40", false, "cycle" },
    { "glass2", "Second Color, Seen Through", "accent2", "accent2:alpha:90 accent2:alpha:70 accent2:alpha:50", false },
    { "accent3", "Third Color", "accent3", "accent3", false },
    { "outline3", "Outlines in the Third Color", "accent3", "accent3", true },
    { "shades3", "Shades of the Third Color", "accent3", "accent3 accent3:tint:40", false, "span" },
    { "waves3", "Third Color, Lighter and Back", "accent3", "accent3 accent3:tint:40", false, "cycle" },
    { "glass3", "Third Color, Seen Through", "accent3", "accent3:alpha:90 accent3:alpha:70 accent3:alpha:50", false },
    { "accent4", "Fourth Color", "accent4", "accent4", false },
    { "outline4", "Outlines in the Fourth Color", "accent4", "accent4", true },
    { "shades4", "Shades of the Fourth Color", "accent4", "accent4 accent4:tint:40", false, "span" },
    { "waves4", "Fourth Color, Lighter and Back", "accent4", "accent4 accent4:tint:40", false, "cycle" },
    { "glass4", "Fourth Color, Seen Through", "accent4", "accent4:alpha:90 accent4:alpha:70 accent4:alpha:50", false },
    { "accent5", "Fifth Color", "accent5", "accent5", false },
    { "outline5", "Outlines in the Fifth Color", "accent5", "accent5", true },
    { "shades5", "Shades of the Fifth Color", "accent5", "accent5 accent5:tint:40", false, "span" },
    { "waves5", "Fifth Color, Lighter and Back", "accent5", "accent5 accent5:tint:40", false, "cycle" },
    { "glass5", "Fifth Color, Seen Through", "accent5", "accent5:alpha:90 accent5:alpha:70 accent5:alpha:50", false },
    { "accent6", "Sixth Color", "accent6", "accent6", false },
    { "outline6", "Outlines in the Sixth Color", "accent6", "accent6", true },
    { "shades6", "Shades of the Sixth Color", "accent6", "accent6 accent6:tint:40", false, "span" },
    { "waves6", "Sixth Color, Lighter and Back", "accent6", "accent6 accent6:tint:40", false, "cycle" },
    { "glass6", "Sixth Color, Seen Through", "accent6", "accent6:alpha:90 accent6:alpha:70 accent6:alpha:50", false },
};

// Text is a colour alone or colour:change:percent, and the caller can add one more change, its
// value already in thousandths of a percent. "accent1:tint:40" gives a schemeClr for accent1 with
// an a:tint of 40 * 1000 = 40000; a further a:alpha of 60000 is put behind the tint.
Element colorElement(const QString &text, const char *change = nullptr, int value = 0)
{
    constexpr int PerPercent = 1000;
    const QStringList parts = text.split(QLatin1Char(':'));
    const QString &name = parts[0];
    // Six characters without a small letter count as hexadecimal digits, so such colours must come
    // in capitals: "4F81BD" becomes a srgbClr, "4f81bd" would be taken for a scheme name.
    const bool isNumber = name.size() == 6 && name.toUpper() == name;
    Element color(isNumber ? "a:srgbClr" : "a:schemeClr", { { "val", name } });
    if (parts.size() == 3)
        color.children.push_back(Element("a:" + parts[1].toLatin1(), { { "val", QString::number(parts[2].toInt() * PerPercent) } }));
    if (change)
        color.children.push_back(Element(change, { { "val", QString::number(value) } }));
    return color;
}

// Chooses fill and line by role and joins them with the text colour into one label. Text is lt1 on
// Solid shapes and tx1 on the others; hollow shapes take tx1 too, because their fill is the
// slide's ground.
Element label(const QString &name, Role role, const ColorSet &set)
{
    // Lists the set's colours, each with the same extra change, and leaves it to the set's method
    // how shapes share them. For "shades1" with an a:alpha of 60000 that is plain accent1 and
    // accent1 with a tint of 40000, both with the alpha behind.
    const auto list = [&](const char *kind, const char *change = nullptr, int value = 0) {
        Element all(kind, { { "meth", set.method } });
        for (const QString &color : QString::fromLatin1(set.colors).split(QLatin1Char(' ')))
            all.children.push_back(colorElement(color, change, value));
        return all;
    };
    // With a single colour there is nothing to share out, so the set's own method is not used.
    const auto one = [](const char *kind, Element color) { return Element(kind, { { "meth", "repeat" } }, { std::move(color) }); };
    const QString light = QStringLiteral("lt1"), ground = QStringLiteral("bg1"), words = QStringLiteral("tx1");
    // An outlined set differs from a filled one in its Solid labels only: the switch below treats
    // them as Light, with the ground as fill and the set's colours as line.
    const bool isHollow = set.isOutlined && role == Solid;
    Element fill, line, text = one("dgm:txFillClrLst", colorElement(role == Solid && !isHollow ? light : words));
    // Other programs would give the words of all shapes the colour that is named here.
    if (name == QLatin1String("node0"))
        text = Element("dgm:txFillClrLst", { { "meth", "repeat" } });
    // What is paler than the set's colour mixes it with the slide's own ground, be that light or dark.
    switch (isHollow ? Light : role) {
    case Solid:
        fill = list("dgm:fillClrLst");
        line = one("dgm:linClrLst", colorElement(ground));
        break;
    case Arrow:
        fill = list("dgm:fillClrLst", "a:alpha", 60000);
        line = list("dgm:linClrLst", "a:alpha", 60000);
        break;
    case Line:
        fill = list("dgm:fillClrLst");
        line = list("dgm:linClrLst");
        break;
    case Light:
        fill = one("dgm:fillClrLst", colorElement(ground));
        line = list("dgm:linClrLst");
        break;
    case Ground:
        fill = list("dgm:fillClrLst", "a:alpha", 30000);
        line = list("dgm:linClrLst", "a:alpha", 30000);
        break;
    case Glass:
        // Half transparent, so that shapes lying over each other show through; the light line
        // keeps their edges visible.
        fill = list("dgm:fillClrLst", "a:alpha", 50000);
        line = one("dgm:linClrLst", colorElement(light));
        break;
    case Words:
        // An alpha of 0 leaves fill and line in the definition but unseen, so that only the words
        // show.
        fill = one("dgm:fillClrLst", colorElement(light, "a:alpha", 0));
        line = one("dgm:linClrLst", colorElement(words, "a:alpha", 0));
        break;
    }
    // The order of these children is fixed by the schema for labels of a colour definition, so the
    // empty ones have to keep their places too.
    return Element("dgm:styleLbl", { { "name", name } },
        { fill, line, Element("dgm:effectClrLst"), Element("dgm:txLinClrLst"), text, Element("dgm:txEffectClrLst") });
}

template <class Visit>
void forEachLabel(Visit &&visit)
{
    for (const auto &group : kLabels) {
        for (const QString &name : QString::fromLatin1(group.labels).split(QLatin1Char(' ')))
            visit(name, group.role);
    }
}

// Makes the head that colour and style definitions share. entry() looks for these same children,
// so a name changed here must be changed there as well.
Element headed(const char *name, const QString &id, const char *title, const char *category)
{
    return Element(name, { { "uniqueId", id } },
        { Element("dgm:title", { { "val", title } }), Element("dgm:desc", { { "val", "" } }),
            Element("dgm:catLst", {}, { Element("dgm:cat", { { "type", category }, { "pri", "100" } }) }) });
}

// ---- Styles ----

struct QuickStyle {
    const char *id, *title, *category;
    // An index of 0 refers to none: no line, no fill or no effect.
    int line, fill, effect; ///< of the theme, from 1
    bool isRaised;
};
constexpr QuickStyle kQuickStyles[] = {
    { "flat", "Flat", "simple", 2, 1, 0, false },
    { "plain", "Without Lines", "simple", 0, 1, 0, false },
    { "soft", "Shaded", "simple", 0, 3, 1, false },
    { "strong", "Strong", "simple", 2, 3, 3, false },
    { "raised", "Raised", "3D", 0, 1, 0, true },
};

// Turns a style's three theme indexes into the references of one label. The role decides whether
// the style's own index counts or a fixed one.
Element styleLabel(const QString &name, Role role, const QuickStyle &style)
{
    const auto reference = [](const char *kind, int index) {
        return Element(kind, { { "idx", QString::number(index) } },
            { Element("a:scrgbClr", { { "r", "0" }, { "g", "0" }, { "b", "0" } }) });
    };
    const bool isSolid = role == Solid || role == Arrow, isWords = role == Words;
    // Nodes that touch or cover each other: without a line they would be one.
    constexpr int Separating = 3;
    // This holds for styles without lines as well: with "plain", whose line is 0, lnNode1 still
    // gets 3 while node1 gets 0.
    const int line = name == QLatin1String("lnNode1") ? Separating : style.line;
    const Element font("a:fontRef", { { "idx", "minor" } }, { colorElement(role == Solid ? QStringLiteral("lt1") : QStringLiteral("tx1")) });
    const Element camera("a:camera", { { "prst", "orthographicFront" } });
    const Element light("a:lightRig", { { "rig", "threePt" }, { "dir", "t" } });
    Element body("dgm:sp3d");
    // Only Solid and Arrow shapes are raised; the others keep an empty dgm:sp3d.
    if (style.isRaised && isSolid)
        body.children.push_back(Element("a:bevelT", { { "w", "50800" }, { "h", "50800" } }));
    return Element("dgm:styleLbl", { { "name", name } },
        { Element("dgm:scene3d", {}, { camera, light }), body, Element("dgm:txPr"),
            Element("dgm:style", {},
                { reference("a:lnRef", isWords ? 0 : role == Line ? 1 : role == Arrow || role == Ground ? 0 : role == Light ? 2 : line),
                    reference("a:fillRef", isWords || role == Line ? 0 : isSolid ? style.fill : 1),
                    reference("a:effectRef", isSolid ? style.effect : 0), font }) });
}

// Reads the listed values out of the finished definition, so that both come from one source. Only
// title and description are translated; the definition keeps its own words. Of several categories
// the first counts, and without any the category is a null string.
CatalogueEntry entry(const Element &definition)
{
    const auto value = [&](const char *name) {
        const Element *own = definition.child(name);
        const QString text = own ? own->attribute("val") : QString();
        return text.isEmpty() ? text : translated(text);
    };
    const Element *categories = definition.child("dgm:catLst"), *first = categories ? categories->child("dgm:cat") : nullptr;
    return { definition.attribute("uniqueId"), value("dgm:title"), value("dgm:desc"),
        first ? first->attribute("type") : QString(), definition };
}

// The id comes separately from the row because diagramLook() passes rows with an empty id and
// names them itself.
CatalogueEntry colorEntry(const QString &id, const ColorSet &set)
{
    Element definition =
        headed("dgm:colorsDef", QStringLiteral("urn:vyn:diagram:colors:") + id, set.title, set.category);
    forEachLabel([&](const QString &name, Role role) { definition.children.push_back(label(name, role, set)); });
    return entry(definition);
}

CatalogueEntry styleEntry(const QString &id, const QuickStyle &style)
{
    Element definition =
        headed("dgm:styleDef", QStringLiteral("urn:vyn:diagram:style:") + id, style.title, style.category);
    forEachLabel([&](const QString &name, Role role) { definition.children.push_back(styleLabel(name, role, style)); });
    return entry(definition);
}

// Taking the array by reference gives its length at compile time, so a new row needs no count
// elsewhere. Entries keep the order of the rows.
template <class Row, size_t Count, class Make>
std::vector<CatalogueEntry> entriesOf(const Row (&rows)[Count], Make &&make)
{
    std::vector<CatalogueEntry> entries;
    for (size_t i = 0; i < Count; ++i)
        entries.push_back(make(rows[i], i));
    return entries;
}
}

const std::vector<CatalogueEntry> &layouts()
{
    // Filled once, on the first call. If the file can't be opened, the list is empty and stays so
    // until the program ends.
    static const std::vector<CatalogueEntry> all = [] {
        std::vector<CatalogueEntry> entries;
        QFile file(zrt::i18n::requireFile(QStringLiteral("diagrams/layouts.xml")));
        if (file.open(QIODevice::ReadOnly)) {
            for (const Element &definition : Element::parse(file.readAll()).children)
                entries.push_back(entry(definition));
        }
        return entries;
    }();
    return all;
}

const std::vector<CatalogueEntry> &colorSets()
{
    static const auto all =
        entriesOf(kColorSets, [](const ColorSet &set, size_t) { return colorEntry(QLatin1String(set.id), set); });
    return all;
}

const std::vector<CatalogueEntry> &quickStyles()
{
    static const auto all = entriesOf(
        kQuickStyles, [](const QuickStyle &style, size_t) { return styleEntry(QLatin1String(style.id), style); });
    return all;
}

// Boils a look of the older kind down to one ColorSet and one QuickStyle row and has them made
// into definitions like the rows of the tables. The result is kept, so the work is done once for
// each kind and index.
const DiagramLook &diagramLook(DiagramKind kind, int index)
{
    // A std::map leaves its elements where they are when others are added, so references that were
    // returned earlier stay valid. A container that moves its elements would break them.
    static std::map<std::pair<int, int>, DiagramLook> known;
    const auto found = known.find({ kind, index });
    if (found != known.end())
        return found->second;
    const DiagramStyle &style = *diagramStyleAt(kind, index);
    const dml::ShapeLook first = lookOf(style.nodes.front());
    // The first node alone decides whether the whole look counts as outlined.
    const bool isHollow = !isDark(style.nodes.front());
    QStringList colors;
    for (const FormatList &node : style.nodes) {
        const dml::ShapeLook look = lookOf(node);
        // A hollow look has its colour in the line, so a solid outline goes before the fill.
        const Fill &seen = isHollow && look.outline.fill().type() == FillSolid ? look.outline.fill() : look.fill;
        // The set takes plain colours only, so a gradient is represented by its first stop.
        const Color color = seen.type() == FillGradient ? seen.stops().first().color : seen.color();
        const auto *named = std::find_if(shmClrMap, shmClrMap + Color::SchemeColorCount, [&](const SchemeColorName &name) { return name.color == color.getScheme(); });
        // Theme colours go by name and so keep following the theme. Others become six digits,
        // padded and in capitals as colorElement() needs them: 0x0000FF gives "ff", then "0000ff",
        // then "0000FF".
        colors.append(color.type() == Color::TypeScheme ? QString::fromLatin1(named->name)
                                                        : QString::number(color.getRgb() & 0xFFFFFF, 16).rightJustified(6, QLatin1Char('0')).toUpper());
    }
    const QString name = diagramStyleName(kind, index);
    // ColorSet only points at its colours, so these bytes must live until colorEntry() below has
    // returned.
    const QByteArray list = colors.join(QLatin1Char(' ')).toLatin1();
    const bool hasShadow = !first.effects.isNull();
    // Shadings and widths are reduced to indexes of the theme: a gradient takes fill 3 and
    // anything else 1, a line of more than one point takes 3 and a thinner one 1.
    const int fill = first.fill.type() == FillGradient ? 3 : 1, line = first.outline.width() > EmuPerPoint ? 3 : 1;
    return known[{ kind, index }] = { translated(QLatin1String(style.title)),
        colorEntry(name, { "", style.title, "old", list.constData(), isHollow }).definition,
        styleEntry(name, { "", style.title, "old", line, fill, hasShadow ? 2 : 0, false }).definition };
}

// Compares whole ids, with the prefix that colorEntry() and styleEntry() put before a row's short
// one. The pointer leads into the given list and is valid as long as that is unchanged.
const CatalogueEntry *findEntry(const std::vector<CatalogueEntry> &list, const QString &id)
{
    const auto found = std::find_if(list.begin(), list.end(), [&](const CatalogueEntry &entry) { return entry.id == id; });
    return found == list.end() ? nullptr : &*found;
}

const std::vector<std::pair<QString, QString>> &categories()
{
    static const std::vector<std::pair<QString, QString>> all = [] {
        std::vector<std::pair<QString, QString>> named;
        for (const auto &[id, title] : { std::pair { "list", "List" }, { "process", "Process" }, { "cycle", "Cycle" }, { "hierarchy", "Hierarchy" },
                 { "relationship", "Relationship" }, { "pyramid", "Pyramid" }, { "matrix", "Matrix" } })
            named.emplace_back(QLatin1String(id), translated(QLatin1String(title)));
        return named;
    }();
    return all;
}

/// The same tree with ids of its own.
static Item renewed(const Item &item)
{
    // Only the nesting and the assistant marks are carried over; texts and formats of the sample
    // stay behind.
    Item fresh = Item::create();
    fresh.setAssistant(item.isAssistant());
    for (const Item &child : item.children)
        fresh.children.push_back(renewed(child));
    return fresh;
}

DataModel firstPoints(const Element &layout)
{
    DataModel sample, model;
    const Element *data = layout.child("dgm:sampData"), *own = data ? data->child("dgm:dataModel") : nullptr;
    // A sample is a data model like that of a diagram, so it is written out as a document of its
    // own and goes through the usual reader.
    if (own && sample.read(own->document())) {
        for (const Item &item : sample.root.children)
            model.root.children.push_back(renewed(item));
    }
    constexpr int Usual = 3;
    // A layout with sample data may begin with a single point, as its sample says; without any the
    // list is filled up to three. One point is made in any case, also when the sample can't be
    // read.
    while (model.root.children.empty() || (!own && int(model.root.children.size()) < Usual))
        model.root.children.push_back(Item::create());
    return model;
}

}
