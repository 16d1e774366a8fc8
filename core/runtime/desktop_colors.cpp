/*
 * Asks the desktop's portal over the session bus for one setting at a time, blocking for 300
 * milliseconds at most, and compares the number it gets with 1.
 */
#include "core/runtime/desktop_colors.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>

static int appearance(const char *name)
{
    constexpr int Patience = 300; // milliseconds
    QDBusMessage question = QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.portal.Desktop"),
        QStringLiteral("/org/freedesktop/portal/desktop"), QStringLiteral("org.freedesktop.portal.Settings"), QStringLiteral("Read"));
    question << QStringLiteral("org.freedesktop.appearance") << QString::fromLatin1(name);
    QVariant answer = QDBusConnection::sessionBus().call(question, QDBus::Block, Patience).arguments().value(0);
    while (answer.canConvert<QDBusVariant>())
        answer = answer.value<QDBusVariant>().variant();
    // An error or a late answer holds no number, so it becomes 0 and both questions are answered
    // with no.
    return answer.toInt();
}

bool desktopPrefersDark()
{
    return appearance("color-scheme") == 1;
}

bool desktopWantsContrast()
{
    return appearance("contrast") == 1;
}
