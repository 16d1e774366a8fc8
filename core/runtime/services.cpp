#include "core/runtime/services.h"
#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/module_loader.h"
#include "core/base/playable_medium.h"
#include "core/base/strings.h"
#include "core/runtime/dirs.h"
#include "core/runtime/file_program.h"
#include "core/runtime/log.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "core/runtime/usage_reports.h"

#include <QFileInfo>
#include <QMimeDatabase>
#include <QProcess>
#include <QRegularExpression>
#include <QSet>
#include <QTemporaryDir>
#include <QUrl>

#include <algorithm>

#include <fcntl.h>
#include <pwd.h>
#include <unistd.h>

// ---- Add-ons ----

QString zpluginconfig::getPluginPath(const QString &name, const QString &)
{
    // A name is one folder, never a way out of it.
    if (name.isEmpty() || name.contains(QLatin1Char('/')) || name.startsWith(QLatin1Char('.')))
        return {};
    const QString path = zrt::dirs::frameworks() + QLatin1String("/addons/") + name;
    return QFileInfo(path).isDir() ? path : QString();
}

bool zpluginconfig::isPluginConfiged(const QString &name, const QString &)
{
    return !getPluginPath(name).isEmpty();
}

KPluginManager *KPluginManager::getInstance()
{
    static auto *manager = new KPluginManager;
    return manager;
}

/// Has the system read a large library in one go, while the loader still looks at its beginning.
static void prereadFile(const QString &path)
{
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return;
    ::posix_fadvise(file, 0, 0, POSIX_FADV_WILLNEED);
    ::close(file);
}

bool KPluginManager::load(const QString &name)
{
    // Tests and the program itself may stand for an add-on.
    const QString folder = zpluginconfig::getPluginPath(name);
    prereadFile(folder + QStringLiteral("/lib%1.so").arg(name));
    return loadModule(folder.isEmpty() ? name : folder + QLatin1Char('/') + name) != nullptr;
}

bool KPluginManager::isThere(const QString &name)
{
    return zpluginconfig::isPluginConfiged(name) || zbase::moduleExists(name);
}

bool KPluginManager::run(const QString &name, const QVariantMap &parameters)
{
    QObject *object = load(name) ? getPluginInstanceObject(name) : nullptr;
    return object && QMetaObject::invokeMethod(object, "run", Q_ARG(QVariantMap, parameters));
}

void KPluginManager::registerPluginInstanceObject(const QString &name, QObject *object)
{
    m_objects[name] = object;
    Q_EMIT pluginInstanceObjectRegisted(name);
}

// ---- The user ----

static QString accountName()
{
    const passwd *account = ::getpwuid(::getuid());
    if (!account)
        return {};
    const QString full = QString::fromLocal8Bit(account->pw_gecos).section(QLatin1Char(','), 0, 0).trimmed();
    return full.isEmpty() ? QString::fromLocal8Bit(account->pw_name) : full;
}

static QString userInfo(const char *name)
{
    return KCommonSettings().value(QLatin1String("UserInfo/") + QLatin1String(name)).toString();
}

QString getCurrentUserName()
{
    const QString chosen = userInfo("UserName");
    return chosen.isEmpty() ? accountName() : chosen;
}

namespace {

QString initialsOf(const QString &name)
{
    QString initials;
    for (const QString &word : name.split(QLatin1Char(' '), Qt::SkipEmptyParts))
        initials += word[0].toUpper();
    return initials;
}

class UserInformation : public zbase::KUnknown<IKUserInformation> {
public:
    HRESULT GetUserName(BSTR *name) override { return give(getCurrentUserName(), name); }
    HRESULT SetUserName(const WCHAR *name) override
    {
        const HRESULT hr = keep("UserName", name);
        setLockUserName(getCurrentUserName()); // others read there who has a file
        return hr;
    }
    HRESULT GetUserInitials(BSTR *initials) override
    {
        const QString chosen = userInfo("UserInitials");
        return give(chosen.isEmpty() ? initialsOf(getCurrentUserName()) : chosen, initials);
    }
    HRESULT SetUserInitials(const WCHAR *initials) override { return keep("UserInitials", initials); }
    HRESULT GetCompany(BSTR *company) override { return give(userInfo("Company"), company); }
    HRESULT SetCompany(const WCHAR *company) override { return keep("Company", company); }
    HRESULT GetBuildVersion(BSTR *version) override { return give(zrt::info::version(), version); }

private:
    static HRESULT give(const QString &text, BSTR *out)
    {
        if (!out)
            return E_INVALIDARG;
        *out = bstrFrom(text);
        return S_OK;
    }
    static HRESULT keep(const char *name, const WCHAR *text)
    {
        KCommonSettings().setValue(QLatin1String("UserInfo/") + QLatin1String(name), toQString(text));
        return S_OK;
    }
};

}

