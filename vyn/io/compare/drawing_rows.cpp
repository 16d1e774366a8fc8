// Looks of shapes: colours, fills, lines, effects, forms and depth.
#include "vyn/io/compare/comparers.h"

#include "core/drawing/fill.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline.h"
#include "core/drawing/theme.h"

#include <cmath>

using namespace drawing;

namespace {

// Applies through compareReal only. compareDouble has its own, wider tolerance of 0.6, so the
// choice between the two decides how fine a comparison is.
constexpr double Near = 0.01; ///< smaller differences of shares and angles come from rounding

QString real(double value) { return QString::number(value, 'f', 6); }

// The result always counts as a difference, because setValues sets differs even for two equal
// texts. Callers must decide first whether the values differ, and may then pass texts that only
// hint at the difference, such as two sizes.
KCmpDiffNode leaf(const char *name, const QString &first, const QString &second)
{
    KCmpDiffNode node(QString::fromLatin1(name));
    node.setValues(first, second);
    return node;
}

}

KCmpDiffNode compareData(const zbase::ByteSourcePtr &first, const zbase::ByteSourcePtr &second)
{
    // A missing source is written as 0. The checksums serve the report alone and take no part in
    // the decision below.
    const auto sum = [](const zbase::ByteSourcePtr &data) { return QString::number(data ? data->checksum() : 0); };
    // The same pointer on both sides, two nulls included, is equal at once. Content is read only
    // when both sources exist, so one null against a source is a difference.
    const bool isSame = first == second || (first && second && zbase::isSameContent(*first, *second));
    return isSame ? KCmpDiffNode() : leaf("data", sum(first), sum(second));
}

namespace {

KCmpDiffNode compareReal(double first, double second, const char *name)
{
    // 0.5 against 0.505 is 0.005 apart and counts as equal; 0.5 against 0.52 gives a leaf with
    // 0.500000 and 0.520000.
    return std::abs(first - second) < Near ? KCmpDiffNode() : leaf(name, real(first), real(second));
}

// Groups finished comparisons under one name. If all children are equal, the group keeps differs
// false and vanishes in turn when it is added to its own parent. The children are computed before
// the call, so a caller that needs a value to be present has to check for it and return before it
// builds the list.
KCmpDiffNode named(const char *name, std::initializer_list<KCmpDiffNode> children)
{
    KCmpDiffNode node(QString::fromLatin1(name));
    for (const KCmpDiffNode &child : children)
        node.addIfDiffers(child);
    return node;
}

// A value of any kind, as reports of fills spell it.
KCmpDiffNode compareStated(bool first, bool second, const char *name) { return compareBool(first, second, QLatin1String(name)); }
// asStated picks one of these overloads by the type its getter returns. A property of a type that
// none of them fits needs an overload of its own.
KCmpDiffNode compareStated(double first, double second, const char *name) { return compareReal(first, second, name); }
KCmpDiffNode compareStated(unsigned first, unsigned second, const char *name) { return compareUInt(first, second, QLatin1String(name)); }
// Compared in degrees, so Near means a hundredth of a degree here.
KCmpDiffNode compareStated(PositiveFixedAngle first, PositiveFixedAngle second, const char *name) { return compareReal(first.degree(), second.degree(), name); }
// The name is ignored because KCmpColor names its node itself, either way as Color.
KCmpDiffNode compareStated(const Color &first, const Color &second, const char *) { return KCmpColor { first, second }.compare(); }
KCmpDiffNode compareStated(const RelativeRectangle &first, const RelativeRectangle &second, const char *name)
{
    // Sides are compared exactly, without Near: 0.25 against 0.251 is reported here, while
    // compareReal would take the two as equal.
    const auto side = [](const char *side, double a, double b) { return a == b ? KCmpDiffNode() : leaf(side, real(a), real(b)); };
    return named(name, { side("left", first.left, second.left), side("top", first.top, second.top), side("right", first.right, second.right),
                           side("bottom", first.bottom, second.bottom) });
}
// Enums are reported as their numbers. The condition keeps this template out of the choice for
// other types; for an unscoped enum it is an exact match and so wins over the conversions to bool,
// double or unsigned.
template <class Enum, class = std::enable_if_t<std::is_enum_v<Enum>>> KCmpDiffNode compareStated(Enum first, Enum second, const char *name)
{
    return compareInt(int(first), int(second), QLatin1String(name));
}

/// Of fills: when only one of them says it, the other's usual value counts.
template <auto Has, auto Get> KCmpDiffNode asStated(const Fill &first, const Fill &second, const CmpRow<const Fill> &row)
{
    // If neither fill states the property, the getters aren't called and there is no difference.
    // If one does, both getters are read: a stated true against an unstated property whose getter
    // returns true is equal, and against one that returns false it is reported.
    return (first.*Has)() || (second.*Has)() ? compareStated((first.*Get)(), (second.*Get)(), row.name) : KCmpDiffNode();
}

/// Of lines: that only one of them says it is a difference of its own.
template <auto Has, auto Get> KCmpDiffNode asOptional(const Outline &first, const Outline &second, const CmpRow<const Outline> &row)
{
    // A width stated by the first line only gives HasWidth, true->false, and the getters aren't
    // called. Past this check hasFirst speaks for both lines, and two lines that both leave the
    // property out are equal.
    const bool hasFirst = (first.*Has)(), hasSecond = (second.*Has)();
    if (hasFirst != hasSecond)
        return makeBoolDiff(hasFirst, hasSecond, QLatin1String("Has") + QLatin1String(row.name));
    // Decided at compile time by the getter's exact return type. The branch not taken isn't
    // instantiated, which matters for scoped enums, as they don't convert to double. Doubles get
    // compareDouble's tolerance of 0.6, and anything else is compared exactly as an int.
    if constexpr (std::is_same_v<decltype((first.*Get)()), double>)
        return hasFirst ? compareDouble((first.*Get)(), (second.*Get)(), QLatin1String(row.name)) : KCmpDiffNode();
    else
        return hasFirst ? compareInt(int((first.*Get)()), int((second.*Get)()), QLatin1String(row.name)) : KCmpDiffNode();
}

}

