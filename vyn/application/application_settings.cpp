// The user's settings, from the start of the program to its end.
#include "core/base/files.h"
#include "core/runtime/dirs.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "core/text/spelling/spell_checker.h"
#include "vyn/application/application.h"
#include "vyn/application/services/settings.h"
#include "vyn/model/text/text_environment.h"
#include "vyn/view/controls/view_options.h"

static constexpr const WCHAR *Subkey = u"Application Settings";

void KVApplication::setUpSettings()
{
    m_settings.attach(zbase::KComObject<ZavSettings>::create());
    // Unless the edition decides otherwise, work is backed up while people do it.
    const int mode = zrt::auth::getIntInfo(QStringLiteral("support/DefaultBackupMode"));
    const bool isKnown = mode >= NoTimedBackup && mode <= IncrementalBackup;
    m_settings->SetValue(Setting::EnableIncBackup, !isKnown || mode == IncrementalBackup);
    m_settings->SetValue(Setting::AutoSave, mode == TimedBackup);
    m_settings->LoadFromRegistry(RootVyn, Subkey);

    if (m_settings->text(Setting::DefaultFileLocation).isEmpty())
        m_settings->setText(Setting::DefaultFileLocation, zrt::dirs::documents());
    if (m_settings->text(Setting::AutoRecoverFilePath).isEmpty())
        m_settings->setText(Setting::AutoRecoverFilePath, autoRecoverFolder());
    // Both panes would open beside a new slide.
    if (m_settings->number(Setting::ShowLayoutTaskpaneWhenInsertSlide)
        && m_settings->number(Setting::ShowOnlineTemplateTaskPaneWhenInsertSlide))
        m_settings->SetValue(Setting::ShowOnlineTemplateTaskPaneWhenInsertSlide, 0);
    m_settings->SetNotifyReceiver(this, nullptr);
    OnSettingChanged(0);
}

void KVApplication::OnSettingChanged(uint32_t)
{
    ViewOptions &options = ViewOptions::get();
    options.showGrid = m_settings->number(Setting::ShowGridLine);
    options.snapToGrid = m_settings->number(Setting::SnapToGrid);
    options.showGuides = m_settings->number(Setting::ShowGuideLine);
    options.shapesFollowGuides = m_settings->number(Setting::ObjectFollowGuideLine);
    options.smartGuides = m_settings->number(Setting::ShowSmartGuideLines);
    KTextEnv::setAutoFit(m_settings->number(Setting::AutoFitTitleText), m_settings->number(Setting::AutoFitBodyText));
    SpellChecker::instance()->setRules({ m_settings->number(Setting::SplChkWhileTyping) > 0,
        m_settings->number(Setting::SplChkIgnoreUppercase) > 0, m_settings->number(Setting::SplChkIgnoreMixedDigits) > 0 });
}

/// Only what changed: other runs of the program may have stored something meanwhile.
void KVApplication::saveSettings()
{
    m_settings->SaveModified(RootVyn, Subkey);
}
