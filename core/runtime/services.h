#pragma once
// Services around the program: add-ons, the user's name, usage events. What does not exist here answers "absent" in the
// form that its callers handle: null, false or empty.
#include "core/base/unknown.h"

#include <QHash>
#include <QObject>
#include <QString>

#include <functional>

struct IKApplication;
struct IKCoreObject;

// ---- Add-ons: folders addons/NAME beside the modules ----

namespace zpluginconfig {
bool hasPlugin(const QString &name, QString &path, const QString & = {});
QString getPluginPath(const QString &name, const QString & = {}); ///< empty when there is none
bool isPluginConfiged(const QString &name, const QString & = {});
}
namespace zrt {
namespace pluginconfig = zpluginconfig;
inline QString getPluginPath(const QString &name) { return zpluginconfig::getPluginPath(name); }
}

class KPlugin {
public:
    enum State { Ready = 3 };
    State state() const { return Ready; }
    bool load(bool = false, bool = false) { return true; }
    QString localPath() const { return m_path; }

private:
    friend class KPluginManager;
    QString m_path;
};

class KPluginManager : public QObject {
    Q_OBJECT
public:
    static KPluginManager *getInstance();
    bool loaded() const { return true; }
    void loadEx() { }
    KPlugin *getPlugin(const QString &name); ///< null when there is none
    QString getPluginPath(const QString &name, bool = true);
    QObject *getPluginInstanceObject(const QString &) { return nullptr; }

Q_SIGNALS:
    void loadFinished();

private:
    QHash<QString, KPlugin *> m_plugins;
};

/// Add-on libraries by path, through the module loader.
class KLibraries {
public:
    static KLibraries *getInstance();
    bool load(const QString &path, const QString & = {});
    void *resolve(const QString &path, const char *entry); ///< null when the library or the entry is missing
};

// ---- The user ----

struct IKUserInformation : IUnknown {
    virtual HRESULT GetUserName(BSTR *name) = 0;
    virtual HRESULT SetUserName(const WCHAR *name) = 0;
    virtual HRESULT GetUserInitials(BSTR *initials) = 0;
    virtual HRESULT SetUserInitials(const WCHAR *initials) = 0;
    virtual HRESULT GetCompany(BSTR *company) = 0;
    virtual HRESULT SetCompany(const WCHAR *company) = 0;
    virtual HRESULT GetBuildVersion(BSTR *version) = 0;
};
Z_NAMED_IID(IKUserInformation)
HRESULT _zav_GetUserInformation(IKUserInformation **out);
QString currentUserName(); ///< as set in the options, else the account's full name

BSTR _zav_GetCollectDetail(int number); ///< empty: nothing tells who the user is

// ---- Usage events: never sent, only handed to an observer ----

class ZDcInfoC {
public:
    using Fields = QHash<QString, QString>;
    using Observer = std::function<void(const QString &name, const Fields &fields)>;

    static ZDcInfoC *instance();
    void postGeneralEvent(const QString &name, const Fields &fields, int = 0, int = 0, int probability = 1, bool = true);
    bool canSendByCurUser(int, int = 0) const { return false; }
    void setObserver(Observer observer) { m_observer = std::move(observer); }

private:
    Observer m_observer;
};
struct ZDcInfoCDetail {
    static QString getVersion();
};

// ---- Backups kept by a service of the suite: there is none ----

struct KBackupCenterHelper {
    static QString getSecretFolderBackupMarkStr() { return {}; }
};
struct KSecDocUtilsEx {
    static int GetForcedToCloudMode() { return 0; }
};
/// Switches that a server could set.
struct KFpccord {
    static KFpccord *getInstance() { return nullptr; }
};

// ---- Parts of a document that a service makes ----

/// What the user may do with a document; this one allows everything.
struct IKPermission : IUnknown {
    virtual void Bind(IKApplication *application, IUnknown *document) = 0; ///< neither is held
    virtual BOOL IsProtected() = 0;
    virtual uint32_t GetGrantedRights() = 0;
};
Z_IID(IKPermission, "54A655D5-0B2A-4DEA-8408-07CD5857059D")
HRESULT zav_CreatePermission(IKPermission **out);

/// Makers of services that don't exist here: null, E_NOTIMPL and a line in the log, so that a missing test for null
/// at the caller is found fast.
#define Z_ABSENT_SERVICE(name)                                                                                         \
    template <class... Arguments>                                                                                      \
    HRESULT name(Arguments... arguments)                                                                               \
    {                                                                                                                  \
        (clearIfOut(arguments), ...);                                                                                  \
        return reportAbsentService(#name);                                                                             \
    }
HRESULT reportAbsentService(const char *name);
template <class T>
void clearIfOut(T **out)
{
    if (out)
        *out = nullptr;
}
template <class T>
void clearIfOut(T) { }
Z_ABSENT_SERVICE(_zav_CreateZAVInco)
Z_ABSENT_SERVICE(_zav_CreateTokenEngine)
Z_ABSENT_SERVICE(_zav_CreatePluginEmbedMgr)
Z_ABSENT_SERVICE(zav_CreateCredentialsMgr)
Z_ABSENT_SERVICE(zav_CreateCryptDocument)
Z_ABSENT_SERVICE(_zav_CreateQivAccount)
Z_ABSENT_SERVICE(_zav_CreateQivCloudService)
Z_ABSENT_SERVICE(_zav_CreateVBE)
Z_ABSENT_SERVICE(_zav_CreateVBProject)
Z_ABSENT_SERVICE(_zav_CreateCOMAddIns)
Z_ABSENT_SERVICE(_zav_CreateAdvCOMAddIns)
Z_ABSENT_SERVICE(zav_CreatKRemotePluginLoader)
Z_ABSENT_SERVICE(_zav_GetPluginPlatform)
Z_ABSENT_SERVICE(_zav_CreateSpellChecker)
Z_ABSENT_SERVICE(_zav_CreateThesaurus)
Z_ABSENT_SERVICE(_zav_CreateGuessLanguage)
inline bool CreateCloudSvrCenterProxy(void *, void **out) { return clearIfOut(out), false; }
#undef Z_ABSENT_SERVICE

// ---- Help and mail ----

inline BOOL _zav_IsHelpFileExists(int) { return 0; } ///< callers open the web page instead
inline HRESULT _zav_OpenHelp(int, const WCHAR *) { return E_FAIL; }
/// Opens the mail program with the file attached.
HRESULT zav_SendMail(const WCHAR *path, void *window, const WCHAR *name);
/// Where the copy of a document that is mailed goes; 0 when it doesn't fit.
BOOL _zav_GetSendMailBackupFullFileName(const WCHAR *name, WCHAR *buffer, int capacity);

namespace zrt {
/// Starting other programs and addresses, after a look at what they are.
namespace zsafe {
    struct KProcess {
        /// Web and mail addresses, and files that nothing would execute.
        static bool checkUrl(const QString &url);
        /// A folder, or a document, picture or medium by name and by contents.
        static bool checkLocalFileSafe(const QString &path);
        static bool StartDetach(const QString &program, const QStringList &arguments, const QString &folder = {}, qint64 *pid = nullptr);
    };
    /// Shows a folder in the file manager, or a file in its folder.
    bool exploreTo(const QString &path, bool select = false);
}
/// Opens an address or a document with the desktop's program for it. Look at it with checkUrl first.
namespace zunsafe {
    bool KShellExecuteExW(const QString &address);
}
namespace sandbox {
    struct SandboxScope {
        explicit SandboxScope(int) { }
        ~SandboxScope() { }
    };
}
}
