#include "vyn/application/core_entry.h"

#include "core/drawing/image_cache.h"
#include "core/runtime/dirs.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/show/player_module.h"
#include "vyn/io/filters/filter_modules.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/document_objects.h"
#include "vyn/view/images/file_pictures.h"
#include "vyn/view/images/slide_cache.h"

namespace {

/// Caches go before the statics that they draw with. Loaded modules stay until the process ends: their threads may still write, and
/// texts of theirs lie in lists of the program, such as that of known fonts.
void terminateCoreModules()
{
    clearColorSchemeDataPool();
    KPresCache::clearAll();
    KFilePicCache::GetShareInstance().Term();
    drawing::VisualImageCacheManager::clear();
    terminatePlayerModule();
}

/// The root of the object tree. Lives as long as the process.
class KVynCoreEntry final : public KCoreObject<IKCoreGlobalEntry> {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (id != iidOf<IKCoreObject>())
            return E_NOINTERFACE;
        *out = static_cast<IKCoreObject *>(this);
        return S_OK;
    }
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }
    IKApplication *GetApplication() override { return m_started; }

    HRESULT Initialize() override
    {
        if (m_started)
            return S_FALSE;
        zrt::init();
        zbase::tv_stdptr<IColorSchemeDataPool> colors;
        createDocumentObject(guidFromText(documentClass::ColorSchemePool), iidOf<IColorSchemeDataPool>(), reinterpret_cast<void **>(colors.put()));
        setColorSchemeDataPool(colors.get());
        registerAddedFormats();
        m_started = KVApplication::getInstance();
        return m_started->initialize(this);
    }

    HRESULT Terminate() override
    {
        if (!m_started)
            return S_FALSE;
        KVApplication *application = std::exchange(m_started, nullptr);
        application->Destroy();
        application->Release();
        terminateCoreModules();
        return S_OK;
    }

private:
    KVApplication *m_started = nullptr;
};

}

IKCoreGlobalEntry *TVGetCoreGlobalEntry()
{
    static KVynCoreEntry entry;
    return &entry;
}
