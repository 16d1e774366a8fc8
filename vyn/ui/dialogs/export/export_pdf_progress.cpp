/*
 * Shows the progress of an export to PDF or OFD and what came of it. The user data becomes
 * m_request in prepare, the first show event queues exportToPDF, and the signals of the job drive
 * the bar and the text until finishExport. If document rights were asked for, the file then goes
 * through a protecting step; either way showResult ends the run. After a PDF succeeds, a countdown
 * opens the file unless the dialog closes itself first. m_cancelled and m_finished decide what
 * closing the window means at each point.
 */
#include "vyn/ui/dialogs/export/export_pdf_progress.h"

#include "core/app/dialog/message_box.h"
#include "core/app/speech/speech.h"
#include "core/app/style/style.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/services/document_rights.h"

#include <QFileInfo>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QUrl>
#include <QVBoxLayout>

// m_openText keeps the plain caption, because the countdown appends the seconds to the button's
// text and openIt has to restore it.
KxExportToPDFProgressDlg::KxExportToPDFProgressDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_info(new QLabel(this))
    , m_bar(new QProgressBar(this))
    , m_open(new QPushButton(tr("&Open File"), this))
    , m_close(new QPushButton(tr("Cancel"), this))
    , m_openText(m_open->text())
{
    setWndClassName(this, "KxExportToPDFProgressDlg");
    m_info->setObjectName(QStringLiteral("lbExportInfo"));
    m_info->setWordWrap(true);
    m_bar->setTextVisible(false);
    m_bar->setMinimumWidth(qRound(KQIVStyle::dpiScaled(440)));
    m_open->setObjectName(QStringLiteral("btnOpen"));
    m_open->setEnabled(false);
    m_close->setObjectName(QStringLiteral("btnClose"));
    auto *buttons = new QHBoxLayout;
    buttons->addStretch(1);
    buttons->addWidget(m_open);
    buttons->addWidget(m_close);
    auto *column = new QVBoxLayout(this);
    column->addWidget(m_info);
    column->addWidget(m_bar);
    column->addLayout(buttons);
    connect(m_open, &QPushButton::clicked, this, &KxExportToPDFProgressDlg::openDocument);
    // The same button serves as Cancel and, once showResult has renamed it, as Close. reject tells
    // the two apart by m_finished.
    connect(m_close, &QPushButton::clicked, this, &KxExportToPDFProgressDlg::reject);
    connect(&m_timer, &QTimer::timeout, this, &KxExportToPDFProgressDlg::countDown);
}

// The user data must point to a PdfRequest, as the cast checks nothing. Without user data the
// previous request stays.
void KxExportToPDFProgressDlg::dialogUserdataChanged()
{
    if (userData())
        prepare(*static_cast<const PdfRequest *>(userData()));
}

// Here the user data is a QString with the path, not a PdfRequest; the other fields keep their
// defaults. An empty path prepares nothing.
void KxExportToOFDProgressDlg::dialogUserdataChanged()
{
    PdfRequest request;
    request.isOfd = true;
    if (userData())
        request.path = *static_cast<const QString *>(userData());
    if (!request.path.isEmpty())
        prepare(request);
}

void KxExportToPDFProgressDlg::prepare(const PdfRequest &request)
{
    // Lets the next show event start an export again.
    m_started = false;
    // Must come before the title and the stage text, since named() reads isOfd from m_request.
    m_request = request;
    setWindowTitle(named(tr("Export to PDF File")));
    enterStage(0);
}

/// The name of the kind is the same in all languages.
QString KxExportToPDFProgressDlg::named(QString text) const
{
    // Works on the translated text, so OFD needs no translations of its own: "Export to PDF File"
    // becomes "Export to OFD File".
    return m_request.isOfd ? text.replace(QLatin1String("PDF"), QLatin1String("OFD")) : text;
}

bool KxExportToPDFProgressDlg::event(QEvent *event)
{
    // Once the window stands: copying a large presentation takes a moment.
    if (event->type() == QEvent::Show && !m_started) {
        // Set before the call is queued, so that showing the window again doesn't start a second
        // export.
        m_started = true;
        QMetaObject::invokeMethod(this, &KxExportToPDFProgressDlg::exportToPDF, Qt::QueuedConnection);
    }
    return KxShellDialog::event(event);
}

/// While the export runs, this only asks it to stop.
void KxExportToPDFProgressDlg::reject()
{
    m_cancelled = true;
    // Otherwise the countdown could still open the file after the user has closed the window.
    m_timer.stop();
    // A running export keeps the window open until the job reports its end and showResult closes
    // it. Both ways end in accept, so the dialog's result doesn't tell a cancelled export from a
    // complete one.
    if (m_finished)
        KxShellDialog::accept();
    else
        m_info->setText(tr("User canceled operation."));
    if (m_job)
        m_job->cancel();
}

int KxExportToPDFProgressDlg::ShowModal()
{
    if (isUnattended())
        return KxShellDialog::ShowModal();
    // The window outlives this call, so it holds a reference to itself until it is finished.
    // DialogConfirmed is returned at once and says nothing about the outcome of the export.
    AddRef();
    connect(this, &QDialog::finished, this, [this] { Release(); });
    setModal(false);
    show();
    return DialogConfirmed;
}

