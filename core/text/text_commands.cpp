/*
 * Carries out the text formatting commands of a layer control and reports their state to the items
 * that show them. KDgTxCmds registers one command object for several ids; each object tells them
 * apart in Exec, which acts, and in Get, which fills the item. Edits go through
 * KDgTxCmds::change(), which opens a named step, fetches the selected texts and runs the edit over
 * them. Queries fetch the texts anew and show a value only where the parts agree. RegisterTo() has
 * to come first, since change() uses the control without a test. The last font and highlight
 * colors are shared by all sets.
 */
#include "core/text/text_commands.h"

#include "core/base/strings.h"
#include "core/drawing/command_color.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/layer_control.h"
#include "core/layer/share_info.h"
#include "core/layer/shell_service.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "core/store/trans_guard.h"
#include "core/text/font_info.h"
#include "core/text/font_table.h"
#include "core/text/list_format.h"
#include "core/text/math_face.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_stream.h"
#include "core/text/text_services.h"

namespace {

// What the "recent" color commands apply again. They are file statics, so a color picked through
// one command set is also the recent one of each other set in the process.
uint32_t s_lastFontColor = drawing::ThemeCommandColor | 2, s_lastHighlight = 0xFF00FFFF;

// Turns a fill into the number that color items show. A number of the command's own is preferred;
// other colors are resolved through the theme. A null fill, one that isn't solid, or a color that
// can't be resolved for want of a theme gives MixedValue.
int32_t fromColor(const drawing::Fill &fill, drawing::IThemeAgent *theme)
{
    if (fill.isNull() || fill.type() != drawing::FillSolid)
        return MixedValue;
    if (const uint32_t number = drawing::commandNumber(fill.color()))
        return int32_t(number);
    const QColor rgb = theme ? fill.color().toRgb(theme->colorInterpreter()) : QColor();
    return rgb.isValid() ? int32_t(drawing::commandValue(rgb.rgb())) : MixedValue;
}

// Reads one number that came with a command. Callers pass as otherwise either a usable default or
// a mark such as NoValue or MixedValue, by which they recognize that nothing was given. Colors
// pass through int and are cast back to uint32_t by the caller.
int argument(IDataPump *data, const GUID *group, uint32_t kind, ULONG id, int otherwise)
{
    ZVALUE value = ZVALUE(otherwise);
    return data && SUCCEEDED(data->getParam(group, stateCode(kind, id), nullptr, &value)) ? int(value) : otherwise;
}

/// Switches: on where a part of the text is off.
struct Toggle {
    ULONG id;
    uint32_t property;
    // Written when the switch goes on; going off writes 0.
    int on;
    const char *name;
};
// Superscript and subscript share Chp::Position, and only the sign tells them apart. Setting one
// therefore replaces the other: with text at 30, Subscript finds 30 >= 0, counts as off, and
// writes -25.
constexpr int kRaised = 30, kLowered = -25;
constexpr Toggle kToggles[] = {
    { CmdBold, Chp::Bold, 1, "Bold" },
    { CmdItalic, Chp::Italic, 1, "Italic" },
    { CmdUnderline, Chp::Underline, TxUnderlineSingle, "Underline" },
    { CmdStrikeThrough, Chp::Strike, 1, "Strikethrough" },
    { CmdShadow, Chp::Shadow, 1, "Text Shadow" },
    { CmdSuperscript, Chp::Position, kRaised, "Superscript" },
    { CmdSubscript, Chp::Position, kLowered, "Subscript" },
};

// Null means that the id is no switch; Exec and Get of the basic font command then go on to their
// own cases.
const Toggle *toggleOf(ULONG id)
{
    for (const Toggle &toggle : kToggles) {
        if (toggle.id == id)
            return &toggle;
    }
    return nullptr;
}

/// What all letters share; blanks don't count beside others. False when they differ.
bool common(const TextTarget &text, uint32_t property, ZVALUE *out)
{
    bool first = true;
    for (const TextPiece &piece : text.pieces()) {
        ZVALUE own = 0;
        // A result other than S_OK means that the piece differs within itself. Pieces are compared
        // by property and not with ==, because some values are pointers, such as the fill holders
        // that fillOf() reads.
        if (_TxGetCommonFontProp(piece.range(), property, &own) || (!first && !isEqualPropertyValue(property, own, *out)))
            return false;
        *out = own;
        first = false;
    }
    // Without a single piece there is nothing in common, and out stays as the caller set it.
    return !first;
}

// True only if the whole text has the property, so a mixed text counts as off and the next click
// switches all of it on.
bool isOn(const Toggle &toggle, const TextTarget &text)
{
    // The shadow is asked of each run's font instead of through a property; one run without it
    // answers S_FALSE, and the text counts as off.
    if (toggle.id == CmdShadow) {
        return text.readRuns([](IKTextFont *font, const TextPiece &) {
            int on = 0;
            font->GetShadow(&on);
            return on ? S_OK : S_FALSE;
        }) == S_OK;
    }
    for (const TextPiece &piece : text.pieces()) {
        ZVALUE value = 0;
        if (_TxGetCommonFontProp(piece.range(), toggle.property, &value))
            return false;
        const int now = int(value);
        // For the position only the side counts, not the amount: text raised by 10 is superscript
        // as well as text raised by 30, while 0 is neither.
        if (toggle.property == Chp::Position ? (toggle.on > 0 ? now <= 0 : now >= 0) : !now)
            return false;
    }
    // With no pieces the loop finds nothing that is off, so an absent text must not pass for
    // switched on.
    return text.isAlive();
}

// Lambdas here often name their TextTarget parameter text, which hides this function; step names
// are therefore made outside them.
const WCHAR *text(const char *source)
{
    return NamedText(source).characters();
}

/// Nothing to say of a text that isn't there.
bool enable(KDgTxCmds *commands, ICommandItem *item)
{
    // The item stays visible and is only greyed. Callers go on to read the texts only when this
    // returns true.
    item->setVisible(true);
    const bool enabled = commands && commands->isEnable();
    item->setEnabled(enabled);
    return enabled;
}

}

