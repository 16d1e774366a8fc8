/*
 * Packs a presentation and the files it leads to into a new folder, a zip file or both. Two
 * commands first see to it that the presentation is saved and then run the same dialog, which
 * lists the linked files and the media found or missing at the chosen location. OK checks the name
 * and the place, hands the ticked files to a background job and closes the dialog. The end of the
 * job is therefore told from the application, without the dialog. In the list the linked files
 * come first and the media from index m_linked on, and several methods rely on that order.
 */
#include "vyn/ui/dialogs/export/package_dialog.h"

#include "core/app/command/command.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/runtime/name_list.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/output/package.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QUrl>

#include <algorithm>

namespace {

class KxPackageBaseCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        // The order matters: the slides may only be asked for once there is a presentation. One
        // without a first slide has nothing to pack.
        setEnabled(selection::presentation() && selection::presentation()->slides()->item(0) && selection::mayChange() && !isDisableByIdMso());
    }

protected:
    // Both commands come here and differ only in archiveOnly. The dialog is reached only with a
    // presentation that has a file and no unsaved changes.
    void package(bool archiveOnly)
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (!presentation)
            return;
        // The package holds what stands in the file.
        const QString question = QCoreApplication::translate(
            "KxPackageBaseCommand", "The file was not saved. Please save the file before the packaging operation.");
        if (!presentation->hasFile()) {
            // Whoever looked for a place for the file just now starts anew.
            if (presentation->application()->showMessageBox(question, BoxOkCancel | BoxWarning) == AnswerOk)
                saveByUser(presentation);
            return;
        }
        // A presentation with a file is saved without a question. If that fails or is given up, no
        // package is made, as it would hold an older state.
        if (!presentation->isSaved() && saveByUser(presentation) != S_OK)
            return;
        // The command's address only serves as a mark: dialogUserdataChanged() compares it with
        // null and never uses the object behind it.
        runDialog(KxPackgeDlg::Id, static_cast<IKPresentationInfo *>(presentation), archiveOnly ? this : nullptr);
    }
};

class KxPackgeCommand : public KxPackageBaseCommand {
public:
    using KxPackageBaseCommand::KxPackageBaseCommand;
    void onTriggered() override { package(false); }
};
class KxPackgeToZipCommand : public KxPackageBaseCommand {
public:
    using KxPackageBaseCommand::KxPackageBaseCommand;
    void onTriggered() override { package(true); }
};
const KCommandRegistration<KxPackgeCommand, KxMainWindow> s_folder(u"KxPackgeCommand");
const KCommandRegistration<KxPackgeToZipCommand, KxMainWindow> s_archive(u"KxPackgeToZipCommand");

}

