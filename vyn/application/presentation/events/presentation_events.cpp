/*
 * Passes events to listeners at once or, while a batch is open, gathers them as bits of one
 * number. Batches nest: the outermost EndEventBatch fires what all of them gathered as a single
 * event.
 */
#include "vyn/application/presentation/events/presentation_events.h"

HRESULT KPresentationEvents::IsAdvised(IPresentationEvent *sink, int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = m_sinks.contains(sink);
    return S_OK;
}

void KPresentationEvents::close()
{
    // m_argument may stay, as gather ignores it while no event is gathered.
    m_silent = true;
    m_gathered = 0;
}

HRESULT KPresentationEvents::BeginEventBatch()
{
    ++m_batches;
    return S_OK;
}

HRESULT KPresentationEvents::EndEventBatch(uint32_t event, ZVALUE argument)
{
    gather(event, argument);
    if (m_batches > 0)
        --m_batches;
    // Both fields are emptied before listeners hear of it, so a batch that one of them opens
    // starts afresh.
    if (!m_batches)
        FireEvent(std::exchange(m_gathered, 0), std::exchange(m_argument, 0));
    return S_OK;
}

void KPresentationEvents::gather(uint32_t event, ZVALUE argument)
{
    if (!event)
        return;
    // Arguments 5 and 7 leave 0, and a further 7 doesn't bring it back.
    m_argument = !m_gathered || m_argument == argument ? argument : 0;
    m_gathered |= event;
}

HRESULT KPresentationEvents::FireEvent(uint32_t event, ZVALUE argument)
{
    if (!event || (m_silent && event < PresentationEvent::FirstUrgent))
        return S_OK;
    if (m_batches && event < PresentationEvent::FirstUrgent && !(event & PresentationEvent::NeverGathered)) {
        gather(event, argument);
        return S_OK;
    }
    m_sinks.tell([&](IPresentationEvent *sink) { sink->OnPresentationEvent(this, event, argument); });
    return S_OK;
}

HRESULT KTransactionListeners::IsAdvised(ITransactionEvent *sink, int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = m_sinks.contains(sink);
    return S_OK;
}
