#include "core/runtime/product.h"
#include "core/base/strings.h"
#include "core/runtime/dirs.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"
#include "core/runtime/settings_store.h"
#include "core/runtime/texts.h"
#include "core/runtime/usage_file.h"

#include <QDir>
#include <QFile>
#include <QMutex>
#include <QSet>

namespace {

/// An edition for everybody, without accounts and online services.
constexpr const char *kSupported[] = {
    "ShowSplashScreen",
    "SpellCheck",
    "ShowPresenteView",
    "EnableBackupSwitch",
    "IntranetVersion",
    "DisableGlobalInfoCollect",
    "DisableCloudSyncSetting",
    "DisableLoadVBE71",
    "DisableJSIDE",
    "VynPlayerCapture",
};

constexpr const char *kUnsupported[] = {
    "AutoUpdateLanguagePackages", "CheckExtData", "CloudFonts", "CustomShortcuts", "developuseribbon",
    "DisableUpdateExternalDataLinkDialog", "EnableCloudDocs", "EnableHideRecentRecord", "EnableMLCrypt",
    "EnableOnlineFunction", "EnableQIVUof", "EnableSQUof", "EnableTSLCrypt", "EnableVYNUof", "FileDialogWithQivCloud",
    "FileDialogWithThirdCloud", "FlashOleControlActive", "IsDisableLoadCloudDocLib", "IsUwp", "LowQualityPrinting",
    "NewUserGuideDlg", "OfdComponentEnable", "OfficialFakeUOT", "OpenDataExecutionPrevention",
    "OptionsShowAutoRoamingCheckBox", "OptionsStartWithGroupbox", "RegVynClsFactoryIfNormalStart", "SaveAsBinaryFormat",
    "SwitchLanguage",
};

constexpr struct {
    uint32_t feature;
    int state;
} kFeatureStates[] = {
    { 0x100000A, 1 }, // sticky tool after a double click
    { 0x100000B, 0 }, // longer tip delay by kind of pane
    { 0x100000E, 1 }, // emergency backups
    { 0x1000010, 1 }, // line-break and typography dialogs
    { 0x1000017, 1 }, // spelling check offered
    { 0x100001E, 0 }, // functions marked as blocked
    { 0x1000048, 1 }, // which automation library: the first
    { 0x100004D, 0 }, // activation of embedded formats
    { 0x100005C, 1 }, // XML forms of the native formats first
    { 0x1000065, 3 }, // compatibility version
    { 0x1000066, 0 }, // question before a foreign format is chosen
    { 0x1000069, 1 }, // task-bar mode
    { 0x1000073, 0 }, // online security documents
    { 0x1000077, 1 }, // backup
    { 0x1000082, 0 }, // CGM pictures
    { 0x1000087, 0 }, // OFD export
    { 0x100008B, 0 }, // narrow no-break space as Mongolian
    { 0x3000008, 1 }, // interactive motion paths
    { 0x300000C, 1 }, // position of thumbnails and outline
    { 0x300000E, 1 }, // motion-path commands
    { 0x300000F, 1 }, // shows on several monitors
    { 0x3000011, 1 }, // print to PDF
    { 0x3000016, 0 }, // UOF 1 reader
    { 0x3000017, 0 }, // print to OFD
    { 0x3000018, 0 }, // UOF 2 reader
};

struct Overrides {
    QMutex mutex;
    QHash<QString, QString> values;
};
Overrides &overrides()
{
    static auto *all = new Overrides;
    return *all;
}

template <size_t N>
bool contains(const char *const (&names)[N], const QString &name)
{
    return std::any_of(std::begin(names), std::end(names), [&](const char *known) { return name == QLatin1String(known); });
}

/// Tests first, then the installation's product.ini, else an invalid value.
QVariant tableValue(const QString &name)
{
    {
        QMutexLocker lock(&overrides().mutex);
        const auto known = overrides().values.constFind(name);
        if (known != overrides().values.constEnd())
            return *known;
    }
    // "Support/BackupMode" stands there in a group of its own.
    const int end = name.lastIndexOf(QLatin1Char('/'));
    return KSettingsStore::machine().value(QStringLiteral("Product/") + name.left(qMax(0, end)), name.mid(end + 1));
}

bool flag(const char *name, bool usual)
{
    const QVariant value = tableValue(QLatin1String(name));
    return value.isValid() ? value.toBool() : usual;
}

}

namespace zrt {

QString info::version()
{
    // The package has it from there, too.
    static const QString version = tableValue(QStringLiteral("Version/Version")).toString();
    return version;
}

namespace product {

void overrideValue(const QString &name, const QString &value)
{
    QMutexLocker lock(&overrides().mutex);
    if (value.isEmpty())
        overrides().values.remove(name);
    else
        overrides().values[name] = value;
}

QString name() { return NamedText("Qiv Presentation").text(); }
int versionID() { return tableValue(QStringLiteral("versionID")).toInt(); }
bool isPatentGranted(const QString &name) { return flag(name.toLatin1().constData(), true); }
bool isThaiFeatureOpen() { return flag("isThaiFeatureOpen", false); }

bool isSupported(const QString &feature)
{
    const QVariant value = tableValue(feature);
    if (value.isValid())
        return value.toBool();
    if (contains(kSupported, feature))
        return true;
    if (!contains(kUnsupported, feature)) {
        static QMutex mutex;
        static auto *asked = new QSet<QString>;
        QMutexLocker lock(&mutex);
        if (!asked->contains(feature)) {
            asked->insert(feature);
            KxLogger::writeInfo(QStringLiteral("undecided feature:"), feature);
        }
    }
    return false;
}

}

namespace configs {
bool getBool(const QString &key, int) { return tableValue(key).toBool(); }
QString getString(const QString &key, int) { return tableValue(key).toString(); }
}

namespace auth {
int getIntInfo(const QString &key) { return tableValue(key).toInt(); }
}

namespace infocollect {
bool isEnabled(bool) { return QFile::exists(usageFile()); }
void setEnabled(bool on, int)
{
    QFile notes(usageFile());
    if (!on)
        notes.remove();
    else if (!notes.exists() && QDir().mkpath(dirs::userData()) && notes.open(QIODevice::WriteOnly))
        notes.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
}
}

bool isVldTurnedOn()
{
    return qEnvironmentVariableIntValue("VYN_LEAK_TEST") != 0;
}

}

int _zav_QueryFeatureState(uint32_t feature)
{
    const QVariant value = tableValue(QStringLiteral("feature-%1").arg(feature, 0, 16));
    if (value.isValid())
        return value.toInt();
    for (const auto &known : kFeatureStates) {
        if (known.feature == feature)
            return known.state;
    }
    return 0;
}

BSTR _zav_GetProductInfo(int)
{
    return bstrFrom(QStringLiteral("Talvane Vyn ") + zrt::info::version());
}
