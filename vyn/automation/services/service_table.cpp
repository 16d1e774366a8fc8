#include "vyn/automation/services/service_table.h"

#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/automation/services/application_ex.h"
#include "vyn/automation/services/design_tool.h"
#include "vyn/automation/services/drawing_services.h"
#include "vyn/automation/services/frame_services.h"
#include "vyn/automation/services/group_helper.h"
#include "vyn/automation/services/presentations_ex.h"
#include "vyn/automation/services/sound_list.h"
#include "vyn/automation/services/text_services.h"

HRESULT findService(KVApplication *application, const GUID &id, IKCoreObject **out)
{
    static const struct {
        GUID id;
        IKCoreObject *(*make)(IKCoreObject *parent);
    } services[] = {
        { iidOf<vynoldapi::SpellingService>(), createSpellingService },
        { iidOf<vynoldapi::Thesaurus>(), createThesaurus },
        { iidOf<vynoldapi::LanguageGuesser>(), createLanguageGuesser },
        { iidOf<vynoldapi::TextSegmentation>(), createTextSegmentation },
        { iidOf<vynoldapi::ProgramSounds>(), createBuiltInSounds },
        { iidOf<vynoldapi::GroupHelper>(), createGroupHelper },
        { iidOf<vynoldapi::DesignTool>(), createDesignTool },
        { iidOf<vynoldapi::PresentationsEx>(), createPresentationsEx },
        { iidOf<vynoldapi::DrawUtil>(), createDrawUtil },
        { iidOf<vynoldapi::DesignTemplatePool>(), createDesignTemplatePool },
        { iidOf<vynoldapi::FrameServices>(), createFrameServices },
    };
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    for (const auto &service : services) {
        if (service.id == id)
            *out = service.make(static_cast<vynoldapi::_Application *>(application));
    }
    return *out ? S_OK : E_NOINTERFACE;
}
