/*
 * Lets scripts read and change what a click on a shape or text, or the mouse moving over it, sets
 * off: an action, a link, a sound. ShapeAction finds the stored record behind its owner; the
 * objects given to scripts hold only a ShapeAction and look the record up when called. Reading
 * creates no records. Many setters return early if nothing would change, and otherwise work inside
 * apiCall, where missing records are made. A jump within the presentation is held both as an
 * action and as a link's sub-address, so setters of the one also write the other.
 */
#include "vyn/automation/shapes/actions/action_settings.h"

#include "core/base/link_address.h"
#include "core/base/strings.h"
#include "core/base/temporary_files.h"
#include "core/drawing/data_mgr.h"
#include "core/text/text_format.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/application/gate/gate.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/application/presentation/show/player_module.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/automation/shapes/formats/format_object.h"
#include "vyn/automation/shapes/media/decoded_sound.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/records/sound_effect.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/shape_copy.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QFileInfo>
#include <QUrl>
#include <QUrlQuery>

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

namespace {

HRESULT handOutText(const WCHAR *text, BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(toQString(text));
    return S_OK;
}

// Makes an object of this API and gives it what it works on through init. A null out is refused
// before anything is made, which is why callers don't test it.
template <class Object, class I, class... Arguments>
HRESULT create(IKCoreObject *parent, I **out, const Arguments &...arguments)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, arguments...);
    *out = object;
    return S_OK;
}

}

static QString stepName()
{
    return NamedText("Action Settings").text();
}

// ---- The records behind ----

static AbstractModel *modelOf(const ShapeAction &action)
{
    return action.isOfText() ? static_cast<AbstractModel *>(action.text().frame()) : action.shape();
}

IKDocument *ShapeAction::document() const
{
    return documentOf(modelOf(*this));
}

IPresentation *ShapeAction::presentation() const
{
    ISlideBase *slide = getSlideBase(modelOf(*this));
    return slide ? slide->getPresentation() : nullptr;
}

tv_stdptr<IKActionSettingsImpl> ShapeAction::shapeActions(bool make) const
{
    tv_stdptr<IKActionSettingsImpl> both;
    // presClientData is called only when a record shall be made, so that reading leaves the shape
    // as it is. existing keeps its reference to the end, as data may be a bare pointer taken from
    // it.
    IKPresClientData *data = make ? presClientData(static_cast<KPresentation *>(presentation()), m_shape.get()) : nullptr;
    const auto existing = zbase::queryInterface<IKPresClientData>(m_shape->GetClientData());
    data = data ? data : existing.get();
    if (data && FAILED(data->getActionSettings(both.put())) && make)
        data->createActionSettings(both.put(), 1);
    return both;
}

// Text keeps its actions as a link on its character runs, one object for click and hover together.
// Only the link at the start of the text is looked at, so text with several links answers with its
// first.
tv_stdptr<IKActionSettingsImpl> ShapeAction::textActions(bool make) const
{
    tv_stdptr<IKTxReadIterator> links;
    tv_stdptr<IUnknown> found;
    TxBeanGCPRange linked;
    const TxBeanGCPRange own = m_text.first().visible(); // links never reach the last mark
    if (FAILED(m_text.stream()->CreateReadIterator(links.put())) || FAILED(links->MoveTo(own.start)))
        return nullptr;
    links->GetInteraction(&linked, found.put());
    const auto actions = zbase::queryInterface<IKActionSettingsImpl>(found.get());
    // What is there will do when only reading, for empty text, or when the link covers exactly
    // this text. A link over positions 0 to 9 doesn't match text at start 3 with length 2, so that
    // text gets a record of its own.
    if (!make || !own.length || (actions && linked.start == own.start && linked.length == own.length))
        return actions;
    // What lies around the text goes on leading where it did.
    tv_stdptr<IKActionSettingsImpl> fresh;
    auto *target = static_cast<KPresentation *>(presentation());
    if (FAILED(target->createActionSettings(fresh.put())))
        return nullptr;
    // Starting from a copy keeps what the text did before; the change that follows then alters
    // only its own part.
    if (actions)
        copyActions(actions.get(), fresh.get(), target);
    const HRESULT hr = m_text.changeRuns([&](IKTextFont *font, const TextPiece &) {
        // The font takes a plain number, which carries no type. The cast to IUnknown fixes which
        // pointer it stands for, as the reader above gets an IUnknown back.
        return font->SetHyperlink(reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fresh.get())));
    });
    return SUCCEEDED(hr) ? fresh : nullptr;
}