// ------------------------------------------------------------------------------------------------------------- the set

KDgTxCmds::~KDgTxCmds() = default;

void KDgTxCmds::RegisterTo(AbstractLayerControl *control)
{
    // Kept even if the control has no dispatcher: texts(), isEnable() and change() all work on it.
    m_control = control;
    if (auto *dispatcher = dynamic_cast<ICommandDispatcher *>(control->getCmdDispatch()))
        registerTo(dispatcher);
}

void KDgTxCmds::registerTo(ICommandDispatcher *dispatcher)
{
    using Getter = KDgTxCmd *(KDgTxCmds::*)();
    // Pairs the getter of a command object with the ids that it serves. A getter may stand in
    // several rows, as GetCmdBasicFont does; its object receives the id with each call.
    static const struct {
        Getter command;
        std::vector<ULONG> ids;
    } table[] = {
        { &KDgTxCmds::GetCmdChangeFontSize, { CmdIncreaseFontSize, CmdDecreaseFontSize } },
        { &KDgTxCmds::GetCmdBasicFont, { CmdFontName } },
        { &KDgTxCmds::GetCmdBasicFont, { CmdFontSize } },
        { &KDgTxCmds::GetCmdBasicFont, { CmdClearFormats } },
        { &KDgTxCmds::GetCmdClearWordArt, { CmdClearWordArt } },
        { &KDgTxCmds::GetCmdBasicFont,
            { CmdFontColor, CmdRecentFontColor, CmdHighlightColor, CmdRecentHighlightColor, CmdFontOutlineColor } },
        { &KDgTxCmds::GetCmdChangeSpace, { CmdIncreaseSpace, CmdDecreaseSpace } },
        { &KDgTxCmds::GetCmdChangeIndent, { CmdIncreaseIndent, CmdDecreaseIndent } },
        { &KDgTxCmds::GetCmdAlignment,
            { CmdFormatAlignLeft, CmdFormatAlignCenter, CmdFormatAlignRight, CmdFormatAlignJustify, CmdFormatAlignDistributed,
                CmdFormatAlignmentThaiDistributed } },
        { &KDgTxCmds::GetCmdFontAlignment, { CmdFontAlignment } },
        { &KDgTxCmds::GetCmdBaseLineAlignment, { CmdBaseLine } },
        { &KDgTxCmds::GetCmdLineSpacingNumber, { CmdLineSpacingNumber } },
        { &KDgTxCmds::GetCmdNumbering, { CmdNumbering, CmdBullets } },
        { &KDgTxCmds::GetCmdTextDirection, { CmdTextDirection } },
        { &KDgTxCmds::GetCmdTextDirectionHorizontal, { CmdL2RTextDirection, CmdR2LTextDirection } },
        { &KDgTxCmds::GetCmdCharacterSpacing, { CmdCharacterSpacing } },
        { &KDgTxCmds::GetCmdCharacterSpacingCustom, { CmdCharacterSpacingCustom } },
        { &KDgTxCmds::GetCmdSelectAll, { CmdSelectAll } },
        { &KDgTxCmds::GetCmdExitEdit, { CmdExitEditText } },
        { &KDgTxCmds::GetCmdFormatPainter, { CmdFormatPainter } },
    };
    // Ids that takes() refuses are left out, and their getter isn't called for them.
    const auto add = [&](ULONG id, Getter command) {
        if (takes(id))
            dispatcher->RegisteCommand(id, (this->*command)());
    };
    for (const auto &row : table) {
        for (const ULONG id : row.ids)
            add(id, row.command);
    }
    // The switches come from their own table. A new row in kToggles is thereby registered,
    // executed and shown by the basic font command without an entry above.
    for (const Toggle &toggle : kToggles)
        add(toggle.id, &KDgTxCmds::GetCmdBasicFont);
}

// An empty target, not an error, is the answer when the control is missing or has no selected
// texts to offer; change() turns that into NotHandled.
TextTarget KDgTxCmds::texts(bool forChange)
{
    auto *control = dynamic_cast<ISelectedTexts *>(m_control);
    return control ? control->selectedTexts(forChange) : TextTarget();
}

bool KDgTxCmds::isEnable()
{
    auto *control = dynamic_cast<ISelectedTexts *>(m_control);
    return control && control->hasSelectedTexts();
}

