/*
 * Turns the result of a failed write into a sentence for people. writeFailureText() knows the
 * reasons that lie with the disk, the folder, the name or other users, and returns an empty string
 * for the rest, so that callers can put their own text there. exportFailureText() is such a
 * caller: it asks there first and then always finds some reason.
 */
#include "vyn/application/presentation/saving/failure_text.h"

#include "core/base/file_lock.h"
#include "core/base/files.h"
#include "core/base/new_file.h"
#include "core/runtime/name_list.h"
#include "core/runtime/services.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLocale>

static QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vynuil", source);
}

/// "12:40", and with the day when that was another one.
static QString shortTime(const QDateTime &time)
{
    const QLocale locale;
    return time.date() == QDate::currentDate() ? locale.toString(time.time(), QLocale::ShortFormat) : locale.toString(time, QLocale::ShortFormat);
}

// What people can settle themselves comes first: a file open in this program, then one that a
// known person holds, then the general text.
static QString inUseText(const QString &path, bool isOpenHere)
{
    const QString user = fileLockOwner(path);
    const QDateTime since = fileLockTime(path);
    if (isOpenHere)
        return withFile(text("“%1” can't be replaced: you have it open in this program. Close it first, or choose another name."), path);
    // The sentence names both the person and the time, so both must be known. A lock under the
    // user's own name gets the general text below.
    if (!user.isEmpty() && user != getCurrentUserName() && since.isValid())
        return withNames(text("“%1” can't be replaced: %2 has been working on it since %3. Choose another name."), { QFileInfo(path).fileName(), user }, { shortTime(since) });
    return withFile(text("“%1” can't be replaced: it is open elsewhere. Choose another name."), path);
}

QString writeFailureText(const QString &path, HRESULT why, bool isOpenHere)
{
    // The texts are only marked here and translated when one is used, because a constexpr table is
    // filled before any translation is loaded.
    static constexpr struct {
        HRESULT why;
        const char *text;
    } reasons[] = {
        { STG_E_MEDIUMFULL, QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: the disk is full. Make room, or save it elsewhere.") },
        { STG_E_ACCESSDENIED, QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: you may not write there. Save it elsewhere.") },
        { STG_E_PATHNOTFOUND, QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: its folder is gone. Save it elsewhere.") },
        { STG_E_WRITEFAULT, QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: its disk or server doesn't take it. Save it elsewhere.") },
        { STG_E_INVALIDNAME, QT_TRANSLATE_NOOP("vyn_vynuil", "“%1” can't be saved: this disk allows no such name. Choose another one, shorter or without signs such as : and ?.") },
    };
    // Not in the table, since this text depends on who holds the file.
    if (why == RenameInUse)
        return inUseText(path, isOpenHere);
    for (const auto &reason : reasons) {
        if (reason.why == why)
            return withFile(text(reason.text), path);
    }
    // Empty tells the caller that the reason is none of these.
    return {};
}

QString exportFailureText(const QString &path, HRESULT why)
{
    // isOpenHere stays false here, so a file in use is described by its lock alone.
    const QString known = writeFailureText(path, why);
    if (!known.isEmpty())
        return known;
    // Any code besides these two ends in the general reason. The marked text is still the source
    // text; it is translated below, in the context it was marked with, which isn't the one that
    // text() uses.
    const char *reason = why == E_INVALIDARG ? QT_TRANSLATE_NOOP("vyn_vyncore", "there are no slides to show")
        : why == FileChanged                 ? QT_TRANSLATE_NOOP("vyn_vyncore", "others have changed its files meanwhile")
                                             : QT_TRANSLATE_NOOP("vyn_vyncore", "the file could not be written");
    return withFile(QCoreApplication::translate("vyn_vyncore", "“%1” can't be written: %2. The presentation is unchanged."), path,
        { QCoreApplication::translate("vyn_vyncore", reason) });
}
