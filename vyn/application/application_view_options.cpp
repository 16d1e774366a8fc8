// What views show, the same in all windows.
#include "core/api/enums.h"
#include "core/base/answer.h"
#include "core/base/variant.h"
#include "core/layer/command_bars.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/show/displays.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/guides/guide_lines.h"

#include <QGuiApplication>
#include <QScreen>

using oldapi::ZavTriState;
using zbase::tv_stdptr;

// The two getters below that give a ZavTriState answer only TriTrue or 0; TriMixed and TriToggle
// matter just as input.
enum { TriTrue = -1, TriMixed = -2, TriToggle = -3 };

// The settings belong to the whole application, so each open presentation is told, not just the
// active one.
void KVApplication::firePresentationsChanged()
{
    for (uint32_t i = 0; i < m_presentations->GetCount(); ++i)
        m_presentations->presentationAt(i)->events().FireEvent(PresentationEvent::ViewOptions, 0);
}

HRESULT KVApplication::get_ShowGridLines(ZavTriState *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = ZavTriState(m_settings->number(Setting::ShowGridLine) ? TriTrue : 0);
    return S_OK;
}

// Writes the setting itself instead of calling setShowGridLine(), which refuses when no
// presentation is active.
HRESULT KVApplication::put_ShowGridLines(ZavTriState value)
{
    m_settings->SetValue(Setting::ShowGridLine, int(value) && int(value) != TriMixed);
    firePresentationsChanged();
    return S_OK;
}

HRESULT KVApplication::get_ShowGuideLines(ZavTriState *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = ZavTriState(m_settings->number(Setting::ShowGuideLine) ? TriTrue : 0);
    return S_OK;
}

HRESULT KVApplication::put_ShowGuideLines(ZavTriState value)
{
    // A mixed state names no value to store, so the setting stays as it is and no event is fired.
    if (int(value) == TriMixed)
        return S_OK;
    const int shown = m_settings->number(Setting::ShowGuideLine);
    // With 1 stored, TriToggle (-3) passes 0; with 0 stored it passes 1. The result is dropped, so
    // callers get S_OK even when no presentation is active.
    setShowGuideLine(int(value) == TriToggle ? !shown : int(value) != 0);
    return S_OK;
}

HRESULT KVApplication::getShowGridLine(int *out)
{
    return answer(out, m_settings->number(Setting::ShowGridLine));
}

HRESULT KVApplication::setShowGridLine(int show)
{
    // Checked before anything is stored: on E_FAIL the setting is unchanged. setShowGuideLine()
    // stores first and fails afterwards.
    if (!activePresentation())
        return E_FAIL;
    m_settings->SetValue(Setting::ShowGridLine, show);
    firePresentationsChanged();
    return S_OK;
}

HRESULT KVApplication::getShowGuideLine(int *out)
{
    return answer(out, m_settings->number(Setting::ShowGuideLine));
}

// E_FAIL only says that no presentation was active; by then the setting is stored and the event
// has been fired.
HRESULT KVApplication::setShowGuideLine(int show)
{
    m_settings->SetValue(Setting::ShowGuideLine, show);
    KVPresentation *presentation = activePresentation();
    KVynGuideLines *guides = presentation ? KVynGuideLines::of(presentation->coreDocument()) : nullptr;
    // Who deleted all of them and wants to see some gets the first two again.
    if (show && guides && guides->guides().empty()) {
        guides->AddGuide({ false });
        guides->AddGuide({ true });
        // Guides belong to the document, not to the settings, so adding them counts as an edit.
        presentation->documentEdited(false);
    }
    // Comes after the guides are added, so that whoever handles the event finds them.
    firePresentationsChanged();
    return presentation ? S_OK : E_FAIL;
}

int KVApplication::getShowSmartGuideLines()
{
    return m_settings->number(Setting::ShowSmartGuideLines);
}

HRESULT KVApplication::setShowSmartGuideLines(int show)
{
    return m_settings->SetValue(Setting::ShowSmartGuideLines, show);
}

HRESULT KVApplication::getObjectFollowGuideLine(int *out)
{
    return answer(out, m_settings->number(Setting::ObjectFollowGuideLine));
}

HRESULT KVApplication::setObjectFollowGuideLine(int follow)
{
    return m_settings->SetValue(Setting::ObjectFollowGuideLine, follow);
}

int KVApplication::getThumbnailAndOutlinePos()
{
    return m_settings->number(Setting::ThumbnailAndOutlinePos);
}

HRESULT KVApplication::setThumbnailAndOutlinePos(int position)
{
    // The result is kept for the caller, but the windows are moved even if storing failed.
    const HRESULT hr = m_settings->SetValue(Setting::ThumbnailAndOutlinePos, position);
    for (uint32_t i = 0; i < m_presentations->GetCount(); ++i) {
        IKCoreObjects *windows = m_presentations->presentationAt(i)->GetDocumentWindows();
        for (uint32_t n = 0; windows && n < windows->GetCount(); ++n) {
            // Items that aren't an IKVynWindow, and windows without thumbnails, are passed over.
            auto *window = dynamic_cast<IKVynWindow *>(windows->GetItem(n));
            if (IKThumbnailWindow *thumbnails = window ? window->GetThumbnailWindow() : nullptr)
                thumbnails->SetPosition(position);
        }
    }
    return hr;
}

HRESULT KVApplication::showCommandBar(const WCHAR *name, int show)
{
    constexpr int Visible = 0;
    IKMainWindow *window = activeMainWindow();
    tv_stdptr<IUnknown> bars;
    if (!window || FAILED(window->commandBars(bars.put())))
        return E_FAIL;
    const auto collection = bars.query<IKCommandBars>();
    tv_stdptr<IKCommandBar> bar;
    if (!collection || FAILED(collection->Item(KVariant(name), bar.put())))
        return E_FAIL;
    // Must be read before SetSwitch() changes it. A hidden bar with show = 1 gives true and a
    // notification; one already visible, or one being hidden, gives none.
    const bool appears = show && !bar->GetSwitch(Visible);
    bar->SetSwitch(Visible, show != 0);
    zavNotify notify(NotifyBarShown, this);
    if (appears)
        FireCoreNotify(&notify);
    return S_OK;
}

// Returns a reference to the member, so a later call with again != 0 changes what earlier callers
// hold. With 0 the list comes back as last filled.
const MonitorList &KVApplication::refreshMonitorList(int again)
{
    if (!again)
        return m_monitors;
    const auto devicePixels = [](const QScreen *screen) {
        // Only the size is scaled: 1920x1080 at (1920, 0) with ratio 2 becomes 3840x2160, still at
        // (1920, 0).
        return QRect(screen->geometry().topLeft(), screen->geometry().size() * screen->devicePixelRatio());
    };
    // Emptied first, or displays would be appended twice and unplugged ones would stay.
    m_monitors = {};
    for (const QScreen *screen : separateDisplays()) {
        if (screen == QGuiApplication::primaryScreen())
            m_monitors.primary = devicePixels(screen);
        else
            m_monitors.others.append(devicePixels(screen));
    }
    return m_monitors;
}
