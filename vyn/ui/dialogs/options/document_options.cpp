// Backups, printing, spelling, passwords and macros.
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/base/strings.h"
#include "core/layer/document_rights.h"
#include "core/runtime/downloads.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/backup/cloud_backup.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/output/print_usage.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/services/options.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/ui/dialogs/document/password_fields.h"
#include "vyn/ui/dialogs/macros/security_fields.h"
#include "vyn/ui/dialogs/options/folder_field.h"
#include "vyn/ui/dialogs/options/options_page.h"

#include <QFormLayout>
#include <QSpinBox>
#include <QUrl>

namespace {

KVApplication *program()
{
    return KVApplication::getInstance();
}

QRadioButton *radio(const char *name, const QString &text)
{
    auto *button = new QRadioButton(text);
    button->setObjectName(QLatin1String(name));
    return button;
}

// The stretch takes the spare width, so the widgets stay together at the left.
QHBoxLayout *row(std::initializer_list<QWidget *> widgets)
{
    auto *layout = new QHBoxLayout;
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    layout->addStretch();
    return layout;
}

// Settings for local and cloud backup. The constructor only builds and connects; load() fills the
// widgets from the settings and the application, findFaults() checks the folder and the days, and
// apply() writes everything back.
class BackupOptions final : public OptionsPage {
public:
    BackupOptions()
    {
        constexpr int LongestInterval = 720;
        addGroup(tr("Local backup"), "groupBox_5");
        addRows({ { "cbbtn_as_first", "Create &backup files on first save", Setting::GenBackupFile } });
        m_backsUp = addCheck("cbbtn_enableBackup", tr("Enable &timing backup"));
        // One widget around all modes lets a single setEnabled() switch them together. It also
        // makes the three radio buttons siblings, which is what lets Qt keep just one of them
        // checked.
        m_modes = new QWidget;
        m_smart = radio("rbSmartBackup", tr("&Smart Backup"));
        m_smart->setToolTip(tr("Whenever you pause"));
        m_soon = radio("cbIncBackup", tr("I&ncrement Backup"));
        m_soon->setToolTip(tr("Soon after each change"));
        m_timed = radio("cbbtn_timer", tr("Fix &interval"));
        m_minutes = new KxHexSpinBox;
        m_minutes->setObjectName(QStringLiteral("spinBox_time"));
        m_minutes->setRange(1, LongestInterval);
        auto *modes = new QVBoxLayout(m_modes);
        modes->setContentsMargins(px(20), 0, 0, 0);
        modes->addWidget(new QLabel(tr("Backup mode:")));
        modes->addWidget(m_smart);
        modes->addLayout(row({ m_timed, m_minutes, new QLabel(tr("minutes")) }));
        modes->addWidget(m_soon);
        group()->addWidget(m_modes);
        m_folder = new KFolderField("ledtAutoRecoverFileLocation", tr("F&older:"));
        auto *open = new QPushButton(tr("View &local backup"));
        m_folder->row()->addWidget(open);
        group()->addWidget(m_folder);

        addGroup(tr("Keep files cache"), "zkeepbackup");
        m_days = new KxHexSpinBox;
        m_days->setObjectName(QStringLiteral("ceKeepCacheDays"));
        // Starts at 1, so 1 to 6 can be entered; findFaults() is what turns them down.
        m_days->setRange(1, MostDays);
        // The numbers in this text are written out, so they have to be changed together with
        // LeastDays and MostDays.
        group()->addLayout(row({ new QLabel(tr("Keep cache for")), m_days, new QLabel(tr("days (Range 7-120)")) }));
        auto *clear = new QPushButton(tr("&Clear local backup cache"));
        clear->setObjectName(QStringLiteral("btnClearLocalBackupCacheFiles"));
        group()->addWidget(clear, 0, Qt::AlignLeft);

        addGroup(tr("Cloud backup"), "widget_autoRoaming");
        m_cloud = addCheck("AutoRoamingCheckboxDisabled_3", tr("&Enable Cloud backup"));
        auto *see = new QPushButton(tr("View Clo&ud backup"));
        group()->addWidget(see, 0, Qt::AlignLeft);

        // Connected to clicked, which setChecked() doesn't emit, so load() never brings up the
        // warning.
        connect(m_cloud, &QCheckBox::clicked, this, [this](bool on) {
            if (on && zrt::product::isSupported(QStringLiteral("AutoBackupTip")))
                zMessageBox(this, tr("Please do not upload secret files to Cloud."), {}, BoxWarning);
        });
        connect(see, &QPushButton::clicked, this, [] { Gate::openOwn(cloudPage()); });
        // Opens the folder that stands in the field now, whether it has been applied or not.
        connect(open, &QPushButton::clicked, this, [this] { Gate::openOwn(QUrl::fromLocalFile(m_folder->edit()->text())); });
        connect(clear, &QPushButton::clicked, this, &BackupOptions::clearBackups);
        connect(m_backsUp, &QCheckBox::toggled, m_modes, &QWidget::setEnabled);
        connect(m_timed, &QRadioButton::toggled, m_minutes, &QWidget::setEnabled);
    }
    void load() override
    {
        OptionsPage::load();
        IKSettings *settings = program()->settings();
        const bool isChoice = zrt::product::isSupported(QStringLiteral("EnableBackupSwitch"));
        m_backsUp->setVisible(isChoice);
        // Where the switch isn't supported the box is hidden but checked, so the modes stay usable
        // and apply() stores backup as enabled.
        m_backsUp->setChecked(!isChoice || settings->number(Setting::EnableBackUp));
        // A mode that is neither incremental nor timed is shown as Smart, and the next apply()
        // stores it as Smart.
        const int mode = program()->getBackupMode();
        (mode == IKDisableBackup::IncrementalBackup ? m_soon : mode == IKDisableBackup::TimedBackup ? m_timed : m_smart)->setChecked(true);
        // The spin boxes pull stored values into their range: 0 minutes shows as 1, and 200 days
        // show as 120. A stored 3 days stays 3 and is reported by findFaults().
        m_minutes->setValue(settings->number(Setting::AutoSaveTimeCycle));
        m_days->setValue(settings->number(Setting::BackupKeepCacheDays));
        m_folder->edit()->setText(program()->autoRecoverFolder());
        m_cloud->setChecked(backup::isCopiedToCloud());
        // Without an address for the cloud page the widget around the box is hidden, not just the
        // box.
        m_cloud->parentWidget()->setVisible(!cloudPage().isEmpty());
        // toggled comes only when a state changes. A box that starts unchecked and is set to
        // unchecked emits nothing, so both states are set here by hand.
        m_modes->setEnabled(m_backsUp->isChecked());
        m_minutes->setEnabled(m_timed->isChecked());
    }
    void findFaults(IDlgError &errors) override
    {
        m_folder->findFaults(errors, tr("The directory \"%1\" is not valid."));
        // The old error goes first, so that a corrected number loses its mark. 6 is then reported
        // and 7 is not; more than 120 can't occur, as the spin box stops there.
        errors.removeError(m_days);
        if (m_days->value() < LeastDays)
            errors.addError(m_days, tr("Keep backup cache file days must be between %1 and %2!").arg(LeastDays).arg(MostDays));
    }
    void apply() override
    {
        OptionsPage::apply();
        program()->settings()->SetValue(Setting::EnableBackUp, m_backsUp->isChecked());
        program()->settings()->SetValue(Setting::BackupKeepCacheDays, m_days->value());
        backup::setCopiedToCloud(m_cloud->isChecked());
        // The minutes are passed along in each mode, not just with the fixed interval.
        program()->setBackupMode(m_soon->isChecked() ? IKDisableBackup::IncrementalBackup
                : m_timed->isChecked()               ? IKDisableBackup::TimedBackup
                                                     : IKDisableBackup::SmartBackup,
            m_minutes->value());
        // The path is written only when it differs from the folder in use, so applying other
        // changes leaves it alone.
        if (m_folder->edit()->text() != program()->autoRecoverFolder())
            program()->options()->put_AutoRecoverFilePath(zbase::tv_bstr(m_folder->edit()->text()).get());
    }

private:
    static constexpr int LeastDays = 7, MostDays = 120;
    static QUrl cloudPage() { return KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("backup")); }
    // Takes effect as soon as the question is answered with OK, without waiting for apply(). It
    // goes by backup::folders(), not by the text in the folder field.
    void clearBackups()
    {
        const QString question = tr("This will delete all backup files in your computer. Sure to delete ?");
        if (zMessageBox(this, question, tr("Clear Local Backup Cache"), BoxOkCancel | BoxWarning) != AnswerOk)
            return;
        for (const QString &folder : backup::folders())
            backup::clearAll(folder);
    }