// -------------------------------------------------------------------------------------------------------------- colours

static KCmpDiffNode compareBase(const Color &first, const Color &second)
{
    // Turns a getter with three output parameters into one that returns an array, so that both
    // colours are read in the same way. The array starts as zeros.
    const auto parts = [](const Color &color, auto get) {
        std::array<double, 3> values {};
        get(color, values);
        return values;
    };
    // Only the first colour's type is looked at, and the second is read with the same getter, so
    // both must have the same type. KCmpColor::compare makes sure of that before it calls. A type
    // without a case here falls through to the empty node and counts as equal.
    switch (first.type()) {
    case Color::TypeRgb:
        return first.getRgb() == second.getRgb() ? KCmpDiffNode() : leaf("srgb", QString::number(first.getRgb(), 16), QString::number(second.getRgb(), 16));
    case Color::TypeScRgb: {
        const auto get = [](const Color &color, std::array<double, 3> &v) { color.getCrgb(v[0], v[1], v[2]); };
        const auto a = parts(first, get), b = parts(second, get);
        return named("crgb", { compareReal(a[0], b[0], "red"), compareReal(a[1], b[1], "green"), compareReal(a[2], b[2], "blue") });
    }
    case Color::TypeHsl: {
        const auto get = [](const Color &color, std::array<double, 3> &v) {
            int hue = 0;
            color.getHsl(hue, v[1], v[2]);
            // Hue comes as an int with PerDegree units to the degree. It is turned into a double
            // before the division to keep the fraction, and in degrees it can be compared with
            // Near like the other two parts.
            v[0] = double(hue) / Angle::PerDegree;
        };
        const auto a = parts(first, get), b = parts(second, get);
        return named("hsl", { compareReal(a[0], b[0], "degree"), compareReal(a[1], b[1], "s"), compareReal(a[2], b[2], "L") });
    }
    case Color::TypeScheme: return compareInt(first.getScheme(), second.getScheme(), QStringLiteral("Scheme"));
    case Color::TypePreset: return compareInt(first.getPreset(), second.getPreset(), QStringLiteral("Preset"));
    case Color::TypeSystem: return compareInt(first.getSystem(), second.getSystem(), QStringLiteral("System"));
    }
    return {};
}

