/*
 * Gives texts and shapes their links and click actions, reads them back and changes how linked
 * text looks. A command lets LinkTarget::selected find the text or shape that is meant and hands
 * it, or its action settings, to a dialog within a named step; the dialog writes back through
 * ILinkTarget. Between a LinkValue and an ActionSetting, linkOf and the free setLink translate,
 * also for SettingTarget, which needs no selected text or shape. A LinkTarget holds a text with a
 * range or else a shape, and its methods branch on which it is.
 */
#include "core/api/enums.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/variant.h"
#include "core/drawing/click_names.h"
#include "core/drawing/contrast.h"
#include "core/drawing/format_item.h"
#include "core/drawing/theme.h"
#include "core/edit/selected_formats.h"
#include "core/layer/command_ids.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "core/smartart/diagram.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/model/text/text_fonts.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QUrl>

using drawing::AbstractShape;
using oldapi::zavFalse;
using oldapi::zavTrue;
using oldapi::ZavTriState;
using zbase::tv_stdptr;

LinkValue linkOf(vynoldapi::ActionSetting *setting)
{
    LinkValue value;
    tv_stdptr<vynoldapi::Hyperlink> link;
    int32_t action = 0;
    ZavTriState returns = zavFalse;
    zbase::tv_bstr address, place, tip, show;
    setting->get_Action(&action);
    setting->get_ShowAndReturn(&returns);
    setting->get_SlideShowName(show.put());
    // If the link can't be had, address, place and tip stay empty, while the action and the show
    // are still reported.
    if (SUCCEEDED(setting->get_Hyperlink(link.put()))) {
        link->get_Address(address.put());
        link->get_SubAddress(place.put());
        link->get_ScreenTip(tip.put());
    }
    // A negative action is taken as no link.
    value.jump = std::max(action, 0);
    value.address = address.toQString();
    value.place = place.toQString();
    value.tip = tip.toQString();
    value.show = show.toQString();
    value.returns = returns != zavFalse;
    // isChosen stays false: an address that was merely read is not one that somebody picked, and
    // setLink treats the two differently.
    return value;
}

static LinkValue withoutFolder(LinkValue value)
{
    const QString address = linkBeside(value.address, Asker::of(KVApplication::getInstance()->activePresentation()).folder());
    // Text that merely repeats the address follows it. If the address becomes "notes.txt", so does
    // such a text, while "My notes" stays as it is.
    if (value.text == value.address)
        value.text = address;
    value.address = address;
    return value;
}

QString nameOfOwnLink(const QString &address)
{
    drawing::LinkFolder *places = placesOf(KVApplication::getInstance()->activePresentation());
    // Without places to name it by, the address stays as it is.
    return places ? drawing::nameForClick(address, *places) : address;
}

HRESULT setLink(vynoldapi::ActionSetting *setting, const LinkValue &wanted)
{
    tv_stdptr<vynoldapi::Hyperlink> link;
    // Links that nobody chose here keep their address letter for letter.
    const LinkValue value = wanted.isChosen ? withoutFolder(wanted) : wanted;
    // The name of the show goes in before the action and ShowAndReturn after it; other jumps touch
    // neither.
    if (value.jump == LinkValue::ToShow)
        setting->put_SlideShowName(zbase::tv_bstr(value.show).get());
    HRESULT hr = setting->put_Action(value.jump);
    // The link is fetched after the action was set, so that it belongs to the new action.
    if (SUCCEEDED(hr))
        hr = setting->get_Hyperlink(link.put());
    if (FAILED(hr))
        return hr;
    if (value.jump == LinkValue::ToShow)
        setting->put_ShowAndReturn(value.returns ? zavTrue : zavFalse);
    if (value.jump == LinkValue::ToAddress) {
        // A chosen address is stored under the name for clicks, whereas the gate below is told the
        // address itself.
        link->put_Address(zbase::tv_bstr(value.isChosen ? nameOfOwnLink(value.address) : value.address).get());
        link->put_SubAddress(zbase::tv_bstr(value.place).get());
        // Nobody asks people about their own documents, least of all before an audience.
        if (value.isChosen)
            Gate::allowLink(Asker::of(KVApplication::getInstance()->activePresentation()), value.address);
    }
    return link->put_ScreenTip(zbase::tv_bstr(value.tip).get());
}