    QCheckBox *m_backsUp, *m_cloud;
    QWidget *m_modes;
    QRadioButton *m_smart, *m_soon, *m_timed;
    QSpinBox *m_minutes, *m_days;
    KFolderField *m_folder;
};

/// How one presentation is printed until somebody says otherwise.
class PrintOptionsPage final : public OptionsPage {
public:
    // Fetches the options object once, and load() and apply() both work on it. The presentation is
    // used at once, so it can't be null.
    explicit PrintOptionsPage(KVPresentation *presentation)
    {
        presentation->get_PrintOptions(m_options.put());
        // Disables the page as a whole. Qt keeps children of a disabled widget disabled, so the
        // setEnabled() calls further down can't open them again.
        setEnabled(mayDo(presentation, RightPrint));
        addGroup(tr("Default print setting for this document"), "line_print");
        m_recent = radio("rdbtn_recent_sett", tr("Use the most &recently print settings"));
        m_own = radio("rdbtn_new_sett", tr("Use the following &print settings:"));
        group()->addWidget(m_recent);
        group()->addWidget(m_own);
        m_settings = new QWidget;
        m_settings->setObjectName(QStringLiteral("widget_print"));
        auto *form = new QFormLayout(m_settings);
        form->setContentsMargins(px(26), 0, 0, 0);
        m_what = new KComboBoxEx;
        m_what->setObjectName(QStringLiteral("cmb_print_comtent"));
        // The order is part of the stored format, which is the index plus one: three slides per
        // page has index 2 and is stored as 3. The list in noteChanges() follows the same order,
        // and the outline has to stay last for the handler below.
        m_what->addItems({ tr("Slides"), tr("Handouts(2 slides per page)"), tr("Handouts(3 slides per page)"), tr("Handouts(6 slides per page)"),
            tr("Notes pages"), tr("Outline view") });
        m_color = new KComboBoxEx;
        m_color->setObjectName(QStringLiteral("cmb_print_color"));
        // Stored as index plus one as well, so these are 1, 2 and 3.
        m_color->addItems({ tr("Color"), tr("Grayscale"), tr("Pure black and white") });
        // Adds its row when it is called, so the order of the calls is the order on the page. The
        // empty label lines the box up with the fields.
        const auto check = [&](const char *name, const QString &text) {
            auto *box = new QCheckBox(text);
            box->setObjectName(QLatin1String(name));
            form->addRow(QString(), box);
            return box;
        };
        form->addRow(tr("Print &what:"), m_what);
        form->addRow(tr("&Color/Grayscale:"), m_color);
        m_frame = check("cbbtn_print_frame", tr("Fra&me slides"));
        m_hidden = check("cbbtn_print_hide", tr("Print &hidden slides"));
        m_fit = check("cbbtn_print_scaleToFitPaper", tr("Print scale to &fit paper"));
        m_fit->setToolTip(tr("When checked, the slideshow will make full use of the margins of the\npaper when printing, and the printing area will be enlarged."));
        group()->addWidget(m_settings);
        addGroup(tr("print options"));
        m_dialog = addCheck("cbbtn_print_options_showprintsettingsdialog", tr("&show the print settings dialog"));
        connect(m_own, &QRadioButton::toggled, m_settings, &QWidget::setEnabled);
        // Choosing the outline clears the frame box as well as disabling it. Going back to slides
        // enables the box but leaves it unchecked, since the earlier state isn't kept.
        connect(m_what, qOverload<int>(&QComboBox::currentIndexChanged), m_frame, [this](int what) {
            const bool isOutline = what == m_what->count() - 1;
            m_frame->setEnabled(!isOutline);
            m_frame->setChecked(m_frame->isChecked() && !isOutline);
        });
        // Has to follow the creation of the widgets, as it connects to them through the members
        // set above.
        noteChanges();
    }
    void load() override
    {
        oldapi::ZavTriState frame {}, hidden {}, fit {};
        // 1 stands for the first entry, which is what shows if a getter leaves its variable alone.
        int32_t what = 1, color = 1;
        m_options->get_OutputType(&what);
        m_options->get_PrintColorType(&color);
        m_options->get_FrameSlides(&frame);
        m_options->get_PrintHiddenSlides(&hidden);
        m_options->get_FitToPage(&fit);
        // With six entries, 6 selects index 5, while 7 selects nothing and apply() then skips the
        // type.
        m_what->setCurrentIndex(what <= m_what->count() ? what - 1 : -1); // others stay as they are
        m_color->setCurrentIndex(color - 1);
        // Comes after the index, whose handler clears this box for the outline. The other way
        // round, a stored frame setting would be lost on loading and then overwritten by apply().
        m_frame->setChecked(frame);
        m_hidden->setChecked(hidden);
        m_fit->setChecked(fit);
        m_fit->setVisible(program()->settings()->number(Setting::PrintCompatibleMso)); // else printing never looks at it
        (m_options.query<IKPrintOptionsInfo>()->GetKeepFlag() ? m_recent : m_own)->setChecked(true);
        // Needed when m_recent is the one checked: m_own was never on, so it emits no toggled and
        // the settings would stay enabled.
        m_settings->setEnabled(m_own->isChecked());
        // Read from the application's settings and not from m_options, so this box isn't tied to
        // the one presentation.
        m_dialog->setChecked(_zav_RegQueryValueI(RootVyn, u"Application Settings", ShowPrintDialogKey, 0));
    }
    void apply() override
    {
        // In Automation true is -1, so a checked box gives -1 and an unchecked one 0.
        const auto triState = [](const QCheckBox *box) { return oldapi::ZavTriState(-int(box->isChecked())); };
        m_options.query<IKPrintOptionsInfo>()->SetKeepFlag(m_recent->isChecked());
        // With the recent settings chosen, only the keep flag is written, and the values stored in
        // the presentation stay as they were.
        if (m_own->isChecked()) {
            // Without a selection the index is -1, and writing it would replace a type this list
            // doesn't know with 0.
            if (m_what->currentIndex() >= 0)
                m_options->put_OutputType(m_what->currentIndex() + 1);
            m_options->put_PrintColorType(m_color->currentIndex() + 1);
            m_options->put_FrameSlides(triState(m_frame));
            m_options->put_PrintHiddenSlides(triState(m_hidden));
            m_options->put_FitToPage(triState(m_fit));
        }
        // The exchange empties the list, so a second apply() doesn't send the same presses again.
        // Presses that are never applied are not sent.
        for (const auto &[control, choice] : std::exchange(m_changes, {}))
            KPrintInfoCollectHelper::sendPrintInfoCollect(control, choice);
        _zav_RegSetValueI(RootVyn, u"Application Settings", ShowPrintDialogKey, m_dialog->isChecked());
    }

private:
    /// What people press here, back and forth, for the operation log.
    void noteChanges()
    {
        // Both lists are indexed by the position in their combo box, so an entry added there needs
        // one here, or the index runs past the end. Being static, they can be used in the lambdas
        // without a capture.
        static constexpr const char *whats[] = { "ppt", "handout_2", "handout_3", "handout_6", "remark", "outline" },
                                    *colors[] = { "color", "grayscale", "blackwhite" };
        // clicked and activated come from the user alone, so what load() sets is not noted.
        for (QRadioButton *button : { m_recent, m_own })
            connect(button, &QRadioButton::clicked, this, [=] { m_changes.emplace_back("printsetting", button == m_recent ? "recent" : "new"); });
        connect(m_what, qOverload<int>(&QComboBox::activated), this, [this](int index) { m_changes.emplace_back("printcontent", whats[index]); });
        connect(m_color, qOverload<int>(&QComboBox::activated), this, [this](int index) { m_changes.emplace_back("printcolor", colors[index]); });
        // The name is copied by an init capture, because a structured binding can't be captured by
        // its plain name before C++20.
        for (const auto &[box, name] : { std::pair(m_frame, "drawline"), { m_hidden, "hideppt" }, { m_fit, "marginadjust" } })
            connect(box, &QCheckBox::clicked, this, [this, name = name](bool on) { m_changes.emplace_back(name, on ? "1" : "0"); });
    }

