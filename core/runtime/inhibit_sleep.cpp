/*
 * Holds the screen awake in two ways at once: through its own connection to the X display and by a
 * request to the desktop over D-Bus. The desktop's answer brings the cookie that is needed to take
 * the request back, and may come after the object is gone. Both therefore share a Request, and
 * whichever comes last, answer or destructor, releases it.
 */
#include "core/runtime/inhibit_sleep.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

#include <X11/Xlib.h>
#include <X11/extensions/scrnsaver.h>

/// Outlives the object when the desktop answers late.
struct KInhibitSleep::Request {
    uint cookie = 0;
    bool answered = false, ended = false;

    static QDBusMessage call(const char *method)
    {
        return QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.ScreenSaver"),
            QStringLiteral("/org/freedesktop/ScreenSaver"), QStringLiteral("org.freedesktop.ScreenSaver"), QLatin1String(method));
    }
    void release() const
    {
        QDBusMessage message = call("UnInhibit");
        message << cookie;
        QDBusConnection::sessionBus().send(message);
    }
};

KInhibitSleep::KInhibitSleep(const QString &reason)
    : m_request(std::make_shared<Request>())
    , m_display(XOpenDisplay(nullptr))
{
    // Desktops without the service leave it to the display.
    if (m_display) {
        XScreenSaverSuspend(m_display, True);
        // Xlib collects requests before it sends them, and nothing else here uses this connection:
        // without the flush the request could stay behind.
        XFlush(m_display);
    }
    if (!QDBusConnection::sessionBus().isConnected())
        return;
    QDBusMessage message = Request::call("Inhibit");
    message << QCoreApplication::applicationName() << reason;
    // Never waits: a show must start also when the desktop is busy.
    auto *watcher = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message));
    // The callback holds the shared Request and not the object, which may have been destroyed by
    // then.
    QObject::connect(watcher, &QDBusPendingCallWatcher::finished, [request = m_request](QDBusPendingCallWatcher *call) {
        const QDBusPendingReply<uint> reply = *call;
        call->deleteLater();
        // Nothing was granted, so answered stays false and the destructor has nothing to take
        // back.
        if (reply.isError())
            return;
        request->cookie = reply.value();
        request->answered = true;
        // The destructor ran before the cookie was known and left the release to this place.
        if (request->ended)
            request->release();
    });
}

KInhibitSleep::~KInhibitSleep()
{
    // The display drops the suspension together with the connection that asked for it.
    if (m_display)
        XCloseDisplay(m_display);
    m_request->ended = true;
    if (m_request->answered)
        m_request->release();
}
