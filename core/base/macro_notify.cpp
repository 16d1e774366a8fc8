/*
 * Mutes the recorder while an announced call runs, so that calls nested in it find recording
 * disabled and stay silent. Listeners of the object hear of its beginning and end, the recorder
 * only of its end.
 */
#include "core/base/macro_notify.h"
#include "core/base/core_object.h"

static std::atomic<MacroRecorderFinder> s_finder { nullptr };

MacroRecorderFinder setMacroRecorderFinder(MacroRecorderFinder finder)
{
    return s_finder.exchange(finder);
}

/// Looked up each time: application and recorder may go while a call runs.
static IKMacroRecorder *recorderOf(IKCoreObject *object)
{
    const MacroRecorderFinder finder = s_finder;
    IKApplication *application = finder && object ? object->GetApplication() : nullptr;
    return application ? finder(application) : nullptr;
}

void zavMacroController::begin()
{
    IKMacroRecorder *recorder = recorderOf(m_object);
    if (!recorder || !recorder->IsRecording() || !recorder->IsRecordingEnabled())
        return;
    // Set only by the one that mutes, so that a nested end() can't enable recording too early.
    m_open = true;
    recorder->EnableRecording(0);
}

void zavMacroController::end()
{
    if (!m_open)
        return;
    m_open = false;
    if (IKMacroRecorder *recorder = recorderOf(m_object))
        recorder->EnableRecording(1);
}

zavMacroNotify::zavMacroNotify(IKCoreObject *object, const char *method)
    : zavNotify(NotifyCallBegins, object)
    , zavMacroController(object)
    , methodName(method)
{
}

void zavMacroNotify::open()
{
    begin();
    if (m_open)
        sender->FireCoreNotify(this);
}

void zavMacroNotify::close()
{
    // Destructors of derived and base class both come here; end() has cleared the flag by the
    // second time.
    if (!m_open)
        return;
    code = NotifyCallEnds;
    sender->FireCoreNotify(this);
    // Told before end(), while new calls are still refused.
    if (IKMacroRecorder *recorder = recorderOf(sender))
        recorder->called(*this);
    end();
}

void tellItemFetched(IKCoreObject *item, IKCoreObject *owner, const WCHAR *property)
{
    // Unlike begin(), this doesn't ask whether recording is enabled: fetches within a muted call
    // are told too.
    IKMacroRecorder *recorder = recorderOf(item);
    if (!recorder || !recorder->IsRecording())
        return;
    zavMacroGetItemNotify notice(item, owner, property);
    item->FireCoreNotify(&notice);
    recorder->fetched(notice);
}
