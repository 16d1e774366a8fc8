#pragma once
#include "core/base/notify_sink.h"
#include "vyn/api/interfaces/beautify_tool.h"

#include <QObject>

namespace beautify {

/// What add-ons for designs find at the application. Loads theirs when people first click a designed unit.
class BeautifyToolImpl : public QObject, public IAiBeautifyTool, private IVynAiBeautifyTool, private KxAppCoreNotify {
public:
    explicit BeautifyToolImpl(IKApplication *application);
    ~BeautifyToolImpl() override;

    IVynAiBeautifyTool *getVynBeautifyTool() override { return this; }
    IBeautifyService *beautifyService() const override { return m_service; }
    void setBeautifyService(IBeautifyService *service) override { m_service = service; }
    IBeautifyDiagramFilter *diagramFilter() override;
    void applyPresetText(drawing::AbstractShape *shape, bool remove) override;
    bool isPresetTextEdited(drawing::AbstractShape *shape) override;

private:
    bool appCoreNotify(IKApplication *application, zavNotify *notify) override;
    bool m_isLoaded = false;
    IBeautifyService *m_service = nullptr;
};

}
