#pragma once
#include "vyn/application/application.h"
#include "vyn/automation/macros/add_ins.h"
#include "vyn/automation/services/service_table.h"

#include <map>

/// The running program as scripts see it.
class ScriptApplication : public KVApplication {
public:
    void Destroy() override;
    void _OnDestroy() override;
    HRESULT Notify(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer) override;
    KMacroStore &macros() { return m_macros; }

    HRESULT get_Left(float *result) override;
    HRESULT put_Left(float value) override;
    HRESULT get_Top(float *result) override;
    HRESULT put_Top(float value) override;
    HRESULT get_Width(float *result) override;
    HRESULT put_Width(float value) override;
    HRESULT get_Height(float *result) override;
    HRESULT put_Height(float value) override;
    HRESULT get_WindowState(int32_t *result) override;
    HRESULT put_WindowState(int32_t value) override;
    HRESULT get_MainWindowVisible(BOOL *result) override;
    HRESULT put_MainWindowVisible(BOOL value) override;
    HRESULT get_WindowHandle(int32_t *result) override;
    HRESULT get_HasActiveObject(BOOL *result) override;
    HRESULT get_MacroEnvironmentState(VARIANT_BOOL *result) override;
    HRESULT Run(BSTR macroName, const SAFEARRAY *arguments, VARIANT *result) override;
    HRESULT get_ComAddIns(IKCoreObject **result) override;
    HRESULT get_AdvApiRoot(IKCoreObject **result) override;
    HRESULT Service(BSTR id, IKCoreObject **result) override;
    HRESULT StartStatistics() override;
    HRESULT StopStatistics() override;
    HRESULT ExportStatistics(BSTR key, BSTR *result) override;
    HRESULT GetFileDialog(int32_t type, IKCoreObject **result) override;
    HRESULT queryService(const GUID &id, void **out) override;
    HRESULT get_PdfExportOptions(IKCoreObject **result) override;
    HRESULT get_OfdExportOptions(IKCoreObject **result) override;
    HRESULT get_TaskPanes(IKCoreObject **result) override;
    HRESULT get_ProductName(BSTR *result) override;
    HRESULT get_BuildText(BSTR *result) override;
    HRESULT get_VersionText(BSTR *result) override;
    HRESULT get_CompatibleVersion(BSTR *result) override;
    HRESULT get_Caption(BSTR *result) override;
    HRESULT put_Caption(BSTR value) override;
    HRESULT get_PluginPlatform(IKCoreObject **result) override;
    HRESULT get_FileDialog(int32_t type, IKCoreObject **result) override;
    HRESULT get_MacroEditor(IKCoreObject **result) override;
    HRESULT get_LanguageSettings(IKCoreObject **result) override;
    HRESULT get_SmartArtColors(IKCoreObject **result) override;
    HRESULT get_SmartArtQuickStyles(IKCoreObject **result) override;
    HRESULT get_SmartArtLayouts(IKCoreObject **result) override;
    HRESULT get_AddIns(vynoldapi::AddIns **result) override;
    HRESULT get_EnableLivePreview(int32_t *result) override;
    HRESULT put_EnableLivePreview(int32_t value) override;

protected:
    HRESULT queryExtension(const GUID &id, void **out) override;

private:
    KMacroStore m_macros { this };
    // Made when first asked for.
    zbase::tv_stdptr<IKCoreObject> m_advanced, m_extended;
    KeptServices m_services;
    zbase::tv_stdptr<KVynAddIns> m_addIns;
    std::map<int, zbase::tv_stdptr<IKCoreObject>> m_fileDialogs;
};
