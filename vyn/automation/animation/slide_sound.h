#pragma once
#include "vyn/animation/timing/sounds.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/automation/slides/page_object.h"

#include <optional>

/// One that comes with the program, or that the presentation holds, by its name. Empty for others.
std::optional<SlideSound> soundOfName(IPresentation *presentation, const QString &name);

/// What is heard when a slide comes into view.
class KVSlideSoundEffect : public KCoreObject<vynoldapi::SoundEffect> {
    Z_MAP_BEGIN(KVSlideSoundEffect)
    Z_ITEM(vynoldapi::SoundEffect)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &page);

    /// The name of the file, also for those that come with the program; these can be set by the name that people read.
    Z_PROPERTY(BSTR, Name)
    /// 0 none, 1 stops the running one, 2 a file, which is set by its name.
    Z_PROPERTY(int32_t, Type)
    HRESULT ImportFromFile(BSTR fileName) override;
    HRESULT Play() override { return E_NOTIMPL; }

private:
    template <class T> HRESULT change(const char *method, const std::optional<SlideSound> &sound, const T &value);

    PageRef m_page;
};