// Takes the phase numbers of the job. Stage 2 is the one with a side effect: each entry counts one
// more page, so it must be entered once per page.
void KxExportToPDFProgressDlg::enterStage(int stage)
{
    switch (stage) {
    case 0: return m_info->setText(named(tr("Preparing for exporting PDF file...")));
    case 1: return m_info->setText(tr("Exporting document information..."));
    case 2: return m_info->setText(tr("Exporting No.%1 Page...").arg(++m_pages));
    case 3: return m_info->setText(tr("Exporting labels..."));
    case 4: return m_info->setText(tr("Exporting document attachments..."));
    case 5: return m_info->setText(named(tr("Exporting PDF file is completing...")));
    default: return m_info->clear();
    }
}

void KxExportToPDFProgressDlg::exportToPDF()
{
    auto *presentation = dynamic_cast<KVPresentation *>(objParam());
    PdfRequest request = m_request;
    // With rights to apply, the job writes an unprotected file of the same name into a temporary
    // folder. Only the local request is redirected; m_request keeps the path the user chose, where
    // the protected file goes later.
    if (m_request.documentRights) {
        m_unlocked = std::make_unique<TemporaryFolder>();
        request.path = m_unlocked->filePath(QFileInfo(m_request.path).fileName());
    }
    QString problem;
    m_job = presentation ? startPdf(presentation, request, &problem) : nullptr;
    if (!m_job)
        return finishExport(problem);
    connect(m_job, &CopyJob::progressed, m_bar, &QProgressBar::setValue);
    connect(m_job, &CopyJob::phaseBegan, this, [this](int phase) {
        // Keeps a late phase from overwriting the message that the user cancelled.
        if (!m_cancelled)
            enterStage(phase);
    });
    connect(m_job, &CopyJob::finished, this, [this](const QString &problem, bool isCancelled) {
        // Adds to the flag and never clears it, so a cancellation made in this window counts even
        // if the job reports none.
        m_cancelled |= isCancelled; // in the status bar
        finishExport(problem);
    });
}

void KxExportToPDFProgressDlg::finishExport(const QString &problem)
{
    // A failure, a cancellation or a request without rights skips the protecting step. An empty
    // text stands for success and is passed on unchanged.
    if (!problem.isEmpty() || m_cancelled || !m_request.documentRights)
        return showResult(problem.isEmpty() ? problem : named(tr("Qiv Presentation encountered an error while trying exporting to PDF!")) + QLatin1Char('\n') + problem);
    m_info->setText(tr("Exporting security PDF file..."));
    document_rights::protect(m_unlocked->filePath(QFileInfo(m_request.path).fileName()), m_request.path, *m_request.documentRights, windowTitle(), this, [this](const QString &error) {
        // The temporary folder is the source for protect, so it is released only in the callback.
        m_unlocked.reset();
        showResult(error.isEmpty() ? error
                                   : tr("Unable to connect to the server at present, unable to output the online security PDF file. Please check the network connection / proxy server, firewall and DNS configuration and try again.")
                    + QLatin1Char('\n') + error);
    });
}

void KxExportToPDFProgressDlg::showResult(const QString &failure)
{
    // From here on reject closes the window instead of asking the job to stop.
    m_finished = true;
    if (m_cancelled) {
        KxShellDialog::accept();
        return;
    }
    // The bar is filled after a failure too; only the text tells the difference.
    m_bar->setValue(m_bar->maximum());
    m_close->setText(tr("Close"));
    m_close->setFocus();
    m_info->setText(failure.isEmpty() ? named(tr("Exporting PDF file is completed.")) : failure);
    speech::say(m_info->text());
    if (!failure.isEmpty())
        return;
    m_open->setEnabled(true);
    // Comes before the countdown, so a dialog that closes itself doesn't open the file.
    if (m_request.closesItself) {
        KxShellDialog::accept();
        return;
    }
    if (m_request.isOfd) // few have a program for it
        return;
    m_open->setText(m_openText + QStringLiteral("(%1s)").arg(m_seconds));
    m_timer.start(1000);
}

void KxExportToPDFProgressDlg::countDown()
{
    // If m_seconds starts at 3, the button shows 3, then 2 and 1, and the third tick reaches 0 and
    // opens the file.
    if (--m_seconds > 0)
        return m_open->setText(m_openText + QStringLiteral("(%1s)").arg(m_seconds));
    // Where no program does that, the file is whole all the same: only who asks for it hears of it.
    if (!openIt())
        KxShellDialog::accept();
}

bool KxExportToPDFProgressDlg::openIt()
{
    // Stopped before opening, so that the countdown can't open the file a second time, for
    // instance behind the message box of openDocument.
    m_timer.stop();
    m_open->setText(m_openText);
    const bool isOpen = Gate::openOwn(QUrl::fromLocalFile(m_request.path));
    // On failure the window stays, and the caller decides: countDown closes it silently,
    // openDocument shows a warning first.
    if (isOpen)
        KxShellDialog::accept();
    return isOpen;
}

void KxExportToPDFProgressDlg::openDocument()
{
    if (openIt())
        return;
    zMessageBox(this, named(tr("Encountered an error when opening PDF file!")), windowTitle(), BoxWarning);
    KxShellDialog::accept();
}