template <> KCmpDiffNode KCmpColor::compare() const
{
    KCmpDiffNode node(QStringLiteral("Color"));
    if (first.type() != second.type()) {
        // The parts of two colour types can't be set side by side, so the types are all that is
        // reported, and neither base nor transforms are read.
        node.addIfDiffers(compareInt(first.type(), second.type(), QStringLiteral("ColorType")));
        return node;
    }
    node.addIfDiffers(compareBase(first, second));
    node.addIfDiffers(compareInt(first.transformCount(), second.transformCount(), QStringLiteral("transformCount")));
    // Transforms are matched by position, so the same ones in another order are a difference. With
    // unequal counts, say 2 and 1, the second condition keeps the loop from running, as
    // second.transforms()[1] would lie past the end; transformCount then speaks for them.
    for (int i = 0; i < first.transformCount() && first.transformCount() == second.transformCount(); ++i) {
        const Color::Transform &one = first.transforms()[i], &other = second.transforms()[i];
        node.addIfDiffers(compareInt(one.operation, other.operation, QStringLiteral("TransformOpertation")));
        node.addIfDiffers(compareReal(one.value, other.value, "value"));
    }
    return node;
}

// ---------------------------------------------------------------------------------------------------------------- fills

static KCmpDiffNode compareGradientStops(const Fill &first, const Fill &second, const CmpRow<const Fill> &row)
{
    const GradientStops one = first.stops(), other = second.stops();
    // Stops are paired by index, which needs equal counts. With 3 stops against 2, only
    // GradStopListSize, 3->2, is reported and no stop is compared.
    if (one.size() != other.size())
        return compareInt(one.size(), other.size(), QStringLiteral("GradStopListSize"));
    KCmpDiffNode stops(QLatin1String(row.name));
    // A pair that differs adds a GradientStop with pos, Color or both under it. Positions 0.3 and
    // 0.305 with equal colours add nothing.
    for (int i = 0; i < one.size(); ++i)
        stops.addIfDiffers(named("GradientStop", { compareReal(one[i].pos, other[i].pos, "pos"), KCmpColor { one[i].color, other[i].color }.compare() }));
    return stops;
}

// Each row ties a name to the function that compares it. asStated gets the has and get methods as
// template arguments, so every row is a plain constant, and it reads the name back from the row it
// is given.
static constexpr CmpRow<const Fill> kSolid[] = { { "Color", asStated<&Fill::hasColor, &Fill::color> } };
static constexpr CmpRow<const Fill> kPattern[] = {
    { "Pattern", asStated<&Fill::hasPattern, &Fill::pattern> },
    { "Color", asStated<&Fill::hasColor, &Fill::color> },
    { "BackColor", asStated<&Fill::hasBackgroundColor, &Fill::backgroundColor> },
};

/// Whether both show the same bytes.
static KCmpDiffNode comparePictures(const Fill &first, const Fill &second, const CmpRow<const Fill> &row)
{
    // Gives the report the number of bytes, or an empty text when there is no picture or the
    // picture has no source.
    const auto sizeOf = [](const IKBlipAtom *picture) {
        const auto bytes = picture ? const_cast<IKBlipAtom *>(picture)->source() : nullptr;
        return bytes ? QString::number(bytes->size()) : QString();
    };
    const IKBlipAtom *one = first.blip().blipAtom(), *other = second.blip().blipAtom();
    // isSameBlip decides and the sizes only illustrate, so two pictures of equal size but
    // different bytes can be reported as 2048->2048.
    return isSameBlip(one, other) ? KCmpDiffNode() : leaf(row.name, sizeOf(one), sizeOf(other));
}

/// Recolouring, light and artistic effects.
static KCmpDiffNode comparePictureEffects(const Fill &first, const Fill &second, const CmpRow<const Fill> &row)
{
    const Effects one = first.blip().effects(), other = second.blip().effects();
    // The lists are compared as a whole, but only their lengths are written. Two lists of one
    // effect each that are unequal give 1->1, which is still a difference.
    return one == other ? KCmpDiffNode() : leaf(row.name, QString::number(one.count()), QString::number(other.count()));
}