// The one way by which the commands here edit texts. The step is opened before the texts are
// fetched for change, so that whatever the fetching does falls within it. The edit runs inside
// editAndFit() for the whole target.
HRESULT KDgTxCmds::change(const WCHAR *name, const std::function<HRESULT(const TextTarget &)> &edit)
{
    KTransToolGuard step(m_control->getTransactionTool(), name);
    const TextTarget text = texts(true);
    if (text.isEmpty())
        return NotHandled;
    // Holds for the edit as a whole; changeFrames() withdraws it again while it works on a single
    // frame.
    const BreaksAllowed betweenTexts(true);
    const HRESULT hr = text.editAndFit([&] { return edit(text); });
    // A failure, E_ABORT among them, leaves step.done unset. S_FALSE is not a failure: an edit
    // that found nothing to alter still completes the step.
    if (FAILED(hr))
        return hr;
    step.done = 1;
    return hr;
}

// Runs edit on the fonts of the selected text. AtCaret::Word tells changeFonts() what to take
// where there is only a caret.
HRESULT KDgTxCmds::setCharacters(const WCHAR *name, const std::function<HRESULT(IKTextFont *)> &edit)
{
    return change(name, [&](const TextTarget &text) {
        return text.changeFonts([&](IKTextFont *font, const TextPiece &) { return edit(font); }, AtCaret::Word);
    });
}

HRESULT KDgTxCmds::setParagraphs(const WCHAR *name, const std::function<HRESULT(KTextParaBase *)> &edit)
{
    return change(name, [&](const TextTarget &text) {
        return text.changeParas([&](KTextParaBase *para, const TextPiece &) { return edit(para); });
    });
}

HRESULT KDgTxCmd::Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    return NotHandled;
}

HRESULT KDgTxCmd::Get(ULONG, void *, IKApplication *, ICommandItem *)
{
    return NotHandled;
}

// ----------------------------------------------------------------------------------------------------------- characters

static drawing::Fill fillOf(ZVALUE property)
{
    // The property's value is a pointer to a holder. A null pointer or an empty holder gives a
    // null fill, which fromColor() reports as MixedValue.
    const auto *holder = reinterpret_cast<const drawing::DlFill *>(property);
    return holder && holder->hasInner() ? holder->inner() : drawing::Fill();
}

/// A value of 0 takes the fill away.
static drawing::Fill toFill(uint32_t value)
{
    return value ? drawing::Fill(drawing::fromCommandColor(value)) : drawing::Fill(drawing::Fill::No);
}

// Hands a fill over as a property value. The holder is released here whether or not the font took
// the value, so callers have nothing to free.
static HRESULT setFill(IKTextFont *font, uint32_t id, const drawing::Fill &fill)
{
    auto *holder = drawing::DlFill::NewInstance(fill);
    const HRESULT hr = font->SetPropA(id, reinterpret_cast<ZVALUE>(holder), 0);
    holder->Release();
    return hr;
}

static void rememberFontColor(IDataPump *data, const GUID *group)
{
    const auto value = uint32_t(argument(data, group, StateValue, CmdFontColor, 0));
    // Whatever isn't above ThemeCommandColor, including the 0 of a missing argument, becomes the
    // default theme color. The remembered color is thus never 0, which toFill() would read as "no
    // fill" and so take the letters' color away.
    s_lastFontColor = value > drawing::ThemeCommandColor ? value : drawing::ThemeCommandColor | 2;
}

/// Text in a font that isn't here looks otherwise on this computer.
static bool mayUseFont(const TextTarget &texts, const QString &name, IKApplication *application)
{
    constexpr uint32_t YesNoQuestion = 0x24;
    constexpr int Yes = 6;
    // A leading plus marks a reference to a font of the theme, not the name of an installed one,
    // so its availability isn't asked.
    const bool isOfTheme = name.startsWith(QLatin1Char('+'));
    const auto shell = zbase::queryInterface<IKShellService>(application ? application->shellApplication() : nullptr);
    const auto fonts = zbase::queryInterface<IKFontTableEx>(texts.isAlive() ? texts.stream()->GetFontTable() : nullptr);
    // The question is put only when it can be: without a shell or a font table the font is
    // accepted silently.
    if (!shell || !fonts || isOfTheme || fonts->IsUsableFont(wstr(name)))
        return true;
    // Posted before the user answers, so the event counts fonts that were missing, whether or not
    // they were then applied.
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tessal_font_usage"),
        { { QStringLiteral("font_name"), name }, { QStringLiteral("error_code"), QStringLiteral("1") } });
    const QString question = toQString(text("The font '")) + name
        + toQString(text("' is not available on your system. Do you want to use this font anyway?"));
    return shell->MessageBoxA(wstr(question), nullptr, YesNoQuestion) == Yes;
}

