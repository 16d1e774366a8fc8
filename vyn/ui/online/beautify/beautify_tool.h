#pragma once
#include "core/base/notify_sink.h"
#include "vyn/api/interfaces/beautify_tool.h"

class KVApplication;

namespace beautify {

/// Loads the add-on for designs as soon as people select something on a slide that it has tools for.
class KxBeautifyNeedLoad final : public KxWindowsCoreNotify {
public:
    explicit KxBeautifyNeedLoad(KVApplication *application);

private:
    bool windowsActiveNotify(IKWindow *window, zavNotify *notify) override;
    bool coreNotify(zavNotify *notify) override;
    bool m_isLoaded = false;
};

/// What add-ons for designs find at the application.
class BeautifyToolImpl : public IAiBeautifyTool, private IVynAiBeautifyTool {
public:
    explicit BeautifyToolImpl(KVApplication *application);
    ~BeautifyToolImpl();

    IVynAiBeautifyTool *getVynBeautifyTool() override { return this; }
    IBeautifyService *beautifyService() const override { return m_service; }
    void setBeautifyService(IBeautifyService *service) override { m_service = service; }
    IBeautifyDiagramFilter *diagramFilter() override;
    void applyPresetText(drawing::AbstractShape *shape, bool remove) override;
    bool isPresetTextEdited(drawing::AbstractShape *shape) override;

private:
    KxBeautifyNeedLoad m_needLoad;
    IBeautifyService *m_service = nullptr;
};

}
