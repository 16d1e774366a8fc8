/*
 * Collects documents and runs their slide shows once thread timing has finished, from the event
 * loop if it already has, so that no show starts inside the call to startWhenSettled.
 */
#include "vyn/shell/window/delayed_shows.h"

#include "core/app/application/application.h"
#include "core/runtime/log.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/show.h"

void KVynDelayShowPpsProxy::add(IUnknown *document)
{
    if (document)
        m_documents.emplace_back(document);
}

void KVynDelayShowPpsProxy::startWhenSettled()
{
    if (m_documents.empty())
        return;
    KThreadTiming *timing = KxApplication::instance()->getThreadTiming();
    if (timing->isThreadTimingFinished())
        QMetaObject::invokeMethod(this, [this] { start(); }, Qt::QueuedConnection);
    else
        timing->registerStatesChangedImpl(KThreadTiming::Settled, this, [this] { start(); });
}

void KVynDelayShowPpsProxy::start()
{
    // The list is emptied before the first show runs, so a second start finds nothing to repeat,
    // and documents added meanwhile wait for the next one.
    for (const auto &document : std::exchange(m_documents, {})) {
        const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(document.get());
        zbase::tv_stdptr<vynoldapi::SlideShowSettings> settings;
        zbase::tv_stdptr<vynoldapi::SlideShowWindow> window;
        if (presentation && SUCCEEDED(presentation->get_SlideShowSettings(settings.put())) && settings)
            settings->Run(window.put());
    }
}
