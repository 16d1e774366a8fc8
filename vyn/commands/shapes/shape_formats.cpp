// Looks of the selected shapes as single commands. Each does what scripts do with the format objects, and its value is the
// number that scripts know.
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/edit/selected_formats.h"
#include "core/edit/shape_commands.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/formats/effect_formats.h"
#include "vyn/automation/shapes/formats/line_format.h"
#include "vyn/automation/shapes/formats/three_d_format.h"
#include "vyn/automation/shapes/text/text_frame_objects.h"
#include "vyn/automation/text/fonts.h"
#include "vyn/automation/text/paragraph_formats.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"

using namespace oldapi;
using zbase::tv_stdptr;

namespace {

/// The format objects of what is selected.
struct Formats {
    /// forChange: texts begin where there were none. Who only asks changes nothing.
    explicit Formats(bool forChange)
        : target(selectedFormats(selection::view()))
        , forChange(forChange)
    {
    }
    template <class Object> tv_stdptr<Object> of() const
    {
        // Stays null if createFormat() hands out nothing; NOW turns that into NoValue. Otherwise
        // the returned pointer takes over the reference.
        Object *object = nullptr;
        createFormat<Object>(nullptr, target, &object);
        return zbase::adoptPtr(object);
    }
    tv_stdptr<KVynLineFormat> line() const { return of<KVynLineFormat>(); }
    tv_stdptr<KVynShadowFormat> shadow() const { return of<KVynShadowFormat>(); }
    tv_stdptr<KVynThreeDFormat> body() const { return of<KVynThreeDFormat>(); }
    // Asked for anew at each call. With forChange even asking can begin a text, so call it only
    // where the command is about texts.
    TextTarget texts() const { return selectedTexts(selection::view(), forChange); }
    tv_stdptr<ZavFont2> font() const
    {
        // Built on texts(), so with forChange this may begin a text as well.
        tv_stdptr<ZavFont2> font;
        createTextFont(nullptr, texts(), font.put());
        return font;
    }
    tv_stdptr<ZavTextFrame2> text() const
    {
        tv_stdptr<ZavTextFrame2> frame;
        // Works on the frames of the selected shapes and not on texts(), so it doesn't depend on
        // forChange.
        createWTextFrame2(nullptr, TextFrames(selection::shapes()), frame.put());
        return frame;
    }

