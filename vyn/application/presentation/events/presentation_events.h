#pragma once
#include "core/store/transaction.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/presentation/events/sink_list.h"
#include "vyn/application/presentation/object_part.h"

/// Tells listeners what changed about a presentation. Silent until it is opened, and while the document goes except for
/// urgent events.
class KPresentationEvents final : public KObjectPart<IPresentationEventHost> {
public:
    using KObjectPart::KObjectPart;

    void open() { m_silent = false; }
    void close();

    HRESULT Advise(IPresentationEvent *sink, int hold) override { return m_sinks.add(sink, hold); }
    HRESULT Unadvise(IPresentationEvent *sink) override { return m_sinks.remove(sink); }
    HRESULT IsAdvised(IPresentationEvent *sink, int *out) override;
    HRESULT BeginEventBatch() override;
    HRESULT EndEventBatch(uint32_t event, ZVALUE argument) override;
    HRESULT FireEvent(uint32_t event, ZVALUE argument) override;

private:
    KSinkList<IPresentationEvent> m_sinks;
    void gather(uint32_t event, ZVALUE argument);

    uint32_t m_gathered = 0;
    ZVALUE m_argument = 0; ///< the same for all that was gathered, else 0
    int m_batches = 0;
    bool m_silent = true;
};

/// Those who want to hear of whole transactions.
class KTransactionListeners final : public KObjectPart<ITransactionEventHost> {
public:
    using KObjectPart::KObjectPart;

    HRESULT Advise(ITransactionEvent *sink, int hold) override { return m_sinks.add(sink, hold); }
    HRESULT Unadvise(ITransactionEvent *sink) override { return m_sinks.remove(sink); }
    HRESULT IsAdvised(ITransactionEvent *sink, int *out) override;

    template <class Function> void tell(Function &&function) { m_sinks.tell(function); }

private:
    KSinkList<ITransactionEvent> m_sinks;
};
