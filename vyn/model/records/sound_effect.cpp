/*
 * Gives an action setting its sound, out of the media that the document's data manager keeps.
 * Importing a file, taking bytes directly and selecting by name all end in choose(), which writes
 * to the setting; add() makes a new medium before that. Type, name and path aren't kept here but
 * read back from the setting at each call, so changes that others make to it are seen.
 */
#include "vyn/model/records/sound_effect.h"

#include "core/base/com_object.h"
#include "core/base/byte_source.h"
#include "core/base/files.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "vyn/model/records/action_settings.h"

#include <QFile>

using zbase::tv_stdptr;

namespace {

class KSoundEffect : public zbase::KUnknown<IKSoundEffect> {
public:
    KSoundEffect(IKActionSettingImpl *setting, IKDrawingDataMgr *data)
        : m_setting(setting)
        , m_data(data)
    {
    }

    HRESULT ImportFile(const WCHAR *path, const WCHAR *name, int builtInId) override;
    HRESULT SelectByName(const WCHAR *name) override;
    HRESULT GetType(int *out) override;
    HRESULT SetType(int type) override;
    HRESULT GetSourcePath(BSTR *out) override { return getText(MediaLink, out); }
    HRESULT GetSoundName(BSTR *out) override { return getText(MediaName, out); }
    HRESULT GetSound(IKExObjAtom **out) override { return m_setting->GetSound(out); }
    HRESULT TakeSound(const QString &name, const zbase::ByteSourcePtr &data) override { return add(name, {}, data, 0); }

private:
    HRESULT add(const QString &name, const QString &path, const zbase::ByteSourcePtr &data, int builtInId);
    HRESULT choose(IKExObjAtom *sound);
    /// The newest sound of that name; a null path stands for any.
    tv_stdptr<IKExObjAtom> find(const QString &name, const QString &path) const;
    HRESULT getText(int property, BSTR *out);

    // A bare pointer, unlike the data manager below, which is held by a reference.
    IKActionSettingImpl *m_setting;
    const tv_stdptr<IKDrawingDataMgr> m_data;
};

}

IKSoundEffect *createSoundEffect(IKActionSettingImpl *setting, IKDrawingDataMgr *data)
{
    return new KSoundEffect(setting, data);
}

tv_stdptr<IKExObjAtom> KSoundEffect::find(const QString &name, const QString &path) const
{
    const auto all = m_data->media();
    for (auto sound = all.rbegin(); sound != all.rend(); ++sound) {
        // Names match in any case, paths exactly: "Ding" finds "ding", but another spelling of the
        // same path counts as another sound.
        if ((*sound)->mediaKind() == MediaSound && !(*sound)->text(MediaName).compare(name, Qt::CaseInsensitive)
            && (path.isNull() || (*sound)->text(MediaLink) == path))
            return *sound;
    }
    return {};
}

HRESULT KSoundEffect::ImportFile(const WCHAR *path, const WCHAR *name, int builtInId)
{
    if (!path || !name)
        return E_INVALIDARG;
    const QString file = toQString(path);
    // A sound found by name and path is used as it is. The file isn't opened then and may be gone,
    // and builtInId isn't applied.
    if (const tv_stdptr<IKExObjAtom> sound = find(toQString(name), file))
        return choose(sound.get());
    QFile source(file);
    return openToRead(source) ? add(toQString(name), file, zbase::byteSource(source.readAll()), builtInId) : E_FAIL;
}

// Fills the medium before choose(), so the setting gets it complete. When the medium can't be
// made, the setting keeps what it had.
HRESULT KSoundEffect::add(const QString &name, const QString &path, const zbase::ByteSourcePtr &data, int builtInId)
{
    tv_stdptr<IKExObjAtom> sound;
    const HRESULT hr = m_data->createMedia(MediaSound, sound.put());
    if (FAILED(hr))
        return hr;
    sound->setText(MediaName, name);
    sound->setText(MediaLink, path);
    sound->setData(data);
    sound->SetProperty(MediaBuiltInId, builtInId);
    return choose(sound.get());
}

HRESULT KSoundEffect::choose(IKExObjAtom *sound)
{
    // Sound and stop flag exclude each other, so the flag goes first. That holds for null, too, by
    // which SetType() takes the sound away.
    m_setting->SetStopSound(0);
    return m_setting->SetSound(sound);
}

HRESULT KSoundEffect::SelectByName(const WCHAR *name)
{
    const auto sound = find(toQString(name), {});
    return name && sound ? choose(sound.get()) : E_INVALIDARG;
}

// A sound goes before the stop flag, which is asked only if GetSound() fails.
HRESULT KSoundEffect::GetType(int *out)
{
    tv_stdptr<IKExObjAtom> sound;
    if (!out)
        return E_INVALIDARG;
    *out = SUCCEEDED(GetSound(sound.put())) ? PlaysSound : m_setting->GetStopSound() ? StopsSound : NoSound;
    return S_OK;
}

// PlaysSound, like an unknown number, succeeds without effect: it doesn't say which sound to play.
HRESULT KSoundEffect::SetType(int type)
{
    return type == NoSound ? choose(nullptr) : type == StopsSound ? m_setting->SetStopSound(1) : S_OK;
}

HRESULT KSoundEffect::getText(int property, BSTR *out)
{
    tv_stdptr<IKExObjAtom> sound;
    if (!out)
        return E_INVALIDARG;
    // On failure *out stays as it was, so the result has to be checked before reading it.
    if (FAILED(GetSound(sound.put())))
        return E_NOINTERFACE;
    *out = bstrFrom(sound->text(property));
    return S_OK;
}
