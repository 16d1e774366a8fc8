/*
 * Reads a diagram from the parts that its group keeps, puts into the points what was changed on
 * single shapes, and lays the points out into new shapes of the same group. The constructor loads
 * and merges; callers then alter the model or the definitions, and apply() or fitTexts() brings
 * the result back into the group. In between everything is XML: written() turns drawing objects
 * into elements, and packageWith() and show() send a whole diagram through a package in memory and
 * the ordinary reader. Pictures and links lie in m_package under the ids of m_ways, so markup that
 * may name them is made inside addParts(). The free functions at the end find the diagram around a
 * shape and start the same steps after deleting, resizing or typing.
 */
#include "core/smartart/diagram.h"

#include "core/base/file_units.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/theme.h"
#include "core/layer/context.h"
#include "core/layer/layer.h"
#include "core/markup/dml.h"
#include "core/markup/published_markup.h"
#include "core/markup/shape_look.h"
#include "core/markup/shape_markup.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/drawing_markup.h"
#include "core/smartart/drawn_words.h"
#include "core/smartart/grown_drawing.h"
#include "core/smartart/kept_drawing.h"
#include "core/smartart/registration.h"
#include "core/smartart/shape_names.h"
#include "core/text/font_table.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_target.h"

#include <QBuffer>
#include <QCache>
#include <QHash>
#include <QSet>

#include <algorithm>
#include <cmath>