HRESULT _zav_GetUserInformation(IKUserInformation **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = new UserInformation;
    return S_OK;
}

HRESULT reportAbsentService(const char *name)
{
    KxLogger::writeInfo(QStringLiteral("no such service:"), QString::fromLatin1(name));
    return E_NOTIMPL;
}

// ---- Usage events ----

ZDcInfoC *ZDcInfoC::instance()
{
    static auto *collector = new ZDcInfoC;
    return collector;
}

void ZDcInfoC::postGeneralEvent(const QString &name, const Fields &fields, UsageShare share)
{
    QString text = QStringLiteral("event ") + name;
    for (auto field = fields.begin(); field != fields.end(); ++field)
        text += QStringLiteral(" %1=%2").arg(field.key(), field.value());
    KxLogger::writeOperation(nullptr, text);
    reportUsage(name, fields, share);
}

QString ZDcInfoCDetail::getVersion()
{
    return zrt::info::version();
}

KFpccord *KFpccord::getInstance()
{
    static KFpccord switches;
    return &switches;
}

QVariant KFpccord::getData(int project, const QString &item) const
{
    return KCommonSettings().value(QStringLiteral("Switches/%1/%2").arg(project).arg(item));
}

// ---- Mail, other programs ----

/// The helper of the desktop claims success without one, and people see nothing.
static bool hasMailProgram()
{
    constexpr int Patience = 3000;
    QProcess question;
    question.start(QStringLiteral("xdg-mime"), { QStringLiteral("query"), QStringLiteral("default"), QStringLiteral("x-scheme-handler/mailto") });
    return question.waitForFinished(Patience) && !question.readAllStandardOutput().trimmed().isEmpty();
}

HRESULT zav_SendMail(const WCHAR *path, void *, const WCHAR *name)
{
    if (!hasMailProgram())
        return E_FAIL;
    QStringList arguments { QStringLiteral("--attach"), toQString(path) };
    const QString subject = toQString(name);
    if (!subject.isEmpty())
        arguments = QStringList { QStringLiteral("--subject"), subject } + arguments;
    const PlainEnvironment plain;
    return QProcess::startDetached(QStringLiteral("xdg-email"), arguments) ? S_OK : E_FAIL;
}

/// Mail programs get a list of names in quotes. That of a stranger's presentation might go on with people's own files.
static QString nameInMail(const QString &path)
{
    static const QRegularExpression ofLists(QStringLiteral("[,%\"\\\\\\x{0}-\\x{1F}]"));
    return QFileInfo(path).fileName().replace(QLatin1Char('\''), QChar(0x2019)).replace(ofLists, QStringLiteral("_"));
}

BOOL _zav_GetSendMailBackupFullFileName(const WCHAR *name, WCHAR *buffer, int capacity)
{
    // A folder that only we can read; the mail program may need the copy when we are gone. A later run takes it away.
    QTemporaryDir folder(QStringLiteral("%1/vyn-mail-%2-XXXXXX").arg(QDir::tempPath()).arg(QCoreApplication::applicationPid()));
    const bool fits = folder.isValid() && copyText(buffer, size_t(capacity), folder.filePath(nameInMail(toQString(name))));
    folder.setAutoRemove(!fits);
    return fits;
}

void dropMailCopy(const QString &path)
{
    QDir(QFileInfo(path).path()).removeRecursively();
}

