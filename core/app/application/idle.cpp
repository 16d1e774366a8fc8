#include "core/app/application/idle.h"

#include "core/app/application/application.h"
#include "core/app/speech/speech.h"
#include "core/app/window/main_window.h"

#include <QApplication>
#include <QWidget>

namespace {
constexpr int SettleTime = 50; // ms after the last input
constexpr int LongestWait = 100; // ms while input goes on
constexpr int SlowestRetry = 1000; // ms for receivers that never finish
}

/// Panes beside a window that lies behind would show what is in front.
static bool isInUse(const QWidget *widget)
{
    const auto *window = qobject_cast<KxMainWindow *>(widget->window());
    return widget->isVisible() && (!window || window == widget || window == KApplication::currentMainWindow());
}

bool sendPropagatedEvent(QObject *object, QEvent *event, bool withObjectItself)
{
    QPointer<QObject> next = withObjectItself ? object : object ? object->parent() : nullptr;
    while (next) {
        const QPointer<QObject> parent = next->parent();
        // Every object answers "handled" for events of our own: what counts is that somebody accepted it.
        event->ignore();
        QCoreApplication::sendEvent(next, event);
        if (event->isAccepted())
            return true;
        next = parent;
    }
    return false;
}

static KGlance s_glance;

void setGlance(KGlance glance)
{
    s_glance = std::move(glance);
}

void glanceAt(const KxMainWindow *window, const std::function<void()> &refresh)
{
    if (s_glance)
        s_glance(window, refresh);
    else
        refresh();
}

KAppIdleService::KAppIdleService(QObject *parent)
    : QObject(parent)
{
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &KAppIdleService::onTimer);
}

void KAppIdleService::add(QObject *object, bool onlyWhileInUse)
{
    for (Entry &entry : m_entries) {
        if (entry.object == object) {
            entry.onlyWhileInUse = onlyWhileInUse;
            return;
        }
    }
    m_entries.append({ object, onlyWhileInUse });
}

void KAppIdleService::remove(QObject *object)
{
    // The entry stays, emptied, until no pass walks over the list.
    for (Entry &entry : m_entries) {
        if (entry.object == object)
            entry.object.clear();
    }
}

void KAppIdleService::markDirty()
{
    // What a pass itself causes is no reason for the next one.
    if (m_running)
        return;
    if (!m_dirty) {
        m_dirty = true;
        m_sinceFirstMark.start();
    }
    m_retry = 0;
    m_timer.start(int(qBound<qint64>(0, LongestWait - m_sinceFirstMark.elapsed(), SettleTime)));
}

void KAppIdleService::onTimer()
{
    // A drag must not be disturbed; its end marks again.
    if (QGuiApplication::mouseButtons() != Qt::NoButton) {
        m_timer.start(LongestWait);
        return;
    }
    force();
}

void KAppIdleService::refreshPanes(const QWidget *mainWindow)
{
    for (int i = 0; i < m_entries.size(); ++i) {
        const auto *pane = qobject_cast<QWidget *>(m_entries.at(i).object.data());
        KIdleEvent event;
        if (m_entries.at(i).onlyWhileInUse && pane && pane->window() == mainWindow && pane->isVisible())
            QCoreApplication::sendEvent(m_entries.at(i).object, &event);
    }
}

void KAppIdleService::force()
{
    if (m_running)
        return;
    m_running = true;
    m_dirty = false;
    m_timer.stop();
    ++m_passes;

    KIdleEvent event;
    bool allDone = true;
    for (int i = 0; i < m_entries.size(); ++i) {
        const Entry entry = m_entries.at(i);
        if (!entry.object)
            continue;
        const auto *widget = qobject_cast<QWidget *>(entry.object.data());
        if (entry.onlyWhileInUse && widget && !isInUse(widget))
            continue;
        event.done = true;
        QCoreApplication::sendEvent(entry.object, &event);
        allDone = allDone && event.done;
    }
    event.done = true;
    Q_EMIT pass(&event);
    allDone = allDone && event.done;

    m_entries.erase(std::remove_if(m_entries.begin(), m_entries.end(), [](const Entry &entry) { return !entry.object; }), m_entries.end());
    m_running = false;
    speech::refresh();
    if (allDone) {
        m_retry = 0;
        return;
    }
    m_retry = m_retry ? qMin(2 * m_retry, SlowestRetry) : SettleTime;
    m_timer.start(m_retry);
}