namespace drawing::smartart {

/// Where markup that a writer makes puts its pictures and links.
struct Surroundings {
    opc::PackageWriter *package = nullptr;
    // written() copies this into its context and stores it again afterwards, so that ids given out
    // for one shape are taken when the next one is written.
    opc::Relationships *ways = nullptr;
    dml::WriteHost *host = nullptr;
    IKFontTable *fonts = nullptr;
};

namespace {

// Names inside the packages in memory. What is written under kPage is read again by the same name
// in load(), show() and keepInto(), and reserveParts() holds all three free.
const QString kPage = QStringLiteral("ppt/slides/slide1.xml"), kData = QStringLiteral("ppt/diagrams/data1.xml"),
              kDrawing = QStringLiteral("ppt/diagrams/drawing1.xml");
const QString kUri = QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/diagram");
const QString kDrawingUri = QStringLiteral("http://schemas.microsoft.com/office/drawing/2008/diagram");
const QString kOffice = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/");
const QString kTypes = QStringLiteral("application/vnd.openxmlformats-officedocument.drawingml.");

// One row for each definition part. type completes kOffice, contentType completes kTypes, and name
// "data" gives ppt/diagrams/data1.xml. That must stay equal to kData, for which packageWith() sets
// the relationships.
struct PartKind {
    const char *id, *attribute, *name, *type, *contentType;
};
/// In the order of their relationships.
constexpr PartKind kParts[] = { { "rId1", "r:dm", "data", "diagramData", "diagramData+xml" },
    { "rId2", "r:lo", "layout", "diagramLayout", "diagramLayout+xml" },
    { "rId3", "r:qs", "quickStyle", "diagramQuickStyle", "diagramStyle+xml" },
    { "rId4", "r:cs", "colors", "diagramColors", "diagramColors+xml" } };
// Written in two places that must agree: as a relationship of the page, and by nameDefinitions()
// into the data model, which finds its drawing by it.
constexpr char DrawingId[] = "rId5";

/// What a file calls its pictures may be anything.
void reserveParts(opc::PackageWriter &writer)
{
    // Done before anything is copied, since a picture from a file could bear one of these names
    // itself.
    for (const QString &part : { kPage, kData, kDrawing })
        writer.reserve(part);
}

/// One or more parts written and opened again, in memory.
template <class Write>
std::shared_ptr<opc::Package> packageOf(Write &&write)
{
    // Runs write on an open writer and opens the finished bytes at once. Null when the writer
    // couldn't finish, so callers test the answer before they give up the package that they had.
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    reserveParts(writer);
    write(writer);
    return writer.finish() ? std::shared_ptr<opc::Package>(opc::Package::fromBytes(buffer.data())) : nullptr;
}

/// The markup that one of the drawing's writers makes.
template <class Write>
Element written(Write &&write, const Surroundings &around = {})
{
    // The writers need an element to write into and declared prefixes, so a root that is thrown
    // away again gives them a, p and r. Only its first child is answered: a writer that makes two
    // elements side by side would lose the second, and one that makes nothing gives a null
    // element.
    xml::Writer out;
    out.start("x").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
    out.attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    out.attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships");
    // Relationships are counted as those of the data part, whatever the markup is for, because
    // m_ways holds the relationships of that part.
    dml::WriteContext context { out, around.package, kData };
    context.host = around.host;
    context.fonts = around.fonts;
    if (around.ways)
        context.relationships = *around.ways;
    write(context);
    if (around.ways)
        *around.ways = context.relationships;
    const Element all = Element::parse(out.finish());
    return all.children.empty() ? Element() : all.children.front();
}

// How the drawing states the look of a shape, read into the same type that live shapes are
// compared by in takeOverShape(). Empty when the drawing says nothing or it can't be read.
dml::ShapeLook lookOfDrawn(const Element &drawn)
{
    const Element *look = drawn.child("dsp:spPr");
    xml::Reader reader(look ? look->document() : QByteArray());
    if (!look || !reader.readRoot())
        return {};
    dml::ReadContext context { reader };
    return dml::readShapeLook(context);
}

ShapeStyle styleOfDrawn(const Element &drawn)
{
    const Element *style = drawn.child("dsp:style");
    xml::Reader reader(style ? style->document() : QByteArray());
    if (!style || !reader.readRoot())
        return {};
    dml::ReadContext context { reader };
    return dml::readShapeStyle(context);
}

// The entry of the data model that names its drawing, or null. The pointer leads into others and
// is void as soon as that list grows.
Element *extensionOf(std::vector<Element> &others)
{
    for (Element &other : others) {
        for (Element &extension : other.children) {
            if (extension.name == "a:ext" && extension.attribute("uri") == kDrawingUri)
                return &extension;
        }
    }
    return nullptr;
}

/// All must outlive them. colorScheme: null for the page's.
Looks looksOn(const AbstractShape *page, const Element &colors, const Element &style, const ThemeColorScheme *colorScheme = nullptr)
{
    // Another colour scheme replaces the colours only; which of them stands for which slot remains
    // the page's mapping. Without a theme there is no mapping, and the page's own interpreter
    // serves.
    const SchemeColorInterpreter shown = colorScheme && page->themeAgent() ? SchemeColorInterpreter(colorScheme, page->themeAgent()->schemeColorMapping()) : page->colorScheme();
    // readColorInside() reads the child of an element, so the colour gets a fill around it. The
    // interpreter is copied into the function, while the page is held by its pointer and must live
    // as long as the answer.
    const auto colorOf = [scheme = shown](const Element &markup) {
        const Element holder("a:solidFill", {}, { markup });
        xml::Reader reader(holder.document());
        if (!reader.readRoot())
            return QColor();
        dml::ReadContext context { reader };
        return dml::readColorInside(context).toRgb(scheme);
    };
    // Answers gradients only. A missing theme, or a fill of another type at that index, gives a
    // null element.
    const auto themeGradient = [page](int index) {
        IThemeAgent *theme = page->themeAgent();
        const ThemeFormatScheme *formats = theme ? theme->formatScheme() : nullptr;
        const Fill fill = formats ? formats->fillAt(index) : Fill();
        return fill.type() == FillGradient ? written([&fill](dml::WriteContext &c) { dml::writeFill(c, fill); }) : Element();
    };
    return { colors, style, colorOf, themeGradient };
}

/// Each change reads diagrams several times, and most have the same definitions, which are longer than all else in them.
Element definitionFrom(const QByteArray &markup)
{
    // The limit is in bytes of markup, 524288 for each thread, and the markup itself is the key,
    // so that equal definitions of two files share an entry. QCache deletes at once what costs
    // more than the whole limit; that is why the function answers its own copy and not the object
    // that it has inserted. The least cost of 1 lets empty markup count, too.
    constexpr int MostBytes = 1 << 19;
    static thread_local QCache<QByteArray, Element> known(MostBytes);
    if (const Element *definition = known.object(markup))
        return *definition;
    Element definition = Element::parse(markup);
    known.insert(markup, new Element(definition), qMax(1, markup.size()));
    return definition;
}

/// Of a diagram that came without a drawing.
Layout arrangedAsOpened(const DataModel &model, const Element &layout, const QSizeF &size)
{
    // Takes a fixed font instead of the theme's, as isDrawnByUs() and isUnderstood() do, so that
    // their places can be compared with these. The size comes in EMU, and the layout works in
    // millimetres.
    return arrange(model, layout, size / EmuPerMillimetre, QStringLiteral("Calibri"), Overflow::Shrinks);
}

// The way from parts to a drawing without any Diagram: read, arrange, draw. Empty bytes mean that
// there is nothing to draw, because the size is empty, the layout can't be parsed or the data
// holds no model.
QByteArray drawingFor(const dml::DiagramParts &parts, const QSizeF &size, const AbstractShape *page)
{
    DataModel model;
    const Element layout = definitionFrom(parts.layout), colors = definitionFrom(parts.colors), style = definitionFrom(parts.style);
    if (size.isEmpty() || layout.isNull() || !model.read(parts.data))
        return {};
    return drawingOf(arrangedAsOpened(model, layout, size), looksOn(page, colors, style)).document();
}

}

// Goes through lettersOf() like the words of the points, so that the two can be compared.
static QString lettersDrawnIn(const Element &drawn)
{
    const Element *text = drawn.child("dsp:txBody");
    return text ? lettersOf(text->wholeText()) : QString();
}

/// Other programs lay out the points once somebody edits there, and would show other words then than people saw.
static bool saysWhatIsDrawn(DataModel &model, const Element &drawn)
{
    // A shape without letters agrees with whatever its points say. Otherwise the words of its
    // points are joined in the order of shownBy() and must equal the drawn ones: the points "One"
    // and "Two" agree with a shape that has these as its two paragraphs, but not with one that has
    // them the other way round. If none of its points exists, it is enough that the model knows
    // the shape, as keepWords() can then leave the words there.
    const QString seen = lettersDrawnIn(drawn), id = drawn.attribute("modelId");
    QString said;
    bool isShown = false;
    for (const QString &point : model.shownBy(id)) {
        const Item *item = model.find(point);
        isShown = isShown || item;
        said += item ? lettersOf(item->text()) : QString();
    }
    const auto isShape = [&id](const Element &shape) { return shape.attribute("modelId") == id; };
    return seen.isEmpty() || (isShown ? said == seen : std::any_of(model.shapes.begin(), model.shapes.end(), isShape));
}

/// A shape with the words of another point names the wrong one: once others lay them out, words would change places.
static bool hasExchangedWords(DataModel &model, const Element &drawing)
{
    // Gathers the words of all points first, then looks for a drawn shape that says what some
    // point says, but not what its own points say. A shape with words that no point has doesn't
    // count, nor does one without letters.
    QSet<QString> said;
    for (const OutlineLine &line : model.outline())
        said.insert(lettersOf(line.text));
    const Element *tree = drawing.child("dsp:spTree");
    return tree && std::any_of(tree->children.begin(), tree->children.end(), [&](const Element &drawn) { return said.contains(lettersDrawnIn(drawn)) && !saysWhatIsDrawn(model, drawn); });
}

static bool saysAllThatIsDrawn(DataModel &model, const Element &drawing)
{
    const Element *tree = drawing.child("dsp:spTree");
    return !tree || std::all_of(tree->children.begin(), tree->children.end(), [&model](const Element &drawn) { return saysWhatIsDrawn(model, drawn); });
}

// ---- Loading ----

Diagram::Diagram(GroupShape *group)
    : m_group(group)
    , m_hosts(group ? dml::linkHostsOf(group) : dml::LinkHosts())
{
    // Groups that keep diagram markup are loaded from it. Older diagrams made of boxes and
    // connectors have no markup: their points come from the shapes, with the first colours and the
    // first style of the catalogue. For other groups the definitions stay null.
    if (group && group->hasSmartArt()) {
        load();
    } else if (group && group->hasDiagram()) {
        model = pointsOf(group);
        colors = colorSets().front().definition;
        style = quickStyles().front().definition;
        // The catalogue must hold this id, as the answer is used without a test.
        layout = findEntry(layouts(), QStringLiteral("urn:vyn:diagram:organisation"))->definition;
    }
}

// For points and definitions that are given. Nothing is read from the group, so there are no
// earlier pictures and m_ways starts empty.
Diagram::Diagram(GroupShape *group, DataModel model, Element layout, Element colors, Element style)
    : model(std::move(model))
    , layout(std::move(layout))
    , colors(std::move(colors))
    , style(std::move(style))
    , m_group(group)
    , m_hosts(dml::linkHostsOf(group))
{
}

Diagram::~Diagram() = default;

/// Whoever changes its slide reads all of its markup, several times. That of honest ones grows with what they show.
static bool isReadable(GroupShape &group)
{
    // What a group may cost grows with what it shows. Ten shapes with three paragraphs each allow
    // 10000 + 10 * 400 + 10 * 3 * 200 = 20000 tags; from 60000 on the number of shapes helps no
    // more.
    constexpr int Definitions = 10000, EachShape = 400, EachParagraph = 200, Most = 60000; // tags
    int left = Definitions + EachShape * group.childCount();
    for (int i = 0; i < group.childCount(); ++i) {
        const AbstractTextFrame *frame = group.childAt(i)->textFrame();
        left += frame && frame->hasText() ? EachParagraph * frame->textstream()->GetParaCount() : 0;
    }
    left = std::min(left, Most);
    // Counts opening and closing tags alike by their first character, without parsing. Pictures
    // are left out, since that byte means nothing in them.
    for (const zav::RawParts::Part &part : group.rawParts().parts()) {
        if (part.bytes && !part.contentType.startsWith(QLatin1String("image/")))
            left -= part.bytes->read().count('<');
    }
    return left >= 0;
}

// Writes the kept parts into a new package, as the relationships of a small page, and reads them
// from there as if they came from a file. Each early return leaves layout, colors and style unset,
// because these are filled only after the model was read.
void Diagram::load()
{
    if (!isReadable(*m_group))
        return;
    const std::shared_ptr<opc::Package> package = packageOf([this](opc::PackageWriter &writer) {
        xml::Writer out;
        out.start("page");
        dml::WriteContext context { out, &writer, kPage };
        context.host = m_hosts.writer.get();
        context.raw = &m_group->rawParts();
        dml::writeKept(context, "graphicData");
        writer.add(kPage, QStringLiteral("application/xml"), out.finish());
        writer.setRelationships(kPage, context.relationships);
    });
    const Element page = Element::parse(package ? package->read(kPage) : QByteArray());
    const Element *frame = page.child("a:graphicData"), *ids = frame ? frame->child("dgm:relIds") : nullptr;
    if (!ids)
        return;
    const opc::Relationships &ways = package->relationships(kPage);
    // Follows an id in the page's markup to the name of a part. External targets count as missing,
    // so nothing outside of the package is read.
    const auto partOf = [&](const char *attribute) {
        const opc::Relationship *way = ways.find(ids->attribute(attribute));
        return way && !way->external ? way->target : QString();
    };
    // Others read other forms than ours, and wouldn't learn of a change.
    const auto plain = [&package](const QString &part) {
        xml::Reader reader(package->read(part));
        return reader.readRoot() ? reader.withoutAlternatives() : QByteArray();
    };
    const QString data = partOf("r:dm");
    const dml::DiagramParts parts { plain(data), package->read(partOf("r:lo")), package->read(partOf("r:qs")), package->read(partOf("r:cs")) };
    if (!model.read(parts.data))
        return;
    layout = definitionFrom(parts.layout);
    colors = definitionFrom(parts.colors);
    style = definitionFrom(parts.style);
    m_package = package;
    // The pictures in the markup of the points are named by these ids, so all that is added later
    // has to go on from this list.
    m_ways = package->relationships(data);
    const opc::Relationship *drawing = ways.first("diagramDrawing");
    m_drawing = Element::parse(drawing ? dml::publishedMarkup(plain(drawing->target)) : QByteArray());
    // A drawing is named, but can't be parsed. Then nobody can tell any more whether the points
    // say what people saw, and m_hasLostWords makes keepInto() refuse.
    const bool isDamaged = drawing && m_drawing.isNull(); // its beginning was seen
    // A tree without a single shape is treated like a missing drawing: there is nothing that live
    // shapes could be compared with.
    if (const Element *tree = m_drawing.child("dsp:spTree"); !tree || !tree->child("dsp:sp"))
        drawAsOpened();
    // Both questions are about the file as it came, so they are asked before takeOverShapes() puts
    // changed words into the points. Afterwards the points would differ from the old drawing
    // wherever somebody has typed.
    m_hasOwnWords = saysAllThatIsDrawn(model, m_drawing);
    m_hasLostWords = isDamaged || (!m_hasOwnWords && hasExchangedWords(model, m_drawing));
    takeOverShapes();
    // The group holds the scene in space as people see it now. When it isn't that of the style,
    // the style's own goes and the new one is put before the first label, where the format wants
    // it. A scene that writes nothing only removes the old one.
    if (const Scene3D now = m_group->scene3D(); now != dml::diagramSpace(parts.style)) {
        style.removeChildren("dgm:scene3d");
        if (Element space = written([&now](dml::WriteContext &c) { dml::writeScene3D(c, now); }); !space.isNull()) {
            space.name = "dgm:scene3d";
            const auto isLook = [](const Element &child) { return child.name == "dgm:styleLbl"; };
            style.children.insert(std::find_if(style.children.begin(), style.children.end(), isLook), std::move(space));
        }
    }
}

/// What the writers add lies in one package with all that is there already: a name means one picture only.
void Diagram::addParts(const std::function<void(const Surroundings &)> &write)
{
    // Copies all that m_package has into a new writer, lets write add its own, and replaces
    // package and list together. The old ways must be in the list before write runs, since new ids
    // are found beside those that are there. If no package comes out, both stay as they were.
    opc::Relationships ways;
    const auto package = packageOf([&](opc::PackageWriter &writer) {
        ways = copiedWays(writer, {});
        write({ &writer, &ways, m_hosts.writer.get(), dml::fontsOf(m_group) });
        writer.add(kData, QStringLiteral("application/xml"), QByteArrayLiteral("<data/>"));
    });
    if (package) {
        m_package = package;
        m_ways = ways;
    }
}

/// Without the pictures that this markup doesn't name: those that people replaced. Null takes all.
opc::Relationships Diagram::copiedWays(opc::PackageWriter &writer, const QByteArray &markup) const
{
    // Ids stay the same while targets may get other names, because markup knows only the ids. A
    // way whose part couldn't be copied has an empty target and is left out. m_package is needed
    // only for entries of m_ways, so it may be null as long as that list is empty.
    opc::Relationships ways;
    for (opc::Relationship way : m_ways) {
        // The quotes belong to the search: without them rId1 would be found inside of rId12, and a
        // replaced picture would stay in the file.
        if (!markup.isNull() && !markup.contains('"' + way.id.toUtf8() + '"'))
            continue;
        // Links keep their targets. Slides are no parts of the diagram, so their names go along
        // without a copy.
        if (!way.external && !opc::Relationships::isType(way, "slide"))
            way.target = writer.copy(*m_package, way.target);
        if (!way.target.isEmpty())
            ways.append(way);
    }
    return ways;
}

/// Files may leave the drawing to their readers, and with it which shapes show which points. Null when the group has others.
void Diagram::drawAsOpened()
{
    // Lays the points out at the size for which the group's shapes were made, and takes this as
    // the drawing that the file lacked. Until the shapes have been checked only m_drawing is
    // touched, so a return before that leaves the model as it was read.
    m_drawing = Element();
    const QSizeF size = laidOutSize();
    if (size.isEmpty() || layout.isNull())
        return;
    const Layout placed = arrangedAsOpened(model, layout, size);
    QSet<QString> drawn;
    for (const LaidShape &shape : placed.shapes)
        drawn.insert(shape.point.attribute("modelId"));
    // A shape whose id our layout doesn't have was placed by something else. Our drawing would
    // then be compared with shapes that it never made, so there is none.
    for (int i = 0; i < m_group->childCount(); ++i) {
        const zav::RawParts::Part *origin = dml::diagramOrigin(m_group->childAt(i));
        if (origin && !drawn.contains(origin->name))
            return;
    }
    m_drawing = drawingOf(placed, looks());
    // Shapes and connections must come from the same layout as the drawing, or shownBy() would
    // answer for ids that don't occur in it.
    model.shapes.clear();
    for (const LaidShape &shape : placed.shapes)
        model.shapes.push_back(shape.point);
    model.setShapeConnections(placed.connections);
}

// The part that goes with a shape keeps a digest in contentType, made when the shape was laid out.
// Another digest now means that somebody changed the shape. Shapes without such a part count as
// unchanged, as there is nothing to compare them with.
static bool isAsLaidOut(AbstractShape *shape)
{
    const zav::RawParts::Part *origin = dml::diagramOrigin(shape);
    return !origin || origin->contentType == dml::shapeDigest(shape);
}

/// What people did to single shapes since they were laid out, and the words that they see where a file's points say others.
void Diagram::takeOverShapes()
{
    const Element *tree = m_drawing.child("dsp:spTree");
    if (!tree)
        return;
    // The first shape counts when several have the same id. The pointers lead into m_drawing,
    // which has to stay as it is until all shapes are taken over.
    QHash<QString, const Element *> drawnShapes;
    for (const Element &drawn : tree->children) {
        if (const QString id = drawn.attribute("modelId"); !drawnShapes.contains(id))
            drawnShapes.insert(id, &drawn);
    }
    std::vector<std::pair<AbstractShape *, const Element *>> changed;
    for (int i = 0; i < m_group->childCount(); ++i) {
        // A shape is taken over for one of two reasons: its digest differs, or the points of the
        // file say other words than the drawing and this is one of the shapes concerned. In files
        // whose points agree with the drawing the second question isn't asked, which spares the
        // search for the origin.
        AbstractShape *shape = m_group->childAt(i);
        const bool isChanged = !isAsLaidOut(shape);
        const zav::RawParts::Part *origin = isChanged || !m_hasOwnWords ? dml::diagramOrigin(shape) : nullptr;
        const Element *drawn = origin ? drawnShapes.value(origin->name) : nullptr;
        if (drawn && (isChanged || !saysWhatIsDrawn(model, *drawn)))
            changed.emplace_back(shape, drawn);
    }
    m_isChanged = !changed.empty();
    if (m_isChanged) {
        // The points as the drawing was made from them. isDrawnByUs() arranges these instead of
        // the changed ones, and fitTexts() learns from them which text sizes the layout asked for
        // before.
        m_laidOut = model;
        addParts([&](const Surroundings &around) {
            for (const auto &[shape, drawn] : changed) {
                takeOverText(shape, *drawn, model.shownBy(drawn->attribute("modelId")), around);
                takeOverShape(shape, *drawn, around);
            }
        });
    }
    // Deleted shapes take their points along before the untied ones look for theirs, so that no
    // words are given to a point that is about to go.
    forgetDeleted(*tree);
    takeOverUntied(*tree);
}

// Puts the paragraphs of a drawn or written text into a point, the form that textOf() reads.
static QString textIn(const Element *body)
{
    return body ? textOf(Element("dgm:pt", {}, { Element("dgm:t", {}, body->children) })) : QString();
}

/// The points that say this one after the other; they are free no more.
static QStringList takeSaying(const QString &letters, std::vector<OutlineLine> &free)
{
    // Tries each line as the first one and joins those behind it until there are enough letters.
    // For "OneTwo" and the lines "One", "Two", "Three" it starts with 3 of 6 letters, adds "Two",
    // finds all 6 equal and answers both ids. If the joined words differ or are too long, the next
    // line is the start. An empty line isn't joined with others, so a shape without letters takes
    // one empty point at most. Lines that were taken leave the list, which keeps two shapes from
    // getting the same point.
    for (auto first = free.begin(); first != free.end(); ++first) {
        QString said = first->text;
        auto end = first + 1;
        for (; !said.isEmpty() && said.size() < letters.size() && end != free.end(); ++end)
            said += end->text;
        if (said != letters)
            continue;
        QStringList points;
        std::for_each(first, end, [&points](const OutlineLine &line) { points.append(line.id); });
        free.erase(first, end);
        return points;
    }
    return {};
}

/// By their ids: those that the model knows, or shows points in.
static QSet<QString> tiedShapes(const DataModel &model)
{
    QSet<QString> points, tied;
    for (const OutlineLine &line : model.outline())
        points.insert(line.id);
    for (const Element &shape : model.shapes)
        tied.insert(shape.attribute("modelId"));
    // A presOf connection leads from the point, srcId, to the shape, destId. It ties the shape
    // only if that point is still in the outline.
    for (const Element &connection : model.shapeConnections()) {
        if (connection.attribute("type") == QLatin1String("presOf") && points.contains(connection.attribute("srcId")))
            tied.insert(connection.attribute("destId"));
    }
    return tied;
}

namespace {

// A drawn shape for which the file names no point, and the points that were found by its words
// instead. drawn leads into the tree and must not outlive it.
struct UntiedWords {
    const Element *drawn;
    QString text;
    QStringList points; ///< that say the same
};

}

static std::vector<UntiedWords> untiedWords(const Element &tree, const DataModel &model, const QSet<QString> &tied)
{
    std::vector<UntiedWords> all;
    QSet<QString> others, shown;
    for (const Element &drawn : tree.children) {
        if (tied.contains(drawn.attribute("modelId")))
            others.insert(drawn.attribute("modelId"));
        else if (drawn.name == "dsp:sp")
            all.push_back({ &drawn, textIn(drawn.child("dsp:txBody")), {} });
    }
    // Points shown by a tied shape of this drawing are taken. One whose shapes are known to the
    // model but not drawn stays free.
    for (const Element &connection : model.shapeConnections()) {
        if (others.contains(connection.attribute("destId")))
            shown.insert(connection.attribute("srcId"));
    }
    std::vector<OutlineLine> free;
    for (const OutlineLine &line : model.outline()) {
        if (!shown.contains(line.id))
            free.push_back({ line.level, lettersOf(line.text), line.id });
    }
    // Goes through the shapes in the order of the drawing, so of two with the same words the first
    // one gets the earlier point.
    for (UntiedWords &own : all)
        own.points = takeSaying(lettersOf(own.text), free);
    return all;
}

/// Some files don't tell which points their shapes show, and new layouts know nothing but points. What people typed there goes
/// to those with the words that it replaced; what belongs to none gets a point of its own.
void Diagram::takeOverUntied(const Element &tree)
{
    struct Seen {
        // Becomes null as soon as the shape has had its turn, so that the second pass leaves it
        // alone.
        AbstractShape *shape;
        QString id, text;
    };
    // Live shapes with a text frame that come from no drawn shape, or from one that isn't tied.
    // Tied ones were handled by takeOverShapes() already.
    std::vector<Seen> shapes;
    const QSet<QString> tied = tiedShapes(model);
    for (int i = 0; i < m_group->childCount(); ++i) {
        AbstractShape *shape = m_group->childAt(i);
        const zav::RawParts::Part *origin = dml::diagramOrigin(shape);
        if (!shape->textFrame() || (origin && tied.contains(origin->name)))
            continue;
        const Element text = written([shape](dml::WriteContext &c) { dml::writeTextBody(c, "a:t", shape->textFrame()); });
        shapes.push_back({ shape, origin ? origin->name : QString(), textIn(&text) });
    }
    if (shapes.empty())
        return;
    std::vector<UntiedWords> drawn = untiedWords(tree, model, tied);
    addParts([&](const Surroundings &around) {
        // Many may have the same id, or none: those that nobody touched find theirs first.
        for (const bool isUntouched : { true, false }) {
            // In the first pass a shape takes a drawn one only if id, words and digest agree; in
            // the second the same id is enough. Were a changed shape to come first, it could take
            // the entry of an untouched neighbour with the same id, and the new words would land
            // in the wrong point.
            for (Seen &own : shapes) {
                if (!own.shape)
                    continue;
                const auto was = std::find_if(drawn.begin(), drawn.end(), [&](const UntiedWords &each) {
                    return each.drawn->attribute("modelId") == own.id && (!isUntouched || (each.text == own.text && isAsLaidOut(own.shape)));
                });
                if (isUntouched && was == drawn.end())
                    continue;
                AbstractShape *const shape = std::exchange(own.shape, nullptr);
                Element before("dsp:sp");
                QStringList points;
                if (was != drawn.end()) {
                    // Copied out of the entry before it is erased, as was is void after that.
                    before = *was->drawn;
                    points = was->points;
                    drawn.erase(was);
                }
                // An untouched shape with points has nothing new to say, and an empty one without
                // points needs none. What goes on is a changed shape with points, or one with
                // words that no point has; the latter gets a new point below the document, touched
                // or not.
                if (points.isEmpty() ? own.text.trimmed().isEmpty() : isUntouched)
                    continue;
                if (points.isEmpty()) {
                    Item item = Item::create();
                    item.point.set("modelId", idFrom(QString::number(shape->id()) + own.text)); // the same whenever somebody reads the diagram
                    points.append(item.id());
                    model.root.children.push_back(std::move(item));
                }
                // takeOverText() takes a shape without text in the drawing for one that shows no
                // point, and would give the words to keepWords(). An empty text makes it write
                // into the points instead.
                before.ensureFirst("dsp:txBody");
                takeOverText(shape, before, points, around);
            }
        }
    });
}

/// A size, an alignment or a space that looks like the layout's may still be what somebody chose for the point.
static void keepStated(Element &paragraph, const Element &before)
{
    // Fills in only what the new paragraph leaves open; a value that it states itself stands.
    if (const Element *stated = before.child("a:pPr")) {
        Element &format = paragraph.ensureFirst("a:pPr");
        if (format.attribute("algn").isEmpty())
            format.set("algn", stated->attribute("algn"));
        // at moves on behind each of the three kinds that is there. So what is inserted keeps the
        // order of line spacing, space before and space after, and comes before all else in the
        // paragraph's format.
        auto at = format.children.begin();
        for (const char *name : { "a:lnSpc", "a:spcBef", "a:spcAft" }) {
            if (const Element *own = format.child(name) ? nullptr : stated->child(name))
                at = format.children.insert(at, *own);
            at = std::find_if(at, format.children.end(), [name](const Element &child) { return child.name != name; });
        }
    }
    // Each letter takes the size of the one that was in its place, the first ones that which waited for them.
    const bool wasEmpty = before.wholeText().isEmpty();
    // Finds the size by counting letters from the start. With "Hello" at 2400 and "World" at 1800,
    // place 4 ends in the first run (4 - 5 is below 0) and place 5 in the second. Places behind
    // the last letter get the last size. A run without letters, such as a line break, counts as
    // one, and the mark at the end counts only if the paragraph had no letters at all.
    const auto sizeAt = [&before, wasEmpty](int place) {
        QString size;
        for (const Element &run : before.children) {
            const bool isEnd = run.name == "a:endParaRPr";
            const Element *look = isEnd ? &run : run.child("a:rPr");
            if (run.name == "a:pPr" || (isEnd && !wasEmpty))
                continue;
            size = look ? look->attribute("sz") : QString();
            place -= std::max(1, run.wholeText().size());
            if (place < 0)
                break;
        }
        return size;
    };
    int place = 0;
    for (Element &run : paragraph.children) {
        Element *look = run.name == "a:endParaRPr" ? &run : run.child("a:rPr");
        if (look && look->attribute("sz").isEmpty())
            look->set("sz", sizeAt(place));
        if (run.name != "a:pPr")
            place += std::max(1, run.wholeText().size());
    }
}

// Depth first and in the order of the markup: a child is tested before all that lies in it. Null
// when there is none.
static const Element *findNamed(const Element &element, const char *kind, const QString &name)
{
    for (const Element &child : element.children) {
        const Element *found = child.name == kind && child.attribute("name") == name ? &child : findNamed(child, kind, name);
        if (found)
            return found;
    }
    return nullptr;
}

/// The transition of that id below the point, which a shape between two others stands for.
static Element *findTransition(Item &item, const QString &id)
{
    // Looks at the transitions before and after each point below the item, at any depth. Those of
    // the item itself aren't asked.
    for (Item &child : item.children) {
        for (Element *own : { &child.before, &child.after }) {
            if (own->attribute("modelId") == id)
                return own;
        }
        if (Element *found = findTransition(child, id))
            return found;
    }
    return nullptr;
}

/// Of a shape that shows no point. Where points below another one have their place, the words become such points; on
/// arrows and the like they stay with the shape.
void Diagram::keepWords(const QString &shapeId, Element text)
{
    // Called by takeOverText() when no point takes the words of the shape. Shapes that the model
    // doesn't know, or that have no properties, lose them here.
    const auto shape = std::find_if(model.shapes.begin(), model.shapes.end(),
        [&](const Element &candidate) { return candidate.attribute("modelId") == shapeId; });
    const Element *properties = shape == model.shapes.end() ? nullptr : shape->child("dgm:prSet");
    if (!properties)
        return;
    std::vector<Element> words;
    std::copy_if(text.children.begin(), text.children.end(), std::back_inserter(words),
        [](const Element &paragraph) { return paragraph.name == "a:p" && !paragraph.wholeText().trimmed().isEmpty(); });
    // presAssocID names the point or transition to which the shape belongs, presName the node of
    // the layout that made it.
    const QString above = properties->attribute("presAssocID");
    const Element *definition = findNamed(layout, "dgm:layoutNode", properties->attribute("presName"));
    const Element *shown = definition ? definition->child("dgm:presOf") : nullptr;
    // The axis "des" means that this node shows the descendants of its point. Each paragraph then
    // becomes a point of its own: the first one below the point, the others one behind the other,
    // and each with the runs and looks that it had.
    if (shown && shown->attribute("axis") == QLatin1String("des") && model.find(above)) {
        QString last;
        for (const Element &paragraph : words) {
            last = last.isNull() ? model.addBelow(above) : model.addAfter(last);
            Element *own = model.find(last)->point.child("dgm:t");
            own->removeChildren("a:p");
            own->children.push_back(paragraph);
        }
        return;
    }
    // Other layouts have other shapes, but the same transitions.
    Element *transition = findTransition(model.root, above), &owner = transition ? *transition : *shape;
    // The old words go in either case. If nothing but blanks is left, none come in their place.
    owner.removeChildren("dgm:t");
    if (words.empty())
        return;
    text.name = "dgm:t";
    if (Element &frame = text.ensureFirst("a:bodyPr"); frame.attribute("anchor").isNull())
        frame.set("anchor", QStringLiteral("t"));
    // The text of a point stands before its extension list, or at the end when there is none.
    const auto end = std::find_if(owner.children.begin(), owner.children.end(), [](const Element &child) { return child.name == "dgm:extLst"; });
    owner.children.insert(end, std::move(text));
}

/// How the words stand in their shape, as far as people chose it for the point, now or earlier.
static Element ownFrame(const Item &item, const Element &text, const Element &drawn, bool hasOwnArea)
{
    // Starts with what the point stated before and adds only what differs between the live text
    // and the drawn one. What both have alike came from the layout and stays its choice, so that
    // another layout may choose otherwise.
    const Element *earlier = item.point.child("dgm:t"), *kept = earlier ? earlier->child("a:bodyPr") : nullptr;
    const Element *now = text.child("a:bodyPr"), *before = drawn.child("a:bodyPr");
    Element frame = kept ? *kept : Element("a:bodyPr");
    // A missing attribute is read as its usual value, so leaving out a default isn't mistaken for
    // a change.
    for (const FramePart &part : kFrameParts) {
        const auto valueOf = [&part](const Element *holder) {
            const QString value = holder ? holder->attribute(part.name) : QString();
            return value.isNull() ? QString::fromLatin1(part.usual) : value;
        };
        // Where words have an area of their own, margins reach to it.
        const bool isKnown = !part.isMargin || !hasOwnArea;
        if (isKnown && valueOf(now) != valueOf(before))
            frame.set(part.name, valueOf(now));
    }
    return frame;
}

/// The point or transition that a shape stands for. Null for those of the whole diagram.
Element *Diagram::sourceOf(const Element &shape)
{
    // The first point that the shape shows comes before the one that it belongs to. The document
    // itself is no answer: with its id only the transitions are searched, and a shape for the
    // whole diagram gets null.
    const Element *properties = shape.child("dgm:prSet");
    const QString id = model.shownBy(shape.attribute("modelId")).value(0, properties ? properties->attribute("presAssocID") : QString());
    Item *item = id == model.root.id() ? nullptr : model.find(id);
    return item ? &item->point : findTransition(model.root, id);
}

/// Other layouts have other shapes, and some name them by their number, but the points stay.
void Diagram::giveLooksToPoints(const Layout &placed)
{
    // Shapes whose ids the new layout has again keep their own looks. The others are about to go,
    // and leave theirs to the point or transition that they stood for.
    QSet<QString> staying;
    for (const LaidShape &shape : placed.shapes)
        staying.insert(shape.point.attribute("modelId"));
    // What the shape with the words has counts before the ornaments around it.
    for (const bool hasWords : { false, true }) {
        // The comparison with hasWords passes over the other kind: the first round takes the
        // shapes that show no point, the second those that show some.
        for (Element &shape : model.shapes) {
            const QString id = shape.attribute("modelId");
            Element *source = staying.contains(id) || model.shownBy(id).isEmpty() == hasWords ? nullptr : sourceOf(shape);
            if (source)
                moveGifts(shape, *source);
        }
    }
}

/// shown: the points whose words the shape has.
void Diagram::takeOverText(AbstractShape *shape, const Element &drawn, QStringList shown, const Surroundings &around)
{
    if (!shape->textFrame())
        return;
    // Connections may still name points that were removed meanwhile. If none is left, the shape is
    // treated like one that shows no point.
    shown.erase(std::remove_if(shown.begin(), shown.end(), [this](const QString &id) { return !model.find(id); }), shown.end());
    const Element *before = shown.empty() ? nullptr : drawn.child("dsp:txBody");
    const Element now = plainText(
        written([shape](dml::WriteContext &c) { dml::writeTextBody(c, "a:t", shape->textFrame()); }, around), before ? *before : Element());
    std::vector<Element> paragraphs;
    for (const Element &paragraph : now.children) {
        if (paragraph.name == "a:p")
            paragraphs.push_back(paragraph);
    }
    if (!before) {
        keepWords(drawn.attribute("modelId"), now);
        return;
    }
    size_t next = 0;
    QString last;
    for (const QString &id : qAsConst(shown)) {
        // Looked up again in each round, because remove() changes the lists in which the items lie
        // and older pointers may be void.
        Item *item = model.find(id);
        if (!item)
            continue; // it went with its line
        // A point keeps as many paragraphs as it had; a shape's only point takes all.
        const size_t had = size_t(item->text().count(QLatin1Char('\n')) + 1);
        // Two points of one line each and a shape with three paragraphs: each point takes one, and
        // the loop at the end makes the third a new point behind the second. With only one
        // paragraph left the first point takes it, and the second gets 0 and is removed. The part
        // behind min() never goes below zero, as next grows only by what was there.
        const size_t count = shown.size() == 1 ? paragraphs.size() : std::min(had, paragraphs.size() - next);
        if (!count) {
            model.remove(id); // its line is gone
            continue;
        }
        // All points of a shape share one text frame, so only the first one carries what people
        // chose for it. The others get an empty one.
        Element text("dgm:t", {}, { id == shown.front() ? ownFrame(*item, now, *before, drawn.child("dsp:txXfrm")) : Element("a:bodyPr"), Element("a:lstStyle") });
        text.children.insert(text.children.end(), paragraphs.begin() + long(next), paragraphs.begin() + long(next + count));
        next += count;
        last = id;
        if (Element *own = item->point.child("dgm:t")) {
            // Starts behind the two elements that were put in front, then pairs old and new
            // paragraphs one by one until either side ends. This has to come before the old text
            // is overwritten.
            auto now = text.children.begin() + 2;
            for (const Element &before : own->children) {
                if (before.name == "a:p" && now != text.children.end())
                    keepStated(*now++, before);
            }
            *own = std::move(text);
        }
    }
    // Lines that were added behind the last point.
    for (; next < paragraphs.size() && !last.isNull(); ++next) {
        // After the shape's first point the line goes a level down; after any other it becomes the
        // next sibling. Each new point is then the one that the following line goes behind.
        last = last == shown.front() ? model.addBelow(last) : model.addAfter(last);
        Element *text = model.find(last)->point.child("dgm:t");
        text->removeChildren("a:p");
        text->children.push_back(paragraphs[next]);
    }
}

void Diagram::takeOverShape(AbstractShape *shape, const Element &drawn, const Surroundings &around)
{
    const QString id = drawn.attribute("modelId");
    const auto point = std::find_if(model.shapes.begin(), model.shapes.end(),
        [&](const Element &candidate) { return candidate.attribute("modelId") == id; });
    if (point == model.shapes.end())
        return;
    // Null for a shape without words: what was changed on an ornament stays with that shape and
    // isn't looked for on a point.
    Element *source = model.shownBy(id).isEmpty() ? nullptr : sourceOf(*point);
    const dml::ShapeLook before = lookOfDrawn(drawn);
    const ShapeData &now = shape->data();
    // A look that is missing is made right behind the properties, as the format orders them.
    Element *look = point->child("dgm:spPr");
    if (!look)
        look = &*point->children.insert(point->children.begin() + (point->child("dgm:prSet") ? 1 : 0), Element("dgm:spPr"));
    // In the order that files have them.
    const auto put = [&](std::initializer_list<const char *> names, Element part, int rank) {
        // The point may carry a look from an earlier layout. If the new part writes nothing, the
        // older one goes there, too.
        Element *const older = source ? source->child("dgm:spPr") : nullptr;
        for (const char *name : names) {
            look->removeChildren(name);
            const bool isPicture = !qstrcmp(name, "a:blipFill"); // the one that people replaced would stay in the file
            if (older && (part.isNull() || isPicture))
                older->removeChildren(name);
        }
        // Goes in front of the first part with a higher rank. The ranks here are 0 for the
        // geometry, 1 for the fill, 2 for the line and 3 for effects.
        const auto at = std::find_if(
            look->children.begin(), look->children.end(), [rank](const Element &child) { return rankInLook(child) > rank; });
        if (!part.isNull())
            look->children.insert(at, std::move(part));
    };
    if (now.geometry != before.geometry)
        put({ "a:prstGeom", "a:custGeom" }, written([&](dml::WriteContext &c) { dml::writeGeometry(c, now.geometry); }), 0);
    // Plain fills are written when they differ from the drawing. A picture is written whenever the
    // shape has one, and with around, so that its part and its id get into the package; before
    // can't tell whether it is the same one, as it was read without a package.
    if (now.fill != before.fill && now.fill.type() != FillPicture)
        put({ "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill" },
            written([&](dml::WriteContext &c) { dml::writeFill(c, now.fill); }), 1);
    else if (now.fill.type() == FillPicture && now.fill.blip().blipAtom())
        put({ "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill" },
            written([&](dml::WriteContext &c) { dml::writeFill(c, now.fill); }, around), 1);
    if (now.outline != before.outline)
        put({ "a:ln" }, written([&](dml::WriteContext &c) { dml::writeOutline(c, "a:ln", now.outline); }), 2);
    if (now.effects != before.effects && !now.effects.isNull())
        put({ "a:effectLst" }, written([&](dml::WriteContext &c) { dml::writeEffects(c, now.effects); }), 3);

    // Styles are compared by the markup that one writer makes of both, so only a difference that a
    // file would show counts.
    const auto styled = [](const ShapeStyle &style) { return written([&style](dml::WriteContext &c) { dml::writeShapeStyle(c, "a:style", style); }); };
    if (Element style = styled(shape->style()); style.fragment() != styled(styleOfDrawn(drawn)).fragment()) {
        Element &own = point->ensureFirst("dgm:prSet");
        own.removeChildren("dgm:style");
        style.name = "dgm:style";
        own.children.push_back(std::move(style)); // behind the variables
    }
    keepNames(*point, namesOf(written([shape](dml::WriteContext &c) { dml::writeShape(c, shape); }, around)));
    if (source)
        keepNames(*source, keptNames(Element())); // the shape has them now, or nobody

    // Places relative to the one that the layout found, so that they move along with it.
    Element &properties = point->ensureFirst("dgm:prSet");
    // from already holds the scale and the shift of earlier changes, since the drawing was made
    // with them. All below therefore adds to the stored values or divides them out first.
    const QRectF from = before.transform.rect(), to = now.transform.rect();
    // A value less than 1 away from the usual one is rounding. It is cleared with a null string,
    // as forgetPlaces() does, so the point doesn't look moved.
    const auto change = [&properties](const char *name, double value, double usual) {
        properties.set(name, std::abs(value - usual) < 1 ? QString() : QString::number(qRound(value)));
    };
    change("custAng", properties.number("custAng") + now.transform.rotation().value() - before.transform.rotation().value(), 0);
    const double scaleX = properties.number("custScaleX", PartsPerWhole), scaleY = properties.number("custScaleY", PartsPerWhole);
    // Without a size or a positive scale there is nothing to divide by, and an equal place needs
    // no new values. The angle was stored before this, as turning leaves the rectangle alone.
    if (from.isEmpty() || from == to || scaleX <= 0 || scaleY <= 0)
        return;
    // The size that the layout gave before any scaling. A shape drawn 300 wide with one and a half
    // of the whole as its scale was laid out 200 wide. If it is 400 wide now, the new scale is
    // twice the whole, and not 400 / 300 of it. Shifts are parts of this size as well, measured
    // between the middles.
    const QSizeF laidOut(from.width() * PartsPerWhole / scaleX, from.height() * PartsPerWhole / scaleY);
    const QPointF moved = to.center() - from.center();
    change("custScaleX", to.width() / laidOut.width() * PartsPerWhole, PartsPerWhole);
    change("custScaleY", to.height() / laidOut.height() * PartsPerWhole, PartsPerWhole);
    change("custLinFactX", properties.number("custLinFactX") + moved.x() / laidOut.width() * PartsPerWhole, 0);
    change("custLinFactY", properties.number("custLinFactY") + moved.y() / laidOut.height() * PartsPerWhole, 0);
}

/// Points whose shapes people deleted, and all that is left of points that are gone.
void Diagram::forgetDeleted(const Element &tree)
{
    QSet<QString> there;
    for (int i = 0; i < m_group->childCount(); ++i) {
        if (const zav::RawParts::Part *origin = dml::diagramOrigin(m_group->childAt(i)))
            there.insert(origin->name);
    }
    // A drawn shape with text and no live shape of the same id was deleted, and its first point
    // goes with it. Ornaments have no text and may go without any loss to the points.
    for (const Element &drawn : tree.children) {
        const QString id = drawn.attribute("modelId");
        if (id.isNull() || !drawn.child("dsp:txBody") || there.contains(id))
            continue;
        const QStringList shown = model.shownBy(id);
        if (!shown.empty())
            model.remove(shown.front());
    }
    // left takes the ids of points and of both transitions beside them, because a shape may belong
    // to either. The document is among them, so shapes for the whole diagram stay.
    QSet<QString> left, gone;
    const std::function<void(const Item &)> collect = [&](const Item &item) {
        for (const Element *point : { &item.point, &item.before, &item.after })
            left.insert(point->attribute("modelId"));
        std::for_each(item.children.begin(), item.children.end(), collect);
    };
    collect(model.root);
    model.shapes.erase(std::remove_if(model.shapes.begin(), model.shapes.end(),
                           [&](const Element &shape) {
                               const Element *properties = shape.child("dgm:prSet");
                               const bool lost = properties && !left.contains(properties->attribute("presAssocID"));
                               if (lost)
                                   gone.insert(shape.attribute("modelId"));
                               return lost;
                           }),
        model.shapes.end());
    if (gone.isEmpty())
        return;
    // Connections go when either of their ends is gone. Setting the list as a whole also keeps
    // shownBy() in step with it.
    std::vector<Element> staying = model.shapeConnections();
    const auto isLost = [&gone](const Element &connection) { return gone.contains(connection.attribute("destId")) || gone.contains(connection.attribute("srcId")); };
    staying.erase(std::remove_if(staying.begin(), staying.end(), isLost), staying.end());
    model.setShapeConnections(std::move(staying));
}

// ---- Outline ----

static void renameWays(Element &element, const QHash<QString, QString> &names)
{
    // Takes each attribute with the prefix r: for a relationship id, such as r:embed on a picture.
    // Values that names doesn't know stay as they are.
    for (auto &[attribute, value] : element.attributes) {
        if (attribute.startsWith("r:"))
            value = names.value(value, value);
    }
    for (Element &child : element.children)
        renameWays(child, names);
}

/// Beside the others for now; the outline says where it belongs, or drops it.
void Diagram::bringBack(const Item &item, const Diagram &earlier, const QHash<QString, QString> &ways)
{
    // Children are handled before the point itself, and points that the model still has are passed
    // over. What comes back is put flat below the document, each without its children, as these
    // come on their own.
    for (const Item &child : item.children) {
        bringBack(child, earlier, ways);
        if (model.find(child.id()))
            continue;
        Item own = child;
        own.children.clear();
        for (Element *part : { &own.point, &own.before, &own.after })
            renameWays(*part, ways);
        model.root.children.push_back(std::move(own));
        // The earlier shapes of the point come along, too, since they hold the looks that were
        // given to a shape and not to the point.
        for (const Element &shape : earlier.model.shapes) {
            const Element *properties = shape.child("dgm:prSet");
            if (!properties || properties->attribute("presAssocID") != child.id())
                continue;
            model.shapes.push_back(shape);
            renameWays(model.shapes.back(), ways);
        }
    }
}

// Makes the points follow the lines. earlier is a diagram that may still know points that were
// lost here; its pictures are copied first, then its points are brought back, and only then the
// outline is set, so that returning lines find their old points.
void Diagram::setOutline(const std::vector<OutlineLine> &lines, const Diagram *earlier)
{
    if (earlier) {
        QHash<QString, QString> names;
        addParts([&](const Surroundings &around) {
            // Both diagrams may use the same id for different pictures, so each way of the earlier
            // one gets a new id here. names leads from the old id to the new one for bringBack().
            for (opc::Relationship way : earlier->m_ways) {
                if (!way.external && !opc::Relationships::isType(way, "slide"))
                    way.target = around.package->copy(*earlier->m_package, way.target);
                // Asked after the ways before this one were appended, so that no two get the same
                // id. The exchange puts the new id into way and hands the old one over as the key.
                const QString id = around.ways->freeId();
                names.insert(std::exchange(way.id, id), id);
                around.ways->append(way);
            }
        });
        bringBack(earlier->model.root, *earlier, names);
    }
    model.setOutline(lines, earlier ? earlier->model.outline() : std::vector<OutlineLine>());
}

// ---- Showing and keeping ----

static QString categoryOf(const Element &definition)
{
    const Element *list = definition.child("dgm:catLst");
    const Element *first = list ? list->child("dgm:cat") : nullptr;
    return first ? first->attribute("type") : QStringLiteral("");
}

/// The document's point says which definitions belong to it.
void Diagram::nameDefinitions()
{
    Element &properties = model.root.point.ensureFirst("dgm:prSet");
    const struct {
        const Element &definition;
        const char *id, *category;
    } names[] = { { layout, "loTypeId", "loCatId" }, { style, "qsTypeId", "qsCatId" }, { colors, "csTypeId", "csCatId" } };
    for (const auto &name : names) {
        properties.set(name.id, name.definition.attribute("uniqueId"));
        properties.set(name.category, categoryOf(name.definition));
    }
    // The id of the drawing's relationship, in the form by which other programs look for a
    // drawing. An entry that is there gets it as its only content; else it goes into the list of
    // extensions, and a list is made only when there is none.
    const Element drawing("dsp:dataModelExt", { { "relId", DrawingId }, { "minVer", kUri } });
    if (Element *extension = extensionOf(model.others)) {
        extension->children = { drawing };
        return;
    }
    const Element extension("a:ext", { { "uri", kDrawingUri } }, { drawing });
    for (Element &other : model.others) {
        if (other.name == "dgm:extLst") {
            other.children.push_back(extension);
            return;
        }
    }
    model.others.push_back(Element("dgm:extLst", {}, { extension }));
}

/// A file with nothing but the diagram.
QByteArray Diagram::packageWith(const Element &drawing)
{
    // Comes before model.write() below, as it changes the point of the document and the extensions
    // that are written there.
    nameDefinitions();
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    reserveParts(writer);
    opc::Relationships ways;
    Element ids("dgm:relIds");
    // In the order of kParts, because the loop takes both by the same index.
    const QByteArray contents[] = { model.write(), layout.document(), style.document(), colors.document() };
    for (size_t i = 0; i < std::size(kParts); ++i) {
        const PartKind &part = kParts[i];
        const QString name = QLatin1String("ppt/diagrams/") + QLatin1String(part.name) + QLatin1String("1.xml");
        writer.add(name, kTypes + QLatin1String(part.contentType), contents[i]);
        ways.append({ QLatin1String(part.id), kOffice + QLatin1String(part.type), name, false });
        ids.set(part.attribute, QLatin1String(part.id));
    }
    writer.add(kDrawing, QStringLiteral("application/vnd.ms-office.drawingml.diagramDrawing+xml"), drawing.document());
    ways.append({ QLatin1String(DrawingId), QStringLiteral("http://schemas.microsoft.com/office/2007/relationships/diagramDrawing"), kDrawing, false });
    // Both name the same pictures by the same ids.
    const opc::Relationships parts = copiedWays(writer, contents[0] + drawing.fragment());
    // The list goes to the data part and to the drawing alike. It holds only what one of the two
    // names, which drops pictures that were replaced.
    writer.setRelationships(kData, parts);
    writer.setRelationships(kDrawing, parts);
    const auto number = [](double value) { return QString::number(qRound64(value)); };
    const QSizeF size = m_group->extents();
    const Element frame("p:graphicFrame", {},
        { Element("p:xfrm", {},
              { Element("a:off", { { "x", "0" }, { "y", "0" } }),
                  Element("a:ext", { { "cx", number(size.width()) }, { "cy", number(size.height()) } }) }),
            Element("a:graphic", {}, { Element("a:graphicData", { { "uri", kUri } }, { ids }) }) });
    writer.add(kPage, QStringLiteral("application/xml"), frame.document());
    writer.setRelationships(kPage, ways);
    return writer.finish() ? buffer.data() : QByteArray();
}

// Reads the bytes into the group as the reader of files would do it. All tests come before
// readDiagram(), so on false the group still has its old shapes.
static bool show(GroupShape *group, const QByteArray &bytes, dml::ReadHost *host)
{
    const std::unique_ptr<opc::Package> package = opc::Package::fromBytes(bytes);
    xml::Reader reader(package ? package->read(kPage) : QByteArray());
    ShapeTree *tree = group->shapeTree();
    if (!package || !tree || !reader.readRoot())
        return false;
    zbase::tv_stdptr<IKDrawingDataMgr> pictures;
    tree->GetDrawingDataMgr(pictures.put());
    dml::ReadContext context { reader, package.get(), kPage, pictures.get(), dml::fontsOf(group), host };
    dml::readDiagram(context, group);
    return true;
}

/// Null when nobody remembers it.
QSizeF Diagram::laidOutSize() const
{
    // The part that belongs to "diagram" keeps width and height in contentType, as two numbers
    // with a blank between them. Whatever is missing reads as 0, and callers notice that by
    // isEmpty().
    const auto &parts = m_group->rawParts().parts();
    const auto known = std::find_if(parts.begin(), parts.end(), [](const auto &part) { return part.owner == QLatin1String("diagram"); });
    const QStringList size = known == parts.end() ? QStringList() : known->contentType.split(QLatin1Char(' '));
    return { size.value(0).toDouble(), size.value(1).toDouble() };
}

// One for the whole program. As long as there is none, replaceShapes() doesn't work out any order.
static DiagramListener s_listener;

void setDiagramListener(DiagramListener listener)
{
    s_listener = listener;
}

// Sorts the shapes by the outline, and puts those that show no line beside the next one that does.
// With an arrow, box A, another arrow and box B in the drawing, the first arrow waits until A is
// found and the second until B, which gives A, arrow, B, arrow. What comes behind the last box
// stays with that box.
std::vector<ShownPoint> Diagram::playOrder() const
{
    const std::vector<OutlineLine> lines = model.outline();
    struct Step {
        std::vector<ShownPoint> point, around;
    };
    // Until the first box is found, step is the extra entry at the end. So in a diagram without
    // any box the waiting shapes go there and none is lost.
    std::vector<Step> steps(lines.size() + 1); // the last one for what belongs to no point
    std::vector<ShownPoint> waiting;
    size_t step = lines.size();
    const auto take = [&] {
        std::move(waiting.begin(), waiting.end(), std::back_inserter(steps[step].around));
        waiting.clear();
    };
    // Goes in the order in which the shapes are drawn. Those without an origin aren't from a
    // layout and have no place in the order.
    for (int i = 0; i < m_group->childCount(); ++i) {
        const zav::RawParts::Part *origin = dml::diagramOrigin(m_group->childAt(i));
        if (!origin)
            continue;
        const QString point = pointOf(m_group->childAt(i));
        const auto line = std::find_if(lines.begin(), lines.end(), [&point](const OutlineLine &own) { return own.id == point; });
        if (line == lines.end()) {
            waiting.push_back({ origin->name, point, -1 });
            continue;
        }
        step = size_t(line - lines.begin());
        steps[step].point.push_back({ origin->name, point, line->level });
        take();
    }
    take();
    std::vector<ShownPoint> found;
    for (const Step &own : steps) {
        found.insert(found.end(), own.point.begin(), own.point.end());
        found.insert(found.end(), own.around.begin(), own.around.end());
    }
    return found;
}

namespace {

/// New shapes have new numbers, which nobody wants to see in the names of old points.
class NamesOfPoints {
public:
    // Made while the group still has its old shapes. For each point it lists the kind and the name
    // of its shapes in the order of drawing.
    NamesOfPoints(const Diagram &diagram, const GroupShape *group)
    {
        for (int i = 0; i < group->childCount(); ++i) {
            const AbstractShape *shape = group->childAt(i);
            m_names[diagram.pointOf(shape)].append({ shape->getInnerTranslateName(), shape->getOriginalName() });
        }
    }
    void giveBack(const Diagram &diagram, GroupShape *group) const
    {
        // Counts for each point how many of its shapes had their turn: the second new shape of a
        // point gets the second old name. Where there are more shapes than before, the answer is
        // empty and the new name stays.
        QHash<QString, int> next;
        for (int i = 0; i < group->childCount(); ++i) {
            AbstractShape *shape = group->childAt(i);
            const QString point = diagram.pointOf(shape);
            const auto known = m_names.value(point).value(next[point]++);
            // "Oval 3" for what was "Rectangle 3"; names that people gave stay.
            const bool isOfKind = known.second.startsWith(known.first + QLatin1Char(' '));
            if (!known.second.isEmpty())
                shape->setNameValue(isOfKind ? shape->getInnerTranslateName() + known.second.mid(known.first.size()) : known.second);
        }
    }

private:
    QHash<QString, QVector<QPair<QString, QString>>> m_names; ///< the kind of shape, and its name
};

}

QString Diagram::fontFamily() const
{
    IThemeAgent *theme = m_group->themeAgent();
    const ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    return fonts ? fonts->minorFont().latinFont().typeface : QString();
}

Layout Diagram::arranged() const
{
    return arrange(model, layout, m_group->extents() / EmuPerMillimetre, fontFamily());
}

namespace {

/// How far a shape may stand from where we would put it: what we understand comes out the same but for rounding, and a row
/// of many boxes that are all a little narrower is already another one.
double nearnessIn(const QSizeF &space)
{
    // In the unit of the given size: in a space of 200 by 100 millimetres a shape may stand 1
    // millimetre off.
    return std::max(space.width(), space.height()) / 200;
}

/// Where a layout has its shapes, in the units of the page.
class LaidPlaces {
public:
    // Keeps pointers to the shapes of the layout, which therefore must live longer. Shapes that
    // aren't seen are left out, so that count() can be compared with the shapes on the page.
    LaidPlaces(const Layout &layout, double near)
        : m_near(near)
    {
        for (const LaidShape &shape : layout.shapes) {
            // One shape with a shift or a scale of its own marks the whole layout as moved, as the
            // lines beside it may be affected.
            const Element *properties = shape.point.child("dgm:prSet");
            m_isMoved |= properties && std::any_of(properties->attributes.begin(), properties->attributes.end(), [](const auto &own) { return own.first.startsWith("custLin") || own.first.startsWith("custScale"); });
            if (shape.isSeen)
                m_shapes.insert(shape.point.attribute("modelId"), &shape);
        }
    }
    int count() const { return m_shapes.size(); }
    /// Arrows and lines beside shapes that people moved only follow with the next layout.
    bool isAt(const QString &id, const QRectF &own) const
    {
        // An unknown id is in no place at all. In a layout with moved shapes, each transition that
        // is known counts as being in its place.
        const LaidShape *shape = m_shapes.value(id);
        if (!shape || (m_isMoved && shape->isTransition))
            return shape;
        const QPointF corner = shape->place.topLeft() * EmuPerMillimetre - own.topLeft(), end = shape->place.bottomRight() * EmuPerMillimetre - own.bottomRight();
        // Both corners are tested, so a shape that grew on one side only is noticed. Distances in
        // x and y are added: 3 and 3 are too far for a limit of 5.
        return std::max(corner.manhattanLength(), end.manhattanLength()) <= m_near;
    }

private:
    QHash<QString, const LaidShape *> m_shapes;
    const double m_near;
    bool m_isMoved = false;
};

}

/// Whether our layout finds the places of the drawing. What people moved since then doesn't count.
bool Diagram::isDrawnByUs(double near) const
{
    // Without a drawing or a known size nothing speaks against our layout, and the answer is true.
    const Element *tree = m_drawing.child("dsp:spTree");
    const QSizeF frame = laidOutSize();
    if (!tree || frame.isEmpty())
        return true;
    // If shapes were changed, the points from before the change are arranged, because the drawing
    // to compare with was made from those.
    const Layout placed = arrange(m_isChanged ? m_laidOut : model, layout, frame / EmuPerMillimetre, QStringLiteral("Calibri"));
    const LaidPlaces places(placed, near);
    // Drawn shapes that state no place can't disagree. A single one that is elsewhere makes the
    // whole drawing another program's.
    return std::all_of(tree->children.begin(), tree->children.end(), [&](const Element &drawn) {
        const Element *look = drawn.child("dsp:spPr"), *place = look ? look->child("a:xfrm") : nullptr;
        const Element *offset = place ? place->child("a:off") : nullptr, *size = place ? place->child("a:ext") : nullptr;
        return !offset || !size
            || places.isAt(drawn.attribute("modelId"), { offset->number("x"), offset->number("y"), size->number("cx"), size->number("cy") });
    });
}

/// The diagram and its group must outlive them.
Looks Diagram::looks(const ThemeColorScheme *scheme) const
{
    return looksOn(m_group, colors, style, scheme);
}

/// New words and looks for shapes whose places we couldn't find again.
bool Diagram::redraw(const ThemeColorScheme *colorsBefore)
{
    // Reads the group once more: its shapes and parts still have the state before the changes that
    // were made to this diagram. Another layout, or other variables such as the direction, has to
    // move shapes, so the old places are no use then.
    const Diagram before(m_group);
    if (!before.isValid() || layout.fragment() != before.layout.fragment() || !haveSameVariables(before.model, model))
        return false;
    // New colours move nothing by a hair; what we place nearly alike may go where we put it when points come or grow.
    constexpr double Rounding = EmuPerPoint / 2;
    // If the outline is the same, only half a point of difference is allowed; if words or points
    // changed, it is a two hundredth of the longer side. When our layout finds the places, a full
    // layout does no harm and this way isn't needed.
    if (before.isDrawnByUs(before.model.outline() == model.outline() ? Rounding : nearnessIn(before.laidOutSize())))
        return false;
    Element drawing = drawingOfShapes();
    if (drawing.isNull())
        return false;
    DataModel now = model;
    // takePlaces() works on a copy, so that the model stays as it is for grown(). When the old
    // places don't do for the new points, grown() makes drawing, shapes and connections together.
    if (!takePlaces(now, before.model)) {
        GrownDrawing grown = smartart::grown(drawing, before.model, model, layout, looks(), m_group->extents(), fontFamily());
        return !grown.drawing.isNull() && replaceShapes(grown.drawing, std::move(grown.shapes), std::move(grown.connections));
    }
    drawing = redrawn(std::move(drawing), before.model, before.looks(colorsBefore), now, looks());
    return !drawing.isNull() && replaceShapes(drawing, std::move(now.shapes), now.shapeConnections());
}

bool Diagram::replaceShapes(const Element &drawing, std::vector<Element> shapes, std::vector<Element> connections)
{
    // The order and the names are read by way of the old shapes and the old model, so both come
    // before the model is changed.
    const std::vector<ShownPoint> before = s_listener ? playOrder() : std::vector<ShownPoint>();
    const NamesOfPoints names(*this, m_group);
    model.shapes = std::move(shapes);
    model.setShapeConnections(std::move(connections));
    // Up to here pointOf() answered the numbers of the shapes, and pointsOf() gave the same
    // numbers to the points as ids. Order and names needed that, so the old kind of diagram is
    // forgotten only now.
    if (m_group->hasDiagram())
        m_group->forgetDiagram();
    const bool isShown = show(m_group, packageWith(drawing), m_hosts.reader.get());
    if (isShown)
        names.giveBack(*this, m_group);
    if (isShown && s_listener)
        s_listener(m_group, before, playOrder());
    return isShown;
}

bool Diagram::apply(const ThemeColorScheme *colorsBefore)
{
    // The steps are: carry the direction over, try to keep foreign places by redraw(), and else
    // arrange everything anew. False means that the group couldn't be given new shapes.
    if (!isValid())
        return false;
    if (isReversed())
        setReversed(true); // also in another layout
    if (m_group->hasSmartArt() && redraw(colorsBefore))
        return true;
    if (m_group->extents().isEmpty())
        return false;
    // Without any shape nobody could find it again. Some came without one.
    const bool hasShapes = m_group->childCount() > 0 || !m_group->hasSmartArt();
    // An emptied diagram gets one empty point to hold on to. A group with diagram markup that had
    // no shapes before may stay without.
    if (model.root.children.empty() && hasShapes)
        model.root.children.push_back(Item::create());
    const Layout placed = arranged();
    if (placed.shapes.empty() && hasShapes)
        return false;
    // The old shapes hold these looks, and replaceShapes() drops them.
    giveLooksToPoints(placed);
    std::vector<Element> shapes;
    for (const LaidShape &shape : placed.shapes)
        shapes.push_back(shape.point);
    return replaceShapes(drawingOf(placed, looks()), std::move(shapes), placed.connections);
}

bool Diagram::isUnderstood() const
{
    // Arranges for the space of the children and not for the frame: in a group that was only
    // stretched, the shapes still have the places of the former size.
    return isValid() && isShown(arrange(model, layout, m_group->childExtents() / EmuPerMillimetre, QStringLiteral("Calibri")));
}

bool Diagram::isShown(const Layout &placed) const
{
    // Each child has to come from the layout and lie where the layout has it, and the numbers have
    // to agree. The last test finds shapes that the layout has and the page lacks.
    const LaidPlaces places(placed, nearnessIn(m_group->childExtents()));
    for (int i = 0; i < m_group->childCount(); ++i) {
        const AbstractShape *shape = m_group->childAt(i);
        const zav::RawParts::Part *origin = dml::diagramOrigin(shape);
        if (!origin || !places.isAt(origin->name, { shape->offset(), shape->extents() }))
            return false;
    }
    return places.count() == m_group->childCount();
}

static bool statesSize(const Element &paragraph)
{
    return std::any_of(paragraph.children.begin(), paragraph.children.end(), [](const Element &run) {
        const Element *look = run.child("a:rPr");
        return look && !look->attribute("sz").isEmpty();
    });
}

/// For each shape its text as the layout made it; null for those without.
QHash<QString, const Element *> Diagram::drawnTexts() const
{
    // The pointers lead into m_drawing. For ids that occur more than once the first shape counts,
    // as in takeOverShapes().
    QHash<QString, const Element *> texts;
    const Element *tree = m_drawing.child("dsp:spTree");
    for (size_t i = 0; tree && i < tree->children.size(); ++i) {
        const Element &shape = tree->children[i];
        if (const QString id = shape.attribute("modelId"); !texts.contains(id))
            texts.insert(id, shape.child("dsp:txBody"));
    }
    return texts;
}

// Whether arranging with this font finds the text sizes of the drawing. Sizes of the layout are
// cut to whole points: 18.7 counts as 18. A tolerance of 0.1 lets a drawn size of 20 differ by 2.
// Shapes without text, or without a size in the drawing, are passed over.
bool Diagram::hasLettersFor(const QString &font, double tolerance) const
{
    const Layout placed = arrange(model, layout, m_group->extents() / EmuPerMillimetre, font);
    const QHash<QString, const Element *> texts = drawnTexts();
    return std::all_of(placed.shapes.begin(), placed.shapes.end(), [&](const LaidShape &shape) {
        const Element *drawn = shape.texts.empty() ? nullptr : texts.value(shape.point.attribute("modelId"));
        const double size = drawn ? drawnSize(*drawn) : 0;
        return size <= 0 || std::abs(size - std::floor(shape.fontSize)) <= size * tolerance;
    });
}

/// drawn: its text as the layout made it. before: the same as placed with the texts that the drawing was made for.
bool Diagram::fitText(AbstractShape *shape, const Element &drawn, const LaidShape &placed, const LaidShape *before) const
{
    // Other programs find other sizes, which stay as long as the texts don't ask for new ones.
    const bool stays = before && before->fontSize == placed.fontSize && before->smallFontSize == placed.smallFontSize;
    // When the layout asks for less than before, wanted() lets no run grow, even if the size found
    // is above the one that a run has.
    const bool shrinks = before && placed.fontSize < before->fontSize;
    AbstractTextFrame *frame = shape->textFrame();
    if (!frame)
        return false;
    std::vector<int> sizes; // of the paragraphs; 0: people chose it
    // One entry for each paragraph, in the order of the points that the shape shows. Points at
    // level 0 take the larger size, those below the smaller one. A paragraph that states a size of
    // its own gets 0, and so do all when the layout asks for the same sizes as before.
    for (const LaidText &text : placed.texts) {
        const Element *own = text.point->child("dgm:t");
        for (const Element &paragraph : own ? own->children : std::vector<Element>()) {
            if (paragraph.name == "a:p")
                sizes.push_back(stays || statesSize(paragraph) ? 0 : int(text.level ? placed.smallFontSize : placed.fontSize) * TwipsPerPoint);
        }
    }
    if (sizes.empty())
        return false;
    // The size that a run is to have. Only a run that still has the drawn size is changed; another
    // one was chosen in the shape and stays. Paragraphs behind the last known one are treated like
    // the last.
    const auto wanted = [&](IKTextFont *font, const TextPiece &run) {
        const size_t paragraph = size_t(std::max(0, run.stream()->LocateParaGCP(run.start())));
        const int found = sizes[std::min(paragraph, sizes.size() - 1)];
        int size = 0;
        font->GetSize(&size);
        const bool isFound = found && isDrawnSize(size / TwipsPerPoint, drawn, paragraph);
        return !isFound || (shrinks && found > size) ? size : found;
    };
    const TextTarget text({ wholeText(frame) });
    // New size divided by old size for each paragraph: 15 points after 20 give 0.75. It is found
    // in a round that only reads, since changeRuns() overwrites the old sizes and indents and
    // margins need the ratio afterwards.
    std::vector<double> growth(sizes.size(), 1);
    bool isChanged = false;
    text.readRuns([&](IKTextFont *font, const TextPiece &run) {
        int size = 0;
        font->GetSize(&size);
        const size_t paragraph = size_t(std::max(0, run.stream()->LocateParaGCP(run.start())));
        if (size > 0 && size != wanted(font, run)) {
            growth[std::min(paragraph, sizes.size() - 1)] = double(wanted(font, run)) / size;
            isChanged = true;
        }
        return S_OK;
    });
    // The layout has found the sizes; nothing shrinks by itself.
    if (frame->fontScale() != 1 || frame->lineSpaceReduction() != 0) {
        frame->resetFontScale();
        frame->resetLineSpaceReduction();
    }
    if (!isChanged)
        return false;
    text.changeRuns([&](IKTextFont *font, const TextPiece &run) { return font->SetSize(wanted(font, run)); });
    // Distances are parts of the size.
    text.changeParas([&](KTextParaBase *para, const TextPiece &piece) {
        const size_t paragraph = size_t(std::max(0, piece.stream()->LocateParaGCP(piece.start())));
        // Indents are read in twips and set in points, so the ratio is divided once here. 360
        // twips at a growth of 0.75 are set as 13.5 points.
        const double factor = growth[std::min(paragraph, sizes.size() - 1)] / TwipsPerPoint;
        const int left = TxIndent::amount(para->GetCoreLeftIndent()), first = para->GetCoreFirstLineIndent();
        if (left > 0) {
            para->SetLeftIndent(float(left * factor));
            para->SetFirstLineIndent(float(first * factor));
        }
        return S_OK;
    });
    // So are the margins, to which files add whatever lies between the shape and its text.
    const Element *own = placed.texts.front().point->child("dgm:t"), *stated = own ? own->child("a:bodyPr") : nullptr;
    // The layout's margin fits the new size; at the old one it was margin / growth, and the inset
    // changes by the difference. With a margin of 4 points and a growth of 0.8 it was 5 points, so
    // 1 point is taken off the inset. An inset doesn't sink below 0 unless it was negative
    // already, and a side that the point states itself is left alone.
    const auto fitted = [&](const char *side, int inset, double margin) {
        const bool isOwn = stated && !stated->attribute(side).isNull();
        // Areas of their own may reach out of the shape's.
        return isOwn ? inset : std::max(std::min(0, inset), inset + qRound(margin * (1 - 1 / growth.front()) * EmuPerPoint));
    };
    frame->setTextInsetLeft(fitted("lIns", frame->textInsetLeft(), placed.margins.left()));
    frame->setTextInsetTop(fitted("tIns", frame->textInsetTop(), placed.margins.top()));
    frame->setTextInsetRight(fitted("rIns", frame->textInsetRight(), placed.margins.right()));
    frame->setTextInsetBottom(fitted("bIns", frame->textInsetBottom(), placed.margins.bottom()));
    return true;
}

/// Where the shapes lie now, in millimetres.
static KnownPlaces placesOf(const GroupShape &diagram, const DataModel &model)
{
    // Listed by placeKey() for arrange(), which takes these places as given. Shapes that the model
    // doesn't know are left out.
    KnownPlaces places;
    for (int i = 0; i < diagram.childCount(); ++i) {
        const AbstractShape *shape = diagram.childAt(i);
        const zav::RawParts::Part *origin = dml::diagramOrigin(shape);
        const auto own = std::find_if(model.shapes.begin(), model.shapes.end(),
            [origin](const Element &known) { return origin && known.attribute("modelId") == origin->name; });
        if (own != model.shapes.end())
            places.insert(placeKey(*own), { shape->offset() / EmuPerMillimetre, shape->extents() / EmuPerMillimetre });
    }
    return places;
}

void Diagram::fitTexts()
{
    // Nothing to fit where no shape was changed. In a group that is being stretched, frame and
    // children have different units, and the places of the shapes wouldn't fit a layout made for
    // the frame.
    if (!isValid() || !m_isChanged || m_group->extents() != m_group->childExtents())
        return;
    const Layout usual = arranged();
    // What people moved, or other programs place by tricks of their own, has room for its words where it is.
    const KnownPlaces places = isShown(usual) ? KnownPlaces() : placesOf(*m_group, model);
    const auto arrangedThere = [&](const DataModel &points) {
        return arrange(points, layout, m_group->extents() / EmuPerMillimetre, fontFamily(), Overflow::Allowed, places);
    };
    // Two layouts, of the points now and before the change. With the same font and places, a
    // difference in text sizes comes from what was typed, and fitText() acts on that alone.
    const Layout placed = places.isEmpty() ? usual : arrangedThere(model), before = arrangedThere(m_laidOut);
    const auto shapesIn = [](const Layout &all) {
        QHash<QString, const LaidShape *> shapes;
        // Goes backwards because insert() replaces an entry: of several shapes with one id the
        // first is left in the end.
        for (auto shape = all.shapes.rbegin(); shape != all.shapes.rend(); ++shape)
            shapes.insert(shape->point.attribute("modelId"), &*shape);
        return shapes;
    };
    const QHash<QString, const LaidShape *> shapesNow = shapesIn(placed), shapesBefore = shapesIn(before);
    const QHash<QString, const Element *> texts = drawnTexts();
    bool isChanged = placed.connections.size() != model.shapeConnections().size(); // lines that became points
    for (int i = 0; i < m_group->childCount(); ++i) {
        AbstractShape *shape = m_group->childAt(i);
        const zav::RawParts::Part *origin = dml::diagramOrigin(shape);
        const LaidShape *now = origin ? shapesNow.value(origin->name) : nullptr;
        if (const Element *drawn = now ? texts.value(origin->name) : nullptr)
            isChanged |= fitText(shape, *drawn, *now, shapesBefore.value(origin->name));
    }
    if (!isChanged)
        return;
    // Else the next layout would take the new sizes for what people chose.
    model.shapes.clear();
    for (const LaidShape &shape : placed.shapes)
        model.shapes.push_back(shape.point);
    model.setShapeConnections(placed.connections);
    // Unlike replaceShapes() this keeps the shapes and exchanges only the parts that the group
    // holds. If keepInto() refuses, the group keeps the parts that it had.
    zav::RawParts raw;
    if (keepInto(raw)) {
        m_group->setRawParts(raw);
        dml::rememberDiagram(m_group);
    }
}

// In an older diagram a box is its own point, by its number, and connectors have none. Otherwise
// the first point whose words the shape has is the answer, and for ornaments and arrows the point
// or transition to which they belong. Null for shapes of no diagram.
QString Diagram::pointOf(const AbstractShape *shape) const
{
    if (m_group->hasDiagram())
        return shape && shape->parentGroup() == m_group && !shape->isConnector() ? QString::number(shape->id()) : QString();
    const zav::RawParts::Part *origin = shape ? dml::diagramOrigin(shape) : nullptr;
    const QStringList shown = origin ? model.shownBy(origin->name) : QStringList();
    if (!shown.empty())
        return shown.front();
    for (const Element &candidate : model.shapes) {
        const Element *properties = candidate.child("dgm:prSet");
        if (origin && properties && candidate.attribute("modelId") == origin->name)
            return properties->attribute("presAssocID");
    }
    return {};
}

QList<AbstractShape *> Diagram::shapesOf(const QString &pointId) const
{
    QList<AbstractShape *> shapes;
    for (int i = 0; i < m_group->childCount(); ++i) {
        if (pointOf(m_group->childAt(i)) == pointId)
            shapes.append(m_group->childAt(i));
    }
    return shapes;
}

AbstractShape *Diagram::shapeOf(const QString &pointId) const
{
    const QList<AbstractShape *> shapes = shapesOf(pointId);
    // A point may have ornaments that are drawn before its box, so the first shape that can hold
    // text is preferred. Without one the first of all is taken, and null when the point has no
    // shape.
    const auto text = std::find_if(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->textFrame(); });
    return text != shapes.end() ? *text : shapes.value(0);
}

