/*
 * Runs and reports the commands that colour the fill, line, shadow and depth of shapes, all driven
 * by one table. Each row ties a command that chooses a colour and one that applies the last colour
 * again to the functions that set and read it. run() remembers a chosen colour under the row's
 * kind and then applies it; tell() translates the current or remembered colour back into a number.
 * Rows for texts stand in the same table for those who look them up with of(), but no handler is
 * registered for them here.
 */
#include "vyn/commands/shapes/shape_colors.h"

#include "core/app/command/format_helper.h"
#include "core/drawing/command_color.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"

using drawing::Color;

namespace {

// Goes both ways: run() takes it as the wish for no colour, tell() reports it when no selected
// shape has a fill or line.
constexpr uint32_t NoColor = 0xFFFFFF;

Color solid(const drawing::Fill &fill)
{
    // Gradients, pictures and missing fills have no single colour and give a default one.
    return fill.type() == drawing::FillSolid ? fill.color() : Color();
}
Color fillColor(FormatItem &item)
{
    return solid(item.fill());
}
Color lineColor(FormatItem &item)
{
    return solid(item.line().fill());
}
Color shadowColor(FormatItem &item)
{
    const drawing::EffectList effects = item.effects();
    return effects.hasOuterShadow() ? effects.getOuterShadow()->color : Color();
}
Color depthColor(FormatItem &item)
{
    return item.shape3D().extrusionColor();
}

// Text rows reuse fillColor and lineColor, because shown() hands them text items instead of
// shapes. Highlights can't be read back, so their getter gives an empty colour.
const ColorTarget kTargets[] = {
    { CmdFillColor, CmdRecentFillColor, KxColorModel::Fill, false, Color::Accent1, PutFillColor, fillColor },
    { CmdLineColor, CmdRecentLineColor, KxColorModel::Line, false, Color::Text1, PutLineColor, lineColor },
    { CmdShadowColor, CmdRecentShadowColor, KxColorModel::Shadow, false, Color::Background2, PutShadowColor, shadowColor },
    { Cmd3DColor, CmdRecent3DColor, KxColorModel::ThreeD, false, Color::Accent1, PutThreeDColor, depthColor },
    { CmdFontColor, 0, KxColorModel::Font, true, Color::Text1, PutFontColor, fillColor },
    { CmdFontOutlineColor, 0, KxColorModel::FontOutline, true, Color::Text1, PutFontOutlineColor, lineColor },
    { CmdHighlightColor, 0, KxColorModel::Highlight, true, Color::Text1, PutHighlightColor, [](FormatItem &) { return Color(); } },
};

/// Colours of shapes by number, for scripts and add-ons; those of texts belong to the texts.
class KCommand_FillColor final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Not null, since the handler is registered only for commands out of the table.
        const ColorTarget &target = *ColorTarget::of(call.id);
        const auto value = uint32_t(call.number(StateValue, 0));
        // Returns before last() is touched, so the command that applies again still has the
        // earlier colour.
        if (call.id == target.choose && value == NoColor)
            return target.put({}, true);
        // Numbers below ThemeCommandColor aren't decoded but mean the standard colour of the row,
        // Accent1 for fills. A call without a value counts as 0.
        if (call.id == target.choose)
            target.last() = value < drawing::ThemeCommandColor ? Color(target.standard) : drawing::fromCommandColor(value);
        return target.put(target.last(), target.last().isEmpty());
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const ColorTarget &target = *ColorTarget::of(call.id);
        const QList<drawing::AbstractShape *> shapes = selection::shapes();
        // The lines of tables belong to their cells.
        const bool hasTable = std::any_of(shapes.begin(), shapes.end(), [](const drawing::AbstractShape *shape) { return shape->hasTable(); });
        item.setEnabled(!hasTable || target.kind == KxColorModel::Fill);
        const auto hasNone = [&](const drawing::AbstractShape *shape) {
            // Anything but a fill is judged by the outline, which is why canBeNone limits the use
            // of this to fills and lines.
            return (target.kind == KxColorModel::Fill ? shape->fill() : shape->outline().fill()).type() == drawing::FillNone;
        };
        const bool canBeNone = target.kind == KxColorModel::Fill || target.kind == KxColorModel::Line;
        // One shape with a fill or line is enough to go on to its colour below. all_of also holds
        // for an empty selection.
        if (call.id == target.choose && canBeNone && std::all_of(shapes.begin(), shapes.end(), hasNone))
            return item.setValue(int(NoColor));
        const Color color = call.id == target.again ? Color(target.last()) : target.shown();
        item.setValue(color.isEmpty() ? 0 : int(toCommandColor(color, false)));
    }
};

}

const ColorTarget *ColorTarget::of(uint32_t command)
{
    const auto *found = std::find_if(std::begin(kTargets), std::end(kTargets),
        [command](const ColorTarget &target) { return target.choose == command || target.again == command; });
    return found == std::end(kTargets) ? nullptr : found;
}

Color ColorTarget::shown() const
{
    // Held in a variable so that the items live until firstOf() has read them.
    const FormatTargetPtr items = KxFormatGetter::active().target(isText ? FormatOptionText : FormatOptionShape);
    return firstOf(items.get(), FormatReach::Owners, get);
}

KThemeColorItem &ColorTarget::lastOf(int kind)
{
    static QHash<int, KThemeColorItem> colors {
        { KxColorModel::Font, QColor(Qt::red) },
        { KxColorModel::Highlight, QColor(Qt::yellow) },
        { KxColorModel::Fill, Color(Color::Accent2) },
        { KxColorModel::Line, Color(Color::Accent1) },
        { KxColorModel::Guides, QColor(0xA4, 0xA3, 0xA4) },
        { KxColorModel::TableBorder, Color(Color::Text1) },
    };
    // Shadow and 3-D have no entry above and start black. Without this the operator below would
    // insert a default item instead.
    if (!colors.contains(kind))
        colors.insert(kind, QColor(Qt::black));
    return colors[kind];
}

static NamedCommands colorCommands()
{
    NamedCommands commands {};
    for (const ColorTarget &target : kTargets) {
        if (target.isText)
            continue;
        // Rows that get here have both commands; the 0 for a missing one occurs only in text rows.
        commands.add(target.choose);
        commands.add(target.again);
    }
    return commands;
}
// Built from kTargets during static initialisation, so it has to stay below the table in this same
// file.
static KCommand_FillColor fillColor(colorCommands(), NeedsChange | NeedsShapes);
