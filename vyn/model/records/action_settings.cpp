/*
 * Stores what a click or a mouse move on a shape or text does, as properties of a record, and
 * keeps two such records as a pair. On/off options share one integer. The name of a custom show
 * can stand in two places, the record's own text and its link's sub-address, and the link wins.
 * Copying goes through the target's setters, so their side effects decide the order of the steps.
 */
#include "vyn/model/records/action_settings.h"

#include "core/base/ptr.h"
#include "core/base/share.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "vyn/model/records/hyperlinks.h"

using zbase::tv_stdptr;

// The low digits run from 0 to 9 in the order of the enum Property; the two must stay in step.
static constexpr KPropertyEntry kSetting[] = { { 0xE0000000, -1 }, { 0xF0000001, 0 }, { 0xE0000002, 16 },
    { 0xA0000003, 0 }, { 0xF0000004, 0 }, { 0xE0000005, 255 }, { 0xF0000006, 0 }, { 0xB0000007, 0 }, { 0xF0000008, 0 },
    { 0xF0000009, 0 } };
static constexpr KPropertySchema kSettingSchema = makeSchema(kSetting);
static constexpr KPropertyEntry kSettings[] = { { 0xA0000000, 0 }, { 0xA0000001, 0 } };
static constexpr KPropertySchema kSettingsSchema = makeSchema(kSettings);

DKActionSetting::DKActionSetting()
    : KDTDAtom(kSettingSchema)
{
}

HRESULT DKActionSetting::setText(int property, const WCHAR *text)
{
    // Null is refused and the old text stays; CopyTo relies on this for texts that are not set.
    return text ? setTextProperty(property, text) : E_INVALIDARG;
}

HRESULT DKActionSetting::setFlag(int mask, int on)
{
    // With Flags at 17, switching StopSound (2) on gives 19, and switching it off gives 17 again.
    const int others = intProperty(Flags) & ~mask;
    return setIntProperty(Flags, on ? others | mask : others);
}

HRESULT DKActionSetting::SetAction(int action)
{
    if (GetOfGuest())
        SetOfGuest(0);
    return setIntProperty(Action, action);
}

template <class T>
static HRESULT give(T *object, T **out)
{
    *out = object;
    if (!object)
        return E_NOINTERFACE;
    object->AddRef();
    return S_OK;
}

HRESULT DKActionSetting::GetHyperlink(IKHyperlink **out)
{
    return give(objectProperty<IKHyperlink>(Hyperlink), out);
}

HRESULT DKActionSetting::SetHyperlink(IKHyperlink *link)
{
    return setObjectProperty(Hyperlink, link);
}

IKHyperlink *DKActionSetting::showLink() const
{
    constexpr int CustomShow = 10;
    auto *link = intProperty(Action) == CustomShow ? objectProperty<IKHyperlink>(Hyperlink) : nullptr;
    return link && toQString(link->GetSubAddress()).count(QLatin1Char(',')) >= 2 ? link : nullptr;
}

// The link's name holds: slides that come to another presentation lead to the show that came along.
const WCHAR *DKActionSetting::GetSlideShowName()
{
    IKHyperlink *link = showLink();
    if (!link)
        return textProperty(ShowName);
    const WCHAR *name = link->GetSubAddress();
    // Stops right behind the second comma: "-1,-1,Sales" gives the characters from index 6 on. The
    // loop needs no check for the end, because showLink() has already counted two commas.
    for (int commas = 0; commas < 2; ++name)
        commas += *name == u',';
    return name;
}

HRESULT DKActionSetting::SetSlideShowName(const WCHAR *name)
{
    const HRESULT hr = setText(ShowName, name);
    IKHyperlink *link = SUCCEEDED(hr) ? showLink() : nullptr;
    // The link must follow, since GetSlideShowName() prefers it. Its slide and position are
    // replaced by -1.
    return link ? link->SetSubAddress(wstr(QLatin1String("-1,-1,") + toQString(name))) : hr;
}

HRESULT DKActionSetting::SetStopSound(int on)
{
    if (on)
        SetSound(nullptr);
    return setFlag(StopSound, on);
}

HRESULT DKActionSetting::GetSound(IKExObjAtom **out)
{
    return give(objectProperty<IKExObjAtom>(Sound), out);
}

HRESULT DKActionSetting::SetSound(IKExObjAtom *sound)
{
    return setObjectProperty(Sound, sound);
}

HRESULT DKActionSetting::SetMark()
{
    m_mark = 1;
    return S_OK;
}

HRESULT DKActionSetting::CopyTo(IKActionSettingImpl *target)
{
    target->SetAction(GetAction());
    target->SetActionVerb(GetActionVerb());
    // Flags come after the action, because SetAction() clears OfGuest in the target and this puts
    // the source's value back.
    target->SetFlags(GetFlags());
    // The link is cloned, so that the two records do not share one, whereas the sound is handed
    // over as the same object.
    tv_stdptr<IKHyperlink> link, copy;
    if (SUCCEEDED(GetHyperlink(link.put())) && SUCCEEDED(link->Clone(copy.put())))
        target->SetHyperlink(copy.get());
    target->SetRun(GetRun());
    target->SetOption5(GetOption5());
    // Needs the target's action and link in place, as they decide whether the name also goes into
    // the link.
    target->SetSlideShowName(GetSlideShowName());
    tv_stdptr<IKExObjAtom> sound;
    if (SUCCEEDED(GetSound(sound.put())))
        target->SetSound(sound.get());
    return S_OK;
}

DKActionSettings::DKActionSettings()
    : KDTDAtom(kSettingsSchema)
{
}

HRESULT DKActionSettings::initAtom()
{
    // Both settings are made at the start; Clone() uses them without a check.
    for (int i = 0; i < 2; ++i) {
        tv_stdptr<DKActionSetting> setting;
        const HRESULT hr = zav::createAtom(this, setting.put());
        if (FAILED(hr))
            return hr;
        setObjectProperty(i, setting.get());
    }
    return S_OK;
}

HRESULT DKActionSettings::GetItem(int kind, IKActionSettingImpl **out)
{
    if (!out || kind < 0 || kind > MouseOver)
        return E_INVALIDARG;
    // Kinds 1 and 2 are properties 0 and 1. Kind 0 passes the check above but finds nothing.
    return zbase::share(kind ? objectProperty<DKActionSetting>(kind - 1) : nullptr, out, E_NOINTERFACE);
}

HRESULT DKActionSettings::Clone(IKActionSettingsImpl **out)
{
    *out = nullptr;
    DKActionSettings *copy = nullptr;
    const HRESULT hr = zav::createAtom(this, &copy);
    if (FAILED(hr))
        return hr;
    for (int i = 0; i < 2; ++i)
        objectProperty<DKActionSetting>(i)->CopyTo(copy->objectProperty<DKActionSetting>(i));
    *out = copy;
    return S_OK;
}