// ---- Looks of older programs ----

int Diagram::oldLook() const
{
    return diagramStyleIndex(kindOfLayout(layout.attribute("uniqueId")), colors.attribute("uniqueId"), style.attribute("uniqueId"));
}

bool Diagram::setOldLook(int index)
{
    // The layout tells the kind, and the index counts within that kind. An unknown index changes
    // nothing. Colours and style are exchanged here; the shapes follow with the next apply().
    const DiagramKind kind = kindOfLayout(layout.attribute("uniqueId"));
    if (!diagramStyleAt(kind, index))
        return false;
    choose(&Diagram::colors, diagramLook(kind, index).colors);
    choose(&Diagram::style, diagramLook(kind, index).style);
    return true;
}

// ---- Direction ----

/// The one that stands for all of the diagram. Each layout has a name for it.
static const Element *firstShape(const std::vector<Element> &shapes, const QString &document, const QString &name = {})
{
    for (const Element &shape : shapes) {
        const Element *properties = shape.child("dgm:prSet");
        if (properties && properties->attribute("presAssocID") == document && (name.isNull() || properties->attribute("presName") == name))
            return &shape;
    }
    return nullptr;
}

// The shape has to come from firstShape(), which answers only those with properties; that is why
// they are used without a test.
static QString variableOf(const Element *shape, const char *name)
{
    const Element *variables = shape ? shape->child("dgm:prSet")->child("dgm:presLayoutVars") : nullptr;
    const Element *variable = variables ? variables->child(name) : nullptr;
    return variable ? variable->attribute("val") : QString();
}

