/*
 * Runs the program that a setting names, or a usual one that is installed. commandOf() turns the
 * setting into words and fills their gaps; an empty list means that there is no such program, and
 * each of the three functions below checks for it. runOutsideProgram() waits for the end in a
 * ClosedProcess that is given the paths it needs, and stops it on a cancel or after three minutes.
 */
#include "vyn/io/filters/outside_program.h"

#include "core/markup/content_events.h"
#include "core/runtime/closed_room.h"
#include "core/runtime/product.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QStandardPaths>

namespace {

/// What is done where nobody has set a command: whatever office suite is installed converts.
QString usualCommand(const QString &setting)
{
    constexpr const char *convert = " -env:UserInstallation=file://{profile} --headless --convert-to {kind} --outdir {folder} {file}";
    static const struct {
        const char *setting, *program, *words;
    } usual[] = { { "Support/ConverterCommand", "soffice", convert }, { "Support/ConverterCommand", "libreoffice", convert },
        { "Support/TextReaderCommand", "tesseract", " {file} -" } };
    // The first entry whose program is found wins, so soffice goes before libreoffice.
    for (const auto &known : usual) {
        if (setting == QLatin1String(known.setting) && !QStandardPaths::findExecutable(QLatin1String(known.program)).isEmpty())
            return QLatin1String(known.program) + QLatin1String(known.words);
    }
    return {};
}

/// Such as "convert --from {file} --to {kind} --into {folder}". No shell reads it.
QStringList commandOf(const QString &setting, const CommandGaps &gaps)
{
    const QString own = zrt::configs::getString(setting);
    // Split before the gaps are filled, so a file name with blanks stays one word.
    QStringList words = (own.isEmpty() ? usualCommand(setting) : own).simplified().split(QLatin1Char(' '), Qt::SkipEmptyParts);
    const QString program = words.isEmpty() ? QString() : QStandardPaths::findExecutable(words.first());
    if (program.isEmpty())
        return {};
    words.first() = program;
    for (QString &word : words) {
        for (const auto &[gap, value] : gaps) {
            if (word.contains(gap)) {
                word.replace(gap, value);
                break; // names of files may hold anything
            }
        }
    }
    return words;
}

}

bool hasOutsideProgram(const QString &setting) { return !commandOf(setting, {}).isEmpty(); }

bool startOutsideProgram(const QString &setting, const CommandGaps &gaps)
{
    const QStringList command = commandOf(setting, gaps);
    return !command.isEmpty() && QProcess::startDetached(command.first(), command.mid(1));
}

HRESULT runOutsideProgram(const QString &setting, const CommandGaps &gaps, IBreakIO *work, QByteArray *printed)
{
    constexpr int Look = 100; // milliseconds
    constexpr qint64 Longest = 180000;
    const QStringList command = commandOf(setting, gaps);
    if (command.isEmpty())
        return E_NOTIMPL;
    QElapsedTimer time;
    ClosedProcess process;
    // Those of a house may ask a server of theirs, and have files beside them.
    process.hasNetwork = zrt::configs::getBool(QString(setting).replace(QLatin1String("Command"), QLatin1String("Network")));
    // The gaps stay unfilled here, so that only files named by the command itself count, such as
    // the program: their whole folders are shown.
    for (const QString &word : commandOf(setting, {})) {
        if (const QFileInfo part(word); part.isAbsolute() && part.isFile())
            process.room.show(part.path());
    }
    // The program writes into the folders, so they are lent, while files are shown. A value like
    // "pptx" is no absolute path and is passed over.
    for (const auto &[gap, value] : gaps) {
        if (const QFileInfo given(value); given.isAbsolute())
            given.isDir() ? process.room.lend(value) : process.room.show(value);
    }
    if (!printed)
        process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    process.setStandardInputFile(QProcess::nullDevice());
    process.start(command.first(), command.mid(1));
    time.start();
    while (!process.waitForFinished(Look)) {
        // waitForFinished() is false after 100 ms, but also when nothing runs, as after a failed
        // start; the state tells the two apart.
        if (process.state() == QProcess::NotRunning)
            return E_FAIL;
        const bool isCancelled = work && work->IsCancelled();
        if (isCancelled || time.elapsed() > Longest) {
            process.kill();
            // Waits until the killed process is really gone, before process is destroyed.
            process.waitForFinished();
            return isCancelled ? IoStoppedByUser : IoUnknownError;
        }
    }
    if (printed)
        *printed = process.readAllStandardOutput();
    return process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0 ? S_OK : E_FAIL;
}
