// The user's settings, from the start of the program to its end.
#include "core/base/files.h"
#include "core/runtime/dirs.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "core/text/spelling/spell_checker.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/services/settings.h"
#include "vyn/model/shapes/shape_creation.h"
#include "vyn/view/controls/view_options.h"

static constexpr const WCHAR *Subkey = u"Application Settings";
// Switches the sharing of backup settings on. It has to be set before setUpSettings runs, which
// reads the shared values just once.
bool KVApplication::s_isFrameworkHosted = false;

// The order decides who wins: defaults from the edition first, then what the user stored, then
// what the suite shares, and last a fallback for folders that are still empty.
void KVApplication::setUpSettings()
{
    m_settings.attach(zbase::KComObject<ZavSettings>::create());
    // Unless the edition decides otherwise, work is backed up while people do it.
    const int mode = zrt::auth::getIntInfo(QStringLiteral("support/DefaultBackupMode"));
    // A mode outside the range counts as incremental: EnableIncBackup becomes 1 and AutoSave 0.
    const bool isKnown = mode >= SmartBackup && mode <= IncrementalBackup;
    m_settings->SetValue(Setting::EnableIncBackup, !isKnown || mode == IncrementalBackup);
    m_settings->SetValue(Setting::AutoSave, mode == TimedBackup);
    if (zrt::product::isSupported(QStringLiteral("SaveAsBinaryFormat")))
        m_settings->SetValue(Setting::SaveFilesAs, 1);
    // Loaded after the defaults, so a stored value replaces them. The suite's values come next,
    // because syncBackupSettings shares what holds here when the suite has none.
    m_settings->LoadFromRegistry(RootVyn, Subkey);
    syncBackupSettings();

    if (m_settings->text(Setting::DefaultFileLocation).isEmpty())
        m_settings->setText(Setting::DefaultFileLocation, zrt::dirs::documents());
    if (m_settings->text(Setting::AutoRecoverFilePath).isEmpty())
        m_settings->setText(Setting::AutoRecoverFilePath, autoRecoverFolder());
    // Both panes would open beside a new slide.
    if (m_settings->number(Setting::ShowLayoutTaskpaneWhenInsertSlide)
        && m_settings->number(Setting::ShowOnlineTemplateTaskPaneWhenInsertSlide))
        m_settings->SetValue(Setting::ShowOnlineTemplateTaskPaneWhenInsertSlide, 0);
    // Registered last, so that the steps above do not each set off a save. The direct call below
    // then does once what they left out.
    m_settings->SetNotifyReceiver(this, nullptr);
    OnSettingChanged(0);
}

// Whichever setting changed, all are saved and copied again. Setting one in here would lead back
// into this method.
void KVApplication::OnSettingChanged(uint32_t)
{
    // Some are read where nobody knows this program, and all outlast a crash.
    saveSettings();
    ViewOptions &options = ViewOptions::get();
    options.showGrid = m_settings->number(Setting::ShowGridLine);
    options.showGuides = m_settings->number(Setting::ShowGuideLine);
    options.shapesFollowGuides = m_settings->number(Setting::ObjectFollowGuideLine);
    options.smartGuides = m_settings->number(Setting::ShowSmartGuideLines);
    // The number may come from the registry, so it is brought into the range of the enum before
    // the cast: -1 becomes 0, and one too large becomes ShapeToText.
    VynDynamicShapeCreatorFactory::textBoxFit
        = drawing::TextAutoFit(qBound(0, int(m_settings->number(Setting::AutoFitDefault)), int(drawing::TextAutoFit::ShapeToText)));
    SpellChecker::instance()->setRules({ m_settings->number(Setting::SplChkWhileTyping) > 0,
        m_settings->number(Setting::SplChkIgnoreUppercase) > 0, m_settings->number(Setting::SplChkIgnoreMixedDigits) > 0 });
}

void KVApplication::saveSettings()
{
    writeBackupSettings();
    m_settings->SaveToRegistry(RootVyn, Subkey);
}

// ---- Backups as the whole suite has them ----

static constexpr const WCHAR *SuiteKey = u"Backup";
// Both syncBackupSettings and writeBackupSettings walk this table, so a new row is read,
// remembered and written without further code.
static constexpr struct {
    const WCHAR *name;
    Setting::Id id;
} kSuiteSettings[] = {
    { u"EnableBackup", Setting::EnableBackUp },
    { u"EnableTimeBackup", Setting::AutoSave },
    { u"TimeBackupInterval", Setting::AutoSaveTimeCycle },
    { u"EnableIncBackup", Setting::EnableIncBackup },
};