HRESULT KDgTxCmdBasicFont::Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *data, IKApplication *application)
{
    if (const Toggle *toggle = toggleOf(id)) {
        // Decided once for the whole selection, before the step begins. All parts get the same
        // value instead of each being flipped, so a half bold text becomes bold throughout.
        const int value = isOn(*toggle, m_cmds->texts()) ? 0 : toggle->on;
        if (id == CmdShadow) { // It is one of several effects that each run may have.
            return m_cmds->change(text(toggle->name), [=](const TextTarget &text) {
                return text.changeRuns([=](IKTextFont *font, const TextPiece &) { return font->SetShadow(value); }, AtCaret::Word);
            });
        }
        return m_cmds->setCharacters(text(toggle->name),
            [&](IKTextFont *font) { return font->SetPropA(toggle->property, ZVALUE(value), 0); });
    }
    switch (id) {
    case CmdFontName: {
        ZVALUE value = 0;
        // No name given: nothing changes and no step is opened.
        if (!data || FAILED(data->getParam(group, stateCode(StateText, id), nullptr, &value)) || !value)
            return S_FALSE;
        const auto name = reinterpret_cast<BSTR>(value);
        // An empty name or a "no" to the question also ends without a step. The string that
        // getParam() returned is owned here, so both outcomes have to reach the SysFreeString()
        // below.
        const HRESULT hr = *name && mayUseFont(m_cmds->texts(), toQString(name), application)
            ? m_cmds->change(text("Font"), [&](const TextTarget &text) { return IKFontInfo(text).ApplyFont(0, toQString(name)); })
            : S_FALSE;
        SysFreeString(name);
        return hr;
    }
    case CmdFontSize: {
        // The value counts twentieths of what SetFontSize() takes: 210 becomes 10.5. Dividing by
        // 20.0 and not by 20 keeps the half sizes. Zero, negative and missing sizes change
        // nothing.
        const int size = argument(data, group, StateValue, id, MixedValue);
        if (size <= 0 || size == MixedValue)
            return S_FALSE;
        return m_cmds->change(text("Font Size"), [=](const TextTarget &text) { return IKFontInfo(text).SetFontSize(size / 20.0); });
    }
    case CmdClearFormats:
        return m_cmds->change(text("Format Text"), [](const TextTarget &text) { return IKFontInfo(text).ClearFormats(); });
    case CmdFontColor:
    case CmdRecentFontColor: {
        // Only the command that brings a color updates the memory; the recent one applies what is
        // there. Both then write s_lastFontColor, so they can't diverge.
        if (id == CmdFontColor)
            rememberFontColor(data, group);
        return m_cmds->setCharacters(text("Font Color"),
            [](IKTextFont *font) { return setFill(font, Chp::TextColor, toFill(s_lastFontColor)); });
    }
    case CmdHighlightColor:
    case CmdRecentHighlightColor: {
        // Without an argument the last highlight is applied again. Unlike the font color, a 0 is
        // kept here, and toFill() then removes the highlight.
        if (id == CmdHighlightColor)
            s_lastHighlight = uint32_t(argument(data, group, StateValue, id, int(s_lastHighlight)));
        return m_cmds->setCharacters(text("Text Highlight Color"),
            [](IKTextFont *font) { return setFill(font, Chp::Highlight, toFill(s_lastHighlight)); });
    }
    case CmdFontOutlineColor: {
        const auto value = uint32_t(argument(data, group, StateValue, id, int(drawing::ThemeCommandColor | 2)));
        return m_cmds->setCharacters(text("Text Outline"), [&](IKTextFont *font) {
            // Starts from the outline that the font has and replaces only its fill, so its other
            // settings remain.
            drawing::Outline line = font->GetTextOutline();
            line.setFill(toFill(value));
            return font->SetTextOutline(line);
        });
    }
    default:
        return NotHandled;
    }
}

HRESULT KDgTxCmdBasicFont::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    // A disabled item gets MixedValue too, so that it doesn't go on showing the value of an
    // earlier selection.
    if (!enable(m_cmds, item)) {
        item->setValue(MixedValue);
        return S_OK;
    }
    const TextTarget texts = m_cmds->texts();
    if (const Toggle *toggle = toggleOf(id)) {
        item->setChecked(isOn(*toggle, texts));
        return S_OK;
    }
    ZVALUE value = 0;
    drawing::AbstractTextFrame *frame = texts.isAlive() ? texts.frame() : nullptr;
    switch (id) {
    case CmdClearFormats:
        return S_OK;
    case CmdFontName: {
        QString name;
        int id = 0;
        // For a reference to a theme font the upper half of the id gives the place in the list: 1
        // there becomes index 0, and 2 becomes index 1. Other fonts get -1, and the item is then
        // known by its text alone.
        IKFontInfo(texts).GetFontName(&id, &name);
        item->setText(wstr(name));
        // The list has the theme's fonts for headings and for the rest first, which may have the same name.
        item->setIndex(TxThemeFont::isReference(id) ? (id >> 16) - 1 : -1);
        return S_OK;
    }
    case CmdFontSize: {
        const int size = IKFontInfo(texts).shownFontSize();
        item->setValue(size > 0 ? size : MixedValue);
        return S_OK;
    }
    case CmdFontColor:
        item->setValue(common(texts, Chp::TextColor, &value) ? fromColor(fillOf(value), frame->getTheme()) : MixedValue);
        return S_OK;
    case CmdRecentFontColor:
        item->setValue(int32_t(s_lastFontColor));
        return S_OK;
    case CmdHighlightColor:
    case CmdRecentHighlightColor:
        // Both highlight items show the color last picked, not that of the selected text, as
        // CmdFontColor does for letters.
        item->setValue(int32_t(s_lastHighlight));
        return S_OK;
    case CmdFontOutlineColor:
        // Only the first piece is asked, so where outlines differ the item shows the first one and
        // not MixedValue.
        item->setValue(frame ? fromColor(texts.first().font()->GetTextOutline().fill(), frame->getTheme()) : MixedValue);
        return S_OK;
    default:
        return NotHandled;
    }
}

static int directionOf(ULONG id)
{
    return id == CmdIncreaseFontSize ? IKFontInfo::Larger : IKFontInfo::Smaller;
}