// Picture and EffectCount have functions of their own because they compare what lies within the
// blip. The other rows follow asStated, so a property stated by one fill only is held against what
// the other's getter returns.
static constexpr CmpRow<const Fill> kPicture[] = {
    { "Picture", comparePictures },
    { "IsStetched", asStated<&Fill::hasStretched, &Fill::isStretched> },
    { "Dpi", asStated<&Fill::hasBlipDpi, &Fill::blipDpi> },
    { "RotateWithShape", asStated<&Fill::hasRotateWithShape, &Fill::rotateWithShape> },
    { "SourceRect", asStated<&Fill::hasSourceRectangle, &Fill::sourceRectangle> },
    { "StretchRect", asStated<&Fill::hasStretchRectangle, &Fill::stretchRectangle> },
    { "TileHorizontalOffset", asStated<&Fill::hasTileHorizontalOffset, &Fill::tileHorizontalOffset> },
    { "TileVerticalOffset", asStated<&Fill::hasTileVerticalOffset, &Fill::tileVerticalOffset> },
    { "TileHorizontalRatio", asStated<&Fill::hasTileHorizontalRatio, &Fill::tileHorizontalRatio> },
    { "TileVerticalRatio", asStated<&Fill::hasTileVerticalRatio, &Fill::tileVerticalRatio> },
    { "TileFlip", asStated<&Fill::hasTileFlip, &Fill::tileFlip> },
    { "EffectCount", comparePictureEffects },
};
// The stops are compared without a has method: their number and content decide. The other rows
// follow asStated.
static constexpr CmpRow<const Fill> kGradient[] = {
    { "ShadeType", asStated<&Fill::hasShadeType, &Fill::shadeType> },
    { "RotateWithShape", asStated<&Fill::hasRotateWithShape, &Fill::rotateWithShape> },
    { "GradStopList", compareGradientStops },
    { "tileFlip", asStated<&Fill::hasTileFlip, &Fill::tileFlip> },
    { "PosFixedAngle", asStated<&Fill::hasLinearAngle, &Fill::linearAngle> },
    { "isAngleScaled", asStated<&Fill::hasAngleScaled, &Fill::isAngleScaled> },
    { "FocusRectangle", asStated<&Fill::hasFocusRectangle, &Fill::focusRectangle> },
};

template <> KCmpDiffNode KCmpFill::compare() const
{
    // Fills of two types have no table of rows in common, so the types alone are reported. From
    // here on the first fill's type stands for both, which the switch below relies on.
    if (first.type() != second.type())
        return compareInt(first.type(), second.type(), QStringLiteral("FillType"));
    const auto with = [this](const CmpRows<const Fill> &rows, const char *name) { return compareRows(first, second, rows, QLatin1String(name)); };
    switch (first.type()) {
    case FillSolid: return with(kSolid, "SolidFill");
    case FillPattern: return with(kPattern, "PatternFill");
    case FillPicture: return with(kPicture, "BlipFill");
    case FillGradient: return with(kGradient, "GradientFill");
    // Types without a table count as equal once the types match.
    default: return {};
    }
}

// ---------------------------------------------------------------------------------------------------------------- lines

static KCmpDiffNode compareLineFill(const Outline &first, const Outline &second, const CmpRow<const Outline> &row)
{
    const Fill one = first.fill(), other = second.fill();
    // With a fill on one line only, the result is named after the row; with none on either, it is
    // empty. The fills themselves are compared only when both exist, and the result then carries
    // the name that KCmpFill gives it, such as FillType for two types, and not that of the row.
    if (one.isNull() || other.isNull())
        return compareBool(!one.isNull(), !other.isNull(), QLatin1String(row.name));
    return KCmpFill { one, other }.compare();
}