namespace {

class SettingTarget final : public zbase::KUnknown<ILinkTarget> {
public:
    explicit SettingTarget(vynoldapi::ActionSetting *setting)
        : m_setting(setting)
    {
    }
    LinkValue link() override
    {
        LinkValue value = linkOf(m_setting.get());
        // A setting alone has no text to rewrite, so the dialog must not offer to change it.
        value.hasOwnText = true;
        return value;
    }
    HRESULT setLink(const LinkValue &value) override { return ::setLink(m_setting.get(), value); }
    HRESULT removeLink() override { return m_setting->put_Action(0); }
    std::optional<KVynHyperLinkData> look() override { return {}; }
    IPresentation *presentation() override { return selection::presentation(); }

private:
    // Holds a reference, so the setting lives as long as the dialog keeps the target.
    const tv_stdptr<vynoldapi::ActionSetting> m_setting;
};

}

tv_stdptr<ILinkTarget> linkTargetOf(vynoldapi::ActionSetting *setting)
{
    return zbase::adoptPtr<ILinkTarget>(new SettingTarget(setting));
}

namespace {

const NamedText insertStep { "Insert Hyperlink" };
const NamedText editStep { "Edit Hyperlink" };
const NamedText removeStep { "Remove Hyperlink" };
const NamedText colorStep { "Change Hyperlink Color" };
const NamedText allColorsStep { "Change Hyperlink Theme Color" };
const NamedText actionStep { "Action Settings" };

// Can't be mistaken for a real value: colours run from 0 to 0xFFFFFF and underlining is 0 or 1.
constexpr int LikeTheme = -1;

int numberOf(const QColor &color)
{
    // Red sits in the lowest byte: pure red gives 0x0000FF, pure blue 0xFF0000. An invalid colour
    // becomes LikeTheme, and colorOf turns it back.
    return color.isValid() ? color.blue() << 16 | color.green() << 8 | color.red() : LikeTheme;
}
QColor colorOf(int number)
{
    return number == LikeTheme ? QColor() : QColor(number & 0xFF, number >> 8 & 0xFF, number >> 16 & 0xFF);
}

/// What a link has of its own; the rest is like the theme.
struct OwnLook {
    int32_t color = LikeTheme, visited = LikeTheme, underline = LikeTheme;

