// The groups of effects, size, text box and pictures as lists of fields.
#include "core/app/taskpane/format_fields.h"

#include "core/drawing/format_imp.h"
#include "core/drawing/gradients.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/text_face.h"
#include "core/layer/change_hints.h"
#include "core/paint/variant_image.h"
#include "core/text/text_formats.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_services.h"

#include <cmath>

using namespace drawing;
using F = KFormatField;
using Item = FormatItem;

namespace {

// Looks the text up in the translation context of KxFormattingTp. Callers in this file mark their
// literals with QT_TRANSLATE_NOOP for that same context; a literal marked for another one would
// not be found and would show untranslated.
QString step(const char *text)
{
    return KxFormattingTp::tr(text);
}

/// Colour fields keep the transparency that the old colour had.
Color keepOpacity(Color color, const Color &old)
{
    // An empty old colour has no opacity worth keeping, so the new colour stays as it was given.
    // Otherwise only the hue changes: with an old colour at opacity 0.4, a chosen opaque blue
    // comes back as blue at 0.4.
    if (!old.isEmpty())
        color.setOpacity(old.opacity());
    return color;
}

// --- Line

/// The line's colour: where there is none yet, a black line appears.
Fill visibleFill(const Outline &line)
{
    // Fields that need a fill to work on go through here, so that a line of type FillNone gets a
    // text-coloured solid fill to start from.
    return revealedFill(line.fill(), Fill(Color(Color::Text1)));
}

/// set changes the line that the item itself has, and may look at the one that shows.
F lineField(const char *label, F::Kind kind, QVariant (*get)(const Outline &), void (*set)(Outline &, const Outline &shown, const QVariant &),
    double min = 0, double max = 100, const QStringList &choices = {})
{
    // Reading takes the line that shows, so the control has a value even where the item has set
    // nothing itself.
    return { label, kind, [get](Item &item) { return get(item.line()); },
        [set](Item &item, const QVariant &value) {
            // The change starts from the item's own line. Starting from the shown one would write
            // values that merely show through into the item together with the one that was edited.
            Outline line = item.ownLine();
            const Outline shown = item.line();
            // Giving an invisible line a width or a dash also makes it visible. This has to run
            // before set: the setters for line type, colour and transparency replace the fill
            // afterwards, so choosing "No line" still ends without a fill.
            if (shown.fill().type() == FillNone)
                line.setFill(visibleFill(shown));
            set(line, shown, value);
            item.setLine(line);
        },
        min, max, choices };
}

/// Borders of cells have no ends, and their texts wrap and grow by themselves. Texts of the outline lie in no shape.
bool isOutsideOfTables(Item &item)
{
    // An item without a host counts as outside of tables, and the test for it comes first because
    // hasTable() needs a host. The arrow fields and, through notForCells, some text box fields use
    // this as their condition.
    return !item.host() || !item.host()->hasTable();
}

// Builds the list in the order in which the fields are declared, with the arrow fields at the end.
// Most choices are cast straight between index and enum, so their texts must stand in the order of
// the enum's values; a text put in between would shift the meaning of those after it.
std::vector<F> lineFields()
{
    // Choices are translated here, while the list is being built. Labels are just marked with
    // QT_TR_NOOP and handed on as plain literals.
    const auto tr = [](const char *text) { return KFormatFieldsContent::tr(text); };
    // Both ends of a line share these three lists. The index is cast to LineEndType, LineEndLength
    // or LineEndWidth, so index 0 of lengths has to be the enum's value 0, and so on.
    const QStringList ends { tr("None"), tr("Triangle"), tr("Stealth"), tr("Diamond"), tr("Oval"), tr("Open Arrow") };
    const QStringList lengths { tr("Short"), tr("Medium"), tr("Long") }, widths { tr("Narrow"), tr("Medium"), tr("Wide") };
    std::vector<F> fields {
        lineField(QT_TR_NOOP("&Line"), F::Choice,
            [](const Outline &line) { return QVariant(line.fill().type() == FillNone ? 0 : line.fill().type() == FillGradient ? 2 : 1); },
            [](Outline &line, const Outline &shown, const QVariant &value) {
                // The inverse of the reader above, which reports none as 0, a gradient as 2 and
                // other kinds of fill as 1. qBound keeps the index inside the table: -1 becomes 0
                // and 7 becomes 2.
                constexpr FillType types[] = { FillNone, FillSolid, FillGradient };
                line.setFill(converted(visibleFill(shown), types[qBound(0, value.toInt(), 2)]));
            },
            0, 0, { tr("No line"), tr("Solid line"), tr("Gradient line") }),
        lineField(QT_TR_NOOP("&Color"), F::Color, [](const Outline &line) { return QVariant::fromValue(line.fill().color()); },
            [](Outline &line, const Outline &shown, const QVariant &value) {
                // The fill is built anew from one colour, so a gradient on the line gives way to
                // it. The transparency comes from the line that shows, which may be set elsewhere
                // than on the item.
                line.setFill(Fill(keepOpacity(value.value<Color>(), shown.fill().color())));
            }),
        lineField(QT_TR_NOOP("&Transparency"), F::Percent, [](const Outline &line) { return QVariant(1 - line.fill().color().opacity()); },
            [](Outline &line, const Outline &shown, const QVariant &value) {
                // Works on a copy of the whole shown fill, so colour and kind of fill stay while
                // the transparency changes. The item then has that fill as its own.
                Fill fill = visibleFill(shown);
                Imp_Helper::_setTransparency(fill, qRound(100 - value.toDouble() * 100));
                line.setFill(fill);
            }),
        lineField(QT_TR_NOOP("&Width"), F::Points, [](const Outline &line) { return QVariant(line.width()); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setWidth(value.toDouble()); },
            0, 1584),
        lineField(QT_TR_NOOP("Co&mpound type"), F::Choice, [](const Outline &line) { return QVariant(int(line.compoundLine())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setCompoundLine(CompoundLine(value.toInt())); }, 0, 0,
            { tr("Simple"), tr("Double"), tr("Thick Thin"), tr("Thin Thick"), tr("Triple") }),
        lineField(QT_TR_NOOP("&Dash type"), F::Choice, [](const Outline &line) { return QVariant(int(line.dashType())); },
            [](Outline &line, const Outline &, const QVariant &value) {
                // A preset takes the place of a custom dash pattern. The custom one is removed as
                // well, so that the line does not carry two descriptions of its dashes.
                line.setDashType(LineDashType(value.toInt()));
                line.removeCustomDash();
            },
            0, 0,
            { tr("Solid"), tr("Round Dot"), tr("Dash"), tr("Long Dash"), tr("Dash Dot"), tr("Long Dash Dot"), tr("Long Dash Dot Dot"),
                tr("Short Dash"), tr("Square Dot"), tr("Short Dash Dot"), tr("Short Dash Dot Dot") }),
        lineField(QT_TR_NOOP("C&ap type"), F::Choice, [](const Outline &line) { return QVariant(int(line.endingCap())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setEndingCap(LineCap(value.toInt())); }, 0, 0, { tr("Flat"), tr("Round"), tr("Square") }),
        lineField(QT_TR_NOOP("&Join type"), F::Choice, [](const Outline &line) { return QVariant(int(line.joinType())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setJoinType(LineJoinType(value.toInt())); }, 0, 0, { tr("Miter"), tr("Round"), tr("Bevel") }),
        lineField(QT_TR_NOOP("&Begin arrow"), F::Choice, [](const Outline &line) { return QVariant(int(line.headEndType())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setHeadEndType(LineEndType(value.toInt())); }, 0, 0, ends),
        lineField(QT_TR_NOOP("Begin arrow length"), F::Choice, [](const Outline &line) { return QVariant(int(line.headEndLength())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setHeadEndLength(LineEndLength(value.toInt())); }, 0, 0, lengths),
        lineField(QT_TR_NOOP("Begin arrow width"), F::Choice, [](const Outline &line) { return QVariant(int(line.headEndWidth())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setHeadEndWidth(LineEndWidth(value.toInt())); }, 0, 0, widths),
        lineField(QT_TR_NOOP("&End arrow"), F::Choice, [](const Outline &line) { return QVariant(int(line.tailEndType())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setTailEndType(LineEndType(value.toInt())); }, 0, 0, ends),
        lineField(QT_TR_NOOP("End arrow length"), F::Choice, [](const Outline &line) { return QVariant(int(line.tailEndLength())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setTailEndLength(LineEndLength(value.toInt())); }, 0, 0, lengths),
        lineField(QT_TR_NOOP("End arrow width"), F::Choice, [](const Outline &line) { return QVariant(int(line.tailEndWidth())); },
            [](Outline &line, const Outline &, const QVariant &value) { line.setTailEndWidth(LineEndWidth(value.toInt())); }, 0, 0, widths),
    };
    // The number of entries from "Begin arrow" to "End arrow width". It must change when an arrow
    // field is added or removed, and those fields must stay last in the list.
    constexpr size_t ArrowFields = 6;
    // Counts back from the end: with 14 fields the condition goes to indices 8 to 13. A field
    // appended after the arrows would get it by mistake, and the first arrow field would lose it.
    for (size_t i = fields.size() - ArrowFields; i < fields.size(); ++i)
        fields[i].applies = isOutsideOfTables;
    return fields;
}

// --- Shadow. Inner and outer ones share their fields; a value given to a shape without a shadow makes an outer one.

struct Shadow {
    // One form for both kinds of shadow, so that a field needs a single reader and writer. The
    // initial values serve a shape that has no shadow yet. The order of the members matters,
    // because of() fills them by position.
    Color color { Color::PresetBlack };
    double blur = 50800, distance = 38100, scale = 1;
    PositiveFixedAngle direction = PositiveFixedAngle::fromDegree(45);
    // inner decides which effect putInto writes. present tells readers whether the values come
    // from the shape or are merely the defaults; putInto does not look at it.
    bool inner = false, present = false;

    // Looks for an outer shadow first, so a shape that has both kinds shows and changes the outer
    // one. Without either, the defaults come back with present still false.
    static Shadow of(const EffectList &effects)
    {
        Shadow shadow;
        // The default shadow is black at opacity 0.4, which the transparency field would give as 1
        // - 0.4 = 60 per cent once the shadow has been written.
        shadow.color.setOpacity(0.4);
        // The horizontal scale alone stands for the size; putInto carries the vertical one along
        // in proportion.
        if (const OuterShadowEffect *outer = effects.getOuterShadow())
            return { outer->color, outer->blurRadius, outer->distance, outer->horizontalScale, outer->direction, false, true };
        // Inner shadows have no scale here, so 1 fills the place. A size entered for one changes
        // this struct but is not written back, since the inner branch of putInto leaves scale out.
        if (const InnerShadowEffect *inner = effects.getInnerShadow())
            return { inner->color, inner->blurRadius, inner->distance, 1, inner->direction, true, true };
        return shadow;
    }
    // Writes the values back into the kind they came from. As of() leaves inner false when there
    // was no shadow, a first edit ends in the outer branch.
    void putInto(EffectList &effects) const
    {
        if (inner) {
            InnerShadowEffect &effect = effects.mutableInnerShadow();
            effect.color = color;
            effect.blurRadius = blur;
            effect.distance = distance;
            effect.direction = direction;
            // Leaves before the outer part, which would otherwise add a second shadow to the
            // shape.
            return;
        }
        OuterShadowEffect &effect = effects.mutableOuterShadow();
        effect.color = color;
        effect.blurRadius = blur;
        effect.distance = distance;
        effect.direction = direction;
        // Keeps the proportion of the two scales, and so must come before horizontalScale is
        // overwritten. With horizontal 1, vertical 0.5 and a new scale of 2, vertical becomes 0.5
        // / 1 * 2 = 1. A horizontal scale of 0 gives no proportion and would divide by zero, so
        // vertical then takes the new scale itself.
        effect.verticalScale = effect.horizontalScale ? effect.verticalScale / effect.horizontalScale * scale : scale;
        effect.horizontalScale = scale;
        // The alignment is the point from which an outer shadow is scaled. Centred, a larger or
        // smaller one spreads evenly to all sides. At scale 1 the alignment stays as it was.
        if (scale != 1)
            effect.alignment = AlignCenter;
    }
};

// Wraps reading and writing of one value around the Shadow struct. get and set are plain function
// pointers, so the lambdas given for them cannot capture anything.
F shadowField(const char *label, F::Kind kind, QVariant (*get)(const Shadow &), void (*set)(Shadow &, const QVariant &), double min = 0, double max = 100)
{
    return { label, kind,
        [get](Item &item) {
            const Shadow shadow = Shadow::of(item.effects());
            // Without a shadow the field has no value. Showing the defaults here would look as if
            // the shape had one.
            return shadow.present ? get(shadow) : QVariant();
        },
        [set](Item &item, const QVariant &value) {
            // Changes a copy of the whole list, so other effects of the shape, such as glow or
            // reflection, go back unchanged. Nothing reaches the item before setEffects.
            EffectList effects = item.effects();
            Shadow shadow = Shadow::of(effects);
            set(shadow, value);
            shadow.putInto(effects);
            item.setEffects(effects);
        },
        min, max, {}, FormatReach::AsSelected };
}

// Per cent fields exchange fractions while their limits are in per cent: 25 per cent transparency
// arrives as 0.25 and sets opacity 0.75, and a size from 1 to 200 means scales from 0.01 to 2. The
// angle ends at 359.9 because 360 would be the same direction as 0.
std::vector<F> shadowFields()
{
    return {
        shadowField(QT_TR_NOOP("&Color"), F::Color, [](const Shadow &s) { return QVariant::fromValue(s.color); },
            [](Shadow &s, const QVariant &value) { s.color = keepOpacity(value.value<Color>(), s.color); }),
        shadowField(QT_TR_NOOP("&Transparency"), F::Percent, [](const Shadow &s) { return QVariant(1 - s.color.opacity()); },
            [](Shadow &s, const QVariant &value) { s.color.setOpacity(1 - value.toDouble()); }),
        shadowField(QT_TR_NOOP("&Size"), F::Percent, [](const Shadow &s) { return QVariant(s.scale); },
            [](Shadow &s, const QVariant &value) { s.scale = value.toDouble(); }, 1, 200),
        shadowField(QT_TR_NOOP("&Blur"), F::Points, [](const Shadow &s) { return QVariant(s.blur); },
            [](Shadow &s, const QVariant &value) { s.blur = value.toDouble(); }),
        shadowField(QT_TR_NOOP("&Angle"), F::Degrees, [](const Shadow &s) { return QVariant(s.direction.degree()); },
            [](Shadow &s, const QVariant &value) { s.direction.setDegree(value.toDouble()); }, 0, 359.9),
        shadowField(QT_TR_NOOP("&Distance"), F::Points, [](const Shadow &s) { return QVariant(s.distance); },
            [](Shadow &s, const QVariant &value) { s.distance = value.toDouble(); }, 0, 200),
    };
}

// --- Effects that a shape has at most one of: a field reads one and makes it when it is missing.

template <class E>
F effectField(const char *label, F::Kind kind, const E *(EffectList::*get)() const, E &(EffectList::*edit)(), QVariant (*read)(const E &),
    void (*write)(E &, const QVariant &), double min = 0, double max = 100)
{
    // get and edit are pointers to members of EffectList, the one looking for the effect and the
    // other giving a reference to write through. One template thus serves reflection, glow and
    // soft edges.
    return { label, kind,
        [get, read](Item &item) {
            // The list is held in a variable because the effect's pointer leads into it and must
            // stay valid until read has run.
            const EffectList effects = item.effects();
            const E *effect = (effects.*get)();
            // A missing effect gives an empty value, not that of a default effect.
            return effect ? read(*effect) : QVariant();
        },
        [edit, write](Item &item, const QVariant &value) {
            EffectList effects = item.effects();
            // Where the effect is missing, the other values are the defaults of E, unless write
            // fills them in itself as the glow setters do.
            write((effects.*edit)(), value);
            item.setEffects(effects);
        },
        min, max, {}, FormatReach::AsSelected };
}

// Transparency is the complement of startOpacity and size is endPosition, both as fractions: a
// transparency of 0.3 is stored as startOpacity 0.7.
std::vector<F> reflectionFields()
{
    // Binds the two accessors for reflections and a lower limit of 0, so that the entries below
    // name just what differs.
    const auto field = [](const char *label, F::Kind kind, QVariant (*read)(const ReflectionEffect &), void (*write)(ReflectionEffect &, const QVariant &),
                           double max = 100) {
        return effectField<ReflectionEffect>(label, kind, &EffectList::getReflection, &EffectList::mutableReflection, read, write, 0, max);
    };
    return {
        field(QT_TR_NOOP("&Transparency"), F::Percent, [](const ReflectionEffect &e) { return QVariant(1 - e.startOpacity); },
            [](ReflectionEffect &e, const QVariant &value) { e.startOpacity = 1 - value.toDouble(); }),
        field(QT_TR_NOOP("&Size"), F::Percent, [](const ReflectionEffect &e) { return QVariant(e.endPosition); },
            [](ReflectionEffect &e, const QVariant &value) {
                e.endPosition = value.toDouble();
                // A reflection stands upside down, which takes a negative vertical scale. Going
                // through abs makes the step repeatable: 1 becomes -1, and -1 stays -1 when the
                // size is changed again, where a bare minus would flip it back.
                e.verticalScale = -std::abs(e.verticalScale);
            }),
        field(QT_TR_NOOP("&Blur"), F::Points, [](const ReflectionEffect &e) { return QVariant(e.blurRadius); },
            [](ReflectionEffect &e, const QVariant &value) { e.blurRadius = value.toDouble(); }),
        field(QT_TR_NOOP("&Distance"), F::Points, [](const ReflectionEffect &e) { return QVariant(e.distance); },
            [](ReflectionEffect &e, const QVariant &value) { e.distance = value.toDouble(); }),
    };
}

// A glow needs both a colour and a radius to be seen. Colour and size therefore each supply the
// other one if it is missing, so that either can be entered first.
std::vector<F> glowFields()
{
    const auto field = [](const char *label, F::Kind kind, QVariant (*read)(const GlowEffect &), void (*write)(GlowEffect &, const QVariant &),
                           double max = 100) {
        return effectField<GlowEffect>(label, kind, &EffectList::getGlow, &EffectList::mutableGlow, read, write, 0, max);
    };
    return {
        field(QT_TR_NOOP("&Color"), F::Color, [](const GlowEffect &e) { return QVariant::fromValue(e.color); },
            [](GlowEffect &e, const QVariant &value) {
                e.color = keepOpacity(value.value<Color>(), e.color);
                // With a radius of 0 the chosen colour would have nothing to show on. A radius
                // that is already there stays.
                if (!e.radius)
                    e.radius = 101600;
            }),
        field(QT_TR_NOOP("&Size"), F::Points, [](const GlowEffect &e) { return QVariant(e.radius); },
            [](GlowEffect &e, const QVariant &value) {
                e.radius = value.toDouble();
                // A new glow may have no colour yet; the first accent colour of the theme then
                // takes its place. An existing colour and its opacity are left alone.
                if (e.color.isEmpty())
                    e.color = Color(Color::Accent1);
            },
            150),
        field(QT_TR_NOOP("&Transparency"), F::Percent, [](const GlowEffect &e) { return QVariant(1 - e.color.opacity()); },
            [](GlowEffect &e, const QVariant &value) {
                // The colour has to be there before the opacity is set on it, hence this order.
                if (e.color.isEmpty())
                    e.color = Color(Color::Accent1);
                e.color.setOpacity(1 - value.toDouble());
            }),
    };
}

std::vector<F> softEdgeFields()
{
    // The radius is the single value of this effect, so the group is a list of one field, with the
    // default limits of 0 to 100.
    return { effectField<SoftEdgesEffect>(QT_TR_NOOP("&Size"), F::Points, &EffectList::getSoftEdges, &EffectList::mutableSoftEdges,
        [](const SoftEdgesEffect &e) { return QVariant(e.radius); }, [](SoftEdgesEffect &e, const QVariant &value) { e.radius = value.toDouble(); }) };
}

// --- 3-D

F shape3D(const char *label, F::Kind kind, QVariant (*get)(const Shape3D &), void (*set)(Shape3D &, const QVariant &), double max = 100,
    const QStringList &choices = {})
{
    // A copy of the 3-D format is changed in one point and handed back whole, so bevels, depth and
    // material survive a change of the contour. The lower limit is 0 for fields made here.
    return { label, kind, [get](Item &item) { return get(item.shape3D()); },
        [set](Item &item, const QVariant &value) {
            Shape3D shape = item.shape3D();
            set(shape, value);
            item.setShape3D(shape);
        },
        0, max, choices };
}

F scene3D(const char *label, F::Kind kind, QVariant (*get)(const Scene3D &), void (*set)(Scene3D &, const QVariant &), double max = 100,
    const QStringList &choices = {})
{
    // Same round trip as in shape3D, but for camera and light, and with the reach AsSelected. get
    // and set are plain function pointers here too.
    return { label, kind, [get](Item &item) { return get(item.scene()); },
        [set](Item &item, const QVariant &value) {
            Scene3D scene = item.scene();
            set(scene, value);
            item.setScene(scene);
        },
        0, max, choices, FormatReach::AsSelected };
}

/// "threePt" as people read it.
QString spoken(const char *name)
{
    // Puts a space before capitals other than the first letter, then lowers everything but that
    // first letter: "threePt" becomes "Three pt". The name must not be null, and an empty one
    // gives an empty text. The result does not go through translation.
    QString text;
    for (const char *c = name; *c; ++c) {
        if (c != name && *c >= 'A' && *c <= 'Z')
            text += QLatin1Char(' ');
        text += c == name ? QChar(QLatin1Char(*c)).toUpper() : QChar(QLatin1Char(*c)).toLower();
    }
    return text;
}

/// The first choice is "None": no bevel.
template <bool Top>
std::vector<F> bevelFields(const QStringList &kinds)
{
    // Top is a template parameter, so each side gets its own set of lambdas, with the choice
    // between the two bevels made at compile time.
    const auto bevel = [](const Shape3D &shape) { return Top ? shape.topBevel() : shape.bottomBevel(); };
    // A bevel of width 0 counts as none. Setting the width to 0 thus makes the choice show "None"
    // and the height read 0, and the next change starts from a default Bevel instead of the stored
    // one.
    const auto present = [](const Shape3D &shape) { return Top ? shape.hasTopBevel() && shape.topBevel().width > 0 : shape.hasBottomBevel() && shape.bottomBevel().width > 0; };
    const auto put = [](Shape3D &shape, const Bevel &value) { Top ? shape.setTopBevel(value) : shape.setBottomBevel(value); };
    return {
        { Top ? QT_TR_NOOP("&Top bevel") : QT_TR_NOOP("&Bottom bevel"), F::Choice,
            [=](Item &item) {
                const Shape3D shape = item.shape3D();
                // Choice 0 is "None", so presets are moved up by one: preset 2 is shown as choice
                // 3, and the setter takes 3 - 1 = 2 back.
                return QVariant(present(shape) ? int(bevel(shape).preset) + 1 : 0);
            },
            [=](Item &item, const QVariant &value) {
                Shape3D shape = item.shape3D();
                if (value.toInt() == 0) {
                    // Removes the bevel from the format, rather than storing one without width.
                    Top ? shape.removeTopBevel() : shape.removeBottomBevel();
                } else {
                    // Another preset keeps the width and height of a bevel that is there;
                    // otherwise both come from the default Bevel.
                    Bevel kept = present(shape) ? bevel(shape) : Bevel();
                    kept.preset = PresetBevelType(value.toInt() - 1);
                    put(shape, kept);
                }
                item.setShape3D(shape);
            },
            0, 0, kinds },
        { QT_TR_NOOP("Width"), F::Points,
            [=](Item &item) {
                const Shape3D shape = item.shape3D();
                return QVariant(present(shape) ? bevel(shape).width : 0.0);
            },
            [=](Item &item, const QVariant &value) {
                Shape3D shape = item.shape3D();
                // A width entered for a shape without a bevel creates one, with preset and height
                // from the default Bevel.
                Bevel changed = present(shape) ? bevel(shape) : Bevel();
                changed.width = value.toDouble();
                put(shape, changed);
                item.setShape3D(shape);
            },
            0, 1584 },
        { QT_TR_NOOP("Height"), F::Points,
            [=](Item &item) {
                const Shape3D shape = item.shape3D();
                return QVariant(present(shape) ? bevel(shape).height : 0.0);
            },
            [=](Item &item, const QVariant &value) {
                Shape3D shape = item.shape3D();
                // Starts from the default Bevel under the same condition as the width field, so a
                // height can also be entered first.
                Bevel changed = present(shape) ? bevel(shape) : Bevel();
                changed.height = value.toDouble();
                put(shape, changed);
                item.setShape3D(shape);
            },
            0, 1584 },
    };
}

// Joins top bevel, bottom bevel and the remaining fields in this order, which is the order of the
// resulting list. Material and lighting are cast between index and enum, so their texts must
// follow the order of the enum's values.
std::vector<F> format3DFields()
{
    const auto tr = [](const char *text) { return KFormatFieldsContent::tr(text); };
    const QStringList bevels { tr("None"), tr("Angle"), tr("Art Deco"), tr("Circle"), tr("Convex"), tr("Cool Slant"), tr("Cross"), tr("Divot"),
        tr("Hard Edge"), tr("Relaxed Inset"), tr("Riblet"), tr("Slope"), tr("Soft Round") };
    // The names end with a null pointer, which stops the loop. A name's position becomes the value
    // of LightRigType, so none may be skipped or sorted.
    QStringList lights;
    for (const char *const *name = lightRigNames(); *name; ++name)
        lights.append(spoken(*name));
    std::vector<F> fields = bevelFields<true>(bevels);
    // The temporary list lives until the loop ends, so its fields can be moved out instead of
    // copied.
    for (F &field : bevelFields<false>(bevels))
        fields.push_back(std::move(field));
    const std::vector<F> rest {
        shape3D(QT_TR_NOOP("&Depth color"), F::Color, [](const Shape3D &s) { return QVariant::fromValue(s.extrusionColor()); },
            [](Shape3D &s, const QVariant &value) { s.setExtrusionColor(value.value<Color>()); }),
        shape3D(QT_TR_NOOP("Depth"), F::Points, [](const Shape3D &s) { return QVariant(s.extrusionHeight()); },
            [](Shape3D &s, const QVariant &value) { s.setExtrusionHeight(value.toDouble()); }, 1584),
        shape3D(QT_TR_NOOP("&Contour color"), F::Color, [](const Shape3D &s) { return QVariant::fromValue(s.contourColor()); },
            [](Shape3D &s, const QVariant &value) { s.setContourColor(value.value<Color>()); }),
        shape3D(QT_TR_NOOP("Contour"), F::Points, [](const Shape3D &s) { return QVariant(s.contourWidth()); },
            [](Shape3D &s, const QVariant &value) { s.setContourWidth(value.toDouble()); }, 1584),
        shape3D(QT_TR_NOOP("&Material"), F::Choice, [](const Shape3D &s) { return QVariant(int(s.presetMaterialType())); },
            [](Shape3D &s, const QVariant &value) { s.setPresetMaterialType(PresetMaterialType(value.toInt())); }, 0,
            { tr("Clear"), tr("Dark Edge"), tr("Flat"), tr("Matte (old)"), tr("Metal (old)"), tr("Plastic (old)"), tr("Wireframe"), tr("Matte"),
                tr("Metal"), tr("Plastic"), tr("Powder"), tr("Soft Edge"), tr("Soft Metal"), tr("Translucent Powder"), tr("Warm Matte") }),
        scene3D(QT_TR_NOOP("&Lighting"), F::Choice, [](const Scene3D &s) { return QVariant(int(s.lightType())); },
            [](Scene3D &s, const QVariant &value) { s.setLightType(LightRigType(value.toInt())); }, 0, lights),
        scene3D(QT_TR_NOOP("Light &angle"), F::Degrees, [](const Scene3D &s) { return QVariant(double(s.lightRotation().revolution) / Angle::PerDegree); },
            [](Scene3D &s, const QVariant &value) {
                // Takes the whole rotation of the light and replaces just the revolution, so
                // latitude and longitude stay. The stored number counts parts of a degree, and the
                // reader divides it by Angle::PerDegree as a double to keep fractions.
                Rotation rotation = s.lightRotation();
                rotation.revolution = PositiveFixedAngle::fromDegree(value.toDouble());
                s.setLightRotation(rotation);
            },
            359.9),
    };
    fields.insert(fields.end(), rest.begin(), rest.end());
    return fields;
}

// The axis is a template parameter because scene3D takes plain function pointers: a lambda that
// captured the axis would not convert to one.
template <int Rotation::*Axis>
F cameraAngle(const char *label)
{
    return scene3D(label, F::Degrees, [](const Scene3D &s) { return QVariant(double(s.cameraRotation().*Axis) / Angle::PerDegree); },
        [](Scene3D &s, const QVariant &value) {
            // The three axes are stored together; reading the rotation first keeps the other two
            // when one is edited.
            Rotation rotation = s.cameraRotation();
            rotation.*Axis = PositiveFixedAngle::fromDegree(value.toDouble());
            s.setCameraRotation(rotation);
        },
        359.9);
}

// X turns the longitude, Y the latitude and Z the revolution of the camera. The distance from the
// ground belongs to the shape's own 3-D format and not to the scene, hence shape3D for that one
// field.
std::vector<F> rotation3DFields()
{
    return {
        cameraAngle<&Rotation::longitude>(QT_TR_NOOP("&X rotation")),
        cameraAngle<&Rotation::latitude>(QT_TR_NOOP("&Y rotation")),
        cameraAngle<&Rotation::revolution>(QT_TR_NOOP("&Z rotation")),
        scene3D(QT_TR_NOOP("&Perspective"), F::Degrees, [](const Scene3D &s) { return QVariant(s.fieldOfView().degree()); },
            [](Scene3D &s, const QVariant &value) {
                // The angle decides the kind of camera: 45 gives the frontal perspective camera, 0
                // the orthographic one, which has no perspective. A different camera preset that
                // was set before is replaced either way.
                s.setCameraType(value.toDouble() > 0 ? CameraPerspectiveFront : CameraOrthographicFront);
                s.setFieldOfView(PositiveFixedAngle::fromDegree(value.toDouble()));
            },
            120),
        shape3D(QT_TR_NOOP("&Distance from ground"), F::Points, [](const Shape3D &s) { return QVariant(s.shapeDepth()); },
            [](Shape3D &s, const QVariant &value) { s.setShapeDepth(value.toDouble()); }, 4000),
    };
}

// --- Size

/// The other side follows where the ratio is locked.
HRESULT setSide(AbstractShape *shape, bool height, double length)
{
    // The lock comes as a number in a QVariant, where anything but 0 means locked.
    QVariant isLocked;
    Shape_Imp::_get_LockAspectRatio(shape, isLocked);
    // The size is read before either side is written. Read after the first change, it would no
    // longer give the old proportion.
    const QSizeF size = seenPlace(*shape).size();
    const double own = height ? size.height() : size.width(), other = height ? size.width() : size.height();
    // For a shape 200 wide and 100 high, a new height of 50 gives the width 200 * 50 / 100 = 100.
    // A side of length 0 has no ratio to keep and would divide by zero, so then just the requested
    // side is set.
    if (isLocked.toInt() && own > 0)
        (height ? Shape_Imp::_put_ShapeWidth : Shape_Imp::_put_ShapeHeight)(shape, other * length / own);
    return (height ? Shape_Imp::_put_ShapeHeight : Shape_Imp::_put_ShapeWidth)(shape, length);
}

// Gives setSide the signature that placeField expects. The side is a template parameter since a
// plain function pointer cannot carry it along.
template <bool Height>
HRESULT putSide(AbstractShape *shape, const QVariant &value)
{
    return setSide(shape, Height, value.toDouble());
}

// Adapts getters and setters that work on a shape and return an HRESULT. A getter that fails
// leaves the field without a value.
F placeField(const char *label, F::Kind kind, HRESULT (*get)(AbstractShape *, QVariant &), HRESULT (*set)(AbstractShape *, const QVariant &), double min,
    double max)
{
    return { label, kind,
        [get](Item &item) {
            QVariant value;
            return SUCCEEDED(get(item.shape(), value)) ? value : QVariant();
        },
        [set](Item &item, const QVariant &value) { set(item.shape(), value); }, min, max };
}

// Looks at the shape's picture property, so a shape that is merely filled with a picture does not
// count. Items without a shape give false. It is the condition for the scale fields and for the
// relative size.
bool isPicture(Item &item)
{
    return item.shape() && item.shape()->pictureProp().blip().blipAtom() != nullptr;
}

/// Per cent of the picture's own size; shapes have none of their own.
F scaleField(const char *label, bool height)
{
    // The natural length is that of the part left by cropping: an image 1000 wide, cropped by 0.1
    // on the left and 0.2 on the right, counts as 700. At a width of 1400 the shape is then at
    // 2.0, or 200 per cent.
    const auto own = [height](Item &item) {
        // The blip is kept in a variable while the pointer to its atom is in use.
        const Blip blip = item.shape()->pictureProp().blip();
        const IKBlipAtom *atom = blip.blipAtom();
        // Without a picture the length is 0, which both lambdas below take as "no scale": the
        // reader gives an empty value and the setter does nothing.
        if (!atom)
            return 0.0;
        const zpt::VariantImage image = atom->image();
        const RelativeRectangle crop = item.shape()->pictureProp().sourceRectangle();
        return height ? image.heightIn(zpt::LengthUnit::Emu) * (1 - crop.top - crop.bottom)
                      : image.widthIn(zpt::LengthUnit::Emu) * (1 - crop.left - crop.right);
    };
    return { label, F::Percent,
        [=](Item &item) {
            const double natural = own(item);
            const QSizeF extents = seenPlace(*item.shape()).size();
            // The test also keeps the division from running with a length of 0, as happens when
            // cropping leaves nothing over.
            return natural > 0 ? QVariant((height ? extents.height() : extents.width()) / natural) : QVariant();
        },
        [=](Item &item, const QVariant &value) {
            const double natural = own(item);
            // Goes through setSide, so a locked ratio makes the other side follow here as well.
            // With a natural width of 700, a scale of 0.5 asks for 350.
            if (natural > 0)
                setSide(item.shape(), height, natural * value.toDouble());
        },
        1, 400, {}, FormatReach::Members, isPicture };
}

// The fields in more come after the common ones, which lets a caller extend the group without
// repeating them. The rotation accepts up to ten full turns in either direction.
std::vector<F> sizeFields(const std::vector<F> &more)
{
    std::vector<F> fields {
        placeField(
            QT_TR_NOOP("H&eight"), F::Length, Shape_Imp::_get_ShapeHeight, putSide<true>, 0, 142.24),
        placeField(QT_TR_NOOP("Wi&dth"), F::Length, Shape_Imp::_get_ShapeWidth, putSide<false>, 0, 142.24),
        placeField(QT_TR_NOOP("Ro&tation"), F::Degrees, Shape_Imp::_get_ShapeRotation, Shape_Imp::_put_ShapeRotation,
            -3600, 3600),
        scaleField(QT_TR_NOOP("Scale &height"), true),
        scaleField(QT_TR_NOOP("Scale &width"), false),
        { QT_TR_NOOP("Lock &aspect ratio"), F::Check,
            [](Item &item) {
                QVariant value;
                Shape_Imp::_get_LockAspectRatio(item.shape(), value);
                return QVariant(value.toInt() != 0);
            },
            [](Item &item, const QVariant &value) {
                // Yes is written as -1, the way Office's object model does it. The readers here
                // and in setSide therefore test for non-zero and not for 1.
                Shape_Imp::_put_LockAspectRatio(item.shape(), value.toBool() ? -1 : 0);
            } },
        { QT_TR_NOOP("&Relative to original picture size"), F::Check,
            [](Item &item) { return QVariant(item.shape()->preferRelativeResize()); },
            [](Item &item, const QVariant &value) { item.shape()->setPreferRelativeRisize(value.toBool()); }, 0, 0, {}, FormatReach::Members, isPicture },
    };
    fields.insert(fields.end(), more.begin(), more.end());
    return fields;
}

// --- Text box

template <class Get, class Set>
F frameField(const char *label, F::Kind kind, Get get, Set set, double min = 0, double max = 100, const QStringList &choices = {})
{
    // Get and Set are template types because the getters return int, double or bool; the QVariant
    // is made here.
    return { label, kind,
        [get](Item &item) {
            const AbstractTextFrameProperty *frame = item.textBox(false);
            // An item without a text box gives an empty value.
            return frame ? QVariant(get(*frame)) : QVariant();
        },
        [set](Item &item, const QVariant &value) {
            // The change goes through changeTextBox. Where what it returns is no
            // AbstractTextFrame, or the frame has no visual, the fitting below is left out.
            auto *own = dynamic_cast<AbstractTextFrame *>(changeTextBox(item, [&](AbstractTextFrameProperty &frame) { set(frame, value); }));
            if (AbstractTextframeVisual *text = own ? own->textVisual() : nullptr)
                text->autoFit(0);
        },
        min, max, choices };
}

/// A cell that its margins leave no room for text grows.
void makeRoom(AbstractTextFrameProperty &box)
{
    // Follows the setter for the left or right margin, so the frame already has its new value
    // here. Properties that do not belong to a real frame are left alone.
    if (auto *frame = dynamic_cast<AbstractTextFrame *>(&box))
        frame->SetTextBoxPad({ -1, -1, -1, -1 });
}

// Has to follow setColumn, so that the text is dealt with under the new number of columns. Does
// nothing for properties that are no AbstractTextFrame.
void beginColumns(AbstractTextFrameProperty &box)
{
    if (auto *frame = dynamic_cast<AbstractTextFrame *>(&box))
        txTurnColumns(frame->ensureTextStream());
}

// Takes the field by value, replaces its condition and hands it back, so it can be wrapped around
// an entry in the list. A condition set earlier would be lost.
F notForCells(F field)
{
    field.applies = isOutsideOfTables;
    return field;
}

// Alignment, direction and margins are offered for cells too; autofit, wrapping and columns go
// through notForCells. A stored column count below 1 is shown as 1, the lowest that the field
// accepts.
std::vector<F> textBoxFields()
{
    using P = AbstractTextFrameProperty;
    const auto tr = [](const char *text) { return KFormatFieldsContent::tr(text); };
    return {
        frameField(QT_TR_NOOP("&Vertical alignment"), F::Choice,
            [](const P &p) { return qMin(2, int(p.textAnchorType())) + (p.textAnchorCenter() ? 3 : 0); },
            [](P &p, const QVariant &value) {
                // The six choices combine an anchor with centring: the first three are not
                // centred, the last three are. "Middle Centered" is 4, so the anchor is 4 % 3 = 1
                // and centring is on. Reading gives 1 + 3 = 4 again, with anchors above 2 shown as
                // bottom.
                p.setTextAnchorType(TextAnchoringType(value.toInt() % 3));
                p.setTextAnchorCenter(value.toInt() >= 3);
            },
            0, 0, { tr("Top"), tr("Middle"), tr("Bottom"), tr("Top Centered"), tr("Middle Centered"), tr("Bottom Centered") }),
        frameField(QT_TR_NOOP("Te&xt direction"), F::Choice, [](const P &p) { return int(p.verticalType()); },
            [](P &p, const QVariant &value) { p.setVerticalType(TextVerticalType(value.toInt())); }, 0, 0,
            { tr("Horizontal"), tr("Rotate all text 90\u00B0"), tr("Rotate all text 270\u00B0"), tr("Stacked"), tr("Vertical (East Asian)"),
                tr("Vertical (Mongolian)"), tr("Stacked right-to-left") }),
        notForCells(frameField(QT_TR_NOOP("&Autofit"), F::Choice, [](const P &p) { return int(p.autoFit()); },
            [](P &p, const QVariant &value) { p.setAutoFit(TextAutoFit(value.toInt())); }, 0, 0,
            { tr("Do not Autofit"), tr("Shrink text on overflow"), tr("Resize shape to fit text") })),
        frameField(QT_TR_NOOP("&Left margin"), F::Length, [](const P &p) { return double(p.textInsetLeft()); },
            [](P &p, const QVariant &value) { p.setTextInsetLeft(value.toInt()); makeRoom(p); }, 0, 55.87),
        frameField(QT_TR_NOOP("&Right margin"), F::Length, [](const P &p) { return double(p.textInsetRight()); },
            [](P &p, const QVariant &value) { p.setTextInsetRight(value.toInt()); makeRoom(p); }, 0, 55.87),
        frameField(QT_TR_NOOP("&Top margin"), F::Length, [](const P &p) { return double(p.textInsetTop()); },
            [](P &p, const QVariant &value) { p.setTextInsetTop(value.toInt()); }, 0, 55.87),
        frameField(QT_TR_NOOP("&Bottom margin"), F::Length, [](const P &p) { return double(p.textInsetBottom()); },
            [](P &p, const QVariant &value) { p.setTextInsetBottom(value.toInt()); }, 0, 55.87),
        notForCells(frameField(QT_TR_NOOP("&Wrap text in shape"), F::Check, [](const P &p) { return p.textWrap() == TextWrapEnum::Square; },
            [](P &p, const QVariant &value) { p.setTextWrap(value.toBool() ? TextWrapEnum::Square : TextWrapEnum::None); })),
        notForCells(frameField(QT_TR_NOOP("&Columns"), F::Number, [](const P &p) { return qMax(1, p.column()); },
            [](P &p, const QVariant &value) { p.setColumn(value.toInt()); beginColumns(p); }, 1, 16)),
        notForCells(frameField(QT_TR_NOOP("Column &spacing"), F::Length, [](const P &p) { return double(p.columnSpacing()); },
            [](P &p, const QVariant &value) { p.setColumnSpacing(value.toInt()); }, 0, 40.6)),
    };
}

// These fields call item.shape() without a test, so the items they are used on must have a shape.
std::vector<F> altTextFields()
{
    return {
        { QT_TR_NOOP("&Title"), F::Text, [](Item &item) { return QVariant(item.shape()->title()); },
            [](Item &item, const QVariant &value) {
                item.shape()->setTitle(value.toString());
                // The setter is followed by an explicit notification, so that those who watch the
                // model learn of the new title.
                item.shape()->notifyModelChanged(ChangeHint::Name);
            } },
        { QT_TR_NOOP("&Description"), F::Paragraph, [](Item &item) { return QVariant(item.shape()->description()); },
            [](Item &item, const QVariant &value) {
                item.shape()->setDescription(value.toString());
                // The description is announced with the same hint as the title.
                item.shape()->notifyModelChanged(ChangeHint::Name);
            } },
    };
}

// --- Pictures. A picture shape keeps its picture apart from its fill; other shapes may be filled with one.

template <class Get, class Set>
F pictureField(const char *label, F::Kind kind, Get get, Set set, double min = 0, double max = 100, const QStringList &choices = {})
{
    // Decides where the picture is found: in the picture property of a picture shape, otherwise in
    // the fill, also for items without a shape. Reader and setter share it, so both look at the
    // same place.
    const auto read = [](Item &item) { return item.shape() && item.shape()->isPicture() ? item.shape()->pictureProp() : item.fill(); };
    return { label, kind, [=](Item &item) { return QVariant(get(read(item).blip().effects())); },
        [=](Item &item, const QVariant &value) {
            // A copy of the fill is changed in its picture effects alone; the picture and its
            // other settings go back as they were.
            Fill fill = read(item);
            set(fill.mutableBlip().mutableEffects(), value);
            // The same test as in read, the other way round: the fill must return to where it was
            // taken from, or a picture shape would get its picture as a fill as well.
            if (!item.shape() || !item.shape()->isPicture()) {
                item.setFill(fill);
                return;
            }
            item.shape()->setPicture(fill);
            // setPicture is called on the shape directly and not through the item, so the change
            // is announced here.
            item.shape()->notifyModelChanged(ChangeHint::Fill);
        },
        min, max, choices };
}

// Brightness and contrast live in one LuminanceEffect, and a missing one reads as 0 for both. The
// colour choice counts from PictureColors::Automatic, so its index is the enum value minus that
// one, and the four texts must follow the enum's order.
std::vector<F> correctionFields()
{
    const auto tr = [](const char *text) { return KFormatFieldsContent::tr(text); };
    // Makes a new effect from the old one, so the value not being edited survives: with brightness
    // 0.2 and contrast 0.1, a new brightness of 0.4 leaves the contrast at 0.1. The caller passes
    // the new object on to replaceFirst.
    const auto luminance = [](Effects &effects) {
        const auto *old = effects.find<LuminanceEffect>();
        return old ? new LuminanceEffect(*old) : new LuminanceEffect;
    };
    return {
        pictureField(QT_TR_NOOP("&Brightness"), F::Percent,
            [](const Effects &effects) { return effects.find<LuminanceEffect>() ? effects.find<LuminanceEffect>()->brightness : 0.0; },
            [=](Effects &effects, const QVariant &value) {
                LuminanceEffect *effect = luminance(effects);
                effect->brightness = value.toDouble();
                effects.replaceFirst(effect);
            },
            -100, 100),
        pictureField(QT_TR_NOOP("&Contrast"), F::Percent,
            [](const Effects &effects) { return effects.find<LuminanceEffect>() ? effects.find<LuminanceEffect>()->contrast : 0.0; },
            [=](Effects &effects, const QVariant &value) {
                LuminanceEffect *effect = luminance(effects);
                effect->contrast = value.toDouble();
                effects.replaceFirst(effect);
            },
            -100, 100),
        pictureField(QT_TR_NOOP("C&olor"), F::Choice,
            [](const Effects &effects) { return int(pictureColors(effects)) - int(PictureColors::Automatic); },
            [](Effects &effects, const QVariant &value) { setPictureColors(effects, PictureColors(value.toInt() + int(PictureColors::Automatic))); }, 0,
            0, { tr("Automatic"), tr("Grayscale"), tr("Black and White"), tr("Washout") }),
    };
}

/// How much of the picture lies outside of its frame, on each side.
std::vector<F> cropFields()
{
    // The readers and writers are plain functions on a PictureCrop, which holds the rectangles of
    // frame and picture. The lambdas here add the way from the shape and back.
    const auto side = [](const char *label, double (*read)(const PictureCrop &), void (*write)(PictureCrop &, double)) {
        constexpr double Furthest = 142.24;
        return F { label, F::Length,
            [=](Item &item) { return hasPicture(item.shape()) ? QVariant(read(PictureCrop(item.shape()))) : QVariant(); },
            [=](Item &item, const QVariant &value) {
                // Matches the reader, which gives no value for shapes without a picture.
                if (!hasPicture(item.shape()))
                    return;
                // The crop is worked out from the shape, changed in one edge and stored back.
                // Without store the shape would not see the change.
                PictureCrop crop(item.shape());
                write(crop, value.toDouble());
                crop.store(item.shape());
            },
            -Furthest, Furthest };
    };
    using Crop = PictureCrop;
    // Distances count inwards from the picture's edge, so the signs differ by side. With a picture
    // from 100 to 500, a value of 50 puts the frame's left edge at 150 and its right one at 450.
    // The writers move the frame and leave the picture where it is.
    return {
        side(QT_TR_NOOP("&Left"), [](const Crop &c) { return c.frame.left() - c.picture.left(); }, [](Crop &c, double emu) { c.frame.setLeft(c.picture.left() + emu); }),
        side(QT_TR_NOOP("&Right"), [](const Crop &c) { return c.picture.right() - c.frame.right(); }, [](Crop &c, double emu) { c.frame.setRight(c.picture.right() - emu); }),
        side(QT_TR_NOOP("&Top"), [](const Crop &c) { return c.frame.top() - c.picture.top(); }, [](Crop &c, double emu) { c.frame.setTop(c.picture.top() + emu); }),
        side(QT_TR_NOOP("&Bottom"), [](const Crop &c) { return c.picture.bottom() - c.frame.bottom(); }, [](Crop &c, double emu) { c.frame.setBottom(c.picture.bottom() - emu); }),
    };
}

// The effect stores what remains visible: a transparency of 0.3 becomes the amount 0.7, and
// reading gives 1 - 0.7 again.
std::vector<F> pictureTransparencyFields()
{
    return { pictureField(QT_TR_NOOP("&Transparency"), F::Percent,
        [](const Effects &effects) { return effects.find<AlphaModulateFixedEffect>() ? 1 - effects.find<AlphaModulateFixedEffect>()->amount : 0.0; },
        [](Effects &effects, const QVariant &value) {
            // At 0 the effect is taken out instead of being kept with an amount of 1. Reading then
            // finds none and returns 0.0, so the field still shows the right value.
            if (value.toDouble() > 0)
                effects.replaceFirst(new AlphaModulateFixedEffect(1 - value.toDouble()));
            else
                effects.removeAll(AlphaModulateFixedEffect::TypeCode);
        }) };
}

}

KxFormatGroupContent_Size::KxFormatGroupContent_Size(
    KxFormattingTp *pane, QWidget *parent, const std::vector<KFormatField> &more)
    : KFormatFieldsContent(pane, step(QT_TRANSLATE_NOOP("KxFormattingTp", "Resize")), sizeFields(more), parent)
{
    // Set for this group and for the alternative text; the fields of both work directly on the
    // item's shape.
    setOfFrames(true);
}

// Finds the group for the id and creates its content, which goes to the caller without a parent.
// An id that is neither in the table nor Size gives null, so callers must be ready for that.
KxFormatGroupContent *createFormatFields(KxFormattingTp *pane, const GUID &id)
{
    // Built once and kept. The entries refer to the ids instead of copying them, and hold
    // functions instead of finished lists, so a group's fields are made when it is asked for. The
    // step names stay untranslated until then.
    static const struct {
        const GUID &id;
        const char *step;
        std::vector<F> (*fields)();
    } groups[] = {
        { FormatContent::Line, QT_TRANSLATE_NOOP("KxFormattingTp", "Format Line"), lineFields },
        { FormatContent::Shadow, QT_TRANSLATE_NOOP("KxFormattingTp", "Format Shadow"), shadowFields },
        { FormatContent::Reflection, QT_TRANSLATE_NOOP("KxFormattingTp", "Format Reflection"), reflectionFields },
        { FormatContent::Glow, QT_TRANSLATE_NOOP("KxFormattingTp", "Format Glow"), glowFields },
        { FormatContent::SoftEdges, QT_TRANSLATE_NOOP("KxFormattingTp", "Format Soft Edges"), softEdgeFields },
        { FormatContent::Format3D, QT_TRANSLATE_NOOP("KxFormattingTp", "3-D Format"), format3DFields },
        { FormatContent::Rotation3D, QT_TRANSLATE_NOOP("KxFormattingTp", "3-D Rotation"), rotation3DFields },
        { FormatContent::TextBox, QT_TRANSLATE_NOOP("KxFormattingTp", "Format Text Box"), textBoxFields },
        { FormatContent::AltText, QT_TRANSLATE_NOOP("KxFormattingTp", "Alternative Text"), altTextFields },
        { FormatContent::PictureCorrections, QT_TRANSLATE_NOOP("KxFormattingTp", "Picture Corrections"), correctionFields },
        { FormatContent::Crop, QT_TRANSLATE_NOOP("KxFormattingTp", "Crop Picture"), cropFields },
        { FormatContent::PictureTransparency, QT_TRANSLATE_NOOP("KxFormattingTp", "Picture Transparency"), pictureTransparencyFields },
    };
    for (const auto &group : groups) {
        if (group.id != id)
            continue;
        // fields() builds a new list for each content, so two panes do not share their fields.
        auto *content = new KFormatFieldsContent(pane, step(group.step), group.fields());
        content->setOfFrames(id == FormatContent::AltText);
        return content;
    }
    // Size stands outside of the table because it has a class of its own, whose constructor
    // accepts further fields.
    return id == FormatContent::Size ? new KxFormatGroupContent_Size(pane) : nullptr;
}
