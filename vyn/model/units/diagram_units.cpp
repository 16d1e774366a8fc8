/*
 * Finds shapes that form one unit by the tags they carry, and names, measures and updates them
 * together. SlideDiagrams sorts the marked shapes of a slide into records by template index and
 * unit number. The collectors work from a single shape instead: accepts tells whether the shape is
 * of their kind, and collect then searches the page for the rest of its unit. Frames and picture
 * settings are kept as JSON in tags of the shapes, in points, while callers work in twips.
 */
#include "vyn/model/units/diagram_units.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_visual.h"
#include "core/runtime/services.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <QJsonDocument>
#include <QJsonObject>

using namespace drawing;

namespace beautify {

// Shapes with the same value under TableTag or PictureTag belong together. FrameTag is written by
// storeVirtualFrame and read by storedFrame, so both must agree on its JSON.
constexpr char TableTag[] = "ZAV_WM_UNIT_TABLE_BEAUTIFY", PictureTag[] = "ZAV_WM_UNIT_PLACING_PICTURE", FrameTag[] = "ZAV_WM_DIAGRAM_VIRTUALLY_FRAME";

// Goes depth first in the order of the children. That order decides which table counts as the
// first of its name and which pictures fit under the limit. A null group adds nothing.
void collectGroupChildren(const GroupShape *group, ShapeList &out)
{
    for (int i = 0; group && i < group->childCount(); ++i) {
        AbstractShape *child = group->childAt(i);
        if (child->isGroupShape())
            collectGroupChildren(static_cast<GroupShape *>(child), out);
        else
            out.push_back(child);
    }
}

AbstractShape *topmostShape(AbstractShape *shape)
{
    while (shape && shape->parentGroup())
        shape = shape->parentGroup();
    return shape;
}

// Two shapes of group G with a loose shape B between them give G, B.
ShapeList topmostShapes(const ShapeList &shapes)
{
    ShapeList result;
    for (AbstractShape *shape : shapes) {
        AbstractShape *top = topmostShape(shape);
        if (std::find(result.begin(), result.end(), top) == result.end())
            result.push_back(top);
    }
    return result;
}

static QString tagOf(AbstractShape *shape, const char *name)
{
    return ShapeTags(shape).value(name);
}

// ---- Names ----

int DiagramRecord::diagramNumber() const
{
    // An index of "4_12_1" counts as 12, provided the type has three parts as well. Without such a
    // shape the result is 0.
    int highest = 0;
    for (AbstractShape *shape : shapes) {
        const UnitDescriptor unit(shape);
        const QStringList index = unit.unitIndex().split(QLatin1Char('_'));
        if (index.size() == 3 && unit.unitType().count(QLatin1Char('_')) == 2)
            highest = std::max(highest, index[1].toInt());
    }
    return highest;
}

// The first shape with a type prefix decides; if there is none, the name stays as it was.
bool DiagramRecord::nameAsDiagram()
{
    for (AbstractShape *shape : shapes) {
        const UnitDescriptor unit(shape);
        const QString prefix = unit.isUnit() ? typePrefixOf(unit) : QString();
        if (!prefix.isEmpty()) {
            name = diagramNameOf(unit, prefix);
            return true;
        }
    }
    return false;
}

// Puts the kind before the first value found, so that a picture tag of "7" gives
// "placingPicture_7".
static bool nameByTag(DiagramRecord &record, const char *tag, const char *kind)
{
    for (AbstractShape *shape : record.shapes) {
        const QString value = tagOf(shape, tag);
        if (!value.isEmpty()) {
            record.name = QLatin1String(kind) + value;
            return true;
        }
    }
    return false;
}

bool DiagramRecord::nameAsPlacingPicture()
{
    return nameByTag(*this, PictureTag, "placingPicture_");
}

bool DiagramRecord::nameAsTable()
{
    return nameByTag(*this, TableTag, "smartTable_");
}

void SlideDiagrams::collect()
{
    m_records.clear();
    const GroupShape *page = m_slide ? m_slide->getShapeTree() : nullptr;
    ShapeList shapes;
    // Groups directly on the page are listed themselves, followed by the shapes inside them,
    // because a group can carry unit tags, too. Groups inside of groups are not listed.
    for (int i = 0; page && i < page->childCount(); ++i) {
        shapes.push_back(page->childAt(i));
        if (shapes.back()->isGroupShape())
            collectGroupChildren(static_cast<GroupShape *>(shapes.back()), shapes);
    }
    for (AbstractShape *shape : shapes) {
        const UnitDescriptor unit(shape);
        // The parts of the type are counted by their separators: "a_b" has two and "a_b_c" three,
        // and both are taken, while "a" and "a_b_c_d" are not.
        const int codes = unit.unitType().count(QLatin1Char('_')) + 1;
        if (!unit.isUnit() || unit.unitIndex().isEmpty() || codes < 2 || codes > 3)
            continue;
        const int index = unit.templateIndex(), number = unit.unitNumber();
        auto record = std::find_if(m_records.begin(), m_records.end(), [&](const DiagramRecord &r) { return r.templateIndex == index && r.unitNumber == number; });
        // Inserting may move the records in memory, so the iterator is taken anew from insert.
        if (record == m_records.end())
            record = m_records.insert(record, { {}, {}, index, number });
        record->shapes.push_back(shape);
    }
    for (DiagramRecord &record : m_records)
        record.nameAsDiagram() || record.nameAsPlacingPicture() || record.nameAsTable();
}

bool SlideDiagrams::hasUnmarkedShape() const
{
    const GroupShape *page = m_slide ? m_slide->getShapeTree() : nullptr;
    // Looks only at what lies directly on the page, not into groups.
    for (int i = 0; page && i < page->childCount(); ++i) {
        const IKExObjAtom *media = page->childAt(i)->media();
        if (media && media->mediaKind() == MediaVideo)
            return true;
    }
    return false;
}

// ---- Pictures placed together ----

bool PlacingPictureInfo::parse(const QString &json)
{
    const QJsonDocument document = QJsonDocument::fromJson(json.toUtf8());
    // Text that is not a JSON object changes nothing. infoOf relies on this to get the defaults
    // for a shape without the tag.
    if (!document.isObject())
        return false;
    const QJsonObject object = document.object(), sides = object["margin"].toObject();
    // What is missing or of another type stays as it is.
    margin = { sides["left"].toDouble(margin.left()), sides["top"].toDouble(margin.top()), sides["right"].toDouble(margin.right()), sides["bottom"].toDouble(margin.bottom()) };
    fullPicture = object["full_picture"].toBool(fullPicture);
    spacing = object["spacing"].toDouble(spacing);
    code = object["code"].toString(code);
    scheme = object["scheme"].toString(scheme);
    lastFullPicture = object["last_full_picture"].toString(lastFullPicture);
    lastCropPicture = object["last_crop_picture"].toString(lastCropPicture);
    return true;
}

QString PlacingPictureInfo::toJson() const
{
    QJsonObject sides, object { { "full_picture", fullPicture }, { "spacing", spacing }, { "code", code }, { "scheme", scheme } };
    const struct {
        const char *name;
        double value;
    } margins[] = { { "left", margin.left() }, { "top", margin.top() }, { "right", margin.right() }, { "bottom", margin.bottom() } };
    // Sides of zero are left out, and so is the whole margin when all four are zero. Reading the
    // text into a fresh object gives the zeros back; an object that already has margins would keep
    // them.
    for (const auto &side : margins) {
        if (!qFuzzyIsNull(side.value))
            sides[QLatin1String(side.name)] = side.value;
    }
    if (!sides.isEmpty())
        object["margin"] = sides;
    if (!lastFullPicture.isEmpty())
        object["last_full_picture"] = lastFullPicture;
    if (!lastCropPicture.isEmpty())
        object["last_crop_picture"] = lastCropPicture;
    return QString::fromUtf8(QJsonDocument(object).toJson(QJsonDocument::Compact));
}

// ---- Kinds of units ----

namespace {

/// Lists, time lines and the like: their shapes share template, number, group and the beginning of their type.
class GeneralCollector : public VirtualDiagramCollector {
public:
    // Creative pictures are turned away here even if they have an element code.
    bool accepts(AbstractShape *shape) const override
    {
        return !diagramElementCode(shape).isEmpty() && modelTypeOf(shape) != QLatin1String("creativePicture");
    }
    bool collect(const GroupShape *page, AbstractShape *shape, DiagramRecord *out) const override
    {
        const UnitDescriptor own(shape);
        const QString prefix = own.isUnit() ? typePrefixOf(own) : QString();
        // Leaves out untouched when the shape has no usable type.
        if (prefix.isEmpty())
            return false;
        *out = { diagramNameOf(own, prefix), {}, own.templateIndex(), own.unitNumber() };
        ShapeList all;
        collectGroupChildren(page, all);
        for (AbstractShape *other : all) {
            const UnitDescriptor unit(other);
            // All five must agree. The number alone is not enough, since units of different
            // templates can share it.
            if (unit.isUnit() && unit.unitNumber() == own.unitNumber() && unit.templateCategory() == own.templateCategory()
                && unit.templateIndex() == own.templateIndex() && unit.groupCode() == own.groupCode() && unit.unitType().startsWith(prefix))
                out->shapes.push_back(other);
        }
        return true;
    }
    bool canResize(const ShapeList &shapes) const override
    {
        // The first shape speaks for the whole unit. An empty list has no type and passes as
        // resizable.
        const QString type = shapes.empty() ? QString() : modelTypeOf(shapes.front());
        return type != QLatin1String("creativeCrop") && type != QLatin1String("dynamicNum");
    }
    void storeVirtualFrame(const ShapeList &shapes, const QRectF &frame) const override
    {
        // An empty frame does not overwrite one that was stored earlier.
        if (frame.isEmpty())
            return;
        // Stored in points, so 1440 twips are written as 72; storedFrame multiplies them back.
        const QJsonObject json { { "left", frame.left() / TwipsPerPoint }, { "top", frame.top() / TwipsPerPoint }, { "width", frame.width() / TwipsPerPoint }, { "height", frame.height() / TwipsPerPoint } };
        const QString text = QString::fromUtf8(QJsonDocument(json).toJson(QJsonDocument::Compact));
        // Each shape gets the full text, so the frame can still be read when some of the shapes
        // are gone.
        for (AbstractShape *shape : shapes)
            ShapeTags(shape).setValue(FrameTag, text);
    }
};

// The value must not be empty, because shapes without the tag would match it. Shapes beyond the
// limit are dropped in page order.
static void collectByTag(const GroupShape *page, const char *tag, const QString &value, size_t most, ShapeList &out)
{
    ShapeList all;
    collectGroupChildren(page, all);
    for (AbstractShape *shape : all) {
        if (out.size() < most && tagOf(shape, tag) == value)
            out.push_back(shape);
    }
}

/// The first one of that name.
static const AbstractShape *tableNamed(const GroupShape *page, const QString &name)
{
    ShapeList all;
    collectGroupChildren(page, all);
    const auto found = std::find_if(all.begin(), all.end(), [&](AbstractShape *shape) { return shape->hasTable() && tagOf(shape, TableTag) == name; });
    return found == all.end() ? nullptr : *found;
}

/// An add-on that shows tools for tables itself needs no bar.
static bool isOnlineTableStyleAvailable()
{
    // Asked once and then remembered for as long as the program runs.
    static const bool available = KPluginManager::isThere(QStringLiteral("zonlinevyntablestyle"));
    return available;
}

class TableCollector : public VirtualDiagramCollector {
public:
    bool accepts(AbstractShape *shape) const override { return !tagOf(shape, TableTag).isEmpty(); }
    bool collect(const GroupShape *page, AbstractShape *shape, DiagramRecord *out) const override
    {
        *out = {};
        collectByTag(page, TableTag, tagOf(shape, TableTag), SIZE_MAX, out->shapes);
        // A copied table keeps the name of its original, so a table leaves the other tables out of
        // its unit. With table T, its copy U and a caption C, starting from T gives T and C,
        // starting from U gives U and C, and starting from C gives all three.
        out->shapes.erase(std::remove_if(out->shapes.begin(), out->shapes.end(), [shape](AbstractShape *other) { return other != shape && other->hasTable() && shape->hasTable(); }), out->shapes.end());
        return out->nameAsTable();
    }
    Ways ways() const override { return { false, !isOnlineTableStyleAvailable() }; }
    /// Its own borders do that.
    bool canResize(const ShapeList &) const override { return false; }
};

class PlacingPicturesCollector : public VirtualDiagramCollector {
public:
    // The tag alone is not enough to start from, the shape must hold a picture as well.
    bool accepts(AbstractShape *shape) const override { return shape->hasPictureProp() && !tagOf(shape, PictureTag).isEmpty(); }
    bool collect(const GroupShape *page, AbstractShape *shape, DiagramRecord *out) const override
    {
        // The first nine shapes in page order are taken.
        constexpr size_t Most = 9;
        *out = {};
        collectByTag(page, PictureTag, tagOf(shape, PictureTag), Most, out->shapes);
        return out->nameAsPlacingPicture();
    }
    QRectF adjustFrame(const ShapeList &shapes, const QRectF &bounds) const override
    {
        // The margin of the first shape applies to the whole unit: 5 points on the left move the
        // left edge out by 100 twips.
        const QMarginsF margin = shapes.empty() ? QMarginsF() : infoOf(shapes.front()).margin;
        return bounds.marginsAdded(margin * TwipsPerPoint);
    }
    void scaleContent(const ShapeList &shapes, double sx, double sy) const override
    {
        if (qFuzzyCompare(sx, 1) && qFuzzyCompare(sy, 1))
            return;
        // The settings are read from and written to the outermost groups. Each is visited once,
        // since a second visit would scale its margins again.
        for (AbstractShape *shape : topmostShapes(shapes)) {
            PlacingPictureInfo info = infoOf(shape);
            info.margin = { info.margin.left() * sx, info.margin.top() * sy, info.margin.right() * sx, info.margin.bottom() * sy };
            ShapeTags tags(shape);
            tags.setValue("ZAV_WM_UNIT_PLACING_PICTURE_INFO", info.toJson());
            // Takes the size the shape has at this moment and turns EMU into twips, so 914400
            // becomes 1440.
            const QSizeF size = shape->extents() / EmuPerTwip;
            tags.setValue("ZAV_WM_UNIT_PLACING_PICTURE_COLLAGE_RELATIVERECTANGLE",
                QString::fromUtf8(QJsonDocument(QJsonObject { { "width", size.width() }, { "height", size.height() } }).toJson(QJsonDocument::Compact)));
        }
    }

private:
    static PlacingPictureInfo infoOf(AbstractShape *shape)
    {
        PlacingPictureInfo info;
        info.parse(tagOf(shape, "ZAV_WM_UNIT_PLACING_PICTURE_INFO"));
        return info;
    }
};

}

bool isCopiedTable(const GroupShape *page, const AbstractShape *table)
{
    // The first table of a name on the page counts as the original and every later one as a copy.
    // A table that is not on the page counts as a copy, too. The cast is there for reading the tag
    // and changes nothing.
    return tableNamed(page, tagOf(const_cast<AbstractShape *>(table), TableTag)) != table;
}

const std::vector<std::unique_ptr<VirtualDiagramCollector>> &diagramCollectors()
{
    // Built on the first call and shared from then on. The order must follow UnitKind, which
    // serves as the index into this list.
    static const auto collectors = [] {
        std::vector<std::unique_ptr<VirtualDiagramCollector>> all;
        all.push_back(std::make_unique<GeneralCollector>());
        all.push_back(std::make_unique<TableCollector>());
        all.push_back(std::make_unique<PlacingPicturesCollector>());
        return all;
    }();
    return collectors;
}

QRectF storedFrame(const ShapeList &shapes)
{
    // Searches from the last shape back and takes the first usable frame. A missing or unreadable
    // tag yields zeros, which make an empty rectangle and are passed over.
    for (auto shape = shapes.rbegin(); shape != shapes.rend(); ++shape) {
        const QJsonObject json = QJsonDocument::fromJson(tagOf(*shape, FrameTag).toUtf8()).object();
        const QRectF frame(json["left"].toDouble(), json["top"].toDouble(), json["width"].toDouble(), json["height"].toDouble());
        if (!frame.isEmpty())
            return { frame.topLeft() * TwipsPerPoint, frame.size() * TwipsPerPoint };
    }
    return {};
}

}
