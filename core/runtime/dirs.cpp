/*
 * Works out where the program's own files and the user's lie, and finds resources by trying
 * folders from the most personal to the most general. The home folder is fixed on first use. The
 * language is read from the settings when first asked for, unless it was set before; region,
 * number and search folders follow from it. init() gives zbase the folder of the modules and an
 * observer for their failures. The path functions at the end copy into callers' buffers and answer
 * with an HRESULT.
 */
#include "core/runtime/dirs.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/module_loader.h"
#include "core/base/strings.h"
#include "core/runtime/languages.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"

#include <QFileInfo>
#include <QLocale>
#include <QStandardPaths>

#include <utility>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

QString s_program = QStringLiteral("vyn");

QString cleaned(QString path)
{
    // Here a backslash is an ordinary letter of a name, so it is turned first: a\..\b becomes
    // a/../b and then b.
    return QDir::cleanPath(path.replace(QLatin1Char('\\'), QLatin1Char('/')));
}

HRESULT fill(WCHAR *buffer, int capacity, const QString &path)
{
    // Refused before the cast, which would turn -1 into a huge size.
    return capacity > 0 && copyText(buffer, size_t(capacity), path) ? S_OK : E_FAIL;
}

/// The folder, made when it is missing.
QString existing(const QString &folder)
{
    // The path is returned even when the folder can't be made; only the user is told, not the
    // caller.
    if (!QDir().mkpath(folder))
        zrt::dirs::reportUnwritable(folder);
    return folder;
}

/// Others may have put something under its name where everybody can write.
bool makeClosedFolder(const QString &path)
{
    const QByteArray name = QFile::encodeName(path);
    struct stat facts {};
    ::mkdir(name.constData(), 0700);
    // mkdir may fail because the folder is there already, so only the facts count. lstat doesn't
    // follow a link, which therefore is no folder here. Rights such as 0755 leave 055 after the
    // mask and are cut to 0700.
    return ::lstat(name.constData(), &facts) == 0 && S_ISDIR(facts.st_mode) && facts.st_uid == ::getuid()
        && (!(facts.st_mode & 077) || ::chmod(name.constData(), 0700) == 0);
}

/// The part of a folder that is the user's alone: all of it, unless others write there, too. Empty when there is none.
QString ownPartOf(const QString &folder)
{
    struct stat facts {};
    const bool isOurs = ::stat(QFile::encodeName(folder).constData(), &facts) == 0 && facts.st_uid == ::getuid() && !(facts.st_mode & S_IWOTH)
        && (!(facts.st_mode & S_IWGRP) || isOwnGroup(facts.st_gid));
    const passwd *account = isOurs ? nullptr : ::getpwuid(::getuid());
    // A folder /shared where others write gives /shared/ and the user's name, or his number when
    // no account is found.
    const QString part = folder + QLatin1Char('/') + (account ? QString::fromLocal8Bit(account->pw_name) : QString::number(::getuid()));
    return isOurs ? folder : makeClosedFolder(part) ? part : QString();
}

}

namespace zrt {

void dirs::reportUnwritable(const QString &path)
{
    // One message for all that lies in a home that can't be written.
    const QString home = QDir::homePath();
    reportProblem(QCoreApplication::translate("zav_zavcomm",
        "\u201c%1\u201d can't be written. What is kept there, such as your settings, lasts only until you close the program.")
                      .arg(path.startsWith(home) && !QFileInfo(home).isWritable() ? home : path));
}

static void reportModule(const QString &message)
{
    reportProblem(QCoreApplication::translate("zav_zavcomm", "A part of the program doesn't work. %1").arg(message));
}

void init(const QString &, const QString &, const QString &, const QString &program)
{
    s_program = program;
    zbase::setModuleFolder(dirs::frameworks());
    zbase::setModuleFailureObserver([](const QString &message) { reportModule(message); });
}

namespace dirs {

QString talvaneHome()
{
    static const QString home = [] {
        // Read once: later changes of the variable have no effect. Without it, zOwnModuleFolder()
        // has to end in a slash, so that /opt/x/lib/.. is cleaned to /opt/x.
        const QString wanted = qEnvironmentVariable("VYN_HOME");
        // Our library lies in <home>/lib.
        return cleaned(wanted.isEmpty() ? zOwnModuleFolder() + QLatin1String("..") : wanted);
    }();
    return home;
}

QString frameworks()
{
    return talvaneHome() + QLatin1String("/lib/vyn");
}

QString resources()
{
    return talvaneHome() + QLatin1String("/share/vyn");
}

QString userData()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + QLatin1String("/Talvane/Office");
}

QString documents()
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return QFileInfo(folder).isDir() ? folder : QDir::homePath();
}

QString templates(const QString &name)
{
    return userData() + QLatin1String("/templates/") + name;
}

QString backup()
{
    return userData() + QLatin1String("/backup");
}

}

