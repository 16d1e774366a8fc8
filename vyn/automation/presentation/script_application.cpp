/*
 * Answers scripts that drive the running program: its main window, version texts, settings,
 * macros, add-ins and further objects. Window measures are converted between the pixels of the
 * window and the points of scripts. Some objects are made on first use and kept until _OnDestroy,
 * others are made anew for each call, and objects for things the program lacks are answered as
 * empty or absent. Requests by id pass through queryExtension, then the base class, then the table
 * of services.
 */
#include "vyn/automation/presentation/script_application.h"

#include "core/api/enums.h"
#include "core/api/language_settings.h"
#include "core/base/answer.h"
#include "core/base/class_table.h"
#include "core/runtime/dirs.h"
#include "core/runtime/product.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "core/runtime/statistics.h"
#include "core/runtime/texts.h"
#include "core/text/spelling/spell_checker.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/services/export_options.h"
#include "vyn/application/services/file_dialog.h"
#include "vyn/automation/diagrams/smart_art.h"
#include "vyn/automation/presentation/adv_api.h"
#include "vyn/automation/presentation/task_panes.h"
#include "vyn/automation/services/application_ex.h"
#include "vyn/model/records/hand_out.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWindow>

#include <cmath>

using zbase::tv_stdptr;

void ScriptApplication::Destroy()
{
    // Macros stop listening before the add-ins are unloaded, and the base class tears down the
    // children last. IsDestroyed keeps a repeated call from unloading again.
    m_macros.endListening(true);
    // Later, they would be gone with all other children.
    if (m_addIns && !IsDestroyed())
        m_addIns->unloadAll();
    KVApplication::Destroy();
}

void ScriptApplication::_OnDestroy()
{
    // What this class keeps is let go before the base class cleans up.
    m_addIns.reset();
    m_advanced.reset();
    m_extended.reset();
    m_fileDialogs.clear();
    m_services.clear();
    KVApplication::_OnDestroy();
}

HRESULT ScriptApplication::Notify(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer)
{
    // The base class handles the event first, so macros still listen while it does and stop once
    // the close is dealt with. Its result is returned unchanged.
    const HRESULT hr = KVApplication::Notify(sender, event, value, name, answer);
    if (event == EventAfterClose)
        m_macros.endListening();
    return hr;
}

// ---- The main window; points ----

namespace {

// The values serve as indexes into the pairs of lengths below, so Horizontal must stay 0 and
// Vertical 1.
enum Direction { Horizontal, Vertical };
using Getter = void (IKMainWindow::*)(int *, int *);
using Setter = void (IKMainWindow::*)(int, int);

double pixelsPerPoint(Direction direction)
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    // Without a screen 96 dots per inch are assumed, which makes 96 / 72, about 1.33 pixels to a
    // point. The two directions may differ.
    const double dpi = !screen    ? 96
        : direction == Horizontal ? screen->logicalDotsPerInchX()
                                  : screen->logicalDotsPerInchY();
    return dpi / 72;
}

HRESULT getLength(IKMainWindow *window, Getter getter, Direction direction, float *result)
{
    // Without a window the lengths stay 0 and 0 is the answer, not an error. At 96 dots per inch
    // 800 pixels give 600 points.
    int lengths[2] {};
    if (window)
        (window->*getter)(&lengths[Horizontal], &lengths[Vertical]);
    return answer(result, float(lengths[direction] / pixelsPerPoint(direction)));
}

HRESULT setLength(IKMainWindow *window, Getter getter, Setter setter, Direction direction, float value)
{
    // Without a window the value is dropped and the script goes on.
    if (!window)
        return S_OK;
    // Any state but the usual one, which is 0, refuses: a minimised or maximised window can't be
    // moved or sized by scripts.
    if (window->GetWindowState())
        return E_FAIL;
    // The setter takes both lengths, so the other one is read and handed back as it was.
    int lengths[2] {};
    (window->*getter)(&lengths[Horizontal], &lengths[Vertical]);
    constexpr double Most = 16383; // what a display can name
    // Half a point is added, then the pixels are rounded down. At 96 dots per inch 600 gives
    // 800.67 and so 800, which getLength reads back as 600. Negative positions work too: -10 gives
    // -12.67 and so -13.
    const double length = std::floor((double(value) + 0.5) * pixelsPerPoint(direction));
    // Written as a negation so that NaN, for which every comparison is false, is refused before
    // the cast to int.
    if (!(std::abs(length) <= Most))
        return E_INVALIDARG;
    lengths[direction] = int(length);
    (window->*setter)(lengths[Horizontal], lengths[Vertical]);
    return S_OK;
}

}

