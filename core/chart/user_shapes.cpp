/*
 * Turns the drawing that a chart's file keeps for shapes drawn on it into a ShapeTree and back,
 * and fits those shapes to a new chart size. Reading leaves a digest on the tree; saving compares
 * it and hands back the stored parts as long as nothing has changed. Shapes with a fixed size or a
 * linked cell carry a note among their raw parts, written by Anchor::place and used by anchorOf
 * and followFrame. The extents of the tree hold the chart size that the shapes were last fitted
 * to, so they have to be updated together with the shapes.
 */
#include "core/chart/user_shapes.h"

#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "core/markup/element.h"
#include "core/markup/shape_markup.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"

#include <QBuffer>

#include <algorithm>

using drawing::AbstractShape;
using drawing::ShapeTree;
using xml::Element;
using zav::RawParts;

namespace chart {

namespace {

constexpr size_t MostShapes = 1000;
const QString kPart = QStringLiteral("ppt/drawings/drawing1.xml"), kPartType = QStringLiteral("application/vnd.openxmlformats-officedocument.drawingml.chartshapes+xml"),
              kRelation = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/chartUserShapes");
/// On the tree: what its shapes looked like when they were read. On a shape: how it is tied to the chart.
const QString kRead = QStringLiteral("userShapes"), kAnchor = QStringLiteral("userShapeAnchor"), kFixedSize = QStringLiteral("fixedSize");

// The number of '#' in the owner tells how deep a part lies: the chart's markup has one, as in
// "chart#rId1", and what the markup refers to has two. The first match wins, and links are passed
// over.
const RawParts::Part *partOf(const RawParts &parts, const char *kind, int depth)
{
    for (const RawParts::Part &part : parts.parts()) {
        if (!part.isLink && part.name.endsWith(QLatin1String(kind)) && part.owner.count(QLatin1Char('#')) == depth)
            return &part;
    }
    return nullptr;
}

// The result points into the shape's raw parts and lasts no longer than they do.
const RawParts::Part *noteOn(const AbstractShape *shape, const QString &owner)
{
    const auto &parts = shape->rawParts().parts();
    const auto found = std::find_if(parts.begin(), parts.end(), [&](const RawParts::Part &part) { return part.owner == owner; });
    return found == parts.end() ? nullptr : &*found;
}

// A shape without a text frame gives an empty string, which compares equal to the empty text in
// its note.
QString wordsOf(const AbstractShape *shape)
{
    const drawing::AbstractTextFrame *frame = shape->textFrame();
    return frame ? frame->textstream()->text() : QString();
}

/// Where a shape lies: shares of the chart, and a size in EMU for those that keep theirs.
struct Anchor {
    // An anchor that names no second corner reaches to the far corner of the chart.
    QPointF from, to { 1, 1 };
    QSizeF size;
    bool hasFixedSize = false;
    QString link; ///< to the cell whose text it shows