static KCmpDiffNode compareDash(const Outline &first, const Outline &second, const CmpRow<const Outline> &row)
{
    // A dash type goes before custom dashes: once either line has one, custom dashes aren't looked
    // at. A dash type on the first line against a custom dash on the second gives just
    // HasDashType, true->false.
    if (first.hasDashType() || second.hasDashType())
        return asOptional<&Outline::hasDashType, &Outline::dashType>(first, second, row);
    // Neither line has a dash type here. If neither has a custom dash either, compareBool gets
    // false twice and returns an empty node; if only one has, HasCustomDash is the difference.
    // customDash() is read only when both have it.
    if (!first.hasCustomDash() || !second.hasCustomDash())
        return compareBool(first.hasCustomDash(), second.hasCustomDash(), QStringLiteral("HasCustomDash"));
    const DashLengths one = first.customDash(), other = second.customDash();
    if (one.size() != other.size())
        return compareInt(one.size(), other.size(), QStringLiteral("CustomDashNum"));
    KCmpDiffNode dash(QStringLiteral("CustomDash"));
    for (int i = 0; i < one.size(); ++i) {
        // Compared without a tolerance. Equal items are left out, so the report shows the two
        // lengths but not their position in the dash.
        if (one[i] != other[i])
            dash.addIfDiffers(leaf("CustomDashItem", QString::number(one[i]), QString::number(other[i])));
    }
    return dash;
}

static KCmpDiffNode compareJoin(const Outline &first, const Outline &second, const CmpRow<const Outline> &)
{
    // Also the way out when neither line has a join type: both values are false then, and the node
    // is empty.
    if (!first.hasJoinType() || !second.hasJoinType())
        return compareBool(first.hasJoinType(), second.hasJoinType(), QStringLiteral("HasJoinType"));
    if (first.joinType() != second.joinType())
        return compareInt(first.joinType(), second.joinType(), QStringLiteral("joinTypeNode"));
    // asOptional reads nothing but the name from its row, so the function can stay null as long as
    // this row goes nowhere else. A limit on one line only is reported as HasLineJoinTypeMiter.
    const CmpRow<const Outline> limit { "LineJoinTypeMiter", nullptr };
    // Both lines have the same join type by now, so testing the first is enough. For joins other
    // than miter the limit is ignored.
    return first.joinType() == JoinMiter ? asOptional<&Outline::hasMiterLimit, &Outline::miterLimit>(first, second, limit) : KCmpDiffNode();
}

// asOptional puts Has before these names when only one line states the property, so a row can show
// up in a report as Width or as HasWidth. Renaming a row changes both.
static constexpr CmpRow<const Outline> kAttribute[] = {
    { "EndingCap", asOptional<&Outline::hasEndingCap, &Outline::endingCap> },
    { "Alignment", asOptional<&Outline::hasAlignment, &Outline::alignment> },
    { "CompoundLine", asOptional<&Outline::hasCompoundLine, &Outline::compoundLine> },
    { "Width", asOptional<&Outline::hasWidth, &Outline::width> },
};
static constexpr CmpRow<const Outline> kHead[] = {
    { "HeadEndTye", asOptional<&Outline::hasHeadEnd, &Outline::headEndType> },
    { "HeadEndLength", asOptional<&Outline::hasHeadEndLength, &Outline::headEndLength> },
    { "HeadEndWidth", asOptional<&Outline::hasHeadEndWidth, &Outline::headEndWidth> },
};
static constexpr CmpRow<const Outline> kTail[] = {
    { "TailEndType", asOptional<&Outline::hasTailEnd, &Outline::tailEndType> },
    { "TailEndLength", asOptional<&Outline::hasTailEndLength, &Outline::tailEndLength> },
    { "TailEndWidth", asOptional<&Outline::hasTailEndWidth, &Outline::tailEndWidth> },
};
// asGroup takes the tables above as template arguments, which works because they are constants
// with static storage. They have to be declared before this table.
static constexpr CmpRow<const Outline> kLine[] = {
    { "Attribute", asGroup<kAttribute> },
    { "hasFill", compareLineFill },
    { "DashType", compareDash },
    { "JoinType", compareJoin },
    { "HeadEnd", asGroup<kHead> },
    { "TailEnd", asGroup<kTail> },
};

template <> KCmpDiffNode KCmpOutline::compare() const
{
    return compareRows(first, second, CmpRows<const Outline>(kLine), QStringLiteral("Outline"));
}

// -------------------------------------------------------------------------------------------------------------- effects

