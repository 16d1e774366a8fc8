/*
 * Shows how far a print job is, on the thread that the job itself keeps busy. The page setters
 * pass through showPage, which lets waiting events run, so the window repaints and Cancel is
 * heard. Cancel sets m_aborted, and the job learns of it when it asks IsAborted.
 */
#include "core/app/dialog/progress_dialog.h"

#include "core/app/style/style.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

KxPrintProgressDlg::KxPrintProgressDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_document(new QLabel(this))
    , m_printer(new QLabel(this))
    , m_page(new QLabel(this))
    , m_bar(new QProgressBar(this))
{
    setWindowTitle(tr("Printing"));
    setWndClassName(this, "KxPrintProgressDlg");
    setWindowModality(Qt::ApplicationModal);
    m_bar->setTextVisible(false);
    // An empty range makes the bar show activity without an amount until the number of pages is
    // known.
    m_bar->setRange(0, 0);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxPrintProgressDlg::reject);
    auto *column = new QVBoxLayout(this);
    for (QWidget *row : std::initializer_list<QWidget *> { m_document, m_printer, m_page, m_bar, buttons })
        column->addWidget(row);
    setMinimumWidth(qRound(KQIVStyle::dpiScaled(360)));
}

HRESULT KxPrintProgressDlg::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    // Each interface is a base of its own with its own address, so each needs its own cast.
    if (id == iidOf<IPrintProgress>())
        *out = static_cast<IPrintProgress *>(this);
    else if (id == iidOf<IAbortPrint>())
        *out = static_cast<IAbortPrint *>(this);
    else
        return KxShellDialog::QueryInterface(id, out);
    AddRef();
    return S_OK;
}

void KxPrintProgressDlg::SetDocumentName(const WCHAR *name)
{
    // Less than the window's minimum width of 360, so a long name doesn't widen it. Leaving out
    // the middle keeps the beginning and the extension.
    m_document->setText(fontMetrics().elidedText(QString::fromUtf16(name), Qt::ElideMiddle, qRound(KQIVStyle::dpiScaled(330))));
}

void KxPrintProgressDlg::SetPrinterName(const WCHAR *name)
{
    m_printer->setText(name && *name ? tr("on %1").arg(QString::fromUtf16(name)) : QString());
}

void KxPrintProgressDlg::SetPageTotal(int pages)
{
    m_total = pages;
    m_bar->setRange(0, pages);
    showPage();
}

void KxPrintProgressDlg::SetCurrentPage(int page, int, int)
{
    m_current = page;
    m_bar->setValue(page);
    showPage();
}

void KxPrintProgressDlg::SetMaximum(int maximum)
{
    // m_total stays, so the words about pages don't follow this.
    m_bar->setRange(0, maximum);
}

void KxPrintProgressDlg::SetValue(int value)
{
    SetCurrentPage(value);
}

void KxPrintProgressDlg::showPage()
{
    m_page->setText(m_total > 0 ? tr("Page %1 of %2").arg(qMin(m_current, m_total)).arg(m_total) : tr("Preparing..."));
    // The job runs on this thread: without this the window would stand still and Cancel could not be pressed.
    QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
}

bool KxPrintProgressDlg::IsAborted()
{
    // A click on Cancel that waits here reaches reject before the flag is read.
    QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    return m_aborted;
}

// Doesn't call the base: the window stays open while the job winds down.
void KxPrintProgressDlg::reject()
{
    m_aborted = true;
    m_page->setText(tr("Stopping..."));
    for (auto *button : findChildren<QPushButton *>())
        button->setEnabled(false);
}
