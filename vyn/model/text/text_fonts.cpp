/*
 * Gives the characters of slides their links and actions, and lets panes overrule parts of their
 * look. The link methods of KVynTextFont go through action() to the settings that the run's
 * hyperlink property holds. KPaneTextFont stands before the lookup of properties: a derived class
 * may fix a value in fixedProp(), otherwise the run's format answers. NotesTextLook::current() is
 * read at each such lookup, and UnfollowedLinks is a switch for its thread that
 * TextActionTriggered() heeds.
 */
#include "vyn/model/text/text_fonts.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/text/embedded_fonts.h"
#include "core/text/font_table.h"
#include "core/text/text_services.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"

#include <QGuiApplication>
#include <QPalette>

#include <map>

using zbase::tv_stdptr;

// ------------------------------------------------------------------------------------------------------------- actions

tv_stdptr<IKActionSettingsImpl> KVynTextFont::actions()
{
    // The property holds an interface pointer as a bare number; callers have to test the answer,
    // as plain words have none.
    return zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(GetHyperlink()));
}

tv_stdptr<IKActionSettingImpl> KVynTextFont::action(int kind)
{
    const auto settings = actions();
    tv_stdptr<IKActionSettingImpl> answer;
    if (settings)
        settings->GetItem(kind, answer.put());
    return answer;
}

tv_stdptr<IKHyperlink> KVynTextFont::link()
{
    const auto click = action(IKActionSettingsImpl::MouseClick);
    tv_stdptr<IKHyperlink> answer;
    if (click)
        click->GetHyperlink(answer.put());
    return answer;
}

void KVynTextFont::giveLinkColorOfText()
{
    const auto likeText = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color(drawing::Color::PlaceholderColor))));
    if (const auto target = link()) {
        // Both get the same fill, so that following the link doesn't change the colour either.
        target->SetHlinkColor(likeText.get());
        target->SetFolHlinkColor(likeText.get());
    }
}

static bool plainColor(const drawing::DlFill *fill, QColor *color)
{
    // True with an invalid colour means that the link looks like the text around it. False means
    // that the link has no say, and then *color is left as it was.
    if (isColorOfText(fill)) {
        *color = QColor();
        return true;
    }
    // Only a solid fill comes down to one colour; a gradient, for one, gives false.
    if (!fill || !fill->hasInner() || fill->inner().type() != drawing::FillSolid)
        return false;
    *color = fill->inner().color().toRgb();
    return true;
}

bool KVynTextFont::GetHlinkClr(QColor *color)
{
    const auto target = link();
    return target && plainColor(target->GetHlinkColor(), color);
}

bool KVynTextFont::GetFolHlinkClr(QColor *color)
{
    const auto target = link();
    return target && plainColor(target->GetFolHlinkColor(), color);
}

bool KVynTextFont::GetHlinkUnderline(int &on)
{
    enum { Underlined = 1, Plain = 2 };
    const auto target = link();
    const int option = target ? target->GetOption() : 0;
    // Any other option, or no link, returns false and leaves "on" untouched, so the caller's value
    // holds.
    if (option == Underlined || option == Plain)
        on = option == Underlined;
    return option == Underlined || option == Plain;
}

bool KVynTextFont::HasTextAction()
{
    if (!GetHyperlink())
        return false;
    for (const int kind : { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver }) {
        const auto one = action(kind);
        tv_stdptr<IKExObjAtom> sound;
        // An action of -1 counts as none, yet the setting still matters if it animates, stops a
        // sound or plays one.
        if (one
            && (one->GetAction() != -1 || one->GetAnimateAction() || one->GetStopSound()
                || (one->GetSound(sound.put()) == S_OK && sound)))
            return true;
    }
    return false;
}

// One for each thread, so that laying out for paper on one doesn't change what another paints.
static thread_local bool s_areUnfollowed = false;

UnfollowedLinks::UnfollowedLinks()
    : m_outer(std::exchange(s_areUnfollowed, true))
{
}

UnfollowedLinks::~UnfollowedLinks()
{
    // Puts back what was there and not simply false: when two are nested, the end of the inner one
    // must leave the switch on for the outer one.
    s_areUnfollowed = m_outer;
}

bool KVynTextFont::TextActionTriggered()
{
    const auto click = s_areUnfollowed ? nullptr : action(IKActionSettingsImpl::MouseClick);
    return click && click->GetMark();
}

void KVynTextFont::markFollowed()
{
    // Asks action() directly, so the mark is set even while UnfollowedLinks hides such marks.
    if (const auto click = action(IKActionSettingsImpl::MouseClick))
        click->SetMark();
}

// -------------------------------------------------------------------------------------------------------------- making

void KVynTextFont::copyTo(KTextFontBase *copy) const
{
    // For the Clone() of each class, which makes its own kind of object and leaves the common
    // parts to this. The copy stays tied to the same frame and range.
    txPrepareFont(copy, m_bag.get(), m_styles, m_fontTable, m_theme, m_language);
    copy->Init(nullptr, m_frame);
    copy->SetGCPRange(m_range);
}

HRESULT KVynTextFont::Clone(KTextFontBase **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = zbase::KComObject<KVynTextFont>::create();
    copyTo(*out);
    return S_OK;
}

