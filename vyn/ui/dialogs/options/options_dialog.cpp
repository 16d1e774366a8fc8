#include "vyn/ui/dialogs/options/options_dialog.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "core/runtime/downloads.h"
#include "core/runtime/locale.h"
#include "vyn/application/application.h"
#include "vyn/application/services/options.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/commands/view/view_types.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QCoreApplication>
#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QStackedWidget>
#include <QUrl>
#include <QVBoxLayout>

namespace {

enum Page { ViewPage, EditPage, GeneralPage, BackupPage, SpellingPage };
/// The dialog opens where it was closed.
int s_lastPage = ViewPage;

constexpr int LeastSteps = 3, MostSteps = 150, LongestInterval = 720;

KVApplication *program()
{
    return KVApplication::getInstance();
}

QString read(HRESULT (KVOptions::*get)(BSTR *))
{
    zbase::tv_bstr text;
    (program()->options()->*get)(text.put());
    return text.toQString();
}

QButtonGroup *choice(QBoxLayout *place, const QVector<QPair<int, QString>> &entries)
{
    auto *group = new QButtonGroup(place->parentWidget());
    for (const auto &[id, text] : entries) {
        auto *button = new QRadioButton(text, place->parentWidget());
        group->addButton(button, id);
        place->addWidget(button);
    }
    return group;
}

void check(QButtonGroup *group, int id)
{
    if (QAbstractButton *button = group->button(id))
        button->setChecked(true);
}

}

KxOptionsDlg::KxOptionsDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_list(new QListWidget(this))
    , m_pages(new QStackedWidget(this))
{
    setWindowTitle(tr("Options"));
    setWndClassName(this, "KxOptionsDlg");
    makeViewPage();
    makeEditPage();
    makeGeneralPage();
    makeBackupPage();
    makeSpellingPage();
    makeServicesPage();
    m_list->setFixedWidth(m_list->sizeHintForColumn(0) + px(32));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *row = new QHBoxLayout;
    row->addWidget(m_list);
    row->addWidget(m_pages, 1);
    auto *column = new QVBoxLayout(this);
    column->addLayout(row, 1);
    column->addWidget(buttons);
    connect(m_list, &QListWidget::currentRowChanged, m_pages, &QStackedWidget::setCurrentIndex);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxOptionsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    m_list->setCurrentRow(s_lastPage);
}

int KxOptionsDlg::dialogType() const
{
    return OptionsDialog;
}

// ---- Pages ----

void KxOptionsDlg::addPage(const QString &title)
{
    m_list->addItem(title);
    auto *page = new QWidget(m_pages);
    m_page = new QVBoxLayout(page);
    m_page->addStretch();
    m_pages->addWidget(page);
}

QVBoxLayout *KxOptionsDlg::addGroup(const QString &title)
{
    auto *box = new QGroupBox(title, m_page->parentWidget());
    m_page->insertWidget(m_page->count() - 1, box);
    return m_group = new QVBoxLayout(box);
}

QCheckBox *KxOptionsDlg::addCheck(const char *name, const QString &text, int setting)
{
    auto *box = new QCheckBox(text, m_group->parentWidget());
    box->setObjectName(QLatin1String(name));
    m_group->addWidget(box);
    m_checks.append({ box, setting });
    return box;
}

QLineEdit *KxOptionsDlg::addFolder(const char *name, QVBoxLayout *group, const QString &label)
{
    auto *text = new QLabel(label, this);
    auto *edit = new QLineEdit(this);
    auto *browse = new QPushButton(QStringLiteral("..."), this);
    edit->setObjectName(QLatin1String(name));
    text->setBuddy(edit);
    browse->setFixedWidth(px(28));
    auto *row = new QHBoxLayout;
    row->addWidget(edit, 1);
    row->addWidget(browse);
    group->addWidget(text);
    group->addLayout(row);
    connect(browse, &QPushButton::clicked, this, [this, edit] {
        const QString chosen = QFileDialog::getExistingDirectory(this, tr("Choose a Folder"), edit->text());
        if (!chosen.isEmpty())
            edit->setText(chosen);
    });
    return edit;
}

void KxOptionsDlg::makeViewPage()
{
    addPage(tr("View"));
    addGroup(tr("Show"));
    addCheck("cbbtn_v_ruler", tr("&Vertical ruler"), Setting::ShowRulerVertical);
    addGroup(tr("Thumbnail and outline position"));
    m_side = choice(m_group, { { IKThumbnailWindow::BeforeSlide, tr("Le&ft of slide") },
                                 { IKThumbnailWindow::AfterSlide, tr("&Right of slide") } });
    addGroup(tr("Slide show"));
    addCheck("cbbtn_menu", tr("Show menu on right mouse &click"), Setting::SlideShowRightClickMemu);
    addCheck("cbbtn_black_end", tr("&End with black slide"), Setting::SlideShowBlackSlideEnd);
}