    static OwnLook of(vynoldapi::Hyperlink *link)
    {
        OwnLook look;
        // Without a link everything stays like the theme.
        if (link) {
            link->get_HlinkColor(&look.color);
            link->get_FolHlinkColor(&look.visited);
            link->get_HlinkUnderline(&look.underline);
        }
        return look;
    }
    HRESULT give(vynoldapi::Hyperlink *link) const
    {
        link->put_HlinkColor(color);
        link->put_FolHlinkColor(visited);
        return link->put_HlinkUnderline(underline);
    }
};

/// All links that have no look of their own follow, also those that come later.
HRESULT restyleThemeLinks(const KVynHyperLinkData &look)
{
    using Links = drawing::ThemeHyperlinkScheme;
    // Stops at the first master that fails. Those before it are changed by then, so the caller's
    // step has to cover the whole loop.
    for (ISlideBase *master : selectedMasters()) {
        const drawing::ThemeColorScheme *now = master->getThemeAgent()->colorScheme();
        // Works on a copy, so the other colours of the scheme are kept; an invalid link colour
        // leaves its entry alone.
        drawing::ThemeColorScheme colors = now ? *now : drawing::ThemeColorScheme();
        if (look.linkColor.isValid())
            colors.setColor(drawing::Color::Hyperlink, drawing::Color::fromQColor(look.linkColor));
        if (look.visitedLinkColor.isValid())
            colors.setColor(drawing::Color::FollowedHyperlink, drawing::Color::fromQColor(look.visitedLinkColor));
        const Links links(look.isUnderlined ? Links::Underlined : Links::NotUnderlined);
        const HRESULT hr = setThemeParts(master, { &colors, nullptr, nullptr, &links });
        if (FAILED(hr))
            return hr;
    }
    return S_OK;
}

bool areThemeLinksUnderlined()
{
    const std::vector<ISlideBase *> masters = selectedMasters();
    const auto *links = masters.empty() ? nullptr : masters.front()->getThemeAgent()->hyperlinkScheme();
    // The first selected master speaks for the others. Without a master, or without a scheme of
    // its own, links count as underlined.
    return !links || links->underline() == drawing::ThemeHyperlinkScheme::Underlined;
}

KVynHyperLinkData lookOf(vynoldapi::Hyperlink *link)
{
    const OwnLook own = OwnLook::of(link);
    // Underlining has three states: LikeTheme asks the master, 0 means no, anything else yes.
    // Colours like the theme are passed on as invalid ones.
    return { colorOf(own.color), colorOf(own.visited), own.underline == LikeTheme ? areThemeLinksUnderlined() : own.underline != 0 };
}

HRESULT restyle(vynoldapi::Hyperlink *link, const KVynHyperLinkData &look)
{
    // For one link all three values become its own. Invalid colours turn into LikeTheme, but
    // underlining is stored as 0 or 1 and no longer follows the theme.
    if (!look.applyToAll)
        return OwnLook { numberOf(look.linkColor), numberOf(look.visitedLinkColor), look.isUnderlined }.give(link);
    // The edited link first loses its own look, or it would not follow the theme that changes
    // next.
    OwnLook().give(link);
    return restyleThemeLinks(look);
}

// The apostrophe keeps words such as "don't" in one piece.
bool isWordCharacter(QChar character) { return character.isLetterOrNumber() || character == '_' || character == '\''; }

/// The selected text, the link or else the word that the caret is in, or the selected shape.
class LinkTarget final : public zbase::KUnknown<ILinkTarget> {
public:
    static tv_stdptr<LinkTarget> selected()
    {
        const auto target = zbase::adoptPtr(new LinkTarget);
        // Text being edited goes before a selected shape.
        const TxPart edited = selection::editedPart();
        if (edited.text) {
            target->m_text = dynamic_cast<KTextStreamBase *>(edited.text);
            target->findText(edited.range);
        } else {
            target->m_shape = selection::singleShape();
            target->preferWholeText();
        }
        // Null when there is neither, which callers must check.
        return target->m_text || target->m_shape ? target : tv_stdptr<LinkTarget>();
    }

