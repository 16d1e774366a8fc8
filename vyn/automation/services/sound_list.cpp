/*
 * Lets scripts walk the built-in sounds by position, name or id. The list object holds no sounds
 * of its own: its calls read builtInSounds(), and give() wraps the entry found in a small object
 * with its name, path and id. Those objects point into the shared list and copy nothing, so its
 * entries must stay where they are while scripts hold them.
 */
#include "vyn/automation/services/sound_list.h"

#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/services.h"

namespace {

class Sound : public KCoreObject<vynoldapi::ProgramSound> {
    Z_MAP_BEGIN(Sound)
    Z_ITEM(vynoldapi::ProgramSound)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Must run before any getter, since these read m_sound without a test for null.
    void init(IKCoreObject *parent, const BuiltInSound *sound)
    {
        m_sound = sound;
        _Create(parent->GetApplication(), parent);
    }
    HRESULT get_Name(BSTR *result) override { return text(result, m_sound->name.text()); }
    HRESULT get_Path(BSTR *result) override { return text(result, m_sound->path()); }
    HRESULT get_Id(int32_t *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = m_sound->id;
        return S_OK;
    }

private:
    static HRESULT text(BSTR *result, const QString &value)
    {
        if (!result)
            return E_INVALIDARG;
        *result = bstrFrom(value);
        return S_OK;
    }

    const ::BuiltInSound *m_sound = nullptr;
};

class KBuiltInSounds : public KNumberedItems<vynoldapi::ProgramSounds> {
    Z_MAP_BEGIN(KBuiltInSounds)
    Z_ITEM(vynoldapi::ProgramSounds)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Count(int32_t *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = int32_t(builtInSounds().size());
        return S_OK;
    }
    HRESULT Item(VARIANT index, vynoldapi::ProgramSound **result) override
    {
        const VariantArg wanted(index);
        const ::BuiltInSound *sound = index.vt == VT_BSTR ? findBuiltInSound(bstrToQString(index.bstrVal)) : nullptr;
        // A text is only ever a name: number becomes 0 and fails the range test, so "3" isn't
        // taken for the third sound. A number counts from 1, so 2 gives builtInSounds()[1].
        const int number = index.vt == VT_BSTR ? 0 : wanted.toLong();
        if (number >= 1 && number <= int(builtInSounds().size()))
            sound = &builtInSounds()[size_t(number - 1)];
        return give(sound, result);
    }
    HRESULT FindById(int32_t id, vynoldapi::ProgramSound **result) override
    {
        // The iterators come from separate calls, so builtInSounds() has to return the same
        // container each time.
        const auto found = std::find_if(builtInSounds().begin(), builtInSounds().end(), [id](const ::BuiltInSound &sound) { return sound.id == id; });
        return give(found == builtInSounds().end() ? nullptr : &*found, result);
    }

private:
    HRESULT give(const ::BuiltInSound *sound, vynoldapi::ProgramSound **result)
    {
        // A null result is reported first; only then does a missing sound give DISP_E_BADINDEX.
        if (!result || !sound)
            return result ? DISP_E_BADINDEX : E_INVALIDARG;
        auto *object = zbase::KComObject<Sound>::create();
        object->init(this, sound);
        *result = object;
        return S_OK;
    }
};

}

IKCoreObject *createBuiltInSounds(IKCoreObject *parent)
{
    auto *sounds = zbase::KComObject<KBuiltInSounds>::create();
    sounds->_Create(parent->GetApplication(), parent);
    return sounds;
}