/// Which effects there are, and whether they are the same.
template <> KCmpDiffNode KCmpEffectList::compare() const
{
    KCmpDiffNode node(QStringLiteral("EffectList"));
    // The flags go through compareInt, so the report shows 1 and 0 here where compareBool would
    // give true and false.
    const auto addPresence = [&](const char *name, bool one, bool other) { node.addIfDiffers(compareInt(one, other, QLatin1String(name))); };
    addPresence("Blur", first.hasBlur(), second.hasBlur());
    addPresence("Glow", first.hasGlow(), second.hasGlow());
    addPresence("InnerShadow", first.hasInnerShadow(), second.hasInnerShadow());
    addPresence("OuterShadow", first.hasOuterShadow(), second.hasOuterShadow());
    addPresence("PresetShadow", first.hasPresetShadow(), second.hasPresetShadow());
    addPresence("Reflection", first.hasReflection(), second.hasReflection());
    addPresence("SoftEdges", first.hasSoftEdges(), second.hasSoftEdges());
    // The lists are compared as a whole only when they hold the same kinds of effects. A glow on
    // one side only is reported as Glow, 1->0, and Values is left out. Two glows that are unequal
    // get the fixed texts, since == doesn't tell which value differs.
    if (!node.differs && !(first == second))
        node.addIfDiffers(leaf("Values", QStringLiteral("unequal(can't get detail data)"), QStringLiteral("unequal")));
    return node;
}

// ---------------------------------------------------------------------------------------------------------------- forms

static KCmpDiffNode comparePath2DList(const CustomGeometry2D &first, const CustomGeometry2D &second)
{
    // Paths are paired by index below, so unequal counts end the comparison here. Past this point
    // an index below the first count is valid for both.
    if (first.pathCount() != second.pathCount())
        return compareInt(first.pathCount(), second.pathCount(), QStringLiteral("Path2DListCount"));
    // Both forms are built at one and the same size, without which their outlines couldn't be
    // compared.
    const QSizeF size(10, 10);
    const PathItemList one = first.buildPaths(size), other = second.buildPaths(size);
    const auto outlineOf = [](const PathItemList &items, int index) {
        // Items are found by the index they carry and not by their place in the list. A path
        // without an item gives an empty outline, so two such paths have equal outlines.
        const auto found = std::find_if(items.begin(), items.end(), [index](const PainterPathItem &item) { return item.index == index; });
        return found == items.end() ? QPainterPath() : found->path;
    };
    KCmpDiffNode list(QStringLiteral("Path2DList"));
    for (int i = 0; i < first.pathCount(); ++i) {
        const Path2D &a = *first.getPath(i), &b = *second.getPath(i);
        const KCmpDiffNode attributes = named("Attribute",
            { compareDouble(a.width(), b.width(), QStringLiteral("Width")), compareDouble(a.height(), b.height(), QStringLiteral("Height")),
                compareInt(a.fillMode(), b.fillMode(), QStringLiteral("FillMode")), compareBool(a.isStroked(), b.isStroked(), QStringLiteral("HasStroke")),
                compareBool(a.isExtrusionOk(), b.isExtrusionOk(), QStringLiteral("IsExtrusionOk")) });
        const bool isSame = outlineOf(one, i) == outlineOf(other, i);
        // A Path can hold Attribute, QPainterPath or both. Outlines are only tested for equality,
        // so the report has fixed texts in place of their points.
        list.addIfDiffers(named("Path",
            { attributes, isSame ? KCmpDiffNode() : leaf("QPainterPath", QStringLiteral("unequal(can't get detail data)"), QStringLiteral("unequal")) }));
    }
    return list;
}

static KCmpDiffNode compareAdjustValueList(const AdjustValues &first, const AdjustValues &second)
{
    // Two empty lists are equal; an empty one against a filled one gives HasAdjustValue,
    // false->true, and no items.
    if (first.empty() || second.empty())
        return compareBool(!first.empty(), !second.empty(), QStringLiteral("HasAdjustValue"));
    KCmpDiffNode list(QStringLiteral("AdjustValueList"));
    for (size_t i = 0; i < std::min(first.size(), second.size()); ++i) {
        const bool isSame = first[i].first == second[i].first;
        // Items are paired by position. The first part is only tested for equality and reported
        // with fixed texts, while the second goes through compareDouble, so a change from 50 to
        // 50.5 is no difference.
        list.addIfDiffers(named("AdjValListItem",
            { isSame ? KCmpDiffNode() : leaf("First", QStringLiteral("unequal(unknown how to get detail data)"), QStringLiteral("unequal")),
                compareDouble(first[i].second, second[i].second, QStringLiteral("second")) }));
    }
    return list;
}