    /// Without selected letters there is nothing in the text to click on: it is for the shape, or in cells for all words.
    void needPlaceToClick()
    {
        // A shape or a selected range already offers something to click on.
        if (!m_text || m_range.length)
            return;
        // The parent is an ordinary shape, or else the text is in a cell or diagram, where the
        // shape can't take the action.
        auto *shape = dynamic_cast<AbstractShape *>(m_text->GetTextFrame()->getParent());
        if (shape && !drawing::smartart::diagramAround(shape)) {
            m_shape = shape;
            m_text = nullptr;
            // A placeholder with text turns back into text here, this time the whole of it.
            preferWholeText();
        } else {
            // Leaves out the closing paragraph mark: a length of 6 for "Hello" and its mark gives
            // the range 0 to 5.
            m_range = { 0, m_text->GetLength() - 1 };
        }
    }
    // For the whole range, as needed for writing; present is for reading and may answer for a
    // smaller part.
    tv_stdptr<vynoldapi::ActionSettings> settings() const { return settingsOf(m_range); }
    // Goes through present, so a selection that begins with plain words and then meets a link
    // counts as linked.
    bool hasLink() { return link().jump > 0; }
    bool isText() const { return m_text; }
    tv_stdptr<vynoldapi::Hyperlink> hyperlink() const
    {
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        const auto settings = present();
        if (settings && SUCCEEDED(settings->Item(1, click.put())))
            click->get_Hyperlink(link.put());
        return link;
    }
    enum When { OnClick = 1, UnderPointer = 2 };
    /// Goes to a slide, a show or an address; a program or sound isn't called a link.
    bool leadsAway(When when) const
    {
        tv_stdptr<vynoldapi::ActionSetting> setting;
        int32_t action = 0;
        const auto settings = present();
        if (settings && SUCCEEDED(settings->Item(when, setting.put())))
            setting->get_Action(&action);
        // Actions 1 to 7 and 10 count. A macro is 8 and a program 9, so they don't.
        return (action > 0 && action <= LinkValue::ToAddress) || action == LinkValue::ToShow;
    }
    /// What the dialog for links has no place for: a sound, a program, the end of the show, or something that happens under
    /// the pointer.
    bool hasOtherActions() const
    {
        enum { None = 0, LastSlideViewed = 5, EndShow = 6, RunMacro = 8, RunProgram = 9, ObjectVerb = 11, Play = 12 };
        static constexpr int others[] = { LastSlideViewed, EndShow, RunMacro, RunProgram, ObjectVerb, Play };
        const auto settings = present();
        // The click and the pointer have separate settings, and the dialog for links edits the
        // click alone.
        for (const int kind : { OnClick, UnderPointer }) {
            tv_stdptr<vynoldapi::ActionSetting> setting;
            tv_stdptr<vynoldapi::SoundEffect> sound;
            // Declared inside the loop, so that nothing read for the click is carried over to the
            // pointer.
            int32_t action = None, soundKind = 0;
            if (!settings || FAILED(settings->Item(kind, setting.put())))
                continue;
            setting->get_Action(&action);
            if (SUCCEEDED(setting->get_SoundEffect(sound.put())) && sound)
                sound->get_Type(&soundKind);
            const bool isOther = std::find(std::begin(others), std::end(others), action) != std::end(others);
            // Under the pointer even an ordinary jump counts. On a click it takes a sound or one
            // of the listed actions: 7, an address, passes, while 9, a program, doesn't.
            if (soundKind > 0 || isOther || (kind == UnderPointer && action > None))
                return true;
        }
        return false;
    }

    LinkValue link() override
    {
        tv_stdptr<vynoldapi::ActionSetting> click;
        const auto settings = present();
        // Link data come from the first linked part, but the text below is that of the whole
        // range.
        LinkValue value = settings && SUCCEEDED(settings->Item(1, click.put())) ? linkOf(click.get()) : LinkValue();
        value.text = m_shape ? QString() : shownText(m_text, m_range);
        // Text across several paragraphs or lines would lose its breaks if it were typed anew, so
        // it is marked as fixed.
        value.hasOwnText = m_shape || value.text.contains(QChar(TxParagraphMark)) || value.text.contains(QChar(TxLineBreak));
        value.page = page;
        return value;
    }
    HRESULT setLink(const LinkValue &wanted) override
    {
        // Done before the texts are compared, because a text that repeats the address changes
        // along with it.
        const LinkValue value = wanted.isChosen ? withoutFolder(wanted) : wanted;
        // Must be asked before the text is replaced, since the old link goes with the old text.
        const bool isNew = !hasLink();
        // Words are written when nothing is selected, or when a text is given that differs. For a
        // selected "Home", the text "Home" or an empty one changes nothing, while "Start" replaces
        // it.
        const bool isWritten = m_text && (!m_range.length || (!value.text.isEmpty() && value.text != shownText(m_text, m_range)));
        // Saved for the same reason. When the new text takes the place of an old link and nobody
        // chose a look, the link gets this one back.
        const OwnLook before = isWritten ? OwnLook::of(hyperlink().get()) : OwnLook();
        if (isWritten) {
            // A link without a text shows its address. If that is empty too, replaceText refuses
            // and nothing is linked.
            const QString text = !value.text.isEmpty() ? value.text : value.address;
            const HRESULT hr = replaceText(text);
            if (FAILED(hr))
                return hr;
        }
        tv_stdptr<vynoldapi::ActionSetting> click;
        // Asked after the replacement, when m_range covers the new words.
        const auto settings = this->settings();
        const HRESULT hr = settings && SUCCEEDED(settings->Item(1, click.put())) ? ::setLink(click.get(), value) : E_FAIL;
        if (FAILED(hr))
            return hr;
        // A link that was there before keeps the look it had.
        if (m_text && isNew)
            keepReadable();
        // New text has a new link.
        if (const auto link = value.look || isWritten ? hyperlink() : nullptr)
            value.look ? restyle(link.get(), *value.look) : isNew ? S_OK : before.give(link.get());
        // Puts the caret behind the new words, with nothing selected.
        if (isWritten)
            showFoundText({ m_text->GetTextFrame(), { m_range.end(), 0 } });
        return S_OK;
    }
    HRESULT removeLink() override
    {
        // Remains if a text has no linked part, so removing nothing is reported as a failure.
        HRESULT hr = E_FAIL;
        // A selection may hold several links, and each is removed by itself. For a shape the loop
        // runs once, and settingsOf ignores the range. After a failure the parts already done stay
        // without a link.
        for (const TxBeanGCPRange &part : m_text ? linkedParts() : std::vector<TxBeanGCPRange> { m_range }) {
            tv_stdptr<vynoldapi::ActionSetting> click;
            const auto settings = settingsOf(part);
            hr = settings && SUCCEEDED(settings->Item(OnClick, click.put())) ? click->put_Action(0) : E_FAIL;
            if (FAILED(hr))
                break;
            // Other programs follow this one when people click.
            tv_stdptr<vynoldapi::ActionSetting> over;
            // An action under the pointer goes just when it has an address; a plain jump stays.
            // Its result doesn't change what the caller gets.
            if (SUCCEEDED(settings->Item(UnderPointer, over.put())) && !::linkOf(over.get()).address.isEmpty())
                over->put_Action(0);
        }
        return hr;
    }
    std::optional<KVynHyperLinkData> look() override
    {
        return m_text ? lookOf(hyperlink().get()) : std::optional<KVynHyperLinkData>();
    }
    IPresentation *presentation() override { return selection::presentation(); }

