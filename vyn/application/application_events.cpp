// Those who want to hear what the program does.
#include "vyn/api/framework/api_events.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/application/application.h"

#include <algorithm>

HRESULT KVApplication::registerEventSink(IEventNotify *sink)
{
    // Sinks are compared by pointer. The same one can't be entered twice, so it isn't told twice
    // of one event; the second try gets E_FAIL.
    if (!sink)
        return E_INVALIDARG;
    const auto known =
        std::find_if(m_eventSinks.begin(), m_eventSinks.end(), [=](const auto &s) { return s.get() == sink; });
    if (known != m_eventSinks.end())
        return E_FAIL;
    m_eventSinks.emplace_back(sink);
    return S_OK;
}

HRESULT KVApplication::unregisterEventSink(IEventNotify *sink)
{
    // A sink that isn't registered, null included, gets E_FAIL.
    const auto known =
        std::find_if(m_eventSinks.begin(), m_eventSinks.end(), [=](const auto &s) { return s.get() == sink; });
    if (known == m_eventSinks.end())
        return E_FAIL;
    m_eventSinks.erase(known);
    return S_OK;
}

/// What all that took it say together.
template <class Tell> static HRESULT tellAll(const std::vector<zbase::tv_stdptr<IEventNotify>> &known, int32_t *answer, Tell &&tell)
{
    // The answers are joined bit by bit: sinks that say 1 and 2 make 3. With no sinks the answer
    // is 0.
    int32_t joined = 0;
    // A sink may leave while it is told.
    const auto sinks = known;
    KVynApiEventTransTool::instance().BeginApiEvent();
    // The copy holds its own references. A sink that unregisters during the round stays alive and
    // is still told if its turn comes later.
    for (const auto &sink : sinks) {
        int32_t said = 0;
        // What a sink wrote counts with S_OK alone; S_FALSE is ignored like a failure.
        if (tell(sink.get(), &said) == S_OK)
            joined |= said;
    }
    KVynApiEventTransTool::instance().EndApiEvent();
    if (answer)
        *answer = joined;
    return S_OK;
}

HRESULT KVApplication::Notify(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer)
{
    return tellAll(m_eventSinks, answer, [=](IEventNotify *sink, int32_t *said) { return sink->Notify(sender, event, value, name, said); });
}

HRESULT KVApplication::NotifyEx(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer)
{
    return tellAll(m_eventSinks, answer, [=](IEventNotify *sink, int32_t *said) {
        // Sinks that don't know the extended interface get the plain call with the same values.
        const auto extended = zbase::queryInterface<IEventNotifyEx>(sink);
        return extended ? extended->NotifyEx(sender, event, value, name, said) : sink->Notify(sender, event, value, name, said);
    });
}

bool KVApplication::fireEvent(IUnknown *sender, ApplicationEvent event, int32_t value, const QString &name)
{
    // A nonzero answer from one sink is enough to stop. True means go on, also when nobody
    // listens.
    int32_t stop = 0;
    Notify(sender, event, value, wstr(name), &stop);
    return !stop;
}