    // Null when there is nothing to format; usableRow() checks this before a row is used.
    FormatTargetPtr target;
    const bool forChange;
};

// One command: how it is carried out and how its state is read. FormatCommand finds the row by its
// id, so the tables are the place to add or change a command.
struct Row {
    CommandId id;
    // Gets the number that came with the command; switches and single steps ignore it.
    HRESULT (*run)(const Formats &, int value);
    /// What holds now; for switches whether it is on.
    int (*now)(const Formats &) = nullptr;
    // Decides whether tell() shows the result of now as a check mark or as a value.
    bool isSwitch = false;
};

/// get: HRESULT (T *)
template <class T, class Get> int answer(Get &&get)
{
    // Begins at zero, so a getter that fails without writing leaves nothing undefined.
    T value {};
    // Other success codes count as no value, too, not only failures. Fractions are cut off: a
    // depth of 36.5 is told as 36.
    return get(&value) == S_OK ? int(value) : int(NoValue);
}
// Makes the reader of a row from a part of Formats and the name of a property: NOW(body, float,
// Depth) calls get_Depth() on body(). The lambda captures nothing, which it must not, since Row
// holds a plain function pointer. Type has to be what the getter writes.
#define NOW(part, Type, Member)                                                                                        \
    [](const Formats &f) {                                                                                             \
        const auto object = f.part();                                                                                  \
        return answer<Type>([&](Type *value) { return object ? object->get_##Member(value) : E_FAIL; });               \
    }

HRESULT setArrows(const Formats &formats, int ends)
{
    // Bit 1 stands for the end and bit 2 for the beginning: 2 sets a triangle at the beginning and
    // none at the end, 3 sets both. Both ends are always written, so 0 removes old arrowheads.
    const auto line = formats.line();
    const auto head = [](bool on) { return on ? zavArrowheadTriangle : zavArrowheadNone; };
    const HRESULT hr = line->put_BeginArrowheadStyle(head(ends & 2));
    // If the beginning can't be set, the end is left as it was and the first error is returned.
    return SUCCEEDED(hr) ? line->put_EndArrowheadStyle(head(ends & 1)) : hr;
}

constexpr float Nudge = 1, Tilt = 6, EndlessDepth = 1584; // points, degrees, as deep as files go
constexpr float HalfSeen = 0.5f;

// clang-format off
const Row kRows[] = {
    // Twentieths of a point
    { CmdLineStylePalette, [](const Formats &f, int v) { return f.line()->put_Weight(v / TwipsPerPoint); } },
    { CmdDashStylePalette, [](const Formats &f, int v) { return f.line()->put_DashStyle(ZavLineDashStyle(v)); },
        NOW(line, ZavLineDashStyle, DashStyle) },
    // 0 none, 1 at the end, 2 at the beginning, 3 both
    { CmdArrowStylePalette, setArrows },

    { CmdNoShadow, [](const Formats &f, int) { return f.shadow()->put_Visible(zavFalse); }, NOW(shadow, ZavTriState, Visible), true },
    { CmdShadowPalette, [](const Formats &f, int v) { return f.shadow()->put_Type(ZavShadowType(v)); },
        NOW(shadow, ZavShadowType, Type) },
    { CmdShadowOnOff, [](const Formats &f, int) { return f.shadow()->put_Visible(zavTriStateToggle); },
        NOW(shadow, ZavTriState, Visible), true },
    { CmdNudgeShadowUp, [](const Formats &f, int) { return f.shadow()->IncrementOffsetY(-Nudge); } },
    { CmdNudgeShadowDown, [](const Formats &f, int) { return f.shadow()->IncrementOffsetY(Nudge); } },
    { CmdNudgeShadowLeft, [](const Formats &f, int) { return f.shadow()->IncrementOffsetX(-Nudge); } },
    { CmdNudgeShadowRight, [](const Formats &f, int) { return f.shadow()->IncrementOffsetX(Nudge); } },
    { CmdSemitransparentShadow, [](const Formats &f, int) {
         // Stays 0 if the transparency can't be read, and the shadow then becomes half
         // transparent.
         float now = 0;
         f.shadow()->get_Transparency(&now);
         // Any transparency counts as on. A shadow at 0.2 first becomes opaque, and the next call
         // makes it 0.5; the 0.2 isn't remembered.
         return f.shadow()->put_Transparency(now > 0 ? 0 : HalfSeen);
     }, [](const Formats &f) { return answer<float>([&](float *value) {
         // The value is then replaced by 1 or 0, because answer() cuts fractions off and would
         // turn 0.5 into 0, which means off.
         const HRESULT hr = f.shadow()->get_Transparency(value);
         *value = *value > 0;
         return hr;
     }); }, true },

    { CmdNo3DStyle, [](const Formats &f, int) { return f.body()->put_Visible(zavFalse); }, NOW(body, ZavTriState, Visible), true },
    { Cmd3DStylePalette, [](const Formats &f, int v) { return f.body()->SetThreeDFormat(ZavPresetThreeDFormat(v)); },
        NOW(body, ZavPresetThreeDFormat, PresetThreeDFormat) },
    { Cmd3DOnOff, [](const Formats &f, int) { return f.body()->put_Visible(zavTriStateToggle); },
        NOW(body, ZavTriState, Visible), true },
    { Cmd3DTiltDown, [](const Formats &f, int) { return f.body()->IncrementRotationX(-Tilt); } },
    { Cmd3DTiltUp, [](const Formats &f, int) { return f.body()->IncrementRotationX(Tilt); } },
    { Cmd3DTiltLeft, [](const Formats &f, int) { return f.body()->IncrementRotationY(-Tilt); } },
    { Cmd3DTiltRight, [](const Formats &f, int) { return f.body()->IncrementRotationY(Tilt); } },
    // Points
    { Cmd3DDepth, [](const Formats &f, int v) { return f.body()->put_Depth(float(v)); }, NOW(body, float, Depth) },
    { Cmd3DDepthCustom, [](const Formats &f, int v) { return f.body()->put_Depth(float(v)); } },
    { Cmd3DDepthInfinity, [](const Formats &f, int) { return f.body()->put_Depth(EndlessDepth); } },
    { Cmd3DDirectionPalette,
        [](const Formats &f, int v) { return f.body()->SetExtrusionDirection(ZavPresetExtrusionDirection(v)); },
        NOW(body, ZavPresetExtrusionDirection, PresetExtrusionDirection) },
    // 1 in perspective
    { Cmd3DDirctionType, [](const Formats &f, int v) { return f.body()->put_Perspective(triState(v)); },
        NOW(body, ZavTriState, Perspective) },
    { Cmd3DLightingPalette,
        [](const Formats &f, int v) { return f.body()->put_PresetLightingDirection(ZavPresetLightingDirection(v)); },
        NOW(body, ZavPresetLightingDirection, PresetLightingDirection) },
    { Cmd3DLightingType,
        [](const Formats &f, int v) { return f.body()->put_PresetLightingSoftness(ZavPresetLightingSoftness(v)); },
        NOW(body, ZavPresetLightingSoftness, PresetLightingSoftness) },
    { Cmd3DSurfaceType, [](const Formats &f, int v) { return f.body()->put_PresetMaterial(ZavPresetMaterial(v)); },
        NOW(body, ZavPresetMaterial, PresetMaterial) },
};

/// For shapes with a text of their own, which tables, charts and pictures aren't.
const Row kTextRows[] = {
    { CmdWordArtGallery, [](const Formats &f, int v) { return f.text()->put_WordArtformat(v); } },
    { CmdWordArtShapePalette, [](const Formats &f, int v) { return f.text()->put_WarpFormat(ZavWarpFormat(v)); },
        NOW(text, ZavWarpFormat, WarpFormat) },
    { CmdWordArtSameLetterHeights, [](const Formats &f, int) { return f.font()->put_Equalize(zavTriStateToggle); },
        NOW(font, ZavTriState, Equalize), true },
    { CmdWordArtVerticalText, [](const Formats &f, int) {
         // Turns every orientation other than horizontal back to horizontal, so further kinds of
         // vertical text aren't restored by a second call.
         ZavTextOrientation now {};
         f.text()->get_Orientation(&now);
         return f.text()->put_Orientation(now == zavTextOrientationHorizontal ? zavTextOrientationVertical : zavTextOrientationHorizontal);
     }, [](const Formats &f) { return answer<ZavTextOrientation>([&](ZavTextOrientation *value) {
         // Reduced to 0 or 1 afterwards, so that the switch shows as on for every orientation that
         // isn't horizontal.
         const HRESULT hr = f.text()->get_Orientation(value);
         *value = ZavTextOrientation(*value != zavTextOrientationHorizontal);
         return hr;
     }); }, true },
    { CmdWordArtAlignment, [](const Formats &f, int v) {
         // Made from texts(), which begins a text in an empty shape when the command runs; the
         // alignment then has paragraphs to apply to.
         tv_stdptr<ZavParagraphFormat2> paragraphs;
         CreateParagraphFormat(nullptr, f.texts(), paragraphs.put());
         return paragraphs ? paragraphs->put_Alignment(v) : E_FAIL;
     } },
    // Hundredths of a point between letters
    { CmdWordArtCharacterSpacing, [](const Formats &f, int v) { return f.font()->put_Spacing(v / 100.f); } },
    { CmdWordArtCharacterSpacingCustom, [](const Formats &f, int v) { return f.font()->put_Spacing(v / 100.f); } },
};
// clang-format on

template <size_t N> const Row *rowIn(const Row (&rows)[N], ULONG id)
{
    // Compares ids one by one, so an id may stand only once in a table; a second row with it would
    // never be reached.
    const auto found = std::find_if(std::begin(rows), std::end(rows), [id](const Row &row) { return row.id == id; });
    return found == std::end(rows) ? nullptr : found;
}

/// Null where the command can't work.
const Row *usableRow(ULONG id, const Formats &formats)
{
    // Rows of both tables depend on the target, so nothing else needs to be looked at without one.
    if (!formats.target)
        return nullptr;
    // The text table goes first, because only its rows have further conditions. An id found in
    // neither table ends as null from the search in kRows.
    const Row *ofText = rowIn(kTextRows, id);
    if (!ofText)
        return rowIn(kRows, id);
    const auto shapes = selection::shapes();
    // A shape without a text is enough if it could take one. While only asking, no text is begun,
    // so isAlive() alone would disable the WordArt commands for empty shapes.
    const bool canHoldText = formats.texts().isAlive() || std::any_of(shapes.begin(), shapes.end(), takesText);
    // The frame is tested here, so that text rows can use text() without checking it again.
    return formats.text() && canHoldText ? ofText : nullptr;
}

// Serves both tables. Each call builds its Formats from the selection of that moment and keeps
// nothing, so the two handlers below differ only in the commands they are registered for.
class FormatCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // The number wins; without one the text of the call is read as a number, and text that
        // isn't one gives 0.
        const int value = call.number(StateValue, call.text().toInt());
        // The formats and the row are looked up within the change, because usableRow() asks for
        // texts and may thereby already begin one.
        return call.change("Format Object", [&] {
            const Formats formats(true);
            const Row *row = usableRow(call.id, formats);
            return row ? row->run(formats, value) : E_FAIL;
        });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Asking must leave the presentation alone, hence false: texts() then begins nothing.
        const Formats formats(false);
        const Row *row = usableRow(call.id, formats);
        // Rows without a reader, such as those that nudge or tilt, stay enabled but tell no value.
        const int now = row && row->now ? row->now(formats) : int(NoValue);
        const bool takesAway = call.id == CmdNoShadow || call.id == CmdNo3DStyle;
        // The commands that remove a shadow or the 3-D look are disabled once it is invisible, as
        // now is 0 then. Others need only a usable row.
        item.setEnabled(row && (now || !takesAway));
        // NoValue has to be ruled out first, or a state that can't be read would show as checked.
        if (row && row->isSwitch)
            item.setChecked(now != int(NoValue) && now);
        else
            item.setValue(now);
    }
};

}

// The handlers take their commands from the rows, so both have to stay below the tables.
static FormatCommand ofShapes(kRows, NeedsChange | NeedsShapes), ofTexts(kTextRows, NeedsChange | NeedsShapes);