namespace zrt::zsafe {

/// What programs only show, one by one. Playlists, drawings with scripts, databases and PostScript fetch or run something else.
static const QSet<QString> &shownTypes()
{
    static constexpr const char *office = "application/vnd.openxmlformats-officedocument.", *open = "application/vnd.oasis.opendocument.";
    static constexpr std::pair<const char *, const char *> names[] = {
        { "text/", "plain csv markdown rtf" },
        { "application/", "rtf pdf msword vnd.ms-excel vnd.ms-powerpoint x-ole-storage" },
        { office, "wordprocessingml.document wordprocessingml.template spreadsheetml.sheet spreadsheetml.template "
                  "presentationml.presentation presentationml.slideshow presentationml.template" },
        { open, "text text-template spreadsheet spreadsheet-template presentation presentation-template graphics graphics-template" },
        { "image/", "png jpeg gif bmp tiff webp heif avif jp2 jxl emf wmf vnd.microsoft.icon vnd.adobe.photoshop" },
        { "audio/", "mpeg mp4 aac flac ogg x-vorbis+ogg x-opus+ogg x-wav x-aiff x-ms-wma x-matroska midi amr" },
        { "video/", "mp4 mpeg quicktime webm ogg x-theora+ogg x-matroska x-msvideo x-ms-wmv x-flv 3gpp mp2t" },
    };
    static const QSet<QString> all = [] {
        const QMimeDatabase types;
        QSet<QString> known;
        for (const auto &[family, members] : names) {
            for (const QString &member : QString::fromLatin1(members).split(QLatin1Char(' ')))
                known.insert(types.mimeTypeForName(QLatin1String(family) + member).name()); // some go by several names
        }
        known.remove(QString());
        return known;
    }();
    return all;
}

/// Viewers take a text for commands, whatever follows it and whatever the file is called.
static bool beginsAsText(const QString &path)
{
    constexpr int Enough = 12; // names of formats are shorter
    QFile file(path);
    const QByteArray start = file.open(QIODevice::ReadOnly) ? file.read(Enough) : QByteArray();
    if (start.startsWith("\xEF\xBB\xBF") || start.startsWith("\xFF\xFE") || start.startsWith("\xFE\xFF"))
        return true;
    return !start.isEmpty() && std::all_of(start.begin(), start.end(), [](char c) { return (c >= ' ' && c <= '~') || (c >= '\t' && c <= '\r'); });
}

/// The desktop's list of types doesn't tell how most drawings of offices begin.
static bool beginsAsMetafile(const QString &path)
{
    QFile file(path);
    const QByteArray start = file.open(QIODevice::ReadOnly) ? file.read(44) : QByteArray();
    return start.startsWith("\xD7\xCD\xC6\x9A") || (start.startsWith(QByteArray("\1\0\0\0", 4)) && start.endsWith(" EMF"));
}

/// Whether it begins as what its name says. Players call the servers that anything else names, and office programs open their own drawings under any name:
/// what nobody recognises may be one.
static bool holdsItself(const QMimeType &named, const QMimeType &held, const QString &path)
{
    if (named.name().startsWith(QLatin1String("audio/")) || named.name().startsWith(QLatin1String("video/")))
        return isPlayableFile(path);
    const bool isText = held.inherits(QStringLiteral("text/plain")) || beginsAsText(path);
    return (!held.isDefault() || beginsAsMetafile(path)) && !(isText && named.name().startsWith(QLatin1String("image/")));
}

bool KProcess::checkLocalFileSafe(const QString &path)
{
    const QFileInfo file(path);
    if (file.isDir())
        return true;
    if (!file.isFile() || file.isExecutable())
        return false;
    const QMimeDatabase types;
    const QMimeType named = types.mimeTypeForFile(file), held = types.mimeTypeForFile(file, QMimeDatabase::MatchContent);
    // Programs look at the contents, which may tell less than the name, but nothing else.
    return shownTypes().contains(named.name()) && (held.isDefault() || shownTypes().contains(held.name()) || named.inherits(held.name())) && holdsItself(named, held, path);
}

bool KProcess::StartDetach(const QString &program, const QStringList &arguments, const QString &folder, qint64 *pid)
{
    const PlainEnvironment plain;
    return QProcess::startDetached(program, arguments, folder, pid);
}

}