// The shape has to be one of model.shapes with properties, as it is written to in spite of the
// const. Variables that are missing are made.
static void setVariable(const Element *shape, const char *name, const QString &value)
{
    // Variables have an order.
    static const std::vector<QByteArray> order { "dgm:orgChart", "dgm:chMax", "dgm:chPref", "dgm:bulletEnabled", "dgm:dir", "dgm:hierBranch",
        "dgm:animOne", "dgm:animLvl", "dgm:resizeHandles" };
    Element &variables = const_cast<Element *>(shape)->child("dgm:prSet")->ensureFirst("dgm:presLayoutVars");
    Element *variable = variables.child(name);
    if (!variable) {
        // The new variable goes before the first present one that comes later in the order. For
        // dgm:dir that may be dgm:animLvl, while dgm:chMax stays in front of it. A name that isn't
        // in the list goes to the end.
        const auto place = std::find(order.begin(), order.end(), name);
        const auto next = std::find_if(variables.children.begin(), variables.children.end(),
            [&](const Element &child) { return std::find(place, order.end(), child.name) != order.end(); });
        variable = &*variables.children.insert(next, Element(name));
    }
    variable->set("val", value);
}

bool Diagram::isReversed() const
{
    // Asks for no name of a layout. So after another layout was chosen the direction is still
    // found on the shape of the former one, and apply() can carry it over.
    return variableOf(firstShape(model.shapes, model.root.id()), "dgm:dir") == QLatin1String("rev");
}