    int page = -1; ///< that the dialog opens with

private:
    tv_stdptr<vynoldapi::ActionSettings> settingsOf(TxBeanGCPRange part) const
    {
        tv_stdptr<vynoldapi::ActionSettings> settings;
        IKCoreObject *parent = KVApplication::getInstance()->activePresentation();
        // A shape has one set of actions, so part plays no role. If the creation fails the result
        // is null, and callers check for that.
        if (m_shape) {
            createActionSettings(parent, m_shape, settings.put());
        } else {
            tv_stdptr<IKTextRange> range;
            if (SUCCEEDED(_TxCreateTextRange(m_text, part, range.put())))
                createActionSettings(parent, TextTarget(range.get()), settings.put());
        }
        return settings;
    }
    /// The selected text may begin before its first link.
    std::vector<TxBeanGCPRange> linkedParts() const
    {
        std::vector<TxBeanGCPRange> parts;
        tv_stdptr<IKTxReadIterator> links;
        // A shape has no text to search, and the empty list makes present fall back to settingsOf
        // for the shape.
        if (!m_text || FAILED(m_text->CreateReadIterator(links.put())))
            return parts;
        // Goes from run to run, linked or not. With a range from 0 to 20 and a link from 5 to 30,
        // the plain run ends at 5, the next is cut at 20, and the part is { 5, 15 }.
        for (int at = m_range.start; at < m_range.end() && SUCCEEDED(links->MoveTo(at));) {
            tv_stdptr<IUnknown> found;
            TxBeanGCPRange same;
            // A run that doesn't get past the current position would keep the loop going forever.
            if (FAILED(links->GetInteraction(&same, found.put())) || same.end() <= at)
                break;
            const int end = std::min(same.end(), m_range.end());
            // Runs without a link are skipped, but they still move the position on.
            if (found)
                parts.push_back({ at, end - at });
            at = end;
        }
        return parts;
    }
    /// Of the first link, if there is one.
    tv_stdptr<vynoldapi::ActionSettings> present() const
    {
        const std::vector<TxBeanGCPRange> parts = linkedParts();
        // Without a linked part the settings of the range itself are returned, so the result
        // doesn't prove that there is a link.
        return settingsOf(parts.empty() ? m_range : parts.front());
    }
    /// On a shape or cell of nearly the same colour as links the words would vanish: there they keep their own.
    void keepReadable() const
    {
        // Below this contrast between link colour and background the words count as unreadable.
        constexpr double Vanishing = 3;
        ISlideBase *page = getSlideBase(m_text->GetTextFrame());
        auto *shape = dynamic_cast<AbstractShape *>(m_text->GetTextFrame()->getParent());
        // The text belongs to a shape or to a table cell, and a cell's fill is found by way of the
        // selected formats.
        const drawing::Fill fill = shape ? shownFill(shape)
                                         : firstOf(selectedFormats(selection::view()).get(), FormatReach::Owners, [](FormatItem &item) { return item.fill(); }); // a cell
        // Only a solid fill has one colour to compare with; other fills leave the link as the
        // theme has it.
        if (fill.type() != drawing::FillSolid || !page || !page->getThemeAgent())
            return;
        const drawing::SchemeColorInterpreter colors = page->getThemeAgent()->colorInterpreter();
        // Both colours go through the interpreter of this page, so the comparison uses the colours
        // of its theme.
        if (drawing::contrast(fill.color().toRgb(colors), drawing::Color(drawing::Color::Hyperlink).toRgb(colors)) >= Vanishing)
            return;
        tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange span;
        const bool isFound = SUCCEEDED(m_text->GetFontByIndex(m_text->LocateSpanGCP(m_range.start), font.put(), &span));
        if (auto *own = isFound ? dynamic_cast<KVynTextFont *>(font.get()) : nullptr)
            own->giveLinkColorOfText();
    }
    /// What is written in a placeholder is the link, not the place that a layout gives it.
    void preferWholeText()
    {
        const VynIndividualShape *placeholder = m_shape ? asPlaceholder(m_shape) : nullptr;
        // Placeholder types beyond PlaceholderObject, and placeholders without text, remain
        // shapes.
        AbstractTextStream *text = placeholder && placeholder->placeholderType() <= PlaceholderObject && m_shape->hasTextFrame() && m_shape->textFrame()->hasText()
            ? m_shape->textFrame()->textstream()
            : nullptr;
        // A header keeps the link on its shape as well.
        if (!text || placeholder->placeholderType() == PlaceholderHeader)
            return;
        m_text = dynamic_cast<KTextStreamBase *>(text);
        m_range = { 0, text->GetLength() - 1 };
        // The shape is given up once the text is really there, so that one of the two stays set.
        if (m_text)
            m_shape = nullptr;
    }
    void findText(TxBeanGCPRange range)
    {
        // The end of the paragraph is no part of a link.
        const auto take = [this](const TxBeanGCPRange &taken) {
            // Everything that sets a range from outside passes here: "Hello" selected with its
            // paragraph mark has length 6 and is stored with 5.
            m_range = taken;
            if (taken.length && m_text->data().text.at(taken.end() - 1) == QChar(TxParagraphMark))
                --m_range.length;
        };
        take(range);
        if (range.length)
            return;
        tv_stdptr<IKTxReadIterator> links;
        tv_stdptr<IUnknown> found;
        TxBeanGCPRange linked;
        // Looks at the character before the caret, so a caret right behind a link still belongs to
        // it. With a link from 4 to 9, a caret at 9 looks at 8 and takes the link; a caret at 4
        // looks at 3 and doesn't. The maximum covers a caret at 0.
        if (SUCCEEDED(m_text->CreateReadIterator(links.put())) && SUCCEEDED(links->MoveTo(std::max(range.start - 1, 0)))
            && SUCCEEDED(links->GetInteraction(&linked, found.put())) && found && linked.end() >= range.start)
            return take(linked);
        const QString &all = m_text->data().text;
        // Widens to both sides from the caret. In "my word" a caret at 5 gives start 3 and end 7,
        // and so the range { 3, 4 }.
        int start = range.start, end = range.start;
        while (start > 0 && isWordCharacter(all.at(start - 1)))
            --start;
        // The last character is the closing paragraph mark and is not looked at.
        while (end < all.size() - 1 && isWordCharacter(all.at(end)))
            ++end;
        // The caret must have letters on both sides. At the edge of a word the range stays empty,
        // and setLink then inserts new text instead of linking the word.
        if (start < range.start && end > range.start)
            m_range = { start, end - start };
    }
    HRESULT replaceText(const QString &text)
    {
        // Replaces the range, or inserts when its length is 0. Empty text is refused, as a link
        // needs letters to sit on.
        const HRESULT hr =
            text.isEmpty() ? E_INVALIDARG : m_text->InsertText(m_range.start, m_range.length, wstr(text), text.size(), nullptr, 0);
        // The range has to follow the new text, because the settings and the caret are worked out
        // from it afterwards.
        if (SUCCEEDED(hr))
            m_range.length = text.size();
        if (drawing::AbstractTextframeVisual *visual = m_text->GetTextFrame()->textVisual())
            visual->autoFit(0);
        return hr;
    }