HRESULT ScriptApplication::get_Left(float *result)
{
    // The holder returned by documentMainWindow lives until the call is over, so the raw pointer
    // lasts long enough. The other lengths below rely on this too.
    return getLength(documentMainWindow().get(), &IKMainWindow::GetPosition, Horizontal, result);
}
HRESULT ScriptApplication::put_Left(float value)
{
    return setLength(
        documentMainWindow().get(), &IKMainWindow::GetPosition, &IKMainWindow::SetPosition, Horizontal, value);
}
HRESULT ScriptApplication::get_Top(float *result)
{
    return getLength(documentMainWindow().get(), &IKMainWindow::GetPosition, Vertical, result);
}
HRESULT ScriptApplication::put_Top(float value)
{
    return setLength(
        documentMainWindow().get(), &IKMainWindow::GetPosition, &IKMainWindow::SetPosition, Vertical, value);
}
HRESULT ScriptApplication::get_Width(float *result)
{
    return getLength(documentMainWindow().get(), &IKMainWindow::GetSize, Horizontal, result);
}
HRESULT ScriptApplication::put_Width(float value)
{
    return setLength(documentMainWindow().get(), &IKMainWindow::GetSize, &IKMainWindow::SetSize, Horizontal, value);
}
HRESULT ScriptApplication::get_Height(float *result)
{
    return getLength(documentMainWindow().get(), &IKMainWindow::GetSize, Vertical, result);
}
HRESULT ScriptApplication::put_Height(float value)
{
    return setLength(documentMainWindow().get(), &IKMainWindow::GetSize, &IKMainWindow::SetSize, Vertical, value);
}

// Scripts count the states of a window from 1.
HRESULT ScriptApplication::get_WindowState(int32_t *result)
{
    // The order is that of the window's own states, from 0. Scripts know three, so
    // MinimisedFromMaximised is reported as 2, like Minimised. Other values are clamped: 7 would
    // give 3.
    enum { Usual, Minimised, Maximised, MinimisedFromMaximised };
    const auto window = documentMainWindow();
    const int state = window ? window->GetWindowState() : int(Usual);
    return answer(result, state == MinimisedFromMaximised ? Minimised + 1 : qBound<int>(Usual, state, Maximised) + 1);
}
HRESULT ScriptApplication::put_WindowState(int32_t value)
{
    // 1 to 3 become the window's 0 to 2; the fourth state can't be asked for.
    if (value < 1 || value > 3)
        return E_UNEXPECTED;
    if (const auto window = documentMainWindow())
        window->SetWindowState(value - 1);
    return S_OK;
}

HRESULT ScriptApplication::get_MainWindowVisible(BOOL *result)
{
    const auto window = documentMainWindow();
    // True is -1 here, with all bits set, as in VARIANT_TRUE. No window counts as not visible.
    return answer<BOOL>(result, window && window->GetDisplayState() ? -1 : 0);
}
HRESULT ScriptApplication::put_MainWindowVisible(BOOL value)
{
    // Not zero, and yet it hides the window like 0. Other values, 1 and -1 among them, show it.
    constexpr BOOL Mixed = -3;
    if (const auto window = documentMainWindow())
        window->SetDisplayState(value && value != Mixed);
    return S_OK;
}

HRESULT ScriptApplication::get_WindowHandle(int32_t *result)
{
    // Takes the first visible window in Qt's list, whether or not it is the main one. A null
    // result never passes the test, so it ends in E_UNEXPECTED as well.
    for (const QWindow *window : QGuiApplication::topLevelWindows()) {
        if (result && window->isVisible())
            return answer(result, int32_t(window->winId()));
    }
    return E_UNEXPECTED;
}

HRESULT ScriptApplication::get_Caption(BSTR *result)
{
    const auto window = documentMainWindow();
    return !result ? E_INVALIDARG : window ? window->GetCaption(result) : E_FAIL;
}
HRESULT ScriptApplication::put_Caption(BSTR value)
{
    // SysStringLen gives 0 for a null string too, so null and empty both bring back the default
    // caption.
    const WCHAR *text =
        SysStringLen(value) ? value : NamedText("Presentation").characters();
    const auto window = documentMainWindow();
    return window ? window->SetCaption(text) : S_OK;
}

HRESULT ScriptApplication::get_TaskPanes(IKCoreObject **result)
{
    const auto window = documentMainWindow();
    const auto panes = zbase::queryInterface<IKTaskPanes>(window ? window->taskPanes() : nullptr);
    return panes ? createTaskPanes(this, panes.get(), result) : E_FAIL;
}

// ---- Values ----

HRESULT ScriptApplication::get_HasActiveObject(BOOL *result)
{
    // Listeners may fill in the answer while the notification is fired, so it is read afterwards.
    // A focused window of the program is enough on its own.
    zavVynGetActiveNotify notify(this);
    FireCoreNotify(&notify);
    return answer<BOOL>(result, notify.answer || QGuiApplication::focusWindow() ? -1 : 0);
}