void Diagram::setReversed(bool reversed)
{
    const Element *node = layout.child("dgm:layoutNode"), *variables = node ? node->child("dgm:varLst") : nullptr;
    if (!node)
        return;
    // The variables lie on the shape of the layout's outermost node. If this layout has none yet,
    // one is made with the layout's own variables. It is put first, so that isReversed() finds it
    // before one that a former layout left behind.
    if (!firstShape(model.shapes, model.root.id(), node->attribute("name"))) {
        Element properties("dgm:prSet", { { "presAssocID", model.root.id() }, { "presName", node->attribute("name") } });
        properties.children.push_back(Element("dgm:presLayoutVars", {}, variables ? variables->children : std::vector<Element>()));
        model.shapes.insert(model.shapes.begin(), Element("dgm:pt", { { "modelId", newId() }, { "type", "pres" } }, { std::move(properties), Element("dgm:spPr") }));
    }
    setVariable(firstShape(model.shapes, model.root.id(), node->attribute("name")), "dgm:dir", reversed ? QStringLiteral("rev") : QStringLiteral("norm"));
}

static bool asksForDirection(const Element &definition)
{
    return (definition.name == "dgm:if" && definition.attribute("arg") == QLatin1String("dir"))
        || std::any_of(definition.children.begin(), definition.children.end(), asksForDirection);
}

