/*
 * Turns the command line into the settings that the rest of the program asks for. All is read in
 * the constructor, which needs an existing QCoreApplication. What follows --script is split off
 * first, and the options before it are read afterwards, so they can still change the mode and the
 * window state that a script brings.
 */
#include "core/app/application/startup.h"

#include <QCoreApplication>
#include <QUrl>

KxStartup::KxStartup(int objectId, DoSomeThingWhenNoFiles, bool)
    : m_objectId(objectId)
{
    read(QCoreApplication::arguments());
}

void KxStartup::read(const QStringList &arguments)
{
    // Index 0 is the program itself, so a script option can stand at 1 at the earliest.
    const int script = arguments.indexOf(QLatin1String("--script"));
    if (script > 0)
        readScript(arguments.mid(script + 1));
    bool onlyFiles = false;
    // With "app a.pps --script s x" the option is at 2, and mid(1, 1) leaves just "a.pps". Without
    // a script, -1 takes all the rest.
    for (const QString &argument : arguments.mid(1, script > 0 ? script - 1 : -1)) {
        // All after the first equals sign, so a value may contain further ones.
        const QString value = argument.section(QLatin1Char('='), 1);
        if (!onlyFiles && (argument.startsWith(QLatin1String("-dumpinfo=")) || argument.startsWith(QLatin1String("-capscr"))))
            continue; // for those who measure shows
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
            m_pipeline = value, workWithoutWindow();
        else if (argument.startsWith(QLatin1String("--record=")))
            m_record = value;
        else if (argument.startsWith(QLatin1String("--job=")))
            m_jobFolder = value, workWithoutWindow();
        else if (argument.startsWith(QLatin1String("--outline=")))
            m_outline = value;
        else if (argument.startsWith(QLatin1String("--theme=")))
            m_theme = value;
        else if (argument == QLatin1String("--print"))
            m_fileWork = PrintsFiles, workWithoutWindow();
        else if (argument == QLatin1String("--convert"))
            m_fileWork = ConvertsFiles, workWithoutWindow();
        else if (argument == QLatin1String("--read-only"))
            m_opensReadOnly = true;
        else if (argument == QLatin1String("--no-splash"))
            m_noSplash = true;
        else if (argument == QLatin1String("--hosted"))
            continue; // the shell's business
        else if (argument == QLatin1String("--visible") && script > 0)
            m_runState &= ~uint32_t(NoWindow);
        else
            m_unknownOption = argument;
    }
}

void KxStartup::workWithoutWindow()
{
    m_noSplash = true;
    // From a normal start this makes 1 | 0x100 | 0x10 = 0x111; --visible later takes away 0x10 and
    // leaves 0x101.
    m_runState |= NoNewDocument | NoWindow;
}

void KxStartup::readScript(QStringList rest)
{
    m_mode = RpcMode;
    workWithoutWindow();
    // Directly after --script this word is for the program; further on it is an argument of the
    // script.
    if (rest.value(0) == QLatin1String("--visible")) {
        m_runState &= ~uint32_t(NoWindow);
        rest.removeFirst();
    }
    m_script = rest.value(0);
    m_scriptArguments = rest.mid(1);
}

QString KxStartup::getAOpenFile(const QString &extension) const
{
    for (const QString &file : m_files) {
        // The end of the name is compared: ".pps" finds "A.PPS" but not "a.ppsx".
        if (file.endsWith(extension, Qt::CaseInsensitive))
            return file;
    }
    return QString();
}