HRESULT ScriptApplication::get_EnableLivePreview(int32_t *result)
{
    return answer<int32_t>(result, settings()->number(Setting::EnableLivePreview));
}
HRESULT ScriptApplication::put_EnableLivePreview(int32_t value)
{
    return settings()->SetValue(Setting::EnableLivePreview, value);
}

HRESULT ScriptApplication::get_ProductName(BSTR *result)
{
    return answer(result, bstrFrom(zrt::product::name()));
}

static QString versionPart(const WCHAR *name)
{
    zbase::tv_bstr text;
    _zav_RegQueryValue(RootProduct, u"Version", name, text.put(), u"?");
    return text.toQString();
}

HRESULT ScriptApplication::get_BuildText(BSTR *result)
{
    return answer(result,
        bstrFrom(QStringList { versionPart(u"MajorVersion"), versionPart(u"FirstVersion"),
            versionPart(u"SecondVersion"), versionPart(u"Version") }
                     .join(QLatin1Char('.'))));
}
HRESULT ScriptApplication::get_VersionText(BSTR *result)
{
    return answer(result, bstrFrom(versionPart(u"MajorVersion") + QLatin1Char('.') + versionPart(u"FirstVersion")));
}
HRESULT ScriptApplication::get_CompatibleVersion(BSTR *result)
{
    return answer(result, bstrFrom(getCompatibleVersion()));
}

HRESULT ScriptApplication::StartStatistics()
{
    StatisticsManager::getInstance().setStatus(true);
    return S_OK;
}
HRESULT ScriptApplication::StopStatistics()
{
    StatisticsManager::getInstance().setStatus(false);
    return S_OK;
}
HRESULT ScriptApplication::ExportStatistics(BSTR key, BSTR *result)
{
    // Each entry ends with a semicolon, the last one too: a counted 3 times and b once give
    // "a,3;b,1;". Without entries the text is empty.
    QString text;
    for (const auto &[id, times] : StatisticsManager::getInstance().exportResult(bstrToQString(key)))
        text += QStringLiteral("%1,%2;").arg(id).arg(times);
    return answer(result, bstrFrom(text));
}

// ---- Macros, add-ins and other programs ----

HRESULT ScriptApplication::get_MacroEnvironmentState(VARIANT_BOOL *result)
{
    return answer(result, VARIANT_FALSE);
}
HRESULT ScriptApplication::Run(BSTR macroName, const SAFEARRAY *arguments, VARIANT *result)
{
    // An empty name counts as done: nothing runs and result is left untouched.
    const QString name = bstrToQString(macroName);
    return name.isEmpty() ? S_OK : m_macros.run(name, RunningMacros::owner(), arguments, result);
}
namespace {

/// Those of another kind of programs, which don't run here: scripts that look for one find none and go on.
class OutsideAddIns : public KVynAddIns {
public:
    HRESULT Add(BSTR, vynoldapi::AddIn **) override { return E_NOTIMPL; }
    // Reports success without loading anything, so scripts that call it carry on with an empty
    // collection.
    HRESULT LoadRegistered() override { return S_OK; }
};

}

HRESULT ScriptApplication::get_ComAddIns(IKCoreObject **result)
{
    if (!result)
        return E_INVALIDARG;
    // Made anew for each call and not kept, unlike the collection of get_AddIns. The caller gets
    // the reference from create().
    auto *none = zbase::KComObject<OutsideAddIns>::create();
    none->init(this, &m_macros);
    *result = static_cast<vynoldapi::AddIns *>(none);
    return S_OK;
}
static HRESULT answerAbsent(const char *name, IKCoreObject **result)
{
    // Cleared first, so that a caller who ignores the error doesn't use an old pointer.
    if (result)
        *result = nullptr;
    return reportAbsentService(name);
}
HRESULT ScriptApplication::get_PluginPlatform(IKCoreObject **result)
{
    return answerAbsent("PluginPlatform", result);
}

namespace {

/// The program speaks one language everywhere.
class Languages : public KCoreObject<oldapi::LanguageSettings> {
    Z_MAP_BEGIN(Languages)
    Z_ITEM(oldapi::LanguageSettings)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT LanguageID(oldapi::ZavAppLanguageID id, int32_t *result) override
    {
        // The id is checked against the range, but all known ids get the same language.
        const bool known = id >= oldapi::zavLanguageIDInstall && id <= oldapi::zavLanguageIDUIPrevious;
        return known ? answer(result, int32_t(zrt::i18n::displayLCID())) : E_INVALIDARG;
    }
    HRESULT LanguagePreferredForEditing(int32_t language, VARIANT_BOOL *result) override
    {
        // A language counts as preferred if the spell checker has a dictionary for it.
        return answer(result, SpellChecker::instance()->hasDictionary(language) ? VARIANT_TRUE : VARIANT_FALSE);
    }
};

}

