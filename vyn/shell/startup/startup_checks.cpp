/*
 * Decides early in run() whether this process goes on, and puts up the splash screen once the core
 * is initialized. Both ask the application's startup object, so the application must exist before.
 */
#include "vyn/shell/startup/startup_checks.h"

#include "core/app/application/application.h"
#include "core/app/application/splash.h"
#include "core/app/application/startup.h"
#include "core/app/style/skin.h"
#include "core/runtime/log.h"
#include "core/runtime/product.h"

bool runStartupChecks()
{
    const KxStartup *startup = KxApplication::instance()->startupInfo();
    if (!startup->canNewInstance())
        return false;
    if (!startup->processUpdate([] { KApplication::instance()->closeSplashScreen(); })) {
        KxLogger::writeWarning(QStringLiteral("start"), QStringLiteral("Exit for update!"));
        return false;
    }
    return true;
}

void startSplashScreen()
{
    const KxStartup *startup = KxApplication::instance()->startupInfo();
    // Any one of these is enough to go without a splash screen.
    if (!zrt::product::isSupported(QStringLiteral("ShowSplashScreen")) || !startup->getAOpenFile(QStringLiteral(".pps")).isEmpty()
        || !startup->hasSplash(false))
        return;
    auto *splash = new KSplashScreen;
    splash->show();
    splash->showMessage(KApplication::tr("Starting…") + QLatin1Char(' '), Qt::AlignRight | Qt::AlignBottom,
        KAppSkin::instance()->colors().secondary);
    // closeSplashScreen() takes no pointer, so the application must know which one to close.
    KApplication::instance()->setSplashScreen(splash);
}
