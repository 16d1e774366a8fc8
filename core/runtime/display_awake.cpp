/*
 * Asks the desktop's screen saver service over the session bus to hold off, and takes that back on
 * destruction. The constructor sends Inhibit without waiting; the cookie in the answer names the
 * request, and the destructor hands it to UnInhibit.
 */
#include "core/runtime/display_awake.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

static QDBusMessage screenSaver(const char *method)
{
    return QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.ScreenSaver"),
        QStringLiteral("/org/freedesktop/ScreenSaver"), QStringLiteral("org.freedesktop.ScreenSaver"),
        QLatin1String(method));
}

DisplayAwake::DisplayAwake(const QString &reason)
{
    // Nobody waits for a desktop that doesn't answer.
    const QDBusMessage request = screenSaver("Inhibit") << QCoreApplication::applicationName() << reason;
    // A child of this object, so an answer after its destruction finds no handler.
    auto *answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(request), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        const QDBusPendingReply<uint> cookie = *answer;
        m_cookie = cookie.isError() ? 0 : cookie.value();
        answer->deleteLater();
    });
}

DisplayAwake::~DisplayAwake()
{
    // Without an answer yet, the desktop lets go when the program ends.
    if (m_cookie)
        QDBusConnection::sessionBus().asyncCall(screenSaver("UnInhibit") << m_cookie);
}