HRESULT KDgTxCmdChangeFontSize::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    const bool larger = id == CmdIncreaseFontSize;
    const WCHAR *name = larger ? text("Increase Font Size")
                               : text("Decrease Font Size");
    return m_cmds->change(name, [=](const TextTarget &text) { return IKFontInfo(text).ChangeFontSize(directionOf(id)); });
}

HRESULT KDgTxCmdChangeFontSize::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    // enable() sets the item by whether there is text at all; only then is it narrowed by whether
    // the size can still go that way.
    if (enable(m_cmds, item))
        item->setEnabled(IKFontInfo(m_cmds->texts()).CanChangeFontSize(directionOf(id)));
    return S_OK;
}

// Very tight, tight, normal, loose, very loose; 1/100 point.
constexpr int kSpacings[] = { -300, -150, 0, 300, 600 };

HRESULT KDgTxCmdCharacterSpacing::Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *data, IKApplication *)
{
    // The argument is an index into kSpacings: 3 stands for 300, which is 3 points. A missing one
    // means 2, normal spacing; an index outside the table is refused.
    const int index = argument(data, group, StateValue, id, 2);
    if (index < 0 || index >= int(std::size(kSpacings)))
        return E_INVALIDARG;
    return m_cmds->setCharacters(text("Character Spacing"),
        [&](IKTextFont *font) { return font->SetPropA(Chp::Spacing, ZVALUE(kSpacings[index]), 0); });
}

HRESULT KDgTxCmdCharacterSpacing::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    if (!enable(m_cmds, item))
        return S_OK;
    ZVALUE value = 0;
    // The result has to be tested along with the search: when the pieces differ, value may still
    // be 0, which would be found at index 2 and shown as normal. A common spacing outside the
    // table, such as 120, gives NoValue.
    const bool same = common(m_cmds->texts(), Chp::Spacing, &value);
    const int *found = std::find(std::begin(kSpacings), std::end(kSpacings), int(value));
    item->setValue(same && found != std::end(kSpacings) ? int32_t(found - kSpacings) : NoValue);
    return S_OK;
}

HRESULT KDgTxCmdCharacterSpacingCustom::Exec(
    const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *data, IKApplication *)
{
    ZVALUE value = 0;
    if (!data || FAILED(data->getParam(group, stateCode(StateText, id), nullptr, &value)) || !value)
        return NotHandled;
    bool isNumber = false;
    const double points = toQString(reinterpret_cast<BSTR>(value)).toDouble(&isNumber);
    // Freed right after parsing, ahead of the returns below.
    SysFreeString(reinterpret_cast<BSTR>(value));
    if (!isNumber || qAbs(points) > 1000)
        return E_INVALIDARG;
    // Points become hundredths, the unit of kSpacings: 1.5 is stored as 150. Rounding, not
    // cutting, absorbs the inexact product of a decimal fraction.
    return m_cmds->setCharacters(text("Character Spacing"),
        [&](IKTextFont *font) { return font->SetPropA(Chp::Spacing, ZVALUE(qRound(points * 100)), 0); });
}

HRESULT KDgTxCmdCharacterSpacingCustom::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    enable(m_cmds, item);
    return S_OK;
}

HRESULT KDgTxCmdClearWordArt::Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    return m_cmds->change(text("Clear WordArt"), [](const TextTarget &text) { return IKFontInfo(text).ClearWordArt(); });
}

HRESULT KDgTxCmdClearWordArt::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    enable(m_cmds, item);
    return S_OK;
}

// ----------------------------------------------------------------------------------------------------------- paragraphs

/// What all paragraphs have in common.
static bool commonPara(const TextTarget &text, uint32_t id, int *out)
{
    bool first = true;
    return text.readParas([&](KTextParaBase *para, const TextPiece &) {
        const int value = int(para->GetPropA(id, nullptr, nullptr));
        // The first paragraph agrees with itself. out is overwritten even when a paragraph
        // differs, so callers may use it only if the function returned true.
        const bool same = first || value == *out;
        *out = value;
        first = false;
        return same ? S_OK : S_FALSE;
    }) == S_OK;
}

static int alignmentOf(ULONG id)
{
    // Relies on the alignment commands being numbered in the same order as the TxAlign values: the
    // command two after CmdFormatAlignLeft yields TxAlignLeft + 2. Thai distribution doesn't fit
    // that row and is matched by itself. The upper half of the id is ignored.
    const int command = int(id & 0xFFFF);
    return command == CmdFormatAlignmentThaiDistributed ? int(TxAlignThaiDistribute) : TxAlignLeft + command - CmdFormatAlignLeft;
}

HRESULT KDgTxCmdAlignment::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    return m_cmds->change(text("Alignment"), [=](const TextTarget &text) {
        return text.changeParas([=](KTextParaBase *para, const TextPiece &where) {
            // Formulas in the same range are aligned through the frame's math face, where it has
            // one. The outcome reported is that of the paragraph alone.
            if (IKOMathTextFace *maths = where.frame()->mathFace())
                maths->align(where.where(), alignmentOf(id));
            return para->SetAlignment(alignmentOf(id));
        });
    });
}

HRESULT KDgTxCmdAlignment::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    int align = 0;
    if (enable(m_cmds, item))
        item->setChecked(commonPara(m_cmds->texts(), Pap::Alignment, &align) && align == alignmentOf(id));
    return S_OK;
}

