// The application as scripts see it.
#include "core/api/enums.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/automation/diagrams/smart_art.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/services/export_options.h"
#include "vyn/application/services/file_dialog.h"
#include "vyn/application/services/options.h"
#include "vyn/application/collections/extra_colors.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/records/hand_out.h"

#include <QGuiApplication>
#include <QScreen>

#include <cmath>

using zbase::tv_stdptr;

// The simple getters end here, so a missing result pointer gives E_INVALIDARG and is never written
// to. Callers name T where the value has another type than the result, as with -1 for a BOOL.
template <class T> static HRESULT answer(T *result, T value)
{
    if (!result)
        return E_INVALIDARG;
    *result = value;
    return S_OK;
}

HRESULT KVApplication::get_Presentations(vynoldapi::Presentations **result)
{
    // The last argument of handOut is the answer for an object that isn't there. The getters
    // differ in it: some report a failure, others S_OK.
    return handOut<vynoldapi::Presentations>(m_presentations.get(), result, E_FAIL);
}
HRESULT KVApplication::get_Windows(vynoldapi::DocumentWindows **result)
{
    return handOut<vynoldapi::DocumentWindows>(m_windows.get(), result, S_OK);
}
HRESULT KVApplication::get_SecondWindows(vynoldapi::DocumentWindows **result)
{
    // Both names lead to the same collection.
    return get_Windows(result);
}
HRESULT KVApplication::get_ActiveWindow(vynoldapi::DocumentWindow **result)
{
    // The active window is looked for in the active presentation alone. Without a presentation
    // there is none, even if other windows exist.
    KVPresentation *presentation = activePresentation();
    return handOut(presentation ? presentation->documentWindows()->activeWindow() : nullptr, result, E_FAIL);
}
HRESULT KVApplication::get_ActivePresentation(vynoldapi::_Presentation **result)
{
    return handOut<vynoldapi::_Presentation>(activePresentation(), result, E_FAIL);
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

// ---- The main window; points ----

tv_stdptr<IKVynMainWindow> KVApplication::documentMainWindow()
{
    // The window can be null, before m_mainWindows exists or when none could be had. Each caller
    // must check for that.
    tv_stdptr<IKVynMainWindow> window;
    if (m_mainWindows)
        m_mainWindows->RequireMainWindow(IKVynMainWindow::DocumentMainWindow, window.put());
    return window;
}

namespace {

enum Direction { Horizontal, Vertical };
using Getter = void (IKMainWindow::*)(int *, int *);
using Setter = void (IKMainWindow::*)(int, int);

double pixelsPerPoint(Direction direction)
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    // A point is 1/72 inch. At 96 dpi that makes 96 / 72 = 1.33 pixels per point, which also holds
    // when there is no screen. The two directions are asked for separately, as their densities may
    // differ.
    const double dpi = !screen    ? 96
        : direction == Horizontal ? screen->logicalDotsPerInchX()
                                  : screen->logicalDotsPerInchY();
    return dpi / 72;
}

HRESULT getLength(IKMainWindow *window, Getter getter, Direction direction, float *result)
{
    // The getters of the main window give two numbers at once, and direction picks one. 400 pixels
    // at 96 dpi become 300 points. Without a window both stay 0, and 0 is a valid answer here.
    int lengths[2] {};
    if (window)
        (window->*getter)(&lengths[Horizontal], &lengths[Vertical]);
    return answer(result, float(lengths[direction] / pixelsPerPoint(direction)));
}

HRESULT setLength(IKMainWindow *window, Getter getter, Setter setter, Direction direction, float value)
{
    // Without a window there is nothing to set, and scripts don't get an error for it.
    if (!window)
        return S_OK;
    // Size and place can be changed in state 0 alone, the one that scripts know as 1. In the
    // others the call fails and nothing changes.
    if (window->GetWindowState())
        return E_FAIL;
    // The setter takes both numbers, so the current pair is read first and the other direction
    // goes back unchanged.
    int lengths[2] {};
    (window->*getter)(&lengths[Horizontal], &lengths[Vertical]);
    // Half a point is added before scaling, then the result is rounded down. At 96 dpi, 300 points
    // give 300.5 * 1.33 = 400.67, so 400 pixels, which read back as 300. Floor also rounds down
    // below zero: -10 gives -12.67, so -13.
    lengths[direction] = int(std::floor((double(value) + 0.5) * pixelsPerPoint(direction)));
    (window->*setter)(lengths[Horizontal], lengths[Vertical]);
    return S_OK;
}

}

