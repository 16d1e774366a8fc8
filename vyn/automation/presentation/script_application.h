/*
 * Joins the script interface of the program to the application class that does the work, and holds
 * what scripts obtained from it. Kept objects are released in _OnDestroy, ahead of the base class.
 */
#pragma once
#include "vyn/api/interfaces/application.h"
#include "vyn/application/application.h"
#include "vyn/automation/macros/add_ins.h"
#include "vyn/automation/services/service_table.h"

#include <map>

/// The running program as scripts see it.
class ScriptApplication : public vynoldapi::_Application, public KVApplication {
    Z_MAP_BEGIN(ScriptApplication)
    Z_ITEM(vynoldapi::_Application)
    Z_MAP_END_BASE(KVApplication)
public:
    void Destroy() override;
    void _OnDestroy() override;
    HRESULT Notify(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer) override;
    KMacroStore &macros() { return m_macros; }

    uint32_t GetObjectKind() override { return ObjectKind; }
    uint32_t GetInterfaceKind() override { return InterfaceKind; }

    MEMBERS_OF__Application
    HRESULT queryService(const GUID &id, void **out) override;

protected:
    HRESULT queryExtension(const GUID &id, void **out) override;

private:
    // Gets a pointer to an application still under construction.
    KMacroStore m_macros { this };
    // Made when first asked for.
    zbase::tv_stdptr<IKCoreObject> m_advanced, m_extended;
    // Handed to findService with each search and emptied in _OnDestroy.
    KeptServices m_services;
    zbase::tv_stdptr<KVynAddIns> m_addIns;
    // One dialog for each type number, filled by GetFileDialog.
    std::map<int, zbase::tv_stdptr<IKCoreObject>> m_fileDialogs;
};