template <> KCmpDiffNode KCmpGeometry::compare() const
{
    if (first.type() != second.type())
        return compareInt(first.type(), second.type(), QStringLiteral("GeometryType"));
    // The class of the data tells whether a geometry is custom; equal types alone don't settle it
    // for the code below.
    const auto *one = dynamic_cast<const CustomGeometry2D *>(first.data()), *other = dynamic_cast<const CustomGeometry2D *>(second.data());
    if (one && other)
        return named("CustomGeometry", { comparePath2DList(*one, *other) });
    // Just one of the casts has succeeded here, so the two are sure to differ and makeBoolDiff
    // needs no comparison. The pointers turn into true for the custom geometry and false for the
    // other.
    if (one || other)
        return makeBoolDiff(one, other, QStringLiteral("HasCustomGeometry"));
    // Neither geometry is custom and their types are equal, which leaves the adjust values to
    // compare.
    return named("PresetGeometry", { compareAdjustValueList(first.data()->adjustValues(), second.data()->adjustValues()) });
}

// ---------------------------------------------------------------------------------------------------------------- depth

static KCmpDiffNode compareRotation(const Rotation &first, const Rotation &second)
{
    // All three go through compareInt, so there is no tolerance: a difference of one unit is
    // reported.
    return named("Rotation", { compareInt(first.latitude, second.latitude, QStringLiteral("Latitude")), compareInt(first.longitude, second.longitude, QStringLiteral("Longitude")),
                                 compareInt(first.revolution, second.revolution, QStringLiteral("Revolution")) });
}

static KCmpDiffNode comparePoint(const Point3D &first, const Point3D &second, const char *name)
{
    return named(name, { compareDouble(first.x, second.x, QStringLiteral("X")), compareDouble(first.y, second.y, QStringLiteral("Y")),
                           compareDouble(first.z, second.z, QStringLiteral("Z")) });
}

static KCmpDiffNode compareCamera(const Scene3D &first, const Scene3D &second)
{
    // The camera type stands for the camera as a whole. If either scene lacks it, field of view,
    // zoom and rotation aren't compared, and if both lack it the node is empty.
    if (!first.hasCameraType() || !second.hasCameraType())
        return compareBool(first.hasCameraType(), second.hasCameraType(), QStringLiteral("hasCamera"));
    // The values are read only when both scenes have a field of view. Otherwise HasFOVA reports
    // one that only one scene has, and is empty when neither has any. Unlike a missing camera
    // type, this doesn't end the comparison.
    const bool hasField = first.hasFieldOfView() && second.hasFieldOfView();
    const KCmpDiffNode field = hasField ? compareInt(first.fieldOfView().value(), second.fieldOfView().value(), QStringLiteral("FOVA"))
                                        : compareBool(first.hasFieldOfView(), second.hasFieldOfView(), QStringLiteral("HasFOVA"));
    return named("Camera",
        { named("Attribute", { field, compareInt(first.cameraType(), second.cameraType(), QStringLiteral("PresetCameraType")),
                                 compareDouble(first.cameraZoom(), second.cameraZoom(), QStringLiteral("Zoom")) }),
            compareRotation(first.cameraRotation(), second.cameraRotation()) });
}

static KCmpDiffNode compareBackdrop(const Scene3D &first, const Scene3D &second)
{
    // Planes are read only when both scenes have one. Two scenes without a backdrop are equal.
    if (!first.hasBackdropPlane() || !second.hasBackdropPlane())
        return compareBool(first.hasBackdropPlane(), second.hasBackdropPlane(), QStringLiteral("hasBackdrop"));
    const BackdropPlane one = first.backdropPlane(), other = second.backdropPlane();
    return named("Backdrop", { comparePoint(one.anchor, other.anchor, "AnchorPoint"), comparePoint(one.normal, other.normal, "Normal"), comparePoint(one.up, other.up, "UpVector") });
}

