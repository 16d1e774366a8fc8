#include "core/app/application/startup.h"

#include <QCoreApplication>
#include <QUrl>

KxStartup::KxStartup(int objectId, DoSomeThingWhenNoFiles, bool)
    : m_objectId(objectId)
{
    read(QCoreApplication::arguments());
}

KxStartup::KxStartup(int objectId, const QStringList &arguments)
    : m_objectId(objectId)
{
    read(arguments);
}

void KxStartup::read(const QStringList &arguments)
{
    bool onlyFiles = false;
    for (const QString &argument : arguments.mid(1)) {
        const QString value = argument.section(QLatin1Char('='), 1);
        if (onlyFiles || !argument.startsWith(QLatin1String("--")))
            // File managers hand over addresses as well as paths.
            m_files.append(argument.startsWith(QLatin1String("file://")) ? QUrl(argument).toLocalFile() : argument);
        else if (argument == QLatin1String("--"))
            onlyFiles = true;
        else if (argument.startsWith(QLatin1String("--mode=")))
            m_mode = value.toUInt(nullptr, 0);
        else if (argument.startsWith(QLatin1String("--run-state=")))
            m_runState = value.toUInt(nullptr, 0);
        else if (argument.startsWith(QLatin1String("--cvt-ofd=")))
            m_pipeline = value;
        else if (argument == QLatin1String("--no-splash"))
            m_noSplash = true;
        else
            qWarning("Unknown option %s", qUtf8Printable(argument));
    }
}

QString KxStartup::getAOpenFile(const QString &extension) const
{
    for (const QString &file : m_files) {
        if (file.endsWith(extension, Qt::CaseInsensitive))
            return file;
    }
    return QString();
}