HRESULT KVApplication::get_Left(float *result)
{
    return getLength(documentMainWindow().get(), &IKMainWindow::GetPosition, Horizontal, result);
}
HRESULT KVApplication::put_Left(float value)
{
    // Getter and setter must be of the same pair, both for the position or both for the size.
    // setLength() writes back the number that it doesn't change.
    return setLength(
        documentMainWindow().get(), &IKMainWindow::GetPosition, &IKMainWindow::SetPosition, Horizontal, value);
}
HRESULT KVApplication::get_Top(float *result)
{
    return getLength(documentMainWindow().get(), &IKMainWindow::GetPosition, Vertical, result);
}
HRESULT KVApplication::put_Top(float value)
{
    return setLength(
        documentMainWindow().get(), &IKMainWindow::GetPosition, &IKMainWindow::SetPosition, Vertical, value);
}
HRESULT KVApplication::get_Width(float *result)
{
    return getLength(documentMainWindow().get(), &IKMainWindow::GetSize, Horizontal, result);
}
HRESULT KVApplication::put_Width(float value)
{
    return setLength(documentMainWindow().get(), &IKMainWindow::GetSize, &IKMainWindow::SetSize, Horizontal, value);
}
HRESULT KVApplication::get_Height(float *result)
{
    return getLength(documentMainWindow().get(), &IKMainWindow::GetSize, Vertical, result);
}
HRESULT KVApplication::put_Height(float value)
{
    return setLength(documentMainWindow().get(), &IKMainWindow::GetSize, &IKMainWindow::SetSize, Vertical, value);
}

// Scripts count the states of a window from 1.
HRESULT KVApplication::get_WindowState(int32_t *result)
{
    const auto window = documentMainWindow();
    // The states 0 to 2 become 1 to 3. Values outside are drawn to the nearest end, so 5 is told
    // as 3, and a missing window counts as 1.
    return answer(result, window ? qBound(0, window->GetWindowState(), 2) + 1 : 1);
}
HRESULT KVApplication::put_WindowState(int32_t value)
{
    // Unlike reading, writing doesn't bend a wrong value: 0 or 4 is refused. A valid 3 reaches the
    // window as 2.
    if (value < 1 || value > 3)
        return E_UNEXPECTED;
    if (const auto window = documentMainWindow())
        window->SetWindowState(value - 1);
    return S_OK;
}

HRESULT KVApplication::get_MainWindowVisible(BOOL *result)
{
    const auto window = documentMainWindow();
    // Scripts expect -1 for true, not 1.
    return answer<BOOL>(result, window && window->GetDisplayState() ? -1 : 0);
}
HRESULT KVApplication::put_MainWindowVisible(BOOL value)
{
    // Any nonzero value shows the window, except -3, which hides it like 0.
    constexpr BOOL Mixed = -3;
    if (const auto window = documentMainWindow())
        window->SetDisplayState(value && value != Mixed);
    return S_OK;
}

HRESULT KVApplication::get_WindowHandle(int32_t *result)
{
    // This asks the active main window, not the one for documents that the other properties use.
    IKMainWindow *window = activeMainWindow();
    zavGetHWndNotify notify(window);
    // The handle comes back in the notification itself. If nobody fills it in, the call ends with
    // E_UNEXPECTED, as it does for a missing result pointer.
    if (window)
        window->FireCoreNotify(&notify);
    return !result || !notify.window ? E_UNEXPECTED : answer(result, int32_t(notify.window));
}

HRESULT KVApplication::get_Caption(BSTR *result)
{
    const auto window = documentMainWindow();
    return !result ? E_INVALIDARG : window ? window->GetCaption(result) : E_FAIL;
}
HRESULT KVApplication::put_Caption(BSTR value)
{
    // SysStringLen() gives 0 for a null string as well, so null and empty both bring back the
    // default title.
    const WCHAR *text =
        SysStringLen(value) ? value : zrt::kCachedTr("vyn_vyncore", "Presentation", "VY_DEFAULT_PRESNAME");
    const auto window = documentMainWindow();
    return window ? window->SetCaption(text) : S_OK;
}

HRESULT KVApplication::get_TaskPanes(IKCoreObject **result)
{
    const auto window = documentMainWindow();
    return handOut<IKCoreObject>(window ? window->taskPanes() : nullptr, result, E_FAIL);
}

// ---- Values ----

HRESULT KVApplication::get_HasActiveObject(BOOL *result)
{
    // Whoever knows the active object answers through the notification, and its return value isn't
    // needed.
    zavVynGetActiveNotify notify(this);
    FireCoreNotify(&notify);
    return answer<BOOL>(result, notify.answer ? -1 : 0);
}

HRESULT KVApplication::get_MainWindowCheck(VARIANT_BOOL *result)
{
    return answer<VARIANT_BOOL>(result, m_checksMainWindows ? VARIANT_TRUE : VARIANT_FALSE);
}
HRESULT KVApplication::put_MainWindowCheck(VARIANT_BOOL value)
{
    // VARIANT_TRUE is -1. Any other value, a plain 1 included, switches the check off.
    m_checksMainWindows = value == VARIANT_TRUE;
    return S_OK;
}

