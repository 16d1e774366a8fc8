/*
 * Passes events of the application and notices of a collection on to plain functions:
 * EventListener registers a sink that calls its handler and carries the answer back, while
 * CollectionListener picks the item events out of what dispatch() receives.
 */
#include "modules/vynapi/event_listener.h"

#include "core/runtime/telling.h"

namespace script {

EventListener::EventListener(IUnknown *application, Handler handler)
    : m_register(zbase::queryInterface<INotifyRegister>(application))
{
    m_sink.attach(zbase::KComObject<Sink>::create());
    m_sink->handler = std::move(handler);
    if (m_register)
        m_register->registerEventSink(m_sink.get());
}

EventListener::~EventListener()
{
    if (m_register)
        m_register->unregisterEventSink(m_sink.get());
    m_sink->handler = nullptr; // somebody may be telling it right now
}

HRESULT EventListener::Sink::Notify(
    IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer)
{
    if (!handler)
        return S_FALSE;
    // The copy keeps the function alive while it runs, even if it destroys the listener and so
    // clears handler.
    const Handler current = handler;
    const Telling telling;
    const bool stops = current(sender, event, value, toQString(name));
    if (answer)
        *answer = stops;
    return S_OK;
}

bool CollectionListener::dispatch(zavNotify *notify)
{
    switch (notify->code) {
    case NotifyItemAdded:
    case NotifyItemRemoved:
    case NotifyItemActive:
    case NotifyItemInactive:
    case NotifyItemSelected:
    case NotifyItemUnselected: {
        const Handler handler = m_handler; // it may stop listening
        const Telling telling;
        handler(notify->code, notify->sender);
        break;
    }
    }
    return true;
}

}