namespace i18n {

static QString s_language, s_region;

QString language(int format, bool)
{
    // setLanguage() leaves no empty name, so the settings aren't asked again.
    if (s_language.isEmpty()) {
        const QString chosen = KCommonSettings().value(QStringLiteral("UILanguage")).toString();
        setLanguage(chosen);
    }
    return format == LanguageDash ? QString(s_language).replace(QLatin1Char('_'), QLatin1Char('-')) : s_language;
}

void setLanguage(const QString &name)
{
    const QLocale locale = name.isEmpty() ? QLocale::system() : QLocale(name);
    // A name that Qt doesn't know gives the C locale, too, and so English.
    s_language = s_region = locale.language() == QLocale::C ? QStringLiteral("en_US") : locale.name();
    // Formats may follow another country than the texts, but only while the system's language is
    // used. LC_ALL goes before LC_NUMERIC, and the first that is set decides: de_DE.UTF-8 makes
    // the region de_DE, while C keeps that of the language and ends the search.
    for (const char *setting : { "LC_ALL", "LC_NUMERIC" }) {
        const QByteArray formats = name.isEmpty() ? qgetenv(setting) : QByteArray();
        if (formats.isEmpty())
            continue;
        if (const QLocale own(QString::fromLatin1(formats)); own.language() != QLocale::C)
            s_region = own.name();
        return;
    }
}

QString region()
{
    // Called for its side effect: it fills s_region.
    language();
    return s_region;
}

int displayLCID(bool)
{
    static thread_local std::pair<QString, int> known; // each text asks
    // Compared by name, so each thread notices when another language is set.
    if (known.first != language())
        known = { language(), localeToLcid(language()) };
    return known.second;
}

/// Most specific first.
static QStringList searchFolders()
{
    const QString resources = dirs::resources();
    QStringList folders { dirs::userData(), resources + QLatin1String("/mui/") + language() };
    // People of other countries read the same Chinese.
    const QLocale locale(language());
    // So zh_HK looks in mui/zh_HK and then in mui/zh_TW, and zh_SG in mui/zh_SG and then in
    // mui/zh_CN.
    if (locale.language() == QLocale::Chinese)
        folders << resources + (locale.script() == QLocale::TraditionalHanScript ? QLatin1String("/mui/zh_TW") : QLatin1String("/mui/zh_CN"));
    folders << resources + QLatin1String("/mui/en_US") << resources;
    // For en_US and zh_CN a folder is listed twice; the earlier place stays.
    folders.removeDuplicates();
    return folders;
}

QStringList getFilePaths(const QString &relative, const QString &)
{
    QStringList found;
    for (const QString &folder : searchFolders()) {
        const QString path = cleaned(folder + QLatin1Char('/') + relative);
        if (QFileInfo::exists(path))
            found << path;
    }
    return found;
}

QString getFilePath(const QString &relative, const QString &)
{
    for (const QString &folder : searchFolders()) {
        const QString path = cleaned(folder + QLatin1Char('/') + relative);
        if (QFileInfo::exists(path))
            return path;
    }
    return {};
}

QString getLongFilePath(const QString &relative, const QString &unused)
{
    return getFilePath(relative, unused);
}

QString requireFile(const QString &relative)
{
    const QString path = getFilePath(relative);
    if (path.isEmpty()) {
        reportProblem(QCoreApplication::translate("zav_zavcomm",
            "A file of the program is missing: \u201c%1\u201d. Installing the program again brings it back; your documents are safe.")
                          .arg(dirs::resources() + QLatin1Char('/') + relative));
    }
    // Empty after the message, too, which callers have to expect.
    return path;
}

}

}

HRESULT _zav_GetFilePath(int kind, const WCHAR *name, WCHAR *buffer, int capacity)
{
    static const std::map<int, const char *> folders = {
        { ResourcePicture, "res/pictures/" },
        { ResourceTexture, "res/textures/" },
        { ResourceLayoutIcon, "res/layouts/" },
        { ResourceSound, "res/sounds/" },
        { ResourceMediaPreview, "res/media/" },
        { ResourceBulletPicture, "res/bullets/" },
    };
    const auto folder = folders.find(kind);
    if (folder == folders.end())
        return E_INVALIDARG;
    const QString relative = QLatin1String(folder->second) + toQString(name);
    const QString found = zrt::i18n::getFilePath(relative);
    // Callers that only show the name of what is missing still get it.
    const HRESULT hr = fill(buffer, capacity, found.isEmpty() ? zrt::dirs::resources() + QLatin1Char('/') + relative : found);
    // A failed copy counts first. For a missing file the buffer holds its path under the
    // resources, and the answer is still STG_E_FILENOTFOUND.
    return FAILED(hr) ? hr : found.isEmpty() ? STG_E_FILENOTFOUND : S_OK;
}

HRESULT _zav_GetUserDirInfo(int kind, int, WCHAR *buffer, int capacity)
{
    switch (kind) {
    case UserDirData: return fill(buffer, capacity, existing(zrt::dirs::userData()));
    // Not made when missing, unlike its neighbours: documents() falls back on the home folder
    // instead.
    case UserDirDocuments: return fill(buffer, capacity, zrt::dirs::documents());
    case UserDirTemplates: return fill(buffer, capacity, existing(zrt::dirs::userData() + QLatin1String("/templates")));
    default: return E_INVALIDARG;
    }
}

HRESULT _zav_GetUserAutoSaveDirInfo(WCHAR *buffer, int capacity, int, const WCHAR *wanted)
{
    QString folder = cleaned(toQString(wanted));
    // From here on an empty folder means that the wish can't be met: none given, a relative path,
    // or one that can't be made.
    if (toQString(wanted).isEmpty() || !QDir::isAbsolutePath(folder) || !QDir().mkpath(folder))
        folder.clear();
    // Where others write, only the user's own part is taken; if that can't be had, this is empty
    // again.
    if (!folder.isEmpty())
        folder = ownPartOf(folder);
    const bool usable = !folder.isEmpty() && _XIsWritableDir(wstr(folder));
    const QString own = zrt::dirs::backup();
    // Made only when it is the answer, and closed to others each time, as it may be there already
    // with wider rights.
    if (!usable || folder == own) // what people keep to themselves stays theirs when it is backed up
        QFile::setPermissions(existing(own), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return fill(buffer, capacity, usable ? folder : own);
}

int _zav_GetCurrentLanguage()
{
    return zrt::i18n::displayLCID();
}
