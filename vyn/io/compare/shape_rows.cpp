/*
 * Builds the report tree for two shapes. KCmpShape::compare names the node after the kind both
 * shapes share, adds the coordinate space and the children of groups by calling itself on each
 * pair, and then runs the rows of kShape. Rows either read a value through a getter, open a nested
 * table on the same two shapes with asGroup, or call one of the functions here that have the
 * signature of CmpRow::compare. Those functions handle parts that may be absent, such as text,
 * tables, charts, placeholders and media.
 */
#include "core/base/units.h"
#include "vyn/io/compare/comparers.h"

#include "core/chart/chart_layer.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/text/text_frame.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/tables/model/table_graphic.h"

using drawing::AbstractShape;
using drawing::GroupShape;

namespace {

unsigned idOf(AbstractShape &shape) { return shape.id(); }
// A free function is needed as the number lies two calls deep, which a pointer to a member can't
// express; cmp::read has an overload for such functions.
int rotationOf(AbstractShape &shape) { return shape.rotation().value(); }
// Which picks x, y, width or height for 0, 1, 2 and 3. The result is in twips, so the report
// doesn't show the finer units that the shape stores.
template <int Which> double placeOf(AbstractShape &shape)
{
    const QRectF place(shape.offset(), shape.extents());
    return (Which == 0 ? place.x() : Which == 1 ? place.y() : Which == 2 ? place.width() : place.height()) / EmuPerTwip;
}

unsigned locksOf(AbstractShape &shape)
{
    unsigned locks = 0;
    // Doubling visits single bits from LockGroup up to LockChangeType and gathers those set into
    // one number, so flags valued 4 and 16 would give 20. A lock outside that sequence isn't seen;
    // one added at the end needs a new upper bound here.
    for (unsigned lock = drawing::LockGroup; lock <= drawing::LockChangeType; lock *= 2)
        locks |= shape.testLock(drawing::ShapeLock(lock)) ? lock : 0;
    return locks;
}
/// Empty where the connector hangs loose.
template <auto Has, auto Get> QString endOf(AbstractShape &shape)
{
    // The connection is read only if the shape says that it has one. Shape 5 at site 2 becomes
    // "5:2", so a change of either part shows up as one changed text.
    const drawing::ConnectionInfo end = (shape.*Has)() ? (shape.*Get)() : drawing::ConnectionInfo();
    return (shape.*Has)() ? QStringLiteral("%1:%2").arg(end.shapeId).arg(end.site) : QString();
}

// Pointers to members and the free functions above can stand side by side, as cmp::read picks its
// overload by the type of the getter.
constexpr CmpRow<AbstractShape> kNonVisual[] = {
    { "descr", asText<&AbstractShape::description> },
    { "name", asText<&AbstractShape::nameValue> },
    { "title", asText<&AbstractShape::title> },
    { "isHidden", asBool<&AbstractShape::isHidden> },
    { "id", asUInt<&idOf> },
    { "locks", asUInt<&locksOf> },
};
// A table of one row just adds a level to the report: a changed title is found under nvSpPr,
// cNvPr, title. asGroup takes the table as a template argument by reference, so inner tables need
// static storage and must be declared before the outer ones.
constexpr CmpRow<AbstractShape> kNonVisualGroup[] = { { "cNvPr", asGroup<kNonVisual> } };
constexpr CmpRow<AbstractShape> kAttribute[] = {
    { "Rotation", asInt<&rotationOf> },
    { "HorizontalFlip", asBool<&AbstractShape::horizontalFlipped> },
    { "VerticalFlip", asBool<&AbstractShape::verticalFlipped> },
};
constexpr CmpRow<AbstractShape> kOffset[] = { { "X", asReal<&placeOf<0>> }, { "Y", asReal<&placeOf<1>> } };
constexpr CmpRow<AbstractShape> kExtents[] = { { "Width", asReal<&placeOf<2>> }, { "Height", asReal<&placeOf<3>> } };
// With the levels around it, a moved shape is reported under ShapeProp, Transform2D, Offset, X.
constexpr CmpRow<AbstractShape> kTransform[] = {
    { "Attribute", asGroup<kAttribute> }, { "Offset", asGroup<kOffset> }, { "Extents", asGroup<kExtents> } };
// In the asValue rows the last string names the node when only one side has the value. If both
// have it, KCmpValue makes the node and the first string isn't used; if neither has it, nothing is
// reported.
constexpr CmpRow<AbstractShape> kProperties[] = {
    { "Fill", asValue<&AbstractShape::fill>, "hasFill" },
    { "EffectList", asValue<&AbstractShape::effects>, "hasEffectLst" },
    { "Geometry", asValue<&AbstractShape::geometry2D>, "hasGeometry" },
    { "Outline", asValue<&AbstractShape::outline>, "hasOutline" },
    { "Scene3D", asValue<&AbstractShape::scene3D>, "hasScene3d" },
    { "Shape3D", asValue<&AbstractShape::shape3D>, "hasShape3D" },
    { "Transform2D", asGroup<kTransform> },
    { "Picture", asValue<&AbstractShape::picture>, "hasPicture" },
    { "startConnection", asText<&endOf<&AbstractShape::hasStartConnection, &AbstractShape::startConnection>> },
    { "endConnection", asText<&endOf<&AbstractShape::hasEndConnection, &AbstractShape::endConnection>> },
};

/// The text that the shape has itself: asking a placeholder would make one for its prompt.
KCmpDiffNode compareTexts(AbstractShape &first, AbstractShape &second, const CmpRow<AbstractShape> &row)
{
    // The qualified calls run the version of AbstractShape even where a derived class overrides
    // it. With text on one side only, the row's name, "hasTextBox", serves as the name of a yes or
    // no value.
    drawing::AbstractTextFrame *one = first.AbstractShape::textFrame(), *other = second.AbstractShape::textFrame();
    return one && other ? compareTextBox(*one, *other) : compareBool(one, other, QLatin1String(row.name));
}

// Control, table and chart follow one pattern: if both shapes have the content it is compared in
// depth, otherwise only its presence is.
KCmpDiffNode compareContents(AbstractShape &first, AbstractShape &second, const CmpRow<AbstractShape> &row)
{
    KCmpDiffNode node(QLatin1String(row.name));
    IKControlObject *control1 = first.control(), *control2 = second.control();
    node.addIfDiffers(control1 && control2 ? KCmpControlObj { control1, control2 }.compare(QStringLiteral("IKControlObj"))
                                           : compareBool(control1, control2, QStringLiteral("hasControlObj")));
    node.addIfDiffers(compareOleObject(first, second));
    // dynamic_cast turns null into null, so a shape without graphic data and one whose graphic is
    // no table both count as having no table.
    auto *table1 = dynamic_cast<objtable::TableGraphic *>(first.getGraphicData()), *table2 = dynamic_cast<objtable::TableGraphic *>(second.getGraphicData());
    node.addIfDiffers(table1 && table2 ? KCmpTableGraphic { table1, table2 }.compare() : compareBool(table1, table2, QStringLiteral("hasTable")));
    chart::KCTChartLayer *chart1 = chart::chartOf(&first), *chart2 = chart::chartOf(&second);
    node.addIfDiffers(chart1 && chart2 ? KCmpChart { chart1, chart2 }.compare() : compareBool(chart1, chart2, QStringLiteral("hasChart")));
    return node;
}

KCmpDiffNode compareKeptParts(AbstractShape &first, AbstractShape &second, const CmpRow<AbstractShape> &row)
{
    return compareKept(first.rawParts(), second.rawParts(), QLatin1String(row.name));
}

// The row must set its missing text, which is passed on directly without the fallback to "has" and
// the name that cmp::presence offers. The same holds for compareMedia.
KCmpDiffNode comparePlaceholders(AbstractShape &first, AbstractShape &second, const CmpRow<AbstractShape> &row)
{
    const auto placeholderOf = [](AbstractShape &shape) {
        auto *own = dynamic_cast<VynIndividualShape *>(&shape);
        return own ? own->placeholder() : nullptr;
    };
    const Placeholder *one = placeholderOf(first), *other = placeholderOf(second);
    if (!one || !other)
        return compareBool(one, other, QLatin1String(row.missing));
    KCmpDiffNode node(QLatin1String(row.name));
    node.addIfDiffers(compareInt(one->type(), other->type(), QStringLiteral("type")));
    node.addIfDiffers(compareUInt(one->index(), other->index(), QStringLiteral("index")));
    node.addIfDiffers(compareInt(one->size(), other->size(), QStringLiteral("size")));
    node.addIfDiffers(compareInt(one->direction(), other->direction(), QStringLiteral("direction")));
    return node;
}

KCmpDiffNode compareClicks(AbstractShape &first, AbstractShape &second, const CmpRow<AbstractShape> &row)
{
    // The pointer stays empty if the shape has no client data or the data doesn't offer
    // IKPresClientData, so compareActions has to accept null.
    const auto actionsOf = [](AbstractShape &shape) {
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        const auto data = shape.GetClientData() ? zbase::queryInterface<IKPresClientData>(shape.GetClientData()) : nullptr;
        if (data)
            data->getActionSettings(actions.put());
        return actions;
    };
    // The temporary smart pointers live until the end of the full expression, which keeps both raw
    // pointers valid during the call.
    return compareActions(actionsOf(first).get(), actionsOf(second).get(), QLatin1String(row.name));
}

KCmpDiffNode compareShapeTags(AbstractShape &first, AbstractShape &second, const CmpRow<AbstractShape> &row)
{
    // These own the references that GetTags gives out and release them on return. Its result isn't
    // checked, so compareTags has to accept null as well.
    zbase::tv_stdptr<IKTags> one, other;
    first.GetTags(one.put(), false);
    second.GetTags(other.put(), false);
    return compareTags(one.get(), other.get(), QLatin1String(row.name));
}

KCmpDiffNode compareMedia(AbstractShape &first, AbstractShape &second, const CmpRow<AbstractShape> &row)
{
    // Each entry pairs a name in the report with a property of the medium. isText decides whether
    // it is read through text or as a number; it is false unless given.
    constexpr struct {
        const char *name;
        int property;
        bool isText = false;
    } values[] = { { "mediaPropName", MediaName, true }, { "mediaPropFileName", MediaLink, true }, { "mediaPropDuration", MediaLength },
        { "mediaPropBuilderinId", MediaBuiltInId }, { "mediaSubType", MediaSubType }, { "loop", MediaLoop }, { "hide", MediaHide }, { "rewind", MediaRewind },
        { "volume", MediaVolume }, { "bookmarks", MediaBookmarks, true } };
    IKExObjAtom *one = first.media(), *other = second.media();
    if (!one || !other)
        return compareBool(one, other, QLatin1String(row.missing));
    KCmpDiffNode node(QLatin1String(row.name));
    const auto number = [](IKExObjAtom *medium, int property) {
        // The 0 stands if GetProperty writes nothing, so a property that isn't there compares
        // equal to one that is 0.
        ZVALUE value = 0;
        medium->GetProperty(property, &value);
        return int(value);
    };
    for (const auto &value : values)
        node.addIfDiffers(value.isText ? compareWString(one->text(value.property), other->text(value.property), QLatin1String(value.name))
                                       : compareInt(number(one, value.property), number(other, value.property), QLatin1String(value.name)));
    const MediaCut cut = mediaCutOf(one), otherCut = mediaCutOf(other);
    // Pointers to members take the same field from both cuts, so a name can't end up over two
    // different fields.
    for (const auto &[name, part] : { std::pair { "trimStart", &MediaCut::start }, { "trimEnd", &MediaCut::end }, { "fadeIn", &MediaCut::fadeIn }, { "fadeOut", &MediaCut::fadeOut } })
        node.addIfDiffers(compareDouble(cut.*part, otherCut.*part, QLatin1String(name)));
    node.addIfDiffers(compareInt(one->mediaKind(), other->mediaKind(), QStringLiteral("mediaKind")));
    node.addIfDiffers(compareData(one->data(), other->data()));
    return node;
}

// The order here is the order of the report. Functions without a third string use the row's name
// or fixed names for their nodes.
constexpr CmpRow<AbstractShape> kShape[] = {
    { "bgFillAttr", asBool<&AbstractShape::isBackgroundFillUsed> },
    { "nvSpPr", asGroup<kNonVisualGroup> },
    { "ShapeProp", asGroup<kProperties> },
    { "ShapeStyle", asValue<&AbstractShape::style>, "hasSpStyle" },
    { "hasTextBox", compareTexts },
    { "GraphicData", compareContents },
    { "placeholder", comparePlaceholders, "hasPlaceholder" },
    { "actions", compareClicks },
    { "media", compareMedia, "hasMedia" },
    { "tags", compareShapeTags },
    { "kept", compareKeptParts },
};

const char *kindOf(const AbstractShape &first, const AbstractShape &second)
{
    constexpr struct {
        bool (AbstractShape::*is)() const;
        const char *name;
    } kinds[] = { { &AbstractShape::isGroupShape, "groupShape" }, { &AbstractShape::isConnector, "connectorShape" }, { &AbstractShape::isPicture, "picture" },
        { &AbstractShape::isOleObjectShape, "oleShape" }, { &AbstractShape::isControlShape, "controlShape" } };
    // The loop doesn't stop at a match, so the last kind that holds for both shapes wins: two
    // shapes that are both picture and OLE object are called "oleShape". A group against a picture
    // shares no kind and stays "Shape".
    const char *name = "Shape";
    for (const auto &kind : kinds)
        name = (first.*kind.is)() && (second.*kind.is)() ? kind.name : name;
    return name;
}

void addMembers(KCmpDiffNode &node, GroupShape &first, GroupShape &second)
{
    // Does no comparing of its own; callers have already found the two sides unequal. It only puts
    // both texts into a named node.
    const auto leaf = [&node](const char *name, const QString &one, const QString &other) {
        KCmpDiffNode value(QString::fromLatin1(name));
        value.setValues(one, other);
        node.addIfDiffers(value);
    };
    // Offsets are written as stored, not in twips as in placeOf. An offset of 0,0 against 100,0
    // gives "x:0,y:0" and "x:100,y:0".
    if (first.childOffset() != second.childOffset())
        leaf("childOffset", QStringLiteral("x:%1,y:%2").arg(first.childOffset().x()).arg(first.childOffset().y()),
            QStringLiteral("x:%1,y:%2").arg(second.childOffset().x()).arg(second.childOffset().y()));
    if (first.childExtents() != second.childExtents())
        leaf("childExtents", QStringLiteral("w:%1,h:%2").arg(first.childExtents().width()).arg(first.childExtents().height()),
            QStringLiteral("w:%1,h:%2").arg(second.childExtents().width()).arg(second.childExtents().height()));
}

}