bool Diagram::runsBothWays() const
{
    // A definition that nowhere tests the direction has no rule that would follow it.
    return asksForDirection(layout);
}

// ---- Branches of organisation charts ----

static const Element *findInside(const Element &element, const char *name)
{
    for (const Element &child : element.children) {
        const Element *found = child.name == name ? &child : findInside(child, name);
        if (found)
            return found;
    }
    return nullptr;
}

QString Diagram::branch(const QString &pointId) const
{
    const QString own = variableOf(firstShape(model.shapes, pointId), "dgm:hierBranch");
    // Null says that this layout knows no such choice. "std" stands for a point of such a layout
    // for which nobody has chosen.
    return !findInside(layout, "dgm:hierBranch") ? QString() : own.isEmpty() ? QStringLiteral("std") : own;
}

bool Diagram::setBranch(const QString &pointId, const QString &branch)
{
    // False without any change if the layout has no branches to choose, or if the point has no
    // shape yet that could hold the variable.
    const Element *first = findInside(layout, "dgm:hierBranch") ? firstShape(model.shapes, pointId) : nullptr;
    if (first)
        setVariable(first, "dgm:hierBranch", branch);
    return first;
}

void Diagram::forgetTextSizes()
{
    // Removes the sizes of runs and of end marks at any depth, so that the next layout finds new
    // ones. This reaches the texts of points only; words on transitions keep theirs.
    const std::function<void(Element &)> clear = [&](Element &element) {
        if (element.name == "a:rPr" || element.name == "a:endParaRPr")
            element.set("sz", {});
        std::for_each(element.children.begin(), element.children.end(), clear);
    };
    const std::function<void(Item &)> clearBelow = [&](Item &item) {
        if (Element *text = item.point.child("dgm:t"))
            clear(*text);
        std::for_each(item.children.begin(), item.children.end(), clearBelow);
    };
    clearBelow(model.root);
}