    // Not owned, like m_shape: a target is meant for the command at hand and must not outlive the
    // text or shape.
    KTextStreamBase *m_text = nullptr;
    // In characters of m_text; without meaning while m_shape is set.
    TxBeanGCPRange m_range;
    AbstractShape *m_shape = nullptr;
};

/// Its settings would belong to a text that isn't there.
bool waitsForText(AbstractShape *shape)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    // An ordinary shape is no placeholder and doesn't wait, even when it is empty.
    return placeholder && (placeholder->placeholderType() < PlaceholderDate || placeholder->placeholderType() == PlaceholderObject)
        && isShapeEmpty(shape, false);
}

/// isAction: more than a link, such as a sound.
bool canLink(bool isAction = false)
{
    IKVynView *view = selection::view();
    // Without a view the rules for slides apply.
    const int kind = view ? view->GetKind() : SlideView;
    // No show has notes or handouts to click on.
    const bool isShown = kind != NotesView && kind != NotesPageView && kind != NotesMasterView && kind != HandoutMasterView;
    if (!isShown)
        return false;
    // While text is edited a link is possible, but in the outline no other action is.
    if (selection::editedText())
        return !isAction || kind != OutlineView;
    // In tables and diagrams the texts are linked; a click on a medium plays it already.
    AbstractShape *shape = selection::singleShape();
    // Evaluated just for groups, which are accepted when they already have a link.
    const auto hasLink = [] { // other programs give them some
        const auto target = LinkTarget::selected();
        return target && target->hasLink();
    };
    // The two uses differ at the end: an action may go on a medium but not on a placeholder that
    // still waits for its text, and for a link it is the other way round.
    return shape && (!shape->isGroupShape() || hasLink()) && !shape->hasTable() && !shape->hasSmartArt() && !shape->isControlShape()
        && (isAction ? !waitsForText(shape) : !shape->hasMedia());
}

