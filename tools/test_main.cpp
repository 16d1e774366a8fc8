#include "core/app/application/application.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <cstdio>

/// Each test program has its own.
void registerTestedParts();

/// Nothing else is found by its name: no test may open the mail program, the browser or the settings of whoever runs it.
static void hideOtherPrograms(const QString &folder)
{
    for (const char *name : { "basename", "cat", "cp", "dirname", "gst-inspect-1.0", "gst-launch-1.0", "head", "mv", "pdfimages", "pdfinfo", "pdftoppm", "pdftotext", "sh", "sleep" })
        QFile::link(QStandardPaths::findExecutable(QLatin1String(name)), folder + QLatin1Char('/') + QLatin1String(name));
    qputenv("PATH", QFile::encodeName(folder));
}

/// Runs every test of the program with an application object, without a display and away from the user's files and settings.
int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    // For some work the program starts itself again. Here that would run all tests in each of them, and so on.
    if (argc > 1) {
        std::fprintf(stderr, "Unknown option %s. --gtest_filter=NAME* chooses tests.\n", argv[1]);
        return 2;
    }
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");

    QTemporaryDir home, settings, programs;
    hideOtherPrograms(programs.path());
    qputenv("HOME", QFile::encodeName(home.path()));
    for (const char *name : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME" })
        qputenv(name, QFile::encodeName(settings.path()));

    KxApplication application(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"));
    registerTestedParts();
    return RUN_ALL_TESTS();
}
