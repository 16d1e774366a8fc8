#pragma once
// Services around the program: add-ons, the user's name, usage events. What does not exist here answers "absent" in the
// form that its callers handle: null, false or empty.
#include "core/base/unknown.h"

#include <QHash>
#include <QMap>
#include <QObject>
#include <QPointer>
#include <QString>
#include <QVariant>

struct IKApplication;

// ---- Add-ons: folders addons/NAME beside the modules ----

namespace zpluginconfig {
bool hasPlugin(const QString &name, QString &path, const QString & = {});
QString getPluginPath(const QString &name, const QString & = {}); ///< empty when there is none
bool isPluginConfiged(const QString &name, const QString & = {});
}
namespace zrt {
inline QString getPluginPath(const QString &name) { return zpluginconfig::getPluginPath(name); }
}

/// Add-ons come with the installation; nothing is ever downloaded. A library registers its objects and command classes
/// while it loads.
class KPluginManager : public QObject {
    Q_OBJECT
public:
    static KPluginManager *getInstance();
    QString getPluginPath(const QString &name) const { return zpluginconfig::getPluginPath(name); }
    /// Loads the library NAME in its folder, once. False when there is none.
    bool load(const QString &name);

    /// Installed, or a part of the program stands for it.
    static bool isThere(const QString &name);
    /// Calls "run" of the object that it registers, with what it is to work on. Loads it first; false when it can't.
    bool run(const QString &name, const QVariantMap &parameters);

    /// Not owned; forgotten when it dies.
    void registerPluginInstanceObject(const QString &name, QObject *object);
    QObject *getPluginInstanceObject(const QString &name) const { return m_objects.value(name); }

Q_SIGNALS:
    void pluginInstanceObjectRegisted(const QString &name);

private:
    QHash<QString, QPointer<QObject>> m_objects;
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
QString getCurrentUserName(); ///< as set in the options, else the account's full name

// ---- Usage events. They stand in the operation log, for whoever keeps one, and go to a collector where somebody named one ----

enum class UsageShare : int;

class ZDcInfoC {
public:
    using Fields = QMap<QString, QString>;

    static ZDcInfoC *instance();
    /// Fields hold numbers and names of the program, never texts, paths or people.
    void postGeneralEvent(const QString &name, const Fields &fields, UsageShare share = UsageShare(0));
};
struct ZDcInfoCDetail {
    static QString getVersion();
};

/// Switches of features, as administrators set them: settings, group "Switches", PROJECT/ITEM.
struct KFpccord {
    static KFpccord *getInstance();
    QVariant getData(int project, const QString &item) const; ///< invalid when nobody set it
};

// ---- Parts of a document that a service makes ----

/// What the user may do with a document.
struct IKPermission : IUnknown {
    virtual void Bind(IKApplication *application, IUnknown *document) = 0; ///< neither is held
    virtual BOOL IsProtected() = 0;
    virtual uint32_t GetGrantedRights() = 0;
};
Z_IID(IKPermission, "54A655D5-0B2A-4DEA-8408-07CD5857059D")

/// For members that hand out what doesn't exist here: E_NOTIMPL, and a line in the log, so that a missing test for null at
/// the caller is found fast.
HRESULT reportAbsentService(const char *name);

// ---- Help and mail ----

/// Opens the mail program with the file attached.
HRESULT zav_SendMail(const WCHAR *path, void *window, const WCHAR *name);
/// Where the copy of a document that is mailed goes, in a folder of its own; 0 when it doesn't fit.
BOOL _zav_GetSendMailBackupFullFileName(const WCHAR *name, WCHAR *buffer, int capacity);
/// It wasn't sent.
void dropMailCopy(const QString &path);

namespace zrt {
/// Starting other programs and addresses, after a look at what they are.
namespace zsafe {
    struct KProcess {
        /// A folder, or a document, picture or medium by name and by contents.
        static bool checkLocalFileSafe(const QString &path);
        static bool StartDetach(const QString &program, const QStringList &arguments, const QString &folder = {}, qint64 *pid = nullptr);
    };
}
}