/// Its shapes, its points and what leads to them.
void Diagram::visitPoints(const std::function<void(Element &)> &visit)
{
    // Starts with the children, so the document's own point, which names the definitions, is never
    // visited.
    const std::function<void(Item &)> visitBelow = [&](Item &item) {
        for (Item &child : item.children) {
            for (Element *point : { &child.point, &child.before, &child.after })
                visit(*point);
            visitBelow(child);
        }
    };
    std::for_each(model.shapes.begin(), model.shapes.end(), visit);
    visitBelow(model.root);
}

// member says which of the definitions is exchanged. With new colours or a new style the styles
// that single points state are removed, as they would stand against the choice; a new layout
// leaves them.
void Diagram::choose(Element Diagram::*member, const Element &definition)
{
    this->*member = definition;
    if (member == &Diagram::layout)
        return;
    visitPoints([](Element &point) {
        if (Element *properties = point.child("dgm:prSet"))
            properties->removeChildren("dgm:style");
    });
}

void Diagram::forgetLooks()
{
    visitPoints([](Element &point) {
        if (Element *look = point.child("dgm:spPr"))
            *look = Element("dgm:spPr");
        if (Element *properties = point.child("dgm:prSet"))
            properties->removeChildren("dgm:style");
    });
}

void Diagram::forgetPlaces()
{
    // takeOverShape() writes the angle, both scales and custLinFactX and custLinFactY. The others
    // may come with files and are cleared as well, or a reset shape would still stand aside.
    visitPoints([](Element &point) {
        Element *properties = point.child("dgm:prSet");
        for (const char *name : { "custAng", "custFlipVert", "custFlipHor", "custSzX", "custSzY", "custScaleX", "custScaleY",
                 "custLinFactX", "custLinFactY", "custLinFactNeighborX", "custLinFactNeighborY", "custRadScaleRad", "custRadScaleInc" }) {
            if (properties)
                properties->set(name, {});
        }
    });
}

void Diagram::reset()
{
    forgetLooks();
    forgetPlaces();
}

// ---- Keeping what people arranged themselves ----

/// From the group's own space to that of its frame.
static void fitToFrame(Element *transform, const GroupShape *group)
{
    Element *offset = transform ? transform->child("a:off") : nullptr, *size = transform ? transform->child("a:ext") : nullptr;
    const QSizeF space = group->childExtents(), frame = group->extents();
    if (!offset || !size || space.isEmpty())
        return;
    // From a space of 200 to a frame of 100 the factor is 0.5: a shape at 150 in a space that
    // begins at 50 comes to (150 - 50) * 0.5 = 50. Sizes are only multiplied, as they have no
    // origin.
    const double x = frame.width() / space.width(), y = frame.height() / space.height();
    const auto set = [](Element &element, const char *name, double value) { element.set(name, QString::number(qRound64(value))); };
    set(*offset, "x", (offset->number("x") - group->childOffset().x()) * x);
    set(*offset, "y", (offset->number("y") - group->childOffset().y()) * y);
    set(*size, "cx", size->number("cx") * x);
    set(*size, "cy", size->number("cy") * y);
}

/// Turned words get an area of their own: others would squeeze them between margins that were meant for words lying down.
static void giveTextItsArea(Element &shape, const AbstractShape *drawn)
{
    Element *body = shape.child("p:txBody"), *properties = body ? body->child("a:bodyPr") : nullptr;
    const AbstractTextFrame *frame = properties ? drawn->textFrame() : nullptr;
    if (!frame)
        return;
    const Angle turn = frame->textFrameRotation();
    if (!turn.value())
        return;
    const QRectF usual = drawn->geometry2D().textRect(drawn->extents());
    // From the middle of the text's area to that of the shape. When both are the same, this is
    // zero and the area only moves along with the shape.
    const QPointF apart = QRectF({}, drawn->extents()).center() - usual.center();
    QRectF area = usual.marginsRemoved(frame->textInset());
    area.translate(drawn->offset() + apart - QTransform().rotate(-turn.degree()).map(apart)); // as it lies once it was turned around the shape's middle
    // Turn and margins are part of the new area now. If they stayed with the text as well, they
    // would count twice.
    properties->set("rot", QString());
    for (const char *margin : { "lIns", "tIns", "rIns", "bIns" })
        properties->set(margin, QStringLiteral("0"));
    const auto number = [](double value) { return QString::number(qRound64(value)); };
    shape.children.push_back(Element("p:txXfrm", { { "rot", number(turn.value()) } },
        { Element("a:off", { { "x", number(area.x()) }, { "y", number(area.y()) } }),
            Element("a:ext", { { "cx", number(area.width()) }, { "cy", number(area.height()) } }) }));
}

/// The shapes in the form that diagrams have them. Null when there are others among them.
Element Diagram::drawingOfShapes()
{
    Element tree("dsp:spTree", {},
        { Element("dsp:nvGrpSpPr", {}, { Element("dsp:cNvPr", { { "id", "0" }, { "name", "" } }), Element("dsp:cNvGrpSpPr") }),
            Element("dsp:grpSpPr") });
    // Inside addParts(), as pictures and links of the shapes have to get into the package under
    // ids that the new markup names.
    addParts([&](const Surroundings &around) {
        for (int i = 0; i < m_group->childCount(); ++i) {
            AbstractShape *shape = m_group->childAt(i);
            const zav::RawParts::Part *origin = dml::diagramOrigin(shape);
            Element own = origin ? written([shape](dml::WriteContext &c) { dml::writeShape(c, shape); }, around) : Element();
            // Only plain shapes and connectors have a form in a diagram's drawing. One picture,
            // group or shape of other origin makes the whole answer null, and callers then leave
            // the group as it is or lay it out anew.
            if (own.name != "p:sp" && own.name != "p:cxnSp") {
                tree = Element();
                return;
            }
            const Element names = namesOf(own);
            own.name = "dsp:sp";
            own.set("modelId", origin->name);
            own.removeChildren("p:extLst");
            // Adds the area of turned words in the units of the children, so it comes before the
            // two conversions to the frame. It looks for names with the prefix p, so it also comes
            // before the loop that renames them.
            giveTextItsArea(own, shape);
            if (Element *look = own.child("p:spPr"))
                fitToFrame(look->child("a:xfrm"), m_group);
            fitToFrame(own.child("p:txXfrm"), m_group);
            for (Element &part : own.children) {
                // Cuts the prefix of two characters: p:spPr becomes dsp:spPr. What names the shape
                // was read before and goes into an element of its own, as connectors are plain
                // shapes here, too.
                part.name = "dsp:" + part.name.mid(2);
                if (part.name == "dsp:nvSpPr" || part.name == "dsp:nvCxnSpPr")
                    part = Element("dsp:nvSpPr", {}, { names, Element("dsp:cNvSpPr") });
            }
            tree.children.push_back(std::move(own));
        }
    });
    return tree.isNull() ? tree : Element("dsp:drawing", {}, { std::move(tree) });
}