void KxOptionsDlg::makeEditPage()
{
    addPage(tr("Edit"));
    QVBoxLayout *group = addGroup(tr("Editing options"));
    auto *row = new QHBoxLayout;
    auto *label = new QLabel(tr("Max U&ndo/Redo:"), this);
    m_steps = new QSpinBox(this);
    m_steps->setRange(LeastSteps, MostSteps);
    label->setBuddy(m_steps);
    row->addWidget(label);
    row->addWidget(m_steps);
    row->addWidget(new QLabel(tr("steps, in presentations opened from now on"), this));
    row->addStretch();
    group->addLayout(row);
    addGroup(tr("Apply when typing"));
    addCheck("cbbtn_set_indent", tr("Set left and first-indent with &tab and shift+tab"), Setting::TabIndentKey);
}

void KxOptionsDlg::makeGeneralPage()
{
    addPage(tr("General and Save"));
    QVBoxLayout *group = addGroup(tr("Measurement units"));
    auto *row = new QHBoxLayout;
    group->addLayout(row);
    m_unit = choice(row, { { 0, tr("Inches") }, { 1, tr("Centimeters") }, { 2, tr("Millimeters") }, { 3, tr("Points") } });
    row->addStretch();

    group = addGroup(tr("User Information"));
    auto *form = new QFormLayout;
    m_name = new QLineEdit(this);
    m_name->setMaxLength(52);
    m_initials = new QLineEdit(this);
    m_initials->setMaxLength(9);
    form->addRow(tr("&Name:"), m_name);
    form->addRow(tr("Initia&ls:"), m_initials);
    group->addLayout(form);
    m_documents = addFolder("edit_file", addGroup(tr("Save options")), tr("&Default file location:"));
}

void KxOptionsDlg::makeBackupPage()
{
    addPage(tr("Backup Setting"));
    QVBoxLayout *group = addGroup(tr("Local backup"));
    addCheck("cbbtn_as_first", tr("Keep the file as it was before the &first save"), Setting::GenBackupFile);
    m_backsUp = addCheck("cbbtn_enableBackup", tr("Back up &unsaved work"), Setting::EnableBackUp);
    m_modes = new QWidget(this);
    auto *modes = new QVBoxLayout(m_modes);
    modes->setContentsMargins(px(20), 0, 0, 0);
    m_mode = choice(modes, { { IKDisableBackup::IncrementalBackup, tr("&Soon after each change") },
                               { IKDisableBackup::TimedBackup, tr("At fixed &intervals:") } });
    auto *row = new QHBoxLayout;
    m_minutes = new QSpinBox(m_modes);
    m_minutes->setRange(1, LongestInterval);
    m_minutes->setSuffix(tr(" minutes"));
    row->addSpacing(px(20));
    row->addWidget(m_minutes);
    row->addStretch();
    modes->addLayout(row);
    group->addWidget(m_modes);

    m_backups = addFolder("ledtAutoRecoverFileLocation", group, tr("F&older:"));
    auto *open = new QPushButton(tr("View &local backup"), this);
    group->addWidget(open, 0, Qt::AlignLeft);
    m_days = choice(addGroup(tr("Keep files cache")),
        { { 30, tr("Kee&p cache for 30 days") }, { 90, tr("Keep cache for 90 &days") } });
    connect(open, &QPushButton::clicked, this,
        [this] { QDesktopServices::openUrl(QUrl::fromLocalFile(m_backups->text())); });
    connect(m_backsUp, &QCheckBox::toggled, this, &KxOptionsDlg::followBackups);
    connect(m_mode, QOverload<int, bool>::of(&QButtonGroup::idToggled), this, &KxOptionsDlg::followBackups);
}

void KxOptionsDlg::makeSpellingPage()
{
    addPage(tr("Spell Check"));
    addGroup(tr("Spelling"));
    addCheck("cbbtn_typing", tr("Mark misspelled words while &typing"), Setting::SplChkWhileTyping);
    addCheck("cbbtn_all_corr", tr("&Always suggest corrections"), Setting::SplChkSuggestSpellingCorrections);
    addCheck("cbbtn_ignor_case", tr("Ignore words in &uppercase"), Setting::SplChkIgnoreUppercase);
    addCheck("cbbtn_ignor_num", tr("Ignore words that contain num&bers"), Setting::SplChkIgnoreMixedDigits);
    auto *lists = new QPushButton(tr("Custom &Dictionaries..."), this);
    m_group->addWidget(lists, 0, Qt::AlignLeft);
    connect(lists, &QPushButton::clicked, this, [] { runDialog(WordListsDialog, nullptr); });
}