tv_stdptr<IKActionSettingImpl> ShapeAction::record(bool make) const
{
    tv_stdptr<IKActionSettingImpl> record;
    // An owner that is in no document has no record, even if make is set.
    if (!document())
        return record;
    const auto both = isOfText() ? textActions(make) : shapeActions(make);
    if (both)
        both->GetItem(m_kind, record.put());
    return record;
}

HRESULT ShapeAction::clearText() const
{
    // The sum of both kinds less the own one gives the other. Both hang on the same link of the
    // text, so taking it off while the other still does something would end that one, too.
    const auto other = isOfText() ? ofKind(IKActionSettingsImpl::MouseClick + IKActionSettingsImpl::MouseOver - m_kind).record() : nullptr;
    if (!isOfText() || (other && other->GetAction() > NoAction))
        return S_OK;
    return m_text.changeRuns([](IKTextFont *font, const TextPiece &) { return font->SetHyperlink(0); });
}

tv_stdptr<IKHyperlink> ShapeAction::link(bool make) const
{
    return linkOf(record(make).get(), make);
}

// Returns the record's link, or with make creates one and attaches it to the record. The result is
// empty without a record, or when no link could be made, so callers have to test it.
tv_stdptr<IKHyperlink> ShapeAction::linkOf(IKActionSettingImpl *record, bool make) const
{
    tv_stdptr<IKHyperlink> link;
    if (!record || SUCCEEDED(record->GetHyperlink(link.put())) || !make)
        return link;
    tv_stdptr<IKHyperlinkMgr> links;
    IPresentation *presentation = this->presentation();
    if (presentation && SUCCEEDED(presentation->hyperlinkManager(links.put())) && SUCCEEDED(links->Create(link.put())))
        record->SetHyperlink(link.get());
    return link;
}

/// "slide,position,name" of a custom show, whose first slide may have moved. Empty: there is none of that name.
static QString placeOfShow(IPresentation *presentation, const WCHAR *name)
{
    tv_stdptr<INamedSlideShow> show;
    const auto shows = customShowsOf(presentation);
    // The start of -2 turns into position -1 if the slide isn't found, while a slide at index 4
    // gives position 5.
    int id = 0, index = -2;
    if (!name || !shows || FAILED(shows->FindByName(name, show.put())) || !show || FAILED(show->GetSlideId(0, &id)))
        return {};
    const int number = id & int(SlideNumberMask);
    if (ISlide *first = slideOfNumber(presentation, number))
        first->getIndex(&index);
    return QStringLiteral("%1,%2,%3").arg(number).arg(index + 1).arg(toQString(name));
}

// Writes the sub-address that belongs to an action, for the jumps from NextSlide to LastSlide or a
// custom show. A custom show needs its name on the record already, and the presentation must have
// a show of that name; else E_INVALIDARG comes before a link is made.
HRESULT ShapeAction::setJumpHyperlink(int action) const
{
    // In the order of the action values, as it is indexed by action - NextSlide: NextSlide itself
    // gives "-1,-1,NEXT".
    const char *const jumps[] = { "NEXT", "PREV", "FIRST", "LAST" };
    QString target;
    if (action >= NextSlide && action <= LastSlide) {
        target = QStringLiteral("-1,-1,") + QLatin1String(jumps[action - NextSlide]);
    } else {
        const auto record = this->record();
        const WCHAR *name = record ? record->GetSlideShowName() : nullptr;
        // The place only serves to test that the show exists. What gets stored is the name, and
        // get_SubAddress works out the place when asked.
        if (placeOfShow(presentation(), name).isEmpty())
            return E_INVALIDARG;
        target = QLatin1String("-1,-1,") + toQString(name); // as files have it; copied slides know their shows by it
    }
    const auto link = this->link(true);
    if (!link)
        return E_FAIL;
    // With an address, the sub-address would mean a place in another file.
    link->SetAddress(nullptr);
    return link->SetSubAddress(wstr(target));
}

// ---- Both actions ----

void KVynActionSettings::init(IKCoreObject *parent, const ShapeAction &owner)
{
    m_owner = owner;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVynActionSettings::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = IKActionSettingsImpl::MouseOver;
    return S_OK;
}

HRESULT KVynActionSettings::Item(int32_t index, vynoldapi::ActionSetting **result)
{
    if (index < IKActionSettingsImpl::MouseClick || index > IKActionSettingsImpl::MouseOver)
        return E_INVALIDARG;
    return create<KVynActionSetting>(GetParent(), result, m_owner.ofKind(index));
}