KxPackgeDlg::KxPackgeDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_nameLabel(new QLabel(tr("Folder &name:"), this))
    , m_name(new QLineEdit(this))
    , m_location(new QLineEdit(this))
    , m_archive(new QCheckBox(tr("&Also packaged as compressed file"), this))
    , m_filesLabel(new QLabel(this))
    , m_files(new QListWidget(this))
{
    setWindowTitle(tr("Presentation Package"));
    setWndClassName(this, "KxPackgeDlg");
    m_name->setObjectName(QStringLiteral("leFolderName"));
    m_location->setObjectName(QStringLiteral("leLocation"));
    m_files->setObjectName(QStringLiteral("linkedFiles"));
    m_files->setFixedHeight(140);
    m_files->setTextElideMode(Qt::ElideMiddle);
    m_filesLabel->setBuddy(m_files);
    m_archive->setObjectName(QStringLiteral("cbCompressFile"));
    auto *locationLabel = new QLabel(tr("&Location:"), this);
    m_nameLabel->setBuddy(m_name);
    locationLabel->setBuddy(m_location);
    m_name->setMinimumWidth(320);
    auto *browse = new QPushButton(tr("&Browse..."), this);
    // Keeps Enter in a text field for OK instead of opening the folder chooser.
    browse->setAutoDefault(false);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *grid = new QGridLayout(this);
    // The window follows its size hint, so it shrinks and grows when showLostMedia() hides or
    // shows the list.
    grid->setSizeConstraint(QLayout::SetFixedSize);
    grid->addWidget(new QLabel(tr("Package into specified folder:"), this), 0, 0, 1, 3);
    grid->addWidget(m_nameLabel, 1, 0);
    grid->addWidget(m_name, 1, 1);
    grid->addWidget(locationLabel, 2, 0);
    grid->addWidget(m_location, 2, 1);
    grid->addWidget(browse, 2, 2);
    grid->addWidget(m_archive, 3, 0, 1, 2);
    grid->addWidget(m_filesLabel, 4, 0, 1, 3);
    grid->addWidget(m_files, 5, 0, 1, 3);
    grid->addWidget(buttons, 6, 0, 1, 3);
    // OK only needs both fields filled here. Whether the name is allowed and the folder exists is
    // checked when OK is pressed, in isNameFree().
    const auto check = [this, buttons] {
        buttons->button(QDialogButtonBox::Ok)->setEnabled(!m_name->text().isEmpty() && !m_location->text().isEmpty());
    };
    connect(m_name, &QLineEdit::textChanged, this, check);
    connect(m_location, &QLineEdit::textChanged, this, check);
    // Media are looked for in the location, so each change of it, typed or browsed, builds that
    // part of the list anew.
    connect(m_location, &QLineEdit::textChanged, this, &KxPackgeDlg::showLostMedia);
    connect(m_files, &QListWidget::itemChanged, this, &KxPackgeDlg::countFiles);
    connect(browse, &QPushButton::clicked, this, [this] {
        const QString chosen = QFileDialog::getExistingDirectory(this, tr("Location"), m_location->text());
        // The chooser answers with an empty string when it is cancelled; the location then stays.
        if (!chosen.isEmpty())
            m_location->setText(QDir::toNativeSeparators(chosen));
    });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxPackgeDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HRESULT KxPackgeDlg::dialogUpdate()
{
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    // A presentation that was never saved has neither a folder nor a name to propose.
    if (!m_presentation || !m_presentation->hasFile())
        return E_FAIL;
    const QFileInfo file(m_presentation->fullPath());
    m_location->setText(QDir::toNativeSeparators(file.absolutePath()));
    // Only the last suffix goes: talk.v2.pptx gives talk.v2.
    m_name->setText(file.completeBaseName());
    m_name->selectAll();
    // Setting the location above may already have run showLostMedia() through its signal. Clearing
    // afterwards removes those rows, so that the linked files come first.
    m_files->clear();
    QVector<LinkedFile> linked = linkedFiles(m_presentation.get());
    // Nobody should have to look for them among all that a stranger's may lead to.
    std::stable_partition(linked.begin(), linked.end(), [](const LinkedFile &file) { return file.belongs; });
    for (const LinkedFile &file : linked)
        addFile(file);
    // Taken before any media are added: from this index on, rows are replaced whenever the
    // location changes.
    m_linked = m_files->count();
    // Has to be called even though the location has a signal for it: the signal does not come when
    // the text stays the same, and the rows were cleared since.
    showLostMedia();
    return S_OK;
}

void KxPackgeDlg::addFile(const LinkedFile &file)
{
    const QSignalBlocker uncounted(m_files); // thousands would be counted each time
    auto *row = new QListWidgetItem(QDir::toNativeSeparators(file.path), m_files);
    row->setToolTip(row->text());
    // accept() reads the path from here, as the visible text has the separators of the platform.
    row->setData(Qt::UserRole, file.path);
    row->setCheckState(file.belongs ? Qt::Checked : Qt::Unchecked);
}

void KxPackgeDlg::showLostMedia()
{
    // The rows behind move up, so the index stays the same until none is left. takeItem() hands
    // the row over, hence the delete. Linked files and their ticks are not touched.
    while (m_files->count() > m_linked)
        delete m_files->takeItem(m_linked);
    for (const LinkedFile &file : foundMedia(m_presentation.get(), m_location->text()))
        addFile(file);
    for (const QString &name : missingMedia(m_presentation.get(), m_location->text())) {
        auto *row = new QListWidgetItem(tr("%1 (missing)").arg(name), m_files);
        // Without flags the row is grey and cannot be ticked. It also never gets a check state and
        // so counts as unticked, which keeps it out of the request in accept().
        row->setFlags(Qt::NoItemFlags);
    }
    m_files->setVisible(m_files->count());
    m_filesLabel->setVisible(m_files->count());
    // addFile() blocks the signal of the list, so the count has to be brought up to date here.
    countFiles();
}

/// Lessons without a tick may be out of sight below many photos.
void KxPackgeDlg::countFiles()
{
    int all = 0, along = 0;
    for (int i = 0; i < m_files->count(); ++i) {
        // Rows of missing media have no flags and are left out. With three files, two of them
        // ticked, and one missing film, the label says 2 of 3.
        all += m_files->item(i)->flags() != Qt::NoItemFlags;
        along += m_files->item(i)->checkState() == Qt::Checked;
    }
    m_filesLabel->setText(tr("&Files that the presentation leads to; those ticked go along (%1 of %2):").arg(along).arg(all));
}

void KxPackgeDlg::dialogUserdataChanged()
{
    m_archiveOnly = userData() != nullptr;
    // A tick in the hidden box does no harm: wherever it is read, m_archiveOnly is asked first.
    m_archive->setVisible(!m_archiveOnly);
    m_nameLabel->setText(m_archiveOnly ? tr("Zip file &name:") : tr("Folder &name:"));
}

// The answer is false in every case, so that a check can complain and fail in one statement. The
// field gets the focus after the message is closed, with its text selected for typing over.
bool KxPackgeDlg::complain(const QString &text, QLineEdit *where)
{
    zMessageBox(this, text, windowTitle(), BoxWarning);
    where->setFocus();
    where->selectAll();
    return false;
}

bool KxPackgeDlg::isNameFree()
{
    // These are the characters that Windows forbids in file names. They are refused on every
    // platform, and without slashes the name can't lead out of the chosen location. The names .
    // and .. are refused as they mean folders that exist already.
    static const QString forbidden = QStringLiteral("\\/:*?\"<>|");
    const QString name = m_name->text();
    if (std::any_of(name.begin(), name.end(), [](QChar c) { return forbidden.contains(c); }) || name == QLatin1String("..")
        || name == QLatin1String("."))
        return complain(tr("File name contains illegal characters."), m_name);
    const QDir location(m_location->text());
    if (!location.exists()) {
        // The message comes first, while the wrong folder can still be seen. Then the
        // presentation's own folder is put back, which also renews the list of media.
        complain(tr("Specified directory does not exist. Please specify another directory."), m_location);
        m_location->setText(QDir::toNativeSeparators(QFileInfo(m_presentation->fullPath()).absolutePath()));
        return false;
    }
    const bool archive = m_archiveOnly || m_archive->isChecked();
    // Only names that will be made have to be free. For talk as an archive only, a folder talk is
    // no obstacle but talk.zip is; with both wanted, either one is.
    if ((!m_archiveOnly && location.exists(name)) || (archive && location.exists(name + QLatin1String(".zip"))))
        return complain(tr("File or folder with specified name already exists. Please specify another name."), m_name);
    return true;
}

void KxPackgeDlg::accept()
{
    if (!isNameFree())
        return;
    // The two flags say whether a folder and whether an archive is wanted. At least one is true,
    // since the first is false only for an archive alone, which sets the second.
    PackageRequest request { m_location->text(), m_name->text(), !m_archiveOnly, m_archiveOnly || m_archive->isChecked(), {} };
    for (int i = 0; i < m_files->count(); ++i) {
        if (m_files->item(i)->checkState() == Qt::Checked)
            request.files += m_files->item(i)->data(Qt::UserRole).toString();
    }
    // Asked now and kept for the message at the end, by which time the presentation may have been
    // changed or closed.
    const QStringList missing = missingMedia(m_presentation.get(), request.location);
    QString problem;
    const CopyJob *job = startPackage(m_presentation.get(), request, &problem);
    // Without a job nothing will report an end, so the reason is shown here and the dialog stays
    // open for another try.
    if (!job) {
        complain(problem, m_location);
        return;
    }
    const bool isArchive = m_archiveOnly;
    // The job may finish long after the dialog is gone. So the receiver is the application, and
    // the function holds copies of all it needs instead of this dialog.
    connect(job, &CopyJob::finished, qApp, [path = job->path(), isArchive, missing](const QString &failure, bool isCancelled) {
        if (!failure.isEmpty())
            return tellOutputFailure(failure);
        // A cancelled job ends without a word. Success is not told at once but left to the
        // scheduler, as people may be busy with something else by then.
        if (!isCancelled)
            KIOScheduler::whenCalm(qApp, {}, [path, isArchive, missing] { tellPackage(path, isArchive, missing); });
    });
    KxShellDialog::accept();
}

void KxPackgeDlg::tellPackage(const QString &path, bool isArchive, const QStringList &missing)
{
    // The captions for the two buttons, in order: the first is answered with AnswerOk and opens
    // the folder or archive, the second only closes the message.
    const QStringList texts = { isArchive ? tr("Open the compressed file") : tr("Open the folder"), tr("Close") };
    QString names;
    // Each name brings its own line break in front, and mid(1) below takes the first one off:
    // a.mp4 and b.mp3 become two lines with no empty one above them.
    for (const QString &name : missing)
        names += withNames(QStringLiteral("\n%1"), { name });
    const QString text = missing.isEmpty() ? tr("File package has been completed, you can carry out other operations.")
                                           : tr("The package is made, but these films and sounds are missing and won't play:\n%1").arg(names.mid(1));
    if (zMessageBox(nullptr, text, tr("Package has been completed"), BoxOkCancel | (missing.isEmpty() ? BoxInformation : BoxWarning) | BoxSecondDefault | BoxUnexpected, texts)
        == AnswerOk)
        Gate::openOwn(QUrl::fromLocalFile(path));
}
