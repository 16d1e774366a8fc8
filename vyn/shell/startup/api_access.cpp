/*
 * Loads the module vynapi two seconds after the start, connects it to the core and ends it in the
 * destructor.
 */
#include "vyn/shell/startup/api_access.h"

#include "core/base/module_loader.h"
#include "vyn/application/core_entry.h"
#include "vyn/api/interfaces/api_entry.h"

#include <QTimer>

KxVynApiEntry::KxVynApiEntry()
{
    // People wait for their slides, other programs can wait.
    constexpr int Later = 2000;
    // m_alive is the context of the timer: if it is destroyed earlier, open() is not called.
    QTimer::singleShot(Later, &m_alive, [this] { open(); });
}

KxVynApiEntry::~KxVynApiEntry()
{
    if (m_entry)
        m_entry->Terminate();
}

void KxVynApiEntry::open()
{
    KModule module(QStringLiteral("vynapi"));
    const auto getEntry = module.resolve<TVGetApiGlobalEntryFunction>("TVGetApiGlobalEntry");
    // Stays null without the module or its function.
    m_entry = getEntry ? getEntry() : nullptr;
    if (!m_entry)
        return;
    m_entry->Connect(TVGetCoreGlobalEntry());
    m_entry->RegisterClassFactories(nullptr);
}