HRESULT runDialog(InsertDialog id, IUnknown *object, const NamedText &name)
{
    const auto shell = KVApplication::getInstance()->shellService();
    tv_stdptr<IShellDialog> dialog;
    // What the dialog writes falls into the step of that name. Cancelling gives S_FALSE, a dialog
    // that can't be made E_FAIL.
    return selection::change(name, [&] {
        if (!shell || FAILED(shell->NewDialog(id, object, nullptr, nullptr, nullptr, dialog.put())))
            return E_FAIL;
        return dialog->ShowModal() == DialogConfirmed ? S_OK : S_FALSE;
    });
}

class KCommand_Hyperlink final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Page numbers of the dialog. They travel through target->page into the LinkValue that the
        // dialog asks for; -1 leaves the choice to it.
        constexpr int FilePage = 0, PlacePage = 2;
        const auto target = LinkTarget::selected();
        // Comes before the link dialog, which couldn't show a sound or program that is already
        // there.
        if (target && target->hasOtherActions())
            return runDialog(ActionSettingsDialog, target->settings().get(), actionStep);
        if (target)
            target->page = call.id == CmdInsertWebFileHyperlink ? FilePage : call.id == CmdInsertLocalSlideHyperlink ? PlacePage : -1;
        return target ? runDialog(LinkDialog, static_cast<ILinkTarget *>(target.get()), target->hasLink() ? editStep : insertStep) : E_FAIL;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const bool can = canLink();
        // InsertHyperlink disappears where no link is possible; the other commands stay visible
        // and are disabled.
        item.setVisible(call.id != CmdInsertHyperlink || can);
        item.setEnabled(can);
    }
};

