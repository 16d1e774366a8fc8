/*
 * Finds the object that serves an interface id and returns that interface to the caller. A fixed
 * table pairs each id with the function that makes its object; other names of the drawing utility
 * are first turned into the one the table knows. Objects are kept in the caller's list and given
 * again to later callers, save those marked as new each time.
 */
#include "vyn/automation/services/service_table.h"

#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/automation/services/application_ex.h"
#include "vyn/automation/services/design_tool.h"
#include "vyn/automation/services/drawing_services.h"
#include "vyn/automation/services/frame_services.h"
#include "vyn/automation/services/group_helper.h"
#include "vyn/automation/services/online_services.h"
#include "vyn/automation/services/presentations_ex.h"
#include "vyn/automation/services/sound_list.h"
#include "vyn/automation/services/text_services.h"

#include <algorithm>

/// Add-ins compiled elsewhere ask for the drawing utility by other names, too.
constexpr GUID kDrawingUtilities[] = { { 0xD48ADD82, 0xB7D6, 0x43BF, { 0xBC, 0xDC, 0x6A, 0x27, 0xE2, 0xB8, 0x74, 0x12 } },
    { 0x602499AA, 0xF079, 0x45B8, { 0x9B, 0x47, 0x9C, 0xA1, 0x94, 0x0F, 0x49, 0xFF } } };

HRESULT findService(KVApplication *application, GUID id, KeptServices &kept, void **out)
{
    static const struct {
        GUID id;
        IKCoreObject *(*make)(IKCoreObject *parent);
        bool isNewEachTime = false;
    } services[] = {
        { iidOf<vynoldapi::SpellingService>(), createSpellingService },
        { iidOf<vynoldapi::Thesaurus>(), createThesaurus },
        { iidOf<vynoldapi::LanguageGuesser>(), createLanguageGuesser },
        { iidOf<vynoldapi::TextSegmentation>(), createTextSegmentation },
        { iidOf<vynoldapi::ProgramSounds>(), createBuiltInSounds, true },
        { iidOf<vynoldapi::GroupHelper>(), createGroupHelper },
        { iidOf<vynoldapi::DesignTool>(), createDesignTool, true },
        { iidOf<vynoldapi::PresentationsEx>(), createPresentationsEx },
        { iidOf<vynoldapi::DrawUtil>(), createDrawUtil },
        { iidOf<vynoldapi::DesignTemplatePool>(), createDesignTemplatePool },
        { iidOf<vynoldapi::FrameServices>(), createFrameServices },
        { iidOf<vynoldapi::CloudService>(), createCloudService },
        { iidOf<vynoldapi::Account>(), createAccount },
        { iidOf<vynoldapi::PermissionTemplate>(), createPermissionTemplate },
    };
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // Replacing the id before the search lets callers under these names share one kept object, as
    // kept is searched by the replaced id.
    if (std::find(std::begin(kDrawingUtilities), std::end(kDrawingUtilities), id) != std::end(kDrawingUtilities))
        id = iidOf<vynoldapi::DrawUtil>();
    for (const auto &service : services) {
        if (service.id != id)
            continue;
        // Looked up before anything is made, so kept gets no second entry for an id.
        const auto known = std::find_if(kept.begin(), kept.end(), [&id](const auto &one) { return one.first == id; });
        if (known != kept.end())
            return known->second->QueryInterface(id, out);
        // made takes over the first reference, kept adds its own and QueryInterface one for the
        // caller. An object that is new each time isn't kept, so it lives only as long as its
        // callers hold it.
        const auto made = zbase::adoptPtr(service.make(application));
        if (!service.isNewEachTime)
            kept.emplace_back(id, made);
        return made->QueryInterface(id, out);
    }
    return E_NOINTERFACE;
}