    // Bare pointers are enough here, since each text that goes in is a string literal.
    std::vector<std::pair<const char *, const char *>> m_changes;
    zbase::tv_stdptr<vynoldapi::PrintOptions> m_options;
    QRadioButton *m_recent, *m_own;
    QWidget *m_settings;
    KComboBoxEx *m_what, *m_color;
    QCheckBox *m_frame, *m_hidden, *m_fit, *m_dialog;
};

// Has no load() or apply() of its own; the four boxes are left to OptionsPage, which gets them
// with their settings through addRows().
class SpellingOptions final : public OptionsPage {
public:
    SpellingOptions()
    {
        addGroup(tr("Spell Check"));
        addRows({ { "cbbtn_typing", "Mark misspelled words while &typing", Setting::SplChkWhileTyping },
            { "cbbtn_all_corr", "A&lways suggest corrections", Setting::SplChkSuggestSpellingCorrections },
            { "cbbtn_ignor_case", "Ignore words in &uppercase", Setting::SplChkIgnoreUppercase },
            { "cbbtn_ignor_num", "Ignore words that contain num&bers", Setting::SplChkIgnoreMixedDigits } });
        auto *lists = new QPushButton(tr("Custom &Dictionaries..."));
        lists->setObjectName(QStringLiteral("btn_dictionary"));
        group()->addWidget(lists, 0, Qt::AlignLeft);
        // The word lists have their own dialog, which opens at once and has nothing to do with
        // this page's apply().
        connect(lists, &QPushButton::clicked, this, [] { runDialog(WordListsDialog, nullptr); });
    }
};