bool Diagram::keepInto(zav::RawParts &raw)
{
    // Makes new parts from the shapes as they look now and puts them into raw. It refuses before
    // raw is touched if the old drawing couldn't be read or had exchanged words, if a shape has no
    // form in a drawing, or if the points still say other words than the shapes.
    const Element drawing = m_hasLostWords ? Element() : drawingOfShapes();
    if (drawing.isNull() || (!m_hasOwnWords && !saysAllThatIsDrawn(model, drawing)))
        return false;
    const std::unique_ptr<opc::Package> package = opc::Package::fromBytes(packageWith(drawing));
    xml::Reader reader(package ? package->read(kPage) : QByteArray());
    if (!reader.readRoot())
        return false;
    // Parts that belong to something else go along unchanged. Those of the old diagram are left
    // out, since the new ones take their place.
    for (const zav::RawParts::Part &part : m_group->rawParts().parts()) {
        if (!part.owner.startsWith(QLatin1String("graphicData")) && part.owner != QLatin1String("diagram"))
            raw.append(part);
    }
    dml::ReadContext context { reader, package.get(), kPage };
    context.host = m_hosts.reader.get();
    context.raw = &raw;
    // packageWith() has just written this page with both elements, so they are there.
    const Element content = *Element::parse(package->read(kPage)).child("a:graphic")->child("a:graphicData");
    dml::keepMarkup(context, "graphicData", content.fragment(), kUri);
    // The markup of the page names only the four definition parts. The drawing is named inside the
    // data part, so its relationship is kept by a call of its own.
    dml::keepRelationship(context, QLatin1String(DrawingId), QStringLiteral("graphicData"), raw);
    return true;
}

bool deletePoints(const QList<AbstractShape *> &shapes, AbstractShape **next)
{
    *next = nullptr;
    // All shapes have to lie in one and the same diagram, and the group itself must not be among
    // them. Otherwise nothing is done.
    GroupShape *group = shapes.isEmpty() ? nullptr : diagramAround(shapes.first());
    for (AbstractShape *shape : shapes) {
        if (shape == group || diagramAround(shape) != group)
            return false;
    }
    if (!group)
        return false;
    Diagram diagram(group);
    QStringList points;
    // All points are looked up before the first one is removed, as the answers rest on the model.
    // Two shapes of one point give its id twice; the second removal then finds nothing, and the
    // neighbour found before is kept.
    for (const AbstractShape *shape : shapes)
        points.append(diagram.pointOf(shape));
    QString neighbour;
    for (const QString &point : qAsConst(points)) {
        const QString beside = diagram.isValid() ? diagram.model.remove(point) : QString();
        neighbour = beside.isNull() ? neighbour : beside;
    }
    if (neighbour.isNull())
        return false;
    // Without any point left the whole group is taken out, and next stays null.
    if (diagram.model.root.children.empty()) {
        group->getParent()->removeChild(group);
        return true;
    }
    diagram.apply();
    // Asked after apply(), since the old shapes may have been replaced. If the neighbour has no
    // shape, the diagram itself is answered.
    AbstractShape *shown = diagram.shapeOf(neighbour);
    *next = shown ? shown : group;
    return true;
}

void followFrame(AbstractShape *shape)
{
    auto *group = dynamic_cast<GroupShape *>(shape);
    if (!group || !group->hasSmartArt()) {
        // Groups that are no diagrams may hold some, so their children are asked in turn.
        for (int i = 0; group && i < group->childCount(); ++i)
            followFrame(group->childAt(i));
        return;
    }
    // The space of the children still has the size that was noted at the last layout, while the
    // frame has another one: somebody has resized the diagram. If the noted size doesn't agree,
    // the group isn't as the layout left it, and it stays stretched.
    const QSizeF space = group->childExtents();
    const auto &parts = group->rawParts().parts();
    const bool isAsLaidOut = group->childOffset().isNull() && std::any_of(parts.begin(), parts.end(), [&](const auto &part) {
        return part.owner == QLatin1String("diagram") && part.contentType == dml::frameText(space);
    });
    if (!isAsLaidOut || group->extents() == space || group->extents().isEmpty())
        return;
    Diagram diagram(group);
    // Only where our layout has the shapes in their present places may it move them; the drawings
    // of others are just stretched.
    if (diagram.isUnderstood())
        diagram.apply();
}

void followTexts(const std::vector<AbstractModel *> &changed)
{
    std::vector<GroupShape *> diagrams;
    // Climbs from the changed object to the nearest shape and from there to its diagram. Each
    // diagram is listed once, however many of its texts were changed.
    for (AbstractModel *model : changed) {
        AbstractShape *shape = nullptr;
        for (; model && !shape; model = model->getParent())
            shape = dynamic_cast<AbstractShape *>(model);
        GroupShape *group = diagramAround(shape);
        if (group && std::find(diagrams.begin(), diagrams.end(), group) == diagrams.end())
            diagrams.push_back(group);
    }
    for (GroupShape *group : diagrams) {
        // The digests tell without any parsing whether a shape was changed, so untouched diagrams
        // aren't loaded.
        bool isChanged = false;
        for (int i = 0; i < group->childCount() && !isChanged; ++i)
            isChanged = !isAsLaidOut(group->childAt(i));
        if (isChanged)
            Diagram(group).fitTexts();
    }
}

bool isColoredByTheme(const GroupShape &diagram)
{
    const auto &parts = diagram.rawParts().parts();
    // One of two signs is enough: a colour definition with an id that begins with "urn:vyn:", or a
    // kept drawing in which no shape is found.
    return std::any_of(parts.begin(), parts.end(), [](const zav::RawParts::Part &part) {
        return (part.contentType.endsWith(QLatin1String("diagramColors+xml")) && part.bytes->read().contains("\"urn:vyn:"))
            || (part.contentType.endsWith(QLatin1String("diagramDrawing+xml")) && !part.bytes->read().contains(":sp "));
    });
}

static DataModel pointsOf(AbstractTextFrame *text, const Surroundings &around)
{
    Element body = written([text](dml::WriteContext &c) { dml::writeTextBody(c, "a:t", text); }, around);
    std::vector<OutlineLine> lines;
    std::vector<Element> paragraphs;
    int count = 0;
    for (Element &paragraph : body.children) {
        // Counts empty paragraphs as well, though they give no point, because the index has to
        // match that of the text stream. Other children get -1 and are passed over.
        const int index = paragraph.name == "a:p" ? count++ : -1;
        zbase::tv_stdptr<KTextParaBase> format;
        if (index < 0 || paragraph.wholeText().trimmed().isEmpty() || FAILED(text->textstream()->GetCurTextPara(index, format.put(), nullptr)))
            continue; // only words have a stream behind them
        const Element *stated = paragraph.child("a:pPr");
        // Only the level goes into the outline. The words follow below as whole paragraphs, so
        // that their runs keep their looks.
        lines.push_back({ stated ? stated->integer("lvl") : 0, QString(), {} });
        // Words keep their looks and how they are read, but places and sizes are the diagram's business.
        paragraph.removeChildren("a:pPr");
        if (txRunsToLeft(format.get()))
            paragraph.ensureFirst("a:pPr").set("rtl", QStringLiteral("1"));
        paragraphs.push_back(std::move(paragraph));
    }
    DataModel model;
    model.setOutline(lines);
    size_t next = 0;
    // Visits the points from top to bottom, each before its children. That is the order of the
    // lines, so the next paragraph always belongs to the next point. Sizes are cleared on the way.
    const std::function<void(Item &)> fill = [&](Item &item) {
        for (Item &child : item.children) {
            Element own = std::move(paragraphs[next++]);
            for (Element &run : own.children) {
                Element *look = run.name == "a:endParaRPr" ? &run : run.child("a:rPr");
                if (look)
                    look->set("sz", {});
            }
            *child.point.child("dgm:t") = Element("dgm:t", {}, { Element("a:bodyPr"), Element("a:lstStyle"), std::move(own) });
            fill(child);
        }
    };
    fill(model.root);
    return model;
}

DataModel pointsOf(AbstractTextFrame *text)
{
    return pointsOf(text, { nullptr, nullptr, nullptr, dml::fontsOf(text->hostShape()) });
}

void Diagram::takeText(AbstractTextFrame *text)
{
    // Pictures and links in the text get into m_package while the points are made, and the new
    // points name them by the ids given there.
    addParts([&](const Surroundings &around) { model = pointsOf(text, around); });
}

DataModel pointsOf(const GroupShape *oldDiagram)
{
    QHash<const AbstractShape *, const AbstractShape *> above;
    std::vector<AbstractShape *> boxes;
    for (int i = 0; i < oldDiagram->childCount(); ++i) {
        AbstractShape *shape = oldDiagram->childAt(i);
        if (!shape->isConnector()) {
            boxes.push_back(shape);
            continue;
        }
        // Of the two boxes that a connector joins, the one with the smaller y is above, whichever
        // end it is at. Boxes at the same height aren't joined. Each box has one entry, so a later
        // connector replaces an earlier one.
        AbstractShape *a = oldDiagram->find(shape->startConnection().shapeId), *b = oldDiagram->find(shape->endConnection().shapeId);
        if (a && b && a->offset().y() != b->offset().y())
            a->offset().y() < b->offset().y() ? above.insert(b, a) : above.insert(a, b);
    }
    // Boxes that have neither a connector nor words are decoration and give no point. An empty box
    // that is joined stays, as others may hang below it.
    const auto saysNothing = [&](AbstractShape *shape) {
        const bool isJoined = above.contains(shape) || !above.keys(shape).isEmpty();
        return !isJoined && !(shape->textFrame() && shape->textFrame()->hasText());
    };
    boxes.erase(std::remove_if(boxes.begin(), boxes.end(), saysNothing), boxes.end());
    // Rows from top to bottom, and from left to right within a row; siblings get this order.
    const auto place = [](const AbstractShape *shape) { return std::pair(shape->offset().y(), shape->offset().x()); };
    std::stable_sort(boxes.begin(), boxes.end(), [&](auto *a, auto *b) { return place(a) < place(b); });

    DataModel model;
    // Puts below each item the boxes that hang on its box, and those below them in turn. A box
    // whose upper one isn't among the boxes comes to the first level. This ends, since an upper
    // box lies strictly higher and no chain can lead back to its start.
    const std::function<void(Item &, const AbstractShape *)> fill = [&](Item &item, const AbstractShape *box) {
        for (AbstractShape *own : boxes) {
            const AbstractShape *upper = above.value(own);
            if ((std::find(boxes.begin(), boxes.end(), upper) == boxes.end() ? nullptr : upper) != box)
                continue;
            Item child = Item::create(own->textFrame() ? wholeText(own->textFrame()).text().simplified() : QString());
            // The number of the shape becomes the id, which is what pointOf() answers as long as
            // the group is an older diagram.
            child.point.set("modelId", QString::number(own->id()));
            fill(child, own);
            item.children.push_back(std::move(child));
        }
    };
    fill(model.root, nullptr);
    return model;
}

bool showsPoint(const AbstractShape *shape)
{
    const zav::RawParts::Part *origin = shape ? dml::diagramOrigin(shape) : nullptr;
    const GroupShape *group = origin ? dynamic_cast<const GroupShape *>(shape->parentGroup()) : nullptr;
    if (!group || !group->hasSmartArt())
        return false;
    // Asked whenever an empty box is painted, of the few diagrams on a slide.
    struct Known {
        zav::RawParts parts;
        QSet<QString> shapes;
    };
    // Keeps the answers for up to eight diagrams, found by comparing the kept parts. When these
    // change, the old entry no longer fits and a new one is made; the earliest goes when the list
    // is full.
    static std::vector<Known> all;
    constexpr size_t Most = 8;
    auto known = std::find_if(all.begin(), all.end(), [group](const Known &each) { return each.parts == group->rawParts(); });
    if (known == all.end()) {
        if (all.size() == Most)
            all.erase(all.begin());
        const Diagram diagram(const_cast<GroupShape *>(group));
        // Arrows between two boxes show points, too, but nobody writes there.
        QSet<QString> written, shapes;
        for (const OutlineLine &line : diagram.model.outline())
            written.insert(line.id);
        for (const Element &each : diagram.model.shapes) {
            const QString id = each.attribute("modelId");
            const QStringList shown = diagram.model.shownBy(id);
            if (std::any_of(shown.begin(), shown.end(), [&written](const QString &point) { return written.contains(point); }))
                shapes.insert(id);
        }
        known = all.insert(all.end(), { group->rawParts(), shapes });
    }
    return known->shapes.contains(origin->name);
}

GroupShape *diagramAround(AbstractShape *shape)
{
    // Starts with the shape itself, so a diagram is its own answer, and the innermost one counts.
    // Null stays null.
    for (AbstractModel *model = shape; model; model = model->getParent()) {
        auto *group = dynamic_cast<GroupShape *>(model);
        if (group && group->hasSmartArt())
            return group;
    }
    return nullptr;
}

}

void registerDiagrams()
{
    using namespace drawing::smartart;
    // Loading already puts all changes of the shapes into the points, so the updater has only to
    // load the diagram and write its parts again.
    dml::setDiagramDrawer(drawingFor);
    dml::setDiagramUpdater([](drawing::GroupShape *group, zav::RawParts &raw) {
        Diagram diagram(group);
        return diagram.isValid() && diagram.keepInto(raw);
    });
}
