/*
 * Asks the main window for its value by a notify record, sets Busy, and puts the former value back
 * at the end, so nested objects have to end in reverse order.
 */
#include "vyn/application/windows/busy_main_window.h"

#include "core/base/notify_records.h"
#include "vyn/application/application.h"

BusyMainWindow::BusyMainWindow()
    : m_window(KVApplication::getInstance()->activeMainWindow())
{
    zavMainWindowNotify question(NotifyGetWindowValue, m_window.get());
    if (m_window)
        m_window->FireCoreNotify(&question);
    m_former = question.value;
    setValue(Busy);
}

BusyMainWindow::~BusyMainWindow()
{
    setValue(m_former);
}

void BusyMainWindow::setValue(int value)
{
    zavMainWindowNotify wish(NotifySetWindowValue, m_window.get(), value);
    if (m_window)
        m_window->FireCoreNotify(&wish);
}