HRESULT createVynTextFont(zav::KPropertyBag *bag, const QList<zav::KStyle *> &styles, IKFontTable *table,
    drawing::IThemeAgent *theme, uint32_t language, KTextFontBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *font = zbase::KComObject<KVynTextFont>::create();
    // Unlike copyTo(), this sets neither frame nor range; they are left to the caller.
    txPrepareFont(font, bag, styles, table, theme, language);
    *out = font;
    return S_OK;
}

// --------------------------------------------------------------------------------------------------------------- notes

NotesTextLook &NotesTextLook::current()
{
    static NotesTextLook look;
    return look;
}

HRESULT KVynNotespageTextFont::Clone(KTextFontBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *copy = zbase::KComObject<KVynNotespageTextFont>::create();
    // copyTo() knows nothing of this flag; without the line, a copy beside a running show would
    // take the colour for the window.
    copy->setOnDark(m_isOnDark);
    copyTo(copy);
    *out = copy;
    return S_OK;
}

static ZVALUE fillOf(const QColor &own)
{
    // The map keeps its fills for good, which is why callers may borrow the pointer. The key is
    // the colour after the palette was asked, so a new palette adds an entry and leaves fills
    // already handed out alone.
    static std::map<QRgb, tv_stdptr<drawing::DlFill>> made; // one for each look of the window
    const QColor color = own.isValid() ? own : QGuiApplication::palette().color(QPalette::WindowText);
    tv_stdptr<drawing::DlFill> &fill = made[color.rgba()];
    if (!fill)
        fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromQColor(color))));
    // Cast to IUnknown first, since the value is read back as one and that base may have another
    // address than the fill itself.
    return reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get()));
}

ZVALUE windowTextFill()
{
    return fillOf(NotesTextLook::current().color);
}

int fontIdOf(IKFontTable *table, const QString &family)
{
    int id = -1;
    return table && SUCCEEDED(table->Add(TxFontFamilyName(family), &id)) ? id : -1;
}

bool KVynNotespageTextFont::fixedProp(uint32_t id, ZVALUE &value)
{
    switch (id) {
    case Chp::UnderlineFill:
    case Chp::Outline:
    case Chp::Effects:
        value = 0;
        return true;
    case Chp::FontSize:
        // Runs hold sizes in twentieths of a point: 12 points become 240.
        value = NotesTextLook::current().fontSize * 20;
        return true;
    case Chp::TextColor:
        value = m_isOnDark ? fillOf(NotesTextLook::current().colorOnDark) : windowTextFill();
        return true;
    case Chp::FontLatin:
    case Chp::FontAsian:
        // Equations get -1 and so keep their own font, as does a run whose window font the table
        // doesn't take.
        value = m_bag.value(Chp::Math) ? -1 : fontIdOf(m_fontTable, QGuiApplication::font().family());
        return value >= 0;
    default:
        return false;
    }
}

/// What came with a presentation may have a 7 for each 1: whoever writes with it has to see that.
bool KPaneTextFont::isBroughtFont(uint32_t id)
{
    const auto brought = KFontTable::broughtTo(m_fontTable);
    if (!brought || brought == TxEmbeddedFonts::none() || (id != Chp::FontLatin && id != Chp::FontAsian && id != Chp::FontComplex))
        return false;
    TxFontFamilyName font;
    // Calls the base class by name: the GetPropA() of this class asks isBroughtFont() first, and
    // the two would never end.
    const int own = _TxFontFamilyParse(int(KVynTextFont::GetPropA(id, nullptr)), m_theme, m_fontTable, GetLanguageID());
    return SUCCEEDED(m_fontTable->GetAt(own, &font)) && !brought->familyFor(font.name()).isEmpty();
}

ZVALUE KPaneTextFont::GetPropA(uint32_t id, int *inherited)
{
    ZVALUE value = 0;
    // Fonts that came with the presentation win over the pane. In all other cases the pane's value
    // goes first, and it never counts as inherited.
    if (isBroughtFont(id) || !fixedProp(id, value))
        return KVynTextFont::GetPropA(id, inherited);
    if (inherited)
        *inherited = 0;
    return value;
}

ZVALUE KPaneTextFont::GetProp2(uint32_t id, int *inherited, int *isDefault)
{
    ZVALUE value = 0;
    if (isBroughtFont(id) || !fixedProp(id, value))
        return KVynTextFont::GetProp2(id, inherited, isDefault);
    // Either pointer may be null when the caller doesn't care.
    for (int *flag : { inherited, isDefault }) {
        if (flag)
            *flag = 0;
    }
    return value;
}

ZVALUE KVynNotespageTextPara::GetPropA(uint32_t id, int *inherited, int *isDefault)
{
    if (id != Pap::LineSpacing && id != Pap::SpaceBefore && id != Pap::SpaceAfter)
        return KTextParaBase::GetPropA(id, inherited, isDefault);
    if (inherited)
        *inherited = 0;
    // Reported as default, unlike the fixed values of characters above.
    if (isDefault)
        *isDefault = 1;
    // The gap of 18 becomes 360 twips; space before and after is 0.
    return id == Pap::LineSpacing ? TxLineSpacing::twips(NotesTextLook::current().lineSpacing * 20) : 0;
}