// Ribbon value to baseline alignment.
constexpr int kFontAligns[] = { TxBaselineTop, TxBaselineCenter, TxBaselineRoman, TxBaselineBottom };

HRESULT KDgTxCmdFontAlignment::Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *data, IKApplication *)
{
    const int value = argument(data, group, StateValue, id, 0);
    // A value outside the table falls back to its first entry; nothing is refused here, unlike
    // with character spacing.
    const int align = kFontAligns[value >= 0 && value < int(std::size(kFontAligns)) ? value : 0];
    return m_cmds->setParagraphs(text("Font Alignment"),
        [&](KTextParaBase *para) { return para->SetTextAlign(align); });
}

HRESULT KDgTxCmdFontAlignment::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    int align = 0;
    if (enable(m_cmds, item)) {
        const bool same = commonPara(m_cmds->texts(), Pap::BaselineAlign, &align);
        // The way back from alignment to ribbon value, so the order of kFontAligns matters to both
        // directions. Differing paragraphs, or an alignment not in the table, show NoValue.
        const int *found = std::find(std::begin(kFontAligns), std::end(kFontAligns), align);
        item->setValue(same && found != std::end(kFontAligns) ? int32_t(found - kFontAligns) : NoValue);
    }
    return S_OK;
}

HRESULT KDgTxCmdLineSpacingNumber::Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *data, IKApplication *)
{
    // Tenths of a line: 15 sets 1.5 lines, and a missing argument sets single spacing. The 1
    // passed along says that the amount is in lines and not in points.
    const int tenths = argument(data, group, StateValue, id, 10);
    if (tenths <= 0)
        return E_INVALIDARG;
    return m_cmds->setParagraphs(text("Line Spacing"),
        [&](KTextParaBase *para) { return para->SetLineSpacing(tenths / 10.f, 1); });
}

HRESULT KDgTxCmdLineSpacingNumber::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    int spacing = 0;
    if (enable(m_cmds, item)) {
        const bool same = commonPara(m_cmds->texts(), Pap::LineSpacing, &spacing);
        // Gives back the tenths that Exec takes: an amount of 150 shows as 15. The division drops
        // the rest, so 115 shows as 11. Spacing held in twips has no such number and shows
        // NoValue.
        item->setValue(same && !TxLineSpacing::isTwips(spacing) ? TxLineSpacing::amount(spacing) / 10 : NoValue);
    }
    return S_OK;
}

HRESULT KDgTxCmdChangeSpace::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    const bool more = id == CmdIncreaseSpace;
    const WCHAR *name = more ? text("Increase Paragraph Spacing")
                             : text("Decrease Paragraph Spacing");
    return m_cmds->setParagraphs(name, [more](KTextParaBase *para) -> HRESULT {
        float amount = 1;
        int inLines = 0;
        para->GetLineSpacing(&amount, &inLines);
        // Reckoned in whole per cent, so that repeated steps don't gather float errors: 1.15 lines
        // become 115, then 125, and are set as 1.25. A step that would leave 0 to 999, such as
        // from 5 down to -5, leaves the paragraph as it is.
        const int percent = qRound(amount * 100) + (more ? 10 : -10);
        // Spacing in points is the user's own, and stays.
        return inLines && percent >= 0 && percent <= 999 ? para->SetLineSpacing(percent / 100.f, 1) : S_FALSE;
    });
}

HRESULT KDgTxCmdChangeSpace::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    enable(m_cmds, item);
    return S_OK;
}

HRESULT KDgTxCmdChangeIndent::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    const int by = id == CmdIncreaseIndent ? 1 : -1;
    return m_cmds->change(txLevelStepName(by), [by](const TextTarget &text) { return txChangeLevels(text, by); });
}

HRESULT KDgTxCmdChangeIndent::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    if (enable(m_cmds, item))
        item->setEnabled(txMayChangeLevels(m_cmds->texts(), id == CmdIncreaseIndent ? 1 : -1));
    return S_OK;
}

static bool hasList(const TextTarget &text, int type)
{
    return text.readParas([type](KTextParaBase *para, const TextPiece &) {
        // Picture bullets count as bullets, so the Bullets item is checked for them and switches
        // them off.
        const int own = int(para->GetPropA(Pap::ListType, nullptr, nullptr));
        return (own == TxPictureList ? int(TxBulletList) : own) == type ? S_OK : S_FALSE;
    }) == S_OK;
}

