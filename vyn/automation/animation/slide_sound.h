#pragma once
#include "vyn/animation/timing/sounds.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/automation/slides/page_object.h"

#include <optional>

/// Sounds as scripts choose them: none and the end of the last one by type, others by file.
HRESULT chooseSound(int32_t type, KEzuSoundEffect *out);
HRESULT chooseSound(const QString &file, KEzuSoundEffect *out);

/// What all pages have in common; -2 where they differ. get: (ISlideBase *).
template <class T, class Get> HRESULT commonOfPages(const PageRefs &pages, T *result, Get &&get)
{
    if (!result)
        return E_INVALIDARG;
    for (const PageRef &page : pages) {
        if (!page.get())
            return E_FAIL;
        const T own = T(get(page.get()));
        if (&page != &pages.front() && own != *result) {
            constexpr int Mixed = -2;
            *result = T(Mixed);
            return S_OK;
        }
        *result = own;
    }
    return pages.empty() ? E_FAIL : S_OK;
}

/// All of them in one call of an object. edit: (ISlideBase *), gives an HRESULT.
template <class T, class Edit>
HRESULT changePages(IKCoreObject *self, const PageRefs &pages, const ApiMember &member, const T &value, Edit &&edit)
{
    const auto editAll = [&] {
        HRESULT hr = S_OK;
        for (const PageRef &page : pages)
            hr = FAILED(hr) ? hr : page.get() ? edit(page.get()) : E_FAIL;
        return hr;
    };
    return pages.empty() ? E_FAIL : apiCall(self, pages.front().document(), member, editAll, value);
}

/// One that comes with the program, or that the presentation holds, by its name. Empty for others.
std::optional<KEzuSoundEffect> soundOfName(IPresentation *presentation, const QString &name);

/// What is heard when slides come into view; -2 and no name where several differ.
class KVSoundEffect : public KCoreObject<vynoldapi::SoundEffect> {
    Z_MAP_BEGIN(KVSoundEffect)
    Z_ITEM(vynoldapi::SoundEffect)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRefs &pages);

    /// The name of the file, also for those that come with the program; these can be set by the name that people read.
    Z_PROPERTY(BSTR, Name)
    /// 0 none, 1 stops the running one, 2 a file, which is set by its name.
    Z_PROPERTY(int32_t, Type)
    HRESULT ImportFromFile(BSTR fileName) override;
    HRESULT Play() override { return E_NOTIMPL; }

private:
    template <class T> HRESULT change(const char *method, const std::optional<KEzuSoundEffect> &sound, const T &value);

    PageRefs m_pages;
};