KCmpDiffNode KCmpShape::compare() const
{
    KCmpDiffNode node(QLatin1String(kindOf(*first, *second)));
    auto *one = dynamic_cast<GroupShape *>(first), *other = dynamic_cast<GroupShape *>(second);
    if (one && other) {
        KCmpDiffNode space(QStringLiteral("groupSpProp"));
        addMembers(space, *one, *other);
        node.addIfDiffers(space);
        node.addIfDiffers(compareInt(one->childCount(), other->childCount(), QStringLiteral("childSpCount")));
        // Children are paired by position, so they are compared only where the counts agree. With
        // 3 against 4 children just childSpCount is reported, since one inserted shape would shift
        // every later pair.
        for (int i = 0; i < one->childCount() && one->childCount() == other->childCount(); ++i)
            node.addIfDiffers(KCmpShape { one->childAt(i), other->childAt(i) }.compare());
    } else {
        // Reached when at least one side is no group. It tells of a difference only if the other
        // side is one.
        node.addIfDiffers(compareBool(one, other, QStringLiteral("hasGroupSpData")));
    }
    // Unlike compareRows, this loop doesn't lift the children out of an answer without a name. A
    // row built on asList or asNumbers would therefore need that step added here.
    for (const CmpRow<AbstractShape> &row : kShape)
        node.addIfDiffers(row.compare(*first, *second, row));
    return node;
}