/// Which sign stands in front is up to the caller: its value is a character or a numbering style, its text the font.
/// Macros have one value for all: 0 and 1 switch, other numbers are signs, and "Wingdings 167" is one with its font.
HRESULT KDgTxCmdNumbering::Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *data, IKApplication *)
{
    const int type = id == CmdNumbering ? TxNumberList : TxBulletList;
    TxListFormat format;
    int on = argument(data, group, StateChecked, id, NoValue);
    // Without an explicit state the command toggles: it switches off only if all paragraphs
    // already have this type of list, otherwise it gives the list to all.
    if (on == NoValue)
        on = !hasList(m_cmds->texts(), type);
    format.sign = argument(data, group, StateValue, id, NoValue);
    format.first = argument(data, group, StateNumber, id, 0);
    ZVALUE fontText = 0;
    if (data)
        data->getParam(group, stateCode(StateText, id), nullptr, &fontText);
    // The text is taken into format.font before the string, which is owned here, is freed.
    format.font = toQString(reinterpret_cast<BSTR>(fontText));
    SysFreeString(reinterpret_cast<BSTR>(fontText));
    bool isMacro = false;
    // A text whose last word is a whole number is taken as a macro's value. "Wingdings 167" has
    // its space at 9, which gives sign 167 and font "Wingdings". A plain "Wingdings" isn't a
    // number, so the arguments read above stand.
    const int space = format.font.lastIndexOf(QLatin1Char(' ')), sign = format.font.midRef(space + 1).toInt(&isMacro);
    if (isMacro) {
        // A font in front always means on. Alone, "0" switches off, "1" switches on with no
        // particular sign, and "167" is itself the sign.
        on = space >= 0 || sign;
        format.sign = space < 0 && sign == 1 ? NoValue : sign;
        format.first = 0;
        // For numbering the number is a style, and the font is dropped.
        format.font = type == TxNumberList ? QString() : format.font.left(std::max(0, space));
    }
    format.type = on ? type : int(TxNoList);
    // Switching off where no paragraph has a list would change nothing, so no step is opened for
    // it.
    if (!on && hasList(m_cmds->texts(), TxNoList))
        return S_FALSE;
    return m_cmds->change(type == TxNumberList ? text("Numbering") : text("Bullets"),
        [&](const TextTarget &text) { return txSetList(text, format); });
}

/// The bullet or numbering style that all paragraphs share.
static int commonListSign(const TextTarget &text, int type)
{
    int sign = NoValue;
    if (type == TxBulletList)
        return commonPara(text, Pap::BulletChar, &sign) ? sign : NoValue;
    // Numbered paragraphs hold only an index into the lists of their stream; the style stands
    // there. Paragraphs of different lists thus still agree if the styles are equal. An index
    // outside the lists ends the search and gives NoValue.
    const HRESULT hr = text.stored().readParas([&](KTextParaBase *para, const TextPiece &where) {
        auto *stream = dynamic_cast<KTextStreamBase *>(where.stream());
        const int number = int(para->GetPropA(Pap::ListId, nullptr, nullptr));
        if (!stream || number < 0 || number >= stream->data().lists.size())
            return S_FALSE;
        const int style = stream->data().lists.at(number).style;
        const bool same = sign == NoValue || style == sign;
        sign = style;
        return same ? S_OK : S_FALSE;
    });
    return hr == S_OK ? sign : NoValue;
}

HRESULT KDgTxCmdNumbering::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    if (enable(m_cmds, item)) {
        const int type = id == CmdNumbering ? TxNumberList : TxBulletList;
        const bool checked = hasList(m_cmds->texts(), type);
        item->setChecked(checked);
        item->setValue(checked ? commonListSign(m_cmds->texts(), type) : NoValue);
    }
    return S_OK;
}

HRESULT KDgTxCmdTextDirectionHorizontal::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    const bool toLeft = id == CmdR2LTextDirection;
    return m_cmds->change(text("Change Text Direction"), [toLeft](const TextTarget &text) {
        const HRESULT hr = text.changeParas([toLeft](KTextParaBase *para, const TextPiece &) { return txTurnParagraph(para, toLeft); });
        for (const TextPiece &piece : text.stored().pieces()) {
            // Columns are turned per stream, and only for a piece that begins at the very start of
            // its text. A selection that begins further in turns its paragraphs alone. The result
            // returned remains that of the paragraphs.
            if (!piece.start())
                txTurnColumns(piece.stream());
        }
        return hr;
    });
}

HRESULT KDgTxCmdTextDirectionHorizontal::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    // Each of the two items asks whether all paragraphs run its way, so with mixed paragraphs
    // neither is checked.
    if (enable(m_cmds, item))
        item->setChecked(m_cmds->texts().readParas([id](KTextParaBase *para, const TextPiece &) {
            return txRunsToLeft(para) == (id == CmdR2LTextDirection) ? S_OK : S_FALSE;
        }) == S_OK);
    return S_OK;
}

// --------------------------------------------------------------------------------------------------------------- frames

/// What all frames have in common, else -2; 1 like new ones before there are any. get: HRESULT (const IKTextFrame *, int *)
template <class Get> static int commonOfFrames(const TextTarget &text, Get &&get)
{
    // Unknown marks that no frame has been read yet. Pieces without a frame are skipped; if none
    // has one, the answer is Standard.
    constexpr int Mixed = -2, Unknown = 0, Standard = 1;
    int common = Unknown;
    for (const TextPiece &piece : text.pieces()) {
        // Set before the call because the result of get is ignored: a frame that doesn't fill in
        // its value counts as Standard.
        int own = Standard;
        if (!piece.frame())
            continue;
        get(static_cast<IKTextFrame *>(piece.frame()), &own);
        if (common != Unknown && own != common)
            return Mixed;
        common = own;
    }
    return common == Unknown ? Standard : common;
}

static int orientationOf(const TextTarget &text)
{
    return commonOfFrames(text, [](const IKTextFrame *frame, int *out) { return frame->GetOrientation(out); });
}