// Passes loading, checking and applying on to the password fields. The base versions of load() and
// apply() aren't called, so rows added here that depend on them would need those calls too.
class SecurityOptions final : public OptionsPage {
public:
    explicit SecurityOptions(KVPresentation *presentation)
        : m_fields(new KPasswordFields(presentation))
    {
        addGroup(tr("Password protection"));
        // The fields are created without a parent; adding them to the group's layout makes them
        // part of the page, which then deletes them.
        group()->addWidget(m_fields);
        setEnabled(mayDo(presentation, RightEdit));
    }
    void load() override { m_fields->load(); }
    void findFaults(IDlgError &errors) override { m_fields->findFaults(errors); }
    void apply() override { m_fields->apply(); }

private:
    KPasswordFields *m_fields;
};

// Passes on apply() alone. Unlike the password page, it gives its fields no call to load() or
// findFaults().
class TrustOptions final : public OptionsPage {
public:
    TrustOptions()
        : m_fields(new KMacroSecurityFields)
    {
        addGroup(tr("Macro Security"));
        group()->addWidget(m_fields);
    }
    void apply() override { m_fields->apply(); }

private:
    KMacroSecurityFields *m_fields;
};

}

// The page classes are local to this file, so these functions are the way to get one. They share
// one signature, even where the presentation isn't used, and return a page without a parent that
// the caller has to take over.
OptionsPage *makeBackupOptions(KVPresentation *)
{
    return new BackupOptions;
}

OptionsPage *makePrintOptions(KVPresentation *presentation)
{
    return new PrintOptionsPage(presentation);
}

OptionsPage *makeSpellingOptions(KVPresentation *)
{
    return new SpellingOptions;
}

OptionsPage *makeSecurityOptions(KVPresentation *presentation)
{
    return new SecurityOptions(presentation);
}

OptionsPage *makeTrustOptions(KVPresentation *)
{
    return new TrustOptions;
}