static KCmpDiffNode compareLightRig(const Scene3D &first, const Scene3D &second)
{
    // As with the camera, one property stands for the whole: without a light type on both sides,
    // direction and rotation aren't compared.
    if (!first.hasLightType() || !second.hasLightType())
        return compareBool(first.hasLightType(), second.hasLightType(), QStringLiteral("HasLightRigNode"));
    return named("LightRig", { compareInt(first.lightDirection(), second.lightDirection(), QStringLiteral("Direction")),
                                 compareInt(first.lightType(), second.lightType(), QStringLiteral("RigPresetType")),
                                 compareRotation(first.lightRotation(), second.lightRotation()) });
}

template <> KCmpDiffNode KCmpScene3D::compare() const
{
    return named("Scene3D", { compareCamera(first, second), compareBackdrop(first, second), compareLightRig(first, second) });
}

static KCmpDiffNode compareBevel(const Bevel &first, const Bevel &second, const char *name)
{
    return named(name, { compareDouble(first.height, second.height, QStringLiteral("Height")), compareDouble(first.width, second.width, QStringLiteral("Width")),
                           compareInt(first.preset, second.preset, QStringLiteral("prstBevel")) });
}

template <> KCmpDiffNode KCmpShape3D::compare() const
{
    // Unlike the parts of a scene, these are read without asking whether they are stated, so each
    // takes part with whatever its getter returns. The same goes for the bevels and colours below.
    const KCmpDiffNode attributes = named("Attribute",
        { compareDouble(first.contourWidth(), second.contourWidth(), QStringLiteral("ContourW")),
            compareDouble(first.extrusionHeight(), second.extrusionHeight(), QStringLiteral("ExtrusionH")),
            compareInt(first.presetMaterialType(), second.presetMaterialType(), QStringLiteral("PrstMaterialType")),
            compareDouble(first.shapeDepth(), second.shapeDepth(), QStringLiteral("ShapeDepth")) });
    // KCmpColor names its node Color each time, so each of the two colours gets a group around it;
    // without the groups the report couldn't tell contour from extrusion.
    return named("Shape3D",
        { attributes, compareBevel(first.bottomBevel(), second.bottomBevel(), "BottomBevel"), compareBevel(first.topBevel(), second.topBevel(), "TopBevel"),
            named("ContourColor", { KCmpColor { first.contourColor(), second.contourColor() }.compare() }),
            named("ExtrusionColor", { KCmpColor { first.extrusionColor(), second.extrusionColor() }.compare() }) });
}

// --------------------------------------------------------------------------------------------------------------- styles

template <> KCmpDiffNode KCmpStyleReference::compare() const
{
    return named("styleReference", { compareUInt(first.index(), second.index(), QStringLiteral("index")), KCmpColor { first.color(), second.color() }.compare() });
}

template <> KCmpDiffNode KCmpShapeStyle::compare() const
{
    // KCmpStyleReference calls its node styleReference for every reference, so the name is
    // replaced to tell line, fill and effect apart. An equal node gets a name too, but
    // addIfDiffers looks at differs alone and still drops it.
    const auto reference = [](const char *name, const StyleMatrixReference &one, const StyleMatrixReference &other) {
        KCmpDiffNode node = KCmpStyleReference { one, other }.compare();
        node.name = QString::fromLatin1(name);
        return node;
    };
    const FontReference one = first.fontReference(), other = second.fontReference();
    // Line references with the indexes 1 and 2 and equal colours end up as
    // ShapeStyle\LineReference\index with 1->2. The font reference is put together in place, from
    // an index compared as an int and a colour.
    return named("ShapeStyle",
        { reference("LineReference", first.lineReference(), second.lineReference()), reference("FillReference", first.fillReference(), second.fillReference()),
            reference("EffectReference", first.effectReference(), second.effectReference()),
            named("FontReference", { compareInt(one.index(), other.index(), QStringLiteral("index")), KCmpColor { one.color(), other.color() }.compare() }) });
}