static HRESULT changeFrames(KDgTxCmds *commands, const WCHAR *name, const std::function<HRESULT(IKTextFrame *)> &edit)
{
    return commands->change(name, [&edit](const TextTarget &text) {
        // Stays a failure if no piece is alive, so change() doesn't complete a step in which
        // nothing was edited.
        HRESULT hr = E_FAIL;
        for (const TextPiece &piece : text.pieces()) {
            // Asked between frames only. Stopping returns E_ABORT, which change() treats as any
            // other failure.
            if (!goOnChanging())
                return E_ABORT;
            if (!piece.isAlive())
                continue;
            const BreaksAllowed whole(false);
            hr = edit(piece.frame());
            // The first failure ends the loop; frames before it have been edited by then, and the
            // step stays incomplete.
            if (FAILED(hr))
                break;
        }
        return hr;
    });
}

HRESULT KDgTxCmdBaseLineAlignment::Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *data, IKApplication *)
{
    const int value = argument(data, group, StateValue, id, 0);
    // Ribbon values 0, 1 and 2 become anchors 1, 3 and 4; any other value is treated as 0. Get
    // below holds the same pairs the other way round, so a change here has to be made there too.
    const int anchor = value == 1 ? 3 : value == 2 ? 4 : 1;
    return changeFrames(m_cmds, text("Alignment"), [&](IKTextFrame *frame) {
        const HRESULT hr = frame->SetVerticalAnchor(anchor);
        // The horizontal anchor is put back to 1 as well, because Get recognizes the three choices
        // only with that one.
        return SUCCEEDED(hr) ? frame->SetHorizontalAnchor(1) : hr;
    });
}

HRESULT KDgTxCmdBaseLineAlignment::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    if (!enable(m_cmds, item))
        return S_OK;
    const TextTarget texts = m_cmds->texts();
    const int across = commonOfFrames(texts, [](const IKTextFrame *frame, int *out) { return frame->GetHorizontalAnchor(out); });
    const int down = commonOfFrames(texts, [](const IKTextFrame *frame, int *out) { return frame->GetVerticalAnchor(out); });
    // Frames that differ give -2 from commonOfFrames(), which matches no choice and so ends as
    // NoValue. For example, across 1 with down 4 shows 2.
    item->setValue(across != 1 ? NoValue : down == 1 ? 0 : down == 3 ? 1 : down == 4 ? 2 : NoValue);
    return S_OK;
}

HRESULT KDgTxCmdTextDirection::Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    // Mixed has to equal the mark that commonOfFrames() returns for differing frames.
    enum { Mixed = -2, Horizontal = 1, VerticalEastAsian = 4 };
    const int now = orientationOf(m_cmds->texts());
    // All frames get the same direction: horizontal or differing ones become vertical, and any
    // common direction other than horizontal goes back to horizontal.
    const int next = now == Horizontal || now == Mixed ? VerticalEastAsian : Horizontal;
    return changeFrames(m_cmds, text("Change Text Direction"), [=](IKTextFrame *frame) { return frame->SetOrientation(next); });
}

HRESULT KDgTxCmdTextDirection::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    // Greater than 1 takes in every orientation but the horizontal one, and leaves out the -2 of
    // differing frames.
    item->setChecked(enable(m_cmds, item) && orientationOf(m_cmds->texts()) > 1);
    return S_OK;
}

// -------------------------------------------------------------------------------------------------------------- editing

static drawing::KTextEditFilter *filterOf(KDgTxCmds *commands)
{
    auto *control = dynamic_cast<drawing::TextFrameControl *>(commands->control());
    return control ? control->getTextEditFilter() : nullptr;
}

HRESULT KDgTxCmdSelectAll::Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    drawing::KTextEditFilter *filter = filterOf(m_cmds);
    KTxFilterHelper *editor = filter ? filter->existingHelper() : nullptr;
    return editor ? editor->SelectAll() : NotHandled;
}

HRESULT KDgTxCmdSelectAll::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    // Without an open text it is about shapes or slides.
    if (!item || !filterOf(m_cmds))
        return NotHandled;
    enable(m_cmds, item);
    return S_OK;
}

HRESULT KDgTxCmdFormatPainter::Exec(const GUID *, ULONG, OLECMDEXECOPT option, IDataPump *, IKApplication *)
{
    // Of several selected texts the last one is the model whose format is picked up. With no text
    // there is nothing to start from, and the command is left unhandled.
    const std::vector<TextPiece> texts = m_cmds->texts().pieces();
    return texts.empty() ? NotHandled
                         : KTextFormatPainter::start(m_cmds->control(), texts.back().range(), option & ExecuteUntilCancelled);
}

HRESULT KDgTxCmdFormatPainter::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    // Without text this declines instead of greying the item as most commands here do, so the item
    // is left untouched.
    if (!item || !m_cmds->isEnable())
        return NotHandled;
    item->setEnabled(true);
    const GlobalFilterMgr *manager = m_cmds->control()->getGlobalFilterMgr();
    item->setChecked(manager && manager->isFormatPainterOn());
    return S_OK;
}

HRESULT KDgTxCmdExitEdit::Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    drawing::KTextEditFilter *filter = filterOf(m_cmds);
    return filter ? filter->leaveFilter(1, nullptr, nullptr) : NotHandled;
}

HRESULT KDgTxCmdExitEdit::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    drawing::KTextEditFilter *filter = filterOf(m_cmds);
    // The item is hidden, not just greyed, unless a text is open for editing. That is why this Get
    // doesn't use enable(), which would make it visible.
    const bool editing = filter && filter->textframeVisual() && filter->textframeVisual()->isTextEditState();
    item->setVisible(editing);
    item->setEnabled(editing);
    return S_OK;
}