/// The first program of the suite that a user starts sets all of them as the edition wants it.
static void beginWithBackupMode()
{
    // An edition's mode serves merely as the default: a BackupInitMode that is already stored goes
    // before it.
    const int edition = zrt::auth::getIntInfo(QStringLiteral("support/DefaultBackupMode"));
    const bool isKnown = edition >= IKDisableBackup::SmartBackup && edition <= IKDisableBackup::IncrementalBackup;
    const int mode = _zav_RegQueryValueI(RootCommon, SuiteKey, u"BackupInitMode", isKnown ? edition : int(IKDisableBackup::IncrementalBackup));
    // Zero means that a program of the suite has been here before. It is stored right below, so
    // later starts leave people's choices alone.
    if (!mode)
        return;
    _zav_RegSetValueI(RootCommon, SuiteKey, u"BackupInitMode", 0);
    _zav_RegSetValueI(RootCommon, SuiteKey, u"EnableIncBackup", mode == IKDisableBackup::IncrementalBackup);
    if (mode == IKDisableBackup::IncrementalBackup)
        return;
    // For a timed edition this stores EnableIncBackup 0, EnableBackup 1 and EnableTimeBackup 1.
    // Otherwise the time backup gets 0 and the interval is not touched.
    const bool isTimed = mode == IKDisableBackup::TimedBackup;
    _zav_RegSetValue(RootCommon, SuiteKey, u"EnableBackup", u"1");
    _zav_RegSetValue(RootCommon, SuiteKey, u"EnableTimeBackup", isTimed ? u"1" : u"0");
    const int minutes = zrt::auth::getIntInfo(QStringLiteral("Support/TimeBackupInterval"));
    if (isTimed && minutes > 0)
        _zav_RegSetValue(RootCommon, SuiteKey, u"TimeBackupInterval", wstr(QString::number(minutes)));
}

/// Where other programs of the suite run this one, people set backups once for all. What nobody set yet begins with what
/// holds here.
void KVApplication::syncBackupSettings()
{
    if (!s_isFrameworkHosted)
        return;
    // True just when a value was found; an empty one counts as found, too.
    const auto textOf = [](const WCHAR *name, QString *text) {
        zbase::tv_bstr found;
        const HRESULT hr = _zav_RegQueryValue(RootCommon, SuiteKey, name, found.put());
        *text = found.toQString();
        return hr == S_OK;
    };
    QString text;
    // Has to run before the loop, which takes over the values it stores.
    beginWithBackupMode();
    for (const auto &own : kSuiteSettings) {
        if (textOf(own.name, &text))
            m_settings->SetValue(own.id, text.toInt());
        else
            _zav_RegSetValue(RootCommon, SuiteKey, own.name, wstr(QString::number(m_settings->number(own.id))));
        // Remembered so that writeBackupSettings can tell a change made here from a value that
        // merely came from the suite.
        m_backupSettings[own.id] = m_settings->number(own.id);
    }
    // A shared folder replaces this one unless it is empty or differs in case alone. The folder
    // given up is stored under a name of its own.
    const QString before = m_settings->text(Setting::AutoRecoverFilePath);
    if (!textOf(u"AutoRecoverFilePath", &text)) {
        _zav_RegSetValue(RootCommon, SuiteKey, u"AutoRecoverFilePath", wstr(before));
    } else if (!text.isEmpty() && text.compare(before, Qt::CaseInsensitive)) {
        if (!before.isEmpty())
            _zav_RegSetValue(RootCommon, SuiteKey, u"VynOldAutoRecoverFilePath", wstr(before));
        m_settings->setText(Setting::AutoRecoverFilePath, text);
    }
    // If the folder is still empty here, setUpSettings fills it afterwards. It then differs from
    // this copy, and the first save shares it.
    m_backupFolder = m_settings->text(Setting::AutoRecoverFilePath);
    constexpr int NotForVyn = 4;
    // The value is a set of bits: 6 & 4 is 4 and turns the setting off, while 3 & 4 is 0 and
    // leaves it.
    if (_zav_RegQueryValueI(RootCommon, SuiteKey, u"IncBackupAvailable", 0) & NotForVyn)
        m_settings->SetValue(Setting::IncBackupAvailable, 0);
}

/// Only what was set here: the other programs may have stored something meanwhile.
void KVApplication::writeBackupSettings()
{
    if (!s_isFrameworkHosted)
        return;
    for (const auto &own : kSuiteSettings) {
        // An interval changed to 25 is written because it differs from the remembered one.
        // Untouched rows are skipped, so newer values of other programs survive.
        if (m_settings->number(own.id) != m_backupSettings.value(own.id))
            _zav_RegSetValue(RootCommon, SuiteKey, own.name, wstr(QString::number(m_settings->number(own.id))));
    }
    const QString folder = m_settings->text(Setting::AutoRecoverFilePath);
    if (folder != m_backupFolder)
        _zav_RegSetValue(RootCommon, SuiteKey, u"AutoRecoverFilePath", wstr(folder));
}