/// What there is a link for.
class KCommand_EditHyperlink final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const auto target = LinkTarget::selected();
        // Copying, opening and removing go on below even if there are other actions.
        if (target && call.id == CmdEditHyperlink && target->hasOtherActions())
            return runDialog(ActionSettingsDialog, target->settings().get(), actionStep);
        if (!target || !target->hasLink())
            return E_FAIL;
        const LinkValue link = target->link();
        const QString address = outsideAddress(link.address, link.place);
        if (call.id == CmdCopyHyperlink) {
            QGuiApplication::clipboard()->setText(address);
            return S_OK;
        }
        if (call.id == CmdOpenHyperlink) {
            // Indexed by what Gate::open returns, so the order must match its values.
            constexpr HRESULT results[] = { S_OK, S_FALSE, E_FAIL }; // opened, refused, failed
            return results[Gate::open(Asker::of(KVApplication::getInstance()->activePresentation()), address)];
        }
        if (call.id == CmdEditHyperlink)
            return runDialog(LinkDialog, static_cast<ILinkTarget *>(target.get()), editStep);
        // What remains is RemoveHyperlink, the one command here that changes the document without
        // a dialog.
        return selection::change(removeStep, [&] { return target->removeLink(); });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const auto target = selection::editedText() || selection::singleShape() ? LinkTarget::selected() : nullptr;
        const bool has = target && target->leadsAway(LinkTarget::OnClick);
        const bool reads = call.id == CmdOpenHyperlink || call.id == CmdCopyHyperlink;
        // Reading commands ignore the pointer, since run takes the address from the click.
        const bool hasOther = target && !reads && target->leadsAway(LinkTarget::UnderPointer);
        item.setVisible(has || hasOther);
        // A link to the next slide has no address, so opening and copying are shown but disabled.
        // With a link just under the pointer, EditHyperlink is enabled while RemoveHyperlink is
        // shown but disabled.
        item.setEnabled(reads ? has && !target->link().address.isEmpty()
                               : has || (hasOther && call.id == CmdEditHyperlink));
    }
};

class KCommand_HyperlinkColor final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const auto target = LinkTarget::selected();
        // Shapes have no link colour, so a text is required.
        const auto link = target && target->isText() && target->hasLink() ? target->hyperlink() : nullptr;
        if (!link)
            return E_FAIL;
        // The dialog writes its choice back into this value.
        KVynHyperLinkData look = lookOf(link.get());
        if (::runDialog(LinkColorDialog, nullptr, &look) != DialogConfirmed)
            return S_FALSE;
        // The step gets its name after the dialog, because it is there that people choose between
        // one link and the whole theme.
        return call.change(look.applyToAll ? allColorsStep : colorStep, [&] { return restyle(link.get(), look); });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const auto target = selection::editedText() || selection::singleShape() ? LinkTarget::selected() : nullptr;
        const bool has = target && target->isText() && target->hasLink();
        item.setVisible(has);
        item.setEnabled(has);
    }
};

class KCommand_ActionSetting final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const auto target = LinkTarget::selected();
        // Must precede settings, which would otherwise be made for an empty range.
        // KCommand_Hyperlink can do without, as setLink writes its own text there.
        if (target)
            target->needPlaceToClick();
        const auto settings = target ? target->settings() : nullptr;
        return settings ? runDialog(ActionSettingsDialog, settings.get(), actionStep) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(canLink(true)); }
};

}

static KCommand_Hyperlink insert({ "InsertHyperlink", "InsertHyperlinkAlwaysVisible", "InsertWebFileHyperlink", "InsertLocalSlideHyperlink" }, NeedsChange);
// Two objects of one class, because opening and copying leave the document alone and must not
// require NeedsChange.
static KCommand_EditHyperlink changing({ "EditHyperlink", "RemoveHyperlink" }, NeedsChange), reading({ "OpenHyperlink", "CopyHyperlink" });
static KCommand_ActionSetting action({ "ActionSetting" }, NeedsChange);
static KCommand_HyperlinkColor color({ "HyperlinkColor" }, NeedsChange | NeedsPage);