void KxOptionsDlg::makeServicesPage()
{
    addPage(tr("Services"));
    QVBoxLayout *group = addGroup(tr("Addresses of web services"));
    auto *form = new QFormLayout;
    for (const KDomainMgr::Service &service : KDomainMgr::services()) {
        auto *address = new QLineEdit(this);
        auto *sends = new QLabel(QCoreApplication::translate("Services", service.sends), this);
        address->setObjectName(QLatin1String("service_") + QLatin1String(service.name));
        address->setPlaceholderText(QStringLiteral("https://"));
        sends->setWordWrap(true);
        form->addRow(QCoreApplication::translate("Services", service.title), address);
        form->addRow(QString(), sends);
        m_services.append(address);
    }
    group->addLayout(form);
    group->addWidget(new QLabel(tr("What has no address here is not offered, and nothing is sent."), this));
}

void KxOptionsDlg::followBackups()
{
    m_modes->setEnabled(m_backsUp->isChecked());
    m_minutes->setEnabled(m_mode->checkedId() == IKDisableBackup::TimedBackup);
}

// ---- Values ----

HRESULT KxOptionsDlg::dialogUpdate()
{
    if (const auto *page = static_cast<const int *>(userData()))
        m_list->setCurrentRow(qBound(0, *page, m_list->count() - 1));
    IKSettings *settings = program()->settings();
    for (const auto &[box, setting] : qAsConst(m_checks))
        box->setChecked(settings->number(Setting::Id(setting)) > 0);
    check(m_side, program()->getThumbnailAndOutlinePos() == IKThumbnailWindow::AfterSlide ? IKThumbnailWindow::AfterSlide
                                                                                          : IKThumbnailWindow::BeforeSlide);
    check(m_unit, zrt::locale::measurementUnit());
    check(m_mode, settings->number(Setting::EnableIncBackup) || !settings->number(Setting::AutoSave)
            ? IKDisableBackup::IncrementalBackup
            : IKDisableBackup::TimedBackup);
    check(m_days, settings->number(Setting::BackupKeepCacheDays));
    m_steps->setValue(settings->number(Setting::MaxUndoStep));
    m_minutes->setValue(settings->number(Setting::AutoSaveTimeCycle));
    m_name->setText(read(&KVOptions::get_UserName));
    m_initials->setText(read(&KVOptions::get_UserDetail));
    m_documents->setText(settings->text(Setting::DefaultFileLocation));
    m_backups->setText(program()->autoRecoverFolder());
    for (int i = 0; i < m_services.size(); ++i)
        m_services[i]->setText(KDomainMgr::getInstance()->getDomainUrl(QLatin1String(KDomainMgr::services()[size_t(i)].name)));
    followBackups();
    return S_OK;
}

bool KxOptionsDlg::isUsable(QLineEdit *folder, int page)
{
    const QFileInfo info(folder->text());
    if (info.isAbsolute() && info.isDir() && info.isWritable())
        return true;
    m_list->setCurrentRow(page);
    folder->setFocus();
    folder->selectAll();
    zMessageBox(this, tr("The directory \"%1\" is not valid.").arg(folder->text()), {}, BoxOk | BoxWarning);
    return false;
}

void KxOptionsDlg::accept()
{
    if (!isUsable(m_documents, GeneralPage) || !isUsable(m_backups, BackupPage))
        return;
    s_lastPage = m_list->currentRow();
    IKSettings *settings = program()->settings();
    for (const auto &[box, setting] : qAsConst(m_checks))
        settings->SetValue(Setting::Id(setting), box->isChecked());
    settings->SetValue(Setting::MaxUndoStep, m_steps->value());
    settings->setText(Setting::DefaultFileLocation, m_documents->text());
    program()->setThumbnailAndOutlinePos(m_side->checkedId());
    KVOptions *options = program()->options();
    options->put_MeasurementUnit(m_unit->checkedId());
    options->put_UserName(zbase::tv_bstr(m_name->text()).get());
    options->put_UserDetail(zbase::tv_bstr(m_initials->text()).get());
    applyBackups();
    for (int i = 0; i < m_services.size(); ++i)
        KDomainMgr::getInstance()->setDomainUrl(QLatin1String(KDomainMgr::services()[size_t(i)].name), m_services[i]->text());
    program()->firePresentationsChanged();
    KxShellDialog::accept();
}

void KxOptionsDlg::applyBackups()
{
    program()->setBackupMode(m_mode->checkedId(), m_minutes->value());
    program()->options()->put_BackupKeepCacheDays(m_days->checkedId());
    if (m_backups->text() != program()->autoRecoverFolder())
        program()->options()->put_AutoRecoverFilePath(zbase::tv_bstr(m_backups->text()).get());
}
