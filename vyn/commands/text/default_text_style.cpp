// With nothing selected on a slide, formats are meant for texts that are still to come.
#include "core/api/enums.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/command_color.h"
#include "core/layer/command_ids.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/text/font_info.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"

using zbase::tv_stdptr;

namespace {

/// What plain texts of the first design begin with; null without a design.
tv_stdptr<vynoldapi::TextStyleLevel> defaultLevel()
{
    tv_stdptr<vynoldapi::_Master> master;
    tv_stdptr<vynoldapi::TextStyles> styles;
    tv_stdptr<vynoldapi::TextStyle> style;
    tv_stdptr<vynoldapi::TextStyleLevels> levels;
    tv_stdptr<vynoldapi::TextStyleLevel> first;
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    // Each call fills the pointer that the next one needs, so the chain must keep its order. It
    // stops at the first failure; first then stays null, and run answers with E_FAIL.
    if (presentation && SUCCEEDED(forScripts(presentation)->get_SlideMaster(master.put())) && SUCCEEDED(master->get_TextStyles(styles.put()))
        && SUCCEEDED(styles->Item(1, style.put())) && SUCCEEDED(style->get_Levels(levels.put())))
        levels->Item(1, first.put());
    return first;
}

using Font = vynoldapi::Font;
// Pointers to members let one loop in run serve all six toggles. The same table registers their
// commands below, so lookup and registration can't drift apart.
constexpr struct {
    CommandId id;
    HRESULT (Font::*read)(oldapi::ZavTriState *);
    HRESULT (Font::*write)(oldapi::ZavTriState);
    NamedText step;
} kToggles[] = {
    { CmdBold, &Font::get_Bold, &Font::put_Bold, "Bold" },
    { CmdItalic, &Font::get_Italic, &Font::put_Italic, "Italic" },
    { CmdUnderline, &Font::get_Underline, &Font::put_Underline, "Underline" },
    { CmdShadow, &Font::get_Shadow, &Font::put_Shadow, "Text Shadow" },
    { CmdSuperscript, &Font::get_Superscript, &Font::put_Superscript, "Superscript" },
    { CmdSubscript, &Font::get_Subscript, &Font::put_Subscript, "Subscript" },
};
// The order is a value: the index plus one goes to put_Alignment, so CmdFormatAlignCenter at index
// 1 gives 2. Moving an entry changes what its command sets.
constexpr CommandId kAlignments[] = { CmdFormatAlignLeft, CmdFormatAlignCenter, CmdFormatAlignRight, CmdFormatAlignJustify,
    CmdFormatAlignDistributed };

// Takes one number for two kinds of colour. From 0xFFFFFF up it is RGB and loses its highest byte:
// 0xFF102030 gives 0x102030. Smaller values above ThemeCommandColor carry a scheme colour in their
// low 16 bits, and the rest fall back to Text.
HRESULT setColor(Font *font, uint32_t value)
{
    constexpr uint32_t FirstRgb = 0xFFFFFF, Text = 2;
    tv_stdptr<vynoldapi::ColorFormat> color;
    const HRESULT hr = font->get_Color(color.put());
    if (FAILED(hr))
        return hr;
    return value >= FirstRgb ? color->put_RGB(int32_t(value & 0xFFFFFF))
                             : color->put_SchemeColor(value > drawing::ThemeCommandColor ? int32_t(value & 0xFFFF) : int32_t(Text));
}

/// On the sizes that the buttons know.
HRESULT stepSize(Font *font, bool larger)
{
    // The size is read in points, but stepFontSize counts in whole twips, twenty to a point: 10.5
    // points go in as 210. A failed read leaves the size alone.
    float points = 0;
    const HRESULT hr = font->get_Size(&points);
    return SUCCEEDED(hr) ? font->put_Size(float(stepFontSize(qRound(points * TwipsPerPoint), larger)) / TwipsPerPoint) : hr;
}

// Works in stages: refuse when something is selected, then try the commands on the font, then
// those on the paragraph. Each branch returns, so what gets past it is one of the remaining
// commands.
class KCommand_DefaultTextStyle final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        static const NamedText fontStep { "Font" }, sizeStep { "Font Size" },
            alignStep { "Alignment" }, fontAlignStep { "Font Alignment" },
            colorStep { "Font Color" }, largerStep { "Increase Font Size" },
            smallerStep { "Decrease Font Size" };
        const IKVynView *view = selection::view();
        // Without a view the kind counts as NotesView, which the next check refuses.
        const int kind = view ? const_cast<IKVynView *>(view)->GetKind() : NotesView;
        if (!selection::shapes().isEmpty() || selection::editedText() || (kind != SlideView && kind != MasterView))
            return E_FAIL;
        const auto level = defaultLevel();
        tv_stdptr<Font> font;
        if (!level || FAILED(level->get_Font(font.put())))
            return E_FAIL;
        for (const auto &toggle : kToggles) {
            if (toggle.id == call.id) {
                // Read before the step begins, so the write is the opposite of what stood there.
                // All but zavTrue, a mixed state included, turns the format on.
                oldapi::ZavTriState now = oldapi::zavFalse;
                (font.get()->*toggle.read)(&now);
                return call.change(toggle.step, [&] { return (font.get()->*toggle.write)(now == oldapi::zavTrue ? oldapi::zavFalse : oldapi::zavTrue); });
            }
        }
        // An empty name ends with S_FALSE before a step is begun.
        if (call.id == CmdFontName)
            return call.text().isEmpty() ? S_FALSE : call.change(fontStep, [&] { return font->put_Name(zbase::tv_bstr(call.text()).get()); });
        if (call.id == CmdFontSize) {
            constexpr int MostPoints = 4000;
            // Twips come in and points go out: 240 gives 12. Values under one point, negative ones
            // too, end as 0 and change nothing; large ones stop at 4000.
            const int points = qBound(0, int(call.number(StateValue, 0) / TwipsPerPoint), MostPoints);
            return points ? call.change(sizeStep, [&] { return font->put_Size(float(points)); }) : HRESULT(S_FALSE);
        }
        if (call.id == CmdFontColor)
            return call.change(colorStep, [&] { return setColor(font.get(), uint32_t(call.number(StateValue, 0))); });
        const bool larger = call.id == CmdIncreaseFontSize;
        if (larger || call.id == CmdDecreaseFontSize)
            return call.change(larger ? largerStep : smallerStep, [&] { return stepSize(font.get(), larger); });
        tv_stdptr<vynoldapi::ParagraphFormat> paragraph;
        if (FAILED(level->get_ParagraphFormat(paragraph.put())))
            return E_FAIL;
        if (call.id == CmdFontAlignment) {
            // Indexed by the command's value: 0 gives 2, 1 gives 3, 2 gives 1 and 3 gives 4. A
            // value outside 0 to 3 counts as 0 and so gives 2.
            constexpr int32_t alignments[] = { 2, 3, 1, 4 };
            const int value = call.number(StateValue, 0);
            const int32_t chosen = alignments[value >= 0 && value < int(std::size(alignments)) ? value : 0];
            return call.change(fontAlignStep, [&] { return paragraph->put_BaseLineAlignment(chosen); });
        }
        // Only the five alignments are left here, so the search finds one. A command added to
        // ofOthers needs its own branch above this line.
        const auto *alignment = std::find(std::begin(kAlignments), std::end(kAlignments), call.id);
        return call.change(alignStep, [&] { return paragraph->put_Alignment(int32_t(alignment - std::begin(kAlignments)) + 1); });
    }
    /// Buttons show what is selected. Only scripts and recorded work come here.
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(false); }
};

}

static KCommand_DefaultTextStyle ofToggles(kToggles, NeedsChange | NeedsPage);
static KCommand_DefaultTextStyle ofOthers({ "FormatAlignLeft", "FormatAlignCenter", "FormatAlignRight", "FormatAlignJustify", "FormatAlignDistributed",
    "FontName", "FontSize", "FontColor", "IncreaseFontSize", "DecreaseFontSize", "FontAlignment" }, NeedsChange | NeedsPage);
