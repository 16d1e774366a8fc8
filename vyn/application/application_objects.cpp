// What the application owns, as others ask for it.
#include "core/base/answer.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/extra_colors.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/services/options.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/records/hand_out.h"

using zbase::tv_stdptr;

// E_FAIL travels with the pointer here, while get_Windows, get_SlideShowWindows and
// get_ExtraColors pass S_OK. Keep that difference when adding a getter in this style.
HRESULT KVApplication::get_Presentations(vynoldapi::Presentations **result)
{
    return handOut<vynoldapi::Presentations>(m_presentations.get(), result, E_FAIL);
}
HRESULT KVApplication::get_Windows(vynoldapi::DocumentWindows **result)
{
    return handOut<vynoldapi::DocumentWindows>(m_windows.get(), result, S_OK);
}
// Both properties answer with the same m_windows collection.
HRESULT KVApplication::get_SecondWindows(vynoldapi::DocumentWindows **result)
{
    return get_Windows(result);
}
HRESULT KVApplication::get_ActiveWindow(vynoldapi::DocumentWindow **result)
{
    // The window comes from the active presentation's own list, not from m_windows. With no active
    // presentation, a null pointer goes to handOut together with E_FAIL.
    KVPresentation *presentation = activePresentation();
    return handOut(presentation ? presentation->documentWindows()->activeWindow() : nullptr, result, E_FAIL);
}
HRESULT KVApplication::get_ActivePresentation(vynoldapi::_Presentation **result)
{
    return handOut(forScripts(activePresentation()), result, E_FAIL);
}
HRESULT KVApplication::get_SlideShowWindows(vynoldapi::SlideShowWindows **result)
{
    return handOut<vynoldapi::SlideShowWindows>(m_slideShowWindows.get(), result, S_OK);
}
HRESULT KVApplication::get_Options(vynoldapi::Options **result)
{
    return handOut<vynoldapi::Options>(m_options.get(), result, E_FAIL);
}
HRESULT KVApplication::get_RecentFiles(vynoldapi::RecentFiles **result)
{
    return handOut<vynoldapi::RecentFiles>(recentFiles(), result, E_FAIL);
}
HRESULT KVApplication::get_ExtraColors(vynoldapi::ExtraColors **result)
{
    return handOut<vynoldapi::ExtraColors>(m_extraColors.get(), result, S_OK);
}
tv_stdptr<IKVynMainWindow> KVApplication::documentMainWindow()
{
    tv_stdptr<IKVynMainWindow> window;
    // The result of RequireMainWindow is not looked at, and without m_mainWindows nothing is asked
    // at all, so a caller has to test the pointer for null.
    if (m_mainWindows)
        m_mainWindows->RequireMainWindow(IKVynMainWindow::DocumentMainWindow, window.put());
    return window;
}
HRESULT KVApplication::get_MainWindowCheck(VARIANT_BOOL *result)
{
    return answer<VARIANT_BOOL>(result, m_checksMainWindows ? VARIANT_TRUE : VARIANT_FALSE);
}
HRESULT KVApplication::put_MainWindowCheck(VARIANT_BOOL value)
{
    // Just VARIANT_TRUE, which is -1, switches the check on; a plain 1 switches it off. TryToQuit
    // reads this flag, and setAppModeBits overwrites it when the mode bits change.
    m_checksMainWindows = value == VARIANT_TRUE;
    return S_OK;
}
HRESULT KVApplication::get_OptionFlag(VARIANT_BOOL *result)
{
    // Bit 0 of m_backupState overrules the setting: with a state of 3, 3 & 1 is 1 and the answer
    // is false even if the setting is 1. put_OptionFlag writes the setting alone, so what it
    // stored may read back as false.
    const bool counted = !(m_backupState & 1) && m_settings->number(Setting::RecentlyUsedFileCountEnable) > 0;
    return answer<VARIANT_BOOL>(result, counted ? VARIANT_TRUE : VARIANT_FALSE);
}
HRESULT KVApplication::put_OptionFlag(VARIANT_BOOL value)
{
    return m_settings->SetValue(Setting::RecentlyUsedFileCountEnable, value == VARIANT_TRUE);
}
HRESULT KVApplication::get_StateWord(int32_t *result)
{
    return answer<int32_t>(result, m_alerts);
}
HRESULT KVApplication::put_StateWord(int32_t value)
{
    // The number is kept as it comes, without a range check.
    m_alerts = value;
    return S_OK;
}