HRESULT KVApplication::get_OptionFlag(VARIANT_BOOL *result)
{
    // The lowest bit of m_backupState overrides the setting. While it is set, this reads as false
    // even right after true was written.
    const bool counted = !(m_backupState & 1) && m_settings->number(Setting::RecentlyUsedFileCountEnable) > 0;
    return answer<VARIANT_BOOL>(result, counted ? VARIANT_TRUE : VARIANT_FALSE);
}
HRESULT KVApplication::put_OptionFlag(VARIANT_BOOL value)
{
    // As with the check above, a value other than VARIANT_TRUE turns the setting off.
    return m_settings->SetValue(Setting::RecentlyUsedFileCountEnable, value == VARIANT_TRUE);
}

HRESULT KVApplication::get_StateWord(int32_t *result)
{
    return answer<int32_t>(result, m_alerts);
}
HRESULT KVApplication::put_StateWord(int32_t value)
{
    // The value is kept as it comes, without a check of its range, and get_StateWord() gives it
    // back unchanged.
    m_alerts = value;
    return S_OK;
}

HRESULT KVApplication::get_EnableLivePreview(int32_t *result)
{
    return answer<int32_t>(result, m_settings->number(Setting::EnableLivePreview));
}
HRESULT KVApplication::put_EnableLivePreview(int32_t value)
{
    return m_settings->SetValue(Setting::EnableLivePreview, value);
}

HRESULT KVApplication::get_ProductName(BSTR *result)
{
    return answer(result, SysAllocString(zrt::kCachedTr("zav_zavcomm", "Qiv Presentation", "_zav_vynProductName")));
}

static QString versionPart(const WCHAR *name)
{
    zbase::tv_bstr text;
    _zav_RegQueryValue(RootProduct, u"Version", name, text.put(), u"?");
    return text.toQString();
}

HRESULT KVApplication::get_BuildText(BSTR *result)
{
    return answer(result,
        bstrFrom(QStringList { versionPart(u"MajorVersion"), versionPart(u"FirstVersion"),
            versionPart(u"SecondVersion"), versionPart(u"Version") }
                     .join(QLatin1Char('.'))));
}
HRESULT KVApplication::get_VersionText(BSTR *result)
{
    return answer(result, bstrFrom(versionPart(u"MajorVersion") + QLatin1Char('.') + versionPart(u"FirstVersion")));
}

// ---- Hosts of macros, add-ins and other programs: there are none ----

HRESULT KVApplication::get_MacroEnvironmentState(VARIANT_BOOL *result)
{
    return answer(result, VARIANT_FALSE);
}
HRESULT KVApplication::Run(BSTR, const SAFEARRAY *, VARIANT *)
{
    // Neither the name nor the arguments are looked at, and the VARIANT for the result stays as
    // the caller left it.
    return E_FAIL;
}
HRESULT KVApplication::get_ComAddIns(IKCoreObject **result)
{
    return _zav_CreateCOMAddIns(result);
}
HRESULT KVApplication::get_PluginPlatform(IKCoreObject **result)
{
    return _zav_GetPluginPlatform(result);
}
HRESULT KVApplication::get_LanguageSettings(IKCoreObject **result)
{
    return _zav_CreateLanguageSettings(result);
}
HRESULT KVApplication::get_MacroEditor(IKCoreObject **result)
{
    return handOut<IKCoreObject>(nullptr, result, E_NOTIMPL);
}
HRESULT KVApplication::get_AddIns(vynoldapi::AddIns **result)
{
    // openAddIn() asks for an add-in collection before it does anything else, and adds nothing if
    // that fails.
    return handOut<vynoldapi::AddIns>(nullptr, result, E_NOTIMPL);
}

// ---- Objects of other areas ----

HRESULT KVApplication::get_AdvApiRoot(IKCoreObject **result)
{
    return handOut<IKCoreObject>(nullptr, result, E_NOTIMPL);
}
HRESULT KVApplication::get_PdfExportOptions(IKCoreObject **result)
{
    // The options object works with the application's own settings, as does the one for OFD.
    return createPdfExportOptions(settings(), result);
}
HRESULT KVApplication::get_OfdExportOptions(IKCoreObject **result)
{
    return createOfdExportOptions(settings(), result);
}
HRESULT KVApplication::get_FileDialog(int32_t type, IKCoreObject **result)
{
    // The type goes on unchecked; createFileDialog() has to deal with unknown ones.
    return createFileDialog(this, type, result);
}
HRESULT KVApplication::get_SmartArtColors(IKCoreObject **result)
{
    // The three SmartArt getters share one kind of collection and differ just in the list they
    // pass: colors, quick styles or layouts.
    return createSmartArtLooks(this, drawing::smartart::colorSets(), result);
}
HRESULT KVApplication::get_SmartArtQuickStyles(IKCoreObject **result)
{
    return createSmartArtLooks(this, drawing::smartart::quickStyles(), result);
}
HRESULT KVApplication::get_SmartArtLayouts(IKCoreObject **result)
{
    return createSmartArtLooks(this, drawing::smartart::layouts(), result);
}