HRESULT createActionSettings(IKCoreObject *parent, AbstractShape *shape, vynoldapi::ActionSettings **out)
{
    // MouseClick is just a start: Item exchanges it for the kind asked for.
    return create<KVynActionSettings>(parent, out, ShapeAction(shape, IKActionSettingsImpl::MouseClick));
}

HRESULT createActionSettings(IKCoreObject *parent, const TextTarget &text, vynoldapi::ActionSettings **out)
{
    return create<KVynActionSettings>(parent, out, ShapeAction(text, IKActionSettingsImpl::MouseClick));
}

// ---- One action ----

void KVynActionSetting::init(IKCoreObject *parent, ShapeAction action)
{
    m_action = std::move(action);
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

// Frame for the setters below. The record is fetched inside the lambda, not before, so that
// creating it runs under apiCall like the change itself. The arguments only go on to apiCall; the
// callable gets the record.
template <class Change, class... Arguments>
HRESULT KVynActionSetting::change(const char *method, Change &&change, const Arguments &...arguments)
{
    return apiCall(
        this, m_action.document(), { "KVynActionSetting", method, stepName() },
        [&] {
            const auto record = m_action.record(true);
            return record ? change(record.get()) : E_FAIL;
        },
        arguments...);
}

HRESULT KVynActionSetting::get_Action(int32_t *result)
{
    if (!result || !m_action.document())
        return result ? E_FAIL : E_INVALIDARG;
    constexpr int Unset = -1;
    // -1 means that nothing was set. Text passes it on, so a script can tell unset text from text
    // set to NoAction; a shape gives NoAction for both.
    const auto record = m_action.record();
    const int known = record ? record->GetAction() : int(Unset);
    *result = known == Unset && !m_action.isOfText() ? int(NoAction) : known; // a sound alone is none
    return S_OK;
}

/// The link goes when nothing shall happen any more.
static HRESULT setAction(const ShapeAction &action, IKActionSettingImpl *record, int value)
{
    // Where a link led before names no show.
    tv_stdptr<IKHyperlink> before;
    // Has to come before SetAction, since it compares with the action the record had until now.
    if (value == CustomShow && record->GetAction() != CustomShow && SUCCEEDED(record->GetHyperlink(before.put())) && before)
        before->SetSubAddress(nullptr);
    const HRESULT hr = record->SetAction(value);
    if (FAILED(hr))
        return hr;
    // Takes in -1 as well. The link leaves the record first; clearText then takes the record off
    // the text, unless the other action still needs it.
    if (value <= NoAction) {
        record->SetOption5(NoLinkKind);
        record->SetHyperlink(nullptr);
        return action.clearText();
    }
    // The custom show may be named later.
    if ((value >= NextSlide && value <= LastSlide) || (value == CustomShow && record->GetSlideShowName()))
        return action.setJumpHyperlink(value);
    return S_OK;
}

HRESULT KVynActionSetting::put_Action(int32_t value)
{
    int32_t now = NoAction;
    const HRESULT hr = get_Action(&now);
    // Unset and NoAction count as the same, so clearing what does nothing makes no record.
    if (FAILED(hr) || (value <= NoAction && now <= NoAction))
        return hr;
    return change(
        "put_Action", [&](IKActionSettingImpl *record) { return setAction(m_action, record, value); }, value);
}

/// Who gives something a macro lets it run that.
static HRESULT setRun(const ShapeAction &action, IKActionSettingImpl *record, BSTR value)
{
    // Keeps what follows the last dot and then the last exclamation mark, so "Deck!Module1.Hello"
    // and "Deck!Hello" both give "Hello". The record gets the value in full.
    const QString macro = bstrToQString(value).section(QLatin1Char('.'), -1).section(QLatin1Char('!'), -1);
    if (!macro.isEmpty() && record->GetAction() != RunProgram)
        Gate::allow(Asker::of(action.document()), Wish::RunMacroForGuest, macro);
    return record->SetRun(value);
}

// Makes the getter and setter of a text on the record. The second argument is pasted into a lambda
// and may use record, value and m_action. A value equal to the stored one returns before change(),
// so it creates no record.
#define TEXT(Name, set)                                                                                                \
    HRESULT KVynActionSetting::get_##Name(BSTR *result)                                                                \
    {                                                                                                                  \
        const auto record = m_action.record();                                                                         \
        return m_action.document() ? handOutText(record ? record->Get##Name() : nullptr, result) : E_FAIL;             \
    }                                                                                                                  \
    HRESULT KVynActionSetting::put_##Name(BSTR value)                                                                  \
    {                                                                                                                  \
        const auto known = m_action.record();                                                                          \
        if (m_action.document() && toQString(known ? known->Get##Name() : nullptr) == bstrToQString(value))            \
            return S_OK;                                                                                               \
        return change(                                                                                                 \
            "put_" #Name, [=](IKActionSettingImpl *record) { return set; }, value);                                    \
    }
TEXT(ActionVerb, record->SetActionVerb(value))
TEXT(Run, setRun(m_action, record, value))

#define FLAG(Name)                                                                                                     \
    HRESULT KVynActionSetting::get_##Name(ZavTriState *result)                                                         \
    {                                                                                                                  \
        if (!result || !m_action.document())                                                                           \
            return result ? E_FAIL : E_INVALIDARG;                                                                     \
        const auto record = m_action.record();                                                                         \
        *result = triState(record && record->Get##Name());                                                             \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT KVynActionSetting::put_##Name(ZavTriState value)                                                           \
    {                                                                                                                  \
        const auto known = m_action.record();                                                                          \
        if (m_action.document() && isOn(value) == (known && known->Get##Name()))                                       \
            return S_OK;                                                                                               \
        const auto set = [=](IKActionSettingImpl *record) { return record->Set##Name(isOn(value)); };                  \
        return change("put_" #Name, set, value);                                                                       \
    }
FLAG(AnimateAction)
FLAG(ShowAndReturn)

HRESULT KVynActionSetting::get_SlideShowName(BSTR *result)
{
    const auto record = m_action.record();
    // Any other action has no show, so the name is empty even if the record still holds one.
    if (!record || record->GetAction() != CustomShow)
        return m_action.document() ? handOutText(nullptr, result) : E_FAIL;
    if (record->GetSlideShowName())
        return handOutText(record->GetSlideShowName(), result);
    // Files say it only where the link leads to: "slide,position,name".
    const auto link = m_action.link();
    const QString target = link ? toQString(link->GetSubAddress()) : QString();
    // Takes the third field with all that follows, so a comma in the name survives: "256,3,Sales,
    // North" gives "Sales, North".
    return handOutText(wstr(target.section(QLatin1Char(','), 2)), result);
}

HRESULT KVynActionSetting::put_SlideShowName(BSTR value)
{
    zbase::tv_bstr now;
    const HRESULT known = get_SlideShowName(now.put());
    if (FAILED(known) || (now.toQString().isEmpty() && !SysStringLen(value)))
        return known;
    return change(
        "put_SlideShowName",
        [&](IKActionSettingImpl *record) {
            // The name has to be stored first, because setJumpHyperlink reads it from the record.
            // The result is that of storing the name alone.
            const HRESULT hr = record->SetSlideShowName(value);
            if (SUCCEEDED(hr))
                m_action.setJumpHyperlink(CustomShow); // the show itself may come later
            return hr;
        },
        value);
}

HRESULT KVynActionSetting::get_Hyperlink(vynoldapi::Hyperlink **result)
{
    // Given even where no link exists yet; the first change made through it creates the link.
    return create<KVShapeHyperlink>(this, result, m_action);
}

HRESULT KVynActionSetting::get_SoundEffect(vynoldapi::SoundEffect **result)
{
    return create<KVSoundEffect1>(this, result, m_action);
}

// ---- Links ----

void KVShapeHyperlink::init(IKCoreObject *parent, ShapeAction action)
{
    m_action = std::move(action);
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVShapeHyperlink::get_Type(int32_t *result)
{
    enum { OfText, OfShape };
    if (!result)
        return E_INVALIDARG;
    *result = m_action.isOfText() ? OfText : OfShape;
    return S_OK;
}

HRESULT KVShapeHyperlink::text(BSTR *result, const WCHAR *(IKHyperlink::*get)()) const
{
    // E_FAIL is kept for an owner without a document; a link that doesn't exist is no error and
    // passes null as its text.
    const auto link = m_action.link();
    return m_action.document() ? handOutText(link ? (link.get()->*get)() : nullptr, result) : E_FAIL;
}

/// Setting what there is leaves no record of a link.
bool KVShapeHyperlink::says(const WCHAR *(IKHyperlink::*get)(), BSTR value) const
{
    const auto link = m_action.link();
    return m_action.document() && toQString(link ? (link.get()->*get)() : nullptr) == bstrToQString(value);
}

// Like the change of an action, but makes the link, too. The record goes along since an address or
// place also sets the action.
template <class Change, class... Arguments>
HRESULT KVShapeHyperlink::change(const char *method, Change &&change, const Arguments &...arguments)
{
    return apiCall(
        this, m_action.document(), { "KVShapeHyperlink", method, NamedText("Edit Hyperlink").text() },
        [&]() -> HRESULT {
            const auto record = m_action.record(true);
            const auto link = m_action.linkOf(record.get(), true);
            return link ? change(link.get(), record.get()) : E_FAIL;
        },
        arguments...);
}

HRESULT KVShapeHyperlink::get_Address(BSTR *result)
{
    return text(result, &IKHyperlink::GetAddress);
}

HRESULT KVShapeHyperlink::put_Address(BSTR value)
{
    if (says(&IKHyperlink::GetAddress, value))
        return S_OK;
    return change(
        "put_Address",
        [=](IKHyperlink *link, IKActionSettingImpl *record) {
            // The completed address is what gets classified and stored, so the link kind matches
            // it. The earlier sub-address goes, as it meant a place in the former target.
            const QString address = completeHyperlinkAddress(bstrToQString(value));
            record->SetAction(OpenLink);
            record->SetOption5(classifyHyperlinkAddress(address));
            link->SetSubAddress(nullptr);
            // It means what it says, whatever is called so on a slide of others. Drawn names say nothing, and go on leading where they did.
            if (tv_stdptr<IKDrawingDataMgr> data; !isDrawnName(address) && SUCCEEDED(m_action.presentation()->getDrawingDataManager(data.put())))
                drawing::linkFolderOf(data->pictureStore()).moveLink(nameOfClick(address), {});
            return link->SetAddress(wstr(address));
        },
        value);
}

HRESULT KVShapeHyperlink::get_SubAddress(BSTR *result)
{
    const auto link = m_action.link();
    const auto record = m_action.record();
    // With an address the sub-address belongs to another file and is returned as stored. Only
    // places in this presentation are brought up to date below.
    if (!m_action.document() || !link || !toQString(link->GetAddress()).isEmpty())
        return text(result, &IKHyperlink::GetSubAddress);
    const QString place = toQString(link->GetSubAddress());
    if (!record || record->GetAction() != CustomShow)
        return handOutText(wstr(placeNow(m_action.presentation(), place)), result);
    // Built anew from the show's name, because its first slide may have moved since; the stored
    // place serves if the show can't be found.
    const QString show = placeOfShow(m_action.presentation(), record->GetSlideShowName());
    return handOutText(wstr(show.isEmpty() ? place : show), result);
}

HRESULT KVShapeHyperlink::put_SubAddress(BSTR value)
{
    if (says(&IKHyperlink::GetSubAddress, value))
        return S_OK;
    return change(
        "put_SubAddress",
        [=](IKHyperlink *link, IKActionSettingImpl *record) -> HRESULT {
            // Of another file only that knows what it means; next, last and so on are those of this show.
            if (bstrToQString(value).startsWith(QLatin1String("-1,-1,")))
                link->SetAddress(nullptr);
            // Read after the address may have been cleared above, so a jump such as "-1,-1,NEXT"
            // counts as here.
            const bool isHere = toQString(link->GetAddress()).isEmpty();
            // An empty value or a place in another file is stored unchanged and leaves the action
            // alone.
            if (!SysStringLen(value) || !isHere)
                return link->SetSubAddress(value);
            // The target gives the action, the link kind and the form in which the place is
            // stored, which may differ from the text given. NoAction means that no place was
            // recognised.
            const JumpTarget target = classifyJumpTarget(m_action.presentation(), bstrToQString(value));
            if (target.action == NoAction)
                return E_INVALIDARG;
            record->SetAction(target.action);
            if (target.kind != NoLinkKind)
                record->SetOption5(target.kind);
            return link->SetSubAddress(wstr(target.place));
        },
        value);
}

HRESULT KVShapeHyperlink::get_ScreenTip(BSTR *result)
{
    return text(result, &IKHyperlink::GetScreenTip);
}

HRESULT KVShapeHyperlink::put_ScreenTip(BSTR value)
{
    if (says(&IKHyperlink::GetScreenTip, value))
        return S_OK;
    return change(
        "put_ScreenTip", [=](IKHyperlink *link, IKActionSettingImpl *) { return link->SetScreenTip(value); }, value);
}

HRESULT KVShapeHyperlink::get_TextToDisplay(BSTR *result)
{
    // For text this is the linked text itself; the field on the link is read only for shapes.
    return !m_action.document() ? E_FAIL
        : m_action.isOfText()   ? handOutText(wstr(m_action.text().text()), result)
                                : text(result, &IKHyperlink::GetTextToDisplay);
}

HRESULT KVShapeHyperlink::put_TextToDisplay(BSTR value)
{
    // A shape has no text to replace here, and empty text would leave nothing that can carry the
    // link.
    if (!m_action.isOfText() || !SysStringLen(value) || !m_action.document())
        return E_FAIL;
    if (m_action.text().text() == bstrToQString(value))
        return S_OK;
    return change(
        "put_TextToDisplay", [=](IKHyperlink *, IKActionSettingImpl *) { return replaceText(m_action.text(), paragraphsOf(value)); },
        value);
}

// ---- How linked text looks; else as the theme has it ----

constexpr int LikeTheme = -1;

// Gives the colour as 0xBBGGRR, or -1 if the link has none of its own. Only linked text has one; a
// shape gives E_FAIL.
HRESULT KVShapeHyperlink::color(int32_t *result, DlFill *(IKHyperlink::*get)()) const
{
    if (!result || !m_action.isOfText() || !m_action.document())
        return result ? E_FAIL : E_INVALIDARG;
    const auto link = m_action.link();
    const DlFill *fill = link ? (link.get()->*get)() : nullptr;
    // A fill that isn't solid, or one that isColorOfText picks out, counts as no colour of the
    // link's own. A solid one of red 255, green 128 and blue 0 gives 128 << 8 | 255, which is
    // 33023.
    const bool isSolid = fill && fill->inner().type() == FillSolid && !isColorOfText(fill);
    const QColor color = isSolid ? fill->inner().color().toRgb() : QColor();
    *result = isSolid ? color.blue() << 16 | color.green() << 8 | color.red() : LikeTheme;
    return S_OK;
}

HRESULT KVShapeHyperlink::setColor(
    const char *method, int32_t value, DlFill *(IKHyperlink::*get)(), HRESULT (IKHyperlink::*set)(DlFill *))
{
    int32_t now = LikeTheme;
    const HRESULT hr = color(&now, get);
    if (FAILED(hr) || now == value)
        return hr;
    return change(
        method,
        [=](IKHyperlink *link, IKActionSettingImpl *) {
            Fill fill(FillSolid);
            // The mask drops the top byte, which isn't part of the colour. For -1 this fill is
            // made but not used: null goes to the setter, and the theme applies again.
            fill.setColor(Color::fromCOLORREF(unsigned(value) & 0xFFFFFF));
            const auto stored = zbase::adoptPtr(DlFill::NewInstance(fill));
            return (link->*set)(value == LikeTheme ? nullptr : stored.get());
        },
        value);
}

#define LINK_COLOR(Name)                                                                                               \
    HRESULT KVShapeHyperlink::get_##Name(int32_t *result) { return color(result, &IKHyperlink::Get##Name); }           \
    HRESULT KVShapeHyperlink::put_##Name(int32_t value)                                                                \
    {                                                                                                                  \
        return setColor("put_" #Name, value, &IKHyperlink::Get##Name, &IKHyperlink::Set##Name);                        \
    }
LINK_COLOR(HlinkColor)
LINK_COLOR(FolHlinkColor)

enum Underline : int { UsualUnderline, Underlined, NotUnderlined };

HRESULT KVShapeHyperlink::get_HlinkUnderline(int32_t *result)
{
    if (!result || !m_action.isOfText() || !m_action.document())
        return result ? E_FAIL : E_INVALIDARG;
    const auto link = m_action.link();
    // Stored 0, 1 and 2 become -1, 1 and 0 for scripts; without a link it is -1.
    const int mode = link ? link->GetOption() : int(UsualUnderline);
    *result = mode == UsualUnderline ? LikeTheme : mode == Underlined;
    return S_OK;
}

HRESULT KVShapeHyperlink::put_HlinkUnderline(int32_t value)
{
    int32_t now = LikeTheme;
    const HRESULT hr = get_HlinkUnderline(&now);
    if (FAILED(hr) || now == value)
        return hr;
    return change(
        "put_HlinkUnderline",
        [=](IKHyperlink *link, IKActionSettingImpl *) {
            // Any value but -1 and 0 means underlined, so 5 is stored as Underlined and read back
            // as 1.
            return link->SetOption(value == LikeTheme ? UsualUnderline : value ? Underlined : NotUnderlined);
        },
        value);
}

// ---- Mail ----

static const QString &subjectKey()
{
    static const QString key = QStringLiteral("subject");
    return key;
}

HRESULT KVShapeHyperlink::get_EmailSubject(BSTR *result)
{
    const auto link = m_action.link();
    const QUrl address(link ? toQString(link->GetAddress()) : QString());
    // The subject is part of the address, as in "mailto:?subject=Hi%20there", which gives "Hi
    // there". Without a link the query is empty and so is the subject.
    const QString subject = QUrlQuery(address).queryItemValue(subjectKey(), QUrl::FullyDecoded);
    return m_action.document() ? handOutText(wstr(subject), result) : E_FAIL;
}

HRESULT KVShapeHyperlink::put_EmailSubject(BSTR value)
{
    const auto link = m_action.link();
    QUrl address(link ? toQString(link->GetAddress()) : QString());
    // A subject needs an address to hang on, so S_FALSE tells that nothing was done.
    if (address.isEmpty())
        return m_action.document() ? S_FALSE : E_FAIL;
    QUrlQuery query(address);
    // Other parts of the query stay. Removing the old subject first leaves just one, and an empty
    // value leaves none.
    query.removeAllQueryItems(subjectKey());
    // Encoded before it is added, so a percent sign goes in as %25 and isn't read as the start of
    // an escape.
    if (SysStringLen(value))
        query.addQueryItem(subjectKey(), QString::fromLatin1(QUrl::toPercentEncoding(bstrToQString(value))));
    address.setQuery(query);
    return change(
        "put_EmailSubject",
        [&](IKHyperlink *link, IKActionSettingImpl *) { return link->SetAddress(wstr(address.toString(QUrl::FullyEncoded))); },
        value);
}

HRESULT KVShapeHyperlink::get_ShowAndReturn(ZavTriState *result)
{
    if (!result || !m_action.document())
        return result ? E_FAIL : E_INVALIDARG;
    const auto record = m_action.record();
    *result = triState(record && record->GetShowAndReturn());
    return S_OK;
}

HRESULT KVShapeHyperlink::put_ShowAndReturn(ZavTriState value)
{
    ZavTriState now = zavFalse;
    const HRESULT hr = get_ShowAndReturn(&now);
    if (FAILED(hr) || isOn(now) == isOn(value))
        return hr;
    // Calls apiCall itself, since change() would create a link and this flag needs just the
    // record.
    return apiCall(
        this, m_action.document(), { "KVShapeHyperlink", "put_ShowAndReturn" },
        [&] {
            const auto record = m_action.record(true);
            return record ? record->SetShowAndReturn(isOn(value)) : E_FAIL;
        },
        value);
}

HRESULT KVShapeHyperlink::Delete()
{
    return apiCall(this, m_action.document(), { "KVShapeHyperlink", "Delete" }, [&] {
        // Clears the action along with the link. With no record there is nothing to delete, which
        // is S_FALSE and not an error.
        const auto record = m_action.record();
        return record ? setAction(m_action, record.get(), NoAction) : S_FALSE;
    });
}

// There are no favourites here, and making files is the program's business: older scripts go on without.

HRESULT KVShapeHyperlink::AddToFavorites()
{
    return S_OK;
}

HRESULT KVShapeHyperlink::Follow()
{
    const auto link = m_action.link();
    const QString address = link ? toQString(link->GetAddress()) : QString();
    if (address.isEmpty()) // places in the presentation are for the show
        return m_action.document() ? S_FALSE : E_FAIL;
    return Gate::open(Asker::of(m_action.document()), address) == Gate::Failed ? E_FAIL : S_OK;
}

HRESULT KVShapeHyperlink::CreateNewDocument(BSTR, ZavTriState, ZavTriState)
{
    return S_OK;
}

// ---- Sounds ----

void KVSoundEffect1::init(IKCoreObject *parent, ShapeAction action)
{
    m_action = std::move(action);
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

// Finds the record and the data manager of the presentation and runs the callable on a sound
// object made for this call. No record gives S_FALSE when reading and E_FAIL when one should have
// been made. The object is released afterwards, so the callable mustn't keep the bare pointer.
template <class Use>
HRESULT KVSoundEffect1::withSound(bool make, Use &&use) const
{
    const auto record = m_action.record(make);
    tv_stdptr<IKDrawingDataMgr> data;
    IPresentation *presentation = m_action.presentation();
    if (!m_action.document() || !presentation || FAILED(presentation->getDrawingDataManager(data.put())))
        return E_FAIL;
    if (!record)
        return make ? E_FAIL : S_FALSE;
    return use(zbase::adoptPtr(createSoundEffect(record.get(), data.get())).get());
}

HRESULT KVSoundEffect1::get_Name(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    return withSound(false, [&](IKSoundEffect *sound) { return SUCCEEDED(sound->GetSoundName(result)) ? S_OK : S_FALSE; });
}

HRESULT KVSoundEffect1::put_Name(BSTR value)
{
    // An empty name changes nothing; a sound is taken off by put_Type with NoSound.
    if (!SysStringLen(value))
        return m_action.document() ? S_FALSE : E_FAIL;
    return apiCall(
        this, m_action.document(), { "KVSoundEffect1", "put_Name", stepName() },
        [&] {
            return withSound(true, [=](IKSoundEffect *sound) -> HRESULT {
                // The order decides when names collide: built-in sounds come first, then those
                // SelectByName finds, then the presentation's own, compared without regard to
                // case.
                if (const BuiltInSound *own = findBuiltInSound(bstrToQString(value)))
                    return sound->ImportFile(wstr(own->path()), wstr(QLatin1String(own->file)), own->id);
                if (SUCCEEDED(sound->SelectByName(value)))
                    return S_OK;
                for (const KEzuSoundEffect &own : ownSounds(m_action.presentation())) {
                    if (!own.name.compare(bstrToQString(value), Qt::CaseInsensitive))
                        return sound->TakeSound(own.name, own.data);
                }
                return S_FALSE; // whoever names one that isn't here goes on without
            });
        },
        value);
}

HRESULT KVSoundEffect1::get_Type(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = IKSoundEffect::NoSound;
    const HRESULT hr = withSound(false, [=](IKSoundEffect *sound) { return sound->GetType(result); });
    // S_FALSE for a missing record becomes S_OK here, as NoSound is then the right answer.
    return FAILED(hr) ? hr : S_OK;
}

HRESULT KVSoundEffect1::put_Type(int32_t value)
{
    int32_t now = IKSoundEffect::NoSound;
    const HRESULT hr = get_Type(&now);
    if (FAILED(hr) || now == value)
        return hr;
    // Sounds that play are chosen by name or file, not by type. Since an equal type returned
    // above, writing back the present one still succeeds.
    if (value != IKSoundEffect::NoSound && value != IKSoundEffect::StopsSound)
        return E_INVALIDARG;
    return apiCall(
        this, m_action.document(), { "KVSoundEffect1", "put_Type", stepName() },
        [&] { return withSound(true, [=](IKSoundEffect *sound) { return sound->SetType(value); }); }, value);
}

HRESULT KVSoundEffect1::ImportFromFile(BSTR fileName)
{
    // Has to live until apiCall is done, because the file that wavOfSound gives may lie in this
    // folder.
    const TemporaryFolder folder;
    const QFileInfo file(wavOfSound(bstrToQString(fileName), folder));
    if (file.filePath().isEmpty())
        return E_INVALIDARG;
    return apiCall(
        this, m_action.document(), { "KVSoundEffect1", "ImportFromFile", stepName() },
        [&] {
            return withSound(true, [&](IKSoundEffect *sound) {
                return sound->ImportFile(wstr(file.absoluteFilePath()), wstr(file.fileName()), 0);
            });
        },
        fileName);
}

HRESULT KVSoundEffect1::Play()
{
    return withSound(false, [](IKSoundEffect *effect) {
        tv_stdptr<IKExObjAtom> medium;
        const HRESULT hr = effect->GetSound(medium.put());
        if (SUCCEEDED(hr) && medium && medium->data())
            playSlideSound({ KEzuSoundEffect::Plays, medium->text(MediaName), medium->data() });
        return hr;
    });
}

// ---- Buttons ----

HRESULT applyActionButtonDefaults(AbstractShape *shape)
{
    constexpr int FirstButton = 125;
    // Indexed by shape type less FirstButton: type 126 gives index 1 and FirstSlide, 129 gives
    // index 4 and PreviousSlide. -1 marks a button that gets no action.
    constexpr int actions[] = { -1, FirstSlide, -1, -1, PreviousSlide, NextSlide, FirstSlide, LastSlide,
        LastSlideViewed, -1, -1, -1 };
    const int button = autoShapeTypeOf(shape) - FirstButton;
    // S_FALSE tells that the shape is no action button; S_OK below, that it is one which gets no
    // action by default.
    if (button < 0 || button >= int(std::size(actions)))
        return S_FALSE;
    if (actions[button] < 0)
        return S_OK;
    const ShapeAction click(shape, IKActionSettingsImpl::MouseClick);
    const auto record = click.record(true);
    return record ? setAction(click, record.get(), actions[button]) : E_FAIL;
}