HRESULT ScriptApplication::get_LanguageSettings(IKCoreObject **result)
{
    if (!result)
        return E_INVALIDARG;
    auto *languages = zbase::KComObject<Languages>::create();
    languages->_Create(this, this);
    *result = languages;
    return S_OK;
}
HRESULT ScriptApplication::get_MacroEditor(IKCoreObject **result)
{
    return handOut<IKCoreObject>(nullptr, result, E_NOTIMPL);
}
HRESULT ScriptApplication::get_AddIns(vynoldapi::AddIns **result)
{
    // Scripts share this one collection, and Destroy unloads what was loaded through it.
    if (!m_addIns) {
        m_addIns.attach(zbase::KComObject<KVynAddIns>::create());
        m_addIns->init(this, &m_macros);
    }
    return handOut<vynoldapi::AddIns>(m_addIns.get(), result, E_FAIL);
}

// ---- Objects of other areas ----

HRESULT ScriptApplication::get_AdvApiRoot(IKCoreObject **result)
{
    if (!m_advanced) {
        auto *made = zbase::KComObject<KVAdvApiRoot>::create();
        // Kept before init runs, so a request for the same object during init finds it and makes
        // no second one. The local pointer is needed because the member knows just the general
        // interface.
        m_advanced.attach(made);
        made->init(this);
    }
    return handOut<IKCoreObject>(m_advanced.get(), result, E_FAIL);
}
HRESULT ScriptApplication::queryExtension(const GUID &id, void **out)
{
    if (id == iidOf<oldapi::AdvApiRoot>()) {
        tv_stdptr<IKCoreObject> advanced;
        const HRESULT hr = get_AdvApiRoot(advanced.put());
        return SUCCEEDED(hr) ? advanced->QueryInterface(id, out) : hr;
    }
    if (id != iidOf<oldapi::_ApplicationEx>())
        return E_NOINTERFACE;
    // Needs the settings. Without them the answer is E_FAIL and nothing is kept, so a later call
    // tries again.
    if (!m_extended && settings())
        m_extended.attach(createApplicationEx(this));
    return m_extended ? m_extended->QueryInterface(id, out) : E_FAIL;
}
HRESULT ScriptApplication::queryService(const GUID &id, void **out)
{
    // Any failure of the extensions leads on to the base class. The table of services is searched
    // only if that answers E_NOINTERFACE; other errors are returned as they are.
    const HRESULT hr = SUCCEEDED(queryExtension(id, out)) ? S_OK : KVApplication::queryService(id, out);
    return hr == E_NOINTERFACE ? findService(this, id, m_services, out) : hr;
}
HRESULT ScriptApplication::Service(BSTR id, IKCoreObject **result)
{
    CLSID wanted {};
    tv_stdptr<IUnknown> service;
    if (!result || FAILED(CLSIDFromString(id, &wanted)))
        return E_INVALIDARG;
    // The object may be found and still not be an IKCoreObject. Then result is null although hr is
    // a success, and E_NOINTERFACE is returned.
    const HRESULT hr = queryService(wanted, service.putVoid());
    *result = service.query<IKCoreObject>().detach();
    return *result ? S_OK : FAILED(hr) ? hr : E_NOINTERFACE;
}
HRESULT ScriptApplication::get_PdfExportOptions(IKCoreObject **result)
{
    return createPdfExportOptions(settings(), result);
}
HRESULT ScriptApplication::get_OfdExportOptions(IKCoreObject **result)
{
    return createOfdExportOptions(settings(), result);
}
HRESULT ScriptApplication::GetFileDialog(int32_t type, IKCoreObject **result)
{
    // The map makes an empty entry for a new type, and kept refers to it, so the new dialog is
    // stored right there. Later calls with that type get the same dialog, while get_FileDialog
    // makes a new one each time.
    tv_stdptr<IKCoreObject> &kept = m_fileDialogs[type];
    const HRESULT hr = kept ? S_OK : createFileDialog(this, type, kept.put());
    return FAILED(hr) ? hr : handOut<IKCoreObject>(kept.get(), result, E_FAIL);
}
HRESULT ScriptApplication::get_FileDialog(int32_t type, IKCoreObject **result)
{
    return createFileDialog(this, type, result);
}
HRESULT ScriptApplication::get_SmartArtColors(IKCoreObject **result)
{
    // The three SmartArt lists are made by one function and differ in the set they are given.
    return createSmartArtLooks(this, drawing::smartart::colorSets(), result);
}
HRESULT ScriptApplication::get_SmartArtQuickStyles(IKCoreObject **result)
{
    return createSmartArtLooks(this, drawing::smartart::quickStyles(), result);
}
HRESULT ScriptApplication::get_SmartArtLayouts(IKCoreObject **result)
{
    return createSmartArtLooks(this, drawing::smartart::layouts(), result);
}
