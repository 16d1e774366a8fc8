/*
 * Collects the displays whose areas don't overlap. The primary one is put in front; its second
 * entry in the list intersects the first and drops out.
 */
#include "vyn/application/windows/show/displays.h"

#include <QGuiApplication>
#include <QScreen>

#include <algorithm>

QList<QScreen *> separateDisplays()
{
    QList<QScreen *> all = QGuiApplication::screens(), apart;
    if (QScreen *main = QGuiApplication::primaryScreen())
        all.prepend(main);
    for (QScreen *screen : qAsConst(all)) {
        if (std::none_of(apart.begin(), apart.end(), [screen](const QScreen *other) { return other->geometry().intersects(screen->geometry()); }))
            apart.append(screen);
    }
    return apart;
}
