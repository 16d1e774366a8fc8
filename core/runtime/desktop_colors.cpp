#include "core/runtime/desktop_colors.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>

bool desktopPrefersDark()
{
    constexpr int Patience = 300, Dark = 1; // milliseconds
    QDBusMessage question = QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.portal.Desktop"),
        QStringLiteral("/org/freedesktop/portal/desktop"), QStringLiteral("org.freedesktop.portal.Settings"), QStringLiteral("Read"));
    question << QStringLiteral("org.freedesktop.appearance") << QStringLiteral("color-scheme");
    QVariant answer = QDBusConnection::sessionBus().call(question, QDBus::Block, Patience).arguments().value(0);
    while (answer.canConvert<QDBusVariant>())
        answer = answer.value<QDBusVariant>().variant();
    return answer.toInt() == Dark;
}