    /// The drawn shape within; a null element when there is none.
    Element read(const Element &anchor)
    {
        // Shapes may stick out of the chart by its own size on each side: a share of 1.5 is kept,
        // while 7 becomes 2.
        constexpr double Least = -1, Most = 2;
        Element shape;
        for (const Element &child : anchor.children) {
            // Files are free in their choice of prefix, so only the local name counts. Without a
            // colon, indexOf gives -1 and the whole name is kept.
            const QByteArray name = child.name.mid(child.name.indexOf(':') + 1);
            if (name == "ext") {
                size = { std::clamp(child.number("cx"), 0.0, 1e9), std::clamp(child.number("cy"), 0.0, 1e9) };
                hasFixedSize = true;
            } else if (name == "from" || name == "to") {
                QPointF &end = name == "from" ? from : to;
                for (const Element &value : child.children)
                    (value.name.endsWith('x') ? end.rx() : end.ry()) = std::clamp(value.text.toDouble(), Least, Most);
            } else {
                // Whatever is neither a corner nor a size is taken for the shape; if there are
                // several, the last one stays.
                link = child.attribute("textlink");
                shape = child;
            }
        }
        return shape;
    }
    void place(AbstractShape *shape, const QSizeF &chart) const
    {
        const auto inEmu = [&chart](const QPointF &share) { return QPointF(share.x() * chart.width(), share.y() * chart.height()); };
        // normalized() swaps corners that are given in the wrong order, so that the extents don't
        // become negative. A fixed size uses the first corner only.
        const QRectF box = hasFixedSize ? QRectF(inEmu(from), size) : QRectF(inEmu(from), inEmu(to)).normalized();
        shape->setOffset(box.topLeft());
        shape->setExtents(box.size());
        // No note means a size that follows the chart and no cell, which is how anchorOf and
        // followFrame take its absence.
        if (!hasFixedSize && link.isEmpty())
            return;
        RawParts notes = shape->rawParts();
        // The fields of a part are borrowed here: the name says whether the size is fixed, the
        // content type holds the linked cell, and the bytes hold the text as it was read. By that
        // text anchorOf later finds out whether people have changed it.
        notes.append({ kAnchor, hasFixedSize ? kFixedSize : QString(), link, zbase::byteSource(wordsOf(shape).toUtf8()) });
        shape->setRawParts(notes);
    }
};

QSizeF sizeOf(const KCTChartLayer *chart)
{
    // Without a frame the size is an invalid one, for which isEmpty() is true; the callers rely on
    // that to leave shapes where they are.
    return chart->frame() ? drawing::placeOf(*chart->frame()).size() : QSizeF();
}

bool isAsRead(ShapeTree *tree)
{
    const RawParts::Part *read = noteOn(tree, kRead);
    // A tree without a digest counts as unchanged only while it is empty. Thus shapes drawn on a
    // chart that came without any are written.
    return read ? read->name == dml::contentDigest(tree) : !tree->childCount();
}

/// What the page's writer knows goes for drawn shapes, too, except for what only pages have.
class DrawnShapeHost final : public dml::WriteHost {
public:
    // The page may be null, so both overrides ask before they pass a call on.
    explicit DrawnShapeHost(dml::WriteHost *page)
        : m_page(page)
    {
    }
    void writeActions(dml::WriteContext &c, AbstractShape *shape, IUnknown *actions) override
    {
        if (m_page)
            m_page->writeActions(c, shape, actions);
    }
    IKBlipAtom *bulletPicture(int number) override { return m_page ? m_page->bulletPicture(number) : nullptr; }

private:
    dml::WriteHost *m_page;
};

/// New texts on charts have margins of their own, so those that files leave out must be said.
void completeText(Element &element)
{
    if (element.name == "a:bodyPr") {
        const struct {
            const char *name, *usual;
        } attributes[] = { { "lIns", "91440" }, { "tIns", "45720" }, { "rIns", "91440" }, { "bIns", "45720" }, { "wrap", "square" } };
        for (const auto &[name, usual] : attributes) {
            // Only attributes that are absent are filled in; one that the file gives keeps its
            // value.
            if (element.attribute(name).isNull())
                element.set(name, QLatin1String(usual));
        }
        const bool fits = std::any_of(element.children.begin(), element.children.end(), [](const Element &child) { return child.name.endsWith("utofit"); });
        // DrawingML fixes the order within the body properties: a text warp comes first, and the
        // fitting follows directly after it.
        const auto at = std::find_if(element.children.begin(), element.children.end(), [](const Element &child) { return child.name != "a:prstTxWarp"; });
        if (!fits)
            element.children.insert(at, Element("a:noAutofit"));
        return;
    }
    for (Element &child : element.children)
        completeText(child);
}

void renameForCharts(Element &element)
{
    if (element.name.startsWith("p:"))
        element.name = "cdr:" + element.name.mid(2);
    // Has to happen before the children are renamed, as the list would no longer be found under
    // this name afterwards.
    element.removeChildren("p:extLst");
    for (Element &child : element.children)
        renameForCharts(child);
}

// Builds the anchor around a shape that was just written with the names used on pages. The note
// left by reading decides between the two kinds of anchor, so a shape keeps its kind when it is
// saved again.
Element anchorOf(const AbstractShape *shape, const QSizeF &chart, Element drawn)
{
    const QRectF place = drawing::placeOf(*shape);
    const RawParts::Part *note = noteOn(shape, kAnchor);
    const bool hasFixedSize = note && note->name == kFixedSize;
    const auto corner = [&chart](const char *name, const QPointF &point) {
        // Five decimals of the chart's size: 400000 of 4000000 becomes 0.10000. A chart without a
        // size gives 0 instead of a division by zero.
        const auto share = [](const char *axis, double value, double whole) {
            Element element(axis);
            element.text = QString::number(whole > 0 ? value / whole : 0, 'f', 5);
            return element;
        };
        return Element(name, {}, { share("cdr:x", point.x(), chart.width()), share("cdr:y", point.y(), chart.height()) });
    };
    const auto emu = [](double length) { return QString::number(qRound64(length)); };
    renameForCharts(drawn);
    // The schema gives groups no macro attribute.
    if (drawn.name != "cdr:grpSp")
        drawn.set("macro", QStringLiteral(""));
    if (drawn.name == "cdr:sp") { // the cell would take the place of what people typed
        // The link is kept only while the text is still the one that was read. A shape without a
        // note has no cell.
        const bool isCell = note && note->bytes->read() == wordsOf(shape).toUtf8();
        drawn.set("textlink", isCell ? note->contentType : QStringLiteral(""));
    }
    const Element end = hasFixedSize ? Element("cdr:ext", { { "cx", emu(place.width()) }, { "cy", emu(place.height()) } }) : corner("cdr:to", place.bottomRight());
    return Element(hasFixedSize ? "cdr:absSizeAnchor" : "cdr:relSizeAnchor",
        { { "xmlns:cdr", QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/chartDrawing") } },
        { corner("cdr:from", place.topLeft()), end, std::move(drawn) });
}

/// The drawing as a part of a small package, with its pictures beside it.
std::unique_ptr<opc::Package> packageWith(const dml::WriteContext &page, ShapeTree *tree, const QSizeF &chart)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    writer.reserve(kPart); // what a file calls its pictures may be anything
    Element all("c:userShapes", { { "xmlns:c", QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/chart") } });
    DrawnShapeHost host(page.host);
    // Handed into each shape's context and taken back after it, so that the relationships of all
    // shapes add up in one list for the one part.
    opc::Relationships ways;
    for (int i = 0; i < tree->childCount(); ++i) {
        xml::Writer out;
        // A passing root that declares the prefixes used by the shape, so that the result can be
        // parsed on its own; only its first child is kept.
        out.start("x").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
        out.attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
        out.attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships");
        dml::WriteContext c { out, &writer, kPart, ways };
        c.fonts = page.fonts;
        c.host = &host;
        dml::writeShape(c, tree->childAt(i));
        ways = c.relationships;
        Element written = Element::parse(out.finish());
        // A shape for which nothing was written gets no anchor.
        if (!written.children.empty())
            all.children.push_back(anchorOf(tree->childAt(i), chart, std::move(written.children.front())));
    }
    writer.add(kPart, kPartType, all.document());
    writer.setRelationships(kPart, ways);
    return writer.finish() ? opc::Package::fromBytes(buffer.data()) : nullptr;
}

}

// The shapes are first collected under one element, then read in one go, and placed at last,
// because the anchors lie outside what the shape reader knows.
void readUserShapes(dml::ReadContext &c, KCTChartLayer *chart)
{
    const RawParts::Part *part = c.isInFrame ? nullptr : partOf(chart->parts(), "/chartUserShapes", 2);
    const Element drawing = part ? Element::parse(part->bytes->read()) : Element();
    std::vector<Anchor> anchors;
    Element shapes("x");
    for (const Element &each : drawing.children) {
        Anchor anchor;
        Element shape = anchor.read(each);
        // Skipped in both lists at once: anchors and shapes are matched by index after reading.
        if (shape.isNull() || anchors.size() >= MostShapes)
            continue;
        completeText(shape);
        anchors.push_back(anchor);
        shapes.children.push_back(std::move(shape));
    }
    // The tree is made only when there is something to put in, so a chart without drawn shapes
    // stays without one. Anchors can only come from a part, so it exists from here on.
    ShapeTree *tree = anchors.empty() ? nullptr : chart->ensureUserShapeTree();
    xml::Reader inside(shapes.document());
    if (!tree || !inside.readRoot())
        return;
    dml::ReadContext inner { inside, c.package, part->bytes->name(), c.pictures, c.fonts, c.host, c.cache };
    // In such a context this function does nothing, so drawings on charts don't nest.
    inner.isInFrame = true;
    dml::readShapes(inner, tree);
    const QSizeF size = sizeOf(chart);
    // Without a chart size the shares can't be turned into lengths, and the shapes stay as they
    // were read.
    for (int i = 0; !size.isEmpty() && i < tree->childCount() && size_t(i) < anchors.size(); ++i)
        anchors[size_t(i)].place(tree->childAt(i), size);
    tree->setExtents(size);
    // What comes from another document was changed while it was read.
    if (c.pictures && drawing::linkFolderOf(c.pictures->pictureStore()).isTakingIn())
        return;
    // Has to come last: a digest taken before the shapes were placed would make an untouched
    // drawing look changed.
    RawParts read;
    read.append({ kRead, dml::contentDigest(tree), QString(), zbase::byteSource({}) });
    tree->setRawParts(read);
}

RawParts partsWithUserShapes(const dml::WriteContext &c, const KCTChartLayer *chart)
{
    ShapeTree *tree = chart->userShapeTree();
    const RawParts &known = chart->parts();
    const RawParts::Part *markup = partOf(known, "/chart", 1), *old = partOf(known, "/chartUserShapes", 2);
    // Stays null without a tree or markup, when the shapes are as they were read, or when the
    // markup can't be parsed. In each of these cases the known parts go back unchanged.
    const std::unique_ptr<Node> root = tree && markup && !isAsRead(tree) ? Node::parse(markup->bytes->read()) : nullptr;
    if (!root)
        return known;
    RawParts parts;
    // The last section of the owner is the relationship's id: "chart#rId1#rId9" gives rId9. An
    // existing drawing keeps its id, and a new one takes the first free number.
    QString id = old ? old->owner.section(QLatin1Char('#'), -1) : QString();
    const auto ownerOf = [markup](const QString &id) { return markup->owner + QLatin1Char('#') + id; };
    const auto isTaken = [&](const QString &owner) {
        return std::any_of(known.parts().begin(), known.parts().end(), [&](const RawParts::Part &part) { return part.owner == owner; });
    };
    for (int number = 1; id.isEmpty(); ++number) {
        const QString wanted = QStringLiteral("rId%1").arg(number);
        id = isTaken(ownerOf(wanted)) ? QString() : wanted;
    }
    const QString owner = ownerOf(id);
    // The reference in the markup comes and goes with the shapes: once the last one is deleted,
    // neither it nor the drawing is kept.
    if (tree->childCount())
        root->make("c:userShapes")->setAttribute("r:id", id);
    else
        root->remove("c:userShapes");
    for (const RawParts::Part &part : known.parts()) {
        if (&part == markup)
            parts.append({ part.owner, part.name, part.contentType, zbase::byteSource(root->toMarkup(), part.bytes->name()) });
        else if (part.owner != owner && !part.owner.startsWith(owner + QLatin1Char('#')))
            parts.append(part);
    }
    const std::unique_ptr<opc::Package> drawing = tree->childCount() ? packageWith(c, tree, sizeOf(chart)) : nullptr;
    if (!drawing)
        return parts;
    parts.append({ owner, kRelation, kPartType, drawing->source(kPart) });
    // Pictures and whatever else the drawing refers to are kept below its owner, where the filter
    // above finds them at the next change.
    for (const opc::Relationship &way : drawing->relationships(kPart))
        dml::keepRelationship(*drawing, kPart, way.id, owner, parts);
    return parts;
}

static void followFrame(const KCTChartLayer *chart)
{
    ShapeTree *tree = chart->userShapeTree();
    const QSizeF before = tree ? tree->extents() : QSizeF(), now = sizeOf(chart);
    if (!tree || now.isEmpty() || before == now)
        return;
    // If the earlier size is unknown, there is nothing to scale by; factors of 1 leave the shapes
    // alone and only the new size is recorded.
    const double x = before.isEmpty() ? 1 : now.width() / before.width(), y = before.isEmpty() ? 1 : now.height() / before.height();
    tree->setExtents(now);
    for (int i = 0; i < tree->childCount() && !(x == 1 && y == 1); ++i) {
        AbstractShape *shape = tree->childAt(i);
        const QRectF place = drawing::placeOf(*shape);
        const RawParts::Part *note = noteOn(shape, kAnchor);
        // The place is scaled for all, the size only for those that don't keep theirs. From
        // 4000000 to 8000000 wide, a shape at 2000000 moves to 4000000.
        shape->setOffset({ place.x() * x, place.y() * y });
        if (!note || note->name != kFixedSize)
            shape->setExtents({ place.width() * x, place.height() * y });
        shape->notifyModelChanged(ChangeHint::Anchor);
    }
}

// Goes down through groups of any depth, so it can be called with a whole tree of shapes.
void followFrame(AbstractShape *shape)
{
    if (shape->isGroupShape()) {
        const auto *group = static_cast<const drawing::GroupShape *>(shape);
        for (int i = 0; i < group->childCount(); ++i)
            followFrame(group->childAt(i));
    } else if (const KCTChartLayer *chart = shape->hasChart() ? chartOf(shape) : nullptr) {
        followFrame(chart);
    }
}

}
